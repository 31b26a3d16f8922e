// What the style section offers depends on the machine.
#include "document/style/default_style.h"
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

TEST_F(StyleAndCutter, WhatIsDrawnNextKeepsThePenAndWhatIsCutAgainLeavesIt)
{
    CVX_VornCutter& cutter = UseCutter(Brand::SilhouetteCameo3);
    CVX_VornObject& object = AddRectangle(1, 1, 1, 1);
    Select({&object});
    window.GetPanel().ShowSection(SectionId::Appearance);
    window.GetPanel().ShowSection(SectionId::Style);
    const HWND section = window.GetPanel().GetSection(SectionId::Style).GetWindow();
    for (const HolderKind second : {HolderKind::Pen, HolderKind::Blade}) {
        cutter.GetSettings().SetActiveTool(1, second);
        object.SetTool(1);
        for (const int row : {1, 0}) { // "Draw", "Cut"
            SendMessageW(GetDlgItem(section, 1190), CB_SETCURSEL, row);
            SendMessageW(section, WM_COMMAND, MakeLong(1190, CBN_SELCHANGE),
                         reinterpret_cast<LPARAM>(GetDlgItem(section, 1190)));
            EXPECT_EQ(ValueOf(object, &CVX_VornObject::GetTool), row == 1 || second == HolderKind::Blade)
                << "a creasing tool keeps its folds";
            RunMessages();
            CVX_VornObjectShape next;
            GetDefaultStyle().ApplyStroke(next);
            EXPECT_EQ(ValueOf(next, &CVX_VornObject::GetTool), row == 1 && second == HolderKind::Pen);
        }
    }
    cutter.GetSettings().SetActiveTool(1, HolderKind::Pen);
}
