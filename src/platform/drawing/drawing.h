// Device contexts, on which everything is drawn, and the objects that they draw with.
//
// A device context is a cairo context with a font, brush, pen and colours selected into it. There is one for a window
// (platform/windows/window.h), for a bitmap in memory, and for a printer's page. Any thread may draw on contexts of its
// own.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <string>
#include <string_view>

using cairo_t = struct _cairo;
using cairo_surface_t = struct _cairo_surface;
using PangoLayout = struct _PangoLayout;

// ---- Colours: red in the lowest byte ----

using COLORREF = uint32_t;
constexpr COLORREF RGB(int red, int green, int blue)
{
    return static_cast<COLORREF>((red & 255) | (green & 255) << 8 | (blue & 255) << 16);
}
constexpr int GetRValue(COLORREF color)
{
    return color & 255;
}
constexpr int GetGValue(COLORREF color)
{
    return color >> 8 & 255;
}
constexpr int GetBValue(COLORREF color)
{
    return color >> 16 & 255;
}

enum SystemColor {
    COLOR_WINDOW, // ground of edit boxes and lists
    COLOR_WINDOWFRAME,
    COLOR_BTNFACE, // ground of dialogs and buttons
    COLOR_MENU,
    COLOR_HIGHLIGHT,
};
COLORREF GetSysColor(SystemColor);
HBRUSH GetSysColorBrush(SystemColor); // not to be deleted

// ---- Device contexts ----

HDC CreateCompatibleDC(HDC = nullptr); // for a bitmap that is selected into it
bool DeleteDC(HDC);
// Draws on the surface, which stays the caller's.
HDC CreateSurfaceDC(cairo_surface_t*);

// The cairo context behind it, in the same coordinates. It belongs to the device context.
cairo_t* DcCairo(HDC);

int SaveDC(HDC);
bool RestoreDC(HDC); // to the last SaveDC
void IntersectClipRect(HDC, const RECT&);

// ---- Objects ----

HGDIOBJ SelectAnyObject(HDC, HGDIOBJ);

// The context draws with `object` from now on. The previous one of its kind, which can be selected again.
template<class Object>
Object* SelectObject(HDC dc, Object* object)
{
    return static_cast<Object*>(SelectAnyObject(dc, object));
}
bool DeleteObject(HGDIOBJ); // contexts that still have it go on drawing with it

enum StockObject { BLACK_BRUSH, WHITE_BRUSH, BLACK_PEN, DEFAULT_GUI_FONT };
HGDIOBJ GetStockObject(StockObject);
HFONT GetDefaultFont(); // DEFAULT_GUI_FONT

HBRUSH CreateSolidBrush(COLORREF);

enum PenStyle { PS_SOLID, PS_DOT, PS_NULL };
HPEN CreatePen(PenStyle, int width, COLORREF);

// ---- Lines and areas ----

int FillRect(HDC, const RECT&, HBRUSH);
int FrameRect(HDC, const RECT&, HBRUSH); // one pixel, inside
void DrawFocusRect(HDC, const RECT&);    // drawn twice it is gone
bool MoveToEx(HDC, int x, int y, POINT* previous = nullptr);
bool LineTo(HDC, int x, int y); // without the last pixel

// ---- Fonts and text ----

struct LOGFONTW {
    int lfHeight = 0;     // above 0: of a line; below 0: of the letters, as font sizes are given
    int lfWidth = 0;      // mean width of a letter; 0: as the font has it
    int lfEscapement = 0; // tenths of a degree, anticlockwise
    int lfWeight = 400;
    bool lfItalic = false;
    bool lfUnderline = false;
    bool lfStrikeOut = false;
    std::wstring lfFaceName{};
};
HFONT CreateFontIndirectW(const LOGFONTW&);
bool GetObjectW(HFONT, LOGFONTW&);
void LookUpFontsAgain(); // fontconfig knows others now; for fonts that are made from here on

struct TEXTMETRICW {
    int tmHeight = 0; // ascent and descent
    int tmAscent = 0;
    int tmDescent = 0;
    int tmExternalLeading = 0;
    int tmAveCharWidth = 0;
};
TEXTMETRICW GetTextMetricsW(HDC);

COLORREF SetTextColor(HDC, COLORREF); // the previous one
COLORREF GetTextColor(HDC);
COLORREF SetBkColor(HDC, COLORREF);
enum BackgroundMode { TRANSPARENT = 1, OPAQUE = 2 };
int SetBkMode(HDC, BackgroundMode);

