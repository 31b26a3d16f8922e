// Print and cut on the KNK Force: the user moves the blade near a mark, then the camera says where exactly that is.
#include "devices/hpgl/knk_force.h"
#include "imaging/codecs/image_jpg.h"
#include "platform/system/clock.h"
#include "resources/strings/cut_window.h"
#include "ui/printcut/knk_force_camera.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/printcut/mark_capture.h"
#include "ui/printcut/print_cut_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

using enum SheetCorner;

// On a worker. Null when the machine doesn't get done, or no picture comes.
std::unique_ptr<CVX_ImageJpg> TakePicture(CVX_VornDeviceKnkForce& machine)
{
    constexpr uint32_t pause = 500;
    constexpr int most_polls = 31;
    Sleep(pause);
    if (!machine.StartCamera())
        return nullptr;
    for (int poll = 0; poll < most_polls; ++poll) {
        const bool done = machine.GetCameraProgress() >= 100;
        Sleep(pause);
        if (done)
            return machine.CaptureCameraImage();
    }
    return nullptr;
}

class CVX_VornKnkForcePrint2CutDialog : public PrintCutDialog {
public:
    explicit CVX_VornKnkForcePrint2CutDialog(const CutContext& cut)
        : PrintCutDialog(cut, L"knkforce/PrintCut"), capture_(cut)
    {
        pad_->on_arrow = [this](CVX_VornControlBladeMover::Part arrow) { MoveCameraCrosshair(arrow); };
    }

protected:
    // Each mark has a step for the blade, and all but the bottom left one another for the camera.
    struct Step {
        SheetCorner mark;
        bool with_camera = false;
    };

    virtual SheetCorner GetFirstMark() const { return TopLeft; }

    virtual TextId GetNextText(Step step) const
    {
        const bool last =
            capture_.IsAbsolute() ? step.mark == BottomLeft : step.mark == BottomRight && step.with_camera;
        return last ? text::Cut : text::Next;
    }

    virtual PadMode GetPadMode(SheetCorner mark) const
    {
        return mark == BottomRight ? PadMode::Blade : PadMode::Target;
    }

    virtual Point Predict(SheetCorner mark) const
    {
        if (mark != BottomLeft && capture_.GetConfirmed(mark))
            return *capture_.GetConfirmed(mark);
        return capture_.Predict(mark, mark == BottomRight && !HasLeftMarks() ? TopRight : TopLeft);
    }

    virtual void OnMarkMeasured(SheetCorner mark)
    {
        const bool absolute = capture_.IsAbsolute();
        if (mark == (absolute ? BottomLeft : BottomRight))
            FinishRegistration();
        else if (mark == BottomRight || (mark != BottomLeft && HasLeftMarks()))
            GoToStep({BottomLeft});
        else if (mark != TopLeft)
            GoToStep({BottomRight});
        else if (absolute || marks_.type == MarkLayout::ThreeTlTrBr)
            GoToStep({TopRight});
    }

    void OnOpened() override
    {
        if (!capture_.IsKnown() || !StartDevice())
            return;
        GoToStep({BottomRight});
        MoveCameraTo(capture_.ToMachine(Predict(BottomRight)));
    }

    CVX_VornRegMarkCapture capture_;

private:
    using enum dialog::print_and_cut_of_knk_force::Item;

    // Up to this one, in the order in which they are shown
    bool LieAsPrinted(SheetCorner last) const
    {
        std::vector<SheetCorner> marks = {TopLeft, HasLeftMarks() ? BottomLeft : TopRight, BottomRight, BottomLeft};
        marks.erase(std::next(std::ranges::find(marks, last)), marks.end());
        std::erase_if(marks, [&](SheetCorner mark) { return !capture_.GetConfirmed(mark); });
        return capture_.LieAsPrinted(marks);
    }

    bool HasLeftMarks() const { return !capture_.IsAbsolute() && marks_.type == MarkLayout::ThreeTlBlBr; }

    void Start() override
    {
        camera_.Attach(Camera, *this);
        GoToIntro();
    }

    bool StartDevice()
    {
        if (!OpenDevice())
            return false;
        ControlsToData(); // says early that there is nothing to cut
        StartSession();
        return true;
    }

    // ---- Steps ----

    void GoToIntro()
    {
        step_.reset();
        camera_.Show(false);
        ShowIntro();
    }

