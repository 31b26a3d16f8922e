/*
 * Edits a set of designs, tests them as packages in a folder and uploads them. data_ holds the
 * items, the list shows them row by row in the order of SelectAll, and selection_ points to the
 * chosen ones, which the three pages edit in place. CommitPanes stores what is still pending
 * before another row is shown, a project is saved or the items are checked. RefreshList rebuilds
 * rows and pages; with an empty selection it makes the pages let go of items that are about to be
 * removed or replaced. Test and upload both start with CheckItems.
 */
#include "ui/library/publishing/publish_dialog.h"

#include "document/objects/group.h"
#include "document/pictures/picture_files.h"
#include "foundation/file_names.h"
#include "foundation/language.h"
#include "imaging/image.h"
#include "operations/path_conversion.h"
#include "resources/dialogs/online.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "resources/strings/online.h"
#include "ui/command_ids.h"
#include "ui/library/account/online_services.h"
#include "ui/library/account/store_dialog.h"
#include "ui/library/library_window.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"
#include "ui/workspace/workspace.h"

using Publisher = CVX_VornPublishDialog;

namespace {

using enum dialog::publish_content::Item;

// The pages know no ids of their own; these tables hand them those of this dialog's templates.
constexpr auto info_items = InfoPage::Items::Of<dialog::publish_info::Item>();
constexpr auto image_items =
    ImagesPage::Items::Of<dialog::publish_images::Item>(icon::MovePreviewUp, icon::MovePreviewDown);
constexpr auto help_items = HelpPage::Items::Of<dialog::publish_instructions::Item>();

// A kind without a case here is named Canvas, so a new one needs its own case to be told apart in
// the list.
std::wstring NameOf(PackageKind type)
{
    switch (type) {
    case PackageKind::Cut: return ProgramText(text::CutType);
    case PackageKind::PrintAndCut: return ProgramText(text::PrintCut);
    case PackageKind::Pattern: return ProgramText(text::Pattern);
    case PackageKind::Font: return ProgramText(text::Font);
    case PackageKind::Draw: return ProgramText(text::Draw);
    default: return ProgramText(text::Canvas);
    }
}

// What is selected on the mat, as plain paths that lie nowhere; none when that is nothing.
ObjectPtr CopySelection(CVX_VornWorkspaceUI& workspace)
{
    // Comes before the selection is read, so that whatever the tools do on this notice is already
    // part of the copy.
    workspace.NotifyTools();
    if (workspace.GetSelectionCount() == 0)
        return nullptr;
    const ObjectLinks objects = workspace.GetSelection()->ObjectsInOrder();

    // One object is cloned as it is; two or more become children of a new group, so the caller
    // gets a single object either way. The originals on the mat are not touched.
    ObjectPtr copy = objects.size() == 1 ? objects.front()->Clone() : std::make_unique<CVX_VornObjectGroup>();
    if (objects.size() > 1) {
        copy->name = L"<Group>";
        for (const CVX_VornObject* object : objects)
            copy->AddChild(object->Clone());
    }
    copy->RefreshGeometry(0);
    copy->ApplyIdentity(BakePoints);

    // The copy gets a temporary parent for the conversion, which works on an object inside a tree.
    CVX_VornObjectRoot root;
    root.AddChild(std::move(copy));
    CVX_VornObjectUtilsPath converter;
    converter.AddObject(root.Children().front().get());
    converter.ConvertToPaths();
    // Looked up in the root again, because the conversion may have put another object in place of
    // the one it was given, or left none. Detaching it keeps it alive when the root goes at the
    // end of the function.
    return root.Children().empty() ? nullptr : root.Children().front()->DetachFromParent();
}

// Of a folder's earlier tests. Other files stay, and so do the folders that hold them.
void DeletePublishFilesInFolder(const CVX_FilePath& folder)
{
    CVX_FilePathList entries;
    folder.ListFolder(entries);
    for (const CVX_FilePath& entry : entries) {
        // A shortcut to a folder is not followed, or files outside the test folder could be
        // deleted.
        if (entry.IsFolder() && !entry.IsShortcut())
            DeletePublishFilesInFolder(entry);
        else if (entry.HasExtension({L"vorn", L"vorn2", L"vornpat", L"vornfont", L"vornz", L"zip"}))
            entry.Delete();
    }
    // Comes after the loop because a folder must be empty to be removed; the recursion has dealt
    // with the inner ones by then.
    folder.RemoveFolder();
}

// ---- Which designs are replaced ----

class CVX_VornPublishReplaceDialog : public CVX_Dialog {
public:
    // Offers the designs that the service already has, with all of them ticked at first. The
    // answer is not returned but written to include of the items themselves.
    explicit CVX_VornPublishReplaceDialog(CVX_VornPublishItemSelection known) : known_(std::move(known)) {}

private:
    using enum dialog::replace_designs::Item;

