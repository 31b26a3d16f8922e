/*
 * Shows a row of buttons and runs the command whose number is the button's item id. One table
 * drives the bar: setup takes icons and tooltips from it, a change of the commands enables or
 * disables its buttons, and layout walks it to place them. The icon map, filled at setup, also
 * tells which item ids belong to the bar.
 */
#include "ui/main_window/bars/quick_bar.h"

#include "resources/icons.h"
#include "resources/strings/main_window.h"
#include "ui/command_ids.h"

#include <ranges>

namespace {

struct QuickButton {
    ItemId command;
    IconId icon;
    TextId tooltip;
    int size = 32;
};
constexpr QuickButton buttons[] = {
    {command::Undo, icon::Undo, text::Undo},
    {command::Redo, icon::Redo, text::Redo},
    {command::Import, icon::Import, text::Import},
    {command::Export, icon::Export, text::Export},
    {command::TraceImage, icon::TraceImage, text::TraceImage},
    {command::ToggleLibraryWindow, icon::Library, text::Library},
    {command::Preview, icon::Preview, text::Preview},
    {command::GetShapes, icon::Marketplace, text::PLENARMarketplace, 48},
    {command::CutWith, icon::CutWithCutter, text::CutWithCutterTip, 96},
};

} // namespace

CVX_VornQuickbarUI::CVX_VornQuickbarUI(CVX_VornWorkspaceUI& workspace)
    : Bar(workspace, theme::Gray(0x5A)), watch_(workspace, Change::Commands, [this](Changes) { DataToControls(); })
{
}

void CVX_VornQuickbarUI::InitControls()
{
    tooltips_.CreateTooltipWindow(*this);
    for (const QuickButton& button : buttons) {
        icons_[button.command].Set(button.icon, button.size);
        tooltips_.AddTooltipById(Item(button.command), button.tooltip);
    }
}

void CVX_VornQuickbarUI::DataToControls()
{
    for (const QuickButton& button : buttons)
        Item(button.command).Enable(workspace_.IsCommandEnabled(button.command));
}

bool CVX_VornQuickbarUI::OnCommand(ItemId id, Notice notice)
{
    // Windows reports the second of two quick clicks as a double click, so without this test fast
    // presses on Undo would lose steps.
    if (!icons_.contains(id) || (notice != Notice::Clicked && notice != Notice::DoubleClicked))
        return false;
    // The focus moves before the command runs, so that a focus set by the command itself is not
    // taken away again.
    FocusCanvas();
    return workspace_.RunCommand(id);
}

bool CVX_VornQuickbarUI::OnDrawItem(ItemId id, const DrawnItem& item)
{
    if (!icons_.contains(id))
        return false;
    const theme::State state{.enabled = item.enabled,
                             .hot = item.hot,
                             .pressed = item.selected,
                             .focused = item.focused,
                             .ground = GetBackgroundColor()};
    theme::FillArea(item.dc, item.area, state.ground);
    theme::DrawFlatButton(item.dc, item.area, state, false);
    theme::DrawIcon(item.dc, item.area, icons_[id].Get(), state);
    return true;
}

void CVX_VornQuickbarUI::OnSize(int width, int height)
{
    constexpr int gap = 16;
    int right = width;
    // Walked from the last entry, since the buttons kept at the right are stacked inwards from the
    // edge. With a width of 1000 and buttons 96 and 48 wide, CutWith starts at 1000 - 16 - 96 =
    // 888 and GetShapes at 888 - 16 - 48 = 824. The others keep their left edge.
    for (const QuickButton& one : buttons | std::views::reverse) {
        CVX_Window button = Item(one.command);
        const CVX_Rect place = button.GetRectInParent();
        const bool keeps_right = one.command == command::CutWith || one.command == command::GetShapes;
        const int left = keeps_right ? right -= gap + place.Width() : place.left;
        // Height and width stay as they are; only the place changes, centred from top to bottom.
        button.SetRect({left, (height - place.Height()) / 2, left + place.Width(),
                        (height - place.Height()) / 2 + place.Height()});
    }
    Bar::OnSize(width, height);
}
