#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/design.h"
#include "ui/canvas/control_mat.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/workspace/unsaved.h"

namespace {

// Each button changes the page at once, and nothing takes that back.
class CVX_VornGuidelinesDialog : public DesignDialog {
public:
    explicit CVX_VornGuidelinesDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::guidelines::Template)
    {
    }

private:
    using enum dialog::guidelines::Item;

    void BindControls() override
    {
        horizontal_.Attach(HorizontalList, *this);
        horizontal_.AddColumnById(text::Horizontal, horizontal_.GetWidth() - theme::ScrollBarWidth - 2);
        vertical_.Attach(VerticalList, *this);
        vertical_.AddColumnById(text::Vertical, vertical_.GetWidth() - theme::ScrollBarWidth - 2);

        Choice(Kind, typed_.kind, {text::Horizontal, text::Vertical});
        for (ValueBox* box : {&Length(X, typed_.x), &Length(Y, typed_.y)})
            box->Arrows({0, 100, 1}, {0, 2500, 1}, {0, 250, 1});
        Color(LineColor, typed_.color);
        Check(Lock, typed_.locked);
        Check(Visible, typed_.visible);
        Button(Add, [this] { AddGuideline(); });
        Button(Modify, [this] { ModifySelected(); });
        Button(Remove, [this] {
            guidelines_.Remove(selected_);
            ShowChange(nullptr);
        });
        Button(RemoveHorizontal, [this] {
            guidelines_.RemoveAllHorizontal();
            ShowChange(nullptr);
        });
        Button(RemoveVertical, [this] {
            guidelines_.RemoveAllVertical();
            ShowChange(nullptr);
        });
        ShowGuidelines(nullptr);
    }

    void ShowChange(CVX_VornGuideline* selected)
    {
        MarkUnsaved(workspace_);
        ShowGuidelines(selected);
    }

    void ShowGuidelines(CVX_VornGuideline* selected)
    {
        is_filling_ = true;
        selected_ = selected;
        FillList(horizontal_, guidelines_.Horizontal());
        FillList(vertical_, guidelines_.Vertical());
        is_filling_ = false;
        EnableItems({Modify, Remove}, selected_ != nullptr);
        workspace_.RedrawMat();
    }

    void FillList(CVX_ControlListView& list, const CVX_VornGuidelineList::Guidelines& lines) const
    {
        const double factor = workspace_.GetMatUI().GetUnitFactor();
        list.DeleteAllItems();
        for (const auto& line : lines) {
            const std::wstring place = Format(L"%.2f, %.2f", line->x * factor, line->y * factor);
            const int row = list.InsertItem({.index = list.GetItemCount(), .text = place});
            if (line.get() == selected_) {
                list.SelectItem(row);
                list.ScrollToTop(row);
            }
        }
    }

    void OnRowChanged(ItemId id, RowChange change, int) override
    {
        if (change == RowChange::Ticked || is_filling_)
            return;
        const bool horizontal = id == HorizontalList;
        is_filling_ = true;
        (horizontal ? vertical_ : horizontal_).SelectItem(-1, false);
        is_filling_ = false;

        const int row = (horizontal ? horizontal_ : vertical_).GetSelectedIndex();
        selected_ = row < 0 ? nullptr : (horizontal ? guidelines_.Horizontal() : guidelines_.Vertical())[row].get();
        if (selected_) {
            typed_ = *selected_;
            DataToControls();
        }
        EnableItems({Modify, Remove}, selected_ != nullptr);
    }

    CVX_VornGuideline* AddTyped() // none when there is one at its place
    {
        auto line = std::make_unique<CVX_VornGuideline>(typed_);
        line->name = L"";
        CVX_VornGuideline* added = line.get();
        return guidelines_.Add(std::move(line)) ? added : nullptr;
    }

    void AddGuideline()
    {
        if (CVX_VornGuideline* added = ControlsToData() ? AddTyped() : nullptr)
            ShowChange(added);
    }

    void ModifySelected()
    {
        if (!selected_ || !ControlsToData())
            return;
        if (typed_.kind == selected_->kind) {
            *selected_ = typed_;
            return ShowChange(selected_);
        }
        guidelines_.Remove(selected_);
        ShowChange(AddTyped());
    }

    CVX_VornGuidelineList& guidelines_ = Page().guidelines;
    CVX_VornGuideline typed_;
    CVX_VornGuideline* selected_ = nullptr;
    CVX_ControlListView horizontal_, vertical_;
    bool is_filling_ = false;
};

} // namespace

void OnEditGuidelines(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornGuidelinesDialog(workspace).Run();
}
