/*
 * Writes PNG data from pixel views and loads decoded PNG data into pictures. Encode sends small or
 * indexed pictures through libpng row by row, while large ones in color are first filtered and
 * deflated in parallel bands, which libpng then only wraps in chunks. Both ways read their rows
 * through GetRow, which hides the differences between packed pixels, grey levels and cairo
 * surfaces. The outer Encode owns the buffers and the inner one takes the library's jumps, so the
 * two must stay apart. A file on disk is replaced only with a complete result.
 */
#include "imaging/codecs/image_png.h"

#include "foundation/file_path.h"
#include "imaging/codecs/png_decoder.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"
#include "platform/system/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <png.h>
#include <zlib.h>

namespace {

void AppendBytes(png_structp png, png_bytep data, size_t count)
{
    static_cast<std::string*>(png_get_io_ptr(png))->append(reinterpret_cast<const char*>(data), count);
}

// libpng does not expect its error handler to return; this lands at the setjmp in Encode.
void Fail(png_structp png, png_const_charp)
{
    png_longjmp(png, 1);
}

void Ignore(png_structp, png_const_charp) {}

enum class ColorOrder { RedFirst, BlueFirst };

// As the file has it. `row` has room for one that is converted.
const uint8_t* GetRow(const CVX_PngPixels& image, int y, uint8_t* row)
{
    const int bytes = image.bitsPerPixel / 8;
    const size_t stride = image.surface_stride > 0 ? image.surface_stride : size_t(image.width) * bytes;
    const uint8_t* source = image.pixels + y * stride;
    // Grey levels are tripled, as the header written by Encode knows only palette and color
    // pictures: a level of 90 becomes 90, 90, 90.
    if (bytes == 1 && image.palette.empty()) {
        for (int x = 0; x < image.width; ++x)
            std::fill_n(row + 3 * x, 3, source[x]);
        return row;
    }
    // Packed rows and palette indexes already have the file's layout, so the result points into
    // the picture and `row` stays untouched. Callers must use the returned pointer.
    if (image.surface_stride == 0 || bytes == 1)
        return source;
    if (bytes == 4) {
        std::copy_n(source, 4 * size_t(image.width), row);
        UnpremultiplyPixels(row, image.width);
        return row;
    }
    // A surface keeps 4 bytes for a pixel even without alpha, so pixel 2 is read from byte 8 and
    // written to byte 6.
    for (int x = 0; x < image.width; ++x)
        std::copy_n(source + 4 * x, 3, row + 3 * x);
    return row;
}

// ---- Photographs ----
// The library packs on one processor, which takes many seconds. Bands of rows are packed side by side here, and
// together are one stream.

constexpr size_t band_bytes = 2 << 20;

// The values are PNG's own filter numbers. PackBand writes them at the start of each row, so the
// order must not change.
enum Filter : uint8_t { None, Left, Up, Average, Paeth, FilterCount };

// The last part is PNG's Paeth rule: of the three neighbors, take the one nearest to left + up -
// corner. With left 10, up 20 and corner 12 that is 18, the distances are 8, 2 and 6, and up is
// chosen. Ties go to left, then up; a reader repeats the same choice, so another order would
// garble the picture.
uint8_t Predict(Filter filter, int left, int up, int corner)
{
    if (filter == Average)
        return static_cast<uint8_t>((left + up) / 2);
    const int to_left = std::abs(up - corner), to_up = std::abs(left - corner),
              to_corner = std::abs(left + up - 2 * corner);
    return static_cast<uint8_t>(to_left <= to_up && to_left <= to_corner ? left : to_up <= to_corner ? up : corner);
}

// The filter is a template parameter so that its choice is made at compile time and not for each
// byte.
template<Filter filter>
uint32_t ApplyFilter(const uint8_t* row, const uint8_t* above, size_t size, size_t bytes, uint8_t* out)
{
    uint32_t sum = 0; // of how far the results are from 0: the smallest is likely to be packed best
    for (size_t i = 0; i < size; ++i) {
        // Left means the same channel of the previous pixel, hence `bytes` back. The first pixel
        // has none and counts it as 0.
        const uint8_t left = i < bytes ? 0 : row[i - bytes], up = above[i];
        uint8_t predicted = 0;
        if constexpr (filter == Left)
            predicted = left;
        else if constexpr (filter == Up)
            predicted = up;
        else if constexpr (filter != None)
            predicted = Predict(filter, left, up, i < bytes ? 0 : above[i - bytes]);
        // Wraps modulo 256, which a reader undoes by adding: 3 - 250 is stored as 9, and 9 + 250
        // gives 3 again. For the sum, a result of 255 is read as -1 and counts 1.
        out[i] = static_cast<uint8_t>(row[i] - predicted);
        sum += std::abs(static_cast<int8_t>(out[i]));
    }
    return sum;
}

// The checksum and size are those of the filtered rows before packing; PackBands needs both to
// join the checksums.
struct PackedBand {
    std::string data;
    uLong checksum = 0;
    size_t size = 0; // unpacked
};

// Rows in the order of the file
class Bands {
public:
    // A band has as many whole rows as fit into band_bytes, and at least one. At 4000 pixels of 24
    // bits a row takes 12000 bytes, which gives 174 rows. The width must not be 0, since the row
    // size is a divisor.
    Bands(const CVX_PngPixels& image, ColorOrder order)
        : image_(image), order_(order), bytes_(image.bitsPerPixel / 8), stride_(size_t(image.width) * bytes_),
          rows_(static_cast<int>(std::max<size_t>(1, band_bytes / stride_)))
    {
    }

