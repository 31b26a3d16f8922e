/*
 * Exports a page to SVG and checks either the exact text or the objects that the SVG importer
 * makes of it. Add puts SVG text on the page, Export writes the file and returns its text, and
 * ReadBack imports what was written last, so it has to follow an Export. The leaves of the
 * original page and of the imported tree are then compared by index, which relies on both having
 * the same drawing order. Options stay set between the exports of a test, and the resolution of 96
 * makes a pixel equal to one internal unit.
 */
#include "document/effects/effect_settings.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/export/exported_page.h"
#include "formats/export/svg_exporter.h"
#include "formats/svg/importer.h"
#include "foundation/encodings/base64_codec.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

constexpr size_t Nowhere = std::string::npos;

class SvgExport : public testing::Test {
protected:
    SvgExport()
    {
        project.SetMatSize(11, 8.5);
        options.resolution = 96;
    }

    // What SVG text draws, in internal units
    CVX_VornObject& Add(const std::string& content)
    {
        // The id of the wrapping svg becomes the name of the group around the shapes, which tests
        // look for as "layer".
        page.AddObject(CVX_VornObjectImporterSvg().ImportFromMemory("<svg id='layer'>" + content + "</svg>",
                                                                    ImportFlag::KeepPosition | ImportFlag::At96Dpi),
                       false, nullptr);
        return *page.Root().Children().back()->GetChild(0);
    }

    std::string Export()
    {
        EXPECT_TRUE(CVX_VornObjectExporterSvg().Export(project, &page, file, options));
        return file.ReadAll().value_or("");
    }

    // Drops the header, which must end in the text searched for; 11 is the length of that text,
    // with the line break as one character.
    static std::string Body(const std::string& text) { return text.substr(text.find("preserve\">\n") + 11); }

    static ObjectLinks LeavesOf(CVX_VornObject& object)
    {
        ObjectLinks leaves;
        object.CollectLeaves(leaves, 0);
        return leaves;
    }

    // The importer must use the scale of the export, so the flag for 96 dpi is given just when the
    // options say 96.
    ObjectPtr ReadBack(const std::wstring& name = L"a.svg")
    {
        return CVX_VornObjectImporterSvg().Import(CVX_FilePath(folder.Path(name)),
                                                  ImportFlag::KeepPosition |
                                                      FlagIf(options.resolution == 96, ImportFlag::At96Dpi));
    }

    static std::string Png()
    {
        CVX_Image picture;
        picture.Allocate(4, 2, 24);
        std::ranges::fill(picture.pixels, 90);
        return *picture.EncodePng();
    }
    // The picture has 4 by 2 pixels but fills 40 by 10 units. Without preserveAspectRatio='none'
    // it would be fitted to 20 by 10, and the bounds compared later would differ.
    const std::string image =
        "<image x='100' y='20' width='40' height='10' preserveAspectRatio='none' xlink:href='data:image/png;base64," +
        CVX_Base64Codec::Encode(Png()) + "'/>";

    TemporaryFolder folder;
    CVX_FilePath file{folder.Path(L"a.svg")};
    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    CVX_VornExportOptions options;
};

void ExpectNear(const Bounds& a, const Bounds& b, double tolerance = 0.01)
{
    EXPECT_TRUE(AreNear({a.left, a.top}, {b.left, b.top}, tolerance) &&
                AreNear({a.right, a.bottom}, {b.right, b.bottom}, tolerance))
        << a.left << " " << a.top << " " << a.right << " " << a.bottom;
}

} // namespace

