/*
 * Wraps calls on one window handle in the toolkit's types, and lets work be put off until a window
 * gets a message. Later stores the work in tasks under a ticket and posts later_message with that
 * ticket; DoLater takes the work out by the ticket and runs it. tasks_mutex guards the map and the
 * last ticket, so Later can be called from several threads.
 */
#include "ui/toolkit/window.h"

#include "platform/controls/controls.h"
#include "platform/system/resource.h"
#include "platform/windows/dialog.h"

#include <map>
#include <mutex>

static_assert(later_message == WM_USER + 2); // NotifyParent has the one before

// ---- Place and size ----

CVX_Rect CVX_Window::GetScreenRect() const
{
    return ::GetWindowRect(window_);
}

CVX_Rect CVX_Window::GetWorkArea() const
{
    return GetMonitorWorkArea(window_);
}

CVX_Rect CVX_Window::GetClientRect() const
{
    return ::GetClientRect(window_);
}

CVX_Rect CVX_Window::GetRectInParent() const
{
    return window_ ? GetPlaceInParent(window_) : CVX_Rect();
}

void CVX_Window::SetRect(const CVX_Rect& area)
{
    // For a child window the place counts from its parent's client area, for others from the
    // screen.
    SetWindowPos(window_, nullptr, area.left, area.top, area.Width(), area.Height(), SWP_NOZORDER | SWP_NOACTIVATE);
    Invalidate();
}

POINT CVX_Window::GetPosition() const
{
    const CVX_Rect place = GetRectInParent();
    return {place.left, place.top};
}

