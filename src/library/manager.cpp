// What all managers do.
#include "library/managers.h"

#include "foundation/language.h"
#include "foundation/log_file.h"
#include "foundation/user_folders.h"
#include "library/file_entries.h"
#include "platform/system/file_bytes.h"
#include "platform/system/files.h"

#include <algorithm>
#include <ctime>
#include <dirent.h>
#include <utility>

namespace {

using Order = CVX_VornFileEntry::Order;

// And shortcuts. This is done for every folder of the user's at once, so no plain file is looked at.
CVX_FilePathList ListSubfolders(const CVX_FilePath& folder)
{
    CVX_FilePathList found;
    DIR* listing = opendir(NativePath(folder.GetPath()).c_str());
    // A folder that can't be opened looks like an empty one; ScanSubfolders then deletes the
    // entries of its subfolders, except bundles.
    if (!listing)
        return found;
    while (const dirent* item = readdir(listing)) {
        CVX_FilePath path;
        // The type in the listing settles plain files and real folders without asking the disk.
        // Links, and entries whose type the file system doesn't tell, go on to IsFolder and
        // IsShortcut. The test for a dot also leaves out "." and "..", which would make the scan
        // run in circles.
        if (item->d_type != DT_REG && item->d_name[0] != '.' &&
            path.CombineFolder(FromFileBytes(item->d_name), folder) &&
            (item->d_type == DT_DIR || path.IsFolder() || (path.IsShortcut() && path.HasExtension({L"lnk"}))))
            found.push_back(std::move(path));
    }
    closedir(listing);
    return found;
}

const CVX_FilePath& PlaceOf(const CVX_VornFileEntry& folder) // in the folder above it
{
    const bool is_shortcut = folder.subkind == FolderKind::Shortcut;
    // A shortcut's `file` is its target, so its own path has to come from the derived class. The
    // cast relies on the subkind Shortcut being given to no other class.
    return is_shortcut ? static_cast<const CVX_VornFileEntryFolderShortcut&>(folder).shortcut : folder.file;
}

// Device and number stay the same whichever path or link leads to a folder, so they tell whether
// two entries mean the same one.
std::pair<uint64_t, uint64_t> IdentityOf(const FileStamp& stamp)
{
    return {stamp.device, stamp.number};
}

std::pair<uint64_t, uint64_t> IdentityOf(const CVX_VornFileEntry& folder)
{
    return IdentityOf(folder.stamp);
}

bool HasContents(const CVX_VornFileEntry& folder) // entries of files, or of bundles
{
    return folder.is_scanned || !folder.Files().empty() ||
           std::ranges::any_of(folder.Subfolders(), &CVX_VornFileEntry::IsBundle);
}

// Searches depth first. The remembered identity is compared first, as that costs nothing; the disk
// is asked only on a match, because the path may lead to another folder by now. Virtual folders
// are passed over with all that is below them.
CVX_VornFileEntry* FindFolderByIdentity(const CVX_VornFileEntry& top, std::pair<uint64_t, uint64_t> identity,
                                        bool with_contents)
{
    for (CVX_VornFileEntry* folder : top.Subfolders()) {
        if (folder->IsVirtualFolder())
            continue;
        if (IdentityOf(*folder) == identity && IdentityOf(FileStamp::Of(folder->file)) == identity &&
            (!with_contents || HasContents(*folder)))
            return folder;
        if (CVX_VornFileEntry* deeper = FindFolderByIdentity(*folder, identity, with_contents))
            return deeper;
    }
    return nullptr;
}

// A change in the same moment as the last look wouldn't show in the folder's time.
FileStamp StampOfFolder(const CVX_FilePath& folder)
{
    // A folder changed at second 100 and read at 101 gets the time 0, which won't match the next
    // time IndexFolder compares, so it is read again. Read at 102, it keeps its time.
    constexpr int64_t settled_after = 2;
    FileStamp stamp = FileStamp::Of(folder);
    if (std::time(nullptr) - stamp.seconds < settled_after)
        stamp.seconds = 0;
    return stamp;
}

// Climbs from the parent, which is compared too, up to the first entry that is no folder; that is
// the root at the latest.
bool LiesInItself(const CVX_VornFileEntry& folder, const CVX_VornFileEntry& parent)
{
    for (const CVX_VornFileEntry* above = &parent; above && above->IsFolder(); above = above->GetParent()) {
        if (IdentityOf(*above) == IdentityOf(folder))
            return true;
    }
    return false;
}

// The entry of a file directly in the folder; a bundle is one of its subfolders.
CVX_VornFileEntry* FindChild(const CVX_VornFileEntry& folder, const CVX_FilePath& file)
{
    for (CVX_VornFileEntry* entry : folder.Files()) {
        if (entry->file.GetPath() == file.GetPath())
            return entry;
    }
    return folder.FindSubfolderByPath(file);
}

// What goes into the index for one file: the parts of a bundle, or else the entry itself.
EntryLinks ContentsOf(CVX_VornFileEntry& file)
{
    return file.IsBundle() ? file.Files() : EntryLinks{&file};
}

bool IsSinglePackageOfUser(const CVX_VornFileEntry& entry)
{
    return (entry.kind == EntryKind::Design || entry.kind == EntryKind::Pattern) && !entry.IsBundlePart() &&
           !entry.is_built_in;
}

bool IsInTestFolder(const CVX_VornFileEntry& entry)
{
    // The slash keeps out a neighbour whose name merely begins the same, such as "dtest2" beside
    // "dtest".
    return entry.file.GetPath().starts_with(GetLibraryTestFolder().GetPath() + L"/");
}

// Looks at the folder itself and then at each one above it; null, above the root, ends the climb
// with false.
bool IsBehindShortcut(const CVX_VornFileEntry* folder)
{
    return folder && (folder->subkind == FolderKind::Shortcut || IsBehindShortcut(folder->GetParent()));
}

// What a shortcut points to may be a backup: the library neither takes a file from there nor writes over one.
bool MayBeMoved(const CVX_VornFileEntry& entry, const CVX_VornFileEntry& folder)
{
    // The folder is passed separately because a newly read entry has no parent yet.
    return IsSinglePackageOfUser(entry) && !IsInTestFolder(entry) && !IsBehindShortcut(&folder);
}

} // namespace

