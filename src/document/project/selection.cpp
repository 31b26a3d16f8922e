// What is selected: adding, removing, finding it again after undo.
#include "document/project/selection.h"

#include "document/project/page.h"

// Selecting

bool CVX_VornSelection::AddObject(CVX_VornObject* object, bool toggle, bool force)
{
    if (!object || object->IsLocked() || (!object->IsVisible() && !force))
        return false;
    if (members_.contains(object))
        return toggle && RemoveObject(object);
    for (const CVX_VornObject* above = object->GetParent(); above; above = above->GetParent()) {
        if (members_.contains(above))
            return false;
    }
    RemoveObjectsBelow(*object);
    members_.insert(object);
    objects_.push_back(object);
    if (!no_marking)
        object->SetSelected(true, true);
    return true;
}

bool CVX_VornSelection::RemoveObject(CVX_VornObject* object)
{
    if (members_.erase(object) == 0)
        return false;
    std::erase(objects_, object);
    if (!no_marking)
        object->SetSelected(false, true);
    return true;
}

namespace {

// Takes what lies below the object out of the set, and says how many it took.
size_t EraseBelow(const CVX_VornObject& object, std::unordered_set<const CVX_VornObject*>& members)
{
    size_t erased = 0;
    for (const ObjectPtr& child : object.Children())
        erased += members.erase(child.get()) + EraseBelow(*child, members);
    return erased;
}

} // namespace

void CVX_VornSelection::RemoveObjectsBelow(const CVX_VornObject& object)
{
    if (!members_.empty() && EraseBelow(object, members_) > 0)
        std::erase_if(objects_, [&](const CVX_VornObject* listed) { return !members_.contains(listed); });
}

void CVX_VornSelection::RemoveWithAllBelow(CVX_VornObject& object)
{
    RemoveObjectsBelow(object);
    RemoveObject(&object);
    if (!no_marking)
        object.SetSelected(false, true);
    nodes.RemoveObjects({&object});
}

void CVX_VornSelection::KeepOnly(const std::function<bool(const CVX_VornObject&)>& keeps)
{
    std::erase_if(objects_, [&](CVX_VornObject* object) {
        if (keeps(*object))
            return false;
        members_.erase(object);
        if (!no_marking)
            object->SetSelected(false, true);
        return true;
    });
}

void CVX_VornSelection::SelectOnly(CVX_VornObject* object)
{
    if (!object || members_.contains(object))
        return;
    Clear();
    AddObject(object);
}

void CVX_VornSelection::Clear()
{
    if (!no_marking) {
        for (CVX_VornObject* object : objects_)
            object->SetSelected(false, true);
    }
    objects_.clear();
    members_.clear();
    transform_in_progress = false;
}

ObjectLinks CVX_VornSelection::ObjectsInOrder() const
{
    if (page_)
        page_->NumberObjects();
    ObjectLinks objects = objects_;
    std::ranges::stable_sort(objects, {}, &CVX_VornObject::order);
    return objects;
}

void CVX_VornSelection::SortByOrder()
{
    objects_ = ObjectsInOrder();
}

void CVX_VornSelection::OnObjectDeleted(const CVX_VornObject& object)
{
    if (members_.erase(&object) > 0)
        std::erase(objects_, &object);
}

// Questions

Bounds CVX_VornSelection::GetBounds(bool first_only) const
{
    Bounds all;
    bool any = false;
    for (const CVX_VornObject* object : objects_) {
        const Bounds& bounds = object->GetBounds();
        if (bounds == Bounds())
            continue;
        if (!any)
            all = bounds;
        else
            all.Include(bounds);
        any = true;
        if (first_only)
            break;
    }
    return all;
}

void CVX_VornSelection::GetSize(double& width, double& height) const
{
    const Bounds bounds = GetBounds();
    width = bounds.Width() / InternalUnitsFactor;
    height = bounds.Height() / InternalUnitsFactor;
}

void CVX_VornSelection::GetCenter(double& x, double& y) const
{
    const Point center = GetBounds().Center() / InternalUnitsFactor;
    x = center.x;
    y = center.y;
}

bool CVX_VornSelection::CanUngroup() const
{
    return objects_.size() == 1 && objects_.front()->IsGroupLike();
}

int CVX_VornSelection::CountSubpaths() const
{
    int count = 0;
    for (const CVX_VornObject* object : objects_)
        count += object->CountSubpaths(true);
    return count;
}

// Changing all objects

void CVX_VornSelection::SetEditState(EditState state)
{
    for (CVX_VornObject* object : objects_)
        object->SetEditStateRecursive(state);
}

void CVX_VornSelection::RebuildEffects()
{
    for (CVX_VornObject* object : objects_)
        object->RebuildEffects();
}

void CVX_VornSelection::DrawSelected(CVX_GraphicsContext& context, DrawFlags flags) const
{
    for (CVX_VornObject* object : objects_) {
        const CVX_VornColor& color = object->GetLayerColor();
        object->Draw(context, flags, &color, &color);
    }
}

// Nodes

namespace {

// Calls with each shape of the selection that has nodes.
template<class Call>
void ForEachEditable(const ObjectLinks& objects, Call call)
{
    ObjectLinks leaves;
    for (CVX_VornObject* object : objects)
        object->CollectLeaves(leaves, SkipHidden | SkipLocked);
    for (CVX_VornObject* leaf : leaves) {
        if (leaf->HasEditableNodes())
            call(*leaf);
    }
}

} // namespace

void CVX_VornSelection::SelectAllNodes()
{
    std::vector<CVX_SelectedNode> found;
    ForEachEditable(objects_, [&](CVX_VornObject& object) {
        for (const auto& contour : object.GetOutlinePath().Subpaths()) {
            for (CVX_VornPathPoint* point : contour->Points()) {
                if (!point->IsControl())
                    found.push_back({&object, contour.get(), point});
            }
        }
    });
    nodes.AddNodes(found);
}

void CVX_VornSelection::SelectNodesInRect(double x, double y, double width, double height)
{
    nodes.Clear();
    std::vector<CVX_SelectedNode> found;
    ForEachEditable(objects_, [&](CVX_VornObject& object) {
        for (CVX_VornPathPoint* point :
             object.GetOutlinePath().CollectNodesInRect(x, y, width, height, NoControlPoints))
            found.push_back({&object, point->subpath, point});
    });
    nodes.AddNodes(found);
}

void CVX_VornSelection::ReselectFlaggedNodes(const std::set<CVX_VornSubpath*>& contours)
{
    std::vector<CVX_SelectedNode> found;
    ForEachEditable(objects_, [&](CVX_VornObject& object) {
        for (const auto& contour : object.GetOutlinePath().Subpaths()) {
            if (!contours.contains(contour.get()))
                continue;
            for (CVX_VornPathPoint* point : contour->Points()) {
                if (!point->IsControl() && point->selected)
                    found.push_back({&object, contour.get(), point});
            }
        }
    });
    nodes.AddNodes(found);
}
