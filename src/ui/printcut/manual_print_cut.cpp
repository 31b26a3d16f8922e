// Print and cut on machines without a sensor: the user moves the blade, or a laser pointer, onto mark after mark.
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/app_folders.h"
#include "resources/strings/cut_window.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/printcut/mark_capture.h"
#include "ui/printcut/print_cut_dialog.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>
#include <vector>

namespace {

using enum SheetCorner;

bool IsCameraSwitchedOff()
{
    CVX_FilePath marker;
    marker.CombineFolder(L"camera_disable.txt", GetAppFolderSet().data);
    return marker.Exists();
}

std::vector<SheetCorner> GetMarkSequence(int32_t layout, bool absolute)
{
    if (absolute && layout == MarkLayout::ThreeBrTrTl)
        return {BottomRight, TopRight, TopLeft, BottomLeft};
    if (absolute)
        return {TopLeft, TopRight, BottomRight, BottomLeft};
    if (layout == MarkLayout::ThreeBrTrTl)
        return {BottomRight, TopRight, TopLeft};
    if (layout == MarkLayout::ThreeTlBlBr || layout == MarkLayout::ThreeBrBlTl)
        return {TopLeft, BottomLeft, BottomRight};
    return {TopLeft, TopRight, BottomRight};
}

class CVX_VornHpglPrint2CutDialog : public PrintCutDialog {
public:
    explicit CVX_VornHpglPrint2CutDialog(const CutContext& cut)
        : PrintCutDialog(cut, L"hpgl/PrintCut"), capture_(cut),
          sequence_(GetMarkSequence(marks_.type, capture_.IsAbsolute()))
    {
        keeps_alive_ = cut.GetSettings().HasOption(ModelOption::KeepAlive);
    }

protected:
    // How the laser pointer's offset counts, to get from the head to the place that it points at
    virtual Steps GetOffsetSigns() const { return {-1, -1}; }

    // The sheet's frame is known from the first mark on.
    virtual Point Predict(SheetCorner corner) const
    {
        const bool backwards = sequence_.front() == BottomRight;
        if (backwards && corner != BottomLeft)
            return capture_.Predict(corner, corner == TopLeft ? TopRight : BottomRight);
        return capture_.Predict(corner, TopLeft);
    }

    // The cut follows in the same session.
    void Finish(int code) override
    {
        live_camera_.Stop();
        if (code == IDOK)
            EndModal(code);
        else
            PrintCutDialog::Finish(code);
    }

    CVX_VornRegMarkCapture capture_;

private:
    using enum dialog::print_and_cut::Item;

    void Start() override
    {
        if (GetMachineFamily(cut_.GetCutter().brand.id).calibration == CutDialog::None)
            HideItem(Calibrate);
        const std::wstring_view camera = cut_.GetSettings().model.more.camera;
        if (!camera.empty() && !IsCameraSwitchedOff() && live_camera_.Attach(Webcam, *this))
            live_camera_.Show(live_camera_.SelectDevice(camera) && live_camera_.Start());
        GoToIntro();
    }

    void OnOpened() override
    {
        if (capture_.IsKnown() && StartDevice())
            GoToMark(BottomRight, *capture_.GetConfirmed(BottomRight));
    }

    bool StartDevice()
    {
        if (!ControlsToData() || !OpenDevice())
            return false;
        StartSession();
        return true;
    }

    void GoToIntro()
    {
        mark_.reset();
        ShowIntro();
    }

    void GoToMark(SheetCorner corner) { GoToMark(corner, Predict(corner)); }

    void GoToMark(SheetCorner corner, Point expected)
    {
        constexpr const wchar_t* pages[] = {L"regmarkTL", L"regmarkTR", L"regmarkBL", L"regmarkBR"};
        const bool last = corner == sequence_.back();
        mark_ = corner;
        ShowStep(pages[static_cast<size_t>(corner)], last ? text::Cut : text::Next);
        SetPad(last ? PadMode::Blade : PadMode::Target, true);
        MoveHeadTo(capture_.ToMachine(expected) - GetTargetOffset());
    }

    // From the head to what the user sees: the laser's dot, or the blade where there is none.
    Steps GetTargetOffset() const
    {
        const Steps signs = GetOffsetSigns(), offset = device_.GetPointerOffset();
        return {signs.x * offset.x, signs.y * offset.y};
    }

