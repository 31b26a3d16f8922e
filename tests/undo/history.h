// A project with an undo history, and edits made as the main window makes them.
#pragma once

#include "document/project/page.h"
#include "undo/project_action.h"
#include "undo/project_history.h"

struct EditedProject {
    EditedProject() { project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project))); }
    ~EditedProject() { history.DeleteUndoFiles(true); }

    CVX_VornPage& Page() const { return *project.GetCurrentPage(); }
    CVX_VornObject& Root() const { return Page().Root(); }
    CVX_VornSelection& Selection() const { return Page().selection; }

    template<class Change>
    void Edit(Change change, UndoMode mode = UndoMode::Items)
    {
        auto action = std::make_unique<CVX_UndoAction_Vorn>(project, L"Edit");
        action->SaveBeforeState(mode);
        change(*action);
        SettleMatrices(project);
        action->Commit();
        action->SaveAfterState(mode);
        history.Add(std::move(action));
    }

    template<class Change>
    void Transform(Change change) // of what is selected
    {
        Edit([&](CVX_UndoAction_Vorn& action) {
            Selection().SaveMatrices();
            change();
            SettleMatrices(project);
            Selection().AddTransformUndoItems(action);
            Selection().transform_in_progress = false;
        });
    }

    const bool wired = (MakeProjectHistory = MakeUndoManager, true);
    CVX_VornProject project;
    CVX_UndoManager_Vorn& history = HistoryOf(project);
};
