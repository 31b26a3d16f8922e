/*
 * Holds the items to be published, fills them from files or groups and checks them before export.
 * Each way of loading ends in TakeContents, which sets the source, then derives the cut type from
 * it and renders the preview. Items take a number from their owner and keep their preview under it
 * in the owner's picture folder, so the owner has to outlive them. A collection is marked by an
 * extra item at the front of the list, and the output type is read from that item alone. Validate
 * checks each item first and then compares their titles.
 */
#include "library/publishing/publish_data.h"

#include "formats/import/import_formats.h"
#include "formats/native/project_help.h"
#include "foundation/file_names.h"
#include "foundation/text_writer.h"
#include "library/online/online_service.h"
#include "platform/system/parallel.h"
#include "platform/system/text.h"

namespace {

ObjectPtr ImportDrawing(const CVX_FilePath& file)
{
    const ImportFormat* format = FindImportFormat(file.GetExtension());
    ObjectPtr design = format ? format->read(file, 0).object : nullptr;
    if (design)
        design->RefreshGeometry(0);
    return design;
}

} // namespace

PublishError CheckTitle(std::wstring_view title)
{
    // The length counts wchar_t units: 30 pass, 31 are too long.
    if (title.empty())
        return PublishError::NoTitle;
    return title.size() > longest_publish_title ? PublishError::TitleTooLong : PublishError::None;
}

std::wstring GetVideoEmbedAddress()
{
    return L"http://" + GetOnlineService().video_host + L"/embed";
}

bool IsValidVideoLink(std::wstring_view address, VideoType type)
{
    if (type == VideoType::VideoSite)
        return StartsWithIgnoreCase(address, GetVideoEmbedAddress());
    // For a direct video both the scheme and the extension count: a bare "clip.mp4" fails, and so
    // does a web page.
    return (StartsWithIgnoreCase(address, L"http://") || StartsWithIgnoreCase(address, L"https://")) &&
           CVX_FilePath(address).HasExtension({L"mp4", L"mov", L"mpg", L"mpeg4", L"mpg4", L"avi"});
}

// ---- Extra designs ----

// ---- An item ----

CVX_VornPublishItem::CVX_VornPublishItem(CVX_VornPublishData& owner)
    : preview_number(owner.next_preview_number_++), owner_(owner)
{
}

// Needs the owner's folder for the path. The owner declares pictures_ before items_, so its items
// are destroyed first.
CVX_VornPublishItem::~CVX_VornPublishItem()
{
    GetPreviewFile().Delete();
}

CVX_FilePath CVX_VornPublishItem::GetPreviewFile() const
{
    const CVX_FilePath& folder = owner_.pictures_.path;
    return folder.IsEmpty() ? folder : PathInside(folder, Format(L"pubpreview_%d.png", preview_number));
}

void CVX_VornPublishItem::TakeContents(PublishSource type, const CVX_FilePath& file, ObjectPtr design,
                                       std::wstring_view title)
{
    // Asked before object is replaced below: an item that already has an object keeps its title
    // when its contents change.
    if (!object)
        info.title = title;
    // LoadFont has stored the new font before it calls this, so a font is dropped only for other
    // contents.
    if (type != PublishSource::Font)
        font.reset();
    source_type = type;
    source_file = file;
    object = std::move(design);
    // Has to follow source_type, which decides the result: Cut holds for objects and drawings,
    // while an image becomes a pattern and a font stays a font. An earlier choice such as Mat is
    // lost.
    SetCutType(PackageKind::Cut);
    SetRequiredPreview();
}

bool CVX_VornPublishItem::LoadFont(const CVX_FilePath& file)
{
    // Read into a local first, so that a bad file leaves the former font in place.
    CVX_VornFont loaded;
    if (!loaded.CreateFromFile(file))
        return false;
    font = loaded;
    TakeContents(PublishSource::Font, file, nullptr, file.GetFileName(path_no_extension));
    return true;
}

bool CVX_VornPublishItem::LoadFromFile(const CVX_FilePath& file)
{
    if (file.HasExtension({L"ttf"}))
        return LoadFont(file);
    ObjectPtr design =
        file.HasExtension({L"svg", L"svgz", L"eps", L"ai", L"pdf", L"mtc"}) ? ImportDrawing(file) : nullptr;
    // The temporary picture only tests whether the file can serve as an image. A drawing that
    // fails to import gets this second chance too.
    if (!design && !CVX_VornProjectPicture().SetFile(file))
        return false;
    const PublishSource type = design ? PublishSource::Drawing : PublishSource::Image;
    TakeContents(type, file, std::move(design), file.GetFileName(path_no_extension));
    return true;
}

bool CVX_VornPublishItem::SetFromGroup(ObjectPtr group)
{
    if (!group)
        return false;
    // Copied before the group is moved into the call.
    const std::wstring name = group->name.ToStdString();
    TakeContents(PublishSource::Objects, {}, std::move(group), name);
    return true;
}

void CVX_VornPublishItem::SetCutType(PackageKind type)
{
    // The source wins over the wish. With objects or drawings, a wish for Pattern or Font is
    // ignored and the former type stays.
    if (source_type == PublishSource::Image)
        cut_type = PackageKind::Pattern;
    else if (source_type == PublishSource::Font)
        cut_type = PackageKind::Font;
    else if (type != PackageKind::Pattern && type != PackageKind::Font)
        cut_type = type;
}

