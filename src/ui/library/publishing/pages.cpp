/*
 * Edits the details of projects to be published: texts and prices, pictures and videos, and help.
 * The pages write straight into the project infos handed to Show, so these must stay alive until
 * another Show replaces them. InfoPage can edit several at once and shows what they have in
 * common, while ImagesPage and HelpPage take one or none. Most input is stored as soon as it is
 * made, but a video's link, type and size only by StoreImageSettings, which checks the link first.
 */
#include "ui/library/publishing/pages.h"

#include "document/pictures/picture_files.h"
#include "imaging/image.h"
#include "library/categories.h"
#include "library/publishing/publish_data.h"
#include "platform/system/text.h"
#include "resources/strings/online.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

// Entries run from 0 to 23, so the highest price is 100 * (23 - 3) = 2000 cents.
constexpr int price_count = 24, most_pictures = 4;
constexpr int longest_line = 511, longest_text = 1023;

// In cents: by halves up to 3, then by ones.
int32_t PriceOfEntry(int entry)
{
    // Entry 1 is 50 cents, 6 is 300, 7 is 400. No selection, -1, gives 0 just as entry 0 does.
    return entry <= 6 ? 50 * std::max(entry, 0) : 100 * (entry - 3);
}

int EntryOfPrice(int32_t price)
{
    // Searched from the top down. A price that isn't in the list, such as 75, ends at entry 0.
    int entry = price_count - 1;
    while (entry > 0 && PriceOfEntry(entry) != price)
        entry--;
    return entry;
}

void EnableItems(const CVX_Dialog& dialog, std::initializer_list<ItemId> ids, bool enabled)
{
    for (const ItemId id : ids)
        dialog.Item(id).Enable(enabled);
}

void ShowItems(const CVX_Dialog& dialog, std::initializer_list<ItemId> ids, bool shown)
{
    for (const ItemId id : ids)
        dialog.Item(id).Show(shown);
}

void AttachBox(CVX_ControlEditBox& box, ItemId id, const CVX_Dialog& dialog, int longest)
{
    box.Attach(id, dialog);
    box.SetTextLimit(longest);
}

void AttachChoice(CVX_ControlDropList& list, ItemId id, const CVX_Dialog& dialog, std::initializer_list<TextId> texts)
{
    list.Attach(id, dialog);
    for (const TextId text : texts)
        list.AddStringById(text);
}

} // namespace

void ShowItemError(CVX_Window owner, PublishError error)
{
    // Errors without a text of their own get the general one, which is also the heading.
    const auto text = [error]() -> TextId {
        switch (error) {
        case PublishError::NoTitle: return text::AllItemsMustHaveATitle;
        case PublishError::TitleTooLong: return text::TheTitleCannotExceed30Characters;
        case PublishError::NoCategory: return text::AllItemsMustHaveACategory;
        case PublishError::BadPrice: return text::AllItemsMustHaveAPrice;
        case PublishError::SameTitle: return text::OneOrMoreItemsHaveThe;
        default: return text::InvalidInput;
        }
    };
    ShowErrorMessageById(owner, text::InvalidInput, text());
}

// ---- Texts and prices ----

void InfoPage::OnInitDialog()
{
    AttachBox(title_, items_.title, *this, longest_line);
    AttachBox(description_, items_.description, *this, longest_text);
    cut_type_.Attach(items_.cut_type, *this);
    category_.Attach(items_.category, *this);
    // The names are added in the order of GetContentCategories, and Show selects the line by the
    // index FindContentCategory returns.
    for (const std::wstring_view name : GetContentCategories())
        category_.AddString(name);
    for (size_t i = 0; i < keywords_.size(); i++) {
        AttachBox(keywords_[i], items_.keywords[i], *this, longest_line);
        // Entry 0 is a price of 0 in each list, but it reads "free" in the first and "not
        // available" in the others. The line numbers have to match the entries of PriceOfEntry, as
        // StoreChoice converts one into the other.
        AttachChoice(prices_[i], items_.prices[i], *this, {i == 0 ? text::Free : text::NotAvailable});
        for (int entry = 1; entry < price_count; entry++)
            prices_[i].AddString(Format(L"$ %0.2f", PriceOfEntry(entry) / 100.0));
    }
}

