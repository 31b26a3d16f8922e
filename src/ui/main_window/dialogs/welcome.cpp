/*
 * Offers recent and recovered projects as a grid of pictures, and lays the welcome screen over a
 * dimmed still of the workspace. Both dialogs hand their files to the same grid, which reads a
 * picture only when its cell is first painted and reports a choice through on_chosen. The recovery
 * dialog ends with the chosen file and its caller opens it, while the welcome screen opens the
 * file directly. The still is taken separately from entering, and leaving drops it.
 */
#include "ui/main_window/dialogs/welcome.h"

#include "formats/native/vtel_versions.h"
#include "foundation/app_folders.h"
#include "foundation/settings/preferences.h"
#include "imaging/codecs/image_png.h"
#include "platform/system/cancel.h"
#include "platform/system/disk_call.h"
#include "platform/system/text.h"
#include "platform/windows/pictures.h"
#include "resources/dialogs/main_window.h"
#include "resources/pictures.h"
#include "resources/strings/bars.h"
#include "ui/command_ids.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/scroll_view.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

// ---- Projects in a grid, each with the picture that its file holds ----

class ProjectThumbnails : public CVX_ControlScrollViewContent {
public:
    ProjectThumbnails(const wchar_t* window_class, TextId empty_text, ItemId name_label, PathFlags name_flags = 0)
        : CVX_ControlScrollViewContent(window_class), empty_text_(empty_text), name_label_(name_label),
          name_flags_(name_flags)
    {
    }

    // The pointed index is reset because it would refer to the old cells. Pictures are dropped
    // with them and read again on painting, and drives that did not answer get another chance.
    void SetFiles(std::span<const CVX_FilePath> files)
    {
        Point(-1);
        cells_.clear();
        drives_answer_ = true;
        for (const CVX_FilePath& file : files)
            cells_.push_back({file, nullptr});
        Invalidate();
    }

    SIZE GetContentSize() const override
    {
        // The number of rows is rounded up: 7 files in 3 columns make 3 rows, so the height is 16
        // + 3 * 116 = 364.
        return {GetWidth(), margin + pitch * ((GetCount() + GetColumns() - 1) / GetColumns())};
    }

    std::function<void(const CVX_FilePath&)> on_chosen;

protected:
    void OnPaint(HDC dc) override
    {
        theme::FillArea(dc, GetClientRect(), theme::Gray(255));
        if (cells_.empty()) {
            SelectObject(dc, GetDefaultFont());
            SetBkMode(dc, TRANSPARENT);
            SetTextColor(dc, theme::Gray(0x70));
            DrawTextW(dc, ProgramText(empty_text_), GetClientRect(), DT_SINGLELINE | DT_CENTER | DT_VCENTER);
        }
        for (int index = 0; index < GetCount(); index++) {
            const int left = margin + pitch * (index % GetColumns());
            const int top = margin + pitch * (index / GetColumns()) - GetScrollPos().y;
            // Cells outside the visible part are skipped, which also puts off reading their files
            // until they are scrolled into view.
            if (top + box > 0 && top < GetHeight())
                DrawCell(dc, index, left, top);
        }
    }

    void OnMouseMove(int x, int y, UINT) override { Point(HitTest(x, y)); }
    void OnMouseLeave() override { Point(-1); }
    void OnLButtonDown(int x, int y, UINT) override
    {
        if (const int index = HitTest(x, y); index >= 0)
            on_chosen(CVX_FilePath(cells_[index].file)); // the cells may change meanwhile
    }

    // Gaining the focus points at the first project, so the keyboard has a place to start from;
    // losing it clears the mark and the name.
    void OnFocus(bool gained) override { Point(gained && !cells_.empty() ? 0 : -1); }
    bool WantsKey(UINT key) const override
    {
        // Return is claimed only while there is a project to open with it.
        return CVX_ControlScrollViewContent::WantsKey(key) || (key == VK_RETURN && pointed_ >= 0);
    }
    bool OnKeyDown(UINT key) override
    {
        if ((key == VK_RETURN || key == VK_SPACE) && pointed_ >= 0) {
            on_chosen(CVX_FilePath(cells_[pointed_].file));
            return true;
        }
        const int step = key == VK_LEFT    ? -1
                         : key == VK_RIGHT ? 1
                         : key == VK_UP    ? -GetColumns()
                         : key == VK_DOWN  ? GetColumns()
                                           : 0;
        if (step == 0 || cells_.empty())
            return false;
        // The clamp stops at both ends: with 3 columns, Up from index 1 gives -2 and lands on 0.
        // With nothing pointed at, Right also leads to 0.
        Point(std::clamp(pointed_ + step, 0, GetCount() - 1));
        // The row is taken with 16 pixels above and below its boxes; row 1 spans 116 to 248. In a
        // view 200 high at position 0, the scroll position becomes 248 - 200 = 48. A row already
        // in full view leaves it unchanged.
        const int top = pitch * (pointed_ / GetColumns()), bottom = top + margin + pitch;
        if (GetScrollView())
            GetScrollView()->UpdateScrollBars(0, std::max(std::min(GetScrollPos().y, top), bottom - GetHeight()));
        return true;
    }

private:
    // The pitch is the box and the gap after it, 100 + 16, so the gaps are as wide as the margin.
    static constexpr int margin = 16, pitch = 116, box = 100;

