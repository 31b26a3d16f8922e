/*
 * Loads BMP files as 24-bit pictures with the top row first, and writes pictures and bitmap blocks
 * as BMP files. ReadBmpFile checks the headers, reads the color table and settles where the pixels
 * begin; then ReadRuns unpacks run lengths, or ReadRows decodes plain rows and LayOnWhite applies
 * their opacity. Many failures print a message to standard output through Report. The writers put
 * a file header before the bitmap header and store the rows from the bottom up; those that write
 * to disk finish with Commit.
 */
#include "imaging/codecs/image_bmp.h"

#include "foundation/file_path.h"
#include "imaging/codecs/dib.h"
#include "platform/system/files.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

constexpr size_t FileHeaderSize = 14;

// Both masked kinds have the highest numbers, which the comparisons with Masked rely on once
// HasKnownCompression has turned away the rest.
enum Compression : uint32_t { Plain = 0, RunLengths8 = 1, RunLengths4 = 2, Masked = 3, MaskedWithAlpha = 6 };
using ColorMasks = std::array<uint32_t, 3>;                // red, green, blue
constexpr size_t MasksAt = FileHeaderSize + DibHeaderSize; // behind a short header, or as part of a longer one

// The result is always false, so that a caller can print and fail in one return statement.
template<class... Values>
bool Report(std::wstring_view text, const Values&... values)
{
    std::fputs(ToUtf8(Format(text, values...)).c_str(), stdout);
    return false;
}

// Copies the bytes because the position may not be aligned. The caller must have checked that four
// bytes are there.
uint32_t ReadNumber(std::string_view data, size_t position)
{
    uint32_t number = 0;
    std::memcpy(&number, data.data() + position, sizeof number);
    return number;
}

bool CheckMagic(std::string_view file)
{
    // The casts keep bytes above 127 from becoming negative numbers.
    const int first = uint8_t(file[0]), second = uint8_t(file[1]);
    constexpr int magic = 'B' * 256 + 'M';
    if (first * 256 + second == magic)
        return true;
    Report(L"\nBMP_READ: Fatal error!\n  The file's internal magic number is not \"BM\".\n"
           L"  with the numeric value %d\n\n  Instead, it is \"",
           magic);
    std::fwrite(file.data(), 1, 2, stdout);
    return Report(L"\".\n  with the numeric value %d\n\n  (Perhaps you need to reverse the byte swapping option!)\n",
                  first * 256 + second);
}

// The table as long as the header says; a count of 0 stands for a full one when the file has room for it before its
// pixels, as most programs write it.
bool ReadColorTable(std::string_view file, const DibHeader& header, size_t begin, std::vector<PaletteColor>& colors)
{
    // begin must not lie past the end of the file, or substr throws; ReadBmpFile sees to that.
    const std::string_view table = file.substr(begin);
    const uint64_t pixels = ReadNumber(file, 10);
    size_t count = header.colors_used;
    const size_t full = header.bits <= 8 ? 1u << header.bits : 0;
    // With 8 bits and begin at 54, a full table ends at 54 + 4 * 256 = 1078. If the pixels are
    // said to begin earlier, there is no table and DecodeDibRow takes the values as grey.
    if (count == 0 && pixels >= begin + 4 * full && table.size() >= 4 * full)
        count = full;
    colors = ReadDibColors(table, count);
    if (colors.size() == count)
        return true;
    // The remainder names the first missing byte: 10 bytes hold two whole colors and the blue and
    // green of color 2, so its red is reported.
    return Report(L"\nBMP_PALETTE_READ: Fatal error!\n  Failed reading %c for palette color %d.\n"
                  L"\nBMP_READ: Fatal error!\n  BMP_PALETTE_READ failed.\n",
                  L"BGRA"[table.size() % 4], colors.size());
}

// The file ends inside the pixels of this row.
bool ReportMissingPixel(const DibHeader& header, bool has_colors, size_t bytes_there, int row)
{
    const int bytes = std::max(header.bits / 8, 1);
    // With 24 bits and 7 bytes left, two pixels are whole, so column 2 is reported, and 7 % 3 = 1
    // names its green.
    const size_t column = bytes_there / bytes;
    if (bytes > 1)
        return Report(L"\nBMP_24_DATA_READ: Fatal error!\n  Failed reading %c for pixel (%d,%d).\n"
                      L"\nBMP_READ: Fatal error!\n  BMP_24_DATA_READ failed.\n",
                      L"BGRR"[bytes_there % bytes], column, row);
    Report(L"\nBMP_08_DATA_READ: Fatal error!\n  Failed reading R for pixel (%d,%d).\n", column, row);
    if (!has_colors)
        Report(L"\nBMP_READ: Fatal error!\n  BMP_08_DATA_READ failed.\n");
    return false;
}

