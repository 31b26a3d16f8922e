#include "ui/cut/cut_errors.h"

#include "cutting/catalogue/cutter_brand.h"
#include "devices/connections/connection.h"
#include "platform/system/text.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

class CVX_VornCutterNotFoundDialog : public CVX_Dialog {
public:
    explicit CVX_VornCutterNotFoundDialog(const CVX_VornDevice& device) : device_(device) {}

    void Run(CVX_Window owner)
    {
        const Brand brand = device_.GetCutter().brand.id;
        const bool on_network = brand == Brand::KnkForce || device_.GetSettings().connection == ConnectionKind::Tcp;
        DoModal(brand == Brand::Silhouette ? 449 : on_network ? 912 : 423, owner);
    }

private:
    enum { Reason = 1440 };

    void BindControls() override { reason_.Attach(Reason, *this); }
    void InitControls() override
    {
        const std::string& advice = device_.GetConnection().access_advice;
        if (advice.empty())
            reason_.SetTextById(470);
        else
            reason_.SetText(FromUtf8(advice));
    }

    const CVX_VornDevice& device_;
    CVX_ControlStaticText reason_;
};

int GetErrorText(DeviceError error)
{
    using enum DeviceError;
    switch (error) {
    case None:
    case Failed: return 163;
    case LoadMat: return 164;
    case NoAnswer: return 235;
    case NoUsbDriver: return 221;
    case Communication: return 375;
    case PaperJam: return 376;
    case NoPaper: return 377;
    case PaperUsedUp: return 378;
    case TrolleyHitWall: return 379;
    case MarksNotDetected: return 401;
    case NothingToCut: return 415;
    case NothingToDraw: return 416;
    case NothingToCutOrDraw: return 417;
    case TooLarge: return 431;
    case NoEmaltoDriver: return 603;
    case NotReady: return 1170;
    default: return 402;
    }
}

void ReportCancelled(CVX_Window owner)
{
    ShowMessageBoxById({owner, MB_ICONINFORMATION}, 161, 162);
}

} // namespace

void ReportCutError(const CVX_VornDevice& device, CVX_Window owner)
{
    if (device.error_code == DeviceError::Cancelled)
        ReportCancelled(owner);
    else if (device.error_code == DeviceError::NotFound)
        CVX_VornCutterNotFoundDialog(device).Run(owner);
    else
        ShowErrorMessageById(owner, 133, GetErrorText(device.error_code));
}

void ReportJobEnd(TaskResult result, const CVX_VornDevice& device, CVX_Window owner)
{
    if (result == TaskResult::Cancelled)
        ReportCancelled(owner);
    else if (result == TaskResult::Failed)
        ReportCutError(device, owner);
}