    struct Cell {
        CVX_FilePath file;
        std::unique_ptr<CVX_OffscreenBitmap> picture; // read when it is first seen; empty when the file has none
    };

    int GetCount() const { return static_cast<int>(cells_.size()); }
    // At least one column even in a very narrow window, as other methods divide by this number.
    int GetColumns() const { return std::max((GetWidth() - margin) / pitch, 1); }

    int HitTest(int x, int y) const // margins and gaps belong to the boxes
    {
        y += GetScrollPos().y;
        // Integer division gives the left margin to column 0, so x from 0 to 131 falls there. The
        // test of the column keeps a point right of the last one from hitting the next row.
        const int column = (x - margin) / pitch, index = column + (y - margin) / pitch * GetColumns();
        return x >= 0 && y >= 0 && column < GetColumns() && index < GetCount() ? index : -1;
    }

    // An index of 0 or more must be valid in cells_. Nothing happens when it stays the same, so
    // moving the mouse within a box does not repaint the grid.
    void Point(int index)
    {
        if (std::exchange(pointed_, index) == index)
            return;
        GetParent().Item(name_label_).SetText(index < 0 ? L"" : cells_[index].file.GetFileName(name_flags_));
        Invalidate();
    }

    // Nobody waits for a picture on a drive that has gone, nor for the next one.
    bool IsAtHand(const CVX_FilePath& file)
    {
        const CancelScope brief(500);
        // Once a file has not answered, the result stays false and further files are not even
        // tried, until SetFiles starts anew.
        return drives_answer_ = drives_answer_ && AwaitFile(file.GetPath());
    }

    void DrawCell(HDC dc, int index, int left, int top)
    {
        Cell& cell = cells_[index];
        if (!cell.picture) {
            // The empty bitmap is put in place before reading, so a file without a usable picture
            // is not read again at each paint.
            cell.picture = std::make_unique<CVX_OffscreenBitmap>();
            CVX_ImagePng image;
            if (IsAtHand(cell.file) && CVX_VornVtelReader().ReadPreview(cell.file, image) &&
                cell.picture->Create(image.width, image.height, 32)) {
                // White lies under the image because its transparent parts are blended over what
                // is there.
                cell.picture->Clear(theme::Gray(255));
                image.AlphaBlendToDC(*cell.picture, 0, 0);
            }
        }
        if (const SIZE size{cell.picture->Width(), cell.picture->Height()}; size.cx > 0) {
            const CVX_Rect fitted = FitImage(size, {box, box});
            SetStretchBltMode(dc, HALFTONE);
            StretchBlt(dc, left, top, fitted.Width(), fitted.Height(), cell.picture->Context(), 0, 0, size.cx, size.cy);
        }
        const bool is_pointed = index == pointed_;
        // The bool counts as 0 or 1: a plain cell gets one grey frame, the pointed one a second
        // frame a pixel further out.
        for (int out = 0; out <= is_pointed; out++) {
            theme::DrawFrame(dc, {left - out, top - out, left + box + out, top + box + out},
                             is_pointed ? theme::Accent : theme::Gray(180));
        }
    }

    const TextId empty_text_;
    const ItemId name_label_;
    const PathFlags name_flags_;
    std::vector<Cell> cells_;
    int pointed_ = -1;
    bool drives_answer_ = true;
};

// ---- Recovered projects ----

class CVX_VornRecoveredDocsUI : public CVX_Dialog {
public:
    CVX_FilePath chosen;

protected:
    using enum dialog::recovered_projects::Item;

