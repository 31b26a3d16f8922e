// Contours: what every design object is drawn and cut from.
#pragma once

#include "foundation/color.h"
#include "foundation/flags.h"
#include "geometry/contour_output.h"
#include "geometry/matrix.h"
#include "geometry/path_hit.h"

#include <functional>
#include <memory>
#include <span>

class CVX_VornPathList;

enum class NestingRole {
    Outer = 0, // or not classified
    Only = 1,  // the only contour of its list
    Inner = 2, // inside another closed contour of its list
};

// Flags of contours and path lists
enum class ContourFlag : uint32_t {
    SkipInner = 1,         // leave out contours that lie inside others
    BakePositions = 2,     // Clone: the copy stays for good where its source is now
    SkipLast = 4,          // HitTest: ignore the last segment, which is still being drawn
    WideOutline = 2,       // HitTestPoint: the outline counts a little further out
    OutlineIfUnfilled = 8, // HitTestPoint: a closed contour without a fill is hit on its outline only
};
using enum ContourFlag;
using ContourFlags = Flags<ContourFlag>;

// One step of a contour, for display.
struct CVX_VornPathCommand {
    enum Kind { Move = 1, Line = 2, Cubic = 3 };

    Kind kind = Move;
    Point start, control1, control2, end; // a move has only the end

    // Strokes the step and marks its ends with squares.
    void Draw(ContourDrawing& drawing) const;
};

// A contour: a node, then nodes joined by lines, or by curves with two control points before their end node. A closed
// contour ends where it began, give or take half a unit: its last node repeats the first.
class CVX_VornSubpath {
public:
    CVX_VornSubpath();
    CVX_VornSubpath(const CVX_VornSubpath&) = delete; // see Clone
    CVX_VornSubpath& operator=(const CVX_VornSubpath&) = delete;

    // Reading. A point keeps its address until it is deleted, or its contour is packed.
    const std::vector<CVX_VornPathPoint*>& Points() const { return points_; }
    PathSegments Segments() const { return PathSegments(points_); }
    CVX_VornPathPoint* FirstPoint() const { return points_.empty() ? nullptr : points_.front(); }
    CVX_VornPathPoint* LastPoint() const { return points_.empty() ? nullptr : points_.back(); }
    CVX_VornPathPoint* FirstNode() const;
    CVX_VornPathPoint* LastNode() const;

    // Building, in internal units. Curves need a point to start from and do nothing without one.
    void MoveTo(Point to);
    void LineTo(Point to);
    void CurveTo(Point control1, Point control2, Point to);
    void QuadTo(Point control, Point to);
    void AddCircle(const Bounds& square); // as wide as the square; doesn't close the contour, nor does AddEllipse
    void AddEllipse(Point center, double radius_x, double radius_y);
    void Close();
    bool DetectClosed(); // closes when the ends meet, and drops what repeats at the end

    // Building from points that bring their kind, their mode and both positions
    CVX_VornPathPoint& AppendPoint(const CVX_VornPathPoint& point); // grows only the box of the points
    CVX_VornPathPoint& AppendMovePoint(const CVX_VornPathPoint& point);
    CVX_VornPathPoint& AppendLinePoint(const CVX_VornPathPoint& point);
    void CurveToPoints(const CVX_VornPathPoint& control1, const CVX_VornPathPoint& control2,
                       const CVX_VornPathPoint& end);
    CVX_VornPathPoint& InsertPointBefore(size_t position, const CVX_VornPathPoint& point);

    // Removing and reordering points
    void Clear();
    void StripLeadingControlPoints();
    void MovePointsTo(CVX_VornSubpath& target); // replaces the target's points; they keep their addresses
    void ReplacePoints(const std::vector<Point>& nodes);
    void Reverse();
    void Pack(); // once it is built: gives back the memory that it doesn't need

    // Copies
    std::unique_ptr<CVX_VornSubpath> Clone(ContourFlags flags = 0) const; // none for an inner contour with SkipInner
    std::unique_ptr<CVX_VornSubpath> CloneFromOriginal() const;           // from the untransformed positions

    // Bounds
    void RecomputeBounds();
    void RefreshBounds(); // and tells the list and its owner
    Bounds GetBounds() const;
    Bounds GetOriginalBounds() const;

