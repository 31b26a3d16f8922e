/*
 * Builds the column of tool buttons from one constant table and keeps it in step with the
 * workspace's current tool. A click or key goes from a button to the palette, which only sets the
 * tool in the workspace; the change comes back through the palette's watch, and each button then
 * decides whether it is lit. Buttons with several entries share a single list window, which the
 * palette places beside the button that asked for it. That list lives on mouse capture: it takes
 * the mouse when shown and hides when it loses it. Buttons and list hold pointers into the table,
 * so nothing is copied.
 */
#include "ui/main_window/bars/tool_palette.h"

#include "resources/icons.h"
#include "resources/strings/main_window.h"
#include "resources/strings/tools.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/program_icon.h"
#include "ui/toolkit/timer.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

using enum CVX_VornToolType;

// Shared by the bar and its buttons, so that a button at rest has no visible edge.
constexpr COLORREF ground = theme::Gray(0x20);

using enum palette_item::Item;

struct CVX_VornToolsButtonEntry {
    // BindControls counts all entries with this id and takes that many from the first one on. An
    // entry that stood apart would put a neighbour's tool into the group.
    ItemId button; // entries of one button stand together
    CVX_VornToolType tool;
    IconId icon;
    TextId tooltip;
    // May stay empty for a button with one entry, as such a button never opens the list.
    TextId label{}; // in the list of a group
};
using Entry = CVX_VornToolsButtonEntry;

// From the top down
constexpr Entry entries[] = {
    {SelectButton, Arrow, icon::ToolSelect, text::SelectionToolToSelectAndManipulate},
    {LassoButton, SelectLasso, icon::ToolLasso, text::Selection},
    {NodesButton, ArrowNode, icon::ToolNodes, text::ShapeToolToEditTheNodes},
    {TextButton, Text, icon::ToolText, text::TypeToolToTypeAndEdit, text::TypeTool},
    {TextButton, TextVert, icon::ToolVerticalText, text::VerticalTypeTool, text::VerticalTypeTool},
    {TextButton, TextPath, icon::ToolPathText, text::TypeOnPathTool, text::TypeOnPathTool},
    {TextButton, TextArch, icon::ToolArchText, text::TypeOnArch, text::TypeOnArch},
    {PenButton, Draw, icon::ToolPen, text::DrawToolToDrawYourOwn},
    {FreehandButton, DrawFreehand, icon::ToolFreehand, text::Freehand},
    {BrushButton, DrawBrush, icon::ToolBrush, text::Brush},
    {EraserButton, Erase, icon::ToolEraser, text::Eraser},
    {ShapesButton, ShapeRect, icon::ToolRectangle, text::Rectangle, text::Rectangle},
    {ShapesButton, ShapeRectRounded, icon::ToolRoundedRectangle, text::RoundedRectangle, text::RoundedRectangle},
    {ShapesButton, ShapeCircle, icon::ToolCircle, text::Circle, text::Circle},
    {ShapesButton, ShapeTriangle, icon::ToolTriangle, text::Triangle, text::Triangle},
    {ShapesButton, ShapePolygon, icon::ToolPolygon, text::Polygon, text::Polygon},
    {ShapesButton, ShapeStar, icon::ToolStar, text::Star, text::Star},
    {ShapesButton, ShapeSpiral, icon::ToolSpiral, text::Spiral, text::Spiral},
    {DropperButton, EyeDropper, icon::ToolEyedropper, text::Dropper},
    {GradientButton, Gradient, icon::ToolGradient, text::Gradient},
    {KnifeButton, Cut, icon::ToolKnife, text::Knife, text::Knife},
    {KnifeButton, Crop, icon::ToolCrop, text::Crop, text::Crop},
    {DistortButton, Distort, icon::ToolDistort, text::Distort},
    {BridgeButton, StencilBridge, icon::ToolStencilBridge, text::StencilBridge},
    {ZoomButton, Zoom, icon::ToolZoom, text::ZoomInTool},
    {RulerButton, Ruler, icon::ToolRuler, text::Ruler},
    {HandButton, Hand, icon::ToolHand, text::HandToolToMoveTheMat},
};

} // namespace

// ---- A button ----

