// Dividing a design into tiles, by rules and by hand. Points are in inches. Tiles are named by their index; whatever
// replaces, splits or merges tiles forgets the current one.
#pragma once

#include "document/project/tile_settings.h"
#include "foundation/flags.h"
#include "geometry/point.h"

#include <optional>

class CVX_VornPage;

// What is cut or exported for a tile: its rectangle with the overlaps
CVX_Rect GetTileArea(const CVX_VornTileSettings& tiling, const CVX_VornTilingData_Tile& tile);

// What brings the design's share of a tile to the mat's left or top edge, where it would reach beyond the mat
Point GetShiftOntoMat(const Bounds& design, const CVX_Rect& tile, const Bounds& mat);
constexpr double TileTolerance = 1; // tiles are measured in whole units

// By the rules
void LayoutTiles(CVX_VornTileSettings& tiling, const CVX_VornPage& page); // follows a design that moved; else one tile
void FitTilesToMat(CVX_VornTileSettings& tiling, const CVX_VornPage& page); // as many as it takes, in place of one
void ComputeTileGrid(CVX_VornTileSettings& tiling);                         // over what the tiles cover now
void SetSingleTile(CVX_VornTileSettings& tiling, const CVX_Rect& rectangle);
void CopyTileSettings(CVX_VornTileSettings& target, const CVX_VornTileSettings& source); // every tile becomes active

// By hand. False when nothing changed, as for a line that runs along an edge.
int FindTileAt(const CVX_VornTileSettings& tiling, Point point); // -1: none
bool SplitTileAtY(CVX_VornTileSettings& tiling, Point point);
bool SplitTileAtX(CVX_VornTileSettings& tiling, Point point);
bool SplitAllTilesAtY(CVX_VornTileSettings& tiling, double y);
bool SplitAllTilesAtX(CVX_VornTileSettings& tiling, double x);
bool MergeTileIntoNeighbours(CVX_VornTileSettings& tiling, int tile);
bool MoveTile(CVX_VornTileSettings& tiling, int from, int to); // in front of the one at `to`; false without a tile

// The tiles on both sides of a stretch of a line. At the outer border one side has none.
struct CVX_VornTileEdgeGroup {
    bool vertical = false;
    std::vector<int> before, after; // above or left of it; below or right of it
};

// How much of a line is taken; a flag for the other direction counts for the one that is hit.
enum class TileEdge : uint32_t { WholeHorizontal = 1, SingleHorizontal = 2, WholeVertical = 4, SingleVertical = 8 };

std::optional<CVX_VornTileEdgeGroup> FindEdgeAt(const CVX_VornTileSettings& tiling, Point point, Flags<TileEdge> flags);
bool MoveEdge(CVX_VornTileSettings& tiling, const CVX_VornTileEdgeGroup& group, Point to);
