#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/postscript/importer.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/image.h"
#include "platform/system/cancel.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

struct PostScriptImport : testing::Test {
    PostScriptImport() { SetSideFileFolder(CVX_FilePath(folder.Path())); }
    ~PostScriptImport() override { SetSideFileFolder(side_files); }

    // A unit of the program is one of the document.
    ObjectPtr Import(const std::string& program)
    {
        file.WriteAll("preview%!PS-Adobe-3.0 EPSF-3.0\n%%EndComments\n0.75 0.75 scale\n" + program, true);
        return importer.Import(file);
    }

    const CVX_FilePath side_files = GetSideFileFolder();
    const TemporaryFolder folder;
    const CVX_FilePath file{folder.Path(L"logo.eps")};
    CVX_VornObjectImporterPs importer;
};

std::wstring Describe(const CVX_VornObject& object)
{
    std::wstring text;
    for (const ObjectPtr& child : object.Children())
        text += (text.empty() ? L"" : L", ") + Describe(*child);
    if (object.IsContainer())
        return !object.GetParent() ? text : object.name.GetText() + (L"{" + text + L"}");

    const Bounds& box = object.GetBounds();
    text = Format(L"%d %d %d %d ", int(std::lround(box.left)), int(std::lround(box.top)), int(std::lround(box.right)),
                  int(std::lround(box.bottom)));
    for (const auto& contour : object.Path().Subpaths())
        text += contour->closed ? L"O" : L"C";
    FillType fill_type = FillType::None;
    StrokeType stroke_type = StrokeType::None;
    CVX_VornColor fill, stroke;
    object.GetFillType(fill_type), object.GetFillColor(fill);
    object.GetStrokeType(stroke_type), object.GetStrokeColor(stroke);
    if (fill_type == FillType::Color)
        text += Format(L" fill %06X", fill.ToColorRef());
    if (stroke_type == StrokeType::Color)
        text += Format(L" stroke %06X", stroke.ToColorRef());
    return text;
}

} // namespace

