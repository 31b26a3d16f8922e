/*
 * Takes paths apart and puts them together as text, and carries out the operations on the files
 * that they name. Nothing about a file is cached: existence and kind are asked of the disk at each
 * call. MoveTo, Rename and CreateShortcut build the new path first and store it only once the disk
 * operation has succeeded. The optional Storage says where the bytes are when they aren't at the
 * path; ReadAll, WriteAll and Exists go by the path even then.
 */
#include "foundation/file_path.h"

#include "foundation/wide_buffer.h"
#include "platform/system/file_bytes.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Where the extension with its "." begins; the end when there is none. "Version 1.2 final" has none.
size_t FindExtension(std::wstring_view path)
{
    // Whichever of the three comes last decides: in "/a.b/c" it is the slash, so the point in the
    // folder's name doesn't count.
    size_t point = path.find_last_of(L"./ ");
    return point != path.npos && path[point] == L'.' ? point : path.size();
}

std::wstring JoinPath(std::wstring_view folder, std::wstring_view name)
{
    std::wstring path(folder);
    AddBackslash(path);
    return path += name;
}

std::optional<struct stat> StatusOf(const std::wstring& path)
{
    return path.empty() ? std::nullopt : GetFileStatus(path);
}

bool RenameFile(const std::wstring& from, const std::wstring& to, bool overwrite)
{
    // On failure errno has to survive until the return, because MoveTo reads it to recognize
    // another disk. Without overwrite an existing target gives EEXIST, which ends the attempt;
    // only EINVAL, a file system without RENAME_NOREPLACE, leads to the check and plain rename
    // below.
    std::string source = NativePath(from), target = NativePath(to);
    if (overwrite)
        return rename(source.c_str(), target.c_str()) == 0;
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    // Some file systems can't do that in one step.
    return errno == EINVAL && access(target.c_str(), F_OK) != 0 && rename(source.c_str(), target.c_str()) == 0;
}

// The old file stays until the copy is complete; the copy keeps the time of the last change.
bool CopyFileTo(const std::wstring& from, const std::wstring& to, bool overwrite)
{
    auto status = StatusOf(from);
    // Only regular files are copied, which is why MoveTo can't bring a folder to another disk.
    if (!status || !S_ISREG(status->st_mode) || (!overwrite && StatusOf(to)))
        return false;
    int source = open(NativePath(from).c_str(), O_RDONLY | O_CLOEXEC);
    if (source < 0)
        return false;
    FileReplacement target(to);
    std::vector<char> block(1 << 20);
    ssize_t count = 0;
    // The loop repeats a read that a signal interrupted. It ends with count 0 at the end of the
    // file, below 0 when reading failed and above 0 when writing failed, so that one number tells
    // success from both failures.
    do {
        count = read(source, block.data(), block.size());
    } while ((count < 0 && errno == EINTR) || (count > 0 && target.Write(block.data(), static_cast<size_t>(count))));
    close(source);
    // Commit is reached only after a complete read; until then the old target stays in place.
    if (count != 0 || !target.Commit())
        return false;
    timespec times[] = {status->st_atim, status->st_mtim};
    // The result isn't asked: a copy whose times can't be set still counts as made.
    utimensat(AT_FDCWD, NativePath(to).c_str(), times, 0);
    return true;
}

// Where a file goes that is to be put at `destination`: into it when it is a folder.
std::wstring TargetOf(const CVX_FilePath& file, const CVX_FilePath& destination)
{
    // With "/a/x.svg" and the folder "/b" this gives "/b/x.svg". A destination that doesn't exist
    // is taken as the full path of the new file.
    return destination.IsFolder() ? JoinPath(destination.GetPath(), file.GetFileName()) : destination.GetPath();
}

bool DeleteFile(const std::string& path)
{
    if (unlink(path.c_str()) == 0)
        return true;
    // Kept at once, before another call can change errno. A success leaves the number of an
    // earlier failure standing.
    last_file_error = errno;
    return false;
}

} // namespace

// Copies and storage

CVX_FilePath::CVX_FilePath(const CVX_FilePath& other)
    : path_(other.path_), storage_(other.storage_ ? std::make_unique<Storage>(*other.storage_) : nullptr)
{
}

