// Where windows lie, what is seen of them, and the monitors that they lie on.
#include "platform/drawing/theme.h"
#include "platform/windows/private/menu_core.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>

namespace {

constexpr int edge_width = 2; // of WS_EX_CLIENTEDGE

RECT At(POINT corner, const RECT& size)
{
    return {corner.x, corner.y, corner.x + size.Width(), corner.y + size.Height()};
}

NativeStyle GetNativeStyle(const Window& window)
{
    NativeStyle style;
    style.menu = window.extended_style & WS_EX_NOACTIVATE;
    // WS_CAPTION consists of two bits, one of which is WS_BORDER, so a plain test would take a
    // mere border for a caption.
    style.caption = (window.style & WS_CAPTION) == WS_CAPTION;
    style.closable = window.style & WS_SYSMENU;
    style.resizable = window.style & WS_THICKFRAME;
    style.tool = window.extended_style & WS_EX_TOOLWINDOW;
    style.topmost = window.extended_style & WS_EX_TOPMOST;
    // Judged by the owner's state at this moment, so the owner has to be disabled before the
    // window is first shown.
    style.modal = window.owner && !style.menu && !IsWindowEnabled(window.owner);
    return style;
}

// The desktop gets to know a window when it is first shown.
void CreateOnDesktop(Window& window)
{
    // Runs once for each window; later showing and hiding goes through the backend's Show alone.
    if (window.top->created)
        return;
    Core().backend->Create(window.handle, GetNativeStyle(window), window.place, window.owner);
    Core().backend->SetTitle(window.handle, window.text, window.kind->icon);
    Core().backend->SetSmallestSize(window.handle, window.top->smallest_size);
    window.top->created = true;
    // A state set before the first showing was only noted by ChangeState, so the desktop learns of
    // it here.
    if (window.top->state != NativeState::Normal)
        Core().backend->SetState(window.handle, window.top->state);
}

} // namespace

void SetSmallestSize(HWND handle, SIZE size)
{
    OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        if (!window || !window->top)
            return;
        // Noted as well as passed on, since CreateOnDesktop hands it over when the window first
        // appears.
        window->top->smallest_size = size;
        Core().backend->SetSmallestSize(handle, size);
    });
}

void SendSize(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    if (window && window->top)
        FitMenuBar(handle); // it takes its room from the client area
    // Fitting the menu bar may change the frame or run other code, so the window is looked up
    // again and measured only now.
    window = FindWindowOf(handle);
    if (!window)
        return;
    const RECT client = GetClient(*window);
    const NativeState state = window->top ? window->top->state : NativeState::Normal;
    const UINT kind = state == NativeState::Maximized   ? SIZE_MAXIMIZED
                      : state == NativeState::Minimized ? SIZE_MINIMIZED
                                                        : SIZE_RESTORED;
    // The client area begins at 0, 0, so its right and bottom are the width and height. Child
    // windows report SIZE_RESTORED.
    SendMessageW(handle, WM_SIZE, kind, MakeLong(client.right, client.bottom));
}

void SendMove(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    if (!window)
        return;
    // A top-level window reports where its client area lies on the screen, a child its outer
    // corner within the parent.
    const POINT corner = window->top ? ClientToScreen(handle, POINT{}) : POINT{window->place.left, window->place.top};
    SendMessageW(handle, WM_MOVE, 0, MakeLong(corner.x, corner.y));
}

void LetFocusGo(const Window& window)
{
    WindowCore& core = Core();
    // Only if the focus is on this window or somewhere inside it; it then moves to the parent, or
    // to nothing for a top-level window.
    if (core.focus && (core.focus == window.handle || IsChild(window.handle, core.focus)))
        SetFocus(window.parent ? window.parent->handle : nullptr);
}

