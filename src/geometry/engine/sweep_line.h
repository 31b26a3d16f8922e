// The edges that cross the sweep line, from left to right, and the crossings that lie ahead of it.
#pragma once

#include "geometry/point.h"

#include <deque>
#include <optional>
#include <queue>
#include <vector>

namespace engine {

struct SweepNode;

// Records that keep their address, and are used again after their release.
template<class T>
class RecordPool {
public:
    T& Take()
    {
        if (unused_.empty())
            return records_.emplace_back();
        T& record = *unused_.back();
        unused_.pop_back();
        return record = T();
    }
    void Release(T& record) { unused_.push_back(&record); }

private:
    std::deque<T> records_;
    std::vector<T*> unused_;
};

// An edge of the shape that is swept. The sweep line is horizontal and moves down, so an edge enters it at its upper
// end; of two ends on one level the left one is the upper. Positions count in steps of the grid.
struct SweepEdge {
    Point upper, down;    // the upper end, and from there to the lower one
    bool runsDown = true; // the source edge starts at the upper end

    SweepNode* node = nullptr; // its place on the sweep line
    unsigned crossing = 0;     // the queued crossing with the right neighbour

    // Points of the result: where the edge got to, and those of the open level that it goes through
    int currentPoint = -1, leftmostPoint = -1, rightmostPoint = -1;
    int question = -1; // waits for the next piece
};

// A place on the sweep line
struct SweepNode {
    SweepEdge* edge = nullptr;
    SweepNode *leftNeighbour = nullptr, *rightNeighbour = nullptr;
    SweepNode *parent = nullptr, *leftChild = nullptr, *rightChild = nullptr;
    int height = 1;
};

// The order in which the sweep line meets points
inline bool ComesBefore(Point a, Point b)
{
    return a.y < b.y || (a.y == b.y && a.x < b.x);
}

// A balanced tree of the edges on the sweep line. Edges keep their order until they are exchanged.
class SweepTreeList {
public:
    void Insert(SweepEdge& edge); // where its upper end lies
    void InsertAfter(SweepEdge& sibling, SweepEdge& edge);
    void Replace(SweepEdge& edge, SweepEdge& successor);
    void Exchange(SweepEdge& a, SweepEdge& b);
    void Remove(SweepEdge& edge);

    // none beyond the ends
    static SweepEdge* LeftOf(const SweepEdge& edge);
    static SweepEdge* RightOf(const SweepEdge& edge);

private:
    void InsertBetween(SweepNode* left, SweepNode* right, SweepEdge& edge);
    void ReplaceChild(SweepNode* parent, SweepNode* child, SweepNode* by);
    SweepNode* Rotate(SweepNode* node, bool toLeft);
    void Rebalance(SweepNode* node);

    RecordPool<SweepNode> nodes_;
    SweepNode* root_ = nullptr;
};

struct CrossingEvent {
    Point at;
    SweepEdge* left;
    SweepEdge* right;
    unsigned number;
};

// The crossings between neighbours, the nearest first. Clearing an edge's `crossing` takes its crossing back.
class SweepEventQueue {
public:
    void TestNeighbourCrossing(SweepEdge* left, SweepEdge* right); // queues where they meet; either may be missing
    std::optional<CrossingEvent> TakeUpTo(Point at);

private:
    struct Later {
        bool operator()(const CrossingEvent& a, const CrossingEvent& b) const { return ComesBefore(b.at, a.at); }
    };
    std::priority_queue<CrossingEvent, std::vector<CrossingEvent>, Later> events_;
    unsigned lastNumber_ = 0;
};

// Where two neighbours meet below the sweep line
std::optional<Point> IntersectSweepEdges(const SweepEdge& left, const SweepEdge& right);

} // namespace engine
