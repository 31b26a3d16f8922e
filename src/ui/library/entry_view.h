// One branch of the library: its folders, the thumbnails of one of them, a search box and a menu.
#pragma once

#include "resources/dialogs/library.h"
#include "resources/icons.h"
#include "ui/command_ids.h"
#include "ui/library/entry_grid.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/controls/tree.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/timer.h"

class CVX_VornWorkspaceUI;

class EntryView : public CVX_Dialog {
public:
    enum class Purpose {
        Browse, // entries are used on the page
        Choose, // one of them, for a dialog
    };
    using enum dialog::entry_view::Item;
    using enum command::library::Command;
    using Command = command::library::Command;

    EntryView(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, Purpose purpose);
    ~EntryView() override;
    bool Create(const CVX_Dialog& parent, const CVX_Rect& area); // empty until a folder is shown

    void ShowFolder(CVX_VornFileEntry& folder); // reads it; ends a search
    void ShowDefaultFolder();
    void ShowEntry(CVX_VornFileEntry& entry); // selected, in its folder
    void Refresh(bool read_again);            // keeps the selection
    CVX_VornFileEntry* GetFolder() const { return folder_; }
    EntryGrid& GetGrid() { return grid_; }

    bool IsCommandEnabled(Command command);
    void RunCommand(Command command);

private:
    class FolderTree : public CVX_ControlTree {
    public:
        explicit FolderTree(EntryView& view) : view_(view) {}

        void AddMissingItems(const CVX_VornFileEntry& folder, Item item = nullptr);
        void Select(const CVX_VornFileEntry* folder); // without telling the view
        void Forget(const CVX_VornFileEntry& entry);

    private:
        bool OnAttach() override;
        void OnItemClicked() override;
        void OnItemSelected(Item item) override;
        void OnContextMenu(Item item, POINT on_screen) override;

        EntryView& view_;
        std::map<const CVX_VornFileEntry*, Item> items_;
        bool is_quiet_ = false;
    };

    void BindControls() override;
    void OnSize(int width, int height) override;
    void OnPaint(HDC dc) override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnDropFile(const CVX_FilePath& file, int x, int y) override;

    void Fill(bool read_again);
    TextId GetEmptyText(const CVX_VornFileEntry& folder) const;
    void Search();
    void OnEntryDeleted(CVX_VornFileEntry& entry);
    void ShowMenu(POINT on_screen);
    void SetFavorites(bool favorite);
    void DeleteSelectedFiles();
    void RemoveShownFolder();
    void ImportFiles(const CVX_FilePathList& files);
    CVX_FilePath GetTargetFolder() const; // for what the user adds

    CVX_VornWorkspaceUI& workspace_;
    CVX_VornMyLibraryManager& manager_;
    const Purpose purpose_;
    CVX_VornFileEntry* folder_ = nullptr;
    std::wstring searched_; // empty while a folder is shown
    CVX_FilePathList dropped_files_;

    CVX_ControlEditBox search_box_;
    CVX_ControlButton menu_button_;
    FolderTree tree_{*this};
    EntryGrid grid_;
    ProgramIcon search_icon_{icon::Search};
    Tooltips tooltips_;
    const CVX_VornMyLibraryManager::DeletionWatch watch_;
    Timer search_timer_{*this, [this] { Search(); }};
    Timer refill_timer_{*this, [this] { Refresh(true); }};
    Timer drop_timer_{*this, [this] { ImportFiles(std::exchange(dropped_files_, {})); }};
};
