#include "platform/windows/pictures.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/windows/resource.h"

namespace {

std::string_view FindPng(const wchar_t* type, int id)
{
    const auto bytes = FindResourceData(type, id);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace

SIZE GetPictureSize(int id)
{
    return ReadPngSize(FindPng(L"GFXX", id));
}

bool DrawPicture(HDC dc, int id, const RECT& area)
{
    cairo_t* cairo = DcCairo(dc);
    double scale = 1;
    cairo_surface_get_device_scale(cairo_get_target(cairo), &scale, &scale);
    const std::string_view fine = FindPng(L"GFXX_FINE", id);
    const bool wants_fine = area.Width() * scale > GetPictureSize(id).cx && !fine.empty();
    const Surface picture = ReadPng(wants_fine ? fine : FindPng(L"GFXX", id));
    if (!picture || area.IsEmpty())
        return false;
    cairo_save(cairo);
    cairo_translate(cairo, area.left, area.top);
    cairo_scale(cairo, double(area.Width()) / cairo_image_surface_get_width(picture.get()),
                double(area.Height()) / cairo_image_surface_get_height(picture.get()));
    cairo_set_source_surface(cairo, picture.get(), 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
    return true;
}
