// The selected texts in one font after the other.
#include "document/text/font_usage.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/panels.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/workspace/font_samples.h"

namespace {

class CVX_VornFontPreviewDialog : public DesignDialog {
public:
    explicit CVX_VornFontPreviewDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::font_preview::Template)
    {
    }

private:
    using enum dialog::font_preview::Item;

    void BindControls() override
    {
        list_.Attach(Fonts, *this);
        const int width = list_.GetWidth() - theme::ScrollBarWidth - 2;
        list_.AddColumn(L"", width / 2);
        list_.AddColumn(L"", width - width / 2);
        picture_.Attach(Picture, *this);
        Choice(View, view_, {text::All, text::Favorites, text::ThisProject}, [this] { FillList(); });
        Anchor({Fonts}, anchor::GrowHeight);
        Anchor({Picture}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({NoFonts}, anchor::MoveY);
        Anchor({IDCANCEL, IDOK}, anchor::MoveX | anchor::MoveY);

        CVX_FontUsageMap used;
        for (const CVX_VornObject* object : Selection().Objects()) {
            if (used.Counts().empty())
                CountFonts(*object, used);
        }
        if (!used.Counts().empty())
            font_name_ = used.Counts().begin()->first;
        FillList();
    }

    void FillList()
    {
        list_.DeleteAllItems();
        samples_.Prepare(workspace_.GetFontLibrary().GetList(view_));
        for (int row = 0; row < samples_.GetCount(); row++)
            list_.InsertItem({.index = row, .text = NameOf(row)});
        for (int row = 0; row < samples_.GetCount(); row++) {
            if (NameOf(row) == font_name_) {
                list_.SelectItem(row);
                list_.ScrollToTop(row);
            }
        }
        ShowItems({NoFonts}, samples_.GetCount() == 0);
        OnFontChosen();
    }

    std::wstring NameOf(int row) const { return samples_.GetFont(row)->GetFaceName().ToStdString(); }
    const CVX_VornFont* GetFont() const { return samples_.GetFont(list_.GetSelectedIndex()); }
    bool CanApply() const { return GetFont() && Selection().IsAllText(); }

    void OnFontChosen()
    {
        if (GetFont())
            font_name_ = NameOf(list_.GetSelectedIndex());
        EnableItems({IDOK}, CanApply());
        RequestPreview();
    }

    void OnRowChanged(ItemId, RowChange, int) override { OnFontChosen(); }
    void OnRowDoubleClicked(ItemId, int) override
    {
        Later([this] { OnCommand(IDOK, Notice::Clicked); });
    }

    bool OnDrawItem(ItemId id, const DrawnItem& item) override
    {
        if (id == Fonts)
            samples_.Draw(item.row, item, theme::Field);
        return id == Fonts;
    }

    void Preview() override
    {
        picture_.Clear();
        copies_.RemoveAllChildren();
        CVX_VornSelection texts;
        texts.no_marking = true;
        for (const CVX_VornObject* object : Selection().Objects()) {
            CVX_FontUsageMap used;
            CountFonts(*object, used);
            if (!used.Counts().empty() && copies_.AddChild(object->Clone()))
                texts.AddObject(copies_.Children().back().get());
        }
        if (GetFont())
            texts.SetTextFont(*GetFont(), nullptr, true, nullptr);
        picture_.SetObject(&copies_, PreviewFlag::Filled);
    }

    bool Apply() override
    {
        if (CanApply())
            workspace_.SetTextFont(*GetFont());
        return CanApply();
    }

    FontView view_ = FontView::All;
    std::wstring font_name_;
    CVX_VornFontSampleList samples_;
    CVX_VornObjectGroup copies_;
    CVX_ControlListView list_;
    CVX_VornControlObjectPreview picture_;
};

} // namespace

void OnFontPreview(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFontPreviewDialog(workspace).Run();
}
