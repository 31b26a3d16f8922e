// One edit of a project that can be undone. Its states lie in files of the project's undo folder; what the disk has no
// room for stays in memory.
//
//     auto action = std::make_unique<CVX_UndoAction_Vorn>(project, L"Delete");
//     action->SaveBeforeState(UndoMode::Items);
//     ObjectChangeCounter = 0;
//     page.DeleteSelected(fonts, action.get());
//     if (ObjectChangeCounter != 0) {
//         action->Commit();
//         action->SaveAfterState(UndoMode::Items);
//         HistoryOf(project).Add(std::move(action));
//     }
#pragma once

#include "document/objects/undo_recorder.h"
#include "foundation/file_path.h"
#include "undo/undo_manager.h"

#include <functional>
#include <map>
#include <set>
#include <vector>

class CVX_UndoActionItem_Vorn;
class CVX_VornProject;
class CVX_XmlReader;
class CVX_XmlWriter;
struct CVX_XmlWriterOptions;
class PageSnapshot;

enum class UndoMode : int32_t {
    Items = 0,        // what the edit tells the action
    PageSnapshot = 1, // the whole current page, before and after
};

// Groups hand their matrices down: before an edit, since files may hold some, and at its end, while its step can record
// that. So what items tell of an object holds whatever it lies in.
void SettleMatrices(const CVX_VornProject& project);

class CVX_UndoAction_Vorn : public CVX_UndoAction, public CVX_UndoRecorder {
public:
    CVX_UndoAction_Vorn(CVX_VornProject& project, std::wstring_view label, int32_t action_kind = 0);
    ~CVX_UndoAction_Vorn() override;

    // Recording, in this order
    void SaveBeforeState(UndoMode mode);
    void AddItem(std::unique_ptr<CVX_UndoActionItem_Vorn> item); // see undo_items.h
    void Commit();
    void SaveAfterState(UndoMode mode);

    // The usual items
    void ObjectAdded(CVX_VornObject& object) override;
    void DeleteObject(CVX_VornObject& object) override;
    void ObjectTransformed(CVX_VornObject& object) override;
    void AppearanceChanges(CVX_VornObject& object) override;
    void PropertyChanges(CVX_VornObject& object, Property property) override;
    void GlyphAdded(CVX_VornObject& glyph) override;
    void DeleteGlyph(CVX_VornObject& glyph) override;
    void TextChanges(CVX_VornObject& text) override;
    void ArchTextChanges(CVX_VornObject& text) override;
    void PageAdded(CVX_VornPage& page) override;
    void PageDeleted(std::unique_ptr<CVX_VornPage> page, int index) override;
    bool SavesWholePage() const override { return mode_ == UndoMode::PageSnapshot; }

    bool IsOnDisk() const { return kept_.empty(); }
    bool HasEffect() const { return has_effect_; } // beyond the selection

    // When a file can't be read, nothing changes.
    bool Undo() override;
    bool Redo() override;
    void OnAdded() override;

    CVX_VornProject& GetProject() const { return project_; }

    const int32_t kind; // for the caller

private:
    struct Selection {
        std::vector<int32_t> ids;
        bool text_cursor = false;
    };

    CVX_FilePath GetFile(std::wstring_view prefix) const;
    void ClearItems();
    void NoteEdits() const;

    Selection RecordSelection(const CVX_VornPage& page) const;
    void WriteSelections(CVX_XmlWriter& writer) const;
    void WriteItems(CVX_XmlWriter& writer);
    void StorePage();
    void Store(std::wstring_view prefix, const CVX_XmlWriterOptions& options,
               const std::function<void(CVX_XmlWriter&)>& write);
    std::string Load(std::wstring_view prefix) const; // empty when it can't be read

    bool ApplyItems(bool redo);
    bool RestoreSide(std::wstring_view prefix); // of the whole page

    CVX_VornProject& project_;
    const CVX_FilePath folder_;
    const uint64_t number_; // in the names of its files
    UndoMode mode_ = UndoMode::Items;
    std::vector<std::unique_ptr<CVX_UndoActionItem_Vorn>> items_; // until they are committed
    std::map<int32_t, Selection> selections_before_;              // likewise; by page
    int32_t snapshot_page_ = -1;
    std::unique_ptr<PageSnapshot> page_before_; // until both sides are stored
    bool has_effect_ = false;
    std::set<int32_t> edited_pages_;
    std::set<std::shared_ptr<const void>> pictures_;        // that the files name
    std::map<std::wstring, std::string, std::less<>> kept_; // what could not be written; by prefix
};
