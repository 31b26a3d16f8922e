// Window classes, making and ending windows, what they hold, and their families.
#include "platform/windows/window.h"

#include "platform/controls/controls.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>

namespace {

// Class names match without regard to case. `classes` is keyed by this form alone, so each lookup
// has to use it too.
std::wstring ClassKey(std::wstring_view name)
{
    std::wstring key(name);
    for (wchar_t& letter : key)
        letter = ToLower(letter);
    return key;
}

void LeaveDesktop(Window& window)
{
    if (!window.top)
        return;
    // The backend knows the window only once `created` is set; before that there is nothing for it
    // to destroy.
    if (window.top->created)
        Core().backend->Destroy(window.handle);
    std::erase(Core().tops, &window);
    window.top.reset();
}

// A window has either a parent or a TopLevel and a place in `tops`. The window behind HWND_MESSAGE
// alone has neither.
void EnterDesktop(Window& window)
{
    window.parent = nullptr;
    window.top = std::make_unique<TopLevel>();
    window.top->normal_place = window.place;
    Core().tops.push_back(&window);
}

// Leaves `parent` pointing at the old one, so JoinFamily or the end of the window has to follow
// directly.
void LeaveFamily(Window& window)
{
    if (window.parent)
        std::erase(window.parent->children, &window);
    LeaveDesktop(window);
}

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
    if (width == CW_USEDEFAULT)
        width = info.rcWork.Width() * 3 / 4;
    if (height == CW_USEDEFAULT)
        height = info.rcWork.Height() * 3 / 4;
    // One missing coordinate replaces both. With two top-level windows open the step is 48, so the
    // third begins 88 from the left and top of the work area; after eight steps the row starts
    // again.
    if (x == CW_USEDEFAULT || y == CW_USEDEFAULT) {
        const int step = static_cast<int>(Core().tops.size() % 8) * 24;
        x = info.rcWork.left + 40 + step;
        y = info.rcWork.top + 40 + step;
    }
    return {x, y, x + std::max(width, 0), y + std::max(height, 0)};
}

// Also those that are made meanwhile. One that is ending already, and whose handler ends its parent, goes on aside.
void DestroyChildren(Window& window)
{
    while (!window.children.empty()) {
        Window& child = *window.children.front();
        // Fails for a child that is already ending. Left in the list, that child would be at the
        // front again each time and the loop would never finish.
        if (DestroyWindow(child.handle))
            continue;
        LeaveFamily(child);
        JoinFamily(child, FindWindowOf(HWND_MESSAGE));
    }
}

} // namespace

WindowCore& Core()
{
    static WindowCore core;
    return core;
}

Backend& GetBackend()
{
    return *Core().backend;
}

bool OpenPlatform(bool headless)
{
    WindowCore& core = Core();
    if (core.backend)
        ClosePlatform();
    core.backend = headless ? CreateHeadlessBackend() : CreateGtkBackend();
    if (!core.backend)
        return false;
    core.headless = headless;
    // Remembers who stopped the clock: ClosePlatform starts it again only if it was stopped here,
    // and leaves alone a clock that a test had stopped itself.
    if (headless && !IsClockStopped()) {
        StopClock();
        core.stopped_clock = true;
    }
    OpenMessages();
    OpenInput();

    // The parent of windows that are put aside is an ordinary window that is never shown.
    RegisterClassExW({.lpszClassName = L"Message"});
    // Put together by hand, since CreateWindowExW would send it messages and place it on the
    // desktop. The class is looked up in lower case because that is how ClassKey stored it.
    auto parked = std::make_unique<Window>();
    parked->handle = HWND_MESSAGE;
    parked->kind = core.classes[L"message"].get();
    parked->procedure = DefWindowProcW;
    core.windows[HWND_MESSAGE] = std::move(parked);
    RegisterStandardControls();
    return true;
}

