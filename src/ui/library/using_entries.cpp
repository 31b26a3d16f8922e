/*
 * Puts library entries to use according to the kind of library they come from. Patterns and mats
 * use just the first entry, while other libraries go through Insert, which places designs on the
 * page and opens projects. Both a plain insertion and a drop end there, told apart by whether a
 * point is given. WatchedEntries keeps the list free of entries deleted in the meantime.
 */
#include "ui/library/using_entries.h"

#include "ui/canvas/control_mat.h"
#include "ui/library/browsers.h"
#include "ui/library/entry_grid.h"
#include "ui/toolkit/cursors.h"
#include "ui/workspace/unreadable_file.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {

// Returns false if the content cannot be loaded. The page gets a copy, so the entry's own content
// can be unloaded afterwards; the design pointer must not be used after that.
bool AddDesign(CVX_VornWorkspaceUI& workspace, CVX_VornFileEntry& entry, Flags<AddFlag> place, Point point,
               bool in_the_middle)
{
    const WaitCursor wait;
    CVX_VornObject* design = entry.GetContent();
    if (!design)
        return false;
    design->name = GetCaption(entry);
    // A design 40 wide and 20 high dropped at (100, 100) is placed at (80, 90).
    if (in_the_middle)
        point = point - Point{design->GetWidth() / 2, design->GetHeight() / 2};
    workspace.AddCopy(*design, place | AddFlag::NoRedraw, point.x, point.y);
    entry.UnloadContent();
    return true;
}

// Those that are dropped begin with the middle of the first where the hand lets go.
void Insert(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, std::optional<Point> point)
{
    workspace.NotifyTools();
    const bool is_drop = point.has_value();
    // A single entry without a point goes into view; several, or a drop, start at a point.
    Flags<AddFlag> place = point || entries.Get().size() > 1 ? AddFlag::AtPoint : AddFlag::InView;
    if (!point && workspace.GetCurrentPage())
        point = workspace.GetMatUI().GetPlacementPoint();
    CVX_FilePathList projects, unreadable;
    for (CVX_VornFileEntry* entry : entries.Get()) {
        if (entry->kind == EntryKind::Project)
            projects.Add(entry->file);
        else if (!workspace.GetCurrentPage())
            continue;
        else if (AddDesign(workspace, *entry, place, *point, is_drop && place == AddFlag::AtPoint))
            place = AddFlag::BesideLast;
        else
            unreadable.Add(entry->file);
    }
    if (place == AddFlag::BesideLast)
        workspace.UpdateTextObjects();
    if (!unreadable.empty())
        ShowUnreadableFile(CVX_Window::GetActive(), unreadable.front());
    // Projects are opened last, when the designs are already on the page that was current.
    for (const CVX_FilePath& project : projects)
        workspace.OpenLibraryProject(project, false);
}

} // namespace

// The handler captures this, which is why the class cannot be copied. The list may shrink to
// nothing, so First can turn null later.
WatchedEntries::WatchedEntries(CVX_VornMyLibraryManager& owner, EntryLinks entries)
    : manager(owner), entries_(std::move(entries)),
      watch_(owner.WatchDeletions([this](CVX_VornFileEntry& entry) { std::erase(entries_, &entry); }))
{
}

void UseEntries(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries)
{
    if (!entries.First())
        return;
    if (entries.manager.GetKind() == LibraryKind::Patterns)
        FillSelectionWithPattern(workspace, *entries.First());
    else if (entries.manager.GetKind() == LibraryKind::Mats)
        ChooseMatTemplate(workspace, entries.First());
    else
        Insert(workspace, entries, std::nullopt);
}

void InsertLibraryItems(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, POINT on_screen)
{
    CVX_VornControlMatUI& canvas = workspace.GetMatUI();
    const POINT pixel = canvas.FromScreen(on_screen);
    Insert(workspace, entries, canvas.ScreenToDocument({double(pixel.x), double(pixel.y)}));
    workspace.BringToTop();
    canvas.Focus();
}

std::wstring ListNames(const std::vector<std::wstring>& names)
{
    constexpr size_t most = 10;
    std::wstring list;
    // Each name brings its own line break, so the list can follow a message directly. Ten names
    // appear in full; with eleven, the last gives way to dots.
    for (size_t index = 0; index < std::min(names.size(), most); ++index)
        list += L"\n" + names[index];
    return names.size() > most ? list + L"\n..." : list;
}
