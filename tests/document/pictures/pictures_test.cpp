/*
 * Checks pictures placed as objects or used as tiled fills, from their files to the pixels drawn.
 * Setting a picture writes side files into a work folder, and objects, clones, patterns and held
 * histories share them by reference until the last one lets go. Drawing takes a reduced picture
 * that fits the scale and maps it through the object's matrix. The fixture keeps source pictures
 * in one folder and side files in another, so counting the second shows what the objects left
 * behind.
 */
#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/default_style.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <malloc.h>

namespace {

constexpr uint32_t Red = 0x0000FF, Green = 0x00FF00, Blue = 0xFF0000, White = 0xFFFFFF;

// Four fields: red, green over blue, white
CVX_Image MakeFields(int width, int height, int dpi = 72)
{
    CVX_Image picture;
    picture.Allocate(width, height, 24);
    picture.dpiX = picture.dpiY = dpi;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // Comparing twice the coordinate avoids halving, so with an odd size the middle row
            // and column fall to the first fields.
            const uint32_t color = 2 * y < height ? (2 * x < width ? Red : Green) : (2 * x < width ? Blue : White);
            // The lowest byte comes first, which makes the order in memory red, green, blue.
            for (int i = 0; i < 3; ++i)
                picture.Row(y)[3 * x + i] = static_cast<uint8_t>(color >> 8 * i);
        }
    }
    return picture;
}

// Draws through the class's own hook, as the drawing of all objects calls it.
template<class Object>
struct Drawable : Object {
    using Object::DrawContent;
};

class Pictures : public testing::Test {
protected:
    Pictures()
    {
        RegisterMediaImporters();
        // Side files go to a folder of their own, so the source pictures never show up in its
        // count.
        SetSideFileFolder(CVX_FilePath(work_folder.Path()));
    }
    // Runs before the members are destroyed, so the setting is gone before the folder it points
    // to.
    ~Pictures() override { SetSideFileFolder({}); }

    // The name is the same each time, so a second call overwrites the first picture.
    CVX_FilePath StorePng(const CVX_Image& picture)
    {
        CVX_FilePath file(files.Path(L"picture.png"));
        file.WriteAll(*picture.EncodePng(), true);
        return file;
    }
    CVX_FilePath StoreJpeg(const CVX_Image& picture)
    {
        CVX_FilePath file(files.Path(L"picture.jpg"));
        file.WriteAll(*picture.EncodeJpeg(), true);
        return file;
    }

    // Starts from a fresh context every time, so neither pixels nor a cairo error remain from the
    // drawing before.
    template<class Object>
    void Draw(Object& object, DrawFlags flags = DrawFills)
    {
        context.Release();
        context.Create(200, 200, SurfaceKind::Picture);
        (object.*&Drawable<Object>::DrawContent)(context, flags, nullptr, nullptr);
    }
    uint32_t ColorAt(int x, int y) // without alpha
    {
        // The bytes lie as blue, green, red, alpha. Red is put lowest to match the color constants
        // above.
        const uint8_t* pixel = cairo_image_surface_get_data(context.Surface()) + y * context.GetStride() + 4 * x;
        return pixel[2] | pixel[1] << 8 | pixel[0] << 16;
    }
    uint8_t AlphaAt(int x, int y)
    {
        return cairo_image_surface_get_data(context.Surface())[y * context.GetStride() + 4 * x + 3];
    }

    TemporaryFolder files, work_folder;
    CVX_GraphicsContext context;
};

} // namespace

