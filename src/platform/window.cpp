// The tree of windows: classes, making and ending, places, visibility.
#include "platform/window.h"

#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/menu_core.h"
#include "platform/text.h"
#include "platform/theme.h"
#include "platform/window_core.h"

#include <algorithm>

namespace {

constexpr int edge_width = 2; // of WS_EX_CLIENTEDGE

// Class names match whatever their case. Each lookup in `classes` has to use this key, as
// OpenPlatform does when it registers "Message" and looks up "message".
std::wstring ClassKey(std::wstring_view name)
{
    std::wstring key(name);
    for (wchar_t& letter : key)
        letter = ToLower(letter);
    return key;
}

// Moves `size` to `corner` and keeps its width and height: {10, 10, 40, 30} at (0, 5) becomes {0,
// 5, 30, 25}.
RECT At(POINT corner, const RECT& size)
{
    return {corner.x, corner.y, corner.x + size.Width(), corner.y + size.Height()};
}

NativeStyle GetNativeStyle(const Window& window)
{
    NativeStyle style;
    style.menu = window.extended_style & WS_EX_NOACTIVATE;
    // WS_CAPTION is made of several bits, one of which is WS_BORDER, so a window with a mere
    // border must not pass for one with a caption.
    style.caption = (window.style & WS_CAPTION) == WS_CAPTION;
    style.resizable = window.style & WS_THICKFRAME;
    style.tool = window.extended_style & WS_EX_TOOLWINDOW;
    style.topmost = window.extended_style & WS_EX_TOPMOST;
    style.layered = window.extended_style & WS_EX_LAYERED;
    style.accepts_files = window.extended_style & WS_EX_ACCEPTFILES;
    return style;
}

// The desktop gets to know a window when it is first shown.
void CreateOnDesktop(Window& window)
{
    // The window must have a `top`. `created` makes later calls do nothing, so the backend makes
    // one native window for each TopLevel.
    if (window.top->created)
        return;
    Core().backend->Create(window.handle, GetNativeStyle(window), window.place, window.owner);
    Core().backend->SetTitle(window.handle, window.text, window.kind->icon);
    window.top->created = true;
    // ChangeState doesn't tell the backend about a window that isn't created yet; it only stores
    // the state, which is made up for here.
    if (window.top->state != NativeState::Normal)
        Core().backend->SetState(window.handle, window.top->state);
}

void LeaveDesktop(Window& window)
{
    // A child has no `top`, so LeaveFamily can call this for windows of either sort.
    if (!window.top)
        return;
    if (window.top->created)
        Core().backend->Destroy(window.handle);
    std::erase(Core().tops, &window);
    window.top.reset();
}

// Makes a top-level window known to the program but not yet to the desktop: `created` stays false
// until ShowTopLevel. `place` must be set before, since it becomes the place to restore to.
void EnterDesktop(Window& window)
{
    window.parent = nullptr;
    window.top = std::make_unique<TopLevel>();
    window.top->normal_place = window.place;
    Core().tops.push_back(&window);
}

// Leaves `window.parent` as it was, so either JoinFamily has to follow, which sets it anew, or the
// end of the window.
void LeaveFamily(Window& window)
{
    if (window.parent)
        std::erase(window.parent->children, &window);
    LeaveDesktop(window);
}

// A new member goes to the end of its parent's children, which is the top of their stacking:
// ChildWindowFromPoint looks from there.
void JoinFamily(Window& window, Window* parent)
{
    window.parent = parent;
    if (parent)
        parent->children.push_back(&window);
    else
        EnterDesktop(window);
}

// Windows made without a place go one below the other, a little to the right.
RECT ChoosePlace(int x, int y, int width, int height)
{
    MONITORINFO info;
    GetMonitorInfoW(MonitorFromWindow(nullptr, MONITOR_DEFAULTTOPRIMARY), info);
    // Each size is chosen by itself: on a work area of 1600 by 1000, a missing width becomes 1200
    // while a given height stays.
    if (width == CW_USEDEFAULT)
        width = info.rcWork.Width() * 3 / 4;
    if (height == CW_USEDEFAULT)
        height = info.rcWork.Height() * 3 / 4;
    // One missing coordinate replaces both, since the steps only make sense as pairs.
    if (x == CW_USEDEFAULT || y == CW_USEDEFAULT) {
        // The new window isn't among the tops yet. With three others the step is 72; with eight it
        // is back at 0, so the row doesn't run off the screen.
        const int step = static_cast<int>(Core().tops.size() % 8) * 24;
        x = info.rcWork.left + 40 + step;
        y = info.rcWork.top + 40 + step;
    }
    // A negative size counts as zero, so that places never have their right or bottom edge before
    // the left or top one.
    return {x, y, x + std::max(width, 0), y + std::max(height, 0)};
}

// Puts each child before its own children. It gathers handles and not pointers, because callers
// run code between the windows that may end some of them.
void VisitChildren(const Window& window, std::vector<HWND>& found)
{
    for (const Window* child : window.children) {
        found.push_back(child->handle);
        VisitChildren(*child, found);
    }
}

// Needs a list of its own, not `children` or `tops`, which change with each window destroyed.
// Handles that are already gone do no harm: DestroyWindow returns false for them.
void DestroyAll(const std::vector<HWND>& windows)
{
    for (HWND window : windows)
        DestroyWindow(window);
}

// Takes a handle, as the messages sent before may have ended the window; then nothing is sent.
// Callers must likewise look the window up again afterwards.
void SendSize(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    if (!window)
        return;
    const RECT client = GetClient(*window);
    // A child has no state of its own and reports SIZE_RESTORED.
    const NativeState state = window->top ? window->top->state : NativeState::Normal;
    const UINT kind = state == NativeState::Maximized   ? SIZE_MAXIMIZED
                      : state == NativeState::Minimized ? SIZE_MINIMIZED
                                                        : SIZE_RESTORED;
    if (window->top)
        FitMenuBar(handle);
    SendMessageW(handle, WM_SIZE, kind, MakeLong(client.right, client.bottom));
}

void SendMove(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    if (!window)
        return;
    // A top-level window reports the corner of its client area on the screen, a child the corner
    // of its place within the parent.
    const POINT corner = window->top ? ClientToScreen(handle, POINT{}) : POINT{window->place.left, window->place.top};
    SendMessageW(handle, WM_MOVE, 0, MakeLong(corner.x, corner.y));
}

// Takes the focus out of a window that is about to be hidden, disabled or moved away, also when a
// descendant holds it. It goes to the parent, so this must run while `parent` still is the right
// one.
void LetFocusGo(const Window& window)
{
    WindowCore& core = Core();
    if (core.focus && (core.focus == window.handle || IsChild(window.handle, core.focus)))
        SetFocus(window.parent ? window.parent->handle : nullptr);
}

// The handle must belong to an existing top-level window. SW_SHOW leaves a maximized or minimized
// window in its state; SW_SHOWNORMAL restores it.
void ShowTopLevel(HWND handle, int command)
{
    Window& window = *FindWindowOf(handle);
    // Comes before the changes of state, so that the backend already has a window to apply them
    // to.
    CreateOnDesktop(window);
    const bool activate =
        command != SW_SHOWNOACTIVATE && command != SW_MINIMIZE && !(window.extended_style & WS_EX_NOACTIVATE);
    if (command == SW_SHOWNORMAL)
        ChangeState(handle, NativeState::Normal, false);
    if (command == SW_MINIMIZE || command == SW_MAXIMIZE)
        ChangeState(handle, command == SW_MINIMIZE ? NativeState::Minimized : NativeState::Maximized, false);
    // ChangeState sends WM_SIZE, and its handler may destroy the window. From here on `window` may
    // refer to freed memory, so only the handle is used.
    if (!FindWindowOf(handle))
        return;
    Core().backend->Show(handle, true, activate);
    if (activate)
        Activate(handle, WA_ACTIVE);
    ShowDamage();
}

} // namespace

