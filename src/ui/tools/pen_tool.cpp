// Draws paths node by node. Behind the last node floats a segment that follows the pointer; a click makes its end a
// node, a drag pulls handles out of that. The path in progress is the project's, so that undo can reach it.
//
// The floating segment is lifted off whenever others get to see the path, and put back when the pen goes on.
#include "document/objects/drawing.h"
#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/style/default_style.h"
#include "foundation/settings/preferences.h"
#include "operations/picking.h"
#include "resources/strings/tools.h"
#include "ui/canvas/overlays.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"
#include "undo/project_action.h"
#include "undo/project_history.h"
#include "undo/undo_items.h"

#include <numbers>

namespace {

constexpr double K = InternalUnitsFactor;

using Cursor = CVX_VornCursorKind;

// What a press would do
enum class Target { Nothing, FirstNode, LastNode, OtherNode, Segment };

struct PenHit {
    Target target = Target::Nothing;
    CVX_VornObject* object = nullptr;
    CVX_VornPathPoint* node = nullptr;
    PathSegment segment{};
};

bool IsBlackedOut(const CVX_VornObject& object)
{
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    return IsBlackout(style);
}

class CVX_VornToolUI_Draw : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    // ---- Coming and going ----

    void OnToolChanged() override
    {
        hovered_.Set(nullptr);
        if (!suspended_)
            FinishPath(PenEnding::Trim);
    }

    void OnOutsideEdit() override { FinishPath(PenEnding::Trim); }

    // A step that drew the path hands it back to the pen; any other must find it finished.
    void OnUndoOrRedo() override
    {
        LiftFloatingSegment();
        if (!PenPath())
            return;
        const CVX_UndoManager_Vorn& history = HistoryOf(Page()->GetProject());
        if (history.state != CVX_UndoManager::State::RedoRequested || history.GetRedoAction()) // else no step follows
            ResetPen();
    }

    void OnSuspend() override
    {
        suspended_ = true;
        LiftFloatingSegment();
        RedrawPath();
    }

    void OnSelected() override { RedrawPath(); } // it leaves the page's picture for the pen's
    void OnResume() override { suspended_ = false; }
    const CVX_VornObject* GetObjectInHand() const override { return PenPath(); }

    // ---- Mouse ----

    void OnMouseDown(const Pointer& pointer) override
    {
        hovered_.Set(nullptr);
        marked_node_.reset();
        closing_ = false;
        if (CVX_VornSubpath* contour = GetFloatingContour())
            PressWhileDrawing(*contour, Constrain(*contour, pointer.at));
        else
            PressWhileIdle(pointer.at);
    }

    void OnMouseMove(const Pointer&) override
    {
        const Point at = canvas_.GetHotDocumentPos();
        if (canvas_.IsDragging())
            TrackHandleDrag(at + closing_offset_);
        else if (CVX_VornSubpath* contour = GetFloatingContour())
            HoverWhileDrawing(*contour, Constrain(*contour, at));
        else
            HoverWhileIdle(at);
    }

    void OnMouseUp(const Pointer&) override
    {
        CVX_VornObject* path = PenPath();
        CVX_VornSubpath* contour = GetContour();
        if (!contour)
            return;
        if (!Drag().started)
            contour->PenBeginSegment(contour->LastPoint()->Position(), false);
        const bool closed = path->Path().PenCommitSegment(Drag().started, closing_);
        ++ToolData().pen_clicks;
        LiftFloatingSegment();
        TakeStrokeBack(*path, *Drag().edit);
        if (closed)
            ResetPen();
        CommitStep(*path, *Drag().edit);
    }

    bool OnDoubleClick(const Pointer&) override { return true; } // the first click has made its node

    // ---- Keys ----

    void OnModifierKeys(Modifiers held) override
    {
        if (held.control && !canvas_.HasTemporaryTool())
            canvas_.SelectTemporaryTool(CVX_VornToolType::ArrowNode);
    }

