#include "document/objects/object_tree.h"

#include "document/effects/rhinestone.h"

CVX_VornObject* FindObjectById(CVX_VornObject& object, int32_t id)
{
    if (object.GetId() == id)
        return &object;
    for (const ObjectPtr& child : object.Children()) {
        if (CVX_VornObject* found = FindObjectById(*child, id))
            return found;
    }
    return nullptr;
}

ObjectLinks ChildrenOf(const CVX_VornObject& object)
{
    ObjectLinks children;
    for (const ObjectPtr& child : object.Children())
        children.push_back(child.get());
    return children;
}

CVX_VornObject* GetTopLevelObject(CVX_VornObject* object)
{
    while (object->GetParent() && object->GetParent()->GetType() != CVX_VornObjectType::Root)
        object = object->GetParent();
    return object;
}

CVX_VornObject* FindFirstInOrder(const ObjectLinks& objects)
{
    if (objects.empty())
        return nullptr;
    CVX_VornObject* first = *std::ranges::min_element(objects, {}, &CVX_VornObject::order);
    const auto is_grouped = [](const CVX_VornObject& object) {
        const CVX_VornObject* parent = object.GetParent();
        return parent && parent->GetType() != CVX_VornObjectType::Folder &&
               parent->GetType() != CVX_VornObjectType::Root;
    };
    while (is_grouped(*first))
        first = first->GetParent();
    return first;
}

bool InsertBehind(ObjectPtr&& object, CVX_VornObject* reference)
{
    if (!reference)
        return false;
    if (reference->GetType() == CVX_VornObjectType::Root)
        return reference->InsertChild(std::move(object), 0);
    CVX_VornObject* parent = reference->GetParent();
    return parent && parent->InsertChild(std::move(object), parent->IndexOfChild(reference));
}

CVX_VornObject* OutermostGroup(const CVX_VornObject& object)
{
    CVX_VornObject* outermost = nullptr;
    for (CVX_VornObject* above = object.GetParent(); above; above = above->GetParent()) {
        if (above->GetType() != CVX_VornObjectType::Folder && above->GetType() != CVX_VornObjectType::Root)
            outermost = above;
    }
    return outermost;
}

bool HasMaskedGroup(const CVX_VornObject& object)
{
    return object.GetClipMode() == ClipMode::Mask ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasMaskedGroup(*child); });
}

int CountObjectStones(const CVX_VornObject& object)
{
    if (object.HasChildGeometry() || object.GetType() == CVX_VornObjectType::Text) {
        int count = 0;
        for (const ObjectPtr& child : object.Children())
            count += CountObjectStones(*child);
        return count;
    }
    const auto* rhinestones = static_cast<const CVX_VornObjectRhinestone*>(object.GetEffectChild(RhinestonePath));
    return rhinestones ? static_cast<int>(rhinestones->stones.size()) : 0;
}