CVX_FilePath GetLibraryTestFolder()
{
    return GetTempFilePath(L"dtest", true);
}

CVX_VornMyLibraryManager::CVX_VornMyLibraryManager(LibraryKind kind, CVX_VornLibraryDatabase& database,
                                                   const CVX_VornAppFolderSet& folders)
    : kind_(kind), folders_(folders), database_(database), favorites_(folders), recent_downloads_(folders)
{
}

// The top of the tree

bool CVX_VornMyLibraryManager::AddFavoritesFolder(std::wstring_view list_name)
{
    // The folder is added even if its list can't be opened; the result speaks only of the list.
    // OpenFolder fills it.
    root_.AddChild(std::make_unique<CVX_VornFileEntryFolder>(FolderKind::Favorites, L"Favorites"));
    return favorites_.OpenFavorites(list_name);
}

bool CVX_VornMyLibraryManager::AddRecentDownloadsFolder(std::wstring_view list_name)
{
    root_.AddChild(std::make_unique<CVX_VornFileEntryFolder>(FolderKind::RecentDownloads, L"Recent Downloads"));
    return recent_downloads_.OpenRecentDownloads(list_name);
}

CVX_VornFileEntry& CVX_VornMyLibraryManager::AddTopFolder(FolderKind kind, const CVX_FilePath& path)
{
    CVX_VornFileEntry& folder = root_.AddChild(std::make_unique<CVX_VornFileEntryFolder>(kind));
    // The result isn't looked at: a top folder that is missing from the disk still gets its entry.
    folder.SetFile(path);
    folder.is_built_in = kind == FolderKind::ProgramLibrary;
    return folder;
}

void CVX_VornMyLibraryManager::BuildTree()
{
    // The flag is set before the scan, so the tree is built once, and top folders added later
    // aren't scanned here. OpenFolder catches up with their subfolders.
    if (std::exchange(is_built_, true))
        return;
    // Shared by all top folders, so that a shortcut from one into another that was already walked
    // isn't followed.
    VisitedFolders visited;
    for (CVX_VornFileEntry* top : root_.Subfolders()) {
        if (IsUserFolder(*top))
            ScanSubfolders(*top, visited);
    }
}

void CVX_VornMyLibraryManager::AddUserFolder(FolderKind kind, const CVX_FilePath& path)
{
    user_folder_ = &AddTopFolder(kind, path);
}

