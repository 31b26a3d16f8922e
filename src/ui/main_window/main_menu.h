// The menu bar: what this edition takes out of it, its lists, and the state of its items.
#pragma once

#include "ui/main_window/commands/commands.h"
#include "ui/main_window/font_menu.h"
#include "ui/workspace/changes.h"

class MainMenu {
public:
    explicit MainMenu(CVX_VornWorkspaceUI& workspace); // and gives it to that window

    void Update(Changes changes, const CommandState& state); // texts, lists, and then the states
    // Grays and ticks, of any menu with its sub-menus. Whether anything in it is enabled.
    bool UpdateStates(CVX_Menu& menu, const CommandState& state) const;

private:
    void TrimMenus();
    void UpdateUndoMenu();
    void UpdateCutterMenu();
    void RebuildCutterMenu();
    void RebuildPageMenu();
    void RebuildProjectMenu();
    void RebuildRecentMenu();
    void RebuildMatSizeMenu();
    void RebuildLayoutMenu();

    CVX_VornWorkspaceUI& workspace_;
    CVX_Menu bar_;
    std::unique_ptr<CVX_VornFontMenu> fonts_;
    std::unique_ptr<CVX_Menu> recent_;
    std::unique_ptr<CVX_Menu> path_; // draws its icons
};

void AppendPageItems(CVX_Menu& menu, const CVX_VornProject& project); // the current one is ticked
