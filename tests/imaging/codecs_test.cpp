/*
 * Hand-built byte strings and round trips hold the PNG, JPEG, TIFF and BMP codecs to exact pixels,
 * resolutions and error texts. Input is mostly built in memory, loaded by an image class and
 * compared as red, green, blue and, at 32 bits, alpha. Writers are checked by reading their files
 * back, partly through libtiff or as raw bytes, so that a mistake shared by reader and writer can
 * show.
 */
#include "imaging/codecs/icc_transform.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/codecs/image_png.h"
#include "imaging/codecs/tiff.h"
#include "imaging/fixtures.h"

#include <gtest/gtest.h>
#include <png.h>
#include <sys/resource.h>
#include <tiffio.h>

// ---- PNG ----

TEST(Png, BecomesRgbWithPremultipliedAlpha)
{
    CVX_ImagePng image;
    // The palette has an opaque, a half transparent and an invisible color. Reading multiplies by
    // alpha: 200 * 128 / 255 gives 100, and alpha 0 wipes out the 9, 9, 9.
    const auto transparency = [](void* png, void* info) {
        const png_color colors[] = {{255, 0, 0}, {0, 200, 100}, {9, 9, 9}};
        const png_byte alphas[] = {255, 128, 0};
        png_set_PLTE(static_cast<png_structp>(png), static_cast<png_infop>(info), colors, 3);
        png_set_tRNS(static_cast<png_structp>(png), static_cast<png_infop>(info), alphas, 3, nullptr);
    };
    ASSERT_TRUE(image.LoadFromMemory(MakePng(3, 1, 8, PNG_COLOR_TYPE_PALETTE, {0, 1, 2}, transparency)));
    EXPECT_EQ(image.bitsPerPixel, 32);
    EXPECT_EQ(Pixels(image), Bytes({255, 0, 0, 255, 0, 100, 50, 128, 0, 0, 0, 0}));

    // PNG stores 16-bit samples high byte first, and that byte alone survives: 0x12FF gives 0x12,
    // where rounding would give 0x13.
    ASSERT_TRUE(image.LoadFromMemory(MakePng(2, 1, 16, PNG_COLOR_TYPE_GRAY, {0x12, 0xFF, 0xFE, 0x01})));
    EXPECT_EQ(Pixels(image), Bytes({0x12, 0x12, 0x12, 0xFE, 0xFE, 0xFE}));

    ASSERT_TRUE(image.LoadFromMemory(MakePng(9, 1, 1, PNG_COLOR_TYPE_GRAY, {0b01000000, 0x80})));
    EXPECT_EQ(Pixel(image, 0, 0), Bytes({0, 0, 0}));
    EXPECT_EQ(Pixel(image, 1, 0), Bytes({255, 255, 255}));
    EXPECT_EQ(Pixel(image, 8, 0), Bytes({255, 255, 255}));

    const CVX_Image picture = MakePicture(13, 11, 24);
    ASSERT_TRUE(image.LoadFromMemory(MakePng(13, 11, 8, PNG_COLOR_TYPE_RGB, Pixels(picture), {}, true)));
    EXPECT_EQ(Pixels(image), Pixels(picture));
}

TEST(Png, CorrectsGammaAndReadsTheResolution)
{
    CVX_ImagePng image;
    const auto load = [&](double gamma, int dots, int unit) {
        return image.LoadFromMemory(MakePng(1, 1, 8, PNG_COLOR_TYPE_RGB, {128, 0, 255}, [=](void* png, void* info) {
            png_set_gAMA(static_cast<png_structp>(png), static_cast<png_infop>(info), gamma);
            png_set_pHYs(static_cast<png_structp>(png), static_cast<png_infop>(info), dots, dots, unit);
        }));
    };
    // 2835 dots per metre times 0.0254 is 72 dots per inch. With gamma 1.0 the sample becomes 255
    // * (128 / 255)^(1 / 2.2), about 186.
    ASSERT_TRUE(load(1.0, 2835, PNG_RESOLUTION_METER));
    EXPECT_NEAR(Pixel(image, 0, 0)[0], 186, 1); // linear light, shown on a screen with 2.2
    EXPECT_EQ(image.dpiX, 72);
    // A gamma of 1 / 2.2 already suits the screen, so 128 stays. Without a unit the 1 is no
    // resolution, and 72 is reported.
    ASSERT_TRUE(load(1 / 2.2, 1, PNG_RESOLUTION_UNKNOWN));
    EXPECT_EQ(Pixel(image, 0, 0)[0], 128);
    EXPECT_EQ(image.dpiY, 72);
}

