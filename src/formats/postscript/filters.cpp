/*
 * Decodes the data that a PostScript file holds in encoded form. Decode undoes one filter step and
 * reports how much input that step took; Unpack runs a file's steps in turn, each on the output of
 * the one before, and ReadFile unpacks on the first read and then hands out bytes. The input is
 * either the file's own window or, while is_program is set, the rest of the program text, in which
 * case the scanner has to be moved behind what was taken.
 */
#include "formats/postscript/filters.h"

#include "formats/postscript/context.h"
#include "foundation/encodings/ascii85.h"
#include "foundation/encodings/bit_reader.h"
#include "imaging/codecs/jpeg_decoder.h"
#include "imaging/codecs/tiff.h"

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
        // A z stands for a whole group and leaves the count alone. Pieces end between groups, so
        // each can be decoded by itself: without z the first closes at 65,540 digits, a multiple
        // of five.
        in_group = c == 'z' ? in_group : (in_group + 1) % 5;
        if (in_group == 0 && digits.size() >= piece_size && !decode())
            return {};
    }
    return decode() ? bytes : std::string();
}

std::string DecodeHexText(std::string_view text, size_t limit, size_t& used)
{
    std::string bytes;
    // Holds the first digit of a pair, or -1. The text "4 1 7>" gives 0x41 and then 0x70, since a
    // missing last digit counts as 0, and used becomes 6 with the closing mark.
    int high = -1;
    for (used = 0; used < text.size() && text[used] != '>' && bytes.size() < limit; ++used) {
        const char c = text[used];
        const int letter = (c | 0x20) - 'a';
        const int digit = c >= '0' && c <= '9' ? c - '0' : letter >= 0 && letter < 6 ? letter + 10 : -1;
        if (digit >= 0 && high >= 0)
            bytes += static_cast<char>(std::exchange(high, -1) << 4 | digit);
        else if (digit >= 0)
            high = digit;
    }
    if (high >= 0)
        bytes += static_cast<char>(high << 4);
    used += used < text.size() && text[used] == '>';
    return bytes;
}

std::string DecodeRunLength(std::string_view data, size_t limit, size_t& used)
{
    constexpr uint8_t end_mark = 128;
    std::string bytes;
    size_t at = 0;
    while (at + 1 < data.size() && uint8_t(data[at]) != end_mark && bytes.size() < limit) {
        const uint8_t length = data[at++];
        // A length of 2 copies the 3 bytes that follow; 254 repeats the next byte 257 - 254 = 3
        // times.
        if (length < end_mark) {
            bytes += data.substr(at, length + 1);
            at += length + 1;
        } else {
            bytes.append(257 - length, data[at++]);
        }
    }
    used = std::min(at + 1, data.size());
    return bytes;
}

