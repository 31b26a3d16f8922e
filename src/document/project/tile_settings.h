// How a design that is larger than the machine's mat is cut in pieces.
#pragma once

#include "platform/system/rect.h"

#include <algorithm>
#include <cstdint>
#include <vector>

enum class TileRule : int32_t { Even = 0, Fixed = 1, Custom = 2 };

struct CVX_VornTilingData_Tile {
    CVX_Rect rectangle; // in internal units
    bool active = true; // it is cut
};

// Sizes are in inches.
struct CVX_VornTileSettings {
    void Reset() { *this = {}; }

    CVX_Rect GetTileBounds() const // of all tiles; all 0 without any
    {
        CVX_Rect all = tiles.empty() ? CVX_Rect() : tiles.front().rectangle;
        for (const CVX_VornTilingData_Tile& tile : tiles) {
            const CVX_Rect& box = tile.rectangle;
            all = {std::min(all.left, box.left), std::min(all.top, box.top), std::max(all.right, box.right),
                   std::max(all.bottom, box.bottom)};
        }
        return all;
    }

    std::vector<CVX_VornTilingData_Tile> tiles; // in cutting order
    int current_tile = -1;                      // the one that previews mark
    double margin = 0.1;                        // around the design; not stored
    TileRule column_type = TileRule::Even, row_type = TileRule::Even;
    int32_t column_count = 1, row_count = 1;    // when even
    double column_width = 1, row_height = 1;    // when fixed
    double column_overlap = 0, row_overlap = 0; // on both sides of a tile
    bool column_overlap_on = false, row_overlap_on = false;
};
