// Device contexts, brushes and pens, lines, areas and bitmaps. Text is drawn by drawing_text.cpp.
#include "platform/drawing/drawing.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"
#include "platform/system/files.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>
#include <utility>

using namespace drawing;

// Keeps the drawing objects in one table of handles and carries out GDI-style drawing calls with
// cairo. Creating an object puts it into the table under a new number, and selecting it makes a
// device context share its ownership, so deleting the handle doesn't pull it away from a context
// that still uses it. A context opens its cairo_t at the first call that needs it, through the
// function it was made with, and selecting another bitmap closes it again. The copying calls meet
// in Copy, and files are read and written through cairo's PNG streams.
std::atomic<double> drawing::screen_scale = 1;

// ---- Objects ----

namespace {

// The mutex guards the table and the counter, not the contents of the objects. Handles are counted
// up and not reused, so an old handle finds nothing instead of a newer object.
struct Objects {
    std::mutex mutex;
    std::unordered_map<HGDIOBJ, std::shared_ptr<Object>> all;
    uintptr_t last = 0x100;
};
Objects& AllObjects()
{
    // Made at the first call, so other static objects can create brushes or pens during start-up.
    static Objects objects;
    return objects;
}

HGDIOBJ KeepStock(std::shared_ptr<Object> object)
{
    // Set before the object gets its handle, so there is no moment at which DeleteObject could
    // remove it.
    object->stock = true;
    return Keep(std::move(object));
}

HBRUSH MakeBrush(COLORREF color, bool stock)
{
    auto brush = std::make_shared<Brush>();
    // Drops the top byte, which is not part of the color: 0xFF102030 becomes 0x102030.
    brush->color = color & 0xFFFFFF;
    brush->stock = stock;
    return static_cast<HBRUSH>(Keep(brush));
}

HPEN MakePen(PenStyle style, int width, COLORREF color, bool stock)
{
    auto pen = std::make_shared<Pen>();
    pen->style = style;
    // A width of 0 becomes 1, since cairo would draw nothing with a line of no width.
    pen->width = std::max(width, 1);
    pen->color = color & 0xFFFFFF;
    pen->stock = stock;
    return static_cast<HPEN>(Keep(pen));
}

Selected Select(HGDIOBJ handle)
{
    // Holds the object along with its handle, which keeps it alive while it is selected.
    return {handle, FindAny(handle)};
}

} // namespace

HGDIOBJ drawing::Keep(std::shared_ptr<Object> object)
{
    Objects& objects = AllObjects();
    std::lock_guard lock(objects.mutex);
    // Counts before use, so the first handle is 0x101 and null stays free to mean "none".
    const HGDIOBJ handle = reinterpret_cast<HGDIOBJ>(++objects.last);
    objects.all.emplace(handle, std::move(object));
    return handle;
}

std::shared_ptr<Object> drawing::FindAny(HGDIOBJ handle)
{
    Objects& objects = AllObjects();
    std::lock_guard lock(objects.mutex);
    const auto found = objects.all.find(handle);
    // Returns a share of the ownership, taken under the lock: the caller can go on using the
    // object if another thread deletes its handle meanwhile.
    return found == objects.all.end() ? nullptr : found->second;
}

bool DeleteObject(HGDIOBJ handle)
{
    Objects& objects = AllObjects();
    // Declared before the lock and therefore destroyed after it, so the object's destructor runs
    // with the mutex free.
    std::shared_ptr<Object> ended; // after the lock
    std::lock_guard lock(objects.mutex);
    const auto found = objects.all.find(handle);
    if (found == objects.all.end() || found->second->stock)
        return false;
    ended = std::move(found->second);
    objects.all.erase(found);
    return true;
}