void ShowTopLevel(HWND handle, int command)
{
    // The caller must know that the window exists.
    Window& window = *FindWindowOf(handle);
    CreateOnDesktop(window);
    const bool activate =
        command != SW_SHOWNOACTIVATE && command != SW_MINIMIZE && !(window.extended_style & WS_EX_NOACTIVATE);
    // Only SW_SHOWNORMAL, SW_MINIMIZE and SW_MAXIMIZE touch the state; with SW_SHOW a maximized
    // window stays so.
    if (command == SW_SHOWNORMAL)
        ChangeState(handle, NativeState::Normal, false);
    if (command == SW_MINIMIZE || command == SW_MAXIMIZE)
        ChangeState(handle, command == SW_MINIMIZE ? NativeState::Minimized : NativeState::Maximized, false);
    // ChangeState sends WM_SIZE, and the window may have been destroyed in answer to it. The
    // reference above mustn't be used from here on.
    if (!FindWindowOf(handle))
        return;
    Core().backend->Show(handle, true, activate);
    if (activate)
        Activate(handle, WA_ACTIVE);
    ShowDamage();
}

// ---- Visibility ----

bool IsShown(const Window& window)
{
    const Window* look = &window;
    for (; look->parent; look = look->parent) {
        if (!(look->style & WS_VISIBLE))
            return false;
    }
    // The last window reached must be a top-level one, so a child without such an ancestor counts
    // as not shown.
    return look->top && look->style & WS_VISIBLE;
}

bool ShowWindow(HWND handle, int command)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        // This is what the function returns: whether the window was visible before, not whether
        // the call worked.
        const bool was_visible = window->style & WS_VISIBLE;
        const bool shown = command != SW_HIDE;
        if (shown != was_visible) {
            // Sent only on a real change and while the old style still holds, so the procedure
            // sees the window as it was.
            SendMessageW(handle, WM_SHOWWINDOW, shown);
            window = FindWindowOf(handle);
            if (!window)
                return was_visible;
        }
        if (shown) {
            // Set before ShowTopLevel, since ShowNow presents only windows that have this style.
            window->style |= WS_VISIBLE;
            if (!was_visible)
                InvalidateRect(handle);
            // Also for a window that is visible already, because the command may maximize,
            // minimize or activate it.
            if (window->top)
                ShowTopLevel(handle, command);
            return was_visible;
        }
        if (!was_visible)
            return false;
        window->style &= ~WS_VISIBLE;
        if (window->top) {
            if (window->top->created)
                Core().backend->Show(handle, false, false);
            // The active window can't be a hidden one, so activation passes on, with the owner as
            // the first hint.
            if (Core().active == handle)
                ActivateNext(window->owner);
            return true;
        }
        // The parent has to draw what the child covered. The style is already off by now, so
        // GetVisibleRegion no longer spares the child's place.
        InvalidateOnParent(*window);
        LetFocusGo(*window);
        return true;
    });
}

bool IsWindowVisible(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        return window && IsShown(*window);
    });
}

// InvalidateRect alone would pass over opaque children of a parent with WS_CLIPCHILDREN, so every
// window inside is named by itself.
void RedrawInside(const Window& window)
{
    for (const Window* child : window.children) {
        InvalidateRect(child->handle);
        RedrawInside(*child);
    }
}

bool EnableWindow(HWND handle, bool enabled)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        const bool was_disabled = window->style & WS_DISABLED;
        // One value says disabled and the other enabled, so differing means nothing changes: a
        // window that isn't disabled (false) and is to be enabled (true) returns here.
        if (was_disabled != enabled)
            return was_disabled;
        window->style = enabled ? window->style & ~WS_DISABLED : window->style | WS_DISABLED;
        if (window->parent)
            RedrawInside(*window); // what lies there looks disabled too
        // A disabled window mustn't go on receiving the mouse.
        if (!enabled && Core().capture == handle)
            ReleaseCapture();
        window = FindWindowOf(handle); // an open list has gone with it
        if (!enabled && window && window->parent)
            LetFocusGo(*window);
        // Comes last, when style, capture and focus are settled, and only if the state has
        // changed.
        SendMessageW(handle, WM_ENABLE, enabled);
        return was_disabled;
    });
}

