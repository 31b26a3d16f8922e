/*
 * Writes picture files with known content and reads them back through the importers. Most tests go
 * through the fixture, which registers the importers before each test and deletes the registry
 * afterwards; its Open stores the bytes, lets the registry pick a reader and returns null if no
 * reader fits or the file is refused. A few tests create an importer themselves to set its limits
 * or to choose the reader. Besides pixels, the tests cover resolution, orientation, reduced sizes
 * and files that are cut off or damaged.
 */
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/tiff.h"
#include "imaging/fixtures.h"
#include "imaging/readers/media_importer_registry.h"

#include <gtest/gtest.h>
#include <png.h>
#include <tiffio.h>

namespace {

// Two rationals, lowest byte first, as a camera without JFIF header writes them.
std::string MakeExif(uint32_t x, uint32_t y)
{
    // The length is given because the text contains zeros. After the six bytes of the Exif mark
    // come the byte order, the offset 8 of the directory and its count of 2 entries.
    std::string exif("Exif\0\0II\x2A\0\x08\0\0\0\x02\0", 16);
    const auto put = [&](uint32_t value) { exif.append(reinterpret_cast<const char*>(&value), 4); };
    // Offsets count from behind the Exif mark: 8 bytes of header, 2 of count, 24 of entries and 4
    // for the next directory put the first rational at 38, the second at 46.
    const uint32_t rational = 5, values_at = 8 + 2 + 2 * 12 + 4;
    for (const uint32_t entry : {0u, 1u}) {
        // Tag 282 or 283, horizontal or vertical resolution, in the low half and the type in the
        // high half. Written lowest byte first, they come out as two 16-bit fields.
        put((282 + entry) | rational << 16);
        put(1);
        put(values_at + 8 * entry);
    }
    // No further directory follows.
    put(0);
    for (const uint32_t value : {x, y}) {
        // 240 is stored as 2400 / 10, so a reader has to divide.
        put(value * 10);
        put(10);
    }
    return exif;
}

// The picture must have 24 bits, as three samples a pixel are written. Strips are compressed and
// tiles are not, so both ways of decoding get used.
void MakeTiff(const CVX_FilePath& path, const CVX_Image& image, bool tiled, int unit, float resolution,
              int orientation = ORIENTATION_TOPLEFT)
{
    TIFF* tiff = TIFFOpen(NativePath(path.GetPath()).c_str(), "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.height);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, tiled ? COMPRESSION_NONE : COMPRESSION_LZW);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, unit);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, resolution);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, resolution);
    // Numbers outside 1 to 8 leave the tag out, which lets a test cover files without orientation.
    if (orientation > 0 && orientation < 9)
        TIFFSetField(tiff, TIFFTAG_ORIENTATION, orientation);
    if (!tiled) {
        // The last strip may be shorter: 37 rows make seven strips of 5 and one of 2.
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 5);
        for (int y = 0; y < image.height; ++y)
            TIFFWriteScanline(tiff, const_cast<uint8_t*>(image.Row(y)), y, 0);
    } else {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, 16);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, 16);
        for (int top = 0; top < image.height; top += 16)
            for (int left = 0; left < image.width; left += 16) {
                // Tiles have their full size in the file even at the edges. For 40 columns the
                // third tile holds 8 columns of picture, and the rest stays 0.
                Bytes tile(16 * 16 * 3);
                for (int y = 0; y < std::min(16, image.height - top); ++y)
                    std::copy_n(image.Row(top + y) + 3 * left, 3 * std::min(16, image.width - left), &tile[y * 48]);
                TIFFWriteTile(tiff, tile.data(), left, top, 0, 0);
            }
    }
    // Writes what is still pending and the directory; the file cannot be read before.
    TIFFClose(tiff);
}

class Readers : public testing::Test {
protected:
    // The file through its reader, found as the program finds it.
    std::unique_ptr<CVX_MediaImporter> Open(const CVX_FilePath& path)
    {
        std::unique_ptr<CVX_MediaImporter> reader = CVX_MediaImporterRegistry::Get()->CreateImporterFor(path);
        // A reader that was found but cannot open the file counts as none.
        return reader && reader->Open(path) ? std::move(reader) : nullptr;
    }
    std::unique_ptr<CVX_MediaImporter> Open(std::wstring_view name, std::string_view bytes)
    {
        return Open(Store(folder_, name, bytes));
    }
    // The registry is shared by the whole process, so each test sets it up and takes it down
    // again.
    void SetUp() override { RegisterMediaImporters(); }
    void TearDown() override { CVX_MediaImporterRegistry::DeleteAll(); }

