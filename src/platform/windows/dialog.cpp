#include "platform/windows/dialog.h"

#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/system/text.h"
#include "platform/windows/menu.h"
#include "platform/windows/private/window_core.h"
#include "platform/windows/resource_data.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <optional>
#include <utility>

namespace {

constexpr wchar_t dialog_class[] = L"DIALOG";

struct DialogState {
    int default_button = 0; // as the template or WM_SETDEFID says
    HWND shown_default = nullptr;
};

DialogState* FindState(HWND dialog)
{
    return GetClassNameW(dialog) == dialog_class ? GetWindowStateAs<DialogState>(dialog) : nullptr;
}

// A modal call that hasn't returned yet.
struct Running {
    HWND dialog = nullptr;
    std::unique_ptr<ModalRun> disabled;
    bool ended = false;
    intptr_t result = -1;
};
std::vector<Running*> running_dialogs;

UINT StyleOf(HWND window)
{
    return static_cast<UINT>(GetWindowLongPtrW(window, GWL_STYLE));
}

UINT DialogCode(HWND window, const MSG* message = nullptr)
{
    return static_cast<UINT>(
        SendMessageW(window, WM_GETDLGCODE, message ? message->wParam : 0, reinterpret_cast<LPARAM>(message)));
}

// ---- The items in the order of Tab ----

bool CanTakePart(HWND item)
{
    return (StyleOf(item) & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE;
}

bool HoldsItems(HWND window)
{
    return GetWindowLongPtrW(window, GWL_EXSTYLE) & WS_EX_CONTROLPARENT;
}

void CollectItems(HWND parent, std::vector<HWND>& items)
{
    for (HWND item = GetWindow(parent, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
        if (!CanTakePart(item))
            continue;
        const bool holds_items = HoldsItems(item);
        if (!holds_items || StyleOf(item) & WS_TABSTOP) // a tab control is an item itself
            items.push_back(item);
        if (holds_items)
            CollectItems(item, items);
    }
}

// The items of a group: from one with WS_GROUP to the next.
std::vector<HWND> GroupOf(HWND item)
{
    HWND first = item;
    while (!(StyleOf(first) & WS_GROUP) && GetWindow(first, GW_HWNDPREV))
        first = GetWindow(first, GW_HWNDPREV);
    std::vector<HWND> group = {first};
    for (HWND next = GetWindow(first, GW_HWNDNEXT); next && !(StyleOf(next) & WS_GROUP);
         next = GetWindow(next, GW_HWNDNEXT))
        group.push_back(next);
    return group;
}

bool IsRadioButton(HWND item)
{
    return DialogCode(item) & DLGC_RADIOBUTTON;
}

// Tab stops once at a group of radio buttons: at the chosen one, or at the first when none is.
bool IsTabStop(HWND item, HWND from)
{
    if (!(StyleOf(item) & WS_TABSTOP))
        return false;
    if (!IsRadioButton(item))
        return true;
    std::vector<HWND> radios = GroupOf(item);
    std::erase_if(radios, [](HWND other) { return !CanTakePart(other) || !IsRadioButton(other); });
    if (std::find(radios.begin(), radios.end(), from) != radios.end())
        return item == from;
    const auto chosen = std::find_if(radios.begin(), radios.end(),
                                     [](HWND radio) { return SendMessageW(radio, BM_GETCHECK) == BST_CHECKED; });
    return item == (chosen != radios.end() ? *chosen : radios.front());
}

// ---- Focus and the default button ----

void FocusItem(HWND item)
{
    SetFocus(item);
    if (DialogCode(item) & DLGC_HASSETSEL)
        SendMessageW(item, EM_SETSEL, 0, -1);
}

bool IsPushButton(HWND item)
{
    return item && DialogCode(item) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON);
}

// Enter presses the push button that has the focus, else the dialog's default button, and that one looks so. A panel
// without a default button leaves its buttons as they are.
void ShowDefaultButton(HWND dialog)
{
    DialogState* state = FindState(dialog);
    if (!state || !state->default_button)
        return;
    const HWND focus = GetFocus();
    const HWND button =
        IsChild(dialog, focus) && IsPushButton(focus) ? focus : GetDlgItem(dialog, state->default_button);
    if (button == state->shown_default)
        return;
    const HWND before = std::exchange(state->shown_default, button);
    if (IsPushButton(before))
        SendMessageW(before, BM_SETSTYLE, BS_PUSHBUTTON, true);
    if (IsPushButton(button))
        SendMessageW(button, BM_SETSTYLE, BS_DEFPUSHBUTTON, true);
}

void PressDefaultButton(HWND dialog)
{
    const HWND focus = GetFocus();
    const LRESULT answer = SendMessageW(dialog, WM_GETDEFID);
    const int id = IsPushButton(focus) ? GetDlgCtrlID(focus) : HighWord(answer) ? int(LowWord(answer)) : IDOK;
    const HWND button = IsPushButton(focus) ? focus : GetDlgItem(dialog, id);
    if (button && !IsWindowEnabled(button))
        return;
    SendMessageW(button && IsPushButton(focus) ? GetParent(button) : dialog, WM_COMMAND, MakeLong(id, BN_CLICKED),
                 reinterpret_cast<LPARAM>(button));
}

void Cancel(HWND dialog)
{
    const HWND button = GetDlgItem(dialog, IDCANCEL);
    if (button && !IsWindowEnabled(button)) {
        MessageBeep();
        return;
    }
    SendMessageW(dialog, WM_COMMAND, MakeLong(IDCANCEL, BN_CLICKED), reinterpret_cast<LPARAM>(button));
}

// Where there is nothing but push buttons, Enter presses the marked one.
HWND FindFirstFocus(HWND dialog)
{
    const HWND first = GetNextDlgTabItem(dialog, nullptr, false);
    const DialogState* state = FindState(dialog);
    const HWND marked = state ? GetDlgItem(dialog, state->default_button) : nullptr;
    HWND item = first;
    while (marked && IsPushButton(item)) {
        item = GetNextDlgTabItem(dialog, item, false);
        if (item == first)
            return marked;
    }
    return first;
}

void MoveFocus(HWND dialog, HWND item)
{
    if (item)
        FocusItem(item);
    ShowDefaultButton(dialog);
}

// ---- Access keys of buttons: the letter behind "&" ----

wchar_t AccessKeyOf(HWND item)
{
    if (!(DialogCode(item) & DLGC_BUTTON))
        return 0;
    const std::wstring text = GetWindowTextW(item);
    for (size_t i = 0; i + 1 < text.size(); i++) {
        if (text[i] != L'&')
            continue;
        if (text[++i] != L'&')
            return ToUpper(text[i]);
    }
    return 0;
}

bool UseAccessKey(HWND dialog, wchar_t key)
{
    std::vector<HWND> items;
    CollectItems(dialog, items);
    const auto focus = std::find(items.begin(), items.end(), GetFocus());
    if (focus != items.end()) // with several of the same letter, the next one
        std::rotate(items.begin(), focus + 1, items.end());
    const auto found = std::find_if(items.begin(), items.end(), [&](HWND item) { return AccessKeyOf(item) == key; });
    if (found == items.end())
        return false;
    FocusItem(*found);
    SendMessageW(*found, BM_CLICK);
    return true;
}

// ---- Keys ----

bool MoveInGroup(HWND item, bool backwards)
{
    if (FindState(item)) // the dialog itself has the focus
        return false;
    const HWND next = GetNextDlgGroupItem(item, backwards);
    if (next == item)
        return true;
    FocusItem(next);
    if (IsRadioButton(next))
        SendMessageW(next, BM_CLICK);
    return true;
}

// The tab control that the focus is in, else the first one.
bool TurnTab(HWND dialog)
{
    std::vector<HWND> tabs;
    CollectItems(dialog, tabs);
    std::erase_if(tabs, [](HWND item) { return !EqualsIgnoreCase(GetClassNameW(item), WC_TABCONTROL); });
    if (tabs.empty())
        return false;
    const auto around =
        std::ranges::find_if(tabs, [](HWND tab) { return tab == GetFocus() || IsChild(tab, GetFocus()); });
    SendMessageW(around != tabs.end() ? *around : tabs.front(), WM_KEYDOWN, VK_TAB);
    return true;
}

bool HandleKey(HWND dialog, const MSG& message)
{
    const bool control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
    if (GetKeyState(VK_MENU) < 0) {
        const auto key = static_cast<wchar_t>(message.wParam);
        return !control && ((key >= L'A' && key <= L'Z') || (key >= L'0' && key <= L'9')) && UseAccessKey(dialog, key);
    }
    if (control && message.wParam == VK_TAB && TurnTab(dialog))
        return true;
    if (!control && !running_dialogs.empty() && message.wParam >= 'A' && message.wParam <= 'Z' &&
        IsPushButton(message.hwnd) && UseAccessKey(dialog, static_cast<wchar_t>(message.wParam)))
        return true; // questions are answered with a single letter
    const UINT wanted = DialogCode(message.hwnd, &message);
    // Edit boxes ask for all keys to treat Tab and Enter in their own way. Escape still leaves the dialog.
    const bool escape = message.wParam == VK_ESCAPE && wanted & DLGC_HASSETSEL;
    if (wanted & DLGC_WANTALLKEYS && !escape)
        return false;
    switch (message.wParam) {
    case VK_TAB:
        if (wanted & DLGC_WANTTAB || control)
            return false;
        SendMessageW(dialog, WM_NEXTDLGCTL, shift);
        return true;
    case VK_LEFT:
    case VK_UP: return !(wanted & DLGC_WANTARROWS) && MoveInGroup(message.hwnd, true);
    case VK_RIGHT:
    case VK_DOWN: return !(wanted & DLGC_WANTARROWS) && MoveInGroup(message.hwnd, false);
    case VK_RETURN:
    case VK_EXECUTE:
        if (!(message.lParam & KEY_REPEATED)) // it may be held since the dialog before
            PressDefaultButton(dialog);
        return true;
    case VK_ESCAPE: Cancel(dialog); return true;
    default: return false;
    }
}

// A page that counts as a part of the dialog round it leaves Tab, Enter and Escape to that one.
HWND OutermostDialog(HWND dialog)
{
    while (StyleOf(dialog) & WS_CHILD && StyleOf(dialog) & DS_CONTROL) {
        HWND parent = GetParent(dialog);
        while (parent && !FindState(parent) && HoldsItems(parent)) // a tab control between them
            parent = GetParent(parent);
        if (!FindState(parent))
            break;
        dialog = parent;
    }
    return dialog;
}

// The next box to type in; behind the last one the default button.
HWND FindNextBox(HWND dialog, HWND box)
{
    const DialogState* state = FindState(dialog);
    const HWND confirm = state && state->default_button ? GetDlgItem(dialog, state->default_button) : nullptr;
    const HWND first = GetNextDlgTabItem(dialog, nullptr, false), next = GetNextDlgTabItem(dialog, box, false);
    if (!confirm || !IsWindowEnabled(confirm))
        return next;
    for (HWND item = next; item && item != first && item != box; item = GetNextDlgTabItem(dialog, item, false)) {
        if (DialogCode(item) & DLGC_HASSETSEL)
            return item;
    }
    return confirm;
}

// ---- The window's procedure ----

// For these the dialog procedure's answer is the answer itself; for all others it says whether DWLP_MSGRESULT is.
bool AnswersByItself(UINT message)
{
    switch (message) {
    case WM_INITDIALOG:
    case WM_ENDSESSION:
    case WM_ERASEBKGND:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORSCROLLBAR:
    case WM_DRAWITEM:
    case WM_MEASUREITEM: return true;
    default: return false;
    }
}

bool FillGround(HWND dialog, HDC dc)
{
    const auto brush = reinterpret_cast<HBRUSH>(
        SendMessageW(dialog, WM_CTLCOLORDLG, reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(dialog)));
    if (brush)
        FillRect(dc, GetClientRect(dialog), brush);
    else
        theme::FillArea(dc, GetClientRect(dialog), theme::Ground);
    return true;
}

LRESULT HandleByDefault(HWND dialog, UINT message, WPARAM first, LPARAM second)
{
    DialogState* state = FindState(dialog);
    if (!state)
        return DefWindowProcW(dialog, message, first, second);
    switch (message) {
    case WM_ERASEBKGND: return FillGround(dialog, reinterpret_cast<HDC>(first));
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORBTN: return SendMessageW(dialog, WM_CTLCOLORDLG, first, second); // they stand on its ground
    case WM_GETDEFID: return state->default_button ? MakeLong(state->default_button, 1) : 0;
    case WM_SETDEFID:
        state->default_button = static_cast<int>(first);
        ShowDefaultButton(dialog);
        return true;
    case WM_NEXTDLGCTL:
        dialog = OutermostDialog(dialog);
        MoveFocus(dialog, second               ? reinterpret_cast<HWND>(first)
                          : first == VK_RETURN ? FindNextBox(dialog, GetFocus())
                                               : GetNextDlgTabItem(dialog, GetFocus(), first != 0));
        return 0;
    case WM_CLOSE: PostMessageW(dialog, WM_COMMAND, MakeLong(IDCANCEL, BN_CLICKED)); return 0;
    case WM_SETFOCUS:
        if (const HWND item = GetNextDlgTabItem(dialog, nullptr, false))
            MoveFocus(dialog, item);
        return 0;
    default: break;
    }
    return DefWindowProcW(dialog, message, first, second);
}

LRESULT DialogWindowProc(HWND dialog, UINT message, WPARAM first, LPARAM second)
{
    const auto procedure = reinterpret_cast<DLGPROC>(GetWindowLongPtrW(dialog, DWLP_DLGPROC));
    if (!procedure)
        return HandleByDefault(dialog, message, first, second);
    const intptr_t before = SetWindowLongPtrW(dialog, DWLP_MSGRESULT, 0);
    const LRESULT answer = procedure(dialog, message, first, second);
    const intptr_t result = SetWindowLongPtrW(dialog, DWLP_MSGRESULT, before);
    if (!answer)
        return HandleByDefault(dialog, message, first, second);
    return AnswersByItself(message) ? answer : result;
}

// ---- Making a dialog ----

void RegisterDialogClass()
{
    WNDCLASSEXW dialog;
    dialog.lpszClassName = dialog_class;
    dialog.lpfnWndProc = DialogWindowProc;
    dialog.style = CS_DBLCLKS;
    dialog.hCursor = LoadSystemCursor(IDC_ARROW);
    RegisterClassExW(dialog); // false after the first time
}

RECT AreaInPixels(const DialogTemplate& dialog, int x, int y, int width, int height)
{
    RECT area{x, y, x + width, y + height};
    if (!dialog.in_pixels)
        MapDialogRect(area);
    return area;
}

// The middle of the owner, or of the screen; never past the screen's edge.
POINT CentralPlace(HWND owner, SIZE size)
{
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(owner, MONITOR_DEFAULTTOPRIMARY), monitor);
    const RECT over = owner && IsWindowVisible(owner) && !IsIconic(owner) ? GetWindowRect(owner) : monitor.rcWork;
    const auto within = [](int at, int length, int from, int to) { return std::max(from, std::min(at, to - length)); };
    return {within((over.left + over.right - size.cx) / 2, size.cx, monitor.rcWork.left, monitor.rcWork.right),
            within((over.top + over.bottom - size.cy) / 2, size.cy, monitor.rcWork.top, monitor.rcWork.bottom)};
}

// `area` is what the client area shall be: the window is larger where its style gives it an edge.
void PlaceDialog(HWND window, const DialogTemplate& dialog, HWND parent, const RECT& area)
{
    const RECT outside = GetWindowRect(window), inside = GetClientRect(window);
    const SIZE size{area.Width() + outside.Width() - inside.Width(),
                    area.Height() + outside.Height() - inside.Height()};
    POINT place{area.left, area.top};
    if (!(dialog.style & WS_CHILD)) {
        if (dialog.style & DS_CENTER)
            place = CentralPlace(parent, size);
        else if (parent)
            place = ClientToScreen(parent, place);
    }
    SetWindowPos(window, nullptr, place.x, place.y, size.cx, size.cy, SWP_NOZORDER | SWP_NOACTIVATE);
    const SIZE enough = dialog.extended_style & WS_EX_TOOLWINDOW ? SIZE{160, 100} : SIZE{800, 520};
    SetSmallestSize(window, {std::min(size.cx, enough.cx), std::min(size.cy, enough.cy)});
}

bool CreateItems(HWND window, const DialogTemplate& dialog, DialogState& state)
{
    for (const DialogItem& item : dialog.items) {
        const RECT area = AreaInPixels(dialog, item.x, item.y, item.width, item.height);
        const HWND made = CreateWindowExW(item.extended_style, item.window_class, item.text, item.style | WS_CHILD,
                                          area.left, area.top, area.Width(), area.Height(), window, item.id);
        if (!made) {
            std::fprintf(stderr, "Item %d of the dialog \"%s\" can't be made: is its class %s registered?\n", item.id,
                         ToUtf8(dialog.title).c_str(), ToUtf8(item.window_class).c_str());
            return false;
        }
        if (DialogCode(made) & DLGC_DEFPUSHBUTTON) {
            state.default_button = item.id;
            state.shown_default = made;
        }
    }
    return true;
}

// The dialog, still hidden; null when an item can't be made. `known` gets the window before its procedure is asked:
// it may end the dialog at once.
HWND CreateHiddenDialog(const DialogTemplate& dialog, HWND parent, DLGPROC procedure, LPARAM parameter,
                        HWND* known = nullptr)
{
    RegisterDialogClass();
    const bool child = dialog.style & WS_CHILD;
    const HWND family = child ? parent : GetAncestor(parent, GA_ROOT);
    const HWND window = CreateWindowExW(dialog.extended_style, dialog_class, dialog.title, dialog.style & ~WS_VISIBLE,
                                        0, 0, 10, 10, family);
    if (!window)
        return nullptr;
    const auto state = std::make_shared<DialogState>();
    SetWindowState(window, state);
    PlaceDialog(window, dialog, family, AreaInPixels(dialog, dialog.x, dialog.y, dialog.width, dialog.height));
    if (!CreateItems(window, dialog, *state)) {
        DestroyWindow(window);
        return nullptr;
    }
    if (known)
        *known = window;
    SetWindowLongPtrW(window, DWLP_DLGPROC, reinterpret_cast<intptr_t>(procedure));

    // A hidden window remembers the focus for later. The procedure may choose another item.
    const HWND first = FindFirstFocus(window);
    if (!child && first)
        FocusItem(first);
    SendMessageW(window, WM_INITDIALOG, reinterpret_cast<WPARAM>(first), parameter);
    const Window* made = FindWindowOf(window);
    if (made && made->top && DialogCode(made->top->last_focus) & DLGC_HASSETSEL)
        SendMessageW(made->top->last_focus, EM_SETSEL, 0, -1); // what is typed replaces it
    return made ? window : nullptr;
}

void HandleModalMessage(HWND dialog, MSG& message)
{
    if (IsDialogMessageW(dialog, message))
        return;
    TranslateMessage(message);
    DispatchMessageW(message);
}

std::optional<DialogTemplate> LoadTemplate(HINSTANCE module, DialogId id)
{
    return DecodeDialog(FindResourceData(module, L"DIALOG", id));
}

} // namespace