CVX_FilePath& CVX_FilePath::operator=(const CVX_FilePath& other)
{
    // The copy is complete before anything here changes, and is then moved in. So assigning an
    // object to itself works, and running out of memory leaves the old value.
    return *this = CVX_FilePath(other);
}

CVX_FilePath::Storage& CVX_FilePath::NeedStorage()
{
    if (!storage_)
        storage_ = std::make_unique<Storage>();
    return *storage_;
}

StorageKind CVX_FilePath::GetStorageKind() const
{
    if (!storage_)
        return StorageKind::Local;
    // Bytes in memory come before the drive: a file of a cloud drive that was given to SetMemory
    // reports Memory.
    return storage_->memory ? StorageKind::Memory : storage_->drive;
}

void CVX_FilePath::SetStorageKind(StorageKind kind, std::wstring_view local_copy)
{
    // Memory isn't recorded as a drive, since only SetMemory makes a file one in memory. Bytes
    // that are held already aren't touched here, and GetStorageKind goes on reporting Memory for
    // them.
    Storage& storage = NeedStorage();
    StorageKind drive = kind == StorageKind::Memory ? StorageKind::Local : kind;
    // The cloud data belong to one drive. Setting the same drive again keeps them, changing it
    // clears them.
    if (storage.drive != drive)
        storage.cloud_file = {};
    storage.drive = drive;
    // An earlier local copy is forgotten by each call, also by one that names none.
    storage.local_copy.reset();
    if (kind != StorageKind::Local && !local_copy.empty())
        storage.local_copy = local_copy;
}

const std::wstring* CVX_FilePath::GetLocalCopy() const
{
    // The pointer leads into the storage and ends with the next SetStorageKind, which resets the
    // copy.
    return storage_ && storage_->local_copy ? &*storage_->local_copy : nullptr;
}

const std::string* CVX_FilePath::GetMemory() const
{
    return storage_ && storage_->memory ? &*storage_->memory : nullptr;
}

void CVX_FilePath::SetMemory(std::string bytes)
{
    // Empty bytes count too: the optional then holds an empty string, and IsInMemory is true.
    NeedStorage().memory = std::move(bytes);
}

CVX_CloudDriveFileData* CVX_FilePath::GetCloudFile()
{
    // This asks for the drive and not for GetStorageKind, so that the data of a cloud file can be
    // reached even while its bytes are in memory.
    return storage_ && storage_->drive != StorageKind::Local ? &storage_->cloud_file : nullptr;
}

const CVX_CloudDriveFileData* CVX_FilePath::GetCloudFile() const
{
    // Casting const away is allowed here because the other overload only reads.
    return const_cast<CVX_FilePath*>(this)->GetCloudFile();
}

// The path

std::wstring CVX_FilePath::GetFolder(PathFlags flags) const
{
    // "/a/b/" and "/a/b" both give "/a". For "/a" the slash is at 0, and the max below keeps one
    // character, so the result is "/" and not empty. The root and a bare name have no folder.
    std::wstring_view path = WithoutLastSlash(path_);
    size_t slash = path.rfind(L'/');
    if (slash == path.npos || path == L"/")
        return {};
    std::wstring folder(path.substr(0, std::max<size_t>(slash, 1)));
    if (flags & path_slash)
        AddBackslash(folder);
    return folder;
}

std::wstring CVX_FilePath::GetFileName(PathFlags flags) const
{
    StorageKind kind = GetStorageKind();
    // For a file in memory the name comes from the local copy without being asked for, for one on
    // a cloud drive only with path_of_local_copy. When no copy is set, the path serves.
    bool of_copy = kind == StorageKind::Memory || (kind != StorageKind::Local && flags.Has(path_of_local_copy));
    std::wstring_view name = WithoutLastSlash(of_copy && GetLocalCopy() ? *GetLocalCopy() : path_);
    // Without a slash rfind gives npos, and npos + 1 is 0: nothing is removed.
    name.remove_prefix(name.rfind(L'/') + 1);
    if (flags & path_no_extension)
        name = name.substr(0, FindExtension(name));
    return std::wstring(name);
}

