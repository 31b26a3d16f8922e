/*
 * Runs the library window, whose tabs show one view per kind of content. ShowCurrentView makes a
 * view when its tab is first needed, reads an existing folder view again, and hides the others.
 * Closing only hides the window, so the views and their state last until it is destroyed. Folder
 * views are refreshed when the window is shown or activated, while the font view keeps itself up
 * to date.
 */
#include "ui/library/library_window.h"

#include "foundation/settings/preferences.h"
#include "resources/dialogs/library.h"
#include "resources/strings/library.h"
#include "ui/library/entry_view.h"
#include "ui/library/font_view.h"
#include "ui/workspace/workspace.h"

namespace {

using enum dialog::library::Item;
constexpr int margin = 6;
constexpr SIZE smallest_size = {400, 220};

// Does not own the window; the constructor and the destructor set it, and it is null while there
// is none.
CVX_VornMyLibraryDialog* only_window = nullptr;

} // namespace

CVX_VornMyLibraryDialog::CVX_VornMyLibraryDialog(CVX_VornWorkspaceUI& workspace, ContentLibrary& library)
    : workspace_(workspace), library_(library),
      watch_(workspace, Change::Fonts | Change::RecentProjects, [this](Changes changes) { OnChanges(changes); })
{
    only_window = this;
}

CVX_VornMyLibraryDialog::~CVX_VornMyLibraryDialog()
{
    DestroyWindow();
    // Another window may have taken the place since, and its pointer must stay.
    if (only_window == this)
        only_window = nullptr;
}

CVX_VornMyLibraryDialog* CVX_VornMyLibraryDialog::Get()
{
    return only_window;
}

// ---- The window ----

bool CVX_VornMyLibraryDialog::Create()
{
    return CreateModeless(dialog::library::Template, workspace_);
}

void CVX_VornMyLibraryDialog::BindControls()
{
    SetSmallestSize(smallest_size);
    tabs_.Attach(Tabs, *this);
    for (const TextId name : {text::DesignsTab, text::FontsTab, text::ProjectsTab, text::PatternsTab, text::MatsTab})
        tabs_.AddPageById(nullptr, name); // by LibraryKind
    tabs_.selection_event.AddHandler([this](CVX_ControlTab&) { ShowCurrentView(); });
}

void CVX_VornMyLibraryDialog::Show(bool shown)
{
    // The preference is stored before the notification, so that whoever reacts to it reads the new
    // state.
    GetPreferences().shapes_window_shown = shown;
    CVX_Window::Show(shown);
    if (shown)
        BringToTop();
    workspace_.Notify(Change::Switches);
}

bool CVX_VornMyLibraryDialog::OnShowWindow(bool shown)
{
    // Views are made and read here, so a window that stays hidden costs no reading of folders.
    if (shown)
        ShowCurrentView();
    return false;
}

// The user may come back from a program that has changed the files.
bool CVX_VornMyLibraryDialog::OnActivate(bool active)
{
    if (active && IsShown())
        Later([this] { RefreshCurrentView(); });
    return false;
}

bool CVX_VornMyLibraryDialog::OnClose()
{
    // Returning true marks the close as dealt with, so the window is kept.
    Show(false);
    return true;
}

CVX_Rect CVX_VornMyLibraryDialog::GetViewArea() const
{
    const SIZE size = GetSize();
    return {margin, tabs_.GetRectInParent().bottom + margin, size.cx - margin, size.cy - margin};
}

void CVX_VornMyLibraryDialog::OnSize(int width, int)
{
    // The tabs come first, since GetViewArea measures from their lower edge.
    tabs_.SetRect({margin, 2, width - margin, 2 + tabs_.GetTabHeight()});
    const CVX_Rect area = GetViewArea();
    for (CVX_Dialog* view : GetViews())
        view->SetRect(area);
}

// ---- Its views ----

