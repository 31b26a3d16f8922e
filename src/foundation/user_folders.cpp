#include "foundation/user_folders.h"

#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

namespace {

constexpr wchar_t work_folder_name[] = L"_orvelle";
constexpr wchar_t vendor_folder_name[] = L"Tessivane";

std::wstring work_folder; // empty until CreateProductTempFolder has made it

CVX_FilePath FileIn(std::wstring_view name, std::wstring_view folder)
{
    CVX_FilePath path;
    path.Combine(name, folder);
    return path;
}

// For who has no place of their own: nobody else can read what comes there.
const std::wstring& GetPrivateTempFolder()
{
    static const std::wstring folder = [] {
        std::string name = NativePath(GetTempFolderPath()) + "/orvelle-XXXXXX";
        return mkdtemp(name.data()) ? FromUtf8(name) : GetTempFolderPath();
    }();
    return folder;
}

std::wstring FindWorkFolder() // empty when the user has no place for it
{
    std::wstring state = GetStateFolderPath();
    return state.empty() ? state : FileIn(work_folder_name, state).GetPath();
}

} // namespace

CVX_FilePath GetAppFolder()
{
    return CVX_FilePath(GetExecutableFolderPath());
}

CVX_FilePath GetAppFolderFile(std::wstring_view name)
{
    return FileIn(name, GetExecutableFolderPath());
}

CVX_FilePath GetTempFolder()
{
    return CVX_FilePath(GetTempFolderPath());
}

CVX_FilePath GetTempFilePath(std::wstring_view name, bool in_product_folder)
{
    return FileIn(name, in_product_folder && !work_folder.empty() ? work_folder : GetTempFolderPath());
}

bool CreateProductTempFolder()
{
    std::wstring folder = FindWorkFolder();
    if (!CreatePrivateFolder(folder) || access(NativePath(folder).c_str(), W_OK) != 0) { // it may be there, read-only
        last_file_error = folder.empty() ? EACCES : errno;
        if (work_folder.empty())
            work_folder = GetPrivateTempFolder();
        return false;
    }
    work_folder = folder;
    return true;
}

bool HasProductTempFolder()
{
    return !work_folder.empty() && work_folder == FindWorkFolder();
}

CVX_FilePath GetSpecialFolderFilePath(std::wstring_view name, SpecialFolder folder)
{
    std::wstring path = SHGetSpecialFolderPathW(folder);
    return FileIn(name, path.empty() ? GetPrivateTempFolder() : path);
}

CVX_FilePath GetDesktopFolder()
{
    std::wstring folder = SHGetSpecialFolderPathW(CSIDL_DESKTOP);
    return folder.empty() ? GetTempFolder() : CVX_FilePath(folder);
}

CVX_FilePath GetDesktopFilePath(std::wstring_view name)
{
    return FileIn(name, GetDesktopFolder().GetPath());
}

// Running copies
//
// Each copy has a file with its number as the name, and holds a lock on it until it ends. The file with the highest
// number always stays, so that the next copy counts on from there.

namespace {

std::string InstanceFolder()
{
    return NativePath(FindWorkFolder()) + "/instances";
}

int32_t NumberOf(const std::string& name)
{
    int32_t number = 0;
    auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), number);
    return error == std::errc() && end == name.data() + name.size() ? number : 0;
}

bool IsLocked(const std::string& path)
{
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    bool locked = flock(file, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    close(file);
    return locked;
}

std::vector<int32_t> ListInstances() // 0 among them
{
    std::vector<int32_t> numbers = {0};
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(InstanceFolder(), error))
        numbers.push_back(NumberOf(entry.path().filename().string()));
    return numbers;
}

int32_t TakeInstanceNumber()
{
    std::string folder = InstanceFolder();
    // Without a folder nothing can be written either: any number will do.
    if (!CreatePrivateFolder(FromUtf8(folder)))
        return getpid();
    int turn = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    flock(turn, LOCK_EX); // one copy after the other

    const std::vector<int32_t> numbers = ListInstances();
    int32_t number = 1 + *std::max_element(numbers.begin(), numbers.end());
    int file = open((folder + "/" + std::to_string(number)).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    flock(file, LOCK_EX); // the file stays open and holds the lock

    for (int32_t old : numbers) {
        std::string path = folder + "/" + std::to_string(old);
        if (file >= 0 && old > 0 && !IsLocked(path))
            unlink(path.c_str());
    }
    close(turn);
    return number;
}

} // namespace

int32_t GetInstanceNumber()
{
    static const int32_t number = TakeInstanceNumber();
    return number;
}

bool IsInstanceRunning(int32_t number)
{
    return number > 0 && (number == GetInstanceNumber() || IsLocked(InstanceFolder() + "/" + std::to_string(number)));
}

bool IsAnotherInstanceRunning()
{
    return std::ranges::any_of(
        ListInstances(), [](int32_t number) { return number != GetInstanceNumber() && IsInstanceRunning(number); });
}

InstanceTurn::InstanceTurn()
    : file_(open((InstanceFolder() + "/turn").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)),
      taken_(file_ < 0 || flock(file_, LOCK_EX | LOCK_NB) == 0)
{
}

InstanceTurn::~InstanceTurn()
{
    if (file_ >= 0)
        close(file_);
}

CVX_FilePath GetOwnTempFilePath(std::wstring_view name)
{
    const CVX_FilePath folder = FileIn(std::to_wstring(GetInstanceNumber()), GetTempFilePath(L"own", true).GetPath());
    CreatePrivateFolder(folder.GetPath());
    return FileIn(name, folder.GetPath());
}

void RemoveStaleTempFolders()
{
    CVX_FilePathList folders;
    GetTempFilePath(L"own", true).ListFolder(folders);
    for (const CVX_FilePath& folder : folders) {
        if (!folder.IsShortcut() && !IsInstanceRunning(NumberOf(ToUtf8(folder.GetFileName())))) {
            folder.DeleteFolderContents(true);
            folder.RemoveFolder();
        }
    }
}
