// The short texts that appear when the mouse rests on a control.
#pragma once

#include "ui/toolkit/control.h"

// A member of the dialog, whose controls it serves.
class Tooltips {
public:
    Tooltips() = default;
    ~Tooltips() { DestroyTooltipWindow(); }
    Tooltips(const Tooltips&) = delete;
    Tooltips& operator=(const Tooltips&) = delete;

    bool CreateTooltipWindow(HWND parent);
    void DestroyTooltipWindow();

    bool AddTooltip(HWND control, std::wstring_view text);
    bool AddTooltipById(HWND control, int string_id);
    void ChangeTooltipById(HWND control, int string_id);

private:
    HWND window_ = nullptr;
};