bool IsWindowEnabled(HWND handle)
{
    return OnUserInterface([&] {
        for (const Window* window = FindWindowOf(handle); window; window = window->parent) {
            // A disabled parent disables what it holds, but a disabled top-level window counts
            // only when asked about itself. Its children still count as enabled here.
            if (window->style & WS_DISABLED && (window->parent || window->handle == handle))
                return false;
        }
        return FindWindowOf(handle) != nullptr;
    });
}

bool TakesInput(HWND handle)
{
    // Adds the top-level window, which IsWindowEnabled leaves out when asked about a child.
    return IsWindowEnabled(handle) && IsWindowEnabled(GetAncestor(handle, GA_ROOT));
}

bool IsZoomed(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        return window && window->top && window->top->state == NativeState::Maximized;
    });
}

bool IsIconic(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        return window && window->top && window->top->state == NativeState::Minimized;
    });
}

// ---- Places ----

RECT GetInsets(const Window& window)
{
    // What lies between the outer edge and the client area on each side: the widths from SetFrame
    // plus an edge. A frame 24 high at the top with WS_EX_CLIENTEDGE makes 26.
    RECT insets = window.frame;
    const int edge = window.extended_style & WS_EX_CLIENTEDGE   ? edge_width
                     : (window.style & WS_CAPTION) == WS_BORDER ? 1
                                                                : 0;
    insets.left += edge;
    insets.top += edge;
    insets.right += edge;
    insets.bottom += edge;
    return insets;
}

RECT GetClient(const Window& window)
{
    const RECT insets = GetInsets(window);
    // Cut off at 0: a window 3 wide with an edge of 2 on both sides has a client width of 0, not
    // -1.
    return {0, 0, std::max(0, window.place.Width() - insets.left - insets.right),
            std::max(0, window.place.Height() - insets.top - insets.bottom)};
}

POINT GetWindowOrigin(const Window& window)
{
    // Origins are counted within the top-level window's picture, so that window itself lies at 0,
    // 0 wherever it is on the screen.
    if (!window.parent)
        return {};
    // Parts of the frame are placed from the parent's corner, other children from its client area.
    // In a top-level window with a top inset of 24, a child at 10, 20 lies at 10, 44.
    const POINT parent =
        window.extended_style & WS_EX_FRAMEPART ? GetWindowOrigin(*window.parent) : GetClientOrigin(*window.parent);
    return {parent.x + window.place.left, parent.y + window.place.top};
}

POINT GetClientOrigin(const Window& window)
{
    const POINT origin = GetWindowOrigin(window);
    const RECT insets = GetInsets(window);
    return {origin.x + insets.left, origin.y + insets.top};
}

RECT GetWindowRect(HWND handle)
{
    return OnUserInterface([&]() -> RECT {
        Window* window = FindWindowOf(handle);
        if (!window)
            return {};
        // Only a top-level window's place is in screen coordinates; adding the origin within the
        // picture gives the place of anything inside.
        const RECT top = TopOf(*window).place;
        const POINT origin = GetWindowOrigin(*window);
        return At({top.left + origin.x, top.top + origin.y}, window->place);
    });
}

RECT GetClientRect(HWND handle)
{
    return OnUserInterface([&]() -> RECT {
        const Window* window = FindWindowOf(handle);
        return window ? GetClient(*window) : RECT{};
    });
}

POINT ClientToScreen(HWND handle, POINT point)
{
    return OnUserInterface([&]() -> POINT {
        Window* window = FindWindowOf(handle);
        // Without a window the point comes back unchanged, so a null handle in effect stands for
        // the screen.
        if (!window)
            return point;
        const RECT top = TopOf(*window).place;
        const POINT origin = GetClientOrigin(*window);
        return {point.x + top.left + origin.x, point.y + top.top + origin.y};
    });
}

