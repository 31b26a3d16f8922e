#include "ui/toolkit/capture.h"

#include "platform/capture/scanner.h"
#include "platform/system/cancel.h"
#include "resources/dialogs/toolkit.h"
#include "resources/strings/general.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

#include <algorithm>

namespace {

constexpr int frame_interval = 33;

CVX_Image ToImage(const CapturedFrame& frame)
{
    CVX_Image image;
    if (image.Allocate(frame.width, frame.height, 24))
        std::ranges::copy(frame.pixels, image.pixels.data());
    return image;
}

// Scanner drivers have no windows of their own.
class ScanDialog : public CVX_Dialog {
public:
    static constexpr int resolutions[] = {100, 150, 200, 300, 600};

    explicit ScanDialog(const std::vector<ScannerEntry>& scanners) : scanners_(scanners) {}

    int scanner = 0, resolution = 3;

private:
    using enum dialog::scan::Item;

    void OnInitDialog() override
    {
        scanner_list_.Attach(Scanner, *this);
        resolution_list_.Attach(Resolution, *this);
        for (const ScannerEntry& entry : scanners_)
            scanner_list_.AddString(entry.name);
        for (const int dots : resolutions)
            resolution_list_.AddString(Format(L"%d dpi", dots));
        scanner_list_.SetCurSel(scanner);
        resolution_list_.SetCurSel(resolution);
    }

    bool ControlsToData() override
    {
        scanner = scanner_list_.GetCurSel();
        resolution = resolution_list_.GetCurSel();
        return true;
    }

    const std::vector<ScannerEntry>& scanners_;
    CVX_ControlDropList scanner_list_, resolution_list_;
};

} // namespace

// ---- Camera ----

bool CVX_WebCamera::SelectDevice(std::wstring_view wanted)
{
    for (CameraEntry& entry : ListCameras()) {
        if (entry.name.find(wanted) != std::wstring::npos) {
            device_ = std::move(entry);
            return true;
        }
    }
    return false;
}

bool CVX_WebCamera::Start()
{
    if (!camera_ && device_ && (camera_ = device_->start()))
        frame_timer_.Repeat(frame_interval);
    return IsRunning();
}

void CVX_WebCamera::Stop()
{
    frame_timer_.Stop();
    camera_.reset();
}

void CVX_WebCamera::TakeFrame()
{
    const std::optional<CapturedFrame> frame = camera_ ? camera_->TakeFrame() : std::nullopt;
    if (!frame)
        return;
    CVX_Image image = ToImage(*frame);
    frames.FireToAll(&image);
    if (picture_.Create(image.width, image.height, 32))
        image.CopyToDC(picture_, 0, 0);
    Invalidate();
}

void CVX_WebCamera::OnPaint(HDC dc)
{
    const SIZE room = GetSize();
    theme::FillArea(dc, GetClientRect(), theme::Gray(0));
    if (!picture_.Context())
        return;
    const double scale = std::min(double(room.cx) / picture_.Width(), double(room.cy) / picture_.Height());
    const int width = static_cast<int>(picture_.Width() * scale), height = static_cast<int>(picture_.Height() * scale);
    SetStretchBltMode(dc, HALFTONE);
    StretchBlt(dc, (room.cx - width) / 2, (room.cy - height) / 2, width, height, picture_.Context(), 0, 0,
               picture_.Width(), picture_.Height());
}

// ---- Scanner ----

std::optional<ScannedPicture> AcquireScan(CVX_Window owner)
{
    std::vector<ScannerEntry> scanners;
    RunWorker({.parent = owner}, [&] { scanners = ListScanners(); });
    if (scanners.empty()) {
        ShowErrorMessageById(owner, text::Error, text::NoScannerWasFound);
        return std::nullopt;
    }
    ScanDialog dialog(scanners);
    if (dialog.DoModal(dialog::scan::Template, owner) != IDOK)
        return std::nullopt;

    ScanRequest request{ScanDialog::resolutions[dialog.resolution]};
    ScanResult result;
    RunWorker({.marquee = false, .parent = owner, .can_cancel = true}, [&](CVX_ProgressHUD& window) {
        request.progress = [&](double done) {
            window.SetPos(static_cast<int>(100 * done));
            return !IsCancelled();
        };
        result = scanners[dialog.scanner].scan(request);
    });
    if (!result.failure.empty())
        ShowErrorMessageById(owner, text::Error, text::TheScanFailed, result.failure);
    if (!result.picture)
        return std::nullopt;
    const double dots = result.picture->dots_per_inch;
    return ScannedPicture{ToImage(*result.picture), dots > 0 ? dots : request.dots_per_inch};
}
