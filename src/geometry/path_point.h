// The points that a contour is made of.
#pragma once

#include "geometry/bezier.h"

#include <cstdint>
#include <iterator>
#include <vector>

class CVX_VornSubpath;

enum class PointKind : uint8_t {
    Node = 0,    // lies on the outline
    Control = 2, // one of the two control points of a curve
};

enum class NodeMode : uint8_t { Cusp = 0, Corner = 1, Smooth = 2, Symmetric = 3 };

// Designs hold millions of these: a point with its place in the contour's order takes 56 bytes.
struct CVX_VornPathPoint {
    double x = 0, y = 0;             // where the point is
    double originX = 0, originY = 0; // where it is before the owner's matrix; transformations always start here

    CVX_VornSubpath* subpath = nullptr; // the contour that holds the point; none for a point that stands alone
    uint32_t index = 0;                 // its place there

    PointKind kind = PointKind::Node;
    NodeMode nodeMode = NodeMode::Cusp;
    bool selected : 1 = false;     // in the node selection, or the pen's active node
    bool handleShown : 1 = false;  // a control point that was painted for a selected node, so it can be picked
    bool handleVisible : 1 = true; // false for the control points next to a corner node

    CVX_VornPathPoint() = default;
    explicit CVX_VornPathPoint(Point at, PointKind point_kind = PointKind::Node, NodeMode mode = NodeMode::Cusp)
        : x(at.x), y(at.y), originX(at.x), originY(at.y), kind(point_kind), nodeMode(mode)
    {
    }

    Point Position() const { return {x, y}; }
    Point Origin() const { return {originX, originY}; }
    void SetPosition(Point to) { x = to.x, y = to.y; }
    void SetOrigin(Point to) { originX = to.x, originY = to.y; }
    void Place(Point to) { SetPosition(to), SetOrigin(to); }
    void JoinTo(const CVX_VornPathPoint& other) { SetPosition(other.Position()), SetOrigin(other.Origin()); }

    bool IsControl() const { return kind == PointKind::Control; }

    // A copy that stands alone, without the marks. Baked, it stays where the source is for good.
    CVX_VornPathPoint Clone(bool bake) const;

    // Neighbours in the contour; none at its ends, in a closed contour either.
    CVX_VornPathPoint* Prev() const;
    CVX_VornPathPoint* Next() const;
    // The nearest node on each side, the point itself included.
    CVX_VornPathPoint* PrevNode();
    CVX_VornPathPoint* NextNode();

    // Stores the mode of a node and hides its control points when it is a corner.
    void SetNodeModeFlags(NodeMode mode);
};

// Which of its two positions to read from a point: &CVX_VornPathPoint::Position or Origin
using PositionOf = Point (CVX_VornPathPoint::*)() const;

// One stretch of a contour: a line, or a curve with its two control points.
struct PathSegment {
    CVX_VornPathPoint* start = nullptr;
    CVX_VornPathPoint* control1 = nullptr;
    CVX_VornPathPoint* control2 = nullptr;
    CVX_VornPathPoint* end = nullptr;

    bool IsCurve() const { return control1 != nullptr; }
    CVX_BezierSegment Bezier(PositionOf position = &CVX_VornPathPoint::Position) const // of a curve
    {
        return {(start->*position)(), (control1->*position)(), (control2->*position)(), (end->*position)()};
    }
};

// Walks the segments of a contour: control points before the first node and an incomplete curve at the end don't count.
class PathSegments {
public:
    explicit PathSegments(const std::vector<CVX_VornPathPoint*>& points);

    class Iterator {
    public:
        using value_type = PathSegment;
        using difference_type = std::ptrdiff_t;

        Iterator() = default;
        Iterator(CVX_VornPathPoint* const* start, CVX_VornPathPoint* const* last) : start_(start), last_(last) {}

        PathSegment operator*() const
        {
            return start_[1]->IsControl() ? PathSegment{start_[0], start_[1], start_[2], start_[3]}
                                          : PathSegment{start_[0], nullptr, nullptr, start_[1]};
        }
        Iterator& operator++()
        {
            start_ += start_[1]->IsControl() ? 3 : 1;
            return *this;
        }
        Iterator operator++(int)
        {
            const Iterator before = *this;
            ++*this;
            return before;
        }
        friend bool operator==(const Iterator& a, const Iterator& b) { return a.start_ == b.start_; }
        friend bool operator==(const Iterator& a, std::default_sentinel_t)
        {
            return a.last_ - a.start_ < (a.last_ > a.start_ && a.start_[1]->IsControl() ? 3 : 1);
        }

    private:
        CVX_VornPathPoint* const* start_ = nullptr; // the node that the segment starts at
        CVX_VornPathPoint* const* last_ = nullptr;  // the last point of the contour
    };

    Iterator begin() const { return begin_; }
    std::default_sentinel_t end() const { return {}; }

private:
    Iterator begin_;
};
