#include "ui/workspace/unsaved.h"

#include "ui/workspace/workspace.h"
#include "undo/project_history.h"

void MarkUnsaved(CVX_VornWorkspaceUI& workspace)
{
    const CVX_VornPage* page = workspace.GetCurrentPage();
    if (!page)
        return;
    CVX_UndoManager_Vorn& history = HistoryOf(*workspace.GetCurrentProject());
    history.MarkUnsaved();
    history.autosave.NoteEdit(page->GetId());
    workspace.Notify(Change::History);
}
