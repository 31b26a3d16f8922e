/*
 * Finds the folders that the desktop and GLib name for the user, makes the missing ones, and
 * handles private folders and links. Paths from the system pass through FolderPath, which turns
 * bytes into text and drops slashes at the end; NativePath leads back to bytes for each call. An
 * empty result means that there is no usable folder.
 */
#include "platform/system/folders.h"

#include "platform/system/file_bytes.h"
#include "platform/system/files.h"

#include <cerrno>
#include <filesystem>
#include <gio/gio.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

std::wstring FolderPath(const char* path)
{
    std::wstring folder = FromFileBytes(path ? path : "");
    // The root folder keeps its only slash.
    while (folder.size() > 1 && folder.back() == L'/')
        folder.pop_back();
    return folder;
}

std::wstring MadeFolder(const std::wstring& path)
{
    std::error_code error;
    fs::create_directories(NativePath(path), error);
    // The folder's presence decides, not the result of making it, which is also false when the
    // folder was there before.
    return fs::is_directory(NativePath(path), error) ? path : std::wstring();
}

// Folders that the user has named in the desktop's settings; else one in the home folder.
std::wstring UserFolder(GUserDirectory which, const wchar_t* name)
{
    const char* chosen = g_get_user_special_dir(which);
    return MadeFolder(chosen ? FolderPath(chosen) : FolderPath(g_get_home_dir()) + L"/" + name);
}

} // namespace

std::wstring SHGetSpecialFolderPathW(SpecialFolder folder)
{
    switch (folder) {
    case CSIDL_DESKTOP:
    case CSIDL_DESKTOPDIRECTORY: return UserFolder(G_USER_DIRECTORY_DESKTOP, L"Desktop");
    case CSIDL_PERSONAL: return UserFolder(G_USER_DIRECTORY_DOCUMENTS, L"Documents");
    // No folder of the machine is writable for all its users: each has their own.
    case CSIDL_COMMON_DOCUMENTS:
    case CSIDL_APPDATA:
    case CSIDL_LOCAL_APPDATA: return MadeFolder(FolderPath(g_get_user_data_dir()));
    case CSIDL_COMMON_DESKTOPDIRECTORY: break;
    }
    return {};
}

std::wstring GetTempFolderPath()
{
    return FolderPath(g_get_tmp_dir());
}

std::wstring GetStateFolderPath()
{
    return MadeFolder(FolderPath(g_get_user_state_dir()));
}

std::wstring GetConfigFolderPath()
{
    return MadeFolder(FolderPath(g_get_user_config_dir()));
}

std::wstring GetExecutableFolderPath()
{
    std::error_code error;
    // When the link can't be read, the path is empty and so is the result.
    return FolderPath(fs::read_symlink("/proc/self/exe", error).parent_path().c_str());
}

bool CreatePrivateFolder(std::wstring_view path)
{
    fs::path folder = NativePath(path);
    std::error_code error;
    if (folder.has_parent_path())
        fs::create_directories(folder.parent_path(), error);
    // Making it with 0700 leaves no moment in which others could enter. One that exists already is
    // examined below.
    if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST)
        return false;

    struct stat status = {};
    // lstat doesn't follow links, so a link is refused even when it leads to a folder.
    if (lstat(folder.c_str(), &status) != 0)
        return false;
    if (!S_ISDIR(status.st_mode)) {
        errno = ENOTDIR;
        return false;
    }
    if (status.st_uid != geteuid()) {
        errno = EPERM;
        return false;
    }
    // A folder of the user's own with mode 0755 is narrowed to 0700 instead of being refused.
    return (status.st_mode & 0777) == 0700 || chmod(folder.c_str(), 0700) == 0;
}

bool IsLink(std::wstring_view path)
{
    std::error_code error;
    return fs::is_symlink(NativePath(path), error);
}

bool CreateLink(std::wstring_view link, std::wstring_view target)
{
    return symlink(NativePath(target).c_str(), NativePath(link).c_str()) == 0;
}

std::optional<std::wstring> ReadLink(std::wstring_view link)
{
    std::error_code error;
    fs::path target = fs::read_symlink(NativePath(link), error);
    if (error)
        return std::nullopt;
    // A relative target counts from the link's folder: ../c in the link /a/b gives /a/../c, which
    // becomes /c. An absolute target replaces the folder altogether. The path is tidied as text
    // alone, so the target needn't exist.
    fs::path absolute = fs::absolute(fs::path(NativePath(link)).parent_path() / target, error);
    return FolderPath(absolute.lexically_normal().c_str());
}