CVX_VornFileEntry& CVX_VornMyLibraryManager::LoadLibrary(EntryKind content)
{
    DebugLog("Load VORN Lib");
    CVX_VornFileEntry& folder = AddTopFolder(FolderKind::ProgramLibrary, GetProgramLibraryFolder(folders_, content));
    // Comes after AddTopFolder, whose SetFile takes the title from the path.
    folder.title = L"VORN Library";
    ScanFolder(folder);
    DebugLog("Load VORN Lib Done");
    return folder;
}

CVX_VornFileEntry& CVX_VornMyLibraryManager::LoadTestFolder()
{
    CVX_VornFileEntry* folder = root_.FindSubfolderByPath(GetLibraryTestFolder());
    if (!folder) {
        folder = &AddTopFolder(FolderKind::Test, GetLibraryTestFolder());
        folder->title = L"** Testing **";
    }
    return OpenFolder(*folder);
}

// Folders

CVX_VornFileEntry& CVX_VornMyLibraryManager::FindFirstEntryOf(CVX_VornFileEntry& folder)
{
    // Of all entries that stand for one folder of the disk, one is chosen to hold the files, so
    // that they aren't loaded once for each link.
    CVX_VornFileEntry* first = FindFolderOnDisk(folder.file, IdentityOf(folder));
    return first ? *first : folder;
}

// Links give one folder many paths, of which one has its contents. One that is away has only its path.
CVX_VornFileEntry* CVX_VornMyLibraryManager::FindFolderOnDisk(const CVX_FilePath& path, FolderIdentity identity)
{
    // The first round accepts only an entry that has contents, the second any with the same
    // identity. An identity of zeros, of a folder that is away, skips both and leaves the search
    // to the path.
    for (const bool with_contents : {true, false}) {
        CVX_VornFileEntry* known =
            identity == FolderIdentity() ? nullptr : FindFolderByIdentity(root_, identity, with_contents);
        if (known)
            return known;
    }
    return root_.FindFolder(path);
}

// The files may end up in another entry of the same folder than the one passed in, so callers have
// to go on with the one returned.
CVX_VornFileEntry& CVX_VornMyLibraryManager::OpenFolder(CVX_VornFileEntry& folder)
{
    BuildTree();
    if (folder.subkind == FolderKind::Favorites) {
        DebugLog("Load Lib Favortites");
        LoadList(folder, favorites_);
    } else if (folder.subkind == FolderKind::RecentDownloads) {
        DebugLog("Load Lib Recent Downloads");
        LoadList(folder, recent_downloads_);
    }
    if (folder.IsVirtualFolder() || folder.file.IsEmpty())
        return folder;

    CVX_VornFileEntry& first = FindFirstEntryOf(folder);
    VisitedFolders visited;
    // The subfolders of the program's own folders aren't listed; only their files are read.
    if (!first.is_built_in)
        ScanSubfolders(first, visited);
    if (&first != &folder && !folder.Subfolders().empty()) // which stand below each way to the folder
        ScanSubfolders(folder, visited);
    ScanFolder(first);
    return first;
}

void CVX_VornMyLibraryManager::LoadList(CVX_VornFileEntry& folder, CVX_VornLibraryListDatabase& list)
{
    EntryLinks entries;
    list.Load(entries, *this);
    folder.ClearReferences();
    // An entry that the list names twice is shown once, as AddReference refuses the second.
    for (CVX_VornFileEntry* entry : entries)
        folder.AddReference(*entry);
    DebugLog("Load done");
}

void CVX_VornMyLibraryManager::ScanSubfolders(CVX_VornFileEntry& folder, VisitedFolders& visited)
{
    // Marked before going down, so that a shortcut further below that leads back here isn't
    // followed.
    visited.insert(IdentityOf(folder));
    std::set<std::wstring> unknown;
    for (const CVX_FilePath& path : ListSubfolders(folder.file))
        unknown.insert(path.GetPath());
    // Goes over a copy, because DeleteEntry changes the folder's own list.
    for (CVX_VornFileEntry* known : EntryLinks(folder.Subfolders())) {
        // Erasing does two things: a subfolder still on the disk leaves `unknown`, and one that
        // isn't there erases nothing and loses its entry. What remains in `unknown` is new.
        // Bundles are files, which the listing leaves out, so ScanFolder deals with them.
        if (!known->IsBundle() && unknown.erase(PlaceOf(*known).GetPath()) == 0)
            DeleteEntry(*known);
    }

    for (const std::wstring& text : unknown) {
        const CVX_FilePath path(text);
        const bool is_shortcut = path.IsShortcut();
        EntryPtr entry = is_shortcut ? std::make_unique<CVX_VornFileEntryFolderShortcut>()
                                     : std::make_unique<CVX_VornFileEntryFolder>();
        if (!entry->SetFile(path))
            continue;
        // Shortcuts can lead in circles. One that does is listed, so that it can be removed, but not followed.
        const bool is_circle = LiesInItself(*entry, folder);
        // A link that leads to a folder above it and is no shortcut is left out altogether.
        if (is_circle && !is_shortcut)
            continue;
        CVX_VornFileEntry& added = folder.AddChild(std::move(entry), Order::ByTitle);
        // Real folders are always walked. Of two shortcuts to the same place, the first is
        // followed and the second is listed with nothing below it.
        if (!is_shortcut || (!is_circle && !visited.contains(IdentityOf(added))))
            ScanSubfolders(added, visited);
    }
}

