// What the style section offers depends on the machine.
#include "platform/windows/menu.h"
#include "testing/cutting_user.h"
#include "ui/panels/panel.h"

using StyleAndCutter = CuttingUserTest;

TEST_F(StyleAndCutter, ListsAndMenuFollowTheModel)
{
    CVX_VornObject& object = AddRectangle(1, 1, 1, 1);
    object.SetCutDrawType(CutDrawType::FlexCutGcc);
    window.GetPanel().ShowSection(SectionId::Style);
    const HWND section = window.GetPanel().GetSection(SectionId::Style).GetWindow();
    const HWND types = GetDlgItem(section, 1190), tools = GetDlgItem(section, 1807);

    int with_flex_cut = 0, with_tools = 0, with_scan = 0;
    for (CVX_VornCutter* each : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        if (each->brand.id != Brand::Gcc)
            continue;
        CVX_VornCutter& cutter = UseCutter(*each);
        window.OnCutterChanged();
        RunMessages();
        const bool flex_cuts = cutter.GetSettings().GetCutLineTypes().back() == 7;
        with_flex_cut += flex_cuts;
        EXPECT_EQ(SendMessageW(types, CB_GETCURSEL), flex_cuts ? 5 : -1);
        MENUITEMINFOW item;
        with_scan += GetMenuItemInfoW(GetMenu(window.GetWindow()), command::GccIScan, false, item);

        ASSERT_EQ(IsWindowVisible(tools), cutter.GetSettings().GetToolCount() > 1);
        if (!IsWindowVisible(tools))
            continue;
        with_tools++;
        SendMessageW(tools, CB_SETCURSEL, 1);
        SendMessageW(section, WM_COMMAND, MakeLong(1807, CBN_SELCHANGE), reinterpret_cast<LPARAM>(tools));
        int32_t tool = 0;
        object.GetTool(tool);
        EXPECT_EQ(tool, 1);
        EXPECT_EQ(UndoName(), L"Tool");
        Command(command::Undo);
        EXPECT_EQ(SendMessageW(tools, CB_GETCURSEL), 0);
        cutter.GetSettings().SetCurrentTool(0);
    }
    EXPECT_TRUE(with_flex_cut > 0 && with_tools > 0);
    EXPECT_EQ(with_scan, 1);
}