// The one state that the functions here share, made at the first call. The reference stays valid
// over closing and reopening, as ClosePlatform assigns a fresh value to the same object.
WindowCore& Core()
{
    static WindowCore core;
    return core;
}

Backend& GetBackend()
{
    return *Core().backend;
}

bool IsHeadless()
{
    return Core().headless;
}

// Opening again closes the platform first, with all its windows. On failure there is no backend,
// and ClosePlatform then has nothing to do.
bool OpenPlatform(bool headless)
{
    WindowCore& core = Core();
    if (core.backend)
        ClosePlatform();
    core.backend = headless ? CreateHeadlessBackend() : CreateGtkBackend();
    if (!core.backend)
        return false;
    core.headless = headless;
    // Remembers whether the clock was stopped here. One that was already stopped stays so after
    // ClosePlatform.
    if (headless && !IsClockStopped()) {
        StopClock();
        core.stopped_clock = true;
    }
    OpenMessages();
    OpenInput();

    // The parent of windows that are put aside is an ordinary window that is never shown.
    RegisterClassExW({.lpszClassName = L"Message"});
    // It is entered by hand and not through CreateWindowExW: it gets a fixed handle and no
    // WM_CREATE, and neither a `top` nor an entry in `tops`. That is why IsShown is false for all
    // below it and the desktop never hears of it.
    auto parked = std::make_unique<Window>();
    parked->handle = HWND_MESSAGE;
    parked->kind = core.classes[L"message"].get();
    parked->procedure = DefWindowProcW;
    core.windows[HWND_MESSAGE] = std::move(parked);
    RegisterStandardControls();
    return true;
}

// Ends all windows without sending them WM_DESTROY. The backend's windows go first, then our own,
// and the core last, since the windows point to classes that it owns.
void ClosePlatform()
{
    WindowCore& core = Core();
    if (!core.backend)
        return;
    CloseMessages();
    for (Window* window : core.tops) {
        if (window->top->created)
            core.backend->Destroy(window->handle);
    }
    // What classes keep for their windows may still call here, and finds nothing.
    auto windows = std::move(core.windows);
    // A map that was moved from needn't be empty by the standard, and lookups during the
    // destructors below must find nothing.
    core.windows.clear();
    core.tops.clear();
    core.active = core.focus = core.capture = nullptr;
    // Runs the destructors of what the windows keep, while the core, its classes and its backend
    // are still there.
    windows.clear();
    if (core.stopped_clock)
        StartClock();
    // Drops the backend and the classes too; without a backend, OpenPlatform sees a closed
    // platform.
    core = WindowCore{};
}

TopLevel::~TopLevel()
{
    DropPicture(*this);
}

// ---- Classes ----

