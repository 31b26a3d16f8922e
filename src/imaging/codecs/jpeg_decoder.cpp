/*
 * Decodes JPEG data to rows of red, green and blue with libjpeg. DecodeJpeg runs the steps in the
 * order the library demands: read the header, choose the scale, check and allocate, then read the
 * rows, with CMYK pictures passing through a color transform on the way. Each step that calls the
 * library catches its errors with a setjmp of its own. Buffers with destructors belong to the
 * callers of these steps. Cancelling ends the decoding like an error in the file.
 */
#include "imaging/codecs/jpeg_decoder.h"

#include "foundation/file_path.h"
#include "imaging/codecs/icc_transform.h"
#include "imaging/codecs/reducing.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <vector>

#include <jpeglib.h>

#include <jerror.h>

namespace {

// A file with more passes over the picture than this only wants to keep the program busy.
constexpr int MaxScans = 500;
// A block of 64 takes at least a bit, and a file may be cut off. One that claims more would only fill the memory.
constexpr uint64_t MostPixelsPerByte = 1024;

struct Decompressor : jpeg_decompress_struct {
    jpeg_error_mgr errors = {};
    jpeg_progress_mgr progress_monitor = {};
    jmp_buf escape = {};
    int calls = 0;

    Decompressor() : jpeg_decompress_struct()
    {
        err = jpeg_std_error(&errors);
        errors.error_exit = [](j_common_ptr library) { std::longjmp(Of(library).escape, 1); };
        errors.output_message = [](j_common_ptr) {};
        progress_monitor.progress_monitor = [](j_common_ptr library) {
            Decompressor& jpeg = Of(library);
            constexpr int calls_between = 16; // of which each row of blocks makes one
            // The cancel flag is looked at on calls 16, 32 and so on, to keep its cost low.
            // ERREXIT goes through error_exit, so it jumps to the function that is reading at the
            // moment.
            if (jpeg.input_scan_number > MaxScans || (++jpeg.calls % calls_between == 0 && IsCancelled()))
                ERREXIT(library, JERR_BAD_PROGRESSION);
        };
    }
    ~Decompressor() { jpeg_destroy_decompress(this); }
    Decompressor(const Decompressor&) = delete;
    Decompressor& operator=(const Decompressor&) = delete;

    static Decompressor& Of(j_common_ptr library)
    {
        return *static_cast<Decompressor*>(reinterpret_cast<j_decompress_ptr>(library));
    }
};

// Errors jump out of the following functions, so nothing in them may need a destructor.

bool ReadHeader(Decompressor& jpeg, std::string_view data, std::FILE* file = nullptr)
{
    // Every function that calls the library has to set `escape` anew, because a jump into one that
    // has already returned is undefined.
    if (setjmp(jpeg.escape))
        return false;
    jpeg_create_decompress(&jpeg);
    // Has to follow jpeg_create_decompress, which clears the struct except for its error handler.
    jpeg.progress = &jpeg.progress_monitor;
    jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xFFFF); // the color profile
    if (file)
        jpeg_stdio_src(&jpeg, file);
    else
        jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(data.data()), data.size());
    return jpeg_read_header(&jpeg, TRUE) == JPEG_HEADER_OK;
}

bool ReadRows(Decompressor& jpeg, DecodedJpeg& image)
{
    if (setjmp(jpeg.escape))
        return false;
    jpeg_start_decompress(&jpeg);
    const size_t stride = size_t(3) * jpeg.output_width;
    while (jpeg.output_scanline < jpeg.output_height) {
        // The library may produce up to 4 rows at once, and taking them together spares it a copy.
        // Pointers past the end are held at the last row: with 10 rows and 8 done, they are 8, 9,
        // 9, 9, all inside the buffer.
        JSAMPROW rows[4];
        const int count = std::min(jpeg.rec_outbuf_height, 4);
        for (int i = 0; i < count; ++i)
            rows[i] = image.pixels.data() + std::min(jpeg.output_scanline + i, jpeg.output_height - 1) * stride;
        jpeg_read_scanlines(&jpeg, rows, count);
    }
    jpeg_finish_decompress(&jpeg);
    return true;
}