    void BindControls() override
    {
        thumbnails_.Attach(Thumbnails, *this);
        scroll_bar_.Attach(ScrollBar, *this);
        view_.SetContent(thumbnails_);
        view_.SetBars(&scroll_bar_);
        thumbnails_.SetScrollView(view_);
        scroll_bar_.SetLineStep(29);
        // The path is copied into `chosen` before the dialog ends, so the caller can still read it
        // afterwards.
        thumbnails_.on_chosen = [this](const CVX_FilePath& file) {
            chosen = file;
            EndModal(IDOK);
        };

        using namespace anchor;
        anchors_.Add(thumbnails_, GrowWidth | GrowHeight);
        anchors_.Add(scroll_bar_, MoveX | GrowHeight);
        anchors_.Add(Item(RemoveAll), MoveY);
        anchors_.Add(Item(IDCANCEL), MoveX | MoveY);
        // The size that the anchors start from; OnSize moves and stretches the controls by the
        // difference to it.
        first_size_ = GetSize();
    }

    void DataToControls() override
    {
        GetAppFolderSet().recovery.ListFolder(files_);
        // Names with a leading dot are left out. Only the first four characters of the extension
        // count, in either case, so longer ones that begin with vtel stay in the list.
        std::erase_if(files_, [](const CVX_FilePath& file) {
            return file.GetFileName().starts_with(L'.') || !EqualsIgnoreCase(file.GetExtension().substr(0, 4), L"vtel");
        });
        std::sort(files_.begin(), files_.end(), CompareFileNamesLess);
        thumbnails_.SetFiles(files_);
        // The new files change the height of the content, so the bars are worked out after
        // SetFiles.
        view_.UpdateScrollBars();
        Item(Hint).Show(!files_.empty());
        Item(RemoveAll).Enable(!files_.empty());
        if (files_.empty())
            Item(IDCANCEL).Focus();
        else
            thumbnails_.Focus();
    }

    void OnSize(int width, int height) override
    {
        // Below the first size the growth counts as 0, so the controls keep their first layout and
        // do not shrink or overlap.
        anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
        view_.UpdateScrollBars();
    }

    // RemoveAll deletes just the files listed after filtering, then closes the dialog by passing
    // on IDCANCEL. IDOK does not reach the base class from here; that result comes from choosing a
    // picture, so `chosen` is then filled.
    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == RemoveAll && notice == Notice::Clicked) {
            const CVX_MessageBox question{.owner = *this, .style = MB_YESNO | MB_ICONWARNING};
            if (ShowMessageBoxById(question, text::RemoveAll, text::DeleteAllRecoveredProjects) != IDYES)
                return true;
            files_.DeleteAll();
            id = IDCANCEL;
        }
        return id == IDCANCEL && CVX_Dialog::OnCommand(id, notice);
    }

private:
    CVX_FilePathList files_;
    ProjectThumbnails thumbnails_{L"WNDCLASS_CONTROLVORNRECOVERY", text::ThereAreNoRecoveredProjects, FileName,
                                  path_no_extension}; // the project had another
    CVX_ControlScrollBar scroll_bar_;
    CVX_ControlScrollView view_;
    ControlAnchors anchors_;
    SIZE first_size_;
};

} // namespace

void ShowRecoveredProjects(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornRecoveredDocsUI dialog;
    if (dialog.DoModal(dialog::recovered_projects::Template, workspace) == IDOK)
        workspace.OpenProjectFile(dialog.chosen, OpenFlag::Recovered);
}

// ---- The welcome screen ----

class CVX_VornWelcomeUI : public CVX_Dialog {
public:
    using enum dialog::welcome::Item;

    // The list is refreshed on a change only while no project is current.
    explicit CVX_VornWelcomeUI(CVX_VornWorkspaceUI& workspace)
        : workspace_(workspace), watch_(workspace, Change::RecentProjects, [this](Changes) {
              if (!workspace_.GetCurrentProject())
                  DataToControls();
          })
    {
    }

    // Fills the grid from the recent list after dropping missing files. If any were dropped, the
    // list is updated, pruned once more and saved, and others are told. Should that notice lead
    // back here through watch_, the inner run notifies again only if pruning changes the count
    // again.
    void DataToControls() override
    {
        CVX_VornRecentEntries& recent = GetPreferences().recent_projects;
        const size_t count = recent.size();
        recent.PruneMissing();
        if (recent.size() != count) {
            recent.Update();
            recent.PruneMissing();
            recent.Save();
            workspace_.Notify(Change::RecentProjects);
        }
        thumbnails_.SetFiles({recent.data(), recent.GetShownCount()});
        // Depends on the whole list and not on the part that is shown.
        Item(ClearRecent).Enable(!recent.empty());
    }

protected:
    void BindControls() override
    {
        logo_place_ = TakePlace(Logo);
        thumbnails_.Attach(Thumbnails, *this);
        thumbnails_.on_chosen = [this](const CVX_FilePath& file) {
            // When the file could not be opened, the list is built again, which drops it if it is
            // missing.
            if (!workspace_.OpenProjectFile(file))
                DataToControls();
        };
    }

