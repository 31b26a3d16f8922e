// Silhouette machines search their marks by themselves. The pad only helps them to begin, or places a test cut.
#include "devices/binary/gpgl_device.h"
#include "platform/system/clock.h"
#include "resources/dialogs/machine_control.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_errors.h"
#include "ui/cut/cut_hooks.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/printcut/print_cut_dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

GpglDevice& GetMachine(const CutContext& cut)
{
    return dynamic_cast<GpglDevice&>(cut.device);
}

std::unique_ptr<CVX_VornControlBladeMover> CreateJogPad(const CutContext& cut)
{
    return std::make_unique<CVX_VornControlBladeMoverSilhouette>(GetMachine(cut));
}

class CVX_VornSilhouettePrint2CutDialog : public PrintCutDialog {
public:
    explicit CVX_VornSilhouettePrint2CutDialog(const CutContext& cut)
        : PrintCutDialog(cut, L"silhouette/PrintCut", CreateJogPad(cut))
    {
    }

private:
    using enum dialog::silhouette_print_and_cut::Item;

    void Start() override
    {
        status_.Attach(Status, *this);
        detect_again_.Attach(DetectAgain, *this);
        detect_text_ = next_.GetText();
        LoadHintPage(L"intro");
        SetPad(PadMode::Blade, true);
    }

    void OnOpened() override { OpenDevice(); }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == DetectAgain)
            DetectMarks();
        return id == DetectAgain || PrintCutDialog::OnCommand(id, notice);
    }

    void OnOk() override
    {
        if (!ControlsToData())
            return;
        if (detected_)
            Finish(IDOK); // the machine remembers the marks for the job
        else
            DetectMarks();
    }

    void DetectMarks()
    {
        GpglDevice& machine = GetMachine(cut_);
        const Flags<MarkSearch> how = machine.GetJogCount() > 0
                                          ? Flags<MarkSearch>(MarkSearch::Here)
                                          : MarkSearch::TryOthers | FlagIf(has_searched_, MarkSearch::Again);
        has_searched_ = true;
        status_.SetTextById(text::Scanning);
        const auto search = [&](CVX_VornProgress* progress) {
            Sleep(500);
            machine.SetProgress(progress);
            return machine.OpenForControl(&cut_.project, progress) && machine.ReadRegMarks(how);
        };
        const TaskResult result = RunDeviceTask(*this, machine, search, mark_search_deadline);

        detected_ = result == TaskResult::Done;
        status_.SetTextById(detected_ ? text::MarksDetectedOK : text::MarksNotDetected);
        detect_again_.Show(detected_);
        next_.SetText(detected_ ? ProgramText(text::Cut) : detect_text_);
        if (result == TaskResult::Failed)
            ShowErrorMessageById(*this, text::Error, text::FailedToDetectRegistrationMarks);
    }

    CVX_ControlStaticText status_;
    CVX_ControlButton detect_again_;
    std::wstring detect_text_;
    bool has_searched_ = false, detected_ = false;
};

class CVX_VornSilhouetteTestCutDialog : public MachineControlDialog {
public:
    CVX_VornSilhouetteTestCutDialog(const CutContext& cut, int32_t speed, int32_t pressure)
        : MachineControlDialog(cut, {}, CreateJogPad(cut)), speed_(speed), pressure_(pressure)
    {
    }

private:
    void InitDialogContent() override { SetPad(PadMode::Blade, true); }

    void OnOpened() override
    {
        if (!OpenDevice())
            Finish(IDCANCEL);
    }

    void OnOk() override
    {
        GpglDevice& machine = GetMachine(cut_);
        machine.SetSpeed(speed_);
        machine.SetForce(pressure_);
        if (!machine.RunTestCut())
            ReportCutError(machine, *this);
        Finish(IDOK);
    }

    const int32_t speed_, pressure_;
};

} // namespace

void RegisterSilhouetteDialogs()
{
    SetCutDialogFactory(CutDialog::SilhouettePrintToCut, MakeCutDialog<CVX_VornSilhouettePrint2CutDialog>);
    RunSilhouetteTestCut = [](const CutContext& cut, CVX_Window owner, int32_t speed, int32_t pressure) {
        CVX_VornSilhouetteTestCutDialog(cut, speed, pressure).DoModal(dialog::silhouette_test_cut::Template, owner);
    };
}
