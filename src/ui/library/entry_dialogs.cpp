/*
 * Dialogs about library entries: details with instructions and extra designs, editing of tags, and
 * making a folder or a shortcut to one. The functions at the end each run one of them modally. The
 * details and tags dialogs work on the first of the watched entries, which must exist when they
 * are built but is looked up and tested again later, as it may vanish while they are open. Tags
 * are edited in a private copy and reach the entry on OK; a new folder is created by its dialog
 * and then added to the library's manager.
 */
#include "ui/library/entry_dialogs.h"

#include "formats/native/scratch_folder.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "library/categories.h"
#include "library/file_entries.h"
#include "library/package_entries.h"
#include "resources/dialogs/library.h"
#include "resources/strings/library.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/library/entry_grid.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/controls/web_browser.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/shortcut_warning.h"
#include "ui/workspace/unreadable_file.h"

namespace {

constexpr uint32_t White = 0xFFFFFF;

// ---- Details ----

class InstructionsDialog : public DesignDialog {
public:
    InstructionsDialog(CVX_VornWorkspaceUI& workspace, CVX_FilePath page)
        : DesignDialog(workspace, dialog::instructions::Template), page_(std::move(page))
    {
    }

private:
    using enum dialog::instructions::Item;

    void BindControls() override
    {
        browser_.Attach(Browser, *this);
        browser_.SetHandleEvents(true);
        browser_.NavigateToFile(page_);
        Anchor({Browser}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({IDCANCEL}, anchor::MoveX | anchor::MoveY);
    }

    const CVX_FilePath page_;
    CVX_WebBrowserControl browser_;
};

// The further designs of a package
class ExtraItemGrid : public PictureGrid {
public:
    explicit ExtraItemGrid(CVX_VornWorkspaceUI& workspace)
        : PictureGrid(EntryGrid::thumbnail_size, true), workspace_(workspace)
    {
    }

    // Copies the items, so the grid doesn't depend on the entry's own list afterwards.
    void SetItems(const CVX_VornFileEntryVorn& entry)
    {
        for (const CVX_VornDigiFile_TagContents* item : entry.GetExtraItems())
            items_.push_back(*item);
        Reset(static_cast<int>(items_.size()));
    }

private:
    Drawing GetSlowDrawing(int index) override
    {
        // The closure owns copies of the preview and the size, so it can run after this call
        // without touching the grid. It returns null when the preview can't be loaded or the
        // surface can't be created.
        return [packed = items_[index].preview, size = picture_size_]() -> Picture {
            auto picture = std::make_unique<CVX_GraphicsContext>();
            CVX_Image preview;
            if (!packed.LoadPicture(preview) || !picture->Create(size, size, SurfaceKind::Window))
                return nullptr;
            picture->FillAll(White);
            DrawFittedPicture(preview, *picture, {0, 0, size, size}, false);
            return picture;
        };
    }

    std::wstring GetCellCaption(int index) const override { return items_[index].name.ToStdString(); }

    void OnLButtonDblClk(int x, int y, UINT) override
    {
        // A double-click beside the cells, or without a current page to receive the design, does
        // nothing.
        const int index = FindCell(x, y);
        if (index < 0 || !workspace_.GetCurrentPage())
            return;
        if (const ObjectPtr design = items_[index].LoadDesign())
            workspace_.AddCopy(*design, AddFlag::InView);
        else
            ShowUnreadableFile(GetParent(), items_[index].design.file);
    }

    CVX_VornWorkspaceUI& workspace_;
    std::vector<CVX_VornDigiFile_TagContents> items_;
};

// Uses one of two templates, depending on whether the entry has extra contents. The item ids are
// taken from the larger one for both, so controls that the templates share must have the same ids
// in each.
class DetailsDialog : public DesignDialog {
public:
    DetailsDialog(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries)
        : DesignDialog(workspace, entries.First()->HasExtraContents() ? dialog::entry_details_with_extras::Template
                                                                      : dialog::entry_details::Template),
          entries_(entries), extra_items_(workspace)
    {
    }

private:
    using enum dialog::entry_details_with_extras::Item;

    void BindControls() override
    {
        CVX_VornFileEntry& entry = *entries_.First();
        preview_.Attach(Image, *this);
        Button(Instructions, [this] { ShowInstructions(); });
        EnableItems({Instructions}, entry.HasInstructions());
        // The same test that chose the template guards the cast: only an entry with extra contents
        // is treated as a package here, and only then do the grid and its scroll bar exist.
        if (entry.HasExtraContents()) {
            extra_items_.Attach(ExtraItems, ScrollBar, *this);
            extra_items_.SetItems(static_cast<CVX_VornFileEntryVorn&>(entry));
            Anchor({ExtraItems}, anchor::GrowWidth | anchor::GrowHeight);
            Anchor({ScrollBar}, anchor::MoveX | anchor::GrowHeight);
        }
        Anchor({Title, Artist}, anchor::GrowWidth);
        // Without a grid the description takes up the extra height; with one, the grid does, and
        // the description grows in width alone.
        anchors_.Add(Item(Description), anchor::GrowWidth | FlagIf(!entry.HasExtraContents(), anchor::GrowHeight));
        Anchor({Instructions}, anchor::MoveY);
        Anchor({IDCANCEL}, anchor::MoveX | anchor::MoveY);
    }

