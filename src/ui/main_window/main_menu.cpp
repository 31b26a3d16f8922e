#include "ui/main_window/main_menu.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "foundation/settings/preferences.h"
#include "platform/system/format.h"
#include "ui/workspace/all_commands.h"
#include "ui/workspace/online_accounts.h"
#include "ui/workspace/workspace.h"
#include "undo/project_history.h"

namespace {

constexpr bool by_position = true, by_command = false;

// The menu in which the item itself stands; none when it is nowhere.
HMENU FindMenuOf(HMENU menu, int id)
{
    for (int position = 0; position < GetMenuItemCount(menu); position++) {
        if (GetMenuItemID(menu, position) == static_cast<UINT>(id))
            return menu;
        if (const HMENU found = FindMenuOf(GetSubMenu(menu, position), id))
            return found;
    }
    return nullptr;
}

int FindSubMenuOf(HMENU menu, int id) // its position; the count of items without one
{
    int position = 0;
    while (position < GetMenuItemCount(menu) && !FindMenuOf(GetSubMenu(menu, position), id))
        position++;
    return position;
}

void InsertItem(HMENU menu, int position, int id, std::wstring_view text, bool checked = false)
{
    const MENUITEMINFOW item{.fMask = MIIM_ID | MIIM_STRING | MIIM_STATE,
                             .fState = checked ? MFS_CHECKED : MFS_ENABLED,
                             .wID = static_cast<UINT>(id),
                             .text = std::wstring(text)};
    InsertMenuItemW(menu, static_cast<UINT>(position), by_position, item);
}

void AppendItem(HMENU menu, int id, std::wstring_view text, bool checked = false)
{
    InsertItem(menu, GetMenuItemCount(menu), id, text, checked);
}

bool IsListItem(UINT id)
{
    return id >= command::FirstOpenProject && id != UINT_MAX && !FindCommand(static_cast<int>(id));
}

void RemoveListItems(HMENU menu)
{
    for (int position = GetMenuItemCount(menu); position-- > 0;) {
        if (IsListItem(GetMenuItemID(menu, position)))
            DeleteMenu(menu, static_cast<UINT>(position), by_position);
    }
}

} // namespace

// ---- Making it ----

MainMenu::MainMenu(CVX_VornWorkspaceUI& workspace) : workspace_(workspace)
{
    bar_.Load(657);
    const HMENU bar = bar_.GetHandle();
    bar_.SetItemTextById(1235, command::About); // by this edition's name
    fonts_ = std::make_unique<CVX_VornFontMenu>(GetSubMenu(FindMenuOf(bar, command::LoadFontFile), 0));
    recent_ = CreatePopupMenu();
    SetMenuItemInfoW(bar, command::RecentProjects, by_command, {.fMask = MIIM_SUBMENU, .hSubMenu = recent_, .text{}});

    constexpr int boolean_icons[] = {325, 326, 327, 328, 329};
    path_ = std::make_unique<CVX_Menu>(FindMenuOf(bar, command::Union));
    path_->MakeOwnerDrawn();
    for (int position = 0; position < std::ssize(boolean_icons); position++) {
        if (MENU_ITEM_DRAW* item = path_->GetItemDraw(position))
            item->SetIcon(boolean_icons[position]);
    }

    if (!HasAllCommands())
        TrimMenus();
    bar_.GiveToWindow(workspace.GetWindow());
}

