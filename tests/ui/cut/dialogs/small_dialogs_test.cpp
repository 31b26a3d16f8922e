// The cutter manager, the tablet server and the preview on the canvas.

#include "resources/dialogs/toolkit.h"
#include "testing/cutting_user.h"
#include "ui/toolkit/controls/drop_list.h"

namespace {

using CutterMenu = CuttingUserTest;

// Setting the selection from code makes a combo box send no CBN_SELCHANGE, so the message is sent
// by hand; without it the dialog would not react to the new row. An item that is not a drop list
// makes the reference cast throw.
void ChooseRow(HWND dialog, int item, int row)
{
    dynamic_cast<CVX_ControlDropList&>(*FindControl(GetDlgItem(dialog, item))).SetCurSel(row);
    SendMessageW(dialog, WM_COMMAND, MakeLong(item, CBN_SELCHANGE), reinterpret_cast<LPARAM>(GetDlgItem(dialog, item)));
}

TEST_F(CutterMenu, WithoutACutterTheManagerOpensAndItsCloseBoxKeepsTheChoice)
{
    enum { RemoveAll = 1410, Add = 1758, Brands = 1781, Models = 1782 };
    const auto& catalogue = FindCutterList(CVX_VornCutterList::catalogue)->GetCutters();
    // Gives the row in the Brands list, which is one past the index in the catalogue because row 0
    // stands for no machine. The machine at index 2 is thus in row 3, and the way back is
    // catalogue[row - 1]. A brand that is not found gives the size plus one.
    const auto row_of = [&](Brand brand) {
        const auto found =
            std::ranges::find_if(catalogue, [&](CVX_VornCutter* cutter) { return cutter->brand.id == brand; });
        return static_cast<int>(found - catalogue.begin()) + 1;
    };
    In(L"Manage My Cutters", [&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Add)));
        ClickItem(dialog, RemoveAll);
        ClickItem(dialog, IDOK);
    });
    Run(command::ManageCutters);
    ASSERT_FALSE(GetCurrentCutter());

    In(L"Manage My Cutters", [&](HWND dialog) {
        ChooseRow(dialog, Brands, row_of(Brand::Gcc));
        // Adding a second model of the same brand replaces the first. That is why two entries, not
        // three, are expected after the reload, and why the model index is 2, the one added last.
        for (const int model : {1, 2}) { // the brand stands there once
            ChooseRow(dialog, Models, model);
            ClickItem(dialog, Add);
        }
        ChooseRow(dialog, Brands, row_of(Brand::PrismCut));
        ClickItem(dialog, Add);
        // Left by the close box, not by Done: the machines added so far must stay, and the last of
        // them must be the current one.
        SendMessageW(dialog, WM_CLOSE);
    });
    Run(command::CutWith);
    EXPECT_EQ(GetCurrentCutter(), catalogue[row_of(Brand::PrismCut) - 1]);
    EXPECT_EQ(Project().mat_wu, 15000);

    CVX_VornCutterList& users = *FindCutterList(CVX_VornCutterList::user_list);
    // The list in memory is emptied first, so that what is counted below can only have come from
    // the saved preferences.
    users.Clear();
    GetPreferences().Load();
    ASSERT_EQ(users.GetCutters().size(), 2u);
    EXPECT_EQ(catalogue[row_of(Brand::Gcc) - 1]->GetModelListIndex(), 2);
}

TEST_F(CutterMenu, DoneAsksForAMachineThatWasChosenButNotAdded)
{
    enum { Add = 1758, Brands = 1781 };
    // Cancel has to come first: after Yes the machine is the current one, and the next round could
    // no longer show that Cancel leaves it out.
    for (const int answer : {IDCANCEL, IDYES}) {
        In(L"Manage My Cutters", [&](HWND dialog) {
            // WM_GETDEFID returns the id of the default button in the low word and a flag in the
            // high word, so the whole result would not equal an id.
            const auto marked = [&] { return LowWord(SendMessageW(dialog, WM_GETDEFID)); };
            EXPECT_EQ(marked(), IDOK);
            ChooseRow(dialog, Brands, 3);
            // Choosing a brand moves the default button from Done to Add, so that Enter adds the
            // machine.
            EXPECT_EQ(marked(), Add);
            ClickItem(dialog, IDOK);
            SendMessageW(dialog, WM_CLOSE);
        });
        In(L"is not in the list yet", answer);
        Run(command::ManageCutters);
        const CVX_VornCutter* chosen = FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()[2];
        // Compares two truths, so one line covers both rounds: the machine is current after Yes
        // and is not after Cancel.
        EXPECT_EQ(GetCurrentCutter() == chosen, answer == IDYES);
    }
}

TEST_F(CutterMenu, TheTabletServerKeepsItsSettingsAndWantsARealPassword)
{
    In(L"Tablet Server", [&](HWND dialog) {
        EXPECT_EQ(ReadAll(dialog).find(L"turned away"), std::wstring::npos);
        ClickItem(dialog, 1169);
        ClickItem(dialog, 1789);
        // This first attempt to close meets the message about the password. The dialog has to
        // survive it, because the password is typed afterwards and Escape then leaves with the
        // settings kept.
        SendMessageW(dialog, WM_CLOSE);
        SetWindowTextW(GetDlgItem(dialog, 1599), L"secret");
        Press(VK_ESCAPE);
    });
    In(L"Please enter a password", IDOK);
    Run(command::TabletConnection);
    EXPECT_TRUE(GetPreferences().server_pass && GetPreferences().autostart_server);
    EXPECT_EQ(GetPreferences().server_password, L"secret");
}