void ClosePlatform()
{
    WindowCore& core = Core();
    if (!core.backend)
        return;
    // The windows end without DestroyWindow, so their procedures get no WM_DESTROY. Native windows
    // go first, while the backend and the list are still whole.
    for (Window* window : core.tops) {
        if (window->top->created)
            core.backend->Destroy(window->handle);
    }
    // What classes keep for their windows may still call here, and finds nothing.
    auto windows = std::move(core.windows);
    // A map that has been moved from isn't bound to be empty, and lookups from the destructors
    // below must find nothing.
    core.windows.clear();
    core.tops.clear();
    core.active = core.focus = core.capture = nullptr;
    windows.clear();
    if (core.stopped_clock)
        StartClock();
    const std::unique_ptr<Backend> backend = CloseMessages(); // ends when nobody calls any more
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
        // The lookup above makes an empty entry for a new name. A name that is taken keeps its
        // class unchanged and gives false.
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

intptr_t SetClassLongPtrW(HWND handle, ClassValue value, intptr_t new_value)
{
    return OnUserInterface([&]() -> intptr_t {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return 0;
        const intptr_t previous = GetClassLongPtrW(handle, value);
        // The class is shared, so cursor, brush, icon and style change for its existing windows
        // too. The procedure doesn't: each window took its own copy when it was made, and only
        // later windows get the new one.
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
        if (kind == core.classes.end())
            return nullptr;
        // A child without a parent waits for one.
        Window* family = FindWindowOf(parent ? parent : style & WS_CHILD ? HWND_MESSAGE : nullptr);
        // No family is right only for a top-level window that asked for none. A parent handle that
        // leads to no window makes the call fail.
        if (!family && (parent || style & WS_CHILD))
            return nullptr;

        auto owned = std::make_unique<Window>();
        Window& window = *owned;
        // Handles are counted up and not taken from addresses, so an old handle finds nothing
        // instead of a newer window that happens to lie in the same memory.
        const HWND handle = reinterpret_cast<HWND>(++core.last_handle);
        window.handle = handle;
        window.kind = kind->second.get();
        window.procedure = window.kind->procedure;
        window.text = text;
        // The window counts as hidden until ShowWindow below, so WM_CREATE and the first size and
        // move are handled before anything is to be seen.
        window.style = style & ~WS_VISIBLE;
        window.extended_style = extended_style;
        window.id = id;
        core.windows[handle] = std::move(owned);
        if (style & WS_CHILD) {
            window.place = {x, y, x + std::max(width, 0), y + std::max(height, 0)};
            JoinFamily(window, family);
        } else {
            window.place = ChoosePlace(x, y, width, height);
            // The owner is a top-level window even when the caller names a child inside it. With
            // HWND_MESSAGE there is no owner, and the window becomes a child of the parked one
            // instead of entering the desktop.
            if (family && family->handle != HWND_MESSAGE)
                window.owner = TopOf(*family).handle;
            JoinFamily(window, family && family->handle == HWND_MESSAGE ? family : nullptr);
        }

        const RECT place = window.place;
        // Carries the place after defaults have been worked out, but the style as it was asked
        // for, WS_VISIBLE included.
        CREATESTRUCTW creation{parameter,     parent,         id,    place.left,    place.top,
                               place.Width(), place.Height(), style, extended_style};
        // From here on any handler may destroy the window, so `window` must not be used again; the
        // code below goes by the handle and looks it up each time. An answer of -1 refuses the
        // creation.
        if (SendMessageW(handle, WM_CREATE, 0, reinterpret_cast<LPARAM>(&creation)) == -1) {
            DestroyWindow(handle);
            return nullptr;
        }
        SendSize(handle);
        SendMove(handle);
        if (style & (WS_VISIBLE | WS_MAXIMIZE | WS_MINIMIZE) && FindWindowOf(handle)) {
            const bool top = FindWindowOf(handle)->top != nullptr;
            // Only a top-level window can start maximized or minimized, and maximized wins if both
            // bits are set. A child with these bits is simply shown.
            if (style & WS_VISIBLE)
                ShowWindow(handle, top && style & WS_MAXIMIZE   ? SW_MAXIMIZE
                                   : top && style & WS_MINIMIZE ? SW_MINIMIZE
                                                                : SW_SHOW);
        }
        // A handler may have ended the window since, and the caller mustn't get a dead handle.
        return FindWindowOf(handle) ? handle : nullptr;
    });
}

bool DestroyWindow(HWND handle)
{
    return OnUserInterface([&] {
        WindowCore& core = Core();
        Window* window = FindWindowOf(handle);
        // A second call for a window that is ending gives false. This is what lets a WM_DESTROY
        // handler destroy its own window or its parent without running the whole sequence twice.
        if (!window || window->ending || handle == HWND_MESSAGE)
            return false;
        window->ending = true;

        // Handles are gathered first, because each DestroyWindow changes `tops`. One that has gone
        // meanwhile, along with another, is merely refused.
        std::vector<HWND> owned;
        for (const Window* other : core.tops) {
            if (other->owner == handle)
                owned.push_back(other->handle);
        }
        for (HWND other : owned)
            DestroyWindow(other);

        // The window hears WM_DESTROY while its children still exist and WM_NCDESTROY after they
        // are gone. The second DestroyChildren takes those made while WM_NCDESTROY was handled.
        // `window` stays valid throughout, since `ending` keeps nested calls from reaching the
        // erase below.
        SendMessageW(handle, WM_DESTROY);
        DestroyChildren(*window);
        SendMessageW(handle, WM_NCDESTROY);
        DestroyChildren(*window);

        // Read before the window is forgotten, as the core may no longer name it as active
        // afterwards.
        const bool was_active = core.active == handle;
        ForgetWindow(handle);
        InputWindowGone(handle);
        // Needs the parent, so it comes before LeaveFamily.
        if (window->style & WS_VISIBLE)
            InvalidateOnParent(*window);
        LeaveFamily(*window);
        // Copied because the erase frees the window, while the owner is still wanted as the
        // candidate for activation.
        const HWND owner = window->owner;
        core.windows.erase(handle);
        if (was_active)
            ActivateNext(owner);
        return true;
    });
}

bool IsWindow(HWND handle)
{
    return OnUserInterface([&] { return FindWindowOf(handle) != nullptr; });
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
        // A program's own values change silently and return here; nothing is sent for them.
        default: window->values[value] = new_value; return previous;
        }
        // Sent after the change, so the handler reads the new style. It may also end the window,
        // which is why nothing below touches `window`.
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

// The caller gets a share in the state, which therefore outlives the window for as long as the
// caller holds it.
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
    // The message carries a pointer to a std::wstring, not a buffer with its length. If nobody
    // answers, the text stays empty.
    SendMessageW(handle, WM_GETTEXT, 0, reinterpret_cast<LPARAM>(&text));
    return text;
}