bool CVX_FilePath::CopyFileName(CVX_WideBuffer& out, PathFlags flags) const
{
    return out.Assign(GetFileName(flags).c_str());
}

std::wstring CVX_FilePath::GetExtension() const
{
    std::wstring name = GetFileName();
    size_t point = name.rfind(L'.');
    return point == name.npos ? std::wstring() : name.substr(point + 1);
}

bool CVX_FilePath::HasExtension(std::initializer_list<std::wstring_view> any) const
{
    const std::wstring own = GetExtension();
    return std::ranges::any_of(any, [&](std::wstring_view extension) { return EqualsIgnoreCase(extension, own); });
}

void CVX_FilePath::SetFileName(std::wstring_view name)
{
    // The slash comes from GetFolder, which adds none to an empty folder. A bare name is thus
    // replaced by a bare name and doesn't turn into a path from the root.
    path_ = GetFolder(path_slash) + std::wstring(name);
}

void CVX_FilePath::SetExtension(std::wstring_view extension)
{
    // An empty path stays empty, or it would become a file that consists of an extension alone.
    if (path_.empty())
        return;
    path_.resize(FindExtension(path_));
    if (!extension.starts_with(L'.'))
        path_ += L'.';
    path_ += extension;
}

bool CVX_FilePath::Combine(std::wstring_view name, std::wstring_view folder)
{
    // JoinPath builds a new string before the assignment, so the folder may be this object's own
    // path.
    path_ = JoinPath(folder, name);
    return true;
}

// Files and folders on the disk

bool CVX_FilePath::Exists() const
{
    return StatusOf(path_).has_value();
}

bool CVX_FilePath::IsFolder() const
{
    auto status = StatusOf(path_);
    return status && S_ISDIR(status->st_mode);
}

bool CVX_FilePath::CreateEmptyFile(bool overwrite) const
{
    return WriteAll({}, overwrite);
}

std::optional<std::string> CVX_FilePath::ReadAll() const
{
    return path_.empty() ? std::nullopt : ReadWholeFile(path_);
}

bool CVX_FilePath::WriteAll(std::string_view bytes, bool overwrite) const
{
    if (IsFolder() || (!overwrite && Exists()))
        return false;
    return ReplaceWholeFile(path_, bytes);
}

bool CVX_FilePath::Delete() const
{
    // lstat looks at the link itself, so that a link whose target is gone is still found and
    // deleted. A folder isn't removed here, as unlink refuses it.
    struct stat status = {};
    std::string path = NativePath(path_);
    return path_.empty() || lstat(path.c_str(), &status) != 0 || DeleteFile(path);
}

bool CVX_FilePath::MoveTo(const CVX_FilePath& destination, bool overwrite)
{
    std::wstring target = TargetOf(*this, destination);
    if (path_.empty() || target.empty())
        return false;
    // errno must be read right after RenameFile. Any error but EXDEV, such as an existing target,
    // ends the move before something is copied.
    if (!RenameFile(path_, target, overwrite)) {
        // On another disk it has to be copied.
        if (errno != EXDEV || !CopyFileTo(path_, target, overwrite))
            return false;
        Delete();
    }
    path_ = std::move(target);
    return true;
}

bool CVX_FilePath::CopyTo(const CVX_FilePath& destination, std::wstring_view new_name, bool overwrite,
                          CVX_FilePath* copy) const
{
    // With a new name the destination is taken as a folder without asking the disk.
    std::wstring target = new_name.empty() ? TargetOf(*this, destination) : JoinPath(destination.GetPath(), new_name);
    if (!CopyFileTo(path_, target, overwrite))
        return false;
    // The copy is known by its path alone; memory, local copy and cloud data aren't handed on.
    if (copy)
        *copy = CVX_FilePath(target);
    return true;
}

bool CVX_FilePath::Rename(std::wstring_view new_name)
{
    // The file stays in its folder, and an existing file of the new name makes this fail.
    std::wstring target = GetFolder(path_slash) + std::wstring(new_name);
    if (path_.empty() || new_name.empty() || !RenameFile(path_, target, false))
        return false;
    path_ = std::move(target);
    return true;
}

