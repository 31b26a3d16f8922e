// Bitmaps as files, the clipboard and scanners hold them: a header, perhaps a color table, rows from bottom to top.
#pragma once

#include "imaging/image.h"

#include <string_view>

struct DibHeader {
    uint32_t size = 40; // of the header itself
    int32_t width = 0;
    int32_t height = 0; // negative: rows from top to bottom
    uint16_t planes = 1;
    uint16_t bits = 0;
    uint32_t compression = 0;
    uint32_t image_size = 0;
    int32_t x_per_meter = 0, y_per_meter = 0;
    uint32_t colors_used = 0;
    uint32_t important_colors = 0;

    int64_t Rows() const { return height < 0 ? -int64_t(height) : height; }
    uint64_t RowBytes() const { return (uint64_t(width) * bits + 31) / 32 * 4; }
    int DpiX() const { return static_cast<int>(x_per_meter / 39.3701 + 0.5); }
    int DpiY() const { return static_cast<int>(y_per_meter / 39.3701 + 0.5); }
};
constexpr size_t DibHeaderSize = 40;
static_assert(sizeof(DibHeader) == DibHeaderSize); // as it is stored

// The color table's entries, as many as there are bytes for.
std::vector<PaletteColor> ReadDibColors(std::string_view table, size_t count);

// One row to red, green, blue. 8 bits without a color table are grey levels; colors beyond the table are black.
void DecodeDibRow(const DibHeader& header, std::span<const PaletteColor> colors, const uint8_t* row, uint8_t* pixels);

// Where in the block the rows begin; nothing unless the block holds all that its header tells.
std::optional<uint64_t> FindDibPixels(std::string_view dib, DibHeader& header);
