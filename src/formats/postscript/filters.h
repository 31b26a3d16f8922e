// How the data of pictures and sampled functions is packed.
#pragma once

#include "formats/postscript/object.h"

namespace postscript {

Filter FilterNamed(std::string_view name);

// Decoding stops soon after the limit, and where damaged data ends. Nothing when it yields no byte. Tells how much of
// the data was its own: something else may follow. Pictures come as red, green and blue.
std::optional<std::string> Decode(const FilterStep& step, std::string_view data, size_t limit, size_t* used = nullptr);

// Of any file, through its filters; fewer bytes at its end.
std::string ReadFile(Context& context, File& file, size_t count, bool as_hex = false);
void Unpack(Context& context, File& file); // all that its filters give, before the first byte is read

// The value with that index, from 0 to 1, where each takes so many bits, the highest first. 0 behind the data.
double ReadSample(std::string_view data, size_t index, int bits);

} // namespace postscript
