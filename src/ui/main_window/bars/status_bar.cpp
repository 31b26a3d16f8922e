/*
 * Shows the zoom, a message and the tool's name, and takes a new zoom typed into the box or picked
 * from the list. The handlers of the box and the list pass the zoom on without writing the box
 * themselves; that is done by DataToControls, which the watch calls on a zoom change.
 */
#include "ui/main_window/bars/status_bar.h"

#include "resources/dialogs/main_window.h"
#include "resources/strings/general.h"
#include "ui/command_ids.h"

#include <algorithm>

namespace {

using enum dialog::status_bar::Item;

// The order is that of the list, where entry 0 is the fit: entry 6 is preset_percents[5], which is
// 100.
constexpr int preset_percents[] = {500, 400, 300, 200, 150, 100, 75, 50, 25}; // below "Fit to window"

} // namespace

CVX_VornStatusBarUI::CVX_VornStatusBarUI(CVX_VornWorkspaceUI& workspace)
    : Bar(workspace, theme::StatusBarGround),
      watch_(workspace, Change::Zoom | Change::Status, [this](Changes changes) { OnChanges(changes); })
{
}

void CVX_VornStatusBarUI::BindControls()
{
    zoom_.Attach(ZoomBox, *this);
    presets_.Attach(Presets, *this);
    message_.Attach(Message, *this);
    tool_.Attach(ToolName, *this);
}

void CVX_VornStatusBarUI::InitControls()
{
    presets_.AddStringById(text::FitToWindow);
    for (const int percent : preset_percents)
        presets_.AddString(Format(L"%d%%", percent));
    presets_.SetDropWidth(100);
    zoom_.SetInputFilter(InputFilter::Integer);
    zoom_.ReportTo(*this);
}

void CVX_VornStatusBarUI::DataToControls()
{
    zoom_.SetTextFormat(L"%d%%", GetZoomPercent());
}

void CVX_VornStatusBarUI::OnChanges(Changes changes)
{
    // The box is left alone on a mere status change, which could otherwise overwrite a number
    // being typed.
    if (changes.Has(Change::Zoom))
        DataToControls();
    // Setting a text only when it differs spares the labels needless repainting.
    const auto show = [](CVX_ControlStaticText& label, const std::wstring& text) {
        if (label.GetText() != text)
            label.SetText(text);
    };
    show(message_, workspace_.GetStatus().message);
    show(tool_, workspace_.GetStatus().tool);
}

bool CVX_VornStatusBarUI::OnValueChanged(int, CVX_Control& control)
{
    if (control != zoom_)
        return false;
    // A percentage equal to the shown one is passed over, so a zoom between two whole percentages
    // is not rounded by leaving the box. The limits are 10 % and 10000 %: a typed 5 becomes 0.05
    // and is raised to 0.1.
    if (const int percent = zoom_.GetIntValue(); percent > 0 && percent != GetZoomPercent())
        ZoomTo(std::clamp(percent / 100.0, 0.1, 100.0));
    return true;
}

bool CVX_VornStatusBarUI::OnCommand(ItemId id, Notice notice)
{
    if (id != Presets || notice != Notice::Chosen)
        return false;
    if (const int index = presets_.GetCurSel(); index > 0)
        ZoomTo(preset_percents[index - 1] / 100.0);
    else if (index == 0)
        workspace_.RunCommand(command::FitToWindow);
    presets_.SetCurSel(-1); // the same one may be chosen again
    FocusCanvas();
    return true;
}
