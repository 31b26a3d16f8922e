/*
 * Implements the entries of the library tree: their files, keywords, links to one another,
 * thumbnails and the user's selection. A folder owns its children and also links them in separate
 * lists of files and subfolders, which sorting and searching use. The list of files may hold
 * references to entries owned elsewhere as well; the parent of an entry tells the two apart, so
 * changes to the tree must keep parent, ownership and lists in step.
 */
#include "library/entry.h"

#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t White = 0xFFFFFF;

// By the texts alone: a search compares thousands of paths.
CVX_VornFileEntry* FindByPath(const EntryLinks& entries, const CVX_FilePath& path)
{
    // A slash at the end makes no difference, so "/a/b/" finds "/a/b". An empty path matches
    // nothing, not even an entry without a file.
    const std::wstring_view wanted = WithoutLastSlash(path.GetPath());
    for (CVX_VornFileEntry* entry : entries) {
        if (WithoutLastSlash(entry->file.GetPath()) == wanted && !wanted.empty())
            return entry;
    }
    return nullptr;
}

bool ComesBefore(const CVX_VornFileEntry* a, const CVX_VornFileEntry* b)
{
    return IsLessIgnoringCase(a->title, b->title);
}

} // namespace

// Fits the picture into the area with its proportions kept, and centres it. A picture of 400 x 200
// in an area of 100 x 100 gets the scale 0.25, so it is drawn as 100 x 50 and 25 below the top.
// Without enlarge, a smaller picture keeps its size.
bool DrawFittedPicture(const CVX_Image& picture, CVX_GraphicsContext& context, const CVX_Rect& area, bool enlarge)
{
    if (picture.IsEmpty() || area.IsEmpty())
        return false;
    double scale = std::min(double(area.Width()) / picture.width, double(area.Height()) / picture.height);
    if (!enlarge)
        scale = std::min(scale, 1.0);
    // At least one pixel remains: 1000 x 2 at a scale of 0.1 would round to a height of 0.
    const double width = std::max(1.0, std::round(picture.width * scale));
    const double height = std::max(1.0, std::round(picture.height * scale));

    CVX_Image resized;
    // Resized to the fineness of the target, so that no detail is lost there. With a fineness of
    // 2, 100 x 50 becomes 200 x 100, and the scale of 0.5 below brings it back to 100 x 50. If
    // resizing yields nothing, the original is drawn through the same scaling.
    picture.ResizedCopy(resized, int(width * context.Fineness()), int(height * context.Fineness()));
    const CVX_Image& shown = resized.IsEmpty() ? picture : resized;
    CVX_GraphicsContext surface;
    if (!surface.Create(shown.width, shown.height, SurfaceKind::Picture))
        return false;
    surface.DrawImage(shown, 0, 0);

    cairo_t* cairo = context.Cairo();
    cairo_save(cairo);
    cairo_translate(cairo, area.left + (area.Width() - int(width)) / 2, area.top + (area.Height() - int(height)) / 2);
    cairo_scale(cairo, width / shown.width, height / shown.height);
    cairo_set_source_surface(cairo, surface.Surface(), 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
    return true;
}

// The file

bool CVX_VornFileEntry::SetFile(const CVX_FilePath& path)
{
    file = path;
    stamp = FileStamp::Of(path);
    // The title starts out as the file name, so a title known from elsewhere has to be set after
    // this call.
    title = name = path.GetFileName();
    return true;
}

std::wstring CVX_VornFileEntry::GetDbPath() const
{
    // These tokens are stored in the rows of the index and must match its table of program
    // folders. Built-in entries of other kinds give their real folder.
    if (is_built_in && kind == EntryKind::Design)
        return L"<lib>";
    if (is_built_in && (kind == EntryKind::PatternImage || kind == EntryKind::Pattern))
        return L"<pat>";
    if (is_built_in && kind == EntryKind::Mat)
        return L"<mat>";
    return file.GetFolder();
}

std::unique_ptr<CVX_GraphicsContext> CVX_VornFileEntry::CreateThumbnailBitmap(int width, int height)
{
    auto bitmap = std::make_unique<CVX_GraphicsContext>();
    if (!bitmap->Create(width, height, SurfaceKind::Window))
        return nullptr;
    bitmap->FillAll(White);
    // Drawing may load the content. It is unloaded again if it wasn't loaded before, also when
    // drawing fails, while content that was already in use stays.
    const bool was_loaded = IsContentLoaded();
    const bool is_drawn = DrawThumbnail(*bitmap, {0, 0, width, height});
    if (!was_loaded)
        UnloadContent();
    return is_drawn ? std::move(bitmap) : nullptr;
}

// Keywords

std::wstring CVX_VornFileEntry::GetKeywordsText() const
{
    std::wstring text;
    // Joined by single spaces, the same character at which SetKeywordsText splits.
    for (const std::wstring& keyword : keywords)
        text += text.empty() ? keyword : L" " + keyword;
    return text;
}

void CVX_VornFileEntry::SetKeywordsText(std::wstring_view text)
{
    keywords.clear();
    // For "cat  dog", with two spaces, the steps give "cat", an empty piece that AddKeyword
    // rejects, and "dog". At the last word, find yields npos, which is cut to the size; start then
    // lies past the end and the loop stops.
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find(L' ', start), text.size());
        AddKeyword(text.substr(start, end - start));
        start = end + 1;
    }
}

bool CVX_VornFileEntry::AddKeyword(std::wstring_view keyword)
{
    if (!keyword.empty())
        keywords.emplace_back(keyword);
    return !keyword.empty();
}

// The tree

CVX_VornFileEntry& CVX_VornFileEntry::GetRoot()
{
    return parent_ ? parent_->GetRoot() : *this;
}

