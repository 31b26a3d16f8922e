// What stands behind the handles of platform/drawing/drawing.h.
#pragma once

#include "platform/drawing/drawing.h"

#include <atomic>
#include <cairo.h>
#include <functional>
#include <memory>
#include <mutex>
#include <pango/pango.h>
#include <vector>

struct SurfaceRelease {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceRelease>;

namespace drawing {

enum class Kind { Brush, Pen, Font, Bitmap, Icon };

struct Object {
    explicit Object(Kind object_kind) : kind(object_kind) {}
    virtual ~Object() = default;
    const Kind kind;
    bool stock = false; // stays when it is deleted
};

struct Brush : Object {
    Brush() : Object(Kind::Brush) {}
    COLORREF color = 0;
};

struct Pen : Object {
    Pen() : Object(Kind::Pen) {}
    PenStyle style = PS_SOLID;
    int width = 1;
    COLORREF color = 0;
};

struct Font : Object {
    Font() : Object(Kind::Font) {}
    ~Font() override { pango_font_description_free(description); }
    LOGFONTW settings;
    PangoFontDescription* description = nullptr;
    TEXTMETRICW metrics;
};

struct Bitmap : Object {
    Bitmap() : Object(Kind::Bitmap) {}
    Surface surface;
    int width = 0, height = 0;
};

struct Icon : Object {
    Icon() : Object(Kind::Icon) {}
    Surface picture, fine_picture; // the second for screens at factor 2
    SIZE size;
    POINT hot_spot;
    SystemCursor shape = {}; // a cursor of the desktop's
};

HGDIOBJ Keep(std::shared_ptr<Object>);
std::shared_ptr<Object> FindAny(HGDIOBJ);
template<class Type>
std::shared_ptr<Type> Find(HGDIOBJ handle)
{
    return std::dynamic_pointer_cast<Type>(FindAny(handle));
}

struct Selected {
    HGDIOBJ handle = nullptr;
    std::shared_ptr<Object> object;
};

// What SaveDC keeps.
struct Settings {
    Selected brush, pen, font;
    COLORREF text_color = RGB(0, 0, 0), back_color = RGB(255, 255, 255);
    BackgroundMode back_mode = OPAQUE;
    StretchMode stretch_mode = COLORONCOLOR;
    POINT position; // of MoveToEx
};

extern std::atomic<double> screen_scale;

PangoContext* GetTextContext(); // of this thread

} // namespace drawing

struct DeviceContext {
    ~DeviceContext();

    std::function<cairo_t*()> open; // makes the cairo context when something is drawn for the first time
    cairo_t* cairo = nullptr;
    drawing::Selected bitmap;
    drawing::Settings settings;
    std::vector<drawing::Settings> saved;

    HWND window = nullptr; // GetDC, BeginPaint
    Surface aside;         // what another thread has drawn for the window
};

HDC CreateDeviceContext(std::function<cairo_t*()> open);
void SetSource(cairo_t*, COLORREF);
// At scales like 1.25 edges fall inside pixels. Each such pixel goes to one side, so that neighbours leave no seam.
void FillWholePixels(cairo_t*, const RECT&);
void ClipWholePixels(cairo_t*);         // to the current path
SIZE ReadPngSize(std::string_view png); // as its first bytes say
// Null when it is damaged or would take more than a gigabyte.
Surface ReadPng(std::string_view png);