void InfoPage::Show(std::vector<CVX_VornProjectInfo*> infos)
{
    // Setting an edit box sends a notice like the user's typing. While infos_ is empty OnCommand
    // ignores it; otherwise the blanks shown for differing values would be written into all the
    // projects. infos_ is therefore set again only at the very end.
    infos_.clear();
    CVX_VornProjectInfo common = infos.empty() ? CVX_VornProjectInfo() : *infos.front();
    // A value that differs is blanked, and it stays blank: prices of 300, 500 and 300 end as 0,
    // since the third no longer equals the blank.
    const auto meet = [](auto& shown, const auto& other) {
        if (!(shown == other))
            shown = {};
    };
    for (const CVX_VornProjectInfo* info : infos) {
        meet(common.category, info->category);
        meet(common.description, info->description);
        for (size_t i = 0; i < keywords_.size(); i++) {
            meet(common.keywords[i], info->keywords[i]);
            meet(common.prices[i], info->prices[i]);
        }
    }

    // Titles are each project's own, so the box is open only for a single one.
    title_.SetText(infos.size() == 1 ? common.title.GetText() : L"");
    title_.Enable(infos.size() == 1);
    category_.SetCurSel(FindContentCategory(common.category));
    description_.SetText(common.description);
    EnableItems(*this, {items_.cut_type, items_.category, items_.description}, !infos.empty());
    for (size_t i = 0; i < keywords_.size(); i++) {
        keywords_[i].SetText(common.keywords[i]);
        prices_[i].SetCurSel(EntryOfPrice(common.prices[i]));
        EnableItems(*this, {items_.keywords[i], items_.prices[i]}, !infos.empty());
    }
    infos_ = std::move(infos);
}

bool InfoPage::CheckTitle(Messages messages)
{
    // With several projects or none there is no title to edit here, and the check passes. The
    // leading colons reach the free function, which this method's name would hide.
    const PublishError error = infos_.size() == 1 ? ::CheckTitle(infos_.front()->title) : PublishError::None;
    if (error != PublishError::None && messages == Messages::Shown)
        ShowItemError(*this, error);
    return error == PublishError::None;
}

// Only the field the user edited is written, and to all the projects shown. A new description for
// three projects replaces all three, while keywords that differ, and so show as blank, stay with
// each of them.
void InfoPage::StoreText(ItemId id)
{
    for (CVX_VornProjectInfo* info : infos_) {
        if (id == items_.title)
            info->title = title_.GetText();
        if (id == items_.description)
            info->description = description_.GetText();
        for (size_t i = 0; i < keywords_.size(); i++) {
            if (id == items_.keywords[i])
                info->keywords[i] = keywords_[i].GetText();
        }
    }
}

void InfoPage::StoreChoice(ItemId id)
{
    if (id == items_.cut_type)
        OnCutTypeChosen(cut_type_.GetCurSel());
    for (CVX_VornProjectInfo* info : infos_) {
        if (id == items_.category && category_.GetCurSel() > 0)
            info->category = category_.GetCurSelText();
        for (size_t i = 0; i < prices_.size(); i++) {
            if (id == items_.prices[i])
                info->prices[i] = PriceOfEntry(prices_[i].GetCurSel());
        }
    }
}

bool InfoPage::OnCommand(ItemId id, Notice notice)
{
    // Also keeps out the notices sent while Show fills the controls.
    if (infos_.empty() || (notice != Notice::Edited && notice != Notice::Chosen))
        return false;
    if (notice == Notice::Edited)
        StoreText(id);
    else
        StoreChoice(id);
    // Called after the values are stored, so that the listener finds the new ones in the projects.
    if (on_change)
        on_change();
    return true;
}