void ReportMissingPadding(const DibHeader& header, size_t index, size_t count, int row)
{
    Report(L"\n%s - Warning!\n  Failed while reading padding character %d\n  of total %d characters\n"
           L"  at the end of line %d\n\n  This is a minor error.\n",
           header.bits == 8 ? L"BMP_08_DATA_READ" : L"BMP_24_DATA_READ", index, count, row);
}

// None where the bytes of a pixel are blue, green and red.
std::optional<ColorMasks> ReadMasks(std::string_view file, const DibHeader& header)
{
    if (header.compression >= Masked && file.size() >= MasksAt + sizeof(ColorMasks))
        return ColorMasks{ReadNumber(file, MasksAt), ReadNumber(file, MasksAt + 4), ReadNumber(file, MasksAt + 8)};
    // Pixels of 16 bits get masks in either case, five bits for each color, so ReadRows sends them
    // to DecodeMaskedRow.
    return header.bits == 16 ? std::optional(ColorMasks{0x7C00, 0x3E0, 0x1F}) : std::nullopt;
}

uint8_t GetPart(uint32_t pixel, uint32_t mask)
{
    // Dividing by the mask itself scales the part to 0 to 255 without shifting it down, and half
    // the mask rounds. Mask 0x3E0 with the bits 0x200 gives (512 * 255 + 496) / 992 = 132. The
    // product needs 64 bits when the mask is high.
    return mask ? static_cast<uint8_t>((uint64_t(pixel & mask) * 255 + mask / 2) / mask) : 0;
}

uint32_t GetPixel(const DibHeader& header, const char* at)
{
    uint32_t pixel = 0;
    // Fills the low bytes and leaves the rest 0. The depth may be 32 bits at most, or the copy
    // would run past the number.
    std::memcpy(&pixel, at, header.bits / 8);
    return pixel;
}

void DecodeMaskedRow(const DibHeader& header, const ColorMasks& masks, const char* row, uint8_t* pixels)
{
    for (int x = 0; x < header.width; ++x, row += header.bits / 8) {
        for (const uint32_t mask : masks)
            *pixels++ = GetPart(GetPixel(header, row), mask);
    }
}

// What shines through is white. Some programs leave the opacity of all pixels at 0, and mean full pictures.
void LayOnWhite(std::string_view file, std::string_view data, const DibHeader& header, CVX_Image& image)
{
    constexpr size_t at = MasksAt + sizeof(ColorMasks);
    // The fourth mask is there with this compression, or when the header is at least 56 bytes long
    // and so includes four masks of 4 bytes.
    const bool has_mask = header.compression == MaskedWithAlpha || header.size >= DibHeaderSize + 16;
    const uint32_t mask = header.compression >= Masked && has_mask && file.size() >= at + 4 ? ReadNumber(file, at) : 0;
    const auto opacity = [&](int x, int y) {
        // Here y counts rows as the file stores them, while the picture's rows are found below by
        // the header's direction. Pixels past the end of the data get opacity 0 and so come out
        // white.
        const uint64_t place = y * header.RowBytes() + x * header.bits / 8;
        return place + header.bits / 8 <= data.size() ? GetPart(GetPixel(header, data.data() + place), mask) : 0;
    };
    if (mask == 0)
        return;
    // Works on a copy, because only after the last pixel is it known whether any opacity was above
    // 0; if none was, the picture stays as decoded.
    CVX_Image on_white = image;
    bool has_opacity = false;
    for (int y = 0; y < image.height; ++y) {
        uint8_t* pixel = on_white.Row(header.height < 0 ? y : image.height - 1 - y);
        for (int x = 0; x < image.width; ++x) {
            const int share = opacity(x, y);
            has_opacity |= share > 0;
            for (int i = 0; i < 3; ++i, ++pixel)
                *pixel = static_cast<uint8_t>(255 - (255 - *pixel) * share / 255);
        }
    }
    if (has_opacity)
        image = std::move(on_white);
}

