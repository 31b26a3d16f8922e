/*
 * Keeps a directed graph in two vectors whose positions serve as point and edge numbers. Each edge
 * sits in two doubly linked lists, one per end, threaded through the edges as numbers with -1 for
 * none. New edges go to the end of a list, so walking around a point is clockwise only after
 * SortEdgesAroundPoints, which leaves setting kind to its caller.
 */
#include "geometry/engine/shape.h"

#include <cstdint>

namespace engine {

double SnapToGrid(double value)
{
    // The cast cuts towards zero: 0.05 gives 2.1, so 2 steps or 0.0625, while -1 gives -31.5, so
    // -31 steps.
    const double steps = value * 32 + 0.5;
    // Negated so that NaN also returns here; casting it would be undefined.
    if (!(std::abs(steps) < INT32_MAX))
        return value; // off the grid
    return static_cast<int32_t>(steps) / 32.0;
}

void Shape::Reset(size_t pointCapacity, size_t edgeCapacity)
{
    kind = Polygon;
    points.clear();
    edges.clear();
    points.reserve(pointCapacity);
    edges.reserve(edgeCapacity);
}

int Shape::AddPoint(Point at)
{
    points.push_back({at});
    return static_cast<int>(points.size()) - 1;
}

int Shape::AddEdge(int from, int to)
{
    // An edge from a point to itself would need two places in one list, which Next and Previous
    // could not tell apart.
    if (from == to || from < 0 || to < 0)
        return -1;
    kind = RawGraph;
    const int edge = static_cast<int>(edges.size());
    edges.push_back({from, to});
    ++points[from].outDegree;
    ++points[to].inDegree;
    Attach(from, edge);
    Attach(to, edge);
    return edge;
}

void Shape::RemoveEdge(int edge)
{
    if (edge < 0 || edge >= static_cast<int>(edges.size()))
        return;
    kind = RawGraph;
    const int start = edges[edge].start, end = edges[edge].end;
    Detach(start, edge);
    Detach(end, edge);
    --points[start].outDegree;
    --points[end].inDegree;

    const int last = static_cast<int>(edges.size()) - 1;
    // The last edge fills the gap, so its neighbours at both ends must learn its new number: of
    // five edges, removing 1 turns 4 into 1. Detaching came first, so the copied links no longer
    // mention the removed edge.
    if (edge != last) {
        edges[edge] = edges[last];
        for (const int point : {edges[edge].start, edges[edge].end}) {
            const int before = Previous(point, edge), after = Next(point, edge);
            Link(point, before, edge);
            Link(point, edge, after);
        }
    }
    edges.pop_back();
}

void Shape::ReverseEdge(int edge)
{
    ShapeEdge& e = edges[edge];
    --points[e.start].outDegree;
    ++points[e.start].inDegree;
    --points[e.end].inDegree;
    ++points[e.end].outDegree;
    // The links change sides with the ends, so both lists keep their order and the neighbours need
    // no update.
    e = {e.end, e.start, e.nextAtEnd, e.prevAtEnd, e.nextAtStart, e.prevAtStart};
}

bool Shape::IsBalanced() const
{
    return std::all_of(points.begin(), points.end(), [](const ShapePoint& p) { return p.inDegree == p.outDegree; });
}

int& Shape::Next(int point, int edge)
{
    return edges[edge].start == point ? edges[edge].nextAtStart : edges[edge].nextAtEnd;
}

int& Shape::Previous(int point, int edge)
{
    return edges[edge].start == point ? edges[edge].prevAtStart : edges[edge].prevAtEnd;
}

void Shape::Link(int point, int before, int after)
{
    (before < 0 ? points[point].firstEdge : Next(point, before)) = after;
    (after < 0 ? points[point].lastEdge : Previous(point, after)) = before;
}

void Shape::Attach(int point, int edge)
{
    // Must run before lastEdge is overwritten below; in an empty list that is -1, and firstEdge is
    // set.
    Link(point, points[point].lastEdge, edge);
    Link(point, edge, -1);
}

void Shape::Detach(int point, int edge)
{
    Link(point, Previous(point, edge), Next(point, edge));
}

int Shape::NextAround(int point, int edge) const
{
    const int next = edges[edge].NextAt(point);
    // An edge alone at its point is its own neighbour.
    return next < 0 ? points[point].firstEdge : next;
}

int Shape::PreviousAround(int point, int edge) const
{
    const int previous = edges[edge].PreviousAt(point);
    return previous < 0 ? points[point].lastEdge : previous;
}

int CompareEdgeDirections(Point u, Point v, bool uOutgoing, bool vOutgoing)
{
    // Eighths of the circle, clockwise on the screen
    const auto octant = [](Point d) {
        // Even numbers are the axes, odd ones the quadrants between: (0, -1) gives 0, (1, -1)
        // gives 1. A zero vector sorts first.
        if (d.x == 0)
            return d.y == 0 ? -1 : d.y < 0 ? 0 : 4;
        if (d.x > 0)
            return d.y < 0 ? 1 : d.y == 0 ? 2 : 3;
        return d.y > 0 ? 5 : d.y == 0 ? 6 : 7;
    };
    const int first = octant(u), second = octant(v);
    if (first != second)
        return first < second ? 1 : -1;
    // Within a quadrant the angle stays below 90 degrees, so the sign alone decides.
    const double turn = Cross(u, v);
    if (std::abs(turn) > 1e-6)
        return turn > 0 ? 1 : -1;
    return vOutgoing - uOutgoing;
}

void Shape::SortEdgesAroundPoints()
{
    struct Direction {
        Point away;
        bool outgoing;
        int edge;
    };
    const auto comesBefore = [](const Direction& u, const Direction& v) {
        return CompareEdgeDirections(u.away, v.away, u.outgoing, v.outgoing) > 0;
    };
    std::vector<Direction> around;
    for (int point = 0; point < static_cast<int>(points.size()); ++point) {
        around.clear();
        for (int edge = points[point].firstEdge; edge >= 0; edge = Next(point, edge)) {
            const bool outgoing = edges[edge].start == point;
            around.push_back({points[edges[edge].OtherEnd(point)] - points[point], outgoing, edge});
        }
        if (std::is_sorted(around.begin(), around.end(), comesBefore))
            continue;
        std::stable_sort(around.begin(), around.end(), comesBefore);
        // Starting from -1 sets firstEdge; the call after the loop sets lastEdge.
        int before = -1;
        for (const Direction& direction : around) {
            Link(point, before, direction.edge);
            before = direction.edge;
        }
        Link(point, before, -1);
    }
}

} // namespace engine