void CVX_VornMyLibraryManager::ScanFolder(CVX_VornFileEntry& folder)
{
    folder.is_scanned = true;
    // Taken before the files are listed: a change during the reading then gives the folder a later
    // time than the one kept here, and IndexFolder reads it again.
    folder.stamp = StampOfFolder(folder.file);
    CVX_FilePathList files;
    const bool is_there = folder.file.ListFolder(files);
    if (!is_there)
        DebugLog("Folder does not exist");
    // The disk gives the files in no set order. Sorted, they are added in the same order each
    // time, which matters when two of them are copies of one package.
    std::ranges::sort(files, {}, &CVX_FilePath::GetPath);
    const Database::Batch batch(database_.GetConnection());
    if (!files.empty())
        database_.RememberDrive(folder.file);

    // Bundles are files on the disk but stand among the subfolders, so they are added to those to
    // be checked.
    EntryLinks known = folder.Files();
    std::ranges::copy_if(folder.Subfolders(), std::back_inserter(known), &CVX_VornFileEntry::IsBundle);
    std::set<std::wstring> unchanged;
    for (CVX_VornFileEntry* entry : known) {
        // An unchanged file keeps its entry, and pointers to it stay good. A changed one loses its
        // entry here and is read anew in the loop below, as it is still in `files`.
        if (FileStamp::Of(entry->file) == entry->stamp) {
            unchanged.insert(entry->file.GetPath());
            continue;
        }
        // The database forgets a file only if the folder could be listed. When a drive is away,
        // the entries go but what is stored about the files stays.
        if (is_there && database_.IsGone(entry->file))
            database_.RemoveFile(entry->file);
        DeleteEntry(*entry);
    }
    for (const CVX_FilePath& file : files) {
        if (unchanged.contains(file.GetPath()))
            continue;
        DebugLog("Found: %s", file.GetPath());
        AddNewFile(file, folder);
    }
}

CVX_VornFileEntry* CVX_VornMyLibraryManager::AddFolder(const CVX_FilePath& path)
{
    BuildTree();
    // The path may be that of a file, as ImportFile passes it; then its folder is meant.
    const CVX_FilePath folder = path.IsFolder() ? path : CVX_FilePath(path.GetFolder());
    if (CVX_VornFileEntry* known = FindFolderOnDisk(folder, IdentityOf(FileStamp::Of(folder))))
        return known;
    const CVX_FilePath above(folder.GetFolder());
    const std::wstring name = folder.GetFileName();
    // ListSubfolders leaves out names with a dot in front, so looking for one would be in vain. A
    // path with nothing above it ends the recursion.
    const bool is_listed = !name.starts_with(L'.') && folder.IsFolder() && !above.IsEmpty();
    // With /a known, /a/b/c asks for /a/b, which asks for /a. Then /a is scanned and gives b, and
    // b is scanned and gives c.
    CVX_VornFileEntry* parent = is_listed ? AddFolder(above) : nullptr;
    if (!parent || parent->is_built_in)
        return nullptr;
    VisitedFolders visited;
    ScanSubfolders(*parent, visited);
    for (CVX_VornFileEntry* entry : parent->Subfolders()) {
        // A shortcut is found by its own name, not by that of the folder it points to.
        if (PlaceOf(*entry).GetFileName() == name)
            return entry;
    }
    return nullptr;
}

