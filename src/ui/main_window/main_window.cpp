/*
 * Puts the main window's bars around the canvas, keeps menus and title in step with the project,
 * and applies zoom, scroll position and mat size. Changes come in through watch_ to OnChanges,
 * which measures the command state once and hands it to the menus. Whatever alters the room for
 * the canvas goes through LayOut, which ends in UpdateScrollRanges, so the scroll bars follow the
 * canvas. Zoom and mat sizes are stored in the current project, and without one their setters do
 * nothing. While welcome_mode_ is set, LayOut hides the bars and the canvas and gives the client
 * area to start_view_, which must exist by then.
 */
#include "ui/main_window/main_window.h"

#include "foundation/settings/preferences.h"
#include "platform/ports/hand_over.h"
#include "resources/dialogs/main_window.h"
#include "resources/dialogs/panels.h"
#include "resources/dialogs/tool_options.h"
#include "resources/strings/main_window.h"
#include "resources/strings/tools.h"
#include "ui/canvas/control_mat.h"
#include "ui/cut/cut_preview_mode.h"
#include "ui/cut/cut_ui.h"
#include "ui/library/account/online_services.h"
#include "ui/library/library_window.h"
#include "ui/main_window/bars/bars.h"
#include "ui/main_window/dialogs/welcome.h"
#include "ui/main_window/main_menu.h"
#include "ui/main_window/printing.h"
#include "ui/panels/panel.h"
#include "ui/tools/all_tools.h"
#include "ui/workspace/unsaved.h"

#include <algorithm>

namespace {

// What the menus don't show
constexpr Changes passing_changes = Change::Dragged | Change::Tool | Change::Zoom | Change::GlyphAttributes |
                                    Change::FontLists | Change::Commands | Change::Status;

} // namespace

MainWindow::CVX_VornWorkspaceDialog()
    : watch_(*this, ~passing_changes, [this](Changes changes) { OnChanges(changes); }),
      canvas_(std::make_unique<CVX_VornControlMatUI>(*this))
{
    // The library comes before its window, which is given a reference to it. The members are
    // declared in the same order, so the window is also destroyed first.
    library_ = std::make_unique<ContentLibrary>();
    library_window_ = std::make_unique<CVX_VornMyLibraryDialog>(*this, *library_);
    panel_ = std::make_unique<CVX_VornPropertiesUI4>(*this);
    InstallTools(*canvas_);
    bars_ = std::make_unique<Bars>(*this);
    online_ = std::make_unique<OnlineServices>(*this);
    printing_ = std::make_unique<Printing>(*this);
    cut_ui_ = std::make_unique<CVX_VornCutUI>(*this);
    cut_preview_ = std::make_unique<CutPreviewMode>(*this, std::vector<ItemId>{place::QuickBar, place::ToolOptions,
                                                                               place::Tools, place::Properties,
                                                                               place::SideBar, place::StatusBar});
}

MainWindow::~CVX_VornWorkspaceDialog()
{
    DestroyWindow(); // while all that its messages reach is still there
}

// Runs for changes outside passing_changes. The state is measured before the menus are updated,
// because they gray and tick their items by it.
void MainWindow::OnChanges(Changes changes)
{
    if (changes.Has(Change::Projects))
        ShowTitle();
    // An edit voids the user's earlier answers about closing. A recovery timer that already runs
    // is left alone, so that steady editing doesn't start its period over again.
    if (changes.Has(Change::History)) {
        may_shut_down_ = false;
        if (!recovery_timer_.IsRunning())
            recovery_timer_.Repeat(500);
    }
    command_state_ = MeasureCommandState(*this);
    // The window adds this one itself, since the answer lies in its own members: there must be a
    // page, and either the clipboard or copied_objects must have something to give.
    command_state_.can_paste = command_state_.page && (clipboard_offers_ || !copied_objects.objects.empty());
    menus_->Update(changes, command_state_);
    // Change::Commands is one of the passing changes, so this doesn't call OnChanges again.
    Notify(Change::Commands);
}

