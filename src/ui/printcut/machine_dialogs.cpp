// The small ones: origin, tool change and firmware.
#include "ui/printcut/machine_dialogs.h"

#include "devices/hpgl/knk_force.h"
#include "resources/dialogs/machine_control.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_hooks.h"
#include "ui/printcut/machine_control_dialog.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

namespace {

// Works with the machine from the start. Without one, only Cancel remains.
class HeadPlacingDialog : public MachineControlDialog {
protected:
    using MachineControlDialog::MachineControlDialog;

    virtual void OnSessionStarted() = 0;

    void InitDialogContent() override
    {
        ok_.Attach(IDOK, *this);
        SetPad(PadMode::Target, true);
    }

    void OnOpened() override
    {
        if (!OpenDevice()) {
            SetPad(PadMode::Plain, false);
            return ok_.Enable(false);
        }
        StartSession();
        OnSessionStarted();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        return (id == IDOK && !session_open_) || MachineControlDialog::OnCommand(id, notice);
    }

    CVX_ControlButton ok_;
};

class CVX_VornHpglSetOriginDialog : public HeadPlacingDialog {
public:
    explicit CVX_VornHpglSetOriginDialog(const CutContext& cut) : HeadPlacingDialog(cut, L"hpgl/SetOrigin") {}

private:
    using enum dialog::set_origin::Item;

    bool CanReset() const { return cut_.GetSettings().feature_flags.Has(Feature::ResetOrigin); }

    void InitDialogContent() override
    {
        HeadPlacingDialog::InitDialogContent();
        Item(Reset).Show(CanReset());
        LoadHintPage(L"intro");
    }

    void OnSessionStarted() override { ResetOrigin(); }

    void ResetOrigin()
    {
        if (session_open_ && CanReset())
            device_.ResetOrigin();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Reset)
            ResetOrigin();
        return id == Reset || HeadPlacingDialog::OnCommand(id, notice);
    }

    void OnOk() override
    {
        if (const CVX_VornCutterSettings& settings = cut_.GetSettings(); settings.origin_at_laser)
            MoveHeadTo(device_.head + Steps{-settings.laser_offset_x, settings.laser_offset_y});
        EndSession(SessionEnd::ReadOrigin);
        Finish(IDOK);
    }
};

class CVX_VornHpglReplaceToolDialog : public HeadPlacingDialog {
public:
    explicit CVX_VornHpglReplaceToolDialog(const CutContext& cut)
        : HeadPlacingDialog(cut, L"hpgl/ReplaceTool"), changer_(dynamic_cast<CVX_VornDeviceKnkForce*>(&cut.device)),
          holder_(cut.GetSettings().GetCurrentTool())
    {
    }

private:
    void InitDialogContent() override
    {
        HeadPlacingDialog::InitDialogContent();
        LoadHintPage(holder_ == 1 ? L"intro_right" : L"intro_left");
        ok_.SetTextById(text::Next);
    }

    void OnSessionStarted() override
    {
        constexpr Steps aside = {2000, 0};
        if (!changer_ || !changer_->SelectToolNumber(holder_) || !changer_->LiftOrMoveTo(aside))
            return;
        device_.head = aside;
        ShowHeadPosition();
    }

    void OnOk() override
    {
        if (std::exchange(tool_lowered_, true))
            return Finish(IDOK);
        LoadHintPage(L"add_tool");
        ok_.SetTextById(text::OK);
        if (changer_)
            changer_->SendDepthBase();
    }

    CVX_VornDeviceKnkForce* const changer_; // no other machine can
    const int32_t holder_;
    bool tool_lowered_ = false;
};

class CVX_VornHpglFirmwareUpdateDialog : public CVX_Dialog {
public:
    explicit CVX_VornHpglFirmwareUpdateDialog(const CutContext& cut) : cut_(cut) {}

private:
    using enum dialog::update_firmware::Item;

    void BindControls() override
    {
        path_.Attach(Path, *this);
        update_.Attach(UpdateButton, *this);
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == BrowseButton)
            Browse();
        else if (id == UpdateButton)
            Update();
        else if (id == IDCANCEL)
            EndModal(IDCANCEL);
        return true;
    }

    bool OnClose() override { return OnCommand(IDCANCEL, Notice::Clicked); }

    void Browse()
    {
        CVX_FileDialogParams params = {.with_preview = false};
        params.filters.AddFileType(L"*.bin");
        const std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, *this);
        if (!chosen)
            return;
        const bool accepted = cut_.device.LoadFirmwareFile(chosen->paths[0]);
        path_.SetText(accepted ? chosen->paths[0].GetPath() : L"");
        update_.Enable(accepted);
        if (!accepted)
            ShowErrorMessageById(*this, text::Error, text::InvalidFirmwareUpdateFile);
    }

    void Update()
    {
        bool sent = false;
        RunWorker({.parent = *this}, [&] { sent = Upload(); });
        if (!sent)
            return ShowErrorMessageById(*this, text::Error, text::UpdateHasFailed);
        ShowMessageBoxById({*this, MB_ICONINFORMATION}, text::OK, text::UpdateIsComplete);
        EndModal(IDOK);
    }

    // The program is binary, and may hold the characters that would stop the line.
    bool Upload()
    {
        CVX_DevicePortSettings port = cut_.GetSettings().port_settings;
        port.handshake &= ~CVX_DevicePortSettings::XonXoff;
        port.read_timeout = 10;
        port.read_interval = 0;
        port.read_timeout_per_byte = 1;
        cut_.device.port_settings = port;
        const bool sent = cut_.device.OpenForControl(&cut_.project) && cut_.device.UploadFirmware();
        cut_.device.CloseTransport();
        cut_.device.port_settings.reset();
        return sent;
    }

    const CutContext cut_;
    CVX_ControlTextViewBox path_;
    CVX_ControlButton update_;
};

} // namespace

void RegisterMachineDialogs()
{
    RegisterManualPrintCutDialogs();
    RegisterAutoPrintCutDialogs();
    RegisterKnkForceDialogs();
    RegisterSilhouetteDialogs();
    RegisterCalibrationDialogs();
    RegisterCalibrationEditors();
    SetCutDialogFactory(CutDialog::SetOrigin, MakeCutDialog<CVX_VornHpglSetOriginDialog>);
    SetCutDialogFactory(CutDialog::ReplaceTool, MakeCutDialog<CVX_VornHpglReplaceToolDialog>);
    RunFirmwareUpdate = [](const CutContext& cut, CVX_Window owner) {
        CVX_VornHpglFirmwareUpdateDialog(cut).DoModal(dialog::update_firmware::Template, owner);
    };
}