    // False after Cancel, or without memory. The parts follow one another in the file.
    bool Pack(std::vector<PackedBand>& bands) const
    {
        std::atomic<bool> all = true;
        // Rounded up so that the rest gets a band: 3000 rows at 174 each make 18 bands, the last
        // with 42 rows.
        bands.resize((image_.height + rows_ - 1) / rows_);
        ForEachInParallel(bands.size(), [&](size_t i) {
            // Each task writes only its own element, so the flag is all they share. Once it is
            // false, the bands not yet begun are skipped.
            if (all && (IsCancelled() || !PackBand(static_cast<int>(i) * rows_, bands[i])))
                all = false;
        });
        return all;
    }

private:
    void CopyRow(int y, std::vector<uint8_t>& row, std::vector<uint8_t>& room) const
    {
        // There is no row above the first; the caller's zeros stay, which is what PNG prescribes
        // for it.
        if (y < 0)
            return;
        std::copy_n(GetRow(image_, y, room.data()), stride_, row.begin());
        // Exchanges the first and third byte of each pixel; alpha, if there is one, keeps its
        // place.
        for (size_t i = 0; order_ == ColorOrder::BlueFirst && i < stride_; i += bytes_)
            std::swap(row[i], row[i + 2]);
    }

    bool PackBand(int first, PackedBand& band) const
    {
        const int end = std::min(first + rows_, image_.height);
        std::vector<uint8_t> row(stride_), above(stride_), room(4 * size_t(image_.width));
        std::array<std::vector<uint8_t>, FilterCount> filtered;
        filtered.fill(std::vector<uint8_t>(stride_));
        std::string text;
        text.reserve((stride_ + 1) * (end - first));
        // Filters look at the unfiltered row above, which for later bands belongs to the band
        // before. Fetching it from the picture keeps the bands independent of one another.
        CopyRow(first - 1, above, room);
        for (int y = first; y < end; ++y) {
            CopyRow(y, row, room);
            const auto apply = [&]<Filter filter>() {
                return ApplyFilter<filter>(row.data(), above.data(), stride_, bytes_, filtered[filter].data());
            };
            const uint32_t sums[] = {apply.template operator()<None>(), apply.template operator()<Left>(),
                                     apply.template operator()<Up>(), apply.template operator()<Average>(),
                                     apply.template operator()<Paeth>()};
            // The index of the smallest sum is also the filter's number. On a tie the first wins,
            // so a blank row stays unfiltered.
            const auto best = std::ranges::min_element(sums) - std::begin(sums);
            text += static_cast<char>(best);
            text.append(filtered[best].begin(), filtered[best].end());
            // The row just done is the next one's row above; the other buffer is overwritten by
            // CopyRow.
            std::swap(row, above);
        }
        band.size = text.size();
        band.checksum = adler32(1, reinterpret_cast<const Bytef*>(text.data()), static_cast<uInt>(text.size()));
        return Deflate(text, end == image_.height, band.data);
    }

