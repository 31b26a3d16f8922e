/*
 * Turns pictures into JPEG data with libjpeg, and puts decoded JPEG data into a picture. Encoding
 * builds the whole result in memory, so WriteJpegFile touches the disk only once compression has
 * succeeded. An error in the library jumps back into Compress and reaches callers as an empty
 * optional. Loading goes through DecodeJpeg, whose pixels are either taken over as they are or,
 * when they came from inks, widened to 32 bits.
 */
#include "imaging/codecs/image_jpg.h"

#include "foundation/file_path.h"
#include "imaging/codecs/dib.h"
#include "imaging/codecs/jpeg_decoder.h"
#include "platform/system/files.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

namespace {

// Derives from the library's struct so that a callback, which gets only the library's pointer, can
// cast it back and reach `escape`.
struct Compressor : jpeg_compress_struct {
    jpeg_error_mgr errors = {};
    jmp_buf escape = {};
    unsigned char* file = nullptr;
    unsigned long size = 0;

    Compressor() : jpeg_compress_struct()
    {
        err = jpeg_std_error(&errors);
        // The library relies on this handler not returning, and its own would end the process.
        errors.error_exit = [](j_common_ptr library) {
            std::longjmp(static_cast<Compressor*>(reinterpret_cast<j_compress_ptr>(library))->escape, 1);
        };
        errors.output_message = [](j_common_ptr) {};
    }
    ~Compressor()
    {
        jpeg_destroy_compress(this);
        std::free(file);
    }
    Compressor(const Compressor&) = delete;
    Compressor& operator=(const Compressor&) = delete;
};

// Errors jump out of this function, so nothing in it may need a destructor.
bool Compress(Compressor& jpeg, const CVX_Image& image, const CVX_JpegOptions& options)
{
    if (setjmp(jpeg.escape))
        return false;
    jpeg_create_compress(&jpeg);
    // Given a null pointer, the library allocates the buffer itself; the final address and length
    // are in place after jpeg_finish_compress.
    jpeg_mem_dest(&jpeg, &jpeg.file, &jpeg.size);
    jpeg.image_width = image.width;
    jpeg.image_height = image.height;
    jpeg.input_components = image.BytesPerPixel();
    jpeg.in_color_space = image.bitsPerPixel == 32 ? JCS_EXT_RGBX : JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, options.quality, TRUE);
    // 72 by 96 is written too, caught by the second test.
    if (options.dpiX != 72 || options.dpiX != options.dpiY) {
        jpeg.density_unit = 1;
        jpeg.X_density = static_cast<UINT16>(std::clamp(options.dpiX, 1, 65535));
        jpeg.Y_density = static_cast<UINT16>(std::clamp(options.dpiY, 1, 65535));
    }
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW row = const_cast<JSAMPROW>(image.Row(static_cast<int>(jpeg.next_scanline)));
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    return true;
}

} // namespace

std::optional<std::string> EncodeJpeg(const CVX_Image& image, const CVX_JpegOptions& options)
{
    if (image.IsEmpty() || image.bitsPerPixel < 24)
        return {};
    Compressor jpeg;
    if (!Compress(jpeg, image, options))
        return {};
    return std::string(reinterpret_cast<const char*>(jpeg.file), jpeg.size);
}

bool CVX_ImageJpg::Load(const CVX_FilePath& path)
{
    errorCode = 0;
    const std::optional<std::string> file = ReadWholeFile(path.GetPath());
    return file && LoadJpegFromMemory(*this, *file);
}

bool LoadJpegFromMemory(CVX_ImageJpg& image, std::string_view data)
{
    DecodedJpeg decoded;
    const bool loaded = DecodeJpeg(data, decoded);
    // Taken over before the result is tested, so that a failed load leaves its error number.
    image.errorCode = decoded.error_code;
    if (!loaded)
        return false;
    if (decoded.from_cmyk) {
        if (!image.Allocate(decoded.width, decoded.height, 32))
            return false;
        CopyPixels(decoded.pixels.data(), 24, image.pixels.data(), 32, image.pixels.size() / 4);
        return true;
    }
    image.TakeOver(decoded.width, decoded.height, 24, std::move(decoded.pixels));
    return true;
}

std::optional<std::string> CVX_Image::EncodeJpeg() const
{
    // Without the :: the name would find this member instead of the free function.
    return bitsPerPixel == 24 ? ::EncodeJpeg(*this, {}) : std::nullopt;
}

bool WriteJpegFile(const CVX_Image& image, const CVX_FilePath& path, const CVX_JpegOptions& options)
{
    if (path.IsEmpty())
        return false;
    const std::optional<std::string> file = EncodeJpeg(image, options);
    return file && ReplaceWholeFile(path.GetPath(), *file);
}