std::string DecodeFlate(std::string_view data, size_t limit, size_t& used)
{
    z_stream stream = {};
    if (data.size() > UINT32_MAX || inflateInit(&stream) != Z_OK)
        return {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    std::string bytes;
    char piece[1 << 14];
    // Damaged or cut input ends the loop by its status, and what came out before is kept. The
    // limit is looked at between pieces, so the result can exceed it by less than one piece.
    for (int status = Z_OK; status == Z_OK && bytes.size() < limit;) {
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        status = inflate(&stream, Z_NO_FLUSH);
        bytes.append(piece, sizeof piece - stream.avail_out);
    }
    used = data.size() - stream.avail_in;
    inflateEnd(&stream);
    return bytes;
}

// A code stands for what an earlier one gave and the byte that followed, so the table only has to point into the
// output.
std::string DecodeLzw(std::string_view data, size_t limit, size_t& used)
{
    constexpr uint32_t clear = 256, end = 257, first_entry = 258, most_codes = 4096;
    struct Entry {
        size_t start, length;
    };
    std::vector<Entry> table;
    std::string bytes;
    size_t bit = 0;
    while (bytes.size() < limit) {
        const size_t codes = first_entry + table.size();
        // The count already includes the entry whose last byte is still to come, so codes grow to
        // 10 bits as soon as it is 512. After a clear it is 258 again, and the width 9.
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
        // Bytes are copied singly because the newest entry reaches into what is being written:
        // after "a", code 258 covers 2 bytes from 0, copies the first a and then that copy, and
        // the output is aaa.
        for (size_t i = 0; code >= first_entry && i < table[code - first_entry].length; ++i)
            bytes += bytes[table[code - first_entry].start + i];
        if (codes < most_codes)
            table.push_back({start, bytes.size() - start + 1});
    }
    used = std::min((bit + 7) / 8, data.size());
    return bytes;
}

// Behind the marker that ends the picture. Thumbnails in its segments have one of their own.
size_t FindJpegEnd(std::string_view data)
{
    constexpr uint8_t mark = 0xFF, end = 0xD9, scan = 0xDA;
    for (size_t at = std::min(data.find("\xFF\xD8"), data.size()); at + 1 < data.size();) {
        const uint8_t kind = uint8_t(data[at]) == mark ? data[at + 1] : 0;
        const bool is_bare = kind == 0 || kind == 1 || kind == mark || (kind >= 0xD0 && kind <= 0xD8);
        if (kind == end)
            return at + 2;
        if (!is_bare && at + 3 < data.size()) {
            // The length counts its own two bytes: FF E0 00 10 leads 2 + 16 bytes on, past an end
            // marker in a thumbnail. Coded data without a length follows a scan header, so there
            // the next mark is searched for.
            at += 2 + (uint8_t(data[at + 2]) << 8 | uint8_t(data[at + 3]));
            if (kind != scan)
                continue;
        } else {
            at += kind == 0 || kind == mark ? 1 : 2;
        }
        at = std::min(data.find(static_cast<char>(mark), at), data.size());
    }
    return data.size();
}

std::string DecodePicture(std::string_view data)
{
    DecodedJpeg jpeg;
    return DecodeJpeg(data, jpeg) ? std::string(reinterpret_cast<const char*>(jpeg.pixels.data()), jpeg.pixels.size())
                                  : std::string();
}

// Behind the line ends, at any bit, that close a page
size_t FindFaxEnd(std::string_view data)
{
    constexpr uint32_t two_line_ends = 0x001001;
    // Starts as ones, so that the pattern can't be completed with zeros from before the data.
    uint32_t window = ~0u;
    for (size_t at = 0; at < data.size(); ++at) {
        for (int bit = 7; bit >= 0; --bit) {
            window = window << 1 | (data[at] >> bit & 1);
            if ((window & 0xFFFFFF) != two_line_ends)
                continue;
            while (at + 1 < data.size() && (uint8_t(data[at + 1]) & 0xF0) == 0) // up to four more
                ++at;
            return at + 1;
        }
    }
    return data.size();
}

std::string_view TakePart(const FilterStep& step, std::string_view data, size_t& used)
{
    if (step.end_mark.empty()) {
        used = std::min<size_t>(data.size(), std::max(step.end_count, 0));
        return data.substr(0, used);
    }
    // With the mark # in ab#cd#, a count of 0 gives ab and uses 3 bytes, a count of 1 gives ab#,
    // and 2 gives everything. When the mark is missing, all the data is handed out.
    size_t end = data.find(step.end_mark);
    for (int32_t i = 1; i < step.end_count && end != data.npos; ++i)
        end = data.find(step.end_mark, end + step.end_mark.size());
    used = end == data.npos ? data.size() : end + step.end_mark.size();
    return data.substr(0, step.end_count > 0 ? used : end);
}

// Each byte was written as its difference from the pixel before it, or from what stands around it.
std::string UndoPredictor(const FilterStep& step, std::string bytes)
{
    constexpr int32_t as_in_tiff = 2, as_in_png = 10;
    // The distance to the pixel before is at least one byte, also for pixels of fewer than 8 bits.
    // Rows end on whole bytes: 10 columns of 1 bit take (10 + 7) / 8 = 2.
    const size_t pixel = std::max(1, step.colors * step.bits / 8);
    const size_t row = (size_t(std::max(step.columns, 1)) * std::max(step.colors, 1) * std::max(step.bits, 1) + 7) / 8;
    if (step.predictor == as_in_tiff && step.bits == 8) {
        for (size_t start = 0; start + row <= bytes.size(); start += row) {
            for (size_t i = pixel; i < row; ++i)
                bytes[start + i] = static_cast<char>(bytes[start + i] + bytes[start + i - pixel]);
        }
    }
    if (step.predictor < as_in_png)
        return bytes;
    std::string rows, above(row, 0);
    // A filter byte stands in front of each row, so the exact predictor no longer matters from 10
    // on. An incomplete last row is dropped.
    for (size_t start = 0; start + row < bytes.size(); start += row + 1) {
        std::string line = bytes.substr(start + 1, row);
        for (size_t i = 0; i < row; ++i) {
            const int left = i < pixel ? 0 : uint8_t(line[i - pixel]), up = uint8_t(above[i]);
            const int corner = i < pixel ? 0 : uint8_t(above[i - pixel]);
            // With left + up - corner as the estimate, these are its distances from the three;
            // ties go to left, then up. For 50, 60 and 55 the estimate is 55, so corner is
            // nearest.
            const int to_left = std::abs(up - corner), to_up = std::abs(left - corner);
            const int to_corner = std::abs(left + up - 2 * corner);
            const int nearest = to_left <= to_up && to_left <= to_corner ? left : to_up <= to_corner ? up : corner;
            const int guesses[] = {0, left, up, (left + up) / 2, nearest};
            // The line is restored in place, so left is already a final value. The sum wraps at
            // 256, and filter bytes above 4 are taken as 4.
            line[i] = static_cast<char>(line[i] + guesses[std::min<uint8_t>(bytes[start], 4)]);
        }
        rows += line;
        above = std::move(line);
    }
    return rows;
}

} // namespace

