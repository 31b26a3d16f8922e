/*
 * Builds small pictures and whole PNG, JPEG, GIF and ICC files in memory, so that a test can
 * choose the samples and header fields it needs. The picture file makers drive the format
 * libraries in the order these demand: settings first, then header and metadata, then pixels, then
 * the closing call. The output gathers in memory and is complete only after that last step. Sample
 * buffers carry no size of their own, so they must match the dimensions passed along with them.
 */
#include "imaging/fixtures.h"

#include <gif_lib.h>
#include <lcms2.h>
#include <png.h>

#include <cstdlib>

#include <jpeglib.h>

// Each byte mixes column, row and channel and wraps at 256: the second channel at column 2, row 3
// is 14 + 39 + 50 + 6 % 5 = 104.
CVX_Image MakePicture(int width, int height, int bits)
{
    CVX_Image image;
    image.Allocate(width, height, bits);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < image.BytesPerPixel(); ++i)
                image.Row(y)[x * image.BytesPerPixel() + i] = uint8_t(x * 7 + y * 13 + i * 50 + x * y % 5);
    return image;
}

std::string MakePng(int width, int height, int bit_depth, int color_type, const Bytes& samples,
                    const std::function<void(void* png, void* info)>& before_header_ends, bool interlaced)
{
    std::string file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp writer, png_bytep data, size_t size) {
            static_cast<std::string*>(png_get_io_ptr(writer))->append(reinterpret_cast<char*>(data), size);
        },
        nullptr);
    png_set_IHDR(png, info, width, height, bit_depth, color_type, interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // The hook runs after the IHDR values are set and before the chunks are written, so what it
    // adds to info still lands in front of the pixels.
    if (before_header_ends)
        before_header_ends(png, info);
    png_write_info(png, info);
    // Rows are taken as tightly packed, and height must not be 0.
    const size_t stride = samples.size() / height;
    std::vector<png_bytep> rows;
    for (int y = 0; y < height; ++y)
        rows.push_back(const_cast<png_bytep>(samples.data()) + y * stride);
    // Makes the Adam7 passes itself when the file is interlaced, hence the full list of rows.
    png_write_image(png, rows.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

std::string MakeJpeg(int width, int height, const Bytes& samples, const JpegSettings& settings)
{
    jpeg_compress_struct jpeg = {};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* data = nullptr;
    unsigned long size = 0;
    // Given a null pointer, the library allocates the buffer itself and hands it over at the end;
    // it must be released with free.
    jpeg_mem_dest(&jpeg, &data, &size);
    jpeg.image_width = width;
    jpeg.image_height = height;
    jpeg.input_components = settings.components;
    jpeg.in_color_space = settings.components == 1 ? JCS_GRAYSCALE : settings.components == 4 ? JCS_CMYK : JCS_RGB;
    // Derives the defaults from the color space, which must be set by now, and would overwrite the
    // changes made below.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, 100, TRUE);
    // Stores every channel at full resolution, so that neighboring pixels do not share their
    // color.
    for (int i = 0; i < jpeg.num_components; ++i)
        jpeg.comp_info[i].h_samp_factor = jpeg.comp_info[i].v_samp_factor = 1;
    if (settings.progressive)
        jpeg_simple_progression(&jpeg);
    jpeg.density_unit = static_cast<UINT8>(settings.density_unit);
    jpeg.X_density = static_cast<UINT16>(settings.density_x);
    jpeg.Y_density = static_cast<UINT16>(settings.density_y);
    if (settings.components == 4)
        jpeg.write_Adobe_marker = settings.adobe_marker;
    // The density is part of the JFIF header, so a file with Exif data can state its resolution
    // only there.
    jpeg.write_JFIF_header = settings.exif.empty() && settings.components != 4;
    jpeg_start_compress(&jpeg, TRUE);
    // Extra markers are accepted only between the start and the first row.
    if (!settings.exif.empty())
        jpeg_write_marker(&jpeg, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(settings.exif.data()),
                          static_cast<unsigned>(settings.exif.size()));
    if (!settings.profile.empty())
        jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET*>(settings.profile.data()),
                               static_cast<unsigned>(settings.profile.size()));
    for (int y = 0; y < height; ++y) {
        JSAMPROW row = const_cast<JSAMPROW>(samples.data()) + size_t(y) * width * settings.components;
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::string file(reinterpret_cast<char*>(data), size);
    std::free(data);
    return file;
}

std::string MakeInkProfile()
{
    cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    cmsPipeline* inks_to_lab = cmsPipelineAlloc(nullptr, 4, 3);
    cmsStage* table = cmsStageAllocCLut16bit(nullptr, 2, 4, 3, nullptr);
    // Two grid points for each of four inks make 16 nodes. The sampler sees an ink as 0 or 0xFFFF,
    // ignores all but the first, and returns nonzero to go on.
    cmsStageSampleCLut16bit(
        table,
        [](const cmsUInt16Number inks[], cmsUInt16Number lab[], void*) {
            const int cyan = inks[0] > 0;
            lab[0] = cyan ? 0x8800 : 0xFF00; // lightness 53 or 100
            lab[1] = cyan ? 0xD000 : 0x8000; // 80 towards red
            lab[2] = cyan ? 0xC300 : 0x8000; // 67 towards yellow
            return 1;
        },
        nullptr, 0);
    cmsPipelineInsertStage(inks_to_lab, cmsAT_END, table);
    // The tag gets a copy, so the pipeline still has to be freed here; the table belongs to the
    // pipeline since its insertion.
    cmsWriteTag(profile, cmsSigAToB0Tag, inks_to_lab);
    cmsPipelineFree(inks_to_lab);
    cmsUInt32Number size = 0;
    // Without a buffer this call only reports the size needed.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string data(size, '\0');
    cmsSaveProfileToMem(profile, data.data(), &size);
    cmsCloseProfile(profile);
    return data;
}

namespace {

ColorMapObject* MakeColors(const std::vector<PaletteColor>& colors)
{
    if (colors.empty())
        return nullptr;
    // Color maps need a power of two entries: 10 colors take 4 bits, so 16 entries, of which the
    // last 6 stay black.
    ColorMapObject* map = GifMakeMapObject(1 << GifBitSize(static_cast<int>(colors.size())), nullptr);
    for (size_t i = 0; i < colors.size(); ++i)
        map->Colors[i] = {colors[i].red, colors[i].green, colors[i].blue};
    return map;
}

} // namespace

std::string MakeGif(int width, int height, const std::vector<PaletteColor>& colors, const std::vector<GifFrame>& frames)
{
    std::string file;
    int error = 0;
    GifFileType* gif = EGifOpen(
        &file,
        [](GifFileType* writer, const GifByteType* data, int size) {
            static_cast<std::string*>(writer->UserData)->append(reinterpret_cast<const char*>(data), size);
            return size;
        },
        &error);
    // Graphics control blocks belong to GIF89a, and the version goes out with the screen
    // descriptor, so it is chosen before that.
    EGifSetGifVersion(gif, true);
    ColorMapObject* global = MakeColors(colors);
    EGifPutScreenDesc(gif, width, height, 8, 0, global);
    for (const GifFrame& frame : frames) {
        if (frame.transparent >= 0) {
            GifByteType block[4];
            // Applies to the image that follows, so it has to precede the image descriptor.
            EGifGCBToExtension(std::vector<GraphicsControlBlock>{{0, false, 10, frame.transparent}}.data(), block);
            EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof block, block);
        }
        ColorMapObject* local = MakeColors(frame.colors);
        EGifPutImageDesc(gif, frame.left, frame.top, frame.width, frame.height, frame.interlaced, local);
        // One call takes the indexes of the whole frame in file order; those of an interlaced
        // frame must come already rearranged.
        EGifPutLine(gif, const_cast<GifPixelType*>(frame.indexes.data()), static_cast<int>(frame.indexes.size()));
        // The library keeps its own copy of a color map, and null, for a frame without colors, is
        // accepted.
        GifFreeMapObject(local);
    }
    GifFreeMapObject(global);
    // Writes the trailer and frees gif.
    EGifCloseFile(gif, &error);
    return file;
}