    void OnInitDialog() override
    {
        list_.Attach(Designs, *this);
        list_.ShowCheckBoxes();
        list_.AddColumn(L"", 40);
        list_.AddColumnById(text::Title, 380);
        for (const CVX_VornPublishItem* item : known_) {
            // Rows are appended in the order of known_, so row n stands for known_[n];
            // ControlsToData relies on that.
            const int row = list_.InsertItem({.index = list_.GetItemCount()});
            list_.SetItem({.index = row, .checked = true});
            list_.SetItem({row, 1, item->info.title.ToStdString()});
        }
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        // The replace button is handled as OK, so it closes the dialog with the result that
        // AskToReplace waits for.
        return CVX_Dialog::OnCommand(id == ReplaceFiles ? IDOK : id, notice);
    }

    bool ControlsToData() override
    {
        // The selection is const, but it holds pointers, so the items can be written. With three
        // rows and the second one cleared, include becomes true, false, true.
        for (int row = 0; row < std::ssize(known_); row++)
            known_[row]->include = list_.GetItem(row)->checked == true;
        return true;
    }

    const CVX_VornPublishItemSelection known_;
    CVX_ControlListView list_;
};

} // namespace

// ---- The window that shows an item's instructions ----

class CVX_VornPublishHelpDialog : public BrowserWindow {
public:
    // Writes the item's help as files and shows their index page. False, with the window left as
    // it was, when there is no folder, the writing fails or no index page comes out of it.
    bool ShowHelpOf(const CVX_VornPublishItem& item)
    {
        // Puts a new scratch folder in place of the last one, so pages of an item shown earlier do
        // not mix with these.
        const CVX_FilePath& folder = pages_.emplace().path;
        if (folder.IsEmpty() || !item.WriteHelpFiles(folder) || !PathInside(folder, L"index.html").Exists())
            return false;
        GoHome();
        // Otherwise the Back button could lead to the help of the item shown before, whose folder
        // has been replaced.
        browser_.ClearBackHistory();
        Show();
        return true;
    }

private:
    using enum dialog::hints::Item;

    void OnInitDialog() override { BindBrowser(browser_, Page, {HomeButton, BackButton, ForwardButton, {}}); }
    // Needs pages_ to be set. PreviewHelp sees to that by calling ShowHelpOf as soon as it has
    // created the window.
    void GoHome() override { browser_.NavigateToFile(PathInside(pages_->path, L"index.html")); }

    CVX_WebBrowserControl browser_;
    std::optional<ScratchFolder> pages_;
};

// ---- The first page ----

class CVX_VornPublishInfoPane : public InfoPage {
public:
    // Runs while the publish dialog is itself still under construction, so it may keep the
    // reference but not use the dialog yet.
    explicit CVX_VornPublishInfoPane(Publisher& dialog) : InfoPage(info_items), dialog_(dialog)
    {
        on_change = [&dialog] { dialog.RefreshRows(); };
    }

    // Fills the page from the dialog's selection. The base class shows the fields of the infos;
    // what belongs to the item around an info, such as source, preview and cut type, is filled in
    // here.
    void ShowSelection()
    {
        const CVX_VornPublishItemSelection& items = dialog_.selection_;
        std::vector<CVX_VornProjectInfo*> infos;
        for (CVX_VornPublishItem* item : items)
            infos.push_back(&item->info);
        Show(std::move(infos));
        ShowCutType();

        // Null both for no item and for several; the source line tells these two apart.
        const CVX_VornPublishItem* single = items.size() == 1 ? items.front() : nullptr;
        source_.SetText(single ? DescribeSource(*single) : items.empty() ? L"" : ProgramText(text::MultipleItems));
        // Without a single item, or when its preview can't be read, the picture is cleared, so
        // that the one of the last selection does not stay.
        if (CVX_Image image; single && PictureFiles::ImportPictureFile(single->GetPreviewFile(), image))
            preview_.SetImage(image);
        else
            preview_.ClearImage();
        const bool is_design = single && !single->is_collection;
        Item(ReplaceFile).Enable(is_design);
        // An item made from an image can get a new file, but not objects from the mat.
        Item(ReplaceSelection).Enable(is_design && single->source_type != PublishSource::Image);

        // Selling a design alone is a choice just within a collection, so the box is hidden for
        // individual files, for an empty selection and when the collection itself is the one item
        // selected.
        sold_alone_.Show(dialog_.data_.GetCollectionItem() && !items.empty() && !(single && single->is_collection));
        // Designs that disagree give the mixed state; otherwise the first one speaks for them all.
        if (items.ValuesDiffer([](const CVX_VornPublishItem& item) { return item.individual_purchase; }))
            sold_alone_.SetMixed();
        else
            sold_alone_.SetChecked(!items.empty() && items.front()->individual_purchase);
    }

private:
    using enum dialog::publish_info::Item;