void MainMenu::TrimMenus()
{
    using namespace command;
    const HMENU bar = bar_.GetHandle();
    const HMENU file = FindMenuOf(bar, Exit), effects = FindMenuOf(bar, Weeding), cutter = FindMenuOf(bar, CutWith),
                help = FindMenuOf(bar, About);

    InsertItem(file, FindSubMenuOf(file, ShareProject) + 1, GetShapes, L"PLENAR Marketplace");
    const std::pair<HMENU, int> sub_menus[] = {
        {file, ShareProject},         {file, SendToVornatel2}, {effects, Sepia},
        {cutter, MaterialSizeCustom}, {help, LanguageDefault},
    };
    for (const auto& [menu, id] : sub_menus)
        DeleteMenu(menu, static_cast<UINT>(FindSubMenuOf(menu, id)), by_position);

    for (const int id : {Weeding, Extrude3D, Tiling, CastShadow, BorderWizard, Bridge, Arch, Perspective, RandomEdge,
                         SphericalMap, Barcode})
        DeleteMenu(effects, id, by_command);
    for (const int id :
         {PrintToCut, LaserCutPreview, LaserCalibrationSetup, OriginCalibrationSetup, LoadMat, UnloadMat})
        DeleteMenu(cutter, id, by_command);
    for (const int id : {Scan2Cut, SendLayerToPage, OnlineForums, OnlineVideoTutorials, InstallDriver})
        DeleteMenu(bar, id, by_command);
    DeleteMenu(help, 3, by_position); // one of two separators that have come together
    if (const int bundle = GetPreferences().edition_bundle; bundle == 1 || bundle == 7)
        DeleteMenu(file, FcmBatchConvert, by_command);
}

// ---- Texts and lists ----

void MainMenu::Update(Changes changes, const CommandState& state)
{
    if (changes.Has(Change::History))
        UpdateUndoMenu();
    if (changes.Has(Change::Fonts))
        fonts_->Fill(workspace_.GetFontLibrary().GetList(FontView::All));
    if (changes.Has(Change::Cutter)) {
        RebuildCutterMenu();
        UpdateCutterMenu();
    }
    if (changes.Has(Change::Pages | Change::Page))
        RebuildPageMenu();
    if (changes.Has(Change::Projects))
        RebuildProjectMenu();
    if (changes.Has(Change::RecentProjects))
        RebuildRecentMenu();
    if (changes.Has(Change::Mat | Change::Preferences))
        RebuildMatSizeMenu();
    if (changes.Has(Change::Preferences)) {
        RebuildLayoutMenu();
        bar_.SetItemText(GetLoginCaption(workspace_, 1), command::Login, MenuItemBy::Command);
    }
    if (changes.Has(Change::Switches | Change::Preferences)) {
        bar_.SetItemTextById(GetPreferences().show_toolbar ? 1157 : 1159, command::ToggleToolbar);
        bar_.SetItemTextById(GetPreferences().show_statusbar ? 1156 : 1158, command::ToggleStatusBar);
    }
    for (int position = 0; position < bar_.GetItemCount(); position++) // the titles are never gray
        UpdateStates(GetSubMenu(bar_.GetHandle(), position), state);
}

void MainMenu::UpdateUndoMenu()
{
    const auto show = [this](int id, int string_id, const CVX_UndoAction* action) {
        constexpr size_t longest = 127;
        const std::wstring text =
            action ? Format(L"%s (%s)", ProgramText(string_id), action->name.ToStdString()) : ProgramText(string_id);
        bar_.SetItemText(text.substr(0, longest), id, MenuItemBy::Command);
    };
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    show(command::Undo, 577, project ? HistoryOf(*project).GetUndoAction() : nullptr);
    show(command::Redo, 578, project ? HistoryOf(*project).GetRedoAction() : nullptr);
}

void MainMenu::UpdateCutterMenu()
{
    const CVX_VornCutter* cutter = GetCurrentCutter();
    bar_.SetItemText(cutter ? ProgramText(813) + cutter->GetBrandName() : ProgramText(394), command::CutWith,
                     MenuItemBy::Command);

    constexpr int32_t i_craft = 22;
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::CutWith);
    DeleteMenu(menu, command::GccIScan, false);
    if (cutter && cutter->brand.id == Brand::Gcc && cutter->GetCurrentModel() == i_craft)
        CVX_Menu(menu).AppendItem(command::GccIScan, L"GCC i-Scan");
}

