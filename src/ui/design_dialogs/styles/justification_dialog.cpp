#include "document/text/text_justification.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/dialogs.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/styles/style_dialogs.h"

namespace {

class CVX_VornTextJustificationDialog : public DesignDialog {
public:
    explicit CVX_VornTextJustificationDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::justification::Template)
    {
    }

private:
    using enum dialog::justification::Item;

    void BindControls() override
    {
        Selection().GetCommonJustification(settings_);
        Choice(Adjust, settings_.adjust, {text::CharAndWord, text::Word, text::CharWidth, text::CharSize});
        Choice(WidthKind, settings_.width_kind, {text::Custom, text::LongestLine});
        Choice(Last, settings_.last_line, {text::Full, text::LeftSide, text::Center, text::RightSide});
        Length(Width, settings_.width)
            .Arrows({0.001, 10, 0.1}, {0.001, 200, 5}, {0.001, 20, 0.2})
            .Positive()
            .Required();
        Check(AutoPreview, auto_preview_);
        Button(ShowPreview, [this] { UpdatePreview(); });
        OnSettingChanged({});
    }

    void OnSettingChanged(ItemId) override
    {
        ShowItems({Width}, settings_.width_kind == JustifyTo::Width);
        EnableItems({Width}, settings_.width_kind == JustifyTo::Width);
        if (auto_preview_)
            RequestPreview();
    }

    void Preview() override
    {
        Edit(text::Justification, Record::Page);
        Selection().SetJustification(settings_);
        workspace_.RedrawChanges();
    }

    bool Apply() override
    {
        Preview();
        return true;
    }

    CVX_VornTextJustification settings_;
    bool auto_preview_ = false;
};

} // namespace

void EditJustification(CVX_VornWorkspaceUI& workspace)
{
    if (workspace.GetCurrentPage())
        CVX_VornTextJustificationDialog(workspace).Run();
}
