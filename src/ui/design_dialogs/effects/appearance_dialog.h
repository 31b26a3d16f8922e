// The base of the dialogs whose settings the objects keep as part of their look.
#pragma once

#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/effect_dialogs.h"

// A preview changes the selected objects themselves; Cancel gives them their look back.
class AppearanceDialog : public DesignDialog {
public:
    int Run() { return HasOutlines(workspace_) ? DesignDialog::Run() : IDCANCEL; }

protected:
    AppearanceDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id, TextId step_name_id)
        : DesignDialog(workspace, template_id), step_name_id_(step_name_id)
    {
    }

    virtual bool ApplyToSelection() = 0; // by ComputeChange

    void Preview() override
    {
        Apply();
        workspace_.RedrawChanges();
    }

    bool Apply() override
    {
        if (!Selection().IsEmpty())
            Edit(step_name_id_, Record::Appearance).MarkChanged();
        return ApplyToSelection();
    }

private:
    const TextId step_name_id_;
};