void MainWindow::ShowTitle()
{
    // Without a project the trailing colons and blanks go: in "Abc: " the last other character is
    // at 2, so erase(3) leaves "Abc". If there were no other character, npos + 1 would be 0 and
    // the title would become empty.
    std::wstring title = ProgramText(text::QuorvantaPLENAR); // with a colon for the project's name
    if (const CVX_VornProject* project = GetCurrentProject())
        title += project->title.ToStdString();
    else
        title.erase(title.find_last_not_of(L": ") + 1);
    SetText(title);
}

void MainWindow::UpdateMenu(CVX_Menu& menu)
{
    // Changes still waiting must pass through OnChanges first, or the menu would open with an
    // outdated command_state_.
    DeliverChanges();
    menus_->UpdateStates(menu, command_state_);
}

// ---- The layout ----

void MainWindow::BindControls()
{
    canvas_->Attach(place::Canvas, *this);
    panel_->Attach(place::SplitBar, place::Properties, place::SideBar,
                   [this](int pixels) { ResizePropertiesPanel(pixels); });
    horizontal_scroll_bar_.Attach(place::HorizontalScrollBar, *this);
    vertical_scroll_bar_.Attach(place::VerticalScrollBar, *this);
    for (CVX_ControlScrollBar* bar : {&horizontal_scroll_bar_, &vertical_scroll_bar_}) {
        bar->SetLineStep(10);
        bar->SetPageStep(static_cast<int>(InternalUnitsFactor));
        bar->position_event.AddHandler([this](long) { canvas_->OnScrollChanged(); });
    }

    PutInPlace(bars_->quick_bar, dialog::quick_bar::Template, place::QuickBar);
    PutInPlace(bars_->tool_options, dialog::tool_options::Template, place::ToolOptions);
    PutInPlace(bars_->tools, dialog::tool_palette::Template, place::Tools);
    PutInPlace(bars_->status_bar, dialog::status_bar::Template, place::StatusBar);
    bars_->project_bar.Attach(place::ProjectBar, *this);
    bars_->page_bar.Attach(place::PageBar, *this);
    bars_->menu_button.Attach(place::MenuButton, *this);
    bars_->menu_button.click_event.AddHandler([this](CVX_VornMenuButton*) {
        canvas_->Focus();
        RunCommand(command::ShowPageMenu);
    });
}

void MainWindow::PutInPlace(CVX_Dialog& bar, DialogId dialog_template, ItemId item)
{
    const CVX_Rect area = TakePlace(item);
    bar.CreateChild(dialog_template, &area, *this, true);
    // LayOut finds the bars through Item() with these numbers, so the bar has to take over the
    // number of the item it replaces.
    bar.SetItemId(item);
}