CVX_VornFileEntry& CVX_VornFileEntry::AddChild(EntryPtr child, Order order)
{
    // Takes ownership; the child must not be null. The returned reference stays valid when the
    // vector grows, as the entry itself doesn't move.
    CVX_VornFileEntry& added = *children_.emplace_back(std::move(child));
    added.parent_ = this;
    // Bundles and shortcuts stay what they are, or their parts and their removal would go wrong.
    const bool in_downloads = subkind == FolderKind::Downloads || subkind == FolderKind::InDownloads;
    if (in_downloads && added.IsFolder() && added.subkind == FolderKind::Plain)
        added.subkind = FolderKind::InDownloads;
    EntryLinks& list = added.IsFolder() ? subfolders_ : files_;
    // Inserting by title requires a list that is sorted already. An entry with an equal title goes
    // behind those that are there.
    list.insert(order == Order::ByTitle ? std::ranges::upper_bound(list, &added, ComesBefore) : list.end(), &added);
    return added;
}

EntryPtr CVX_VornFileEntry::DetachFromParent()
{
    if (!parent_)
        return nullptr;
    // The link goes first, then ownership moves out before the slot is erased; erasing it at once
    // would destroy this very entry. The caller becomes the owner, and dropping the result deletes
    // the entry. A root gives null.
    std::erase(IsFolder() ? parent_->subfolders_ : parent_->files_, this);
    const auto place = std::ranges::find(parent_->children_, this, &EntryPtr::get);
    EntryPtr self = std::move(*place);
    parent_->children_.erase(place);
    parent_ = nullptr;
    return self;
}

// The parent of the entry stays as it is, so it still belongs to its own folder. A second
// reference to the same entry is refused.
bool CVX_VornFileEntry::AddReference(CVX_VornFileEntry& entry)
{
    if (std::ranges::find(files_, &entry) != files_.end())
        return false;
    files_.push_back(&entry);
    return true;
}

bool CVX_VornFileEntry::RemoveReference(const CVX_VornFileEntry& entry)
{
    // A child of this folder is refused, since its link must last as long as the folder owns it.
    // DetachFromParent is the way to remove it.
    return entry.parent_ != this && std::erase(files_, &entry) > 0;
}

void CVX_VornFileEntry::ClearReferences()
{
    std::erase_if(files_, [this](const CVX_VornFileEntry* entry) { return entry->parent_ != this; });
}

void CVX_VornFileEntry::SortChildren()
{
    // Stable, so entries with equal titles keep their order. Just the links are sorted; the order
    // of ownership doesn't change.
    std::ranges::stable_sort(files_, ComesBefore);
    std::ranges::stable_sort(subfolders_, ComesBefore);
}

bool CVX_VornFileEntry::IsVirtualFolder() const
{
    return IsBundle() || subkind == FolderKind::Favorites || subkind == FolderKind::RecentDownloads;
}

CVX_VornFileEntry* CVX_VornFileEntry::FindSubfolderByPath(const CVX_FilePath& path) const
{
    return FindByPath(subfolders_, path);
}

CVX_VornFileEntry* CVX_VornFileEntry::FindFolder(const CVX_FilePath& path) const
{
    // Direct subfolders are compared before the search descends into them one by one. The folder
    // it is called on is not compared itself.
    CVX_VornFileEntry* found = FindSubfolderByPath(path);
    for (auto folder = subfolders_.begin(); !found && folder != subfolders_.end(); ++folder)
        found = (*folder)->FindFolder(path);
    return found;
}

CVX_VornFileEntry* CVX_VornFileEntry::FindEntryByPath(const CVX_FilePath& path) const
{
    // Looks at the files here first, references included, and then in the subfolders. Folders
    // themselves are not matched; FindFolder does that.
    CVX_VornFileEntry* found = FindByPath(files_, path);
    for (auto folder = subfolders_.begin(); !found && folder != subfolders_.end(); ++folder)
        found = (*folder)->FindEntryByPath(path);
    return found;
}

// Folders

CVX_VornFileEntryFolder::CVX_VornFileEntryFolder(FolderKind folder_kind, std::wstring_view caption)
    : CVX_VornFileEntry(EntryKind::Folder)
{
    subkind = folder_kind;
    title = name = caption;
}

void CVX_VornFileEntryFolder::UnloadContent()
{
    for (CVX_VornFileEntry* entry : Files())
        entry->UnloadContent();
}

bool CVX_VornFileEntryFolderShortcut::SetFile(const CVX_FilePath& path)
{
    shortcut = path;
    CVX_FilePath target;
    if (!path.ResolveShortcut(target))
        return false;
    // From here on the entry stands for the target, while the title comes from the shortcut's own
    // name. It has to be set last, because SetFile overwrites it. If the target can't be resolved,
    // only the shortcut's path has been stored.
    CVX_VornFileEntry::SetFile(target);
    title = path.GetFileName(FlagIf(path.HasExtension({L"lnk"}), path_no_extension));
    return true;
}

// The selection

CVX_VornFileEntry* CVX_VornFileEntrySelection::Get(int index) const
{
    // Uses find, since the operator [] would add an empty item for an unknown index.
    const auto found = items.find(index);
    return found == items.end() ? nullptr : found->second;
}

bool CVX_VornFileEntrySelection::Set(int index, CVX_VornFileEntry* entry)
{
    if (!entry || index < 0)
        return false;
    // The index set last becomes the anchor. An entry already selected at that index is replaced.
    items[anchor = index] = entry;
    return true;
}

EntryLinks CVX_VornFileEntrySelection::GetEntries() const
{
    EntryLinks entries;
    for (const auto& [index, entry] : items)
        entries.push_back(entry);
    return entries;
}
