// Frames, handles and lines that are drawn over the design. The context may have any transform; it keeps it.
#pragma once

#include "platform/system/types.h"
#include "ui/canvas/mat_view.h"

#include <cstdint>
#include <span>

class CVX_GraphicsContext;
class CVX_VornObject;

namespace overlay {

inline constexpr uint32_t Gray = 0x888888, Blue = 0xFF0000, Red = 0x0000FF;

inline constexpr int HandleCount = 8; // clockwise from the top left
inline constexpr int IconHandleSize = 32, SquareHandleSize = 6;
inline constexpr int FrameHandleSize = 8; // of the crop and distort tools

HDC OpenDC(CVX_GraphicsContext& context); // for icons and texts: in pixels, with its clip. The caller deletes it.

// Where a handle lies on a frame: -1, 0 or 1 each way
POINT GetHandleSide(int handle);
Point GetHandlePoint(const Bounds& frame, int handle);
Bounds GetIconHandleBox(const Bounds& frame_in_pixels, int handle); // touches the frame from outside

enum class Handles { None, Icons, Squares };
void DrawSelectionFrame(CVX_GraphicsContext& context, const MatView& view, const Bounds& internal, Handles handles);

// In user units, with lines of one pixel
void DrawDashedRectangle(CVX_GraphicsContext& context, const MatView& view, const Bounds& area, uint32_t color);
void DrawDashedPolygon(CVX_GraphicsContext& context, const MatView& view, std::span<const Point> corners);
void DrawFrameHandle(CVX_GraphicsContext& context, const MatView& view, Point center, bool active);
bool IsOnFrameHandle(const MatView& view, Point center, POINT pixel);

// In internal units, which the context must have. Lines and dashes grow with the zoom, but never fade away.
double GetLineWidth(const MatView& view);
void DrawDashedLine(CVX_GraphicsContext& context, const MatView& view, std::span<const Point> points, uint32_t color);

// Its outlines, in its layer's color. Of an intricate one, which would hold up the pointer, only its box.
void DrawHovered(CVX_GraphicsContext& context, CVX_VornObject& object);
bool IsIntricate(const CVX_VornObject& object);
// The context's path as a dark line of one pixel with a light rim
void StrokeOverAnything(CVX_GraphicsContext& context);
// Such an outline, whose box lies on whole pixels
void DrawOnWholePixels(CVX_GraphicsContext& context, const MatView& view, CVX_VornObject& object);

} // namespace overlay
