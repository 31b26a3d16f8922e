// The window that shows the program's picture and what it is doing while it starts.
#pragma once

#include "imaging/offscreen_bitmap.h"
#include "ui/toolkit/dialog.h"

class CVX_XAppSplashScreen : public CVX_Dialog {
public:
    bool Show(); // at once, also while the program is busy

    // One line, over the picture
    void SetProgressText(std::wstring_view text);
    void SetProgressTextById(TextId string_id);

protected:
    void OnInitDialog() override;
    void OnPaint(HDC dc) override;

private:
    CVX_OffscreenBitmap picture_;
    std::wstring progress_text_;
};
