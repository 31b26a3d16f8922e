// The dialogs behind the commands of an entry view.
#pragma once

#include "ui/library/using_entries.h"

// Of the first entry
void ShowEntryDetails(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, HWND owner);
bool EditEntryTags(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, HWND owner);

// Makes a folder or a shortcut in `parent`. Its entry; null when the user cancels.
CVX_VornFileEntry* AskForNewFolder(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager,
                                   const CVX_FilePath& parent, HWND owner);

// Turns drawings into design packages, or pictures into pattern packages, in the folder. Whether any was written.
bool ImportIntoLibrary(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, const CVX_FilePath& folder,
                       const CVX_FilePathList& files, HWND owner);

void FillCategoryList(HWND drop_list);
