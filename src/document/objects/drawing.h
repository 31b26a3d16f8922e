// What the drawing of several kinds of objects shares.
#pragma once

#include "document/objects/object_types.h"
#include "geometry/matrix.h"

#include <cairo.h>
#include <functional>

class CVX_GraphicsContext;
class CVX_VornObject;
struct CVX_VornColor;

inline double ObjectDrawTranslucency = 0.8; // with DrawTranslucent; the preferences set it

// The canvas tells what it shows: the mouse reaches as far at every zoom.
inline double CurrentZoom = 1;
constexpr double ReachInPixels = 4; // how far beside a thing it may point and still mean it

// Calls with the children of a container in order and the flags for each. With a clip mode the last one clips or masks
// what the others draw.
void DrawChildren(CVX_GraphicsContext& context, const CVX_VornObject& container, DrawFlags flags,
                  const std::function<void(CVX_VornObject& child, DrawFlags flags)>& draw);

double GetStrokeReach(const CVX_VornObject& object); // from the contour
Bounds GetInkBounds(const CVX_VornObject& object);   // with its strokes and what stands for it
Bounds GetViewBounds(cairo_t* cairo, double reach);  // where ink of that reach may be seen from
bool IsInView(cairo_t* cairo, const Bounds& ink);    // give or take some pixels

cairo_operator_t GetCairoOperator(BlendMode mode);

inline double GetBrightness(double red, double green, double blue)
{
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

// False for a matrix through which nothing is seen. cairo would draw nothing more after it.
bool TransformContext(cairo_t* cairo, const CVX_Matrix3x3& matrix);
double GetDeviceScale(cairo_t* cairo); // the length of a unit on the surface, where it is stretched most
double GetPixelSize(cairo_t* cairo);   // in units

// A mask is black, and as opaque as the color or the picture is bright.
void SetSource(cairo_t* cairo, const CVX_VornColor& color, double opacity, bool as_mask = false);
// All of the clip, one pixel to a unit
void PaintPicture(cairo_t* cairo, const CVX_GraphicsContext& picture, cairo_extend_t extend, double opacity,
                  bool as_mask, const CVX_VornColor* silhouette = nullptr);