class CVX_VornToolsButton : public DrawnControl {
public:
    // The entries must not be empty, since the first becomes the current one. They must also
    // outlive the button, which keeps only a span and a pointer into them.
    CVX_VornToolsButton(CVX_VornToolsPanel& palette, std::span<const Entry> own_entries)
        : DrawnControl(L"WNDCLASS_CONTROLVORNTOOL"), palette_(palette), entries_(own_entries), current_(&entries_[0])
    {
        takes_focus_ = false; // by a press
        is_tab_stop_ = true;
    }

    std::span<const Entry> GetEntries() const { return entries_; }
    const Entry& GetCurrentEntry() const { return *current_; }
    bool HasFlyout() const { return entries_.size() > 1; }

    // It is on when the tool is one of its own, which it shows from then on.
    void ShowTool(CVX_VornToolType tool)
    {
        // With ShapeStar, the shapes button finds its sixth entry, lights up and takes the star
        // icon. When Hand follows, nothing is found: the light goes out but the star stays, so the
        // next click picks the star again. ShapeArrow has no entry; it lights the shapes button
        // and leaves its icon as it was.
        const auto found = std::ranges::find(entries_, tool, &Entry::tool);
        const bool selected = found != entries_.end() || (tool == ShapeArrow && entries_[0].tool == ShapeRect);
        const Entry* entry = found != entries_.end() ? &*found : current_;
        if (selected == selected_ && entry == current_)
            return;
        // The tooltip set in BindControls is that of the first entry, where current_ also starts,
        // so the two agree as long as they change together.
        if (entry != current_)
            palette_.GetTooltips().ChangeTooltipById(*this, entry->tooltip);
        selected_ = selected;
        current_ = entry;
        Invalidate();
    }

protected:
    void OnPaint(HDC dc) override
    {
        const CVX_Rect area = GetClientRect();
        const theme::State state{.hot = hot_, .ground = ground};
        theme::FillArea(dc, area, ground);
        if (selected_ || hot_)
            theme::FillRounded(dc, area, selected_ ? theme::PressedAccent : theme::Menu, 4);
        // At the widest pitch of 37 a button is 36 high and the icon gets 32; at the narrowest,
        // 14, it is 13 high and the icon stays at 16.
        icon_.Set(current_->icon, std::clamp(area.Height(), 16, 32));
        theme::DrawIcon(dc, area, icon_.Get(), state);
        if (HasFlyout())
            DrawIconEx(dc, area.right - 32, area.bottom - 32, marker_.Get());
        theme::DrawFlatButton(dc, area, {.focused = HasFocus(), .ground = ground}, false);
    }

    void OnFocus(bool) override { Invalidate(); }
    bool OnKeyDown(UINT key) override
    {
        // Choosing a tool also moves the focus to the canvas, so the arrow keys walk the column
        // only until Space or Return is pressed.
        if (key == VK_SPACE || key == VK_RETURN)
            palette_.SelectToolType(current_->tool);
        else if (key == VK_RIGHT && HasFlyout())
            palette_.ShowFlyout(*this);
        else if (key == VK_UP || key == VK_DOWN)
            palette_.FocusBeside(*this, key == VK_UP ? -1 : 1);
        else
            return false;
        return true;
    }
    bool WantsKey(UINT key) const override { return key != VK_TAB && key != VK_ESCAPE; }

    void OnLButtonDown(int, int, UINT) override
    {
        constexpr int long_press = 250;
        // The tool is selected at once, without waiting to see whether the press turns into a long
        // one. For a group the capture then lets the button see the release even when the pointer
        // has left it.
        palette_.SelectToolType(current_->tool);
        if (HasFlyout()) {
            SetCapture();
            press_timer_.Once(long_press);
        }
    }
    void OnLButtonUp(int, int, UINT) override
    {
        // Giving up the capture leads to OnCaptureLost, which stops the timer, so a short press
        // never opens the list.
        if (HasCapture())
            ReleaseCapture();
    }
    void OnCaptureLost() override { press_timer_.Stop(); }
    void OnRButtonUp(int, int, UINT) override
    {
        if (HasFlyout())
            palette_.ShowFlyout(*this);
    }

    void OnMouseMove(int, int, UINT) override { SetHot(true); }
    void OnMouseLeave() override { SetHot(false); }

private:
    void SetHot(bool hot)
    {
        if (std::exchange(hot_, hot) != hot)
            Invalidate();
    }

