// DXF, DWG and HPGL
#include "formats/foreign/dxf/importer.h"
#include "formats/foreign/foreign_files.h"
#include "formats/foreign/hpgl/importer.h"
#include "formats/import/cancel.h"

#include <algorithm>

namespace {

// Codes and values, with blanks in place of the ends of lines
std::string Dxf(const std::string& entities, const std::string& blocks = "", const std::string& header = "")
{
    std::string text = "0 SECTION 2 HEADER " + header + " 0 ENDSEC 0 SECTION 2 BLOCKS " + blocks +
                       " 0 ENDSEC 0 SECTION 2 ENTITIES " + entities + " 0 ENDSEC 0 EOF ";
    text.erase(std::unique(text.begin(), text.end(), [](char a, char b) { return a == ' ' && b == ' '; }), text.end());
    std::ranges::replace(text, ' ', '\n');
    return text;
}

class Drawings : public ForeignFiles {
protected:
    ObjectPtr ReadDxf(const std::string& text) { return Import<CVX_VornObjectImporterDxf>(text); }
};

const std::string Line = " 0 LINE 10 0 20 0 11 10 21 0 ";

TEST_F(Drawings, DxfEntities)
{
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
        {"0 ELLIPSE 10 0 20 0 11 5 21 0 0 TEXT 10 0 20 0 1 a 0 HATCH 10 1 20 1 0 XLINE 10 0 20 0 11 1 21 0", "none"},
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
    const std::string two = Dxf(Line + "0 CIRCLE 10 5 20 5 40 25");
    EXPECT_EQ(Describe(ReadDxf(two.substr(0, two.find("25") + 1))), "0,0 10,0");
    EXPECT_FALSE(ReadDxf("a letter\nto a friend\n"));
}

TEST_F(Drawings, DxfCurvesStayOnTheirWay)
{
    const ObjectPtr arc = ReadDxf(Dxf("0 LWPOLYLINE 10 100 20 0 42 0.76732699 10 -86.60254 20 50")); // 150 degrees
    for (const PathSegment& segment : arc->Path().Subpaths().at(0)->Segments())
        EXPECT_NEAR(Length(segment.Bezier().PointAt(0.3)) / unit, 100, 0.03);
    EXPECT_EQ(ReadDxf(Dxf("0 ARC 10 0 20 0 40 10 50 0 51 90"))->CountNodes(false), 9);

    const std::string file =
        Dxf("0 SPLINE 71 3 40 0 40 0 40 0 40 0 40 2 40 2 40 2 40 2 10 0 20 0 10 0 20 8 10 8 20 8 10 8 20 0");
    const ObjectPtr spline = ReadDxf(file);
    const auto& points = spline->Path().Subpaths().at(0)->Points();
    ASSERT_EQ(points.size(), 31u);
    EXPECT_EQ(Describe(points[15]->Position()) + " " + Describe(points[30]->Position()), "4,-6 8,0");
    TryDamagedCopies<CVX_VornObjectImporterDxf>(file);
}

TEST_F(Drawings, DxfLinesAreJoinedInAnyOrder)
{
    constexpr int Count = 2000;
    std::string lines;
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
    for (const auto& [last, closed] : {std::pair{"0 LINE 10 9 20 9 11 0 21 0.1 ", true},
                                       {"0 ARC 10 4.5 20 4.5 40 6.364 50 45 51 225 ", true},
                                       {"0 LINE 10 9 20 9 11 0 21 1 ", false}})
        EXPECT_EQ(ReadDxf(Dxf(two_sides + last))->Path().Subpaths().at(0)->closed, closed) << last;
}

TEST_F(Drawings, DxfUnits)
{
    for (const auto& [code, end] : {std::pair{"0", "10"},
                                    {"1", "254"},
                                    {"2", "3048"},
                                    {"4", "10"},
                                    {"5", "100"},
                                    {"6", "10000"},
                                    {"9", "0.25"},
                                    {"10", "9144"},
                                    {"77", "10"}}) {
        EXPECT_EQ(Describe(ReadDxf(Dxf(Line, "", std::string("9 $INSUNITS 70 ") + code + " 9 $LUNITS 70 2"))),
                  std::string("0,0 ") + end + ",0");
    }
    EXPECT_FALSE(ReadDxf(Dxf(Line, "", "9 $INSUNITS 70 19")));
    EXPECT_EQ(error, ForeignError::TooLarge);
}

TEST_F(Drawings, DxfInsertsArePlacedNestedAndLimited)
{
    const std::string blocks = "0 BLOCK 2 outer 10 0 20 0 0 INSERT 2 Bar 10 0 20 3 0 INSERT 2 outer 0 ENDBLK "
                               "0 BLOCK 2 BAR 10 5 20 0" +
                               Line + "0 ENDBLK";
    const std::string file =
        Dxf("0 INSERT 2 BAR 10 100 20 0 41 2 50 90 0 INSERT 2 outer 10 0 20 0 42 -1 0 INSERT 2 missing "
            "0 INSERT 2 BAR 10 0 20 50 70 2 44 20",
            blocks);
    EXPECT_EQ(Describe(ReadDxf(file)), "[[100,10 100,-10] | [[-5,3 5,3]] | [-5,-50 5,-50] | [15,-50 25,-50]]");
    TryDamagedCopies<CVX_VornObjectImporterDxf>(file);

    EXPECT_FALSE(ReadDxf(
        Dxf("0 INSERT 2 A 70 30000 71 30000", "0 BLOCK 2 A 0 INSERT 2 B 70 30000 0 ENDBLK 0 BLOCK 2 B 0 ENDBLK")));
    EXPECT_EQ(error, ForeignError::TooLarge);
}

TEST_F(Drawings, BinaryDxf)
{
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
    importer.dwg_reader = CVX_FilePath(L"/bin/cat");
    EXPECT_EQ(Describe(importer.Import(file)), "0,0 10,0");
    importer.dwg_reader = CVX_FilePath(folder.Path(L"missing"));
    EXPECT_FALSE(importer.Import(file));
    EXPECT_EQ(importer.GetError(), ForeignError::NoDwgReader);

    importer.dwg_reader = CVX_FilePath(L"/bin/sh"); // which runs the file, and never ends
    int questions = 0;
    const ImportCancelScope cancel([&] { return ++questions > 1; });
    EXPECT_FALSE(importer.Import(Write("exec sleep 999", L"a.dwg")));
    EXPECT_GE(questions, 2);
}

TEST_F(Drawings, PlotFiles)
{
    unit = 1;
    const std::pair<std::string, std::string> cases[] = {
        {"IN;PU0,0;PD1016,0;PD1016,1016;PD0,0;", "0,96 96,96 96,0 0,96z"},
        {"PU0,0;PD100,0;\r\nPU0,200;PD100,200;PG;", "0,19 9,19; 0,0 9,0"},
        {"PD1016 2032", "0,192 96,0"},
        {"PU5,5,0,0;PD1016,0,1016,-1016,0;PA9999,9999;PDx;", "0,0 96,0 96,95"},
        {";:H A U1016,0 D2032,0 DF U0,0 D0,1016 ", "96,96 192,96; 0,96 0,0"},
        {"TB1,0,1016;PU0,0;PD1016,0;PG;TB1,0,1016;PU0,0;PD1016,0;TB1;PU0,0;PD0,999;", "[0,0 96,0 | 196,0 292,0]"},
        {"IN;SP1;PD99999999999999,1;", "none"},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(Describe(Import<CVX_VornObjectImporterPlt>(text)), expected) << text;
        TryDamagedCopies<CVX_VornObjectImporterPlt>(text);
    }
    EXPECT_EQ(FillTypeOf(*Import<CVX_VornObjectImporterPlt>(cases[0].first)), FillType::None);
}

} // namespace