// ---- Pictures ----

void PictureStrip::Attach(const CVX_Dialog& dialog, ItemId large, ItemId first_thumbnail)
{
    const CVX_VornColor ground = CVX_VornColor::FromColorRef(theme::Field);
    large_.Attach(large, dialog);
    large_.SetBackgroundColor(ground);
    for (int i = 0; i < most_pictures; i++) {
        // The thumbnails' ids have to follow one another in the dialog template, starting with
        // first_thumbnail.
        thumbnails_[i].Attach(ItemId(first_thumbnail + i), dialog);
        thumbnails_[i].SetBackgroundColor(ground);
        // The member is looked up at the time of the click, so it may be set before or after
        // Attach, but it must be set by then.
        thumbnails_[i].on_click = [this, i] { on_click(i); };
    }
}

void PictureStrip::ShowThumbnails(const CVX_VornProjectInfo* info)
{
    const size_t count = info ? info->pictures.size() : 0;
    for (size_t i = 0; i < thumbnails_.size(); i++) {
        // The first place stays visible even when there is no picture; the others appear only as
        // far as there are pictures.
        thumbnails_[i].Show(i == 0 || i < count);
        if (CVX_Image image; i < count && info->pictures[i].LoadPicture(image))
            thumbnails_[i].SetImage(image);
        else
            thumbnails_[i].ClearImage();
    }
}

void PictureStrip::ShowLargeImage(const CVX_VornProjectPicture* picture)
{
    constexpr int enough = 1000;
    if (CVX_Image image; picture && PictureFiles::ImportPictureFile(picture->file, image, enough))
        large_.SetImage(image);
    else
        large_.ClearImage();
}

ImagesPage::ImagesPage(const Items& items, NewPictures place, PictureStrip& strip)
    : items_(items), place_(place), strip_(strip)
{
    // The strip reports to a single page: a second ImagesPage made with the same strip would take
    // over its clicks. A click goes the same way as a choice in the list, through SelectEntry.
    strip.on_click = [this](int index) { SelectEntry(index); };
}

void ImagesPage::OnInitDialog()
{
    list_.Attach(items_.list, *this);
    list_.AddColumnById(text::File, list_.GetWidth() - theme::ScrollBarWidth);
    up_.Attach(items_.up, *this);
    up_.SetIconById(items_.up_icon);
    down_.Attach(items_.down, *this);
    down_.SetIconById(items_.down_icon);
    // The lines of both lists have to stand in the order of the enum values, as their index is
    // cast to the kind or the video type and back.
    AttachChoice(on_click_, items_.on_click, *this, {text::ShowImage, text::ShowVideo});
    AttachChoice(video_type_, items_.video_type, *this, {text::DirectVideoLink, text::YouTubeVideo});
    AttachBox(link_, items_.link, *this, longest_line);
    AttachBox(width_, items_.width, *this, 5);
    AttachBox(height_, items_.height, *this, 5);
}

// Anything typed for the former project's current video is lost here unless StoreImageSettings was
// called before. A null info empties and disables the page.
void ImagesPage::Show(CVX_VornProjectInfo* info)
{
    info_ = info;
    Refill(0);
}

// Null without a project, with current_ at -1, or when it lies behind the end. The pointer leads
// into the vector, so it must not be kept across adding, removing or moving pictures.
CVX_VornProjectPicture* ImagesPage::GetCurrent() const
{
    return info_ && current_ >= 0 && current_ < std::ssize(info_->pictures) ? &info_->pictures[current_] : nullptr;
}

void ImagesPage::Refill(int current)
{
    list_.DeleteAllItems();
    for (int row = 0; info_ && row < std::ssize(info_->pictures); row++)
        list_.InsertItem({.index = row, .text = info_->pictures[row].name.ToStdString()});
    strip_.ShowThumbnails(info_);
    if (on_refill)
        on_refill();
    // Brings the wish into range: of three rows, 5 gives 2 and -1 gives 0. An empty list gives
    // min(0, -1) = -1, which means no current entry.
    ShowEntry(std::min(std::max(current, 0), list_.GetItemCount() - 1));
}

