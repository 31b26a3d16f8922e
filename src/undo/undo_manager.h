// The stack of edits that can be taken back. It knows nothing of documents.
#pragma once

#include "foundation/wide_buffer.h"

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>

class CVX_UndoAction {
public:
    virtual ~CVX_UndoAction() = default;

    // False when the action could not be replayed
    virtual bool Redo() = 0;
    virtual bool Undo() = 0;

    virtual void OnAdded() {} // the stack has taken it

    CVX_WideBuffer name;    // for the Edit menu
    bool continues = false; // the action before: the two are undone and redone as one
};

class CVX_UndoManager {
public:
    enum class State : int32_t { Idle = 0, UndoRequested = 1, RedoRequested = 2, Undoing = 3, Redoing = 4 };

    CVX_UndoManager() = default;
    virtual ~CVX_UndoManager() = default;
    CVX_UndoManager(const CVX_UndoManager&) = delete;
    CVX_UndoManager& operator=(const CVX_UndoManager&) = delete;

    virtual void Add(std::unique_ptr<CVX_UndoAction> action); // what was undone can't be redone any more
    virtual void Clear();
    void SetMaxDepth(int32_t depth) { max_depth_ = depth; } // the next Add drops the oldest actions

    // False when the action failed, which the user should hear of: it counts as undone or redone all the same.
    bool Undo();
    bool Redo();

    // What those would replay; none when there is nothing to do
    const CVX_UndoAction* GetUndoAction() const;
    const CVX_UndoAction* GetRedoAction() const;

    size_t GetCount() const { return actions_.size(); }
    size_t GetIndex() const { return index_; } // how many of the actions are done

    // Whether the document differs from its file: undoing and redoing can lead away from that and back to it.
    bool HasUnsavedChanges() const { return saved_index_ != index_; }
    void MarkSaved() { saved_index_ = index_; }
    void MarkUnsaved() { saved_index_.reset(); } // by something that no step leads back from

    State state = State::Idle; // the requests are the caller's to set

private:
    std::deque<std::unique_ptr<CVX_UndoAction>> actions_; // the oldest first
    size_t index_ = 0;
    std::optional<size_t> saved_index_ = 0;
    int32_t max_depth_ = 5;
};
