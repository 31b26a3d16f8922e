/*
 * Runs the modal color picker under scripted input and checks the color it hands back, then saves
 * and reloads the custom colors. Each script is queued first and plays once the dialog is up,
 * ending with a click on the closing button. The picks in the first test share one color, so each
 * starts from the result of the one before.
 */
#include "testing/disk.h"
#include "ui/toolkit/color_picker/color_picker.h"
#include "ui/toolkit/color_picker/palettes.h"
#include "ui/toolkit/fixture.h"

namespace {

struct ColorPickerTest : ToolkitTest {
    CVX_VornColor color = CVX_VornColor::FromColorRef(RGB(10, 20, 30));

    // Queues the script before RunColorPicker, which holds this call until the dialog closes. The
    // result tells whether the pick was accepted.
    bool Pick(const std::function<void(HWND)>& user, int button = IDOK)
    {
        WhenIdle([&] {
            const HWND dialog = GetActiveWindow();
            user(dialog);
            ClickItem(dialog, button);
        });
        return RunColorPicker(main_window, color);
    }

    static void Write(HWND dialog, int box, std::wstring_view text)
    {
        SetFocus(GetDlgItem(dialog, box));
        SendMessageW(GetFocus(), EM_SETSEL, 0, -1);
        Type(text);
    }

    static HWND OnPage(HWND dialog, int page, int id)
    {
        // The pages are child windows of item 2236. Any page number except 0 yields the second
        // child.
        const HWND first = GetWindow(GetDlgItem(dialog, 2236), GW_CHILD);
        return GetDlgItem(page == 0 ? first : GetWindow(first, GW_HWNDNEXT), id);
    }
};

} // namespace

TEST_F(ColorPickerTest, EveryWayGivesItsColor)
{
    EXPECT_FALSE(Pick([](HWND dialog) { Write(dialog, 1599, L"200"); }, IDCANCEL));
    EXPECT_EQ(color.ToColorRef(), RGB(10, 20, 30));
    // The cancelled 200 left no trace. Now 999 is held to 255, while green and blue keep 20 and
    // 30.
    EXPECT_TRUE(Pick([](HWND dialog) { Write(dialog, 1599, L"999"); }));
    EXPECT_EQ(color.ToColorRef(), RGB(255, 20, 30));
    Pick([](HWND dialog) { Write(dialog, 2017, L"#80FF00"); });
    EXPECT_EQ(color.ToColorRef(), RGB(128, 255, 0));
    // Clicking the old color drops the change made just before, so the previous result comes back.
    Pick([](HWND dialog) {
        Click(OnPage(dialog, 0, 1079));
        Click(GetDlgItem(dialog, 2260)); // the old one
    });
    EXPECT_EQ(color.ToColorRef(), RGB(128, 255, 0));
    Pick([](HWND dialog) {
        // Both drags end far outside their controls, so the position must be held at the edge,
        // which gives pure red.
        Drag(OnPage(dialog, 0, 2258), {5, 50}, {5, -100});
        Drag(OnPage(dialog, 0, 2257), {50, 50}, {500, -100});
    });
    EXPECT_EQ(color.ToColorRef(), RGB(255, 0, 0));
    Pick([](HWND dialog) {
        Press(VK_TAB, MOD_CONTROL);
        const HWND grid = OnPage(dialog, 1, 2286);
        Click(grid, 30, 5);
        // This click hits no cell and must leave the choice at index 1, made by the click at x =
        // 30.
        Click(grid, GetClientRect(grid).right - 1, 5); // right of the last column
    });
    EXPECT_EQ(color.ToColorRef(), GetPaletteList().palettes.at(0).colors.at(1).color.ToColorRef());
}

TEST(CustomColors, ComeBackInEveryModel)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path() + L"/ColorPicker.dat");
    // The folder is new and empty, so there is nothing to load yet.
    EXPECT_FALSE(LoadCustomColors(file));
    CustomColors& colors = GetCustomColors();
    colors[0].mode = ColorMode::Cmyk;
    colors[0].SetCmyk(0.25, 0.5, 0.75, 0.125);
    colors[15].mode = ColorMode::Hsv;
    colors[15].SetHsv(120, 0.5, 0.5);
    const CustomColors saved = colors;
    ASSERT_TRUE(SaveCustomColors(file));
    ASSERT_TRUE(LoadCustomColors(file));
    // Compares every slot, so the ones left untouched must survive the round trip too.
    for (size_t i = 0; i < colors.size(); ++i)
        EXPECT_TRUE(colors[i].Equals(saved[i])) << i;
    EXPECT_FALSE(SaveCustomColors(CVX_FilePath(folder.Path() + L"/missing/ColorPicker.dat")));
}
