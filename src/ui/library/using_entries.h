// What becomes of library entries on the page.
#pragma once

#include "library/managers.h"
#include "platform/system/types.h"
#include "ui/toolkit/window.h"

class CVX_VornWorkspaceUI;
class EditScope;

// Entries that are kept while a dialog runs, during which a download may replace them. Deleted ones leave the list.
class WatchedEntries {
public:
    WatchedEntries(CVX_VornMyLibraryManager& owner, EntryLinks entries);
    WatchedEntries(const WatchedEntries&) = delete;
    WatchedEntries& operator=(const WatchedEntries&) = delete;

    const EntryLinks& Get() const { return entries_; }
    CVX_VornFileEntry* First() const { return entries_.empty() ? nullptr : entries_.front(); }

    CVX_VornMyLibraryManager& manager;

private:
    EntryLinks entries_;
    const CVX_VornMyLibraryManager::DeletionWatch watch_;
};

// Designs come onto the page, projects are opened, a pattern fills the selection, a mat opens the template dialog.
void UseEntries(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries);
void InsertLibraryItems(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, POINT on_screen); // side by side

std::wstring ListNames(const std::vector<std::wstring>& names); // for a message: a line each, the first ten
