// The program's picture and version, from the Help menu. A click anywhere closes it.
#pragma once

#include "imaging/offscreen_bitmap.h"
#include "resources/dialogs/main_window.h"
#include "ui/toolkit/dialog.h"

class CVX_XAppAboutBox : public CVX_Dialog {
public:
    void Run(CVX_Window parent) { DoModal(dialog::about::Template, parent); }

protected:
    void OnInitDialog() override;
    void OnPaint(HDC dc) override;
    bool OnLButtonDown(int x, int y, UINT keys) override;

private:
    CVX_OffscreenBitmap picture_;
};