// Each bar takes a strip from an edge of the room that is left; the canvas gets the rest.
void MainWindow::LayOut()
{
    enum Edge { Left, Top, Right, Bottom };
    // Moves a window only if its place differs, and shows it only outside the welcome mode. A
    // hidden one is still placed.
    const auto put = [this](ItemId item, const CVX_Rect& area, bool shown = true) {
        CVX_Window window = Item(item);
        if (window.GetRectInParent() != area)
            window.SetRect(area);
        window.Show(shown && !welcome_mode_);
    };
    // Cuts a strip off one edge of the room, as thick as the item is now, and returns it. With a
    // room from 0 to 1000 and an item 40 wide, Left gives the strip 0 to 40 and leaves 40 to 1000;
    // Right gives 960 to 1000 and leaves 0 to 960.
    const auto cut = [this](CVX_Rect& room, Edge edge, ItemId item) {
        const CVX_Rect now = Item(item).GetScreenRect();
        CVX_Rect strip = room;
        switch (edge) {
        case Left: room.left = strip.right = room.left + now.Width(); break;
        case Top: room.top = strip.bottom = room.top + now.Height(); break;
        case Right: room.right = strip.left = room.right - now.Width(); break;
        case Bottom: room.bottom = strip.top = room.bottom - now.Height(); break;
        }
        return strip;
    };
    CVX_Rect room = GetClientRect();
    if (welcome_mode_)
        start_view_->SetRect({0, 0, room.Width(), room.Height()});
    // Cuts from a copy of the room, so that a bar that isn't shown gets its place but uses up no
    // space.
    const auto take = [&](Edge edge, ItemId item, bool shown = true) {
        CVX_Rect rest = room;
        put(item, cut(rest, edge, item), shown);
        if (shown)
            room = rest;
    };

    // The order decides who gets the corners: earlier bars span the whole room, later ones only
    // what is left between them. On the right, the side bar is outermost, then the properties,
    // then the split bar next to the canvas.
    take(Top, place::QuickBar, GetPreferences().show_toolbar);
    take(Top, place::ToolOptions);
    take(Bottom, place::StatusBar, GetPreferences().show_statusbar);
    take(Left, place::Tools);
    take(Right, place::SideBar);
    take(Right, place::Properties);
    take(Right, place::SplitBar);

    // The menu button is cut from the right end of the row of tabs, so the project bar may be
    // placed only after it.
    CVX_Rect tabs = cut(room, Top, place::ProjectBar);
    put(place::MenuButton, cut(tabs, Right, place::MenuButton));
    put(place::ProjectBar, tabs);
    take(Bottom, place::PageBar);

    // The horizontal bar is cut off first, so the vertical one ends above it. Its right end is
    // then drawn back to the edge of the canvas, which leaves the corner between the two bars
    // free.
    CVX_Rect below = cut(room, Bottom, place::HorizontalScrollBar);
    take(Right, place::VerticalScrollBar);
    below.right = room.right;
    put(place::HorizontalScrollBar, below);
    // However small the window gets, the canvas keeps at least one pixel each way.
    put(place::Canvas, {room.left, room.top, std::max(room.right, room.left + 1), std::max(room.bottom, room.top + 1)});
    UpdateScrollRanges();
}

void MainWindow::OnSize(int width, int height)
{
    // A minimized window reports a size of zero; the layout stays as it was.
    if (width <= 0 || height <= 0)
        return;
    still_timer_.Once(1);
    // Has to be asked before LayOut, which changes the size of the canvas and with it the zoom
    // that fits.
    const bool shows_whole_mat = GetPreferences().auto_scale_mat_to_fit_window && GetCurrentProject() &&
                                 canvas_->GetZoom() == canvas_->GetFitZoom();
    LayOut();
    if (shows_whole_mat)
        OnFitToWindow();
}

void MainWindow::TakeStill()
{
    if (!welcome_mode_)
        return;
    DeliverChanges();
    // LayOut goes by this flag. Turned off for a moment, it brings bars and canvas back so that
    // the picture can be taken of them; the second LayOut hides them again.
    welcome_mode_ = false;
    LayOut();
    start_view_->TakeStill();
    welcome_mode_ = true;
    LayOut();
}

void MainWindow::ResizePropertiesPanel(int pixels)
{
    constexpr int widest = 300, least_canvas = 50;
    CVX_Window panel = Item(place::Properties);
    const CVX_Rect now = panel.GetScreenRect();
    // The panel may grow until 50 pixels of canvas are left, but not beyond 300. With a panel of
    // 200 and a canvas of 600 the limit is 300; with a canvas of 120 it is 200 + 120 - 50 = 270. A
    // panel already wider than 300 isn't forced back to 300, but can't grow.
    const int room = std::clamp(now.Width() + canvas_->GetWidth() - least_canvas, 0, std::max(widest, now.Width()));
    panel.SetSize(std::clamp(now.Width() + pixels, 0, room), now.Height());
    LayOut();
}

CVX_Rect MainWindow::GetPropertiesArea() const
{
    return Item(place::Properties).GetRectInParent();
}