TEST_F(PostScriptImport, PaintedPathsBecomeShapes)
{
    const std::pair<const char*, const wchar_t*> cases[] = {
        {"1.2 0 -1 setrgbcolor 5 5 10 20 rectfill 5 45 mo 9 40 li stroke",
         L"0 20 10 40 O fill 0000FF, 0 0 4 5 C stroke 0000FF"},
        {"0 0 10 0 360 arc fill 0 0 10 90 180 arcn stroke", L"0 0 20 20 O fill 000000, 0 0 20 20 C stroke 000000"},
        {"0 0 10 0 90 arc stroke", L"0 0 10 10 C stroke 000000"},
        {"0 0 moveto 9 0 lineto 9 9 lineto gsave closepath gsave fill grestore 1 0 0 setrgbcolor stroke grestore "
         "gsave fill grestore stroke",
         L"0 0 9 9 O fill 000000 stroke 0000FF, 0 0 9 9 O fill 000000, 0 0 9 9 C stroke 000000"},
        {"99 99 moveto 0 0 moveto gsave 10 10 lineto 50 50 moveto stroke grestore", L"0 0 10 10 C stroke 000000"},
        {"0 0 1 0 k 0 0 1 XA 0 0 m 9 0 l 9 9 9 9 v b", L"0 0 9 9 O fill 00F1FF stroke FF0000"},
        {"0 0 1 0 (PANTONE Yellow) 0 x 1 0 0 (Own) 0.2 1 XX 0 0 m 9 0 l 9 9 9 9 v b",
         L"0 0 9 9 O fill 00F1FF stroke 3333FF"},
        {"*u 0 0 m 9 0 l 9 9 l f 2 1 m 8 1 l 8 7 l f *U 0 0 m 9 9 l S",
         L"0 0 9 9 OO fill 000000, 0 0 9 9 C stroke 000000"},
        {"0 0 moveto 9 0 lineto 9 9 lineto 20 20 moveto 30 30 lineto fill", L"0 0 9 9 O fill 000000"},
        // Frames that hide nothing go; half of a line and the corners of a bow tie are hidden.
        {"gsave 0 0 9 9 rectclip 0 0 8 9 rectclip 0 0 10 9 rectfill grestore 0 0 6 9 rectfill",
         L"<clipped>{<clipped>{0 0 10 9 O fill 000000, <ClipMask>{0 0 8 9 O fill FFFFFF}}}, 0 0 6 9 O fill 000000"},
        {"0 0 9 9 rectclip clipsave 0 0 8 9 rectclip 0 0 7 9 rectfill cliprestore cliprestore 0 0 6 9 rectfill",
         L"<clipped>{<clipped>{0 0 7 9 O fill 000000}, 0 0 6 9 O fill 000000}"},
        {"0 0 9 9 rectfill 2 2 4 4 rectclip 2 2 4 4 rectstroke",
         L"0 0 9 9 O fill 000000, <clipped>{2 3 6 7 O stroke 000000, <ClipMask>{2 3 6 7 O fill FFFFFF}}"},
        {"0 0 moveto 9 9 lineto 9 0 lineto 0 9 lineto clip 0 0 9 9 rectfill",
         L"<clipped>{0 0 9 9 O fill 000000, <ClipMask>{0 0 9 9 C fill FFFFFF}}"},
        {"0 0 1 0 div 1 rectfill 0 0 5 5 rectfill (a) 1 add 0 0 9 9 rectfill", L"0 0 5 5 O fill 000000"},
        {"%%BeginProlog\n/CIDInit /ProcSet findresource begin begincmap 1 begincidrange <00> <ff> 0 endcidrange "
         "endcmap "
         "end\n%%EndProlog\n%%BeginSetup\n1 0 0 setrgbcolor\n%%EndSetup\n0 0 5 5 rectfill",
         L"0 0 5 5 O fill 0000FF"},
        {"<< /DataDict 1 >> /data currentfile /ASCII85Decode filter def {image data status {data flushfile} if} exec\n"
         ">(~>\n0 0 5 5 rectfill",
         L"0 0 5 5 O fill 000000"},
    };
    for (const auto& [program, expected] : cases) {
        const ObjectPtr group = Import(program);
        ASSERT_TRUE(group) << program;
        EXPECT_EQ(Describe(*group), expected) << program;
        EXPECT_EQ(group->name, L"logo.eps");
    }
}

TEST_F(PostScriptImport, NothingArrivesFromEmptyEndlessOrCancelledPrograms)
{
    EXPECT_FALSE(Import("0 0 9 9 rectclip /Times 9 selectfont 0 0 moveto (text) show"));
    EXPECT_FALSE(Import("0 0 9 9 rectfill /again {again} def again"));
    EXPECT_EQ(importer.error_code, 13u);
    int questions = 0;
    const CancelScope scope([&] { return ++questions > 3; });
    EXPECT_FALSE(Import("0 0 9 9 rectfill {} loop"));
    EXPECT_EQ(importer.error_code, 14u);
}

TEST_F(PostScriptImport, SaysWhatItGivesUp)
{
    const std::pair<const char*, Flags<LeftOut>> cases[] = {
        {"%%BeginProlog\n/S /unknown load def\n%%EndProlog\n%%EndSetup\n", LeftOut::Others},
        {"1 {/unknown load exec} repeat ", LeftOut::Others},
        {"{/unknown load} stopped pop ", {}},
        {"1 {exit} repeat ", {}},
    };
    for (const auto& [program, left_out] : cases) {
        EXPECT_TRUE(Import(program + std::string("0 0 9 9 rectfill"))) << program;
        EXPECT_EQ(std::exchange(importer.left_out, {}), left_out) << program;
    }
}

TEST_F(PostScriptImport, PostScriptInsideAPdfFileIsNotRun)
{
    file.WriteAll("%PDF-1.5\nstream\n%!PS-Adobe-3.0\n%%EndComments\nendstream 0 0 m 9 0 l 9 9 l f", true);
    EXPECT_FALSE(importer.Import(file));
    EXPECT_EQ(importer.error_code, 12u);
}