void CVX_VornMyLibraryManager::IndexLibraryFolders()
{
    BuildTree();
    {
        const Database::Batch batch(database_.GetConnection());
        // Entries whose indexing failed earlier get another try, and leave the set once it works.
        // The braces end this batch before IndexFolder, since each ScanFolder opens its own.
        std::erase_if(unindexed_, [this](CVX_VornFileEntry* entry) { return database_.IndexFile(ContentsOf(*entry)); });
    }
    IndexFolder(root_);
}

void CVX_VornMyLibraryManager::IndexFolder(CVX_VornFileEntry& folder)
{
    const bool is_on_disk = folder.IsFolder() && !folder.IsVirtualFolder() && !folder.file.IsEmpty();
    const bool is_known = folder.is_scanned && folder.stamp == FileStamp::Of(folder.file);
    // Only a folder that is new or changed is read, and only through the entry that holds its
    // files; its other entries would just read the same files again.
    if (is_on_disk && !is_known && &FindFirstEntryOf(folder) == &folder)
        OpenFolder(folder);
    // Reading a folder can delete entries of files and bundles anywhere, but of real folders only those inside it.
    EntryLinks below = folder.Subfolders();
    // Bundles are taken out for that reason: reading one folder could delete a bundle whose
    // pointer still waits in this list.
    std::erase_if(below, [](const CVX_VornFileEntry* entry) { return entry->IsVirtualFolder(); });
    for (CVX_VornFileEntry* entry : below)
        IndexFolder(*entry);
}

// Files

CVX_VornFileEntry* CVX_VornMyLibraryManager::ImportFile(const CVX_FilePath& file)
{
    CVX_VornFileEntry* folder = IsRegularFile(file.GetPath()) ? AddFolder(file) : nullptr;
    CVX_FilePath path; // as the folder's entry has it, which may be a shortcut
    if (!folder || !path.CombineFolder(file.GetFileName(), folder->file))
        return nullptr;
    if (CVX_VornFileEntry* known = FindChild(*folder, path)) {
        // Importing an unchanged file again gives back its entry. A changed one is deleted and
        // read anew.
        if (known->stamp == FileStamp::Of(path))
            return known;
        DeleteEntry(*known);
    }
    const Database::Batch batch(database_.GetConnection());
    return AddNewFile(path, *folder);
}

EntryPtr CVX_VornMyLibraryManager::ReadOrRecall(const CVX_FilePath& file)
{
    // The file itself is read only when the database can't supply the entry; the result is then
    // stored for the next time. Null when neither works.
    EntryPtr entry = database_.RecallPackage(file);
    if (!entry && (entry = ReadFile(file)))
        database_.RememberPackage(*entry);
    return entry;
}

CVX_VornFileEntry* CVX_VornMyLibraryManager::AddNewFile(const CVX_FilePath& file, CVX_VornFileEntry& folder)
{
    EntryPtr entry = ReadOrRecall(file);
    if (!entry)
        return nullptr;
    const EntryLinks contents = ContentsOf(*entry);
    // Has to be set before MayBeMoved and HasOwnTags are asked, as both go by it.
    entry->is_built_in = folder.is_built_in;
    for (CVX_VornFileEntry* content : contents) {
        content->is_built_in = folder.is_built_in;
        if (folder.is_built_in && TranslateName(content->title) != content->title) // found as it is shown
            content->AddKeyword(TranslateName(content->title));
    }
    if (CVX_VornFileEntry* replaced = MayBeMoved(*entry, folder) ? ReplaceOldCopy(*entry) : nullptr)
        return replaced;
    // A file that another program has renamed is a new one, which may carry its tags itself.
    if (HasOwnTags(*entry) && !database_.ReadEntryInfo(*entry) && entry->kind == EntryKind::Svg)
        static_cast<CVX_VornFileEntrySvg&>(*entry).LoadOwnMetadata();
    // What can't be indexed now waits for IndexLibraryFolders. The pointer outlives the move
    // below, which passes on only the ownership, and AnnounceDeletion takes it out in time.
    if (!database_.IndexFile(contents))
        unindexed_.insert(entry.get());
    return &folder.AddChild(std::move(entry), Order::ByTitle);
}