void MainWindow::SetWelcomeMode(bool shown)
{
    // Entering and leaving are done only on a real change of mode. A repeated call would otherwise
    // replace the list of hidden windows and lose those to be restored.
    if (shown && !welcome_mode_) {
        if (!start_view_)
            start_view_ = std::make_unique<CVX_VornTransparentBgUI>(*this);
        start_view_->Enter();
        start_view_->SetItemId(start_view_item);
        still_timer_.Once(1); // the welcome screen comes first
        HideFloatingWindows();
    } else if (!shown && welcome_mode_) {
        start_view_->Leave(); // and stays alive: this may be the work of one of its buttons
        RestoreFloatingWindows();
    }
    // Set only after start_view_ was made, because LayOut uses that pointer as soon as the flag is
    // on.
    welcome_mode_ = shown;
    LayOut();
    if (!shown)
        canvas_->Focus();
}

void MainWindow::HideFloatingWindows()
{
    hidden_floating_windows_ = HideModelessDialogs();
}

void MainWindow::RestoreFloatingWindows()
{
    // The list is emptied as it is taken, so a second call shows nothing. The windows come back
    // without taking the focus.
    for (CVX_Window window : std::exchange(hidden_floating_windows_, {}))
        window.ShowInactive();
}

// ---- By keyboard ----

std::vector<CVX_Window*> MainWindow::GetPanes() const
{
    // The order in this list is the order in which GoToPane walks. Of each docked group only the
    // active section counts.
    std::vector<CVX_Window*> panes;
    const auto add = [&](CVX_Dialog& pane) {
        if (pane.IsVisible() && pane.IsEnabled() && pane.HasTabStop())
            panes.push_back(&pane);
    };
    for (const auto& group : panel_->GetDockedGroups().Groups()) {
        if (const PanelEntry* shown = group->GetActive())
            add(*shown->section);
    }
    if (panel_->GetSideBar().IsEnabled())
        panes.push_back(&panel_->GetSideBar());
    add(bars_->status_bar);
    add(bars_->quick_bar);
    add(bars_->tool_options);
    add(bars_->tools);
    return panes;
}

void MainWindow::GoToPane(int direction)
{
    const std::vector<CVX_Window*> panes = GetPanes();
    // If no pane has the focus, now equals count, which stands for the canvas. With four panes, +1
    // leads from there to pane 0 and -1 to pane 3; +1 from pane 3 gives 4, which is out of range
    // and so leads back to the canvas. With no panes at all, both directions end at the canvas.
    const auto count = std::ssize(panes), now = std::ranges::find_if(panes, &CVX_Window::HoldsFocus) - panes.begin();
    const auto next = now < count ? now + direction : direction > 0 ? 0 : count - 1;
    if (next >= 0 && next < count)
        panes[next]->Focus();
    else
        canvas_->Focus();
}

bool MainWindow::IsLibraryAt(POINT on_screen) const
{
    const CVX_Window below = CVX_Window::At(on_screen);
    // Comparing the root window lets the controls inside the library count too, while another
    // window lying over it does not.
    return below.HasWindow() && below.GetRoot() == *library_window_;
}

bool MainWindow::LeavePane()
{
    if (std::ranges::none_of(GetPanes(), &CVX_Window::HoldsFocus) && !panel_->HoldsFocus() &&
        !library_window_->HoldsFocus())
        return false;
    // The controls are filled from the data again before the focus moves, so unfinished input is
    // already gone when its box loses the focus.
    panel_->RefreshAll();
    bars_->status_bar.DataToControls();
    bars_->tool_options.DataToControls();
    canvas_->Focus();
    return true;
}

bool MainWindow::ReturnKeysToCanvas(bool from_boxes)
{
    // The list of layers deletes layers with any tool.
    const bool has_own_keys =
        GetFocused().GetItemId() == dialog::layers_section::List && canvas_->GetToolType() != CVX_VornToolType::Arrow;
    const bool is_beside = panel_->HoldsFocus() || bars_->tool_options.HoldsFocus() || bars_->status_bar.HoldsFocus();
    // A box being typed in gives up the keys only with from_boxes. While the mouse is captured the
    // focus stays, so as not to disturb what is being dragged.
    const bool returns = is_beside && !has_own_keys && (from_boxes || !IsTyping()) && !IsMouseCaptured();
    if (returns)
        canvas_->Focus();
    return returns;
}