HGDIOBJ GetStockObject(StockObject which)
{
    // The order must match the values of StockObject, which serve as the index. The font is marked
    // as stock afterwards, because CreateFontIndirectW makes an ordinary one.
    static const HGDIOBJ objects[] = {MakeBrush(RGB(0, 0, 0), true), MakeBrush(RGB(255, 255, 255), true),
                                      MakePen(PS_SOLID, 1, RGB(0, 0, 0), true), [] {
                                          const HFONT font = CreateFontIndirectW({.lfHeight = -11});
                                          FindAny(font)->stock = true;
                                          return font;
                                      }()};
    return objects[which];
}

HFONT GetDefaultFont()
{
    return static_cast<HFONT>(GetStockObject(DEFAULT_GUI_FONT));
}

HBRUSH CreateSolidBrush(COLORREF color)
{
    return MakeBrush(color, false);
}

HPEN CreatePen(PenStyle style, int width, COLORREF color)
{
    return MakePen(style, width, color, false);
}

COLORREF GetSysColor(SystemColor color)
{
    switch (color) {
    case COLOR_WINDOW: return theme::Field;
    case COLOR_WINDOWFRAME: return theme::Edge;
    case COLOR_BTNFACE: return theme::Ground;
    case COLOR_MENU: return theme::Menu;
    case COLOR_HIGHLIGHT: return theme::Accent;
    }
    // A color without a case comes out as 0, which is black.
    return {};
}

HBRUSH GetSysColorBrush(SystemColor color)
{
    // One stock brush for each value from 0 to COLOR_HIGHLIGHT, with the value as the index. A
    // color placed after COLOR_HIGHLIGHT would need a longer loop. The colors are read once, at
    // the first call.
    static const std::vector<HBRUSH> brushes = [] {
        std::vector<HBRUSH> made;
        for (int i = 0; i <= COLOR_HIGHLIGHT; ++i)
            made.push_back(MakeBrush(GetSysColor(static_cast<SystemColor>(i)), true));
        return made;
    }();
    return brushes[color];
}

// ---- Device contexts ----

DeviceContext::~DeviceContext()
{
    // Null if nothing was drawn or measured through the context, or if a bitmap was selected last.
    if (cairo)
        cairo_destroy(cairo);
}

HDC CreateDeviceContext(std::function<cairo_t*()> open)
{
    auto dc = std::make_unique<DeviceContext>();
    dc->open = std::move(open);
    // Starting with stock objects means that LineTo can use the selected pen without a check for
    // null.
    dc->settings.brush = Select(GetStockObject(WHITE_BRUSH));
    dc->settings.pen = Select(GetStockObject(BLACK_PEN));
    dc->settings.font = Select(GetStockObject(DEFAULT_GUI_FONT));
    return dc.release(); // DeleteDC, ReleaseDC or EndPaint ends it
}

HDC CreateCompatibleDC(HDC)
{
    const HDC dc = CreateDeviceContext({});
    // Set after creation because the function needs the context itself. It looks up the bitmap
    // when it runs, so it opens on whichever one is selected by then.
    dc->open = [dc] {
        if (const auto* bitmap = static_cast<Bitmap*>(dc->bitmap.object.get()))
            return cairo_create(bitmap->surface.get());
        // Without a bitmap, one pixel stands in, so that calls still have a cairo_t to work with.
        // The cairo_t keeps its own reference to the surface, which outlasts this local one.
        const Surface pixel(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1, 1));
        return cairo_create(pixel.get());
    };
    return dc;
}

HDC CreateSurfaceDC(cairo_surface_t* surface)
{
    // The surface isn't referenced here, so it must live at least until the first drawing call,
    // when cairo_create takes a reference.
    return CreateDeviceContext([surface] { return cairo_create(surface); });
}

bool DeleteDC(HDC dc)
{
    delete dc;
    return dc != nullptr;
}

cairo_t* DcCairo(HDC dc)
{
    // Callers go through here and not to the field, which may be null. The context itself must not
    // be null.
    if (!dc->cairo)
        dc->cairo = dc->open();
    return dc->cairo;
}

