#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/pdf/importer.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"
#include "testing/disk.h"
#include "testing/pdf_file.h"

#include <gtest/gtest.h>

namespace {

using Objects = std::vector<std::string>;

const std::string Square = " 0 0 72 72 re f ";
const std::string Form = "/Subtype/Form/BBox[0 0 99 99]";
const std::string Cell = "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/Resources<<>>";
const std::string RedToBlue = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";

std::string Hex(const CVX_VornColor& color)
{
    const uint32_t packed = color.ToColorRef();
    return ToUtf8(Format(L"%02X%02X%02X", packed & 255, packed >> 8 & 255, packed >> 16 & 255));
}

// Groups as their names and children; shapes as their fill, stroke and bounds in points
std::string Describe(const CVX_VornObject& object)
{
    if (object.IsContainer()) {
        std::string text =
            object.GetParent() ? ToUtf8(object.name.GetText()) + std::to_string(int(object.GetClipMode())) : "";
        for (const ObjectPtr& child : object.Children())
            text += "{" + Describe(*child) + "}";
        return text;
    }
    FillType fill{};
    StrokeType stroke{};
    CVX_VornColor fill_color, stroke_color;
    double alpha = 1;
    object.GetFillType(fill), object.GetFillColor(fill_color), object.GetFillOpacity(alpha);
    object.GetStrokeType(stroke), object.GetStrokeColor(stroke_color);
    std::string text = fill == FillType::Color ? Hex(fill_color) : fill == FillType::Gradient ? "gradient" : "-";
    text += alpha < 1 ? "*" + std::to_string(int(alpha * 100)) : "";
    text += stroke == StrokeType::Color ? "/" + Hex(stroke_color) : "";
    if (object.GetType() == CVX_VornObjectType::Image)
        text = "img";
    const Bounds& box = object.GetBounds();
    for (const double edge : {box.left, box.top, box.right, box.bottom})
        text += " " + std::to_string(std::lround(edge * 0.75));
    for (const auto& contour : object.Path().Subpaths())
        text += contour->closed ? "" : " open";
    return text;
}

class PdfImport : public testing::Test {
protected:
    PdfImport() { RegisterMediaImporters(); }

    ObjectPtr Import(const std::string& content, const std::string& resources = "", const Objects& objects = {},
                     ImportFlags flags = {})
    {
        ReplaceWholeFile(file.GetPath(), MakePdf({content}, resources, objects));
        return CVX_VornObjectImporterPdf().ImportWithOptions(file, 0, flags);
    }

    std::string Tree(const std::string& content, const std::string& resources = "", const Objects& objects = {})
    {
        const ObjectPtr result = Import(content, resources, objects);
        return result ? Describe(*result) : "none";
    }