bool CVX_FilePath::CreateFolder() const
{
    // What exists already counts as success, so this may be called again. The process's umask
    // narrows the 0777.
    return Exists() || mkdir(NativePath(path_).c_str(), 0777) == 0;
}

bool CVX_FilePath::RemoveFolder() const
{
    return rmdir(NativePath(path_).c_str()) == 0;
}

bool CVX_FilePath::DeleteFolderContents(bool recursive) const
{
    // What lies behind a link belongs to somebody else: only the link goes.
    CVX_FilePathList entries;
    // The slash at the end has to go, because the system follows a link that is written with one
    // and would report the folder behind it.
    if (!IsFolder() || IsLink(WithoutLastSlash(path_)) || !ListFolder(entries))
        return false;
    // Failures of single entries aren't reported: true means that the folder could be listed.
    // Subfolders are emptied but stay, and so do entries that begin with ".", which ListFolder
    // leaves out.
    for (const CVX_FilePath& entry : entries) {
        if (IsLink(entry.path_) || !entry.IsFolder())
            DeleteFile(NativePath(entry.path_));
        else if (recursive)
            entry.DeleteFolderContents(true);
    }
    return true;
}

bool CVX_FilePath::ListFolder(CVX_FilePathList& list) const
{
    if (!Exists())
        return false;
    std::error_code error;
    // Entries are added to what the list holds, in no particular order. Given an error_code, the
    // iterator doesn't throw; an error ends the walk.
    for (fs::directory_iterator entry(NativePath(path_), error), end; !error && entry != end; entry.increment(error)) {
        std::wstring name = FromFileBytes(entry->path().filename().string());
        if (!name.starts_with(L'.'))
            list.push_back(CVX_FilePath(JoinPath(path_, name)));
    }
    return true;
}

CVX_FilePathList ListFilesOfKind(const CVX_FilePath& folder, std::wstring_view extension)
{
    CVX_FilePathList entries;
    folder.ListFolder(entries);
    std::erase_if(entries, [&](const CVX_FilePath& entry) {
        // The extension is compared first, since IsFolder has to ask the disk.
        return !EqualsIgnoreCase(entry.GetExtension(), extension) || entry.IsFolder();
    });
    return entries;
}

// Shortcuts

// A link to a file is as good as the file.
bool CVX_FilePath::IsShortcut() const
{
    auto target = StatusOf(path_);
    // What remains are links to folders and links whose target is gone.
    return IsLink(WithoutLastSlash(path_)) && !(target && S_ISREG(target->st_mode));
}

bool CVX_FilePath::ResolveShortcut(CVX_FilePath& target) const
{
    auto path = ReadLink(WithoutLastSlash(path_));
    // When there is no link to read, the target keeps its old path.
    if (path)
        target.SetPath(*path);
    return path.has_value();
}

bool CVX_FilePath::CreateShortcut(CVX_FilePath& link) const
{
    std::error_code error;
    // The link gets an absolute target, so it doesn't depend on the current folder. A link asked
    // for as "/d/Rose" is made as "/d/Rose.lnk", and the caller's path follows only on success.
    std::wstring target = FromFileBytes(fs::absolute(NativePath(path_), error).string());
    std::wstring file = link.path_ + L".lnk";
    if (path_.empty() || link.path_.empty() || !CreateLink(file, target))
        return false;
    link.path_ = std::move(file);
    return true;
}

// Lists

bool CVX_FilePathList::AddUnique(const CVX_FilePath& item)
{
    // IsSamePath also finds a second name of a listed file. It may ask the disk for each item, so
    // long lists take time.
    if (std::any_of(begin(), end(), [&](const CVX_FilePath& listed) { return IsSamePath(listed, item); }))
        return false;
    Add(item);
    return true;
}

void CVX_FilePathList::DeleteAll() const
{
    // RemoveFolder takes only empty folders, so the files in a folder have to stand before it in
    // the list. A link to a folder is deleted as a link.
    for (const CVX_FilePath& item : *this) {
        if (item.IsFolder() && !IsLink(item.GetPath()))
            item.RemoveFolder();
        else
            item.Delete();
    }
}