std::vector<CVX_Dialog*> CVX_VornMyLibraryDialog::GetViews() const
{
    std::vector<CVX_Dialog*> views = {font_view_.get()};
    for (const std::unique_ptr<EntryView>& view : entry_views_)
        views.push_back(view.get());
    // Tabs that have not been opened yet have no view.
    std::erase(views, nullptr);
    return views;
}

void CVX_VornMyLibraryDialog::ShowCurrentView()
{
    const LibraryKind kind = GetCurrentKind();
    // The place for fonts stays null, because that kind uses font_view_; the choice of current
    // below relies on this.
    std::unique_ptr<EntryView>& entry_view = entry_views_[static_cast<int>(kind)];
    if (kind == LibraryKind::Fonts && !font_view_) {
        font_view_ = std::make_unique<LibraryFontView>(workspace_);
        font_view_->Create(*this, GetViewArea());
        font_view_->Refresh();
    } else if (kind != LibraryKind::Fonts && !entry_view) {
        entry_view = std::make_unique<EntryView>(workspace_, library_.GetManager(kind), EntryView::Purpose::Browse);
        entry_view->Create(*this, GetViewArea());
        entry_view->ShowDefaultFolder();
    } else if (entry_view) {
        entry_view->Refresh(true);
    }
    const CVX_Dialog* current = entry_view ? static_cast<CVX_Dialog*>(entry_view.get()) : font_view_.get();
    for (CVX_Dialog* view : GetViews())
        view->Show(view == current);
}

void CVX_VornMyLibraryDialog::OnManagerChanged(LibraryKind kind)
{
    tabs_.SelectPage(static_cast<int>(kind));
}

void CVX_VornMyLibraryDialog::ShowFolder(const CVX_FilePath& path)
{
    if (IsSamePath(path, GetLibraryTestFolder())) {
        library_.designs.LoadTestFolder();
        library_.patterns.LoadTestFolder();
    }
    // The test folder serves two branches: the one that finds something there is shown.
    CVX_VornFileEntry* found = nullptr;
    LibraryKind branch = LibraryKind::Designs;
    for (const LibraryKind kind :
         {LibraryKind::Designs, LibraryKind::Projects, LibraryKind::Patterns, LibraryKind::Mats}) {
        CVX_VornFileEntry* folder = library_.GetManager(kind).AddFolder(path);
        // The first branch that accepts the folder is kept unless it has no files there and a
        // later one does. With none under designs and 12 under patterns, patterns win.
        if (folder && (!found || (found->Files().empty() && !folder->Files().empty()))) {
            found = folder;
            branch = kind;
        }
    }
    if (!found)
        return;
    Show(true);
    OnManagerChanged(branch);
    // The folder is looked up again because showing the window and its tab can read folders anew,
    // after which the earlier entry may be out of date.
    if (EntryView* view = GetEntryView(branch); view && (found = library_.GetManager(branch).AddFolder(path)))
        view->ShowFolder(*found);
}

void CVX_VornMyLibraryDialog::RefreshCurrentView()
{
    // Does nothing for a tab without an EntryView, such as one that has not been opened.
    if (EntryView* view = GetEntryView(GetCurrentKind()))
        view->Refresh(true);
}

void CVX_VornMyLibraryDialog::RefreshViews(bool read_again)
{
    // Includes the hidden views, unlike RefreshCurrentView.
    for (const std::unique_ptr<EntryView>& view : entry_views_) {
        if (view)
            view->Refresh(read_again);
    }
}

void CVX_VornMyLibraryDialog::OnChanges(Changes changes)
{
    if (changes.Has(Change::Fonts))
        library_.fonts.OpenSystemFonts(workspace_.GetFontLibrary());
    // When the window is hidden or another tab is open, nothing is read now: ShowCurrentView reads
    // the folder again once the projects are shown.
    if (changes.Has(Change::RecentProjects) && IsShown() && GetCurrentKind() == LibraryKind::Projects)
        RefreshCurrentView(); // one may have been saved there
}