    void OnPaint(HDC dc) override
    {
        const CVX_Rect fitted = FitImage(GetPictureSize(picture::Welcome), {logo_place_.Width(), logo_place_.Height()});
        const int left = logo_place_.left + fitted.left, top = logo_place_.top + fitted.top;
        DrawPicture(dc, picture::Welcome, {left, top, left + fitted.Width(), top + fitted.Height()});
        theme::DrawFrame(dc, GetClientRect(), theme::Line);
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (notice != Notice::Clicked)
            return false;
        switch (id) {
        case NewProject: return workspace_.RunCommand(command::NewProject);
        case OpenProject: return workspace_.RunCommand(command::OpenProject);
        case Recovered: ShowRecoveredProjects(workspace_); return true;
        case ClearRecent:
            // The focus moves away first, because an empty list disables the button that was just
            // clicked, and a disabled control cannot take keys.
            Item(NewProject).Focus();
            workspace_.ClearRecentList();
            return true;
        default: return false;
        }
    }

private:
    CVX_VornWorkspaceUI& workspace_;
    CVX_Rect logo_place_;
    ProjectThumbnails thumbnails_{L"WNDCLASS_CONTROLVORNWELCOME", text::ProjectsThatYouOpenOrSave, FileName};
    // The last member, so it is constructed after the thumbnails that its callback fills and
    // destroyed before them.
    ChangeWatch watch_;
};

// ---- What it lies on ----

CVX_VornTransparentBgUI::CVX_VornTransparentBgUI(CVX_VornWorkspaceUI& workspace)
    : workspace_(workspace), welcome_(std::make_unique<CVX_VornWelcomeUI>(workspace))
{
    // This window has to exist first, as the welcome dialog is created as its child.
    CreateChild(dialog::start_view::Template, nullptr, workspace, false);
    welcome_->CreateChild(dialog::welcome::Template, nullptr, *this, true);
}

// Defined here, where CVX_VornWelcomeUI is a complete type, as unique_ptr needs that to delete it.
CVX_VornTransparentBgUI::~CVX_VornTransparentBgUI() = default;

void CVX_VornTransparentBgUI::BindControls()
{
    picture_.Attach(dialog::start_view::Picture, *this);
}

// Hides itself first, so that the still shows the workspace without this window on it. Hiding can
// take away the focus, so it is noted before and given back only if it was inside; the window
// reappears without being activated. If it was hidden before, it stays hidden.
void CVX_VornTransparentBgUI::TakeStill()
{
    CVX_Window focus = GetFocused();
    const bool was_shown = IsVisible();
    Show(false);
    const SIZE size = workspace_.GetSize();
    if (CVX_OffscreenBitmap still; still.Create(size.cx, size.cy, 24)) {
        workspace_.DrawInto(still.Context());
        picture_.SetBitmapDimmed(still.Bitmap());
    }
    if (!was_shown)
        return;
    ShowInactive();
    if (focus.IsIn(*this))
        focus.Focus();
}

void CVX_VornTransparentBgUI::Enter()
{
    picture_.SetBackgroundColor(CVX_VornColor::FromColorRef(theme::Gray(6))); // until there is a still
    // The recent list is refreshed on each entry, since changes are ignored while a project is
    // current.
    welcome_->DataToControls();
    workspace_.EmbedChild(*this);
    BringToTop();
    welcome_->Item(CVX_VornWelcomeUI::NewProject).Focus();
}

void CVX_VornTransparentBgUI::Leave()
{
    Unembed();
    picture_.ClearImage();
}

void CVX_VornTransparentBgUI::OnSize(int width, int height)
{
    picture_.SetRect({0, 0, width, height});
    const auto [own_width, own_height] = welcome_->GetSize();
    // Centres the welcome dialog: 600 wide in 1000 gives 200 on the left. If the space is too
    // small the position stays at 0, so its upper left corner remains in view.
    welcome_->SetPosition(std::max((width - own_width) / 2, 0), std::max((height - own_height) / 2, 0));
}