TEST_F(PostScriptImport, APlainProgramMayBeginWithANumber)
{
    file.WriteAll("%!\n0.75 dup scale 0 0 9 9 rectfill", true);
    const ObjectPtr group = importer.Import(file);
    ASSERT_TRUE(group);
    EXPECT_EQ(Describe(*group), L"0 0 9 9 O fill 000000");
}

TEST_F(PostScriptImport, StrokesHaveTheirPen)
{
    const ObjectPtr group = Import("2 2 scale 3 setlinewidth 1 setlinecap 2 setlinejoin 7 setmiterlimit "
                                   "0 0 moveto 9 9 lineto stroke");
    double width = 0, limit = 0;
    StrokeCap cap{};
    StrokeJoin join{};
    group->GetStrokeWidth(width), group->GetStrokeCap(cap), group->GetStrokeJoin(join), group->GetMiterLimit(limit);
    EXPECT_NEAR(width, 6, 1e-9);
    EXPECT_EQ(std::tuple(cap, join, limit), std::tuple(StrokeCap::Round, StrokeJoin::Bevel, 7.0));

    const ObjectPtr dashed = Import("2 2 scale [3 1 2] 0 setdash 0 0 moveto 9 9 lineto stroke");
    EXPECT_EQ(dashed->GetChild(0)->GetDashStyle()->GetPattern(), (std::vector<double>{6, 2, 4, 6, 2, 4}));
}

TEST_F(PostScriptImport, IndexedColors)
{
    const ObjectPtr group = Import("[/Indexed /DeviceRGB 1 <0000FF00FF00>] setcolorspace 1 setcolor 0 0 9 9 rectfill "
                                   "[/Indexed /DeviceGray 1 {0 eq {1} {0.2} ifelse}] setcolorspace 1 setcolor "
                                   "0 0 9 9 rectfill");
    ASSERT_TRUE(group);
    EXPECT_EQ(Describe(*group), L"0 0 9 9 O fill 00FF00, 0 0 9 9 O fill 333333");
}

TEST_F(PostScriptImport, ShadingsBecomeGradients)
{
    const ObjectPtr group = Import(R"(2 2 scale
        << /PatternType 2 /Shading << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0.5 0 10 0] /Function
           << /FunctionType 3 /Domain [0 1] /Bounds [0.25] /Encode [0 1 0 1] /Functions [
              << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 0] >>
              << /FunctionType 0 /Domain [0 1] /BitsPerSample 8 /Size [4] /DataSource <00FF00 111111 080888 0000FF> >>
        ] >> >> >> [1 0 0 1 10 0] makepattern /Pattern setcolorspace setcolor
        0 0 moveto 30 0 lineto 30 9 lineto eofill
        0 0 9 9 rectclip 90 rotate
        << /ShadingType 3 /ColorSpace /DeviceGray /Coords [0 0 0 0 0 4]
           /Function << /FunctionType 2 /Domain [0 1] /N 1 /C0 1 /C1 0.2 >> >> shfill)");
    ASSERT_TRUE(group);
    ASSERT_EQ(group->Children().size(), 2u);
    const auto colors = [](const CVX_VornGradient& gradient) {
        std::vector<uint32_t> packed;
        for (const GradientStop& stop : gradient.stops)
            packed.push_back(stop.color.ToColorRef());
        return packed;
    };
    const CVX_VornGradient* axial = group->GetChild(0)->EditGradient();
    const CVX_VornGradient* radial = group->GetChild(1)->GetChild(0)->EditGradient();
    ASSERT_TRUE(axial && radial);
    EXPECT_EQ(colors(*axial), (std::vector<uint32_t>{0x0000FF, 0x00FF00, 0x111111, 0xFF0000}))
        << "without the one that lies on the way";
    EXPECT_NEAR(axial->displayed.start.x, 21, 1e-6);
    EXPECT_NEAR(axial->displayed.end.x, 40, 1e-6);
    EXPECT_EQ(colors(*radial), (std::vector<uint32_t>{0xFFFFFF, 0x333333}));
    EXPECT_NEAR(Distance(radial->displayed.end, radial->displayed.end_radius), 8, 1e-6);
}

