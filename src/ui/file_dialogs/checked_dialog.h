// A dialog that tells the user which box is wrong, and what it takes.
#pragma once

#include "ui/design_dialogs/design_dialog.h"

class CheckedDialog : public DesignDialog {
public:
    using DesignDialog::DesignDialog;

protected:
    ValueBox& Whole(ItemId id, int& value, int minimum, int maximum);
    ValueBox& Decimal(ItemId id, double& value, ValueBox::Steps range, int decimals);
    ValueBox& Inches(ItemId id, double& inches, double minimum, double maximum); // shown in the dialog's units
    void SetUnits(MatUnits units);                                               // at first the project's

    bool ControlsToData() override;

private:
    struct Range {
        ValueBox* box;
        double minimum, maximum;
        bool is_length;
    };

    ValueBox& Limit(const Range& range);
    void ShowInUnits(const Range& range) const;

    std::vector<Range> ranges_;
    MatUnits units_ = workspace_.GetUnits();
};
