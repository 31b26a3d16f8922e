#include "geometry/engine/windings.h"

namespace engine {

namespace {

// Numbers all edges that hang together with one.
class Spreading {
public:
    Spreading(const Shape& graph, std::vector<EdgeWinding>& windings)
        : graph_(graph), windings_(windings), visitedPoints_(graph.points.size())
    {
    }

    // Outside is what lies to the left of the edge, seen on the screen.
    void From(int edge, int outside)
    {
        const ShapeEdge& e = graph_.edges[edge];
        windings_[edge].leftWinding = e.start < e.end ? outside + windings_[edge].weight : outside;
        Reach(e.start, edge);
        Reach(e.end, edge);
        while (!waiting_.empty()) {
            const auto [point, known] = waiting_.back();
            waiting_.pop_back();
            TurnAround(point, known);
        }
    }

private:
    void Reach(int point, int edge)
    {
        if (!visitedPoints_[point])
            waiting_.emplace_back(point, edge);
        visitedPoints_[point] = true;
    }

    // Clockwise around the point: each edge takes over the region that the one before has on this side.
    void TurnAround(int point, int known)
    {
        const auto leaves = [&](int edge) { return graph_.edges[edge].start == point; };
        const auto regionAfter = [&](int edge) {
            return leaves(edge) ? windings_[edge].RightWinding() : windings_[edge].leftWinding;
        };
        int region = regionAfter(known);
        for (int edge = graph_.NextAround(point, known); edge != known; edge = graph_.NextAround(point, edge)) {
            if (!windings_[edge].IsKnown())
                windings_[edge].leftWinding = leaves(edge) ? region : region + windings_[edge].weight;
            region = regionAfter(edge);
            Reach(graph_.edges[edge].OtherEnd(point), edge);
        }
    }

    const Shape& graph_;
    std::vector<EdgeWinding>& windings_;
    std::vector<bool> visitedPoints_;
    std::vector<std::pair<int, int>> waiting_; // points, each with an edge whose numbers are known
};

} // namespace

void ComputeWindings(const Shape& graph, std::vector<EdgeNeighbour> islands, std::vector<EdgeWinding>& windings)
{
    Spreading spreading(graph, windings);
    const auto isKnown = [&](int edge) { return edge < 0 || windings[edge].IsKnown(); };
    const auto rightOf = [&](int edge) {
        if (edge < 0)
            return 0;
        return graph.edges[edge].start < graph.edges[edge].end ? windings[edge].leftWinding
                                                               : windings[edge].RightWinding();
    };
    // What lies to the left was met before, or on the same level: then it comes in the next round.
    for (bool progress = true; progress;) {
        progress = false;
        std::vector<EdgeNeighbour> later;
        for (const EdgeNeighbour& island : islands) {
            if (!isKnown(island.left)) {
                later.push_back(island);
            } else if (!isKnown(island.edge)) {
                spreading.From(island.edge, rightOf(island.left));
                progress = true;
            }
        }
        islands = std::move(later);
    }
}

void KeepOutline(Shape& graph, const std::vector<EdgeWinding>& windings, FillRule rule)
{
    const auto isInside = [rule](int winding) { return rule == FillRule::EvenOdd ? winding % 2 != 0 : winding > 0; };
    for (int edge = static_cast<int>(windings.size()) - 1; edge >= 0; --edge) { // the last edges fill the gaps
        const EdgeWinding& winding = windings[edge];
        const bool left = winding.IsKnown() && isInside(winding.leftWinding);
        const bool right = winding.IsKnown() && isInside(winding.RightWinding());
        if (left == right)
            graph.RemoveEdge(edge);
        else if (right)
            graph.ReverseEdge(edge);
    }
}

} // namespace engine