void ImagesPage::ShowEntry(int index)
{
    // Set before the list is touched: the selection below makes the list report a change, and
    // OnRowChanged ignores it because the row already equals current_.
    current_ = index;
    const CVX_VornProjectPicture* picture = GetCurrent();
    // Without a picture the controls are filled from a default one, so that nothing of the former
    // entry remains in them.
    const CVX_VornProjectPicture shown = picture ? *picture : CVX_VornProjectPicture();
    const int count = list_.GetItemCount();
    if (picture)
        list_.SelectItem(index);
    strip_.ShowLargeImage(picture);

    on_click_.SetCurSel(shown.kind);
    video_type_.SetCurSel(static_cast<int>(shown.video_type));
    link_.SetText(shown.video_reference);
    width_.SetInt(shown.video_width);
    height_.SetInt(shown.video_height);
    ShowVideoControls();

    EnableItems(*this, {items_.list, items_.remove_all}, count > 0);
    EnableItems(*this, {items_.add}, info_ && count < most_pictures);
    // A required picture can be neither removed nor turned into a video.
    EnableItems(*this, {items_.remove, items_.on_click, items_.link, items_.video_type, items_.width, items_.height},
                picture && !picture->required);
    // The first entry can't go up nor the last one down: of three rows, index 2 fails 2 + 1 < 3.
    up_.Enable(picture && index > 0);
    down_.Enable(picture && index + 1 < count);
}

void ImagesPage::ShowVideoControls()
{
    const bool is_video = on_click_.GetCurSel() == CVX_VornProjectPicture::Video;
    ShowItems(*this, {items_.link_label, items_.link, items_.video_type}, is_video);
    // Only a direct link has a size to enter; for the other type these boxes are hidden.
    ShowItems(*this, {items_.width_label, items_.width, items_.height_label, items_.height},
              is_video && static_cast<VideoType>(video_type_.GetCurSel()) == VideoType::Direct);
}

// To be called before the current entry is left or the project is used, as the link, type and size
// stay in the controls until then. False means the link isn't valid; the picture then keeps its
// former settings and the caller should stay on the entry. A picture that isn't a video has
// nothing to check.
bool ImagesPage::StoreImageSettings(Messages messages)
{
    CVX_VornProjectPicture* picture = GetCurrent();
    if (!picture || picture->kind != CVX_VornProjectPicture::Video)
        return true;
    const auto type = static_cast<VideoType>(video_type_.GetCurSel());
    const std::wstring link = TrimWhitespace(link_.GetText().c_str());
    if (!IsValidVideoLink(link, type)) {
        if (messages == Messages::Shown)
            ShowErrorMessageById(*this, text::InvalidInput,
                                 type == VideoType::Direct ? text::TheVideoURLMustPointDirectly
                                                           : text::TheVideoURLMustBeAn);
        return false;
    }
    picture->video_reference = link;
    picture->video_type = type;
    picture->video_width = width_.GetIntValue();
    picture->video_height = height_.GetIntValue();
    return true;
}

void ImagesPage::SelectEntry(int index)
{
    // The settings are checked only if the entry really changes. When they are refused, or nothing
    // was chosen, the list goes back to the entry that is still shown.
    if (index >= 0 && index != current_ && StoreImageSettings(Messages::Shown))
        ShowEntry(index);
    else if (GetCurrent())
        list_.SelectItem(current_);
}

void ImagesPage::OnVideoTypeChanged()
{
    const std::wstring link = link_.GetText();
    const bool is_embedded = IsValidVideoLink(link, VideoType::VideoSite);
    // A link that suits the new type is left alone. One that belongs to the other type, or an
    // empty box, is replaced by the beginning of a suitable address for the user to complete.
    if (static_cast<VideoType>(video_type_.GetCurSel()) == VideoType::Direct) {
        if (link.empty() || is_embedded)
            link_.SetText(L"http://");
    } else if (!is_embedded) {
        link_.SetText(GetVideoEmbedAddress() + L"/");
    }
    ShowVideoControls();
}

