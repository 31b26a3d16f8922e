/*
 * Reads bitmaps block by block: FindDibPixels copies out the header and finds where the rows
 * begin, ReadDibColors turns the stored blue, green, red entries into colors, and DecodeDibRow
 * unpacks a row with them. DecodeDibRow does no bounds checks on the row, so its caller must have
 * made sure that the row's bytes are there.
 */
#include "imaging/codecs/dib.h"

#include <algorithm>

std::vector<PaletteColor> ReadDibColors(std::string_view table, size_t count)
{
    std::vector<PaletteColor> colors(std::min(count, table.size() / 4));
    for (PaletteColor& color : colors) {
        color = {uint8_t(table[2]), uint8_t(table[1]), uint8_t(table[0])};
        table.remove_prefix(4);
    }
    return colors;
}

void DecodeDibRow(const DibHeader& header, std::span<const PaletteColor> colors, const uint8_t* row, uint8_t* pixels)
{
    if (header.bits >= 24) {
        for (int x = 0; x < header.width; ++x, row += header.bits / 8, pixels += 3) {
            pixels[0] = row[2];
            pixels[1] = row[1];
            pixels[2] = row[0];
        }
        return;
    }
    const int mask = (1 << header.bits) - 1;
    for (int64_t x = 0; x < header.width; ++x, pixels += 3) {
        const int64_t bit = x * header.bits;
        // The leftmost pixel sits in the highest bits. With 4 bits, x = 3 gives bit 12: byte 1,
        // shifted by 0, its lower half.
        const uint8_t index = row[bit / 8] >> (8 - header.bits - bit % 8) & mask;
        PaletteColor color;
        if (colors.empty())
            color = {index, index, index};
        else if (index < colors.size())
            color = colors[index];
        pixels[0] = color.red;
        pixels[1] = color.green;
        pixels[2] = color.blue;
    }
}

std::optional<uint64_t> FindDibPixels(std::string_view dib, DibHeader& header)
{
    if (dib.size() < DibHeaderSize)
        return {};
    std::memcpy(&header, dib.data(), DibHeaderSize);
    if (header.size < DibHeaderSize || header.width < 1 || header.height == 0 || header.bits < 1 || header.bits > 32)
        return {};
    constexpr uint32_t masks_follow = 3;
    const uint64_t masks = header.compression == masks_follow && header.size == DibHeaderSize ? 12 : 0;
    const uint64_t colors = header.colors_used != 0 ? header.colors_used : header.bits <= 8 ? 1u << header.bits : 0;
    const uint64_t begin = header.size + masks + colors * 4;
    // Dividing the space by the rows avoids a product that could overflow; begin is compared first
    // so that the subtraction can't wrap.
    if (begin > dib.size() || header.RowBytes() > (dib.size() - begin) / header.Rows())
        return {};
    return begin;
}
