// Lines of any width, length and pattern, drawn in the time that what is seen of them takes. cairo alone needs minutes
// for a wide line through thousands of nodes, and for the dashes of a very long one.
#pragma once

#include <cairo.h>
#include <cstddef>

// As cairo_stroke_preserve does. Intricate lines are stroked in parts, and look a little darker where these meet. So
// that they look the same in every view, what isn't seen is left out in whole runs of so many contours, and then said
// to be.
inline constexpr size_t StrokedTogether = 16;
void StrokePath(cairo_t* cairo, bool has_left_out = false);