// ---- Messages ----

bool MainWindow::IsBusy() const
{
    // A modal dialog disables its owner window, hence the first test.
    return !IsEnabled() || canvas_->IsDragging() || IsMouseCaptured();
}

// A key that is pressed in the middle of a drag would pull the objects from under it.
bool MainWindow::OnCommand(ItemId id, Notice)
{
    // During a drag the command is dropped, and true is returned without running it.
    return canvas_->IsDragging() || RunCommand(id);
}

bool MainWindow::OnMouseWheel(int turn, UINT keys)
{
    constexpr int pixels_per_notch = 48;
    if (!IsUnderCursor() && !canvas_->IsUnderCursor())
        return false;
    // The sum is kept in 1/120 pixel, WHEEL_DELTA being 120. A full notch gives 120 * 48 / 120 =
    // 48 pixels. A turn of 1 adds 48, which moves nothing yet; the third makes 144, which moves 1
    // pixel and keeps 24. The remainder has the sign of the sum, so this works both ways.
    wheel_turn_ += turn * pixels_per_notch; // a touchpad turns by parts of a notch
    const POINT position = GetScrollPosition();
    const int way = wheel_turn_ / WHEEL_DELTA;
    SetScrollPosition(position.x - (keys & MK_SHIFT ? way : 0), position.y - (keys & MK_SHIFT ? 0 : way));
    wheel_turn_ %= WHEEL_DELTA;
    return true;
}

void MainWindow::OnClipboardChanged()
{
    // Remembered here so that OnChanges needn't query the clipboard each time. The notice that
    // follows isn't a passing change, so can_paste is worked out anew.
    clipboard_offers_ = clipboard.QueryContent() != ClipboardContent::None;
    Notify(Change::Clipboard);
}

// ---- The canvas ----

void MainWindow::RedrawMat(Flags<RedrawFlag> flags)
{
    canvas_->Redraw(flags);
}

void MainWindow::RedrawChanges()
{
    canvas_->RedrawChanges();
}

void MainWindow::RedrawArea(const Bounds& internal)
{
    canvas_->RedrawArea(internal);
}

void MainWindow::RedrawOverlays()
{
    canvas_->RedrawOverlays();
}

Point MainWindow::GetPlacementPoint()
{
    return canvas_->GetPlacementPoint();
}

bool MainWindow::IsDocumentPointVisible(Point point)
{
    return canvas_->IsDocumentPointVisible(point);
}

void MainWindow::BeginTextEditing()
{
    canvas_->BeginTextEditing();
}

// ---- Its tools ----

void MainWindow::NotifyTools()
{
    canvas_->NotifyTools();
}

void MainWindow::PrepareForEdit()
{
    canvas_->PrepareForEdit();
}

CVX_VornToolType MainWindow::GetToolType() const
{
    return canvas_->GetBaseToolType();
}

// Does nothing without a project. fit_to_window counts only together with Hand.
void MainWindow::SetTool(CVX_VornToolType tool, bool fit_to_window)
{
    using enum CVX_VornToolType;
    struct Description {
        CVX_VornToolType tool;
        TextId name;
    };
    constexpr Description descriptions[] = {
        {Arrow, text::SelectionTool},     {ArrowNode, text::ShapeEditTool},
        {Text, text::TypeTool},           {TextVert, text::VerticalTypeTool},
        {TextPath, text::TypeOnPathTool}, {TextArch, text::TypeOnArch},
        {Zoom, text::ZoomInTool},         {ZoomOut, text::ZoomOutTool},
        {Hand, text::HandTool},           {Draw, text::DrawTool},
    };
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    canvas_->SelectTool(tool);
    Notify(Change::Tool);

    // A tool that isn't in the table clears the status text, so the name of the previous tool
    // doesn't stay there.
    const auto found = std::ranges::find(descriptions, tool, &Description::tool);
    SetStatusText(found != std::end(descriptions) ? ProgramText(found->name) : L"");
    if (tool == Arrow)
        UpdateTextObjects();
    if (tool == Hand && fit_to_window)
        OnFitToWindow();
}

