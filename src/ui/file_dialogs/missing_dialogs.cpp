#include "ui/file_dialogs/missing_dialogs.h"

#include "document/pictures/picture_files.h"
#include "imaging/image.h"
#include "resources/dialogs/projects.h"
#include "resources/strings/bars.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/workspace/file_choices.h"
#include "ui/workspace/font_samples.h"
#include "ui/workspace/unreadable_file.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {

// The text with the name, above something that grows with the window.
class MissingDialog : public CVX_Dialog {
protected:
    MissingDialog(TextId text_id, std::wstring name) : name_(std::move(name)), text_id_(text_id) {}

    // Belongs in BindControls, after the growing control is attached, because the size the window
    // has at this moment becomes the base from which OnSize measures.
    void SetUp(const CVX_Control& growing, std::initializer_list<ItemId> below)
    {
        using namespace anchor;
        // The id comes from the image template but serves the font dialog too, so the label must
        // have the same id in both templates.
        CVX_Window label = Item(dialog::missing_image::Message);
        label.SetText(Format(ProgramText(text_id_), name_));
        anchors_.Add(label, GrowWidth);
        anchors_.Add(growing, GrowWidth | GrowHeight);
        for (const ItemId item : below)
            anchors_.Add(Item(item), MoveY);
        for (const ItemId button : {IDOK, IDCANCEL})
            anchors_.Add(Item(button), MoveX | MoveY);
        first_size_ = GetSize();
    }

    void OnSize(int width, int height) override
    {
        // The anchors get the growth since SetUp, not the size itself. A window that was 400 wide
        // gives 50 at 450 and 0 at 380, so the controls are never squeezed below their first
        // layout.
        anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
    }

    const std::wstring name_;

private:
    const TextId text_id_;
    ControlAnchors anchors_;
    SIZE first_size_;
};

// Lets the user pick another picture file and shows it before it is accepted. The result is the
// path of the file, not the image that was read for display.
class CVX_VornImageMissingDialog : public MissingDialog {
public:
    explicit CVX_VornImageMissingDialog(const std::wstring& name) : MissingDialog(text::TheImageCouldNotBeFound, name)
    {
    }

    const CVX_FilePath& GetReplacement() const { return replacement_; }

protected:
    using enum dialog::missing_image::Item;

    void BindControls() override
    {
        picture_.Attach(Picture, *this);
        picture_.SetBackgroundColor(CVX_VornColor::FromColorRef(theme::Field));
        picture_.ClearImage();
        SetUp(picture_, {Browse, Path});
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Browse && notice == Notice::Clicked)
            ChoosePicture();
        return CVX_Dialog::OnCommand(id, notice);
    }
    // There is nothing to hand over until ChoosePicture has stored a file.
    bool ControlsToData() override { return !replacement_.IsEmpty(); }

private:
    // Each early return comes before anything is stored, so a cancelled or unreadable second
    // choice leaves the first one and its picture in place.
    void ChoosePicture()
    {
        // The missing name may hold a whole path; only its last part is offered, which helps when
        // the file has just moved to another folder.
        CVX_FileDialogParams params{.name = CVX_FilePath(name_).GetFileName()};
        SetImageFilters(params);
        const std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, *this);
        if (!chosen)
            return;
        const CVX_FilePath& file = chosen->paths.front();
        constexpr int largest = 800;
        CVX_Image image;
        // The worker writes into image by reference, so image is looked at only after RunWorker
        // has reported that it finished.
        if (!RunWorker({.parent = *this, .can_cancel = true},
                       [&] { PictureFiles::ImportPictureFile(file, image, largest); }))
            return;
        if (image.IsEmpty())
            return ShowUnreadableFile(*this, file);
        // One side over the limit is enough: 1600 by 600 is resized as well. This touches only the
        // image on display, never the file.
        if (image.width > largest || image.height > largest)
            image.Resize(largest, largest, true);
        picture_.SetImage(image);
        replacement_ = file;
        Item(Path).SetText(file.GetPath());
        Item(IDOK).Enable(true);
        Item(IDOK).Focus();
    }

    CVX_ControlImage picture_;
    CVX_FilePath replacement_;
};

// Lists the fonts with a sample of each. A row number is also the index into samples_, and drawing
// and choosing both depend on that.
class CVX_VornFontMissingDialog : public MissingDialog {
public:
    CVX_VornFontMissingDialog(const CVX_FontList& fonts, const std::wstring& name)
        : MissingDialog(text::TheFontIsNotInstalled, name)
    {
        // InitControls takes its rows from the samples, so they have to be prepared before the
        // dialog runs.
        samples_.Prepare(fonts);
    }

    const CVX_VornFont* GetFont() const { return samples_.GetFont(chosen_); }

protected:
    using enum dialog::missing_font::Item;

    void BindControls() override
    {
        list_.Attach(List, *this);
        SetUp(list_, {});
    }

    void InitControls() override
    {
        // The width of a scroll bar is kept free, so that the columns still fit when one appears.
        // A room of 500 is split into 300 and 200.
        const int room = list_.GetWidth() - theme::ScrollBarWidth;
        list_.AddColumnById(text::Name, room * 3 / 5);
        list_.AddColumnById(text::Sample, room * 2 / 5);
        // The standard font is marked at the start; if the list doesn't have it, the first row is.
        int first = 0;
        for (int index = 0; index < samples_.GetCount(); index++) {
            const std::wstring name = samples_.GetFont(index)->GetFaceName().ToStdString();
            list_.InsertItem({.index = index, .text = name});
            if (name == CVX_VornFont::StandardName)
                first = index;
        }
        list_.SelectItem(first);
        list_.ScrollToTop(first);
    }

    bool OnDrawItem(ItemId, const DrawnItem& item) override
    {
        samples_.Draw(item.row, item, theme::Field);
        return true;
    }

    void OnRowDoubleClicked(ItemId, int) override { OnCommand(IDOK, Notice::Clicked); }

    // Stores the row before testing it, because GetFont looks up chosen_. A choice that leads to
    // no font is turned down.
    bool ControlsToData() override
    {
        chosen_ = list_.GetSelectedIndex();
        return GetFont() != nullptr;
    }

private:
    CVX_VornFontSampleList samples_;
    CVX_ControlListView list_;
    int chosen_ = -1;
};

} // namespace

std::optional<CVX_FilePath> AskForMissingImage(CVX_VornWorkspaceUI& workspace, const std::wstring& name)
{
    CVX_VornImageMissingDialog dialog(name);
    if (dialog.DoModal(dialog::missing_image::Template, workspace) != IDOK)
        return std::nullopt;
    return dialog.GetReplacement();
}

std::optional<CVX_VornFont> AskForMissingFont(CVX_VornWorkspaceUI& workspace, const std::wstring& name)
{
    CVX_VornFontMissingDialog dialog(workspace.GetFontLibrary().GetList(FontView::All), name);
    if (dialog.DoModal(dialog::missing_font::Template, workspace) != IDOK)
        return std::nullopt;
    // Relies on ControlsToData having refused a choice without a font. The font is copied into the
    // result, since the dialog with its samples ends here.
    return *dialog.GetFont();
}