    TemporaryFolder folder_;
};

} // namespace

TEST_F(Readers, AreFoundByExtensionAndContent)
{
    // SetUp has made the registry, and a second one is refused.
    EXPECT_EQ(CVX_MediaImporterRegistry::Create(), nullptr);
    const std::string png = MakePng(1, 1, 8, PNG_COLOR_TYPE_RGB, {1, 2, 3}), jpeg = MakeJpeg(8, 8, Bytes(192, 7));
    // The content decides over the extension: a PNG named .jpg is read as PNG, and a file without
    // extension is recognized too.
    const struct {
        const wchar_t* name;
        const std::string& bytes;
        const wchar_t* format;
    } cases[] = {{L"a.PNG", png, L"PNG"},   {L"a.jpg", png, L"PNG"},   {L"a", png, L"PNG"},
                 {L"a.JPG", jpeg, L"Jpeg"}, {L"a.jpe", jpeg, L"Jpeg"}, {L"a.gif", jpeg, L"Jpeg"}};
    for (const auto& [name, bytes, format] : cases) {
        const auto reader = Open(name, bytes);
        MediaInfo info;
        ASSERT_TRUE(reader && reader->GetInfo(info));
        EXPECT_EQ(info.format, format);
    }
    const CVX_MediaImporterRegistry* registry = CVX_MediaImporterRegistry::Get();
    for (const wchar_t* name : {L"a.png", L"a.bmp", L"a.txt"})
        EXPECT_FALSE(registry->CreateImporterFor(Store(folder_, name, "no picture")));
    // The right first two bytes, but too short for a BMP header.
    EXPECT_FALSE(registry->CreateImporterFor(Store(folder_, L"short.bmp", "BM12345")));
    EXPECT_FALSE(registry->CreateImporterFor(CVX_FilePath(folder_.Path(L"missing.png"))));
}

TEST_F(Readers, KeepPngColorsStraight)
{
    CVX_Image image;
    const Bytes samples = {10, 20, 30, 0, 200, 100, 50, 128};
    ASSERT_TRUE(Open(L"a.png", MakePng(2, 1, 8, PNG_COLOR_TYPE_RGB_ALPHA, samples))->ReadImage(image, 32));
    // Half-transparent colors come back as stored, not multiplied by alpha. Where nothing is
    // visible the color is replaced by white.
    EXPECT_EQ(Pixels(image), Bytes({255, 255, 255, 0, 200, 100, 50, 128}));
    EXPECT_TRUE(image.GetFlag());

    // The background color is for viewers that show no transparency.
    const auto background = [](void* png, void* info) {
        // The same color as the first pixel, which must stay opaque all the same. The fields are
        // index, red, green, blue and gray.
        const png_color_16 color = {0, 1, 2, 3, 0};
        png_set_bKGD(static_cast<png_structp>(png), static_cast<png_infop>(info), &color);
    };
    ASSERT_TRUE(
        Open(L"a.png", MakePng(2, 1, 8, PNG_COLOR_TYPE_RGB, {1, 2, 3, 1, 2, 4}, background))->ReadImage(image, 32));
    EXPECT_EQ(Pixels(image), Bytes({1, 2, 3, 255, 1, 2, 4, 255}));
    EXPECT_FALSE(image.GetFlag());

    ASSERT_TRUE(Open(L"a.png", MakePng(1, 1, 8, PNG_COLOR_TYPE_RGB, {1, 2, 3}))->ReadImage(image, 32));
    EXPECT_EQ(Pixels(image), Bytes({1, 2, 3, 255}));
    EXPECT_FALSE(image.GetFlag());
}

