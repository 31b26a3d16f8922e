/*
 * Drives the dialogs that turn a photographed or scanned sheet into part of the document, with
 * drawn pictures standing in for real ones. The fixture draws a white sheet on a grey table, and
 * its helpers feed it to the dialog, drag the corner handles and pick a size. Tests of a command
 * first queue their answers with In, by window title and in the order in which the windows come
 * up, and then start it with Run. What is left afterwards is read from the layers, the page's
 * registration marks and its background. The camera view is tested on its own, by its pixels.
 */
#include "document/pictures/image_object.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/image_png.h"
#include "platform/capture/scanner.h"
#include "testing/cutting_user.h"
#include "testing/disk.h"
#include "testing/photographs.h"
#include "ui/printcut/scan_cut_preview.h"
#include "ui/toolkit/capture.h"

namespace {

using Preview = CVX_VornControlScanCutPreview;

struct ScannedSheet : CuttingUserTest {
    enum Item { Load = 2071, Scan = 2094, Previous = 2077, Sizes = 1807, Width = 1599, CustomMarks = 1169 };

    // A letter sheet on a table, 40 pixels to the inch, with a red spot at 2, 3 inches
    static CVX_Image DrawSheet()
    {
        // The sheet spans 340 by 440 pixels, which at 40 to the inch is 8.5 by 11. The spot's
        // middle (140, 180) less the sheet's corner (60, 60) is (80, 120), hence 2 and 3 inches.
        // Colours have red in the low byte.
        CVX_GraphicsContext context;
        context.Create(460, 560, SurfaceKind::Picture);
        context.FillAll(0x707070);
        context.FillRect({60, 60, 400, 500}, 0xFFFFFF);
        context.FillRect({130, 170, 150, 190}, 0x0000FF);
        return *context.CreateImage();
    }
    void ChooseFile(HWND dialog, int button, const CVX_Image& picture)
    {
        // The name is the same at each call, so a later picture replaces the earlier one. NextFile
        // has to come before the click, because the click opens the file dialog that it answers.
        ASSERT_TRUE(WritePngFile(picture, CVX_FilePath(folder.Path(L"photo.png"))));
        NextFile(folder.Path(L"photo.png"));
        ClickItem(dialog, button);
    }
    static Preview& PreviewOf(HWND dialog) { return dynamic_cast<Preview&>(*FindControl(GetDlgItem(dialog, 2072))); }
    static POINT PixelOf(const Preview& preview, Point point)
    {
        // From pixels of the picture to pixels of the control: at a zoom of 0.5 and an offset of
        // 10, picture point 100 lies at 60.
        const Point pixel = preview.GetOffset() + point * preview.GetZoom();
        return {int(std::lround(pixel.x)), int(std::lround(pixel.y))};
    }
    // Roughly, and then with Shift to the pixel
    static void DragTo(HWND dialog, Preview::Corner corner, Point to)
    {
        const Preview& preview = PreviewOf(dialog);
        // Lets go 9 picture pixels too far on purpose, so that the second drag has a real way to
        // go and is not taken for a tremble.
        Drag(preview.GetWindow(), PixelOf(preview, preview.GetPoint(corner)), PixelOf(preview, to + Point{9, 9}));
        const Point rest = to - preview.GetPoint(corner);
        // Read again, since the first drag has moved the corner. The rest is passed on without the
        // zoom: with Shift, one pixel of the mouse moves the corner by one pixel of the picture.
        const POINT from = PixelOf(preview, preview.GetPoint(corner));
        Drag(preview.GetWindow(), from, {from.x + int(std::lround(rest.x)), from.y + int(std::lround(rest.y))},
             MOD_SHIFT);
        // Rounding to whole pixels leaves up to half a pixel each way, which is 0.71 on the
        // diagonal.
        EXPECT_LT(Distance(preview.GetPoint(corner), to), 0.75);
    }
    static void ChooseSize(HWND dialog, int index)
    {
        SendMessageW(GetDlgItem(dialog, Sizes), CB_SETCURSEL, index, 0);
        // CB_SETCURSEL does not notify the parent, so the message that a user's choice would cause
        // is sent by hand, with the id in the low word and the code in the high one.
        SendMessageW(dialog, WM_COMMAND, Sizes | CBN_SELCHANGE << 16, LPARAM(GetDlgItem(dialog, Sizes)));
    }
    static std::wstring TextOf(HWND dialog, int id) { return GetWindowTextW(GetDlgItem(dialog, id)); }
    static bool IsEnabled(HWND dialog, int id) { return IsWindowEnabled(GetDlgItem(dialog, id)); }
    static void ExpectNear(Point found, Point expected, double inches)
    {
        EXPECT_LE(Distance(found, expected), inches) << found.x << ", " << found.y;
    }

