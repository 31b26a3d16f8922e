/*
 * Works out where the program keeps its folders, creates them, and clears away the asset folders
 * of instances that have ended. One table drives both the building of the paths and the creation
 * on disk. The set is built once and then handed out as constant, so the other methods only read
 * it. Each instance has an asset folder under its own number, which is how leftovers are told from
 * folders in use.
 */
#include "foundation/app_folders.h"

#include "foundation/user_folders.h"

#include <cwchar>

namespace {

// What lies directly in a folder of the user, and where its place is in the set.
struct Folder {
    // Pointers to members let the same row serve twice: MakeSet fills in a path through them, and
    // CreateFolders reads it from a finished set.
    CVX_FilePath CVX_VornAppFolderSet::*path;
    CVX_FilePath CVX_VornAppFolderSet::*parent;
    const wchar_t* name;
};

using Set = CVX_VornAppFolderSet;
// Both loops run through the table in order, and a row is built on its parent's path. So data
// stands before product, and product before prefs.
constexpr Folder folders[] = {
    // parents first
    {&Set::logs, &Set::user, L"Logs"},
    {&Set::my_projects, &Set::user, L"My Projects"},
    {&Set::my_designs, &Set::user, L"My Designs"},
    {&Set::my_fonts, &Set::user, L"My Fonts"},
    {&Set::my_patterns, &Set::user, L"My Patterns"},
    {&Set::my_mats, &Set::user, L"My Mats"},
    {&Set::design_downloads, &Set::user, L"Design Downloads"},
    {&Set::font_downloads, &Set::user, L"Font Downloads"},
    {&Set::pattern_downloads, &Set::user, L"Pattern Downloads"},
    {&Set::project_downloads, &Set::user, L"Project Downloads"},
    {&Set::design_site, &Set::user, L"cutfiles.example"},
    {&Set::second_design_site, &Set::user, L"craftshapes.example"},
    {&Set::kvt_shapes, &Set::user, L"KVT Shapes"},
    {&Set::kvt_projects, &Set::user, L"KVT Projects"},
    {&Set::pens, &Set::user, L"Pens"},
    {&Set::palettes, &Set::user, L"Palettes"},
    {&Set::mats, &Set::user, L"Mats"},
    {&Set::gradients, &Set::user, L"Gradients"},
    {&Set::line_styles, &Set::user, L"Line Styles"},
    {&Set::presets, &Set::user, L"Presets"},
    {&Set::cut_plugins, &Set::user, L"CutPlugins"},
    {&Set::data, &Set::user, L"Data"},
    {&Set::favorites, &Set::data, L"Favorites"},
    {&Set::product, &Set::data, L"ORVELLE"},
    {&Set::prefs, &Set::product, L"Prefs"},
    {&Set::recovery, &Set::product, L"Recovery"},
    {&Set::recent, &Set::product, L"Recent"},
    {&Set::spool, &Set::product, L"Spool"},
};

CVX_VornAppFolderSet MakeSet()
{
    CVX_VornAppFolderSet set;
    set.program = GetAppFolder();
    set.user = GetSpecialFolderFilePath(L"Quorvanta PLENAR", CSIDL_PERSONAL);
    set.shared = GetSpecialFolderFilePath(L"Quorvanta PLENAR", CSIDL_COMMON_DOCUMENTS);
    set.vendor = GetSpecialFolderFilePath(L"Tessivane", CSIDL_COMMON_DOCUMENTS);
    // The user folder must be set by now, as the paths in the table start from it.
    for (const Folder& folder : folders)
        (set.*folder.path).CombineFolder(folder.name, set.*folder.parent);
    // Instance 3 gets "Assets/3" under the user folder.
    set.assets.Combine(std::to_wstring(GetInstanceNumber()), set.user.GetPath() + L"/Assets");
    return set;
}

void RemoveAssetFolder(const CVX_FilePath& folder)
{
    // The contents go first, because RemoveFolder takes away only an empty folder.
    folder.DeleteFolderContents(false);
    folder.RemoveFolder();
}

} // namespace

const CVX_VornAppFolderSet& GetAppFolderSet()
{
    // Built at the first call, and only once even if several threads arrive together. The instance
    // number in the assets path is fixed from then on.
    static const CVX_VornAppFolderSet set = MakeSet();
    return set;
}

CVX_FilePath GetImportFolder()
{
    return GetTempFilePath(L"Import", true);
}

void CVX_VornAppFolderSet::CreateFolders() const
{
    // Folders that exist are left as they are, so this can be run again.
    const auto make = [](const CVX_FilePath& folder) {
        if (!folder.Exists())
            folder.CreateFolder();
    };
    for (const CVX_FilePath* folder : {&user, &shared, &vendor})
        make(*folder);
    // The common parent of the asset folders isn't in the table, so it is made here, before the
    // instance's own folder.
    make(CVX_FilePath(assets.GetFolder()));
    make(assets);
    for (const Folder& folder : folders) {
        if (folder.path == &Set::design_site || folder.path == &Set::second_design_site)
            (this->*folder.path).RemoveFolder(); // when it is empty: it comes with the first archive
        else
            make(this->*folder.path);
    }
}

void CVX_VornAppFolderSet::RemoveStaleAssetFolders() const
{
    CVX_FilePathList entries;
    CVX_FilePath(assets.GetFolder()).ListFolder(entries);
    for (const CVX_FilePath& entry : entries) {
        const std::wstring name = entry.GetFileName();
        // Turning the number back into text must give the same name: "12" passes, while "12a" and
        // "007" don't. A name without leading digits gives 0 and is passed over, as are shortcuts.
        const auto number = static_cast<int32_t>(std::wcstol(name.c_str(), nullptr, 10));
        const bool is_ours = number > 0 && name == std::to_wstring(number) && !entry.IsShortcut();
        if (is_ours && !IsInstanceRunning(number))
            RemoveAssetFolder(entry);
    }
}

void CVX_VornAppFolderSet::RemoveOwnAssetFolder() const
{
    // While another instance runs the folder stays; RemoveStaleAssetFolders can clear it later,
    // once no instance has its number.
    if (!IsAnotherInstanceRunning())
        RemoveAssetFolder(assets);
}
