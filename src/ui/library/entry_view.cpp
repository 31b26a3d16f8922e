/*
 * Runs the library view: a folder tree, a search box and a command menu around a grid of entries.
 * folder_ is the folder shown and searched_ the text looked for; while that isn't empty, the grid
 * holds results and folder_ is where the view returns to. ShowFolder, Search and Refresh set this
 * state and leave the filling of grid and tree to Fill. Entries can be deleted whenever the
 * manager reads a folder or a dialog is open, so OnEntryDeleted moves folder_ to the parent, and
 * the commands hold their entries in WatchedEntries.
 */
#include "ui/library/entry_view.h"

#include "foundation/wide_buffer.h"
#include "resources/dialogs/library.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "resources/strings/library.h"
#include "ui/canvas/control_mat.h"
#include "ui/library/entry_dialogs.h"
#include "ui/library/using_entries.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/menu.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {

constexpr int gap = 6, search_icon_width = 20;

constexpr UINT search_delay = 300;

// A row's position is also its index in the tree's image list, which OnAttach fills in this order.
// Favorites gives 1, and a kind without a row gives 0, the plain folder.
constexpr std::pair<FolderKind, IconId> folder_icons[] = {
    {FolderKind::Plain, icon::Folder}, // and all that aren't named
    {FolderKind::Favorites, icon::AddFavorite},  {FolderKind::Shortcut, icon::Shortcut},
    {FolderKind::RecentDownloads, icon::Recent}, {FolderKind::DesignBundle, icon::Bundle},
    {FolderKind::MatBundle, icon::Bundle},       {FolderKind::Downloads, icon::Downloads},
};

int IconOf(const CVX_VornFileEntry& folder)
{
    const auto found = std::ranges::find(folder_icons, folder.subkind, &std::pair<FolderKind, IconId>::first);
    return found == std::end(folder_icons) ? 0 : static_cast<int>(found - folder_icons);
}

} // namespace

// ---- The tree ----

bool EntryView::FolderTree::OnAttach()
{
    const HIMAGELIST icons = ImageList_Create(16, 16);
    for (const auto& [kind, icon] : folder_icons)
        ImageList_AddIcon(icons, ProgramIcon(icon).Get());
    SetImageList(icons);
    return true;
}

// Runs at every Fill and inserts only folders that have no item yet, so the items already there
// are left as they are. `previous` moves along the siblings, which puts a new item in its right
// place among them.
void EntryView::FolderTree::AddMissingItems(const CVX_VornFileEntry& folder, Item item)
{
    Item previous = first;
    for (const CVX_VornFileEntry* subfolder : folder.Subfolders()) {
        // Its subfolders are skipped with it. Since no item is noted, a later Fill adds it once
        // its folder exists.
        if (subfolder->subkind == FolderKind::PartnerSite && !subfolder->file.IsFolder())
            continue; // nothing has come from there
        Item& own = items_[subfolder];
        if (!own)
            own = InsertItem(GetCaption(*subfolder), IconOf(*subfolder), item, previous);
        AddMissingItems(*subfolder, previous = own);
    }
}

void EntryView::FolderTree::Select(const CVX_VornFileEntry* folder)
{
    const auto found = items_.find(folder);
    const Item item = found == items_.end() ? nullptr : found->second;
    if (GetSelectedItem() == item)
        return;
    // Selecting an item comes back through OnItemSelected, which would call ShowFolder and fill
    // the view again, or end the search being shown.
    is_quiet_ = true;
    SelectItem(item);
    is_quiet_ = false;
}

void EntryView::FolderTree::Forget(const CVX_VornFileEntry& entry)
{
    // Taken out of the map before the item is removed, so no lookup finds it any more.
    const auto item = items_.extract(&entry);
    if (!item)
        return;
    // Removing the selected item makes the tree select another one, which must not open that
    // folder.
    is_quiet_ = true;
    RemoveItem(item.mapped());
    is_quiet_ = false;
}

void EntryView::FolderTree::OnItemSelected(Item item)
{
    const auto found = std::ranges::find(items_, item, [](const auto& pair) { return pair.second; });
    if (!is_quiet_ && found != items_.end())
        view_.ShowFolder(const_cast<CVX_VornFileEntry&>(*found->first));
}

