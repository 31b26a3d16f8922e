#include "geometry/subpath.h"

#include "geometry/path_list.h"

CVX_VornSubpath::CVX_VornSubpath()
{
    color.red = color.green = color.blue = 1;
}

// The points lie in blocks that are filled once and never grown, so that they keep their addresses. What is deleted
// leaves its place empty until the whole contour is cleared.
CVX_VornPathPoint& CVX_VornSubpath::Store(const CVX_VornPathPoint& point)
{
    if (blocks_.empty() || blocks_.back().size() == blocks_.back().capacity())
        blocks_.emplace_back().reserve(std::clamp<size_t>(points_.size(), 8, 4096));
    CVX_VornPathPoint& stored = blocks_.back().emplace_back(point);
    stored.subpath = this;
    return stored;
}

void CVX_VornSubpath::Reserve(size_t count)
{
    points_.reserve(count);
    blocks_.emplace_back().reserve(count);
}

void CVX_VornSubpath::Renumber(size_t from)
{
    for (size_t i = from; i < points_.size(); ++i)
        points_[i]->index = static_cast<uint32_t>(i);
}

void CVX_VornSubpath::Erase(size_t from, size_t to)
{
    for (size_t i = from; i < to; ++i) {
        if (points_[i] == activeNode)
            activeNode = nullptr;
        points_[i]->subpath = nullptr;
    }
    points_.erase(points_.begin() + from, points_.begin() + to);
    Renumber(from);
}

CVX_VornPathPoint* CVX_VornSubpath::FirstNode() const
{
    return points_.empty() ? nullptr : points_.front()->NextNode();
}

CVX_VornPathPoint* CVX_VornSubpath::LastNode() const
{
    return points_.empty() ? nullptr : points_.back()->PrevNode();
}

// Building

CVX_VornPathPoint& CVX_VornSubpath::AppendPoint(const CVX_VornPathPoint& point)
{
    return InsertPointBefore(points_.size(), point);
}

CVX_VornPathPoint& CVX_VornSubpath::InsertPointBefore(size_t position, const CVX_VornPathPoint& point)
{
    CVX_VornPathPoint& stored = Store(point);
    points_.insert(points_.begin() + position, &stored);
    Renumber(position);
    if (points_.size() < 2)
        pointBounds = Bounds::Of(stored.Position());
    else
        pointBounds.Include(stored.Position());
    return stored;
}

CVX_VornPathPoint& CVX_VornSubpath::AppendMovePoint(const CVX_VornPathPoint& point)
{
    CVX_VornPathPoint& stored = AppendPoint(point);
    pointBounds = outlineBounds = Bounds::Of(stored.Position());
    return stored;
}

CVX_VornPathPoint& CVX_VornSubpath::AppendLinePoint(const CVX_VornPathPoint& point)
{
    CVX_VornPathPoint& stored = AppendPoint(point);
    outlineBounds = pointBounds;
    return stored;
}

void CVX_VornSubpath::CurveToPoints(const CVX_VornPathPoint& control1, const CVX_VornPathPoint& control2,
                                    const CVX_VornPathPoint& end)
{
    if (points_.empty())
        return;
    AppendPoint(control1);
    AppendPoint(control2);
    AppendLinePoint(end);
}

void CVX_VornSubpath::MoveTo(Point to)
{
    AppendMovePoint(CVX_VornPathPoint(to));
}

void CVX_VornSubpath::LineTo(Point to)
{
    AppendLinePoint(CVX_VornPathPoint(to));
}

void CVX_VornSubpath::CurveTo(Point control1, Point control2, Point to)
{
    CurveToPoints(CVX_VornPathPoint(control1, PointKind::Control), CVX_VornPathPoint(control2, PointKind::Control),
                  CVX_VornPathPoint(to));
}

void CVX_VornSubpath::QuadTo(Point control, Point to)
{
    if (points_.empty())
        return;
    const Point from = points_.back()->Position();
    CurveTo(from + (control - from) * (2.0 / 3), to + (control - to) * (2.0 / 3), to);
}

