#include "cutting/jobs/inner_first.h"

#include "cutting/jobs/cut_object_set.h"
#include "document/objects/object_tree.h"
#include "geometry/box_tree.h"
#include "geometry/nesting.h"

#include <numeric>
#include <set>
#include <unordered_map>

namespace {

struct Contour {
    const CVX_VornSubpath* subpath;
    size_t group;
    bool cuts_out; // what lies inside
};

void CollectContours(CVX_VornObject& object, size_t group, std::vector<Contour>& out)
{
    for (const ObjectPtr& child : object.Children())
        CollectContours(*child, group, out);
    if (!object.Children().empty() || object.GetType() == CVX_VornObjectType::Image)
        return;
    CVX_VornPathListReference contours;
    CollectCutPaths(object, contours);
    const bool cuts = CutDrawTypeOf(object) != CutDrawType::Draw;
    for (const CVX_VornSubpath* contour : contours.subpaths) {
        if (contour->FirstPoint())
            out.push_back({contour, group, cuts && contour->closed});
    }
}

// For each group those that must wait for it
std::vector<std::set<size_t>> FindGroupsAround(const std::vector<ObjectLinks>& groups)
{
    std::vector<Contour> contours;
    for (size_t group = 0; group < groups.size(); ++group) {
        for (CVX_VornObject* object : groups[group])
            CollectContours(*object, group, contours);
    }
    std::vector<BoxTree::Item> boxes;
    std::vector<double> largest(groups.size()); // outline of each
    for (size_t index = 0; index < contours.size(); ++index) {
        const Bounds& box = contours[index].subpath->outlineBounds;
        if (!contours[index].cuts_out)
            continue;
        boxes.push_back({Grown(box, 0.1), index}); // also for what touches it
        largest[contours[index].group] = std::max(largest[contours[index].group], box.Width() * box.Height());
    }
    const BoxTree outlines(boxes);

    std::vector<std::set<size_t>> groups_around(groups.size());
    std::unordered_map<size_t, NestingCandidate> candidates;
    std::vector<size_t> around;
    for (const Contour& contour : contours) {
        NestingCandidate inner(*contour.subpath);
        outlines.FindOverlapping(Bounds::Of(contour.subpath->FirstPoint()->Position()), around);
        for (const size_t outer : around) {
            const size_t group = contours[outer].group;
            if (group != contour.group && !groups_around[contour.group].contains(group) &&
                candidates.try_emplace(outer, *contours[outer].subpath).first->second.Surrounds(inner))
                groups_around[contour.group].insert(group);
        }
    }
    for (size_t group = 0; group < groups.size(); ++group) { // of two that lie in each other the larger one waits
        std::erase_if(groups_around[group], [&](size_t outer) {
            return groups_around[outer].contains(group) && largest[outer] <= largest[group];
        });
    }
    return groups_around;
}

} // namespace

std::vector<size_t> OrderInnerFirst(const std::vector<ObjectLinks>& groups)
{
    std::vector<size_t> left(groups.size()), order;
    std::iota(left.begin(), left.end(), 0);
    if (groups.size() < 2)
        return left;
    const std::vector<std::set<size_t>> groups_around = FindGroupsAround(groups);
    std::vector<size_t> waits_for(groups.size()); // so many groups
    for (const std::set<size_t>& outer_groups : groups_around) {
        for (const size_t outer : outer_groups)
            ++waits_for[outer];
    }
    while (!left.empty()) {
        auto next = std::ranges::find(left, 0u, [&](size_t group) { return waits_for[group]; });
        if (next == left.end()) // in a circle
            next = left.begin();
        for (const size_t outer : groups_around[*next])
            --waits_for[outer];
        order.push_back(*next);
        left.erase(next);
    }
    return order;
}
