// FCM, GSD, MTC and WPC
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/line_style.h"
#include "document/text/text.h"
#include "formats/foreign/fcm/importer.h"
#include "formats/foreign/foreign_files.h"
#include "formats/foreign/gsd/importer.h"
#include "formats/foreign/mtc/importer.h"
#include "formats/foreign/wpc/importer.h"
#include "imaging/readers/media_importer_registry.h"

#include <numbers>

namespace {

using CuttingPrograms = ForeignFiles;
using std::numbers::pi;

// Packs the first three bytes of the picture into one number with pixels[0] highest, so 1, 2, 3
// give 0x010203. An unreadable side file gives 0, which no caller here expects.
uint32_t FirstPixelOf(const CVX_VornObject& image)
{
    RegisterMediaImporters();
    CVX_Image picture;
    if (!PictureFiles::ImportPictureFile(dynamic_cast<const CVX_VornObjectImage&>(image).side_file, picture))
        return 0;
    return picture.pixels[0] << 16 | picture.pixels[1] << 8 | picture.pixels[2];
}

// ---- FCM ----

TEST_F(CuttingPrograms, Fcm)
{
    // Points count from the piece's position, 100 to one expected unit: a circle of radius 1000 in
    // a piece at 2000, 1000 spans 10,0 to 30,20.
    const auto piece = [](double x, int paths) { return UnusedWords(9) + F32(x, 1000) + UnusedWords(5) + U32(paths); };
    // The first piece is whole; the second stops right before its path, so that each use can
    // append a good or a faulty one.
    const std::string start = "#FCM" + Unused(20) + U8(1) + U16('a', 0x2001, 0x0403) + U32(3) + Unused(3 + 28) +
                              U32(2) + UnusedWords(3) + U32(2) + Unused(4) + piece(2000, 1) + UnusedWords(2) +
                              U32(0x12, 0, 1, 1000, 0, 0) + piece(5000, 1) + UnusedWords(2);
    const std::string file =
        start + U32(3, 2, 0, 0, -100, 0) + U32(0, 1, 100, 0) + U32(1, 1, 100, 100, 0, 200, -100, 200);
    const ObjectPtr group = Import<CVX_VornObjectImporterFcm>(file);
    ASSERT_TRUE(group);
    EXPECT_EQ(Describe(group->GetChild(0)->GetBounds()), "10,0 30,20");
    EXPECT_EQ(Describe(group->GetChild(1)), "49,10 51,10 ~49,12");

    // A fault in the second piece, be it a bad kind, a count of -1 or an early end, costs that
    // piece alone; the circle stays.
    for (const std::string& rest :
         {U32(3, 1, 0, 0, 0, 0, 2, 0), U32(3, 1, 0, 0, 0, 0, 0, -1), U32(0x12, 0, -1, 5), U32(3)})
        EXPECT_EQ(Import<CVX_VornObjectImporterFcm>(start + rest)->Children().size(), 1u);
    EXPECT_FALSE(Import<CVX_VornObjectImporterFcm>("a letter to a friend"));
    TryDamagedCopies<CVX_VornObjectImporterFcm>(file);
}

// ---- GSD ----

std::string Int(int code, uint32_t value)
{
    // Four bytes open a record: its code, a second byte, the type of its values and their count.
    // Type 3 marks 32-bit integers, 4 doubles and 5 the bytes of a text.
    return U8(code, 4, 3, 1) + U32(value);
}
std::string Reals(int code, auto... values)
{
    return U8(code, 4, 4, sizeof...(values)) + F64(values...);
}
std::string Text(int code, const std::string& text)
{
    return U8(code, 4, 5, text.size()) + text;
}
std::string Begin(int kind)
{
    // Type 0 has no values behind it; the fourth byte is itself the value, here the kind of object
    // that the next records describe.
    return U8(0, 4, 0, 0) + U8(1, 4, 0, kind);
}

// The page is 100 high and the file's y runs upwards, so a y of 5 comes out as 95. The shape after
// the 0, 16 record lies behind the end of the drawing, and its 999 must not show up in a result.
std::string Gsd(const std::string& records)
{
    return "GRAPHTEC PRT&CUT" + Unused(112) + U8(3, 3, 4, 2) + F64(200, 100) + U8(5, 5, 2, 1) + U16(0) + U8(2) + "ab" +
           U8(9, 9, 7) + records + U8(0, 16) + Begin(0) + Reals(10, 0, 0) + Reals(10, 999, 9);
}

const std::string GsdFrame = Begin(9) + Reals(10, 0, 0) + Reals(10, 90, 0) + Reals(10, 90, 90) + Reals(10, 0, 90);

TEST_F(CuttingPrograms, GsdShapes)
{
    // Centre 50, 50 and a half axis of 10, 0. Code 21 gives the other axis as a ratio: 0.5 spans
    // 45 to 55. The two records of code 20 are the start and end angles, counterclockwise in
    // radians; from pi to pi / 2 the end lies behind the start, so the arc runs on through 270
    // degrees.
    const std::string arc = Begin(4) + Reals(10, 50, 50) + Reals(10, 10, 0);
    std::string spline = Begin(5) + Reals(14, 0, 0) + Reals(14, 0, 8) + Reals(14, 8, 8) + Reals(14, 16, 8) +
                         Reals(14, 16, 0) + Int(17, 9);
    // Five control points of a cubic need 5 + 3 + 1 = 9 knots. The inner knot at 1 splits the
    // curve in two, which meet at 8, 8 in the file, shown as 8,92.
    for (const int knot : {0, 0, 0, 0, 1, 2, 2, 2, 2})
        spline += Reals(18, knot);
    // In the second case 7, 7 is no part of the outline, whose points come under code 12; code 22
    // with 1 closes it. The last case gives one shape with two subpaths, the frame first although
    // its records come last.
    const std::pair<std::string, std::string> cases[] = {
        {Begin(0) + Reals(10, 0, 0) + Reals(10, 5, 0) + Reals(10, 5, 5), "0,100 5,100; 0,100 5,100 5,95"},
        {Begin(1) + Reals(10, 7, 7) + Int(22, 1) + Int(11, 3) + Reals(12, 0, 0) + Reals(12, 5, 0) + Reals(12, 5, 5),
         "0,100 5,100 5,95 0,100z"},
        {arc + Reals(21, 0.5) + Int(22, 1), "40,50 ~50,45 ~60,50 ~50,55 ~40,50z"},
        {arc + Reals(20, 0) + Reals(20, pi) + Reals(21, 2) + Int(22, 0), "60,50 ~50,30 ~40,50"},
        {arc + Reals(20, pi) + Reals(20, pi / 2) + Int(22, 0), "40,50 ~50,60 ~60,50 ~50,40"},
        {spline, "0,100 ~8,92 ~16,100"},
        {Begin(5) + Reals(14, 0, 0) + Int(17, 1) + Reals(18, 0) + Begin(2) + Reals(10, 0, 0) + Reals(10, 5, 0), "none"},
        {Begin(0) + Reals(10, 5, 5) + Reals(10, 9, 5) + GsdFrame, "0,100 90,100 90,10 0,10 0,100z; 5,95 9,95"},
    };
    std::string all;
    for (const auto& [records, expected] : cases) {
        EXPECT_EQ(Describe(Import<CVX_VornObjectImporterGsd>(Gsd(records))), expected);
        all += records;
    }
    TryDamagedCopies<CVX_VornObjectImporterGsd>(Gsd(all));

    // One radian needs shorter handles than a quarter circle does; with those of a quarter, the
    // middle would lie farther out than 10.
    const ObjectPtr short_arc = Import<CVX_VornObjectImporterGsd>(Gsd(arc + Reals(20, 0) + Reals(20, 1) + Int(22, 0)));
    const Point middle = (*short_arc->Path().Subpaths().at(0)->Segments().begin()).Bezier().PointAt(0.5);
    EXPECT_NEAR(Distance(middle / unit, {50, 50}), 10, 0.001);
    EXPECT_FALSE(Import<CVX_VornObjectImporterGsd>("GRAPHTEC"));
}

TEST_F(CuttingPrograms, GsdColorsTextsAndPictures)
{
    const std::string text =
        Begin(6) + Reals(10, 10, 60) + Reals(32, 0, 20) + Text(34, "Hi") + Text(35, "DejaVu Sans") + Int(38, 0);
    // While a picture is current, it takes the records that would begin a shape.
    const std::string picture = Begin(8) + Reals(10, 10, 20) + Begin(0) + Reals(48, 30, 15) + Int(50, 0) +
                                U32(1, 2, 24) + U16(0) + U8(3, 2, 1, 0, 9, 9, 9, 0) + Int(53, 0);
    // Code 4 sets the stroke and code 16 the fill of the shape whose records came before them.
    const std::string file = Gsd(GsdFrame + Int(4, 0xFF) + U8(16, 5, 3, 1) + U32(0xFF00) + text + picture);
    const ObjectPtr drawing = Import<CVX_VornObjectImporterGsd>(file);
    ASSERT_TRUE(drawing && drawing->Children().size() == 3);
    EXPECT_EQ(ColorOf(*drawing->GetChild(0), &CVX_VornObject::GetStrokeColor), 0xFFu);
    EXPECT_EQ(ColorOf(*drawing->GetChild(0), &CVX_VornObject::GetFillColor), 0xFF00u);
    const auto& letters = dynamic_cast<CVX_VornObjectGroupText&>(*drawing->GetChild(1));
    EXPECT_EQ(letters.GetString(), L"Hi");
    EXPECT_TRUE(Describe(letters.GetBounds()).starts_with("10,20 "));
    EXPECT_NEAR(letters.GetBounds().Height() / unit, 15, 2);
    EXPECT_GT(letters.GetChild(1)->GetLeft(), letters.GetChild(0)->GetLeft() + 0.3);
    // The position is the bottom left corner: y runs from 100 - 20 - 15 = 65 to 100 - 20 = 80.
    EXPECT_EQ(Describe(drawing->GetChild(2)->GetBounds()), "10,65 40,80");
    // The file holds the bytes as 3, 2, 1, the reverse of the picture read back. Each row of one
    // pixel is filled up to four bytes, hence the 0 behind it.
    EXPECT_EQ(FirstPixelOf(*drawing->GetChild(2)), 0x010203u);

    // The promised pixels come to 30000 * 20000 * 3 = 1.8 billion bytes, of which the file holds
    // none.
    EXPECT_FALSE(Import<CVX_VornObjectImporterGsd>(Gsd(Begin(8) + Int(50, 0) + U32(30000, 20000, 24) + U16(0))));
    TryDamagedCopies<CVX_VornObjectImporterGsd>(file);
}

// ---- MTC ----

std::string Name(std::wstring_view text)
{
    return Unused(3) + U8(text.size()) + ToUtf16(text);
}

// The number of parts is written only from version 4 on. Versions from 7 up share the last layout,
// which is why the index stops at 7.
std::string MtcHeader(int version, uint32_t parts)
{
    // A length byte of 255 announces a 16-bit length behind it, here 2.
    const std::string name = Unused(3) + U8(255) + U16(2, 'a', 'b') + UnusedWords(7) + Unused(64);
    const std::string files = UnusedWords(1) + U32(1) + Name(L"f") + U32(3) + "abc",
                      count = UnusedWords(2) + U32(parts);
    const std::string headers[] = {UnusedWords(8) + name,
                                   UnusedWords(8) + name,
                                   UnusedWords(8) + name,
                                   UnusedWords(10) + name + UnusedWords(2),
                                   Unused(44) + name + count,
                                   Unused(144 + 64) + count,
                                   Unused(116) + name + files + count,
                                   Unused(12) + Name(L"x") + UnusedWords(33) + name + files + count};
    return "MTC" + U8(version) + headers[std::min(version, 7)];
}

// Each point has a flag: 0 starts a contour, 1 draws a line, and 128 on top closes the contour, so
// 129 is a closing line.
const std::string Triangle = U32(3) + U8(0, 1, 129) + F32(1, 1, 2, 1, 2, 3),
                  NoTexture = UnusedWords(3) + Name(L"") + UnusedWords(4);

// A color is written from version 1 on, a name from 3, a texture from 4 and dashes from 6. No
// lengths follow the default dash word, so the next shape can begin right after it.
std::string MtcShape(int version, const std::string& contours, const std::string& texture = NoTexture,
                     const std::string& dashes = U32(50))
{
    const std::string heads[] = {"", U32(0xFF00) + UnusedWords(2), U32(0xFF00) + UnusedWords(3),
                                 Name(L"leaf") + UnusedWords(3) + U32(0xFF00) + UnusedWords(1)};
    return heads[std::min(version, 3)] + contours + (version > 3 ? texture : "") +
           (version > 5 ? UnusedWords(5) + dashes : "");
}

// Version 1 has a box and a count of shapes, version 2 a box, an angle and a single shape without
// a count. The others have a count but no box.
std::string MtcPart(int version, uint32_t count, const std::string& shapes)
{
    if (version == 1)
        return U32(1) + Unused(2) + F32(5, 6, 2, 4) + Unused(40) + U32(count) + shapes;
    if (version == 2)
        return U32(1) + Unused(2) + F32(5, 6, 4, 2) + UnusedWords(8) + F32(90) + UnusedWords(2) + shapes;
    return (version == 3 ? "" : UnusedWords(1) + Name(L"page") + UnusedWords(1)) + U32(1) + UnusedWords(2) +
           Name(L"g") + UnusedWords(1) + U32(count) + shapes;
}

TEST_F(CuttingPrograms, MtcOfEveryVersion)
{
    unit = InternalUnitsFactor;
    for (const int version : {0, 1, 2, 3, 4, 5, 6, 7, 9}) {
        // Seven flags share six points, because the unknown 77 takes none. The flags 3, 3 and 0x83
        // are the two handles and the end of one closed curve.
        const std::string open =
            MtcShape(version, U32(7) + U8(0, 3, 3, 0x83, 0, 77, 1) + F32(0, 0, 1, 0, 1, 1, 0, 1, 4, 4, 5, 5));
        const std::string file =
            MtcHeader(version, 1) + MtcPart(version, 2, (version == 2 ? "" : open) + MtcShape(version, Triangle));
        const ObjectPtr group = Import<CVX_VornObjectImporterMtc>(file);
        const std::string first = " | 0,0 ~0,1 0,0z; 4,4 5,5]";
        // The shape written last comes first in the group. Version 1 fits the triangle, 1 wide and
        // 2 high, into the box of 2 by 4 at 5, 6. Version 2 first turns it by 90 degrees, which
        // makes it 2 wide and 1 high, and then fits it into 4 by 2.
        ASSERT_EQ(Describe(group), version == 1   ? "[5,6 7,6 7,10 5,6z" + first
                                   : version == 2 ? "[5,8 5,6 9,6 5,8z]"
                                                  : "[1,1 2,1 2,3 1,1z" + first)
            << version;
        EXPECT_EQ(group->GetChild(0)->name, version >= 3 ? L"leaf" : L"");
        EXPECT_EQ(ColorOf(*group->GetChild(0), &CVX_VornObject::GetFillColor), version > 0 ? 0xFF00u : 0);
        TryDamagedCopies<CVX_VornObjectImporterMtc>(file);
    }
}

TEST_F(CuttingPrograms, MtcPartsTexturesAndDashes)
{
    RegisterMediaImporters();
    CVX_Image picture;
    picture.Allocate(36, 72, 24);
    std::ranges::fill(picture.pixels, uint8_t{9});
    const std::string png = *picture.EncodePng();
    // The scale of 2 applies to size and offset alike: 36 by 72 pixels, at 72 to the unit, give a
    // tile of 1 by 2, and 0.25, 0.5 become 0.5, 1.
    const std::string texture =
        F32(30, 2) + UnusedWords(1) + Name(L"wood") + UnusedWords(1) + F32(0.25, 0.5) + U32(png.size()) + png;
    // Dash lengths are multiplied by 96, so 0.125 gives 12. The 0 is raised to 1, and the two 3s
    // are dropped, since the pattern ends after ten values.
    const std::string rich =
        MtcPart(7, 1, MtcShape(7, Triangle, texture, U32(12) + F32(0.125, 0, 1, 1, 1, 1, 1, 1, 1, 2, 3, 3)));
    const std::string bytes =
        MtcHeader(7, 3) + rich + MtcPart(7, 2, MtcShape(7, Triangle) + MtcShape(7, Triangle)) + rich;
    const CVX_FilePath file = Write(bytes);
    EXPECT_EQ(CVX_VornObjectImporterMtc::CountParts(file), 3);
    // Parts count from 0. Reaching this one means passing over the picture and the dashes of the
    // part before it.
    EXPECT_EQ(ImportMtc(file, 1).object->Children().size(), 2u);
    EXPECT_FALSE(ImportMtc(file, 3).object);

    const ObjectPtr group = ImportMtc(file, 2).object;
    ASSERT_TRUE(group);
    const CVX_VornObject& shape = *group->GetChild(0);
    ASSERT_EQ(FillTypeOf(shape), FillType::Pattern);
    const CVX_VornPatternFill& fill = shape.GetPatternObject()->fill;
    EXPECT_EQ((std::vector{fill.rotation, fill.tile_width, fill.tile_height, fill.origin_x, fill.origin_y}),
              (std::vector<double>{30, 1, 2, 0.5, 1}));
    EXPECT_EQ(shape.GetDashStyle()->GetPattern(), (std::vector<double>{12, 1, 96, 96, 96, 96, 96, 96, 96, 192}));

    EXPECT_EQ(CVX_VornObjectImporterMtc::CountParts(Write(MtcHeader(7, 101))), 0);
    // The count is written as 0xFFFFFFFF; the import keeps the one shape there is.
    EXPECT_EQ(
        Import<CVX_VornObjectImporterMtc>(MtcHeader(7, 1) + MtcPart(7, -1, MtcShape(7, Triangle)))->Children().size(),
        1u);
    TryDamagedCopies<CVX_VornObjectImporterMtc>(bytes);
}

// ---- WPC ----

std::string String8(const std::string& text)
{
    return U8(text.size()) + text;
}
std::string Class(const std::string& name, int schema)
{
    // Introduces a class at its first use. Later objects name it by 0x8000 plus its number.
    return U16(0xFFFF, schema, name.size()) + name;
}

std::string Wpc(int count, const std::string& objects)
{
    return UnusedWords(2) + String8("x") + Unused(4 + 4 + 16 + 1 + 4) + U32(0) + Unused(4 + 12) + String8("a") +
           String8("b") + Unused(8 + 9) + String8("name") + String8("c") + Unused(5) + String8("d") + Unused(28 + 3) +
           U16(count) + objects + UnusedWords(2);
}

std::string Base(int schema, double x0, double y0, double x1, double y1)
{
    return UnusedWords(schema == 100 ? 5 : 6) + Unused(1) + F64(x0, y0, x1, y1) + Unused(1);
}

std::string StyleBlock(int fill = 0, const std::string& texture = "")
{
    return UnusedWords(5) + U32(fill, 0xFF0000) + UnusedWords(1) + U32(!texture.empty()) + texture;
}

std::string WpcPath(const std::string& commands, int points, const std::string& numbers,
                    const std::string& style = StyleBlock())
{
    // The number of points is passed in and not derived, because one case announces too few.
    return Base(107, 0, 0, 0, 0) + UnusedWords(1) + style + UnusedWords(23) + U32(commands.size() / 4) + commands +
           U32(points) + numbers;
}

std::string WpcPicture(int count, const std::string& children) // of schema 104
{
    return UnusedWords(3) + String8("p") + Unused(8 + 1 + 12) + String8("q") + UnusedWords(2) + U32(count) + children +
           Unused(4 + 20 + 1 + 32 + 1);
}

TEST_F(CuttingPrograms, WpcPaths)
{
    unit = InternalUnitsFactor;
    const auto read = [&](const std::string& path) {
        return Describe(Import<CVX_VornObjectImporterWpc>(Wpc(1, Class("EPath", 107) + path)));
    };
    // The drawing is mirrored at its own middle height and moved until its left edge is at 0. With
    // x and y both from 1 to 3, a point goes to x - 1, 4 - y, and the start 1, 1 becomes 0,3.
    EXPECT_EQ(read(WpcPath(U32(0, 1, 2), 5, F64(1, 1, 3, 1, 3, 2, 3, 3, 2, 3))), "[0,3 2,3 ~1,1]");
    // After the start come the arc's centre, a point whose x picks the direction, and the end. 0.2
    // runs counterclockwise over the top, 1 in the next case runs below. An end equal to the start
    // gives a full circle.
    EXPECT_EQ(read(WpcPath(U32(0, 3), 4, F64(1, 0, 0, 0, 0.2, 0, -1, 0))), "[2,1 ~1,0 ~0,1]");
    EXPECT_EQ(read(WpcPath(U32(0, 3), 4, F64(1, 0, 0, 0, 1, 0, -1, 0))), "[2,-1 ~1,0 ~0,-1]");
    EXPECT_EQ(read(WpcPath(U32(0, 3), 4, F64(1, 0, 0, 0, 0.2, 0, 0, 1))), "[1,1 ~0,0]");
    EXPECT_EQ(read(WpcPath(U32(0, 3), 4, F64(1, 0, 0, 0, 0.2, 0, 1, 0))), "[2,0 ~1,-1 ~0,0 ~1,1 ~2,0z]");
    // The commands need three points and only two are announced. In the next case, 4 is no known
    // command.
    EXPECT_EQ(read(WpcPath(U32(0, 1, 1), 2, F64(0, 0, 1, 1, 2, 2))), "none");
    EXPECT_EQ(error, ForeignError::PointsRunOut);
    EXPECT_EQ(read(WpcPath(U32(0, 4), 9, F64(0, 0, 1, 1, 2, 2))), "none");
    EXPECT_EQ(error, ForeignError::BadPathCommand);
}

TEST_F(CuttingPrograms, WpcCountsClassesAndObjectsTogether)
{
    unit = InternalUnitsFactor;
    const std::string circle = Base(100, 0, 0, 1, 1) + StyleBlock() + UnusedWords(1) + Unused(36);
    const std::string ellipse = Base(108, 0, 2, 4, 4) + UnusedWords(1) + StyleBlock() + UnusedWords(22) + Unused(36);
    const std::string drill = Base(104, 0, 0, 1, 1) + UnusedWords(5);
    const std::string texture = UnusedWords(2) + U16(1) + Unused(16 + 4) + U32(5) + UnusedWords(4) + U32(1, 2, 24) +
                                UnusedWords(3) + U16(7) + Unused(6) + U16(3) + Unused(3);
    const std::string path = WpcPath(U32(0, 1, 1), 3, F64(0, 0, 1, 0, 1, 1), StyleBlock(5, texture));
    const auto bitmap = [](bool packed, const std::string& pixels) {
        return Unused(9) + String8("b") + Unused(1 + 92) + U32(24, 1, 1) + UnusedWords(7) + U32(packed) +
               UnusedWords(2) + pixels + UnusedWords(2) + Base(104, 1, 1, 3, 2);
    };
    const std::string font = UnusedWords(8) + std::string(300, 'f') + '\0' + Unused(25);
    const std::string text = Base(104, 0, 0, 0, 0) + StyleBlock() + UnusedWords(23) + Unused(41) + font + U32(1) +
                             UnusedWords(1) + font + String8("DejaVu Sans") + Unused(29) + U32('L') + UnusedWords(4) +
                             U32(10000, 0, 20000, 30000) + UnusedWords(51) + Unused(32) + F64(1) + Unused(24 + 12) +
                             UnusedWords(10) + String8("t") + Unused(25);
    // Classes and objects are numbered in one row: ECircle 1, its circle 2, the next circle 3,
    // EPicture 4, the picture 5, the circle inside 6, EEllipse 7. That leads to 0x8007 here and to
    // 15 for EBitmap below. 0x8002 names an object and not a class; in a picture it is passed
    // over, leaving no child and taking no number.
    const std::string inner = U16(0x8001) + circle + U16(0x8002) + Class("EEllipse", 108) + ellipse + U16(0x8004) +
                              WpcPicture(1, U16(0x8007) + ellipse);
    const std::string file =
        Wpc(8, Class("ECircle", 100) + circle + U16(0x8001) + circle + Class("EPicture", 104) + WpcPicture(4, inner) +
                   Class("CPointDrille", 104) + drill + Class("EPath", 107) + path + Class("EBitmap", 104) +
                   bitmap(false, U8(3, 2, 1)) + U16(0x8000 + 15) + bitmap(true, UnusedWords(1) + U32(2) + "zz") +
                   Class("ETextLine", 104) + text);
    const ObjectPtr group = Import<CVX_VornObjectImporterWpc>(file);
    ASSERT_TRUE(group && group->Children().size() == 8);
    EXPECT_EQ(Describe(group->GetChild(1)->GetBounds()), "0,3 1,4");
    EXPECT_EQ(Describe(group->GetChild(2)->GetChild(2)->GetChild(0)->GetBounds()), "0,0 4,2");
    EXPECT_EQ(Describe(group->GetChild(3)), "0,4 1,4 1,3 0,3 0,4z; 0,4 1,3; 1,4 0,3");
    EXPECT_EQ(FillTypeOf(*group->GetChild(4)), FillType::Pattern);
    EXPECT_EQ(FirstPixelOf(*group->GetChild(5)), 0x010203u);
    EXPECT_EQ(Describe(group->GetChild(6)->GetBounds()), "1,2 3,3");
    CVX_VornObject& letter = *group->GetChild(7)->GetChild(0);
    // The letter's box is in units of 1/10000: 1, 0 to 2, 3, which is mirrored within the
    // drawing's height of 4.
    EXPECT_EQ(Describe(letter.GetBounds()), "1,1 2,4");
    EXPECT_NE(Describe(&letter).find("2,4"), std::string::npos); // the foot of the L
    TryDamagedCopies<CVX_VornObjectImporterWpc>(file);

    // Built from the inside out, so the last round makes the outermost picture. That one comes
    // first in the file and has to introduce the class, which the others call number 3. Seventy
    // levels are refused.
    std::string deep = U16(0x8001) + circle;
    for (int depth = 0; depth < 70; ++depth)
        deep = (depth == 69 ? Class("EPicture", 104) : U16(0x8003)) + WpcPicture(1, deep);
    // Each fault follows a good circle, yet the whole file is refused. At the top level even
    // 0x8002 is a fault, and the case of a class name matters.
    for (const std::string& faulty :
         {deep, U16(0x8002), Class("Epath", 107) + path, Class("EPicture", 104) + WpcPicture(-1, "")})
        EXPECT_FALSE(Import<CVX_VornObjectImporterWpc>(Wpc(2, Class("ECircle", 100) + circle + faulty)));
}

} // namespace