void CVX_Window::SetPosition(int x, int y)
{
    SetWindowPos(window_, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

SIZE CVX_Window::GetSize() const
{
    // The client area starts at 0, 0, so its right and bottom are its width and height. Frame and
    // title are left out here, while SetSize takes them in.
    const CVX_Rect area = GetClientRect();
    return {area.right, area.bottom};
}

void CVX_Window::SetSize(int width, int height)
{
    SetWindowPos(window_, nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

POINT CVX_Window::ToScreen(POINT client) const
{
    return ClientToScreen(window_, client);
}

POINT CVX_Window::FromScreen(POINT on_screen) const
{
    return ScreenToClient(window_, on_screen);
}

CVX_Rect CVX_Window::FromScreen(const CVX_Rect& on_screen) const
{
    return ScreenToClient(window_, on_screen);
}

// ---- What the user sees ----

bool CVX_Window::Show(bool shown)
{
    // The answer is whether the window was visible before, not whether the call worked.
    return ShowWindow(window_, shown ? SW_SHOW : SW_HIDE);
}

void CVX_Window::ShowInactive()
{
    ShowWindow(window_, SW_SHOWNOACTIVATE);
}

void CVX_Window::BringToTop()
{
    BringWindowToTop(window_);
}

bool CVX_Window::IsVisible() const
{
    return IsWindowVisible(window_);
}

bool CVX_Window::HasVisibleStyle() const
{
    // Looks at the window's own style alone: an item of a hidden dialog can have it while
    // IsVisible says false.
    return GetWindowLongPtrW(window_, GWL_STYLE) & WS_VISIBLE;
}

void CVX_Window::Enable(bool enabled)
{
    EnableWindow(window_, enabled);
}

bool CVX_Window::IsEnabled() const
{
    return IsWindowEnabled(window_);
}

void CVX_Window::Invalidate()
{
    InvalidateRect(window_);
}

void CVX_Window::Invalidate(const CVX_Rect& area)
{
    // The background isn't erased first, so the painting has to cover the whole area.
    InvalidateRect(window_, &area, false);
}

void CVX_Window::Update()
{
    UpdateWindow(window_);
}

void CVX_Window::Freeze(bool frozen)
{
    // Thawing doesn't repaint what changed meanwhile; that takes an Invalidate afterwards.
    SendMessageW(window_, WM_SETREDRAW, !frozen);
}

void CVX_Window::DrawInto(HDC picture) const
{
    SendMessageW(window_, WM_PRINT, reinterpret_cast<WPARAM>(picture), PRF_CLIENT | PRF_CHILDREN);
}

// ---- Its text, and the values that some kinds of items have ----

std::wstring CVX_Window::GetText() const
{
    return GetWindowTextW(window_);
}

bool CVX_Window::SetText(std::wstring_view text)
{
    return SetWindowTextW(window_, text);
}

bool CVX_Window::SetTextById(TextId string_id)
{
    return SetText(ProgramText(string_id));
}

std::wstring CVX_Window::GetLabel() const
{
    std::wstring label;
    // Goes through the siblings in their order and keeps the last static text or button before
    // this window. With "Width:", a box, "Height:" and then this one, the label is "Height:"; with
    // none before it, it is empty.
    for (const CVX_Window& item : GetParent().GetChildren()) {
        if (item == *this)
            break;
        const std::wstring kind = GetClassNameW(item.window_);
        if (kind == WC_STATIC || kind == WC_BUTTON)
            label = item.GetText();
    }
    return label;
}

void CVX_Window::SelectAll()
{
    SendMessageW(window_, EM_SETSEL, 0, -1);
}

void CVX_Window::SetTextLimit(int characters)
{
    SendMessageW(window_, EM_SETLIMITTEXT, static_cast<WPARAM>(characters));
}

void CVX_Window::SetReadOnly(bool read_only)
{
    SendMessageW(window_, EM_SETREADONLY, read_only);
}

void CVX_Window::SetChecked(bool checked)
{
    SendMessageW(window_, BM_SETCHECK, checked ? BST_CHECKED : BST_UNCHECKED);
}

bool CVX_Window::IsChecked() const
{
    // The third, undetermined state of a check box counts as not checked.
    return SendMessageW(window_, BM_GETCHECK) == BST_CHECKED;
}

// ---- Focus and mouse ----

void CVX_Window::Focus()
{
    SetFocus(window_);
}

bool CVX_Window::HasFocus() const
{
    // Without the first test an empty wrapper would seem to have the focus whenever no window of
    // this thread has it.
    return window_ && GetFocus() == window_;
}

bool CVX_Window::HoldsFocus() const
{
    return GetFocused().IsIn(*this);
}

void CVX_Window::SetCapture()
{
    ::SetCapture(window_);
}

void CVX_Window::ReleaseCapture()
{
    // The system's call releases whichever window has the capture, so another window's is left
    // alone.
    if (HasCapture())
        ::ReleaseCapture();
}

bool CVX_Window::HasCapture() const
{
    return window_ && GetCapture() == window_;
}

POINT CVX_Window::GetCursorPos() const
{
    return FromScreen(::GetCursorPos());
}

bool CVX_Window::IsUnderCursor() const
{
    return window_ && WindowFromPoint(::GetCursorPos()) == window_;
}

// ---- Others ----

CVX_Window CVX_Window::Item(ItemId id) const
{
    return GetDlgItem(window_, id);
}

ItemId CVX_Window::GetItemId() const
{
    return ItemId(GetDlgCtrlID(window_));
}

CVX_Window CVX_Window::GetParent() const
{
    // For a popup window that has an owner, this is the owner.
    return ::GetParent(window_);
}

void CVX_Window::MoveInto(const CVX_Window& parent)
{
    SetParent(window_, parent.window_);
}

CVX_Window CVX_Window::GetRoot() const
{
    // Follows parents but not owners, so a dialog is its own root.
    return GetAncestor(window_, GA_ROOT);
}

bool CVX_Window::IsIn(const CVX_Window& other) const
{
    return window_ && (window_ == other.window_ || IsChild(other.window_, window_));
}

std::vector<CVX_Window> CVX_Window::GetChildren() const
{
    std::vector<CVX_Window> children;
    for (HWND child = ::GetWindow(window_, GW_CHILD); child; child = ::GetWindow(child, GW_HWNDNEXT))
        children.emplace_back(child);
    return children;
}

CVX_Window CVX_Window::GetActive()
{
    return GetActiveWindow();
}

CVX_Window CVX_Window::GetFocused()
{
    return GetFocus();
}

bool CVX_Window::IsTyping()
{
    // Edit boxes answer with DLGC_HASSETSEL; controls that want all keys for themselves count as
    // well.
    return SendMessageW(GetFocus(), WM_GETDLGCODE) & (DLGC_HASSETSEL | DLGC_WANTALLKEYS);
}

CVX_Window CVX_Window::At(POINT on_screen)
{
    return WindowFromPoint(on_screen);
}

bool CVX_Window::IsMouseCaptured()
{
    return GetCapture() != nullptr;
}

// ---- Later ----

namespace {

struct Task {
    HWND window;
    std::function<void()> work;
};
std::mutex tasks_mutex;
std::map<WPARAM, Task> tasks; // by ticket
WPARAM last_ticket = 0;

} // namespace

void CVX_Window::Later(std::function<void()> work) const
{
    if (!window_)
        return;
    std::unique_lock lock(tasks_mutex);
    const WPARAM ticket = ++last_ticket;
    // Stored before the message is posted, as the window's thread may handle it before
    // PostMessageW returns.
    tasks[ticket] = {window_, std::move(work)};
    lock.unlock();
    // When posting fails no message will bring the ticket back, so the work is dropped without
    // having run.
    if (!PostMessageW(window_, later_message, ticket)) {
        lock.lock();
        tasks.erase(ticket);
    }
}

void DoLater(WPARAM ticket)
{
    std::unique_lock lock(tasks_mutex);
    // Taken out under the lock, so a ticket runs once at most; an unknown one gives an empty node.
    const auto task = tasks.extract(ticket);
    std::vector<Task> dropped; // their windows have gone
    // A window that is gone can't get its messages, so its tasks are swept out whenever another
    // ticket arrives. They move to dropped and die after the unlock: destroying what they captured
    // could call Later, which would wait for the same mutex.
    for (auto i = tasks.begin(); i != tasks.end();) {
        if (IsWindow(i->second.window)) {
            ++i;
        } else {
            dropped.push_back(std::move(i->second));
            i = tasks.erase(i);
        }
    }
    // The work runs without the lock and can therefore call Later itself.
    lock.unlock();
    if (task)
        task.mapped().work();
}
