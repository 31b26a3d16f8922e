#include "platform/controls/controls.h"
#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"

#include <memory>
#include <vector>

namespace {

constexpr int fineness = 2; // icons stay sharp on finer screens

} // namespace

struct ImageList {
    SIZE size;
    std::vector<Surface> images;

    template<class Draw>
    int Add(Draw draw)
    {
        Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size.cx * fineness, size.cy * fineness));
        cairo_surface_set_device_scale(surface.get(), fineness, fineness);
        HDC dc = CreateSurfaceDC(surface.get());
        draw(dc);
        DeleteDC(dc);
        images.push_back(std::move(surface));
        return static_cast<int>(images.size()) - 1;
    }
};

HIMAGELIST ImageList_Create(int width, int height)
{
    auto list = std::make_unique<ImageList>();
    list->size = {width, height};
    return list.release(); // the caller's, until ImageList_Destroy
}

void ImageList_Destroy(HIMAGELIST list)
{
    delete list;
}

SIZE ImageList_GetIconSize(HIMAGELIST list)
{
    return list ? list->size : SIZE{};
}

int ImageList_Add(HIMAGELIST list, HBITMAP bitmap)
{
    cairo_surface_t* source = GetBitmapSurface(bitmap);
    if (!list || !source)
        return -1;
    return list->Add([&](HDC dc) {
        cairo_t* cr = DcCairo(dc);
        cairo_set_source_surface(cr, source, 0, 0);
        cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
        cairo_paint(cr);
    });
}

int ImageList_AddIcon(HIMAGELIST list, HICON icon)
{
    if (!list || !icon)
        return -1;
    return list->Add([&](HDC dc) { DrawIconEx(dc, 0, 0, icon, list->size.cx, list->size.cy); });
}

void ImageList_Draw(HIMAGELIST list, int index, HDC dc, int x, int y, bool dimmed)
{
    if (!list || index < 0 || index >= static_cast<int>(list->images.size()))
        return;
    cairo_t* cr = DcCairo(dc);
    cairo_set_source_surface(cr, list->images[index].get(), x, y);
    cairo_paint_with_alpha(cr, dimmed ? theme::DimmedPicture : 1);
}
