#include "ui/design_dialogs/preview_objects.h"

#include "document/objects/object.h"

#include <utility>

void PreviewObjects::Show(ObjectPtr object, TemporaryList list)
{
    Clear();
    Add(std::move(object), list);
}

void PreviewObjects::Add(ObjectPtr object, TemporaryList list)
{
    if (object)
        AddLink(owned_.emplace_back(std::move(object)).get(), list);
}

void PreviewObjects::AddLink(CVX_VornObject* object, TemporaryList list)
{
    is_shown_ = true;
    canvas_.AddTemporaryObject(object, list);
}

void PreviewObjects::Clear()
{
    if (std::exchange(is_shown_, false))
        canvas_.ClearTemporaryObjects();
    owned_.clear();
}