    void OnOk() override
    {
        if (mark_)
            ConfirmMark();
        else if (StartDevice())
            GoToMark(sequence_.front());
    }

    void ConfirmMark()
    {
        // Once the connection has broken, the head is no longer where the dialog believes.
        if (!device_.IsPortOpen()) {
            if (StartDevice())
                GoToMark(sequence_.front());
            return;
        }
        capture_.Confirm(*mark_, capture_.ToPage(device_.head + GetTargetOffset()));
        const auto next = std::next(std::ranges::find(sequence_, *mark_));
        if (!capture_.LieAsPrinted({sequence_.begin(), next}))
            return ShowErrorMessageById(*this, text::Error, text::TheMarksDoNotLieAs);
        if (next != sequence_.end())
            return GoToMark(*next);
        if (!ControlsToData())
            return;
        capture_.ApplyRegistration();
        Finish(IDOK);
    }

    void OnPrev() override
    {
        if (!mark_ || *mark_ == sequence_.front())
            GoToIntro();
        else if (*mark_ == BottomLeft)
            GoToMark(sequence_.front());
        else
            GoToMark(*std::prev(std::ranges::find(sequence_, *mark_)));
    }

    const std::vector<SheetCorner> sequence_;
    std::optional<SheetCorner> mark_; // none: the introduction
};

// ---- The brands ----

// Black Cat, Foison and its kin, KNK and Silver Bullet
class CVX_VornFoisonPrint2CutSpDialog : public CVX_VornHpglPrint2CutDialog {
public:
    explicit CVX_VornFoisonPrint2CutSpDialog(const CutContext& cut) : CVX_VornHpglPrint2CutDialog(cut)
    {
        offers_software_speed_ = true;
        keeps_alive_ = keeps_alive_ || cut.GetCutter().brand.id != Brand::Knk;
    }

private:
    Steps GetOffsetSigns() const override
    {
        const CVX_VornCutter& cutter = cut_.GetCutter();
        return {cutter.brand.id == Brand::SilverBullet &&
                        cutter.GetCurrentModel() == model_of::silver_bullet::PlatinumPro
                    ? 1
                    : -1,
                1};
    }
};

class CVX_VornGazellePrint2CutDialog : public CVX_VornHpglPrint2CutDialog {
public:
    using CVX_VornHpglPrint2CutDialog::CVX_VornHpglPrint2CutDialog;

private:
    Steps GetOffsetSigns() const override { return {1, -1}; }
    void Finish(int code) override { PrintCutDialog::Finish(code); }
};

// Its sheet lies on a mat, about where it lies on the page.
class CVX_VornJanomePrint2CutDialog : public CVX_VornHpglPrint2CutDialog {
public:
    using CVX_VornHpglPrint2CutDialog::CVX_VornHpglPrint2CutDialog;

private:
    std::wstring_view GetIntroPage() const override { return L"intro_mat"; }

    Point Predict(SheetCorner corner) const override
    {
        if (corner == TopLeft || !capture_.GetConfirmed(TopLeft))
            return capture_.GetLaidOut(corner);
        return capture_.Predict(corner, TopLeft);
    }
};

class CVX_VornUSCutterPrint2CutDialog : public CVX_VornHpglPrint2CutDialog {
public:
    using CVX_VornHpglPrint2CutDialog::CVX_VornHpglPrint2CutDialog;

private:
    Steps GetOffsetSigns() const override { return {0, 0}; } // the driver shifts the job by the offset

    void Finish(int code) override
    {
        if (code == IDOK && cut_.GetCutter().GetCurrentModel() == model_of::uscutter::TC)
            EndSession(SessionEnd::KeepPosition);
        PrintCutDialog::Finish(code);
    }
};

} // namespace

void RegisterManualPrintCutDialogs()
{
    using enum CutDialog;
    SetCutDialogFactory(PrintToCut, MakeCutDialog<CVX_VornHpglPrint2CutDialog>);
    SetCutDialogFactory(FoisonPrintToCut, MakeCutDialog<CVX_VornFoisonPrint2CutSpDialog>);
    SetCutDialogFactory(GazellePrintToCut, MakeCutDialog<CVX_VornGazellePrint2CutDialog>);
    SetCutDialogFactory(JanomePrintToCut, MakeCutDialog<CVX_VornJanomePrint2CutDialog>);
    SetCutDialogFactory(USCutterPrintToCut, MakeCutDialog<CVX_VornUSCutterPrint2CutDialog>);
}
