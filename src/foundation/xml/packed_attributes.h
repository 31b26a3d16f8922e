// The attributes of an element, as CVX_XmlReader hangs them on its node: one array, one without a name behind the last.
// The library's own take two nodes and a text each, several times the size of what they hold.
#pragma once

#include <string_view>

struct PackedAttribute {
    const char* name = nullptr;
    std::string_view value; // followed by a NUL
};
