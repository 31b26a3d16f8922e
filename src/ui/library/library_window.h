// The "Library" window: a tab for each branch of the library.
#pragma once

#include "library/managers.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/dialog.h"
#include "ui/workspace/changes.h"

#include <array>

class EntryView;
class LibraryFontView;

class CVX_VornMyLibraryDialog : public CVX_Dialog {
public:
    CVX_VornMyLibraryDialog(CVX_VornWorkspaceUI& workspace, ContentLibrary& library);
    ~CVX_VornMyLibraryDialog() override;
    static CVX_VornMyLibraryDialog* Get(); // the main window's

    bool Create();         // hidden
    void Show(bool shown); // and so it is at the next start
    bool IsShown() const { return IsVisible(); }

    // What it shows. A view is made and filled when it is first shown.
    void OnManagerChanged(LibraryKind kind);   // selects its tab
    void ShowFolder(const CVX_FilePath& path); // of the library, or the test folder; others change nothing
    void RefreshCurrentView();
    void RefreshViews(bool read_again);
    void OnAccountChanged() { RefreshViews(false); }

    EntryView* GetEntryView(LibraryKind kind) const { return entry_views_[static_cast<int>(kind)].get(); }
    LibraryFontView* GetFontView() const { return font_view_.get(); }

private:
    void BindControls() override;
    void OnSize(int width, int height) override;
    bool OnShowWindow(bool shown) override;
    bool OnActivate(bool active) override;
    bool OnClose() override;

    LibraryKind GetCurrentKind() const { return LibraryKind{std::max(tabs_.GetSelectedPage(), 0)}; }
    CVX_Rect GetViewArea() const;
    std::vector<CVX_Dialog*> GetViews() const;
    void ShowCurrentView();
    void OnChanges(Changes changes);

    CVX_VornWorkspaceUI& workspace_;
    ContentLibrary& library_;
    CVX_ControlTab tabs_;
    std::array<std::unique_ptr<EntryView>, 5> entry_views_; // by kind; none for fonts
    std::unique_ptr<LibraryFontView> font_view_;
    ChangeWatch watch_;
};
