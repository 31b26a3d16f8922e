// Scaling of raster pictures.
#pragma once

#include "imaging/pixel_buffer.h"
#include "platform/system/rect.h"

// The pixels at another size, each byte of a pixel on its own. Empty when the sizes are equal or the result would be
// too large; the caller then keeps what it has.
PixelBuffer ResamplePixels(const uint8_t* pixels, SIZE from, SIZE to, int bits_per_pixel);