    void OnEnterKey() override { FinishPath(IsConstrained() ? PenEnding::Close : PenEnding::Trim); }
    void OnExecuteKey() override { OnEnterKey(); }
    void OnDeleteKey() override { FinishPath(PenEnding::Trim); }

    void Cancel() override
    {
        if (canvas_.IsDragging())
            OnMouseUp({});
        canvas_.EndDrag();
        FinishPath(PenEnding::Trim);
    }

    void OnArrowKey(POINT direction) override
    {
        if (CVX_VornSubpath* contour = GetFloatingContour())
            EditPath([&] { contour->PenMoveActiveNode(ToPoint(direction) * (canvas_.IsShiftDown() ? 10 : 1)); });
    }

    void ApplyNodeKind(NodeMode mode) override
    {
        if (!Page() || !PenPath())
            return;
        if (!suspended_) {
            if (CVX_VornSubpath* contour = GetFloatingContour())
                EditPath([&] { contour->SetNodeMode(*contour->activeNode, mode); });
        } else if (!Selection().nodes.IsEmpty()) { // chosen with the node tool, while Ctrl is held
            EditScope edit(Workspace(), text::DrawPath, Record::Items);
            RecordPath(edit);
            if (Selection().nodes.ConvertSelectedNodes(mode) > 0)
                edit.MarkChanged();
        }
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        CVX_VornObject* shown = PenPath() ? PenPath() : hovered_.Get();
        if (!shown)
            return;
        if (!PenPath() && overlay::IsIntricate(*shown))
            return overlay::DrawHovered(context, *shown);
        const DrawFlags line =
            DrawStrokes | DrawOwnOutline | StrokeInLayerColor; // its own may be that of what is below
        shown->Draw(context, DrawNodeMarks | DrawSmallNodeMarks | FlagIf(shown == PenPath(), line));
        if (marked_node_) {
            shown->DrawHandles(CVX_VornPathPoint(*marked_node_), context,
                               CVX_VornColor::FromColorRef(PenPath() ? 0xFFFFFF : 0xFF0000),
                               FlagIf(PenPath() != nullptr, DrawSmallNodeMarks));
        }
    }

    bool ShowsSelectionFrame() const override { return !PenPath(); }

private:
    // ---- The path in progress ----

    CVX_VornObject* PenPath() const { return ToolData().pen_path; }

    CVX_VornSubpath* GetContour() const
    {
        CVX_VornSubpath* contour = PenPath() ? PenPath()->Path().Current() : nullptr;
        return contour && !contour->closed && contour->LastPoint() ? contour : nullptr;
    }

    static bool IsFloating(const CVX_VornSubpath& contour)
    {
        return contour.activeNode && contour.activeNode != contour.LastPoint();
    }

    void LiftFloatingSegment()
    {
        CVX_VornSubpath* contour = GetContour();
        if (!contour || !IsFloating(*contour))
            return;
        lifted_handle_ = contour->activeNode->Next()->Position() - contour->activeNode->Position();
        contour->PenFinish(true);
        PenPath()->Path().UpdateBoundsAndNotify();
    }

    // None when the pen is idle, or others have left nothing to go on with.
    CVX_VornSubpath* GetFloatingContour()
    {
        CVX_VornSubpath* contour = GetContour();
        if (!contour && PenPath())
            ResetPen();
        if (!contour || IsFloating(*contour))
            return contour;
        contour->PenBeginSegment(contour->LastPoint()->Position(), false);
        const CVX_VornPathPoint& node = *contour->activeNode;
        const bool is_mirrored = node.nodeMode == NodeMode::Symmetric && node.Prev() && node.Prev()->IsControl();
        if (lifted_handle_ && !is_mirrored)
            node.Next()->Place(node.Position() + *lifted_handle_);
        return contour;
    }

    static void MoveFloatingEnd(CVX_VornSubpath& contour, Point internal)
    {
        contour.LastPoint()->Place(internal);
        contour.LastPoint()->Prev()->Place(internal);
    }

    void ShowPath()
    {
        CVX_VornObject& path = *PenPath();
        path.UpdateBoundsFromPath();
        Bounds area = GetInkBounds(path);
        area.Include(path.GetHullBounds());
        canvas_.ShowFeedback(area);
    }

