// The order of what is cut in runs of its own, as colors and presets are.
#pragma once

#include "document/objects/object.h"

// The indexes of the groups in the order in which they are cut. What lies inside an outline comes before it, as a piece
// that is loose shifts; of two groups that lie in each other the one with the largest outline waits.
std::vector<size_t> OrderInnerFirst(const std::vector<ObjectLinks>& groups);

template<class Group>
void PutInnerFirst(std::vector<std::unique_ptr<Group>>& groups, void (Group::*collect_objects)(ObjectLinks&) const)
{
    std::vector<ObjectLinks> objects(groups.size());
    for (size_t index = 0; index < groups.size(); ++index)
        (groups[index].get()->*collect_objects)(objects[index]);
    std::vector<std::unique_ptr<Group>> ordered;
    for (const size_t index : OrderInnerFirst(objects))
        ordered.push_back(std::move(groups[index]));
    groups = std::move(ordered);
}