bool CVX_VornPublishItem::SetRequiredPreview()
{
    return RenderPreview(GetPreviewFile()) && info.SetRequiredPicture(GetPreviewFile());
}

bool CVX_VornPublishItem::WriteHelpFiles(const CVX_FilePath& folder) const
{
    if (info.help_type != ProjectHelpType::Text)
        return WriteHelpIndexHtml(info, folder);
    CVX_HtmlWriter page;
    if (!page.Open(PathInside(folder, L"index.html"), true))
        return false;
    page.GetStream() << "<html><body>\n";
    page.WriteText(info.help_text.GetText());
    page.GetStream() << "</body></html>";
    return page.Close();
}

PublishError CVX_VornPublishItem::Validate()
{
    const PublishError of_title = CheckTitle(info.title);
    // A missing title stops every item, but a mat may exceed the length: 31 characters pass for
    // it.
    if (of_title == PublishError::NoTitle || (of_title != PublishError::None && cut_type != PackageKind::Mat))
        return of_title;
    if (info.category.IsEmpty())
        return PublishError::NoCategory;
    // The upper limit holds for all prices: 65535 cents, or 655.35, still passes.
    if (info.prices[0] < 0 || std::ranges::max(info.prices) > UINT16_MAX) // as packages hold them
        return PublishError::BadPrice;
    // Passing Cut for Pattern turns a drawing marked as a pattern back into a cut, while an image
    // becomes a pattern again.
    SetCutType(cut_type == PackageKind::Pattern ? PackageKind::Cut : cut_type);
    if (object)
        object->name = info.title;
    return PublishError::None;
}

CVX_VornPublishItem* CVX_VornPublishItemSelection::GetSingleItem() const
{
    const auto is_design = [](const CVX_VornPublishItem* item) { return !item->is_collection; };
    return std::ranges::count_if(*this, is_design) == 1 ? *std::ranges::find_if(*this, is_design) : nullptr;
}

// ---- All items ----

using Data = CVX_VornPublishData;

Data::Selection Data::SelectAll() const
{
    Selection all;
    for (const std::unique_ptr<Item>& item : items_)
        all.push_back(item.get());
    return all;
}

Data::Item* Data::GetCollectionItem() const
{
    return !items_.empty() && items_.front()->is_collection ? items_.front().get() : nullptr;
}

PublishOutput Data::GetOutputType() const
{
    return GetCollectionItem() ? PublishOutput::Collection : PublishOutput::Individual;
}

void Data::SetOutputType(PublishOutput type)
{
    if (type == GetOutputType())
        return;
    if (type == PublishOutput::Individual) {
        // The type differs from Individual, so the first item is the collection's. Its preview
        // file goes with it.
        items_.erase(items_.begin());
        return;
    }
    Item& collection = **items_.insert(items_.begin(), std::make_unique<Item>(*this));
    collection.is_collection = true;
    collection.info.title = L"Collection";
    collection.SetRequiredPreview();
}

Data::Item* Data::Keep(std::unique_ptr<Item> item)
{
    // Items live on the heap, so the pointer stays good while the list grows, until the item is
    // removed.
    return items_.emplace_back(std::move(item)).get();
}

Data::Item* Data::AddItemFromGroup(ObjectPtr group)
{
    auto item = std::make_unique<Item>(*this);
    return item->SetFromGroup(std::move(group)) ? Keep(std::move(item)) : nullptr;
}

std::vector<Data::Item*> Data::AddItemsFromFiles(std::span<const CVX_FilePath> files)
{
    std::vector<std::unique_ptr<Item>> read(files.size());
    // Made before the parallel part, since each constructor raises the owner's shared counter. The
    // workers then touch only their own slot.
    std::ranges::generate(read, [this] { return std::make_unique<Item>(*this); });
    ForEachInParallel(files.size(), [&](size_t i) {
        if (!read[i]->LoadFromFile(files[i]))
            read[i].reset();
    });
    std::vector<Item*> added;
    // Back on one thread, in the order of the files. If the second of three fails, the result is
    // item, null, item, and the list grows by two.
    for (std::unique_ptr<Item>& item : read)
        added.push_back(item ? Keep(std::move(item)) : nullptr);
    return added;
}

void Data::RemoveItems(const Selection& items)
{
    std::erase_if(items_,
                  [&](const auto& item) { return !item->is_collection && std::ranges::count(items, item.get()); });
}

void Data::SetArtist(std::wstring_view artist)
{
    for (const std::unique_ptr<Item>& item : items_)
        item->info.author = artist;
}

void Data::SetItemsCategory(std::wstring_view category)
{
    for (const std::unique_ptr<Item>& item : items_)
        item->info.category = category;
}

bool Data::Validate()
{
    for (const std::unique_ptr<Item>& item : items_) {
        if (last_error = item->Validate(); last_error != PublishError::None)
            return false;
    }
    for (auto item = items_.begin(); item != items_.end(); ++item) {
        const auto is_twin = [&](const auto& other) {
            return EqualsIgnoreCase(other->info.title, (*item)->info.title);
        };
        // Compares with earlier items only, so each pair is met once. "Rose" and "ROSE" clash, and
        // the collection's title counts as well.
        if (std::any_of(items_.begin(), item, is_twin)) {
            last_error = PublishError::SameTitle;
            return false;
        }
    }
    return true;
}