TEST(Png, AllocatesNothingForWhatATextChunkClaims)
{
    // Linux gives ru_maxrss in kilobytes. It is the peak of the process and never falls, so memory
    // released again during the load still counts.
    const auto peak_megabytes = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss / 1024;
    };
    const long before = peak_megabytes();
    // The first 33 bytes are the 8-byte signature and the 25-byte IHDR chunk. The tEXt chunk after
    // them claims 0x7FFFFFFF bytes, the most PNG allows and about 2048 megabytes, but brings one.
    const std::string header = MakePng(1, 1, 8, PNG_COLOR_TYPE_GRAY, {7}).substr(0, 33);
    EXPECT_FALSE(CVX_ImagePng().LoadFromMemory(header + "\x7F\xFF\xFF\xFFtEXta"));
    EXPECT_LT(peak_megabytes(), before + 500);
}

// Alpha is set to 255 because reading multiplies color by alpha, and a translucent picture would
// not come back unchanged. Pictures without alpha skip the loop.
static CVX_Image MakeOpaquePicture(int width, int height, int bits)
{
    CVX_Image picture = MakePicture(width, height, bits);
    for (size_t i = 3; bits == 32 && i < picture.pixels.size(); i += 4)
        picture.pixels[i] = 255;
    return picture;
}

TEST(Png, WritesWhatItReads)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.png"));
    CVX_ImagePng read;
    for (const int bits : {24, 32}) {
        CVX_Image image = MakeOpaquePicture(17, 9, bits);
        image.dpiX = image.dpiY = 300;
        ASSERT_TRUE(read.LoadFromMemory(image.EncodePng().value_or("")));
        EXPECT_EQ(Pixels(read), Pixels(image));
        EXPECT_EQ(read.dpiX, 300);
        ASSERT_TRUE(WritePngFile(image, path));
        ASSERT_TRUE(read.LoadFile(path));
        EXPECT_EQ(Pixels(read), Pixels(image));
        EXPECT_EQ(read.dpiX, 72);
    }
    EXPECT_FALSE(read.LoadResource(PictureId{4711}));
    EXPECT_FALSE(MakePicture(2, 2, 8).EncodePng());
    ASSERT_TRUE(WritePngFile(MakePicture(2, 1, 8), path));
    ASSERT_TRUE(read.LoadFile(path));
    EXPECT_EQ(Pixels(read), Bytes({0, 0, 0, 7, 7, 7}));

    // SaveFile takes these rows blue first while the reader gives red first, so 1, 2, 3 comes back
    // as 3, 2, 1.
    const Bytes blue_first = {1, 2, 3, 4, 5, 6};
    ASSERT_TRUE(CVX_ImagePng::SaveFile({2, 1, 24, blue_first.data(), 96, 96, {}}, path));
    ASSERT_TRUE(read.LoadFile(path));
    EXPECT_EQ(Pixels(read), Bytes({3, 2, 1, 6, 5, 4}));
    EXPECT_EQ(read.dpiX, 96);
    const PaletteColor colors[] = {{1, 2, 3}, {4, 5, 6}};
    ASSERT_TRUE(CVX_ImagePng::SaveFile({2, 1, 8, Bytes{1, 0}.data(), 72, 72, colors}, path));
    ASSERT_TRUE(read.LoadFile(path));
    EXPECT_EQ(Pixels(read), Bytes({4, 5, 6, 1, 2, 3}));
}