TEST_F(CutterMenu, ThePreviewShowsWhatIsChosen)
{
    AddRectangle(2, 2, 11, 4);
    GetPreferences().show_preview_pen_colors = false;
    // Looks at three pixels side by side, since rounding may put a thin upright line one pixel
    // off. Red must exceed green by more than 60, so white and gray, where both are equal, do not
    // count.
    const auto is_red_near = [&](double x, double y) {
        const POINT at = PixelOf(x, y);
        return std::ranges::any_of(std::array{-1, 0, 1}, [&](int dx) {
            const COLORREF color = PixelAt(canvas.GetWindow(), at.x + dx, at.y);
            return GetRValue(color) > GetGValue(color) + 60;
        });
    };
    EXPECT_FALSE(is_red_near(2, 3.5));
    Command(command::Preview);
    const HWND options = GetActiveWindow();
    EXPECT_TRUE(is_red_near(2, 3.5));
    // The rectangle reaches from 2 to 2 + 11 = 13, so its right edge runs through this very spot
    // and still must not be painted.
    EXPECT_FALSE(is_red_near(13, 3.5)) << "beside the mat";
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window.GetWindow(), place::Tools)));
    ClickItem(options, 2020);
    EXPECT_FALSE(is_red_near(2, 3.5));
    ClickItem(options, IDOK);
    EXPECT_FALSE(canvas.IsInPreview());
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window.GetWindow(), place::Tools)));
}

TEST_F(CutterMenu, ThePreviewShowsShapesThatHaveOnlyAFill)
{
    // Three squares: at 2 a fill that is cut, at 6 a fill that is drawn, and at 9 a drawn one that
    // also has a pen stroke. The loop values serve as both position and case.
    for (const double left : {2, 6, 9}) {
        CVX_VornObject& shape = AddRectangle(left, 2, 2, 2);
        shape.SetStrokeType(StrokeType::None);
        shape.SetFillType(FillType::Color);
        shape.SetFillColor(CVX_VornColor(0, 0.6, 0));
        if (left >= 6)
            shape.SetCutDrawType(CutDrawType::Draw);
        if (left == 9)
            shape.SetStrokeType(StrokeType::Pen); // the one that is next to the fill
    }
    GetPreferences().show_preview_pen_colors = true;
    Command(command::Preview);
    const HWND options = GetActiveWindow();
    // Starts from white and keeps the pixel with the least green of three neighbors. Blank
    // background has 255 and never wins, while even the green line, at 0.6 of full green, lies
    // below it.
    const auto color_near = [&](double x, double y) {
        COLORREF strongest = RGB(255, 255, 255);
        for (const int dx : {-1, 0, 1}) {
            const POINT at = PixelOf(x, y);
            const COLORREF color = PixelAt(canvas.GetWindow(), at.x + dx, at.y);
            if (GetGValue(color) < GetGValue(strongest))
                strongest = color;
        }
        return strongest;
    };
    // The points are on the left edges of the squares at half their height, as the squares reach
    // from 2 to 4 downwards. Cut shows red, drawn shows blue, and the one with a pen shows its own
    // green.
    const COLORREF cut = color_near(2, 3), drawn = color_near(6, 3), by_pen = color_near(9, 3);
    EXPECT_GT(GetRValue(cut), GetBValue(cut) + 60);
    EXPECT_GT(GetBValue(drawn), GetRValue(drawn) + 60);
    EXPECT_GT(GetGValue(by_pen), std::max(GetRValue(by_pen), GetBValue(by_pen)) + 30);
    ClickItem(options, IDOK);
}

TEST_F(CutterMenu, ThePreviewEndsBeforeThePageChanges)
{
    // A second window that is open beforehand: the preview has to hide it and bring it back when
    // it ends, whichever way that happens.
    CVX_Dialog floating;
    floating.CreateModeless(dialog::please_wait::Template, window.GetWindow());
    ShowWindow(floating.GetWindow(), SW_SHOW);
    const std::function<void()> changes[] = {
        [&] { Command(command::Undo); },
        [&] { window.DeleteSelectionAndRefresh(); },
        [&] { window.SetTool(CVX_VornToolType::Hand); },
        [&] { NewProject(); },
    };
    for (const auto& change : changes) {
        AddRectangle(2, 2, 4, 4);
        Command(command::Preview);
        // The command is given twice on purpose: the second must leave the preview on and not
        // switch it off.
        Command(command::Preview);
        EXPECT_TRUE(canvas.IsInPreview());
        // The options window has to open to the right of the point at x = 12, so that it covers
        // none of the mat.
        EXPECT_GT(GetWindowRect(GetActiveWindow()).left, canvas.ToScreen(PixelOf(12, 0)).x) << "beside the mat";
        EXPECT_FALSE(IsWindowVisible(floating.GetWindow()));
        change();
        EXPECT_FALSE(canvas.IsInPreview());
        EXPECT_TRUE(IsWindowVisible(floating.GetWindow()));
        Picture(window.GetWindow());
    }
}

} // namespace