POINT ScreenToClient(HWND handle, POINT point)
{
    // Subtracts where the client area's zero point lies on the screen, so both directions rest on
    // the same sum.
    const POINT origin = ClientToScreen(handle, POINT{});
    return {point.x - origin.x, point.y - origin.y};
}

RECT ClientToScreen(HWND handle, const RECT& area)
{
    // Only the corner is converted; the size is the same in both systems.
    return At(ClientToScreen(handle, POINT{area.left, area.top}), area);
}

RECT ScreenToClient(HWND handle, const RECT& area)
{
    return At(ScreenToClient(handle, POINT{area.left, area.top}), area);
}

// Moves and sizes the window and tells it.
void ChangePlace(HWND handle, const RECT& place, bool told_by_desktop)
{
    Window* window = FindWindowOf(handle);
    // Setting the same place again sends no messages, which also ends a row of handlers that
    // answer each other.
    if (!window || window->place == place)
        return;
    const RECT before = window->place;
    const bool moved = before.left != place.left || before.top != place.top;
    const bool sized = before.Width() != place.Width() || before.Height() != place.Height();
    // Before the place changes, as InvalidateOnParent reads it: this is the ground that the window
    // leaves.
    if (window->parent && window->style & WS_VISIBLE)
        InvalidateOnParent(*window);
    window->place = place;
    if (window->top) {
        // Kept only in the normal state, so that the place of a maximized window doesn't overwrite
        // the one it is to return to.
        if (window->top->state == NativeState::Normal)
            window->top->normal_place = place;
        // What came from the desktop isn't sent back to it.
        if (!told_by_desktop && window->top->created)
            Core().backend->Place(handle, place);
    } else if (window->style & WS_VISIBLE) {
        InvalidateRect(handle);
        // A second time, now for the new place.
        InvalidateOnParent(*window);
    }
    if (moved)
        SendMove(handle);
    if (!sized)
        return;
    // The procedure has had WM_MOVE and may have destroyed the window.
    window = FindWindowOf(handle);
    if (!window)
        return;
    // A larger window has new ground to draw; a class can ask for all of it.
    const bool whole = (window->kind->style & CS_HREDRAW && before.Width() != place.Width()) ||
                       (window->kind->style & CS_VREDRAW && before.Height() != place.Height());
    // A new size means a new picture for a top-level window, with just a copy of the old one on
    // it, so all of it is drawn again.
    if (whole || window->top)
        InvalidateRect(handle);
    SendSize(handle);
}

void ChangeState(HWND handle, NativeState state, bool told_by_desktop)
{
    // The window must exist; one that isn't top-level has no state and is left alone.
    Window& window = *FindWindowOf(handle);
    if (!window.top || window.top->state == state)
        return;
    const bool was_minimized = window.top->state == NativeState::Minimized;
    // Set first, since ChangePlace and SendSize both read it.
    window.top->state = state;
    if (!told_by_desktop) {
        if (window.top->created)
            Core().backend->SetState(handle, state);
        // Back from maximized, the old place is taken on at once. It is passed as told by the
        // desktop because SetState has already gone there, and a second request isn't wanted.
        if (state == NativeState::Normal && !was_minimized)
            ChangePlace(handle, window.top->normal_place, true);
    }
    SendSize(handle);
}

