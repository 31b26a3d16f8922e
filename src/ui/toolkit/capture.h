// Pictures from outside: a camera's live view, and scans.
#pragma once

#include "foundation/event.h"
#include "imaging/image.h"
#include "imaging/offscreen_bitmap.h"
#include "platform/capture/camera.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/timer.h"

// Shows what a camera sees, as large as fits. In a template: own 1500 "WNDCLASS_WEBCAMERA".
class CVX_WebCamera : public DrawnControl {
public:
    CVX_WebCamera() : DrawnControl(L"WNDCLASS_WEBCAMERA") { takes_focus_ = false; }

    bool SelectDevice(std::wstring_view wanted); // the first whose name contains the text
    bool Start();                                // true when it runs afterwards
    void Stop();
    bool IsRunning() const { return camera_ != nullptr; }

    TVX_Event<CVX_Image*> frames; // each picture, before it is shown

protected:
    void OnPaint(HDC dc) override;

private:
    void TakeFrame();

    std::optional<CameraEntry> device_;
    std::unique_ptr<Camera> camera_;
    CVX_OffscreenBitmap picture_;
    Timer frame_timer_{*this, [this] { TakeFrame(); }};
};

struct ScannedPicture {
    CVX_Image image; // 24 bits
    double dots_per_inch;
};

// Asks for scanner and resolution, and scans one sheet while a progress window shows. Nothing when the user cancels,
// or has been told why it failed.
std::optional<ScannedPicture> AcquireScan(CVX_Window owner);