bool RegisterClassExW(const WNDCLASSEXW& settings)
{
    return OnUserInterface([&] {
        std::unique_ptr<WindowClass>& kind = Core().classes[ClassKey(settings.lpszClassName)];
        // The lookup above has made an empty entry if the name was new. A name already taken keeps
        // its first class, and the caller gets false.
        if (kind)
            return false;
        kind = std::make_unique<WindowClass>();
        kind->name = settings.lpszClassName;
        kind->style = settings.style;
        kind->procedure = settings.lpfnWndProc;
        kind->icon = settings.hIcon;
        kind->cursor = settings.hCursor;
        kind->background = settings.hbrBackground;
        return true;
    });
}

std::wstring GetClassNameW(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        // The name as it was registered, not the lower-case key.
        return window ? window->kind->name : std::wstring();
    });
}

intptr_t GetClassLongPtrW(HWND handle, ClassValue value)
{
    return OnUserInterface([&]() -> intptr_t {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return 0;
        switch (value) {
        case GCLP_HCURSOR: return reinterpret_cast<intptr_t>(window->kind->cursor);
        case GCLP_HBRBACKGROUND: return reinterpret_cast<intptr_t>(window->kind->background);
        case GCLP_HICON: return reinterpret_cast<intptr_t>(window->kind->icon);
        case GCL_STYLE: return window->kind->style;
        case GCLP_WNDPROC: return reinterpret_cast<intptr_t>(window->kind->procedure);
        }
        return 0;
    });
}

// Changes the class that all its windows share. Style, cursor and background are read from there,
// but each window has copied the procedure when it was made, so a new one only reaches windows
// made later.
intptr_t SetClassLongPtrW(HWND handle, ClassValue value, intptr_t new_value)
{
    return OnUserInterface([&]() -> intptr_t {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return 0;
        const intptr_t previous = GetClassLongPtrW(handle, value);
        WindowClass& kind = *window->kind;
        switch (value) {
        case GCLP_HCURSOR: kind.cursor = reinterpret_cast<HCURSOR>(new_value); break;
        case GCLP_HBRBACKGROUND: kind.background = reinterpret_cast<HBRUSH>(new_value); break;
        case GCLP_HICON: kind.icon = reinterpret_cast<HICON>(new_value); break;
        case GCL_STYLE: kind.style = static_cast<UINT>(new_value); break;
        case GCLP_WNDPROC: kind.procedure = reinterpret_cast<WNDPROC>(new_value); break;
        }
        return previous;
    });
}

// ---- Making and ending ----

HWND CreateWindowExW(UINT extended_style, std::wstring_view class_name, std::wstring_view text, UINT style, int x,
                     int y, int width, int height, HWND parent, int id, void* parameter)
{
    return OnUserInterface([&]() -> HWND {
        WindowCore& core = Core();
        const auto kind = core.classes.find(ClassKey(class_name));
        if (kind == core.classes.end()) {
            core.last_error = ERROR_CANNOT_FIND_WND_CLASS;
            return nullptr;
        }
        // A child without a parent waits for one.
        Window* family = FindWindowOf(parent ? parent : style & WS_CHILD ? HWND_MESSAGE : nullptr);
        // Without a parent, only a window that isn't a child may go on: it becomes a top-level
        // window. A handle that was given but not found is an error for both sorts.
        if (!family && (parent || style & WS_CHILD)) {
            core.last_error = ERROR_INVALID_WINDOW_HANDLE;
            return nullptr;
        }

        auto owned = std::make_unique<Window>();
        Window& window = *owned;
        // Handles are counted up and not reused while the platform is open, so a stale one finds
        // nothing instead of a newer window.
        const HWND handle = reinterpret_cast<HWND>(++core.last_handle);
        window.handle = handle;
        window.kind = kind->second.get();
        window.procedure = window.kind->procedure;
        window.text = text;
        // Held back until the ShowWindow below, which sends WM_SHOWWINDOW only if the flag really
        // changes.
        window.style = style & ~WS_VISIBLE;
        window.extended_style = extended_style;
        window.id = id;
        // The window must be found by its handle before WM_CREATE, whose handler may already use
        // it.
        core.windows[handle] = std::move(owned);
        if (style & WS_CHILD) {
            window.place = {x, y, x + std::max(width, 0), y + std::max(height, 0)};
            JoinFamily(window, family);
        } else {
            window.place = ChoosePlace(x, y, width, height);
            // Only top-level windows own others. If a button is given as the parent of a dialog,
            // the window around the button becomes the owner.
            if (family && family->handle != HWND_MESSAGE)
                window.owner = TopOf(*family).handle;
            // Even without WS_CHILD, a window made under HWND_MESSAGE becomes a child of the
            // parked window and so never reaches the desktop.
            JoinFamily(window, family && family->handle == HWND_MESSAGE ? family : nullptr);
        }

        // A copy with the chosen place, so that WM_CREATE sees real numbers instead of
        // CW_USEDEFAULT.
        const RECT place = window.place;
        CREATESTRUCTW creation{parameter,     parent,         id,    place.left,    place.top,
                               place.Width(), place.Height(), style, extended_style};
        // A handler refuses the window by returning -1. The window is then ended in the usual way,
        // so it still gets WM_DESTROY and WM_NCDESTROY.
        if (SendMessageW(handle, WM_CREATE, 0, reinterpret_cast<LPARAM>(&creation)) == -1) {
            DestroyWindow(handle);
            core.last_error = ERROR_CREATE_REFUSED;
            return nullptr;
        }
        SendSize(handle);
        SendMove(handle);
        // The size and move messages may have ended the window, so `window` is no longer used and
        // the handle is looked up again.
        if (style & (WS_VISIBLE | WS_MAXIMIZE | WS_MINIMIZE) && FindWindowOf(handle)) {
            const bool top = FindWindowOf(handle)->top != nullptr;
            // For a child, WS_MAXIMIZE and WS_MINIMIZE are ignored and it is simply shown.
            if (style & WS_VISIBLE)
                ShowWindow(handle, top && style & WS_MAXIMIZE   ? SW_MAXIMIZE
                                   : top && style & WS_MINIMIZE ? SW_MINIMIZE
                                                                : SW_SHOW);
        }
        // Null also when a handler has destroyed the window on the way, so callers never get a
        // dead handle from here.
        return FindWindowOf(handle) ? handle : nullptr;
    });
}

