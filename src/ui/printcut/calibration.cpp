// Measures where the laser pointer stands from the blade: the machine cuts a cross, and the user moves the dot onto it.
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_settings.h"
#include "devices/hpgl/foison.h"
#include "platform/system/clock.h"
#include "resources/strings/cutting.h"
#include "ui/printcut/machine_control_dialog.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"

#include <cstdlib>

namespace {

class CVX_VornHpglCalibrateDialog : public MachineControlDialog {
public:
    explicit CVX_VornHpglCalibrateDialog(const CutContext& cut) : MachineControlDialog(cut, L"hpgl/Calibrate") {}

protected:
    enum class Step { Intro, Blade, Laser };

    // ---- Where brands differ ----

    virtual std::wstring GetHintPage(Step step) const
    {
        return step == Step::Intro ? L"intro" : step == Step::Blade ? L"moveblade" : L"movelaser";
    }

    virtual void LeaveStep() {} // of the blade or the laser

    virtual bool CutCross()
    {
        if (!device_.DrawCalibrationCross()) {
            const bool no_mat = device_.error_code == DeviceError::LoadMat;
            ShowErrorMessageById(*this, no_mat ? text::MatNotFound : text::CommunicationError,
                                 no_mat ? text::PleaseLoadTheMatIntoTheCutting
                                        : text::UnableToCommunicateWithTheCutting);
            return false;
        }
        way_to_cross_ = device_.cross_center - device_.head;
        return true;
    }

    virtual void StartLaserStep() { SetPad(PadMode::Target, true); }
    virtual Steps ComputeLaserOffset() { return GetWayFromCross(); }

    // How far the head has gone from where its blade would stand over the cross
    Steps GetWayFromCross() const { return device_.head - laser_start_ - way_to_cross_; }

private:
    using enum dialog::calibrate_laser::Item;

    void InitDialogContent() override
    {
        next_.Attach(Next, *this);
        previous_.Attach(Previous, *this);
        GoToStep(Step::Intro);
    }

    void GoToStep(Step step)
    {
        if (std::exchange(step_, step) != Step::Intro)
            LeaveStep();
        LoadHintPage(GetHintPage(step));
        next_.SetTextById(step == Step::Laser ? text::Finished : text::Next);
        if (step == Step::Intro)
            next_.Focus();
        previous_.Enable(step != Step::Intro);
        if (step == Step::Intro)
            return SetPad(PadMode::Plain, false);

        StartSession();
        if (step == Step::Blade) {
            SetPad(PadMode::Blade, true);
        } else {
            StartLaserStep();
            laser_start_ = device_.head;
        }
        ShowHeadPosition();
    }

    void OnOk() override
    {
        if (step_ == Step::Intro) {
            if (OpenDevice())
                GoToStep(Step::Blade);
        } else if (step_ == Step::Blade) {
            const WaitCursor wait;
            if (CutCross())
                GoToStep(Step::Laser);
        } else {
            const Steps offset = ComputeLaserOffset();
            CVX_VornCutterSettings& settings = cut_.GetSettings();
            settings.laser_offset_x = offset.x;
            settings.laser_offset_y = offset.y;
            Finish(IDOK);
        }
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Previous)
            GoToStep(step_ == Step::Laser ? Step::Blade : Step::Intro);
        else if (id == EditValues)
            Finish(end_code::EditValues);
        else
            return MachineControlDialog::OnCommand(id == Next ? IDOK : id, notice);
        return true;
    }

    Step step_ = Step::Intro;
    Steps way_to_cross_; // from where the head stood when that was cut: some machines go back to where they began
    Steps laser_start_;
    CVX_ControlButton next_, previous_;
};

// ---- The brands ----

// Black Cat, Foison and its kin, KNK, Silver Bullet and the Gazelle. The side of their pointer is known, so only the
// distances are kept.
class CVX_VornFoisonCalibrateDialog : public CVX_VornHpglCalibrateDialog {
public:
    explicit CVX_VornFoisonCalibrateDialog(const CutContext& cut) : CVX_VornHpglCalibrateDialog(cut)
    {
        keeps_alive_ = cut.GetCutter().brand.id != Brand::BossKut;
    }

private:
    void StartLaserStep() override
    {
        CVX_VornHpglCalibrateDialog::StartLaserStep();
        MoveHeadTo(device_.head); // most of them have gone home after the cross
    }

