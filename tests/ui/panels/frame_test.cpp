#include "ui/main_window/layouts.h"
#include "ui/panels/fixture.h"

using enum SectionId;

namespace {

struct Frame : Panel {
    std::string Groups() const // "23*4|567*": the ids, and which is shown
    {
        std::string text;
        for (const auto& group : panel.GetDockedGroups().Groups()) {
            text += text.empty() ? "" : "|";
            for (const PanelEntry* entry : group->entries)
                text += std::to_string(static_cast<int>(entry->id)) + (entry == group->GetActive() ? "*" : "");
        }
        return text;
    }
    const PanelGroup& Group(size_t index) const { return *panel.GetDockedGroups().Groups().at(index); }
    bool IsSeen(SectionId id) { return IsWindowVisible(panel.GetSection(id).GetWindow()); }

    const HWND bar = panel.GetSideBar().GetWindow(), view = panel.GetDockedGroups().host.GetWindow();
};

} // namespace

TEST_F(Frame, GroupsSplitJoinAndResize)
{
    EXPECT_EQ(Groups(), "2*3456|7*");
    DoubleClick(bar, 20, Group(0).GetIconTop(0) + 5);
    DoubleClick(bar, 20, Group(1).GetBottom() - 3);
    EXPECT_EQ(Groups(), "2*3456|7*");
    DoubleClick(bar, 20, Group(0).GetIconTop(2) + 5);
    EXPECT_EQ(Groups(), "2*3|4*56|7*");
    EXPECT_TRUE(IsSeen(Document) && IsSeen(Appearance) && IsSeen(SectionId::Layers) && !IsSeen(Style));

    Drag(bar, {20, Group(0).GetBottom() - 3}, {20, 600});
    EXPECT_EQ(Group(1).height, Group(1).GetMinimumHeight());
    const int height = Group(0).height;
    Drag(view, {50, Group(0).GetBottom() - 3}, {50, Group(0).GetBottom() - 23});
    EXPECT_EQ(Group(0).height, height - 20);
    Drag(bar, {20, Group(0).GetBottom() - 3}, {20, 0});
    EXPECT_EQ(Group(0).height, Group(0).GetMinimumHeight());
    EXPECT_EQ(Group(2).GetBottom(), GetClientRect(view).bottom);

    TurnWheel(view, 5, 40, -1);
    EXPECT_LT(GetWindowRect(panel.GetSection(Document).GetWindow()).top, GetWindowRect(view).top + 22);

    DoubleClick(bar, 20, Group(0).GetBottom() - 3);
    EXPECT_EQ(Groups(), "2*3456|7*");

    const int width = GetClientRect(view).right;
    const int edge = window.GetPropertiesArea().left - 3;
    Drag(window.GetWindow(), {edge, 300}, {edge + 40, 300});
    EXPECT_EQ(GetClientRect(view).right, width - 40);
}

TEST_F(Frame, SectionsFloatAndDock)
{
    Click(view, GetClientRect(view).right - 16, 10);
    EXPECT_EQ(Groups(), "23*456|7*");
    const HWND floating = GetAncestor(panel.GetSection(Document).GetWindow(), GA_ROOT);
    ASSERT_NE(floating, window.GetWindow());
    SendMessageW(floating, WM_CLOSE);
    EXPECT_FALSE(IsSeen(Document));
    Click(bar, 20, Group(0).GetIconTop(0) + 5);
    EXPECT_TRUE(IsSeen(Document) && IsSeen(PosSize));
    DoubleClick(floating, 60, 10);
    EXPECT_EQ(Groups(), "2*3456|7*");
    EXPECT_FALSE(IsWindowVisible(floating));

    DoubleClick(view, 60, Group(1).top + 10);
    EXPECT_EQ(Groups(), "2*3456|7");
}

