// Print and cut on machines that find the marks with a sensor.
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/marks/marks_correction.h"
#include "resources/dialogs/machine_control.h"
#include "resources/strings/cutting.h"
#include "ui/cut/dialogs/progress_dialog.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/printcut/print_cut_dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

// It knows nothing of the machine: the user says when that has stopped.
class CVX_VornProgressScanMarksDialog : public CVX_Dialog {
    using enum dialog::detecting_registration_marks::Item;

    void BindControls() override
    {
        bar_.Attach(Bar, *this);
        bar_.SetMarquee(true);
        Item(Ok).Focus();
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == Ok || id == Cancel || id == IDCANCEL)
            EndModal(id == Ok ? IDOK : IDCANCEL);
        return true;
    }

    bool OnClose() override { return OnCommand(Cancel, Notice::Clicked); }

    CVX_ControlProgressBar bar_;
};

using enum CVX_VornRegMarks::ReadMode;

class CVX_VornHpglAutoPrint2CutDialog : public PrintCutDialog {
public:
    explicit CVX_VornHpglAutoPrint2CutDialog(const CutContext& cut) : PrintCutDialog(cut, L"hpgl/PrintCutAuto") {}

protected:
    enum class Step { Intro, Scan, Done };

    // ---- Where brands differ ----

    virtual bool FinishesAtIntro() const { return marks_.read_mode == NothingToDo; }

    virtual void ShowScanStep()
    {
        if (!marks_.position_first_mark) {
            ShowStep(L"scan_keys", text::StartScan);
            return SetPad(PadMode::Plain, false);
        }
        const bool from_bottom_left = cut_.GetCutter().GetOriginCorner() == OriginCorner::BottomLeft;
        ShowStep(from_bottom_left ? L"scan_bl" : L"scan", text::StartScan);
        SetPad(PadMode::Target, true);
        StartSession();
    }

    virtual void Scan()
    {
        if (marks_.read_mode == ScanInJob)
            return Finish(IDOK);
        if (!OpenDevice())
            return;
        if (!Succeeds(&CVX_VornDevice::StartMarkScan))
            return;
        if (marks_.read_mode == ScanAndGoOn || Has(ScanOption::DuringJob))
            return Finish(IDOK);
        if (CVX_VornProgressScanMarksDialog().DoModal(dialog::detecting_registration_marks::Template, *this) != IDOK)
            return AbandonScan();
        if (!Succeeds(&CVX_VornDevice::ReadMarks))
            return;
        if (!Has(ScanOption::EndsDialog))
            return GoToStep(Step::Done);
        if (!Has(ScanOption::MachineApplies))
            ComputeCorrection(marks_, cut_.GetCutter(), cut_.project, cut_.record.sheet);
        EndModal(IDOK); // the cut follows in the same session
    }

    void Finish(int code) override
    {
        if (code != IDCANCEL && marks_.read_mode == ScanInJob)
            session_open_ = false; // the head stays over the first mark, where the job begins its search
        else if (device_.IsPortOpen() && (marks_.read_mode != ScanInJob || session_open_))
            session_open_ = true; // a scan has moved the head, even without a session
        PrintCutDialog::Finish(code);
    }

    void Start() override
    {
        const Brand brand = cut_.GetCutter().brand.id;
        const bool can_calibrate =
            brand == Brand::KnkOrbit || GetMachineFamily(brand).auto_mark_calibration_edit != CutDialog::None;
        if (!can_calibrate || !cut_.GetCutter().GetCapabilities2().Has(Capability2::CalibrateButton))
            HideItem(Calibrate);
        GoToStep(marks_.position_first_mark ? Step::Intro : Step::Scan);
    }

    // ---- What they share ----

    void GoToStep(Step step)
    {
        step_ = step;
        if (step == Step::Intro) {
            ShowIntro();
        } else if (step == Step::Scan) {
            ShowScanStep();
        } else {
            ShowStep(L"done", text::Cut);
            pad_->SetMode(PadMode::Blade);
        }
    }

    void ReportScanFailure() const { ShowErrorMessageById(*this, text::Error, text::ScanFailure); }

private:
    bool Has(ScanOption option) const { return cut_.GetSettings().scan_options.Has(option); }

    // A further sheet of the same cut begins by itself.
    void OnOpened() override
    {
        if (step_ != Step::Intro || cut_.print_cut.sheet <= 1)
            return;
        OnOk();
        if (HasWindow() && step_ == Step::Scan)
            OnOk();
    }

    void OnOk() override
    {
        if (step_ == Step::Intro && !FinishesAtIntro()) {
            if (OpenDevice())
                GoToStep(Step::Scan);
            return;
        }
        if (!ControlsToData())
            return;
        if (step_ == Step::Scan)
            return Scan();
        if (step_ == Step::Done)
            ComputeCorrection(marks_, cut_.GetCutter(), cut_.project, cut_.record.sheet);
        Finish(IDOK);
    }