    static std::wstring DescribeSource(const CVX_VornPublishItem& item)
    {
        if (item.is_collection)
            return ProgramText(text::Collection);
        return item.source_type == PublishSource::Objects ? ProgramText(text::SelectionPlaceholder)
                                                          : item.source_file.GetFileName();
    }

    void OnInitDialog() override
    {
        InfoPage::OnInitDialog();
        // The index in the drop list is cast to PackageKind and back, so this order has to follow
        // the values of the enum.
        for (const TextId text : {text::RegularCut, text::PrintCut, text::Pattern, text::Font, text::Draw})
            cut_type_.AddStringById(text);
        source_.Attach(Source, *this);
        sold_alone_.Attach(SoldAlone, *this);
        preview_.Attach(Preview, *this);
        preview_.SetBackgroundColor(CVX_VornColor::FromColorRef(theme::Field));
    }

    void ShowCutType()
    {
        const CVX_VornPublishItemSelection& items = dialog_.selection_;
        const bool is_one = !items.empty() && !items.ValuesDiffer([](const auto& item) { return item.cut_type; });
        // With no items, or with kinds that differ, -1 leaves the drop list without a choice.
        cut_type_.SetCurSel(is_one ? static_cast<int>(items.front()->cut_type) : -1);
    }

    void OnCutTypeChosen(int index) override
    {
        // Applies to the whole selection. An index of -1 is raised to 0, the first kind, so that
        // the cast gets a valid value.
        for (CVX_VornPublishItem* item : dialog_.selection_)
            item->SetCutType(static_cast<PackageKind>(std::max(index, 0)));
        // Read back from the items, so the drop list shows what they hold and not just what was
        // chosen.
        ShowCutType();
    }

    // Handles the controls that concern the item or the dialog, and leaves the fields of the info
    // to the base class.
    bool OnCommand(ItemId id, Notice notice) override
    {
        switch (id) {
        case ReplaceFile: dialog_.OnReplaceFile(); return true;
        case ReplaceSelection: dialog_.OnReplaceSelection(); return true;
        case SoldAlone:
            sold_alone_.SetChecked(sold_alone_.IsChecked()); // the user never chooses "neither"
            for (CVX_VornPublishItem* item : dialog_.selection_)
                item->individual_purchase = sold_alone_.IsChecked();
            return true;
        default: return InfoPage::OnCommand(id, notice);
        }
    }

    Publisher& dialog_;
    CVX_ControlStaticText source_;
    CVX_ControlCheckBox sold_alone_;
    CVX_ControlImage preview_;
};

// ---- The window ----

Publisher::CVX_VornPublishDialog(OnlineServices& online)
    : UploadDialog(online.workspace, online.GetAccount(SharingAccount)),
      info_(std::make_unique<CVX_VornPublishInfoPane>(*this)),
      images_(image_items, ImagesPage::NewPictures::InFront, strip_),
      instructions_(help_items, [this] { return PreviewHelp(); })
{
    // Creating the window runs OnInitDialog, which uses the pages and the strip, so this belongs
    // in the body, after the members are constructed.
    CreateModeless(dialog::publish_content::Template, workspace_);
    CenterInWindow(workspace_);
}

Publisher::~CVX_VornPublishDialog()
{
    DestroyWindow(); // while all that its messages reach is still there
}

void Publisher::Show()
{
    CVX_Window::Show();
    BringToTop();
}

