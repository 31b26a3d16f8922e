#include "undo/mat_turn.h"

#include "undo/project_action.h"
#include "undo/project_history.h"

namespace {

class MatTurn : public CVX_UndoAction {
public:
    MatTurn(CVX_VornProject& project, MatOrientation orientation, bool with_objects)
        : project_(project), before_(project.mat_orientation), after_(orientation)
    {
        if (!with_objects) {
            project.SetMatOrientation(orientation, false);
            return;
        }
        CVX_VornPage* shown = project.GetCurrentPage();
        for (const std::unique_ptr<CVX_VornPage>& page : project.Pages()) {
            project.SetCurrentPage(page.get());
            pages_.emplace_back(project, L"").SaveBeforeState(UndoMode::PageSnapshot);
        }
        project.SetCurrentPage(shown);
        project.SetMatOrientation(orientation, true);
        SettleMatrices(project);
        for (CVX_UndoAction_Vorn& page : pages_)
            page.SaveAfterState(UndoMode::PageSnapshot);
    }

    bool Undo() override { return Replay(before_, &CVX_UndoAction::Undo); }
    bool Redo() override { return Replay(after_, &CVX_UndoAction::Redo); }

    void OnAdded() override
    {
        for (CVX_UndoAction_Vorn& page : pages_)
            page.OnAdded();
    }

private:
    bool Replay(MatOrientation orientation, bool (CVX_UndoAction::*replay)())
    {
        project_.SetMatOrientation(orientation, false);
        CVX_VornPage* shown = project_.GetCurrentPage();
        bool done = true;
        for (CVX_UndoAction_Vorn& page : pages_)
            done &= (page.*replay)();
        project_.SetCurrentPage(shown);
        return done;
    }

    CVX_VornProject& project_;
    const MatOrientation before_, after_;
    std::deque<CVX_UndoAction_Vorn> pages_;
};

} // namespace

void TurnMat(CVX_VornProject& project, MatOrientation orientation, bool with_objects, std::wstring_view step_name)
{
    auto turn = std::make_unique<MatTurn>(project, orientation, with_objects);
    turn->name = CVX_WideBuffer(step_name);
    HistoryOf(project).Add(std::move(turn));
    HistoryOf(project).autosave.Save(project, CVX_VornAutoSave::AllPages);
}
