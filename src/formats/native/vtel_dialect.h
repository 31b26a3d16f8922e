// What tells the versions of the document format apart, as far as it is a name or a number.
#pragma once

#include <cstddef>

struct VtelDialect {
    int version = 5; // elements and attributes came with one and stayed
    const wchar_t* product = L"vorn5pro";
    const char* settings_element = "vorn5_data";
    const char* outline_element = "path_list";
    const char* contour_element = "pth";

    // How many words each list has
    size_t tools = 31, fill_types = 4, cutdraw_types = 9;

    // What the sizes of shadows are multiplied by in files
    double shadow_factor = 1, glyph_shadow_factor = 1;
};
