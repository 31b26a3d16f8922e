/*
 * Draws objects fitted into a pixel area, and the outlines of tiles over such a drawing. A whole
 * list goes through the shared list preview, while a single tile's objects are fitted and clipped
 * to the tile with its overlaps. The tile layout takes its fit from the preview list, so the list
 * has to be drawn first for the two to match.
 */
#include "rendering/object_previews.h"

#include "document/project/tile_settings.h"
#include "imaging/graphics_context.h"

namespace {

constexpr DrawFlags PreviewFlags = DrawStrokes | DrawFills | DrawFullPictures;

// How far the tiles reach over each other, in internal units
Point GetOverlap(const CVX_VornTileSettings& tiling)
{
    // A negative overlap counts as none, so that it can't shrink a tile.
    const double across = tiling.column_overlap_on ? std::max(tiling.column_overlap, 0.0) : 0;
    const double down = tiling.row_overlap_on ? std::max(tiling.row_overlap, 0.0) : 0;
    return Point{across, down} * InternalUnitsFactor;
}

void AddRectangle(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    context.AddRectangle({double(area.left), double(area.top)}, area.Width(), area.Height());
}

// The edges along which a tile has neighbours. Once one tile has a neighbour on a side, so has each after it.
void AddOverlapLines(CVX_GraphicsContext& context, const CVX_VornTileSettings& tiling, Point overlap)
{
    const CVX_Rect all = tiling.GetTileBounds();
    bool left = false, top = false, right = false, bottom = false;
    for (const CVX_VornTilingData_Tile& tile : tiling.tiles) {
        Bounds box = {double(tile.rectangle.left), double(tile.rectangle.top), double(tile.rectangle.right),
                      double(tile.rectangle.bottom)};
        const auto widen = [](bool is_inner, bool& any, double& edge, double distance) {
            if (!is_inner)
                return;
            any = true;
            edge += distance;
        };
        // With tiles from 0 to 100 and 100 to 200 and an overlap of 5, the first is widened to 105
        // on its right and the second to 95 on its left.
        widen(all.left < tile.rectangle.left, left, box.left, -overlap.x);
        widen(tile.rectangle.right < all.right, right, box.right, overlap.x);
        widen(all.top < tile.rectangle.top, top, box.top, -overlap.y);
        widen(tile.rectangle.bottom < all.bottom, bottom, box.bottom, overlap.y);
        const auto line = [&](bool is_shown, Point from, Point to) {
            if (!is_shown)
                return;
            context.MoveTo(from);
            context.LineTo(to);
        };
        line(top && overlap.y > 0, {box.left, box.top}, {box.right, box.top});
        line(bottom && overlap.y > 0, {box.left, box.bottom}, {box.right, box.bottom});
        line(left && overlap.x > 0, {box.left, box.top}, {box.left, box.bottom});
        line(right && overlap.x > 0, {box.right, box.top}, {box.right, box.bottom});
    }
}

void DrawTiles(CVX_GraphicsContext& context, const CVX_VornTileSettings& tiling)
{
    cairo_t* cairo = context.Cairo();
    for (const CVX_VornTilingData_Tile& tile : tiling.tiles) {
        AddRectangle(context, tile.rectangle);
        if (!tile.active) {
            cairo_set_source_rgba(cairo, 0, 0, 0, 0.85);
            // The path has to survive the fill, because the red outline below strokes the same
            // rectangle.
            cairo_fill_preserve(cairo);
        }
        cairo_set_source_rgb(cairo, 1, 0, 0);
        cairo_stroke(cairo);
    }
    // Comes after the red outlines, or a neighbour's would cover an edge that both share. An index
    // outside the list, such as -1, marks no tile.
    if (tiling.current_tile >= 0 && tiling.current_tile < static_cast<int>(tiling.tiles.size())) {
        AddRectangle(context, tiling.tiles[tiling.current_tile].rectangle);
        cairo_set_source_rgb(cairo, 0, 1, 0);
        cairo_stroke(cairo);
    }
    const Point overlap = GetOverlap(tiling);
    if (tiling.tiles.size() < 2 || overlap == Point())
        return;
    // Divided by the scale to keep the dashes 2 pixels long at any fit: at a scale of 0.5 that is
    // 4 internal units.
    const double dash = 2 / context.scale;
    cairo_set_dash(cairo, &dash, 1, 0);
    cairo_set_source_rgb(cairo, 0, 0, 1);
    AddOverlapLines(context, tiling, overlap);
    cairo_stroke(cairo);
}

} // namespace

void DrawObjectsInRect(const ObjectLinks& objects, CVX_GraphicsContext& context, const CVX_Rect& area)
{
    CVX_VornPreviewList list;
    list.objects = objects;
    DrawObjectListPreview(list, context, area, PreviewFlags);
}

void DrawObjectsInTileRect(const ObjectLinks& objects, const CVX_VornTilingData_Tile& tile,
                           const CVX_VornTileSettings& tiling, CVX_GraphicsContext& context, const CVX_Rect& area)
{
    const Point overlap = GetOverlap(tiling);
    // Grown on all four sides, also where no other tile adjoins. A tile from 100 to 200 with an
    // overlap of 5 shows 95 to 205.
    const Bounds content = {tile.rectangle.left - overlap.x, tile.rectangle.top - overlap.y,
                            tile.rectangle.right + overlap.x, tile.rectangle.bottom + overlap.y};
    DrawFitted(context, FitInto(content, area), [&] {
        context.AddRectangle({content.left, content.top}, content.Width(), content.Height());
        // Objects are drawn whole, so the clip is what cuts off the parts that reach beyond the
        // tile.
        cairo_clip(context.Cairo());
        for (CVX_VornObject* object : objects)
            object->Draw(context, PreviewFlags);
    });
}

void DrawTileLayout(const CVX_VornPreviewList& list, CVX_GraphicsContext& context)
{
    if (list.tiling)
        DrawFitted(context, list.fit, [&] { DrawTiles(context, *list.tiling); });
}