    TemporaryFolder folder;
    CVX_FilePath file{folder.Path(L"sign.pdf").c_str()};
};

TEST_F(PdfImport, PathsAndPaints)
{
    const std::pair<std::string, std::string> cases[] = {
        {"1 0 0 1 100 100 cm 1 0 0 rg" + Square, "{FF0000 0 0 72 72}"},
        {"0 0 9 9 re f 0.133333 g 0 90 9 9 re f", "{000000 0 90 9 99}{222222 0 0 9 9}"},
        {"0 0 1 RG 0 0 m 9 0 l 9 9 l b", "{000000/0000FF 0 0 9 9}"},
        {"0 0 m 9 0 l 9 9 l f", "{000000 0 0 9 9}"},
        {"0 0 m 9 0 l 9 9 l B", "{000000/000000 0 0 9 9 open}"},
        {"0 0 9 9 re f 1 0 0 RG 0 0 9 9 re S 0 0 9 9 re f [3] 0 d 0 0 9 9 re S",
         "{000000/FF0000 0 0 9 9}{000000 0 0 9 9}{-/FF0000 0 0 9 9}"},
        {"0 0 m 9 0 l 9 9 l h 500 500 m S", "{-/000000 0 0 9 9}"},
        {"0 0 m 9 0 l 9 9 l h 0 20 l S", "{-/000000 0 0 9 20 open}"},
        {".7071 .7071 -.7071 .7071 9 0 cm 0 0 10 10 re f", "{000000 0 0 14 14}"},
        {"q 1 0 0 rg Q Q Q 5 l 1 2 re" + Square, "{000000 0 0 72 72}"},
        {"BT 1 0 0 rg (a\\) f) Tj ET BI /W 1 ID 0 0 1 1 re f EI % f\n" + Square, "{FF0000 0 0 72 72}"},
        {Square + "/x 0 m" + Square, "{000000 0 0 72 72}"},
        {"0 0 m 999999999999 0 l S" + Square, "{000000 0 0 72 72}"},
        {"99 w 1 J 9 9 m h 20 20 m 20 20 l S", "{-/000000 0 0 12 11 open open}"},
        {"/x 0 m", "none"},
        {"BT (only text) Tj ET", ""},
    };
    for (const auto& [content, tree] : cases)
        EXPECT_EQ(Tree(content), tree) << content;
    EXPECT_TRUE(Tree("0 0 9 9 re n").starts_with("{-/"));
}

TEST_F(PdfImport, LengthsFollowTheMatrixOfTheStroke)
{
    const ObjectPtr result = Import("2 w [3 2] 0 d 0 3 -3 0 99 0 cm 0 0 m 9 9 l S");
    double width = 0;
    result->GetStrokeWidth(width);
    EXPECT_DOUBLE_EQ(width, 8);
    EXPECT_EQ(result->GetChild(0)->GetDashStyle()->GetPattern(), (std::vector<double>{12, 8}));
    EXPECT_TRUE(Import("[3 2] 0 d 0 0 9 9 re B")->GetChild(0)->HasDash());
}

TEST_F(PdfImport, LinesTakeTheirLookFromNamedStatesToo)
{
    const ObjectPtr result = Import("/L gs 0 0 m 9 9 l S", "/ExtGState<</L<</LW 6/LC 1/LJ 2/ML 3/D[[3 2]0]>>>>");
    const CVX_VornObject& line = *result->GetChild(0);
    double width = 0, limit = 0;
    StrokeCap cap{};
    StrokeJoin join{};
    line.GetStrokeWidth(width), line.GetStrokeCap(cap), line.GetStrokeJoin(join), line.GetMiterLimit(limit);
    EXPECT_EQ(std::tuple(width, cap, join, limit), std::tuple(8, StrokeCap::Round, StrokeJoin::Bevel, 3));
    EXPECT_TRUE(line.HasDash());
}

TEST_F(PdfImport, ClipsKeepTheirRule)
{
    for (const auto& [clip, rule] : {std::pair("W", FillRule::Winding), {"W*", FillRule::EvenOdd}}) {
        FillRule found{};
        Import("0 0 9 9 re 3 3 3 3 re " + std::string(clip) + " n" + Square)
            ->GetChild(0)
            ->GetChild(1)
            ->GetFillRule(found);
        EXPECT_EQ(found, rule) << clip;
    }
}

TEST_F(PdfImport, Clips)
{
    EXPECT_EQ(Tree("0 0 72 72 re W n" + Square), "{<clipped 1>0{000000 0 0 72 72}}");
    EXPECT_EQ(Tree("W 0 0 72 72 re n" + Square), "{<clipped 1>0{000000 0 0 72 72}}");
    EXPECT_EQ(Tree("W n" + Square), "{000000 0 0 72 72}");
    EXPECT_EQ(Tree("0 0 m 72 0 l 0 72 l h W n" + Square),
              "{<clipped 1>1{000000 0 0 72 72}{<ClipPath>0{FFFFFF 0 0 72 72}}}");
    EXPECT_EQ(Tree("q 0 0 9 9 re W n 1 0 0 rg" + Square + "0 0 5 5 re W n" + Square + "Q" + Square),
              "{<clipped 1>1{FF0000 0 0 72 72}{<clipped 2>1{FF0000 0 0 72 72}{<ClipPath>0{FFFFFF 0 67 5 72}}}"
              "{<ClipPath>0{FFFFFF 0 63 9 72}}}{000000 0 0 72 72}");
}

TEST_F(PdfImport, FormsKeepTheirStateAndResourcesToThemselves)
{
    EXPECT_EQ(Tree("1 0 0 rg /A gs /B gs /A gs /F Do /B gs" + Square,
                   "/ExtGState<</A<</ca 0.5>>/B<</ca 1>>>>/XObject<</F 3 0 R>>",
                   {PdfStream(Form + "/Matrix[1 0 0 1 25 0]/Resources<</ExtGState<</B<</ca 0.5>>>>>>",
                              "Q Q /B gs 0 1 0 rg" + Square + "q 2 0 0 2 0 0 cm")}),
              "{00FF00*25 25 0 97 72}{FF0000 0 0 72 72}");
}

TEST_F(PdfImport, FormsShowWhatLiesInTheirBox)
{
    const auto tree = [&](const std::string& entries) {
        return Tree("/F Do", "/XObject<</F 3 0 R>>", {PdfStream("/Subtype/Form" + entries, Square)});
    };
    const std::string square = "{000000 0 0 72 72}";
    EXPECT_EQ(tree("/BBox[0 0 72 72]"), square);
    EXPECT_EQ(tree("/Matrix[2 0 0 2 0 0]/BBox[0 0 36 72]"),
              "{<clipped 1>1{000000 0 0 144 144}{<ClipPath>0{FFFFFF 0 0 72 144}}}");
}

TEST_F(PdfImport, PagesShowWhatLiesOnThem)
{
    const std::string inside = "1 g 9 9 9 9 re f ",
                      content = inside + "0 g 0 0 72 72 re f " + inside + "-99 0 9 9 re f";
    const std::string clipped = "{<clipped 1>1{000000 0 0 72 72}{<ClipPath>0{FFFFFF 0 0 36 72}}}";
    EXPECT_EQ(Tree(content), "{FFFFFF 9 54 18 63}{000000 0 0 72 72}{FFFFFF 9 54 18 63}");
    EXPECT_EQ(Tree(content, ">>/CropBox[0 0 36 72]/Other<<"), "{FFFFFF 9 54 18 63}" + clipped + "{FFFFFF 9 54 18 63}");
}

TEST_F(PdfImport, PagesAreTurnedAsTheyAreShown)
{
    const std::string flat = "0 0 72 36 re f";
    EXPECT_EQ(Tree(flat + " 1 0 0 rg 0 36 9 9 re f", ">>/Rotate 90/Other<<"), "{000000 0 0 36 72}{FF0000 36 0 45 9}");
    EXPECT_EQ(Tree(flat + " 1 0 0 rg 0 36 9 9 re f", ">>/Rotate -90/Other<<"), "{000000 9 0 45 72}{FF0000 0 63 9 72}");
}

TEST_F(PdfImport, SoftMasksCoverWhatFollows)
{
    const auto tree = [&](const std::string& kind, const std::string& mask, const std::string& content) {
        return Tree(content, "/ExtGState<</M<</SMask<</S/" + kind + "/G 3 0 R>>>>/N<</SMask/None>>>>",
                    {PdfStream(Form, mask)});
    };
    const std::string half = "0.5 g 0 0 36 72 re f", black = "{000000 0 0 72 72}";
    EXPECT_EQ(tree("Luminosity", half, "q /M gs" + Square + "Q" + Square),
              "{<masked 1>2" + black + "{<Mask>0{7F7F7F 0 0 36 72}}}" + black);
    EXPECT_EQ(tree("Alpha", half, "/M gs" + Square), "{<masked 1>2" + black + "{<Mask>0{FFFFFF 0 0 36 72}}}");
    EXPECT_EQ(tree("Alpha", "", "/M gs" + Square), "{<masked 1>0" + black + "}") << "of a text, say";
    const std::string inverted = "Alpha/TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>";
    EXPECT_EQ(tree(inverted, half, "/M gs" + Square),
              "{<masked 1>2" + black + "{<Mask>0{FFFFFF 0 -720 612 72}{000000 0 0 36 72}}}");
    const std::string clipped = "1{000000 0 -63 72 9}{<ClipPath>0{FFFFFF 0 0 9 9}}}";
    EXPECT_EQ(tree("Luminosity", half, "/M gs 0 0 9 9 re W n /N gs" + Square), "{<clipped 3>" + clipped);
    EXPECT_EQ(tree("Luminosity", half, "/M gs 0 0 9 9 re W n q /N gs" + Square + "Q" + Square),
              "{<clipped 3>" + clipped + "{<clipped 4>1{<masked 5>2{000000 0 -63 72 9}{<Mask>0{7F7F7F 0 -63 36 9}}}" +
                  "{<ClipPath>0{FFFFFF 0 0 9 9}}}")
        << "ended within a state, after which it goes on above";
}

TEST_F(PdfImport, TransparencyGroupsFadeAsAWhole)
{
    const auto tree = [&](const std::string& entries, const std::string& content) {
        return Tree("q /A gs /F Do Q" + Square, "/ExtGState<</A<</ca 0.5>>>>/XObject<</F 3 0 R>>",
                    {PdfStream(Form + entries, content)});
    };
    const std::string group = "/Group<</S/Transparency>>", black = "{000000 0 0 72 72}";
    EXPECT_EQ(tree(group, Square + "1 g 9 0 72 72 re f"),
              "{<faded 1>2" + black + "{FFFFFF 9 0 81 72}{FFFFFF*50 0 0 81 72}}" + black);
    EXPECT_EQ(tree(group, Square + "90 0 9 9 re f"),
              "{<faded 1>0{000000*50 0 0 72 72}{000000*50 90 63 99 72}}" + black);
    EXPECT_EQ(tree(group, Square + "1 0 0 RG 0 0 72 72 re S"),
              "{<faded 1>2{000000/FF0000 0 0 72 72}{FFFFFF*50 -1 -1 73 73}}" + black);
    EXPECT_EQ(tree("", Square), "{000000*50 0 0 72 72}" + black);
    EXPECT_EQ(tree(group, ""), black);
}

TEST_F(PdfImport, BlendedGroupsBlendTheirMembers)
{
    const ObjectPtr result = Import("q /M gs /F Do Q" + Square, "/ExtGState<</M<</BM/Multiply>>>>/XObject<</F 3 0 R>>",
                                    {PdfStream(Form + "/Group<</S/Transparency>>/Resources<</ExtGState<</N<</BM/Normal"
                                                      ">>/D<</BM/Darken>>>>>>",
                                               "/N gs" + Square + "/D gs 0 0 m 9 9 l S")});
    std::vector<BlendMode> modes;
    for (const ObjectPtr& child : result->Children())
        child->GetBlendMode(modes.emplace_back());
    EXPECT_EQ(modes, (std::vector{BlendMode::Multiply, BlendMode::Darken, BlendMode::Normal}));
}

TEST_F(PdfImport, ProtectedFilesOpenAndLockedOnesSaySo)
{
    for (const wchar_t* name : {L"protected-rc4-40", L"protected-rc4-128", L"protected-aes-128"}) {
        const ImportedDrawing drawing = ImportPdf(CVX_FilePath(Format(L"%s%s.pdf", FromUtf8(TEST_DATA), name)), 0);
        ASSERT_TRUE(drawing.object) << ToUtf8(name);
        EXPECT_EQ(Describe(*drawing.object), "{FF0000 0 0 72 72}");
    }
    EXPECT_EQ(ImportPdf(CVX_FilePath(FromUtf8(TEST_DATA) + L"locked.pdf"), 0).failure, ImportFailure::Locked);
}

TEST_F(PdfImport, SaysWhatItLeavesOut)
{
    ReplaceWholeFile(file.GetPath(), MakePdf({"BT (a) Tj ET /I Do /S sh"}, "/XObject<</I 3 0 R>>",
                                             {PdfStream("/Subtype/Image/Width 2/Height 1/Filter/JPXDecode", "")}));
    const ImportedDrawing drawing = ImportPdf(file, 0);
    EXPECT_FALSE(drawing.object);
    EXPECT_EQ(drawing.left_out, LeftOut::Texts | LeftOut::Pictures | LeftOut::Patterns);
}

TEST_F(PdfImport, PicturesMayHaveOddBits)
{
    const std::string packed("\x78\x9C\xE3\x07\0\0\x10\0\x10", 9); // one byte: 0F
    const ObjectPtr result =
        Import("/I Do", "/XObject<</I 3 0 R>>",
               {PdfStream("/Subtype/Image/Width 2/Height 1/ColorSpace/DeviceGray/BitsPerComponent 4"
                          "/Filter/FlateDecode/DecodeParms<</BitsPerComponent 4>>",
                          packed)});
    auto* image = dynamic_cast<CVX_VornObjectImage*>(result->GetChild(0));
    CVX_Image picture;
    ASSERT_TRUE(image && image->LoadImage(picture));
    EXPECT_EQ(std::pair(picture.Row(0)[0], picture.Row(0)[3]), std::pair(uint8_t(0), uint8_t(255)));
}

TEST_F(PdfImport, PicturesFadeAndPaperIsNone)
{
    const auto import = [&](const std::string& content) {
        return Import(content, "/ExtGState<</H<</ca 0.5>>>>/XObject<</I 3 0 R>>",
                      {PdfStream("/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8", "\xFF")});
    };
    const ObjectPtr faded = import("9 0 0 9 0 0 cm /H gs /I Do");
    EXPECT_EQ(ValueOf(*faded->GetChild(0), &CVX_VornObject::GetFillOpacity), 0.5);
    EXPECT_EQ(Describe(*import("q 612 0 0 792 0 0 cm /I Do Q" + Square)), "{000000 0 0 72 72}");
    EXPECT_EQ(Describe(*import(Square + "612 0 0 792 0 0 cm /I Do")), "{000000 0 720 72 792}{img 0 0 612 792}");
}

TEST_F(PdfImport, FramesThatHideNothingOfAPictureGo)
{
    const std::string page = "0 0 200 200 re f 9 9 90 90 re W n ", picture = " re W n 60 0 0 60 20 20 cm /I Do";
    const auto import = [&](const std::string& frame) {
        const ObjectPtr result =
            Import(page + frame + picture, "/XObject<</I 3 0 R>>",
                   {PdfStream("/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8", "\x7F")});
        return Describe(*result->GetChild(1));
    };
    EXPECT_EQ(import("20 20 60 60"), "<clipped 1>0{<clipped 2>0{img 20 120 80 180}}");
    EXPECT_EQ(import("30 20 50 60"),
              "<clipped 1>0{<clipped 2>1{img 20 120 80 180}{<ClipPath>0{FFFFFF 30 120 80 180}}}");
}

TEST_F(PdfImport, ColorSpaces)
{
    const auto inks = [](const CmykColor& color) {
        const RgbColor rgb = CmykToRgb(color);
        return Hex(
            CVX_VornColor::FromColorRef(int(rgb.red * 255) | int(rgb.green * 255) << 8 | int(rgb.blue * 255) << 16));
    };
    const std::string magenta = "<</FunctionType 2/N 1/C0[0 0 0 0]/C1[0 1 0 0]>>";
    const Objects objects = {PdfStream("/N 3", "no profile"),
                             PdfStream("/Alternate[/ICCBased 4 0 R]", ""),
                             PdfStream("/FunctionType 4/Domain[0 1]/Range[0 1 0 1 0 1 0 1]", "{0 0 0}"),
                             PdfStream("/FunctionType 4/Domain[0 1]/Range[0 1]", "{{} loop}"),
                             PdfStream("/FunctionType 0/Domain[0 1]/Range[0 1]/Size[2]/BitsPerSample 4", "\xF8"),
                             PdfStream("/N 3", "a profile of 16 Lab Lab ")};
    const std::array<std::string, 3> cases[] = {
        {"/DeviceCMYK", "0 0 0 1", inks({0, 0, 0, 1})},
        {"[/ICCBased 3 0 R]", "0 1 0", "00FF00"},
        {"[/ICCBased 4 0 R]", "1 1 1", "000000"},
        {"[/Indexed/DeviceRGB 2000000000<FF00000000FF>]", "1", "0000FF"},
        {"[/Indexed/DeviceRGB 1<FEFF000000FF>]", "0", "FEFF00"},
        {"[/Separation/Spot/DeviceCMYK" + magenta + "]", "0.5", inks({0, 0.5, 0, 0})},
        {"[/Separation/Spot/DeviceCMYK 5 0 R]", "1", inks({1, 0, 0, 0})},
        {"[/Separation/Spot/DeviceGray 6 0 R]", "1", "000000"},
        {"[/Separation/Spot/DeviceGray 7 0 R]", "1", "888888"},
        {"[/Separation/Spot[/Lab<</WhitePoint[0.9505 1 1.089]>>]<</FunctionType 2/C1[50 0 0]>>]", "1", "767676"},
        {"[/Separation/Spot[/ICCBased 8 0 R]<</FunctionType 2/C1[50 0 0]>>]", "1", "767676"},
        {"[/Lab<</WhitePoint[0.9642 1 0.8249]>>]", "100 0 0", "FFFFFF"},
        {"[/DeviceN[/Yellow/Cyan]/DeviceCMYK 6 0 R]", "1 0", inks({0, 0, 1, 0})},
    };
    for (const auto& [space, color, expected] : cases) {
        EXPECT_EQ(Tree("/C cs " + color + " scn" + Square, "/ColorSpace<</C " + space + ">>", objects),
                  "{" + expected + " 0 0 72 72}")
            << space;
    }
}

TEST_F(PdfImport, ShadingsBecomeGradients)
{
    const std::string resources =
        "/Shading<</S 3 0 R>>/Pattern<</P<</PatternType 2/Matrix[2 0 0 2 0 0]/Shading 3 0 R>>>>";
    const Objects objects = {"<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 36 0]/Function<</FunctionType 3"
                             "/Domain[0 1]/Bounds[0.25]/Encode[0 1 1 0]/Functions[" +
                             RedToBlue + RedToBlue + "]>>>>"};
    EXPECT_EQ(Tree("/S sh", resources, objects), "{gradient 0 0 612 792}") << "over the page";
    EXPECT_EQ(Tree("0 0 72 72 re W n 1 0 0 rg" + Square + "/S sh", resources, objects),
              "{<clipped 1>2{FF0000 0 0 72 72}{gradient 0 0 72 72}{<ClipPath>0{FFFFFF 0 0 72 72}}}");

    const ObjectPtr result = Import("/Pattern cs /P scn 5 0 0 5 0 0 cm" + Square, resources, objects);
    const CVX_VornGradient* gradient = nullptr;
    result->GetGradient(gradient);
    ASSERT_TRUE(gradient);
    std::string stops;
    for (const GradientStop& stop : gradient->stops)
        stops += std::to_string(int(stop.offset * 100)) + ":" + Hex(stop.color) + " ";
    EXPECT_EQ(stops, "0:FF0000 25:0000FF 100:FF0000 ");
    EXPECT_TRUE(AreNear(gradient->displayed.start, {0, 480}, 1e-6));
    EXPECT_TRUE(AreNear(gradient->displayed.end, {96, 480}, 1e-6));
}

TEST_F(PdfImport, FunctionsOfThePlaceBecomeGradientsWhereTheyAreSome)
{
    const auto gradient = [&](const std::string& program) {
        const ObjectPtr result = Import("/Pattern cs /P scn" + Square, "/Pattern<</P<</PatternType 2/Shading 3 0 R>>>>",
                                        {"<</ShadingType 1/ColorSpace/DeviceGray/Domain[0 72 0 72]/Function 4 0 R>>",
                                         PdfStream("/FunctionType 4/Domain[0 72 0 72]/Range[0 1]", program)});
        const CVX_VornGradient* found = nullptr;
        result->GetGradient(found);
        const GradientStop& middle = found->stops[found->stops.size() / 2];
        return std::to_string(int(found->kind == GradientKind::Radial)) + " " + Hex(found->stops.front().color) + " " +
               Hex(middle.color) + " " + Hex(found->stops.back().color);
    };
    EXPECT_EQ(gradient("{pop 72 div}"), "0 000000 808080 FFFFFF");
    EXPECT_EQ(gradient("{exch pop 36 ge {1} {0} ifelse}"), "0 000000 FFFFFF FFFFFF");
    EXPECT_EQ(gradient("{dup mul exch dup mul add sqrt 102 div}"), "1 000000 686868 CFCFCF");
}

TEST_F(PdfImport, MeshesHaveTheirMeanColor)
{
    const auto fill = [&](const std::string& type, const std::string& data, const std::string& rest = "") {
        return Tree("/Pattern cs /P scn" + Square, "/Pattern<</P<</PatternType 2/Shading 3 0 R>>>>",
                    {PdfStream("/ShadingType " + type + "/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8" +
                                   "/ColorSpace/DeviceRGB/Decode[0 9 0 9 0 1 0 1 0 1]" + rest,
                               data)});
    };
    using namespace std::string_literals;
    const std::string red = "\xFF\0\0"s, blue = "\0\0\xFF"s, square = " 0 0 72 72}";
    EXPECT_EQ(fill("4", "\0xy"s + red + "\0xy"s + blue + "\0xy"s + blue + "\n"), "{5500AA" + square);
    EXPECT_EQ(fill("5", "xy" + red + "xy" + blue + "xy" + red + "xy" + red), "{BF0040" + square);
    EXPECT_EQ(
        fill("6", "\0"s + std::string(24, 'x') + red + red + red + red + "\1" + std::string(16, 'x') + blue + blue),
        "{AA0055" + square);
    EXPECT_EQ(fill("7", "\0"s + std::string(32, 'x') + "\xFF\xFF\xFF\xFF", "/Function " + RedToBlue),
              "{0000FF" + square);
}

TEST_F(PdfImport, CellsFillTheShapeFromWhereThePatternBegins)
{
    const auto tile = [&](const std::string& steps, const std::string& cell) {
        return Import("2 0 0 2 0 0 cm /Pattern cs /P scn q 0 0 m 50 0 l 50 10 l f Q", "/Pattern<</P 3 0 R>>",
                      {PdfStream("/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 10 20]/Resources<<>>"
                                 "/Matrix[1 0 0 1 10 0]" +
                                     steps,
                                 cell)});
    };
    EXPECT_EQ(Describe(*tile("/XStep 40/YStep 40", "1 0 0 rg 0 0 10 10 re f")),
              "{<clipped 1>1{FF0000 0 0 10 10}{FF0000 40 0 50 10}{FF0000 80 0 90 10}"
              "{<ClipPath>0{FFFFFF -10 -10 90 10}}}");
    EXPECT_EQ(tile("/XStep 0/YStep 0", Square)->GetChild(0)->Children().size(), 2u);
    EXPECT_EQ(tile("/XStep 0.0001/YStep 0.0001", Square)->GetChild(0)->Children().size(), 10'001u);
    EXPECT_EQ(Describe(*tile("/XStep 99/YStep 99", "/Pattern cs /P scn" + Square)), "");
}

TEST_F(PdfImport, HiddenLayersStayAway)
{
    const std::string content = "/OC /A BDC 0 0 9 9 re /Span BMC f EMC EMC /OC /B BDC 0 50 9 9 re f EMC "
                                "/OC /C BDC 0 99 9 9 re f EMC /F Do /OC /A BDC /F Do";
    ReplaceWholeFile(file.GetPath(),
                     MakePdf({content}, "/Properties<</A 3 0 R/B 4 0 R/C 5 0 R>>/XObject<</F 6 0 R>>",
                             {"<</Type/OCG/Name(a)>>", "<</Type/OCG/Name(b)>>", "<</Type/OCMD/OCGs[3 0 R 4 0 R]>>",
                              PdfStream(Form + "/OC 3 0 R", Square)},
                             "/OCProperties<</OCGs[3 0 R 4 0 R]/D<</OFF[3 0 R]>>>>"));
    const ObjectPtr result = CVX_VornObjectImporterPdf().ImportWithOptions(file, 0);
    ASSERT_TRUE(result);
    EXPECT_EQ(Describe(*result), "{000000 0 49 9 58}{000000 0 0 9 9}");
}

// Every byte once, so that the sanitizers see each reader meet what it doesn't expect
TEST_F(PdfImport, DamagedFilesGiveSoundObjectsOrNone)
{
    const std::string whole =
        MakePdf({"q 0 0 9 9 re W n /S sh /F Do /I Do Q /C cs 1 scn [1 2] 0 d 0 0 m 1 2 3 4 5 6 c b /Pattern cs /P scn" +
                 Square},
                "/Shading<</S<</ShadingType 3/ColorSpace/DeviceRGB/Coords[0 0 0 1 1 9]/Function" + RedToBlue +
                    ">>>>/XObject<</F 3 0 R/I 4 0 R>>/ColorSpace<</C[/Separation/S/DeviceRGB" + RedToBlue +
                    "]>>/Pattern<</P 5 0 R>>",
                {PdfStream(Form, Square),
                 PdfStream("/Subtype/Image/Width 1/Height 1/ColorSpace[/Indexed/DeviceGray 1<00>]", "x"),
                 PdfStream(Cell + "/XStep 50/YStep 50", Square)});
    for (size_t at = 0; at < whole.size(); at += 2) {
        std::string damaged = whole;
        damaged[at] = "9-[(<x/"[at % 7];
        FileReplacement replacement(file.GetPath());
        replacement.SkipFlush();
        ASSERT_TRUE(replacement.Write(damaged) && replacement.Commit());
        if (const ObjectPtr result = ImportPdf(file, 0).object) {
            EXPECT_LT(result->GetBounds().Width(), 1e9) << at;
        }
    }
}

} // namespace
