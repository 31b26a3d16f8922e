// Lists whose items the user drags to other places: pages and projects.
#pragma once

#include <algorithm>
#include <vector>

// Moves an item in front of the one at `to`, or behind the last one. False only when both are the same place.
template<class Item>
bool MoveInList(std::vector<Item>& items, int from, int to)
{
    if (from == to)
        return false;
    const int count = static_cast<int>(items.size());
    from = std::max(from, 0);
    to = std::clamp(to, 0, count);
    if (from >= count)
        return true;
    const auto first = items.begin();
    if (to > from)
        std::rotate(first + from, first + from + 1, first + to);
    else
        std::rotate(first + to, first + from, first + from + 1);
    return true;
}

// The same, but false only when there is no item at `from`.
template<class Item>
bool MoveVectorItem(std::vector<Item>& items, int from, int to)
{
    if (from < 0 || from >= static_cast<int>(items.size()))
        return false;
    MoveInList(items, from, to);
    return true;
}