TEST(Png, PacksPhotographsInBandsThatAreOneFile)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.png"));
    CVX_ImagePng read;
    for (const int bits : {24, 32}) {
        CVX_Image image = MakeOpaquePicture(1301, 1501, bits);
        ASSERT_TRUE(read.LoadFromMemory(image.EncodePng(1).value_or("")));
        EXPECT_TRUE(std::ranges::equal(read.pixels, image.pixels));
        // Red and blue trade places for SaveFile and are put back for the comparison. Stepping
        // through the whole buffer by pixel size relies on rows without padding, here 1301 * 3 =
        // 3903 bytes.
        for (size_t i = 0; i < image.pixels.size(); i += bits / 8)
            std::swap(image.pixels[i], image.pixels[i + 2]);
        ASSERT_TRUE(CVX_ImagePng::SaveFile({image.width, image.height, bits, image.pixels.data(), 96, 96, {}}, path));
        for (size_t i = 0; i < image.pixels.size(); i += bits / 8)
            std::swap(image.pixels[i], image.pixels[i + 2]);
        ASSERT_TRUE(read.LoadFile(path));
        EXPECT_TRUE(std::ranges::equal(read.pixels, image.pixels));
        EXPECT_EQ(read.dpiX, 96);
    }
}

// ---- JPEG ----

TEST(Jpeg, ConvertsGrayAndInks)
{
    CVX_ImageJpg image;
    ASSERT_TRUE(LoadJpegFromMemory(image, MakeJpeg(8, 8, Bytes(64, 90), {.components = 1})));
    EXPECT_EQ(image.bitsPerPixel, 24);
    EXPECT_EQ(Pixel(image, 7, 7), Bytes({90, 90, 90}));

    // One set of inks fills the whole 8 by 8 block. A flat block has no detail to lose in
    // compression, so colors can be compared exactly.
    const auto inks = [](Bytes ink) {
        Bytes samples;
        for (int i = 0; i < 64; ++i)
            samples.insert(samples.end(), ink.begin(), ink.end());
        return samples;
    };
    ASSERT_TRUE(LoadJpegFromMemory(image, MakeJpeg(8, 8, inks({255, 255, 255, 255}), {.components = 4})));
    EXPECT_EQ(Pixel(image, 3, 3), Bytes({255, 255, 255, 255}));
    // Without the Adobe marker 0 is no ink. Ink and black are both taken from 255: red 255 - 200 -
    // 100 stops at 0, green 255 - 0 - 100 is 155.
    ASSERT_TRUE(
        LoadJpegFromMemory(image, MakeJpeg(8, 8, inks({200, 0, 0, 100}), {.components = 4, .adobe_marker = false})));
    EXPECT_EQ(Pixel(image, 3, 3), Bytes({0, 155, 155, 255}));

    // Cyan, which the file's own profile prints as red.
    ASSERT_TRUE(LoadJpegFromMemory(
        image, MakeJpeg(8, 8, inks({0, 255, 255, 255}), {.components = 4, .profile = MakeInkProfile()})));
    const Bytes red = Pixel(image, 3, 3);
    EXPECT_GT(red[0], 240);
    EXPECT_LT(red[1], 40);
    EXPECT_LT(red[2], 40);
    // An unreadable profile does not fail the load; the plain conversion steps in and cyan stays
    // cyan.
    ASSERT_TRUE(LoadJpegFromMemory(
        image, MakeJpeg(8, 8, inks({0, 255, 255, 255}), {.components = 4, .profile = "not a profile at all"})));
    EXPECT_EQ(Pixel(image, 3, 3), Bytes({0, 255, 255, 255}));
}

TEST(Jpeg, ReportsTheErrorOfForeignData)
{
    CVX_ImageJpg image;
    // The picture loaded beforehand shows that a failed load leaves the image alone: its width is
    // still 2.
    image.CopyFrom(MakePicture(2, 2, 24));
    EXPECT_FALSE(LoadJpegFromMemory(image, "no picture"));
    EXPECT_NE(image.errorCode, 0);
    EXPECT_EQ(image.width, 2);
    EXPECT_FALSE(LoadJpegFromMemory(image, ""));
    EXPECT_FALSE(image.Load(CVX_FilePath(L"")));
}