TEST_F(Readers, ReadTheResolutionOfJpegFiles)
{
    const struct {
        JpegSettings settings;
        // Unit 1 counts per inch, and unit 2 per centimeter: 118 * 2.54 = 299.7, rounded to 300.
        // Unit 0 gives only a ratio, so the resolution is unknown and 72 is reported.
        bool known;
        SIZE resolution;
    } cases[] = {
        {{.density_unit = 1, .density_x = 300, .density_y = 150}, true, {300, 150}},
        {{.density_unit = 2, .density_x = 118, .density_y = 118}, true, {300, 300}},
        {{}, false, {72, 72}},
        {{.exif = MakeExif(240, 180)}, true, {240, 180}},
        {{.exif = std::string("Exif\0\0II\x2A\0\x08\0\0\0\0\0\0\0\0\0", 20)}, false, {72, 72}}, // nothing in it
    };
    for (const auto& [settings, known, resolution] : cases) {
        const auto reader = Open(L"a.jpg", MakeJpeg(8, 8, Bytes(192, 7), settings));
        ASSERT_TRUE(reader);
        SIZE found;
        EXPECT_EQ(reader->GetResolution(found.cx, found.cy), known);
        EXPECT_EQ(found, resolution) << found.cx;
    }
}

TEST_F(Readers, TurnPhotographsTheWayTheCameraWasHeld)
{
    // Four fields of 16 x 8, ever brighter: 0 1 above 2 3
    Bytes samples;
    for (int i = 0; i < 32 * 16; ++i)
        samples.insert(samples.end(), 3, static_cast<uint8_t>(80 * (i % 32 / 16 + i / 256 * 2)));
    // Indexed by the orientation number, each text names the fields at top left, top right, bottom
    // left and bottom right once the picture is upright. For 6, a quarter turn clockwise, the
    // lower left field 2 comes to the top left: 2031. The numbers 0 and 9 mean nothing and must
    // change nothing.
    const std::string corners[] = {"0123", "0123", "1032", "3210", "2301", "0213", "2031", "3120", "1302", "0123"};
    for (char number = 0; number < 10; ++number) {
        // A directory with one entry: tag 0x0112, type 3 for a 16-bit number, count 1.
        std::string exif("Exif\0\0II\x2A\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0", 24);
        // The number takes the first byte of its four-byte value field; the other three and the
        // empty link to a next directory make seven zeros.
        exif += number + std::string(7, 0);
        const auto expect_upright = [&](CVX_MediaImporter& reader) {
            CVX_Image image;
            ASSERT_TRUE(reader.ReadImage(image, 24));
            // The orientations 5 to 8 swap width and height.
            EXPECT_EQ(image.width, number >= 5 && number <= 8 ? 16 : 32);
            std::string found;
            for (const int y : {0, image.height - 1}) {
                for (const int x : {0, image.width - 1})
                    found += static_cast<char>('0' + (image.Row(y)[3 * x] + 40) / 80);
            }
            EXPECT_EQ(found, corners[int(number)]);
        };
        expect_upright(*Open(L"a.jpg", MakeJpeg(32, 16, samples, {.exif = exif})));
        const auto add_exif = [&](void* png, void* info) {
            // A PNG chunk holds the Exif data without its six-byte mark.
            png_set_eXIf_1(static_cast<png_structp>(png), static_cast<png_infop>(info),
                           static_cast<png_uint_32>(exif.size() - 6), reinterpret_cast<png_bytep>(exif.data() + 6));
        };
        expect_upright(*Open(L"a.png", MakePng(32, 16, 8, PNG_COLOR_TYPE_RGB, samples, add_exif)));
        CVX_Image stored;
        stored.Allocate(32, 16, 24);
        std::ranges::copy(samples, stored.pixels.begin());
        const CVX_FilePath tiff(folder_.Path(L"a.tif"));
        // For 0 and 9 the file gets no orientation tag at all.
        MakeTiff(tiff, stored, false, RESUNIT_INCH, 72, number);
        CVX_MediaImporterTiff reader;
        ASSERT_TRUE(reader.Open(tiff));
        expect_upright(reader);
    }
}

TEST_F(Readers, ConvertInksOfJpegFilesAndHandThePixelsOver)
{
    // Four components for 64 pixels make 256 bytes. With the Adobe marker inks are stored
    // inverted, so 255 means no ink and the paper stays white.
    const auto reader = Open(L"a.jpg", MakeJpeg(8, 8, Bytes(256, 255), {.components = 4}));
    CVX_Image image;
    ASSERT_TRUE(reader && reader->TakePixels(image));
    EXPECT_EQ(image.bitsPerPixel, 24);
    EXPECT_EQ(Pixel(image, 7, 7), Bytes({255, 255, 255}));
    // The first call has moved the pixels out, so there is nothing left to take.
    EXPECT_FALSE(reader->TakePixels(image));
}