void EntryView::FolderTree::OnItemClicked()
{
    // Fill stops this timer, so a click that also selects another folder before it runs out fills
    // the view once, not twice.
    if (view_.searched_.empty()) // also on the folder that is shown
        view_.refill_timer_.Once(1);
}

void EntryView::FolderTree::OnContextMenu(Item item, POINT on_screen)
{
    // Not quiet, so the folder is shown first and the menu's commands apply to the one that was
    // clicked.
    SelectItem(item);
    view_.ShowMenu(on_screen);
}

// ---- The window ----

EntryView::EntryView(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, Purpose purpose)
    : workspace_(workspace), manager_(manager), purpose_(purpose), grid_(manager, purpose == Purpose::Browse),
      watch_(manager.WatchDeletions([this](CVX_VornFileEntry& entry) { OnEntryDeleted(entry); }))
{
    grid_.on_hot = [this](const std::wstring& caption) { tooltips_.AddTooltip(grid_, caption); };
    grid_.on_menu = [this](POINT on_screen) { ShowMenu(on_screen); };
    // For another purpose on_activate must be set before the grid is used, as the grid calls it
    // without testing it.
    if (purpose != Purpose::Browse)
        return;
    grid_.on_activate = [this] { UseEntries(workspace_, {manager_, grid_.GetSelected()}); };
    // In other libraries on_drop stays empty, and without it the grid never starts a drag.
    if (manager.GetKind() != LibraryKind::Designs && manager.GetKind() != LibraryKind::Projects)
        return;
    grid_.can_drop = [this](POINT on_screen) { return CVX_Window::At(on_screen) == workspace_.GetMatUI(); };
    grid_.on_drop = [this](POINT on_screen) {
        InsertLibraryItems(workspace_, {manager_, grid_.GetSelected()}, on_screen);
    };
}

EntryView::~EntryView()
{
    // Destroying the window sends messages to this object, so it happens while the members still
    // exist.
    DestroyWindow();
}

bool EntryView::Create(const CVX_Dialog& parent, const CVX_Rect& area)
{
    return CreateChild(dialog::entry_view::Template, &area, parent, true);
}

void EntryView::BindControls()
{
    search_box_.Attach(SearchBox, *this);
    menu_button_.Attach(MenuButton, *this);
    menu_button_.SetIconById(icon::Commands);
    tree_.Attach(Tree, *this);
    grid_.Attach(Grid, ScrollBar, *this);
    tooltips_.CreateTooltipWindow(*this);
    tooltips_.AddTooltipById(search_box_, text::SearchTitlesAndKeywords);
    tooltips_.AddTooltipById(menu_button_, text::Commands);
    // Import depends on the kind of library alone, so asking once is enough.
    if (IsCommandEnabled(Import))
        AcceptDroppedFiles();
}

void EntryView::OnSize(int width, int height)
{
    // Three tenths of the width within limits: 600 gives 180, 400 gives 146 rather than 120, and
    // 1000 gives 260 rather than 300.
    const int side = std::clamp(width * 3 / 10, 146, 260), row = theme::ControlHeight;
    search_box_.SetRect({search_icon_width, 0, side - row - 4, row});
    menu_button_.SetRect({side - row, 0, side, row});
    tree_.SetRect({0, row + gap, side, height});
    grid_.Place({side + gap, 0, width, height});
}

void EntryView::OnPaint(HDC dc)
{
    theme::DrawIcon(dc, {0, 0, 16, theme::ControlHeight}, search_icon_.Get(), {});
}

bool EntryView::OnCommand(ItemId id, Notice notice)
{
    if (id == SearchBox && notice == Notice::Edited) {
        search_timer_.Once(search_delay);
    } else if (id == IDOK && search_box_.HasFocus()) {
        Search();
    } else if (id == MenuButton && notice == Notice::Clicked) {
        const CVX_Rect button = menu_button_.GetScreenRect();
        ShowMenu({button.left, button.bottom});
    } else {
        return false;
    }
    return true;
}