TEST_F(SvgExport, TheWholeText)
{
    // At 72 dpi lengths shrink by 0.75, so 40 becomes 30 and .444444444 becomes 0.333333. The line
    // from 0,0 to 0,0 has no length and isn't written, and neither is the hidden group. In the
    // name, set on the first path, the character 1 is dropped because XML 1.0 doesn't allow it,
    // and the one beyond 16 bits must become a single reference even where wchar_t holds it in two
    // parts.
    Add("<path d='M0 0L0 0 40 0C1 2 3 4 .444444444 8z' fill='#1a2b3c' stroke='red'/><g visibility='hidden'><line "
        "x2='1'/></g>"
        "<line x2='4' fill='none' stroke='blue' stroke-dasharray='4 2'/>")
        .name = L"\"<é中\U0001F389\x01\n";
    options.resolution = 72;
    EXPECT_EQ(Export(),
              "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n<!-- Vornatel -->\n"
              "<!DOCTYPE svg PUBLIC \"-//W3C//DTD SVG 1.1//EN\" \"http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd\">\n"
              "<svg version=\"1.1\" xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" "
              "xmlns:vorn=\"urn:vornatel:svg\" vorn:dpi=\"72\" x=\"0px\" y=\"0px\" width=\"612px\" height=\"792px\" "
              "viewBox=\"0 0 612 792\" xml:space=\"preserve\">\n<g id=\"layer\">\n"
              "<path id=\"&quot;&lt;&#xe9;中&#x1f389;&#x0a;\" style=\"fill:#1A2B3C;stroke:#FF0000;stroke-width:0.75;\" "
              "d=\"M 0 0 L 30 0 C 0.75 1.5 2.25 3 0.333333 6 L 0 0 z\"/>\n"
              "<path style=\"fill:none;stroke:#0000FF;stroke-width:0.75;stroke-dasharray:3,1.5;\" d=\"M 0 0 L 3 0 \"/>\n"
              "</g>\n\n</svg>");
    // Nothing here sets the width, so the export has filled it in from the mat.
    EXPECT_EQ(options.width, 8.5);
}

TEST_F(SvgExport, OutlinesComeBackInEveryUnit)
{
    Add("<g transform='rotate(20)'><circle cx='300' cy='200' r='80'/><path d='M400 9q50 190 100 50'/></g>" + image);
    const ObjectLinks originals = LeavesOf(page.Root());
    for (const ExportUnits units :
         {ExportUnits::Pixels, ExportUnits::Inches, ExportUnits::Centimeters, ExportUnits::Millimeters}) {
        options.units = units;
        Export();
        const ObjectPtr read = ReadBack();
        const ObjectLinks leaves = LeavesOf(*read);
        ASSERT_EQ(leaves.size(), 3u);
        for (size_t i = 0; i < leaves.size(); ++i) {
            ExpectNear(leaves[i]->GetBounds(), originals[i]->GetBounds());
            EXPECT_EQ(leaves[i]->CountOwnPoints(), originals[i]->CountOwnPoints());
            EXPECT_EQ(leaves[i]->GetType(), originals[i]->GetType());
        }
    }
    // The units are still millimeters from the last round of the loop. The mat of 8.5 by 11 inches
    // is 215.9 by 279.4 mm, and the viewBox counts thousandths of a millimeter.
    EXPECT_NE(Export().find("width=\"215.9mm\" height=\"279.4mm\" viewBox=\"0 0 215900 279400\""), Nowhere);
}

