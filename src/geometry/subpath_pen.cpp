// Drawing with the pen. Behind the active node floats one more segment, which follows the pointer.
#include "geometry/subpath.h"

void CVX_VornSubpath::PenBeginSegment(Point at, bool trim)
{
    if (activeNode)
        activeNode->selected = false;
    if (activeNode && trim) {
        Erase(activeNode->index + 1, points_.size());
        activeNode->SetNodeModeFlags(NodeMode::Cusp);
    }
    activeNode = LastPoint();
    if (!activeNode)
        return;
    activeNode->selected = true;

    const CVX_VornPathPoint* before = activeNode->Prev();
    const bool smooth = activeNode->nodeMode == NodeMode::Symmetric && before && before->IsControl();
    const Point handle = smooth ? 2 * activeNode->Position() - before->Position() : at;
    AppendPoint(CVX_VornPathPoint(handle, PointKind::Control));
    AppendPoint(CVX_VornPathPoint(at, PointKind::Control));
    AppendPoint(CVX_VornPathPoint(at, PointKind::Node, NodeMode::Symmetric));
}

void CVX_VornSubpath::PenMoveActiveNode(Point offset)
{
    if (!activeNode)
        return;
    activeNode->Place(activeNode->Origin() + offset);
    for (CVX_VornPathPoint* neighbor : {activeNode->Prev(), activeNode->Next()}) {
        if (neighbor && neighbor->IsControl()) {
            neighbor->SetPosition(neighbor->Position() + offset);
            neighbor->SetOrigin(neighbor->Origin() + offset);
        }
    }
    RefreshBounds();
}

bool CVX_VornSubpath::PenCommitSegment(bool keep_curve, bool allow_close)
{
    if (!activeNode)
        return false;
    pointBounds.Include(activeNode->Position());

    // A segment whose handles were never pulled out becomes a line.
    const size_t count = points_.size();
    const size_t at = activeNode->index;
    if (!keep_curve && count > 4 && at >= 3 && points_[at - 1]->IsControl() && points_[at - 2]->IsControl() &&
        AreNear(points_[at - 3]->Position(), points_[at - 2]->Position(), 1) &&
        AreNear(activeNode->Position(), points_[at - 1]->Position(), 1))
        Erase(at - 2, at);

    if (count <= 6 || !allow_close || !AreNear(activeNode->Origin(), points_.front()->Origin(), 10))
        return false;
    closed = true;
    PenFinish(true);
    return true;
}

void CVX_VornSubpath::PenFinish(bool trim)
{
    if (activeNode && trim) {
        activeNode->selected = false;
        Erase(activeNode->index + 1, points_.size());
        if (closed)
            points_.back()->JoinTo(*points_.front());
    }
    RecomputeBounds();
    activeNode = nullptr;
}

void PenDragHandle(CVX_VornPathPoint& handle, Point to)
{
    if (!handle.IsControl())
        return;
    handle.Place(to);

    CVX_VornPathPoint* node = handle.Prev();
    const bool outgoing = node && !node->IsControl();
    if (!outgoing)
        node = handle.Next();
    if (!node || node->IsControl())
        return;
    CVX_VornPathPoint* opposite = outgoing ? node->Prev() : node->Next();
    if (!opposite && handle.subpath->closed) // where the contour ends on its beginning
        opposite = outgoing ? handle.subpath->LastPoint()->Prev() : handle.subpath->FirstPoint()->Next();
    if (!opposite || !opposite->IsControl())
        return;
    const Point center = node->Position();
    if (node->nodeMode == NodeMode::Symmetric)
        opposite->Place(2 * center - to);
    else if (node->nodeMode == NodeMode::Smooth)
        opposite->Place(center + Normalized(center - to) * Distance(opposite->Position(), center));
}
