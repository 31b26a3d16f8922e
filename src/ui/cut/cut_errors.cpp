#include "ui/cut/cut_errors.h"

#include "cutting/catalogue/cutter_brand.h"
#include "devices/connections/connection.h"
#include "foundation/language.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"
#include "resources/dialogs/cut.h"
#include "resources/strings/cutting.h"
#include "resources/strings/main_window.h"
#include "ui/cut/controls/connection_controls.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

std::wstring GetTriedPort(CVX_VornCutterSettings& settings)
{
    const CVX_DevicePort& port = settings.GetPortForConnection();
    if (port.kind == ConnectionKind::Tcp)
        return Format(L"%s:%d", port.path, settings.port_settings.network_port);
    return port.HasTarget() ? GetPortText(port) : std::wstring(); // else any that would do
}

class CVX_VornCutterNotFoundDialog : public CVX_Dialog {
public:
    explicit CVX_VornCutterNotFoundDialog(const CVX_VornDevice& device) : device_(device) {}

    void Run(CVX_Window owner)
    {
        const Brand brand = device_.GetCutter().brand.id;
        const bool on_network = brand == Brand::KnkForce || device_.GetSettings().connection == ConnectionKind::Tcp;
        DoModal(brand == Brand::Silhouette ? dialog::silhouette_not_found::Template
                : on_network               ? dialog::machine_not_found_on_network::Template
                                           : dialog::machine_not_found::Template,
                owner);
    }

private:
    using enum dialog::silhouette_not_found::Item;

    void BindControls() override { reason_.Attach(Reason, *this); }
    void InitControls() override
    {
        reason_.SetText(ProgramText(text::CuttingMachineCouldNotBeFound) + L"\n" + GetTriedPort(device_.GetSettings()));
    }

    const CVX_VornDevice& device_;
    CVX_ControlStaticText reason_;
};

TextId GetErrorText(DeviceError error)
{
    using enum DeviceError;
    switch (error) {
    case None:
    case Failed: return text::AnErrorOccurredWhileTryingTo;
    case LoadMat: return text::PleaseLoadTheMatIntoThe;
    case NoAnswer: return text::CouldNotCommunicateToTheCutter;
    case NoUsbDriver: return text::FailedToLoadTheUSBDriver;
    case Communication: return text::CommunicationErrorOccurred;
    case PaperJam: return text::PaperIsJammed;
    case NoPaper: return text::ThereIsNoPaperInThe;
    case PaperUsedUp: return text::PaperIsUsedUp;
    case TrolleyHitWall: return text::TrolleyHitTheLeftWall;
    case MarksNotDetected: return text::FailedToDetectRegistrationMarks;
    case NothingToCut: return text::ThereAreNoShapesToCut;
    case NothingToDraw: return text::ThereAreNoShapesToDraw;
    case NothingToCutOrDraw: return text::ThereAreNoShapesToCutOr;
    case TooLarge: return text::TooLargeSizeForCurrentMaterial;
    case NoEmaltoDriver: return text::TheDriverForTheEMaltoIs;
    case NotReady: return text::FailedToStartCut;
    default: return text::FailedToCutError1100;
    }
}

void ReportCancelled(CVX_Window owner)
{
    ShowMessageBoxById({owner, MB_ICONINFORMATION}, text::CutSession, text::CuttingSessionWasCancelled);
}

} // namespace

void ReportCutError(const CVX_VornDevice& device, CVX_Window owner)
{
    if (device.error_code == DeviceError::Cancelled)
        ReportCancelled(owner);
    else if (const AccessAdvice& advice = device.GetConnection().access_advice;
             device.error_code == DeviceError::NotFound && !advice.text.empty())
        ShowErrorMessage(owner, ProgramText(text::Error), TranslateName(FromUtf8(advice.text)), advice.device,
                         advice.group);
    else if (device.error_code == DeviceError::NotFound)
        CVX_VornCutterNotFoundDialog(device).Run(owner);
    else
        ShowErrorMessageById(owner, text::Error, GetErrorText(device.error_code));
}

void ReportJobEnd(TaskResult result, const CVX_VornDevice& device, CVX_Window owner)
{
    if (result == TaskResult::Cancelled)
        ReportCancelled(owner);
    else if (result == TaskResult::Failed)
        ReportCutError(device, owner);
}