void MainMenu::RebuildCutterMenu()
{
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::ManageCutters);
    RemoveListItems(menu);
    int id = command::FirstCutter;
    for (const CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::user_list)->GetCutters())
        AppendItem(menu, id++, cutter->GetBrandName(), cutter == GetCurrentCutter());
}

void AppendPageItems(HMENU menu, const CVX_VornProject& project)
{
    int index = 0;
    for (const std::unique_ptr<CVX_VornPage>& page : project.Pages()) {
        if (const int id = command::pages.IdOf(index++))
            AppendItem(menu, id, page->GetName(), page.get() == project.GetCurrentPage());
    }
}

void MainMenu::RebuildPageMenu()
{
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::AddPage);
    RemoveListItems(menu);
    if (const CVX_VornProject* project = workspace_.GetCurrentProject())
        AppendPageItems(menu, *project);
}

void MainMenu::RebuildProjectMenu()
{
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::ProjectInfo);
    RemoveListItems(menu);
    int id = command::FirstOpenProject;
    for (const std::unique_ptr<CVX_VornProject>& project : workspace_.GetDataList().Projects())
        AppendItem(menu, id++, project->title, project.get() == workspace_.GetCurrentProject());
}

void MainMenu::RebuildRecentMenu()
{
    RemoveListItems(recent_);
    const CVX_VornRecentEntries& entries = GetPreferences().recent_projects;
    for (size_t i = 0; i < entries.GetShownCount(); i++)
        AppendItem(recent_, command::FirstRecentProject + static_cast<int>(i), entries[i].GetPath());
}

void MainMenu::RebuildMatSizeMenu()
{
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::MatSizeCustom);
    RemoveListItems(menu);
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    const int current = project ? FindCustomMatSize(*project) : -1;
    int index = 0;
    for (const CVX_VornMatSize& size : GetPreferences().mat_sizes) {
        if (const int id = command::custom_mat_sizes.IdOf(index))
            InsertItem(menu, GetMenuItemCount(menu) - 1, id, size.Describe(), index == current);
        index++;
    }
    bar_.SetItemTextById(640, command::MatSizeCustom);
}

void MainMenu::RebuildLayoutMenu()
{
    const HMENU menu = FindMenuOf(bar_.GetHandle(), command::SaveWorkspace);
    RemoveListItems(menu);
    int index = 0;
    for (const CVX_VornWorkspaceLayout& layout : GetPreferences().workspace_layouts) {
        InsertItem(menu, index, command::FirstWorkspaceLayout + index, layout.name);
        index++;
    }
}

// ---- States ----

bool MainMenu::UpdateStates(HMENU menu, const CommandState& state) const
{
    if (menu == fonts_->GetHandle() || menu == recent_)
        return GetMenuItemCount(menu) > 0 && (menu == recent_ || state.page);
    bool any_enabled = false;
    for (int position = 0; position < GetMenuItemCount(menu); position++) {
        MENUITEMINFOW item;
        item.fMask = MIIM_STATE | MIIM_ID | MIIM_SUBMENU | MIIM_FTYPE;
        GetMenuItemInfoW(menu, static_cast<UINT>(position), by_position, item);
        if (item.fType & MFT_SEPARATOR)
            continue;
        bool enabled = state.page != nullptr, checked = item.fState & MFS_CHECKED;
        if (item.hSubMenu) {
            enabled = UpdateStates(item.hSubMenu, state);
        } else if (const Command* command = FindCommand(static_cast<int>(item.wID))) {
            enabled = command->enabled(state);
            checked = command->checked && command->checked(state);
        }
        if (enabled == static_cast<bool>(item.fState & MFS_DISABLED))
            EnableMenuItem(menu, static_cast<UINT>(position), by_position, enabled);
        if (checked != static_cast<bool>(item.fState & MFS_CHECKED))
            CheckMenuItem(menu, static_cast<UINT>(position), by_position, checked);
        any_enabled = any_enabled || enabled;
    }
    return any_enabled;
}