// They come one by one, and go into one dialog.
void EntryView::OnDropFile(const CVX_FilePath& file, int, int)
{
    dropped_files_.Add(file);
    drop_timer_.Once(1);
}

// ---- What is shown ----

void EntryView::ShowDefaultFolder()
{
    CVX_VornFileEntry* folder = nullptr;
    if (manager_.GetKind() == LibraryKind::Designs) {
        folder = static_cast<CVX_VornMyLibraryManager_MyLibrary&>(manager_).GetBasicShapes();
    } else {
        // Of several built-in folders that hold files, the last one wins. If there is none, the
        // user's folder is taken.
        for (CVX_VornFileEntry* top : manager_.GetRoot().Subfolders()) {
            if (top->is_built_in && !top->Files().empty())
                folder = top;
        }
    }
    if (folder || (folder = manager_.GetUserFolder()))
        ShowFolder(*folder);
}

void EntryView::ShowFolder(CVX_VornFileEntry& folder)
{
    // Worked out before folder_ and searched_ change. Another folder starts with an empty grid;
    // the same one keeps its cells, so pictures and selection survive the filling.
    const bool is_other = folder_ != &folder || !searched_.empty();
    folder_ = &folder;
    searched_.clear();
    search_box_.SetText({});
    // Stopped after SetText, since changing the text sends an edit notice that starts the timer.
    search_timer_.Stop();
    if (is_other)
        grid_.SetEntries({});
    Fill(true);
}

void EntryView::ShowEntry(CVX_VornFileEntry& entry)
{
    // ShowFolder reads the folder again, which can delete the entry; First is then null and
    // nothing is selected.
    const WatchedEntries wanted(manager_, {&entry});
    ShowFolder(*entry.GetParent());
    if (wanted.First())
        grid_.Select(*wanted.First());
}

void EntryView::Refresh(bool read_again)
{
    if (!folder_)
        return;
    const auto is_outdated = [this] { // another program has changed the bundle, or renamed the folder
        // A bundle is compared by its stamp, a folder on disk by whether it is still there. A
        // folder without a path is never outdated.
        return folder_->IsBundle() ? folder_->stamp != FileStamp::Of(folder_->file)
                                   : !folder_->file.IsEmpty() && !folder_->file.IsFolder();
    };
    const CVX_VornFileEntry* last = nullptr;
    // Climbs until a folder is up to date. If C in B was renamed, reading B deletes C's entry and
    // OnEntryDeleted sets folder_ to B, which is tested next. The loop also ends when reading the
    // parent has left folder_ the same.
    while (read_again && folder_ != last && is_outdated()) {
        last = folder_;
        // A copy, as reading the parent can delete the entry that owns the path.
        const CVX_FilePath file = folder_->file;
        manager_.OpenFolder(*folder_->GetParent()); // which is shown from now on, unless the bundle is still there
        if (CVX_VornFileEntry* bundle = folder_->FindSubfolderByPath(file))
            folder_ = bundle;
    }
    Fill(read_again);
}

void EntryView::Fill(bool read_again)
{
    const WaitCursor wait;
    if (!searched_.empty()) {
        // Null means that the search itself failed, which gets another text than a search without
        // results.
        const CVX_VornFileEntry* results = manager_.Search(searched_);
        grid_.SetEntries(results ? results->Files() : EntryLinks());
        grid_.SetEmptyText(
            Format(ProgramText(results ? text::NothingMatches : text::TheLibrarysIndexCouldNotBe), searched_));
    } else {
        // Virtual folders are opened every time, even when the caller doesn't ask for reading.
        const CVX_VornFileEntry& shown = read_again || folder_->IsVirtualFolder() ? manager_.OpenFolder(*folder_)
                                                                                  : manager_.FindFirstEntryOf(*folder_);
        grid_.SetEntries(shown.Files());
        grid_.SetEmptyText(ProgramText(GetEmptyText(shown)));
    }
    refill_timer_.Stop();
    // Comes after the folder was opened, so subfolders found by that get their items, and Select
    // can find the one for folder_.
    tree_.AddMissingItems(manager_.GetRoot());
    tree_.Select(searched_.empty() ? folder_ : nullptr);
}