int SaveDC(HDC dc)
{
    // cairo's state and the settings are pushed together, and RestoreDC pops them together. The
    // selected bitmap belongs to neither. The result is the new depth, 1 after the first call.
    cairo_save(DcCairo(dc));
    dc->saved.push_back(dc->settings);
    return static_cast<int>(dc->saved.size());
}

bool RestoreDC(HDC dc)
{
    // A cairo_restore without a matching save would put the cairo_t into a lasting error state.
    if (dc->saved.empty())
        return false;
    cairo_restore(DcCairo(dc));
    dc->settings = std::move(dc->saved.back());
    dc->saved.pop_back();
    return true;
}

void IntersectClipRect(HDC dc, const RECT& area)
{
    cairo_t* cairo = DcCairo(dc);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, area.left, area.top, area.Width(), area.Height());
    // A clip can only shrink; to widen it again, put the call between SaveDC and RestoreDC.
    ClipWholePixels(cairo);
}

namespace {

// Points to the place in the context where an object of this kind is selected, or gives null for
// kinds that can't be, such as icons.
Selected* Slot(HDC dc, Kind kind)
{
    switch (kind) {
    case Kind::Brush: return &dc->settings.brush;
    case Kind::Pen: return &dc->settings.pen;
    case Kind::Font: return &dc->settings.font;
    case Kind::Bitmap: return &dc->bitmap;
    default: return nullptr;
    }
}

} // namespace

HGDIOBJ SelectAnyObject(HDC dc, HGDIOBJ handle)
{
    std::shared_ptr<Object> object = FindAny(handle);
    // A memory context starts without a bitmap, and gets "none" back for it.
    if (!dc || (!object && handle))
        return nullptr;
    // A null handle stands for "no bitmap", so it goes to the bitmap's slot. A handle that isn't
    // null but unknown was refused above.
    Selected* slot = Slot(dc, object ? object->kind : Kind::Bitmap);
    if (!slot)
        return nullptr;
    const HGDIOBJ previous = slot->handle;
    *slot = {handle, std::move(object)};
    // The cairo_t still draws on the former bitmap. Dropping it makes the next DcCairo open one on
    // the new bitmap, with a fresh clip and transformation.
    if (slot == &dc->bitmap && dc->cairo) {
        cairo_destroy(dc->cairo);
        dc->cairo = nullptr;
    }
    return previous;
}

// ---- Lines and areas ----

void SetSource(cairo_t* cairo, COLORREF color)
{
    cairo_set_source_rgb(cairo, GetRValue(color) / 255.0, GetGValue(color) / 255.0, GetBValue(color) / 255.0);
}

void FillWholePixels(cairo_t* cairo, const RECT& area)
{
    const cairo_antialias_t before = cairo_get_antialias(cairo);
    // At a scale such as 1.5 an edge can fall inside a pixel; without antialiasing the pixel is
    // filled or left, not blended, so adjoining areas show no seam.
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cairo);
    cairo_set_antialias(cairo, before);
}

void ClipWholePixels(cairo_t* cairo)
{
    // Clips to the current path and uses it up. The antialiasing is put back by hand, since
    // cairo_restore would undo the clip as well.
    const cairo_antialias_t before = cairo_get_antialias(cairo);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_clip(cairo);
    cairo_set_antialias(cairo, before);
}

int FillRect(HDC dc, const RECT& area, HBRUSH handle)
{
    const auto brush = Find<Brush>(handle);
    if (!dc || !brush)
        return 0;
    cairo_t* cairo = DcCairo(dc);
    SetSource(cairo, brush->color);
    FillWholePixels(cairo, area);
    return 1;
}