    // Packs without zlib's header and checksum, so that the results can be strung together.
    // Z_SYNC_FLUSH ends a band on a whole byte without closing the stream; only the last band
    // closes it with Z_FINISH. Closing an earlier one would make readers stop there.
    bool Deflate(std::string& text, bool is_last, std::string& packed) const
    {
        constexpr int without_header = -15, memory = 9;
        z_stream stream = {};
        if (deflateInit2(&stream, image_.compression, Z_DEFLATED, without_header, memory, Z_FILTERED) != Z_OK)
            return false;
        packed.resize(deflateBound(&stream, text.size()) + 16); // and the mark of a band's end
        stream.next_in = reinterpret_cast<Bytef*>(text.data());
        stream.avail_in = static_cast<uInt>(text.size());
        stream.next_out = reinterpret_cast<Bytef*>(packed.data());
        stream.avail_out = static_cast<uInt>(packed.size());
        const int result = deflate(&stream, is_last ? Z_FINISH : Z_SYNC_FLUSH);
        const bool is_whole = stream.avail_in == 0 && result == (is_last ? Z_STREAM_END : Z_OK);
        packed.resize(stream.total_out);
        // All bands are held until the file is written, so the unused part of the generous buffer
        // is given back.
        packed.shrink_to_fit();
        deflateEnd(&stream);
        return is_whole;
    }