TEST(Jpeg, WritesPicturesAndScans)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.jpg"));
    CVX_Image plain;
    plain.Allocate(16, 16, 32);
    for (uint8_t* pixel = plain.pixels.begin(); pixel != plain.pixels.end(); pixel += 4)
        std::copy_n(Bytes{200, 60, 10, 0}.data(), 4, pixel);
    ASSERT_TRUE(WriteJpegFile(plain, path, {100, 72, 96}));
    const std::string file = *ReadWholeFile(path.GetPath());
    // Byte 13 of a JFIF file is the unit, 1 for inches. The two densities follow with the high
    // byte first, so 0x0048 is 72 and 0x0060 is 96.
    EXPECT_EQ(file.substr(13, 5), std::string("\1\0\x48\0\x60", 5)); // dots per inch, 72 and 96
    CVX_ImageJpg read;
    ASSERT_TRUE(read.Load(path));
    EXPECT_NEAR(Pixel(read, 9, 9)[0], 200, 3);
    EXPECT_NEAR(Pixel(read, 9, 9)[2], 10, 3);
    EXPECT_FALSE(plain.EncodeJpeg());
    EXPECT_TRUE(MakePicture(5, 5, 24).EncodeJpeg());
}

TEST(Colors, GoThroughProfilesOrPlainConversions)
{
    const struct {
        Bytes inks, color;
    } cases[] = {{{0, 0, 0, 0}, {255, 255, 255}}, {{0, 0, 0, 255}, {0, 0, 0}}, {{200, 0, 0, 100}, {0, 155, 155}}};
    CVX_IccTransform transform;
    ASSERT_TRUE(transform.CreateColorTransform("", ColorSource::Cmyk));
    for (const auto& [inks, color] : cases) {
        Bytes converted(3);
        transform.Convert(inks.data(), converted.data(), 1);
        EXPECT_EQ(converted, color);
    }
    EXPECT_FALSE(transform.CreateColorTransform("", ColorSource::Rgb));
    EXPECT_FALSE(transform.CreateColorTransform(MakeInkProfile(), ColorSource::Gray));
}

// ---- TIFF ----

TEST(Tiff, WritesWithResolutionAndAlpha)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.tif"));
    for (const int bits : {24, 32}) {
        const CVX_Image image = MakePicture(5, 4, bits);
        ASSERT_TRUE(WriteTiffFile(image, 300, path));
        TIFF* tiff = TIFFOpen(NativePath(path.GetPath()).c_str(), "r");
        ASSERT_TRUE(tiff);
        float resolution = 0;
        // TIFFGetField leaves a variable alone when the tag is missing, so the starting values are
        // what such a file means: highest bit first and no extra samples.
        uint16_t unit = 0, order = FILLORDER_MSB2LSB, count = 0, *extra = nullptr;
        TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &resolution);
        TIFFGetField(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
        TIFFGetField(tiff, TIFFTAG_FILLORDER, &order);
        TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &count, &extra);
        EXPECT_EQ(resolution, 300);
        EXPECT_EQ(unit, RESUNIT_INCH);
        EXPECT_EQ(order, FILLORDER_MSB2LSB); // the only one that all programs read
        EXPECT_EQ(count, bits == 32 ? 1 : 0);
        // TIFFReadScanline takes no buffer size, so the row must hold a full scanline: 15 bytes at
        // 24 bits, 20 at 32.
        Bytes row(image.Stride());
        TIFFReadScanline(tiff, row.data(), 3, 0);
        EXPECT_EQ(row, Bytes(image.Row(3), image.Row(3) + image.Stride()));
        TIFFClose(tiff);
    }
}

// ---- BMP ----