int FrameRect(HDC dc, const RECT& area, HBRUSH brush)
{
    if (area.IsEmpty())
        return 0;
    FillRect(dc, {area.left, area.top, area.right, area.top + 1}, brush);
    FillRect(dc, {area.left, area.bottom - 1, area.right, area.bottom}, brush);
    // The sides leave out the rows already drawn: in an area from 0 to 10 they run from 1 to 9.
    FillRect(dc, {area.left, area.top + 1, area.left + 1, area.bottom - 1}, brush);
    return FillRect(dc, {area.right - 1, area.top + 1, area.right, area.bottom - 1}, brush);
}

void DrawFocusRect(HDC dc, const RECT& area)
{
    if (area.IsEmpty())
        return;
    cairo_t* cairo = DcCairo(dc);
    const double dash = 1;
    cairo_save(cairo);
    // The difference from white inverts what is there, so drawing the same frame a second time
    // removes it.
    cairo_set_operator(cairo, CAIRO_OPERATOR_DIFFERENCE);
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_line_width(cairo, 1);
    cairo_set_dash(cairo, &dash, 1, 0);
    cairo_new_path(cairo);
    // Half a unit inwards, so that a line of width 1 covers the outermost pixels of the area and
    // none beyond it.
    cairo_rectangle(cairo, area.left + 0.5, area.top + 0.5, area.Width() - 1, area.Height() - 1);
    cairo_stroke(cairo);
    cairo_restore(cairo);
}

namespace {

// Draws the path that the caller has built and uses it up. Color, width and dashes are undone
// afterwards.
void Stroke(HDC dc, const Pen& pen)
{
    cairo_t* cairo = DcCairo(dc);
    cairo_save(cairo);
    SetSource(cairo, pen.color);
    // Dots are 1 on and 2 off; other broken styles are 4 on and 2 off.
    const double dashes[] = {pen.style == PS_DOT ? 1.0 : 4.0, 2.0};
    if (pen.style != PS_SOLID)
        cairo_set_dash(cairo, dashes, 2, 0);
    cairo_set_line_width(cairo, pen.width);
    cairo_stroke(cairo);
    cairo_restore(cairo);
}

} // namespace

bool MoveToEx(HDC dc, int x, int y, POINT* previous)
{
    if (!dc)
        return false;
    if (previous)
        *previous = dc->settings.position;
    dc->settings.position = {x, y};
    return true;
}

bool LineTo(HDC dc, int x, int y)
{
    if (!dc)
        return false;
    const POINT from = dc->settings.position;
    // The position moves even if the pen draws nothing, so that the next line starts in the right
    // place.
    dc->settings.position = {x, y};
    const auto* pen = static_cast<Pen*>(dc->settings.pen.object.get());
    // Equal points must end here, because the length below is divided by.
    if (pen->style == PS_NULL || from == POINT{x, y})
        return true;
    // Whole pixels, from the middle of the first to before the last: upright and level lines are sharp.
    const double length = std::hypot(x - from.x, y - from.y);
    // From (2, 5) to (6, 5) the length is 4, across 0.5 and down 0. The line runs from x 2 to 6 at
    // y 5.5 and covers pixels 2 to 5 of row 5, without the end point.
    const double across = (x - from.x) / length / 2, down = (y - from.y) / length / 2;
    cairo_t* cairo = DcCairo(dc);
    cairo_new_path(cairo);
    cairo_move_to(cairo, from.x + 0.5 - across, from.y + 0.5 - down);
    cairo_line_to(cairo, x + 0.5 - across, y + 0.5 - down);
    Stroke(dc, *pen);
    return true;
}

// ---- Bitmaps ----

