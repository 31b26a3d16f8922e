// What a cut job gets of an object, and the operations on its own contours.
#include "document/effects/dash.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"

namespace {

constexpr double K = InternalUnitsFactor;

// The bounds of points that lost their fractions
struct IntegerBounds {
    Bounds box;
    size_t count = 0;

    void Add(Point point)
    {
        const Point whole = {std::trunc(point.x), std::trunc(point.y)};
        if (count++ == 0)
            box = Bounds::Of(whole);
        else
            box.Include(whole);
    }
    void AddLeaves(const CVX_VornObject& object)
    {
        for (const ObjectPtr& child : object.Children())
            AddLeaves(*child);
        if (object.GetType() == CVX_VornObjectType::Image) {
            const Bounds& bounds = object.GetBounds();
            Add({bounds.left, bounds.top});
            Add({bounds.right, bounds.bottom});
            return;
        }
        for (const auto& subpath : object.Path().Subpaths()) {
            for (const CVX_VornPathPoint* point : subpath->Points())
                Add(point->Position());
        }
    }
};

// Without an end when no segment starts there
PathSegment SegmentFrom(CVX_VornPathPoint& start)
{
    CVX_VornPathPoint* next = start.Next();
    if (!next || !next->IsControl())
        return {&start, nullptr, nullptr, next};
    CVX_VornPathPoint* control2 = next->Next();
    return {&start, next, control2, control2 ? control2->Next() : nullptr};
}

} // namespace

bool CVX_VornObject::IsWelded() const
{
    bool weld = false;
    IsWeld(weld);
    return weld;
}

void CVX_VornObject::MarkIfOutsideRect(double left, double right, double top, double bottom, ObjectLinks& out)
{
    if (type_ == CVX_VornObjectType::Image || IsWelded())
        return;
    IntegerBounds points;
    points.AddLeaves(*this);
    outside_area_ = points.count > 1 && !Bounds{left * K, top * K, right * K, bottom * K}.Contains(points.box);
    if (outside_area_)
        out.push_back(this);
}

// Stand-ins

CutStandIns& CVX_VornObject::GetStandIns()
{
    return NeedExtras().stand_ins;
}

void CVX_VornObject::ClearStandIns()
{
    outside_area_ = false;
    if (extras_)
        extras_->stand_ins = {};
}

void CVX_VornObject::SetJobObject(ObjectPtr object, const CutJobKey* key)
{
    if (!object && !extras_)
        return;
    auto& tile_parts = GetStandIns().tile_parts;
    if (!key)
        tile_parts.clear();
    else if (object)
        tile_parts[key->number] = std::move(object);
    else
        tile_parts.erase(key->number);
}

CVX_VornObject* CVX_VornObject::GetCutObjectForJob(CutObjectFlags flags, const CutJobKey* key)
{
    const auto stands_in = [this](CVX_VornObject* object) {
        object->selected_ = IsSelected();
        return object;
    };
    // An object's dashes go before the object.
    const auto dash_of = [flags](CVX_VornObject& object) -> CVX_VornObject* {
        return flags & TakeDash ? object.DetachDashChild().release() : object.GetDashChild();
    };
    const auto dashed = [&](CVX_VornObject* object) {
        CVX_VornObject* dash = dash_of(*object);
        return stands_in(dash ? dash : object);
    };
    const auto clipped = [](const CVX_VornObject& object) {
        return object.extras_ ? object.extras_->stand_ins.clipped_copy : nullptr;
    };

    if (extras_) {
        const CutStandIns& stand_ins = extras_->stand_ins;
        for (const CutJobKey* job : {key, key ? key->source : nullptr}) {
            if (const auto found = job ? stand_ins.tile_parts.find(job->number) : stand_ins.tile_parts.end();
                found != stand_ins.tile_parts.end())
                return stands_in(found->second.get());
        }
        if (outside_area_ && clipped(*this))
            return dashed(clipped(*this));
        if (IsWelded()) {
            if (CVX_VornObject* result = stand_ins.weld_result)
                return dashed(clipped(*result) ? clipped(*result) : result);
            if (stand_ins.weld_substitute)
                return stand_ins.weld_substitute;
        }
    }
    if (CVX_VornObject* dash = dash_of(*this))
        return stands_in(dash);

    CutDrawType type = CutDrawType::Cut;
    GetCutDrawType(type);
    const bool skipped = ((flags & SkipPrintCutPrint) && type == CutDrawType::PrintCutPrint) ||
                         ((flags & SkipPrintCutCut) && type == CutDrawType::PrintCutCut);
    return IsWelded() || outside_area_ || skipped ? nullptr : this;
}