TextId EntryView::GetEmptyText(const CVX_VornFileEntry& folder) const
{
    if (folder.subkind == FolderKind::Favorites)
        return text::NoFavoritesYet;
    if (folder.subkind == FolderKind::RecentDownloads)
        return text::NothingWasDownloadedToday;
    // The grid shows files only, so a folder with nothing but subfolders looks empty and needs a
    // hint.
    if (!folder.Subfolders().empty())
        return text::ChooseOneOfTheFoldersInside;
    const bool takes_files = manager_.GetKind() == LibraryKind::Designs || manager_.GetKind() == LibraryKind::Patterns;
    return takes_files && manager_.IsUserFolder(folder) ? text::ThisFolderIsEmpty : text::ThisFolderIsEmptyAndFixed;
}

void EntryView::Search()
{
    search_timer_.Stop();
    std::wstring text = TrimWhitespace(search_box_.GetText().c_str());
    // Enter after the timer has already searched does nothing. Without a folder there would be
    // nothing to return to when the box is emptied.
    if (text == searched_ || !folder_)
        return;
    searched_ = std::move(text);
    // An emptied box leads back to folder_, which is then read again.
    Fill(searched_.empty());
    grid_.ScrollTo(0, 0);
}

void EntryView::OnEntryDeleted(CVX_VornFileEntry& entry)
{
    tree_.Forget(entry);
    if (&entry == folder_) {
        // The entry still exists during this call, so its parent can be asked for. The filling
        // waits for the timer, because the deletion is still under way.
        folder_ = entry.GetParent();
        refill_timer_.Once(1);
    }
}

// ---- Commands ----

bool EntryView::IsCommandEnabled(Command command)
{
    const EntryLinks selected = grid_.GetSelected();
    const CVX_VornFileEntry* single = selected.size() == 1 ? selected.front() : nullptr;
    const auto is_favorite = [this](const CVX_VornFileEntry* entry) { return manager_.IsFavorite(*entry); };
    switch (command) {
    case AddToProject: return single && single->kind == EntryKind::Project && workspace_.GetCurrentPage();
    // With nothing selected all_of is true and any_of false, so both favorite commands are off. A
    // mixed selection enables both.
    case AddFavorite: return !std::ranges::all_of(selected, is_favorite);
    case RemoveFavorite: return std::ranges::any_of(selected, is_favorite);
    case Details: return single != nullptr;
    case Tags: return single && manager_.HasOwnTags(*single);
    case DeleteFile:
        // The test for empty is needed, since all_of is true for no entries.
        return !selected.empty() &&
               std::ranges::all_of(selected, [this](const auto* entry) { return manager_.CanDeleteFile(*entry); });
    case AddFolder: return true;
    case Import: return manager_.GetKind() == LibraryKind::Designs || manager_.GetKind() == LibraryKind::Patterns;
    // Search results belong to many folders, so none can be removed from there.
    case RemoveFolder: return folder_ && searched_.empty() && manager_.CanRemoveFolder(*folder_);
    }
    return false;
}

void EntryView::ShowMenu(POINT on_screen)
{
    CVX_Menu menu;
    menu.Load(menu::EntryView);
    // Relies on the commands having consecutive numbers from AddToProject to RemoveFolder, the
    // same as the menu's ids.
    for (int id = AddToProject; id <= RemoveFolder; ++id)
        menu.EnableItem(id, MenuItemBy::Command, IsCommandEnabled(static_cast<Command>(id)));
    if (const int chosen = menu.TrackPopup(on_screen.x, on_screen.y, *this))
        RunCommand(static_cast<Command>(chosen));
}