    void InitControls() override
    {
        CVX_VornFileEntry& entry = *entries_.First();
        CVX_VornFileEntrySvg drawing; // its artist and description are in the file alone
        // The metadata is read only for an SVG entry whose file could be set. If any of the three
        // steps fails, artist and description come from the entry.
        const bool is_drawing = entry.kind == EntryKind::Svg && drawing.SetFile(entry.file) && drawing.LoadMetadata();
        Item(Title).SetText(GetCaption(entry));
        Item(Artist).SetText((is_drawing ? drawing : entry).artist);
        Item(Description).SetText((is_drawing ? drawing : entry).description);

        const SIZE size = preview_.GetSize();
        CVX_GraphicsContext picture;
        picture.Create(size.cx, size.cy, SurfaceKind::Picture);
        // The preview is drawn onto white, so parts that it leaves uncovered don't keep undefined
        // pixels.
        picture.FillAll(White);
        entry.DrawPreview(picture, {0, 0, size.cx, size.cy});
        entry.UnloadContent();
        if (const std::unique_ptr<CVX_Image> image = picture.CreateImage())
            preview_.SetImage(*image);
        FocusItem(IDCANCEL);
    }

    void ShowInstructions()
    {
        // The entry may have left the library since the dialog was opened.
        const CVX_VornFileEntry* entry = entries_.First();
        if (!entry)
            return;
        // Must outlive the instructions dialog, whose page lies in this folder. Run is modal, so
        // the folder stays in scope until that dialog is closed.
        const ScratchFolder folder;
        CVX_FilePathList pages;
        if (entry->ExportInstructions(folder.path)) {
            pages = ListFilesOfKind(folder.path, L"html");
            std::ranges::copy(ListFilesOfKind(folder.path, L"htm"), std::back_inserter(pages));
        }
        // Reached both when the export fails and when it yields no HTML page.
        if (pages.empty())
            return ShowUnreadableFile(*this, entry->file);
        // Prefers a page named index, whichever of the two extensions it has: from a.html and
        // index.htm, the second is shown. Without one, the first page found is taken, and html
        // files come before htm files.
        const auto index =
            std::ranges::find(pages, L"index", [](auto& page) { return page.GetFileName(path_no_extension); });
        InstructionsDialog(workspace_, index == pages.end() ? pages.front() : *index).Run(*this);
    }

    const WatchedEntries& entries_;
    CVX_ControlImage preview_;
    ExtraItemGrid extra_items_;
};

// ---- Tags ----

class TagsDialog : public DesignDialog {
public:
    // Starts with the tags that the library holds, then lets an SVG file's own metadata load over
    // them. If that can't be read, or the entry is of another kind, the library's tags remain and
    // is_in_file_ is false.
    TagsDialog(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries)
        : DesignDialog(workspace, dialog::tags::Template), entries_(entries)
    {
        const CVX_VornFileEntry& entry = *entries.First();
        drawing_.SetFile(entry.file);
        CopyTags(entry, drawing_);
        is_in_file_ = entry.kind == EntryKind::Svg && drawing_.LoadMetadata();
        keywords_ = drawing_.GetKeywordsText();
        category_ = first_category_ = FindContentCategory(drawing_.category);
    }

private:
    using enum dialog::tags::Item;

    static void CopyTags(const CVX_VornFileEntry& from, CVX_VornFileEntry& to)
    {
        to.title = from.title;
        to.artist = from.artist;
        to.category = from.category;
        to.keywords = from.keywords;
    }

    void BindControls() override
    {
        Text(Title, drawing_.title);
        Text(Artist, drawing_.artist);
        // Bound without any strings, because FillCategoryList adds them below.
        Choice(Category, category_, {});
        Text(Keywords, keywords_);
        FillCategoryList(*this, Category);
        // The artist can be edited only where it can be written back to the file.
        Item(Artist).SetReadOnly(!is_in_file_);
    }

    // Validates the title, then writes the tags to the file, if they belong there, and to the
    // library. Returning false reports a failure and leaves the typed values in place.
    bool Apply() override
    {
        CVX_VornFileEntry* entry = entries_.First();
        // With the entry gone there is nothing left to save, so OK succeeds.
        if (!entry)
            return true;
        drawing_.title = TrimWhitespace(drawing_.title.c_str());
        if (drawing_.title.empty()) {
            ShowErrorMessageById(*this, text::InvalidInput, text::AllItemsMustHaveATitle);
            FocusItem(Title);
            return false;
        }
        // Compares positions, not texts. A file's category that isn't in the list survives as long
        // as the user doesn't choose another; choosing position 0 clears it.
        if (category_ != first_category_) // one that the list lacks stays
            drawing_.category = category_ > 0 ? GetContentCategories()[category_] : L"";
        drawing_.SetKeywordsText(keywords_);

        // The former tags are kept because StoreTags reads from the entry itself, which therefore
        // has to be changed before it is known whether storing works. On failure they are put back
        // below.
        CVX_VornFileEntry before;
        CopyTags(*entry, before);
        CopyTags(drawing_, *entry);
        // The file is written first, and the library's tags are stored only if that succeeded or
        // wasn't needed.
        if ((!is_in_file_ || drawing_.SaveMetadata(entry->file)) && entries_.manager.StoreTags(*entry)) {
            entry->stamp = is_in_file_ ? drawing_.stamp : entry->stamp;
            return true;
        }
        CopyTags(before, *entry);
        ShowErrorMessageById(*this, text::Error, text::TheTagsOfCouldNotBe, entry->name);
        return false;
    }

