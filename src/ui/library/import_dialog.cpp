/*
 * Imports drawings or pictures into a folder of the library through a dialog where titles,
 * keywords, artist and category can be set. Files that are passed in, dropped or chosen go through
 * Add: Collect looks into folders, a worker reads the files in batches into data_, and Check turns
 * away those of the wrong kind. Rows follow the order of the items in data_, so a row number is
 * also an item number. On OK, Apply checks the titles, makes them unique and exports on a worker;
 * written items leave the list, and the dialog stays open while others remain.
 */
#include "foundation/file_types.h"
#include "imaging/image.h"
#include "library/categories.h"
#include "library/publishing/publish_data.h"
#include "platform/system/text.h"
#include "resources/dialogs/library.h"
#include "resources/strings/library.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/library/entry_dialogs.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"
#include "ui/workspace/file_choices.h"

namespace {

// Shapes and patterns differ only in the files that they take.
class ImportDialog : public DesignDialog {
public:
    ImportDialog(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, const CVX_FilePath& folder,
                 const CVX_FilePathList& files)
        : DesignDialog(workspace, dialog::import_shapes::Template), manager_(manager), folder_(folder),
          waiting_files_(files), takes_patterns_(manager.GetKind() == LibraryKind::Patterns)
    {
    }

    // Stays true once a file has been written, even if the user cancels after a later round fails.
    bool has_written = false;

private:
    using enum dialog::import_shapes::Item;

