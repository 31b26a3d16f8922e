// The outline of a polygon moved outwards or inwards.
#include "geometry/engine/shape.h"

namespace engine {

namespace {

// To the left of a direction, y growing downwards
Point LeftNormal(Point direction)
{
    return {direction.y, -direction.x};
}

Point UnitDirection(Point direction)
{
    return Length(direction) < 1e-7 ? Point{} : Normalized(direction);
}

// One corner: the end of the moved incoming edge, the start of the moved outgoing one, and what joins them.
class OffsetJoin {
public:
    OffsetJoin(Shape& outline, Point corner, double distance) : outline_(outline), corner_(corner), distance_(distance)
    {
    }

    void Add(Point incoming, Point outgoing, JoinKind join, double miterLimit)
    {
        const Point a = corner_ - distance_ * LeftNormal(incoming);
        const Point b = corner_ - distance_ * LeftNormal(outgoing);
        const double turn = Cross(incoming, outgoing);
        const bool parallel = std::abs(turn) < 1e-4;
        startOfOutgoing = endOfIncoming = last_ = outline_.AddPoint(a);
        if (parallel && Dot(incoming, outgoing) > 0.9999)
            return; // straight on
        if (!parallel && turn * distance_ > 0)
            JoinTo(corner_); // on the inner side of the turn
        else if (!parallel && join == JoinKind::Round)
            AddRoundJoinArc(a, b, static_cast<float>(std::abs(distance_)));
        else if (!parallel && join == JoinKind::Miter)
            AddMiter(a, incoming, outgoing, miterLimit);
        startOfOutgoing = JoinTo(b);
    }

    int endOfIncoming = -1, startOfOutgoing = -1;

private:
    int JoinTo(Point to)
    {
        const int point = outline_.AddPoint(to);
        outline_.AddEdge(last_, point);
        return last_ = point;
    }

    void AddRoundJoinArc(Point a, Point b, float radius)
    {
        if (radius < 0.5F || Dot(a - b, a - b) / radius < 2)
            return;
        Point spoke = a - corner_;
        const double turn = Cross(spoke, b - corner_);
        const double angle = std::abs(std::atan2(turn, Dot(spoke, b - corner_)));
        const double step = 10 / (radius + 10) + 0.02;
        const double cosine = std::cos(step), sine = turn < 0 ? -std::sin(step) : std::sin(step);
        for (int i = static_cast<int>(angle / step); i > 0; --i) {
            spoke = {spoke.x * cosine - spoke.y * sine, spoke.x * sine + spoke.y * cosine};
            JoinTo(corner_ + spoke);
        }
    }

    // The limit is a distance from the corner. A longer tip is cut off there, its ends joined crosswise.
    void AddMiter(Point a, Point incoming, Point outgoing, double miterLimit)
    {
        const double size = std::abs(distance_);
        const Point middle = Normalized((LeftNormal(incoming) + LeftNormal(outgoing)) * (distance_ > 0 ? -1 : 1));
        const double cosine = std::abs(Dot(middle, LeftNormal(outgoing)));
        const double tip = size / cosine;
        const double cut = std::max(cosine * size, miterLimit);
        if (tip <= cut) {
            JoinTo(corner_ + tip * middle);
            return;
        }
        const Point center = corner_ + cut * middle;
        Point aside = LeftNormal(middle) * ((tip - cut) * cosine / std::abs(Dot(middle, outgoing)));
        if (Dot(aside, a - corner_) < 0)
            aside = -aside;
        JoinTo(center - aside);
        JoinTo(center + aside);
    }

    Shape& outline_;
    const Point corner_;
    const double distance_;
    int last_ = -1;
};

} // namespace

int Shape::OffsetOf(const Shape& source, double distance, JoinKind join, double miterLimit)
{
    if (distance == 0) {
        *this = source;
        return Done;
    }
    if (&source == this)
        return OffsetOf(Shape(source), distance, join, miterLimit);
    Reset();
    if (source.points.size() < 2 || source.edges.size() < 2 || source.kind != Polygon)
        return UnusableInput;

    const int count = static_cast<int>(source.edges.size());
    std::vector<int> starts(count), ends(count); // of the moved edges
    for (int edge = 0; edge < count; ++edge) {
        // The edge that ends at the corner and bounds the same region on the side of the offset
        const int corner = source.edges[edge].start;
        const int before = distance > 0 ? source.NextAround(corner, edge) : source.PreviousAround(corner, edge);
        OffsetJoin joint(*this, source.points[corner], distance);
        joint.Add(UnitDirection(source.DirectionOf(before)), UnitDirection(source.DirectionOf(edge)), join, miterLimit);
        starts[edge] = joint.startOfOutgoing;
        ends[before] = joint.endOfIncoming;
    }
    for (int edge = 0; edge < count; ++edge)
        AddEdge(starts[edge], ends[edge]);
    return Done;
}

} // namespace engine
