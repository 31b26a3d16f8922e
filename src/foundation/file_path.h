// How every part of the program names a file or a folder.
#pragma once

#include "foundation/flags.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_WideBuffer;

enum class StorageKind { Local = 0, Dropbox = 1, GoogleDrive = 2, SkyDrive = 4, Memory = 6 };

// What is known of a file on a cloud drive, kept for the list of recent projects. Nothing connects to such drives.
struct CVX_CloudDriveFileData {
    std::wstring id, modified, revision, last_write;
};

// For GetFolder and GetFileName.
enum class PathFlag { path_slash = 1, path_no_extension = 2, path_of_local_copy = 8 };
using enum PathFlag;
using PathFlags = Flags<PathFlag>;

// A path, and where the bytes are when they aren't there: in memory, or in the local copy of a file on a cloud drive.
// Operations that fail leave the reference as it was.
class CVX_FilePath {
public:
    CVX_FilePath() = default;
    explicit CVX_FilePath(std::wstring_view path) : path_(path) {}
    CVX_FilePath(const CVX_FilePath& other);
    CVX_FilePath(CVX_FilePath&&) noexcept = default;
    CVX_FilePath& operator=(const CVX_FilePath& other);
    CVX_FilePath& operator=(CVX_FilePath&&) noexcept = default;

    // The path
    const std::wstring& GetPath() const { return path_; }
    void SetPath(std::wstring_view path) { path_ = path; }
    bool IsEmpty() const { return path_.empty(); }
    std::wstring GetFolder(PathFlags flags = 0) const;
    std::wstring GetFileName(PathFlags flags = 0) const;
    bool CopyFileName(CVX_WideBuffer& out, PathFlags flags = 0) const;
    std::wstring GetExtension() const;                                     // without the "."
    bool HasExtension(std::initializer_list<std::wstring_view> any) const; // letter case doesn't count
    void SetFileName(std::wstring_view name);
    void SetExtension(std::wstring_view extension); // with or without the "."
    bool Combine(std::wstring_view name, std::wstring_view folder);
    bool CombineFolder(std::wstring_view name, const CVX_FilePath& folder) { return Combine(name, folder.path_); }

    // Files and folders on the disk
    bool Exists() const;
    bool IsFolder() const;
    bool CreateEmptyFile(bool overwrite) const;
    std::optional<std::string> ReadAll() const;
    bool WriteAll(std::string_view bytes, bool overwrite) const; // an old file stays until the new one is complete
    bool Delete() const;                                         // true when there was nothing
    bool MoveTo(const CVX_FilePath& destination, bool overwrite);
    bool CopyTo(const CVX_FilePath& destination, std::wstring_view new_name, bool overwrite,
                CVX_FilePath* copy = nullptr) const;
    bool Rename(std::wstring_view new_name);
    bool CreateFolder() const; // one level
    bool RemoveFolder() const; // only when empty
    bool DeleteFolderContents(bool recursive) const;
    bool ListFolder(class CVX_FilePathList& list) const;

    // Shortcuts
    bool IsShortcut() const;
    bool ResolveShortcut(CVX_FilePath& target) const;
    bool CreateShortcut(CVX_FilePath& link) const;

    // Where the bytes are
    StorageKind GetStorageKind() const;
    bool IsInMemory() const { return GetMemory() != nullptr; }
    void SetStorageKind(StorageKind kind, std::wstring_view local_copy = {});
    const std::wstring* GetLocalCopy() const;
    const std::string* GetMemory() const;
    void SetMemory(std::string bytes);
    CVX_CloudDriveFileData* GetCloudFile(); // null unless the storage kind is or was a cloud drive
    const CVX_CloudDriveFileData* GetCloudFile() const;

private:
    struct Storage {
        std::optional<std::wstring> local_copy;
        std::optional<std::string> memory;
        StorageKind drive = StorageKind::Local;
        CVX_CloudDriveFileData cloud_file;
    };
    Storage& NeedStorage();

    std::wstring path_;
    std::unique_ptr<Storage> storage_; // few files have any
};

// Tells whether a file has changed since
struct FileStamp {
    static FileStamp Of(const CVX_FilePath& file); // all zero when there is none
    friend bool operator==(const FileStamp&, const FileStamp&) = default;

    int64_t seconds = 0, nanoseconds = 0, size = 0;
    uint64_t device = 0, number = 0;
};

class CVX_FilePathList : public std::vector<CVX_FilePath> {
public:
    void Add(const CVX_FilePath& item) { push_back(item); }
    bool AddUnique(const CVX_FilePath& item);
    void Clear() { clear(); }
    void DeleteAll() const; // files and empty folders on the disk; the list stays
};

// Error number of the last file that could not be deleted, or of the work folder that could not be made.
inline std::atomic<int32_t> last_file_error = 0;

// In the order in which the folder lists them; letter case doesn't count. None in a folder that isn't there.
CVX_FilePathList ListFilesOfKind(const CVX_FilePath& folder, std::wstring_view extension);

// Equal but for one "/" at the end, or two names of one file.
bool IsSamePath(const CVX_FilePath& a, const CVX_FilePath& b);
inline bool IsDifferentPath(const CVX_FilePath& a, const CVX_FilePath& b)
{
    return !IsSamePath(a, b);
}
void AddBackslash(std::wstring& path); // a "/" at the end unless there is one
std::wstring MakeRelativePath(const CVX_FilePath& base, const CVX_FilePath& target);      // begins with "./" or "../"
CVX_FilePath ResolveRelativePath(const CVX_FilePath& relative, const CVX_FilePath& base); // "\" separates too
// What a document or an archive may name a file in a folder of ours: the last component, after either slash. Nothing
// when that is no name.
std::optional<std::wstring> GetSafeFileName(std::wstring_view name);
bool CompareFileNamesLess(const CVX_FilePath& a, const CVX_FilePath& b);

// The root keeps its own.
inline std::wstring_view WithoutLastSlash(std::wstring_view path)
{
    return path.size() > 1 && path.back() == L'/' ? path.substr(0, path.size() - 1) : path;
}
