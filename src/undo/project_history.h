// The undo history of one project: the stack, the folder of its files, and the copies for recovery after a crash.
#pragma once

#include "document/project/project.h"
#include "formats/native/auto_save.h"
#include "undo/undo_manager.h"

#include <map>

class ObjectFinder;

class CVX_UndoManager_Vorn : public CVX_UndoManager, public CVX_ProjectHistory {
public:
    explicit CVX_UndoManager_Vorn(CVX_VornProject& project); // makes the folder
    ~CVX_UndoManager_Vorn() override;                        // leaves it, and what is needed for recovery

    // With the project's first action, and with every sixteenth of all projects, it is saved for recovery.
    void Add(std::unique_ptr<CVX_UndoAction> action) override;
    void Clear() override; // and deletes the files
    void DeleteUndoFiles(bool remove_folder);

    // The last step, or the copy for recovery, could not be written. The step can be taken back all the same.
    bool IsDiskFull() const { return step_in_memory_ || autosave.HasFailed(); }

    const CVX_FilePath& GetUndoFolder() const override { return folder_; }
    void SetMaximumDepth(int actions) override { SetMaxDepth(actions); }

    ObjectFinder& GetFinder(); // for the actions

    CVX_VornAutoSave autosave;

    // Those that undo or redo has removed, without their objects. When they come back, they get from here what no step
    // changes.
    std::map<int32_t, std::unique_ptr<CVX_VornPage>> removed_pages;

private:
    CVX_VornProject& project_;
    CVX_FilePath folder_;
    std::unique_ptr<ObjectFinder> finder_;
    bool step_in_memory_ = false;
};

// What fills the hook MakeProjectHistory. Projects that are made before that have no history.
std::unique_ptr<CVX_ProjectHistory> MakeUndoManager(CVX_VornProject& project);
CVX_UndoManager_Vorn& HistoryOf(const CVX_VornProject& project);

// When the program ends: removes the folders of copies of the program in which no project is left.
void DeleteUndoFolders();
