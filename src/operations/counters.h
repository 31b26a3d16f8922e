// Colors and rhinestones counted, hidden and locked objects too. Colors are keyed as CVX_VornColor::ToColorRef packs
// them.
#pragma once

#include "document/objects/object.h"

#include <map>

// How many objects are filled with each color
struct CVX_ColorCountMap : std::map<uint32_t, int32_t> {
    void AddColor(const CVX_VornColor& color) { ++(*this)[color.ToColorRef()]; }
};
void CountObjectColors(const CVX_VornObject& object, CVX_ColorCountMap& counts); // and below it: of a page, its root

// Sizes are in millimeters.
using CVX_StoneCountBySize = std::map<double, int32_t>;
struct CVX_StoneCountByColor : std::map<uint32_t, CVX_StoneCountBySize> {
    void Add(const CVX_VornColor& color, double size, int32_t count) { (*this)[color.ToColorRef()][size] += count; }
};
void CollectStoneCounts(const CVX_VornObject& object, CVX_StoneCountByColor& counts); // likewise