// Owned windows end first, then the window gets WM_DESTROY, its children end, and it gets
// WM_NCDESTROY as its last message. So its handler still finds the children at WM_DESTROY, and no
// longer at WM_NCDESTROY. The parked window can't be destroyed.
bool DestroyWindow(HWND handle)
{
    return OnUserInterface([&] {
        WindowCore& core = Core();
        Window* window = FindWindowOf(handle);
        if (!window || window->ending || handle == HWND_MESSAGE)
            return false;
        // A handler that calls DestroyWindow for the same window gets false. This also keeps
        // `window` valid through the messages below, since no inner call gets as far as erasing
        // it.
        window->ending = true;

        std::vector<HWND> owned;
        // Collects first, because each DestroyWindow takes an entry out of `tops`.
        for (const Window* other : core.tops) {
            if (other->owner == handle)
                owned.push_back(other->handle);
        }
        DestroyAll(owned);

        SendMessageW(handle, WM_DESTROY);
        std::vector<HWND> children;
        for (const Window* child : window->children)
            children.push_back(child->handle);
        DestroyAll(children);
        SendMessageW(handle, WM_NCDESTROY);

        // Read before the cleanup below, which may change which window is active.
        const bool was_active = core.active == handle;
        ForgetWindow(handle);
        InputWindowGone(handle);
        // Needs the link to the parent, so it comes before LeaveFamily.
        if (window->style & WS_VISIBLE)
            InvalidateOnParent(*window);
        LeaveFamily(*window);
        // Copied, as erasing the entry frees the window.
        const HWND owner = window->owner;
        core.windows.erase(handle);
        // Comes after the erasing, so that the window that is ending can't be chosen as the next
        // one.
        if (was_active)
            ActivateNext(owner);
        return true;
    });
}

bool IsWindow(HWND handle)
{
    return OnUserInterface([&] { return FindWindowOf(handle) != nullptr; });
}

UINT GetLastError()
{
    return OnUserInterface([] { return Core().last_error; });
}

// ---- What a window holds ----

intptr_t GetWindowLongPtrW(HWND handle, WindowValue value)
{
    return OnUserInterface([&]() -> intptr_t {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return 0;
        switch (value) {
        case GWLP_WNDPROC: return reinterpret_cast<intptr_t>(window->procedure);
        case GWLP_ID: return window->id;
        case GWL_STYLE: return window->style;
        case GWL_EXSTYLE: return window->extended_style;
        // Other values are slots that the program fills for itself through SetWindowLongPtrW.
        default: return window->values[value];
        }
    });
}

intptr_t SetWindowLongPtrW(HWND handle, WindowValue value, intptr_t new_value)
{
    return OnUserInterface([&]() -> intptr_t {
        Window* window = FindWindowOf(handle);
        if (!window)
            return 0;
        const intptr_t previous = GetWindowLongPtrW(handle, value);
        switch (value) {
        case GWLP_WNDPROC: window->procedure = reinterpret_cast<WNDPROC>(new_value); break;
        case GWLP_ID: window->id = static_cast<int>(new_value); break;
        case GWL_STYLE: window->style = static_cast<UINT>(new_value); break;
        case GWL_EXSTYLE: window->extended_style = static_cast<UINT>(new_value); break;
        // A slot of the program's own changes nothing about the window, so no message follows.
        default: window->values[value] = new_value; return previous;
        }
        // Sent after the change, so the handler already reads the new style.
        if (value == GWL_STYLE || value == GWL_EXSTYLE)
            SendMessageW(handle, WM_STYLECHANGED, value);
        return previous;
    });
}

void SetWindowState(HWND handle, std::shared_ptr<void> state)
{
    OnUserInterface([&] {
        if (Window* window = FindWindowOf(handle))
            window->state = std::move(state);
    });
}

// Returns a share in the state, so a caller can go on using it even if the window ends meanwhile.
// Null for an unknown window or one without a state.
std::shared_ptr<void> GetWindowState(HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        return window ? window->state : nullptr;
    });
}

std::wstring GetWindowTextW(HWND handle)
{
    std::wstring text;
    // The text goes straight into a std::wstring: a procedure that handles WM_GETTEXT must take
    // LPARAM for a pointer to one, not to a buffer of characters.
    SendMessageW(handle, WM_GETTEXT, 0, reinterpret_cast<LPARAM>(&text));
    return text;
}

bool SetWindowTextW(HWND handle, std::wstring_view text)
{
    // The message carries a pointer to a std::wstring, which a view can't give. It only lives
    // until SendMessageW returns, so the handler must copy the text.
    const std::wstring copy(text);
    return SendMessageW(handle, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(&copy)) != 0;
}

// ---- Family ----

