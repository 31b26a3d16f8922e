// Simplifying paths, and looking at their steps.
#include "document/effects/refitting.h"
#include "document/objects/object_tree.h"
#include "foundation/settings/preferences.h"
#include "geometry/units.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/message_box.h"

#include <deque>

namespace {

using namespace anchor;

class CVX_VornSimplifyDialog : public DesignDialog {
public:
    explicit CVX_VornSimplifyDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::simplify::Template)
    {
    }

private:
    using enum dialog::simplify::Item;

    static std::wstring CountNodes(const ObjectLinks& objects)
    {
        int count = 0;
        for (const CVX_VornObject* object : objects)
            count += object->CountNodes(true);
        return Format(L"%d", count);
    }

    void BindControls() override
    {
        input_.Attach(Input, *this);
        output_.Attach(Output, *this);
        Number(Threshold, threshold_).Arrows({0, 100, 1});
        Check(ShowNodes, show_nodes_, [this] { ShowObjects(); });
        Button(ShowPreview, [this] { UpdatePreview(); });

        Anchor({SettingsFrame}, GrowWidth);
        Anchor({InputFrame, Input}, GrowWidth | GrowHeight, 0.5);
        Anchor({OutputFrame, Output}, MoveX | GrowWidth | GrowHeight, 0.5);
        Anchor({OutputLabel, OutputCount}, MoveX, 0.5);
        Anchor({ShowPreview}, MoveY);
        Anchor({IDCANCEL, IDOK}, MoveX | MoveY);
        Item(InputCount).SetText(CountNodes(Selection().Objects()));
        ShowObjects();
        RequestPreview();
    }

    bool ControlsToData() override
    {
        if (!DesignDialog::ControlsToData() || threshold_ < 0 || threshold_ > 100) {
            ShowErrorMessageById(*this, text::InvalidInput, text::PleaseEnterAValidThreshold);
            return false;
        }
        GetPreferences().simplify_thresh = threshold_;
        GetPreferences().simplify_show_nodes = show_nodes_;
        return true;
    }

    void ShowObjects()
    {
        input_.SetObjects(Selection().Objects(), FlagIf(show_nodes_, PreviewFlag::Nodes));
        output_.SetObject(&copies_, FlagIf(show_nodes_, PreviewFlag::Nodes));
    }

    // The highest threshold lets an outline stray by a hundredth of its object's size, or by one internal unit.
    void Simplify(const ObjectLinks& objects) const
    {
        for (CVX_VornObject* object : objects) {
            const Bounds& bounds = object->GetBounds();
            const double most = std::max({1.0, bounds.Width() / 100, bounds.Height() / 100});
            CVX_VornSweepSet::Build(ObjectLinks{object}, threshold_ / 100.0 * most);
        }
    }

    void Preview() override
    {
        output_.Clear();
        copies_.RemoveAllChildren();
        for (const CVX_VornObject* object : Selection().Objects()) {
            ObjectPtr copy = object->Clone();
            copy->TransformGeometry(object->GetAncestorMatrix(), StoreMatrix);
            copies_.AddChild(std::move(copy));
        }
        if (!Compute([this] { Simplify(ChildrenOf(copies_)); }))
            copies_.RemoveAllChildren();
        Item(OutputCount).SetText(CountNodes({&copies_}));
        ShowObjects();
    }

    bool Apply() override
    {
        input_.Clear();
        Edit(text::Simplify, Record::Page);
        const bool finished = ComputeChange([this](CVX_VornSelection& selection) { Simplify(selection.Objects()); });
        if (!finished)
            ShowObjects();
        return finished;
    }

    int threshold_ = GetPreferences().simplify_thresh;
    bool show_nodes_ = GetPreferences().simplify_show_nodes;
    CVX_VornObjectGroup copies_;
    CVX_VornControlObjectPreview input_, output_;
};

class CVX_VornPathDetailDialog : public DesignDialog {
public:
    explicit CVX_VornPathDetailDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::path_details::Template)
    {
    }

private:
    using enum dialog::path_details::Item;

    static std::wstring Describe(const CVX_VornPathCommand& step)
    {
        const auto place = [](Point point) {
            return Format(L"(%.04f, %.04f)", point.x / InternalUnitsFactor, point.y / InternalUnitsFactor);
        };
        if (step.kind == CVX_VornPathCommand::Cubic)
            return Format(L"C %s, %s, %s", place(step.control1), place(step.control2), place(step.end));
        return (step.kind == CVX_VornPathCommand::Move ? L"M " : L"L ") + place(step.end);
    }

    void BindControls() override
    {
        list_.Attach(List, *this);
        list_.AddColumn(L"", list_.GetWidth() - theme::ScrollBarWidth - 2);
        picture_.Attach(Picture, *this);
        picture_.SetObjects(Selection().Objects());
        Anchor({Picture}, GrowWidth | GrowHeight);
        Anchor({List}, GrowHeight);
        Anchor({IDOK}, MoveX | MoveY);
        for (const CVX_VornObject* object : Selection().Objects())
            AddObjectCommands(*object);
    }

    void AddObjectCommands(const CVX_VornObject& object)
    {
        for (const ObjectPtr& child : object.Children())
            AddObjectCommands(*child);
        if (!object.Children().empty())
            return;
        for (const auto& contour : object.GetEffectivePath().Subpaths()) {
            std::vector<CVX_VornPathCommand> steps;
            contour->ToPathCommands(steps);
            for (const CVX_VornPathCommand& step : steps) {
                const wchar_t* ending = contour->closed && &step == &steps.back() ? L" close" : L"";
                list_.InsertItem({.index = static_cast<int>(steps_.size()), .text = Describe(step) + ending});
                steps_.push_back(step);
            }
        }
    }

    void OnRowChanged(ItemId, RowChange change, int row) override
    {
        if (change == RowChange::Selected)
            picture_.HighlightItem(&steps_[row]);
    }

    std::deque<CVX_VornPathCommand> steps_;
    CVX_ControlListView list_;
    CVX_VornControlObjectPathPreview picture_;
};

} // namespace

void OnSimplify(CVX_VornWorkspaceUI& workspace)
{
    if (HasOutlines(workspace))
        CVX_VornSimplifyDialog(workspace).Run();
}

void OnPathDetails(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornPathDetailDialog(workspace).Run();
}
