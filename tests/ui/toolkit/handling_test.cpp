// What users of any desktop expect of controls.
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/offscreen_bitmap.h"
#include "resources/dialogs/main_window.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/slider_with_box.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/fixture.h"
#include "ui/toolkit/message_box.h"

#include <cmath>

namespace {

struct HandlingTest : ToolkitTest {
    TestDialog dialog;

    HandlingTest()
    {
        dialog.CreateModeless(dialog::save_workspace::Template, main_window);
        SetWindowPos(dialog.GetWindow(), nullptr, 0, 0, 400, 300, SWP_NOMOVE | SWP_NOZORDER);
        ShowWindow(dialog.GetWindow(), SW_SHOW);
    }

    // Rows are 30 apart: id 11 lies at 130 and id 12 at 160. An id below 7 would start above the
    // dialog. Controls that are added earlier come first in the tab order.
    HWND Add(const wchar_t* window_class, int id, UINT style = 0)
    {
        return CreateWindowExW(0, window_class, L"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, 10, 30 * id - 200, 200,
                               26, dialog.GetWindow(), id);
    }
};

// Reads the red part only, so it holds for grays alone. The 0.05 that the contrast formula adds to
// both sides is already included, which makes a contrast a plain quotient.
double Luminance(COLORREF gray)
{
    return std::pow((GetRValue(gray) / 255.0 + 0.055) / 1.055, 2.4) + 0.05;
}

} // namespace

// Text that continues after a number in a way that is no unit, such as "3/4", gives nothing
// instead of 3. The same goes for results too large for a double, whether while reading (1e999) or
// only on conversion (1e308 ft).
TEST_F(HandlingTest, ALengthIsReadWholeOrNotAtAll)
{
    CVX_ControlEditBoxMeasure box;
    box.Create(dialog, ItemId(11), {10, 100, 110, 122});
    box.SetUnit(MeasureUnit::Millimeter);
    const std::pair<const wchar_t*, std::optional<double>> cases[] = {
        {L"2,5", 2.5}, {L"1 CM", 10}, {L"2\"", 50.8}, {L"3/4", {}}, {L"1 1/2", {}}, {L"1e308 ft", {}}, {L"1e999", {}}};
    for (const auto& [text, value] : cases) {
        SetWindowTextW(box.GetWindow(), text);
        EXPECT_EQ(box.GetValue(), value) << std::wstring(text);
    }
}

// The box and the slider share one value with steps of 0.5, and only changes by the user are
// heard: the initial -12 is not. Typing "-2,5" is heard as -2 and then -2.5, Up gives -2, and two
// notches down give -2.5 and -3.
TEST_F(HandlingTest, KeysWheelAndSliderMoveOneValue)
{
    const HWND slider = Add(TRACKBAR_CLASS, 11), box = Add(WC_EDIT, 12);
    SliderWithBox pair;
    ASSERT_TRUE(pair.Attach(dialog, ItemId(11), ItemId(12), {-20, 20, 0.5, 1}));
    std::vector<double> heard;
    pair.change_event.AddHandler([&](double value) { heard.push_back(value); });
    pair.SetValue(-12);
    SetFocus(box);
    SendMessageW(box, EM_SETSEL, 0, -1);
    Type(L"-2,5");
    Press(VK_UP);
    TurnWheel(box, 5, 5, -2);
    // The slider does not have the focus here, so its wheel is ignored; further down the same
    // holds for the box.
    TurnWheel(slider, 5, 5, 1);
    EXPECT_EQ(pair.GetValue(), -3) << "who scrolls past it means something else";
    SetFocus(slider);
    TurnWheel(slider, 5, 5, 1);
    TurnWheel(box, 5, 5, 1);
    EXPECT_EQ(heard, (std::vector{-2.0, -2.5, -2.0, -2.5, -3.0, -2.5}));
    SetFocus(box);
    Type(L"x");
    // This cannot be read as a number, so leaving the box puts back the last good value.
    SetWindowTextW(box, L"1-2");
    SetFocus(slider);
    EXPECT_EQ(GetWindowTextW(box), L"-2.5");
}

