// Chooses and drags nodes, handles and segments. Over the pen it works on the pen's path alone.
#include "operations/picking.h"
#include "resources/strings/tools.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

namespace {

class CVX_VornToolUI_ArrowNode : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    void OnToolChanged() override
    {
        OnOutsideEdit();
        if (PenPath()) // the pen marks its own node in the same way
            Selection().nodes.Clear();
    }

    void OnOutsideEdit() override
    {
        if (std::exchange(hovered_node_, std::nullopt))
            canvas_.HideFeedback();
    }

    void OnMouseDown(const Pointer& pointer) override
    {
        hovered_node_.reset();
        CVX_PathPick pick;
        const Found found = FindAt(pointer.at, pick);
        if (found == Found::Nothing) { // the nodes stay in sight until the rubber band has caught some
            canvas_.BeginDrag(pointer.at, DragMode::NodeRubberBand);
        } else {
            Selection().AddObject(pick.object);
            if (found == Found::Node)
                PressNode(pick, pointer);
            else
                PressSegment(pick, pointer.at);
        }
        Workspace().UpdateTextObjects();
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        if (Drag().mode == DragMode::NodeRubberBand)
            band_.Stretch(pointer.at);
        else if (!canvas_.IsDragging())
            Hover(pointer.at);
        else if (pointer.at != Drag().current)
            TrackDrag(pointer.at);
    }

    void OnMouseUp(const Pointer&) override
    {
        if (Drag().mode == DragMode::NodeRubberBand)
            FinishNodeRubberBand();
        else if (Drag().edit)
            FinishEdit(*Drag().edit);
    }

    void OnSecondaryTap(const Pointer& pointer) override // the menu converts what is chosen
    {
        CVX_PathPick pick;
        if (FindAt(pointer.at, pick) != Found::Node || pick.node->selected)
            return;
        Selection().AddObject(pick.object);
        Selection().nodes.Clear();
        Selection().nodes.AddNode(*pick.object, *pick.node, *pick.node->subpath, 0);
        Workspace().UpdateTextObjects();
    }

    void Cancel() override
    {
        if (Drag().mode != DragMode::Nodes && Drag().mode != DragMode::Segment)
            return;
        OnMouseUp({});
        canvas_.EndDrag();
    }

    void OnDeleteKey() override
    {
        hovered_node_.reset();
        canvas_.DeleteSelectedNodes();
    }

    void OnArrowKey(POINT direction) override
    {
        if (Selection().nodes.IsEmpty())
            return;
        hovered_node_.reset();
        std::optional<EditScope> edit;
        BeginEdit(edit, text::MoveNodes);
        const Point way = ToPoint(direction) * (canvas_.IsShiftDown() ? 0.1 : 1 / InternalUnitsFactor);
        canvas_.MoveSelectedNodes(way.x, way.y);
        FinishEdit(*edit);
    }

    void SelectAll() override
    {
        Page()->SelectAll(true);
        Selection().SelectAllNodes();
        Workspace().UpdateTextObjects();
    }

    bool HasHighlights() const override { return true; }

    void DrawHighlights(CVX_GraphicsContext& context) override
    {
        const bool is_edited = Drag().edit.has_value(); // the page's picture still has the old outlines
        Selection().DrawSelected(context, (HasFewNodesInView() ? DrawNodeMarks : DrawSmallNodeMarks) |
                                              FlagIf(is_edited, StrokeInLayerColor | DrawOwnOutline));
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (Drag().mode == DragMode::NodeRubberBand)
            band_.Draw(context);
        if (hovered_node_)
            Page()->Root().DrawHandles(*hovered_node_, context,
                                       CVX_VornColor::FromColorRef(hovered_node_->selected ? 0xFF0000 : 0x888888),
                                       DrawSmallNodeMarks);
    }

    bool ShowsSelectionFrame() const override { return !canvas_.IsDragging() && !PenPath(); }

private:
    enum class Found { Nothing, Node, Segment };

    // Nobody could tell the handles of more apart, and they take long.
    bool HasFewNodesInView() const
    {
        constexpr int few = 1000;
        const Bounds seen = canvas_.GetView().GetInternalAreaOf(canvas_.GetView().GetClientRect());
        ObjectLinks shapes;
        for (CVX_VornObject* object : Selection().Objects())
            object->CollectLeaves(shapes, SkipHidden);
        int count = 0;
        for (const CVX_VornObject* shape : shapes) {
            for (const auto& contour : shape->GetOutlinePath().Subpaths()) {
                if (!seen.Overlaps(contour->pointBounds))
                    continue;
                for (const CVX_VornPathPoint* point : contour->Points()) {
                    if (point->selected && seen.Contains(point->Position()) && ++count > few)
                        return false;
                }
            }
        }
        return true;
    }

    CVX_VornObject* PenPath() const
    {
        return canvas_.GetBaseToolType() == CVX_VornToolType::Draw ? ToolData().pen_path : nullptr;
    }