    const WatchedEntries& entries_;
    CVX_VornFileEntrySvg drawing_; // holds the tags of any kind of entry until OK
    bool is_in_file_ = false;      // not in packages and packed drawings
    std::wstring keywords_;
    int category_ = 0, first_category_ = 0;
};

// ---- New folders ----

class CVX_VornAddFolderDialog : public DesignDialog {
public:
    CVX_VornAddFolderDialog(CVX_VornWorkspaceUI& workspace, const CVX_FilePath& parent)
        : DesignDialog(workspace, dialog::add_folder::Template), parent_(parent)
    {
    }

    // To be used only after the dialog has ended with OK: Apply fills it in before the name is
    // accepted, so a cancelled dialog can leave a path behind.
    CVX_FilePath made;

private:
    using enum dialog::add_folder::Item;

    void BindControls() override
    {
        Text(Name, name_);
        Check(Shortcut, is_shortcut_, [this] {
            EnableItems({Target, Choose}, is_shortcut_);
            if (is_shortcut_)
                ShowShortcutWarning(*this);
        });
        Button(Choose, [this] { ChooseTarget(); });
        // Matches the unticked check box at the start; its handler switches both controls from
        // then on.
        EnableItems({Target, Choose}, false);
    }

    bool ChooseTarget()
    {
        const std::optional<CVX_FilePath> chosen = ChooseFolder({}, *this);
        if (!chosen)
            return false;
        // The name follows the target until the user types another. After choosing Roses and then
        // Lilies it becomes Lilies, but a typed Mine is kept. The comparison needs the old target,
        // so it comes before the assignment.
        if (name_.empty() || name_ == target_.GetFileName())
            name_ = chosen->GetFileName();
        target_ = *chosen;
        Item(Target).SetText(target_.GetPath());
        ShowSetting(Name);
        return true;
    }

    bool Apply() override
    {
        // A shortcut without a target asks for one now; cancelling that choice leaves this dialog
        // unfinished.
        if (is_shortcut_ && target_.IsEmpty() && !ChooseTarget())
            return false;
        // The tests below run from left to right, so a path is put into made only for a name that
        // isn't empty and has neither a leading dot nor a slash. A name is also refused if it is
        // taken by a shortcut: Roses fails when Roses.lnk exists.
        const std::wstring name = TrimWhitespace(name_.c_str());
        // Names that begin with a dot are hidden from the library too.
        if (name.empty() || name.starts_with(L'.') || name.find(L'/') != name.npos ||
            !made.CombineFolder(name, parent_) || made.Exists() ||
            CVX_FilePath(made.GetPath() + L".lnk").IsShortcut()) {
            ShowErrorMessageById(*this, text::InvalidInput, text::PleaseEnterAValidName);
            FocusItem(Name);
            return false;
        }
        if (is_shortcut_ ? target_.CreateShortcut(made) : made.CreateFolder())
            return true;
        ShowErrorMessageById(*this, text::Error, text::TheFolderCouldNotBeCreated, name);
        return false;
    }

    const CVX_FilePath parent_;
    std::wstring name_;
    bool is_shortcut_ = false;
    CVX_FilePath target_;
};

} // namespace

// Adds the categories in the order of GetContentCategories. The tags dialog uses the chosen
// position as an index into that same list, so the order must not be changed here, for instance by
// sorting.
void FillCategoryList(const CVX_Dialog& dialog, ItemId id)
{
    CVX_ControlDropList list;
    list.Attach(id, dialog);
    for (const std::wstring_view category : GetContentCategories())
        list.AddString(category);
}

void ShowEntryDetails(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, CVX_Window owner)
{
    DetailsDialog(workspace, entries).Run(owner);
}

bool EditEntryTags(CVX_VornWorkspaceUI& workspace, const WatchedEntries& entries, CVX_Window owner)
{
    return TagsDialog(workspace, entries).Run(owner) == IDOK;
}

CVX_VornFileEntry* AskForNewFolder(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager,
                                   const CVX_FilePath& parent, CVX_Window owner)
{
    CVX_VornAddFolderDialog dialog(workspace, parent);
    // Null after a cancel; otherwise whatever AddFolder returns for the folder or shortcut that
    // the dialog has already made on disk.
    return dialog.Run(owner) == IDOK ? manager.AddFolder(dialog.made) : nullptr;
}
