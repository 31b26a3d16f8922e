// How the data of pictures and sampled functions is packed.
#pragma once

#include "formats/postscript/object.h"

namespace postscript {

Filter FilterNamed(std::string_view name);

// Decoding stops soon after the limit, and where damaged data ends. Nothing when it yields no byte.
std::optional<std::string> Decode(Filter filter, std::string_view data, size_t limit);

// The value with that index, from 0 to 1, where each takes so many bits, the highest first. 0 behind the data.
double ReadSample(std::string_view data, size_t index, int bits);

} // namespace postscript
