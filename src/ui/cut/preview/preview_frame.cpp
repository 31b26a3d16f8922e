#include "ui/cut/preview/preview_frame.h"

#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "ui/toolkit/dialog.h"

namespace {

struct ZoomButton {
    IconId icon;
    TextId tip;
    void (CVX_VornControlCutPreview::*zoom)();
};
constexpr ZoomButton zooms[] = {
    {icon::ZoomIn, text::ZoomIn, &CVX_VornControlCutPreview::ZoomIn},
    {icon::ZoomOut, text::ZoomOut, &CVX_VornControlCutPreview::ZoomOut},
    {icon::ZoomSelection, text::ZoomToDesign, &CVX_VornControlCutPreview::ZoomToDesign},
    {icon::FitToWindow, text::ZoomToMat, &CVX_VornControlCutPreview::ZoomToMat},
};

} // namespace

void CutPreviewFrame::Attach(const CVX_Dialog& dialog, const Items& items)
{
    tooltips_.CreateTooltipWindow(dialog);
    for (size_t i = 0; i < zoom_buttons_.size(); ++i) {
        zoom_buttons_[i].Attach(items.zoom_buttons[i], dialog);
        zoom_buttons_[i].SetIconById(zooms[i].icon);
        tooltips_.AddTooltipById(zoom_buttons_[i], zooms[i].tip);
    }
    vertical_bar_.Attach(items.vertical_bar, dialog);
    horizontal_bar_.Attach(items.horizontal_bar, dialog);
    preview.SetScrollView(view_);
    view_.SetBars(&vertical_bar_, &horizontal_bar_);
    preview.Attach(items.preview, dialog);
}

bool CutPreviewFrame::OnCommand(ItemId id)
{
    for (size_t i = 0; i < zoom_buttons_.size(); ++i) {
        if (zoom_buttons_[i].GetId() == id) {
            (preview.*zooms[i].zoom)();
            return true;
        }
    }
    return false;
}

void CutPreviewFrame::SetArea(const CVX_Rect& area)
{
    constexpr int gap = 2;
    int left = area.left;
    for (CVX_ControlButton& button : zoom_buttons_) {
        button.SetPosition(left, area.top);
        left += button.GetWidth() + gap;
    }
    const CVX_Rect inside = {area.left, area.top + zoom_buttons_[0].GetHeight() + 2 * gap,
                             area.right - theme::ScrollBarWidth, area.bottom - theme::ScrollBarWidth};
    vertical_bar_.SetRect({inside.right, inside.top, area.right, inside.bottom});
    horizontal_bar_.SetRect({inside.left, inside.bottom, inside.right, area.bottom});
    preview.SetRect(inside);
}
