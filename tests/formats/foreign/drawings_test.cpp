// DXF, DWG and HPGL
#include "formats/foreign/dxf/importer.h"
#include "formats/foreign/foreign_files.h"
#include "formats/foreign/hpgl/importer.h"
#include "platform/system/cancel.h"

#include <algorithm>
#include <filesystem>

namespace {

// Codes and values, with blanks in place of the ends of lines
std::string Dxf(const std::string& entities, const std::string& blocks = "", const std::string& header = "",
                const std::string& layers = "")
{
    std::string text = "0 SECTION 2 HEADER " + header + " 0 ENDSEC 0 SECTION 2 TABLES 0 TABLE 2 LAYER 70 9 " + layers +
                       " 0 ENDTAB 0 ENDSEC 0 SECTION 2 BLOCKS " + blocks + " 0 ENDSEC 0 SECTION 2 ENTITIES " +
                       entities + " 0 ENDSEC 0 EOF ";
    // Codes and values take turns line by line, so a doubled blank would become an empty line and
    // shift every pair behind it. For the same reason no value may contain a blank.
    text.erase(std::unique(text.begin(), text.end(), [](char a, char b) { return a == ' ' && b == ' '; }), text.end());
    std::ranges::replace(text, ' ', '\n');
    return text;
}

// As a text in a script; % becomes a zero
std::string Escaped(const std::string& text)
{
    // A raw line end would break a quoted JavaScript text, so it is written as a backslash and an
    // n.
    std::string escaped;
    for (const char letter : text)
        escaped += letter == '\n' ? "\\n" : letter == '%' ? "\\0" : std::string(1, letter);
    return escaped;
}

class Drawings : public ForeignFiles {
protected:
    ObjectPtr ReadDxf(const std::string& text) { return Import<CVX_VornObjectImporterDxf>(text); }
};

const std::string Line = " 0 LINE 10 0 20 0 11 10 21 0 ";

TEST_F(Drawings, DxfEntities)
{
    // DXF's y runs upwards and changes sign. In the first case the second line ends 0.1 from the
    // first, so it is turned round and joined. Arcs are cut every 11.25 degrees: from 345 to 0
    // there is one point in between. A normal of -1 (code 230) mirrors an ARC in x, taking its
    // centre from 20 to -20, but leaves an ELLIPSE's centre and axis alone and only reverses its
    // turn.
    const std::pair<std::string, std::string> cases[] = {
        {Line + "0 LINE 10 10 20 5 11 10.1 21 0 0 LINE 10 50 20 0 11 60 21 0", "[0,0 10,0 10,-5 | 50,0 60,0]"},
        {"0 CIRCLE 10 5 20 5 40 2", "3,-5 ~5,-3 ~7,-5 ~5,-7 ~3,-5z"},
        {"0 ARC 10 0 20 0 40 10 50 345 51 0", "9.66,2.59 ~9.98,0.65 ~10,0"},
        {"0 ARC 10 20 20 0 40 10 50 0 51 10 230 -1", "-30,0 ~-29.85,-1.74"},
        {"0 LWPOLYLINE 70 1 10 0 20 0 10 9 20 0 10 9 20 9", "0,0 9,0 9,-9 0,0z"},
        {"0 LWPOLYLINE 70 1 10 0 20 0 10 10 20 0 42 1", "0,0 10,0 ~5,-5 ~0,0z"},
        {"0 LWPOLYLINE 10 0 20 0 42 -1 10 10 20 0 42 1 10 10 20 0", "0,0 ~5,-5 ~10,0 10,0"},
        {"0 POLYLINE 10 7 20 7 0 VERTEX 10 0 20 0 42 1 0 VERTEX 10 10 20 0 0 SEQEND 0 VERTEX 10 1 20 1",
         "0,0 ~5,5 ~10,0"},
        {"0 ELLIPSE 10 5 20 5 11 0 21 4 40 0.5 41 0 42 6.2831853072", "5,-9 ~3,-5 ~5,-1 ~7,-5 ~5,-9z"},
        {"0 ELLIPSE 10 0 20 0 11 10 21 0 40 0.5 41 0 42 0.19635 230 -1", "10,0 ~9.81,0.98"},
        {"0 TEXT 10 0 20 0 1 a 0 HATCH 10 1 20 1 0 XLINE 10 0 20 0 11 1 21 0", "none"},
        {Line + "0 LINE 10 nan 20 5 11 10 21 0 0 CIRCLE 10 0 20 0 40 1e300", "0,0 10,0"},
        {"0 SPLINE 71 3 40 0 40 1 10 0 20 0 10 1 20 1", "none"},
    };
    std::string all;
    for (const auto& [entities, expected] : cases) {
        EXPECT_EQ(Describe(ReadDxf(Dxf(entities))), expected) << entities;
        all += entities + " ";
    }
    TryDamagedCopies<CVX_VornObjectImporterDxf>(Dxf(all));

    const ObjectPtr only = ReadDxf(Dxf(Line));
    EXPECT_EQ(only->name, L"design.ext");
    EXPECT_EQ(FillTypeOf(*only), FillType::None);
    // Cut after the 2 of the radius 25, the file would still read as a circle of radius 2, so an
    // object that the end breaks off is dropped.
    const std::string two = Dxf(Line + "0 CIRCLE 10 5 20 5 40 25");
    EXPECT_EQ(Describe(ReadDxf(two.substr(0, two.find("25") + 1))), "0,0 10,0");
    EXPECT_FALSE(ReadDxf("a letter\nto a friend\n"));
}

TEST_F(Drawings, DxfCurvesStayOnTheirWay)
{
    // A bulge is the tangent of a quarter of the arc's angle: tan(37.5 degrees) = 0.767. Both ends
    // lie 100 from the origin, and 0.3 looks between the nodes, where a curve could stray.
    const ObjectPtr arc = ReadDxf(Dxf("0 LWPOLYLINE 10 100 20 0 42 0.76732699 10 -86.60254 20 50")); // 150 degrees
    for (const PathSegment& segment : arc->Path().Subpaths().at(0)->Segments())
        EXPECT_NEAR(Length(segment.Bezier().PointAt(0.3)) / unit, 100, 0.03);
    // 90 / 11.25 = 8 pieces, which have 9 nodes.
    EXPECT_EQ(ReadDxf(Dxf("0 ARC 10 0 20 0 40 10 50 0 51 90"))->CountNodes(false), 9);

    const std::string file =
        Dxf("0 SPLINE 71 3 40 0 40 0 40 0 40 0 40 2 40 2 40 2 40 2 10 0 20 0 10 0 20 8 10 8 20 8 10 8 20 0");
    const ObjectPtr spline = ReadDxf(file);
    const auto& points = spline->Path().Subpaths().at(0)->Points();
    // The curve becomes 30 pieces, so point 15 is its middle, where y is (3 * 8 + 3 * 8) / 8 = 6.
    ASSERT_EQ(points.size(), 31u);
    EXPECT_EQ(Describe(points[15]->Position()) + " " + Describe(points[30]->Position()), "4,-6 8,0");
    TryDamagedCopies<CVX_VornObjectImporterDxf>(file);

    // Given by points on it
    EXPECT_EQ(Describe(ReadDxf(Dxf("0 SPLINE 71 3 11 0 21 0 11 6 21 6 11 12 21 0"))), "0,0 ~6,-6 ~12,0");
    EXPECT_EQ(ReadDxf(Dxf("0 SPLINE 70 1 71 3 11 0 21 0 11 6 21 6 11 12 21 0"))->CountNodes(false), 3);

    // The weight of 0.7071 on the corner makes this a true quarter circle. Without weights the
    // middle would be 7.5, 7.5, which is 10.6 from the centre.
    const ObjectPtr quarter = ReadDxf(Dxf("0 SPLINE 71 2 40 0 40 0 40 0 40 1 40 1 40 1 41 1 41 0.70710678 41 1 "
                                          "10 10 20 0 10 10 20 10 10 0 20 10")); // a circle's
    for (const CVX_VornPathPoint* point : quarter->Path().Subpaths().at(0)->Points())
        EXPECT_NEAR(Length(point->Position()) / unit, 10, 1e-6);
}

TEST_F(Drawings, DxfShowsWhatItsLayersShow)
{
    // Flag 1 freezes Cold, and a negative color switches Off off. Fine's 420 holds 0x123456, which
    // wins over its 62.
    const std::string layers = "0 LAYER 2 Cut 70 0 62 1 0 LAYER 2 Cold 70 1 62 3 0 LAYER 2 Off 70 0 62 -4 "
                               "0 LAYER 2 Fine 70 0 62 12 420 1193046 0 LAYER 2 0 70 0 62 7 ";
    const auto line = [](int y, const std::string& codes) {
        return ToUtf8(Format(L"0 LINE 10 0 20 %d 11 9 21 %d ", y, y)) + codes + " ";
    };
    const std::string block =
        "0 BLOCK 2 A " + line(20, "8 0") + line(21, "8 CUT 62 0") + line(22, "8 Cold") + "0 ENDBLK ";
    const std::string shown = line(1, "8 CUT") + line(2, "8 Fine") + line(3, "8 Cut 62 5") + line(4, "8 Cut 62 21") +
                              line(5, "8 0") + "0 INSERT 2 A 8 Off 62 3 0 INSERT 2 A 8 Cut 62 3 10 50 ",
                      hidden = line(6, "8 Cold") + line(7, "8 OFF") + line(8, "8 Cut 60 1") + line(9, "67 1") +
                               "0 INSERT 2 A 8 Cold 0 TEXT 8 Cold 1 a ";
    ObjectPtr drawing = ReadDxf(Dxf(shown + hidden, block, "", layers));
    ASSERT_TRUE(drawing);
    std::string colors;
    // Lists the objects that hold no others, each with its start and stroke color. Blue is in the
    // highest byte, so red reads 0000ff.
    const auto list = [&](const auto& self, const CVX_VornObject& object) -> void {
        for (const ObjectPtr& child : object.Children())
            self(self, *child);
        if (!object.IsContainer())
            colors +=
                ToUtf8(Format(L"%s:%06x ", FromUtf8(Describe(object.Path().Subpaths()[0]->Points()[0]->Position())),
                              ColorOf(object, &CVX_VornObject::GetStrokeColor)));
    };
    list(list, *drawing);
    EXPECT_EQ(colors, "0,-1:0000ff 0,-2:563412 0,-3:ff0000 0,-4:7f9fff 0,-5:000000 "
                      "0,-21:00ff00 50,-20:0000ff 50,-21:00ff00 ");
    EXPECT_EQ(drawing->GetChild(0)->name.ToUtf8(), "Cut");
    EXPECT_EQ(drawing->GetChild(4)->name.ToUtf8(), "") << "everything lies on this layer at first";

    EXPECT_EQ(Describe(ReadDxf(Dxf(line(9, "67 1")))), "0,-9 9,-9") << "there is only the sheet";
    // The lines meet at 9, 1 but differ in color, so they are not joined.
    EXPECT_EQ(ReadDxf(Dxf(line(1, "62 1") + "0 LINE 10 9 20 1 11 9 21 5 62 2"))->Children().size(), 2u)
        << "each color is cut by itself";
}

TEST_F(Drawings, DxfSaysWhatItLeavesOut)
{
    CVX_VornObjectImporterDxf importer;
    // The SOLID is reached only through the INSERT of A. Nothing inserts B, and the IMAGE with 67
    // 1 lies on the sheet.
    importer.Import(
        Write(Dxf(Line + "0 MTEXT 1 a 0 DIMENSION 2 D 0 HATCH 2 SOLID 0 3DFACE 10 1 0 XLINE 10 0 0 IMAGE 67 1 "
                         "0 INSERT 2 A",
                  "0 BLOCK 2 A 0 SOLID 10 1 0 ENDBLK 0 BLOCK 2 B 0 IMAGE 0 ENDBLK")));
    EXPECT_EQ(importer.left_out,
              LeftOut::Texts | LeftOut::Dimensions | LeftOut::Patterns | LeftOut::Bodies | LeftOut::Others);
    for (const std::string kind : {"POINT", "RAY", "XLINE", "SPLINE", "POLYLINE"}) {
        // Cleared by hand, so that a flag set by one kind cannot pass for the next one's.
        importer.left_out = {};
        importer.Import(Write(Dxf(Line + "0 " + kind + " 10 1 20 1 ")));
        EXPECT_EQ(importer.left_out, LeftOut::Others) << kind;
    }
}

TEST_F(Drawings, DxfLinesAreJoinedInAnyOrder)
{
    constexpr int Count = 2000;
    std::string lines;
    // 777 and 2000 share no factor, so every position comes up once, out of order: 0, 777, 1554,
    // 331. Each line ends 0.1 above the start of its neighbour; the two ends merge, which leaves
    // 2001 points of 4000.
    for (int i = 0; i < Count; ++i) {
        const double x = i * 777 % Count * 1.27; // its ends fall on round numbers of internal units
        lines += ToUtf8(Format(L"0 LINE 10 %.2f 20 0 11 %.2f 21 0.1 ", x, x + 1.27));
    }
    const ObjectPtr shape = ReadDxf(Dxf(lines));
    EXPECT_EQ(shape->CountSubpaths(true), 1);
    EXPECT_EQ(shape->CountPoints(true), Count + 1);
}

TEST_F(Drawings, DxfLinesThatComeRoundAreClosed)
{
    const std::string two_sides = "0 LINE 10 0 20 0 11 9 21 0 0 LINE 10 9 20 0 11 9 21 9 ";
    // The first ends 0.1 from the start; the arc runs from 9, 9 to 0, 0 and meets it. A gap of 1
    // stays open.
    for (const auto& [last, closed] : {std::pair{"0 LINE 10 9 20 9 11 0 21 0.1 ", true},
                                       {"0 ARC 10 4.5 20 4.5 40 6.364 50 45 51 225 ", true},
                                       {"0 LINE 10 9 20 9 11 0 21 1 ", false}})
        EXPECT_EQ(ReadDxf(Dxf(two_sides + last))->Path().Subpaths().at(0)->closed, closed) << last;
}

TEST_F(Drawings, DxfUnits)
{
    // Lengths come out in millimetres: ten inches are 254, ten thousandths of an inch 0.254, shown
    // as 0.25. Code 0 and the unknown 77 count as millimetres.
    for (const auto& [code, end] : {std::pair{"0", "10"},
                                    {"1", "254"},
                                    {"2", "3048"},
                                    {"4", "10"},
                                    {"5", "100"},
                                    {"6", "10000"},
                                    {"9", "0.25"},
                                    {"10", "9144"},
                                    {"77", "10"}}) {
        // $LUNITS has its value under code 70 too; taken for the unit, its 2 would mean feet.
        EXPECT_EQ(Describe(ReadDxf(Dxf(Line, "", std::string("9 $INSUNITS 70 ") + code + " 9 $LUNITS 70 2"))),
                  std::string("0,0 ") + end + ",0");
    }
    EXPECT_FALSE(ReadDxf(Dxf(Line, "", "9 $INSUNITS 70 19")));
    EXPECT_EQ(error, ForeignError::TooLarge);
}

TEST_F(Drawings, DxfInsertsArePlacedNestedAndLimited)
{
    // outer also inserts itself, which adds nothing to the result. BAR's base point 5, 0 is the
    // point that gets placed.
    const std::string blocks = "0 BLOCK 2 outer 10 0 20 0 0 INSERT 2 Bar 10 0 20 3 0 INSERT 2 outer 0 ENDBLK "
                               "0 BLOCK 2 BAR 10 5 20 0" +
                               Line + "0 ENDBLK";
    const std::string file =
        Dxf("0 INSERT 2 BAR 10 100 20 0 41 2 50 90 0 INSERT 2 outer 10 0 20 0 42 -1 0 INSERT 2 missing "
            "0 INSERT 2 BAR 10 0 20 50 70 2 44 20",
            blocks);
    // The first INSERT doubles x and turns by 90 degrees, so the bar reaches (10 - 5) * 2 = 10 to
    // either side of 100,0, upright. In the second, a y factor of -1 takes the bar from 3 to -3,
    // shown as 3. The last one repeats in two columns, 20 apart.
    EXPECT_EQ(Describe(ReadDxf(file)), "[[100,10 100,-10] | [[-5,3 5,3]] | [-5,-50 5,-50] | [15,-50 25,-50]]");
    TryDamagedCopies<CVX_VornObjectImporterDxf>(file);

    // A would be placed 900 million times, each time with 30000 copies of an empty block. Nothing
    // would be drawn, so a limit on shapes alone would not stop it.
    EXPECT_FALSE(ReadDxf(
        Dxf("0 INSERT 2 A 70 30000 71 30000", "0 BLOCK 2 A 0 INSERT 2 B 70 30000 0 ENDBLK 0 BLOCK 2 B 0 ENDBLK")));
    EXPECT_EQ(error, ForeignError::TooLarge);
}

TEST_F(Drawings, BinaryDxf)
{
    // In the binary form the code decides the size of its value: texts end in a zero, 310 has a
    // length byte and raw bytes, 90 has 32 bits, 70 has 16 and coordinates are doubles. One wrong
    // size would derail everything behind it.
    const auto text = [](int code, const char* value) { return U16(code) + value + '\0'; };
    const std::string file = std::string("AutoCAD Binary DXF\r\n\x1A") + '\0' + text(0, "SECTION") +
                             text(2, "ENTITIES") + text(0, "LWPOLYLINE") + U16(310) + U8(2, 0, 0) + U16(90) + U32(2) +
                             U16(70, 0, 10) + F64(1) + U16(20) + F64(2) + U16(10) + F64(30) + U16(20) + F64(4) +
                             text(0, "ENDSEC");
    EXPECT_EQ(Describe(ReadDxf(file)), "1,-2 30,-4");
    TryDamagedCopies<CVX_VornObjectImporterDxf>(file);
}

TEST_F(Drawings, DwgGoesThroughItsReaderOrSaysWhyNot)
{
    CVX_VornObjectImporterDxf importer;
    const ImportFailure expected =
        importer.dwg_reader.Exists() ? ImportFailure::UnreadableDwg : ImportFailure::NoDwgReader;
    EXPECT_EQ(ImportDwg(Write("AC1018" + Unused(200), L"a.dwg"), 0).failure, expected);

    const CVX_FilePath file = Write(Dxf(Line), L"a.DWG");
    // cat prints the file unchanged, standing for a reader that hands over DXF on its standard
    // output.
    importer.dwg_reader = CVX_FilePath(L"/bin/cat");
    EXPECT_EQ(Describe(importer.Import(file)), "0,0 10,0");
    importer.dwg_reader = CVX_FilePath(folder.Path(L"missing"));
    EXPECT_FALSE(importer.Import(file));
    EXPECT_EQ(importer.GetError(), ForeignError::NoDwgReader);

    importer.dwg_reader = CVX_FilePath(L"/bin/sh"); // which runs the file, and never ends
    int questions = 0;
    // Answers no once and yes from then on, so the import has to ask again while the program
    // sleeps.
    const CancelScope cancel([&] { return ++questions > 1; });
    EXPECT_FALSE(importer.Import(Write("exec sleep 999", L"a.dwg")));
    EXPECT_GE(questions, 2);
}

// A stand-in for the library has its two habits: the unit comes and goes under different names, and texts end in zeros.
TEST_F(Drawings, DwgKeepsItsUnitAndAllOfItsText)
{
    CVX_VornObjectImporterDxf importer;
    if (!importer.dwg_reader.Exists())
        GTEST_SKIP() << "built without the reader";
    const std::filesystem::path reader = NativePath(folder.Path(L"dwg_to_dxf"));
    // The copy runs beside the script written below and loads that one.
    std::filesystem::copy(NativePath(importer.dwg_reader.GetPath()), reader);
    Write("-", L"libdxfrw.wasm");
    // The header starts with INSUNITS, but the export looks for $INSUNITS. Unless the reader
    // carries the 1 across, CODE becomes 0 and the line ends at 10 instead of 254.
    Write(R"(
        var variables = {INSUNITS: 1};
        var header = {
            getVar: name => name in variables ? {getInt: () => variables[name]} : null,
            addInt: (name, value) => { variables[name] = value; },
        };
        var createModule = () => Promise.resolve({
            DRW_Version: {},
            DRW_Database: function () { this.header = header; },
            DRW_FileHandler: function () {
                this.fileImport = () => {};
                this.fileExport = () => drawing_as_dxf.replace('CODE', variables.$INSUNITS || 0);
            },
        });
        var drawing_as_dxf = ')" +
              Escaped(Dxf("999 a%" + Line, "", "9 $INSUNITS 70 CODE")) + "';",
          L"libdxfrw.js");
    importer.dwg_reader = CVX_FilePath(folder.Path(L"dwg_to_dxf"));
    EXPECT_EQ(Describe(importer.Import(Write("AC1018", L"a.dwg"))), "0,0 254,0");
}

TEST_F(Drawings, PlotFiles)
{
    unit = 1;
    // 1016 plotter units are one inch, or 96 internal units, and y is mirrored within the drawing.
    // Of an odd number of coordinates the last is dropped, as in PD1016,0,1016,-1016,0. The lines
    // after the two long TB commands lie side by side, the second starting 100 beyond the end of
    // the first; what follows the bare TB1 is not drawn.
    const std::pair<std::string, std::string> cases[] = {
        {"IN;PU0,0;PD1016,0;PD1016,1016;PD0,0;", "0,96 96,96 96,0 0,96z"},
        {"IN;PU0,0;PR;PD1016,0,0,1016,-1016,-1016;", "0,96 96,96 96,0 0,96z"},
        {"PU0,0;PD100,0;\r\nPU0,200;PD100,200;PG;", "0,18.9 9.45,18.9; 0,0 9.45,0"},
        {"PD1016 2032", "0,192 96,0"},
        {"PU5,5,0,0;PD1016,0,1016,-1016,0;PU;PA0,0;PD;PA1016,1016;PU;PA9,9;PDx;", "0,96 96,96 96,192; 0,96 96,0"},
        {";:H A U1016,0 D2032,0 DF U0,0 D0,1016 ", "96,96 192,96; 0,96 0,0"},
        {"TB1,0,1016;PU0,0;PD1016,0;PG;TB1,0,1016;PU0,0;PD1016,0;TB1;PU0,0;PD0,999;", "[0,0 96,0 | 196,0 292,0]"},
        {"IN;SP1;PD99999999999999,1;", "none"},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(Describe(Import<CVX_VornObjectImporterPlt>(text)), expected) << text;
        TryDamagedCopies<CVX_VornObjectImporterPlt>(text);
    }
    EXPECT_EQ(FillTypeOf(*Import<CVX_VornObjectImporterPlt>(cases[0].first)), FillType::None);

    CVX_VornObjectImporterPlt importer;
    // Byte 3 ends the label, so the PU behind it is a command again. This label holds a byte
    // outside ASCII and is reported as left out.
    EXPECT_EQ(Describe(importer.Import(Write("PU0,0;LB\xE4\x03PU0,0;PD1016,0;"))), "0,0 96,0");
    EXPECT_EQ(importer.left_out, LeftOut::Texts);
}

TEST_F(Drawings, PlotsHaveArcsAreasAndLabels)
{
    unit = 1;
    const std::string corner = "PU0,0;PD0,0;PU";
    // 718.42, 718.42 lies at 45 degrees on a circle of radius 1016. SC maps 0 to 10 and 0 to 5
    // onto the square of IP. SI gives the letter size in centimetres: 1.27 by 2.54 is 48 by 96.
    // DI0,1 makes the text run upwards, where two letters of 48 with an advance of 72 take 120.
    for (const auto& [text, bounds] : {
             std::pair{"PA1016,1016;CI1016;", "0,0 192,192"},
             {"PA1016,0;PD;AA0,0,90;", "0,0 96,96"},
             {"PA1016,0;PD;AR-1016,0,-90;", "0,0 96,96"},
             {"PA0,1016;PD;AT718.42,718.42,1016,0;", "0,0 96,96"},
             {"PA0,0;EW1016,0,90;", "0,0 96,96"},
             {"EW,100,0,90;", "none"},
             {"PA0,0;RA1016,2032;", "0,0 96,192"},
             {"PA0,0;PM0;PD1016,0,1016,1016;PM2;EP;FP", "0,0 96,96"},
             {"IP0,0,1016,1016;SC0,10,0,5;PA0,0;PD10,5;", "0,0 96,96"},
             {"PE<=??:H_", "none"},
             {"SI1.27,2.54;PA0,0;LBH\x03", "0,0 48,96"},
             {"SI1.27,2.54;DI0,1;PA0,0;LBHH\x03", "0,0 96,120"},
         }) {
        const ObjectPtr drawing = Import<CVX_VornObjectImporterPlt>(text);
        const Bounds box = drawing ? drawing->GetBounds() : Bounds();
        // Adding 0.0 turns -0.0 into 0.0, which would otherwise print as -0.
        EXPECT_EQ(drawing ? ToUtf8(Format(L"%.0f,%.0f %.0f,%.0f", box.left + 0.0, box.top + 0.0, box.right, box.bottom))
                          : "none",
                  bounds)
            << text;
        TryDamagedCopies<CVX_VornObjectImporterPlt>(text);
    }
    std::string labels = "IN;";
    // None of these labels has the byte 3 that ends the others, yet the line behind them is still
    // drawn. Searching the rest of the text for it at each label would mean reading up to 3
    // million characters a million times.
    for (int i = 0; i < 1'000'000; ++i)
        labels += "LB;";
    EXPECT_EQ(Describe(Import<CVX_VornObjectImporterPlt>(labels + "PU0,0;PD1016,0;")), "0,0 96,0");
}

} // namespace