void Publisher::OnInitDialog()
{
    BindGreeting(Greeting, SignInLink);
    menu_.Load(menu::PublishEditor);
    menu_button_.Attach(ProjectMenu, *this);
    menu_button_.SetMenu(menu_, true);
    // Commands of the menu button arrive here, others through OnCommand; both end in
    // OnProjectCommand.
    menu_button_.command_event.AddHandler([this](unsigned long id) { OnProjectCommand(id); });
    output_type_.Attach(OutputType, *this);
    output_type_.AddStringById(text::IndividualFiles);
    output_type_.AddStringById(text::CollectionType);
    list_.Attach(List, *this);
    for (const auto& [title, width] : {std::pair{text::Title, 200},
                                       {text::Type, 90},
                                       {text::Category, 200},
                                       {text::Price, 90},
                                       {text::Images, 90},
                                       {text::Help, 90}})
        list_.AddColumnById(title, width);

    tabs_.Attach(Tabs, *this);
    AddPage(*info_, dialog::publish_info::Template, text::Info);
    AddPage(images_, dialog::publish_images::Template, text::Images);
    AddPage(instructions_, dialog::publish_instructions::Template, text::Instructions);
    // The picture controls lie on the images page, so the strip can be attached only after AddPage
    // has been called for it.
    strip_.Attach(images_, dialog::publish_images::LargePicture, dialog::publish_images::FirstThumbnail);
    images_.on_refill = [this] { RefreshRows(); };
    // Brings list, buttons and pages into the state for no items.
    RefreshList({});
    hints_.Attach(Hints, *this);
    hints_.ShowPage(L"Publish", L"index");
}

bool Publisher::OnCommand(ItemId id, Notice notice)
{
    switch (id) {
    // The drop list sends other notices too; the output type changes just when an entry is chosen.
    case OutputType:
        if (notice == Notice::Chosen)
            OnOutputTypeChanged();
        break;
    case AddFile: OnAddFile(); break;
    case AddSelection: OnAddSelection(); break;
    case Remove: OnRemove(); break;
    case RemoveAll: OnRemoveAll(); break;
    case Test: OnTest(); break;
    // An empty selection may come through here; CheckItems turns it down with a message.
    case UploadSelection: OnUpload(selection_); break;
    case UploadAll: OnUpload(data_.SelectAll()); break;
    case IDCANCEL: return OnClose();
    // What is no button of this dialog may be a project command; OnProjectCommand ignores ids it
    // doesn't know.
    default: OnProjectCommand(static_cast<unsigned long>(id));
    }
    return true;
}

void Publisher::OnRowChanged(ItemId, RowChange, int)
{
    // Filling the list also raises row changes. Taken as choices of the user, they would replace
    // selection_ by a half built one.
    if (!filling_)
        OnListSelectionChanged();
}

// Hides the windows and destroys nothing, so the items and unsaved edits are there again on the
// next Show.
bool Publisher::OnClose()
{
    if (help_window_)
        help_window_->HideIfModeless();
    HideIfModeless();
    return true;
}

// Rebuilds the list and selects the given items, which must be in data_ or the selection would
// point to something without a row. Pending edits are not stored here; callers that want them kept
// call CommitPanes first.
void Publisher::RefreshList(Selection selected)
{
    // Set before the rows are built, because the loop below looks up in it which of them to
    // select.
    selection_ = std::move(selected);
    filling_ = true;
    list_.DeleteAllItems();
    for (const CVX_VornPublishItem* item : data_.SelectAll()) {
        const int row = list_.InsertItem({.index = list_.GetItemCount()});
        list_.SelectItem(row, std::ranges::count(selection_, item) > 0);
    }
    filling_ = false;
    RefreshRows();

    // Overwrites the drop list with the type that data_ holds, so a new choice has to be read
    // before this runs. The values of PublishOutput must follow the order in which OnInitDialog
    // adds the strings.
    output_type_.SetCurSel(static_cast<int>(data_.GetOutputType()));
    Item(RemoveAll).Enable(!data_.GetItems().empty());
    // A collection is uploaded as a whole, through UploadAll.
    Item(UploadSelection).Enable(!data_.GetCollectionItem());
    RefreshPanes();
}