void CVX_VornSubpath::AddCircle(const Bounds& square)
{
    const double radius = square.Width() / 2;
    const Point center = {square.left + radius, (square.top + square.bottom) / 2};
    AddEllipse(center, radius, radius);
}

void CVX_VornSubpath::AddEllipse(Point center, double radius_x, double radius_y)
{
    const Point x = {radius_x, 0}, y = {0, radius_y};
    const Point handle_x = x * CircleHandle, handle_y = y * CircleHandle;
    MoveTo(center - x);
    CurveTo(center - x - handle_y, center - y - handle_x, center - y);
    CurveTo(center - y + handle_x, center + x - handle_y, center + x);
    CurveTo(center + x + handle_y, center + y + handle_x, center + y);
    CurveTo(center + y - handle_x, center - x + handle_y, center - x);
}

void CVX_VornSubpath::Close()
{
    CVX_VornPathPoint* first = FirstNode();
    CVX_VornPathPoint* last = LastNode();
    if (closed || !first || first == last)
        return;
    if (Distance(first->Position(), last->Position()) > 0.01)
        last = &AppendPoint(CVX_VornPathPoint(first->Position()));
    last->JoinTo(*first);
    closed = true;
}

bool CVX_VornSubpath::DetectClosed()
{
    closed = false;
    if (points_.empty())
        return false;
    const Point first = points_.front()->Origin();
    const Point last = points_.back()->Origin();
    if (!AreNear(first, last, 0.5))
        return false;
    closed = true;

    // Nodes that repeat the end
    size_t count = points_.size();
    while (count >= 2 && !points_[count - 2]->IsControl() && AreNear(points_[count - 2]->Origin(), last, 0.1))
        --count;
    Erase(count, points_.size());

    // A curve at the end that goes nowhere. The node before it has to close the contour in its place.
    if (count < 4 || !points_[count - 2]->IsControl() || !points_[count - 3]->IsControl())
        return true;
    const CVX_VornPathPoint& node = *points_[count - 4];
    if (!node.IsControl() && AreNear(node.Origin(), points_[count - 2]->Origin(), 0.1) &&
        AreNear(node.Origin(), points_[count - 3]->Origin(), 0.5) && AreNear(node.Origin(), first, 0.5))
        Erase(count - 3, count);
    return true;
}

// Removing and reordering points

void CVX_VornSubpath::Clear()
{
    points_ = {};
    blocks_.clear();
    activeNode = nullptr;
}

void CVX_VornSubpath::StripLeadingControlPoints()
{
    size_t first = 0;
    while (first < points_.size() && points_[first]->IsControl())
        ++first;
    if (first > 0)
        Erase(0, first);
}

void CVX_VornSubpath::MovePointsTo(CVX_VornSubpath& target)
{
    target.Clear();
    target.points_.swap(points_);
    target.blocks_.swap(blocks_);
    for (CVX_VornPathPoint* point : target.points_)
        point->subpath = &target;
    activeNode = nullptr;
}

void CVX_VornSubpath::Reverse()
{
    std::reverse(points_.begin(), points_.end());
    Renumber(0);
}

void CVX_VornSubpath::Pack()
{
    size_t room = 0;
    for (const auto& block : blocks_)
        room += block.capacity();
    if (room - points_.size() <= room / 16)
        return;
    const auto old_points = std::exchange(points_, {});
    const auto old_blocks = std::exchange(blocks_, {});
    const CVX_VornPathPoint* old_active = std::exchange(activeNode, nullptr);
    Reserve(old_points.size());
    for (const CVX_VornPathPoint* point : old_points) {
        points_.push_back(&Store(*point));
        if (point == old_active)
            activeNode = points_.back();
    }
}

// Copies

