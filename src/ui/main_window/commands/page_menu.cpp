#include "resources/menus.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/main_window/main_menu.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/edit_scope.h"

namespace {

void AddPage(MainWindow& window)
{
    OnAddPage(window);
}

void DeleteCurrentPage(MainWindow& window)
{
    window.NotifyTools();
    window.GetMatUI().SetBlinkTimer(false);
    EditScope edit{window, text::DeletePage, Record::Items};
    if (window.GetCurrentProject()->DeletePage(&edit.Page(), edit.Undo()))
        edit.MarkChanged();
    edit.Commit();
    window.OnPagesChanged();
}

void OnDeletePage(MainWindow& window)
{
    const std::wstring name = window.GetCurrentPage()->GetName().ToStdString();
    if (ShowMessageBoxById({window, MB_YESNO | MB_ICONWARNING}, text::DeletePage, text::AreYouSureYouWantTo, name) ==
        IDYES)
        DeleteCurrentPage(window);
}

void ShowPageMenu(MainWindow& window)
{
    CVX_Menu popup;
    popup.Load(menu::Pages);
    CVX_Menu pages = popup.GetSubMenu(0);
    pages.AppendSeparator();
    AppendPageItems(pages, *window.GetCurrentProject());
    window.UpdateMenu(pages);
    const CVX_Rect button = window.Item(place::MenuButton).GetScreenRect();
    window.RunCommand(popup.TrackPopup(button.right - 20, button.bottom, window));
}

constexpr Command commands[] = {
    {command::AddPage, AddPage},
    {command::PageProperties, Open<OnPageProperties>},
    {command::DeletePage, OnDeletePage},
    {command::ShowPageMenu, ShowPageMenu},
};

} // namespace

CommandTable PageCommands()
{
    return commands;
}

bool OnPageMenuCommand(MainWindow& window, int id)
{
    const int index = command::pages.IndexOf(id);
    const CVX_VornProject* project = window.GetCurrentProject();
    if (!project || index < 0 || index >= std::ssize(project->Pages()))
        return false;
    window.SelectPage(index);
    return true;
}
