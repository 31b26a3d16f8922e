// The pictures of image elements.
#pragma once

#include "imaging/image.h"

#include <optional>
#include <string>
#include <string_view>

class CVX_FilePath;

namespace vxsvgparser {

// PNG, JPEG or GIF, from a data URI or from a file that is looked for beside the SVG file. The picture has 32 bits and
// straight colors.
struct LoadedPicture {
    CVX_Image picture;
    std::string file; // its bytes
};
std::optional<LoadedPicture> LoadPicture(std::string_view reference, const CVX_FilePath& svg_file);

} // namespace vxsvgparser
