// Finds among many boxes those at a place, or the nearest one, without looking at all of them.
#pragma once

#include "geometry/point.h"

#include <cstddef>
#include <optional>
#include <vector>

class BoxTree {
public:
    struct Item {
        Bounds box;
        size_t id;
    };
    explicit BoxTree(const std::vector<Item>& items);

    // The ids of the boxes that overlap the area, in any order; they replace what `out` holds.
    void FindOverlapping(const Bounds& area, std::vector<size_t>& out) const;

    // Takes the nearest box out; of several the one with the lowest id. Nothing when none is left.
    std::optional<Item> TakeNearest(Point point);

private:
    // Each item is the node of a range of them, in whose middle it lies; the halves beside it are its branches.
    struct Node {
        Item item;
        Bounds around;      // its range
        size_t left = 0;    // items of its range that weren't taken
        bool taken = false; // its own
    };
    struct Nearest {
        size_t place;
        double distance;
    };

    void Build(size_t from, size_t to);
    void FindOverlapping(size_t from, size_t to, const Bounds& area, std::vector<size_t>& out) const;
    void FindNearest(size_t from, size_t to, Point point, std::optional<Nearest>& best) const;
    double DistanceToRange(size_t from, size_t to, Point point) const;

    std::vector<Node> nodes_;
};
