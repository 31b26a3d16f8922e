// One edit of the current page, which becomes one undo step.
#pragma once

#include "platform/system/resource_ids.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

class CVX_UndoAction_Vorn;
class CVX_UndoRecorder;
class CVX_VornPage;
class CVX_VornSelection;
class CVX_VornWorkspaceUI;

enum class Record {
    Items,      // what the operations tell Undo()
    Transforms, // that, and the matrices of the selected objects: for moving, sizing and turning them
    Appearance, // that, and how the selected objects look
    Page,       // all of it, before and after
};

// When it ends and an object has changed meanwhile, the step is committed, the mat redrawn and the panels refreshed.
// What has come back to where it was makes no step. A drag or a dialog may keep one for as long as it runs.
//
//     if (EditScope edit{workspace, text::Group, Record::Page})
//         edit.Page().GroupSelection();
class EditScope {
public:
    EditScope(CVX_VornWorkspaceUI& workspace, TextId name_id, Record record);
    EditScope(CVX_VornWorkspaceUI& workspace, std::wstring_view name, Record record);
    ~EditScope();
    EditScope(const EditScope&) = delete;
    EditScope& operator=(const EditScope&) = delete;

    explicit operator bool() const { return page_ != nullptr; } // there is a page; the next two need one
    CVX_VornPage& Page() const { return *page_; }
    CVX_VornSelection& Selection() const;
    CVX_UndoRecorder* Undo() const;                               // none once the edit has ended
    CVX_UndoAction_Vorn* Action() const { return action_.get(); } // the same, for items of one's own

    bool HasChanges() const;
    void MarkChanged(); // for what changes no object

    // Changes of the selected objects that may take long, on a worker: how they look, or more when all was recorded.
    // After Cancel the edit has ended, everything is as it was before, and it returns false.
    using Run = std::function<bool(const std::function<void()>& work)>;
    bool ComputeChange(const std::function<void()>& change, const Run& run = {}); // by WorkOnDocuments

    // Each ends the edit before the scope does.
    bool Commit();              // whether something was changed
    bool CommitWithoutRedraw(); // the caller draws
    void Discard();             // no step; what was changed stays
    void Revert();              // no step; what was recorded is put back

private:
    bool IsProjectCurrent() const;
    bool IsPageCurrent() const;
    void End();

    CVX_VornWorkspaceUI& workspace_;
    const Record record_;
    CVX_VornPage* page_;
    uint32_t project_id_ = 0;
    uint32_t outer_changes_ = 0; // of an edit that this one lies in
    std::unique_ptr<CVX_UndoAction_Vorn> action_;
};
