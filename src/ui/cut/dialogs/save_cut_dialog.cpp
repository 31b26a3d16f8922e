#include "ui/cut/dialogs/save_cut_dialog.h"

#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "platform/system/system.h"
#include "resources/dialogs/cut.h"
#include "resources/strings/cutting.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

CVX_FilePath last_folder; // of this run of the program

CVX_FilePath FindRemovableDrive()
{
    for (const Volume& volume : ListVolumes()) {
        if (volume.folder.starts_with(L"/media/") || volume.folder.starts_with(L"/run/media/"))
            return CVX_FilePath(volume.folder);
    }
    return {};
}

class CVX_VornCutterSaveCutDialog : public CVX_Dialog {
public:
    explicit CVX_VornCutterSaveCutDialog(const CutContext& cut) : cut_(cut) {}

private:
    using enum dialog::save_to_usb_drive::Item;

    void BindControls() override
    {
        location_.Attach(Location, *this);
        name_.Attach(Name, *this);
        add_marks_.Attach(AddMarks, *this);
    }

    void InitControls() override // a printed sheet isn't cut in tiles
    {
        add_marks_.Show(cut_.GetSettings().GetRegMarks() && !cut_.jobs.choices.tiles);
    }

    void DataToControls() override
    {
        if (!last_folder.IsFolder())
            last_folder = FindRemovableDrive();
        name_.SetText(MakeSafeJobName(cut_.project.title.ToStdString()));
        ShowLocation();
    }

    void ShowLocation()
    {
        location_.SetText(last_folder.GetPath());
        UpdateSaveButton();
    }

    void UpdateSaveButton() { Item(IDOK).Enable(last_folder.IsFolder() && !MakeSafeJobName(name_.GetText()).empty()); }

    bool ControlsToData() override
    {
        const std::wstring name = MakeSafeJobName(name_.GetText());
        if (!last_folder.IsFolder() || name.empty()) {
            ShowErrorMessageById(*this, text::Error,
                                 last_folder.IsFolder() ? text::PleaseEnterAValidName : text::PleaseSelectAFolder);
            return false;
        }
        CVX_FilePath file;
        file.CombineFolder(name, last_folder);
        if (!file.HasExtension({L"plt"}))
            file.SetFileName(name + L".plt");
        if (file.Exists() && !AskToReplaceFile(file, *this))
            return false;
        cut_.record.output = file;
        cut_.record.mode = add_marks_.IsChecked() ? JobMode::PrintAndCut : JobMode::Plain;
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Name)
            UpdateSaveButton();
        if (id != Choose)
            return CVX_Dialog::OnCommand(id, notice);
        const CVX_FileDialogParams params = {.folder = last_folder.GetPath(), .prompt = ProgramText(text::Choose)};
        if (const std::optional<CVX_FilePath> folder = ChooseFolder(params, *this)) {
            last_folder = *folder;
            ShowLocation();
        }
        return true;
    }

    const CutContext cut_;
    CVX_ControlStaticText location_;
    CVX_Control name_;
    CVX_ControlCheckBox add_marks_;
};

} // namespace

bool RunSaveCutDialog(const CutContext& cut, CVX_Window owner)
{
    return CVX_VornCutterSaveCutDialog(cut).DoModal(dialog::save_to_usb_drive::Template, owner) == IDOK;
}

bool AskToReplaceFile(const CVX_FilePath& file, CVX_Window owner)
{
    return ShowMessageBoxById({owner, MB_YESNO | MB_ICONQUESTION}, text::CutSession, text::AlreadyExists,
                              file.GetFileName()) == IDYES;
}
