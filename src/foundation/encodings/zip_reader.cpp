/*
 * Lists and unpacks ZIP archives with minizip. Both public functions open the archive and let
 * ForEachEntry walk its directory, handing the entries to a lambda that collects the name or
 * extracts the file. Extraction checks the name, makes the folders, writes the data and sets the
 * time, in that order. minizip keeps a current entry inside the archive handle, so the helpers
 * depend on where the walk stands.
 */
#include "foundation/encodings/zip_reader.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <minizip/unzip.h>
#include <sys/stat.h>

namespace {

using Archive = std::unique_ptr<void, int (*)(unzFile)>;

struct Entry {
    std::wstring name;
    unz_file_info64 info = {};
};

Archive OpenArchive(const CVX_FilePath& path)
{
    return Archive(unzOpen64(NativePath(path.GetPath()).c_str()), unzClose);
}

std::optional<Entry> ReadCurrentEntry(unzFile archive)
{
    Entry entry;
    if (unzGetCurrentFileInfo64(archive, &entry.info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK)
        return std::nullopt;
    // The first call tells the length of the name, the second fills a buffer of exactly that size.
    std::string name(entry.info.size_filename, '\0');
    if (unzGetCurrentFileInfo64(archive, nullptr, name.data(), name.size(), nullptr, 0, nullptr, 0) != UNZ_OK)
        return std::nullopt;
    entry.name = FromUtf8OrAnsi(name);
    // Makes "/" the one separator that the checks and the folder making below have to know.
    std::replace(entry.name.begin(), entry.name.end(), L'\\', L'/');
    return entry;
}

// False when the archive ends early or `handle` refuses an entry.
template<class Handle>
bool ForEachEntry(unzFile archive, Handle handle)
{
    unz_global_info64 global = {};
    if (unzGetGlobalInfo64(archive, &global) != UNZ_OK)
        return false;
    for (uint64_t i = 0; i < global.number_entry; i++) {
        // Moves on from the current entry, so `handle` must leave the archive at the entry it was
        // given.
        if ((i == 0 ? unzGoToFirstFile(archive) : unzGoToNextFile(archive)) != UNZ_OK)
            return false;
        std::optional<Entry> entry = ReadCurrentEntry(archive);
        if (!entry || !handle(*entry))
            return false;
    }
    return true;
}

bool LeadsOutside(const Entry& entry)
{
    const std::wstring& name = entry.name;
    bool drive = name.size() >= 2 && name[1] == L':';
    bool link = S_ISLNK(entry.info.external_fa >> 16);
    // The added slashes also catch ".." at either end: "a/.." becomes "/a/../". A name such as
    // "a/../b" is refused too, though it would stay inside, while "a..b" passes.
    return name.empty() || name[0] == L'/' || drive || link || name.find(L'\0') != name.npos ||
           (L"/" + name + L"/").find(L"/../") != name.npos;
}

// Makes the entry's folders below `folder`. The file's path, or the last folder's when the entry is a folder; nothing
// when one can't be made or is a link, which may lead anywhere.
std::optional<std::filesystem::path> PreparePath(const std::wstring& name, const CVX_FilePath& folder)
{
    std::filesystem::path path = NativePath(folder.GetPath());
    std::error_code error;
    for (size_t start = 0; start < name.size();) {
        // For "a/b.txt" the first round makes the folder "a"; the second reaches the end of the
        // name and adds the file without making it.
        size_t end = std::min(name.find(L'/', start), name.size());
        path /= NativePath(name.substr(start, end - start));
        if (std::filesystem::is_symlink(path, error))
            return std::nullopt;
        bool is_folder = end < name.size();
        // create_directory answers false for a folder that exists, hence the question before it.
        if (is_folder && !std::filesystem::is_directory(path, error) && !std::filesystem::create_directory(path, error))
            return std::nullopt;
        start = end + 1;
    }
    return path;
}

// Archives hold the user's own time, without a zone.
void SetWrittenTime(const std::filesystem::path& path, const tm_unz& time)
{
    std::tm parts = {};
    // minizip gives the full year, tm counts from 1900; both count months from 0.
    parts.tm_year = static_cast<int>(time.tm_year) - 1900;
    parts.tm_mon = static_cast<int>(time.tm_mon);
    parts.tm_mday = static_cast<int>(time.tm_mday);
    parts.tm_hour = static_cast<int>(time.tm_hour);
    parts.tm_min = static_cast<int>(time.tm_min);
    parts.tm_sec = static_cast<int>(time.tm_sec);
    parts.tm_isdst = -1;
    const timespec times[] = {{0, UTIME_OMIT}, {std::mktime(&parts), 0}};
    utimensat(AT_FDCWD, path.c_str(), times, 0);
}

bool WriteCurrentEntry(unzFile archive, const std::filesystem::path& path)
{
    if (unzOpenCurrentFile(archive) != UNZ_OK)
        return false;
    FileReplacement file(FromUtf8(path.native()));
    file.SkipFlush(); // the archive is still there
    std::array<char, 16384> block;
    int count = 0;
    do {
        count = unzReadCurrentFile(archive, block.data(), block.size());
    } while (count > 0 && file.Write(block.data(), count));
    bool intact = unzCloseCurrentFile(archive) == UNZ_OK; // compares the checksum
    // After a failed write `count` is still above 0, after a failed read below it; in both cases
    // the file isn't committed.
    return count == 0 && intact && file.Commit();
}

bool ExtractCurrentZipEntry(unzFile archive, const Entry& entry, const CVX_FilePath& folder, bool overwrite)
{
    if (LeadsOutside(entry))
        return false;
    std::optional<std::filesystem::path> path = PreparePath(entry.name, folder);
    if (!path)
        return false;
    std::error_code error;
    // LeadsOutside has refused empty names, so there is a last character. Folders are done by now,
    // and a file that stays counts as extracted.
    if (entry.name.back() == L'/' || (!overwrite && std::filesystem::is_regular_file(*path, error)))
        return true;
    if (!WriteCurrentEntry(archive, *path))
        return false;
    SetWrittenTime(*path, entry.info.tmu_date);
    return true;
}

} // namespace

std::optional<std::wstring> CVX_ZipEntryList::GetCommonPrefix() const
{
    if (names.empty())
        return std::nullopt;
    // A first name without a slash, such as "a.txt", is taken whole and then fails its own test,
    // as it doesn't start with "a.txt/".
    std::wstring folder = names[0].substr(0, names[0].find(L'/'));
    bool common = std::all_of(names.begin(), names.end(),
                              [&](const std::wstring& name) { return name.starts_with(folder + L'/'); });
    return common ? std::optional(folder) : std::nullopt;
}

bool ListZipEntries(const CVX_FilePath& path, CVX_ZipEntryList& list)
{
    list.names.clear();
    Archive archive = OpenArchive(path);
    bool good = archive && ForEachEntry(archive.get(), [&](const Entry& entry) {
                    list.names.push_back(entry.name);
                    return true;
                });
    if (!good)
        list.names.clear();
    return good;
}

bool UnzipArchive(const CVX_FilePath& path, const CVX_FilePath& folder, bool overwrite, std::wstring* failed_entry)
{
    Archive archive = OpenArchive(path);
    return archive && folder.IsFolder() && ForEachEntry(archive.get(), [&](const Entry& entry) {
               const bool extracted = ExtractCurrentZipEntry(archive.get(), entry, folder, overwrite);
               // Stays untouched when the archive can't be opened or its directory can't be read.
               if (!extracted && failed_entry)
                   *failed_entry = entry.name;
               return extracted;
           });
}
