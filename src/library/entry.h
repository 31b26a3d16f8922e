// What the library shows: a tree of folders, files, and parts of files. For the user-interface thread only.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/rect.h"

#include <map>

class CVX_GraphicsContext;
class CVX_Image;
class CVX_VornFileEntry;
class CVX_VornObject;

using EntryPtr = std::unique_ptr<CVX_VornFileEntry>;
using EntryLinks = std::vector<CVX_VornFileEntry*>;

enum class EntryKind : int32_t {
    Root = 0,
    Folder = 2,
    Svg = 3,
    Project = 4,
    Design = 5, // a package, as are the last two
    PatternImage = 10,
    Pattern = 11,
    Mat = 12,
};

enum class FolderKind : int32_t {
    Plain = 0,
    ProgramLibrary = 1,
    MyLibrary = 2,
    Favorites = 4,
    Downloads = 6,
    InDownloads = 7,
    RecentDownloads = 8,
    PartnerSite = 9,
    Test = 10,
    Shortcut = 11,
    DesignBundle = 12,
    Font = 14,
    MyPatterns = 15,
    MyMats = 17,
    MatBundle = 19,
};

class CVX_VornFileEntry {
public:
    explicit CVX_VornFileEntry(EntryKind entry_kind = EntryKind::Root) : kind(entry_kind) {}
    virtual ~CVX_VornFileEntry() = default;
    CVX_VornFileEntry(const CVX_VornFileEntry&) = delete;
    CVX_VornFileEntry& operator=(const CVX_VornFileEntry&) = delete;

    // Takes name and title from the path; each kind reads what lists show of it. False when it can't.
    virtual bool SetFile(const CVX_FilePath& path);
    virtual uint32_t GetFileId() const { return 0; } // in the store
    std::wstring GetDbPath() const;                  // the folder of its file; a token for the program's own folders

    // What it holds. A design is read when it is asked for, and kept until UnloadContent.
    CVX_VornObject* GetContent() { return LoadContent() ? GetLoadedContent() : nullptr; }
    virtual bool LoadContent() { return true; }
    virtual bool IsContentLoaded() const { return true; }
    virtual void UnloadContent() {}
    virtual bool GetImage(CVX_Image&) const { return false; } // of a pattern
    virtual bool HasExtraContents() const { return false; }
    virtual bool HasInstructions() const { return false; }
    virtual bool ExportInstructions(const CVX_FilePath& /*folder*/) const { return false; }

    // Pictures, in the middle of the area. False or null when there is nothing to draw.
    virtual bool DrawThumbnail(CVX_GraphicsContext&, const CVX_Rect&) { return false; }
    virtual bool DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area)
    {
        return DrawThumbnail(context, area);
    }
    std::unique_ptr<CVX_GraphicsContext> CreateThumbnailBitmap(int width,
                                                               int height); // on white; loads nothing for good
    virtual EntryPtr CopyForWorker() const { return nullptr; } // another one of the same file, to be drawn elsewhere

    // Keywords
    std::wstring GetKeywordsText() const; // joined with blanks
    void SetKeywordsText(std::wstring_view text);
    bool AddKeyword(std::wstring_view keyword); // false for an empty one

    // The tree. A folder owns its children; favorites, recent downloads and search results only show those of others.
    enum class Order { Last, ByTitle };
    const EntryLinks& Files() const { return files_; }
    const EntryLinks& Subfolders() const { return subfolders_; }
    CVX_VornFileEntry* GetParent() const { return parent_; }
    CVX_VornFileEntry& GetRoot();
    CVX_VornFileEntry& AddChild(EntryPtr child, Order order = Order::Last);
    EntryPtr DetachFromParent();
    bool AddReference(CVX_VornFileEntry& entry); // false when it is shown already
    bool RemoveReference(const CVX_VornFileEntry& entry);
    void ClearReferences();
    void SortChildren(); // by title

    bool IsFolder() const { return kind == EntryKind::Folder; }
    bool IsBundle() const { return subkind == FolderKind::DesignBundle || subkind == FolderKind::MatBundle; }
    bool IsBundlePart() const { return parent_ && parent_->IsBundle(); }
    bool IsVirtualFolder() const; // no folder of the disk: a bundle, favorites or recent downloads

    // Finding by path; null when there is none
    CVX_VornFileEntry* FindSubfolderByPath(const CVX_FilePath& path) const; // directly in this one
    CVX_VornFileEntry* FindFolder(const CVX_FilePath& path) const;          // the nearest first; bundles too
    CVX_VornFileEntry* FindEntryByPath(const CVX_FilePath& path) const;     // own files, then those further down

    const EntryKind kind;
    FolderKind subkind = FolderKind::Plain;
    CVX_FilePath file;
    FileStamp stamp;   // of the file, when it was read
    std::wstring name; // of the file, with its extension
    std::wstring title, artist, category, description;
    std::vector<std::wstring> keywords;
    bool is_locked = false;   // the package says that the user may not delete it
    bool is_built_in = false; // lies in one of the program's own folders
    bool is_scanned = false;  // a folder whose files were read

protected:
    virtual CVX_VornObject* GetLoadedContent() const { return nullptr; }

private:
    std::vector<EntryPtr> children_;
    EntryLinks files_, subfolders_;
    CVX_VornFileEntry* parent_ = nullptr;
};

class CVX_VornFileEntryFolder : public CVX_VornFileEntry {
public:
    explicit CVX_VornFileEntryFolder(FolderKind folder_kind = FolderKind::Plain, std::wstring_view caption = {});
    void UnloadContent() override; // of its files
};

// Its file is the folder that the shortcut points to.
class CVX_VornFileEntryFolderShortcut : public CVX_VornFileEntryFolder {
public:
    CVX_VornFileEntryFolderShortcut() : CVX_VornFileEntryFolder(FolderKind::Shortcut) {}
    bool SetFile(const CVX_FilePath& path) override;

    CVX_FilePath shortcut;
};

// The selected cells of a view
struct CVX_VornFileEntrySelection {
    CVX_VornFileEntry* Get(int index) const;
    bool Set(int index, CVX_VornFileEntry* entry); // the index becomes the anchor
    EntryLinks GetEntries() const;

    int anchor = -1; // where a range begins
    std::map<int, CVX_VornFileEntry*> items;
};

// In the middle of the area, made smaller when it doesn't fit; `enlarge`: or larger, until it does.
bool DrawFittedPicture(const CVX_Image& picture, CVX_GraphicsContext& context, const CVX_Rect& area, bool enlarge);