Window* FindWindowOf(HWND handle)
{
    const auto found = Core().windows.find(handle);
    return found == Core().windows.end() ? nullptr : found->second.get();
}

// Follows parents, not owners. For windows that are put aside it ends at the parked window, which
// has no `top`, so callers must not count on one.
Window& TopOf(Window& window)
{
    Window* top = &window;
    while (top->parent)
        top = top->parent;
    return *top;
}

HWND GetParent(HWND handle)
{
    return OnUserInterface([&]() -> HWND {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return nullptr;
        // A top-level window gives its owner instead. GetAncestor with GA_PARENT gives only a real
        // parent.
        return window->parent ? window->parent->handle : window->owner;
    });
}

// Returns the earlier parent or owner, so null can mean a refusal as well as that there was none.
HWND SetParent(HWND handle, HWND parent_handle)
{
    return OnUserInterface([&]() -> HWND {
        Window* window = FindWindowOf(handle);
        Window* parent = FindWindowOf(parent_handle);
        // A window put under itself or a descendant would close a ring, and TopOf would never come
        // to its end.
        if (!window || handle == HWND_MESSAGE || (parent_handle && !parent) || handle == parent_handle ||
            IsChild(handle, parent_handle))
            return nullptr;
        const HWND previous = GetParent(handle);
        // Nothing to do if it already has this parent, or if it has none and is already a
        // top-level window.
        if (window->parent == parent && (parent || window->top))
            return previous;

        const bool visible = window->style & WS_VISIBLE;
        const bool was_active = Core().active == handle;
        // While the old link stands: the place it leaves has to be drawn again.
        if (visible)
            InvalidateOnParent(*window);
        // Under a parent that isn't shown the window vanishes too, and must not keep the focus.
        if (parent && !IsShown(*parent))
            LetFocusGo(*window);
        InputWindowGone(handle);
        LeaveFamily(*window);
        // A window that turns top-level gets a new TopLevel, in the normal state and unknown to
        // the desktop; one that turns into a child has just lost its own.
        JoinFamily(*window, parent);
        if (parent)
            window->owner = nullptr;
        if (was_active)
            ActivateNext(nullptr);
        // The new native window doesn't exist yet. Showing it makes it, without taking the
        // activation from another window.
        if (visible && window->top)
            ShowTopLevel(handle, SW_SHOWNOACTIVATE);
        InvalidateRect(handle);
        return previous;
    });
}

HWND GetDlgItem(HWND parent_handle, int id)
{
    return OnUserInterface([&]() -> HWND {
        const Window* parent = FindWindowOf(parent_handle);
        if (!parent)
            return nullptr;
        // Looks at direct children only. If two share an id, the earlier one in the list wins.
        for (const Window* child : parent->children) {
            if (child->id == id)
                return child->handle;
        }
        return nullptr;
    });
}

int GetDlgCtrlID(HWND handle)
{
    return static_cast<int>(GetWindowLongPtrW(handle, GWLP_ID));
}

HWND GetAncestor(HWND handle, AncestorKind kind)
{
    return OnUserInterface([&]() -> HWND {
        Window* window = FindWindowOf(handle);
        if (!window)
            return nullptr;
        if (kind == GA_PARENT)
            return window->parent ? window->parent->handle : nullptr;
        Window* top = &TopOf(*window);
        // Climbs from owner to owner: for a message box owned by a dialog that the main window
        // owns, it gives the main window. An owner that is gone ends the climb.
        while (kind == GA_ROOTOWNER && FindWindowOf(top->owner))
            top = FindWindowOf(top->owner);
        return top->handle;
    });
}

// True at any depth below `parent`, but not for the window itself, nor for windows that are merely
// owned.
bool IsChild(HWND parent, HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        while (window && window->parent) {
            window = window->parent;
            if (window->handle == parent)
                return true;
        }
        return false;
    });
}

HWND GetWindow(HWND handle, WindowRelation relation)
{
    return OnUserInterface([&]() -> HWND {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return nullptr;
        if (relation == GW_OWNER)
            return window->owner;
        if (relation == GW_CHILD)
            return window->children.empty() ? nullptr : window->children.front()->handle;
        const std::vector<Window*>& siblings = window->parent ? window->parent->children : Core().tops;
        const auto here = std::find(siblings.begin(), siblings.end(), window);
        // The parked window has neither a parent nor a place among the tops, so it has no
        // siblings.
        if (here == siblings.end())
            return nullptr;
        switch (relation) {
        case GW_HWNDFIRST: return siblings.front()->handle;
        case GW_HWNDLAST: return siblings.back()->handle;
        case GW_HWNDNEXT: return here + 1 == siblings.end() ? nullptr : here[1]->handle;
        default: return here == siblings.begin() ? nullptr : here[-1]->handle;
        }
    });
}

void EnumChildWindows(HWND parent, const std::function<bool(HWND)>& visit)
{
    OnUserInterface([&] {
        const Window* window = FindWindowOf(parent);
        if (!window)
            return;
        // Works on a list made beforehand, because `visit` may make, move or destroy windows.
        std::vector<HWND> found;
        VisitChildren(*window, found);
        for (HWND child : found) {
            // Passes over windows that an earlier visit has ended. The first false from `visit`
            // stops the whole walk.
            if (FindWindowOf(child) && !visit(child))
                return;
        }
    });
}

void EnumThreadWindows(const std::function<bool(HWND)>& visit)
{
    OnUserInterface([&] {
        std::vector<HWND> found;
        for (const Window* window : Core().tops)
            found.push_back(window->handle);
        for (HWND window : found) {
            if (FindWindowOf(window) && !visit(window))
                return;
        }
    });
}