TEST_F(SvgExport, ClipGroupsAndGradientsOrTheirPlainForms)
{
    Add("<clipPath id='c'><g><line x2='7'/></g></clipPath><path id='n' d='M0 0H5V9' fill='url(#g)' "
        "clip-path='url(#c)'/>"
        "<radialGradient id='g' cx='1' cy='2' r='3' gradientUnits='userSpaceOnUse'><stop stop-color='red' "
        "stop-opacity='.5'/><stop offset='1'/>"
        "</radialGradient><line x2='12' stroke='red' stroke-dasharray='4'/>" +
        image);
    std::string body = Body(Export());
    // The exporter makes up the clip's id, so it is taken from the text up to the closing quote
    // and used in the checks below.
    const size_t id = body.find("CLIP");
    const std::string clip = body.substr(id, body.find('"', id) - id);
    EXPECT_TRUE(
        body.starts_with("<radialGradient id=\"grad1\" gradientUnits=\"userSpaceOnUse\" cx=\"1\" cy=\"2\" r=\"3\">"
                         "<stop offset=\"0\" style=\"stop-color:rgb(255,0,0);stop-opacity:0.5\" />"
                         "<stop offset=\"1\" style=\"stop-color:rgb(0,0,0);stop-opacity:1\" /></radialGradient>"))
        << body;
    EXPECT_NE(body.find("<g id=\"\">\n<defs>\n<clipPath id=\"" + clip + "\">\n<path style="), Nowhere) << body;
    EXPECT_NE(body.find("L 7 0 \"/>\n</clipPath>\n</defs>\n<g id=\"\" clip-path=\"url(#" + clip +
                        ")\">\n<path id=\"n\" " + "style=\"fill:url(#grad"),
              Nowhere)
        << body;

    options.compatible = true;
    // The compatible form is written at 72 dpi although the options still say 96.
    EXPECT_NE(Export().find("vorn:dpi=\"72\" viewBox=\"0 0 612 792\""), Nowhere);
    body = Body(Export());
    for (const char* absent : {"clip", "grad", "<image", "dasharray", "layer"})
        EXPECT_EQ(body.find(absent), Nowhere) << absent;
    // The gradient is replaced by a plain color, the red of its first stop.
    EXPECT_NE(body.find("fill:#FF0000;"), Nowhere);
    // With dashes and gaps of 4, the line of 12 is drawn from 0 to 4 and from 8 to 12, which at
    // 0.75 gives 0 to 3 and 6 to 9.
    EXPECT_NE(body.find("d=\"M 0 0 L 3 0 M 6 0 L 9 0 "), Nowhere) << body;
}

TEST_F(SvgExport, MasksKeepTheirGroups)
{
    // The white bar reaches from -90 to 110, but by default a mask ends 10% outside the box of the
    // masked shape, here at -5 and 55. The bar therefore needs a clip inside the mask.
    Add("<mask id='m'><path fill='white' d='M-90 0h200v9h-200z'/></mask><path d='M0 0h50v9h-50z' mask='url(#m)'/>"
        "<g opacity='.5'><path d='M0 0h9v9z'/><path d='M0 0h9v9z'/></g><linearGradient id='g'><stop/>"
        "<stop offset='1' stop-color='red'/></linearGradient><path d='M0 0h9v9z' stroke='url(#g)'/>");
    const std::string body = Body(Export()), mask = body.substr(body.find("<mask"), body.find("</mask>"));
    EXPECT_NE(mask.find("clip-path=\"url"), Nowhere) << "it ends at its borders\n" << body;
    EXPECT_NE(body.find("fill-opacity:0.5"), Nowhere);
    // No shape has the gradient as its fill, so a match must come from the stroke, whose gradient
    // is written as a fill.
    EXPECT_NE(body.find("fill:url(#grad1)"), Nowhere) << "the colors of the line";

    options.compatible = true; // where nothing is masked, nothing may cover the drawing
    EXPECT_EQ(Body(Export()).find("fill-opacity:0.5"), Nowhere);
}

