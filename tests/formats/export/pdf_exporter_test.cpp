/*
 * Exports a page to PDF and checks the result in three ways: by the operators in the content
 * stream, by reading the file with the PDF importer, and by the ink on a printed sheet. Add turns
 * SVG text into objects on the page, and Export writes them with the fixture's current options.
 * SVG counts 96 units to the inch and PDF 72, and PDF counts upwards from the bottom, so a y of 0
 * on the 11 inch mat becomes 792.
 */
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/project/tile_settings.h"
#include "document/style/gradient.h"
#include "formats/export/pdf_exporter.h"
#include "formats/pdf/importer.h"
#include "formats/pdf/reader/document.h"
#include "formats/svg/importer.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/files.h"
#include "testing/disk.h"
#include "testing/printed_sheet.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

constexpr size_t Nowhere = std::string::npos;

class PdfExport : public testing::Test {
protected:
    PdfExport()
    {
        RegisterMediaImporters();
        project.SetMatSize(11, 11);
    }

    // What SVG text draws, in internal units
    CVX_VornObject& Add(const std::string& content)
    {
        page.AddObject(CVX_VornObjectImporterSvg().ImportFromMemory("<svg>" + content + "</svg>",
                                                                    ImportFlag::KeepPosition | ImportFlag::At96Dpi),
                       false, nullptr);
        // The svg element itself is the object put on the page, so its first child is the first
        // shape of the text.
        return *page.Root().Children().back()->GetChild(0);
    }

    bool Export() { return CVX_VornObjectExporterPdf().Export(project, &page, file, options); }

    std::string ExportContent()
    {
        EXPECT_TRUE(Export());
        // A missing stream reads as "none", which keeps it apart from the empty stream that an
        // empty page is expected to have.
        std::string content = vxpdf::Document(file).pages.at(0).contents.At(0).Stream().value_or("none");
        std::ranges::replace(content, '\n', ' ');
        return content;
    }

    // The order of these members counts: file takes its path from folder, and page is made in
    // project.
    TemporaryFolder folder;
    CVX_FilePath file{folder.Path(L"a.pdf").c_str()};
    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    CVX_VornExportOptions options;
};

TEST_F(PdfExport, WritesShapesInPointsOnAPageOfTheMatsSize)
{
    EXPECT_EQ(ExportContent(), "");
    EXPECT_EQ(vxpdf::Document(file).pages.at(0).media_box.Numbers(), (std::vector<double>{0, 0, 792, 792}));

    // A miter limit of 10 is PDF's default, so no operator for it is expected in the content.
    Add("<path d='M0 0H96' fill='none' stroke='red'/>").SetMiterLimit(10);
    Add("<path d='M0 0C2 0 4 4 4 8Z' fill='blue'/>").SetSelected(true, false);
    Add("<path d='M0 0H9V9Z'/>").SetVisible(false);
    // Lengths shrink by 0.75: the curve's end at 4,8 becomes 3 and 792 - 6 = 786.
    const std::string filled = "q 0 0 1 rg 0 792 m 1.5 792 3 789 3 786 c 0 792 l h f Q ";
    EXPECT_EQ(ExportContent(), "q 1 0 0 RG 0.75 w 0 792 m 72 792 l S Q " + filled);
    options.selectedOnly = true;
    EXPECT_EQ(ExportContent(), filled);
}

TEST_F(PdfExport, TheCompatibleModeFillsEverythingButDashes)
{
    Add("<path d='M0 0H16' fill='none' stroke='red' stroke-dasharray='4 8'/>");
    Add("<path d='M0 0H9V9Z' fill='none' stroke='red'/>");
    EXPECT_NE(ExportContent().find("[3 6 ] 0 d 0 792 m 12 792 l S"), Nowhere);
    options.compatible = true;
    const std::string content = ExportContent();
    // The dash pattern is gone and the dashes are lines of their own: 3 points drawn, 6 skipped, 3
    // drawn.
    EXPECT_NE(content.find("0 792 m 3 792 l 9 792 m 12 792 l S"), Nowhere) << content;
    EXPECT_NE(content.find(" B "), Nowhere);
}

