#include "document/project/node_selection.h"

#include "document/effects/object_utils.h"

#include <unordered_map>
#include <unordered_set>

namespace {

// The node that stands for the place where a closed contour ends on its beginning
CVX_VornPathPoint* JointOf(CVX_VornPathPoint& node, const CVX_VornSubpath& contour)
{
    return contour.closed && &node == contour.FirstPoint() ? contour.LastPoint() : &node;
}

size_t CountDistinctNodes(const CVX_VornSubpath& contour)
{
    const auto is_node = [](const CVX_VornPathPoint* point) { return !point->IsControl(); };
    const size_t count = static_cast<size_t>(std::ranges::count_if(contour.Points(), is_node));
    return contour.closed && count > 0 ? count - 1 : count;
}

} // namespace

// Choosing

void CVX_VornNodeSelection::AddNode(CVX_VornObject& object, CVX_VornPathPoint& point, CVX_VornSubpath& contour,
                                    AddNodeFlags flags)
{
    ForgetDeletedNodes();
    CVX_VornPathPoint* node = &point;
    if (point.IsControl()) {
        if (flags & NodesOnly)
            return;
        CVX_VornPathPoint* before = point.Prev();
        node = before && !before->IsControl() ? before : point.Next();
        if (!node || node->IsControl())
            return;
    }
    node = JointOf(*node, contour);
    CVX_VornPathPoint* handle = point.IsControl() ? &point : nullptr;

    const auto chosen = std::ranges::find(nodes_, node, &CVX_SelectedNode::node);
    if (chosen == nodes_.end()) {
        nodes_.push_back({&object, &contour, node, handle});
        objects_.insert(&object);
        node->selected = true;
    } else if (flags & ToggleNode) {
        nodes_.erase(chosen);
        node->selected = false;
    } else if (handle) {
        chosen->handle = handle;
    }
}

void CVX_VornNodeSelection::AddNodes(const std::vector<CVX_SelectedNode>& nodes)
{
    ForgetDeletedNodes();
    std::unordered_set<const CVX_VornPathPoint*> chosen;
    for (const CVX_SelectedNode& entry : nodes_)
        chosen.insert(entry.node);
    for (CVX_SelectedNode entry : nodes) {
        entry.node = JointOf(*entry.node, *entry.contour);
        if (chosen.insert(entry.node).second) {
            if (nodes_.empty() || nodes_.back().object != entry.object)
                objects_.insert(entry.object);
            nodes_.push_back(entry);
            entry.node->selected = true;
        }
    }
}

void CVX_VornNodeSelection::Clear()
{
    ForgetDeletedNodes();
    for (const CVX_SelectedNode& entry : nodes_)
        entry.node->selected = false;
    nodes_.clear();
}

void CVX_VornNodeSelection::RemoveObjects(const ObjectLinks& objects)
{
    std::unordered_set<const CVX_VornObject*> leaving;
    const auto collect = [&](const auto& self, const CVX_VornObject& object) -> void {
        if (objects_.erase(&object) > 0)
            leaving.insert(&object);
        for (const ObjectPtr& child : object.Children())
            self(self, *child);
    };
    for (const CVX_VornObject* object : objects)
        collect(collect, *object);
    if (leaving.empty())
        return;
    ForgetDeletedNodes();
    std::erase_if(nodes_, [&](const CVX_SelectedNode& entry) {
        if (!leaving.contains(entry.object))
            return false;
        entry.node->selected = false;
        return true;
    });
    if (leaving.contains(segment_object_))
        SetActiveSegment(nullptr, nullptr);
}

void CVX_VornNodeSelection::DropPressedPoints()
{
    for (CVX_SelectedNode& entry : nodes_)
        entry.handle = nullptr;
}

void CVX_VornNodeSelection::RemoveDuplicates()
{
    std::ranges::sort(nodes_);
    const auto rest = std::ranges::unique(nodes_);
    nodes_.erase(rest.begin(), rest.end());
}