// Puts a newly found copy of a package in the place of the one the library has: the file is moved
// over the old one, and a new entry takes over its folder and its place in the lists. Null means
// that nothing was replaced, and AddNewFile goes on with the new file where it lies.
CVX_VornFileEntry* CVX_VornMyLibraryManager::ReplaceOldCopy(const CVX_VornFileEntry& entry)
{
    CVX_VornFileEntry* old = database_.FindEntryByFileId(entry.GetFileId(), *this);
    // The database may be behind the disk, so the entry it finds must still have the same id and
    // an unchanged file. One and the same file is no copy.
    if (!old || !MayBeMoved(*old, *old->GetParent()) || IsSamePath(old->file, entry.file) ||
        old->GetFileId() != entry.GetFileId() || old->stamp != FileStamp::Of(old->file))
        return nullptr;
    // If the old file is from second 200 and the new one from 100, both stay where they are. With
    // equal times the new one is moved.
    if (entry.stamp.seconds < old->stamp.seconds) // the older of the two, whose folder was opened later
        return nullptr;
    // A copy, because the path is needed after DeleteEntry has destroyed `old`.
    const CVX_FilePath place = old->file;
    // The tree and the lists are still untouched here, so a failed move needs nothing undone.
    if (!CVX_FilePath(entry.file).MoveTo(place, true))
        return nullptr;

    // Asked before the removals below, after which `old` no longer exists.
    const bool was_favorite = favorites_.Contains(*old) || favorites_.Contains(entry);
    const bool was_recent = recent_downloads_.Contains(*old);
    CVX_VornFileEntry& folder = *old->GetParent();
    database_.RemoveFile(entry.file);
    database_.RemoveEntry(*old);
    DeleteEntry(*old);
    EntryPtr moved = ReadOrRecall(place);
    if (!moved)
        return nullptr;
    database_.IndexFile({moved.get()});
    if (was_favorite)
        favorites_.Add(*moved);
    if (was_recent)
        recent_downloads_.Add(*moved);
    return &folder.AddChild(std::move(moved), Order::ByTitle);
}

CVX_VornFileEntry* CVX_VornMyLibraryManager::FindOrCreateEntry(const CVX_FilePath& file, const std::wstring* title,
                                                               bool create)
{
    if (!IsRegularFile(file.GetPath()))
        return nullptr;
    const CVX_VornFileEntry* folder = root_.FindFolder(CVX_FilePath(file.GetFolder()));
    CVX_VornFileEntry* entry = folder ? FindChild(*folder, file) : nullptr;
    if (!entry && create)
        entry = ImportFile(file);
    if (!entry || !entry->IsBundle())
        return entry;
    // The parts of a bundle come from one file, so the title has to tell them apart; the first
    // match wins. Without a title, or with one that no part has, the search by path decides.
    for (CVX_VornFileEntry* part : entry->Files()) {
        if (title && part->title == *title)
            return part;
    }
    return entry->FindEntryByPath(file);
}

const CVX_VornFileEntry* CVX_VornMyLibraryManager::Search(std::wstring_view text)
{
    // Brings the index up to date first, so that files added since the last search are found too.
    IndexLibraryFolders();
    // The manager owns the results. A new search destroys the earlier ones, so callers must not
    // keep that pointer.
    results_ = database_.Search(text, *this);
    return results_.get();
}

// What the user does

bool CVX_VornMyLibraryManager::AddRecentDownload(const CVX_VornFileEntry& entry)
{
    if (!entry.IsBundle())
        return recent_downloads_.Add(entry);
    // A bundle is recorded by its parts. The first failure stops it, and parts recorded before
    // that stay in the list.
    return std::ranges::all_of(entry.Files(), [this](const auto* part) { return recent_downloads_.Add(*part); });
}

bool CVX_VornMyLibraryManager::HasOwnTags(const CVX_VornFileEntry& entry)
{
    return IsSinglePackageOfUser(entry) || (entry.kind == EntryKind::Svg && !entry.is_built_in);
}

bool CVX_VornMyLibraryManager::StoreTags(CVX_VornFileEntry& entry)
{
    // Comes first, so that after a failure the lists and the order in the folder are as before.
    if (!database_.UpdateEntryInfo(entry))
        return false;
    for (CVX_VornLibraryListDatabase* list : {&favorites_, &recent_downloads_}) {
        // Only a list that already has the entry gets it again with its new tags; tagging alone
        // doesn't put it in one.
        if (list->Contains(entry))
            list->Add(entry);
    }
    // The title may have changed, and a folder's entries stand in the order of their titles.
    if (entry.GetParent())
        entry.GetParent()->SortChildren();
    return true;
}

