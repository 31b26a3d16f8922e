// The index of the library's files, and the user's lists of favorites and recent downloads.
#pragma once

#include "foundation/app_folders.h"
#include "foundation/database.h"
#include "foundation/flags.h"
#include "library/entry.h"

#include <set>

class CVX_VornMyLibraryManager;

enum class ContentType : uint32_t {
    Designs = 0x01,
    Fonts = 0x02,
    Patterns = 0x04,
    Mats = 0x08,
    SecondGenerationDesigns = 0x10,
    Projects = 0x20,
};
using ContentTypes = Flags<ContentType>;

// A row for each file, or for each part of a bundle. Writing operations are true only when the change is stored.
class CVX_VornLibraryDatabase {
public:
    CVX_VornLibraryDatabase(std::wstring_view name, const CVX_VornAppFolderSet& folders)
        : name_(name), folders_(folders)
    {
    }

    bool Open(); // its name with ".dat", in the data folder; in memory when there is none
    Database& GetConnection() { return connection_; }

    // Rows of entries
    bool AddEntry(const CVX_VornFileEntry& entry);
    bool IndexFile(const EntryLinks& entries);    // all that one file holds; its other rows go
    bool ReadEntryInfo(CVX_VornFileEntry& entry); // title, category and keywords, when the same content has a row
    bool UpdateEntryInfo(const CVX_VornFileEntry& entry);
    bool RemoveEntry(const CVX_VornFileEntry& entry);
    bool RemoveFile(const CVX_FilePath& file);
    bool DeleteAll();

    // Of a file on a drive that is away, nobody can tell.
    bool IsGone(const CVX_FilePath& file) const;
    void RememberDrive(const CVX_FilePath& folder); // where it is mounted: without it, an empty folder may stand there

    // Packages as they were read last, so that lists needn't open them again
    bool RememberPackage(const CVX_VornFileEntry& entry); // a bundle with its parts; other files are left out
    EntryPtr RecallPackage(const CVX_FilePath& file);     // null for one that is new or has changed

    // Entries of rows. Only the search has the manager read files that it has no entry for yet.
    CVX_VornFileEntry* FindEntryByFileId(uint32_t file_id, CVX_VornMyLibraryManager& manager);
    // A folder that shows those with the text in their title, then those with it in their keywords; null on failure.
    // "%" and "_" are wildcards.
    EntryPtr Search(std::wstring_view text, CVX_VornMyLibraryManager& manager);

    // What came from the store
    bool PurgeMissingFiles(ContentTypes types);
    bool GetFileIdsByType(std::vector<uint32_t>& ids, ContentTypes types); // appends them

private:
    bool ForgetPackage(const CVX_FilePath& file);

    std::wstring name_;
    const CVX_VornAppFolderSet& folders_;
    Database connection_;
    std::set<std::wstring> drives_;
};

class CVX_VornLibraryListDatabase {
public:
    explicit CVX_VornLibraryListDatabase(const CVX_VornAppFolderSet& folders) : folders_(folders) {}

    bool OpenFavorites(std::wstring_view name);
    bool OpenRecentDownloads(std::wstring_view name); // those of earlier days are forgotten

    bool Load(EntryLinks& entries, CVX_VornMyLibraryManager& manager); // forgets those whose files are gone
    bool Contains(const CVX_VornFileEntry& entry);
    bool Add(const CVX_VornFileEntry& entry);
    bool Remove(const CVX_VornFileEntry& entry);

private:
    bool Open(const std::wstring& file_name, const char* table, const char* creation);

    const CVX_VornAppFolderSet& folders_;
    Database connection_;
    std::string table_;
};

struct CVX_VornLibraryDatabaseSet {
    explicit CVX_VornLibraryDatabaseSet(const CVX_VornAppFolderSet& folders);

    bool OpenAll();
    // Of all but projects, which `projects` is asked for
    bool PurgeMissingFiles(ContentTypes types);
    bool CollectFileIds(std::vector<uint32_t>& ids, ContentTypes types); // appends them

    CVX_VornLibraryDatabase designs, projects, fonts, patterns, mats;
};

// The program's own content
CVX_FilePath GetProgramLibraryFolder(const CVX_VornAppFolderSet& folders, EntryKind kind); // Design, Pattern or Mat