// Rewrites the texts of the existing rows without touching the selection, so it can run while the
// user types. The rows must already match SelectAll in number and order.
void Publisher::RefreshRows()
{
    filling_ = true;
    for (int row = 0; const CVX_VornPublishItem* item : data_.SelectAll()) {
        const CVX_VornProjectInfo& info = item->info;
        const int32_t price = info.prices[0];
        const std::wstring title = info.title.ToStdString();
        // The collection itself is in row 0, and its designs follow, indented and numbered by row:
        // a design titled Star in row 2 reads "2. Star" after four spaces.
        list_.SetItem({row, 0, row > 0 && data_.GetCollectionItem() ? Format(L"    %d. %s", row, title) : title});
        list_.SetItem({row, 1, NameOf(item->cut_type)});
        list_.SetItem({row, 2, info.category.ToStdString()});
        // Prices are kept in hundredths: 250 is shown as 2.50, 0 as free, and a negative price,
        // which stands for none, as an empty cell.
        list_.SetItem({row, 3,
                       price < 0    ? L""
                       : price == 0 ? ProgramText(text::Free)
                                    : Format(L"%0.2f", price / 100.0)});
        // The row moves on here, in the last cell written, so a column added below this line would
        // land in the next row.
        list_.SetItem({row++, 4, std::to_wstring(info.pictures.size())});
    }
    filling_ = false;
}

// The info page copes with several items, but pictures and instructions belong to one, so these
// pages get null and turn gray for none or several.
void Publisher::RefreshPanes()
{
    CVX_VornProjectInfo* single = selection_.size() == 1 ? &selection_.front()->info : nullptr;
    Item(Remove).Enable(!selection_.empty());
    info_->ShowSelection();
    images_.Show(single);
    instructions_.Show(single);
}

// Stores what the pages still hold and checks it. Callers that merely leave an item pass None and
// ignore the result; saving, testing and uploading pass Shown and stop on false.
bool Publisher::CommitPanes(Messages messages)
{
    data_.bundle = false;
    // Without a collection there is nothing else to sell a design with, so each one is marked for
    // sale alone.
    if (!data_.GetCollectionItem()) {
        for (CVX_VornPublishItem* item : data_.SelectAll())
            item->individual_purchase = true;
    }
    const bool has_title = info_->CheckTitle(messages);
    // The image settings are stored even when the title has failed, which is why they stand first
    // in the condition. They then stay silent, so the user gets one message and not two.
    return images_.StoreImageSettings(has_title ? messages : Messages::None) && has_title;
}

void Publisher::OnListSelectionChanged()
{
    Selection selected;
    // Built in the order of the rows, which is that of SelectAll, so the result can be compared
    // with selection_ as a whole.
    for (int row = 0; CVX_VornPublishItem * item : data_.SelectAll()) {
        if (list_.IsSelected(row++))
            selected.push_back(item);
    }
    // One click can raise several row changes; those that leave the selection as it was must not
    // refill the pages.
    if (selected == selection_)
        return;
    // Has to come before selection_ changes, while the pages still show the items that the edits
    // belong to.
    CommitPanes(Messages::None);
    selection_ = std::move(selected);
    RefreshPanes();
}

bool Publisher::PreviewHelp()
{
    // The help window is created on first use and kept; later previews load new pages into it.
    if (!help_window_) {
        help_window_ = std::make_unique<CVX_VornPublishHelpDialog>();
        help_window_->CreateModeless(dialog::hints::Template, *this);
    }
    // Relies on a selected item. The help page has an info just when exactly one is selected.
    return help_window_->ShowHelpOf(*selection_.front());
}

// ---- Items ----

void Publisher::OnItemsChanged(Selection selected)
{
    // The collection's preview is renewed first, so that the pages show the new one when the list
    // is refreshed.
    if (CVX_VornPublishItem* collection = data_.GetCollectionItem())
        collection->SetRequiredPreview();
    RefreshList(std::move(selected));
}

// The first item alone, to be selected after a change, or an empty selection when there are no
// items.
static CVX_VornPublishItemSelection FirstOf(const CVX_VornPublishData& data)
{
    CVX_VornPublishItemSelection first = data.SelectAll();
    if (!first.empty())
        first.erase(first.begin() + 1, first.end());
    return first;
}

void Publisher::OnOutputTypeChanged()
{
    // Read before RefreshList, which sets the drop list back to the type still held by data_.
    const auto type = static_cast<PublishOutput>(output_type_.GetCurSel());
    CommitPanes(Messages::None);
    // Empties the pages before the change, as SetOutputType may add or drop the collection item
    // they could be showing.
    RefreshList({});
    data_.SetOutputType(type);
    RefreshList(FirstOf(data_));
}

