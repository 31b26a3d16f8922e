/*
 * Shows a window's menu as a child window along its top and starts the tracking of open menus on a
 * click or a menu key. SetMenu creates the bar and attaches a Bar as its state; the menu's content
 * points back to the window. Item places are not stored: PlaceItems works them out anew for
 * painting, hit tests, the bar's height and the tracker. FitMenuBar must therefore run again when
 * the texts or the window's width change, or height and frame no longer match the rows.
 */
#include "platform/drawing/theme.h"
#include "platform/windows/private/menu_core.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr wchar_t bar_class[] = L"MENUBAR";
constexpr int row_height = 26, text_room = 20, edge = 4;

struct Bar {
    HMENU menu = nullptr;
    int hot = -1, open = -1;
};

// The class name is compared first, so the state of any other window is not taken for a Bar.
Bar* FindBar(HWND window)
{
    return GetClassNameW(window) == bar_class ? GetWindowStateAs<Bar>(window) : nullptr;
}

HWND FindBarOf(HWND window)
{
    HWND child = GetWindow(window, GW_CHILD);
    while (child && !FindBar(child))
        child = GetWindow(child, GW_HWNDNEXT);
    return child;
}

// In a narrow window the items go on in further rows.
std::vector<RECT> PlaceItems(HWND window, const MenuContent& menu)
{
    // The width comes from the parent, not from the bar: SetMenu creates the bar with width 0, and
    // FitMenuBar calls this before it sets the size.
    const int right = GetWindowRect(GetParent(window)).Width() - edge;
    const HDC dc = GetDC(window);
    SelectObject(dc, GetDefaultFont());
    std::vector<RECT> places;
    int x = edge, y = 0;
    for (const MenuItem& item : menu.items) {
        const int width = item.text.empty() ? 0 : GetTextExtentPoint32W(dc, item.text).cx + text_room;
        // With right = 196, items 90, 80 and 60 wide lie at 4..94 and 94..174; the third would end
        // at 234 and moves to 4..64 in the next row. The test x > edge keeps an item wider than
        // the window from leaving an empty row before it.
        if (x + width > right && x > edge) {
            x = edge;
            y += row_height;
        }
        places.push_back({x, y, x + width, y + row_height});
        x += width;
    }
    ReleaseDC(window, dc);
    return places;
}

void Paint(HWND window, const Bar& bar)
{
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, paint);
    theme::FillArea(dc, GetClientRect(window), theme::Menu);
    if (const MenuContent* menu = FindMenu(bar.menu)) {
        const std::vector<RECT> places = PlaceItems(window, *menu);
        const std::vector<size_t> keys = AssignAccessKeys(*menu);
        SelectObject(dc, GetDefaultFont());
        SetBkMode(dc, TRANSPARENT);
        for (size_t i = 0; i < places.size(); i++) {
            const int index = static_cast<int>(i);
            const RECT mark{places[i].left, places[i].top + 3, places[i].right, places[i].bottom - 3};
            if (index == bar.open || index == bar.hot)
                theme::FillRounded(dc, mark, index == bar.open ? theme::Accent : theme::Face);
            SetTextColor(dc, menu->items[i].IsEnabled() ? theme::Text : theme::DisabledText);
            DrawTextW(dc, MarkAccessKey(menu->items[i].text, keys[i]), places[i],
                      DT_SINGLELINE | DT_CENTER | DT_VCENTER);
        }
    }
    EndPaint(window, paint);
}

// Disabled items count as no item, so they neither light up nor open.
int ItemAt(HWND window, const Bar& bar, POINT point)
{
    const MenuContent* menu = FindMenu(bar.menu);
    if (!menu)
        return -1;
    const std::vector<RECT> places = PlaceItems(window, *menu);
    const auto found =
        std::find_if(places.begin(), places.end(), [&](const RECT& area) { return area.Contains(point); });
    return found != places.end() && menu->items[static_cast<size_t>(found - places.begin())].IsEnabled()
               ? static_cast<int>(found - places.begin())
               : -1;
}

void SetHot(HWND window, Bar& bar, int item)
{
    if (std::exchange(bar.hot, item) != item)
        InvalidateRect(window);
}

