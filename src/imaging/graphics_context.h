// The surface on which the program draws everything: the canvas, objects, previews, thumbnails, exports.
// It needs no window.
#pragma once

#include "foundation/color.h"
#include "geometry/contour_output.h"
#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <cairo.h>
#include <memory>
#include <string_view>

struct Bounds;
class CVX_FilePath;
class CVX_GdiFont;
class CVX_Image;

enum class SurfaceKind {
    Picture = 1,     // with alpha
    Window = 2,      // opaque, to be copied to windows; as fine as the screen, in the same coordinates
    PrinterPage = 3, // draws on the device context of a printer
    Nothing = 4,     // drawing has no effect
    Mask = 5,        // alpha only
    WindowLayer = 6, // like Window, with alpha
};

enum class TextAlignment { Left = 0, Center = 1, Right = 2 };

// Colors given as integers hold red in the lowest byte, then green and blue.
class CVX_GraphicsContext : public ContourDrawing {
public:
    CVX_GraphicsContext() = default;
    ~CVX_GraphicsContext() override { Release(); }
    CVX_GraphicsContext(const CVX_GraphicsContext&) = delete;
    CVX_GraphicsContext& operator=(const CVX_GraphicsContext&) = delete;

    // The surface, at least one pixel large. One of the same size stays, with what is drawn on it, whatever its kind.
    // False when it would be too large; cairo's surfaces have at most 32,767 pixels each way.
    bool Create(int width, int height, SurfaceKind kind, HDC printer = nullptr);
    void Release();

    cairo_t* Cairo() const { return cairo_; } // its fill rule is even-odd; without a surface it draws nothing
    cairo_surface_t* Surface() const { return surface_; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    double Fineness() const;                             // the surface's pixels for one of these, each way
    int BitsPerPixel() const { return bits_per_pixel_; } // 8, 24 or 32
    int GetStride() const;                               // bytes from one row to the next

    // The cairo state, counted in save_depth.
    void Save();
    void Restore();
    void Clip(bool keep_path); // saves first; the caller restores

    // Whole areas
    void Clear(); // transparent
    void FillAll(uint32_t color);
    void FillRect(const CVX_Rect& area, uint32_t color);
    void FillRectF(const Bounds& area, uint32_t color);
    void StrokeRect(const CVX_Rect& area, uint32_t color); // with the current line width
    void FillRoundedRect(const CVX_Rect& area, double radius, uint32_t color);

    // What the next path is drawn with
    void SetSourceRgb(uint32_t new_color);
    void SetSourceRgba(uint32_t new_color, double alpha);              // the stored opacity stays
    void SetSourceColor(const CVX_VornColor& new_color);               // opaque, whatever its opacity
    void SetGradientSource(cairo_pattern_t* gradient, bool keep_path); // fills the current path

    // Contours
    void MoveTo(Point point) override { cairo_move_to(cairo_, point.x, point.y); }
    void LineTo(Point point) override { cairo_line_to(cairo_, point.x, point.y); }
    void CurveTo(Point control1, Point control2, Point to) override
    {
        cairo_curve_to(cairo_, control1.x, control1.y, control2.x, control2.y, to.x, to.y);
    }
    void AddRectangle(Point corner, double width, double height) override
    {
        cairo_rectangle(cairo_, corner.x, corner.y, width, height);
    }
    void Stroke() override { cairo_stroke(cairo_); }
    void Fill() override { cairo_fill(cairo_); }
    double GetScale() const override { return scale; }

    // Text and icons
    void SelectFont(const CVX_GdiFont& font);
    void DrawText(std::wstring_view text, const CVX_Rect& area, TextAlignment alignment); // on the bottom edge

    // To other surfaces and windows; without a point from the origin, without an area to the whole target
    void PaintRegionTo(CVX_GraphicsContext& target, double x, double y, int source_x, int source_y, int width,
                       int height) const;
    void PaintRectTo(CVX_GraphicsContext& target, const POINT* source = nullptr, const CVX_Rect* area = nullptr) const;

    void BlitToDC(int source_x, int source_y, HDC dc, int x, int y, int width, int height) const;

    // To and from pictures
    bool CopyToImage(CVX_Image& image) const;                                     // 32 bits, premultiplied
    std::unique_ptr<CVX_Image> CreateImage() const;                               // 32 bits, straight
    void DrawImage(const CVX_Image& image, int x, int y, bool bottom_up = false); // replaces pixels
    HBITMAP CreateDib24() const;                                                  // opaque
    bool SavePng(const CVX_FilePath& path) const;          // from the origin on, with the resolution
    bool CopyToThumbnail(CVX_Image& image) const;          // 32 bits, straight; 240 pixels wide at most
    bool SaveThumbnailPng(const CVX_FilePath& path) const; // the same

    POINT origin; // of the visible part
    double dpi_x = 96, dpi_y = 96;
    double scale = 1; // the zoom; whoever scales the drawing keeps it here for others
    int save_depth = 0;
    CVX_VornColor color; // the last one of the SetSource operations

private:
    cairo_surface_t* surface_ = nullptr;
    cairo_t* cairo_ = cairo_create(nullptr);
    int width_ = 0, height_ = 0, bits_per_pixel_ = 24;
};
