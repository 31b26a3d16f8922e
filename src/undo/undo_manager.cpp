#include "undo/undo_manager.h"

void CVX_UndoManager::Add(std::unique_ptr<CVX_UndoAction> action)
{
    if (!action)
        return;
    if (saved_index_ > index_)
        MarkUnsaved();
    while (actions_.size() > index_)
        actions_.pop_back();
    actions_.emplace_back(std::move(action))->OnAdded();
    while (!actions_.empty() && std::ssize(actions_) > max_depth_) {
        actions_.pop_front();
        saved_index_ = saved_index_ > 0u ? std::optional(*saved_index_ - 1) : std::nullopt;
    }
    index_ = actions_.size();
}

void CVX_UndoManager::Clear()
{
    saved_index_ = HasUnsavedChanges() ? std::nullopt : std::optional<size_t>(0);
    actions_.clear();
    index_ = 0;
    state = State::Idle;
}

bool CVX_UndoManager::Undo()
{
    state = State::Undoing;
    bool done = true;
    while (index_ > 0) {
        CVX_UndoAction& action = *actions_[--index_];
        done &= action.Undo();
        if (!action.continues)
            break;
    }
    state = State::Idle;
    return done;
}

bool CVX_UndoManager::Redo()
{
    state = State::Redoing;
    bool done = true;
    for (bool more = index_ < actions_.size(); more; more = index_ < actions_.size() && actions_[index_]->continues)
        done &= actions_[index_++]->Redo();
    state = State::Idle;
    return done;
}

const CVX_UndoAction* CVX_UndoManager::GetUndoAction() const
{
    return index_ > 0 ? actions_[index_ - 1].get() : nullptr;
}

const CVX_UndoAction* CVX_UndoManager::GetRedoAction() const
{
    return index_ < actions_.size() ? actions_[index_].get() : nullptr;
}
