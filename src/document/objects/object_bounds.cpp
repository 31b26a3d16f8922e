// Where objects are and how large.
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"

#include <algorithm>

namespace {

constexpr double K = InternalUnitsFactor;

bool IsZero(const Bounds& box)
{
    return box == Bounds();
}

Bounds ClippedTo(const Bounds& cover, const Bounds& box)
{
    const Bounds seen = {std::max(box.left, cover.left), std::max(box.top, cover.top), std::min(box.right, cover.right),
                         std::min(box.bottom, cover.bottom)};
    return IsZero(box) || seen.left > seen.right || seen.top > seen.bottom ? cover : seen;
}

} // namespace

// Keeping bounds. Those of a leaf are its outline's; those of a container are computed when somebody reads them after a
// change below. What a stale container lies in is stale too, so marking ends at the first that is it already.

void CVX_VornObject::MarkBoundsStale()
{
    look_ = ++last_look_;
    bounds_stale_ = IsContainer();
    for (CVX_VornObject* above = parent_; above && !above->bounds_stale_; above = above->parent_)
        above->bounds_stale_ = true;
}

const Bounds& CVX_VornObject::GetBounds() const
{
    if (!IsContainer())
        return GetOutlinePath().outlineBounds;
    ComputeBounds();
    return bounds_;
}

const Bounds& CVX_VornObject::GetHullBounds() const
{
    if (!IsContainer())
        return GetOutlinePath().pointBounds;
    ComputeBounds();
    return hull_bounds_;
}

void CVX_VornObject::ComputeBounds() const
{
    if (!bounds_stale_)
        return;
    bounds_stale_ = false;
    bounds_ = hull_bounds_ = {};
    const CVX_VornObject* cover = GetClip(*this);
    for (const ObjectPtr& child : GetMembers(*this)) {
        const Bounds& hull = child->GetHullBounds();
        if (IsZero(hull))
            continue;
        if (IsZero(hull_bounds_)) {
            hull_bounds_ = hull;
            bounds_ = child->GetBounds();
        } else {
            hull_bounds_.Include(hull);
            bounds_.Include(child->GetBounds());
        }
    }
    if (cover && !cover->IsEmpty()) { // what it hides takes no room
        hull_bounds_ = ClippedTo(cover->GetHullBounds(), hull_bounds_);
        bounds_ = ClippedTo(cover->GetBounds(), bounds_);
    }
}

bool CVX_VornObject::IsEmpty() const
{
    return IsZero(GetHullBounds());
}

void CVX_VornObject::OnPathChanged()
{
    if (GetEffectChild(LatticePath))
        edit_state_ = EditState::Resized; // moving the lattice won't do
    MarkBoundsStale();
}

void CVX_VornObject::UpdateBoundsFromPath()
{
    path_.RecomputeBounds();
    if (effects_ && effects_->shadow)
        effects_->shadow->path_.RecomputeBounds();
    MarkBoundsStale();
}

void CVX_VornObject::RefreshBounds()
{
    MarkBoundsStale();
}

bool GetObjectsBounds(const ObjectLinks& objects, Bounds& out)
{
    out = {};
    for (const CVX_VornObject* object : objects) {
        const Bounds& bounds = object->GetBounds();
        if (IsZero(bounds))
            continue;
        if (IsZero(out))
            out = bounds;
        else
            out.Include(bounds);
    }
    out = {out.left / K, out.top / K, out.right / K, out.bottom / K};
    return !objects.empty();
}

// Placement

double CVX_VornObject::GetLeft() const
{
    return GetBounds().left / K;
}

double CVX_VornObject::GetTop() const
{
    return GetBounds().top / K;
}

double CVX_VornObject::GetWidth() const
{
    return GetBounds().Width() / K;
}

double CVX_VornObject::GetHeight() const
{
    return GetBounds().Height() / K;
}

void CVX_VornObject::GetPosition(double& x, double& y) const
{
    x = GetLeft();
    y = GetTop();
}

void CVX_VornObject::GetSize(double& width, double& height) const
{
    width = GetWidth();
    height = GetHeight();
}

bool CVX_VornObject::SetPosition(double x, double y)
{
    Translate(x - GetLeft(), y - GetTop(), StoreMatrix | OnPage);
    RefreshBounds();
    return true;
}

bool CVX_VornObject::SetSize(double width, double height)
{
    const double old_width = GetWidth();
    const double old_height = GetHeight();
    const double mirror_x = width < 0 ? -1 : 1;
    const double mirror_y = height < 0 ? -1 : 1;
    width = std::abs(width);
    height = std::abs(height);

    if (keep_aspect_ratio_ && width != 0 && height != 0 && old_width != 0 && old_height != 0) {
        if (width == old_width)
            width = old_width / old_height * height;
        else
            height = old_height / old_width * width;
    }
    const double sx = width != 0 && old_width != 0 ? width / old_width : 1;
    const double sy = height != 0 && old_height != 0 ? height / old_height : 1;
    Scale(mirror_x * sx, mirror_y * sy, StoreMatrix | OnPage);
    RefreshBounds();
    return true;
}

// Turning in place: about the center of the bounds, whatever pivot is set

bool CVX_VornObject::RotateAboutCenter(double angle)
{
    return RotateAboutCenterXY(angle, rotate_type_ == RotateType::Skew ? 0 : angle);
}

bool CVX_VornObject::RotateAboutCenterXY(double angle_x, double angle_y)
{
    const Point pivot = std::exchange(pivot_, GetBounds().Center() / K);
    RotateAboutPivot(angle_x, angle_y, StoreMatrix | OnPage);
    pivot_ = pivot;
    RefreshBounds();
    return true;
}

void CVX_VornObject::SetPivot(double x, double y)
{
    pivot_ = {x, y};
}

void CVX_VornObject::GetPivot(double& x, double& y) const
{
    x = pivot_.x;
    y = pivot_.y;
}
