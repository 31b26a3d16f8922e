// The branches of the library. Each manager keeps a tree of entries in step with the disk and with its database. Start
// reads only the program's own content. The names of the user's folders are read when the first is asked for, and files
// when their folder is opened.
#pragma once

#include "library/databases.h"

#include <set>

class CVX_VornFontLibrary;

enum class LibraryKind : int32_t { Designs = 0, Fonts = 1, Projects = 2, Patterns = 3, Mats = 4 };

class CVX_VornMyLibraryManager {
public:
    virtual ~CVX_VornMyLibraryManager() = default;

    virtual bool Init() = 0; // opens database and lists, and builds the top of the tree
    LibraryKind GetKind() const { return kind_; }
    const CVX_VornAppFolderSet& GetFolders() const { return folders_; }
    CVX_VornLibraryDatabase& GetDatabase() { return database_; }
    CVX_VornFileEntry& GetRoot() { return root_; }
    CVX_VornFileEntry* GetUserFolder() const { return user_folder_; } // "My Designs" and its like

    // Folders
    // The entry that holds its files: another one when a shortcut makes a folder of the disk stand twice in the tree.
    CVX_VornFileEntry& FindFirstEntryOf(CVX_VornFileEntry& folder);
    CVX_VornFileEntry& OpenFolder(CVX_VornFileEntry& folder); // that entry, brought up to date
    // The entry of a folder, or of the folder of a file, with the levels above it that were missing. Null outside the
    // folders of this branch.
    CVX_VornFileEntry* AddFolder(const CVX_FilePath& path);
    CVX_VornFileEntry& LoadTestFolder(); // where publishing puts its test exports; it becomes a further top folder
    void IndexLibraryFolders();          // reads those that are new or have changed

    // Files
    // The entry of a file in a folder of this branch, read and indexed unless that is done; null when it is of another
    // kind or can't be read. A bundle gives a folder. A new copy of a known design takes the old one's place on the
    // disk, unless either lies behind a shortcut.
    CVX_VornFileEntry* ImportFile(const CVX_FilePath& file);
    // The same by a row of a database: with a title, that part of a bundle. Only `create` reads what has no entry yet.
    CVX_VornFileEntry* FindOrCreateEntry(const CVX_FilePath& file, const std::wstring* title, bool create);
    const CVX_VornFileEntry* Search(std::wstring_view text); // a folder of results, until the next search

    // What the user does with entries
    bool IsFavorite(const CVX_VornFileEntry& entry) { return favorites_.Contains(entry); }
    bool AddFavorite(const CVX_VornFileEntry& entry) { return favorites_.Add(entry); }
    bool RemoveFavorite(const CVX_VornFileEntry& entry) { return favorites_.Remove(entry); }
    bool AddRecentDownload(const CVX_VornFileEntry& entry); // of a bundle its parts
    static bool HasOwnTags(const CVX_VornFileEntry& entry); // which the user may change
    bool StoreTags(CVX_VornFileEntry& entry);
    static bool CanDeleteFile(const CVX_VornFileEntry& entry);
    bool DeleteFile(CVX_VornFileEntry& entry); // with its rows and the entry; false keeps all of them
    static bool IsUserFolder(const CVX_VornFileEntry& entry);
    static bool CanRemoveFolder(const CVX_VornFileEntry& entry);
    bool RemoveFolder(CVX_VornFileEntry& folder); // an empty one, or a shortcut

    // Whoever keeps pointers to entries hears of each before it is deleted, for as long as it keeps the result.
    using DeletionWatch = std::shared_ptr<std::function<void(CVX_VornFileEntry&)>>;
    [[nodiscard]] DeletionWatch WatchDeletions(std::function<void(CVX_VornFileEntry&)> on_deleted);

protected:
    CVX_VornMyLibraryManager(LibraryKind kind, CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders);

    virtual EntryPtr ReadFile(const CVX_FilePath& file) const = 0; // null for files of other branches

    // The top folders, in the order of the calls
    bool AddFavoritesFolder(std::wstring_view list_name);
    CVX_VornFileEntry& LoadLibrary(EntryKind content);
    void AddUserFolder(FolderKind kind, const CVX_FilePath& path);
    CVX_VornFileEntry& AddTopFolder(FolderKind kind, const CVX_FilePath& path);
    bool AddRecentDownloadsFolder(std::wstring_view list_name);

    void DeleteEntry(CVX_VornFileEntry& entry); // leaves the disk and the rows alone

private:
    using FolderIdentity = std::pair<uint64_t, uint64_t>; // device and number
    using VisitedFolders = std::set<FolderIdentity>;

