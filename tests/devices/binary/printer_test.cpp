#include "devices/binary/printer.h"
#include "testing/cutter_rig.h"
#include "testing/disk.h"

#include <cairo.h>
#include <gtest/gtest.h>

namespace {

// The paper is a picture with a pixel for each point.
class Printer : public testing::Test, public CutterRig {
protected:
    Printer() : CutterRig(L"silhouette_cameo")
    {
        print.printer = {
            .dots_per_inch = {600, 1200}, .paper = {7200, 14400}, .offset = {100, 120}, .printable = {7000, 14000}};
    }

    CVX_VornObject& AddBlack(const Bounds& inches)
    {
        CVX_VornObject& shape = AddLines({{inches.left, inches.top},
                                          {inches.right, inches.top},
                                          {inches.right, inches.bottom},
                                          {inches.left, inches.bottom}},
                                         true);
        shape.SetFillType(FillType::Color);
        shape.SetFillColor(CVX_VornColor::FromColorRef(0));
        shape.SetStrokeType(StrokeType::None);
        return shape;
    }

    // Left, top, right and bottom of the ink, in inches from the paper's corner
    std::vector<double> Print()
    {
        constexpr int size = 12 * 72;
        std::vector<uint32_t> pixels(size * size, 0xFFFFFF);
        cairo_surface_t* paper = cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(pixels.data()),
                                                                     CAIRO_FORMAT_RGB24, size, size, 4 * size);
        {
            const PrinterPage sheet(paper, print.printer);
            EXPECT_TRUE(CVX_VornDevicePrinter().PrintPage(project, &page(), print, sheet.GetDC()));
        }
        cairo_surface_flush(paper);
        Bounds ink = {12, 12, 0, 0};
        for (int y = 0; y < size; y++) {
            for (int x = 0; x < size; x++) {
                if ((pixels[y * size + x] & 255) < 155)
                    ink = {std::min(ink.left, x / 72.0), std::min(ink.top, y / 72.0),
                           std::max(ink.right, (x + 1) / 72.0), (y + 1) / 72.0};
            }
        }
        cairo_surface_destroy(paper);
        return ink.right > 0 ? std::vector{ink.left, ink.top, ink.right, ink.bottom} : std::vector<double>();
    }

    CVX_VornPrintSettings print;
};

TEST_F(Printer, TheMatLiesOnThePaperWhateverMarginAndResolutionAre)
{
    AddBlack({1, 2, 4, 3});
    EXPECT_EQ(Print(), (std::vector{1.0, 2.0, 4.0, 3.0}));
    SetOrientation(MatOrientation::Horizontal);
    EXPECT_EQ(Print(), (std::vector{9.0, 1.0, 10.0, 4.0}));
}

TEST_F(Printer, PrintsWhatIsAskedFor)
{
    AddBlack({3, 3, 4, 4}).SetSelected(true, false);
    AddBlack({5, 5, 6, 6});
    AddBlack({4, 2, 5, 7}).SetCutDrawType(CutDrawType::PrintCutCut);
    EXPECT_EQ(Print(), (std::vector{3.0, 3.0, 6.0, 6.0}));
    print.selection_only = true;
    EXPECT_EQ(Print(), (std::vector{3.0, 3.0, 4.0, 4.0}));
    print.outlines_only = true;
    EXPECT_TRUE(Print().empty());
    print.registration_marks = true;
    const std::vector<double> ink = Print();
    ASSERT_FALSE(ink.empty());
    EXPECT_NEAR(ink[0], marks().area.left, 0.03);
    EXPECT_NEAR(ink[3], marks().area.bottom, 0.03);
}

TEST_F(Printer, GroupsClipAndMask)
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (const Bounds& area : {Bounds{1, 1, 5, 5}, Bounds{2, 3, 8, 8}})
        group->AddChild(page().Root().TakeChild(&AddBlack(area)));
    group->Children().back()->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    CVX_VornObject& added = *group;
    page().Root().AddChild(std::move(group));
    for (const ClipMode mode : {ClipMode::Path, ClipMode::Mask}) {
        added.SetClipMode(mode);
        EXPECT_EQ(Print(), (std::vector{2.0, 3.0, 5.0, 5.0}));
    }
}

TEST_F(Printer, AFileGetsOutlinesAndALostPageIsReported)
{
    const TemporaryFolder folder;
    AddBlack({1, 2, 4, 3});
    for (const wchar_t* name : {L"sheet.pdf", L"missing/sheet.pdf"}) {
        PrinterPage sheet(folder.Path(name), print.printer);
        const bool printed = CVX_VornDevicePrinter().PrintPage(project, &page(), print, sheet.GetDC());
        EXPECT_EQ(printed && sheet.Finish(), name[0] == L's');
    }
    const std::string file = ReadWholeFile(folder.Path(L"sheet.pdf")).value_or("");
    EXPECT_NE(file.find("/MediaBox [ 0 0 864 864 ]"), std::string::npos);
    EXPECT_EQ(file.find("/Image"), std::string::npos);
}

} // namespace
