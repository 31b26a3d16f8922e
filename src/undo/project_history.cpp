#include "undo/project_history.h"

#include "foundation/user_folders.h"
#include "undo/object_finder.h"
#include "undo/project_action.h"

#include <algorithm>

namespace {

constexpr int ActionsBetweenAutosaves = 16;
int actions_since_autosave = 0; // of all projects

CVX_FilePath MakeFolderIn(const CVX_FilePath& parent, uint32_t number)
{
    CVX_FilePath folder;
    folder.CombineFolder(std::to_wstring(number), parent);
    folder.CreateFolder();
    return folder;
}

bool IsUndoFile(const CVX_FilePath& file)
{
    constexpr std::wstring_view Prefixes[] = {L"_undo", L"_redo", L"_vornauto", L"_sa_", L"cp_"};
    const std::wstring name = file.GetFileName();
    return std::ranges::any_of(Prefixes, [&](std::wstring_view prefix) { return name.starts_with(prefix); });
}

} // namespace

CVX_UndoManager_Vorn::CVX_UndoManager_Vorn(CVX_VornProject& project) : project_(project)
{
    CreateProductTempFolder();
    const CVX_FilePath root = GetUndoRoot();
    root.CreateFolder();
    folder_ = MakeFolderIn(MakeFolderIn(root, static_cast<uint32_t>(GetInstanceNumber())), project.GetId());
    autosave.Init(folder_);
}

CVX_UndoManager_Vorn::~CVX_UndoManager_Vorn() = default;

void CVX_UndoManager_Vorn::Add(std::unique_ptr<CVX_UndoAction> action)
{
    if (!action)
        return;
    const auto* edit = dynamic_cast<const CVX_UndoAction_Vorn*>(action.get());
    step_in_memory_ = edit && !edit->IsOnDisk();
    CVX_UndoManager::Add(std::move(action));

    if (GetCount() == 1 || ++actions_since_autosave >= ActionsBetweenAutosaves) {
        autosave.StartSave(project_, CVX_VornAutoSave::CurrentPage);
        actions_since_autosave = 0;
    }
}

void CVX_UndoManager_Vorn::Clear()
{
    CVX_UndoManager::Clear();
    removed_pages.clear();
    DeleteUndoFiles(false);
}

void CVX_UndoManager_Vorn::DeleteUndoFiles(bool remove_folder)
{
    if (folder_.IsShortcut())
        return;
    autosave.Clear();
    CVX_FilePathList files;
    folder_.ListFolder(files);
    std::erase_if(files, [](const CVX_FilePath& file) { return !IsUndoFile(file); });
    files.DeleteAll();
    if (remove_folder)
        folder_.RemoveFolder();
}

ObjectFinder& CVX_UndoManager_Vorn::GetFinder()
{
    if (!finder_)
        finder_ = std::make_unique<ObjectFinder>();
    return *finder_;
}

std::unique_ptr<CVX_ProjectHistory> MakeUndoManager(CVX_VornProject& project)
{
    return std::make_unique<CVX_UndoManager_Vorn>(project);
}

CVX_UndoManager_Vorn& HistoryOf(const CVX_VornProject& project)
{
    return dynamic_cast<CVX_UndoManager_Vorn&>(*project.GetUndoManager());
}

void DeleteUndoFolders()
{
    const CVX_FilePath root = GetUndoRoot();
    CVX_FilePathList copies;
    if (!root.IsShortcut())
        root.ListFolder(copies);
    for (const CVX_FilePath& copy : copies) {
        if (copy.DeleteFolderContents(false)) // not behind a link
            copy.RemoveFolder();
    }
}