// ---- Templates ----

SIZE GetDialogBaseUnits()
{
    return {6, 13}; // Liberation Sans, 8 points
}

void MapDialogRect(RECT& area)
{
    const SIZE units = GetDialogBaseUnits();
    const auto map = [](int value, int unit, int parts) {
        return static_cast<int>(std::floor(double(value) * unit / parts + 0.5));
    };
    area = {map(area.left, units.cx, 4), map(area.top, units.cy, 8), map(area.right, units.cx, 4),
            map(area.bottom, units.cy, 8)};
}

// ---- Dialogs ----

intptr_t DialogBoxIndirectParamW(const DialogTemplate& dialog, HWND parent, DLGPROC procedure, LPARAM parameter,
                                 const std::vector<HWND>& others)
{
    return OnUserInterface([&] {
        std::vector<HWND> disabled = others;
        disabled.push_back(GetAncestor(parent, GA_ROOT));
        Running run;
        run.disabled = std::make_unique<ModalRun>(disabled);
        const HWND focus = GetFocus();
        running_dialogs.push_back(&run);
        if (CreateHiddenDialog(dialog, parent, procedure, parameter, &run.dialog) && !run.ended) {
            run.result = 0;
            ShowWindow(run.dialog, SW_SHOW);
            RunLoop([&] { return run.ended || !IsWindow(run.dialog); },
                    [&](MSG& message) { HandleModalMessage(run.dialog, message); });
        }
        std::erase(running_dialogs, &run);
        run.disabled.reset(); // before the window goes: the owner is the next to be active
        DestroyWindow(run.dialog);
        if (IsWindowVisible(focus) && TakesInput(focus))
            SetFocus(focus);
        return run.result;
    });
}