TEST_F(Pictures, TakeTheirSizeFromTheResolution)
{
    CVX_VornObjectImage image;
    // A failed load leaves the object without a picture to fill it.
    EXPECT_FALSE(image.SetPictureFromFile(CVX_FilePath(files.Path(L"missing.png"))));
    EXPECT_FALSE(image.HasFill());
    const CVX_FilePath file = StorePng(MakeFields(300, 600, 300));
    ASSERT_TRUE(image.SetPictureFromFile(file));
    // 300 pixels at 300 dpi make 1, and 600 make 2.
    EXPECT_DOUBLE_EQ(image.GetWidth(), 1);
    EXPECT_DOUBLE_EQ(image.GetHeight(), 2);
    EXPECT_EQ(image.name, L"picture.png");
    EXPECT_EQ(image.side_file.ReadAll(), file.ReadAll());
    EXPECT_TRUE(image.thumbnail_file.Exists());
    EXPECT_EQ(image.thumbnail_height, 256);

    // Reaches beyond the picture, which is 300 wide, so the right edge is cut back from 400 to
    // 300.
    const CVX_Rect part = {150, 300, 400, 400};
    ASSERT_TRUE(image.SetPictureFromFile(file, &part));
    EXPECT_EQ(image.crop, (CVX_Rect{150, 300, 300, 400}));
    CVX_Image cropped;
    ASSERT_TRUE(image.LoadImage(cropped));
    EXPECT_EQ(cropped.width, 150);
    // The crop starts at (150, 300), the first pixel of the white field.
    EXPECT_EQ(cropped.Row(0)[1], 255); // white
    // 150 pixels at 300 dpi: the size comes from the part, not from the whole picture.
    EXPECT_DOUBLE_EQ(image.GetWidth(), 0.5);
}

TEST_F(Pictures, AReplacementKeepsPlaceAndName)
{
    CVX_VornObjectImage image;
    ASSERT_TRUE(image.SetPictureFromFile(StorePng(MakeFields(96, 96, 96))));
    image.name = L"Mine";
    image.SetSize(3, 2);
    image.SetPosition(5, 5);
    // The second entry has no file, so it must leave the image with what the first one gave it.
    ApplyImageReplacements({{L"a", {StoreJpeg(MakeFields(40, 30)), {&image}}}, {L"b", {{}, {&image}}}});
    EXPECT_EQ(image.picture_type, PictureType::Jpeg);
    EXPECT_EQ(image.width, 40);
    // Loading a first picture takes the name of its file, as above, but a replacement must not
    // overwrite a name the user gave.
    EXPECT_EQ(image.name, L"Mine");
    EXPECT_NEAR(image.GetLeft(), 5, 1e-9);
    // The new picture is 40 by 30 with another resolution, but it has to fill the size set before.
    EXPECT_NEAR(image.GetWidth(), 3, 1e-9);
    EXPECT_NEAR(image.GetHeight(), 2, 1e-9);

    const CVX_FilePath before = image.side_file;
    {
        // Writing fails while this lives. The object must then keep its old files and numbers and
        // not be left half changed.
        const FullDisk disk(100);
        EXPECT_FALSE(image.SetPicture(MakeFields(200, 200), WriteSideFiles));
    }
    EXPECT_EQ(image.side_file.GetPath(), before.GetPath());
    EXPECT_EQ(image.width, 40);
    // The side file and the thumbnail of the JPEG. The files of the PNG it replaced are gone as
    // well.
    EXPECT_EQ(work_folder.Count(), 2); // nothing of the failure stays
}

TEST_F(Pictures, FilesStayWhileSomebodyShowsThem)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    ASSERT_TRUE(image->SetPictureFromFile(StorePng(MakeFields(8, 8))));
    ObjectPtr clone = image->Clone();
    CVX_VornObjectImage read; // as readers of documents make it
    read.side_file = image->side_file;
    read.AddRef();
    // If this counted again, the single Release below would not balance it and the folder would
    // not be empty at the end.
    read.AddRef(); // counts once
    read.width = read.height = 8;
    EXPECT_EQ(read.GetSurfaceAt(1), image->GetSurfaceAt(1)) << "is decoded once for both";
    CVX_VornPatternFill pattern;
    pattern.side_file = image->side_file;
    pattern.AddRef();
    // What it returns is dropped at once, so this hold is over before the pattern is released.
    EXPECT_TRUE(pattern.HoldFiles());
    pattern.Release();
    // Holds the files without any object, which is what keeps them once image, read and clone have
    // let go.
    std::shared_ptr<const void> history = image->HoldFiles();
    image.reset();
    read.Release();
    clone.reset();
    EXPECT_TRUE(read.side_file.Exists());
    // The last holder is gone, and the side file and thumbnail go with it.
    history.reset();
    EXPECT_EQ(work_folder.Count(), 0);
}