    void GoToStep(Step step)
    {
        constexpr const wchar_t* pages[] = {L"regmarkTL", L"regmarkTR", L"regmarkBL", L"regmarkBR"};
        step_ = step;
        ShowStep(pages[static_cast<size_t>(step.mark)] + std::wstring(step.with_camera ? L"2" : L""),
                 GetNextText(step));
        SetPad(step.with_camera ? PadMode::Arrows : GetPadMode(step.mark), true);
        camera_.Clear();
        camera_.Show();

        const Steps expected = capture_.ToMachine(Predict(step.mark));
        if (step.with_camera) {
            MoveCameraTo(blade_positions_.try_emplace(step.mark, expected).first->second);
            CaptureCamera();
        } else if (step.mark == BottomLeft) {
            MoveCameraTo(expected);
        } else {
            MoveHeadTo(expected);
        }
    }

    void OnOk() override
    {
        if (!step_) {
            if (StartDevice())
                GoToStep({GetFirstMark()});
            return;
        }
        const SheetCorner mark = step_->mark;
        if (!step_->with_camera)
            blade_positions_[mark] = device_.head;
        capture_.Confirm(mark, capture_.ToPage(blade_positions_[mark]) + capture_.TurnToPage(GetCameraCorrection()));
        if (!LieAsPrinted(mark))
            return ShowErrorMessageById(*this, text::Error, text::TheMarksDoNotLieAs);
        if (step_->with_camera || mark == BottomLeft)
            OnMarkMeasured(mark);
        else
            GoToStep({mark, true});
    }

    void OnPrev() override
    {
        if (step_ && step_->with_camera)
            GoToStep({step_->mark});
        else if (!step_ || step_->mark == GetFirstMark())
            GoToIntro();
        else
            GoToStep({step_->mark == TopRight ? TopLeft : TopRight, true});
    }

    void FinishRegistration()
    {
        if (!ControlsToData())
            return;
        if (HasLeftMarks())
            capture_.Forget(TopRight); // none is printed there
        capture_.ApplyRegistration();
        EndModal(IDOK); // the cut follows in the same session
    }

    // ---- The camera ----

    void MoveCameraTo(Steps point)
    {
        device_.MovePointerTo(point);
        ShowHeadPosition();
    }

    // From the blade's position to the crosshair. The driver has aimed with the camera's offset as it is by default.
    Point GetCameraCorrection() const
    {
        const CVX_VornCutterSettings& settings = cut_.GetSettings();
        const Steps calibration = {settings.laser_offset_x - settings.default_laser_offset_x,
                                   settings.laser_offset_y - settings.default_laser_offset_y};
        return camera_.HasPicture() ? camera_.GetCorrection() + ToPoint(calibration) : Point();
    }

    void CaptureCamera()
    {
        std::unique_ptr<CVX_ImageJpg> picture;
        auto& machine = dynamic_cast<CVX_VornDeviceKnkForce&>(device_);
        RunWorker({.parent = *this}, [&] { picture = TakePicture(machine); });
        if (picture)
            camera_.LoadPicture(*picture);
    }

    void MoveCameraCrosshair(CVX_VornControlBladeMover::Part arrow)
    {
        using enum CVX_VornControlBladeMover::Part;
        camera_.MoveCrosshair({1.0 * (arrow == Right) - (arrow == Left), 1.0 * (arrow == Down) - (arrow == Up)});
    }

    std::optional<Step> step_;                     // none: the introduction
    std::map<SheetCorner, Steps> blade_positions_; // as the user has confirmed them; the camera corrects from there
    CVX_VornControlKnkForcePrint2CutCamera camera_;
};

// The user shows the bottom right mark; the machine finds all three at the start of the job.
class CVX_VornKnkForceAutoPrint2CutDialog : public CVX_VornKnkForcePrint2CutDialog {
public:
    using CVX_VornKnkForcePrint2CutDialog::CVX_VornKnkForcePrint2CutDialog;

private:
    void OnOpened() override {}
    SheetCorner GetFirstMark() const override { return BottomRight; }
    TextId GetNextText(Step step) const override { return step.with_camera ? text::StartScan : text::Next; }
    PadMode GetPadMode(SheetCorner) const override { return PadMode::Target; }

    Point Predict(SheetCorner mark) const override
    {
        return capture_.GetConfirmed(mark).value_or(capture_.GetLaidOut(mark));
    }

    void OnMarkMeasured(SheetCorner mark) override
    {
        if (!ControlsToData())
            return;
        capture_.ApplyFirstMark(mark);
        EndModal(IDOK);
    }
};

} // namespace

void RegisterKnkForceDialogs()
{
    SetCutDialogFactory(CutDialog::KnkForcePrintToCut, MakeCutDialog<CVX_VornKnkForcePrint2CutDialog>);
    SetCutDialogFactory(CutDialog::KnkForceAutoPrintToCut, MakeCutDialog<CVX_VornKnkForceAutoPrint2CutDialog>);
}