intptr_t DialogBoxParamW(HINSTANCE module, DialogId id, HWND parent, DLGPROC procedure, LPARAM parameter,
                         const std::vector<HWND>& others)
{
    const auto dialog = LoadTemplate(module, id);
    return dialog ? DialogBoxIndirectParamW(*dialog, parent, procedure, parameter, others) : -1;
}

bool EndDialog(HWND dialog, intptr_t result)
{
    return OnUserInterface([&] {
        const auto found = std::find_if(running_dialogs.begin(), running_dialogs.end(),
                                        [&](const Running* run) { return run->dialog == dialog && !run->ended; });
        if (found == running_dialogs.end())
            return false;
        (*found)->ended = true;
        (*found)->result = result;
        if (*found == running_dialogs.back()) // else the others go on waiting for the one above
            (*found)->disabled.reset();
        ShowWindow(dialog, SW_HIDE);
        return true;
    });
}

HWND CreateDialogIndirectParamW(const DialogTemplate& dialog, HWND parent, DLGPROC procedure, LPARAM parameter)
{
    return OnUserInterface([&] {
        const HWND window = CreateHiddenDialog(dialog, parent, procedure, parameter);
        if (window && dialog.style & WS_VISIBLE)
            ShowWindow(window, SW_SHOW);
        return window;
    });
}