// A document may name the user's own files as its side files.
TEST_F(Pictures, ForeignFilesAreNeverDeleted)
{
    const CVX_FilePath mine = StorePng(MakeFields(8, 8));
    const CVX_FilePath other(work_folder.Path(L"recovery"));
    other.WriteAll("x", true);
    // The first lies outside the work folder. The second lies inside but isn't one of the objects'
    // own. The third begins like a side file and then climbs back to the second.
    for (const CVX_FilePath& file : {mine, other, CVX_FilePath(work_folder.Path(L"img_1/../recovery"))}) {
        CVX_VornObjectImage image;
        image.side_file = image.thumbnail_file = file;
        // The image is destroyed at the end of each turn and gives up the last reference, the
        // moment at which a file of its own would be deleted.
        image.AddRef();
    }
    EXPECT_TRUE(mine.Exists());
    EXPECT_TRUE(other.Exists());
}

TEST_F(Pictures, AreDrawnThroughTheirMatrixAndNeverBaked)
{
    auto owned = std::make_unique<CVX_VornObjectImage>();
    CVX_VornObjectImage& image = *owned;
    ASSERT_TRUE(image.SetPicture(MakeFields(40, 40), WriteSideFiles));
    CVX_VornObjectGroup group;
    group.AddChild(std::move(owned));
    group.SetPosition(0.5, 0.5);
    // The pivot is the middle of the group, so the quarter turn leaves it on the same square.
    group.SetPivot(group.GetLeft() + group.GetWidth() / 2, group.GetTop() + group.GetHeight() / 2);
    group.RotateAboutPivot(90, 90, StoreMatrix);
    // The same pixels are expected before and after the group is baked, because a picture can't
    // take a turn into its pixels and has to keep its matrix.
    for (const bool baked : {false, true}) {
        if (baked)
            group.ApplyIdentity(BakePoints);
        Draw(image);
        // 40 pixels at 72 dpi are about 53 on the page, so the picture runs from 48 to 101. The
        // quarter turn brings the right side to the top: green, once top right, is now top left,
        // and red is below it.
        EXPECT_EQ(ColorAt(53, 53), Green) << baked;
        EXPECT_EQ(ColorAt(53, 83), Red) << baked;
        EXPECT_EQ(ColorAt(83, 83), Blue) << baked;
        EXPECT_EQ(AlphaAt(46, 53), 0) << baked;
        // The path still measures 40, the picture's own pixels, so baking did not touch it.
        EXPECT_NEAR(image.Path().GetOriginalBounds().right, 40, 1e-9);
    }
    // As a mask, brightness becomes alpha: the white field is opaque and the blue one nearly
    // transparent.
    Draw(image, DrawFills | DrawAsMask);
    EXPECT_EQ(AlphaAt(83, 83), 18); // blue is dark
    EXPECT_EQ(AlphaAt(83, 53), 255);

    image.SetPicture(MakeFields(20, 20), 0); // shown only; the files keep the other one
    CVX_Image stored;
    ASSERT_TRUE(image.LoadImage(stored));
    EXPECT_EQ(stored.width, 40);
    Draw(image);
    // The smaller picture fills the same square, or blue would not reach this far.
    EXPECT_EQ(ColorAt(83, 83), Blue);
}

TEST_F(Pictures, LargeOnesStayWholeThoughLessOfThemIsShown)
{
    const CVX_FilePath file = StorePng(MakeFields(4500, 100));
    CVX_VornObjectImage image;
    ASSERT_TRUE(image.SetPictureFromFile(file));
    EXPECT_EQ(image.width, 4500);
    EXPECT_EQ(image.height, 100);
    EXPECT_EQ(image.side_file.ReadAll(), file.ReadAll());
    // A scale of 0.2 needs 900 pixels. A quarter of the width, 1125, still covers that, while an
    // eighth would not.
    EXPECT_EQ(image.GetSurfaceAt(0.2)->Width(), 1125);
    EXPECT_EQ(image.GetSurfaceAt(1)->Width(), 4500);
}

