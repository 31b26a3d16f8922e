/*
 * Holds what tools with drags have in common: the course of a drag, the rubber band, the hovered
 * object, the search for the object at a point, and ways to move, add and commit. The start and
 * current points of a drag live in the canvas's session, so the band keeps no points and works
 * only between BeginDrag and EndDrag. Points are in user units; they are multiplied by
 * InternalUnitsFactor wherever they meet an object's bounds.
 */
#include "ui/tools/drag_tool.h"

#include "document/objects/drawing.h"
#include "foundation/settings/preferences.h"
#include "operations/picking.h"
#include "ui/canvas/overlays.h"

// ---- The drag ----

void DragTool::OnMouseDown(const Pointer& pointer)
{
    // The session has to be open before the tool's own StartDrag runs.
    canvas_.BeginDrag(pointer.at, mode_);
    StartDrag();
}

void DragTool::OnMouseMove(const Pointer& pointer)
{
    if (IsDragging())
        TrackDrag(pointer.at);
}

void DragTool::Cancel()
{
    // What was dragged so far is finished, not dropped, while the session is still there.
    if (IsDragging())
        FinishDrag();
    canvas_.EndDrag();
}

bool IsStillClick(CVX_VornControlMatUI& canvas, Point at)
{
    // The slip is the same on screen at any zoom: at 10 pixels per unit it is 0.25 units. Once the
    // drag has started, the answer stays false.
    constexpr double slip = 2.5; // pixels
    const CVX_VornDragSession& drag = canvas.GetDrag();
    return !drag.started && AreNear(at, drag.start, slip / canvas.GetView().PixelsPerUnit());
}

// ---- The rubber band ----

Bounds RubberBand::GetArea() const
{
    return Bounds::Of(canvas_.GetDrag().start, canvas_.GetDrag().current);
}

void RubberBand::Stretch(Point to) const
{
    canvas_.GetDrag().current = to;
    canvas_.ShowFrameFeedback(Scaled(GetArea(), InternalUnitsFactor));
}

void RubberBand::Shift(Point to) const
{
    // Moves the band without resizing it. From (10, 10) to (30, 20), a shift to (35, 25) puts the
    // start at (15, 15). It needs the old current point, which Stretch then overwrites.
    canvas_.GetDrag().start += to - canvas_.GetDrag().current;
    Stretch(to);
}

void RubberBand::Draw(CVX_GraphicsContext& context) const
{
    if (canvas_.GetDrag().start != canvas_.GetDrag().current)
        overlay::DrawDashedRectangle(context, canvas_.GetView(), GetArea(), overlay::Blue);
}

void RubberBand::SelectObjects(CVX_VornPage& page) const
{
    const Bounds area = GetArea();
    // The band replaces the selection, and with Shift it also takes objects that it only touches.
    page.selection.Clear();
    page.Root().SelectInRect(area.left, area.top, area.Width(), area.Height(), &page.selection,
                             FlagIf(canvas_.IsShiftDown(), TouchingCounts));
}

// ---- Objects ----

bool HoveredObject::Set(CVX_VornObject* object)
{
    // The same object again changes nothing and redraws nothing.
    if (std::exchange(object_, object) == object)
        return false;
    if (object && overlay::IsIntricate(*object))
        canvas_.ShowFrameFeedback(object->GetBounds());
    else if (object)
        canvas_.ShowFeedback(GetInkBounds(*object));
    else
        canvas_.HideFeedback();
    return true;
}

void HoveredObject::OnObjectDeleted(const CVX_VornObject& object)
{
    // Keeps the pointer from outliving its object.
    if (object_ == &object)
        object_ = nullptr;
}

// From far away an outline's own reach is about a pixel, so the places around the point are tried too.
static CVX_VornObject* FindObjectNear(CVX_VornObject& object, Point at, double reach, ContourFlags flags)
{
    if (!object.IsVisible() || object.IsLocked())
        return nullptr;
    // Only folders and the root are searched inside, the last child first; anything else is tested
    // as a whole.
    if (object.GetType() == CVX_VornObjectType::Folder || object.GetType() == CVX_VornObjectType::Root) {
        for (size_t i = object.Children().size(); i-- > 0;) {
            if (CVX_VornObject* found = FindObjectNear(*object.Children()[i], at, reach, flags))
                return found;
        }
        return nullptr;
    }
    if (!object.HitTest(at.x, at.y, reach, reach))
        return nullptr;
    // The point itself goes first, then four places around it: with a reach of 10 internal units
    // they lie 6 away.
    for (const Point way : {Point{0, 0}, {0.6, 0}, {-0.6, 0}, {0, 0.6}, {0, -0.6}}) {
        const Point near = at + way * (reach / InternalUnitsFactor);
        if (object.IsPointOnPath(near.x, near.y, flags | WideOutline))
            return &object;
    }
    return nullptr;
}