    Found FindAt(Point at, CVX_PathPick& pick) const
    {
        const double reach = canvas_.GetReach();
        pick = (PenPath() ? PickObjectPath(at.x, at.y, *PenPath(), reach) : FindPathPick(at.x, at.y, *Page(), reach))
                   .value_or(CVX_PathPick());
        return pick.node ? Found::Node : pick.segment ? Found::Segment : Found::Nothing;
    }

    void Hover(Point at)
    {
        using Cursor = CVX_VornCursorKind;
        CVX_PathPick pick;
        const Found found = FindAt(at, pick);
        canvas_.SetCursorKind(found == Found::Node      ? Cursor::OverNode
                              : found == Found::Segment ? Cursor::OverSegment
                                                        : Cursor::Nodes);
        if (found == Found::Node) {
            hovered_node_ = *pick.node;
            canvas_.ShowFeedback(Bounds::Of(pick.node->Position()));
        } else if (std::exchange(hovered_node_, std::nullopt)) {
            canvas_.HideFeedback();
        }
    }

    void PressNode(const CVX_PathPick& pick, const Pointer& pointer)
    {
        CVX_VornNodeSelection& nodes = Selection().nodes;
        const bool toggles = pointer.keys & MK_SHIFT;
        nodes.SetActiveSegment(nullptr, nullptr);
        if (PenPath() || (!toggles && !pick.node->selected))
            nodes.Clear();
        else if (!toggles)
            nodes.DropPressedPoints();
        nodes.AddNode(*pick.object, *pick.node, *pick.node->subpath, FlagIf(toggles, ToggleNode));
        makes_corners_ = canvas_.IsAltDown();
        canvas_.BeginDrag(pointer.at, DragMode::Nodes);
    }

    void PressSegment(const CVX_PathPick& pick, Point at)
    {
        CVX_VornNodeSelection& nodes = Selection().nodes;
        nodes.Clear();
        for (CVX_VornPathPoint* end : {pick.segment->segment.start, pick.segment->segment.end})
            nodes.AddNode(*pick.object, *end, *end->subpath, 0);
        nodes.SetActiveSegment(pick.object, &*pick.segment);
        canvas_.BeginDrag(at, DragMode::Segment);
    }

    void TrackDrag(Point at)
    {
        CVX_VornNodeSelection& nodes = Selection().nodes;
        if (nodes.IsEmpty() || IsStillClick(canvas_, at))
            return;
        const Point from = std::exchange(Drag().current, at);
        const bool is_first = !std::exchange(Drag().started, true);
        if (is_first) // not at the press: saving a large page takes time, and most presses only choose
            BeginEdit(Drag().edit, Drag().mode == DragMode::Nodes ? text::MoveNodes : text::MoveSegment);
        if (Drag().mode == DragMode::Nodes) {
            if (is_first && makes_corners_)
                nodes.MakeSelectedCorners();
            canvas_.MoveSelectedNodes(at.x - from.x, at.y - from.y);
        } else if (CVX_PathHit* segment = nodes.GetActiveSegment()) {
            if (is_first)
                segment->BeginSegmentDrag(from);
            segment->DragSegment(at);
            nodes.GetSegmentObject()->RefreshBounds();
            nodes.GetSegmentObject()->MarkModified();
            Workspace().NotifyPropertiesSection();
            canvas_.RedrawOverlays();
        }
    }

    void BeginEdit(std::optional<EditScope>& edit, TextId undo_name) const
    {
        edit.emplace(Workspace(), undo_name, PenPath() ? Record::Items : Record::Page);
        if (PenPath())
            edit->Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPathEdit>(*PenPath()));
        Selection().nodes.PrepareEdit();
    }

    void FinishEdit(EditScope& edit) const
    {
        Selection().nodes.RemoveDuplicates();
        for (CVX_VornObject* object : GetEditedObjects()) {
            object->RefreshTextOnPath();
            object->RebuildEffects();
        }
        edit.Commit();
    }

    // Nodes stay chosen when their objects are no longer selected.
    ObjectLinks GetEditedObjects() const
    {
        std::set<CVX_VornObject*> objects;
        for (const CVX_SelectedNode& entry : Selection().nodes.Nodes())
            objects.insert(entry.object);
        return {objects.begin(), objects.end()};
    }

    void FinishNodeRubberBand()
    {
        const Bounds area = band_.GetArea();
        const Point at = Drag().current;
        Selection().Clear();
        if (IsStillClick(canvas_, at)) {
            Selection().SelectOnly(Page()->HitTest(at.x, at.y, canvas_.GetReach(), canvas_.GetReach()));
        } else if (Page()->SelectObjectsInRect(area.left, area.top, area.Width(), area.Height()) > 0) {
            Selection().SelectNodesInRect(area.left, area.top, area.Width(), area.Height());
        }
        Workspace().UpdateTextObjects();
    }

    const RubberBand band_{canvas_};
    std::optional<CVX_VornPathPoint> hovered_node_; // a copy: the node itself may go
    bool makes_corners_ = false;                    // Alt was held at the press
};

} // namespace

ToolPtr MakeNodeTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_ArrowNode>(canvas);
}
