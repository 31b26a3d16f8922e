// The pictures of a page.
#pragma once

#include "formats/pdf/reader/color_space.h"
#include "imaging/image.h"

namespace vxpdf {

// With 24 bits, or 32 where a mask gives the alpha. Nothing for DeviceN colors, filters that can't be undone, and
// data that is far too short.
std::optional<CVX_Image> LoadImageXObject(Value dictionary, const CVX_PdfColorSpace& space);

// That a color is painted through
std::optional<CVX_Image> LoadStencil(Value dictionary, const RgbColor& color);

} // namespace vxpdf