    void BindControls() override
    {
        SetTextById(takes_patterns_ ? text::ImportPatterns : text::ImportShapes);
        list_.Attach(List, *this);
        list_.AddColumn({}, list_.GetWidth() - theme::ScrollBarWidth);
        list_.delete_key_event.AddHandler([this](long) { RemoveSelected(); });
        picture_.Attach(Picture, *this);
        Button(AddFiles, [this] { OnAddFiles(); });
        Button(Remove, [this] { RemoveSelected(); });
        Text(Title, title_, [this] { StoreTitle(); });
        Text(Keywords, keywords_, [this] { StoreKeywords(); });
        Text(Artist, artist_);
        Choice(Category, category_, {});
        FillCategoryList(*this, Category);
        // Check and GiveFreeTitles cut titles to the same length, so the field can take whatever
        // they produce.
        Item(Title).SetTextLimit(longest_publish_title);

        // Whatever starts at or beyond the right edge of the list moves with the dialog's right
        // side. OK and Cancel are left out because they get an anchor in both directions below.
        const int middle = list_.GetRectInParent().right;
        for (const CVX_Window& item : GetChildren()) {
            const ItemId id = item.GetItemId();
            if (id != IDOK && id != IDCANCEL && item.GetLeft() >= middle)
                anchors_.Add(item, anchor::MoveX);
        }
        Anchor({List}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({Note, AddFiles, Remove}, anchor::MoveY);
        Anchor({IDOK, IDCANCEL}, anchor::MoveX | anchor::MoveY);
    }

    void InitControls() override
    {
        // Brings the dialog into its empty state first: the note is visible and OK is disabled
        // until files have been read.
        FillList(0);
        files_timer_.Once(1); // once the dialog is there to own a message
    }

    void OnDropFile(const CVX_FilePath& file, int, int) override
    {
        // Files arrive here one by one. The timer lets those of one drop gather, so that they can
        // share one progress dialog and one message.
        waiting_files_.Add(file);
        files_timer_.Once(1);
    }

    // ---- The list ----

    void OnAddFiles()
    {
        CVX_FileDialogParams params{.several_files = true};
        if (takes_patterns_)
            SetImageFilters(params);
        else
            params.filters.AddFilter(ProgramText(text::DrawingsSvgEpsMtc), {L"*.svg", L"*.eps", L"*.mtc"});
        if (const auto chosen = ChooseFilesToOpen(params, *this))
            Add(chosen->paths);
    }

    // Of a folder, all that it holds and the library takes
    void Collect(const CVX_FilePath& path, bool is_chosen, CVX_FilePathList& files) const
    {
        const bool fits =
            takes_patterns_ ? GetFileType(path).kind == FileKind::Picture : path.HasExtension({L"svg", L"eps", L"mtc"});
        if (!path.IsFolder()) {
            // A file that the user named goes on even if its type is wrong, so that Check can
            // refuse it by name. A text file inside a chosen folder is just left out.
            if (is_chosen || fits)
                files.Add(path);
            return;
        }
        CVX_FilePathList inside;
        if (path.IsShortcut() || !path.ListFolder(inside)) // which may lead in circles
            return;
        // Makes the order of the rows independent of the order in which the file system lists the
        // folder.
        std::ranges::sort(inside, CompareFileNamesLess);
        for (const CVX_FilePath& entry : inside)
            Collect(entry, false, files);
    }

    void Add(const std::vector<CVX_FilePath>& chosen)
    {
        CVX_FilePathList files;
        for (const CVX_FilePath& path : chosen)
            Collect(path, true, files);
        // Also the way out when the dialog starts without files, as InitControls sets the timer in
        // any case.
        if (files.empty())
            return;
        std::vector<std::wstring> refused;
        CVX_VornPublishProgressDialogBase progress;
        progress.cancel_allowed = true;
        // The worker fills data_ and refused, so the list and the message have to wait until Run
        // is over.
        progress.Run(*this, [&] { Read(files, progress, refused); });
        // New items stand at the end, so the last of them gets selected.
        FillList(static_cast<int>(data_.GetItems().size()) - 1);
        if (!refused.empty())
            ShowErrorMessageById(*this, text::Error, text::TheseFilesCouldNotBeImported, ListNames(refused));
    }

    // On the worker
    void Read(const CVX_FilePathList& files, CVX_VornPublishProgress& progress, std::vector<std::wstring>& refused)
    {
        progress.SetRange(0, static_cast<int>(files.size()));
        // 70 files go in batches of 32, 32 and 6. Cancelling takes effect between batches, and
        // what has been read until then stays in the list.
        for (size_t first = 0; first < files.size() && !progress.cancelled; first += at_once) {
            progress.SetText(files[first].GetFileName());
            const std::span some(files.data() + first, std::min(at_once, files.size() - first));
            const std::vector<CVX_VornPublishItem*> items = data_.AddItemsFromFiles(some);
            // The items match the files by position; a null item stands for a file that gave none.
            for (size_t i = 0; i < some.size(); ++i)
                Check(some[i], items[i], refused);
            progress.Advance(static_cast<int>(some.size()));
        }
    }

    void Check(const CVX_FilePath& file, CVX_VornPublishItem* item, std::vector<std::wstring>& refused)
    {
        // A file can be read and still be the wrong kind, such as a picture among shapes. Its item
        // is already in data_ then and has to be taken out again.
        if (item && item->source_type == (takes_patterns_ ? PublishSource::Image : PublishSource::Drawing)) {
            item->info.title = file.GetFileName(path_no_extension).substr(0, longest_publish_title);
            return;
        }
        if (item)
            data_.RemoveItems({item});
        refused.push_back(file.GetFileName());
    }

    void RemoveSelected()
    {
        // The number is read before the rows change, so the item that moves up gets selected.
        // Removing the last of three asks for row 2, which FillList brings down to 1.
        const int index = list_.GetSelectedIndex();
        if (CVX_VornPublishItem* item = GetSelectedItem())
            data_.RemoveItems({item});
        FillList(index);
    }

    void FillList(int selected)
    {
        list_.DeleteAllItems();
        for (const auto& item : data_.GetItems())
            list_.InsertItem({.index = list_.GetItemCount(), .text = item->info.title.ToStdString()});
        // With no rows the upper limit of the clamp would be -1, below the lower one, which
        // std::clamp does not allow.
        if (list_.GetItemCount() > 0) {
            list_.SelectItem(std::clamp(selected, 0, list_.GetItemCount() - 1));
            list_.ScrollIntoView(list_.GetSelectedIndex());
        }
        Item(Note).Show(list_.GetItemCount() == 0);
        ShowSelectedItem();
    }

    CVX_VornPublishItem* GetSelectedItem() const
    {
        const int index = list_.GetSelectedIndex();
        // Rows and items can differ for a moment, as between a removal and the next FillList, so
        // the number is checked against the items.
        return index >= 0 && index < std::ssize(data_.GetItems()) ? data_.GetItems()[index].get() : nullptr;
    }

    void OnRowChanged(ItemId id, RowChange, int) override
    {
        // Writing a title into its row can report a change as well. Showing the item again at that
        // point would reset the field in which the user is typing.
        if (id == List && !is_storing_)
            ShowSelectedItem();
    }

    // ---- The selected item ----

    void ShowSelectedItem()
    {
        const CVX_VornPublishItem* item = GetSelectedItem();
        title_ = item ? item->info.title.ToStdString() : L"";
        // Serves only to turn the separate keywords into one text; StoreKeywords uses another for
        // the way back.
        CVX_VornFileEntry words;
        if (item) {
            for (const CVX_WideBuffer& keyword : item->info.keywords)
                words.AddKeyword(keyword);
        }
        keywords_ = words.GetKeywordsText();
        ShowSetting(Title);
        ShowSetting(Keywords);
        picture_.SetBackgroundColor(CVX_VornColor::FromColorRef(item ? 0xFFFFFF : theme::Field));
        // A preview that cannot be loaded clears the picture, so the one of the item before does
        // not stay.
        if (CVX_Image image; item && CVX_PackedFile(item->GetPreviewFile()).LoadPicture(image))
            picture_.SetImage(image);
        else
            picture_.ClearImage();
        EnableItems({Remove, Title, Keywords}, item != nullptr);
        EnableItems({IDOK}, !data_.GetItems().empty());
    }

    void StoreTitle()
    {
        CVX_VornPublishItem* item = GetSelectedItem();
        if (!item)
            return;
        item->info.title = title_;
        is_storing_ = true;
        list_.SetItem({.index = list_.GetSelectedIndex(), .text = title_});
        is_storing_ = false;
    }

    void StoreKeywords()
    {
        CVX_VornPublishItem* item = GetSelectedItem();
        if (!item)
            return;
        CVX_VornFileEntry words;
        words.SetKeywordsText(keywords_);
        // The item keeps its number of keywords, and the copy below relies on equal sizes. With
        // five places, two words leave three empty and seven lose the last two.
        words.keywords.resize(item->info.keywords.size());
        std::ranges::copy(words.keywords, item->info.keywords.begin());
    }

    // ---- Writing ----

    // No two designs of the folder get one title, and no file is replaced.
    void GiveFreeTitles()
    {
        std::vector<std::wstring> titles, file_names;
        // Without a folder entry no titles are known, but is_taken still looks for the files on
        // disk.
        if (CVX_VornFileEntry* folder = manager_.AddFolder(folder_)) {
            for (const CVX_VornFileEntry* entry : manager_.OpenFolder(*folder).Files()) {
                if (entry->kind == EntryKind::Design || entry->kind == EntryKind::Pattern)
                    titles.push_back(entry->title);
            }
        }
        // Looks at the disk, at the names planned in this run, which are not on disk yet, and at
        // the titles, where case does not count.
        const auto is_taken = [&](const CVX_VornPublishItem& item) {
            CVX_FilePath file;
            file.CombineFolder(item.GetPackageFileName(0), folder_);
            return file.Exists() || std::ranges::count(file_names, file.GetFileName()) > 0 ||
                   std::ranges::any_of(titles,
                                       [&](const auto& title) { return EqualsIgnoreCase(title, item.info.title); });
        };
        for (const auto& item : data_.GetItems()) {
            std::wstring title = TrimWhitespace(item->info.title.GetText());
            std::ranges::replace(title, L'/', L'-');
            item->info.title = title;
            // If "Rose" is taken, "Rose 2" is tried and then "Rose 3". The number is added to the
            // first title, not to the last attempt, and the title is shortened to make room for
            // it.
            for (int number = 2; is_taken(*item); ++number) {
                const std::wstring suffix = Format(L" %d", number);
                item->info.title = title.substr(0, longest_publish_title - suffix.size()) + suffix;
            }
            // Later items of the same run have to avoid this title and file name too.
            titles.push_back(item->info.title.ToStdString());
            file_names.push_back(item->GetPackageFileName(0));
        }
    }

    bool Apply() override
    {
        // A reference to the live list, so after RemoveItems it shows what is still to be written.
        const auto& items = data_.GetItems();
        for (int index = 0; index < std::ssize(items); ++index) {
            // All titles are checked before the first file is written; the first item without one
            // is selected for the user to fill in.
            if (TrimWhitespace(items[index]->info.title.GetText()).empty()) {
                FillList(index);
                ShowErrorMessageById(*this, text::InvalidInput, text::AllItemsMustHaveATitle);
                FocusItem(Title);
                return false;
            }
        }
        if (items.empty())
            return false;
        data_.SetArtist(artist_);
        // The first choice, number 0, stands for no category of its own and gives the
        // miscellaneous one.
        data_.SetItemsCategory(category_ > 0 ? GetContentCategories()[category_] : MiscellaneousCategory);
        GiveFreeTitles();

        CVX_VornPublishItemSelection written;
        CVX_FilePathList files;
        CVX_VornPublishProgressDialogBase progress;
        progress.cancel_allowed = true;
        progress.Run(*this, [&] { Export(progress, written, files); });
        for (const CVX_FilePath& file : files)
            manager_.GetDatabase().RemoveFile(file); // the tags of an earlier file of that name
        has_written |= !written.empty();
        // Another OK then tries only the rest, and GiveFreeTitles does not meet these items again.
        data_.RemoveItems(written);
        if (items.empty())
            return true;
        FillList(0);
        // After a cancel the rest simply stays in the list. Otherwise the message names the first
        // item that was not written.
        if (!progress.cancelled)
            ShowErrorMessageById(*this, text::Error, text::ThatFileCouldNotBeWritten,
                                 items.front()->GetPackageFileName(0));
        return false;
    }

    // On the worker
    void Export(CVX_VornPublishProgress& progress, CVX_VornPublishItemSelection& written, CVX_FilePathList& files)
    {
        const CVX_VornPublishItemSelection items = data_.SelectAll();
        progress.SetRange(0, static_cast<int>(items.size()));
        for (size_t first = 0; first < items.size() && !progress.cancelled; first += at_once) {
            progress.SetText(items[first]->info.title);
            const std::span some(items.data() + first, std::min(at_once, items.size() - first));
            // The flags choose what the export writes, so those of the batch before have to be
            // cleared first.
            for (CVX_VornPublishItem* item : items)
                item->include = false;
            for (CVX_VornPublishItem* item : some)
                item->include = true;
            // Kept apart, so that the steps of a single batch do not disturb the bar, which counts
            // files.
            CVX_VornPublishProgress unseen;
            const bool are_made = data_.Export(folder_, ExportFlag::NoPreviews, nullptr, unseen);
            for (const CVX_FilePath& file : data_.made_files) {
                // Goes from a written file back to its item by name. This needs every made file to
                // bear the name of an item in the batch, and the names to be unique, which
                // GiveFreeTitles sees to.
                written.push_back(*std::ranges::find(some, file.GetFileName(), [](const CVX_VornPublishItem* item) {
                    return item->GetPackageFileName(0);
                }));
                files.Add(file);
            }
            // Comes after the loop, so files written before a failure in the batch still count as
            // written.
            if (!are_made)
                return;
            progress.Advance(static_cast<int>(some.size()));
        }
    }

    static constexpr size_t at_once = 32; // files, for all processors

    CVX_VornMyLibraryManager& manager_;
    const CVX_FilePath folder_;
    CVX_FilePathList waiting_files_;
    const bool takes_patterns_;
    CVX_VornPublishData data_;

    CVX_ControlListView list_;
    // The list is emptied before Add starts, so files dropped in the meantime wait for the next
    // round instead of being lost or read twice.
    Timer files_timer_{*this, [this] { Add(std::exchange(waiting_files_, {})); }};
    CVX_ControlImage picture_;
    std::wstring title_, keywords_, artist_;
    int category_ = 0;
    bool is_storing_ = false;
};

} // namespace

// The kind of the manager decides between patterns and shapes. Returns whether at least one file
// was written, however the dialog ended.
bool ImportIntoLibrary(CVX_VornWorkspaceUI& workspace, CVX_VornMyLibraryManager& manager, const CVX_FilePath& folder,
                       const CVX_FilePathList& files, CVX_Window owner)
{
    ImportDialog dialog(workspace, manager, folder, files);
    dialog.Run(owner);
    return dialog.has_written;
}
