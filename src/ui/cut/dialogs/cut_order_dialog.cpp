#include "ui/cut/dialogs/cut_order_dialog.h"

#include "document/project/project.h"
#include "foundation/language.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/toolkit/controls/drop_list.h"

namespace {

class CutOrderDialog : public DesignDialog {
public:
    explicit CutOrderDialog(const CutContext& cut)
        : DesignDialog(cut.workspace, dialog::cut_order::Template), stored_(cut.project.cut_order)
    {
    }

private:
    using enum dialog::cut_order::Item;

    void FillOrders()
    {
        CVX_ControlDropList orders;
        orders.Attach(Order, *this);
        for (const wchar_t* name : {L"Start closest to origin", L"Start farthest from origin",
                                    L"Layer order (Back to Front)", L"Layer order (Front to Back)"})
            orders.AddString(TranslateName(name));
    }

    void BindControls() override
    {
        FillOrders();
        Choice(Order, order_.order, {});
        Check(KeepCompoundPaths, order_.keep_compound_paths);
        Check(InnerPathsFirst, order_.inner_paths_first);
        Check(LittleRolling, order_.minimize_roller_movement);
        Length(BandHeight, order_.roller_threshold).Within(0.1, 100).Required();
        OnSettingChanged({});
    }

    void OnSettingChanged(ItemId) override { EnableItems({BandLabel, BandHeight}, order_.minimize_roller_movement); }

    bool Apply() override
    {
        stored_ = order_;
        return true;
    }

    CVX_VornCutOrderSettings& stored_;
    CVX_VornCutOrderSettings order_ = stored_;
};

} // namespace

void RunCutOrderDialog(const CutContext& cut, CVX_Window owner)
{
    CutOrderDialog(cut).Run(owner);
}