    void RedrawPath()
    {
        if (PenPath())
            canvas_.RedrawArea(GetInkBounds(*PenPath()));
    }

    void RecordPath(EditScope& edit) const
    {
        edit.Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPath>(*PenPath()));
    }

    void TakeStrokeBack(CVX_VornObject& path, EditScope& edit) const
    {
        if (!lends_stroke_ || path.GetId() != new_path_id_ || !path.Path().Subpaths().back()->closed)
            return;
        edit.Undo()->AppearanceChanges(path);
        path.SetStrokeType(StrokeType::None);
    }

    void CommitStep(CVX_VornObject& path, EditScope& edit)
    {
        path.UpdateBoundsFromPath();
        path.MarkModified();
        edit.Commit();
    }

    template<class Change>
    void EditPath(Change change)
    {
        EditScope edit(Workspace(), text::DrawPath, Record::Items);
        CVX_VornObject& path = *PenPath();
        RecordPath(edit);
        change();
        TakeStrokeBack(path, edit);
        CommitStep(path, edit);
    }

    void FinishPath(PenEnding ending)
    {
        CVX_VornObject* path = PenPath();
        if (!path)
            return;
        LiftFloatingSegment();
        if (path->Path().CountNodes() < 2)
            return RemovePath(*path);
        if (ending == PenEnding::Close && GetContour())
            EditPath([&] { path->Path().UpdateCurrentSubpath(PenEnding::Close); });
        ResetPen();
    }

    void RemovePath(CVX_VornObject& path)
    {
        ResetPen();
        CVX_UndoManager_Vorn& history = HistoryOf(Page()->GetProject());
        const bool is_first_click = path.GetId() == new_path_id_ && history.GetUndoAction() == first_step_;
        if (is_first_click || history.GetRedoAction()) { // no step stays, and none comes that would end redo
            history.Undo();
            FinishPath(PenEnding::Trim); // the step before may be the pen's, too
            return Workspace().Notify(Change::History);
        }
        EditScope edit(Workspace(), text::DeleteNodes, Record::Page);
        edit.Action()->continues = true; // or undo would leave the point on the page
        edit.MarkChanged();
        Page()->DeleteObject(&path, &Workspace().GetFontLibrary(), nullptr);
    }

    void ResetPen()
    {
        CVX_VornObject& path = *PenPath();
        if (CVX_VornSubpath* contour = path.Path().Current(); contour && contour->activeNode)
            contour->activeNode->selected = false;
        path.Path().UpdateCurrentSubpath(PenEnding::Keep);
        path.RefreshTextOnPath();
        path.RebuildEffects();
        ToolData().pen_path = nullptr;
        ToolData().pen_clicks = 0;
        lifted_handle_.reset();
        marked_node_.reset();
        if (!suspended_)
            canvas_.SetCursorKind(Cursor::PenStart);
        canvas_.RedrawChanges();
        Workspace().Notify(Change::Objects | Change::Selection);
    }

    // ---- While a path is drawn ----

    static bool IsConstrained() { return CVX_VornControlMatUI::IsShiftDown() || GetPreferences().draw_bez_constrain; }

    static Point Constrain(const CVX_VornSubpath& contour, Point at)
    {
        if (!IsConstrained())
            return at;
        constexpr double Eighth = std::numbers::pi / 4;
        const Point node = contour.activeNode->Position() / K, way = at - node;
        const double angle = std::round(std::atan2(way.y, way.x) / Eighth) * Eighth;
        return node + Point{std::cos(angle), std::sin(angle)} * Length(way);
    }

    PenHit FindOnPenPath(CVX_VornSubpath& contour, Point at) const
    {
        const double reach = canvas_.GetReach();
        CVX_VornPathPoint* first = contour.FirstPoint();
        if (first != contour.activeNode && Distance(first->Position(), at * K) < reach)
            return {Target::FirstNode, PenPath(), first};

        CVX_VornPathList& path = PenPath()->Path();
        const bool outer_only = IsBlackedOut(*PenPath());
        CVX_VornPathPoint* node =
            PickNode(path, at, NoControlPoints | SkipLastNodes | FlagIf(outer_only, SkipInnerNodes), reach);
        if (node && node->subpath == &contour)
            return {node == contour.activeNode ? Target::LastNode : Target::OtherNode, PenPath(), node};
        if (PathSegment segment; contour.HitTest(at * K, 1, &segment, reach, SkipLast))
            return {Target::Segment, PenPath(), nullptr, segment};
        return {};
    }

    void HoverWhileDrawing(CVX_VornSubpath& contour, Point at)
    {
        const PenHit hit = FindOnPenPath(contour, at);
        const bool follows = hit.target == Target::Nothing || hit.target == Target::FirstNode;
        MoveFloatingEnd(contour, follows ? at * K : contour.activeNode->Position());
        marked_node_ = hit.node ? std::optional(hit.node->Position()) : std::nullopt;
        canvas_.SetCursorKind(hit.target == Target::Nothing     ? Cursor::Pen
                              : hit.target == Target::Segment   ? Cursor::PenAdd
                              : hit.target == Target::OtherNode ? Cursor::PenRemove
                                                                : Cursor::PenClose);
        ShowPath();
    }

    void PressWhileDrawing(CVX_VornSubpath& contour, Point at)
    {
        const PenHit hit = FindOnPenPath(contour, at);
        if (hit.target == Target::LastNode)
            return EditPath([&] { contour.SetNodeMode(*hit.node, NodeMode::Cusp); });
        if (hit.target == Target::OtherNode)
            return EditPath([&] { contour.DeletePoint(*hit.node); });
        if (hit.target == Target::Segment)
            return EditPath([&] { InsertPathPointOnSegment(at.x, at.y, hit.segment.start, hit.segment.end); });

        closing_ = hit.target == Target::FirstNode;
        const Point place = closing_ ? hit.node->Position() / K : at;
        MoveFloatingEnd(contour, place * K);
        BeginPenDrag(closing_ ? place : canvas_.GetHotDocumentPos());
        RecordPath(Drag().edit.emplace(Workspace(), text::DrawPath, Record::Items));
    }

    void BeginPenDrag(Point at)
    {
        closing_offset_ = closing_ ? at - canvas_.GetHotDocumentPos() : Point();
        lifted_handle_.reset();
        canvas_.BeginDrag(at, DragMode::PenHandle);
    }

    void TrackHandleDrag(Point at)
    {
        CVX_VornSubpath* contour = GetContour();
        if (!contour || IsStillClick(canvas_, at))
            return;
        if (!std::exchange(Drag().started, true))
            contour->PenBeginSegment(at * K, false);
        MoveFloatingEnd(*contour, at * K);
        PenDragHandle(*contour->activeNode->Next(), at * K);
        ShowPath();
    }

    // ---- While none is ----

    PenHit FindOnPage(Point at) const
    {
        const double reach = canvas_.GetReach();
        CVX_VornObject* object = FindOutlineAtPoint(at.x, at.y, Page()->Root(), reach);
        if (const auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(object))
            object = group->GetSourceChild();
        if (!object || object->IsLocked() || object->IsContainer() || !object->HasEditableNodes())
            return {};
        const CVX_VornPathList& path = object->GetOutlinePath();
        const bool outer_only = IsBlackedOut(*object);
        if (CVX_VornPathPoint* node = PickNode(path, at, NoControlPoints | FlagIf(outer_only, SkipInnerNodes), reach)) {
            const bool is_end = !node->subpath->closed && !(node->Prev() && node->Next()) && &path == &object->Path();
            return {is_end ? Target::LastNode : Target::OtherNode, object, node};
        }
        PathSegment segment;
        if (path.HitTestSegment(at * K, 1, &segment, reach, FlagIf(outer_only, SkipInner)))
            return {Target::Segment, object, nullptr, segment};
        return {};
    }

    void HoverWhileIdle(Point at)
    {
        const PenHit hit = FindOnPage(at);
        const std::optional<Point> node = hit.node ? std::optional(hit.node->Position()) : std::nullopt;
        if (std::exchange(marked_node_, node) != node)
            hovered_.Set(nullptr);
        hovered_.Set(hit.object);
        canvas_.SetCursorKind(hit.target == Target::LastNode    ? Cursor::PenContinue
                              : hit.target == Target::OtherNode ? Cursor::PenRemove
                              : hit.target == Target::Segment   ? Cursor::PenAdd
                                                                : Cursor::PenStart);
    }

    void PressWhileIdle(Point at)
    {
        const PenHit hit = FindOnPage(at);
        Selection().nodes.Clear();
        if (hit.target == Target::OtherNode) {
            Selection().nodes.AddNode(*hit.object, *hit.node, *hit.node->subpath, 0);
            canvas_.DeleteSelectedNodes();
        } else if (hit.target == Target::Segment) {
            EditScope edit(Workspace(), text::AddNode, Record::Page);
            hit.object->ApplyShadowToPath(); // the outline that is seen becomes its own
            hit.object->CommitTopLevel(BakePoints);
            InsertPathPointOnSegment(at.x, at.y, hit.segment.start, hit.segment.end);
            hit.object->MarkModified();
        } else {
            BeginPenDrag(at);
            BeginPath(hit.object ? TakeUpPath(*hit.object, *hit.node) : StartPath(at));
        }
    }

    // Each of the two opens the edit of the press, and gives the node to go on from.
    CVX_VornPathPoint& TakeUpPath(CVX_VornObject& object, CVX_VornPathPoint& end)
    {
        Drag().edit.emplace(Workspace(), text::DrawPath, Record::Page); // baking and reversing are part of it
        object.CommitTopLevel(BakePoints);
        ToolData().pen_path = &object;
        ToolData().pen_clicks = 1;
        RedrawPath();
        return end;
    }

    CVX_VornPathPoint& StartPath(Point at)
    {
        EditScope& edit = Drag().edit.emplace(Workspace(), text::DrawPath, Record::Items);
        auto shape = std::make_unique<CVX_VornObjectShape>();
        shape->name = L"<path>";
        GetDefaultStyle().ApplyStroke(*shape);
        GetDefaultStyle().ApplyFill(*shape);
        lends_stroke_ = !shape->HasStroke() && shape->HasFill();
        if (!shape->HasStroke())
            shape->SetStrokeType(StrokeType::Color);
        auto contour = std::make_unique<CVX_VornSubpath>();
        CVX_VornPathPoint& node = contour->AppendPoint(CVX_VornPathPoint(at * K, PointKind::Node, NodeMode::Symmetric));
        shape->Path().AddSubpath(std::move(contour));
        shape->UpdateBoundsFromPath();
        new_path_id_ = shape->GetId();
        first_step_ = edit.Action();
        ToolData().pen_path = shape.get();
        ToolData().pen_clicks = 0;
        Page()->AddObject(std::move(shape), true, edit.Undo());
        RecordPath(edit);
        return node;
    }

    void BeginPath(CVX_VornPathPoint& node)
    {
        PenPath()->Path().BeginPenEdit(node, false);
        Selection().Clear();
        Selection().AddObject(PenPath());
        Workspace().Notify(Change::Objects | Change::Selection);
        canvas_.SetCursorKind(Cursor::Pen);
    }

    HoveredObject hovered_{canvas_};
    std::optional<Point> marked_node_;   // under the pointer, in internal units
    std::optional<Point> lifted_handle_; // where the floating segment began, from its node
    Point closing_offset_;               // from the pointer to the first node, which the handle is measured from
    int32_t new_path_id_ = -1;           // of the last path that the pen began itself
    const CVX_UndoAction* first_step_ = nullptr; // which added that; only to compare with
    bool lends_stroke_ = false;                  // to that, until it is closed and its fill is all there is to see
    bool closing_ = false;                       // this press is on the first node
    bool suspended_ = false;
};

} // namespace

ToolPtr MakePenTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_Draw>(canvas);
}