TEST(Bmp, WritesColorsAndBlackAndWhite)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.bmp"));
    const CVX_Image image = MakePicture(3, 2, 24);
    ASSERT_TRUE(WriteBmp24(image, path));
    const std::string written = *ReadWholeFile(path.GetPath());
    // BMP rows are padded to a multiple of 4, so three pixels of 9 bytes fill 12. The total of 78
    // fits in the lowest byte of the size field at offset 2.
    EXPECT_EQ(written.size(), 54u + 2 * 12);
    EXPECT_EQ(written[2], 54 + 2 * 12);
    CVX_ImageBmp read;
    ASSERT_TRUE(read.Load(path));
    EXPECT_EQ(Pixels(read), Pixels(image));

    CVX_Image gray;
    gray.Allocate(10, 1, 8);
    // The cut lies between 179, which turns black, and 180, which turns white. White pixels 1 and
    // 9 set the second-highest bit of their bytes, 0x40, and two zero bytes pad the row.
    std::fill(gray.pixels.begin(), gray.pixels.end(), uint8_t(179));
    gray.pixels[1] = gray.pixels[9] = 180;
    const std::string file = EncodeBmp1Bit(gray);
    // 0x3E is 62, the 54 bytes of headers plus two palette entries of 4. Black comes first, so a
    // set bit means white.
    EXPECT_EQ(file.substr(10, 4), std::string("\x3E\0\0\0", 4));
    EXPECT_EQ(file.substr(54), std::string("\0\0\0\0\xFF\xFF\xFF\xFF\x40\x40\0\0", 12));
}

namespace {

// Puts a 14-byte file header and an info header of header_size bytes before the caller's table and
// rows. The caller must keep pixels_at in step: 14 + 40 is 54, and two colors make it 62.
// Compression, at offset 30, stays 0.
std::string MakeBmp(int width, int height, int bits, uint32_t colors_used, std::string_view table_and_rows,
                    uint32_t pixels_at = 54, uint32_t header_size = 40)
{
    std::string file = "BM" + std::string(12 + header_size, '\0');
    const auto put = [&](size_t position, uint32_t value) { std::memcpy(file.data() + position, &value, 4); };
    put(10, pixels_at);
    put(14, header_size);
    put(18, width);
    put(22, height);
    // Two 16-bit fields go out in one write, 1 plane in the low half and the bits per pixel in the
    // high half.
    put(26, 1 | bits << 16);
    put(38, 3780);
    put(42, 3780);
    put(46, colors_used);
    return file.append(table_and_rows);
}

} // namespace

