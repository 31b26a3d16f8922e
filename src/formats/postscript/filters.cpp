#include "formats/postscript/filters.h"

#include "foundation/encodings/ascii85.h"
#include "foundation/encodings/bit_reader.h"

#include <zlib.h>

namespace postscript {

namespace {

std::string DecodeAscii85Text(std::string_view text)
{
    constexpr size_t piece_size = 1 << 16;
    std::string bytes, digits, piece;
    const auto decode = [&] {
        const bool is_valid = DecodeAscii85(digits, piece) >= 0;
        bytes += piece;
        digits.clear();
        return is_valid;
    };
    int in_group = 0;
    for (const char c : text.substr(0, text.find('~'))) {
        if (c != 'z' && (c < '!' || c > 'u'))
            continue;
        digits += c;
        in_group = c == 'z' ? in_group : (in_group + 1) % 5;
        if (in_group == 0 && digits.size() >= piece_size && !decode())
            return {};
    }
    return decode() ? bytes : std::string();
}

std::string DecodeRunLength(std::string_view data, size_t limit)
{
    constexpr uint8_t end_mark = 128;
    std::string bytes;
    for (size_t at = 0; at + 1 < data.size() && uint8_t(data[at]) != end_mark && bytes.size() < limit;) {
        const uint8_t length = data[at++];
        if (length < end_mark) {
            bytes += data.substr(at, length + 1);
            at += length + 1;
        } else {
            bytes.append(257 - length, data[at++]);
        }
    }
    return bytes;
}

std::string DecodeFlate(std::string_view data, size_t limit)
{
    z_stream stream = {};
    if (data.size() > UINT32_MAX || inflateInit(&stream) != Z_OK)
        return {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    std::string bytes;
    char piece[1 << 14];
    for (int status = Z_OK; status == Z_OK && bytes.size() < limit;) {
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        status = inflate(&stream, Z_NO_FLUSH);
        bytes.append(piece, sizeof piece - stream.avail_out);
    }
    inflateEnd(&stream);
    return bytes;
}

// A code stands for what an earlier one gave and the byte that followed, so the table only has to point into the
// output.
std::string DecodeLzw(std::string_view data, size_t limit)
{
    constexpr uint32_t clear = 256, end = 257, first_entry = 258, most_codes = 4096;
    struct Entry {
        size_t start, length;
    };
    std::vector<Entry> table;
    std::string bytes;
    for (size_t bit = 0; bytes.size() < limit;) {
        const size_t codes = first_entry + table.size();
        const int width = codes < 512 ? 9 : codes < 1024 ? 10 : codes < 2048 ? 11 : 12;
        const uint32_t code = BitsAt(data, bit, width);
        bit += width;
        if (bit > 8 * data.size() || code == end || code >= codes)
            break;
        if (code == clear) {
            table.clear();
            continue;
        }
        const size_t start = bytes.size();
        if (code < clear)
            bytes += static_cast<char>(code);
        for (size_t i = 0; code >= first_entry && i < table[code - first_entry].length; ++i)
            bytes += bytes[table[code - first_entry].start + i];
        if (codes < most_codes)
            table.push_back({start, bytes.size() - start + 1});
    }
    return bytes;
}

} // namespace

Filter FilterNamed(std::string_view name)
{
    static constexpr std::pair<std::string_view, Filter> filters[] = {
        {"ASCII85Decode", Filter::Ascii85},
        {"RunLengthDecode", Filter::RunLength},
        {"FlateDecode", Filter::Flate},
        {"LZWDecode", Filter::Lzw},
    };
    for (const auto& [known, filter] : filters) {
        if (known == name)
            return filter;
    }
    return Filter::Unknown;
}

std::optional<std::string> Decode(Filter filter, std::string_view data, size_t limit)
{
    std::string bytes;
    switch (filter) {
    case Filter::Ascii85: bytes = DecodeAscii85Text(data); break;
    case Filter::RunLength: bytes = DecodeRunLength(data, limit); break;
    case Filter::Flate: bytes = DecodeFlate(data, limit); break;
    case Filter::Lzw: bytes = DecodeLzw(data, limit); break;
    case Filter::Unknown: break;
    }
    if (bytes.empty())
        return std::nullopt;
    return bytes;
}

double ReadSample(std::string_view data, size_t index, int bits)
{
    return BitsAt(data, index * bits, bits) / static_cast<double>((uint64_t(1) << bits) - 1);
}

} // namespace postscript