TEST_F(Pictures, PhotographsThatWereTakenUprightStayPhotographs)
{
    const CVX_FilePath file = StoreJpeg(MakeFields(64, 32));
    std::string jpeg = file.ReadAll().value();
    // Goes in behind the two bytes that open a JPEG. The length is given because the block
    // contains zeros, at which a plain string would end.
    jpeg.insert(2, std::string("\xFF\xE1\0\x22"
                               "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0",
                               36));
    file.WriteAll(jpeg, true);
    CVX_VornObjectImage image;
    ASSERT_TRUE(image.SetPictureFromFile(file));
    // The stored 64 by 32 are turned upright, so width and height change places.
    EXPECT_EQ(image.width, 32);
    EXPECT_EQ(image.height, 64);
    EXPECT_EQ(image.picture_type, PictureType::Jpeg) << "a PNG would be many times as large";
}

TEST_F(Pictures, TakeOnlyTheMemoryOfWhatIsShown)
{
    // Large blocks are mapped apart from the heap and counted separately, so both numbers are
    // needed.
    const auto get_used = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    const CVX_FilePath file = StorePng(MakeFields(3000, 2000));
    const size_t before = get_used();
    CVX_VornObjectImage image;
    ASSERT_TRUE(image.SetPictureFromFile(file));
    ASSERT_TRUE(image.GetSurfaceAt(0.1));
    // Measured while the image holds its reduced picture; 3000 * 2000 pixels of 4 bytes are the 24
    // million.
    EXPECT_LT(get_used(), before + 3'000'000) << "the whole picture takes 24 million";
}

TEST_F(Pictures, MissingOnesShowThatTheyAreMissing)
{
    CVX_VornObjectImage image;
    ASSERT_TRUE(image.SetPicture(MakeFields(100, 100), WriteSideFiles));
    // Deleted behind the object's back, so it finds out when it draws.
    image.side_file.Delete();
    Draw(image);
    EXPECT_EQ(AlphaAt(50, 20), 255);
    EXPECT_EQ(ColorAt(50, 20), 0xCCCCCCu);
    // This matrix has no inverse. Cairo keeps an error once it has one and draws no more, so the
    // status is what to look at.
    image.SetMatrix({0, 0, 0, 0, 0, 0, 0, 0, 1}, StoreMatrix); // nothing to be seen, and no harm done
    Draw(image);
    EXPECT_EQ(cairo_status(context.Cairo()), CAIRO_STATUS_SUCCESS);
}

class PatternPictures : public Pictures {
protected:
    PatternPictures()
    {
        shape.Path().AddRectangle({0, 0, 100, 60});
        shape.UpdateBoundsFromPath();
        // EXPECT because ASSERT returns from the function, which a constructor does not allow. At
        // 96 dpi a tile is 20 pixels wide on the page, with fields of 10.
        EXPECT_TRUE(pattern.SetFromFile(StorePng(MakeFields(20, 20, 96))));
    }
    void DrawPattern() { Draw(*shape.GetPatternObject()); }

    CVX_VornObjectShape shape;
    CVX_VornPatternFill pattern;
};

TEST_F(PatternPictures, TilesRepeat)
{
    struct Case {
        TileOffset type;
        bool mirror;
        uint32_t first, right, below; // at the first tile's corner, and the same place of its neighbors
    };
    // An offset of 0.5 shifts each second row or column by 10 pixels. With Row, (5, 25) falls into
    // the green field instead of the red, and with Column, (25, 5) falls into the blue. Mirrored,
    // red and green change places.
    for (const Case& each :
         {Case{TileOffset::None, false, Red, Red, Red}, Case{TileOffset::Row, false, Red, Red, Green},
          Case{TileOffset::Column, false, Red, Blue, Red}, Case{TileOffset::Row, true, Green, Green, Red}}) {
        pattern.offset_type = each.type;
        pattern.offset = 0.5;
        pattern.mirror_horizontal = each.mirror;
        ASSERT_TRUE(shape.SetPatternFill(&pattern));
        DrawPattern();
        EXPECT_EQ(ColorAt(5, 5), each.first);
        EXPECT_EQ(ColorAt(25, 5), each.right);
        EXPECT_EQ(ColorAt(5, 25), each.below);
        EXPECT_EQ(AlphaAt(105, 5), 0); // outside the shape's bounds
    }
}

