#include "ui/toolkit/controls/progress_bar.h"

void CVX_ControlProgressBar::SetMarquee(bool on)
{
    constexpr int milliseconds = 50; // between steps
    const intptr_t style = GetWindowLongPtrW(GetWindow(), GWL_STYLE);
    SetWindowLongPtrW(GetWindow(), GWL_STYLE, on ? style | PBS_MARQUEE : style & ~intptr_t{PBS_MARQUEE});
    SendMessageW(GetWindow(), PBM_SETMARQUEE, on, milliseconds);
}

void CVX_ControlProgressBar::SetRange(int minimum, int maximum)
{
    SendMessageW(GetWindow(), PBM_SETRANGE32, static_cast<WPARAM>(minimum), maximum);
}

void CVX_ControlProgressBar::SetPos(int position)
{
    SendMessageW(GetWindow(), PBM_SETPOS, static_cast<WPARAM>(position));
}
