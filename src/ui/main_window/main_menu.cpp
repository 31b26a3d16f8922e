#include "ui/main_window/main_menu.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "foundation/settings/preferences.h"
#include "platform/system/format.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "resources/strings/main_window.h"
#include "ui/workspace/all_commands.h"
#include "ui/workspace/online_accounts.h"
#include "ui/workspace/workspace.h"
#include "undo/project_history.h"

namespace {

bool IsListItem(ItemId id)
{
    return id >= command::FirstOpenProject && !FindCommand(id);
}

void RemoveListItems(CVX_Menu& menu)
{
    for (int position = menu.GetItemCount(); position-- > 0;) {
        if (IsListItem(menu.GetCommand(position)))
            menu.RemoveItem(position, MenuItemBy::Position);
    }
}

} // namespace

// ---- Making it ----

MainMenu::MainMenu(CVX_VornWorkspaceUI& workspace) : workspace_(workspace)
{
    bar_.Load(menu::Main);
    bar_.SetItemTextById(text::AboutQuorvantaPLENAR, command::About); // by this edition's name
    fonts_ = std::make_unique<CVX_VornFontMenu>(bar_.FindMenuOf(command::LoadFontFile).GetSubMenu(0));
    recent_ = std::make_unique<CVX_Menu>(bar_.AddSubMenu(command::RecentProjects));

    constexpr std::pair<ItemId, IconId> boolean_icons[] = {{command::Union, icon::Union},
                                                           {command::Intersection, icon::Intersection},
                                                           {command::Exclude, icon::Exclude},
                                                           {command::FrontMinusBack, icon::FrontMinusBack},
                                                           {command::BackMinusFront, icon::BackMinusFront}};
    path_ = std::make_unique<CVX_Menu>(bar_.FindMenuOf(command::Union));
    path_->MakeOwnerDrawn();
    for (const auto& [id, picture] : boolean_icons) {
        if (MENU_ITEM_DRAW* item = path_->GetItemDraw(id))
            item->SetIcon(picture);
    }

    if (!HasAllCommands())
        TrimMenus();
    bar_.GiveToWindow(workspace);
}

void MainMenu::TrimMenus()
{
    using namespace command;
    CVX_Menu file = bar_.FindMenuOf(Exit), effects = bar_.FindMenuOf(Weeding), cutter = bar_.FindMenuOf(CutWith),
             help = bar_.FindMenuOf(About);

    file.InsertItem(file.FindSubMenuOf(ShareProject) + 1, GetShapes, L"PLENAR Marketplace");
    file.InsertItem(file.FindSubMenuOf(ShareProject) + 2, Downloads, L"Downloads...");
    const std::pair<CVX_Menu*, ItemId> sub_menus[] = {
        {&file, ShareProject},         {&file, SendToVornatel2}, {&effects, Sepia},
        {&cutter, MaterialSizeCustom}, {&help, LanguageDefault},
    };
    for (const auto& [menu, id] : sub_menus)
        menu->RemoveItem(menu->FindSubMenuOf(id), MenuItemBy::Position);

    for (const int id : {Weeding, Extrude3D, Tiling, CastShadow, BorderWizard, Bridge, Arch, Perspective, RandomEdge,
                         SphericalMap, Barcode})
        effects.RemoveItem(id, MenuItemBy::Command);
    for (const int id :
         {PrintToCut, LaserCutPreview, LaserCalibrationSetup, OriginCalibrationSetup, LoadMat, UnloadMat})
        cutter.RemoveItem(id, MenuItemBy::Command);
    for (const int id : {Scan2Cut, SendLayerToPage, OnlineForums, OnlineVideoTutorials, InstallDriver})
        bar_.RemoveItem(id, MenuItemBy::Command);
    help.DropSpareSeparators();
    if (const int bundle = GetPreferences().edition_bundle; bundle == 1 || bundle == 7)
        file.RemoveItem(FcmBatchConvert, MenuItemBy::Command);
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
        bar_.SetItemTextById(GetPreferences().show_toolbar ? text::HideToolbar : text::ShowToolbar,
                             command::ToggleToolbar);
        bar_.SetItemTextById(GetPreferences().show_statusbar ? text::HideStatusBar : text::ShowStatusBar,
                             command::ToggleStatusBar);
    }
    for (int position = 0; position < bar_.GetItemCount(); position++) { // the titles are never gray
        CVX_Menu menu = bar_.GetSubMenu(position);
        UpdateStates(menu, state);
    }
}

void MainMenu::UpdateUndoMenu()
{
    const auto show = [this](int id, TextId string_id, const CVX_UndoAction* action) {
        constexpr size_t longest = 127;
        const std::wstring text =
            action ? Format(L"%s (%s)", ProgramText(string_id), action->name.ToStdString()) : ProgramText(string_id);
        bar_.SetItemText(text.substr(0, longest), id, MenuItemBy::Command);
    };
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    show(command::Undo, text::Undo, project ? HistoryOf(*project).GetUndoAction() : nullptr);
    show(command::Redo, text::Redo, project ? HistoryOf(*project).GetRedoAction() : nullptr);
}