TEST_F(HandlingTest, ListsAreSearchedWithBlanksAndTabsTurn)
{
    const HWND list = Add(WC_COMBOBOX, 11, CBS_DROPDOWNLIST), tabs = Add(WC_TABCONTROL, 12);
    for (std::wstring text : {L"Noto Sans", L"Noto Serif", L"Sans"}) {
        SendMessageW(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
        TCITEMW tab;
        // Index 9 lies beyond the end, so each tab is appended.
        SendMessageW(tabs, TCM_INSERTITEMW, 9, reinterpret_cast<LPARAM>(&tab));
    }
    SetFocus(list);
    // The blank belongs to the search and case does not matter, which singles out "Noto Serif".
    Type(L"noto se");
    EXPECT_EQ(SendMessageW(list, CB_GETCURSEL), 1);
    // The tabs turn although the list has the focus. Going back from the first of three wraps
    // round to the last, index 2.
    Press(VK_TAB, MOD_CONTROL | MOD_SHIFT);
    EXPECT_EQ(SendMessageW(tabs, TCM_GETCURSEL), 2);
}

// A notch is 120 units. The 25 messages of 10 add up to 250, which makes two notches and leaves 10
// over.
TEST_F(HandlingTest, SmallTurnsAddUpToNotches)
{
    struct Canvas : DrawnControl {
        Canvas() : DrawnControl(L"CANVAS") {}
        bool OnWheelNotches(int turned, UINT) override { return notches += turned, true; }
        int notches = 0;
    } canvas;
    canvas.Create(dialog, ItemId(11), {10, 100, 110, 200});
    for (int i = 0; i < 25; ++i)
        SendMessageW(canvas.GetWindow(), WM_MOUSEWHEEL, static_cast<WPARAM>(MakeLong(0, 10)));
    EXPECT_EQ(canvas.notches, 2);
}

TEST_F(HandlingTest, EnterAnswersWhatTheCallerNames)
{
    WhenIdle([] { Press(VK_RETURN); });
    EXPECT_EQ(ShowMessageBoxText({.style = MB_YESNOCANCEL, .default_button = MB_DEFBUTTON1}, L"", L"Save?"), IDYES);
}

TEST(Theme, TextsAreLegibleOnEveryGround)
{
    for (const COLORREF ground :
         {theme::Ground, theme::ToolOptionsGround, theme::PanelGround, theme::StatusBarGround}) {
        // Takes the larger of both quotients, so light ink on a dark ground and the reverse are
        // measured alike.
        const auto contrast = [&](COLORREF ink) {
            return std::max(Luminance(ink) / Luminance(ground), Luminance(ground) / Luminance(ink));
        };
        const theme::Palette& colors = theme::PaletteOn(ground);
        EXPECT_GT(contrast(colors.text), 7);
        EXPECT_GT(contrast(colors.disabled_text), 2.8);
        EXPECT_GT(contrast(colors.track), 1.5);
    }
}

TEST(FineScreens, SurfacesForWindowsAreFineAndPicturesAreNot)
{
    SetScreen({1920, 1080}, 2);
    CVX_GraphicsContext window, file;
    window.Create(10, 10, SurfaceKind::Window);
    file.Create(10, 10, SurfaceKind::Picture);
    CVX_OffscreenBitmap bitmap;
    bitmap.Create(10, 10, 32);
    // The scale is set back before anything is measured: a surface has to keep the scale it was
    // created with, and later tests must find the usual one.
    SetScreen({1920, 1080}, 1);
    EXPECT_EQ(cairo_image_surface_get_width(window.Surface()), 20);
    EXPECT_EQ(cairo_image_surface_get_width(file.Surface()), 10);

    window.FillRect({5, 5, 10, 10}, RGB(255, 0, 0));
    const auto image = window.CreateImage();
    ASSERT_EQ(image->width, 10);
    // Four bytes make a pixel, red first. The image is back at 10 by 10, so (8, 8) lies within the
    // filled square and (2, 2) outside it.
    EXPECT_EQ(image->Row(8)[4 * 8], 255);
    EXPECT_EQ(image->Row(2)[4 * 2], 0);
    image->CopyToDC(bitmap, 0, 0);
    const auto* pixels =
        reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(GetBitmapSurface(bitmap.Bitmap())));
    // The bitmap was made at scale 2 and has 20 pixels a row. Pixel 19 belongs to unit 9, inside
    // the square, and pixel 8 to unit 4, outside it.
    EXPECT_EQ(pixels[20 * 19 + 19], 0xFFFF0000);
    EXPECT_EQ(pixels[20 * 8 + 8], 0xFF000000);
}