std::unique_ptr<CVX_VornSubpath> CVX_VornSubpath::Clone(ContourFlags flags) const
{
    if ((flags & SkipInner) && nestingRole == NestingRole::Inner)
        return nullptr;
    auto copy = std::make_unique<CVX_VornSubpath>();
    copy->Reserve(points_.size());
    for (const CVX_VornPathPoint* point : points_)
        copy->points_.push_back(&copy->Store(point->Clone(flags.Has(BakePositions))));
    copy->Renumber(0);
    copy->pointBounds = pointBounds;
    copy->outlineBounds = outlineBounds;
    copy->nestingRole = nestingRole;
    copy->closed = closed;
    copy->pierce = pierce;
    return copy;
}

std::unique_ptr<CVX_VornSubpath> CVX_VornSubpath::CloneFromOriginal() const
{
    auto copy = std::make_unique<CVX_VornSubpath>();
    copy->Reserve(points_.size());
    for (const CVX_VornPathPoint* point : points_)
        copy->AppendPoint(CVX_VornPathPoint(point->Origin(), point->kind, point->nodeMode));
    copy->color = color;
    copy->closed = closed;
    copy->pierce = pierce;
    return copy;
}

// Bounds

static Bounds OutlineBox(const CVX_VornSubpath& subpath, PositionOf position)
{
    const CVX_VornPathPoint* first = subpath.FirstNode();
    if (!first)
        return {};
    Bounds box = Bounds::Of((first->*position)());
    for (const PathSegment& segment : subpath.Segments()) {
        if (segment.IsCurve())
            segment.Bezier(position).GrowBounds(box);
        else
            box.Include((segment.end->*position)());
    }
    return box;
}

void CVX_VornSubpath::RecomputeBounds()
{
    pointBounds = outlineBounds = {};
    const CVX_VornPathPoint* first = FirstNode();
    if (!first)
        return;
    pointBounds = outlineBounds = Bounds::Of(first->Position());
    for (const PathSegment& segment : Segments()) {
        if (segment.IsCurve()) {
            pointBounds.Include(segment.control1->Position());
            pointBounds.Include(segment.control2->Position());
            segment.Bezier().GrowBounds(outlineBounds);
        }
        pointBounds.Include(segment.end->Position());
        outlineBounds.Include(segment.end->Position());
    }
}

void CVX_VornSubpath::RefreshBounds()
{
    RecomputeBounds();
    if (ownerList)
        ownerList->UpdateBoundsAndNotify();
}

Bounds CVX_VornSubpath::GetBounds() const
{
    return OutlineBox(*this, &CVX_VornPathPoint::Position);
}

Bounds CVX_VornSubpath::GetOriginalBounds() const
{
    return OutlineBox(*this, &CVX_VornPathPoint::Origin);
}

// Moving

void CVX_VornSubpath::Translate(Point offset)
{
    for (CVX_VornPathPoint* point : points_) {
        point->SetPosition(point->Position() + offset);
        point->SetOrigin(point->Origin() + offset);
    }
    pointBounds.Move(offset);
    outlineBounds.Move(offset);
}

void CVX_VornSubpath::Transform(const CVX_Matrix3x3& matrix)
{
    for (CVX_VornPathPoint* point : points_)
        point->SetPosition(matrix.Map(point->Origin()));
    RecomputeBounds();
}

void CVX_VornSubpath::TransformBake(const CVX_Matrix3x3& matrix)
{
    for (CVX_VornPathPoint* point : points_)
        point->Place(matrix.Map(point->Origin()));
    RecomputeBounds();
}

void CVX_VornSubpath::TransformPerspective(const CVX_Matrix3x3& matrix)
{
    for (CVX_VornPathPoint* point : points_) {
        const Point mapped = matrix.MapPerspective(point->Origin());
        if (std::isfinite(mapped.x) && std::isfinite(mapped.y)) // on the horizon a point stays where it is
            point->SetPosition(mapped);
    }
    RecomputeBounds();
}

void CVX_VornSubpath::OffsetAndFlip(double dx, double dy, double height, bool flip)
{
    for (CVX_VornPathPoint* point : points_) {
        const double y = point->originY - dy;
        point->Place({point->originX - dx, flip ? height - y : y});
    }
    RecomputeBounds();
}
