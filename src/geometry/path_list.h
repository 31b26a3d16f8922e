// The geometry of a design object: its contours and the builder that everything draws them with.
#pragma once

#include "geometry/subpath.h"

// The object whose geometry a path list is.
class CVX_VornPathOwner {
public:
    virtual void OnPathChanged() = 0;     // the list's bounds are up to date
    virtual void RefreshTextOnPath() = 0; // after nodes were edited

    virtual CVX_VornColor GetPathColor() const = 0; // of the stroke
    virtual bool IsPathFilled() const = 0;

protected:
    ~CVX_VornPathOwner() = default;
};

// What becomes of a contour that is finished.
enum class Ending {
    AsItIs = 0,
    Close = 1,
    DetectClosed = 2, // closes it when its ends meet
};

// What the pen leaves behind when it leaves a contour.
enum class PenEnding {
    Trim = 0, // drops what follows the active node
    Close = 1,
    Keep = 8, // changes nothing
};

// Flags of the searches for nodes
enum class NodeFilter : uint32_t {
    UnselectedNodes = 2, // no selected points; ShownHandles makes no difference then
    NoControlPoints = 4,
    ShownHandles = 8, // control points only when they were painted
    SkipInnerNodes = 0x10,
    SkipLastNodes = 0x20, // the last point of each contour, which is still being drawn
};
using enum NodeFilter;
using NodeFilters = Flags<NodeFilter>;

// Contours that belong to other lists, gathered for a cut job.
class CVX_VornPathListReference {
public:
    void AddSubpath(CVX_VornSubpath& subpath);
    void Clear();

    std::vector<CVX_VornSubpath*> subpaths;
    Bounds pointBounds, outlineBounds;
};

class CVX_VornPathList {
public:
    explicit CVX_VornPathList(CVX_VornPathOwner* list_owner = nullptr) : owner(list_owner) {}
    CVX_VornPathList(const CVX_VornPathList&) = delete; // see AppendCopy
    CVX_VornPathList& operator=(const CVX_VornPathList&) = delete;

    const std::vector<std::unique_ptr<CVX_VornSubpath>>& Subpaths() const { return subpaths_; }

    // Building, in internal units. The contour that is being built joins the list when it ends; its points move then.
    CVX_VornSubpath* Current() const { return current_; }
    CVX_VornSubpath& MoveTo(Point to, Ending ending = Ending::AsItIs); // ends the contour before
    CVX_VornSubpath& MoveToPoint(const CVX_VornPathPoint& point, Ending ending = Ending::AsItIs);
    void LineTo(Point to); // starts a contour when there is none
    void LineToPoint(const CVX_VornPathPoint& point);
    void QuadTo(Point control, Point to); // curves do nothing without a contour
    void CurveTo(Point control1, Point control2, Point to);
    CVX_VornSubpath* EndSubpath(Ending ending = Ending::AsItIs);
    std::unique_ptr<CVX_VornSubpath> DetachSubpath(); // instead of ending it

    // Adding whole contours. The shapes end the contour that is being built and are closed.
    CVX_VornSubpath* AddSubpath(std::unique_ptr<CVX_VornSubpath> subpath); // doesn't tell the owner
    void AddRectangle(const Bounds& rectangle);
    void AddRoundedRectangle(const Bounds& rectangle, double radius);
    void AddCircle(const Bounds& square); // as wide as the square
    void AddEllipse(const Bounds& rectangle);

    // Copying, with SkipInner and BakePositions
    size_t AppendCopy(const CVX_VornPathList* source,
                      ContourFlags flags = 0); // returns how many contours the source has
    bool AppendCopyAt(const CVX_VornPathList* source, size_t index, ContourFlags flags = 0);
    void CollectSubpathsInto(CVX_VornPathListReference& target,
                             ContourFlags flags = 0) const; // with the owner's stroke colour

    void TakeSubpaths(CVX_VornPathList& from); // in the place of its own; their points stay where they are in memory

    // Removing
    void Clear();
    bool RemoveAt(size_t index);
    bool Remove(const CVX_VornSubpath* subpath);
    void RemoveInnerSubpaths();

    // Nesting. The roles hold until a contour is added or removed.
    void ClassifyNesting() const;
    mutable bool nestingStale = true;

    // Bounds
    void RecomputeBounds();
    void UpdateBoundsAndNotify(); // after nodes were edited; takes the contours' bounds as they are
    Bounds GetOriginalBounds() const;

    // Moving; see the operations of the same names in CVX_VornSubpath
    void Translate(Point offset);
    void Transform(const CVX_Matrix3x3& matrix);
    void TransformBake(const CVX_Matrix3x3& matrix);
    void TransformPerspective(const CVX_Matrix3x3& matrix);
    void OffsetAndFlip(double dx, double dy, double height, bool flip);
    void CommitPoints(); // makes the present positions the untransformed ones

    // Counting. The last node of a closed contour repeats the first and doesn't count.
    size_t CountPoints() const;
    size_t CountNodes() const;

    // Searching, in internal units
    bool HitTestPoint(Point point, ContourFlags flags = 0) const;
    bool HitTestSegment(Point point, double scale, PathSegment* hit, double tolerance, ContourFlags flags = 0) const;
    bool FindNearestPoint(Point point, CVX_PathHit* hit, double tolerance, ContourFlags flags = 0,
                          double* distance = nullptr) const;

    // Searching nodes, in user units
    std::vector<CVX_VornPathPoint*> CollectNodesInRect(double x, double y, double width, double height,
                                                       NodeFilters flags) const;
    // The nearest within 7 internal units, and the first within 3; the distance is in internal units too.
    CVX_VornPathPoint* HitTestNode(Point point, NodeFilters flags, double* distance = nullptr) const;

    // Drawing with the pen on a contour of the list, which is Current() meanwhile
    bool BeginPenEdit(CVX_VornPathPoint& node, bool continue_drawing);
    bool PenCommitSegment(bool keep_curve, bool allow_close); // whether that closed the contour
    void UpdateCurrentSubpath(PenEnding ending);              // and forgets the contour

    Bounds pointBounds, outlineBounds;
    CVX_VornPathOwner* owner = nullptr;

private:
    CVX_VornSubpath* LeaveCurrent();
    void AddClosed(std::unique_ptr<CVX_VornSubpath> shape);
    void Notify();
    template<class Condition>
    bool EraseIf(Condition condition);
    void ClassifyIfStale() const;
    bool IsLeftOut(const CVX_VornSubpath& subpath, bool skip_inner) const;
    std::vector<CVX_VornPathPoint*> NodesIn(const Bounds& box, NodeFilters flags) const;

    std::vector<std::unique_ptr<CVX_VornSubpath>> subpaths_;
    std::unique_ptr<CVX_VornSubpath> pending_; // the contour that is being built
    CVX_VornSubpath* current_ = nullptr;       // that one, or one of the list that the pen edits
};
