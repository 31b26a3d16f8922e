// What lies under the pointer, in a rectangle, in a lasso or across a line.
#include "document/objects/drawing.h"
#include "document/project/selection.h"
#include "geometry/plane.h"

#include <functional>

namespace {

constexpr double K = InternalUnitsFactor;

// A rectangle in user units as bounds; negative sizes lead left and up.
Bounds InternalRect(double x, double y, double width, double height)
{
    const double left = x * K + std::min(width * K, 0.0);
    const double top = y * K + std::min(height * K, 0.0);
    return {left, top, left + std::abs(width * K), top + std::abs(height * K)};
}

// Offers the children of the root to the call, from the front to the back; folders are entered. Hidden and locked ones
// end the walk where it begins only.
int CountMatches(CVX_VornObject& root, const std::function<bool(CVX_VornObject&)>& matches)
{
    if (!root.IsVisible() || root.IsLocked())
        return 0;
    int count = 0;
    for (size_t i = root.Children().size(); i-- > 0;) {
        CVX_VornObject& child = *root.Children()[i];
        count += child.GetType() == CVX_VornObjectType::Folder ? CountMatches(child, matches) : matches(child);
    }
    return count;
}

bool AddMatch(CVX_VornObject& object, CVX_VornSelection* selection)
{
    if (selection)
        selection->AddObject(&object, false);
    return true;
}

} // namespace

// Single objects

bool CVX_VornObject::HitTest(double x, double y, double tolerance_x, double tolerance_y) const
{
    const Point at = Point{x, y} * K;
    Bounds box = GetHullBounds();
    if (const CVX_VornSubpath* drawn = path_.Current(); drawn && drawn->Points().size() > 1)
        box.Include(drawn->Points()[1]->Position());
    else if (IsEmpty())
        return false;

    const bool level = at.y >= box.top - tolerance_y && at.y <= box.bottom + tolerance_y;
    const bool upright = at.x >= box.left - tolerance_x && at.x <= box.right + tolerance_x;
    return (level && upright) || (level && box.Width() < 1 && std::abs(at.x - box.right) < 1) ||
           (upright && box.Height() < 1 && std::abs(at.y - box.bottom) < 1);
}

bool CVX_VornObject::IsPointOnPath(double x, double y, ContourFlags flags)
{
    constexpr double WidestReach = 5; // of an outline
    if (IsContainer()) {
        return std::ranges::any_of(children_, [&](const ObjectPtr& child) {
            return child->HitTest(x, y, WidestReach, WidestReach) && child->IsPointOnPath(x, y, flags);
        });
    }
    ObjectStyle style = ObjectStyle::Normal;
    GetStyle(style);
    if (IsBlackout(style))
        flags |= SkipInner;
    const Point at = Point{x, y} * K;
    const CVX_VornPathList& outline = GetOutlinePath();
    const CVX_VornPathList& shown = GetEffectivePath(); // the lines or stones in its place
    const auto is_on = [&](const CVX_VornPathList& path) {
        const bool is_area = !flags.Has(OutlineIfUnfilled) || (path.owner && path.owner->IsPathFilled());
        const double reach = stroke_width_ / 2 + ReachInPixels / CurrentZoom; // of a line that is seen close up
        return path.HitTestPoint(at, flags) &&
               (is_area || CurrentZoom <= 1 || path.HitTestSegment(at, 1, nullptr, reach));
    };
    return is_on(outline) || (&shown != &outline && is_on(shown));
}

bool CVX_VornObject::BoundsContain(const CVX_VornObject* other) const
{
    return other && GetBounds().Contains(other->GetBounds());
}

bool CVX_VornObject::IsInRect(double x, double y, double width, double height, bool overlap_only) const
{
    const Bounds rect = InternalRect(x, y, width, height);
    const Bounds& box = GetBounds();
    if (overlap_only)
        return rect.Overlaps(box);
    return rect.left <= box.left && box.right < rect.right && rect.top <= box.top && box.bottom < rect.bottom;
}