LRESULT BarProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    Bar* bar = FindBar(window);
    if (!bar)
        return DefWindowProcW(window, message, first, second);
    const POINT point{SignedLowWord(second), SignedHighWord(second)};
    switch (message) {
    case WM_PAINT: Paint(window, *bar); return 0;
    case WM_ERASEBKGND: return 1;
    case WM_MOUSEMOVE:
        SetHot(window, *bar, ItemAt(window, *bar, point));
        TrackMouseEvent(window);
        return 0;
    case WM_MOUSELEAVE: SetHot(window, *bar, -1); return 0;
    case WM_LBUTTONDOWN:
        if (const int item = ItemAt(window, *bar, point); item >= 0)
            TrackMenuBar(GetParent(window), window, bar->menu, item, BarStart::OpenedByMouse);
        return 0;
    case WM_RBUTTONUP: return 0;
    // The bar owns its menu. SetMenu clears the field before it destroys a bar, which is how a
    // replaced menu survives.
    case WM_NCDESTROY: DestroyMenu(bar->menu); break;
    default: break;
    }
    return DefWindowProcW(window, message, first, second);
}

} // namespace

HMENU GetMenu(HWND window)
{
    const Bar* bar = FindBar(FindBarOf(window));
    return bar ? bar->menu : nullptr;
}

bool SetMenu(HWND window, HMENU menu)
{
    if (!IsWindow(window) || (menu && !FindMenu(menu)))
        return false;
    if (const HWND old = FindBarOf(window)) {
        // This must come before the old bar's menu is cleared: GetMenu reads that field, and the
        // content would keep a handle to a destroyed window.
        if (MenuContent* content = FindMenu(GetMenu(window)))
            content->bar = nullptr;
        FindBar(old)->menu = nullptr; // the previous menu lives on
        DestroyWindow(old);
    }
    if (!menu) {
        SetFrame(window, {});
        return true;
    }
    WNDCLASSEXW settings;
    settings.lpszClassName = bar_class;
    settings.lpfnWndProc = BarProc;
    RegisterClassExW(settings); // false after the first time
    const HWND bar =
        CreateWindowExW(WS_EX_FRAMEPART, bar_class, L"", WS_CHILD | WS_VISIBLE, 0, 0, 0, row_height, window);
    // Messages sent during the creation find no Bar yet and get the default handling.
    SetWindowState(bar, std::make_shared<Bar>(Bar{menu}));
    FindMenu(menu)->bar = bar;
    FitMenuBar(window);
    return true;
}

void FitMenuBar(HWND window)
{
    const HWND bar = FindBarOf(window);
    const MenuContent* menu = FindMenu(GetMenu(window));
    if (!menu)
        return;
    const std::vector<RECT> places = PlaceItems(bar, *menu);
    // The last item lies in the lowest row, so its bottom is the whole height: 52 for two rows.
    const int height = places.empty() ? row_height : places.back().bottom;
    SetWindowPos(bar, nullptr, 0, 0, GetWindowRect(window).Width(), height, SWP_NOZORDER | SWP_NOACTIVATE);
    InvalidateRect(bar);
    SetFrame(window, {0, height, 0, 0});
}

bool UseMenuKey(HWND window, UINT key)
{
    const HWND top = GetAncestor(window, GA_ROOT), bar = FindBarOf(top);
    const MenuContent* menu = FindMenu(GetMenu(top));
    if (!menu || !IsWindowEnabled(top))
        return false;
    const bool alt = GetKeyState(VK_MENU) < 0, control = GetKeyState(VK_CONTROL) < 0;
    // VK_F1 + 9 is F10. It marks the first name without opening its menu.
    if (key == VK_F1 + 9 && !alt && !control) {
        TrackMenuBar(top, bar, GetMenu(top), 0, BarStart::Marked);
        return true;
    }
    // Control rules out access keys because AltGr arrives as Control with Alt and types
    // characters.
    const int item = alt && !control ? FindItemByAccessKey(*menu, static_cast<wchar_t>(key)) : -1;
    if (item < 0)
        return false;
    TrackMenuBar(top, bar, GetMenu(top), item, BarStart::OpenedByKey);
    return true;
}

MenuBarPlaces GetBarPlaces(HWND window)
{
    MenuBarPlaces places{window, {}};
    const Bar* bar = FindBar(window);
    if (const MenuContent* menu = bar ? FindMenu(bar->menu) : nullptr) {
        for (const RECT& area : PlaceItems(window, *menu))
            places.items.push_back(ClientToScreen(window, area));
    }
    return places;
}

void HighlightBarItem(HWND window, int index)
{
    Bar* bar = FindBar(window);
    if (!bar)
        return;
    bar->open = index;
    // During tracking the mouse messages no longer reach BarProc's hover code, so an old hover
    // mark would stay.
    bar->hot = -1;
    InvalidateRect(window);
}
