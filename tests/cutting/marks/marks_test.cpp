#include "cutting/catalogue/sheet_placement.h"
#include "cutting/marks/marks_correction.h"
#include "cutting/marks/marks_layout.h"
#include "document/design.h"
#include "document/project/data_list.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "testing/cutters.h"
#include "testing/disk.h"

#include <set>

namespace {

using Family = RegMarksFamily;
using Layout = CVX_VornRegMarksLayout;
constexpr double mm = 1 / 25.4;
constexpr auto horizontal = MatOrientation::Horizontal, vertical = MatOrientation::Vertical;

void ExpectNear(const Bounds& found, const Bounds& wanted)
{
    EXPECT_LT(Distance({found.left, found.top}, {wanted.left, wanted.top}), 1e-6) << found.left << ", " << found.top;
    EXPECT_LT(Distance({found.right, found.bottom}, {wanted.right, wanted.bottom}), 1e-6)
        << found.right << ", " << found.bottom;
}

// A design from (3, 4) to (8, 7) inches, on a mat of 24 by 12
struct Marks : testing::Test {
    Marks()
    {
        project.SetCurrentPage(&page);
        project.mat_wu = 24000;
        projects->printer = {L"", 300, 300, 8.5, 11, {0.1, 0.2, 0.3, 0.4}};
    }

    Layout LayOut(CVX_VornRegMarks& marks) { return LayoutRegMarks(marks, *cutter, project, page); }