bool CVX_VornObject::IsCrossedByLine(double x0, double y0, double x1, double y1) const
{
    const Point from = Point{x0, y0} * K;
    const Point to = Point{x1, y1} * K;
    const Bounds& box = GetBounds();
    if (box.Contains(from) && box.Contains(to))
        return true;
    const Point corners[] = {
        {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
    for (int i = 0; i < 4; ++i) {
        if (IntersectSegments(from, to, corners[i], corners[(i + 1) % 4]) > SegmentCrossing::None)
            return true;
    }
    return false;
}

bool CVX_VornObject::OverlapsPath(CVX_VornSubpath& lasso, bool inside_only)
{
    const Bounds& box = lasso.pointBounds;
    if (inside_only ? !box.Contains(GetBounds()) : !box.Overlaps(GetBounds()))
        return false;
    if (!children_.empty())
        return std::ranges::any_of(children_,
                                   [&](const ObjectPtr& child) { return child->OverlapsPath(lasso, inside_only); });
    for (const auto& subpath : GetOutlinePath().Subpaths()) {
        const NestingRole role = subpath->nestingRole;
        if (role == NestingRole::Inner)
            continue;
        const bool matches = inside_only ? lasso.ContainsSubpath(*subpath) : lasso.IntersectsSubpath(*subpath);
        subpath->nestingRole = role;
        if (matches)
            return true;
    }
    return false;
}

// Selecting below an object

int CVX_VornObject::SelectCrossingLine(double x0, double y0, double x1, double y1, CVX_VornSelection* selection)
{
    return CountMatches(*this, [&](CVX_VornObject& child) {
        return child.IsCrossedByLine(x0, y0, x1, y1) && AddMatch(child, selection);
    });
}

int CVX_VornObject::SelectInRect(double x, double y, double width, double height, CVX_VornSelection* selection,
                                 SelectFlags flags)
{
    return CountMatches(*this, [&](CVX_VornObject& child) {
        return child.IsInRect(x, y, width, height, flags.Has(TouchingCounts)) && AddMatch(child, selection);
    });
}

int CVX_VornObject::SelectInRectForNodes(double x, double y, double width, double height, CVX_VornSelection* selection,
                                         SelectFlags flags)
{
    return CountMatches(*this, [&](CVX_VornObject& child) {
        return child.IsInRect(x, y, width, height, flags.Has(TouchingCounts)) && child.HasEditableNodes() &&
               AddMatch(child, selection);
    });
}

int CVX_VornObject::SelectInsidePath(CVX_VornSubpath& lasso, CVX_VornSelection* selection, SelectFlags flags)
{
    return CountMatches(*this, [&](CVX_VornObject& child) {
        return child.OverlapsPath(lasso, !(flags & TouchingCounts)) && AddMatch(child, selection);
    });
}

CVX_VornObject* CVX_VornObject::PickChild(double x, double y, CVX_VornSelection* selection, double tolerance_x,
                                          double tolerance_y, PickFlags flags)
{
    if (!visible_ || locked_)
        return nullptr;
    for (size_t i = children_.size(); i-- > 0;) {
        CVX_VornObject& child = *children_[i];
        if (!child.visible_ || child.locked_)
            continue;
        if (child.type_ == CVX_VornObjectType::Folder) {
            if (CVX_VornObject* hit = child.PickChild(x, y, selection, tolerance_x, tolerance_y, flags))
                return hit;
            continue;
        }
        if (!child.HitTest(x, y, tolerance_x, tolerance_y))
            continue;
        if ((flags & PickOnPath) && !child.IsPointOnPath(x, y, FlagIf(flags.Has(PickWideOutline), WideOutline)))
            continue;
        if (selection)
            selection->AddObject(&child, flags.Has(PickToggles));
        return &child;
    }
    return nullptr;
}
