// The pictures of a page.
#pragma once

#include "formats/pdf/reader/color_space.h"
#include "imaging/image.h"

namespace vxpdf {

// With 24 bits, or 32 where a soft mask gives the alpha. Nothing for stencils, DeviceN colors, filters that can't be
// undone, and data that is far too short.
std::optional<CVX_Image> LoadImageXObject(Value dictionary, const CVX_PdfColorSpace& space);

} // namespace vxpdf
