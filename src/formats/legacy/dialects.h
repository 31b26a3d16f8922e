// The names and numbers of each older version.
#pragma once

#include "formats/native/vtel_dialect.h"

inline constexpr VtelDialect Version1 = {
    .version = 1,
    .settings_element = "cricut_data",
    .outline_element = "outlines",
    .contour_element = "path",
};

inline constexpr VtelDialect Version2 = {
    .version = 2,
    .settings_element = "vorn2_data",
    .outline_element = "outlines",
    .contour_element = "path",
    .tools = 10,
    .fill_types = 3,
    .cutdraw_types = 5,
    .shadow_factor = 72,
    .glyph_shadow_factor = 360,
};

inline constexpr VtelDialect Version3 = {
    .version = 3,
    .product = L"",
    .settings_element = "vorn3_data",
    .contour_element = "path",
    .tools = 10,
    .cutdraw_types = 6,
    .shadow_factor = 20,
    .glyph_shadow_factor = 20,
};

inline constexpr VtelDialect Version3FirstGeneration = [] {
    VtelDialect dialect = Version3;
    dialect.settings_element = Version2.settings_element;
    dialect.outline_element = Version2.outline_element;
    return dialect;
}();

inline constexpr VtelDialect Version4 = {
    .version = 4,
    .product = L"",
    .settings_element = "vorn4_data",
    .contour_element = "path",
    .cutdraw_types = 7,
};