    // Moving. Transformations start from the untransformed positions, so that repeated ones don't add up errors.
    void Translate(Point offset);
    void Transform(const CVX_Matrix3x3& matrix);
    void TransformBake(const CVX_Matrix3x3& matrix);
    void TransformPerspective(const CVX_Matrix3x3& matrix);
    void OffsetAndFlip(double dx, double dy, double height, bool flip); // y becomes height - y when flipped

    // Flattening: points about a step apart along the curves, and along the lines too when they are split. What lies
    // within half a unit of the point before is left out. The points come multiplied by the scale. The result is the
    // length of the contour.
    double FlattenByLength(std::vector<Point>& out, double step, double scale = 1, bool split_lines = false) const;
    // Finer: these keep every node.
    std::unique_ptr<CVX_VornSubpath> FlattenToSubpath(double step, double scale = 1, bool split_lines = false) const;
    std::vector<Point> FlattenForFitting(double step) const; // from the untransformed positions, with lines split

    // Measuring and testing
    double GetLength() const;
    bool ContainsPoint(Point point) const;              // an open one is closed by a line
    bool ContainsSubpath(CVX_VornSubpath& other) const; // marks the other contour as an inner one
    bool IntersectsSubpath(const CVX_VornSubpath& other) const;
    // Stops at the first segment closer than the tolerance. False only when there is no segment.
    bool FindNearestPoint(Point point, CVX_PathHit* hit, double tolerance, double* distance = nullptr) const;
    // Whether the outline passes within the tolerance, which grows up to twice for scales below 1.
    bool HitTest(Point point, double scale, PathSegment* hit, double tolerance, ContourFlags flags = 0) const;

    // Output
    template<class Drawing>
    void AddTo(Drawing& drawing) const; // as calls of MoveTo, LineTo and CurveTo
    void ToPathCommands(std::vector<CVX_VornPathCommand>& out) const;
    // The mapping leads from internal units to the machine's coordinates; false without one.
    bool SendToCommandBuilder(const std::function<Point(Point)>& to_device, ContourCommandBuilder& builder) const;

    // Editing nodes. ChangeNodeModes and DeletePoint leave the bounds to the caller.
    bool SetNodeMode(CVX_VornPathPoint& node, NodeMode mode);
    int ChangeNodeModes(std::span<CVX_VornPathPoint* const> nodes,
                        NodeMode mode); // in their order; how many it changed
    bool DeletePoint(CVX_VornPathPoint& node);
    bool RemoveLastSegment();

    // Drawing with the pen: each segment follows the pointer until it is committed.
    void PenBeginSegment(Point at, bool trim);
    void PenMoveActiveNode(Point offset);
    bool PenCommitSegment(bool keep_curve, bool allow_close); // whether that closed the contour
    void PenFinish(bool trim);

    CVX_VornColor color; // white; a cut job stamps the owner's stroke colour here
    NestingRole nestingRole = NestingRole::Outer;
    bool closed = false;
    bool pierce = false;  // a perforation: cut as dots
    Bounds pointBounds;   // of all points, control points too
    Bounds outlineBounds; // of the outline itself
    CVX_VornPathList* ownerList = nullptr;
    CVX_VornPathPoint* activeNode = nullptr; // the node that the pen is drawing

private:
    bool ChangeNodeMode(CVX_VornPathPoint& node, NodeMode mode);
    CVX_VornPathPoint& Store(const CVX_VornPathPoint& point);
    void Reserve(size_t count);
    void Renumber(size_t from);
    void Erase(size_t from, size_t to);

    std::vector<CVX_VornPathPoint*> points_; // in order
    std::vector<std::vector<CVX_VornPathPoint>> blocks_;
};

template<class Drawing>
void CVX_VornSubpath::AddTo(Drawing& drawing) const
{
    const CVX_VornPathPoint* first = FirstNode();
    if (!first)
        return;
    drawing.MoveTo(first->Position());
    for (const PathSegment& segment : Segments()) {
        if (segment.IsCurve())
            drawing.CurveTo(segment.control1->Position(), segment.control2->Position(), segment.end->Position());
        else
            drawing.LineTo(segment.end->Position());
    }
}

// Moves a control point and, as the mode of its node asks, the one on the other side.
void PenDragHandle(CVX_VornPathPoint& handle, Point to);
