// Editing a contour node by node.
#include "geometry/subpath.h"

#include <utility>

namespace {

Point Along(Point direction, double length)
{
    return Normalized(direction) * length;
}

// A node and the segments that meet in it. Where a closed contour ends on its beginning, two nodes lie in one place:
// the incoming segment belongs to the last, the outgoing one to the first.
struct Joint {
    CVX_VornPathPoint* last = nullptr;  // ends the incoming segment
    CVX_VornPathPoint* first = nullptr; // starts the outgoing segment
};

// Makes a curve of the line that starts at the node.
void InsertControlPoints(CVX_VornPathPoint& start, Point control1, Point control2)
{
    start.subpath->InsertPointBefore(start.index + 1, CVX_VornPathPoint(control1, PointKind::Control));
    start.subpath->InsertPointBefore(start.index + 2, CVX_VornPathPoint(control2, PointKind::Control));
}

void CollapseHandles(const Joint& joint)
{
    CVX_VornPathPoint* in = joint.last->Prev();
    CVX_VornPathPoint* out = joint.first->Next();
    if (in && in->IsControl())
        in->Place(joint.last->Position());
    if (out && out->IsControl())
        out->Place(joint.first->Position());
}

void FreeHandles(const Joint& joint)
{
    CVX_VornPathPoint* in = joint.last->Prev();
    CVX_VornPathPoint* out = joint.first->Next();
    if (out && out->IsControl()) {
        out->Place(joint.first->Position());
    } else if (out) {
        const Point node = joint.first->Position();
        const Point line = out->Position() - node;
        InsertControlPoints(*joint.first, node + line * 0.25, node + line * 0.75);
    }
    if (in && !in->IsControl()) {
        const Point node = joint.last->Position();
        const Point line = in->Position() - node;
        InsertControlPoints(*in, node + line * 0.75, node + line * 0.25);
    }
}

void AlignHandles(const Joint& joint, NodeMode mode)
{
    CVX_VornPathPoint* in = joint.last->Prev();
    CVX_VornPathPoint* out = joint.first->Next();
    if (out && !out->NextNode())
        out = nullptr; // a curve without an end
    const bool in_curve = in && in->IsControl();
    const bool out_curve = out && out->IsControl();
    const Point last = joint.last->Position();
    const Point first = joint.first->Position();
    const Point before = in ? in->PrevNode()->Position() : last; // the neighbouring nodes
    const Point after = out ? out->NextNode()->Position() : first;

    // A handle that has a length gives the direction to the other side. Without one the neighbours do.
    const double in_length = in_curve ? Distance(in->Position(), last) : 0;
    const double out_length = out_curve ? Distance(out->Position(), first) : 0;
    Point in_handle, out_handle;
    if (in_length > 0) {
        in_handle = in->Position();
        const bool keep_length = mode == NodeMode::Smooth && out_length > 0;
        out_handle = first + Along(last - in_handle, keep_length ? out_length : in_length);
    } else if (out_length > 0 && !in_curve) {
        out_handle = out->Position();
        in_handle = last + Along(first - out_handle, out_length);
    } else {
        const double in_third = Distance(before, last) / 3;
        const double out_third = Distance(after, first) / 3;
        in_handle = last + Along(before - after, in_third);
        out_handle = first + Along(after - before, mode == NodeMode::Symmetric && in ? in_third : out_third);
    }

    if (out_curve)
        out->Place(out_handle);
    else if (out)
        InsertControlPoints(*joint.first, out_handle, after);
    if (in_curve)
        in->Place(in_handle);
    else if (in)
        InsertControlPoints(*in, before, in_handle);
}

} // namespace

bool CVX_VornSubpath::SetNodeMode(CVX_VornPathPoint& node, NodeMode mode)
{
    if (!ChangeNodeMode(node, mode))
        return false;
    RefreshBounds();
    return true;
}

// Curves made of lines move all points behind them, so what lies far behind a node waits apart.
int CVX_VornSubpath::ChangeNodeModes(std::span<CVX_VornPathPoint* const> nodes, NodeMode mode)
{
    constexpr size_t neighbors = 3; // the handles of a segment and its end
    int changed = 0;
    if (!nodes.empty() && nodes.front() == points_.front()) { // of a closed contour, the end belongs to it
        changed += ChangeNodeMode(*nodes.front(), mode);
        nodes = nodes.subspan(1);
    }
    const std::vector<CVX_VornPathPoint*> waiting = std::exchange(points_, {});
    auto next = waiting.begin();
    const auto fetch = [&] {
        (*next)->index = static_cast<uint32_t>(points_.size());
        points_.push_back(*next++);
    };
    for (CVX_VornPathPoint* node : nodes) {
        while (next != waiting.end() && (node->index >= points_.size() || points_[node->index] != node))
            fetch();
        while (next != waiting.end() && points_.size() <= node->index + neighbors)
            fetch();
        changed += ChangeNodeMode(*node, mode);
    }
    while (next != waiting.end())
        fetch();
    return changed;
}

bool CVX_VornSubpath::ChangeNodeMode(CVX_VornPathPoint& node, NodeMode mode)
{
    if (node.IsControl() || node.subpath != this || points_.size() < 3)
        return false;
    Joint joint = {&node, &node}; // the end of an open contour has a segment on one side only
    if (closed && (!node.Prev() || !node.Next()))
        joint = {points_.back(), points_.front()};
    if (joint.last->IsControl() || joint.first->IsControl())
        return false;

    switch (mode) {
    case NodeMode::Corner: CollapseHandles(joint); break;
    case NodeMode::Cusp: FreeHandles(joint); break;
    case NodeMode::Smooth:
    case NodeMode::Symmetric: AlignHandles(joint, mode); break;
    }
    joint.last->SetNodeModeFlags(mode);
    joint.first->SetNodeModeFlags(mode);
    return true;
}

bool CVX_VornSubpath::DeletePoint(CVX_VornPathPoint& node)
{
    if (node.IsControl() || node.subpath != this || points_.size() < 2)
        return false;
    const size_t at = node.index;
    const bool curve_before = at >= 3 && points_[at - 1]->IsControl();
    const bool curve_after = at + 3 < points_.size() && points_[at + 1]->IsControl();
    if (at + 1 == points_.size()) {
        Erase(curve_before ? at - 2 : at, at + 1);
        if (closed)
            points_.front()->JoinTo(*points_.back());
    } else if (at == 0) {
        Erase(0, curve_after ? 3 : 1);
        if (closed)
            points_.back()->JoinTo(*points_.front());
    } else if (curve_before && curve_after) {
        Erase(at - 1, at + 2); // the outer control points shape the one curve that remains
    } else {
        Erase(curve_before ? at - 2 : at, curve_after ? at + 3 : at + 1);
    }
    return true;
}

bool CVX_VornSubpath::RemoveLastSegment()
{
    const size_t count = points_.size();
    if (count < 2)
        return false;
    if (!points_[count - 2]->IsControl()) {
        Erase(count - 1, count);
        return true;
    }
    if (count < 3 || !points_[count - 3]->IsControl())
        return false;
    Erase(count - 3, count);
    return true;
}
