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

    bool CreateTooltipWindow(CVX_Window parent);
    void DestroyTooltipWindow();

    bool AddTooltip(CVX_Window control, std::wstring_view text);
    bool AddTooltipById(CVX_Window control, TextId string_id);
    void ChangeTooltipById(CVX_Window control, TextId string_id);

private:
    HWND window_ = nullptr;
};
