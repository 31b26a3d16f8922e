/*
 * Finds the PNG data of icons, cursors and pictures among the resources, decodes it, and makes
 * handles of it or draws it on a context. Icons and cursors go through LoadPicture, which yields
 * an ordinary and a fine surface, while DrawPicture picks one of two resource types by the size on
 * the screen. Cursor handles are kept in a map that is used on the user interface thread; icons
 * and pictures are read anew at each call.
 */
#include "platform/windows/pictures.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/windows/private/window_core.h"
#include "platform/windows/resource_data.h"

#include <map>

namespace {

std::string_view FindPng(const wchar_t* type, PictureId id)
{
    const auto bytes = FindResourceData(type, id);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

Surface Scale(cairo_surface_t* picture, int width, int height)
{
    Surface scaled(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    cairo_t* cr = cairo_create(scaled.get());
    cairo_scale(cr, double(width) / cairo_image_surface_get_width(picture),
                double(height) / cairo_image_surface_get_height(picture));
    cairo_set_source_surface(cr, picture, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_BEST);
    cairo_paint(cr);
    cairo_destroy(cr);
    return scaled;
}

struct LoadedPicture {
    Surface ordinary, fine;
    POINT hot_spot;
};

LoadedPicture LoadPicture(HINSTANCE module, const wchar_t* type, const ResourceName& name)
{
    LoadedPicture loaded;
    // If nothing can be decoded, both surfaces stay empty, which callers see from `ordinary`.
    if (const auto picture = DecodePicture(FindResourceData(module, type, name))) {
        loaded.ordinary = ReadPng(picture->png[0]);
        loaded.fine = ReadPng(picture->png[1]);
        loaded.hot_spot = picture->hot_spot;
    }
    return loaded;
}

} // namespace

HICON LoadIconW(HINSTANCE module, IconId id, int width, int height)
{
    LoadedPicture picture = LoadPicture(module, L"ICON", id);
    if (!picture.ordinary)
        return nullptr;
    // A width of 0 decides alone; the height isn't looked at then.
    const bool own_size = width == 0 || (width == cairo_image_surface_get_width(picture.ordinary.get()) &&
                                         height == cairo_image_surface_get_height(picture.ordinary.get()));
    if (own_size)
        return CreateIcon(picture.ordinary.get(), picture.fine.get());
    cairo_surface_t* best = picture.fine ? picture.fine.get() : picture.ordinary.get();
    // Both sizes are made from the finest drawing there is: asked for 24 by 24, the icon gets one
    // of 24 and one of 48.
    return CreateIcon(Scale(best, width, height).get(), Scale(best, 2 * width, 2 * height).get());
}

HCURSOR LoadCursorW(HINSTANCE module, CursorId id)
{
    if (!module)
        return nullptr;
    return OnUserInterface([&] {
        static std::map<std::pair<HINSTANCE, CursorId>, HCURSOR> cursors;
        HCURSOR& cursor = cursors[{module, id}];
        // A cursor that couldn't be loaded stays null in the map, so the next call tries again.
        if (!cursor) {
            if (const LoadedPicture picture = LoadPicture(module, L"CURSOR", id); picture.ordinary)
                cursor = CreateCursor(picture.ordinary.get(), picture.hot_spot, picture.fine.get());
        }
        return cursor;
    });
}

SIZE GetPictureSize(PictureId id)
{
    return ReadPngSize(FindPng(L"GFXX", id));
}

bool DrawPicture(HDC dc, PictureId id, const RECT& area)
{
    cairo_t* cairo = DcCairo(dc);
    double scale = 1;
    cairo_surface_get_device_scale(cairo_get_target(cairo), &scale, &scale);
    const std::string_view fine = FindPng(L"GFXX_FINE", id);
    // Counted in pixels of the target: a picture 100 wide, drawn 80 wide at a scale of 1.5, needs
    // 120 and takes the fine one.
    const bool wants_fine = area.Width() * scale > GetPictureSize(id).cx && !fine.empty();
    const Surface picture = ReadPng(wants_fine ? fine : FindPng(L"GFXX", id));
    if (!picture || area.IsEmpty())
        return false;
    cairo_save(cairo);
    cairo_translate(cairo, area.left, area.top);
    // Measured by the surface that was chosen, so either drawing fills the same area.
    cairo_scale(cairo, double(area.Width()) / cairo_image_surface_get_width(picture.get()),
                double(area.Height()) / cairo_image_surface_get_height(picture.get()));
    cairo_set_source_surface(cairo, picture.get(), 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
    return true;
}