TEST_F(Readers, ReadTiffFilesInStripsAndTiles)
{
    // Neither side is a multiple of 5 or 16 at once: 37 rows leave a short last strip, and both
    // sides leave tiles that are only partly filled.
    const CVX_Image picture = MakePicture(40, 37, 24);
    const CVX_FilePath path(folder_.Path(L"a.tif"));
    for (const bool tiled : {false, true}) {
        MakeTiff(path, picture, tiled, tiled ? RESUNIT_CENTIMETER : RESUNIT_INCH, 300.5f);
        const auto reader = Open(path);
        CVX_Image image;
        ASSERT_TRUE(reader && reader->ReadImage(image, 24));
        EXPECT_EQ(Pixels(image), Pixels(picture));
        // The fraction of 300.5 is dropped. A resolution per centimeter counts as unknown here:
        // the picture gets 72, and GetResolution returns false and leaves y at 2.
        EXPECT_EQ(image.dpiX, tiled ? 72 : 300);
        int x = 1, y = 2;
        EXPECT_EQ(reader->GetResolution(x, y), !tiled);
        EXPECT_EQ(y, tiled ? 2 : 300);
    }

    CVX_Image see_through = MakePicture(2, 1, 32), image;
    const Bytes pixels = {200, 100, 50, 128, 1, 2, 3, 255};
    std::copy(pixels.begin(), pixels.end(), see_through.pixels.begin());
    ASSERT_TRUE(WriteTiffFile(see_through, 72, path));
    ASSERT_TRUE(Open(path)->ReadImage(image, 32));
    for (size_t i = 0; i < pixels.size(); ++i)
        EXPECT_NEAR(image.pixels[i], pixels[i], 2);
}

TEST_F(Readers, KeepTheGrayOfTiffFilesWithAlpha)
{
    const CVX_FilePath path(folder_.Path(L"a.tif"));
    TIFF* tiff = TIFFOpen(NativePath(path.GetPath()).c_str(), "w");
    for (const auto& [tag, value] : {std::pair(TIFFTAG_IMAGEWIDTH, 1),
                                     {TIFFTAG_IMAGELENGTH, 1},
                                     {TIFFTAG_SAMPLESPERPIXEL, 2},
                                     {TIFFTAG_BITSPERSAMPLE, 8},
                                     {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK},
                                     {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}})
        TIFFSetField(tiff, tag, value);
    // The second sample is plain alpha that has not been multiplied into the gray.
    const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
    // This tag takes a count and a pointer, so it cannot go through the loop above.
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    uint8_t pixel[] = {100, 128};
    TIFFWriteScanline(tiff, pixel, 0, 0);
    TIFFClose(tiff);
    CVX_Image image;
    ASSERT_TRUE(Open(path)->TakeImage(image));
    // The gray fills all three colors and stays 100; multiplied by alpha it would be 50.
    EXPECT_EQ(Pixels(image), Bytes({100, 100, 100, 128}));
}