    TemporaryFolder folder;
};

TEST_F(ScannedSheet, ASlantedPhotographComesToLieOnTheMatAtItsTrueSize)
{
    const TiltedCamera camera = {4, 0.15};
    const CVX_Image photo = camera.Photograph(DrawSheet());
    In(L"Scan2Cut", [&](HWND dialog) {
        EXPECT_EQ(TextOf(dialog, IDOK), L"Next");
        EXPECT_FALSE(IsEnabled(dialog, IDOK) || IsEnabled(dialog, Previous));
        ChooseFile(dialog, Load, photo);
        // Before a drag the corners stand 115 pixels in from the edges: 460 - 115 = 345 and 560 -
        // 115 = 445.
        EXPECT_EQ(PreviewOf(dialog).GetPoint(Preview::BottomRight), Point(345, 445));
        ChooseSize(dialog, 0);
        EXPECT_FALSE(IsEnabled(dialog, Width));
        // Clockwise from the top left, in the order of Preview::Corner. The first row is in pixels
        // of the drawing; the second is in pixels of the straightened sheet, 72 to the inch, so
        // that 576 is 8 inches.
        const Point corners[] = {{60, 60}, {400, 60}, {400, 500}, {60, 500}};
        const Point marks[] = {{36, 36}, {576, 40}, {576, 756}, {30, 750}};
        for (int corner = 0; corner < 4; corner++)
            DragTo(dialog, Preview::Corner(corner), camera.ToPhoto(corners[corner], photo));
        ClickItem(dialog, IDOK);
        EXPECT_EQ(TextOf(dialog, IDOK), L"OK");
        for (int corner = 0; corner < 4; corner++)
            DragTo(dialog, Preview::Corner(corner), marks[corner]);
        ClickItem(dialog, IDOK);
    });
    Run(command::Scan2Cut);

    ASSERT_EQ(Layers().size(), 1u);
    const auto& image = dynamic_cast<CVX_VornObjectImage&>(*Layers()[0]);
    ExpectBounds(image, {0, 0, 8.5, 11});
    EXPECT_TRUE(image.main_file.IsEmpty());
    CVX_Image placed;
    ASSERT_TRUE(image.LoadImage(placed));
    const Point spot = FindRedSpot(placed);
    // The spot is found as a fraction of the picture's size, which the sheet's size turns into
    // inches.
    ExpectNear({spot.x * 8.5, spot.y * 11}, {2, 3}, 0.03);
    const auto expect_marks = [&] {
        EXPECT_EQ(Page().regmark_mode, RegMarkMode::Corners);
        // DragTo may miss by 0.75 pixels, which is 0.0104 inches here.
        ExpectNear(Page().regmark_corners.top_right, {8, 40 / 72.0}, 0.011);
        ExpectNear(Page().regmark_corners.bottom_left, {30 / 72.0, 750 / 72.0}, 0.011);
    };
    expect_marks();
    // The margins enclose the outermost marks: the left one is at 30 and not 36, the bottom one at
    // 756 and not 750.
    ExpectNear({Page().regmark_margins.left, Page().regmark_margins.bottom}, {30 / 72.0, 10.5}, 0.011);

    // One step takes back both the layer and the marks.
    Run(command::Undo);
    EXPECT_TRUE(Layers().empty());
    EXPECT_EQ(Page().regmark_mode, RegMarkMode::None);
    Run(command::Redo);
    expect_marks();
}

TEST_F(ScannedSheet, AnEarlierSheetIsNeverPlacedAndClosingChangesNothing)
{
    In(L"Scan2Cut", [&](HWND dialog) {
        ChooseFile(dialog, Load, DrawSheet());
        ClickItem(dialog, IDOK);
        ChooseFile(dialog, Load, DrawSheet());
        EXPECT_FALSE(IsEnabled(dialog, Previous)) << "a new picture begins with its corners";
        // With this ticked, OK finishes at once instead of going on to the marks, so the next
        // click tries to place the sheet.
        ClickItem(dialog, CustomMarks);
        const FullDisk full(100);
        ClickItem(dialog, IDOK);
        // The failed write leaves no half-written picture behind, and the first sheet,
        // straightened before, does not slip in for the second.
        EXPECT_FALSE(GetOwnTempFilePath(L"scancut.jpg").Exists());
        SendMessageW(dialog, WM_CLOSE, 0, 0);
    });
    Run(command::Scan2Cut);
    EXPECT_TRUE(Layers().empty());
    EXPECT_EQ(Page().regmark_mode, RegMarkMode::None);
}

TEST_F(ScannedSheet, AHugePictureFitsAndATrembleMovesNoCorner)
{
    CVX_Image strip;
    ASSERT_TRUE(strip.Allocate(25000, 8, 24));
    std::fill_n(strip.Row(0), strip.pixels.size(), 0);
    In(L"Scan2Cut", [&](HWND dialog) {
        Preview& preview = PreviewOf(dialog);
        ChooseFile(dialog, Load, strip);
        const double fit = preview.GetZoom();
        EXPECT_NEAR(fit * strip.width / preview.GetWidth(), 0.9, 0.1);
        // The fitted size is the smallest, so zooming out from it changes nothing.
        preview.ZoomOut();
        EXPECT_EQ(preview.GetZoom(), fit);

        ChooseFile(dialog, Load, DrawSheet());
        const POINT at = PixelOf(preview, {115, 115});
        Drag(preview.GetWindow(), at, {at.x + 1, at.y - 1});
        EXPECT_EQ(preview.GetPoint(Preview::TopLeft), Point(115, 115));
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::Scan2Cut);
}

TEST_F(ScannedSheet, ComesFromTheScannerLibrarysTestDevice)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the test driver loses a text on the worker, and is unloaded before that could be named";
#endif
    // SANE reads from dll.conf which drivers to load. Its "test" driver is a scanner made of
    // software.
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"dll.conf"), "test\n"));
    setenv("SANE_CONFIG_DIR", NativePath(folder.Path()).c_str(), 1);
    // Posted and not sent, so that this handler has returned before the resolution window opens
    // and waits for its own.
    In(L"Scan2Cut", [](HWND dialog) { PostMessageW(dialog, WM_COMMAND, Scan); });
    In(L"Resolution", IDOK);
    In(L"Scan2Cut", [](HWND dialog) {
        ChooseSize(dialog, 4);
        ClickItem(dialog, CustomMarks);
        EXPECT_EQ(TextOf(dialog, IDOK), L"OK");
        ClickItem(dialog, IDOK);
    });
    Run(command::Scan2Cut);
    unsetenv("SANE_CONFIG_DIR");
    EXPECT_EQ(Layers().size(), 1u);
    // No mark was dragged, so they stand at the corners of the chosen A4 sheet, 210 by 297
    // millimetres.
    ExpectNear(Page().regmark_corners.bottom_left, {0, 297 / 25.4}, 1e-6);
    ExpectNear(Page().regmark_corners.top_right, {210 / 25.4, 0}, 1e-6);
}

