// What the drawing of several kinds of objects shares.
#pragma once

#include "document/object_types.h"
#include "geometry/matrix.h"

#include <cairo.h>

class CVX_GraphicsContext;

inline double ObjectDrawTranslucency = 0.8; // with DrawTranslucent; the preferences set it

// The canvas tells what it shows: marks keep their size whatever the zoom, and pictures may be anchored on the mat.
inline double CurrentZoom = 1;
inline Point MatOrigin;

cairo_operator_t GetCairoOperator(BlendMode mode);

// False for a matrix through which nothing is seen. cairo would draw nothing more after it.
bool TransformContext(cairo_t* cairo, const CVX_Matrix3x3& matrix);
double GetDeviceScale(cairo_t* cairo); // the length of a unit on the surface, where it is stretched most

// All of the clip, one pixel to a unit. A mask is as opaque as the picture is bright.
void PaintPicture(cairo_t* cairo, const CVX_GraphicsContext& picture, cairo_extend_t extend, double opacity,
                  bool as_mask);
