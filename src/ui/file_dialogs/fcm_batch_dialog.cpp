// Converts many SVG files to FCM files.
#include "formats/export/fcm_batch.h"
#include "foundation/encodings/zip_reader.h"
#include "foundation/user_folders.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/dialogs.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"
#include "ui/workspace/unreadable_file.h"

#include <algorithm>
#include <set>

namespace {

using namespace anchor;

bool IsDrawing(const CVX_FilePath& file)
{
    return file.HasExtension({L"svg", L"svgz"});
}

class CVX_VornBatchFcmDialog : public DesignDialog {
public:
    explicit CVX_VornBatchFcmDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::fcm_batch_convert::Template)
    {
    }

    ~CVX_VornBatchFcmDialog() override
    {
        for (const CVX_FilePath& folder : unpacked_) {
            folder.DeleteFolderContents(true);
            folder.RemoveFolder();
        }
    }

private:
    using enum dialog::fcm_batch_convert::Item;

    struct Source {
        CVX_FilePath file;
        CVX_FilePath root; // the folder that it was found below
    };

    void BindControls() override
    {
        list_.Attach(List, *this);
        list_.AddColumn(L"", 0);
        Button(AddFiles, [this] { OnAddFiles(); });
        Button(AddFolder, [this] {
            if (const auto folder = ChooseFolder({}, *this))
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
            list_.InsertItem({.index = list_.GetItemCount(), .text = GetPathBelow(source.root, source.file)});
        }
        list_.SetColumnWidth(0, list_.GetWidth() - theme::ScrollBarWidth - 2);
        ShowItems({EmptyNote}, sources_.empty());
        EnableItems({Clear, IDOK}, !sources_.empty());
    }

    // ---- Gathering ----

    void OnAddFiles()
    {
        CVX_FileDialogParams params{.several_files = true};
        for (const wchar_t* kind : {L"*.svg", L"*.svgz"})
            params.filters.AddFileType(kind);
        params.filters.AddFilter(L"ZIP (*.zip)", {L"*.zip"});
        params.filters.AddAllReadable();
        params.filters.AddAllFiles();
        const CVX_FileDialogResult chosen = ChooseFilesToOpen(params, *this).value_or(CVX_FileDialogResult());
        for (const CVX_FilePath& file : chosen.paths)
            OnDropFile(file, 0, 0);
    }

    void OnDropFile(const CVX_FilePath& file, int, int) override
    {
        const WaitCursor wait;
        if (file.IsFolder())
            AddAllIn(file, file);
        else if (file.HasExtension({L"zip"}))
            AddArchive(file);
        else
            Add(file, CVX_FilePath(file.GetFolder()));
        ShowSources();
    }

    void Add(const CVX_FilePath& file, const CVX_FilePath& root)
    {
        if (IsDrawing(file) && listed_.insert(file.GetPath()).second)
            sources_.push_back({file, root});
    }

    void AddAllIn(const CVX_FilePath& folder, const CVX_FilePath& root)
    {
        CVX_FilePathList entries;
        folder.ListFolder(entries);
        std::ranges::sort(entries, CompareFileNamesLess);
        for (const CVX_FilePath& entry : entries) {
            if (!entry.IsFolder())
                Add(entry, root);
            else if (!entry.IsShortcut()) // it may lead in a circle
                AddAllIn(entry, root);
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
        if (!is_listed || !(folder.IsFolder() || folder.CreateFolder()) || !UnzipArchive(archive, folder, true))
            return ShowUnreadableFile(*this, archive);
        AddAllIn(folder, folder);
    }

    // ---- Converting ----

    bool ChooseOutputFolder()
    {
        const std::optional<CVX_FilePath> folder = ChooseFolder({.folder = output_}, *this);
        if (folder) {
            output_ = folder->GetPath();
            ShowSetting(Output);
        }
        return folder.has_value();
    }

    bool Apply() override
    {
        if (sources_.empty() || (!CVX_FilePath(output_).IsFolder() && !ChooseOutputFolder()))
            return false;
        FcmBatchConverter converter(CVX_FilePath(output_), keep_folders_);
        CVX_FilePathList outputs;
        for (const Source& source : sources_)
            outputs.Add(converter.MakeOutputPath(source.root, source.file));
        if (std::ranges::any_of(outputs, &CVX_FilePath::Exists) &&
            ShowMessageBox({*this, MB_YESNO | MB_ICONWARNING}, GetText(), ProgramText(text::SomeOfTheFilesExistIn)) !=
                IDYES)
            return false;

        std::vector<Source> left;
        CVX_VornPublishProgressDialogBase progress;
        progress.EnableCancel(true);
        const auto convert_all = [&] {
            progress.SetRange(0, static_cast<int>(sources_.size()));
            for (size_t index = 0; index < sources_.size(); ++index) {
                const Source& source = sources_[index];
                progress.SetText(source.file.GetFileName());
                if (progress.cancelled || !FcmBatchConverter::ConvertFile(source.file, outputs[index]))
                    left.push_back(source);
                progress.Advance(1);
            }
        };
        if (!progress.Run(*this, convert_all))
            left = sources_;

        const auto count = static_cast<int>(std::exchange(sources_, left).size());
        ShowSources();
        ShowMessageBox({*this, MB_ICONINFORMATION}, GetText(), ProgramText(text::OfFilesWereConverted),
                       count - static_cast<int>(left.size()), count);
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