// Goes from the end of `tops` backwards and takes the first window that is visible, enabled and
// may be activated, other than `owner` itself. It doesn't ask who owns that window.
HWND FindEnabledPopup(HWND owner)
{
    const std::vector<Window*>& tops = Core().tops;
    for (auto window = tops.rbegin(); window != tops.rend(); ++window) {
        const UINT style = (*window)->style;
        if (style & WS_VISIBLE && !(style & WS_DISABLED) && !((*window)->extended_style & WS_EX_NOACTIVATE) &&
            (*window)->handle != owner)
            return (*window)->handle;
    }
    return nullptr;
}

// ---- Visibility ----

bool IsShown(const Window& window)
{
    const Window* look = &window;
    for (; look->parent; look = look->parent) {
        if (!(look->style & WS_VISIBLE))
            return false;
    }
    // The chain must end in a top-level window, so nothing under the parked window counts as
    // shown. A minimized window does count.
    return look->top && look->style & WS_VISIBLE;
}

// Returns whether the window's own flag was set before, whatever its parents' flags say. A child
// takes any command but SW_HIDE as a plain show.
bool ShowWindow(HWND handle, int command)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        const bool was_visible = window->style & WS_VISIBLE;
        const bool shown = command != SW_HIDE;
        // The message goes out before the flag changes, and only for a real change. Its handler
        // may end the window, hence the second lookup.
        if (shown != was_visible) {
            SendMessageW(handle, WM_SHOWWINDOW, shown);
            window = FindWindowOf(handle);
            if (!window)
                return was_visible;
        }
        if (shown) {
            window->style |= WS_VISIBLE;
            if (!was_visible)
                InvalidateRect(handle);
            // Also for a window that is already visible, so that commands such as SW_MAXIMIZE
            // still take effect.
            if (window->top)
                ShowTopLevel(handle, command);
            return was_visible;
        }
        if (!was_visible)
            return false;
        window->style &= ~WS_VISIBLE;
        if (window->top) {
            // A window that was never shown has no native window to hide.
            if (window->top->created)
                Core().backend->Show(handle, false, false);
            if (Core().active == handle)
                ActivateNext(window->owner);
            return true;
        }
        InvalidateOnParent(*window);
        // After the flag is cleared; a hidden child must not go on receiving keys.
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

bool EnableWindow(HWND handle, bool enabled)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        const bool was_disabled = window->style & WS_DISABLED;
        // The two flags have opposite senses, so equal values mean there is something to do: a
        // disabled window (true) is to be enabled (true), or an enabled one (false) to be disabled
        // (false).
        if (was_disabled != enabled)
            return was_disabled;
        window->style = enabled ? window->style & ~WS_DISABLED : window->style | WS_DISABLED;
        if (!enabled && Core().capture == handle)
            ReleaseCapture();
        // Only a child has a parent to hand the focus to; a disabled top-level window keeps it.
        if (!enabled && window->parent)
            LetFocusGo(*window);
        SendMessageW(handle, WM_ENABLE, enabled);
        return was_disabled;
    });
}

bool IsWindowEnabled(HWND handle)
{
    return OnUserInterface([&] {
        // A disabled ancestor disables all below it, though their own flags stay clear. Owners
        // aren't asked.
        for (const Window* window = FindWindowOf(handle); window; window = window->parent) {
            if (window->style & WS_DISABLED)
                return false;
        }
        return FindWindowOf(handle) != nullptr;
    });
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
    RECT insets = window.frame;
    // The client edge wins over a border, and the two don't add up. WS_BORDER counts only without
    // the other bits of WS_CAPTION. A frame of {0, 20, 0, 0} with a client edge gives insets of
    // {2, 22, 2, 2}.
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
    // Counts from its own corner, so `right` and `bottom` are the width and height. A window
    // smaller than its insets has an empty client area, never a negative one.
    return {0, 0, std::max(0, window.place.Width() - insets.left - insets.right),
            std::max(0, window.place.Height() - insets.top - insets.bottom)};
}

// Counts from the corner of the top-level window, which is therefore (0, 0) itself. A part of the
// frame lies in its parent's whole area, any other child in the client area. To get to the screen,
// callers add the place of the top-level window.
POINT GetWindowOrigin(const Window& window)
{
    if (!window.parent)
        return {};
    const POINT parent =
        window.extended_style & WS_EX_FRAMEPART ? GetWindowOrigin(*window.parent) : GetClientOrigin(*window.parent);
    return {parent.x + window.place.left, parent.y + window.place.top};
}

// Calls itself up the tree by way of GetWindowOrigin. If a top-level window has insets of 20 at
// the top only, a child at (10, 5) with an edge of 2 starts at (10, 25), and its client area at
// (12, 27).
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
        // An unknown window leaves the point as it is. ScreenToClient does the same then, since
        // its origin comes out as (0, 0).
        if (!window)
            return point;
        const RECT top = TopOf(*window).place;
        const POINT origin = GetClientOrigin(*window);
        return {point.x + top.left + origin.x, point.y + top.top + origin.y};
    });
}

POINT ScreenToClient(HWND handle, POINT point)
{
    const POINT origin = ClientToScreen(handle, POINT{});
    return {point.x - origin.x, point.y - origin.y};
}