void CVX_VornNodeSelection::SetActiveSegment(CVX_VornObject* object, const CVX_PathHit* segment)
{
    segment_object_ = segment ? object : nullptr;
    if (segment_object_)
        objects_.insert(segment_object_);
    segment_ = segment ? std::optional(*segment) : std::nullopt;
}

CVX_PathHit* CVX_VornNodeSelection::GetActiveSegment()
{
    if (!segment_)
        return nullptr;
    const auto has_ends = [&](const auto& contour) {
        return std::ranges::find(contour->Points(), segment_->segment.start) != contour->Points().end() &&
               std::ranges::find(contour->Points(), segment_->segment.end) != contour->Points().end();
    };
    if (!std::ranges::any_of(segment_object_->GetOutlinePath().Subpaths(), has_ends))
        SetActiveSegment(nullptr, nullptr);
    return segment_ ? &*segment_ : nullptr;
}

// Whoever replaces a path needn't know of this selection: what isn't there any more is dropped before it is used.
void CVX_VornNodeSelection::ForgetDeletedNodes()
{
    const CVX_VornObject* object = nullptr;
    std::unordered_set<const CVX_VornSubpath*> contours; // of that object
    size_t latest = 0;                                   // mostly the next one isn't far from there
    std::erase_if(nodes_, [&](CVX_SelectedNode& entry) {
        if (entry.object != object) {
            object = entry.object;
            contours.clear();
            for (const auto& contour : entry.object->GetOutlinePath().Subpaths())
                contours.insert(contour.get());
        }
        if (!contours.contains(entry.contour))
            return true;
        const std::vector<CVX_VornPathPoint*>& points = entry.contour->Points();
        if (entry.index >= points.size() || points[entry.index] != entry.node) {
            const auto start = points.begin() + std::min(latest, points.size());
            auto moved = std::find(start, points.end(), entry.node);
            if (moved == points.end())
                moved = std::find(points.begin(), start, entry.node);
            if (moved == points.end() || *moved != entry.node)
                return true;
            latest = moved - points.begin();
            entry.index = static_cast<uint32_t>(latest);
        }
        if (entry.handle && std::ranges::find(points, entry.handle) == points.end())
            entry.handle = nullptr;
        return false;
    });
}

void CVX_VornNodeSelection::OnObjectDeleted(const CVX_VornObject& object)
{
    if (objects_.erase(&object) == 0)
        return;
    std::erase_if(nodes_, [&](const CVX_SelectedNode& entry) { return entry.object == &object; });
    if (segment_object_ == &object)
        SetActiveSegment(nullptr, nullptr);
}

// Editing

namespace {

// What the entries name, each once, in their order.
template<class Link>
std::vector<Link*> Distinct(const std::vector<CVX_SelectedNode>& nodes, Link* CVX_SelectedNode::*member)
{
    std::vector<Link*> links;
    std::unordered_set<Link*> seen;
    for (const CVX_SelectedNode& entry : nodes) {
        if (seen.insert(entry.*member).second)
            links.push_back(entry.*member);
    }
    return links;
}

void RefreshEdited(const std::vector<CVX_SelectedNode>& nodes)
{
    for (CVX_VornSubpath* contour : Distinct(nodes, &CVX_SelectedNode::contour))
        contour->RecomputeBounds();
    for (CVX_VornObject* object : Distinct(nodes, &CVX_SelectedNode::object)) {
        object->GetOutlinePath().UpdateBoundsAndNotify();
        object->RefreshBounds(); // the path may be its shadow's
        object->MarkModified();
    }
}

// Calls with the node, and with the other one where a closed contour ends on its beginning.
template<class Call>
void AtJoint(const CVX_SelectedNode& entry, Call call)
{
    call(*entry.node);
    if (entry.contour->closed && entry.node == entry.contour->LastPoint() && entry.node != entry.contour->FirstPoint())
        call(*entry.contour->FirstPoint());
}

} // namespace

