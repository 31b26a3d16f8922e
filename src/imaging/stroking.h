// Lines of any width, length and pattern, drawn in the time that what is seen of them takes. cairo alone needs minutes
// for a wide line through thousands of nodes, and for the dashes of a very long one.
#pragma once

#include <cairo.h>

void StrokePath(cairo_t* cairo); // as cairo_stroke_preserve does
