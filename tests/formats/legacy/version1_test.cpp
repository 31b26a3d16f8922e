#include "formats/legacy/older_documents.h"
#include "formats/legacy/v1/vtel_v1.h"
#include "foundation/xml/reader.h"

namespace {

constexpr double ModelUnit = 1.71526586620926;

std::string Polygon(std::initializer_list<Point> corners)
{
    std::string path = "<path>";
    for (const Point corner : corners)
        path += "<pt x='" + std::to_string(int(corner.x)) + "' y='" + std::to_string(int(corner.y)) + "'/>";
    return path + "</path>";
}

std::string Square(double from, double to)
{
    return Polygon({{from, from}, {to, from}, {to, to}, {from, to}, {from, from}});
}

// Its third corner is the end of the advance, at the foot of the em.
std::string Glyph(const std::string& attributes, const std::string& paths = Polygon({{0, 0}, {600, 0}, {600, 1024}}))
{
    return "<glyph advance_width='600' " + attributes + "><font/><outlines>" + paths + "</outlines></glyph>";
}

std::string Row(const std::string& attributes, const std::string& members)
{
    return "<cricut_data mat_size_x='24' mat_size_y='12'><group_data " + attributes + ">" + members +
           "</group_data></cricut_data>";
}

using Version1 = OlderDocuments;

} // namespace

TEST_F(Version1, PlacesLettersAndShapesByTheRulesOfRows)
{
    const std::string wide = "<outlines emw='200' emh='100'>" + Polygon({{0, 0}, {200, 0}, {200, 100}}) + "</outlines>";
    const struct {
        const char* what;
        std::string row, members;
        Point corner; // the third one of the last member, in model units
    } cases[] = {
        {"size and place", "w='0.5'", Glyph("x='2' y='1' w='0.5'"), {140, 112}},
        {"the row's place", "x='2' y='0.5'", Glyph(""), {168, 84}},
        {"no whole units", "", Glyph("x='0.01'"), {56.56, 56}},
        {"about its middle, skew or not", "", Glyph("w='2' angle='450' skew='10'"), {28, 84}},
        {"mirrored", "", Glyph("flip='TRUE'"), {0, 56}},
        {"mirrored by the row", "flip='true'", Glyph(""), {0, 56}},
        {"mirrored only once", "flip='true'", Glyph("flip='true'"), {0, 56}},
        {"about the row's middle", "w='3' angle='90'", Glyph("") + Glyph("x='1' w='2'"), {56, 112}},
        {"its own size again", "w='7' h='3'", Glyph("") + Glyph("x='1' w='2' h='2'"), {168, 112}},
        {"no lower than the row is high", "h='2'", Glyph("y='5'"), {56, 168}},
        {"in proportion", "w='1' h='2'", Glyph("keep_aspect_ratio='true'"), {56 * 600 / 1024.0, 56}},
        {"a shape", "w='4' h='2'", "<shape w='4' h='2'>" + wide + "</shape>", {224, 112}},
        {"a wide shape turns further out", "w='2'", "<shape_svg w='2' angle='180'>" + wide + "</shape_svg>", {112, 56}},
    };
    for (const auto& [what, row, members, corner] : cases) {
        ASSERT_TRUE(Load(L"vtel", Row(row, members))) << what;
        const CVX_VornSubpath& contour = *Object({0}).Children().back()->Path().Subpaths().at(0);
        EXPECT_LT(Distance(contour.Points()[2]->Position(), corner * ModelUnit), 1e-6) << what;
        EXPECT_TRUE(contour.closed) << what;
        EXPECT_LT(Distance(contour.FirstPoint()->Position(), contour.LastPoint()->Position()), 1e-9) << what;
    }
    EXPECT_EQ(project.mat_wu, 12000);
}

TEST_F(Version1, StylesChooseWhatIsCut)
{
    const struct {
        std::string attributes;
        size_t contours;
        double grown; // in units of the em
    } cases[] = {
        {"style='Shadow'", 2, 0},
        {"style='mixed'", 2, 0},
        {"style='blackout'", 1, 0},
        {"style='shadow'", 2, 31.744},
        {"style='shadow' shadow_size='25'", 2, 103.424},
        {"style='shadow_blackout' shadow_size=''", 1, 1.024},
    };
    for (const auto& [attributes, contours, grown] : cases) {
        ASSERT_TRUE(Load(L"vtel", Row("", Glyph(attributes, Square(0, 600) + Square(150, 450)))));
        EXPECT_EQ(Object({0, 0}).Path().Subpaths().size(), contours) << attributes;
        EXPECT_NEAR(Object({0, 0}).GetBounds().bottom / ModelUnit / 56 * 1024, 600 + grown, 3) << attributes;
    }
}

TEST_F(Version1, TakesWhatIsThere)
{
    const std::string curves = "<path><pt t='c'/><pt t='co' x='9'/><pt t='co' y='9'/><pt t='c' x='500' y='500'/>"
                               "<pt t='co'/></path><path/>";
    ASSERT_TRUE(Load(L"vtel", "<cricut_data><group_data/><group_data angle='1e300'><shape name='x'/><other/>" +
                                  Glyph("", curves) + "</group_data></cricut_data>"));
    EXPECT_EQ(Tree(Page().Root()), "group{shape,shape}");
    EXPECT_EQ(Object({0, 0}).CountPoints(false), 0);
    ASSERT_EQ(Object({0, 1}).Path().Subpaths().size(), 1u);
    EXPECT_EQ(Object({0, 1}).Path().Subpaths()[0]->Points().size(), 5u); // a curve and the line back

    ASSERT_TRUE(Load(L"vtel", "</vornatel><vornatel>" + Row("", Glyph("")), InsertDocument));
    ASSERT_EQ(project.Pages().size(), 2u);
    EXPECT_NE(project.Pages()[0]->GetId(), Page().GetId());
}

TEST(Version1Elements, AreFittedToTheirBoxes)
{
    const std::string outline = "<outlines>" + Polygon({{0, 0}, {512, 0}, {512, 1024}}) + "</outlines>";
    CVX_XmlReader xml;
    ASSERT_TRUE(xml.OpenMemory("<e x='3' y='4' w='1' h='2' advance_width='1024' weld='true'>" + outline + "</e>"));
    CVX_VornObjectShape shape;
    CVX_VornObjectGlyph glyph;
    CVX_VornVtelV1().ReadShape(shape, xml.GetRoot());
    CVX_VornVtelV1().ReadGlyph(glyph, xml.GetRoot());
    ExpectBounds(shape, {3, 4, 4, 6});
    ExpectBounds(glyph, {3, 4, 3.5, 6});
    EXPECT_TRUE(ValueOf(shape, &CVX_VornObject::IsWeld));
}
