/*
 * Tests the plot and FCM files a page is exported to, and the batch conversion of SVG drawings to
 * FCM. A test puts shapes on the fixture's page, exports them with the current options, and checks
 * the written text or bytes or reads the file again with the matching importer. Shapes and options
 * stay in effect for later exports of the same test until they are removed or changed. The batch
 * tests work on paths and a temporary folder instead.
 */
#include "document/effects/effect_settings.h"
#include "document/effects/stone_shapes.h"
#include "document/style/line_style.h"
#include "formats/export/exported_page.h"
#include "formats/export/fcm_batch.h"
#include "formats/export/fcm_exporter.h"
#include "formats/export/image_export.h"
#include "formats/export/plt_exporter.h"
#include "formats/foreign/fcm/fcm_file.h"
#include "formats/foreign/fcm/importer.h"
#include "formats/foreign/file_cursor.h"
#include "formats/foreign/hpgl/importer.h"

#include <algorithm>

namespace {

using namespace std::string_literals;

constexpr const char* Square = "<path d='M96 96H192V192H96Z'/>";

std::string Words(std::initializer_list<int32_t> words)
{
    return {reinterpret_cast<const char*>(words.begin()), 4 * words.size()};
}

// Reads a whole FCM file and demands that nothing is left over behind its contents.
std::vector<CVX_FcmPiece> PiecesOf(const CVX_FilePath& file)
{
    FileCursor in;
    CVX_FcmFile contents;
    EXPECT_TRUE(in.Open(file) && contents.Read(in) && in.Left() == 0);
    return contents.pieces;
}

class MachineFiles : public ExportedPage {
protected:
    std::string Plot()
    {
        EXPECT_TRUE(CVX_VornObjectExporterPlt().Export(project, &page, file, options));
        return file.ReadAll().value_or("");
    }
    // Cuts off the fixed text around the moves: 23 characters up to and including "P0;" and 10 for
    // the closing "PU0,0;!PG;". Both numbers must follow any change of that text.
    std::string Moves()
    {
        const std::string plot = Plot();
        return plot.substr(23, plot.size() - 23 - 10);
    }
    ptrdiff_t CountMoves(char pen) { return std::ranges::count(Moves(), pen); }

