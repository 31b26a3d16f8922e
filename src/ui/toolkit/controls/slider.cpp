#include "ui/toolkit/controls/slider.h"

#include "ui/toolkit/dialog.h"

void CVX_ControlSlider::SetRange(int minimum, int maximum)
{
    SendMessageW(GetWindow(), TBM_SETRANGEMIN, false, minimum);
    SendMessageW(GetWindow(), TBM_SETRANGEMAX, true, maximum);
}

void CVX_ControlSlider::SetPos(int position)
{
    SendMessageW(GetWindow(), TBM_SETPOS, true, position);
}

int CVX_ControlSlider::GetPos() const
{
    return static_cast<int>(SendMessageW(GetWindow(), TBM_GETPOS));
}

bool CVX_ControlStepper::OnAttach()
{
    // Up is towards 0, where it stays: only the presses count.
    SendMessageW(GetWindow(), UDM_SETRANGE, 0, MakeLong(0, 1));
    SendMessageW(GetWindow(), UDM_SETPOS, 0, 0);
    return true;
}

void CVX_ControlStepper::OnNotify(NMHDR& notice)
{
    if (notice.code != UDN_DELTAPOS)
        return;
    direction_ = reinterpret_cast<const NMUPDOWN&>(notice).iDelta <= 0 ? 1 : -1;
    if (CVX_Dialog* dialog = FindDialog(GetParent().GetWindow()))
        dialog->OnStep(GetId(), direction_);
    else
        step_event.FireToAll(this);
}
