#include "foundation/settings/preferences.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/library/library_window.h"
#include "ui/main_window/dialogs/layout_dialogs.h"
#include "ui/main_window/layouts.h"
#include "ui/main_window/main_window.h"

namespace {

void FitIfWanted(MainWindow& window)
{
    if (GetPreferences().auto_scale_mat_to_fit_window)
        window.OnFitToWindow();
}

template<int layout>
void OnBuiltInLayout(MainWindow& window)
{
    ResetToLayout(window, layout);
    FitIfWanted(window);
}

void ToggleLibraryWindow(MainWindow& window)
{
    CVX_VornMyLibraryDialog& library = window.GetMyLibraryDialog();
    library.Show(!library.IsShown());
}

bool IsLibraryShown(const CommandState&)
{
    return GetPreferences().shapes_window_shown;
}

constexpr Command commands[] = {
    {command::Library, ToggleLibraryWindow, when::Page, IsLibraryShown},
    {command::ToggleLibraryWindow, ToggleLibraryWindow, when::Always},

    {command::ProjectInfo, Open<OnProjectInfo>},

    {command::WorkspaceBasic, OnBuiltInLayout<basic_layout>},
    {command::WorkspaceAdvanced, OnBuiltInLayout<advanced_layout>},
    {command::SaveWorkspace, OnSaveWorkspace},
    {command::ManageWorkspaces, OnManageWorkspaces},
};

} // namespace

CommandTable WindowCommands()
{
    return commands;
}

bool OnWorkspaceLayoutCommand(MainWindow& window, int id)
{
    const int index = id - command::FirstWorkspaceLayout;
    if (index < 0 || index >= std::ssize(GetPreferences().workspace_layouts))
        return false;
    GetPreferences().current_workspace = first_saved_layout + index;
    ApplyCurrentLayout(window);
    FitIfWanted(window);
    return true;
}

bool OnProjectMenuCommand(MainWindow& window, int id)
{
    const int index = id - command::FirstOpenProject;
    if (index < 0 || index >= std::ssize(window.GetDataList().Projects()))
        return false;
    window.ActivateProject(index);
    return true;
}
