/*
 * Keeps boxes as a balanced tree without pointers: the middle of a range in nodes_ is its node,
 * and the parts before and after it are its branches. Build, the searches and TakeNearest must
 * therefore all compute the middle alike. No box is removed; a taken one is marked, and the counts
 * on the way to it let later searches for the nearest skip ranges that are used up.
 */
#include "geometry/box_tree.h"

#include <numeric>

BoxTree::BoxTree(const std::vector<Item>& items)
{
    nodes_.reserve(items.size());
    for (const Item& item : items)
        nodes_.push_back({item, item.box});
    Build(0, nodes_.size());
}

void BoxTree::Build(size_t from, size_t to)
{
    if (from == to)
        return;
    Bounds around = nodes_[from].item.box;
    for (size_t place = from; place < to; ++place)
        around.Include(nodes_[place].item.box);

    const size_t middle = std::midpoint(from, to);
    const bool wide = around.Width() > around.Height();
    const auto along = [wide](const Node& node) { return wide ? node.item.box.Center().x : node.item.box.Center().y; };
    std::ranges::nth_element(nodes_.begin() + from, nodes_.begin() + middle, nodes_.begin() + to, {}, along);
    // Set only after the partition, which moves whole nodes; from here on this one keeps its
    // place.
    nodes_[middle].around = around;
    nodes_[middle].left = to - from;
    Build(from, middle);
    Build(middle + 1, to);
}

void BoxTree::FindOverlapping(const Bounds& area, std::vector<size_t>& out) const
{
    out.clear();
    FindOverlapping(0, nodes_.size(), area, out);
}

void BoxTree::FindOverlapping(size_t from, size_t to, const Bounds& area, std::vector<size_t>& out) const
{
    const size_t middle = std::midpoint(from, to);
    // The middle of an empty range may lie past the last node, so emptiness is tested first.
    if (from == to || !nodes_[middle].around.Overlaps(area))
        return;
    const Node& node = nodes_[middle];
    if (!node.taken && node.item.box.Overlaps(area))
        out.push_back(node.item.id);
    FindOverlapping(from, middle, area, out);
    FindOverlapping(middle + 1, to, area, out);
}

std::optional<BoxTree::Item> BoxTree::TakeNearest(Point point)
{
    std::optional<Nearest> best;
    // FindNearest reads its middle node at once, so it must not get an empty range.
    if (DistanceToRange(0, nodes_.size(), point) != HUGE_VAL)
        FindNearest(0, nodes_.size(), point, best);
    if (!best)
        return std::nullopt;

    nodes_[best->place].taken = true;
    // Counts the item out of each range that holds it. With 7 items and place 5, the middles are 3
    // and then 5.
    for (size_t from = 0, to = nodes_.size();;) {
        const size_t middle = std::midpoint(from, to);
        --nodes_[middle].left;
        if (middle == best->place)
            return nodes_[middle].item;
        if (best->place < middle)
            to = middle;
        else
            from = middle + 1;
    }
}

double BoxTree::DistanceToRange(size_t from, size_t to, Point point) const
{
    const size_t middle = std::midpoint(from, to);
    return from == to || nodes_[middle].left == 0 ? HUGE_VAL : nodes_[middle].around.DistanceTo(point);
}

void BoxTree::FindNearest(size_t from, size_t to, Point point, std::optional<Nearest>& best) const
{
    const size_t middle = std::midpoint(from, to);
    if (const Node& node = nodes_[middle]; !node.taken) {
        const double distance = node.item.box.DistanceTo(point);
        if (!best || std::pair(distance, node.item.id) < std::pair(best->distance, nodes_[best->place].item.id))
            best = {middle, distance};
    }
    struct Branch {
        size_t from, to;
        double distance;
    } branches[] = {{from, middle, DistanceToRange(from, middle, point)},
                    {middle + 1, to, DistanceToRange(middle + 1, to, point)}};
    if (branches[1].distance < branches[0].distance)
        std::swap(branches[0], branches[1]);
    for (const Branch& branch : branches) {
        // A branch at an equal distance is searched too, as it may hold a lower id. The nearer
        // branch goes first, so that its result can rule out the other.
        if (branch.distance != HUGE_VAL && (!best || branch.distance <= best->distance))
            FindNearest(branch.from, branch.to, point, best);
    }
}