RECT ClientToScreen(HWND handle, const RECT& area)
{
    // Only the corner is converted, as the size is the same in both systems.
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
    // An unchanged place sends nothing, which also ends the round when a handler sets the same
    // place again.
    if (!window || window->place == place)
        return;
    const RECT before = window->place;
    const bool moved = before.left != place.left || before.top != place.top;
    const bool sized = before.Width() != place.Width() || before.Height() != place.Height();
    // Uses the old place, so it must come before the assignment.
    if (window->parent && window->style & WS_VISIBLE)
        InvalidateOnParent(*window);
    window->place = place;
    if (window->top) {
        // While maximized or minimized, the place to go back to has to survive.
        if (window->top->state == NativeState::Normal)
            window->top->normal_place = place;
        // What the desktop reported itself isn't sent back to it.
        if (!told_by_desktop && window->top->created)
            Core().backend->Place(handle, place);
    } else if (window->style & WS_VISIBLE) {
        InvalidateRect(handle);
        InvalidateOnParent(*window);
    }
    if (moved)
        SendMove(handle);
    if (!sized)
        return;
    // The handler of WM_MOVE may have ended the window.
    window = FindWindowOf(handle);
    if (!window)
        return;
    // A larger window has new ground to draw; a class can ask for all of it.
    const bool whole = (window->kind->style & CS_HREDRAW && before.Width() != place.Width()) ||
                       (window->kind->style & CS_VREDRAW && before.Height() != place.Height());
    // A top-level window is drawn anew at any change of size, whatever its class asks for.
    if (whole || window->top)
        InvalidateRect(handle);
    SendSize(handle);
}

// The handle must exist. Stores the state before it tells anyone, so a report of the same state
// coming back from the desktop ends at the first check.
void ChangeState(HWND handle, NativeState state, bool told_by_desktop)
{
    Window& window = *FindWindowOf(handle);
    if (!window.top || window.top->state == state)
        return;
    const bool was_minimized = window.top->state == NativeState::Minimized;
    window.top->state = state;
    if (!told_by_desktop) {
        if (window.top->created)
            Core().backend->SetState(handle, state);
        // Back from maximized, the place is taken over at once; `true` because the backend already
        // heard of it through SetState. Back from minimized, the window keeps the place it has.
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
        // The corner moves and the size stays; the new size is then measured from the new corner.
        // {10, 10, 110, 60} moved to (0, 0) with a size of 50 by 20 becomes {0, 0, 50, 20}.
        if (!(flags & SWP_NOMOVE))
            place = At({x, y}, place);
        if (!(flags & SWP_NOSIZE)) {
            place.right = place.left + std::max(width, 0);
            place.bottom = place.top + std::max(height, 0);
        }
        if (!(flags & SWP_NOZORDER)) {
            std::vector<Window*>& siblings = window->parent ? window->parent->children : Core().tops;
            const auto below = std::find(siblings.begin(), siblings.end(), FindWindowOf(after));
            if (after == HWND_TOPMOST || after == HWND_NOTOPMOST) {
                // Changes only the flag, not the order of the siblings.
                window->extended_style = after == HWND_TOPMOST ? window->extended_style | WS_EX_TOPMOST
                                                               : window->extended_style & ~WS_EX_TOPMOST;
            } else if (window->parent) {
                // Keeps the neighbor itself, because erasing makes iterators into the list
                // invalid. With A, B, C, putting A after B gives B, A, C. HWND_TOP finds no
                // neighbor, and the window goes to the end, which is the top.
                const Window* neighbor = below == siblings.end() ? nullptr : *below;
                std::erase(siblings, window);
                auto there = std::find(siblings.begin(), siblings.end(), neighbor);
                if (there != siblings.end())
                    ++there;
                siblings.insert(after == HWND_BOTTOM ? siblings.begin() : there, window);
                InvalidateRect(handle);
                InvalidateOnParent(*window);
            }
            // The order of top-level windows is up to the desktop, so `tops` stays as it is and
            // the backend is asked to raise the window without activating it.
            if (window->top && window->top->created && after != HWND_BOTTOM)
                Core().backend->Raise(handle, false);
        }
        ChangePlace(handle, place, false);
        // Comes after the new place, so that a window doesn't first appear at its old one.
        if (flags & SWP_SHOWWINDOW)
            ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNOACTIVATE : SW_SHOW);
        if (flags & SWP_HIDEWINDOW)
            ShowWindow(handle, SW_HIDE);
        return true;
    });
}

bool MoveWindow(HWND handle, int x, int y, int width, int height, bool repaint)
{
    const bool moved = SetWindowPos(handle, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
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
        // HWND_TOP puts the child at the end of its siblings; the zeros are ignored because of the
        // flags.
        if (window->parent)
            return SetWindowPos(handle, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
        return SetForegroundWindow(handle);
    });
}

void SetFrame(HWND handle, const RECT& widths)
{
    OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window || window->frame == widths)
            return;
        window->frame = widths;
        InvalidateRect(handle);
        // The place stays, but wider insets leave less client area, so the window has to lay out
        // its content again.
        SendSize(handle);
    });
}

HWND ChildWindowFromPoint(HWND parent_handle, POINT point)
{
    return OnUserInterface([&]() -> HWND {
        const Window* parent = FindWindowOf(parent_handle);
        if (!parent)
            return nullptr;
        // From the last child to the first, so the upper one wins where two overlap. `point` is in
        // the parent's client area; parts of the frame are left out, as their places count from
        // another corner. Returns null, not the parent, if no child is hit.
        for (auto child = parent->children.rbegin(); child != parent->children.rend(); ++child) {
            if ((*child)->style & WS_VISIBLE && !((*child)->extended_style & WS_EX_FRAMEPART) &&
                (*child)->place.Contains(point))
                return (*child)->handle;
        }
        return nullptr;
    });
}