void Publisher::OnAddSelection()
{
    CommitPanes(Messages::None);
    // An empty selection on the mat gives a null copy, and no new item is then reported as nothing
    // selected.
    if (CVX_VornPublishItem* item = data_.AddItemFromGroup(CopySelection(workspace_)))
        OnItemsChanged({item});
    else
        ShowErrorMessageById(*this, text::Error, text::ThereIsNothingSelectedOnThe);
}

void Publisher::OnAddFile()
{
    CVX_FileDialogParams params{.several_files = true};
    params.filters.AddFilter(ProgramText(text::ReadableFiles),
                             {L"*.svg", L"*.svgz", L"*.bmp", L"*.gif", L"*.jpg", L"*.png", L"*.tiff", L"*.ttf"});
    for (const wchar_t* type :
         {L"*.svg", L"*.svgz", L"*.ai", L"*.eps", L"*.pdf", L"*.mtc", L"*.bmp", L"*.gif", L"*.jpg", L"*.png", L"*.ttf"})
        params.filters.AddFileType(type);
    std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, *this);
    if (!chosen)
        return;
    // Comes after the file dialog, so cancelling leaves everything as it was.
    CommitPanes(Messages::None);
    // Gives the new items the order of their file names, whatever order the file dialog returned.
    std::ranges::sort(chosen->paths, CompareFileNamesLess);
    Selection added;
    for (const CVX_FilePath& file : chosen->paths) {
        // A file that gives no item is passed over, and the others are still added.
        if (CVX_VornPublishItem* item = data_.AddItemFromFile(file))
            added.push_back(item);
    }
    OnItemsChanged(added);
}

void Publisher::OnReplaceSelection()
{
    CVX_VornPublishItem* item = selection_.GetSingleItem();
    if (!item)
        return;
    CommitPanes(Messages::None);
    // On failure the selection on the mat decides which message fits: something was selected but
    // could not be used, or there was nothing.
    if (item->SetFromGroup(CopySelection(workspace_)))
        OnItemsChanged({item});
    else
        ShowErrorMessageById(*this, text::Error,
                             workspace_.GetSelectionCount() > 0 ? text::UnableToReplaceTheArtwork
                                                                : text::ThereIsNothingSelectedOnThe);
}

void Publisher::OnReplaceFile()
{
    CVX_FileDialogParams params;
    for (const wchar_t* type : {L"*.svg", L"*.svgz", L"*.ai", L"*.eps", L"*.mtc", L"*.pdf"})
        params.filters.AddFileType(type);
    params.filters.AddAllFiles();
    CVX_VornPublishItem* item = selection_.GetSingleItem();
    // Without a single selected item no dialog opens, and the function ends as if the user had
    // cancelled.
    const std::optional<CVX_FileDialogResult> chosen = item ? ChooseFilesToOpen(params, *this) : std::nullopt;
    if (!chosen)
        return;
    CommitPanes(Messages::None);
    if (item->LoadFromFile(chosen->paths.front()))
        OnItemsChanged({item});
    else
        ShowErrorMessageById(*this, text::Error, text::UnableToReplaceTheArtwork);
}

void Publisher::OnRemove()
{
    // A copy, because RefreshList({}) empties selection_ before the items are removed.
    const Selection removed = selection_;
    if (removed.empty() ||
        ShowMessageBoxById({*this, MB_YESNOCANCEL | MB_ICONWARNING}, text::Remove, text::AreYouSureYouWantToRemoveFiles,
                           static_cast<int>(removed.size())) != IDYES)
        return;
    // The pages and selection_ hold pointers to these items and must let go of them before data_
    // removes them.
    RefreshList({});
    data_.RemoveItems(removed);
    OnItemsChanged(FirstOf(data_));
}

void Publisher::OnRemoveAll()
{
    if (ShowMessageBoxById({*this, MB_YESNOCANCEL | MB_ICONWARNING}, text::RemoveAll,
                           text::AreYouSureYouWantToRemoveAll) != IDYES)
        return;
    // Called twice on purpose: first to drop the pointers to the items, then to show the empty
    // list.
    RefreshList({});
    data_.RemoveAll();
    RefreshList({});
}

// ---- Test and upload ----