// Selected objects go first, even when others cover them. Then the layers are searched from the
// last to the first, then the wider surroundings, and at the end comes a selected object whose box
// merely holds the point.
CVX_VornObject* FindPressedObject(const CVX_VornControlMatUI& canvas, Point at, Unfilled unfilled)
{
    CVX_VornPage& page = *canvas.GetWorkspace().GetCurrentPage();
    constexpr double WideReach = 5;
    const bool outline_only = unfilled == Unfilled::OutlineOnly;
    const Point internal = at * InternalUnitsFactor;
    CVX_VornObject* around = nullptr;
    for (CVX_VornObject* object : page.selection.Objects()) {
        const Bounds& bounds = object->GetBounds();
        // A cheap test that spares far objects the costlier one of their paths.
        if (!Grown(bounds, WideReach).Contains(internal))
            continue;
        if (object->IsPointOnPath(at.x, at.y, WideOutline | FlagIf(outline_only, OutlineIfUnfilled)))
            return object;
        if (!around && bounds.Contains(internal))
            around = object;
    }
    const auto& layers = page.Root().Children();
    for (size_t i = layers.size(); i-- > 0;) {
        if (CVX_VornObject* found = FindObjectAtPoint(at.x, at.y, *layers[i], FlagIf(outline_only, OutlineIfUnfilled)))
            return found;
    }
    // Tried only when no selected box holds the point, and when the reach is wide or the canvas is
    // touched.
    if (const double reach = canvas.GetReach(); !around && (reach > WideReach || canvas.IsTouched()))
        return FindObjectNear(page.Root(), at, reach, FlagIf(outline_only, OutlineIfUnfilled));
    return around;
}

Bounds GetSelectionInk(const CVX_VornSelection& selection)
{
    const auto only_orders = [](const CVX_VornObject* parent) {
        return !parent || parent->GetType() == CVX_VornObjectType::Folder ||
               parent->GetType() == CVX_VornObjectType::Root;
    };
    Bounds ink = selection.GetBounds();
    const CVX_VornObject* last = nullptr;
    for (const CVX_VornObject* object : selection.Objects()) {
        // Climbs to the outermost object below a folder or the root.
        while (!only_orders(object->GetParent())) // it may clip the others of its group, or carry their letters
            object = object->GetParent();
        // Neighbours in the selection that share a group give the same object, whose ink is then
        // measured once.
        if (std::exchange(last, object) != object && !object->IsEmpty())
            ink.Include(GetInkBounds(*object));
    }
    return ink;
}

void MoveSelectionByKey(CVX_VornControlMatUI& canvas, POINT direction, TextId undo_name)
{
    CVX_VornSelection& selection = *canvas.GetWorkspace().GetSelection();
    if (selection.IsEmpty())
        return;
    EditScope edit(canvas.GetWorkspace(), undo_name, Record::Transforms);
    // The old place is redrawn before the move and the new one after it, which is why the commit
    // needn't redraw.
    canvas.RedrawArea(GetSelectionInk(selection));
    const Point way = ToPoint(direction) * GetPreferences().arrow_key_increment;
    selection.MoveRight(way.x);
    selection.MoveDown(way.y);
    edit.CommitWithoutRedraw();
    canvas.RedrawArea(GetSelectionInk(selection));
}

CVX_VornObject* AddDrawnObject(CVX_VornControlMatUI& canvas, ObjectPtr object)
{
    // With neither fill nor stroke the object couldn't be seen.
    if (!object->HasFill() && !object->HasStroke())
        object->SetStrokeType(StrokeType::Color);
    CVX_VornObject* added = canvas.GetWorkspace().AddObject(std::move(object), AddFlag::NoRedraw);
    // Adding may fail, and the caller then gets null. The object itself has been handed over, so
    // only the returned pointer may be used.
    if (added) {
        canvas.RedrawArea(GetInkBounds(*added));
        canvas.GetWorkspace().UpdateTextObjects();
    }
    return added;
}

CVX_VornToolType GetTextToolFor(TextLayout layout)
{
    switch (layout) {
    case TextLayout::Vertical: return CVX_VornToolType::TextVert;
    case TextLayout::OnPath: return CVX_VornToolType::TextPath;
    case TextLayout::Arched: return CVX_VornToolType::TextArch;
    default: return CVX_VornToolType::Text;
    }
}

// Closes the edit in either case: what was not done is reverted and leaves no undo step.
void CommitIf(bool done, EditScope& edit)
{
    edit.MarkChanged(); // baking matrices counts as no change, but earlier undo steps rely on them
    if (done)
        edit.Commit();
    else
        edit.Revert();
}