ObjectLinks CVX_VornNodeSelection::PrepareEdit()
{
    ForgetDeletedNodes();
    const ObjectLinks objects = Distinct(nodes_, &CVX_SelectedNode::object);
    for (CVX_VornObject* object : objects)
        object->ApplyShadowToPath();
    for (CVX_VornObject* top : GetTopObjects(objects))
        top->ApplyIdentity(BakePoints);
    return objects;
}

int CVX_VornNodeSelection::MoveBy(double dx, double dy)
{
    ForgetDeletedNodes();
    const Point offset = Point{dx, dy} * InternalUnitsFactor;
    if (offset == Point() || nodes_.empty())
        return 0;
    const auto move_with_handles = [&](CVX_VornPathPoint& node) {
        node.Place(node.Position() + offset);
        for (CVX_VornPathPoint* neighbor : {node.Prev(), node.Next()}) {
            if (neighbor && neighbor->IsControl())
                neighbor->Place(neighbor->Position() + offset);
        }
    };
    for (const CVX_SelectedNode& entry : nodes_) {
        if (entry.handle)
            PenDragHandle(*entry.handle, entry.handle->Position() + offset);
        else
            AtJoint(entry, move_with_handles);
    }
    RefreshEdited(nodes_);
    return static_cast<int>(nodes_.size());
}

int CVX_VornNodeSelection::MakeSelectedCorners()
{
    ForgetDeletedNodes();
    std::vector<CVX_SelectedNode> changed;
    for (const CVX_SelectedNode& entry : nodes_) {
        if (entry.contour->Points().size() <= 2)
            continue;
        AtJoint(entry, [](CVX_VornPathPoint& node) { node.SetNodeModeFlags(NodeMode::Cusp); });
        changed.push_back(entry);
    }
    RefreshEdited(changed);
    return static_cast<int>(changed.size());
}

int CVX_VornNodeSelection::ConvertSelectedNodes(NodeMode mode)
{
    ForgetDeletedNodes();
    std::unordered_map<CVX_VornSubpath*, std::vector<CVX_VornPathPoint*>> chosen;
    for (const CVX_SelectedNode& entry : nodes_)
        chosen[entry.contour].push_back(entry.node);
    int changed = 0;
    std::unordered_set<CVX_VornSubpath*> untouched;
    for (auto& [contour, nodes] : chosen) {
        std::ranges::sort(nodes, {}, &CVX_VornPathPoint::index);
        const int count = contour->ChangeNodeModes(nodes, mode);
        changed += count;
        if (count == 0)
            untouched.insert(contour);
    }
    std::vector<CVX_SelectedNode> edited = nodes_;
    std::erase_if(edited, [&](const CVX_SelectedNode& entry) { return untouched.contains(entry.contour); });
    RefreshEdited(edited);
    return changed;
}

int CVX_VornNodeSelection::DeleteSelected(ObjectLinks& out_objects, std::set<CVX_VornSubpath*>& out_contours)
{
    ForgetDeletedNodes();
    std::vector<CVX_SelectedNode> chosen = std::exchange(nodes_, {});
    const std::vector<CVX_VornSubpath*> contours = Distinct(chosen, &CVX_SelectedNode::contour);
    const std::vector<CVX_VornObject*> objects = Distinct(chosen, &CVX_SelectedNode::object);

    // From the ends, so that the places of the others stay
    std::ranges::stable_sort(chosen, std::greater(), &CVX_SelectedNode::index);
    int deleted = 0;
    for (const CVX_SelectedNode& entry : chosen) {
        entry.node->selected = false;
        deleted += entry.contour->DeletePoint(*entry.node);
    }
    for (CVX_VornSubpath* contour : contours) {
        if (CountDistinctNodes(*contour) < 2) {
            contour->ownerList->Remove(contour);
        } else {
            contour->RecomputeBounds();
            out_contours.insert(contour);
        }
    }
    for (CVX_VornObject* object : objects) {
        CVX_VornPathList& path = object->GetOutlinePath();
        path.UpdateBoundsAndNotify();
        object->RefreshBounds();
        object->MarkModified();
        if (path.Subpaths().empty())
            out_objects.push_back(object);
    }
    return deleted;
}