TEST_F(ScannedSheet, ACameraShowsItUndistorted)
{
    struct Player : Camera {
        std::optional<CapturedFrame> TakeFrame() override
        {
            const CVX_Image photo = TiltedCamera().Photograph(DrawSheet());
            return CapturedFrame{photo.width, photo.height, {photo.Row(0), photo.Row(photo.height)}};
        }
    };
    GetStandInCameras() = {{L"Player", [] { return std::make_unique<Player>(); }}};
    CVX_WebCamera view;
    ASSERT_TRUE(view.Create(window, ItemId(9000), {0, 0, 400, 280}));
    BringWindowToTop(view.GetWindow());
    EXPECT_TRUE(view.SelectDevice(L"") && view.Start());
    Advance(50);
    // The 460 by 560 frame is halved to fit the height of 280. Its width of 230 leaves bars of
    // (400 - 230) / 2 = 85 at the sides, and the spot's middle (140, 180) comes to (70, 90) within
    // it. The point at 80 is still in the black bar.
    EXPECT_EQ(PixelAt(view.GetWindow(), 85 + 70, 90), RGB(255, 0, 0));
    EXPECT_EQ(PixelAt(view.GetWindow(), 80, 90), RGB(0, 0, 0));
    GetStandInCameras().clear();
}

TEST_F(ScannedSheet, AnIScanPhotographGoesUnderTheDesignWithOkAlone)
{
    constexpr int choose = 2462, remove = 2463;
    const CVX_Image photo = TiltedCamera{2, 0.05}.Photograph(DrawIScanMat(2));
    // A reference to the page's slot, so each check below sees what lies there by then.
    const ObjectPtr& on_page = Page().background[CVX_VornPage::ScannedSheet];
    const auto choose_photo = [&](const CVX_Image& picture) {
        In(L"GCC i-Scan", [&](HWND dialog) {
            ASSERT_TRUE(WritePngFile(picture, CVX_FilePath(folder.Path(L"photo.png"))));
            NextFile(folder.Path(L"photo.png"));
            PostMessageW(dialog, WM_COMMAND, choose);
        });
    };
    choose_photo(photo);
    In(L"photo.png", IDCANCEL);
    Run(command::GccIScan);
    EXPECT_FALSE(on_page || GetPreferences().show_reg_marks);

    const CVX_Image no_mat = DrawSheet();
    choose_photo(photo);
    // A picture without marks is refused, and the one found before it stays chosen for OK.
    choose_photo(no_mat);
    In(L"Failed to detect marks", IDOK);
    In(L"GCC i-Scan", IDOK);
    Run(command::GccIScan);
    ASSERT_TRUE(on_page);
    EXPECT_TRUE(GetPreferences().show_reg_marks);
    EXPECT_TRUE(Layers().empty());

    const CVX_VornObject* first = on_page.get();
    In(L"GCC i-Scan", IDOK);
    Run(command::GccIScan);
    // OK without a new picture keeps the very object instead of making another.
    EXPECT_EQ(on_page.get(), first);
    In(L"GCC i-Scan", remove);
    In(L"GCC i-Scan", IDOK);
    Run(command::GccIScan);
    EXPECT_FALSE(on_page);
}

} // namespace