TEST_F(Readers, ComposeTheFramesOfGifFiles)
{
    const std::vector<PaletteColor> colors = {{10, 0, 0}, {20, 0, 0}, {30, 0, 0}, {40, 0, 0}};
    CVX_Image image;
    const auto reader =
        Open(L"a.gif", MakeGif(3, 2, colors,
                               {{0, 0, 3, 2, {1, 1, 1, 2, 2, 2}, {}, 1},
                                {1, 1, 2, 1, {3, 0}, {{50, 1, 1}, {60, 1, 1}, {70, 1, 1}, {80, 1, 1}}, 0}}));
    ASSERT_TRUE(reader && reader->ReadImage(image, 32));
    // A transparent pixel keeps the color of its index and gets alpha 0.
    EXPECT_EQ(Pixel(image, 0, 0), Bytes({20, 0, 0, 0}));
    EXPECT_EQ(Pixel(image, 0, 1), Bytes({30, 0, 0, 255}));
    EXPECT_EQ(Pixel(image, 1, 1), Bytes({80, 1, 1, 255})); // the second frame, in its own colors
    EXPECT_EQ(Pixel(image, 2, 1), Bytes({30, 0, 0, 255})); // which is transparent here
    // Reading does not use the picture up, so the same reader can deliver it again with other
    // bits.
    ASSERT_TRUE(reader->ReadImage(image, 24));
    EXPECT_EQ(Pixel(image, 1, 1), Bytes({80, 1, 1}));

    // The file has rows 0 and 8, then 4, then 2 and 6, then the odd ones.
    const Bytes order = {0, 8, 4, 2, 6, 1, 3, 5, 7, 9};
    const std::vector<PaletteColor> gray = {{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {3, 3, 3}, {4, 4, 4},
                                            {5, 5, 5}, {6, 6, 6}, {7, 7, 7}, {8, 8, 8}, {9, 9, 9}};
    ASSERT_TRUE(Open(L"a.gif", MakeGif(1, 10, gray, {{0, 0, 1, 10, order, {}, -1, true}}))->ReadImage(image, 32));
    for (int y = 0; y < 10; ++y)
        EXPECT_EQ(Pixel(image, 0, y), Bytes({uint8_t(y), uint8_t(y), uint8_t(y), 255}));

    EXPECT_FALSE(Open(L"a.gif", MakeGif(3, 2, colors, {{1, 0, 3, 1, {1, 1, 1}}}))); // wider than the screen
    EXPECT_FALSE(Open(L"a.gif", MakeGif(1, 1, {}, {{0, 0, 1, 1, {1}}})));           // no colors at all
}

TEST_F(Readers, CopyAnArea)
{
    const CVX_Image picture = MakePicture(20, 10, 24);
    const CVX_FilePath path(folder_.Path(L"a.bmp"));
    WriteBmp24(picture, path);
    const auto reader = Open(path);
    CVX_Image image;
    // Right and bottom are exclusive, so the first area is 10 x 5. The second ends at column 21 of
    // 20 and is refused, not cut down.
    const CVX_Rect area = {3, 4, 13, 9}, outside = {15, 0, 21, 1};
    ASSERT_TRUE(reader && reader->ReadImage(image, 32, &area));
    EXPECT_EQ(SIZE(image.width, image.height), SIZE(10, 5));
    // The last pixel of the area is (3 + 9, 4 + 4) in the file.
    EXPECT_EQ(Pixel(image, 9, 4)[2], Pixel(picture, 12, 8)[2]);
    EXPECT_EQ(image.dpiX, 72); // the file says 0
    EXPECT_FALSE(reader->ReadImage(image, 32, &outside));
}

// 400 megapixels in a few hundred bytes.
TEST_F(Readers, ReadLargePicturesAsSmallAsTheyAreShown)
{
    constexpr int width = 240, height = 160, factor = 4;
    const CVX_Image picture = MakePicture(width, height, 32);
    const Bytes samples(picture.pixels.begin(), picture.pixels.end());
    // The PNG color type for red, green, blue and alpha.
    constexpr int rgba = 6;
    for (const bool interlaced : {false, true}) {
        CVX_MediaImporterPng png;
        // 240 / 4 = 60 columns are enough, so the reader may shrink by exactly 4. It is set before
        // Open, after which the sizes are already known.
        png.enough_pixels = width / factor;
        ASSERT_TRUE(png.Open(Store(folder_, L"large.png", MakePng(width, height, 8, rgba, samples, {}, interlaced))));
        EXPECT_EQ(png.full_size, (SIZE{width, height}));
        CVX_Image reduced;
        ASSERT_TRUE(png.TakeImage(reduced));
        ASSERT_EQ((SIZE{reduced.width, reduced.height}), (SIZE{width / factor, height / factor}));
        for (int y = 0; y < reduced.height; ++y) {
            for (int x = 0; x < reduced.width; ++x) {
                double alpha = 0, red = 0; // the mean of what lies there
                for (int i = 0; i < factor * factor; ++i) {
                    const Bytes pixel = Pixel(picture, x * factor + i % factor, y * factor + i / factor);
                    alpha += pixel[3];
                    // Colors count by their alpha, so that transparent pixels do not tint the
                    // result.
                    red += pixel[0] * pixel[3];
                }
                // Half a step for rounding and a little for the floating point sums.
                EXPECT_NEAR(Pixel(reduced, x, y)[3], alpha / factor / factor, 0.51);
                // A block that is wholly transparent has no color; the divisor of 1 keeps its
                // expected value at 0.
                EXPECT_NEAR(Pixel(reduced, x, y)[0], red / std::max(alpha, 1.0), 0.51);
            }
        }
    }
    CVX_MediaImporterJpg jpeg;
    // A quarter of the width would be 60, one short of enough, so the reader has to stop at half,
    // 120.
    jpeg.enough_pixels = width / factor + 1;
    ASSERT_TRUE(jpeg.Open(Store(folder_, L"large.jpg", MakeJpeg(width, height, Bytes(width * height * 3, 90)))));
    MediaInfo read;
    ASSERT_TRUE(jpeg.GetInfo(read));
    EXPECT_EQ(read.width, width / 2) << "at least what is enough";
    EXPECT_EQ(jpeg.full_size, (SIZE{width, height}));
}

TEST_F(Readers, RefuseSizesThatTheFileCannotHold)
{
    // The screen claims 400 million pixels, while the one frame holds a single pixel.
    EXPECT_FALSE(Open(L"a.gif", MakeGif(20'000, 20'000, {{1, 2, 3}, {4, 5, 6}}, {{0, 0, 1, 1, {1}}})));
    std::string jpeg = MakeJpeg(8, 8, Bytes(192, 7));
    // The marker that starts the frame header of a baseline JPEG file.
    const size_t frame = jpeg.find("\xFF\xC0");
    // The unchanged file must open, or the refusal below would prove nothing.
    ASSERT_TRUE(Open(L"a.jpg", jpeg));
    // Two bytes of marker, two of length and one of precision come before height and width. 0x4E20
    // is 20,000, now stated for both.
    jpeg.replace(frame + 5, 4, "\x4E\x20\x4E\x20");
    EXPECT_FALSE(Open(L"a.jpg", jpeg));
}

// Every kind of file, cut off anywhere and with a damaged byte anywhere: refused, or read to the size that it states.
TEST_F(Readers, SurviveDamagedFiles)
{
    const CVX_Image picture = MakePicture(40, 30, 24);
    const CVX_FilePath tiff(folder_.Path(L"a.tif")), bmp(folder_.Path(L"a.bmp"));
    MakeTiff(tiff, picture, true, RESUNIT_INCH, 300);
    WriteBmp24(picture, bmp);
    const std::vector<PaletteColor> colors(256, {1, 2, 3});
    // One index for each of the 40 * 30 pixels. With 256 colors any byte is a valid index.
    const Bytes indexes(picture.pixels.begin(), picture.pixels.begin() + 1200);
    const struct {
        std::wstring name;
        std::string bytes;
        bool may_be_partial;
    } files[] = {
        {L"a.tif", *ReadWholeFile(tiff.GetPath()), false},
        {L"a.bmp", *ReadWholeFile(bmp.GetPath()), false},
        {L"a.png", MakePng(40, 30, 8, PNG_COLOR_TYPE_RGB, Pixels(picture)), false},
        {L"a.gif", MakeGif(40, 30, colors, {{0, 0, 40, 30, indexes}}), false},
        {L"a.jpg", MakeJpeg(40, 30, Pixels(picture), {.progressive = true}), true},
    };
    // Keeps whatever the readers print to standard output out of the test log.
    testing::internal::CaptureStdout();
    for (const auto& [name, bytes, may_be_partial] : files) {
        const auto half = Open(name, std::string_view(bytes).substr(0, bytes.size() / 2));
        // Of a progressive JPEG file the first half already gives a rough picture; the other
        // formats must refuse.
        EXPECT_EQ(half != nullptr, may_be_partial) << bytes.substr(0, 3);
        // Spreads at most about 150 positions over the file: 3,000 bytes are hit every 21, which
        // makes 143.
        for (size_t at = 0; at < bytes.size(); at += 1 + bytes.size() / 150) {
            // Here it only matters that the call returns; position 0 makes an empty file.
            Open(name, std::string_view(bytes).substr(0, at));
            std::string damaged = bytes;
            // Flips four bits, so the byte differs whatever it was.
            damaged[at] = char(damaged[at] ^ 0x55);
            CVX_Image image;
            if (const auto reader = Open(name, damaged); reader && reader->ReadImage(image, 32)) {
                // Damage may change colors or even the size, but the buffer has to match the size
                // the picture states.
                EXPECT_EQ(image.pixels.size(), size_t(4) * image.width * image.height);
            }
        }
    }
    testing::internal::GetCapturedStdout();
}
