// Font packages of the library. The document formats read them.
#pragma once

#include "foundation/file_path.h"
#include "foundation/hook.h"
#include "foundation/wide_buffer.h"

#include <optional>
#include <string>

struct CVX_FontPackage {
    std::string font_file;    // its bytes
    bool single_line = false; // see FontFace
    uint32_t design_id = 0;
    CVX_WideBuffer artist, category;
};

inline Hook<std::optional<CVX_FontPackage>(const CVX_FilePath& package)> LoadFontPackage{"LoadFontPackage"};