bool Publisher::CheckItems(const Selection& items)
{
    // Stores and checks the pages first, so that the validation below sees the latest edits.
    if (!CommitPanes(Messages::Shown))
        return false;
    // Undoes what an earlier replace dialog may have left out, so each upload starts with the full
    // set.
    for (CVX_VornPublishItem* item : data_.SelectAll())
        item->include = true;
    // Also true for an empty selection, since all_of holds for an empty range; so neither no items
    // nor a lone collection without designs gets past this.
    if (std::ranges::all_of(items, &CVX_VornPublishItem::is_collection)) {
        ShowErrorMessageById(*this, text::Error, text::NothingToPublish);
        return false;
    }
    if (!data_.Validate())
        ShowItemError(*this, data_.last_error);
    return data_.last_error == PublishError::None;
}

void Publisher::OnTest()
{
    if (!CheckItems(data_.SelectAll()))
        return;
    const CVX_FilePath folder = GetLibraryTestFolder();
    // Clears out earlier packages, so the folder shows just what this test has made.
    DeletePublishFilesInFolder(folder);
    data_.SetArtist(account_.GetUserName());
    bool exported = false;
    CVX_VornPublishProgressDialogBase progress;
    // The work runs inside the progress dialog and hands its result out through exported, which
    // stays false if the folder can't be created or the export fails.
    progress.Run(*this, [&] {
        progress.SetTextById(text::PreparingData);
        exported = folder.CreateFolder() && data_.Export(folder, ExportFlag::Test, nullptr, progress);
    });
    // CheckItems passed with last_error at None, so an error found there now comes from the
    // export. Without one, a general message is shown.
    if (exported)
        CVX_VornMyLibraryDialog::Get()->ShowFolder(folder);
    else if (data_.last_error != PublishError::None)
        ShowItemError(*this, data_.last_error);
    else
        ShowErrorMessageById(*this, text::Error, text::TheTestPackagesCouldNotBe);
}

void Publisher::OnUpload(const Selection& items)
{
    if (!CheckItems(items))
        return;
    // RunUpload and AskToReplace get no items as arguments and read them from this member. It is
    // cleared afterwards, so no pointers to items remain that might be removed later.
    upload_selection_ = items;
    StartUpload();
    upload_selection_.clear();
}

UploadOutcome Publisher::RunUpload(bool replace)
{
    data_.SetArtist(account_.GetUserName());
    // Stands if the work doesn't get as far as setting an outcome.
    UploadOutcome outcome{UploadOutcome::Kind::NotSent};
    CVX_VornPublishProgressDialogBase progress;
    // The dialog is out of the way during the upload, which is why the progress window belongs to
    // the workspace and not to this one.
    HideIfModeless();
    progress.Run(workspace_,
                 [&] { outcome = UploadDesigns(account_.session, data_, upload_selection_, replace, progress); });
    Show();
    return outcome;
}

bool Publisher::AskToReplace(const UploadOutcome& outcome)
{
    Selection known;
    // The positions refer to upload_selection_, and those beyond its end are dropped: with three
    // designs sent, 0, 2 and 5 give two rows.
    for (const uint32_t position : outcome.known) {
        if (position < upload_selection_.size())
            known.push_back(upload_selection_[position]);
    }
    // New designs still have include set from CheckItems, so clearing every tick goes on with
    // those. If nothing is left to send, the answer is no, as if the dialog had been cancelled.
    return CVX_VornPublishReplaceDialog(known).DoModal(dialog::replace_designs::Template, *this) == IDOK &&
           std::ranges::any_of(upload_selection_, &CVX_VornPublishItem::include);
}