void ImagesPage::OnAdd()
{
    CVX_FileDialogParams params;
    params.filters.AddFilter(ProgramText(text::AllImages), {L"*.bmp", L"*.gif", L"*.jpg", L"*.png"});
    for (const wchar_t* type : {L"*.bmp", L"*.gif", L"*.jpg", L"*.png"})
        params.filters.AddFileType(type);
    // Refill will load the controls anew, so the current video's settings are stored first. If
    // they are refused, the file dialog doesn't open at all.
    const auto chosen = StoreImageSettings(Messages::Shown) ? ChooseFilesToOpen(params, *this) : std::nullopt;
    if (!chosen || !info_->AddPicture(chosen->paths.front()))
        return;
    // A new picture arrives at the end. The rotation brings it to the front and keeps the order of
    // the rest: A, B, C, new becomes new, A, B, C.
    if (place_ == NewPictures::InFront)
        std::ranges::rotate(info_->pictures, info_->pictures.end() - 1);
    Refill(static_cast<int>(info_->pictures.size()) - 1);
}

bool ImagesPage::OnCommand(ItemId id, Notice notice)
{
    if (!info_)
        return false;
    if (id == items_.on_click && notice == Notice::Chosen && GetCurrent()) {
        // The kind goes into the picture at once, since StoreImageSettings reads it there to
        // decide whether there is a link to check.
        GetCurrent()->kind = static_cast<CVX_VornProjectPicture::Kind>(on_click_.GetCurSel());
        OnVideoTypeChanged();
        strip_.ShowThumbnails(info_);
    } else if (id == items_.video_type && notice == Notice::Chosen) {
        OnVideoTypeChanged();
    } else if (id == items_.add) {
        OnAdd();
    } else if (id == items_.remove && info_->RemovePicture(current_)) {
        // The entry before the removed one becomes current. After the first was removed this asks
        // for -1, which Refill turns into 0.
        Refill(current_ - 1);
    } else if (id == items_.remove_all) {
        info_->RemoveOptionalPictures();
        Refill(0);
    } else if (id == items_.up && StoreImageSettings(Messages::Shown) && info_->MovePictureUp(current_)) {
        // The settings are stored while current_ still names the picture's old place. The
        // selection then follows it to the new one.
        Refill(current_ - 1);
    } else if (id == items_.down && StoreImageSettings(Messages::Shown) && info_->MovePictureDown(current_)) {
        Refill(current_ + 1);
    }
    return true;
}

// The list is left to finish its change first: the choice may be taken back.
void ImagesPage::OnRowChanged(ItemId, RowChange, int)
{
    // Ignores the changes the page makes itself, as ShowEntry sets current_ before it selects the
    // row.
    if (list_.GetSelectedIndex() == current_)
        return;
    Later([this] {
        // Read only now, so that several changes in a row count as one, with the last selection.
        const int chosen = list_.GetSelectedIndex();
        if (GetCurrent())
            list_.SelectItem(current_); // further changes find nothing to do while a message box stands
        SelectEntry(chosen);
    });
}

// ---- Help ----

void HelpPage::OnInitDialog()
{
    // In the order of ProjectHelpType, whose values are used as line numbers.
    AttachChoice(type_, items_.type, *this, {text::None, text::TextType, text::HTML});
    AttachBox(text_, items_.text, *this, longest_text);
    list_.Attach(items_.list, *this);
    list_.AddColumnById(text::File, list_.GetWidth() * 2 / 3);
    list_.AddColumnById(text::Type, list_.GetWidth() / 3 - theme::ScrollBarWidth);

    // The text takes the place of the files and their buttons.
    CVX_Rect room = list_.GetRectInParent();
    // Leaves the same margin on the right as on the left: a list that starts at 10 on a page 400
    // wide gives a right edge of 390.
    room.right = GetSize().cx - room.left;
    text_.SetRect(room);
}

