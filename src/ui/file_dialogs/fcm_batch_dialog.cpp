// Converts many SVG files to FCM files.
#include "formats/import/import_formats.h"
#include "foundation/user_folders.h"
#include "foundation/zip_reader.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/file_dialogs/scratch_project.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/list_view.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"

#include <algorithm>
#include <set>

namespace {

using namespace anchor;

bool IsDrawing(const CVX_FilePath& file)
{
    return file.HasExtension({L"svg", L"svgz"});
}

bool CreateFolders(const CVX_FilePath& folder)
{
    const CVX_FilePath above(folder.GetFolder());
    return folder.IsFolder() ||
           (above.GetPath().size() < folder.GetPath().size() && CreateFolders(above) && folder.CreateFolder());
}

class CVX_VornBatchFcmDialog : public DesignDialog {
public:
    explicit CVX_VornBatchFcmDialog(CVX_VornWorkspaceUI& workspace) : DesignDialog(workspace, 865) {}

    ~CVX_VornBatchFcmDialog() override
    {
        for (const CVX_FilePath& folder : unpacked_) {
            folder.DeleteFolderContents(true);
            folder.RemoveFolder();
        }
    }

private:
    enum Item { AddFiles = 3001, AddFolder, Clear, List, EmptyNote, Output, ChooseOutput, KeepFolders, OutputLabel };

    struct Source {
        CVX_FilePath file;
        std::wstring folders; // below the one that it was found in, each with its "/"
    };

    void BindControls() override
    {
        list_.Attach(List, *this);
        list_.AddColumn(L"", 0);
        Button(AddFiles, [this] { OnAddFiles(); });
        Button(AddFolder, [this] {
            if (const auto folder = ChooseFolder({}, GetWindow()))
                OnDropFile(*folder, 0, 0);
        });
        Button(Clear, [this] {
            sources_.clear();
            ShowSources();
        });
        Text(Output, output_);
        Button(ChooseOutput, [this] { ChooseOutputFolder(); });
        Check(KeepFolders, keep_folders_);

        Anchor({List}, GrowWidth | GrowHeight);
        Anchor({EmptyNote, OutputLabel, KeepFolders}, MoveY);
        Anchor({Output}, MoveY | GrowWidth);
        Anchor({ChooseOutput, IDCANCEL, IDOK}, MoveX | MoveY);
        ShowSources();
    }

    void ShowSources()
    {
        list_.DeleteAllItems();
        listed_.clear();
        for (const Source& source : sources_) {
            listed_.insert(source.file.GetPath());
            list_.InsertItem({.index = list_.GetItemCount(), .text = source.folders + source.file.GetFileName()});
        }
        SendMessageW(list_.GetWindow(), LVM_SETCOLUMNWIDTH, 0, list_.GetWidth() - theme::ScrollBarWidth - 2);
        ShowItems({EmptyNote}, sources_.empty());
        EnableItems({Clear, IDOK}, !sources_.empty());
    }

    // ---- Gathering ----

    void OnAddFiles()
    {
        CVX_FileDialogParams params{.several_files = true};
        for (const wchar_t* kind : {L"*.svg", L"*.svgz"})
            params.filters.AddFileType(kind);
        params.filters.AddAllReadable();
        params.filters.AddAllFiles();
        const CVX_FileDialogResult chosen = ChooseFilesToOpen(params, GetWindow()).value_or(CVX_FileDialogResult());
        for (const CVX_FilePath& file : chosen.paths)
            OnDropFile(file, 0, 0);
    }

    void OnDropFile(const CVX_FilePath& file, int, int) override
    {
        const WaitCursor wait;
        if (file.IsFolder())
            AddAllIn(file, L"");
        else if (file.HasExtension({L"zip"}))
            AddArchive(file);
        else
            Add(file, L"");
        ShowSources();
    }

    void Add(const CVX_FilePath& file, const std::wstring& folders)
    {
        if (IsDrawing(file) && listed_.insert(file.GetPath()).second)
            sources_.push_back({file, folders});
    }