// `row` has to hold 4 bytes per output pixel. The caller supplies it, since a vector in here would
// be skipped by a jump.
bool ReadCmykRows(Decompressor& jpeg, DecodedJpeg& image, const CVX_IccTransform& transform, uint8_t* row)
{
    if (setjmp(jpeg.escape))
        return false;
    jpeg_start_decompress(&jpeg);
    const size_t stride = size_t(4) * jpeg.output_width;
    while (jpeg.output_scanline < jpeg.output_height) {
        // Computed before the read, which moves output_scanline on to the next row.
        uint8_t* target = image.pixels.data() + size_t(3) * jpeg.output_width * jpeg.output_scanline;
        jpeg_read_scanlines(&jpeg, &row, 1);
        if (jpeg.saw_Adobe_marker) // such files hold inverted inks
            std::transform(row, row + stride, row, [](uint8_t ink) { return uint8_t(255 - ink); });
        transform.Convert(row, target, jpeg.output_width);
    }
    jpeg_finish_decompress(&jpeg);
    return true;
}

bool Measure(Decompressor& jpeg, DecodedJpeg& image, int enough)
{
    constexpr int most_halvings = 3;
    if (setjmp(jpeg.escape))
        return false;
    image.full_width = static_cast<int>(jpeg.image_width);
    image.full_height = static_cast<int>(jpeg.image_height);
    jpeg.scale_num = 1;
    // The library shrinks while decoding, here to 1/2, 1/4 or 1/8 at the smallest: 5 halvings are
    // cut to 3, and 1 << 3 gives 8. It rounds up, so 4001 pixels become 501; hence the size is
    // taken from the library and not divided here.
    jpeg.scale_denom = 1u << std::min(CountHalvings(image.full_width, image.full_height, enough), most_halvings);
    jpeg_calc_output_dimensions(&jpeg);
    image.width = static_cast<int>(jpeg.output_width);
    image.height = static_cast<int>(jpeg.output_height);
    return true;
}

// The library allocates the profile with malloc; `profile` takes it over, and the returned view is
// valid only as long as that lives. A missing or broken profile gives an empty view and does not
// end the decoding.
std::string_view ReadProfile(Decompressor& jpeg, std::unique_ptr<JOCTET, decltype(&std::free)>& profile)
{
    JOCTET* data = nullptr;
    unsigned size = 0;
    if (setjmp(jpeg.escape) || !jpeg_read_icc_profile(&jpeg, &data, &size))
        return {};
    profile.reset(data);
    return {reinterpret_cast<const char*>(data), size};
}

bool Decode(Decompressor& jpeg, std::string_view data, DecodedJpeg& image, int enough)
{
    if (!ReadHeader(jpeg, data) || !Measure(jpeg, image, enough))
        return false;
    image.density_unit = jpeg.density_unit;
    image.density_x = jpeg.X_density;
    image.density_y = jpeg.Y_density;
    image.from_cmyk = jpeg.out_color_space == JCS_CMYK;
    if (!image.from_cmyk && jpeg.out_color_space != JCS_RGB && jpeg.out_color_space != JCS_GRAYSCALE)
        return false;
    // Checked before the pixels are allocated and against the full size, whatever the scale: 10000
    // by 10000 pixels need at least 97656 bytes of data.
    if (uint64_t(jpeg.image_width) * jpeg.image_height / MostPixelsPerByte > data.size())
        return false;
    image.pixels = PixelBuffer(uint64_t(3) * image.width * image.height);
    if (image.pixels.empty())
        return false;
    if (!image.from_cmyk) {
        // Grey files are expanded to three channels as well, which the row size in ReadRows relies
        // on.
        jpeg.out_color_space = JCS_RGB;
        return ReadRows(jpeg, image);
    }
    std::unique_ptr<JOCTET, decltype(&std::free)> profile(nullptr, std::free);
    CVX_IccTransform transform;
    transform.CreateColorTransform(ReadProfile(jpeg, profile), ColorSource::Cmyk);
    std::vector<uint8_t> row(size_t(4) * image.width);
    return ReadCmykRows(jpeg, image, transform, row.data());
}

} // namespace

bool DecodeJpeg(std::string_view data, DecodedJpeg& image, int enough)
{
    image = {};
    if (data.empty())
        return false;
    Decompressor jpeg;
    const bool decoded = Decode(jpeg, data, image, enough);
    // A refusal by this code, such as too many pixels for the data, can leave the library's number
    // at 0. A general one is put in its place, so that it does not look like success.
    if (!decoded)
        image.error_code = jpeg.errors.msg_code != 0 ? jpeg.errors.msg_code : int(JERR_CONVERSION_NOTIMPL);
    return decoded;
}

bool HasJpegHeader(const CVX_FilePath& path)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(NativePath(path.GetPath()).c_str(), "rb"),
                                                               std::fclose);
    if (!file)
        return false;
    Decompressor jpeg;
    // With a file given, the empty data is not used. Reading stops after the header, so damage in
    // the rows goes unnoticed.
    return ReadHeader(jpeg, {}, file.get());
}
