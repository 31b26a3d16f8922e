#include "ui/design_dialogs/styles/gradient_controls.h"

#include "imaging/graphics_context.h"
#include "platform/drawing/theme.h"

#include <algorithm>

namespace {

constexpr int marker_reach = 4; // to each side of its tip

} // namespace

CVX_VornControlFillGradient::CVX_VornControlFillGradient(const CVX_VornGradient& gradient)
    : DrawnControl(L"WNDCLASS_CONTROLVORNGRADIENT"), gradient_(gradient)
{
    takes_focus_ = false;
}

void CVX_VornControlFillGradient::OnPaint(HDC dc)
{
    const CVX_Rect all = GetClientRect();
    CVX_VornGradient shown = gradient_;
    if (draws_linear)
        shown.kind = GradientKind::Linear;
    CVX_GraphicsContext surface;
    surface.Create(all.right, all.bottom, SurfaceKind::Window);
    surface.FillAll(0xFFFFFF);
    shown.DrawPreview(surface, all);
    surface.BlitToDC(0, 0, dc, 0, 0, all.right, all.bottom);
    theme::DrawFrame(dc, all, theme::Edge);
}

// ---- The stops ----

CVX_VornControlFillGradientSlider::CVX_VornControlFillGradientSlider(CVX_VornGradient& gradient)
    : DrawnControl(L"WNDCLASS_CONTROLVORNGRADIENTSLIDER"), gradient_(gradient)
{
}

GradientStop* CVX_VornControlFillGradientSlider::GetSelectedStop() const
{
    return selected_ >= 0 && selected_ < std::ssize(gradient_.stops) ? &gradient_.stops[selected_] : nullptr;
}

void CVX_VornControlFillGradientSlider::SelectStop(int index)
{
    selected_ = index;
    Invalidate();
    change_event.Fire(*this);
}

void CVX_VornControlFillGradientSlider::Reverse()
{
    gradient_.Reverse();
    SelectStop(selected_ < 0 ? -1 : static_cast<int>(gradient_.stops.size()) - 1 - selected_);
}

int CVX_VornControlFillGradientSlider::GetMarkerX(const GradientStop& stop) const
{
    return marker_reach + static_cast<int>(stop.offset * static_cast<float>(GetClientRect().right - 2 * marker_reach));
}

float CVX_VornControlFillGradientSlider::GetOffsetAt(int x) const
{
    const auto span = static_cast<float>(std::max(GetClientRect().right - 2 * marker_reach, 1));
    return std::clamp(static_cast<float>(x - marker_reach) / span, 0.f, 1.f);
}

int CVX_VornControlFillGradientSlider::HitTestStop(int x) const
{
    const auto hit = std::ranges::find_if(
        gradient_.stops, [&](const GradientStop& stop) { return std::abs(x - GetMarkerX(stop)) <= marker_reach; });
    return hit == gradient_.stops.end() ? -1 : static_cast<int>(hit - gradient_.stops.begin());
}

void CVX_VornControlFillGradientSlider::OnPaint(HDC dc)
{
    const CVX_Rect all = GetClientRect();
    CVX_GraphicsContext surface;
    surface.Create(all.right, all.bottom, SurfaceKind::Window);
    surface.FillAll(theme::Ground);
    cairo_set_line_width(surface.Cairo(), 1);
    for (const GradientStop& stop : gradient_.stops) {
        const bool selected = &stop == GetSelectedStop();
        if (selected && removal_pending_)
            continue;
        const int x = GetMarkerX(stop);
        surface.MoveTo({double(x), 0});
        surface.LineTo({double(x + marker_reach), all.bottom - 4.5});
        surface.LineTo({double(x - marker_reach), all.bottom - 4.5});
        cairo_close_path(surface.Cairo());
        surface.SetSourceColor(stop.color);
        cairo_fill_preserve(surface.Cairo());
        surface.SetSourceRgb(theme::QuietText);
        surface.Stroke();
        if (selected)
            surface.FillRect({x - marker_reach, all.bottom - 3, x + marker_reach, all.bottom}, theme::Focus);
    }
    surface.BlitToDC(0, 0, dc, 0, 0, all.right, all.bottom);
}

void CVX_VornControlFillGradientSlider::OnLButtonDown(int x, int y, UINT)
{
    const int hit = y <= GetClientRect().bottom - 5 ? HitTestStop(x) : -1;
    SelectStop(hit >= 0 ? hit : gradient_.InsertStop(GetOffsetAt(x)));
    if (hit >= 0) {
        SetCapture();
        press_x_ = x;
    }
}

void CVX_VornControlFillGradientSlider::OnMouseMove(int x, int y, UINT)
{
    if (!press_x_)
        return;
    removal_pending_ = y > GetClientRect().bottom;
    dragging_ = dragging_ || std::abs(x - *press_x_) > 2;
    if (dragging_)
        GetSelectedStop()->offset = GetOffsetAt(x);
    SelectStop(selected_);
}

void CVX_VornControlFillGradientSlider::OnLButtonUp(int, int, UINT)
{
    if (!press_x_)
        return;
    if (removal_pending_)
        selected_ = gradient_.RemoveStop(selected_);
    ReleaseCapture();
}

void CVX_VornControlFillGradientSlider::OnCaptureLost()
{
    press_x_.reset();
    dragging_ = removal_pending_ = false;
    SortStops();
    SelectStop(selected_);
}

// Only the selected one can be out of its place.
void CVX_VornControlFillGradientSlider::SortStops()
{
    std::vector<GradientStop>& stops = gradient_.stops;
    if (!GetSelectedStop())
        return;
    for (; selected_ > 0 && stops[selected_].offset < stops[selected_ - 1].offset; selected_--)
        std::swap(stops[selected_], stops[selected_ - 1]);
    for (; selected_ + 1 < std::ssize(stops) && stops[selected_].offset > stops[selected_ + 1].offset; selected_++)
        std::swap(stops[selected_], stops[selected_ + 1]);
}
