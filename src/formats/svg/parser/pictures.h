// The pictures of image elements.
#pragma once

#include <string_view>

class CVX_FilePath;
class CVX_Image;

namespace vxsvgparser {

// PNG, JPEG or GIF, from a data URI or from a file that is looked for beside the SVG file. The picture has 32 bits and
// straight colors.
bool LoadPicture(std::string_view reference, const CVX_FilePath& svg_file, CVX_Image& out);

} // namespace vxsvgparser