namespace {

HBITMAP KeepBitmap(cairo_surface_t* surface, int width, int height)
{
    auto bitmap = std::make_shared<Bitmap>();
    // Takes over the surface before its status is checked, so a failed one is released too.
    bitmap->surface.reset(surface);
    bitmap->width = width;
    bitmap->height = height;
    if (cairo_surface_status(surface) != CAIRO_STATUS_SUCCESS)
        return nullptr;
    return static_cast<HBITMAP>(Keep(bitmap));
}

double GetScaleOf(cairo_surface_t* surface)
{
    double x = 1, y = 1;
    cairo_surface_get_device_scale(surface, &x, &y);
    // One number is enough, as CreateFineSurface sets the same scale both ways.
    return x;
}

// Draws a part of another context's picture over a rectangle, so that its edges stay sharp.
bool Copy(HDC dc, const RECT& to, HDC source, const RECT& from, cairo_operator_t how, double opacity)
{
    if (!dc || !source || to.IsEmpty() || from.IsEmpty())
        return false;
    cairo_t* cairo = DcCairo(dc);
    cairo_t* other = DcCairo(source);
    cairo_surface_t* picture = cairo_get_target(other);
    // Finishes drawing that is still pending on the source before its pixels are used.
    cairo_surface_flush(picture);
    double x = from.left, y = from.top;
    // Takes the source's own shift into account, so the corner is found in its surface and not in
    // its shifted coordinates.
    cairo_user_to_device(other, &x, &y);
    const bool same_size = to.Width() == from.Width() && to.Height() == from.Height();

    cairo_save(cairo);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, to.left, to.top, to.Width(), to.Height());
    ClipWholePixels(cairo);
    cairo_translate(cairo, to.left, to.top);
    // From here on one unit is one unit of the source: copying a width of 10 to a width of 20
    // scales by 2. The offset below then puts the source's corner at the origin.
    cairo_scale(cairo, double(to.Width()) / from.Width(), double(to.Height()) / from.Height());
    cairo_set_source_surface(cairo, picture, -x, -y);
    const bool smooth = dc->settings.stretch_mode == HALFTONE;
    cairo_pattern_set_filter(cairo_get_source(cairo), same_size ? CAIRO_FILTER_FAST
                                                      : smooth  ? CAIRO_FILTER_GOOD
                                                                : CAIRO_FILTER_NEAREST);
    // Stretching or a broken scale can sample beyond the picture's border, where there is only
    // transparency. Repeating the border pixels keeps the edges from fading.
    if (const double scale = GetScaleOf(cairo_get_target(cairo)); !same_size || scale != std::floor(scale))
        cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
    cairo_set_operator(cairo, how);
    // Paints everywhere, so the clip above is what limits it to the target.
    cairo_paint_with_alpha(cairo, opacity);
    cairo_restore(cairo);
    return true;
}

} // namespace

double GetScreenScale()
{
    return screen_scale;
}

cairo_surface_t* CreateFineSurface(int width, int height, bool with_alpha, double scale)
{
    // Rounds up so that the last part of a unit has a pixel: 101 at 1.5 is 151.5 and gives 152.
    // The upper limit keeps the conversion to int in range; cairo refuses such a size with an
    // error surface.
    const auto pixels = [&](int length) { return static_cast<int>(std::min(std::ceil(length * scale), 1e6)); };
    cairo_surface_t* surface = cairo_image_surface_create(with_alpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24,
                                                          pixels(width), pixels(height));
    // Callers go on drawing in units, and cairo multiplies by the scale.
    cairo_surface_set_device_scale(surface, scale, scale);
    return surface;
}

HBITMAP CreateScreenBitmap(int width, int height)
{
    return KeepBitmap(CreateFineSurface(width, height, true), width, height);
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height)
{
    width = std::max(width, 1);
    height = std::max(height, 1);
    // Takes the scale of the context, so that copying between the two needs no resampling.
    const double scale = dc ? GetScaleOf(cairo_get_target(DcCairo(dc))) : 1;
    return KeepBitmap(CreateFineSurface(width, height, false, scale), width, height);
}

HBITMAP CreateDIBSection(int width, int height, void** pixels)
{
    width = std::max(width, 1);
    // A negative height counts by its size alone; rows run from top to bottom either way.
    height = std::max(std::abs(height), 1);
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    if (pixels)
        *pixels = cairo_image_surface_get_data(surface);
    return KeepBitmap(surface, width, height);
}