void CollectCutPaths(CVX_VornObject& object, CVX_VornPathListReference& out)
{
    out.Clear();
    if (!object.CanBeCut())
        return;
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    CVX_VornObject* stands_for_it = object.GetGeneratedChild();
    if (!stands_for_it && style == ObjectStyle::Shadow)
        stands_for_it = object.GetShadowObject();
    if (stands_for_it)
        return CollectCutPaths(*stands_for_it, out);
    object.GetOutlinePath().CollectSubpathsInto(out, FlagIf(IsBlackout(style), SkipInner));
}

// The own contours. Those of a container are its children's.

void CVX_VornObject::ClosePaths()
{
    PassOn(*this, &CVX_VornObject::ClosePaths);
    bool any = false;
    for (const auto& subpath : path_.Subpaths()) {
        if (subpath->closed)
            continue;
        subpath->Close();
        any = true;
    }
    if (!any)
        return;
    MarkModified();
    RefreshTextOnPath();
}

void CVX_VornObject::ReversePaths()
{
    PassOn(*this, &CVX_VornObject::ReversePaths);
    if (path_.Subpaths().empty())
        return;
    for (const auto& subpath : path_.Subpaths())
        subpath->Reverse();
    MarkModified();
    RefreshTextOnPath();
}

void CVX_VornObject::RemoveInnerSubpaths()
{
    path_.RemoveInnerSubpaths();
}

void CVX_VornObject::ClearPointMarks()
{
    for (const auto& subpath : GetOutlinePath().Subpaths()) {
        for (CVX_VornPathPoint* point : subpath->Points())
            point->handleShown = false;
    }
}

void CVX_VornObject::ApplyPageOffset(double dx, double dy, double height, bool flip_y)
{
    PassOn(*this, [&](CVX_VornObject& child) { child.ApplyPageOffset(dx, dy, height, flip_y); });
    path_.OffsetAndFlip(dx, dy, height, flip_y);
}

bool InsertPathPointOnSegment(double x, double y, CVX_VornPathPoint* a, CVX_VornPathPoint* b)
{
    if (!a || !b || !a->subpath || a->subpath != b->subpath)
        return false;
    CVX_VornSubpath& subpath = *a->subpath;
    const Point at = Point{x, y} * K;
    const auto insert = [&](size_t place, Point position, Point origin, PointKind kind) {
        CVX_VornPathPoint point(position, kind);
        point.SetOrigin(origin);
        subpath.InsertPointBefore(place, point);
    };

    const PathSegment segment = SegmentFrom(*a);
    if (segment.end != b)
        return false;
    if (segment.IsCurve()) {
        const double t = NearestPointOnBezier(segment.Bezier(), at).t;
        const auto [left, right] = segment.Bezier().Split(t);
        const auto [origin_left, origin_right] = segment.Bezier(&CVX_VornPathPoint::Origin).Split(t);
        segment.control1->SetPosition(left.control1);
        segment.control1->SetOrigin(origin_left.control1);
        segment.control2->SetPosition(right.control2);
        segment.control2->SetOrigin(origin_right.control2);
        const size_t place = segment.control2->index;
        insert(place, left.control2, origin_left.control2, PointKind::Control);
        insert(place + 1, left.end, origin_left.end, PointKind::Node);
        insert(place + 2, right.control1, origin_right.control1, PointKind::Control);
        return true;
    }
    const Point direction = b->Position() - a->Position();
    const double length = Dot(direction, direction);
    const double t = length > 0 ? std::clamp(Dot(at - a->Position(), direction) / length, 0.0, 1.0) : 0;
    insert(a->index + 1, a->Position() + t * direction, a->Origin() + t * (b->Origin() - a->Origin()), PointKind::Node);
    return true;
}