TEST_F(SvgExport, LooksComeBack)
{
    Add("<path d='M0 0H96V50Z' fill='url(#g)' fill-opacity='.5' stroke='red' stroke-opacity='.25' stroke-width='7.5' "
        "stroke-linecap='round' stroke-linejoin='bevel' stroke-miterlimit='9' stroke-dasharray='12 6' "
        "style='mix-blend-mode:multiply'/><path d='M0 0H96V50Z' fill='lime' fill-rule='evenodd'/>"
        "<radialGradient id='g' fx='.4' gradientTransform='rotate(30)'><stop/><stop offset='1' stop-color='red'/>"
        "</radialGradient>");
    const ObjectLinks originals = LeavesOf(page.Root());
    for (const ExportUnits units : {ExportUnits::Pixels, ExportUnits::Millimeters}) {
        options.units = units;
        Export();
        const ObjectPtr read = ReadBack();
        // The list of leaves ends with this statement, but the object belongs to the tree that
        // read holds.
        const CVX_VornObject &was = *originals[0], &is = *LeavesOf(*read)[0];
        for (const auto number : {&CVX_VornObject::GetFillOpacity, &CVX_VornObject::GetStrokeOpacity,
                                  &CVX_VornObject::GetStrokeWidth, &CVX_VornObject::GetMiterLimit})
            EXPECT_NEAR(ValueOf(is, number), ValueOf(was, number), 1e-4);
        EXPECT_EQ(ValueOf(is, &CVX_VornObject::GetStrokeCap), StrokeCap::Round);
        EXPECT_EQ(ValueOf(is, &CVX_VornObject::GetStrokeJoin), StrokeJoin::Bevel);
        EXPECT_EQ(ValueOf(is, &CVX_VornObject::GetBlendMode), BlendMode::Multiply);
        EXPECT_EQ(ValueOf(is, &CVX_VornObject::GetFillType), FillType::Gradient); // in spite of the dashes
        EXPECT_EQ(is.GetDashStyle()->GetPattern(), (std::vector<double>{12, 6}));
        // The first path names no fill rule and SVG's default is nonzero, so Winding is right for
        // it, while the second asks for evenodd.
        EXPECT_EQ(ValueOf(is, &CVX_VornObject::GetFillRule), FillRule::Winding);
        EXPECT_EQ(ValueOf(*LeavesOf(*read)[1], &CVX_VornObject::GetFillRule), FillRule::EvenOdd);

        const CVX_VornGradient& gradient = *ValueOf(is, &CVX_VornObject::GetGradient);
        const CVX_VornGradient& first = *ValueOf(was, &CVX_VornObject::GetGradient);
        EXPECT_NEAR(gradient.ellipse.m11, first.ellipse.m11, 1e-3);
        EXPECT_TRUE(AreNear(gradient.displayed.start, first.displayed.start, 0.01));
        EXPECT_TRUE(AreNear(gradient.displayed.end, first.displayed.end, 0.01));
        EXPECT_NEAR(Distance(gradient.displayed.end, gradient.displayed.end_radius),
                    Distance(first.displayed.end, first.displayed.end_radius), 0.01);
    }
}

TEST_F(SvgExport, EffectsStandForTheirShape)
{
    CVX_VornObject& frame = Add("<path d='M0 0H96V96H0zM20 20H40V40H20z'/>");
    // A capital M stands for the start of a contour; neither the hex colors nor the group's name
    // contain one.
    const auto count_contours = [&] { return std::ranges::count(Body(Export()), 'M'); };
    EXPECT_EQ(count_contours(), 2);
    frame.SetStyle(ObjectStyle::Blackout, true);
    EXPECT_EQ(count_contours(), 1);
    frame.SetStyle(ObjectStyle::Normal, true);
    const double spacing = 0.1;
    frame.SetPierceSettings(&spacing, true);
    Export();
    // Pierced holes may be written as moves or as lines, so both letters are counted. The two
    // outlines measure 464 units, nearly 5 inches, which at a spacing of 0.1 gives well over 20.
    EXPECT_GT(std::ranges::count(Body(Export()), 'L') + count_contours(), 20);
}

TEST_F(SvgExport, ThePathOfATextIsNotSeen)
{
    ASSERT_TRUE(Add("<path d='M0 0H96V96H0z'/>").MakeGuidePath(false));
    EXPECT_EQ(Export().find("<path"), Nowhere);
}

TEST_F(SvgExport, APatternIsAClippedPictureOfTheShapesSize)
{
    RegisterMediaImporters();
    const CVX_FilePath tile(folder.Path(L"tile.png"));
    tile.WriteAll(Png(), true);
    CVX_VornPatternFill pattern;
    ASSERT_TRUE(pattern.SetFromFile(tile));
    CVX_VornObject& shape = Add("<rect x='10' y='20' width='30' height='40'/>");
    shape.SetPatternFill(&pattern);
    shape.SetFillType(FillType::Pattern);
    shape.SetBlendMode(BlendMode::Multiply);
    options.units = ExportUnits::Millimeters;
    Export();
    const ObjectPtr read = ReadBack();
    const ObjectLinks leaves = LeavesOf(*read);
    // The pattern comes back as a picture and the shape that clips it. The picture is as large as
    // the shape, not as the tile of 4 by 2 pixels, and carries the shape's blend mode.
    ASSERT_EQ(leaves.size(), 2u);
    EXPECT_EQ(leaves[0]->GetType(), CVX_VornObjectType::Image);
    EXPECT_EQ(leaves[0]->GetParent()->GetClipMode(), ClipMode::Path);
    EXPECT_EQ(ValueOf(*leaves[0], &CVX_VornObject::GetBlendMode), BlendMode::Multiply);
    ExpectNear(leaves[0]->GetBounds(), shape.GetBounds());
}

