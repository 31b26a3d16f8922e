#include "ui/toolkit/controls/scroll_bar.h"

#include <algorithm>

bool CVX_ControlScrollBar::CreateInWindow(CVX_Window parent, ItemId id, const CVX_Rect& area, bool vertical)
{
    return CreateIn(parent, id, area, {}, {WC_SCROLLBAR, vertical ? SBS_VERT : SBS_HORZ});
}

void CVX_ControlScrollBar::SetRange(int maximum, int page)
{
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE;
    info.nMax = std::max(0, maximum) + std::max(0, page - 1);
    info.nPage = static_cast<UINT>(std::max(0, page));
    SetScrollInfo(GetWindow(), info, true);
}

int CVX_ControlScrollBar::GetMaximum() const
{
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE;
    GetScrollInfo(GetWindow(), info);
    return info.nMax - std::max(0, static_cast<int>(info.nPage) - 1);
}

bool CVX_ControlScrollBar::SetPos(int position)
{
    if (position < 0 || position > GetMaximum())
        return false;
    SetScrollPos(GetWindow(), position, true);
    return true;
}

int CVX_ControlScrollBar::GetPos() const
{
    return GetScrollPos(GetWindow());
}

int CVX_ControlScrollBar::ScrollBy(int delta)
{
    const int before = GetPos();
    SetPos(static_cast<int>(std::clamp<int64_t>(int64_t{before} + delta, 0, GetMaximum())));
    return GetPos() - before;
}

bool CVX_ControlScrollBar::OnScrollRequest(UINT request)
{
    const int page = page_step_ ? page_step_ : GetHeight();
    int delta = 0;
    switch (request) {
    case SB_LINEUP: delta = -line_step_; break;
    case SB_LINEDOWN: delta = line_step_; break;
    case SB_PAGEUP: delta = -page; break;
    case SB_PAGEDOWN: delta = page; break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: {
        SCROLLINFO info;
        info.fMask = SIF_TRACKPOS;
        if (GetScrollInfo(GetWindow(), info))
            delta = info.nTrackPos - GetPos();
        break;
    }
    default: return false;
    }
    if (ScrollBy(delta))
        position_event.Fire(GetPos());
    return true;
}