TEST_F(PatternPictures, TilesFollowTheShapeAlsoWhenItsMatrixIsBaked)
{
    ASSERT_TRUE(shape.SetPatternFill(&pattern));
    CVX_Matrix3x3 matrix;
    matrix.Rotate(30);
    // The negative factor mirrors as well, so the tiles have to follow a turn, a flip and unequal
    // scaling at once.
    matrix.Scale(-1.2, 1.5);
    matrix.Translate(150, 60);
    shape.TransformGeometry(matrix, StoreMatrix);
    DrawPattern();
    CVX_Image before, after;
    ASSERT_TRUE(context.CopyToImage(before));
    // The shape's matrix is empty from here on, so the pattern must have taken over the transform
    // to look the same.
    shape.ApplyIdentity(BakePoints);
    EXPECT_EQ(shape.GetMatrix(), CVX_Matrix3x3());
    DrawPattern();
    ASSERT_TRUE(context.CopyToImage(after));
    int different = 0;
    // Small differences are rounding, and a few larger ones at the edges of the tiles are allowed.
    for (size_t i = 0; i < before.pixels.size(); ++i)
        different += std::abs(before.pixels[i] - after.pixels[i]) > 8;
    EXPECT_LT(different, 50);
    // Two empty drawings would be equal too, so something must be there.
    EXPECT_GT(AlphaAt(120, 80), 0);

    pattern.transform_sync = false; // upright from the corner of the bounds
    ASSERT_TRUE(shape.SetPatternFill(&pattern));
    DrawPattern();
    const Bounds& bounds = shape.GetBounds();
    // 45 is two tiles of 20 and 5 more, which is the red field if the tiles start upright at the
    // corner of the bounds.
    EXPECT_EQ(ColorAt(int(bounds.left) + 45, int(bounds.top) + 45), Red);
}

TEST_F(PatternPictures, HostileTilesDrawNothingAndEnd)
{
    // Drawing tile by tile would never end with the tiny sizes, and the huge one can overflow when
    // multiplied. A number that isn't finite would leave cairo in an error.
    for (const double size : {0.0, 1e-300, 1e-9, 1e300}) {
        pattern.tile_width = pattern.tile_height = size;
        ASSERT_TRUE(shape.SetPatternFill(&pattern));
        DrawPattern();
        EXPECT_EQ(cairo_status(context.Cairo()), CAIRO_STATUS_SUCCESS) << size;
    }
}

TEST_F(PatternPictures, NewShapesWithoutTheirPatternGetAColor)
{
    CVX_VornDefaultStyle style;
    style.fill_type = FillType::Pattern;
    style.SetPatternFill(&pattern);
    ASSERT_TRUE(style.pattern_fill);
    // The style is given its own fill, so it must have copied it before it lets go of the old one.
    style.SetPatternFill(style.pattern_fill.get());
    FillType type;
    style.ApplyFill(shape);
    shape.GetFillType(type);
    EXPECT_EQ(type, FillType::Pattern);
    EXPECT_TRUE(shape.GetPatternObject());

    // With both files gone the style still asks for a pattern, but a new shape can't show it and
    // gets a color.
    for (const CVX_FilePath& file : {pattern.side_file, pattern.main_file})
        file.Delete();
    CVX_VornObjectShape next;
    style.ApplyFill(next);
    next.GetFillType(type);
    EXPECT_EQ(type, FillType::Color);
}

TEST_F(PatternPictures, CompactRecordsBringThePicture)
{
    pattern.rotation = 30;
    pattern.mirror_vertical = true;
    CVX_BitStreamLittleEndian stream;
    pattern.WriteBinary(stream);
    const std::string record = stream.Finish();
    {
        // This reader and its pattern end with the block, so the files written for them are gone
        // before the count below.
        CVX_BitReader reader;
        reader.OpenMemory(record);
        CVX_VornPatternFill read;
        ASSERT_TRUE(read.ReadBinary(reader));
        EXPECT_EQ(read.rotation, 30);
        EXPECT_TRUE(read.mirror_vertical);
        EXPECT_EQ(read.side_file.ReadAll(), pattern.side_file.ReadAll());
    }
    CVX_BitReader reader;
    // One byte is missing at the end, so the record must be refused as a whole.
    reader.OpenMemory(record.substr(0, record.size() - 1));
    CVX_VornPatternFill read;
    EXPECT_FALSE(read.ReadBinary(reader));
    // The two files of the fixture's own pattern. The refused record left none behind.
    EXPECT_EQ(work_folder.Count(), 2);
}