bool CVX_VornMyLibraryManager::CanDeleteFile(const CVX_VornFileEntry& entry)
{
    // The lock doesn't hold for a design without an id: a locked one with id 0 may be deleted, one
    // with id 7 may not. A part of a bundle can't go alone, as that would delete the whole file.
    const bool is_own_import = entry.kind == EntryKind::Design && entry.GetFileId() == 0;
    return !entry.IsFolder() && !entry.is_built_in && !entry.IsBundlePart() && (!entry.is_locked || is_own_import);
}

bool CVX_VornMyLibraryManager::DeleteFile(CVX_VornFileEntry& entry)
{
    // The entry goes only when the file is really deleted; after that the reference is no longer
    // valid.
    if (!CanDeleteFile(entry) || !entry.file.Delete())
        return false;
    RemoveEntry(entry);
    return true;
}

bool CVX_VornMyLibraryManager::IsUserFolder(const CVX_VornFileEntry& entry)
{
    return entry.IsFolder() && !entry.IsVirtualFolder() && !entry.is_built_in && !entry.file.IsEmpty() &&
           entry.subkind != FolderKind::Test;
}

bool CVX_VornMyLibraryManager::CanRemoveFolder(const CVX_VornFileEntry& entry)
{
    // The parent must be a folder, which the root isn't, so the top folders stay.
    if (!IsUserFolder(entry) || !entry.GetParent() || !entry.GetParent()->IsFolder())
        return false;
    // May go with all that is listed below it, since only the shortcut is deleted and not the
    // folder it points to. Other folders have to be empty.
    if (entry.subkind == FolderKind::Shortcut)
        return true;
    return !IsBehindShortcut(&entry) && entry.Files().empty() && entry.Subfolders().empty();
}

bool CVX_VornMyLibraryManager::RemoveFolder(CVX_VornFileEntry& folder)
{
    if (!CanRemoveFolder(folder))
        return false;
    // For a shortcut, folder.file is the target, so PlaceOf supplies the path of the shortcut
    // itself.
    if (!(folder.subkind == FolderKind::Shortcut ? PlaceOf(folder).Delete() : folder.file.RemoveFolder()))
        return false;
    DeleteEntry(folder);
    return true;
}

// Deleting entries

void CVX_VornMyLibraryManager::RemoveEntry(CVX_VornFileEntry& entry)
{
    // The lists and the database need the entry to know what to forget, so DeleteEntry, which
    // destroys it, comes last. Scans call DeleteEntry alone, and a file that is merely read again
    // stays a favorite.
    favorites_.Remove(entry);
    recent_downloads_.Remove(entry);
    database_.RemoveEntry(entry);
    DeleteEntry(entry);
}

// The caller has to keep what is returned: the manager holds only a weak pointer, so letting go of
// it ends the watch. Ended ones are cleared out at the next call.
CVX_VornMyLibraryManager::DeletionWatch
CVX_VornMyLibraryManager::WatchDeletions(std::function<void(CVX_VornFileEntry&)> on_deleted)
{
    std::erase_if(watches_, [](const auto& watch) { return watch.expired(); });
    auto watch = std::make_shared<DeletionWatch::element_type>(std::move(on_deleted));
    watches_.push_back(watch);
    return watch;
}

void CVX_VornMyLibraryManager::DeleteEntry(CVX_VornFileEntry& entry)
{
    // Announced while the entry and all below it still exist. DetachFromParent then returns the
    // owner, which is dropped at once and destroys them.
    AnnounceDeletion(entry);
    entry.DetachFromParent();
}

void CVX_VornMyLibraryManager::AnnounceDeletion(CVX_VornFileEntry& entry)
{
    // Children go along with their folder, so each is announced by itself, before the folder.
    for (const EntryLinks* children : {&entry.Files(), &entry.Subfolders()}) {
        for (CVX_VornFileEntry* child : *children)
            AnnounceDeletion(*child);
    }
    // The folders of favorites and recent downloads, directly below the root, only refer to
    // entries of others and would be left with a dangling pointer.
    for (CVX_VornFileEntry* top : root_.Subfolders()) {
        if (top->IsVirtualFolder())
            top->RemoveReference(entry);
    }
    unindexed_.erase(&entry);
    if (results_)
        results_->RemoveReference(entry);
    for (const auto& weak : watches_) {
        // The lock keeps the function alive while it runs. It must not call WatchDeletions, which
        // changes the list that this loop goes over.
        if (const DeletionWatch watch = weak.lock())
            (*watch)(entry);
    }
}
