/*
 * Names library entries and shows them as a grid of thumbnails to select, drag and activate.
 * entries_ runs parallel to the base class's cells_, and selection_ and current_ hold indexes into
 * both, so SetEntries and Forget rebuild all of them together. Clicks and keys that select end in
 * Choose, which decides what a modifier does and calls on_selection. A press that may become a
 * drag is held in pressed_at_ until the capture is lost; meanwhile the mouse and key handlers take
 * other paths.
 */
#include "ui/library/entry_grid.h"

#include "foundation/language.h"
#include "imaging/graphics_context.h"
#include "resources/icons.h"
#include "resources/strings/library.h"

#include <algorithm>
#include <unordered_map>

std::wstring GetCaption(const CVX_VornFileEntry& entry)
{
    constexpr std::pair<FolderKind, TextId> top_folders[] = {
        {FolderKind::Favorites, text::Favorites},        {FolderKind::RecentDownloads, text::RecentDownloads},
        {FolderKind::MyPatterns, text::MyPatterns},      {FolderKind::MyMats, text::MyMats},
        {FolderKind::ProgramLibrary, text::VORNLibrary},
    };
    for (const auto& [kind, text] : top_folders) {
        if (entry.subkind == kind)
            return LoadText(text).value_or(entry.title);
    }
    if (entry.is_built_in || (entry.GetParent() && entry.GetParent()->kind == EntryKind::Root))
        return TranslateName(entry.title);
    // A bundle counts as a file, though it is a folder. The extension is dropped only if the title
    // merely repeats the name: "star.abc" for both gives "star".
    const bool is_file = !entry.IsFolder() || entry.IsBundle();
    return is_file && entry.title == entry.name ? entry.file.GetFileName(path_no_extension) : entry.title;
}

// watch_ is the last field declared, so it is made after the fields that Forget uses and destroyed
// before them.
EntryGrid::EntryGrid(CVX_VornMyLibraryManager& manager, bool selects_several)
    : PictureGrid(thumbnail_size, true), manager_(manager), selects_several_(selects_several),
      favorite_icon_(icon::Favorite),
      watch_(manager.WatchDeletions([this](CVX_VornFileEntry& entry) { Forget(entry); }))
{
}

// ---- What is shown ----

void EntryGrid::SetEntries(const EntryLinks& entries)
{
    // Places are noted by address before entries_ is replaced, because cells_ and selection_ still
    // follow the old order.
    std::unordered_map<const CVX_VornFileEntry*, int> old_places;
    for (int index = 0; index < GetCount(); ++index)
        old_places[entries_[index]] = index;

    std::vector<Cell> cells(entries.size());
    CVX_VornFileEntrySelection selection;
    for (int index = 0; index < std::ssize(entries); ++index) {
        const auto old = old_places.find(entries[index]);
        if (old == old_places.end())
            continue;
        cells[index] = std::move(cells_[old->second]);
        if (selection_.Get(old->second))
            selection.Set(index, entries[index]);
    }
    entries_ = entries;
    selection_ = std::move(selection);
    current_ = selection_.anchor;
    is_favorite_.clear();
    SetCells(std::move(cells));
}

void EntryGrid::Forget(const CVX_VornFileEntry& entry)
{
    const int gone = static_cast<int>(std::ranges::find(entries_, &entry) - entries_.begin());
    if (gone == GetCount())
        return;
    CVX_VornFileEntrySelection selection;
    for (const auto& [index, selected] : selection_.items) {
        // Entries behind the gap move up by one: with 2 gone, 1 stays 1 and 5 becomes 4.
        if (index != gone)
            selection.Set(index - (index > gone), selected);
    }
    selection_ = std::move(selection);
    current_ = selection_.anchor;
    is_favorite_.erase(&entry);
    entries_.erase(entries_.begin() + gone);
    cells_.erase(cells_.begin() + gone);
    SetCells(std::move(cells_));
}

PictureGrid::Drawing EntryGrid::GetSlowDrawing(int index)
{
    // The drawing holds its own copy, so the entry may be deleted before it runs. Without a copy
    // there is no picture.
    return [entry = std::shared_ptr(entries_[index]->CopyForWorker())] {
        return entry ? entry->CreateThumbnailBitmap(thumbnail_size, thumbnail_size) : nullptr;
    };
}

void EntryGrid::OnFavoritesChanged()
{
    is_favorite_.clear();
    Invalidate();
}

void EntryGrid::DrawBadge(HDC dc, int index, const CVX_Rect& picture)
{
    // The manager is asked once for an entry; the answer is kept until OnFavoritesChanged,
    // SetEntries or Forget drops it.
    const auto [known, is_new] = is_favorite_.try_emplace(entries_[index]);
    if (is_new)
        known->second = manager_.IsFavorite(*entries_[index]);
    if (known->second)
        DrawIconEx(dc, picture.right - 18, picture.top + 2, favorite_icon_.Get());
}

// ---- Selecting ----

void EntryGrid::Select(const CVX_VornFileEntry& entry)
{
    const int index = static_cast<int>(std::ranges::find(entries_, &entry) - entries_.begin());
    if (index == GetCount())
        return;
    Choose(index, 0);
    ScrollIntoView(index);
}

