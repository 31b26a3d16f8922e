/*
 * Turns what is done to the current page while a scope lives into one undo step. The constructor
 * opens an action, saves the state before and sets ObjectChangeCounter to zero; edits raise the
 * counter, and a commit that finds it at zero keeps nothing. End hands the counter back to an
 * outer edit, so nested scopes must end in the reverse order of their start. It also empties
 * action_, after which Commit, Revert and Discard do nothing, so the destructor can commit without
 * asking.
 */
#include "ui/workspace/edit_scope.h"

#include "platform/system/resource.h"
#include "ui/workspace/workspace.h"
#include "undo/project_action.h"

#include <utility>

namespace {

UndoMode ModeOf(Record record)
{
    return record == Record::Page ? UndoMode::PageSnapshot : UndoMode::Items;
}

} // namespace

EditScope::EditScope(CVX_VornWorkspaceUI& workspace, TextId name_id, Record record)
    : EditScope(workspace, ProgramText(name_id), record)
{
}

EditScope::EditScope(CVX_VornWorkspaceUI& workspace, std::wstring_view name, Record record)
    : workspace_(workspace), record_(record), page_(workspace.GetCurrentPage())
{
    // Without a page action_ stays empty and the counter untouched, and ending the scope changes
    // nothing.
    if (!page_)
        return;
    action_ = workspace.BeginUndoAction(name);
    project_id_ = page_->GetProject().GetId();
    outer_changes_ = ObjectChangeCounter;
    action_->SaveBeforeState(ModeOf(record));
    if (record == Record::Transforms)
        page_->selection.SaveMatrices();
    if (record == Record::Appearance)
        page_->selection.AddAppearanceUndoItems(*action_);
    ObjectChangeCounter = 0;
}

EditScope::~EditScope()
{
    Commit();
}

CVX_VornSelection& EditScope::Selection() const
{
    return page_->selection;
}

CVX_UndoRecorder* EditScope::Undo() const
{
    return action_.get();
}

bool EditScope::HasChanges() const
{
    return action_ && ObjectChangeCounter != 0;
}

void EditScope::MarkChanged()
{
    ++ObjectChangeCounter;
}

bool EditScope::ComputeChange(const std::function<void()>& change, const Run& run)
{
    uint32_t changes = 0;
    const auto work = [&] {
        ObjectChangeCounter = 0; // each thread has its own
        change();
        changes = ObjectChangeCounter;
    };
    const bool finished = run ? run(work) : workspace_.WorkOnDocuments(work, workspace_);
    // The count was made on the thread that did the work, so it is carried over here; otherwise
    // HasChanges would miss it.
    ObjectChangeCounter += changes;
    if (finished)
        return true;
    if (IsPageCurrent()) { // or the record would make what is missing after all
        for (CVX_VornObject* object : page_->selection.Objects())
            object->RemoveEffects(RemoveAllEffects);
        page_->selection.SetStyle(ObjectStyle::Normal, true);
    }
    Revert();
    return false;
}

bool EditScope::IsProjectCurrent() const
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    return project && project->GetId() == project_id_;
}

// The edit itself may have deleted the page.
bool EditScope::IsPageCurrent() const
{
    // Only the pointer is compared, because page_ may no longer point to a living page. Test this
    // before using page_ at the end of an edit.
    return IsProjectCurrent() && workspace_.GetCurrentPage() == page_;
}

bool EditScope::Commit()
{
    const bool committed = CommitWithoutRedraw();
    if (committed)
        workspace_.RedrawChanges();
    return committed;
}

bool EditScope::CommitWithoutRedraw()
{
    if (!HasChanges() || !IsProjectCurrent()) {
        Discard();
        return false;
    }
    SettleMatrices(*workspace_.GetCurrentProject());
    if (record_ == Record::Transforms && IsPageCurrent())
        page_->selection.AddTransformUndoItems(*action_);
    if (record_ != Record::Page)
        action_->Commit();
    action_->SaveAfterState(ModeOf(record_));
    // An action without effect is dropped by End, but the panels are still told and the result is
    // still true, since objects were touched on the way.
    if (action_->HasEffect())
        workspace_.CommitUndoAction(std::move(action_));
    workspace_.Notify(Change::Objects | Change::Selection);
    End();
    return true;
}

void EditScope::Discard()
{
    if (action_)
        End();
}

void EditScope::Revert()
{
    if (HasChanges() && IsPageCurrent()) {
        if (record_ == Record::Transforms)
            page_->selection.AddTransformUndoItems(*action_);
        if (record_ != Record::Page)
            action_->Commit();
        action_->Undo();
        workspace_.Notify(Change::Objects | Change::Selection);
        workspace_.RedrawChanges();
    }
    Discard();
}

void EditScope::End()
{
    // The flag belongs to the page's selection, so it is cleared only while that page is still the
    // current one.
    if (record_ == Record::Transforms && IsPageCurrent())
        page_->selection.transform_in_progress = false;
    action_.reset();
    ObjectChangeCounter = outer_changes_;
}