void HelpPage::Show(CVX_VornProjectInfo* info)
{
    // Without a project OnCommand ignores the notice that filling the text box sends. Otherwise
    // the new text would be written into the project shown before.
    info_ = nullptr;
    type_.SetCurSel(info ? static_cast<int>(info->help_type) : 0);
    text_.SetText(info ? info->help_text.GetText() : L"");
    info_ = info;
    RefillList(-1);
}

// A negative index selects nothing. ShowControls comes last, because the remove buttons depend on
// the rows and the selection.
void HelpPage::RefillList(int selected)
{
    list_.DeleteAllItems();
    for (int row = 0; info_ && row < std::ssize(info_->help_files); row++) {
        std::wstring type = info_->help_files[row].GetExtension();
        std::ranges::transform(type, type.begin(), ToUpper);
        list_.InsertItem({.index = row, .text = info_->help_files[row].GetFileName()});
        list_.SetItem({row, 1, type});
    }
    if (selected >= 0)
        list_.SelectItem(selected);
    ShowControls();
}

void HelpPage::ShowControls()
{
    const ProjectHelpType type = info_ ? info_->help_type : ProjectHelpType::None;
    type_.Enable(info_);
    // The text box and the file list share one place, and the type decides which of them shows.
    // With no help neither does.
    text_.Show(type == ProjectHelpType::Text);
    ShowItems(*this, {items_.preview}, type != ProjectHelpType::None);
    ShowItems(*this, {items_.list, items_.add, items_.remove, items_.remove_all}, type == ProjectHelpType::Html);
    EnableItems(*this, {items_.remove}, list_.GetSelectedIndex() >= 0);
    EnableItems(*this, {items_.remove_all}, list_.GetItemCount() > 0);
}

void HelpPage::OnAdd()
{
    CVX_FileDialogParams params{.several_files = true};
    params.filters.AddFilter(ProgramText(text::WebFilesHtmlCssJpgGif),
                             {L"*.html", L"*.css", L"*.jpg", L"*.gif", L"*.png"});
    for (const wchar_t* type : {L"*.html", L"*.css", L"*.jpg", L"*.gif", L"*.png"})
        params.filters.AddFileType(type);
    params.filters.AddAllFiles();
    std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, *this);
    if (!chosen)
        return;
    // The files of one choice are added in the order of their names, whatever order the file
    // dialog gave them in. A file already in the list isn't added again.
    std::ranges::sort(chosen->paths, CompareFileNamesLess);
    for (const CVX_FilePath& file : chosen->paths)
        info_->help_files.AddUnique(file);
    RefillList(list_.GetSelectedIndex());
}

bool HelpPage::OnCommand(ItemId id, Notice notice)
{
    const int row = list_.GetSelectedIndex();
    if (!info_)
        return false;
    if (id == items_.type && notice == Notice::Chosen) {
        info_->help_type = static_cast<ProjectHelpType>(type_.GetCurSel());
        ShowControls();
    } else if (id == items_.text && notice == Notice::Edited) {
        info_->help_text = text_.GetText();
    } else if (id == items_.add) {
        OnAdd();
    } else if (id == items_.remove && row >= 0) {
        info_->help_files.erase(info_->help_files.begin() + row);
        // Selects the file before the removed one. Removing row 0 gives -1, so nothing is selected
        // and "remove" is disabled until the user picks a row.
        RefillList(row - 1);
    } else if (id == items_.remove_all) {
        info_->help_files.Clear();
        RefillList(-1);
    } else if (id == items_.preview && !on_preview_()) {
        // The condition itself runs the preview; this branch is reached only when that has failed.
        ShowErrorMessageById(*this, text::Error, text::FailedToGenerateHelp);
    }
    return true;
}

void HelpPage::OnRowChanged(ItemId, RowChange, int)
{
    // The remove button depends on whether a row is selected.
    ShowControls();
}