FileStamp FileStamp::Of(const CVX_FilePath& file)
{
    const auto status = StatusOf(file.GetPath());
    if (!status)
        return {};
    // Device and number are included because another file can take the place of the old one with
    // the same size and time.
    return {status->st_mtim.tv_sec, status->st_mtim.tv_nsec, status->st_size, status->st_dev, status->st_ino};
}

// Two paths

bool IsSamePath(const CVX_FilePath& a, const CVX_FilePath& b)
{
    // Equal text is enough, also for files that don't exist. Otherwise both must exist and share
    // device and number, as hard links do.
    if (WithoutLastSlash(a.GetPath()) == WithoutLastSlash(b.GetPath()))
        return true;
    auto first = StatusOf(a.GetPath()), second = StatusOf(b.GetPath());
    return first && second && first->st_dev == second->st_dev && first->st_ino == second->st_ino;
}

void AddBackslash(std::wstring& path)
{
    // An empty path gets no slash, as it would then mean the root.
    if (!path.empty() && path.back() != L'/')
        path += L'/';
}

std::wstring MakeRelativePath(const CVX_FilePath& base, const CVX_FilePath& target)
{
    std::wstring folder = base.IsFolder() ? base.GetPath() : base.GetFolder();
    // Between paths that aren't both absolute no way can be worked out, so the target is returned
    // as it is.
    if (!folder.starts_with(L'/') || !target.GetPath().starts_with(L'/'))
        return target.GetPath();
    fs::path to = fs::path(NativePath(target.GetPath())).lexically_normal();
    // This compares text and follows no links. From the folder "/a/d" the file "/a/b/c.svg"
    // becomes "../b/c.svg"; from "/a" it is "b/c.svg" and gets "./" in front.
    std::wstring relative =
        FromFileBytes(to.lexically_relative(fs::path(NativePath(folder)).lexically_normal()).string());
    return relative == L"." || relative == L".." || relative.starts_with(L"../") ? relative : L"./" + relative;
}

CVX_FilePath ResolveRelativePath(const CVX_FilePath& relative, const CVX_FilePath& base)
{
    // Documents come from other systems too, where an absolute path begins with "\" or "C:".
    std::wstring_view path = relative.GetPath();
    // The test for an empty path must come first, because substr(1, 1) throws on an empty view.
    if (path.empty() || path[0] == L'/' || path[0] == L'\\' || path.substr(1, 1) == L":")
        return relative;
    std::wstring result(WithoutLastSlash(base.IsFolder() ? base.GetPath() : base.GetFolder()));
    // Each part brings its own "/" along, so the root has to begin as nothing.
    if (result == L"/")
        result.clear();
    // With the folder "/a/b" and "../c/./d.svg", ".." cuts to "/a", "c" gives "/a/c", "." is
    // passed over, and the result is "/a/c/d.svg".
    while (!path.empty()) {
        std::wstring_view part = path.substr(0, path.find_first_of(L"/\\"));
        path.remove_prefix(std::min(part.size() + 1, path.size()));
        // At the root result is empty and rfind finds nothing; the min then keeps the size, so
        // ".." doesn't lead above the root.
        if (part == L"..")
            result.resize(std::min(result.rfind(L'/'), result.size()));
        else if (!part.empty() && part != L".")
            result.append(L"/").append(part);
    }
    return CVX_FilePath(result);
}

std::optional<std::wstring> GetSafeFileName(std::wstring_view name)
{
    // "../../x.svg" becomes "x.svg". A name that ends with a slash leaves nothing and is refused
    // below.
    name.remove_prefix(name.find_last_of(L"/\\") + 1);
    if (name.empty() || name == L"." || name == L"..")
        return std::nullopt;
    return std::wstring(name);
}

bool CompareFileNamesLess(const CVX_FilePath& a, const CVX_FilePath& b)
{
    std::wstring first = a.GetFileName(), second = b.GetFileName();
    // Only the names count, not the folders. Names that differ just in letter case are equal here,
    // neither less than the other, which sorting relies on.
    return std::lexicographical_compare(first.begin(), first.end(), second.begin(), second.end(),
                                        [](wchar_t x, wchar_t y) { return ToLowerAscii(x) < ToLowerAscii(y); });
}
