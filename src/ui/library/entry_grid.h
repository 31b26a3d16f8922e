// The thumbnails of library entries, which the user selects and drags.
#pragma once

#include "library/managers.h"
#include "ui/library/picture_grid.h"

std::wstring GetCaption(const CVX_VornFileEntry& entry); // what the library's windows call it

class EntryGrid : public PictureGrid {
public:
    static constexpr int thumbnail_size = 100;

    EntryGrid(CVX_VornMyLibraryManager& manager, bool selects_several);

    // Those that were shown before keep their pictures, and stay selected.
    void SetEntries(const EntryLinks& entries);
    const EntryLinks& GetEntries() const { return entries_; }
    EntryLinks GetSelected() const { return selection_.GetEntries(); }
    void Select(const CVX_VornFileEntry& entry); // it alone
    void OnFavoritesChanged();

    std::function<void()> on_selection;                      // changed by the user
    std::function<void()> on_activate;                       // a double click, or Enter
    std::function<void(const std::wstring& caption)> on_hot; // of the cell under the mouse; empty: none
    std::function<void(POINT on_screen)> on_menu;
    std::function<bool(POINT on_screen)> can_drop; // without these two, nothing is dragged
    std::function<void(POINT on_screen)> on_drop;

private:
    Drawing GetSlowDrawing(int index) override;
    std::wstring GetCellCaption(int index) const override { return GetCaption(*entries_[index]); }
    bool IsCellSelected(int index) const override { return selection_.Get(index) != nullptr; }
    void OnHot(int index) override { on_hot(index < 0 ? L"" : GetCellCaption(index)); }
    void DrawBadge(HDC dc, int index, const CVX_Rect& picture) override;

    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnRButtonDown(int x, int y, UINT keys) override;
    void OnRButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool WantsKey(UINT key) const override;
    bool OnKeyDown(UINT key) override;

    void Choose(int index, UINT keys); // as a click with these MK_ keys does; -1: nothing
    void Forget(const CVX_VornFileEntry& entry);

    CVX_VornMyLibraryManager& manager_;
    const bool selects_several_;
    EntryLinks entries_;
    CVX_VornFileEntrySelection selection_;
    int current_ = -1; // from which the keys go on
    std::map<const CVX_VornFileEntry*, bool> is_favorite_;
    ProgramIcon favorite_icon_;
    std::optional<POINT> pressed_at_;
    bool is_dragging_ = false;
    const CVX_VornMyLibraryManager::DeletionWatch watch_;
};