bool SetWindowPos(HWND handle, HWND after, int x, int y, int width, int height, UINT flags)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        RECT place = window->place;
        // Keeps the size and moves the corner; the size below is then counted from the corner that
        // holds by now.
        if (!(flags & SWP_NOMOVE))
            place = At({x, y}, place);
        if (!(flags & SWP_NOSIZE)) {
            // Negative sizes become 0.
            place.right = place.left + std::max(width, 0);
            place.bottom = place.top + std::max(height, 0);
        }
        if (!(flags & SWP_NOZORDER)) {
            // For children this list is the order itself, the last being the topmost.
            std::vector<Window*>& siblings = window->parent ? window->parent->children : Core().tops;
            const auto below = std::find(siblings.begin(), siblings.end(), FindWindowOf(after));
            if (after == HWND_TOPMOST || after == HWND_NOTOPMOST) {
                window->extended_style = after == HWND_TOPMOST ? window->extended_style | WS_EX_TOPMOST
                                                               : window->extended_style & ~WS_EX_TOPMOST;
            } else if (window->parent) {
                // Remembered as a window and not as a position, since erasing shifts the list.
                const Window* neighbor = below == siblings.end() ? nullptr : *below;
                std::erase(siblings, window);
                // Without a neighbor in the list this is its end, so the window becomes the
                // topmost.
                auto there = std::find(siblings.begin(), siblings.end(), neighbor);
                if (there != siblings.end())
                    ++there;
                siblings.insert(after == HWND_BOTTOM ? siblings.begin() : there, window);
                InvalidateRect(handle);
                InvalidateOnParent(*window);
            }
            // The desktop orders top-level windows, so it is only asked to raise this one, without
            // activating it.
            if (window->top && window->top->created && after != HWND_BOTTOM)
                Core().backend->Raise(handle, false);
        }
        ChangePlace(handle, place, false);
        // After the move, so that the window appears in its new place.
        if (flags & SWP_SHOWWINDOW)
            ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNOACTIVATE : SW_SHOW);
        if (flags & SWP_HIDEWINDOW)
            ShowWindow(handle, SW_HIDE);
        return true;
    });
}

bool MoveWindow(HWND handle, int x, int y, int width, int height, bool repaint)
{
    // With SWP_NOZORDER the null handle isn't read as a position in the order.
    const bool moved = SetWindowPos(handle, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    // Paints right away instead of waiting for the message loop.
    if (repaint)
        UpdateWindow(handle);
    return moved;
}

bool BringWindowToTop(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        // Children are ordered within their parent, while a top-level window has to be brought
        // forward on the desktop.
        if (window->parent)
            return SetWindowPos(handle, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
        return SetForegroundWindow(handle);
    });
}

void SetFrame(HWND handle, const RECT& widths)
{
    OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        // A WM_SIZE handler that sets the same widths again ends here instead of going round in
        // circles.
        if (!window || window->frame == widths)
            return;
        window->frame = widths;
        InvalidateRect(handle);
        // The outer place stays as it is, but the client area has changed, so the window is told.
        SendSize(handle);
    });
}

bool GetWindowPlacement(HWND handle, WINDOWPLACEMENT& placement)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        // The place to return to, even while a top-level window is maximized or minimized.
        placement.rcNormalPosition = window->top ? window->top->normal_place : window->place;
        // Hidden comes before the state: a maximized window that is hidden reports SW_HIDE.
        placement.showCmd = !(window->style & WS_VISIBLE) ? SW_HIDE
                            : IsZoomed(handle)            ? SW_MAXIMIZE
                            : IsIconic(handle)            ? SW_MINIMIZE
                                                          : SW_SHOWNORMAL;
        return true;
    });
}

// ---- Monitors ----

namespace {

// Handles of monitors are their places in the list, from 1 on.
HMONITOR ToHandle(size_t index)
{
    // Counting from 1 keeps null free for "no monitor".
    return reinterpret_cast<HMONITOR>(index + 1);
}

int Overlap(const RECT& a, const RECT& b)
{
    const int width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const int height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    // Both have to be positive, as two negative numbers would multiply to a positive area. Areas
    // that only touch give 0.
    return width > 0 && height > 0 ? width * height : 0;
}

int Distance(const RECT& a, const RECT& b)
{
    // The gap across plus the gap down, and 0 if they touch or overlap. From {0, 0, 10, 10} to
    // {15, 20, 30, 30} it is 5 + 10 = 15.
    return std::max({a.left - b.right, b.left - a.right, 0}) + std::max({a.top - b.bottom, b.top - a.bottom, 0});
}

} // namespace