    // Only a reference: the picture and its pixels must outlive this object.
    const CVX_PngPixels& image_;
    ColorOrder order_;
    // Members are initialized in the order of declaration, and stride_ is computed from bytes_,
    // rows_ from stride_. Keep them in this order.
    size_t bytes_, stride_;
    int rows_;
};

// Worth the bands above 4194304 bytes of pixels: 1200 by 1200 at 24 bits has 4320000 and
// qualifies, 1200 by 1000 does not. 8-bit pictures are left to libpng.
bool IsPhotograph(const CVX_PngPixels& image)
{
    return image.bitsPerPixel >= 24 && size_t(image.width) * image.height * (image.bitsPerPixel / 8) > 2 * band_bytes;
}

bool PackBands(const CVX_PngPixels& image, ColorOrder order, std::vector<PackedBand>& bands)
{
    if (!Bands(image, order).Pack(bands))
        return false;
    // 1 is the Adler-32 of no data. The sums are joined by the bands' sizes, in file order,
    // without reading the rows again.
    uLong checksum = 1;
    for (const PackedBand& band : bands)
        checksum = adler32_combine(checksum, band.checksum, static_cast<z_off_t>(band.size));
    // The bands lack what frames a zlib stream, so the two header bytes go before the first and
    // the checksum, highest byte first, after the last.
    bands.front().data.insert(0, "\x78\x01");
    for (int shift = 24; shift >= 0; shift -= 8)
        bands.back().data += static_cast<char>(checksum >> shift);
    return true;
}

// Errors jump out of the following functions, so nothing in them may need a destructor.

void WriteBands(png_structp png, const std::vector<PackedBand>& bands)
{
    // Readers join consecutive IDAT chunks into one stream, so a band can be a chunk of its own.
    constexpr png_byte data[] = "IDAT", end[] = "IEND";
    for (const PackedBand& band : bands)
        png_write_chunk(png, data, reinterpret_cast<png_const_bytep>(band.data.data()), band.data.size());
    png_write_chunk(png, end, nullptr, 0);
}

bool Encode(png_structp png, png_infop info, const CVX_PngPixels& image, ColorOrder order, bool with_resolution,
            uint8_t* row, const std::vector<PackedBand>& bands)
{
    if (setjmp(png_jmpbuf(png)))
        return false;
    const bool indexed = !image.palette.empty();
    png_set_compression_level(png, image.compression);
    if (!indexed)
        png_set_compression_mem_level(png, 9);
    png_set_IHDR(png, info, image.width, image.height, 8,
                 indexed                    ? PNG_COLOR_TYPE_PALETTE
                 : image.bitsPerPixel == 32 ? PNG_COLOR_TYPE_RGB_ALPHA
                                            : PNG_COLOR_TYPE_RGB,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (indexed) {
        // A plain array, because a jump would skip a vector's destructor.
        png_color colors[256];
        const size_t count = std::min<size_t>(image.palette.size(), 256);
        for (size_t i = 0; i < count; ++i)
            colors[i] = {image.palette[i].red, image.palette[i].green, image.palette[i].blue};
        png_set_PLTE(png, info, colors, static_cast<int>(count));
    }
    // PNG counts in pixels per meter, and an inch is 0.0254 m. Adding 127, half of 254, rounds: 72
    // dpi gives 720127 / 254 = 2835.
    if (with_resolution)
        png_set_pHYs(png, info, (image.dpiX * 10000u + 127) / 254, (image.dpiY * 10000u + 127) / 254,
                     PNG_RESOLUTION_METER);
    png_write_info(png, info);
    if (!bands.empty()) {
        WriteBands(png, bands);
        return true;
    }
    // Only for rows that libpng packs; in bands CopyRow has already exchanged the colors. Tripled
    // grey levels are the same either way.
    if (order == ColorOrder::BlueFirst && image.bitsPerPixel != 8)
        png_set_bgr(png);

    for (int y = 0; y < image.height; ++y) {
        if (IsCancelled())
            return false;
        png_write_row(png, GetRow(image, y, row));
    }
    png_write_end(png, info);
    return true;
}

std::optional<std::string> Encode(const CVX_PngPixels& image, ColorOrder order, bool with_resolution)
{
    if (!image.pixels || image.width < 1 || image.height < 1)
        return {};
    std::string file;
    std::vector<uint8_t> row(4 * size_t(image.width));
    std::vector<PackedBand> bands;
    // Done before libpng is set up, since PackBands uses vectors and strings that no jump may
    // cross.
    if (IsPhotograph(image) && !PackBands(image, order, bands))
        return {};
    size_t size = 0;
    // The extra 100 bytes cover what a chunk adds around its data, 12 bytes, and the chunks at the
    // front.
    for (const PackedBand& band : bands)
        size += band.data.size() + 100;
    file.reserve(size);
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    bool encoded = false;
    if (info) {
        png_set_write_fn(png, &file, AppendBytes, nullptr);
        encoded = Encode(png, info, image, order, with_resolution, row.data(), bands);
    }
    png_destroy_write_struct(&png, &info);
    return encoded ? std::optional(std::move(file)) : std::nullopt;
}

// A view, not a copy: the image must stay alive and unchanged while it is used. Without a palette,
// 8-bit pixels are taken as grey levels.
CVX_PngPixels PixelsOf(const CVX_Image& image)
{
    return {image.width, image.height, image.bitsPerPixel, image.pixels.data(), image.dpiX, image.dpiY, {}};
}

// An empty `file` stands for a failed or cancelled encoding and leaves the file on disk as it was.
bool WriteFile(const std::optional<std::string>& file, const CVX_FilePath& path)
{
    return file && !path.IsEmpty() && ReplaceWholeFile(path.GetPath(), *file);
}

} // namespace

bool CVX_ImagePng::LoadFromMemory(std::string_view data)
{
    DecodedPng decoded;
    if (!DecodePng(data, decoded))
        return false;
    TakeOver(decoded.width, decoded.height, decoded.channels * 8, std::move(decoded.pixels));
    dpiX = decoded.dpi_x;
    dpiY = decoded.dpi_y;
    colorType = decoded.color_type;
    interlaceType = decoded.interlace_type;
    compressionType = decoded.compression_type;
    filterType = decoded.filter_type;
    channels = decoded.channels;
    // Works in place on the picture's own buffer, so it has to follow TakeOver.
    if (channels == 4)
        PremultiplyPixels(pixels.data(), pixels.size() / 4);
    return true;
}

bool CVX_ImagePng::LoadFile(const CVX_FilePath& path)
{
    const std::optional<std::string> file = ReadWholeFile(path.GetPath());
    return file && LoadFromMemory(*file);
}

bool CVX_ImagePng::LoadResource(PictureId id)
{
    const std::span<const std::byte> data = FindResourceData(GetProgramModule(), L"GFXX", id);
    return LoadFromMemory({reinterpret_cast<const char*>(data.data()), data.size()});
}

bool CVX_ImagePng::SaveFile(const CVX_PngPixels& pixels, const CVX_FilePath& path)
{
    return WriteFile(Encode(pixels, ColorOrder::BlueFirst, pixels.dpiX != 72 || pixels.dpiY != pixels.dpiX), path);
}

bool WritePngFile(const CVX_Image& image, const CVX_FilePath& path)
{
    return WriteFile(Encode(PixelsOf(image), ColorOrder::RedFirst, false), path);
}

std::optional<std::string> CVX_Image::EncodePng(int compression) const
{
    if (bitsPerPixel != 24 && bitsPerPixel != 32)
        return {};
    CVX_PngPixels image = PixelsOf(*this);
    image.compression = compression;
    return Encode(image, ColorOrder::RedFirst, true);
}