TEST(Bmp, ReadsEveryCommonLayout)
{
    TemporaryFolder folder;
    CVX_ImageBmp image;
    // Clearing first keeps a stale picture from passing for a new one. A failed load gives an
    // empty list, as the cut-off file below expects.
    const auto load = [&](const std::string& file) {
        image.Clear();
        return image.Load(Store(folder, L"a.bmp", file)) ? Pixels(image) : Bytes();
    };
    // Table entries are blue, green, red and a filler byte, so index 1 reads as 6, 5, 4.
    const std::string two_colors("\1\2\3\0\4\5\6\0", 8);
    EXPECT_EQ(load(MakeBmp(2, 1, 8, 2, two_colors + std::string("\1\0\0\0", 4), 62)), Bytes({6, 5, 4, 3, 2, 1}));
    EXPECT_EQ(image.dpiX, 96);
    EXPECT_EQ(load(MakeBmp(2, 1, 8, 0, std::string("\1\7\0\0", 4))), Bytes({1, 1, 1, 7, 7, 7})); // gray levels
    EXPECT_EQ(load(MakeBmp(1, 1, 8, 0, two_colors + std::string(1016, '\0') + std::string("\1\0\0\0", 4), 1078)),
              Bytes({6, 5, 4})); // a full table
    EXPECT_EQ(load(MakeBmp(1, 2, 32, 0, "BGRxbgrx")), Bytes({'r', 'g', 'b', 'R', 'G', 'B'}));
    EXPECT_EQ(load(MakeBmp(1, -2, 32, 0, "BGRxbgrx")), Bytes({'R', 'G', 'B', 'r', 'g', 'b'}));
    EXPECT_EQ(load(MakeBmp(1, 1, 24, 0, "BGR.", 138, 124)), Bytes({'R', 'G', 'B'}));              // a longer header
    EXPECT_EQ(load(MakeBmp(1, 1, 8, 1, std::string("BGR\0\x9\0\0\0", 8), 58)), Bytes({0, 0, 0})); // no such color

    using namespace std::string_literals;
    const auto compressed = [](char compression, std::string file) { return file.replace(30, 1, 1, compression); };
    const Bytes second_first_first = {6, 5, 4, 3, 2, 1, 3, 2, 1};
    EXPECT_EQ(load(MakeBmp(3, 1, 1, 0, two_colors + "\x80\0\0\0"s, 62)), second_first_first);
    EXPECT_EQ(load(MakeBmp(3, 1, 4, 2, two_colors + "\x10\0\0\0"s, 62)), second_first_first);
    // Pairs of count and index: one pixel of 1, two of 0, then 0, 1 ends the bitmap. In the next
    // file 0, 3 announces three literal indexes, padded to an even length. With 4 bits a run
    // alternates between the halves of its byte, so 2, 0x10 gives 1, 0.
    EXPECT_EQ(load(compressed(1, MakeBmp(3, 1, 8, 2, two_colors + "\1\1\2\0\0\1"s, 62))), second_first_first);
    EXPECT_EQ(load(compressed(1, MakeBmp(3, 1, 8, 2, two_colors + "\0\3\1\0\0\0\0\0"s, 62))), second_first_first);
    EXPECT_EQ(load(compressed(2, MakeBmp(3, 1, 4, 2, two_colors + "\2\x10\1\0\0\1"s, 62))), second_first_first);
    EXPECT_EQ(load(compressed(1, MakeBmp(3, 1, 8, 2, two_colors + "\1\1"s, 62))), Bytes()); // cut off
    // The pixel is 0x401F with five bits per channel: red 16, green 0, blue 31. Red becomes 16 *
    // 255 / 31, rounded to 132.
    EXPECT_EQ(load(MakeBmp(1, 1, 16, 0, "\x1F\x40\0\0"s)), Bytes({132, 0, 255}));
    // Three masks of 4 bytes move the pixels to 66. Red is 0xFF000000, green 0x00000FF0 and blue
    // 0x00FF0000, so 0x09070320 yields 0x09, 0x32 and 0x07.
    EXPECT_EQ(load(compressed(3, MakeBmp(1, 1, 32, 0, "\0\0\0\xFF\xF0\x0F\0\0\0\0\xFF\0\x20\x03\x07\x09"s, 66))),
              Bytes({9, 0x32, 7}));

    const auto with_opacity = [&](const std::string& rows) {
        const std::string masks = "\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0\0\0\0\xFF"s;
        return compressed(3, MakeBmp(2, 1, 32, 0, rows, 70, 56)).replace(54, masks.size(), masks);
    };
    // Opacity 0x33 is 51 / 255 = 0.2, so white contributes 204 and green adds 100 * 0.2 = 20.
    EXPECT_EQ(load(with_opacity("\0\0\0\0\0\x64\0\x33"s)), Bytes({255, 255, 255, 204, 224, 204})) << "on white";
    // When opacity is zero in the whole picture it is ignored; blending would leave plain white.
    EXPECT_EQ(load(with_opacity("\0\0\0\0\1\2\3\0"s)), Bytes({0, 0, 0, 3, 2, 1})) << "none is set";
}