void MainMenu::UpdateCutterMenu()
{
    const CVX_VornCutter* cutter = GetCurrentCutter();
    bar_.SetItemText(cutter ? ProgramText(text::CutWithBrand) + cutter->GetBrandName() : ProgramText(text::CutWith),
                     command::CutWith, MenuItemBy::Command);

    CVX_Menu menu = bar_.FindMenuOf(command::CutWith);
    menu.RemoveItem(command::GccIScan, MenuItemBy::Command);
    if (cutter && cutter->brand.id == Brand::Gcc && cutter->GetCurrentModel() == model_of::gcc::ICraft)
        menu.AppendItem(command::GccIScan, L"GCC i-Scan");
}

void MainMenu::RebuildCutterMenu()
{
    CVX_Menu menu = bar_.FindMenuOf(command::ManageCutters);
    RemoveListItems(menu);
    int id = command::FirstCutter;
    for (const CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::user_list)->GetCutters())
        menu.AppendItem(ItemId(id++), cutter->GetBrandName(), cutter == GetCurrentCutter());
}

void AppendPageItems(CVX_Menu& menu, const CVX_VornProject& project)
{
    int index = 0;
    for (const std::unique_ptr<CVX_VornPage>& page : project.Pages()) {
        if (const int id = command::pages.IdOf(index++))
            menu.AppendItem(ItemId(id), page->GetName(), page.get() == project.GetCurrentPage());
    }
}

void MainMenu::RebuildPageMenu()
{
    CVX_Menu menu = bar_.FindMenuOf(command::AddPage);
    RemoveListItems(menu);
    if (const CVX_VornProject* project = workspace_.GetCurrentProject())
        AppendPageItems(menu, *project);
}

void MainMenu::RebuildProjectMenu()
{
    CVX_Menu menu = bar_.FindMenuOf(command::ProjectInfo);
    RemoveListItems(menu);
    int id = command::FirstOpenProject;
    for (const std::unique_ptr<CVX_VornProject>& project : workspace_.GetDataList().Projects())
        menu.AppendItem(ItemId(id++), project->title, project.get() == workspace_.GetCurrentProject());
}

void MainMenu::RebuildRecentMenu()
{
    RemoveListItems(*recent_);
    const CVX_VornRecentEntries& entries = GetPreferences().recent_projects;
    for (size_t i = 0; i < entries.GetShownCount(); i++)
        recent_->AppendItem(ItemId(command::FirstRecentProject + static_cast<int>(i)), entries[i].GetPath());
}

void MainMenu::RebuildMatSizeMenu()
{
    CVX_Menu menu = bar_.FindMenuOf(command::MatSizeCustom);
    RemoveListItems(menu);
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    const int current = project ? FindCustomMatSize(*project) : -1;
    int index = 0;
    for (const CVX_VornMatSize& size : GetPreferences().mat_sizes) {
        if (const int id = command::custom_mat_sizes.IdOf(index))
            menu.InsertItem(menu.GetItemCount() - 1, ItemId(id), size.Describe(), index == current);
        index++;
    }
    bar_.SetItemTextById(text::CustomSize, command::MatSizeCustom);
}

void MainMenu::RebuildLayoutMenu()
{
    CVX_Menu menu = bar_.FindMenuOf(command::SaveWorkspace);
    RemoveListItems(menu);
    int index = 0;
    for (const CVX_VornWorkspaceLayout& layout : GetPreferences().workspace_layouts) {
        menu.InsertItem(index, ItemId(command::FirstWorkspaceLayout + index), layout.name);
        index++;
    }
}

// ---- States ----

bool MainMenu::UpdateStates(CVX_Menu& menu, const CommandState& state) const
{
    if (menu == *fonts_ || menu == *recent_)
        return menu.GetItemCount() > 0 && (menu == *recent_ || state.page);
    bool any_enabled = false;
    for (int position = 0; position < menu.GetItemCount(); position++) {
        if (menu.IsSeparator(position))
            continue;
        const bool was_checked = menu.IsItemChecked(position);
        bool enabled = state.page != nullptr, checked = was_checked;
        if (CVX_Menu sub_menu = menu.GetSubMenu(position)) {
            enabled = UpdateStates(sub_menu, state);
        } else if (const Command* command = FindCommand(menu.GetCommand(position))) {
            enabled = command->enabled(state);
            checked = command->checked && command->checked(state);
        }
        if (enabled != menu.IsItemEnabled(position))
            menu.EnableItem(position, MenuItemBy::Position, enabled);
        if (checked != was_checked)
            menu.CheckItem(position, MenuItemBy::Position, checked);
        any_enabled = any_enabled || enabled;
    }
    return any_enabled;
}