// What the runs skip is white. False when they end before the picture does.
bool ReadRuns(std::string_view data, const DibHeader& header, std::span<const PaletteColor> colors, CVX_Image& image)
{
    enum Escape { EndOfRow = 0, EndOfPicture = 1, Jump = 2 }; // other numbers count plain pixels
    std::ranges::fill(image.pixels, uint8_t(255));
    int64_t x = 0, y = 0;
    const auto put = [&](uint8_t byte, int count_so_far) {
        // With 4 bits a byte holds two pixels, the upper half first: byte 0x12 repeated for three
        // pixels gives 1, 2, 1.
        const uint8_t index = header.bits == 8 ? byte : count_so_far % 2 ? byte & 15 : byte >> 4;
        const PaletteColor color = index < colors.size() ? colors[index] : PaletteColor();
        // Pixels past the right edge are dropped but still counted. The row needs no check, as y
        // changes only between calls and the loop tests it first.
        if (x < image.width) {
            const int row = static_cast<int>(header.height < 0 ? y : image.height - 1 - y);
            std::ranges::copy(std::array{color.red, color.green, color.blue}, image.Row(row) + 3 * x);
        }
        ++x;
    };
    while (y < image.height && data.size() >= 2) {
        const uint8_t count = data[0], value = data[1];
        // Bytes that follow the pair: two for a jump, and for plain pixels their bytes filled up
        // to an even number. Five pixels of 8 bits take (40 + 15) / 16 * 2 = 6 bytes, five of 4
        // bits take 4.
        const size_t more = count > 0 || value < Jump ? 0 : value == Jump ? 2 : (value * header.bits + 15) / 16 * 2;
        if (data.size() < 2 + more)
            return false;
        if (count > 0) {
            for (int i = 0; i < count; ++i)
                put(value, i);
        } else if (value == EndOfPicture) {
            return true;
        } else if (value == EndOfRow) {
            x = 0;
            ++y;
        } else if (value == Jump) {
            // A jump moves right and onward in the file's row order, and put turns y into a row of
            // the picture.
            x += uint8_t(data[2]);
            y += uint8_t(data[3]);
        } else {
            for (int i = 0; i < value; ++i)
                put(data[2 + i * header.bits / 8], i);
        }
        data.remove_prefix(2 + more);
    }
    // Data without an end mark is accepted when the last row is full or has been passed.
    return y >= image.height || (y == image.height - 1 && x >= image.width);
}

bool ReadRows(std::string_view data, const DibHeader& header, std::span<const PaletteColor> colors,
              const std::optional<ColorMasks>& masks, CVX_Image& image)
{
    // Rows are filled up to multiples of 4 bytes: 5 pixels of 24 bits use 15 bytes and have a
    // stride of 16.
    const size_t used = (size_t(header.width) * header.bits + 7) / 8, stride = header.RowBytes();
    for (int y = 0; y < image.height; ++y) {
        uint8_t* target = image.Row(header.height < 0 ? y : image.height - 1 - y);
        // A row that lacks pixels fails the whole picture, whereas one that lacks only padding is
        // kept, with a warning.
        if (data.size() < used)
            return ReportMissingPixel(header, !colors.empty(), data.size(), y);
        if (masks)
            DecodeMaskedRow(header, *masks, data.data(), target);
        else
            DecodeDibRow(header, colors, reinterpret_cast<const uint8_t*>(data.data()), target);
        if (data.size() < stride) {
            ReportMissingPadding(header, data.size() - used, stride - used, y);
            // The rows not yet read lie below this one when the file starts at the top, otherwise
            // at the start of the picture. They become white, and after the last row the count is
            // 0.
            uint8_t* missing = header.height < 0 ? target + image.Stride() : image.pixels.data();
            std::fill_n(missing, (image.height - 1 - y) * image.Stride(), uint8_t(255));
            return true;
        }
        data.remove_prefix(stride);
    }
    return true;
}

bool HasKnownCompression(const DibHeader& header)
{
    switch (header.compression) {
    case Plain: return true;
    // ReadRuns treats every depth other than 8 as 4 bits, so run lengths must come with the
    // matching depth.
    case RunLengths8: return header.bits == 8;
    case RunLengths4: return header.bits == 4;
    case Masked:
    case MaskedWithAlpha: return header.bits >= 16;
    default: return false;
    }
}