TEST(Bmp, SaysWhatIsWrong)
{
    TemporaryFolder folder;
    const std::string fatal = "\nBMP_READ: Fatal error!\n";
    // The magic number counts the first letter as the high byte: 'B' * 256 + 'M' is 16973. With 50
    // zeros "BM" is two bytes short of both headers. Rows of two 24-bit pixels take 6 bytes and 2
    // of padding, so "BGRBGR..BGRB" lacks the last green, while a missing padding byte is merely a
    // warning.
    const struct {
        std::string file;
        bool loads;
        std::string text;
    } cases[] = {
        {"MB" + std::string(60, '\0'), false,
         fatal + "  The file's internal magic number is not \"BM\".\n  with the numeric value 16973\n\n"
                 "  Instead, it is \"MB\".\n  with the numeric value 19778\n\n"
                 "  (Perhaps you need to reverse the byte swapping option!)\n"},
        {"BM", false, fatal + "  BMP_HEADER1_READ failed.\n"},
        {"BM" + std::string(50, '\0'), false, fatal + "  BMP_HEADER2_READ failed.\n"},
        {MakeBmp(1, 1, 5, 0, "...."), false, fatal + "  Unrecognized value of BITSPERPIXEL = 5\n"},
        {MakeBmp(1, 1, 8, 4'000'000'000, "BGRABG"), false,
         "\nBMP_PALETTE_READ: Fatal error!\n  Failed reading R for palette color 1.\n" + fatal +
             "  BMP_PALETTE_READ failed.\n"},
        {MakeBmp(2, 2, 24, 0, "BGRBGR..BGRB"), false,
         "\nBMP_24_DATA_READ: Fatal error!\n  Failed reading G for pixel (1,1).\n" + fatal +
             "  BMP_24_DATA_READ failed.\n"},
        {MakeBmp(2, 2, 24, 0, "BGRBGR."), true,
         "\nBMP_24_DATA_READ - Warning!\n  Failed while reading padding character 1\n  of total 2 characters\n"
         "  at the end of line 0\n\n  This is a minor error.\n"},
    };
    for (const auto& [file, loads, text] : cases) {
        const CVX_FilePath path = Store(folder, L"a.bmp", file);
        CVX_ImageBmp image;
        // Messages go to standard output. The capture ends before the result of Load is checked,
        // so that failure reports are not swallowed with them.
        testing::internal::CaptureStdout();
        const bool loaded = image.Load(path);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), text);
        EXPECT_EQ(loaded, loads) << text;
        if (loads) { // the upper row is missing
            EXPECT_EQ(Pixels(image), Bytes({255, 255, 255, 255, 255, 255, 'R', 'G', 'B', 'R', 'G', 'B'}));
        }
    }
}

TEST(Bmp, SavesClipboardBitmaps)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"cb0.bmp"));
    const std::string file = MakeBmp(1, 1, 8, 2, std::string("\1\2\3\0\4\5\6\0\1\0\0\0", 12), 62);
    // A clipboard bitmap lacks the 14-byte file header, so the writer must work out the pixel
    // offset itself: 14 + 40 + 2 * 4 = 62.
    ASSERT_TRUE(WriteDibAsBmp(std::string_view(file).substr(14), path)); // its image size says 0
    CVX_ImageBmp image;
    ASSERT_TRUE(image.Load(path));
    EXPECT_EQ(Pixels(image), Bytes({6, 5, 4}));
    EXPECT_FALSE(WriteDibAsBmp(MakeBmp(30'000, 30'000, 24, 0, "").substr(14), path));
}

// ---- All writers ----

TEST(Codecs, KeepTheOldFileWhenTheDiskIsFull)
{
    TemporaryFolder folder;
    const CVX_FilePath path = Store(folder, L"old", "precious");
    const CVX_Image image = MakePicture(200, 200, 24);
    {
        FullDisk full(2000);
        EXPECT_FALSE(WritePngFile(image, path));
        EXPECT_FALSE(WriteJpegFile(image, path));
        EXPECT_FALSE(WriteTiffFile(image, 72, path));
        EXPECT_FALSE(WriteBmp24(image, path));
    }
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "precious");
    // A single entry means that the failed writers left no partial file beside the old one.
    EXPECT_EQ(folder.Count(), 1);
    for (const auto& write : {WritePngFile, WriteBmp24})
        EXPECT_FALSE(write(image, CVX_FilePath()));
}