void GdiFlush(HBITMAP handle, bool before_reading)
{
    // Before reading, cairo must finish its drawing; after writing, it must learn that the pixels
    // have changed behind its back.
    if (const auto bitmap = Find<Bitmap>(handle))
        before_reading ? cairo_surface_flush(bitmap->surface.get()) : cairo_surface_mark_dirty(bitmap->surface.get());
}

cairo_surface_t* GetBitmapSurface(HBITMAP handle)
{
    const auto bitmap = Find<Bitmap>(handle);
    // Adds no reference, so the pointer is good only while something still holds the bitmap.
    return bitmap ? bitmap->surface.get() : nullptr;
}

bool GetObjectW(HBITMAP handle, BITMAP& result)
{
    const auto bitmap = Find<Bitmap>(handle);
    if (!bitmap)
        return false;
    cairo_surface_t* surface = bitmap->surface.get();
    // Width and height are in units, but the stride and data follow the stored pixels: a width of
    // 100 at scale 2 has a stride of 800 bytes.
    result = {bitmap->width, bitmap->height, cairo_image_surface_get_stride(surface),
              cairo_image_surface_get_data(surface)};
    return true;
}

bool BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int source_x, int source_y)
{
    return StretchBlt(dc, x, y, width, height, source, source_x, source_y, width, height);
}

bool StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int source_x, int source_y, int source_width,
                int source_height)
{
    return Copy(dc, {x, y, x + width, y + height}, source,
                {source_x, source_y, source_x + source_width, source_y + source_height}, CAIRO_OPERATOR_SOURCE, 1);
}

int SetStretchBltMode(HDC dc, StretchMode mode)
{
    // Part of the settings, so RestoreDC brings the former mode back.
    return std::exchange(dc->settings.stretch_mode, mode);
}

bool AlphaBlend(HDC dc, int x, int y, int width, int height, HDC source, int source_x, int source_y, int source_width,
                int source_height, int opacity)
{
    // An opacity of 255 leaves the picture's own alpha as it is, and 0 draws nothing.
    return Copy(dc, {x, y, x + width, y + height}, source,
                {source_x, source_y, source_x + source_width, source_y + source_height}, CAIRO_OPERATOR_OVER,
                opacity / 255.0);
}

// ---- Icons and cursors ----

HICON CreateIcon(cairo_surface_t* picture, cairo_surface_t* fine_picture)
{
    return CreateCursor(picture, {}, fine_picture);
}

HCURSOR CreateCursor(cairo_surface_t* picture, POINT hot_spot, cairo_surface_t* fine_picture)
{
    if (!picture || cairo_surface_status(picture) != CAIRO_STATUS_SUCCESS)
        return nullptr;
    auto icon = std::make_shared<Icon>();
    // Adds references of its own; the caller still has to release the ones it holds.
    icon->picture.reset(cairo_surface_reference(picture));
    if (fine_picture)
        icon->fine_picture.reset(cairo_surface_reference(fine_picture));
    icon->size = {cairo_image_surface_get_width(picture), cairo_image_surface_get_height(picture)};
    icon->hot_spot = hot_spot;
    return static_cast<HICON>(Keep(icon));
}

HCURSOR LoadSystemCursor(SystemCursor shape)
{
    static const std::vector<HCURSOR> cursors = [] {
        std::vector<HCURSOR> made;
        for (int i = 0; i <= IDC_SIZENESW; ++i) {
            auto icon = std::make_shared<Icon>();
            icon->shape = static_cast<SystemCursor>(i);
            // These have a shape but no picture, so DrawIconEx refuses them, and as stock objects
            // they survive DestroyIcon.
            made.push_back(static_cast<HCURSOR>(KeepStock(icon)));
        }
        return made;
    }();
    return cursors[shape];
}

