/*
 * Scales and centers objects in a pixel area and draws them there: lists, single objects and
 * thumbnails. FitInto works out a scale and a translation, and DrawFitted applies them to the
 * cairo context around a drawing callback and takes them back afterwards. A thumbnail first splits
 * its object into leaves, fits these inside a frame and chooses a line width for each;
 * GetThumbnail keeps the picture until the object is marked dirty.
 */
#include "document/objects/preview_list.h"

#include "document/effects/object_utils.h"
#include "document/objects/drawing.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/project/tile_settings.h"
#include "imaging/graphics_context.h"

PreviewFit FitInto(const Bounds& content, const CVX_Rect& area)
{
    // Content without width or height, such as a straight line, gets a substitute size, since the
    // scale is found by dividing by it.
    const double width = content.Width() > 0 ? content.Width() : InternalUnitsFactor;
    const double height = content.Height() > 0 ? content.Height() : InternalUnitsFactor;
    // The smaller ratio makes both directions fit. The lower limit keeps the scale above 0 even
    // for an area without size, as it is divided by below and in DrawFitted.
    const double scale = std::max(std::min(area.Width() / width, area.Height() / height), 1e-6);
    const Point corner = {area.left + std::trunc((area.Width() - width * scale) / 2),
                          area.top + std::trunc((area.Height() - height * scale) / 2)};
    // The translation is in content units, as it is applied inside the scale. Content of 200 x 100
    // at (10, 20) in an area of 100 x 100 at (0, 0) gets scale 0.5, corner (0, 25) and translation
    // (-10, 30); its top then lands at (20 + 30) * 0.5 = 25.
    return {scale, corner / scale - Point{content.left, content.top}};
}

void DrawFitted(CVX_GraphicsContext& context, const PreviewFit& fit, const std::function<void()>& draw)
{
    cairo_t* cairo = context.Cairo();
    // This field is put back by hand at the end, apart from the cairo state that Save and Restore
    // handle.
    const double old_scale = std::exchange(context.scale, fit.scale);
    context.Save();
    // Cairo's current path isn't part of its saved state, so what is left of an earlier one would
    // get into the drawing.
    cairo_new_path(cairo);
    cairo_scale(cairo, fit.scale, fit.scale);
    cairo_translate(cairo, fit.translation.x, fit.translation.y);
    // Line widths are scaled too, so this comes out as one pixel of the area.
    cairo_set_line_width(cairo, 1 / fit.scale);
    draw();
    context.Restore();
    context.scale = old_scale;
}

void CollectLeafObjectsOf(ObjectLinks& out, CVX_VornObject& object, bool include_hidden)
{
    // A hidden container hides its whole branch, including visible children.
    if (!object.IsVisible() && !include_hidden)
        return;
    const bool opens = object.HasChildGeometry() || object.GetType() == CVX_VornObjectType::Root;
    // A clipped group is taken as one object, since its members drawn singly would lose the clip.
    if (!opens || GetClip(object)) {
        out.push_back(&object);
        return;
    }
    for (const ObjectPtr& child : object.Children())
        CollectLeafObjectsOf(out, *child, include_hidden);
}

void CollectLeafObjects(ObjectLinks& out, const ObjectLinks& objects, bool include_hidden)
{
    for (CVX_VornObject* object : objects)
        CollectLeafObjectsOf(out, *object, include_hidden);
}

const PreviewFit& CVX_VornPreviewList::FitInto(const CVX_Rect& area)
{
    // Without bounds the content is empty, and the free FitInto puts in its substitute size. With
    // tiling, the tiles decide the fit and the objects' bounds don't matter.
    Bounds content = GetObjectsBoundsRect(objects).value_or(Bounds());
    if (tiling) {
        const CVX_Rect tiles = tiling->GetTileBounds();
        content = {double(tiles.left), double(tiles.top), double(tiles.right), double(tiles.bottom)};
    }
    // The fit is also kept in the list, and the next call overwrites what the returned reference
    // shows.
    return fit = ::FitInto(content, area);
}

