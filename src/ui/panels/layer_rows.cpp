/*
 * Flattens the tree of a page into the rows of a list, and turns a gap between two rows back into
 * a place in that tree. A drop is resolved in two steps: the wanted level is clamped to those the
 * gap allows, then the rows around the gap yield parent and anchor. Nothing is kept between calls,
 * so rows have to be listed anew once the tree has changed.
 */
#include "ui/panels/layer_rows.h"

#include <algorithm>
#include <ranges>

namespace {

void AppendChildren(const CVX_VornObject& container, ObjectLinks& rows)
{
    for (const ObjectPtr& child : container.Children() | std::views::reverse) {
        rows.push_back(child.get());
        if (child->expanded && IsListContainer(*child))
            AppendChildren(*child, rows);
    }
}

} // namespace

bool IsListContainer(const CVX_VornObject& object)
{
    using enum CVX_VornObjectType;
    const CVX_VornObjectType type = object.GetType();
    return type == Group || type == Folder || type == Kind19 || type == Kind23 || type == Kind24;
}

ObjectLinks ListLayerRows(const CVX_VornPage& page)
{
    ObjectLinks rows;
    AppendChildren(page.Root(), rows);
    return rows;
}

int ClampDropLevel(const ObjectLinks& rows, int gap, int level)
{
    if (gap <= 0)
        return 0;
    const CVX_VornObject& above = *rows[gap - 1];
    const int depth = above.GetLayerDepth(), inside = depth + IsListContainer(above);
    if (gap >= std::ssize(rows))
        return std::clamp(level, 0, inside);
    const int lowest = rows[gap]->GetLayerDepth();
    // Between a row of depth 2 and one of depth 0, levels 0 to 2 are offered; between a closed
    // folder and a row, both of depth 0, levels 0 and 1.
    return std::clamp(level, lowest, depth > lowest ? depth : std::max(inside, lowest));
}

std::optional<DropPlace> FindDropPlace(const ObjectLinks& rows, int gap, int level)
{
    if (rows.empty())
        return std::nullopt;
    gap = std::clamp(gap, 0, static_cast<int>(rows.size()));
    level = ClampDropLevel(rows, gap, level);

    DropPlace place;
    // Gap 0 has level 0 and ends in this branch, so the next one can read rows[gap - 1].
    if (gap < std::ssize(rows) && rows[gap]->GetLayerDepth() == level) {
        place = {rows[gap]->GetParent(), rows[gap]};
    } else if (CVX_VornObject* above = rows[gap - 1]; level > above->GetLayerDepth()) {
        place = {above, above->Children().empty() ? nullptr : above->Children().back().get()};
    } else {
        while (above->GetLayerDepth() > level)
            above = above->GetParent();
        place.target = above->GetParent();
    }
    return place.target->IsSelected() ? std::nullopt : std::optional(place);
}