void Publisher::ReportUploadError(int32_t code)
{
    static constexpr std::pair<int32_t, const wchar_t*> answers[] = {
        {1, L"General Error"},
        {2, L"DB Connection failed"},
        {3, L"Bad DB Request"},
        {11, L"Account not authorized to upload designs"},
        {29, L"Account not authorized to upload"},
        {130, L"No file set"},
        {132, L"Nothing to upload"},
        {133, L"Invalid file type"},
        {134, L"Error moving file"},
        {135, L"Invalid Post Data"},
        {136, L"Invalid user"},
        {137, L"Preview file not set"},
        {138, L"Preview missing"},
        {139, L"Error moving preview"},
        {140, L"Invalid preview MIME"},
        {141, L"Invalid account ID"},
        {142, L"File already exists"},
        {146, L"Upload failed"},
        {147, L"Failed to read upload"},
        {148, L"Invalid password"},
        {150, L"Found duplicate items"},
        {151, L"Invalid title count"},
        {152, L"Failed to verify account. Please log in"},
        {154, L"Download check failed"},
        {155, L"Download failed"},
        {156, L"File has not been purchased"},
        {157, L"Invalid file count"},
        {158, L"Compression failed"},
        {159, L"Failed to extract"},
        {160, L"Failed to open bundle"},
        {161, L"Title belongs to a deleted file"},
        {162, L"cartlink error"},
        {163, L"Item is part of an existing collection"},
        {164, L"Item is already an existing collection"},
        {165, L"Item is already an existing individual item"},
        {166, L"Number of items does not match the existing collection"},
        {167, L"Item names do not match the existing collection items"},
        {168, L"Collection Title belongs toa deleted file"},
    };
    // Code 142 is found and shown with its text; 12 is not in the table and goes to the base
    // class.
    const auto answer = std::ranges::find(answers, code, &std::pair<int32_t, const wchar_t*>::first);
    if (answer == std::end(answers))
        UploadDialog::ReportUploadError(code);
    else
        ShowErrorMessage(*this, Format(ProgramText(text::UploadError), code), L"%s", TranslateName(answer->second));
}

// ---- The publish project ----

void Publisher::OnProjectCommand(unsigned long id)
{
    switch (id) {
    case command::PublishNewProject: NewProject(); break;
    case command::PublishOpenProject: OpenProject(); break;
    case command::PublishSaveProject: SaveProject(); break;
    case command::PublishSaveProjectAs: SaveProjectAs(); break;
    default: break;
    }
}

void Publisher::NewProject()
{
    const CVX_MessageBox box{.owner = *this, .style = MB_YESNOCANCEL | MB_ICONWARNING, .default_button = MB_DEFBUTTON1};
    // No goes on without saving, and Yes goes on only if the save succeeds. Cancel, a failed save
    // or a cancelled file dialog leaves the project as it is.
    if (const int answer = ShowMessageBoxById(box, text::SaveChanges, text::SaveChangesBeforeClosing);
        answer != IDNO && (answer != IDYES || !SaveProject()))
        return;
    // As in OnRemoveAll, the pointers are dropped before the items are.
    RefreshList({});
    data_.RemoveAll();
    project_file_ = {};
    RefreshList({});
}

static CVX_FileDialogParams ProjectFiles()
{
    CVX_FileDialogParams params{.default_extension = L"vornproj"};
    params.filters.AddFileType(L"*.vornproj");
    params.filters.AddAllFiles();
    return params;
}

void Publisher::OpenProject()
{
    using Result = CVX_VornPublishData::LoadResult;
    const std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(ProjectFiles(), *this);
    if (!chosen)
        return;
    CommitPanes(Messages::None);
    // Loading may replace the items, so the pages must not hold on to the old ones.
    RefreshList({});
    const Result result = data_.LoadProjectFile(chosen->paths.front());
    // Runs whatever the result, so the list shows what data_ holds even after a load that failed.
    RefreshList({});
    if (result == Result::Loaded)
        project_file_ = {};
    else
        ShowErrorMessageById(*this, text::Error,
                             result == Result::NoFile   ? text::InvalidProjectFile
                             : result == Result::NotXml ? text::UnableToOpenTheProjectFile
                                                        : text::UnableToReadTheProjectFile);
}

// Writes to the known file if that still exists; a new project, or one whose file has been deleted
// or moved, asks for a name instead.
bool Publisher::SaveProject()
{
    return project_file_.Exists() ? CommitPanes(Messages::Shown) && SaveProjectFile(project_file_) : SaveProjectAs();
}

bool Publisher::SaveProjectAs()
{
    CVX_FileDialogParams params = ProjectFiles();
    params.name = project_file_.Exists() ? project_file_.GetFileName() : L"Untitled.vornproj";
    // The pages are checked first, so a missing title is reported before the user has picked a
    // file. False also covers cancelling, which NewProject takes as a reason to stop.
    const auto chosen = CommitPanes(Messages::Shown) ? ChooseFileToSave(params, *this) : std::nullopt;
    return chosen && SaveProjectFile(chosen->paths.front());
}

bool Publisher::SaveProjectFile(const CVX_FilePath& file)
{
    if (!data_.SaveProjectFile(file)) {
        ShowErrorMessageById(*this, text::Error, text::UnableToCreateTheProjectFile);
        return false;
    }
    // Set after a successful write, so a failed save under a new name leaves the former file as
    // the target of the next one.
    project_file_ = file;
    return true;
}