TEST_F(PostScriptImport, GradientsMayBeMirroredNestedAndSlanted)
{
    const ObjectPtr group = Import(R"(0 0 20 20 rectclip [1 0 1 1 0 0] concat
        /ramp << /FunctionType 3 /Domain [0 1] /Bounds [] /Encode [0 1]
                 /Functions [<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >>] >> def
        << /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 10 0] /Domain [-1 1] /Function
           << /FunctionType 3 /Domain [-1 1] /Bounds [0] /Encode [1 0 0 1] /Functions [ramp ramp] >> >> shfill)");
    ASSERT_TRUE(group);
    const CVX_VornGradient& gradient = *group->GetChild(0)->GetChild(0)->EditGradient();
    std::vector<std::pair<float, uint32_t>> stops;
    for (const GradientStop& stop : gradient.stops)
        stops.emplace_back(stop.offset, stop.color.ToColorRef());
    EXPECT_EQ(stops, (decltype(stops){{0, 0}, {0.5f, 0xFFFFFF}, {1, 0}}));
    EXPECT_TRUE(AreNear(gradient.displayed.end - gradient.displayed.start, {5, 5}, 1e-6));
}

TEST_F(PostScriptImport, AGradientMayHaveAHardEdge)
{
    const ObjectPtr group = Import(R"(0 0 20 20 rectclip
        /from_red << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 1] >> def
        << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 10 0] /Function
           << /FunctionType 3 /Domain [0 1] /Bounds [0.5] /Encode [0 1 0 1] /Functions [from_red
              << /FunctionType 3 /Domain [0 1] /Bounds [1e-18] /Encode [0 1 0 1] /Functions [from_red from_red] >>
        ] >> >> shfill)");
    ASSERT_TRUE(group);
    EXPECT_EQ(group->GetChild(0)->GetChild(0)->EditGradient()->stops.back().color.ToColorRef(), 0xFF0000u);
}

TEST_F(PostScriptImport, PicturesCoverTheUnitSquare)
{
    using namespace std::string_literals;
    const std::string start = "0 0 1 1 rectfill 200 100 scale /DeviceRGB setcolorspace << /Width 2 /Height 1 ";
    const std::string source = "/DataSource currentfile /ASCII85Decode filter ";
    const std::pair<std::string, std::string> cases[] = {
        {source + ">> image\n87cURD]f~>", "Hello "},
        {source + "/MultipleDataSources true >> image\n87cURD]f~>", "Hloel "},
        {source + "/DCTDecode filter >> image\n87cURD]f~>", ""},
        {source + "<< >> /DCTDecode filter >> image\n87cURD]f~>", ""},
        {source + "/Width 65536 /Height 65536 >> image\n87cURD]f~>", ""},
        {"/DataSource {currentfile 2 string readstring pop pop} >>\n%%BeginBinary: 1\nimg\na\0\r\nbc\n%%EndBinary\n"s,
         "a\rb\0\nc"s},
    };
    for (const auto& [rest, pixels] : cases) {
        const ObjectPtr group = Import(start + rest + " 0 0 1 1 rectfill");
        ASSERT_TRUE(group);
        ASSERT_EQ(group->Children().size(), pixels.empty() ? 2u : 3u) << rest;
        if (pixels.empty())
            continue;
        const auto* image = dynamic_cast<CVX_VornObjectImage*>(group->GetChild(1));
        CVX_Image picture;
        ASSERT_TRUE(image && image->LoadImage(picture));
        std::string found;
        for (int x = 0; x < picture.width; ++x)
            found.append(reinterpret_cast<char*>(picture.Row(0)) + x * picture.BytesPerPixel(), 3);
        EXPECT_EQ(found, pixels) << rest;
        EXPECT_NEAR(image->GetBounds().Width(), 200, 1e-6);
        EXPECT_NEAR(image->GetBounds().Height(), 100, 1e-6);
    }
}