Filter FilterNamed(std::string_view name)
{
    static constexpr std::pair<std::string_view, Filter> filters[] = {
        {"ASCII85Decode", Filter::Ascii85},   {"RunLengthDecode", Filter::RunLength},
        {"ASCIIHexDecode", Filter::AsciiHex}, {"FlateDecode", Filter::Flate},
        {"LZWDecode", Filter::Lzw},           {"DCTDecode", Filter::Dct},
        {"CCITTFaxDecode", Filter::Fax},      {"SubFileDecode", Filter::SubFile},
    };
    for (const auto& [known, filter] : filters) {
        if (known == name)
            return filter;
    }
    return Filter::Unknown;
}

std::optional<std::string> Decode(const FilterStep& step, std::string_view data, size_t limit, size_t* used)
{
    std::string bytes;
    size_t own = data.size();
    switch (step.filter) {
    case Filter::Ascii85:
        bytes = DecodeAscii85Text(data);
        // The decoder doesn't report its end, so it is sought here as the > behind the ~. Without
        // one everything is used; for empty data size() - 1 wraps and adding 1 gives 0.
        own = std::min(data.find('>', data.find('~')), data.size() - 1) + 1;
        break;
    case Filter::AsciiHex: bytes = DecodeHexText(data, limit, own); break;
    case Filter::RunLength: bytes = DecodeRunLength(data, limit, own); break;
    case Filter::Flate: bytes = UndoPredictor(step, DecodeFlate(data, limit, own)); break;
    case Filter::Lzw: bytes = UndoPredictor(step, DecodeLzw(data, limit, own)); break;
    case Filter::Dct:
        own = FindJpegEnd(data);
        bytes = DecodePicture(data.substr(0, own));
        break;
    case Filter::Fax:
        own = FindFaxEnd(data);
        bytes = DecodeFaxPage(data.substr(0, own), {.columns = step.fax_columns,
                                                    .rows = step.fax_rows,
                                                    .kind = step.fax_kind,
                                                    .is_black_1 = step.is_black_1,
                                                    .aligns_rows = step.aligns_rows});
        break;
    case Filter::SubFile: bytes = TakePart(step, data, own); break;
    case Filter::Unknown: break;
    }
    if (used)
        *used = own;
    if (bytes.empty())
        return std::nullopt;
    return bytes;
}

void Unpack(Context& context, File& file)
{
    constexpr size_t most = 200'000'000;
    std::string_view rest = file.is_program ? context.scanner.GetData() : file.window.substr(file.consumed);
    std::string bytes;
    // Taking the filters out first makes this happen once, as ReadFile unpacks while there are
    // some.
    for (const FilterStep& step : std::exchange(file.filters, {})) {
        size_t used = 0;
        // The input may be a view of bytes, so the next result is built apart and both are
        // replaced afterwards. A step that fails hands an empty text to the next.
        std::string next = Decode(step, rest, most, &used).value_or("");
        if (std::exchange(file.is_program, false))
            context.scanner.SkipData(used);
        file.holds_colors = step.filter == Filter::Dct;
        bytes = std::move(next);
        rest = bytes;
        context.heap.CountGrowth(bytes.size());
        if (!context.Spend((used + bytes.size()) / 16))
            break;
    }
    for (File* from = file.source; from && !from->filters.empty(); from = from->source) { // what they had is gone
        from->filters.clear();
        from->is_program = false;
    }
    file.unpacked = std::move(bytes);
    file.window = file.unpacked;
    file.consumed = 0;
}

std::string ReadFile(Context& context, File& file, size_t count, bool as_hex)
{
    if (!file.filters.empty())
        Unpack(context, file);
    if (!context.Spend(count / 16))
        return {};
    const std::string_view rest = file.is_program ? context.scanner.GetData() : file.window.substr(file.consumed);
    std::string bytes(as_hex ? "" : rest.substr(0, count));
    size_t used = bytes.size();
    if (as_hex)
        bytes = DecodeHexText(rest, count, used);
    // Hex digits take more input than they give: 2 bytes from "41 42" use 5 characters, so the
    // position moves by used and not by count.
    file.is_program ? context.scanner.SkipData(used) : void(file.consumed += used);
    return bytes;
}

double ReadSample(std::string_view data, size_t index, int bits)
{
    // Samples follow each other without padding between rows. The largest value maps to 1: with 4
    // bits, 5 gives 5 / 15. The 64-bit shift stays defined for 32 bits.
    return BitsAt(data, index * bits, bits) / static_cast<double>((uint64_t(1) << bits) - 1);
}

} // namespace postscript