void EntryView::RunCommand(Command command)
{
    // Asked again because messages are handled while the menu is open, so the selection may have
    // changed. The cases below rely on it: First is not null where a single entry is required.
    if (!IsCommandEnabled(command))
        return;
    const WatchedEntries selected(manager_, grid_.GetSelected());
    switch (command) {
    case AddToProject: workspace_.OpenLibraryProject(CVX_FilePath(selected.First()->file), true); break;
    case AddFavorite: SetFavorites(true); break;
    case RemoveFavorite: SetFavorites(false); break;
    case Details: ShowEntryDetails(workspace_, selected, GetRoot()); break;
    case Tags:
        if (EditEntryTags(workspace_, selected, GetRoot()))
            Refresh(false);
        break;
    case DeleteFile: DeleteSelectedFiles(); break;
    case AddFolder:
        if (CVX_VornFileEntry* added = AskForNewFolder(workspace_, manager_, GetTargetFolder(), GetRoot()))
            ShowFolder(*added);
        break;
    case Import: ImportFiles({}); break;
    case RemoveFolder: RemoveShownFolder(); break;
    }
}

CVX_FilePath EntryView::GetTargetFolder() const
{
    // A virtual or built-in folder can't take new files, so the user's own folder stands in for
    // it.
    const bool is_own = folder_ && manager_.IsUserFolder(*folder_) && folder_->file.IsFolder();
    return (is_own ? folder_ : manager_.GetUserFolder())->file;
}

void EntryView::SetFavorites(bool favorite)
{
    for (const CVX_VornFileEntry* entry : grid_.GetSelected()) {
        if (!(favorite ? manager_.AddFavorite(*entry) : manager_.RemoveFavorite(*entry))) {
            ShowErrorMessageById(GetRoot(), text::Error, text::TheFavoritesCouldNotBeChanged, GetCaption(*entry));
            // Stops at the first failure, but entries changed before it stay changed, so the stars
            // and the grid are renewed in either case.
            break;
        }
    }
    grid_.OnFavoritesChanged();
    Refresh(false);
}

void EntryView::DeleteSelectedFiles()
{
    const WatchedEntries selected(manager_, grid_.GetSelected());
    const CVX_MessageBox question{GetRoot(), MB_YESNO | MB_ICONWARNING};
    const int count = static_cast<int>(selected.Get().size());
    if ((count == 1 ? ShowMessageBoxById(question, text::DeleteFile, text::DeleteTheFile, selected.First()->name)
                    : ShowMessageBoxById(question, text::DeleteFile, text::DeleteTheseFiles, count)) != IDYES)
        return;
    std::vector<std::wstring> kept;
    // Walks a copy, as a deletion can take the entry out of the watched list during the loop.
    for (CVX_VornFileEntry* entry : EntryLinks(selected.Get())) {
        // A failure doesn't stop the rest: if the second of three can't be deleted, the other two
        // go and one message names it.
        if (!manager_.DeleteFile(*entry))
            kept.push_back(entry->name);
    }
    if (!kept.empty())
        ShowErrorMessageById(GetRoot(), text::Error, text::TheseFilesCouldNotBeDeleted, ListNames(kept));
}

void EntryView::RemoveShownFolder()
{
    const WatchedEntries folder(manager_, {folder_});
    // Copied now, because the message after a failure needs it and the entry may be gone while the
    // question is open.
    const std::wstring name = folder_->title;
    const TextId question = folder_->subkind == FolderKind::Shortcut ? text::RemoveTheShortcut : text::RemoveTheFolder;
    if (ShowMessageBoxById({GetRoot(), MB_YESNO | MB_ICONQUESTION}, text::RemoveFolder, question, name) != IDYES ||
        !folder.First())
        return;
    if (!manager_.RemoveFolder(*folder.First()))
        ShowErrorMessageById(GetRoot(), text::Error, text::TheFolderCouldNotBeRemoved, name);
    // If the folder was deleted, OnEntryDeleted has already set folder_ to its parent, which is
    // what gets read.
    Refresh(true);
}

void EntryView::ImportFiles(const CVX_FilePathList& files)
{
    // A path rather than an entry, so it stays usable whatever is deleted while the dialog is
    // open. AddFolder then turns it back into an entry.
    const CVX_FilePath target = GetTargetFolder();
    if (!ImportIntoLibrary(workspace_, manager_, target, files, GetRoot()))
        return;
    if (CVX_VornFileEntry* folder = manager_.AddFolder(target))
        ShowFolder(*folder);
}