bool SetWindowTextW(HWND handle, std::wstring_view text)
{
    // The procedure gets a pointer to a whole std::wstring, which a view can't provide. The copy
    // lives until SendMessageW returns.
    const std::wstring copy(text);
    return SendMessageW(handle, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(&copy)) != 0;
}

// ---- Family ----

Window* FindWindowOf(HWND handle)
{
    const auto found = Core().windows.find(handle);
    return found == Core().windows.end() ? nullptr : found->second.get();
}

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
        // A top-level window answers with its owner, which may be null. GetAncestor with GA_PARENT
        // gives the real parent only.
        return window->parent ? window->parent->handle : window->owner;
    });
}

HWND SetParent(HWND handle, HWND parent_handle)
{
    return OnUserInterface([&]() -> HWND {
        Window* window = FindWindowOf(handle);
        Window* parent = FindWindowOf(parent_handle);
        // A window can't go into itself or into one of its own descendants: the chain of parents
        // would become a ring, and TopOf would never come to its end.
        if (!window || handle == HWND_MESSAGE || (parent_handle && !parent) || handle == parent_handle ||
            IsChild(handle, parent_handle))
            return nullptr;
        const HWND previous = GetParent(handle);
        if (window->parent == parent && (parent || window->top))
            return previous;

        // Both are read now, since the steps below take the window out of its family and may
        // change what is active.
        const bool visible = window->style & WS_VISIBLE;
        const bool was_active = Core().active == handle;
        // The old parent has to redraw the place that is left bare, and it can be found only
        // before LeaveFamily.
        if (visible)
            InvalidateOnParent(*window);
        if (parent && !IsShown(*parent))
            LetFocusGo(*window);
        InputWindowGone(handle);
        window = FindWindowOf(handle); // an open list has gone with the mouse
        parent = FindWindowOf(parent_handle);
        if (!window || (parent_handle && !parent))
            return previous;
        LeaveFamily(*window);
        JoinFamily(*window, parent);
        // A child has a parent in place of an owner; a window moved to the desktop keeps the owner
        // it had.
        if (parent)
            window->owner = nullptr;
        if (was_active)
            ActivateNext(nullptr);
        // On the desktop it has a new TopLevel that the backend doesn't know yet, so being visible
        // before isn't enough. It is shown without being activated.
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
        // Looks at direct children only. If several have the same id, the first in the list wins.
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
        // Climbs from owner to owner, going on from a dialog to the window that opened it, and
        // stops at the first without a living owner.
        while (kind == GA_ROOTOWNER && FindWindowOf(top->owner))
            top = FindWindowOf(top->owner);
        return top->handle;
    });
}

bool IsChild(HWND parent, HWND handle)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        // Begins with the parent, so a window isn't its own child. Owners don't count: a dialog is
        // no child of the window that owns it.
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
        // The parked window has no parent and isn't in `tops`, so it has no siblings.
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

void EnumThreadWindows(const std::function<bool(HWND)>& visit)
{
    OnUserInterface([&] {
        // `visit` may make or end windows, which would upset a walk through `tops` itself. Windows
        // ended meanwhile are left out, and new ones aren't visited.
        std::vector<HWND> found;
        for (const Window* window : Core().tops)
            found.push_back(window->handle);
        for (HWND window : found) {
            if (FindWindowOf(window) && !visit(window))
                return;
        }
    });
}

HWND FindEnabledPopup(HWND owner)
{
    const std::vector<Window*>& tops = Core().tops;
    // EnterDesktop adds at the back, so going backwards meets the latest arrival first. Hidden and
    // disabled windows, those that can't be activated and `owner` itself are passed over.
    for (auto window = tops.rbegin(); window != tops.rend(); ++window) {
        const UINT style = (*window)->style;
        if (style & WS_VISIBLE && !(style & WS_DISABLED) && !((*window)->extended_style & WS_EX_NOACTIVATE) &&
            (*window)->handle != owner)
            return (*window)->handle;
    }
    return nullptr;
}