bool GetWindowPlacement(HWND handle, WINDOWPLACEMENT& placement)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        // For a maximized window this is the place it goes back to, not the one it has now.
        placement.rcNormalPosition = window->top ? window->top->normal_place : window->place;
        // Being hidden comes first, so a hidden maximized window reports SW_HIDE.
        placement.showCmd = !(window->style & WS_VISIBLE) ? SW_HIDE
                            : IsZoomed(handle)            ? SW_MAXIMIZE
                            : IsIconic(handle)            ? SW_MINIMIZE
                                                          : SW_SHOWNORMAL;
        return true;
    });
}

bool SetWindowPlacement(HWND handle, const WINDOWPLACEMENT& placement)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return false;
        if (window->top)
            window->top->normal_place = placement.rcNormalPosition;
        // A maximized or minimized window stays where it is for now; the place just stored is used
        // when ChangeState restores it.
        if (!window->top || window->top->state == NativeState::Normal)
            ChangePlace(handle, placement.rcNormalPosition, false);
        ShowWindow(handle, placement.showCmd);
        return true;
    });
}

// ---- Monitors ----

namespace {

// Handles of monitors are their places in the list, from 1 on.
HMONITOR ToHandle(size_t index)
{
    // Starting from 1 keeps null free for "no monitor".
    return reinterpret_cast<HMONITOR>(index + 1);
}

// The shared area: {0, 0, 100, 100} and {60, 80, 200, 200} share 40 by 20, so 800. Areas that only
// touch give 0.
int Overlap(const RECT& a, const RECT& b)
{
    const int width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const int height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    return width > 0 && height > 0 ? width * height : 0;
}

// Adds the gaps across and down, without a square root: from {0, 0, 10, 10} to {30, 15, 40, 20} it
// is 20 + 5 = 25. Areas that overlap or touch give 0.
int Distance(const RECT& a, const RECT& b)
{
    return std::max({a.left - b.right, b.left - a.right, 0}) + std::max({a.top - b.bottom, b.top - a.bottom, 0});
}

} // namespace

HMONITOR MonitorFromRect(const RECT& area, MonitorChoice choice)
{
    return OnUserInterface([&]() -> HMONITOR {
        const std::vector<MONITORINFO> monitors = Core().backend->GetMonitors();
        size_t largest = 0, nearest = 0, primary = 0;
        for (size_t i = 0; i < monitors.size(); ++i) {
            // Only a strictly better monitor replaces the earlier one, so the first in the list
            // wins a tie.
            if (Overlap(area, monitors[i].rcMonitor) > Overlap(area, monitors[largest].rcMonitor))
                largest = i;
            if (Distance(area, monitors[i].rcMonitor) < Distance(area, monitors[nearest].rcMonitor))
                nearest = i;
            if (monitors[i].primary)
                primary = i;
        }
        // Must come before the lines below, which use index 0 even if the loop never ran.
        if (monitors.empty())
            return nullptr;
        // `choice` only matters for an area that lies on no monitor at all.
        if (Overlap(area, monitors[largest].rcMonitor))
            return ToHandle(largest);
        if (choice == MONITOR_DEFAULTTONULL)
            return nullptr;
        return ToHandle(choice == MONITOR_DEFAULTTOPRIMARY ? primary : nearest);
    });
}

HMONITOR MonitorFromPoint(POINT point, MonitorChoice choice)
{
    // One unit wide and high, since an empty area overlaps nothing.
    return MonitorFromRect({point.x, point.y, point.x + 1, point.y + 1}, choice);
}

HMONITOR MonitorFromWindow(HWND handle, MonitorChoice choice)
{
    // A null or unknown handle gives an empty rectangle, which overlaps no monitor, so `choice`
    // decides. ChoosePlace and GetSystemMetrics get the primary monitor this way.
    return MonitorFromRect(GetWindowRect(handle), choice);
}

bool GetMonitorInfoW(HMONITOR monitor, MONITORINFO& info)
{
    return OnUserInterface([&] {
        const std::vector<MONITORINFO> monitors = Core().backend->GetMonitors();
        // A null handle wraps around to the largest number and fails the check below. `info` stays
        // untouched then.
        const size_t index = reinterpret_cast<uintptr_t>(monitor) - 1;
        if (index >= monitors.size())
            return false;
        info = monitors[index];
        return true;
    });
}

int GetSystemMetrics(SystemMetric metric)
{
    constexpr int drag_distance = 4;
    // The fixed sizes are answered first and work without an open platform; the screen's size is 0
    // then.
    if (metric == SM_CXDRAG || metric == SM_CYDRAG)
        return drag_distance;
    if (metric == SM_CXVSCROLL || metric == SM_CYHSCROLL)
        return theme::ScrollBarWidth;
    if (metric == SM_CYMENU)
        return theme::ControlHeight;
    return OnUserInterface([&] {
        MONITORINFO info;
        if (!Core().backend || !GetMonitorInfoW(MonitorFromWindow(nullptr, MONITOR_DEFAULTTOPRIMARY), info))
            return 0;
        return metric == SM_CXSCREEN ? info.rcMonitor.Width() : info.rcMonitor.Height();
    });
}