TEST_F(Frame, IconsOfFloatingSectionsAreLitInFront)
{
    const auto lit = [&] {
        std::string ids;
        for (const auto& group : panel.GetDockedGroups().Groups())
            for (const PanelEntry* entry : group->entries)
                ids += entry->floating && panel.IsInFront(*entry) ? std::to_string(static_cast<int>(entry->id)) : "";
        return ids;
    };
    const auto middle = [&](SectionId id) {
        const RECT place = GetWindowRect(GetAncestor(panel.GetSection(id).GetWindow(), GA_ROOT));
        return (place.top + place.bottom) / 2;
    };
    SetWindowPos(window.GetWindow(), nullptr, 50, 40, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    panel.SetFloating(Style, true);
    EXPECT_EQ(lit(), "5");
    panel.SetFloating(SectionId::Text, true);
    panel.SetFloating(Appearance, true);
    EXPECT_EQ(lit(), "456") << "none covers another";
    EXPECT_NEAR(middle(Appearance), middle(Style), 1);
    panel.SetFloating(Appearance, false);
    const HWND style = GetAncestor(panel.GetSection(Style).GetWindow(), GA_ROOT);
    const RECT other = GetWindowRect(GetAncestor(panel.GetSection(SectionId::Text).GetWindow(), GA_ROOT));
    SetWindowPos(style, nullptr, other.left, other.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    EXPECT_EQ(lit(), "6");
    Click(bar, 20, Group(0).GetIconTop(3) + 5);
    EXPECT_EQ(lit(), "5");
    SendMessageW(style, WM_CLOSE);
    EXPECT_EQ(lit(), "6");
}

TEST_F(Frame, LayoutsKeepTheGroups)
{
    CVX_VornWorkspaceLayout layout, saved;
    layout.main_window = {0, 0, 1366, 740};
    layout.panel_sections = {{2, 150}, {5, 200}, {99, 1}, {7, 2'000'000'000}};
    GetPreferences().workspace_layouts = {layout};
    Command(command::WorkspaceBasic);
    EXPECT_EQ(Groups(), "2*34567");
    Command(command::FirstWorkspaceLayout);
    EXPECT_EQ(Groups(), "2*34|5*6|7*");
    FillLayoutRecord(window, saved);
    ASSERT_EQ(saved.panel_sections.size(), 3u);
    EXPECT_EQ(saved.panel_sections[0].height, Group(0).GetMinimumHeight());
    EXPECT_EQ(saved.panel_sections[1].section, 5);
    EXPECT_EQ(saved.panel_sections[1].height, 200);
    GetPreferences().workspace_layouts.clear();
}

TEST_F(Frame, FollowsTheSelectionButNotTheLayersList)
{
    Select({&AddRectangle(1, 1, 1, 1)});
    EXPECT_EQ(Groups(), "23*456|7*");
    AddText(L"a");
    EXPECT_EQ(Groups(), "23456*|7*");
    Select({});
    EXPECT_EQ(Groups(), "2*3456|7*");
    Click(GetDlgItem(In(SectionId::Layers), 1080), 150, 10);
    EXPECT_TRUE(Selection().IsAllText());
    EXPECT_EQ(Groups(), "2*3456|7*");
}

TEST_F(Frame, TheTextSectionComesWithWritingAndMakesWayAgain)
{
    In(Appearance);
    for (const CVX_VornToolType tool : {CVX_VornToolType::TextArch, CVX_VornToolType::Draw}) {
        window.SetTool(tool);
        RunMessages();
        EXPECT_EQ(Groups(), IsTextTool(tool) ? "23456*|7*" : "234*56|7*");
    }
    CVX_VornObject& text = AddText(L"a");
    Select({&AddRectangle(1, 1, 1, 1)});
    In(Style);
    Select({&text});
    EXPECT_EQ(Groups(), "23456*|7*");
    Select({});
    EXPECT_EQ(Groups(), "2345*6|7*");
}

TEST_F(Frame, AGroupGetsItsHeightBack)
{
    const int height = Group(0).height;
    MoveWindow(window.GetWindow(), 0, 0, 1366, 500);
    EXPECT_LT(Group(0).height, height);
    MoveWindow(window.GetWindow(), 0, 0, 1366, 740);
    EXPECT_EQ(Group(0).height, height);
}

TEST_F(Frame, RestsDuringThePreview)
{
    canvas.BeginPreview({[](auto&&...) {}, {}});
    RunMessages();
    EXPECT_FALSE(IsWindowEnabled(bar) || IsWindowEnabled(panel.GetSection(Style).GetWindow()));
    canvas.LeavePreview();
    RunMessages();
    EXPECT_TRUE(IsWindowEnabled(bar) && IsWindowEnabled(panel.GetSection(Style).GetWindow()));
}

// PANEL_PICTURES in the environment names a folder to look at them in.
TEST_F(Frame, SectionsFitTheirGroup)
{
    AddRectangle(1, 1, 3, 2).SetStyle(ObjectStyle::Shadow, true);
    AddRectangle(5, 1, 3, 4);
    Command(command::SelectAll);
    Command(command::Group);
    Layers().back()->expanded = true;
    AddText(L"Plotter").SetStyle(ObjectStyle::Shadow, true);
    Selection().SetShadowType(ShadowType::Pointed);
    const char* folder = std::getenv("PANEL_PICTURES");
    for (const SectionId id : {Document, PosSize, Appearance, Style, SectionId::Text, SectionId::Layers}) {
        const HWND shown = In(id);
        EXPECT_LE(GetWindowRect(shown).right, GetWindowRect(GetParent(shown)).right);
        EXPECT_LE(GetWindowRect(shown).bottom, GetWindowRect(GetParent(shown)).bottom);
        if (!folder)
            continue;
        SavePicture(window.GetWindow(), Format(L"%s/docked%d.png", FromUtf8(folder), static_cast<int>(id)));
        panel.SetFloating(id, true);
        RunMessages();
        SavePicture(GetAncestor(shown, GA_ROOT), Format(L"%s/floating%d.png", FromUtf8(folder), static_cast<int>(id)));
        panel.SetFloating(id, false);
    }
}