// 24 bits, from the top row to the bottom one whatever the file's order is.
bool ReadBmpFile(const std::wstring& path, CVX_Image& image)
{
    const std::optional<std::string> contents = ReadWholeFile(path, 2 * MaxPixelBytes);
    if (!contents)
        return Report(L"\nBMP_READ - Fatal error!\n  Could not open the input file.\n");
    const std::string_view file = *contents;
    if (file.size() < FileHeaderSize)
        return Report(L"\nBMP_READ: Fatal error!\n  BMP_HEADER1_READ failed.\n");
    if (!CheckMagic(file))
        return false;
    DibHeader header;
    if (file.size() < FileHeaderSize + DibHeaderSize)
        return Report(L"\nBMP_READ: Fatal error!\n  BMP_HEADER2_READ failed.\n");
    std::memcpy(&header, file.data() + FileHeaderSize, DibHeaderSize);

    // Of what longer headers add, only the masks are of use here.
    size_t begin = FileHeaderSize + std::max<size_t>(header.size, DibHeaderSize);
    // A header size that leads past the end is disregarded in favor of the short header, whose
    // bytes were checked above.
    if (begin > file.size())
        begin = FileHeaderSize + DibHeaderSize;
    // Behind a short header the three masks come before the color table, and must be skipped to
    // reach it.
    if (header.compression == Masked && header.size <= DibHeaderSize)
        begin = std::min(begin + sizeof(ColorMasks), file.size());
    std::vector<PaletteColor> colors;
    if (!ReadColorTable(file, header, begin, colors))
        return false;
    begin += 4 * colors.size();
    const size_t stated = ReadNumber(file, 10);
    // The stated place counts only if it lies behind the table and inside the file; otherwise the
    // pixels are taken to follow directly.
    if (stated > begin && stated < file.size())
        begin = stated;

    // The row decoders depend on this list: a depth above 32 would overrun the number in GetPixel.
    if (std::ranges::count(std::array{1, 4, 8, 16, 24, 32}, header.bits) == 0)
        return Report(L"\nBMP_READ: Fatal error!\n  Unrecognized value of BITSPERPIXEL = %d\n", header.bits);
    // Two bytes make a run of 255 pixels at most. Only small pictures may consist of little more than jumps.
    const bool has_runs = header.compression == RunLengths8 || header.compression == RunLengths4;
    // The limit is 128 pixels for each byte of the file, but at least 16 million, which decides
    // for files below 125,000 bytes.
    if (!HasKnownCompression(header) ||
        (has_runs && header.width * header.Rows() > std::max<int64_t>(128 * std::ssize(file), 16'000'000)))
        return false;
    // Rows() has 64 bits because the lowest possible height, made positive, doesn't fit an int.
    if (header.Rows() > INT32_MAX || !image.Allocate(header.width, static_cast<int>(header.Rows()), 24))
        return false;
    image.dpiX = header.DpiX();
    image.dpiY = header.DpiY();
    const std::string_view data = file.substr(begin);
    if (has_runs)
        return ReadRuns(data, header, colors, image);
    if (!ReadRows(data, header, colors, ReadMasks(file, header), image))
        return false;
    // Comes last, since it blends the colors already decoded. It reads the opacity from the file's
    // data again, because the 24-bit picture has no place for it.
    LayOnWhite(file, data, header, image);
    return true;
}

std::string FileHeader(uint32_t file_size, uint32_t pixels)
{
    std::string header = "BM";
    // Two letters and three numbers of 4 bytes make the 14 bytes of FileHeaderSize; the middle
    // number is reserved.
    for (const uint32_t number : {file_size, uint32_t(0), pixels})
        header.append(reinterpret_cast<const char*>(&number), sizeof number);
    return header;
}

// The view points into the header, so the header must outlive it.
std::string_view Bytes(const DibHeader& header)
{
    return {reinterpret_cast<const char*>(&header), DibHeaderSize};
}

bool IsLight(const CVX_Image& image, const uint8_t* pixel)
{
    // One bright color is enough: (200, 0, 0) counts as light, (179, 179, 179) doesn't. A fourth
    // byte is left out, as it isn't a color.
    return std::any_of(pixel, pixel + std::min(image.BytesPerPixel(), 3), [](uint8_t value) { return value > 179; });
}

