#include "document/objects/group.h"

void CVX_VornObjectGroup::CopyOwnFields(const CVX_VornObject& source, CloneFlags)
{
    if (const auto* group = dynamic_cast<const CVX_VornObjectGroup*>(&source))
        member_ids = group->member_ids;
}

std::unique_ptr<CVX_VornObjectGroup> CVX_VornObjectGroupFolder::ToGroup()
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (ObjectPtr& child : DetachAllChildren())
        group->AddChild(std::move(child));
    return group;
}
