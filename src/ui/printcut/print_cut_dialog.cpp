#include "ui/printcut/print_cut_dialog.h"

#include "foundation/settings/preferences.h"
#include "ui/command_ids.h"
#include "ui/cut/cut_preparation.h"
#include "ui/workspace/workspace.h"

PrintCutDialog::PrintCutDialog(const CutContext& cut, std::wstring_view hint_folder,
                               std::unique_ptr<CVX_VornControlBladeMover> pad)
    : MachineControlDialog(cut, hint_folder, std::move(pad)), marks_(*cut.GetCutter().GetRegMarks()),
      offers_software_speed_(cut.GetCutter().GetCapabilities().Has(Capability::SoftwareSpeed)),
      material_(*this, cut.project, cut.GetCutter()), showed_marks_(GetPreferences().show_reg_marks)
{
}

PrintCutDialog::~PrintCutDialog()
{
    ShowMarksOnMat(showed_marks_);
}

void PrintCutDialog::ShowMarksOnMat(bool show)
{
    GetPreferences().show_reg_marks = show;
    cut_.workspace.Notify(Change::Switches);
    cut_.workspace.RedrawMat();
}

void PrintCutDialog::InitDialogContent()
{
    marks_.shown = true;
    ShowMarksOnMat(true);
    marks_.measured = {};
    cut_.record.sheet.ForgetMarks();

    if (!shows_pad_)
        HidePad();
    prev_.Attach(Previous, *this);
    next_.Attach(Next, *this);
    if (Item(PresetList).HasWindow()) {
        full_height_ = GetScreenRect().bottom - GetScreenRect().top;
        rows_.Take(*this);
        software_speed_.Attach(SoftwareSpeed, *this);
        software_speed_.Show(offers_software_speed_);
        software_speed_.SetChecked(cut_.GetSettings().software_speed);
        material_.on_tool_shown = [this] { CloseRows(); };
        material_.BindControls();
        material_.LoadToolData();
        material_.EnableSliders(!software_speed_.HasVisibleStyle() || software_speed_.IsChecked());
    }
    Start();
    if (full_height_)
        CloseRows();
}

void PrintCutDialog::CloseRows()
{
    SetHeight(full_height_ - rows_.Close());
}

void PrintCutDialog::ShowStep(std::wstring_view hint_page, TextId next_text)
{
    LoadHintPage(hint_page);
    prev_.Enable();
    next_.SetTextById(next_text);
}

void PrintCutDialog::ShowIntro(TextId next_text)
{
    ShowStep(GetIntroPage(), next_text);
    next_.Focus();
    prev_.Enable(false);
    SetPad(PadMode::Plain, false);
}

bool PrintCutDialog::ControlsToData()
{
    return material_.SaveControls() && FormCutJobs(cut_, *this);
}

bool PrintCutDialog::OnCommand(ItemId id, Notice notice)
{
    if (material_.OnCommand(id, notice))
        return true;
    switch (id) {
    case SoftwareSpeed:
        cut_.GetSettings().software_speed = software_speed_.IsChecked();
        material_.EnableSliders(software_speed_.IsChecked());
        return true;
    case Calibrate:
        material_.SaveControls();
        Finish(end_code::Calibrate);
        return true;
    case Previous: OnPrev(); return true;
    case Print: cut_.workspace.RunCommand(command::Print); return true;
    default: return MachineControlDialog::OnCommand(id == Next ? IDOK : id, notice);
    }
}

void PrintCutDialog::OnCancel()
{
    marks_.shown = false;
    Finish(IDCANCEL);
}
