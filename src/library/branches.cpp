// How the five managers differ: their top folders, and the files that they read.
#include "library/managers.h"

#include "document/project/mats_database.h"
#include "document/text/font_library.h"
#include "foundation/file_types.h"
#include "foundation/log_file.h"
#include "library/file_entries.h"
#include "library/package_entries.h"

#include <algorithm>

namespace {

// The library made first, until it is destroyed; one that already exists doesn't move up into its
// place.
ContentLibrary* first_library = nullptr;

// Null when SetFile fails, which lets callers try another type of entry for the same file.
template<class Entry, class... Arguments>
EntryPtr Read(const CVX_FilePath& file, Arguments... arguments)
{
    EntryPtr entry = std::make_unique<Entry>(arguments...);
    return entry->SetFile(file) ? std::move(entry) : nullptr;
}

bool IsListed(const CVX_FilePath& file, FileKind kind)
{
    const FileType& type = GetFileType(file);
    return type.kind == kind && type.uses.Has(FileUse::List);
}

} // namespace

// Designs

bool CVX_VornMyLibraryManager_MyLibrary::Init()
{
    bool is_open = GetDatabase().Open();
    // With &= the call is made even after a failure, so the folders are added though the database
    // didn't open.
    is_open &= AddFavoritesFolder(L"Library");
    LoadLibrary(EntryKind::Design);
    AddUserFolder(FolderKind::MyLibrary, GetFolders().my_designs);
    AddTopFolder(FolderKind::PartnerSite, GetFolders().design_site);
    AddTopFolder(FolderKind::PartnerSite, GetFolders().second_design_site);
    AddTopFolder(FolderKind::Downloads, GetFolders().design_downloads);
    // Stands before is_open because && would otherwise leave this folder out after an earlier
    // failure.
    return AddRecentDownloadsFolder(L"Library") && is_open;
}

// Found by its exact title, directly below the program's design folder. Null when either is
// absent, so callers must check.
CVX_VornFileEntry* CVX_VornMyLibraryManager_MyLibrary::GetBasicShapes()
{
    const auto* library = GetRoot().FindSubfolderByPath(GetProgramLibraryFolder(GetFolders(), EntryKind::Design));
    if (!library)
        return nullptr;
    const auto found = std::ranges::find(library->Subfolders(), L"Basic Shapes", &CVX_VornFileEntry::title);
    return found == library->Subfolders().end() ? nullptr : *found;
}

EntryPtr CVX_VornMyLibraryManager_MyLibrary::ReadFile(const CVX_FilePath& file) const
{
    if (IsListed(file, FileKind::Drawing))
        return Read<CVX_VornFileEntrySvg>(file);
    if (!IsListed(file, FileKind::Design))
        return nullptr;
    // A file that fails as a single design is tried as a bundle; the result is null only if both
    // fail.
    EntryPtr design = Read<CVX_VornFileEntryVorn>(file);
    if (debug_log)
        debug_log->Write("Load .vorn %d %s", design ? 1 : 0, file.GetPath());
    return design ? std::move(design) : Read<CVX_VornFileEntryFolderVornBundle>(file, FolderKind::DesignBundle);
}

// Fonts

void CVX_VornMyLibraryManager_Fonts::OpenSystemFonts(const CVX_VornFontLibrary& fonts)
{
    // The folder from an earlier call is replaced. It is taken to be the first one below the root,
    // so no other may be put before it.
    if (!GetRoot().Subfolders().empty())
        DeleteEntry(*GetRoot().Subfolders().front());
    CVX_VornFileEntry& folder =
        GetRoot().AddChild(std::make_unique<CVX_VornFileEntryFolder>(FolderKind::Plain, L"System Fonts"));
    // The table is filled anew from the list. batch lives until the function returns, so it spans
    // the deletion and the additions.
    const Database::Batch batch(GetDatabase().GetConnection());
    GetDatabase().DeleteAll();
    for (const auto& font : fonts.GetList(FontView::All)) {
        auto entry = std::make_unique<CVX_VornFileEntryFolderFont>(*font);
        // Other fonts are shown in the folder but not stored. This has to come before the move
        // below, which leaves entry empty.
        if (entry->IsLibraryFont())
            GetDatabase().AddEntry(*entry);
        folder.AddChild(std::move(entry));
    }
}

// Projects

bool CVX_VornMyLibraryManager_Projects::Init()
{
    bool is_open = GetDatabase().Open();
    is_open &= AddFavoritesFolder(L"Projects");
    AddUserFolder(FolderKind::MyLibrary, GetFolders().my_projects);
    AddTopFolder(FolderKind::Downloads, GetFolders().project_downloads);
    return AddRecentDownloadsFolder(L"Projects") && is_open;
}

EntryPtr CVX_VornMyLibraryManager_Projects::ReadFile(const CVX_FilePath& file) const
{
    return IsListed(file, FileKind::Document) ? Read<CVX_VornFileEntryVtel>(file) : nullptr;
}

// Patterns

bool CVX_VornMyLibraryManager_Patterns::Init()
{
    bool is_open = GetDatabase().Open();
    is_open &= AddFavoritesFolder(L"Patterns");
    LoadLibrary(EntryKind::Pattern);
    AddUserFolder(FolderKind::MyPatterns, GetFolders().my_patterns);
    AddTopFolder(FolderKind::Downloads, GetFolders().pattern_downloads);
    return AddRecentDownloadsFolder(L"Patterns") && is_open;
}

EntryPtr CVX_VornMyLibraryManager_Patterns::ReadFile(const CVX_FilePath& file) const
{
    // The extension decides first; after that, a picture whose type is meant for lists becomes a
    // pattern too.
    if (file.HasExtension({L"vornpat"}))
        return Read<CVX_VornFileEntryVornPattern>(file);
    return IsListed(file, FileKind::Picture) ? Read<CVX_VornFileEntryPattern>(file) : nullptr;
}

// Mat templates

bool CVX_VornMyLibraryManager_Canvas::Init()
{
    bool is_open = GetDatabase().Open();
    is_open &= AddFavoritesFolder(L"MatTemplate");
    OpenMatsDatabase(sizes, GetFolders().data);
    LoadLibrary(EntryKind::Mat);
    AddUserFolder(FolderKind::MyMats, GetFolders().my_mats);
    return is_open;
}

EntryPtr CVX_VornMyLibraryManager_Canvas::ReadFile(const CVX_FilePath& file) const
{
    if (!file.HasExtension({L"vornmat"}))
        return nullptr;
    // The reverse of the order for designs: the bundle comes first, and a file that fails as one
    // is read as a single mat.
    EntryPtr bundle = Read<CVX_VornFileEntryFolderVornBundle>(file, FolderKind::MatBundle);
    return bundle ? std::move(bundle) : Read<CVX_VornFileEntryVornCanvas>(file);
}

// All of them

ContentLibrary::ContentLibrary(const CVX_VornAppFolderSet& folder_set) : folders(folder_set)
{
    if (!first_library)
        first_library = this;
}

ContentLibrary::~ContentLibrary()
{
    if (first_library == this)
        first_library = nullptr;
}

CVX_VornMyLibraryManager& ContentLibrary::GetManager(LibraryKind kind)
{
    // Indexed by the value of kind, so the order must be that of LibraryKind, counted from 0, and
    // a new kind needs its entry here.
    CVX_VornMyLibraryManager* const by_kind[] = {&designs, &fonts, &projects, &patterns, &mats};
    return *by_kind[static_cast<int>(kind)];
}

// Null before the first library is made, and after it is destroyed until another is made.
ContentLibrary* GetContentLibrary()
{
    return first_library;
}
