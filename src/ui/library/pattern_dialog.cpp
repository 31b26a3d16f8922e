/*
 * Fills the selection with a picture pattern, chosen in a dialog from the library or an image
 * file, or taken straight from a library entry. Either way the pattern is loaded first, and
 * ApplyPattern then gives it to both the selection and the default style. The dialog works in an
 * EditScope its caller has opened, while FillSelectionWithPattern opens one itself and records the
 * undo items.
 */
#include "document/objects/undo_recorder.h"
#include "document/style/default_style.h"
#include "imaging/image.h"
#include "resources/dialogs/library.h"
#include "resources/strings/general.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/library/browsers.h"
#include "ui/library/entry_view.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/workspace/file_choices.h"
#include "ui/workspace/unreadable_file.h"

namespace {

// Nothing after Cancel, and when it can't be read, which the user is told. Meanwhile the library may be read anew: the
// path is no entry's.
std::optional<CVX_VornPatternFill> LoadPattern(CVX_FilePath picture, CVX_Window owner)
{
    CVX_VornPatternFill pattern;
    bool is_read = false;
    // The worker writes to both locals by reference, and they are read only after RunWorker has
    // returned true.
    if (!RunWorker({.parent = owner, .can_cancel = true}, [&] { is_read = pattern.SetFromFile(picture); }))
        return std::nullopt;
    if (!is_read)
        ShowUnreadableFile(owner, picture);
    return is_read ? std::optional(pattern) : std::nullopt;
}

std::optional<CVX_VornPatternFill> LoadPattern(const CVX_VornFileEntry& entry, CVX_Window owner)
{
    // A picture file takes the path of any chosen file, with a worker and Cancel. Other kinds get
    // their picture from the entry itself, on the calling thread.
    if (entry.kind == EntryKind::PatternImage)
        return LoadPattern(entry.file, owner);
    CVX_VornPatternFill pattern;
    if (CVX_Image picture; !entry.GetImage(picture) || !pattern.SetFromPicture(picture)) {
        ShowUnreadableFile(owner, entry.file);
        return std::nullopt;
    }
    // SetFromPicture is given only the picture, so where it came from has to be noted here.
    pattern.source = PatternSource::Package;
    pattern.source_file = entry.file;
    return pattern;
}

// The pattern and the fill type are separate settings, and both have to be set for the selection
// as well as for the default style.
void ApplyPattern(EditScope& edit, const CVX_VornPatternFill& pattern)
{
    edit.Selection().SetPatternFill(&pattern);
    edit.Selection().SetFillType(FillType::Pattern);
    GetDefaultStyle().SetPatternFill(&pattern);
    GetDefaultStyle().fill_type = FillType::Pattern;
}

// pattern_ is empty until the selection or the user supplies one, and OK is disabled for as long.
// The tile width is edited in tile_width_ and reaches the pattern only in Apply.
class CVX_VornMyPatternsDialog : public CheckedDialog {
public:
    CVX_VornMyPatternsDialog(CVX_VornWorkspaceUI& workspace, EditScope& edit)
        : CheckedDialog(workspace, dialog::pattern_fill::Template), edit_(edit),
          view_(workspace, GetContentLibrary()->patterns, EntryView::Purpose::Choose)
    {
    }

private:
    using enum dialog::pattern_fill::Item;

    void BindControls() override
    {
        view_.Create(*this, TakePlace(View));
        view_.GetGrid().on_selection = [this] { Take(LoadPattern(*view_.GetGrid().GetSelected().front(), *this)); };
        view_.GetGrid().on_activate = [this] { OnCommand(IDOK, Notice::Clicked); };
        picture_.Attach(Picture, *this);
        Button(ChooseImage, [this] { OnChooseImage(); });
        Inches(TileWidth, tile_width_, 0.01, 100);

        anchors_.Add(view_, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({Picture, ChooseImage, WidthLabel, TileWidth}, anchor::MoveX);
        Anchor({IDOK, IDCANCEL}, anchor::MoveX | anchor::MoveY);
    }

    void InitControls() override
    {
        view_.ShowDefaultFolder();
        // The dialog starts with the selection's pattern if all of it agrees on one. It is copied,
        // since Apply changes the tile size in pattern_.
        const CVX_VornPatternFill* common = nullptr;
        if (edit_.Selection().GetCommonPatternFill(common) == Agreement::Same && common)
            pattern_ = *common;
        ShowPattern();
    }

    void OnChooseImage()
    {
        CVX_FileDialogParams params;
        SetImageFilters(params);
        if (const auto chosen = ChooseFilesToOpen(params, *this)) {
            Take(LoadPattern(chosen->paths.front(), *this));
            Item(IDOK).Focus();
        }
    }

    void Take(std::optional<CVX_VornPatternFill> pattern)
    {
        // After Cancel or a failed read the pattern chosen before stays in place, along with its
        // swatch and tile width.
        if (!pattern)
            return;
        pattern_ = std::move(pattern);
        ShowPattern();
    }

    void ShowPattern()
    {
        picture_.SetBackgroundColor(CVX_VornColor::FromColorRef(pattern_ ? 0xFFFFFF : theme::Field));
        // A pattern without a readable swatch shows no picture, but it can still be applied.
        if (CVX_Image image; pattern_ && pattern_->LoadSwatch(image))
            picture_.SetImage(image);
        else
            picture_.ClearImage();
        if (pattern_)
            tile_width_ = pattern_->tile_width;
        ShowSetting(TileWidth);
        EnableItems({WidthLabel, TileWidth, IDOK}, pattern_.has_value());
    }

    bool Apply() override
    {
        if (!pattern_)
            return false;
        // The height follows the width in proportion: a tile of 2 by 3 set to a width of 4 becomes
        // 4 by 6. The height comes first because it needs the old width. A width of 0 gives no
        // proportion, so the height is then left alone.
        if (pattern_->tile_width > 0)
            pattern_->tile_height *= tile_width_ / pattern_->tile_width;
        pattern_->tile_width = tile_width_;
        ApplyPattern(edit_, *pattern_);
        return true;
    }

    EditScope& edit_;
    EntryView view_;
    CVX_ControlImage picture_;
    std::optional<CVX_VornPatternFill> pattern_;
    double tile_width_ = 1;
};

} // namespace

bool ChoosePatternFill(CVX_VornWorkspaceUI& workspace, EditScope& edit)
{
    // A scope that didn't open gives false without showing the dialog.
    return edit && CVX_VornMyPatternsDialog(workspace, edit).Run() == IDOK;
}

void FillSelectionWithPattern(CVX_VornWorkspaceUI& workspace, const CVX_VornFileEntry& entry)
{
    if (!workspace.GetCurrentPage())
        return;
    // Loaded before the EditScope is opened, so that Cancel or an unreadable file ends the command
    // before any edit begins. No dialog of its own is open here, so the active window owns the
    // messages.
    const std::optional<CVX_VornPatternFill> pattern = LoadPattern(entry, CVX_Window::GetActive());
    if (!pattern)
        return;
    workspace.NotifyTools();
    if (EditScope edit{workspace, text::Fill, Record::Items}) {
        // The undo items have to be recorded while the selection still has its old fill.
        edit.Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), CVX_UndoRecorder::Property::Fill);
        ApplyPattern(edit, *pattern);
    }
    workspace.RefreshPropertySections();
}