    std::vector<CVX_FcmPiece> Pieces()
    {
        EXPECT_TRUE(CVX_VornObjectExporterFcm().Export(project, &page, file, options));
        return PiecesOf(file);
    }
};

TEST_F(MachineFiles, APlotCountsFromTheChosenCorner)
{
    EXPECT_EQ(Plot(), "IN;VS32,1;PW0.350,1;P0;PU0,0;!PG;");
    Add(Square);
    EXPECT_EQ(Moves(), "PU1016,1016;PD2032,1016;PD2032,2032;PD1016,2032;PD1016,1016;");
    // The mat is now 24 inches high and 12 wide. Counted from the right, the corner at 1 inch lies
    // at 11 * 1016 = 11176; from the bottom it lies at 23 * 1016 = 23368.
    project.SetMatSize(24, 12);
    for (const auto& [origin, start] : {std::pair{PlotterOrigin::TopRight, "PU11176,1016;"},
                                        {PlotterOrigin::BottomLeft, "PU1016,23368;"},
                                        {PlotterOrigin::BottomRight, "PU11176,23368;"}}) {
        options.plotterOrigin = origin;
        EXPECT_TRUE(Moves().starts_with(start)) << Moves();
    }
    EXPECT_EQ(options.height, 24);
}

TEST_F(MachineFiles, APlotComesBackUprightFromEveryCorner)
{
    Add("<path d='M100.3 96h96v48z'/>");
    for (const auto origin :
         {PlotterOrigin::TopLeft, PlotterOrigin::TopRight, PlotterOrigin::BottomLeft, PlotterOrigin::BottomRight}) {
        options.plotterOrigin = origin;
        Plot();
        // The importer isn't told the corner, so a drawing mirrored by the wrong guess would show
        // here. It also moves the drawing to 0,0, so the start at 100.3,96 isn't expected back.
        const ObjectPtr read = CVX_VornObjectImporterPlt().Import(file);
        ASSERT_TRUE(read);
        const Point corners[] = {{0, 0}, {96, 0}, {96, 48}};
        for (size_t i = 0; i < std::size(corners); ++i)
            EXPECT_LT(Distance(read->Path().Subpaths().at(0)->Points().at(i)->Position(), corners[i]), 0.1);
    }
}

TEST_F(MachineFiles, APlotsCurvesAreAsFineAsChosen)
{
    Add("<path d='M96 0C96 53.02 53.02 96 0 96' fill='none'/>");
    Add("<path d='M9 9C9 10 10 10 11 10' fill='none'/>");
    for (const auto& [resolution, lines] :
         {std::pair{CurveResolution::Low, 39}, {CurveResolution::Normal, 53}, {CurveResolution::High, 159}}) {
        options.curveResolution = resolution;
        EXPECT_EQ(CountMoves('D'), lines + 3);
    }
}

TEST_F(MachineFiles, GetWhatIsCut)
{
    // The welded squares overlap and become one outline. The hidden square and the shape at 2000,
    // beyond the mat's right edge at 1152, are left out, and blackout drops the hole of the last
    // shape. That leaves two outlines and two pieces.
    Add(Square).SetWeld(true);
    Add("<path d='M150 150H250V250H150Z'/>").SetWeld(true);
    Add(Square).SetVisible(false);
    Add("<path d='M2000 0h9v9z'/>");
    Add("<path d='M300 0h90v90h-90zM310 10h9v9h-9z'/>").SetStyle(ObjectStyle::Blackout, true);
    EXPECT_EQ(CountMoves('U'), 2);
    EXPECT_EQ(Pieces().size(), 2u);

    page.Root().RemoveAllChildren();
    Add("<path d='M1056 96H1300' fill='none'/>");
    // The line would run to 1300 but is trimmed at the mat's edge of 12 inches, 12 * 1016 = 12192.
    EXPECT_EQ(Moves(), "PU11176,1016;PD12192,1016;");

    page.Root().RemoveAllChildren();
    CVX_VornLineStyle* dashes = GetLineStyleList().FindStored({.lengths = {10, 10}, .stroke_custom = true});
    Add("<path d='M10 10h95' fill='none' stroke='red'/>").SetDashStyle(dashes, true);
    // Along the 95 units, dashes start at 0, 20, 40, 60 and 80, so there are five; in the FCM file
    // they are five paths of one piece.
    EXPECT_EQ(CountMoves('U'), 5);
    EXPECT_EQ(Pieces().at(0).paths.size(), 5u);

    page.Root().RemoveAllChildren();
    const std::string two = "<path d='M0 0h9v9z'/><path d='M1 1h9v9z'/>"; // the mask that fades them isn't cut
    Add("<g opacity='.5'>" + two + "</g>");
    EXPECT_EQ(CountMoves('U'), 2);

    page.Root().RemoveAllChildren();
    const double spacing = 0.25;
    Add(Square).SetPierceSettings(&spacing, true);
    EXPECT_GE(CountMoves('U'), 16);
    EXPECT_EQ(CountMoves('U'), CountMoves('D'));
}

TEST_F(MachineFiles, AnFcmFileByteByByte)
{
    Add("<path d='M0 0H96C96 48 48 96 0 96V48' fill='none' stroke='yellow'/>").SetCutDrawType(CutDrawType::Draw);
    Pieces();
    const std::string bytes = *file.ReadAll();
    // One and Center are the bits of the floats 1 and 1270, written as integers so that Words can
    // take them. The shape is 1 inch or 2540 file units wide, which puts its center at 1270.
    constexpr int Thumbnail = 62 + 1200, One = 0x3F800000, Center = 0x449EC000; // 1270
    const std::string head = "#FCM0100\x01\x84\xD7\x17" + Words({29 + 6 + Thumbnail}) + "abc\0\0\0\0\0\3a\0b\0c\0"s +
                             "\1 \0\1 \0\3\3"s + Words({Thumbnail}) + "BM";
    EXPECT_EQ(bytes.substr(0, head.size()), head);
    // Points count from the piece's center: the corner 0,0 becomes -1270,-1270 and the first
    // control point 96,48 becomes 1270,0.
    const std::string path = Words({4, 5, 3, 0, 0, -1270, -1270}) + Words({0, 1, 1270, -1270}) +
                             Words({1, 1, 1270, 0, 0, 1270, -1270, 1270}) + Words({0, 1, -1270, 0});
    // The 92 is the size of path in bytes, 23 words of 4.
    const std::string piece =
        Words({0, 0, 2540, 2540, 1, One, 0, 0, One, Center, Center, 0, 0, 4, 4}) + "\1A01" + Words({1, 92}) + path;
    // The head already holds the thumbnail's first two bytes, so going back 2 and then over the
    // whole thumbnail lands right behind it.
    EXPECT_EQ(bytes.substr(head.size() - 2 + Thumbnail),
              "1WEB" + Words({100, 16, 0, 29667, 29880, 700, 1, 0, int(piece.size()), 1}) + "\0\0"s + piece);

    const auto white_bytes = std::ranges::count(bytes.substr(head.size() + 60, 1200), '\xFF');
    EXPECT_TRUE(white_bytes > 800 && white_bytes < 1050) << white_bytes;
}

TEST_F(MachineFiles, AnFcmFileHasAPieceForEachTopLevelObjectAndComesBack)
{
    EXPECT_TRUE(Pieces().empty());
    Add("<g><path d='M0 0H48V48Z'/><g><circle cx='200' cy='100' r='48'/></g></g>");
    Add(Square).SetCutDrawType(CutDrawType::PrintCutPrint);
    for (int i = 0; i < 100; ++i)
        Add(Square).SetCutDrawType(CutDrawType::PrintCutCut);
    const std::vector<CVX_FcmPiece> pieces = Pieces();
    // The group with its nested circle is one piece and the squares to cut are 100 more; the
    // square that is for printing is left out.
    ASSERT_EQ(pieces.size(), 101u);
    EXPECT_EQ(pieces[0].paths.size(), 2u);
    EXPECT_EQ(pieces[1].paths.at(0).flags.Bits(), 6u);
    // Names start at A01, so the 100th piece is B00 and the 101st is B01.
    EXPECT_LT(file.ReadAll()->find("\1B00"), file.ReadAll()->rfind("\1B01"));

    const ObjectPtr read = CVX_VornObjectImporterFcm().Import(file);
    ASSERT_TRUE(read && read->Children().size() == 101);
    const CVX_VornSubpath& circle = *read->GetChild(0)->Path().Subpaths().at(1);
    EXPECT_TRUE(circle.closed && AreNear(circle.GetBounds().Center(), {200, 100}, 0.02));
    EXPECT_NEAR(circle.GetBounds().Width(), 96, 0.04);
}

TEST_F(MachineFiles, ShapesThatCrossHaveNoHoleWhenAnFcmFileComesBack)
{
    // The outer squares share the area from 50 to 60. In a single path that area could become a
    // hole, so the importer has to part the four contours into two shapes.
    Add("<g><path d='M0 0H60V60H0ZM20 20H40V40H20Z'/><path d='M50 50H90V90H50ZM60 70H80V80H60Z'/></g>");
    EXPECT_EQ(Pieces().size(), 1u);
    const ObjectPtr read = CVX_VornObjectImporterFcm().Import(file);
    ASSERT_TRUE(read && read->Children().size() == 2);
    for (const ObjectPtr& shape : read->Children())
        EXPECT_EQ(shape->Path().Subpaths().size(), 2u) << "its own hole stays";
}

TEST_F(MachineFiles, RhinestonesAreCirclesInAnFcmFile)
{
    const CVX_RhinestoneSettings stones;
    CVX_VornObject& shape = Add(Square);
    shape.SetRhinestoneSettings(&stones, true);
    const auto& contours = shape.GetEffectivePath().Subpaths();
    const std::vector<CVX_FcmPath> paths = Pieces().at(0).paths;
    ASSERT_TRUE(paths.size() > 4 && paths.size() == contours.size());
    EXPECT_EQ(paths[0].flags.Bits(), 0x12u);
    EXPECT_NEAR(paths[0].radius, contours[0]->GetBounds().Width() / 96 * 1270, 0.51);
    EXPECT_NEAR(CVX_VornObjectImporterFcm().Import(file)->GetBounds().left, shape.GetEffectivePath().outlineBounds.left,
                0.1);
}

TEST_F(MachineFiles, AFullDiskLeavesTheOldFile)
{
    Add(Square);
    file.WriteAll("precious", true);
    CVX_VornObjectExporterFcm fcm;
    CVX_VornObjectExporterPlt plt;
    CVX_VornImageExport png(PictureFormat::Png), jpeg(PictureFormat::Jpeg), bmp(PictureFormat::Bmp),
        tiff(PictureFormat::Tiff);
    options.resolution = 10;
    for (auto* exporter : std::initializer_list<CVX_VornObjectExporter*>{&fcm, &plt, &png, &jpeg, &bmp, &tiff}) {
        EXPECT_FALSE(exporter->Export(project, nullptr, file, options));
        // The comma keeps the temporary FullDisk alive until Export has returned, and ends it
        // before the result is checked. In a statement of its own it would be gone before the
        // export began.
        const bool written = (FullDisk(20), exporter->Export(project, &page, file, options));
        EXPECT_FALSE(written);
    }
    EXPECT_EQ(file.ReadAll(), "precious");
}

TEST(FcmBatch, NamesStayInTheOutputFolderAndDiffer)
{
    // A converter remembers the names it has given out, so the order of the calls below matters.
    FcmBatchConverter flat(CVX_FilePath(L"/out"), false), mirrored(CVX_FilePath(L"/out"), true);
    const auto output = [](FcmBatchConverter& converter, const wchar_t* file) {
        return converter.MakeOutputPath(CVX_FilePath(L"/src"), CVX_FilePath(file)).GetPath();
    };
    EXPECT_EQ(output(flat, L"/src/a/x.SVG"), L"/out/x.fcm");
    EXPECT_EQ(output(flat, L"/src/b/X.svg"), L"/out/X (2).fcm");
    EXPECT_EQ(output(mirrored, L"/src/a/b.svgz"), L"/out/a/b.fcm");
    // The name src2 begins like src but isn't inside it, so the folder a isn't mirrored. A path
    // that climbs out with ".." likewise lands directly in the output folder.
    EXPECT_EQ(output(mirrored, L"/src2/a/c.svg"), L"/out/c.fcm");
    EXPECT_EQ(output(mirrored, L"/src/../d.svg"), L"/out/d.fcm");
}

TEST(FcmBatch, ADrawingBecomesOnePieceOrSaysThatItFailed)
{
    const TemporaryFolder folder;
    const CVX_FilePath drawing(folder.Path(L"a.svg")), output(folder.Path(L"x/y/a.fcm"));
    drawing.WriteAll("<svg><path d='M50 50h9v9z'/><path d='M90 90h9v9z'/></svg>", true);
    ASSERT_TRUE(FcmBatchConverter::ConvertFile(drawing, output));
    EXPECT_EQ(PiecesOf(output).at(0).paths.size(), 2u);
    // The first can't get its folder because a.svg is a file; the second is given an FCM file
    // where a drawing is expected.
    EXPECT_FALSE(FcmBatchConverter::ConvertFile(drawing, CVX_FilePath(folder.Path(L"a.svg/a.fcm"))));
    EXPECT_FALSE(FcmBatchConverter::ConvertFile(output, output));
}

} // namespace