void EntryGrid::Choose(int index, UINT keys)
{
    if (!selects_several_)
        keys = 0;
    // A plain click beside the cells clears the selection, but only where several can be selected.
    // With Ctrl or Shift it changes nothing.
    if (index < 0 && (!selects_several_ || keys & (MK_CONTROL | MK_SHIFT)))
        return;
    const auto before = selection_.items;
    if (keys & MK_SHIFT && selection_.anchor >= 0) {
        const int anchor = selection_.anchor;
        selection_.items.clear();
        for (int between = std::min(anchor, index); between <= std::max(anchor, index); ++between)
            selection_.Set(between, entries_[between]);
        // The anchor stays put whatever Set did to it, so the next Shift click starts from the
        // same cell: anchor 3 and a click on 6 select 3 to 6, then a click on 1 selects 1 to 3.
        selection_.anchor = anchor;
    } else if (keys & MK_CONTROL) {
        if (selection_.items.erase(index) == 0)
            selection_.Set(index, entries_[index]);
    } else {
        selection_ = {};
        if (index >= 0)
            selection_.Set(index, entries_[index]);
    }
    current_ = index;
    Invalidate();
    // Select comes through here too, so code that selects an entry also causes this call.
    if (on_selection && selection_.items != before)
        on_selection();
}

// ---- The mouse ----

void EntryGrid::OnLButtonDown(int x, int y, UINT keys)
{
    const int index = FindCell(x, y);
    if (keys & (MK_CONTROL | MK_SHIFT) || !selection_.Get(index)) // else the whole selection may be dragged
        Choose(index, keys);
    // A Ctrl click that has just deselected the cell starts no drag.
    if (on_drop && selection_.Get(index)) {
        pressed_at_ = POINT{x, y};
        SetCapture();
    }
}

void EntryGrid::OnMouseMove(int x, int y, UINT keys)
{
    if (!pressed_at_)
        return PictureGrid::OnMouseMove(x, y, keys);
    // Once begun, a drag stays one even if the mouse returns to its start. With SM_CXDRAG at 4, a
    // move of 4 is still a click and 5 is a drag.
    is_dragging_ |= std::max(std::abs(x - pressed_at_->x), std::abs(y - pressed_at_->y)) > GetSystemMetrics(SM_CXDRAG);
    if (is_dragging_)
        SetCursor(LoadSystemCursor(can_drop(ToScreen(POINT{x, y})) ? IDC_CROSS : IDC_HAND));
}

void EntryGrid::OnLButtonUp(int x, int y, UINT keys)
{
    if (!pressed_at_)
        return;
    // Read before ReleaseCapture, which leads to OnCaptureLost and so resets is_dragging_.
    const bool was_dragging = is_dragging_;
    ReleaseCapture();
    const POINT on_screen = ToScreen(POINT{x, y});
    if (was_dragging && can_drop(on_screen))
        on_drop(on_screen);
    else if (!was_dragging && !(keys & (MK_CONTROL | MK_SHIFT)))
        Choose(FindCell(x, y), 0);
}

void EntryGrid::OnCaptureLost()
{
    // Each press ends here, whether by button, Escape or another window taking the capture.
    pressed_at_.reset();
    if (std::exchange(is_dragging_, false))
        SetCursor(LoadSystemCursor(IDC_ARROW));
}

void EntryGrid::OnLButtonDblClk(int x, int y, UINT keys)
{
    const int index = FindCell(x, y);
    // With Ctrl or Shift the second click counts as another single click, so a Ctrl double click
    // toggles the cell twice.
    if (index < 0 || keys & (MK_CONTROL | MK_SHIFT))
        return OnLButtonDown(x, y, keys);
    Choose(index, 0);
    on_activate();
}

void EntryGrid::OnRButtonDown(int x, int y, UINT)
{
    // A right click inside the selection keeps it, so the menu applies to all of it.
    if (const int index = FindCell(x, y); !pressed_at_ && !selection_.Get(index))
        Choose(index, 0);
}

void EntryGrid::OnRButtonUp(int x, int y, UINT)
{
    if (!pressed_at_)
        on_menu(ToScreen(POINT{x, y}));
}

// ---- The keys ----

bool EntryGrid::WantsKey(UINT key) const
{
    if (key == VK_ESCAPE)
        return pressed_at_.has_value();
    return key == VK_RETURN ? !selection_.items.empty() : PictureGrid::WantsKey(key);
}

bool EntryGrid::OnKeyDown(UINT key)
{
    if (pressed_at_) {
        if (key == VK_ESCAPE)
            ReleaseCapture();
        return true;
    }
    if (key == VK_APPS) {
        const CVX_Rect cell = GetCellRect(std::max(current_, 0));
        on_menu(ToScreen(POINT{(cell.left + cell.right) / 2, std::clamp(cell.top, 0, GetHeight())}));
        return true;
    }
    if (GetCount() == 0)
        return false;
    const int page = GetColumns() * GetRowsInView();
    int index = current_;
    switch (key) {
    case VK_RETURN: on_activate(); return true;
    case VK_LEFT: index -= 1; break;
    case VK_RIGHT: index += 1; break;
    // In the top row Up stays put: with 4 columns, 2 stays 2 and 6 becomes 2.
    case VK_UP: index -= index >= GetColumns() ? GetColumns() : 0; break;
    case VK_DOWN: index += index < 0 ? 1 : GetColumns(); break;
    case VK_PRIOR: index -= page; break;
    case VK_NEXT: index += page; break;
    case VK_HOME: index = 0; break;
    case VK_END: index = GetCount() - 1; break;
    default: return false;
    }
    // Overshooting ends on the last or first cell: Down from 7 with 4 columns and 10 cells gives
    // 11, hence 9. Left from -1 gives 0.
    index = std::clamp(index, 0, GetCount() - 1);
    Choose(index, GetKeyState(VK_SHIFT) < 0 ? UINT{MK_SHIFT} : 0);
    ScrollIntoView(index);
    return true;
}