    void OnPrev() override { GoToStep(step_ == Step::Done ? Step::Scan : Step::Intro); }

    // False after a message, or when the user has given up.
    bool Succeeds(bool (CVX_VornDevice::*operation)(CVX_VornRegMarks&, SheetPlacement&))
    {
        const auto task = [&](CVX_VornProgress* progress) {
            device_.SetProgress(progress);
            return (device_.*operation)(marks_, cut_.record.sheet);
        };
        const TaskResult result = RunDeviceTask(*this, device_, task, mark_search_deadline);
        if (result == TaskResult::Failed)
            ReportScanFailure();
        else if (result == TaskResult::Cancelled)
            AbandonScan();
        return result == TaskResult::Done;
    }

    void AbandonScan()
    {
        device_.ResetOrigin();
        device_.EndSession({});
        session_open_ = false;
        GoToStep(Step::Scan);
    }

    Step step_ = Step::Intro;
};

// ---- The brands ----

// The head is placed with the machine's own keys, and the search goes out in front of the job.
class CVX_VornGccAutoPrint2CutDialog : public CVX_VornHpglAutoPrint2CutDialog {
public:
    using CVX_VornHpglAutoPrint2CutDialog::CVX_VornHpglAutoPrint2CutDialog;

private:
    void Start() override
    {
        HideItem(Calibrate);
        CVX_VornHpglAutoPrint2CutDialog::Start();
    }

    bool FinishesAtIntro() const override { return false; }

    void ShowScanStep() override
    {
        ShowStep(L"scan_icraft", text::ScanCut);
        pad_->SetMode(PadMode::Target);
    }

    void Scan() override
    {
        if (!OpenDevice())
            return;
        if (device_.StartMarkScan(marks_, cut_.record.sheet))
            EndModal(end_code::MarksDetected);
        else
            ReportScanFailure();
    }
};

class CVX_VornGraphtecAutoPrint2CutDialog : public CVX_VornHpglAutoPrint2CutDialog {
public:
    explicit CVX_VornGraphtecAutoPrint2CutDialog(const CutContext& cut) : CVX_VornHpglAutoPrint2CutDialog(cut)
    {
        shows_pad_ = false; // the machine has keys of its own
    }

private:
    bool FinishesAtIntro() const override { return marks_.read_mode != ScanAndWait; }
    void ShowScanStep() override { ShowStep(L"scan_keys", text::StartScan); }

    void Scan() override
    {
        if (!OpenDevice())
            return;
        const TaskResult result = CVX_VornProgressDialog().Run(*this, [&](CVX_VornProgress& progress) {
            progress.SetTextById(text::Scanning);
            progress.MarkFinished();
            progress.EnableCancel(true);
            device_.SetProgress(&progress);
            const bool found = device_.StartMarkScan(marks_, cut_.record.sheet);
            device_.SetProgress(nullptr);
            return found;
        });
        if (result == TaskResult::Done)
            Finish(IDOK);
        else if (result == TaskResult::Failed)
            ReportScanFailure();
    }
};

class CVX_VornKnkOrbitAutoPrint2CutDialog : public CVX_VornHpglAutoPrint2CutDialog {
public:
    explicit CVX_VornKnkOrbitAutoPrint2CutDialog(const CutContext& cut) : CVX_VornHpglAutoPrint2CutDialog(cut)
    {
        hint_folder_ = L"knkzingorbit/PrintCut";
    }

private:
    void Finish(int code) override
    {
        if (code == IDOK)
            session_open_ = false; // its end would make the machine forget the marks
        PrintCutDialog::Finish(code);
    }
};

// The job tells the machine where its one mark is.
class CVX_VornPazzlesAutoPrint2CutDialog : public PrintCutDialog {
public:
    explicit CVX_VornPazzlesAutoPrint2CutDialog(const CutContext& cut) : PrintCutDialog(cut, L"pazzles/PrintCut") {}

private:
    void Start() override { ShowIntro(text::StartScan); }

    void OnOk() override
    {
        if (ControlsToData())
            EndModal(end_code::MarksDetected);
    }
};

} // namespace

void RegisterAutoPrintCutDialogs()
{
    using enum CutDialog;
    SetCutDialogFactory(AutoPrintToCut, MakeCutDialog<CVX_VornHpglAutoPrint2CutDialog>);
    SetCutDialogFactory(GccAutoPrintToCut, MakeCutDialog<CVX_VornGccAutoPrint2CutDialog>);
    SetCutDialogFactory(GraphtecAutoPrintToCut, MakeCutDialog<CVX_VornGraphtecAutoPrint2CutDialog>);
    SetCutDialogFactory(KnkOrbitAutoPrintToCut, MakeCutDialog<CVX_VornKnkOrbitAutoPrint2CutDialog>);
    SetCutDialogFactory(PazzlesAutoPrintToCut, MakeCutDialog<CVX_VornPazzlesAutoPrint2CutDialog>);
}