void DrawObjectListPreview(CVX_VornPreviewList& list, CVX_GraphicsContext& context, const CVX_Rect& area,
                           DrawFlags flags)
{
    DrawFitted(context, list.FitInto(area), [&] {
        for (CVX_VornObject* object : list.objects)
            object->Draw(context, flags);
    });
}

// Objects by themselves

void CVX_VornObject::DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area, const CVX_VornColor* color,
                                 DrawFlags flags)
{
    // One color serves as both fill and stroke. KeepLineWidth lets the width set by DrawFitted
    // stand.
    DrawSelectionFrame(context, area, flags | DrawSourceItself | KeepLineWidth | DrawFills | DrawStrokes, color, color);
}

void CVX_VornObject::DrawSelectionFrame(CVX_GraphicsContext& context, const CVX_Rect& area, DrawFlags flags,
                                        const CVX_VornColor* fill, const CVX_VornColor* stroke)
{
    DrawFitted(context, FitInto(GetBounds(), area), [&] { Draw(context, flags, fill, stroke); });
}

static bool ShowsWithoutLine(const CVX_VornObject& object) // on white, by its fill
{
    FillType type = FillType::None;
    CVX_VornColor color;
    object.GetFillType(type);
    object.GetFillColor(color);
    // Only a plain white fill vanishes on the white ground; patterns and gradients count as
    // showing.
    const bool is_white = type == FillType::Color && color.ToColorRef() == 0xFFFFFF;
    return object.HasFill() && !is_white;
}

void DrawThumbnailFrame(CVX_GraphicsContext& context)
{
    const CVX_Rect frame = {0, 0, ThumbnailSize, ThumbnailSize};
    cairo_set_line_width(context.Cairo(), 1);
    context.FillRect(frame, 0xFFFFFF);
    context.StrokeRect(frame, 0x000000);
}

void DrawIntoThumbnail(CVX_VornObject& object, CVX_GraphicsContext& context)
{
    CVX_VornPreviewList list;
    CollectLeafObjectsOf(list.objects, object, false);
    // The margin of two pixels keeps the fitted bounds off the frame line. Hidden leaves are left
    // out.
    DrawFitted(context, list.FitInto({2, 2, ThumbnailSize - 2, ThumbnailSize - 2}), [&] {
        // Measured inside the callback, because the scale is in force only there.
        const double pixel = GetPixelSize(context.Cairo());
        for (CVX_VornObject* leaf : list.objects) {
            const bool has_stones = leaf->GetEffectChild(RhinestonePath); // each far smaller than a pixel
            const double thinnest = leaf->GetEffectChild(LatticePath) ? pixel / 4 : pixel;
            double width = 0;
            leaf->GetStrokeWidth(width); // of small letters, little else would be seen if it were a pixel
            // With a pixel of 4 units and a stroke width of 0.5, an unfilled leaf gets 4, one with
            // a lattice and no fill gets 1, and a red one without stones keeps 0.5.
            cairo_set_line_width(context.Cairo(),
                                 std::max(width, ShowsWithoutLine(*leaf) && !has_stones ? 0 : thinnest));
            leaf->Draw(context,
                       DrawFills | DrawStrokes | DrawTranslucent | KeepLineWidth | FlagIf(has_stones, DrawOutlines));
        }
    });
}

CVX_GraphicsContext& CVX_VornObject::GetThumbnail()
{
    std::unique_ptr<CVX_GraphicsContext>& thumbnail = NeedExtras().thumbnail;
    // A hidden object that is dirty stays so, and its picture is redrawn when it is asked for
    // after being shown again.
    if (thumbnail && thumbnail->Surface() && (!thumbnail_dirty_ || !visible_)) // hidden ones keep their look
        return *thumbnail;
    if (!thumbnail)
        thumbnail = std::make_unique<CVX_GraphicsContext>();
    thumbnail->Create(ThumbnailSize, ThumbnailSize, SurfaceKind::Picture);
    // The frame comes first, as it fills the whole picture with white.
    DrawThumbnailFrame(*thumbnail);
    DrawIntoThumbnail(*this, *thumbnail);
    thumbnail_dirty_ = false;
    return *thumbnail;
}