bool TextOutW(HDC, int x, int y, std::wstring_view text); // from its top left corner
SIZE GetTextExtentPoint32W(HDC, std::wstring_view text);

enum : UINT {
    DT_LEFT = 0,
    DT_CENTER = 1,
    DT_RIGHT = 2,
    DT_VCENTER = 4, // with DT_SINGLELINE
    DT_BOTTOM = 8,
    DT_WORDBREAK = 16,
    DT_SINGLELINE = 32,
    DT_EXPANDTABS = 64,
    DT_NOCLIP = 256,
    DT_CALCRECT = 1024,   // draws nothing, makes the rectangle as large as the text
    DT_NOPREFIX = 2048,   // else "&" underlines the next letter
    DT_HIDEPREFIX = 4096, // takes "&" away and underlines nothing
    DT_END_ELLIPSIS = 32768,
    DT_PATH_ELLIPSIS = 16384, // in the middle
};
int DrawTextW(HDC, std::wstring_view text, RECT& area, UINT format); // the text's height
int DrawTextW(HDC, std::wstring_view text, const RECT& area, UINT format);

// The text laid out in the context's font, for carets and selections. The caller ends it with g_object_unref.
PangoLayout* CreateTextLayout(HDC, std::wstring_view text);

// ---- Bitmaps: always 32 bits per pixel (blue, green, red, alpha), the top row first ----

// How many of the screen's pixels one pixel of a window takes each way: 1, 1.25, 2.
double GetScreenScale();
cairo_surface_t* CreateFineSurface(int width, int height, bool with_alpha, double scale = GetScreenScale());
HBITMAP CreateScreenBitmap(int width, int height);          // with alpha, as fine as the screen
HBITMAP CreateCompatibleBitmap(HDC, int width, int height); // as fine as the context's screen
// `pixels` gets the address of the rows, width * 4 bytes each. After writing there, call GdiFlush with false; before
// reading, with true.
HBITMAP CreateDIBSection(int width, int height, void** pixels = nullptr);
void GdiFlush(HBITMAP, bool before_reading);
cairo_surface_t* GetBitmapSurface(HBITMAP); // stays the bitmap's

struct BITMAP {
    int bmWidth = 0;
    int bmHeight = 0;
    int bmWidthBytes = 0;
    void* bmBits = nullptr;
};
bool GetObjectW(HBITMAP, BITMAP&);

bool BitBlt(HDC, int x, int y, int width, int height, HDC source, int source_x, int source_y);
bool StretchBlt(HDC, int x, int y, int width, int height, HDC source, int source_x, int source_y, int source_width,
                int source_height);
enum StretchMode { COLORONCOLOR = 3, HALFTONE = 4 };
int SetStretchBltMode(HDC, StretchMode); // HALFTONE: smooth
// With the source's transparency, and `opacity` 0 to 255 for all of it.
bool AlphaBlend(HDC, int x, int y, int width, int height, HDC source, int source_x, int source_y, int source_width,
                int source_height, int opacity = 255);

// ---- Icons and cursors ----

// One picture, or several of the same one for finer screens. They stay the caller's.
HICON CreateIcon(cairo_surface_t* picture, cairo_surface_t* picture_at_factor_2 = nullptr);
HCURSOR CreateCursor(cairo_surface_t* picture, POINT hot_spot, cairo_surface_t* picture_at_factor_2 = nullptr);
bool DestroyIcon(HICON);
SIZE GetIconSize(HICON);
POINT GetHotSpot(HCURSOR);

enum SystemCursor {
    IDC_ARROW = 1,
    IDC_IBEAM,
    IDC_WAIT,
    IDC_APPSTARTING,
    IDC_CROSS,
    IDC_HAND,
    IDC_HELP,
    IDC_NO,
    IDC_SIZEALL,
    IDC_SIZENS,
    IDC_SIZEWE,
    IDC_SIZENWSE,
    IDC_SIZENESW,
};
HCURSOR LoadSystemCursor(SystemCursor);

bool DrawIconEx(HDC, int x, int y, HICON, int width = 0, int height = 0); // 0: its own size

enum ImageKind : UINT { IMAGE_BITMAP, IMAGE_ICON };

// ---- Files ----

bool WritePng(cairo_surface_t*, std::wstring_view path);
