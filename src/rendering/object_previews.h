// Objects in the lists and previews of the cut window, and the tiles that lie over them.
#pragma once

#include "document/objects/preview_list.h"

struct CVX_VornTilingData_Tile;

void DrawObjectsInRect(const ObjectLinks& objects, CVX_GraphicsContext& context, const CVX_Rect& area);
// What the tile cuts, with its overlaps
void DrawObjectsInTileRect(const ObjectLinks& objects, const CVX_VornTilingData_Tile& tile,
                           const CVX_VornTileSettings& tiling, CVX_GraphicsContext& context, const CVX_Rect& area);
// Over the latest drawing of the list. Nothing without a tiling.
void DrawTileLayout(const CVX_VornPreviewList& list, CVX_GraphicsContext& context);