    CVX_VornToolsPanel& palette_;
    const std::span<const Entry> entries_;
    const Entry* current_;
    ProgramIcon icon_, marker_{icon::ToolGroup};
    bool selected_ = false, hot_ = false;
    // Declared last and so destroyed first, before the members its callback uses. The callback
    // gives up the mouse before the list captures it.
    Timer press_timer_{*this, [this] {
                           ReleaseCapture();
                           palette_.ShowFlyout(*this);
                       }};
};

// ---- The list of a group ----

// It has the mouse while it shows. Only the pointer's height counts, so that a hasty hand can't slip off it.
class CVX_VornToolsFlyout : public DrawnControl {
public:
    explicit CVX_VornToolsFlyout(CVX_VornToolsPanel& palette)
        : DrawnControl(L"WNDCLASS_CONTROLVORNTOOLLIST"), palette_(palette)
    {
    }

    // Must be called before the list can be used, as the rows are those of the button given here.
    // The button is kept by pointer and has to stay alive.
    void ShowBeside(const CVX_VornToolsButton& button)
    {
        constexpr int width = 200;
        button_ = &button;
        hot_row_ = -1;
        const CVX_Window parent = GetParent();
        // The list is a child of the main window and the button one of the palette, so the
        // position goes through screen coordinates.
        const CVX_Rect beside = parent.FromScreen(button.GetScreenRect());
        const int height = row_height * GetRowCount();
        // The list starts level with the button but moves up to fit. Seven rows are 196 high: in a
        // parent 600 high, a button at 500 gives 404. If the parent is lower than the list, the
        // top is 0 and the end is cut off.
        const int top = std::max(std::min(beside.top, parent.GetClientRect().bottom - height), 0);
        SetRect({beside.right, top, beside.right + width, top + height});
        BringToTop();
        Show();
        Focus();
        // After a long press the mouse button is still down, so the user can drag to a row and let
        // go there in one stroke.
        SetCapture();
    }

protected:
    void OnPaint(HDC dc) override
    {
        theme::FillArea(dc, GetClientRect(), theme::Menu);
        SelectObject(dc, GetDefaultFont());
        for (int row = 0; row < GetRowCount(); row++) {
            const Entry& entry = button_->GetEntries()[row];
            const int top = row * row_height, middle = top + row_height / 2;
            const theme::State state{.ground = theme::Menu};
            theme::DrawRow(dc, {0, top, GetWidth(), top + row_height}, state, row == hot_row_);
            // Comparing addresses works because the button's current entry points into the same
            // table as its span.
            if (&entry == &button_->GetCurrentEntry())
                theme::FillArea(dc, {5, middle - 2, 9, middle + 2}, theme::Text);
            theme::DrawIcon(dc, {12, top, 36, top + row_height}, ProgramIcon(entry.icon, 24).Get(), state);
            DrawTextW(dc, ProgramText(entry.label), {40, top, GetWidth(), top + row_height},
                      DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
        }
        theme::DrawFrame(dc, GetClientRect(), theme::Line);
    }

    void OnMouseMove(int, int y, UINT) override { Highlight(RowAt(y)); }
    // A press above or below the list gives row -1, which closes it without a choice.
    void OnLButtonDown(int, int y, UINT) override { Choose(RowAt(y)); }
    void OnLButtonUp(int, int y, UINT) override
    {
        if (!button_->IsUnderCursor()) // else the long press ends, and the list stays
            Choose(RowAt(y));
    }
    void OnRButtonUp(int, int, UINT) override { Choose(-1); }
    // The one place that hides the list after use. Choose relies on it, and it also closes the
    // list when another window takes the mouse.
    void OnCaptureLost() override { Show(false); }

    bool WantsKey(UINT) const override { return true; }
    bool OnKeyDown(UINT key) override
    {
        // With no row lit, Return closes the list like Escape, and both arrows light row 0: Down
        // gives 0, Up gives -2, which is clamped. At the ends the light stays put and doesn't
        // wrap.
        if (key == VK_ESCAPE || key == VK_RETURN)
            Choose(key == VK_RETURN ? hot_row_ : -1);
        else if (key == VK_UP || key == VK_DOWN)
            Highlight(std::clamp(hot_row_ + (key == VK_UP ? -1 : 1), 0, GetRowCount() - 1));
        return true;
    }

private:
    static constexpr int row_height = 28;

    int GetRowCount() const { return button_ ? static_cast<int>(button_->GetEntries().size()) : 0; }
    // The test for negative y is needed because division rounds toward zero: -5 / 28 would be row
    // 0. A y of 84 gives row 3.
    int RowAt(int y) const { return y >= 0 && y < GetHeight() ? y / row_height : -1; }
    void Highlight(int row)
    {
        if (std::exchange(hot_row_, row) != row)
            Invalidate();
    }
    // Takes a row index, or -1 to close without a choice. The list is hidden and the focus is back
    // on the canvas before the tool changes.
    void Choose(int row)
    {
        ReleaseCapture();
        palette_.OnFlyoutClosed();
        if (row >= 0)
            palette_.SelectToolType(button_->GetEntries()[row].tool);
    }

    CVX_VornToolsPanel& palette_;
    const CVX_VornToolsButton* button_ = nullptr;
    int hot_row_ = -1;
};

// ---- The palette ----

CVX_VornToolsPanel::CVX_VornToolsPanel(CVX_VornWorkspaceUI& workspace)
    : Bar(workspace, ground), flyout_(std::make_unique<CVX_VornToolsFlyout>(*this)),
      watch_(workspace, Change::Tool, [this](Changes) { ShowCurrentTool(); })
{
}

// Defined here, where the button and list classes are complete, as their unique_ptr members need
// that to delete them.
CVX_VornToolsPanel::~CVX_VornToolsPanel() = default;

// Each step takes one button's run of entries: at the first TextButton entry the count is 4, and
// the next step starts at PenButton.
void CVX_VornToolsPanel::BindControls()
{
    tooltips_.CreateTooltipWindow(*this);
    for (const Entry* first = std::begin(entries); first != std::end(entries);) {
        const auto count = static_cast<size_t>(std::ranges::count(entries, first->button, &Entry::button));
        auto& button = *buttons_.emplace_back(std::make_unique<CVX_VornToolsButton>(*this, std::span(first, count)));
        button.Create(*this, first->button, {});
        button.Show();
        tooltips_.AddTooltipById(button, first->tooltip);
        first += count;
    }
    // A child of the palette would be clipped to the narrow column, so the main window is the
    // parent.
    flyout_->Create(workspace_, Flyout, {});
    flyout_->Show(false);
}

// In a low window the buttons move closer, so that all can be reached.
void CVX_VornToolsPanel::OnSize(int width, int height)
{
    constexpr int margin = 4, widest_pitch = 37;
    // With 17 buttons, a height of 700 gives 692 / 17 = 40, cut to 37, and a height of 400 gives
    // 23. The lower bound of 1 avoids a division by zero while there are no buttons.
    const int pitch =
        std::clamp((height - 2 * margin) / std::max(static_cast<int>(buttons_.size()), 1), 14, widest_pitch);
    int top = margin;
    for (const std::unique_ptr<CVX_VornToolsButton>& button : buttons_) {
        button->SetRect({margin, top, width - margin, top + pitch - 1});
        top += pitch;
    }
}

// Every button is told, since the one that loses the tool has to go dark as well.
void CVX_VornToolsPanel::ShowCurrentTool()
{
    for (const std::unique_ptr<CVX_VornToolsButton>& button : buttons_)
        button->ShowTool(workspace_.GetToolType());
}

// Doesn't touch the buttons. They follow through watch_, just as when the tool is changed from
// elsewhere.
void CVX_VornToolsPanel::SelectToolType(CVX_VornToolType tool)
{
    FocusCanvas();
    workspace_.SetTool(tool);
}

void CVX_VornToolsPanel::FocusBeside(const CVX_VornToolsButton& button, int direction)
{
    const auto own = std::ranges::find(buttons_, &button, &std::unique_ptr<CVX_VornToolsButton>::get);
    // Signed arithmetic matters here: Up on the first button gives -1, which clamps to 0, so the
    // focus stays there.
    const auto next = std::clamp<ptrdiff_t>(own - buttons_.begin() + direction, 0, std::ssize(buttons_) - 1);
    buttons_[next]->Focus();
}

void CVX_VornToolsPanel::ShowFlyout(CVX_VornToolsButton& button)
{
    flyout_->ShowBeside(button);
}