HMONITOR MonitorFromRect(const RECT& area, MonitorChoice choice)
{
    return OnUserInterface([&]() -> HMONITOR {
        const std::vector<MONITORINFO> monitors = Core().backend->GetMonitors();
        size_t largest = 0, nearest = 0, primary = 0;
        for (size_t i = 0; i < monitors.size(); ++i) {
            // Strictly greater, so the earlier monitor wins when two are equal.
            if (Overlap(area, monitors[i].rcMonitor) > Overlap(area, monitors[largest].rcMonitor))
                largest = i;
            if (Distance(area, monitors[i].rcMonitor) < Distance(area, monitors[nearest].rcMonitor))
                nearest = i;
            if (monitors[i].primary)
                primary = i;
        }
        // Has to come before the lines below, which read the list at `largest`.
        if (monitors.empty())
            return nullptr;
        // Any overlap decides the matter; `choice` counts only for an area that lies on no
        // monitor.
        if (Overlap(area, monitors[largest].rcMonitor))
            return ToHandle(largest);
        if (choice == MONITOR_DEFAULTTONULL)
            return nullptr;
        return ToHandle(choice == MONITOR_DEFAULTTOPRIMARY ? primary : nearest);
    });
}

HMONITOR MonitorFromPoint(POINT point, MonitorChoice choice)
{
    // One pixel in size, since an empty area would overlap nothing.
    return MonitorFromRect({point.x, point.y, point.x + 1, point.y + 1}, choice);
}

HMONITOR MonitorFromWindow(HWND handle, MonitorChoice choice)
{
    // An unknown or null window has an empty rectangle, so `choice` decides then.
    return MonitorFromRect(GetWindowRect(handle), choice);
}

bool GetMonitorInfoW(HMONITOR monitor, MONITORINFO& info)
{
    return OnUserInterface([&] {
        const std::vector<MONITORINFO> monitors = Core().backend->GetMonitors();
        // Null becomes the largest number there is and fails the test below. The list is fetched
        // anew, so a handle means a place in the present list.
        const size_t index = reinterpret_cast<uintptr_t>(monitor) - 1;
        if (index >= monitors.size())
            return false;
        info = monitors[index];
        return true;
    });
}

RECT GetMonitorWorkArea(HWND window)
{
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(window, MONITOR_DEFAULTTOPRIMARY), monitor);
    return monitor.rcWork;
}

std::vector<MONITORINFO> ListMonitors()
{
    return OnUserInterface([] { return Core().backend->GetMonitors(); });
}

int GetSystemMetrics(SystemMetric metric)
{
    constexpr int drag_distance = 4;
    // These fixed measures are answered first, as they need neither a monitor nor the user
    // interface thread.
    if (metric == SM_CXDRAG || metric == SM_CYDRAG)
        return drag_distance;
    if (metric == SM_CXVSCROLL || metric == SM_CYHSCROLL)
        return theme::ScrollBarWidth;
    if (metric == SM_CYMENU)
        return theme::ControlHeight;
    return OnUserInterface([&] {
        MONITORINFO info;
        // Without a backend or a monitor the answer is 0. The null window makes MonitorFromWindow
        // fall back to the primary monitor.
        if (!Core().backend || !GetMonitorInfoW(MonitorFromWindow(nullptr, MONITOR_DEFAULTTOPRIMARY), info))
            return 0;
        return metric == SM_CXSCREEN ? info.rcMonitor.Width() : info.rcMonitor.Height();
    });
}

bool MoveWindow(HWND handle, const RECT& place)
{
    return MoveWindow(handle, place.left, place.top, place.Width(), place.Height());
}

RECT GetPlaceInParent(HWND handle)
{
    // Goes by way of the screen, so the result counts from the parent's client area. If GetParent
    // gives null, it stays in screen coordinates.
    return ScreenToClient(GetParent(handle), GetWindowRect(handle));
}
