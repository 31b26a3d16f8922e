// The dialogs behind the commands of an entry view.
#pragma once

#include "ui/library/using_entries.h"
#include "ui/toolkit/dialog.h"

// Of the first entry
void ShowEntryDetails(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, CVX_Window owner);
bool EditEntryTags(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, CVX_Window owner);

// Makes a folder or a shortcut in `parent`. Its entry; null when the user cancels.
CVX_VornFileEntry* AskForNewFolder(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager,
                                   const CVX_FilePath& parent, CVX_Window owner);

// Turns drawings into design packages, or pictures into pattern packages, in the folder. Whether any was written.
bool ImportIntoLibrary(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, const CVX_FilePath& folder,
                       const CVX_FilePathList& files, CVX_Window owner);

void FillCategoryList(const CVX_Dialog& dialog, ItemId drop_list);