// ---- Zooming and scrolling ----

void MainWindow::SetZoom(double zoom, double x, double y)
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    // A zoom outside these limits, or exactly on them, is ignored: the project keeps its old one,
    // which is then applied at the given point.
    if (zoom > 0.01 && zoom < 100)
        project->mat_zoom = zoom;
    canvas_->ZoomAt(project->mat_zoom, x, y);
    Notify(Change::Zoom);
}

void MainWindow::OnFitToWindow()
{
    SetZoom(canvas_->GetFitZoom(), 0, 0);
}

void MainWindow::SaveViewState()
{
    if (CVX_VornProject* project = GetCurrentProject())
        project->view_point = canvas_->GetClientCentre();
}

POINT MainWindow::GetScrollPosition() const
{
    return {horizontal_scroll_bar_.GetPos(), vertical_scroll_bar_.GetPos()};
}

// Positions beyond the ends are allowed and are clamped, so callers such as the mouse wheel
// needn't check. The canvas is told once both bars are set.
void MainWindow::SetScrollPosition(int x, int y)
{
    horizontal_scroll_bar_.SetPos(std::clamp(x, 0, horizontal_scroll_bar_.GetMaximum()));
    vertical_scroll_bar_.SetPos(std::clamp(y, 0, vertical_scroll_bar_.GetMaximum()));
    canvas_->OnScrollChanged();
}

void MainWindow::UpdateScrollRanges()
{
    // Read before the ranges change, since a shorter range can move the position.
    // SetScrollPosition then clamps it to the new ends: 500 becomes 300 if the maximum is now 300.
    const POINT position = GetScrollPosition();
    const SIZE range = canvas_->GetScrollRange(), seen = canvas_->GetSize();
    horizontal_scroll_bar_.SetRange(range.cx, seen.cx);
    vertical_scroll_bar_.SetRange(range.cy, seen.cy);
    SetScrollPosition(position.x, position.y);
}

// ---- The mat ----

static auto GetSizes(const CVX_VornProject& project)
{
    // The tuple holds copies, so one taken before a change can be compared with the project
    // afterwards.
    return std::tuple(project.mat_wu, project.mat_hu, project.material_wu, project.material_hu);
}

// Takes the height first, while SetMatSizeRaw takes the width first.
void MainWindow::SetMatSize(int32_t mat_hu, int32_t mat_wu)
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    const bool differs = mat_hu != project->mat_hu || mat_wu != project->mat_wu;
    // All four sizes are compared, so the project is marked unsaved by what really changed in it,
    // the material included, and not by what was asked for.
    const auto before = GetSizes(*project);
    project->SetMatSizeRaw(mat_wu, mat_hu);
    if (GetSizes(*project) != before)
        MarkUnsaved(*this);
    OnMatChanged();
    SetScrollPosition(0, 0);
    // Setting the same size again scrolls to the start but leaves the zoom alone.
    if (differs)
        OnFitToWindow();
}

void MainWindow::SetMaterialSize(int32_t material_wu, int32_t material_hu)
{
    constexpr int32_t smallest = 1000;
    CVX_VornProject* project = GetCurrentProject();
    // Too small a size is refused as a whole, whereas one larger than the mat is cut down to it
    // below: 15000 on a mat of 12000 becomes 12000.
    if (!project || material_wu < smallest || material_hu < smallest)
        return;
    const auto before = GetSizes(*project);
    project->material_wu = std::min(material_wu, project->mat_wu);
    project->material_hu = std::min(material_hu, project->mat_hu);
    if (GetSizes(*project) != before)
        MarkUnsaved(*this);
    OnMatChanged();
}

void MainWindow::OnMatChanged()
{
    // The canvas takes in the new mat first, because UpdateScrollRanges asks it for the range.
    // Listeners are told last, when view and scroll bars already agree.
    canvas_->UpdateMat();
    UpdateScrollRanges();
    RedrawMat(RedrawFlag::Mat);
    Notify(Change::Mat | Change::Units);
}