    Steps ComputeLaserOffset() override
    {
        const Steps way = GetWayFromCross();
        return {std::abs(way.x), std::abs(way.y)};
    }
};

// The end of a page makes the head's place the origin. The way back to the first one is kept.
class CVX_VornJanomeCalibrateDialog : public CVX_VornHpglCalibrateDialog {
public:
    using CVX_VornHpglCalibrateDialog::CVX_VornHpglCalibrateDialog;

private:
    bool CutCross() override
    {
        if (!CVX_VornHpglCalibrateDialog::CutCross())
            return false;
        way_from_first_origin_ += device_.head;
        EndSession({});
        Sleep(1000);
        return true;
    }

    void Finish(int code) override
    {
        if (session_open_)
            MoveHeadTo(-way_from_first_origin_);
        EndSession({});
        CVX_VornHpglCalibrateDialog::Finish(code);
    }

    Steps way_from_first_origin_;
};

// Each step is a page of its own, which begins where the last one ended.
class CVX_VornRheinsternCalibrateDialog : public CVX_VornHpglCalibrateDialog {
public:
    using CVX_VornHpglCalibrateDialog::CVX_VornHpglCalibrateDialog;

private:
    void LeaveStep() override { EndSession({}); }
};

class CVX_VornUSCutterCalibrateDialog : public CVX_VornRheinsternCalibrateDialog {
public:
    using CVX_VornRheinsternCalibrateDialog::CVX_VornRheinsternCalibrateDialog;

private:
    std::wstring GetHintPage(Step step) const override
    {
        if (step == Step::Intro && cut_.GetCutter().GetCurrentModel() == model_of::uscutter::TC)
            return L"intro_uscuttertc";
        return CVX_VornHpglCalibrateDialog::GetHintPage(step);
    }
};

// The machine checks itself, keeps the result and allows for it. The program only notes what that is.
class CVX_VornKnkOrbitCalibrateDialog : public CVX_VornHpglCalibrateDialog {
public:
    explicit CVX_VornKnkOrbitCalibrateDialog(const CutContext& cut) : CVX_VornHpglCalibrateDialog(cut)
    {
        hint_folder_ = L"knkzingorbit/Calibrate";
    }

private:
    std::wstring GetHintPage(Step step) const override
    {
        return CVX_VornHpglCalibrateDialog::GetHintPage(step) + L"_knkorbit";
    }

    void StartLaserStep() override { SetPad(PadMode::Target, false); }

    Steps ComputeLaserOffset() override
    {
        PointerCalibration& kept = dynamic_cast<CVX_VornCutterSettings_KnkOrbit&>(cut_.GetSettings()).calibration;
        kept.pending = false;
        if (const std::optional<Steps> read = dynamic_cast<CVX_VornDeviceKnkOrbit&>(device_).ReadCalibration()) {
            kept.x = kept.machine_x = read->x;
            kept.y = kept.machine_y = read->y;
        }
        return {};
    }
};

} // namespace

void RegisterCalibrationDialogs()
{
    using enum CutDialog;
    SetCutDialogFactory(FoisonCalibrate, MakeCutDialog<CVX_VornFoisonCalibrateDialog>);
    SetCutDialogFactory(JanomeCalibrate, MakeCutDialog<CVX_VornJanomeCalibrateDialog>);
    SetCutDialogFactory(KnkOrbitCalibrate, MakeCutDialog<CVX_VornKnkOrbitCalibrateDialog>);
    SetCutDialogFactory(RheinsternCalibrate, MakeCutDialog<CVX_VornRheinsternCalibrateDialog>);
    SetCutDialogFactory(USCutterCalibrate, MakeCutDialog<CVX_VornUSCutterCalibrateDialog>);
}