TEST_F(SvgExport, SelectedShapesAndTheMarks)
{
    UseCutterWithMarks();
    Add("<rect id='chosen' x='200' y='200' width='99' height='99'/><line id='other' x2='5'/>").SetSelected(true, true);
    options.selectedOnly = options.withRegMarks = true;
    const std::string text = Export();
    EXPECT_NE(text.find("chosen"), Nowhere);
    EXPECT_EQ(text.find("other"), Nowhere);
    // The marks are written although selectedOnly is on and they aren't part of the selection.
    EXPECT_NE(text.find("<g id=\"Reg Marks\">\n<path"), Nowhere);

    page.Root().RemoveAllChildren();
    options.withRegMarks = false;
    Add("<clipPath id='c'><rect width='9' height='9'/></clipPath><rect width='99' height='99' clip-path='url(#c)'/>");
    LeavesOf(page.Root())[0]->SetSelected(true, false);
    Export();
    // Just one leaf is selected, yet the bounds are those of the clip, 9 rather than 99, so the
    // clip is exported along with the shape it belongs to.
    ExpectNear(ReadBack()->GetBounds(), {0, 0, 9, 9});
}

TEST_F(SvgExport, TilesAreCutAndMovedToTheirCorner)
{
    Add("<rect x='10' y='10' width='150' height='20'/><rect x='20' y='50' width='9' height='9'/>" + image);
    CVX_VornTileSettings tiling = {.tiles = {{{0, 0, 96, 192}}, {{96, 0, 192, 192}}}};
    tiling.column_overlap = 0.125;
    tiling.column_overlap_on = true;
    options.tiled = true;
    options.tiles = &tiling;
    // An overlap of 0.125 inch adds 12 units on both sides, so the first tile spans -12 to 108 and
    // is 120 wide.
    EXPECT_NE(Export().find("viewBox=\"0 0 120 192\""), Nowhere);
    // Moved by 12, the rectangle starts at 10 + 12 = 22 and is cut at the tile's edge of 120. Cut
    // shapes get a wider tolerance than the picture below, which is moved whole.
    ExpectNear(LeavesOf(*ReadBack())[0]->GetBounds(), {22, 10, 120, 30}, 0.1);
    const ObjectPtr second = ReadBack(L"a.svg_T02.svg");
    // The second tile spans 84 to 204. The small square at 20 lies outside and is left out, the
    // long rectangle ends at 160 - 84 = 76, and the picture starts at 100 - 84 = 16.
    ASSERT_EQ(LeavesOf(*second).size(), 2u);
    ExpectNear(LeavesOf(*second)[0]->GetBounds(), {0, 10, 76, 30}, 0.1);
    ExpectNear(LeavesOf(*second)[1]->GetBounds(), {16, 20, 56, 30});

    // A folder now stands where the second tile has to go. The export must report failure even
    // though the first tile's own path is still free.
    const CVX_FilePath blocked(folder.Path(L"a.svg_T02.svg"));
    ASSERT_TRUE(blocked.Delete() && blocked.CreateFolder());
    EXPECT_FALSE(CVX_VornObjectExporterSvg().Export(project, &page, file, options));
}

TEST_F(SvgExport, AFullDiskLeavesTheOldFile)
{
    Add("<circle r='5'/>");
    file.WriteAll("old", true);
    // The disk stays full until the test ends, which doesn't hinder the checks, as they just read
    // the file and count the folder's entries.
    const FullDisk full(200);
    EXPECT_FALSE(CVX_VornObjectExporterSvg().Export(project, &page, file, options));
    EXPECT_EQ(file.ReadAll(), "old");
    EXPECT_EQ(folder.Count(), 1);
}