HWND CreateDialogParamW(HINSTANCE module, DialogId id, HWND parent, DLGPROC procedure, LPARAM parameter)
{
    const auto dialog = LoadTemplate(module, id);
    return dialog ? CreateDialogIndirectParamW(*dialog, parent, procedure, parameter) : nullptr;
}

bool IsDialogMessageW(HWND dialog, const MSG& message)
{
    if (!FindState(dialog) || (message.hwnd != dialog && !IsChild(dialog, message.hwnd)))
        return false;
    const HWND outermost = OutermostDialog(dialog);
    if (message.message != WM_KEYDOWN || !HandleKey(outermost, message)) {
        TranslateMessage(message);
        DispatchMessageW(message);
    }
    ShowDefaultButton(outermost);
    return true;
}

HWND GetNextDlgTabItem(HWND dialog, HWND item, bool backwards)
{
    std::vector<HWND> items;
    CollectItems(dialog, items);
    if (backwards)
        std::reverse(items.begin(), items.end());
    // From inside an item (the edit box of a combo box) as from the item itself.
    auto from = std::find(items.begin(), items.end(), item);
    if (from == items.end())
        from = std::find_if(items.begin(), items.end(), [&](HWND other) { return IsChild(other, item); });
    if (from != items.end())
        std::rotate(items.begin(), from + 1, items.end());
    const auto next = std::find_if(items.begin(), items.end(), [&](HWND other) { return IsTabStop(other, item); });
    return next != items.end() ? *next : nullptr;
}

HWND GetNextDlgGroupItem(HWND item, bool backwards)
{
    std::vector<HWND> group = GroupOf(item);
    std::erase_if(
        group, [&](HWND other) { return other != item && (!CanTakePart(other) || DialogCode(other) & DLGC_STATIC); });
    if (backwards)
        std::reverse(group.begin(), group.end());
    const auto here = std::find(group.begin(), group.end(), item);
    return here + 1 != group.end() ? here[1] : group.front();
}

// ---- Modal runs ----

ModalRun::ModalRun(const std::vector<HWND>& windows)
{
    NoteDialogStart();
    ReleaseCapture(); // ends a drag, a menu or an open list
    for (HWND window : windows) {
        if (IsWindow(window) && !EnableWindow(window, false))
            disabled_.push_back(window);
    }
}

ModalRun::~ModalRun()
{
    for (HWND window : disabled_)
        EnableWindow(window, true);
    NoteDialogEnd();
}

std::vector<HWND> GetTopLevelWindows(HWND owner)
{
    std::vector<HWND> windows;
    EnumThreadWindows([&](HWND window) {
        if (!owner || GetWindow(window, GW_OWNER) == owner)
            windows.push_back(window);
        return true;
    });
    return windows;
}