TEST_F(PdfExport, GradientsAndClipsComeBack)
{
    Add("<defs><linearGradient id='g' gradientUnits='userSpaceOnUse' x1='0' x2='96' y1='0' y2='0'>"
        "<stop offset='0' stop-color='red'/><stop offset='1' stop-color='blue'/></linearGradient>"
        "<clipPath id='c'><rect width='48' height='48'/></clipPath></defs>"
        "<rect width='96' height='96' fill='url(#g)' clip-path='url(#c)'/>");
    ASSERT_TRUE(Export());
    const ObjectPtr back = ImportPdf(file, 0).object;
    const CVX_VornObject& clipped = *back->GetChild(0);
    ASSERT_EQ(clipped.GetClipMode(), ClipMode::Path);
    // A clipped object comes back as a group with the shape as child 0 and its clip as child 1.
    EXPECT_NEAR(clipped.GetChild(1)->GetBounds().right, 48, 1e-3);
    const CVX_VornGradient* gradient = nullptr;
    clipped.GetChild(0)->GetGradient(gradient);
    ASSERT_TRUE(gradient);
    // ToColorRef has blue in the high byte, so this is the blue of the last stop.
    EXPECT_EQ(gradient->stops.back().color.ToColorRef(), 0xFF0000u);
    EXPECT_TRUE(AreNear(gradient->displayed.end, {96, 0}, 1e-3));
}

TEST_F(PdfExport, BlendsWithWhitePaperAndFadesPatternsOnce)
{
    // Screen over white paper gives white, so this black square leaves no ink. What remains is the
    // pattern from 192 to 288 units, 2 to 3 inches. Faded twice, its opacity would be 0.75 * 0.75
    // = 0.5625 instead of 0.75.
    Add("<rect width='96' height='96' style='mix-blend-mode:screen'/>");
    CVX_VornObject& shape = Add("<rect x='192' y='192' width='96' height='96' fill-opacity='.75'/>");
    CVX_Image black;
    black.Allocate(9, 9, 24);
    std::ranges::fill(black.pixels, uint8_t{0});
    CVX_VornPatternFill pattern;
    ASSERT_TRUE(pattern.SetFromPicture(black) && shape.SetPatternFill(&pattern));
    shape.SetFillType(FillType::Pattern);
    ASSERT_TRUE(Export());
    ExpectInk(PrintedSheet(file.GetPath()).FindInk(), {2, 2, 3, 3});
}

TEST_F(PdfExport, PicturesKeepTheirPlaceAndJpegFilesTheirBytes)
{
    CVX_Image picture;
    picture.Allocate(8, 4, 24);
    std::fill_n(picture.pixels.data(), picture.pixels.size(), 90);
    const std::string jpeg = picture.EncodeJpeg().value();
    const CVX_FilePath photo(folder.Path(L"photo.jpg").c_str());
    ReplaceWholeFile(photo.GetPath(), jpeg);
    auto made = std::make_unique<CVX_VornObjectImage>(), loaded = std::make_unique<CVX_VornObjectImage>();
    ASSERT_TRUE(made->SetPicture(picture, WriteSideFiles) && loaded->SetPictureFromFile(photo));
    page.AddObject(std::move(made), false, nullptr);
    page.AddObject(std::move(loaded), false, nullptr);

    // The picture of 8 by 4 pixels is 6 by 3 points, and its lower edge lies at 792 - 3 = 789.
    EXPECT_TRUE(ExportContent().starts_with("q 6 0 0 3 0 789 cm /R1 Do Q"));
    EXPECT_NE(file.ReadAll()->find(jpeg), Nowhere);
    EXPECT_EQ(ImportPdf(file, 0).object->Children().size(), 2u);
    options.compatible = true;
    EXPECT_EQ(ExportContent(), "");
}

TEST_F(PdfExport, EachTileIsAFileOfItsSize)
{
    Add("<rect x='10' y='10' width='150' height='20'/>");
    const CVX_VornTileSettings tiling = {.tiles = {{{0, 0, 96, 192}}, {{96, 0, 192, 192}}}};
    options.tiled = true;
    options.tiles = &tiling;
    ASSERT_TRUE(Export());
    // The first tile keeps the chosen name, and the second adds its number to it.
    const CVX_FilePath second(folder.Path(L"a.pdf_T02.pdf"));
    EXPECT_EQ(vxpdf::Document(second).pages.at(0).media_box.Numbers(), (std::vector<double>{0, 0, 72, 144}));
    // The rectangle runs from 10 to 160 and is cut at 96, which leaves 86 units in the first tile
    // and 64 in the second.
    EXPECT_NEAR(ImportPdf(file, 0).object->GetBounds().Width(), 86, 0.1);
    EXPECT_NEAR(ImportPdf(second, 0).object->GetBounds().Width(), 64, 0.1);
}

TEST_F(PdfExport, AFailureLeavesTheOldFile)
{
    ReplaceWholeFile(file.GetPath(), "old");
    EXPECT_FALSE(CVX_VornObjectExporterPdf().Export(project, nullptr, file, options));
    {
        // The block ends the full disk before the old contents are checked. The count of 1 shows
        // that no partly written file stays behind.
        const FullDisk full(100);
        EXPECT_FALSE(Export());
    }
    EXPECT_EQ(file.ReadAll(), "old");
    EXPECT_EQ(folder.Count(), 1);
}

} // namespace