    CVX_VornFileEntry* FindFolderOnDisk(const CVX_FilePath& path, FolderIdentity identity);
    void BuildTree(); // below the top folders, once
    void ScanFolder(CVX_VornFileEntry& folder);
    void ScanSubfolders(CVX_VornFileEntry& folder, VisitedFolders& visited);
    void LoadList(CVX_VornFileEntry& folder, CVX_VornLibraryListDatabase& list);
    void IndexFolder(CVX_VornFileEntry& folder);
    EntryPtr ReadOrRecall(const CVX_FilePath& file);
    CVX_VornFileEntry* AddNewFile(const CVX_FilePath& file, CVX_VornFileEntry& folder);
    CVX_VornFileEntry* ReplaceOldCopy(const CVX_VornFileEntry& entry);
    void RemoveEntry(CVX_VornFileEntry& entry); // with its rows
    void AnnounceDeletion(CVX_VornFileEntry& entry);

    const LibraryKind kind_;
    const CVX_VornAppFolderSet& folders_;
    CVX_VornLibraryDatabase& database_;
    CVX_VornLibraryListDatabase favorites_, recent_downloads_;
    CVX_VornFileEntry root_;
    bool is_built_ = false;
    EntryPtr results_;
    std::set<CVX_VornFileEntry*> unindexed_; // read while the database was locked or the disk full
    CVX_VornFileEntry* user_folder_ = nullptr;
    std::vector<DeletionWatch::weak_type> watches_;
};

class CVX_VornMyLibraryManager_MyLibrary : public CVX_VornMyLibraryManager {
public:
    CVX_VornMyLibraryManager_MyLibrary(CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders)
        : CVX_VornMyLibraryManager(LibraryKind::Designs, database, folders)
    {
    }
    bool Init() override;
    CVX_VornFileEntry* GetBasicShapes(); // a bundle of the program's own; null without it

protected:
    EntryPtr ReadFile(const CVX_FilePath& file) const override;
};

class CVX_VornMyLibraryManager_Fonts : public CVX_VornMyLibraryManager {
public:
    CVX_VornMyLibraryManager_Fonts(CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders)
        : CVX_VornMyLibraryManager(LibraryKind::Fonts, database, folders)
    {
    }
    bool Init() override { return GetDatabase().Open(); }
    void OpenSystemFonts(const CVX_VornFontLibrary& fonts); // again whenever they were loaded anew

protected:
    EntryPtr ReadFile(const CVX_FilePath&) const override { return nullptr; }
};

class CVX_VornMyLibraryManager_Projects : public CVX_VornMyLibraryManager {
public:
    CVX_VornMyLibraryManager_Projects(CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders)
        : CVX_VornMyLibraryManager(LibraryKind::Projects, database, folders)
    {
    }
    bool Init() override;

protected:
    EntryPtr ReadFile(const CVX_FilePath& file) const override;
};

class CVX_VornMyLibraryManager_Patterns : public CVX_VornMyLibraryManager {
public:
    CVX_VornMyLibraryManager_Patterns(CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders)
        : CVX_VornMyLibraryManager(LibraryKind::Patterns, database, folders)
    {
    }
    bool Init() override;

protected:
    EntryPtr ReadFile(const CVX_FilePath& file) const override;
};

class CVX_VornMyLibraryManager_Canvas : public CVX_VornMyLibraryManager {
public:
    CVX_VornMyLibraryManager_Canvas(CVX_VornLibraryDatabase& database, const CVX_VornAppFolderSet& folders)
        : CVX_VornMyLibraryManager(LibraryKind::Mats, database, folders)
    {
    }
    bool Init() override;

    Database sizes; // for LoadMatSizes

protected:
    EntryPtr ReadFile(const CVX_FilePath& file) const override;
};

// The whole library. The main window has one.
class ContentLibrary {
public:
    explicit ContentLibrary(const CVX_VornAppFolderSet& folder_set = GetAppFolderSet());
    ~ContentLibrary();
    ContentLibrary(const ContentLibrary&) = delete;
    ContentLibrary& operator=(const ContentLibrary&) = delete;

    CVX_VornMyLibraryManager& GetManager(LibraryKind kind);

    const CVX_VornAppFolderSet folders;
    CVX_VornLibraryDatabaseSet databases{folders};
    CVX_VornMyLibraryManager_MyLibrary designs{databases.designs, folders};
    CVX_VornMyLibraryManager_Fonts fonts{databases.fonts, folders};
    CVX_VornMyLibraryManager_Projects projects{databases.projects, folders};
    CVX_VornMyLibraryManager_Patterns patterns{databases.patterns, folders};
    CVX_VornMyLibraryManager_Canvas mats{databases.mats, folders};
};

ContentLibrary* GetContentLibrary(); // the first that exists, or null
CVX_FilePath GetLibraryTestFolder(); // "dtest" in the product's work folder
