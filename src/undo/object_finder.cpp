#include "undo/object_finder.h"

#include "document/project/page.h"

#include <algorithm>

void ObjectFinder::Remember(CVX_VornObject& object)
{
    OnObjectDeleted(object); // it may have had another id
    objects_[object.GetId()] = &object;
    ids_[&object] = object.GetId();
}

void ObjectFinder::RememberAll(CVX_VornObject& object)
{
    Remember(object);
    for (const ObjectPtr& child : object.Children())
        RememberAll(*child);
}

CVX_VornObject* ObjectFinder::Recall(int32_t id) const
{
    const auto found = objects_.find(id);
    return found != objects_.end() && found->second->GetId() == id ? found->second : nullptr;
}

CVX_VornObject* ObjectFinder::RecallOn(const CVX_VornPage& page, int32_t id) const
{
    if (id == page.Root().GetId())
        return &page.Root();
    CVX_VornObject* object = Recall(id);
    return page.Root().ContainsObjectBelow(object) ? object : nullptr;
}

CVX_VornObject* ObjectFinder::Find(const CVX_VornPage& page, int32_t id)
{
    if (CVX_VornObject* object = RecallOn(page, id))
        return object;
    if (std::ranges::find(searched_pages_, &page) != searched_pages_.end())
        return nullptr;
    searched_pages_.push_back(&page);
    RememberAll(page.Root());
    return RecallOn(page, id);
}

void ObjectFinder::OnObjectDeleted(const CVX_VornObject& object)
{
    const auto known = ids_.extract(&object);
    if (!known)
        return;
    const auto found = objects_.find(known.mapped());
    if (found != objects_.end() && found->second == &object)
        objects_.erase(found);
}