TEST_F(PostScriptImport, PicturesOfAllKinds)
{
    CVX_Image grey;
    grey.Allocate(8, 8, 24);
    std::fill_n(grey.pixels.data(), grey.pixels.size(), 128);
    std::string jpeg;
    for (const char byte : EncodeJpeg(grey, {}).value_or(""))
        jpeg += ToUtf8(Format(L"%02X", uint8_t(byte)));
    const std::string place = "[1 0 0 -1 0 1] ", described = "/DeviceGray setcolorspace << /Width 8 /Height 1 "
                                                             "/BitsPerComponent 1 /ImageMatrix [8 0 0 -1 0 1] ";
    const std::string hex = "/DataSource currentfile /ASCIIHexDecode filter ";
    const std::string white = "FFFFFF", black = "000000", clear = "FFFFFF00", red = "FF0000FF";
    const auto eight = [](const std::string& a, const std::string& b) { return a + a + a + a + b + b + b + b; };
    const std::pair<std::string, std::string> cases[] = {
        {"2 1 8 " + place + "{currentfile 2 string readhexstring pop} image\n00 F\nF", black + white},
        {"2 1 8 " + place + "{currentfile 2 string readstring pop} image\r\n{}", "7B7B7B7D7D7D"},
        {"1 1 8 " + place + "{<10>} {<20>} {<30>} true 3 colorimage", "102030"},
        {"1 1 8 " + place + "{currentfile 4 string readhexstring pop} false 4 colorimage 00000000", white},
        {"1 0 0 setrgbcolor 8 1 true " + place + "<F0> imagemask", eight(red, clear)},
        {described + "/Decode [1 0] " + hex + "/RunLengthDecode filter >> image 00 0F 80>", eight(white, black)},
        {described + hex + "<< /K -1 /Columns 8 >> /CCITTFaxDecode filter >> image 26A280080080>", eight(black, black)},
        {"/DeviceGray setcolorspace << /Width 8 /Height 8 /BitsPerComponent 8 " + hex + "/DCTDecode filter >> image " +
             jpeg + ">",
         eight("808080", "808080")},
        {"/DeviceGray setcolorspace << /ImageType 3 /InterleaveType 3 /DataDict << /Width 2 /Height 1 "
         "/BitsPerComponent 8 /DataSource <7788> >> /MaskDict << /Width 2 /Height 1 /DataSource <40> >> >> image",
         "777777FFFFFFFF00"},
        {"/DeviceGray setcolorspace << /Width 2 /Height 1 /DataSource {currentfile 8 string readstring pop pop} >>\n"
         "%%BeginBinary: 1\nbeginimage\naAbBcCgG\n%%EndBinary\n",
         "616263414243"},
        {"(8 true) token pop exch pop 1 8 " + place + "{<FF>} image", eight(white, white)},
        {described + "/DataSource currentfile /ASCIIHexDecode filter /JBIG2Decode filter >> image 0102>", "none"},
    };
    for (const auto& [program, pixels] : cases) {
        const ObjectPtr group = Import(program + " 0 0 1 1 rectfill");
        ASSERT_TRUE(group) << program;
        auto* image = dynamic_cast<CVX_VornObjectImage*>(group->GetChild(0));
        CVX_Image picture;
        std::string found = image && image->LoadImage(picture) ? "" : "none";
        for (int64_t i = 0; image && i < picture.Stride(); ++i)
            found += ToUtf8(Format(L"%02X", picture.Row(0)[i]));
        EXPECT_EQ(found, pixels) << program.substr(0, 200);
        EXPECT_EQ(group->Children().size(), image ? 2u : 1u) << program.substr(0, 200);
        EXPECT_EQ(importer.left_out, image ? Flags<LeftOut>() : LeftOut::Pictures);
    }
}