bool DestroyIcon(HICON handle)
{
    return DeleteObject(handle);
}

SIZE GetIconSize(HICON handle)
{
    const auto icon = Find<Icon>(handle);
    return icon ? icon->size : SIZE{};
}

POINT GetHotSpot(HCURSOR handle)
{
    const auto icon = Find<Icon>(handle);
    return icon ? icon->hot_spot : POINT{};
}

bool DrawIconEx(HDC dc, int x, int y, HICON handle, int width, int height)
{
    const auto icon = Find<Icon>(handle);
    if (!dc || !icon || !icon->picture)
        return false;
    // A width or height of 0 means the icon's own.
    const SIZE size{width ? width : icon->size.cx, height ? height : icon->size.cy};
    cairo_t* cairo = DcCairo(dc);
    // Pixels on the surface for each pixel of the icon. A 32-pixel icon drawn 32 wide at scale 2
    // gives 2 and takes the fine picture; drawn 16 wide it gives 1 and takes the plain one.
    const double scale = GetScaleOf(cairo_get_target(cairo)) * size.cx / icon->size.cx;
    cairo_surface_t* picture = scale > 1 && icon->fine_picture ? icon->fine_picture.get() : icon->picture.get();
    cairo_save(cairo);
    cairo_translate(cairo, x, y);
    cairo_scale(cairo, double(size.cx) / cairo_image_surface_get_width(picture),
                double(size.cy) / cairo_image_surface_get_height(picture));
    cairo_set_source_surface(cairo, picture, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_GOOD);
    cairo_paint(cairo);
    cairo_restore(cairo);
    return true;
}

// ---- Files ----

SIZE ReadPngSize(std::string_view png)
{
    constexpr size_t width_at = 16, height_at = 20;
    const auto number_at = [&](size_t place) {
        uint64_t number = 0;
        for (const char byte : png.substr(place, 4))
            number = number << 8 | static_cast<unsigned char>(byte);
        return static_cast<int>(std::min<uint64_t>(number, INT32_MAX));
    };
    return png.size() < height_at + 4 ? SIZE{} : SIZE{number_at(width_at), number_at(height_at)};
}

Surface ReadPng(std::string_view png)
{
    constexpr int64_t most_pixels = int64_t{1} << 28; // a few bytes may mean a huge picture
    // Checked before cairo sets memory aside for the pixels. The product is taken in 64 bits, as
    // two large sides would overflow an int.
    if (const SIZE size = ReadPngSize(png); size.cx == 0 || int64_t{size.cx} * size.cy > most_pixels)
        return nullptr;
    const auto read = [](void* source, unsigned char* data, unsigned size) {
        auto& rest = *static_cast<std::string_view*>(source);
        // Data that ends too early is an error, not a short read. Otherwise each call takes its
        // bytes off the front of the view, which is this function's own copy.
        if (size > rest.size())
            return CAIRO_STATUS_READ_ERROR;
        std::memcpy(data, rest.data(), size);
        rest.remove_prefix(size);
        return CAIRO_STATUS_SUCCESS;
    };
    Surface picture(cairo_image_surface_create_from_png_stream(read, &png));
    return cairo_surface_status(picture.get()) == CAIRO_STATUS_SUCCESS ? std::move(picture) : nullptr;
}

bool WritePng(cairo_surface_t* picture, std::wstring_view path)
{
    FileReplacement file(path);
    const auto write = [](void* target, const unsigned char* data, unsigned size) {
        return static_cast<FileReplacement*>(target)->Write(data, size) ? CAIRO_STATUS_SUCCESS
                                                                        : CAIRO_STATUS_WRITE_ERROR;
    };
    // The order matters: Commit is reached only after the file was opened and the whole picture
    // written.
    return file.IsOpen() && cairo_surface_write_to_png_stream(picture, write, &file) == CAIRO_STATUS_SUCCESS &&
           file.Commit();
}