    std::unique_ptr<CVX_VornDataList> projects = CVX_VornDataList::Create();
    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    CVX_VornObject& design = Add(page.Root(), MakeRectangle(3, 4, 5, 3));
    std::unique_ptr<CVX_VornCutter> cutter = StartCutter(L"gcc");
};

// Clockwise from the top left of the sheet: the points of each contour, and the number; "-" where there is no mark
std::string Describe(const Layout& layout)
{
    std::string corners[4] = {"-", "-", "-", "-"};
    for (const ObjectPtr* mark : {&layout.top_left, &layout.top_right, &layout.bottom_right, &layout.bottom_left}) {
        if (!*mark)
            continue;
        const Point at = (*mark)->GetBounds().Center() / K - layout.area.Center();
        std::string& text = corners[at.y < 0 ? at.x > 0 : 2 + (at.x < 0)] = "";
        for (const auto& contour : (*mark)->Path().Subpaths())
            text += contour->Points().size() > 10 ? "o" : std::to_string(contour->Points().size());
        if (!(*mark)->name.IsEmpty())
            text += "#" + (*mark)->name.ToUtf8();
    }
    return corners[0] + " " + corners[1] + " " + corners[2] + " " + corners[3];
}

TEST_F(Marks, ThoseThatDoNotFitAreRedOnTheCanvas)
{
    CVX_VornRegMarks& marks = *cutter->GetRegMarks();
    marks.SetOffsetType(RegMarksPlace::Design);
    const Layout layout = LayOut(marks);
    CVX_GraphicsContext context;
    ASSERT_TRUE(context.Create(10, 10, SurfaceKind::Picture));
    layout.DrawOnCanvas(context, Bounds{0, 0, 5, 12});
    for (const auto& [mark, color] : {std::pair(&layout.top_left, 0u), {&layout.bottom_right, 0x0000FFu}}) {
        CVX_VornColor stroke;
        (*mark)->GetStrokeColor(stroke);
        EXPECT_EQ(stroke.ToColorRef(), color);
    }
}

TEST_F(Marks, EachFamilyHasItsShapesAndNumbers)
{
    const struct {
        Family family;
        int32_t type;
        const char *on_vertical, *on_horizontal;
        double distance; // of the area from the design
        const wchar_t* brand = L"gcc";
    } cases[] = {
        {Family::Generic, 1, "229#1 229#2 229#3 -", "229#2 229#3 - 229#1", 0.25},
        {Family::Generic, 13, "229#3 229#2 229#1 -", "229#2 229#1 - 229#3", 0.25},
        {Family::Generic, 2, "229 - 229 229", "- 229 229 229", 0.25},
        {Family::Generic, 3, "229 229 229 229", "229 229 229 229", 0.25},
        {Family::AutoScan, 3, "3 3 3 3", "3 3 3 3", 20 * mm},
        {Family::Koala, 3, "3#3 3#2 3#1 3#4", "3#2 3#1 3#4 3#3", 20 * mm},
        {Family::FoisonPrinter, 10, "- - 3#1 3#2", "- 3#1 3#2 -", 10 * mm},
        {Family::CircleTenneth, 3, "o o oo o", "o oo o o", 0.25},
        {Family::Gcc, 3, "3#3 3#4 22#1 3#2", "3#4 22#1 3#2 3#3", 20 * mm},
        {Family::Gcc2, 3, "3 4 22 4", "4 22 4 3", 30 * mm},
        {Family::GccICraft, 3, "22#1 3#2 3#3 3#4", "3#2 3#3 3#4 22#1", 20 * mm},
        {Family::Summa, 3, "5 5 5 5", "5 5 5 5", 13 * mm},
        {Family::Pazzles, 5, "- 3 - -", "- 3 - -", 0.5},
        {Family::Pazzles, 6, "- - - 3", "- - - 3", 0.5},
        {Family::Graphtec, 1, "3#3 3#2 3#1 3#4", "3#2 3#1 3#4 3#3", 20 * mm},
        {Family::KnkForce, 1, "3 3 3 -", "3 3 - 3", 0.25},
        {Family::KnkForce, 2, "3 - 3 3", "- 3 3 3", 0.25},
        {Family::Roland, 2, "o - o o", "- o o o", 0.25 + 10 * mm},
        {Family::Roland, 3, "o o o o", "o o o o", 0.25 + 10 * mm},
        {Family::SkyCut, 1, "3 3 3 3", "3 3 3 3", 15 * mm},
        {Family::Silhouette, 1, "5 3 - 3", "3 - 3 5", 0.25 + 20 * mm, L"silhouette_cameo4"},
        {Family::Silhouette, 1, "5 3 - 3", "3 - 3 5", 0.25 + 20 * mm, L"silhouette_portrait"},
        {Family::Silhouette, 1, "3 3 - 3", "3 - 3 3", 0.25 + 20 * mm, L"silhouette_portrait3"},
        {Family::Silhouette, 1, "3 3 - 3", "3 - 3 3", 0.25 + 20 * mm, L"silhouette"},
    };
    for (const auto& [family, type, on_vertical, on_horizontal, distance, brand] : cases) {
        SCOPED_TRACE(testing::Message() << "family " << int(family) << ", type " << type);
        cutter = StartCutter(brand);
        CVX_VornRegMarks marks(family);
        marks.type = type;
        project.mat_orientation = vertical;
        EXPECT_EQ(Describe(LayOut(marks)), on_vertical);
        project.mat_orientation = horizontal;
        EXPECT_EQ(Describe(LayOut(marks)), on_horizontal);
        ExpectNear(marks.area, {3 - distance, 4 - distance, 8 + distance, 7 + distance});
    }
}

TEST_F(Marks, GoOnThePaperOnTheMatOrWhereThePageSays)
{
    page.regmark_margins = {1, 2, 3, 0.5};
    page.regmark_corners = {{1, 2}, {9, 2.5}, {1.5, 10}, {9, 10}};
    constexpr auto paper = RegMarksPlace::Paper, mat = RegMarksPlace::Mat, around = RegMarksPlace::Design;
    constexpr auto own = RegMarkMode::None, margins = RegMarkMode::Margins, corners = RegMarkMode::Corners;
    const struct {
        Family family;
        RegMarksPlace place;
        RegMarkMode mode;
        MatOrientation orientation;
        Bounds area;
    } cases[] = {
        {Family::Generic, paper, own, vertical, {0.35, 0.45, 7.95, 10.35}},
        {Family::Generic, paper, own, horizontal, {0.45, 4.05, 10.35, 11.65}},
        {Family::Generic, mat, own, vertical, {0.25, 0.25, 11.75, 23.75}},
        {Family::Generic, mat, margins, horizontal, {1, 2, 21, 11.5}},
        {Family::Summa, paper, own, horizontal, {7 * mm, 3.5 + 7 * mm, 11 - 7 * mm, 12 - 7 * mm}},
        {Family::Summa, around, margins, vertical, {2 - 3 * mm, 2 - 3 * mm, 11 + 3 * mm, 7.5 + 3 * mm}},
        {Family::Gcc, mat, own, vertical, {15 * mm, 45 * mm, 12 - 15 * mm, 24 - 15 * mm}},
        {Family::Gcc, mat, own, horizontal, {45 * mm, 15 * mm, 24 - 15 * mm, 12 - 15 * mm}},
        {Family::Roland, around, margins, vertical, {2, 2, 11, 7.5}},
        {Family::AutoScan, paper, corners, vertical, {1, 2, 9, 10}},
        {Family::Gcc, around, corners, vertical, {1, 2, 9, 10}},
        {Family::SkyCut, around, corners, horizontal, {1, 2, 9, 10}},
        {Family::Graphtec, around, corners, vertical, {3 - 20 * mm, 4 - 20 * mm, 8 + 20 * mm, 7 + 20 * mm}},
    };
    for (const auto& [family, place, mode, orientation, area] : cases) {
        SCOPED_TRACE(testing::Message() << "family " << int(family) << ", place " << int(place));
        CVX_VornRegMarks marks(family);
        marks.SetOffsetType(place);
        page.regmark_mode = mode;
        project.mat_orientation = orientation;
        const Layout layout = LayOut(marks);
        ExpectNear(marks.area, area);
        if (family == Family::Generic && place == paper) {
            EXPECT_TRUE(layout.FitsInRect(GetPrintableArea(project)));
        }
    }

    CVX_VornRegMarks generic(Family::Generic), silhouette(Family::Silhouette);
    EXPECT_EQ(Describe(LayOut(generic)), "229 229 229 229");
    EXPECT_EQ(generic.expected.bottom_left, Point(1.5, 10) * 1016);

    page.regmark_mode = margins;
    project.mat_orientation = horizontal;
    const Layout turned = LayOut(silhouette);
    EXPECT_NEAR(turned.top_left->GetLeft(), 3 - 2, 1e-6);
    EXPECT_NEAR(turned.top_left->GetTop(), 4 - 3, 1e-6);
    ExpectBounds(*turned.bottom_right, {8.5 - 20 * mm, 8 - 20 * mm, 8.5, 8});

    projects->printer = {L"", 300, 300, 11, 8.5, {0.1, 0.2, 0.3, 0.4}}; // "Landscape"
    ExpectNear(GetPrintableArea(project), {0.1, 3.7, 10.7, 11.6});
}

TEST_F(Marks, StandAroundAllThatIsPrinted)
{
    CVX_VornRegMarks marks(Family::Generic);
    CVX_VornObject& photograph = Add(page.Root(), MakeRectangle(1, 2, 6, 7)); // the design is cut out of it
    photograph.SetCutDrawType(CutDrawType::PrintCutPrint);
    Add(page.Root(), MakeRectangle(20, 2, 6, 7)).SetCutDrawType(CutDrawType::PrintCutPrint); // beside the mat
    cutter->GetSettings().cut_selection_only = true;
    EXPECT_TRUE(LayOut(marks));
    ExpectNear(marks.area, {0.75, 1.75, 8.25, 9.25});

    // A sheet of stickers that is one picture
    CVX_VornObject& picture = Add(page.Root(), MakeRectangle(0, 0, 24, 12));
    picture.SetCutDrawType(CutDrawType::PrintCutPrint);
    LayOut(marks);
    ExpectNear(marks.area, {2.75, 3.75, 8.25, 7.25});
    Add(page.Root(), MakeRectangle(0, 0, 1, 1)); // has no room for marks either
    LayOut(marks);
    ExpectNear(marks.area, {-0.25, -0.25, 24.25, 12.25});

    page.Root().RemoveAllChildren();
    EXPECT_FALSE(LayOut(marks));
}

TEST_F(Marks, NeedADesignUnlessASheetWasScanned)
{
    CVX_VornRegMarks marks(Family::GccICraft);
    design.SetVisible(false);
    EXPECT_FALSE(LayOut(marks));

    project.mat_orientation = horizontal;
    project.mat_hu = 24000;
    page.background[CVX_VornPage::ScannedSheet] = std::make_unique<CVX_VornObjectGroup>();
    ExpectBounds(*LayOut(marks).top_left, {10 * mm, 24 - 295 * mm, 20 * mm, 24 - 285 * mm});
    EXPECT_TRUE(marks.on_scanned_sheet);

    page.background[CVX_VornPage::ScannedSheet].reset();
    design.SetVisible(true);
    EXPECT_TRUE(LayOut(marks));
    EXPECT_FALSE(marks.on_scanned_sheet);
}

TEST_F(Marks, SegmentsAreEvenedOutExceptForGcc)
{
    page.regmark_mode = RegMarkMode::Corners;
    page.regmark_corners = {{0, 0}, {1001.5 / K, 0}, {0, 1001.5 / K}, {1001.5 / K, 1001.5 / K}};
    const auto lay_out = [&](CVX_VornRegMarks& marks, double spacing = 500.001) {
        marks.segment_marks_y = true;
        marks.segment_spacing_y = spacing / K / mm;
        return LayOut(marks);
    };
    const auto places = [](const std::vector<ObjectPtr>& segments, double Point::*along) {
        std::vector<long> found;
        for (const ObjectPtr& segment : segments)
            found.push_back(std::lround(segment->GetBounds().Center().*along));
        return found;
    };
    CVX_VornRegMarks sensor(Family::AutoScan), gcc(Family::Gcc), gcc2(Family::Gcc2), circles(Family::CircleTenneth);
    EXPECT_EQ(places(lay_out(sensor).right_segments, &Point::y), (std::vector<long>{668, 334})); // from the origin on
    EXPECT_NEAR(sensor.actual_segment_spacing, 1001.5 / 3 / K / mm, 1e-9);
    EXPECT_EQ(sensor.segment_mark_count, 2);
    EXPECT_EQ(places(lay_out(gcc).right_segments, &Point::y), (std::vector<long>{500, 1000}));
    EXPECT_EQ(places(lay_out(gcc2).right_segments, &Point::x), (std::vector<long>{501, 1}));
    EXPECT_EQ(lay_out(circles).right_segments.at(0)->CountSubpaths(false), 2);

    project.mat_orientation = horizontal;
    EXPECT_EQ(places(lay_out(sensor).top_segments, &Point::x), (std::vector<long>{668, 334}));
    EXPECT_EQ(lay_out(sensor).GetShapes().size(), 8u);
    EXPECT_EQ(lay_out(sensor, 0.5).GetShapes().size(), 4u);
    EXPECT_EQ(lay_out(gcc2, 0).GetShapes().size(), 4u);
}

TEST_F(Marks, ArePrintedAsThickAsTheSettingsSayAndTheBarWithThem)
{
    const auto ink_in_column = [&](const Layout& layout, double x) { // in millimetres
        constexpr double zoom = 4;
        CVX_GraphicsContext context;
        context.Create(1, 4000, SurfaceKind::Picture);
        context.FillAll(0xFFFFFF);
        cairo_scale(context.Cairo(), context.scale = zoom, zoom);
        cairo_translate(context.Cairo(), -x * K, 0);
        layout.DrawForPrint(context);
        const std::unique_ptr<CVX_Image> print = context.CreateImage();
        double ink = 0;
        for (int y = 0; y < print->height; ++y)
            ink += 1 - *print->Row(y) / 255.0;
        return ink / zoom / K / mm;
    };
    CVX_VornRegMarks sensor(Family::Graphtec), opos(Family::SummaOposXY);
    sensor.SetThickness(1.5);
    EXPECT_NEAR(ink_in_column(LayOut(sensor), 2.6), 2 * 1.5, 0.03);

    const Layout layout = LayOut(opos);
    EXPECT_NEAR(ink_in_column(layout, 5), 3, 0.03);
    ExpectBounds(*layout.bar, {3 - 3 * mm, 7 + 6.5 * mm, 8 + 3 * mm, 7 + 9.5 * mm});
    EXPECT_EQ(layout.GetShapes().size(), 5u);
    Bounds room = layout.area;
    EXPECT_TRUE(layout.FitsInRect(room));
    room.right -= 0.01;
    EXPECT_FALSE(layout.FitsInRect(room));
}

// Where a point of the print is on a sheet that was turned and shifted, in steps
Point OnSheet(Point steps, double steps_per_inch)
{
    const double angle = -2.5 * M_PI / 180;
    return Point{steps.x * std::cos(angle) - steps.y * std::sin(angle),
                 steps.x * std::sin(angle) + steps.y * std::cos(angle)} +
           Point{0.5, -0.2} * steps_per_inch;
}

TEST_F(Marks, OfEveryModelBringTheCutOntoThePrint)
{
    page.regmark_corners = {{1, 2}, {9, 2.5}, {1.5, 10}, {9, 10}};
    std::set<Family> tried;
    const auto try_sheet = [&](CVX_VornRegMarks& marks) {
        const double steps = cutter->GetSettings().steps_per_inch_x;
        SheetPlacement sheet;
        ASSERT_TRUE(LayOut(marks));
        const auto [a, b, c, d] = marks.expected;
        marks.measured = {OnSheet(a, steps), OnSheet(b, steps), OnSheet(c, steps), OnSheet(d, steps)};
        ComputeCorrection(marks, *cutter, project, sheet);

        // With two diagonals the driver's origin has a share in the offset; only the rest is seen here.
        const auto miss = [&](Point point) {
            const Point printed = {cutter->DocToDeviceX(point.x * K), cutter->DocToDeviceY(point.y * K)};
            return cutter->MapPointForDevice(point * K, sheet) - OnSheet(printed, steps);
        };
        const bool diagonals = marks.family == Family::Titan3 || marks.family == Family::FoisonPrinter;
        const bool four_marks = cutter->brand.more.four_mark_models.Has(cutter->GetModelListIndex());
        const Point allowed = diagonals && !four_marks ? miss({5, 5}) : Point();
        for (const Point point : {Point{3, 4}, {8, 4}, {8, 7}, {3, 7}})
            EXPECT_LT(Distance(miss(point), allowed), 0.1 * mm * steps);
        tried.insert(marks.family);
    };
    for (const CutterBrand& brand : GetCutterBrands()) {
        cutter = std::make_unique<CVX_VornCutter>(brand);
        TextList models;
        cutter->FillModelList(models);
        for (int32_t row = 0; row < std::ssize(models); ++row) {
            cutter->SetCurrentModel(row);
            for (const int32_t type : {cutter->GetSettings().mark_layout, 10, 11, 12}) {
                cutter->GetSettings().SetRegMarkType(type);
                CVX_VornRegMarks* marks = cutter->GetRegMarks();
                const std::set uncorrected = {Family::Pazzles, Family::Roland, Family::Silhouette, Family::KnkOrbit};
                if (!marks || uncorrected.contains(marks->family) || marks->type == MarkLayout::ThreeTlBlBr)
                    continue;
                SCOPED_TRACE(ToUtf8(brand.name) + " " + ToUtf8(models[row]));
                for (const int variant : {0, 1, 2, 3}) {
                    project.mat_orientation = variant & 1 ? vertical : horizontal;
                    page.regmark_mode = variant & 2 ? RegMarkMode::Corners : RegMarkMode::None;
                    try_sheet(*marks);
                }
            }
        }
    }
    EXPECT_EQ(tried.size(), 18u);
}

TEST_F(Marks, CorrectionsOfUnusualReadings)
{
    SheetPlacement sheet;
    const RegistrationCorrection& correction = sheet.correction;
    cutter->GetSettings().SetStepsPerInch(400);
    CVX_VornRegMarks titan(Family::Titan3);
    LayOut(titan);
    titan.measured = titan.expected;
    titan.measured.top_right.y -= 1;
    titan.measured.bottom_right.y += 1;
    ComputeCorrection(titan, *cutter, project, sheet);
    EXPECT_NEAR(correction.rotation, 0, 0.01) << "the edges lie on both sides of 180 degrees";
    EXPECT_LT(Distance(correction.center, {3 - 20 * mm, 4 - 20 * mm}), 1e-9);
    EXPECT_EQ(sheet.quad.source[0], titan.expected.top_left / 1016);

    CVX_VornRegMarks generic(Family::Generic);
    ComputeCorrection(generic, *cutter, project, sheet);
    EXPECT_EQ(correction.scale_x, 1) << "nothing was laid out or read";

    generic.type = MarkLayout::ThreeTlBlBr;
    LayOut(generic);
    const auto [a, b, c, d] = generic.expected;
    const auto stretch = [](Point point) { return Point{point.x * 1.02, point.y * 0.97}; };
    generic.measured = {stretch(a), stretch(b), stretch(c), stretch(d)};
    ComputeCorrection(generic, *cutter, project, sheet);
    EXPECT_EQ(correction.scale_x, 1);
    ComputeThreePointCorrection(generic, *cutter, sheet);
    EXPECT_LT(Distance(cutter->MapPointForDevice({K, K}, sheet), stretch({400, 400})), 1e-6);

    CVX_VornRegMarks orbit(Family::KnkOrbit);
    orbit.expected = {{}, {4000, 400}, {}, {4000, 2000}};
    ComputeCorrection(orbit, *cutter, project, sheet);
    EXPECT_EQ(correction.offset, Point(12 - 10, 24 - 5));
    project.mat_orientation = horizontal;
    ComputeCorrection(orbit, *cutter, project, sheet);
    EXPECT_EQ(correction.offset, Point(24 - 10, -1));
}

} // namespace