// The rows from the last to the first, each filled in by the function.
template<class FillRow>
bool WriteRows(FileReplacement& file, const CVX_Image& image, uint64_t row_bytes, FillRow fill)
{
    // The buffer is reused for all rows. The fill function writes only pixels, so the padding at
    // the end stays 0.
    std::string row(row_bytes, '\0');
    for (int y = image.height - 1; y >= 0; --y) {
        fill(image.Row(y), reinterpret_cast<uint8_t*>(row.data()));
        if (!file.Write(row))
            return false;
    }
    // Reached only when every row was written.
    return file.Commit();
}

} // namespace

bool CVX_ImageBmp::Load(const CVX_FilePath& path)
{
    // Reads into a separate picture, so that a failed load leaves the current one as it was.
    CVX_Image image;
    if (!ReadBmpFile(path.GetPath(), image))
        return false;
    CVX_Image::operator=(std::move(image));
    return true;
}

void CVX_ImageBmp::Clear()
{
    CVX_Image::Clear();
    width = height = bitsPerPixel = 0;
}

void CVX_ImageBmp::CopyToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const
{
    // Flips a copy, because the method is const and the rows of this picture must keep their
    // order.
    CVX_Image flipped = *this;
    flipped.FlipVertical();
    flipped.CopyToDC(bitmap, x, y);
}

bool WriteBmp24(const CVX_Image& image, const CVX_FilePath& path)
{
    FileReplacement file;
    if (image.IsEmpty() || path.IsEmpty() || !file.Open(path.GetPath()))
        return false;
    const DibHeader header = {.width = image.width, .height = image.height, .bits = 24};
    constexpr uint32_t begin = FileHeaderSize + DibHeaderSize;
    file.Write(FileHeader(static_cast<uint32_t>(begin + header.RowBytes() * image.height), begin));
    file.Write(Bytes(header));
    return WriteRows(file, image, header.RowBytes(), [&](const uint8_t* from, uint8_t* to) {
        // Grey pictures have one byte a pixel, so the three indexes below are all 0; otherwise
        // they are 2, 1 and 0, which turns red, green, blue into the file's blue, green, red.
        const int last = image.bitsPerPixel == 8 ? 0 : 2;
        for (int x = 0; x < image.width; ++x, from += image.BytesPerPixel(), to += 3) {
            to[0] = from[last];
            to[1] = from[last / 2];
            to[2] = from[0];
        }
    });
}

std::string EncodeBmp1Bit(const CVX_Image& image)
{
    if (image.IsEmpty())
        return {};
    const DibHeader header = {
        .width = image.width, .height = image.height, .bits = 1, .colors_used = 2, .important_colors = 2};
    // The table has two colors of 4 bytes, so the pixels begin at 14 + 40 + 8 = 62.
    constexpr uint32_t begin = FileHeaderSize + DibHeaderSize + 8;
    std::string file = FileHeader(static_cast<uint32_t>(begin + header.RowBytes() * image.height), begin);
    file += Bytes(header);
    file.append("\0\0\0\0\xFF\xFF\xFF\xFF", 8); // black, white
    for (int y = image.height - 1; y >= 0; --y) {
        std::string row(header.RowBytes(), '\0');
        for (int x = 0; x < image.width; ++x) {
            if (IsLight(image, image.Row(y) + x * image.BytesPerPixel()))
                row[x / 8] |= static_cast<char>(0x80 >> x % 8);
        }
        file += row;
    }
    return file;
}

bool WriteDibAsBmp(std::string_view dib, const CVX_FilePath& path)
{
    DibHeader header;
    const std::optional<uint64_t> begin = FindDibPixels(dib, header);
    if (!begin || path.IsEmpty())
        return false;
    // Cuts off what follows the last row. FindDibPixels has made sure that the block reaches that
    // far.
    const std::string_view whole = dib.substr(0, *begin + header.RowBytes() * header.Rows());
    FileReplacement file(path.GetPath());
    // The block's offsets count from its own header, so both numbers grow by the 14 bytes put
    // before it: rows at 40 in the block are at 54 in the file.
    file.Write(FileHeader(static_cast<uint32_t>(FileHeaderSize + whole.size()),
                          static_cast<uint32_t>(FileHeaderSize + *begin)));
    file.Write(whole);
    return file.Commit();
}
