#include "geometry/engine/path.h"
#include "geometry/engine/shape.h"

namespace engine {

void Shape::ToPath(Path& path) const
{
    if (points.size() < 2 || edges.size() < 2)
        return;
    if (kind != Polygon) {
        Shape sorted = *this;
        sorted.SortEdgesAroundPoints();
        sorted.kind = Polygon;
        return sorted.ToPath(path);
    }
    path.Clear();

    std::vector<bool> visited(edges.size());
    std::vector<int> parents(edges.size(), -1); // the edge from which the walk came
    std::vector<int> left(points.size());       // edges that start at the point and were not visited
    for (size_t point = 0; point < points.size(); ++point)
        left[point] = points[point].outDegree;
    const auto visit = [&](int edge) {
        visited[edge] = true;
        --left[edges[edge].start];
        return edges[edge].end;
    };
    // Where a contour that arrives by the edge goes on: clockwise the next edge that leaves.
    const auto findNext = [&](int edge) {
        const int point = edges[edge].end;
        if (left[point] == 0)
            return -1;
        int next = NextAround(point, edge);
        while (visited[next] || edges[next].start != point)
            next = NextAround(point, next);
        return next;
    };

    for (int point = 0; point < static_cast<int>(points.size()); ++point) {
        int edge = points[point].firstEdge;
        if (edge < 0 || visited[edge] || left[point] == 0)
            continue;
        while (edges[edge].start != point)
            edge = NextAround(point, edge);
        path.AddMoveTo(points[visit(edge)]);
        bool drawing = true;
        while (edge >= 0) {
            const int next = findNext(edge);
            if (next >= 0) {
                if (!drawing)
                    path.AddMoveTo(points[edges[edge].end]);
                drawing = true;
                path.AddLineTo(points[visit(next)]);
                parents[next] = edge;
                edge = next;
            } else {
                // Closed. Other contours may touch this one on its way.
                if (drawing)
                    path.AddClose();
                drawing = false;
                edge = parents[edge];
            }
        }
    }
}

} // namespace engine
