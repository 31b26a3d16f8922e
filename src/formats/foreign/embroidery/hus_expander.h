// Unpacks the streams of HUS and VIP files: LHA's method -lh5- with a window of 1024 bytes and a code for the end.
#pragma once

#include <string>
#include <string_view>

namespace embroidery {

// No more bytes than the limit. A faulty table of codes ends the stream with a byte 0.
std::string ExpandHusStream(std::string_view input, size_t limit);

} // namespace embroidery