    void AddAllIn(const CVX_FilePath& folder, const std::wstring& folders)
    {
        CVX_FilePathList entries;
        folder.ListFolder(entries);
        std::ranges::sort(entries, CompareFileNamesLess);
        for (const CVX_FilePath& entry : entries) {
            if (!entry.IsFolder())
                Add(entry, folders);
            else if (!entry.IsShortcut()) // it may lead in a circle
                AddAllIn(entry, folders + entry.GetFileName() + L'/');
        }
    }

    void AddArchive(const CVX_FilePath& archive)
    {
        CVX_ZipEntryList entries;
        const bool is_listed = ListZipEntries(archive, entries);
        if (is_listed && std::ranges::none_of(entries.names, [](auto& name) { return IsDrawing(CVX_FilePath(name)); }))
            return;
        const auto known = std::ranges::find(archives_, archive.GetPath());
        const CVX_FilePath folder = GetOwnTempFilePath(Format(L"batch%d", static_cast<int>(known - archives_.begin())));
        if (known == archives_.end()) {
            archives_.push_back(archive.GetPath());
            unpacked_.push_back(folder);
        }
        if (!is_listed || !CreateFolders(folder) || !UnzipArchive(archive, folder, true))
            return ShowErrorMessageById(GetWindow(), 133, 62537, archive.GetPath());
        AddAllIn(folder, L"");
    }

    // ---- Converting ----

    bool ChooseOutputFolder()
    {
        const std::optional<CVX_FilePath> folder = ChooseFolder({.folder = output_}, GetWindow());
        if (folder) {
            output_ = folder->GetPath();
            ShowSetting(Output);
        }
        return folder.has_value();
    }

    CVX_FilePath GetTarget(const Source& source) const
    {
        CVX_FilePath target;
        target.Combine((keep_folders_ ? source.folders : L"") + source.file.GetFileName(), output_);
        target.SetExtension(L"fcm");
        return target;
    }

    // Of files that would get the same name only the first is converted.
    bool ConvertFile(const Source& source, ScratchProject& project, std::set<std::wstring>& written) const
    {
        const CVX_FilePath target = GetTarget(source);
        if (written.contains(target.GetPath()))
            return false;
        ObjectPtr drawing = FindImportFormat(L"svg")->read(source.file, 0).object;
        if (!drawing || !CreateFolders(CVX_FilePath(target.GetFolder())) || !project.Export(std::move(drawing), target))
            return false;
        written.insert(target.GetPath());
        return true;
    }

    bool Apply() override
    {
        if (sources_.empty() || (!CVX_FilePath(output_).IsFolder() && !ChooseOutputFolder()))
            return false;
        if (std::ranges::any_of(sources_, [this](const Source& source) { return GetTarget(source).Exists(); }) &&
            ShowMessageBox({GetWindow(), MB_YESNO | MB_ICONWARNING}, GetWindowTextW(GetWindow()),
                           LoadText(62535).value_or(L"")) != IDYES)
            return false;

        ScratchProject project;
        std::vector<Source> left;
        std::set<std::wstring> written;
        CVX_VornPublishProgressDialogBase progress;
        progress.EnableCancel(true);
        const auto convert_all = [&] {
            progress.SetRange(0, static_cast<int>(sources_.size()));
            for (const Source& source : sources_) {
                progress.SetText(source.file.GetFileName());
                if (progress.cancelled || !ConvertFile(source, project, written))
                    left.push_back(source);
                progress.Advance(1);
            }
        };
        if (!progress.Run(GetWindow(), convert_all))
            left = sources_;

        const auto count = static_cast<int>(std::exchange(sources_, left).size());
        ShowSources();
        ShowMessageBox({GetWindow(), MB_ICONINFORMATION}, GetWindowTextW(GetWindow()), LoadText(62536).value_or(L""),
                       static_cast<int>(written.size()), count);
        return false; // it stays open for more
    }

    std::vector<Source> sources_;
    std::set<std::wstring> listed_; // their paths
    std::vector<std::wstring> archives_;
    std::vector<CVX_FilePath> unpacked_; // their folders
    std::wstring output_;
    bool keep_folders_ = false;
    CVX_ControlListView list_;
};

} // namespace

void OnFcmBatchConvert(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornBatchFcmDialog(workspace).Run();
}
