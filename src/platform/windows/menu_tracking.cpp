// Pop-up menus while they are open: one window for each level, and a loop of their own that takes mouse and keys.
#include "platform/controls/controls.h"
#include "platform/controls/private/control.h"
#include "platform/drawing/theme.h"
#include "platform/windows/private/menu_core.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr wchar_t popup_class[] = L"MENU";
constexpr int row_height = 24, separator_height = 9, edge = 5;
constexpr int mark_width = 26, shortcut_gap = 28, arrow_width = 20;
constexpr int scroll_zone = 16; // at both ends of a menu that is longer than the screen
constexpr UINT open_delay = 200, scroll_interval = 40;
enum TimerId : uintptr_t { open_timer = 1, scroll_timer = 2 };

// One open pop-up. The rows have the same indexes as the menu's items at the time of Measure; the
// owner may change the menu later, so code that uses both checks both sizes.
struct Level {
    HMENU menu = nullptr;
    HWND window = nullptr;
    int selected = -1;
    std::vector<RECT> rows; // before scrolling
    int length = 0;         // of all rows
    int scrolled = 0;
    TypedSearch search;

    // Leaves out the scroll zones on purpose: View needs IsLong to know whether there are zones,
    // so IsLong cannot ask View. In a window 300 high this is 290: 12 rows (288) fit, 13 rows
    // (312) make it long, and View then runs from 21 to 279.
    int ViewHeight() const { return GetClientRect(window).bottom - 2 * edge; }
    bool IsLong() const { return length > ViewHeight(); }
    RECT View() const
    {
        const RECT all = GetClientRect(window);
        const int inset = edge + (IsLong() ? scroll_zone : 0);
        return {edge, inset, all.right - edge, all.bottom - inset};
    }
    // From the unscrolled rows to client coordinates. With View().top = 21 and scrolled = 24, the
    // row that starts at 24 lands at 21, the first visible place. The index must be a valid row;
    // it is not checked here.
    RECT RowPlace(int index) const
    {
        RECT row = rows[static_cast<size_t>(index)];
        const int by = View().top - scrolled;
        return {row.left, row.top + by, row.right, row.bottom + by};
    }
};

// A list of fonts or mats has more items than there are letters.
bool IsSearched(const Level& level)
{
    constexpr size_t most_with_access_keys = 40;
    const MenuContent* menu = FindMenu(level.menu);
    return level.rows.size() > most_with_access_keys || (menu && menu->is_searched);
}

// One session of open menus, living on the stack of TrackPopupMenu or TrackMenuBar. levels_ is a
// stack whose last entry takes the keys; it is empty while only a name on the bar is marked. The
// handlers don't leave the loop themselves: they set done_ and result_, and Run sees that after
// the message. bar_ and bar_menu_ are null for a menu without a bar.
class Tracker {
public:
    Tracker(HWND owner, HWND bar, HMENU bar_menu) : owner_(owner), bar_(bar), bar_menu_(bar_menu) {}
    ~Tracker() { CloseFrom(0); }

    bool Open(HMENU menu, const RECT& beside, UINT flags, bool below);
    void SelectOnBar(int index, bool open);
    void OpenByKey(int index); // on its first item
    int Run();

    // What the windows pass on
    bool Owns(HWND window) { return FindLevel(window) != nullptr; }
    void Paint(HWND window);
    void OnTimer(HWND window, uintptr_t id);
    void Cancel();

private:
    void Handle(MSG&);
    bool HandleMouse(const MSG&);
    void HandleKey(UINT key);
    void HandleLetter(wchar_t letter);
    void Search(Level&, const MenuContent&, wchar_t letter);
    void TurnPage(Level&, int direction);
    void OnMove(POINT point);
    void OnRelease(POINT point);

    Level* LevelAt(POINT point);
    Level* FindLevel(HWND window);
    int RowAt(const Level&, POINT point) const;
    int BarItemAt(POINT point) const;
    const MenuItem* SelectedItem(const Level&) const;

    void Measure(Level&);
    void MeasureOwnerDrawn(const MenuItem&, SIZE& size);
    void Select(Level&, int index);
    void Step(Level&, int by);
    void StepOnBar(int by);
    void OpenSelected(bool by_key);
    void Choose(const MenuItem&);
    void Scroll(Level&, int by);
    void CloseFrom(size_t level);

    HWND owner_, bar_;
    HMENU bar_menu_;
    int bar_item_ = -1;
    // Held by pointer, so a Level keeps its address when opening a sub-menu makes the vector grow.
    std::vector<std::unique_ptr<Level>> levels_;
    // In screen coordinates, like all points passed to the mouse methods.
    POINT last_point_;
    bool moved_ = false;   // the mouse, since the menu opened: the release of the press that opened it chooses nothing
    bool by_keys_ = false; // then access keys are underlined
    bool done_ = false;
    int result_ = 0;
};
// Set only while a session runs. It leads PopupProc to the session and keeps a second one from
// starting inside the first.
Tracker* tracker = nullptr;

LRESULT PopupProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    // A window belongs to the session only while it is in levels_. Open adds it after its creation
    // and CloseFrom removes it before its destruction, so messages from either phase go to the
    // default handling.
    if (tracker && tracker->Owns(window)) {
        switch (message) {
        case WM_PAINT: tracker->Paint(window); return 0;
        case WM_ERASEBKGND: return 1;
        case WM_TIMER: tracker->OnTimer(window, first); return 0;
        case WM_CAPTURECHANGED: tracker->Cancel(); return 0;
        default: break;
        }
    }
    return DefWindowProcW(window, message, first, second);
}

HWND CreatePopupWindow(HWND owner)
{
    WNDCLASSEXW settings;
    settings.lpszClassName = popup_class;
    settings.lpfnWndProc = PopupProc;
    settings.hCursor = LoadSystemCursor(IDC_ARROW);
    RegisterClassExW(settings); // false after the first time
    // Without activation the owner's window stays the active one while its menu is open.
    return CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, popup_class, L"", WS_POPUP, 0, 0, 10, 10, owner);
}

// ---- Sizes ----

void Tracker::MeasureOwnerDrawn(const MenuItem& item, SIZE& size)
{
    MEASUREITEMSTRUCT measure;
    measure.CtlType = ODT_MENU;
    measure.itemID = item.id;
    measure.itemData = item.data;
    SendMessageW(owner_, WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&measure));
    // An owner that gives no height keeps the size measured from the text. An answer of 100 by 40
    // becomes 126 by 40, with the column for the tick.
    if (measure.itemHeight > 0)
        size = {static_cast<int>(measure.itemWidth) + mark_width, static_cast<int>(measure.itemHeight)};
}

// Takes two passes, because all rows share one width that is known only after the last item. A
// widest text of 120 gives 146 with the tick column; a shortcut of 50 adds 78 with its gap and the
// arrow 20, so each row is 244 wide.
void Tracker::Measure(Level& level)
{
    const MenuContent* menu = FindMenu(level.menu);
    level.rows.clear();
    if (!menu)
        return;
    const HDC dc = GetDC(level.window);
    SelectObject(dc, GetDefaultFont());
    int widest = 80, shortcut = 0, y = 0;
    std::vector<int> heights;
    for (const MenuItem& item : menu->items) {
        SIZE size{mark_width + GetTextExtentPoint32W(dc, item.text).cx, row_height};
        if (item.IsSeparator())
            size = {0, separator_height};
        else if (item.IsOwnerDrawn())
            MeasureOwnerDrawn(item, size);
        else if (!item.shortcut.empty())
            shortcut = std::max(shortcut, GetTextExtentPoint32W(dc, item.shortcut).cx + shortcut_gap);
        widest = std::max(widest, size.cx);
        heights.push_back(size.cy);
    }
    ReleaseDC(level.window, dc);
    const int width = widest + shortcut + arrow_width;
    for (int height : heights) {
        level.rows.push_back({edge, y, edge + width, y + height});
        y += height;
    }
    level.length = y;
}

// `below`: under a bar's item; else beside an item of the menu before, or at a point.
bool Tracker::Open(HMENU menu, const RECT& beside, UINT flags, bool below)
{
    // The owner may fill or change the menu in answer to this, so the content is looked up, tested
    // and measured only afterwards. The second value is the depth: 0 for the first menu.
    SendMessageW(owner_, WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu), static_cast<LPARAM>(levels_.size()));
    const MenuContent* content = FindMenu(menu);
    // The width below is read from the first row, so there must be one.
    if (!content || content->items.empty())
        return false;
    auto level = std::make_unique<Level>();
    level->menu = menu;
    level->window = CreatePopupWindow(owner_);
    Measure(*level);

    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromPoint({beside.left, beside.top}, MONITOR_DEFAULTTONEAREST), monitor);
    const RECT& room = monitor.rcWork;
    const int width = level->rows.front().Width() + 2 * edge;
    // The bar stays free: the mouse is there, and would choose something when its button is let go.
    const int longest = below ? std::max(room.bottom - beside.bottom, beside.top - room.top) : room.Height();
    const int height = std::min(level->length + 2 * edge, longest);
    // TrackPopupMenu passes a point as a rectangle without area. Beside a real row the window
    // starts one edge higher, so that the first row of the sub-menu is level with the row it
    // belongs to.
    const bool at_point = beside.IsEmpty();
    int x = below ? beside.left : beside.right, y = below ? beside.bottom : beside.top - (at_point ? 0 : edge);
    if (flags & TPM_RIGHTALIGN)
        x -= width;
    if (flags & TPM_CENTERALIGN)
        x -= width / 2;
    if (flags & TPM_BOTTOMALIGN)
        y -= height;
    // A sub-menu without room on the right goes to the left side of its row; the others are only
    // pushed back to the screen's edge.
    if (x + width > room.right)
        x = below || at_point ? room.right - width : beside.left - width;
    // Under a bar the menu flips above the name if it fits there whole. Otherwise it is moved up
    // until it ends at the bottom of the work area.
    if (y + height > room.bottom)
        y = below && beside.top - height >= room.top ? beside.top - height : room.bottom - height;
    SetWindowPos(level->window, nullptr, std::max(x, room.left), std::max(y, room.top), width, height,
                 SWP_NOZORDER | SWP_NOACTIVATE);
    const HWND window = level->window;
    // The level must be in the list before the window is shown, or PopupProc would not pass its
    // painting on.
    levels_.push_back(std::move(level));
    ShowWindow(window, SW_SHOWNOACTIVATE);
    // Only the first window captures the mouse, so sub-menus can close without the capture being
    // lost.
    if (levels_.size() == 1)
        SetCapture(window);
    return true;
}

void Tracker::CloseFrom(size_t first)
{
    while (levels_.size() > first) {
        const std::unique_ptr<Level> level = std::move(levels_.back());
        // Removed from the list before the window goes: a WM_CAPTURECHANGED during the destruction
        // would otherwise reach Cancel and end the session, even when SelectOnBar only moves to
        // another name.
        levels_.pop_back();
        DestroyWindow(level->window);
    }
}

// ---- What lies where ----

Level* Tracker::FindLevel(HWND window)
{
    for (const auto& level : levels_) {
        if (level->window == window)
            return level.get();
    }
    return nullptr;
}

Level* Tracker::LevelAt(POINT point)
{
    // From the last opened backwards, since a sub-menu may cover part of the menu before it.
    for (size_t i = levels_.size(); i-- > 0;) {
        if (GetWindowRect(levels_[i]->window).Contains(point))
            return levels_[i].get();
    }
    return nullptr;
}

int Tracker::RowAt(const Level& level, POINT point) const
{
    const POINT inside = ScreenToClient(level.window, point);
    const MenuContent* menu = FindMenu(level.menu);
    // Rows scrolled out of view still have places, which may lie under the scroll zones; a point
    // there must not hit them.
    if (!menu || !level.View().Contains(inside))
        return -1;
    for (size_t i = 0; i < std::min(level.rows.size(), menu->items.size()); i++) {
        if (level.RowPlace(static_cast<int>(i)).Contains(inside))
            return menu->items[i].IsSeparator() ? -1 : static_cast<int>(i);
    }
    return -1;
}

int Tracker::BarItemAt(POINT point) const
{
    const std::vector<RECT> places = GetBarPlaces(bar_).items;
    for (size_t i = 0; i < places.size(); i++) {
        if (places[i].Contains(point))
            return static_cast<int>(i);
    }
    return -1;
}

const MenuItem* Tracker::SelectedItem(const Level& level) const
{
    const MenuContent* menu = FindMenu(level.menu);
    const auto index = static_cast<size_t>(level.selected);
    return menu && level.selected >= 0 && index < menu->items.size() ? &menu->items[index] : nullptr;
}

// ---- Selecting ----

void Tracker::Select(Level& level, int index)
{
    if (level.selected == index)
        return;
    level.selected = index;
    // A waiting open_timer was meant for the row selected before. OnMove starts it again after
    // this call.
    KillTimer(level.window, open_timer);
    InvalidateRect(level.window);
    if (index < 0)
        return;
    // Scrolls just far enough to show the whole row: with a view of 21..279, a row at 285..309
    // needs 30.
    const RECT row = level.RowPlace(index), view = level.View();
    if (row.top < view.top)
        Scroll(level, row.top - view.top);
    else if (row.bottom > view.bottom)
        Scroll(level, row.bottom - view.bottom);
}

void Tracker::Step(Level& level, int by)
{
    const MenuContent* menu = FindMenu(level.menu);
    const int count = menu ? static_cast<int>(menu->items.size()) : 0;
    // Lets the first step from no selection land on an end. With 5 items, down gives (-1 + 1 + 5)
    // % 5 = 0 and up gives (0 - 1 + 5) % 5 = 4. Separators are skipped, but disabled items can be
    // selected.
    int index = level.selected < 0 && by < 0 ? 0 : level.selected;
    for (int tries = 0; tries < count; tries++) {
        index = (index + by + count) % count;
        if (!menu->items[static_cast<size_t>(index)].IsSeparator())
            return Select(level, index);
    }
}

void Tracker::Scroll(Level& level, int by)
{
    // With 312 of rows in a view of 258 the limit is 54, so a step of 24 from 48 ends at 54. A
    // menu that fits has the limit 0 and does not move.
    const int longest = std::max(0, level.length - level.View().Height());
    const int scrolled = std::clamp(level.scrolled + by, 0, longest);
    if (std::exchange(level.scrolled, scrolled) != scrolled)
        InvalidateRect(level.window);
}

void Tracker::SelectOnBar(int index, bool open)
{
    const std::vector<RECT> places = GetBarPlaces(bar_).items;
    const MenuContent* menu = FindMenu(bar_menu_);
    const auto place = static_cast<size_t>(index);
    // An index of -1 becomes a huge number and fails the comparison with the size. On a disabled
    // name the call changes nothing, so a menu that is already open stays.
    if (!menu || place >= places.size() || !menu->items[place].IsEnabled())
        return;
    CloseFrom(0);
    bar_item_ = index;
    HighlightBarItem(bar_, index);
    if (open)
        Open(GetSubMenu(bar_menu_, index), places[place], 0, true);
    // When no menu has opened, the bar itself must hold the mouse, since Run ends a session that
    // has neither a level nor this capture.
    if (levels_.empty())
        SetCapture(bar_);
}

void Tracker::OpenByKey(int index)
{
    by_keys_ = true;
    SelectOnBar(index, true);
    if (!levels_.empty())
        Step(*levels_.back(), 1);
}

// Keeps the present mode: if only a name was marked, the next one is marked; if a menu was open,
// the next one opens. Without a bar the count is 0 and nothing happens.
void Tracker::StepOnBar(int by)
{
    const MenuContent* menu = FindMenu(bar_menu_);
    const int count = menu ? static_cast<int>(menu->items.size()) : 0;
    int index = bar_item_;
    for (int tries = 0; tries < count; tries++) {
        index = (index + by + count) % count;
        if (!menu->items[static_cast<size_t>(index)].IsEnabled())
            continue;
        return levels_.empty() ? SelectOnBar(index, false) : OpenByKey(index);
    }
}

void Tracker::OpenSelected(bool by_key)
{
    // Works on the last level only, and there must be one. A caller that means an earlier level
    // has to close those after it first, as OnTimer does.
    Level& level = *levels_.back();
    const MenuItem* item = SelectedItem(level);
    if (!item || !item->submenu || !item->IsEnabled())
        return;
    const RECT row = ClientToScreen(level.window, level.RowPlace(level.selected));
    if (Open(item->submenu, row, 0, false) && by_key)
        Step(*levels_.back(), 1);
}

void Tracker::Choose(const MenuItem& item)
{
    // A disabled item leaves the menus open and sets no result.
    if (!item.IsEnabled())
        return;
    if (item.submenu)
        return OpenSelected(true);
    result_ = static_cast<int>(item.id);
    done_ = true;
}

// ---- Mouse ----

void Tracker::OnMove(POINT point)
{
    // Windows can send a move without any motion, for instance when a window appears under the
    // pointer. Counting it would set moved_ and take the selection away from the keys.
    if (point == last_point_)
        return;
    last_point_ = point;
    moved_ = true;
    Level* level = LevelAt(point);
    if (!level) {
        // Off the menus the selection is dropped, except on a row with a sub-menu, which stays
        // marked. Moving onto another name of the bar changes to it, and opens its menu if one was
        // open.
        const MenuItem* selected = levels_.empty() ? nullptr : SelectedItem(*levels_.back());
        if (const int item = BarItemAt(point); item >= 0 && item != bar_item_)
            SelectOnBar(item, !levels_.empty());
        else if (selected && !selected->submenu)
            Select(*levels_.back(), -1);
        return;
    }
    const int row = RowAt(*level, point);
    // The timer may also start over the narrow side edges; its first tick then finds the pointer
    // between the zones and stops it.
    if (level->IsLong() && !level->View().Contains(ScreenToClient(level->window, point)))
        SetTimer(level->window, scroll_timer, scroll_interval);
    // Over a separator or edge of an earlier menu the selection stays, because it shows which row
    // the open sub-menu belongs to.
    if (row == level->selected || (row < 0 && level != levels_.back().get()))
        return;
    Select(*level, row);
    // An open menu of another row goes when the mouse has rested: on its way there it may cross other rows.
    SetTimer(level->window, open_timer, open_delay);
}

// The scroll timer repeats, one row a tick, until the pointer leaves the zones. The open timer
// fires once. HandleMouse also calls this directly, so that a press opens a sub-menu without the
// delay.
void Tracker::OnTimer(HWND window, uintptr_t id)
{
    Level* level = FindLevel(window);
    if (!level)
        return;
    if (id == scroll_timer) {
        const int y = ScreenToClient(window, last_point_).y;
        const RECT view = level->View();
        if (GetWindowRect(window).Contains(last_point_) && (y < view.top || y >= view.bottom))
            Scroll(*level, y < view.top ? -row_height : row_height);
        else
            KillTimer(window, scroll_timer);
        return;
    }
    KillTimer(window, open_timer);
    const auto place =
        std::find_if(levels_.begin(), levels_.end(), [&](const auto& other) { return other.get() == level; });
    // Makes this level the last one, which is the one OpenSelected works on.
    CloseFrom(static_cast<size_t>(place - levels_.begin()) + 1);
    OpenSelected(false);
}

void Tracker::OnRelease(POINT point)
{
    Level* level = LevelAt(point);
    if (!level || !moved_)
        return;
    const int row = RowAt(*level, point);
    if (row < 0)
        return;
    Select(*level, row);
    const MenuItem* item = SelectedItem(*level);
    // Letting go on a row with a sub-menu neither chooses nor closes anything.
    if (!item || item->submenu)
        return;
    Choose(*item);
}

// True when the message was for the menus.
bool Tracker::HandleMouse(const MSG& message)
{
    const POINT point = message.pt;
    switch (message.message) {
    case WM_MOUSEMOVE: OnMove(point); return true;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP: OnRelease(point); return true;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: {
        // After a press inside the session its release may choose, even if the mouse has not
        // moved.
        moved_ = true;
        if (Level* level = LevelAt(point)) {
            Select(*level, RowAt(*level, point));
            OnTimer(level->window, open_timer);
        } else if (const int item = BarItemAt(point); item >= 0 && (item != bar_item_ || levels_.empty())) {
            SelectOnBar(item, true);
        } else {
            // A press elsewhere, or on the name whose menu is already open, ends the session. The
            // press is used up and does not reach the window under it.
            done_ = true;
        }
        return true;
    }
    case WM_MOUSEWHEEL:
        // One notch away from the user is +120, which gives -120 * 3 * 24 / 120 = -72: three rows
        // up.
        if (Level* level = LevelAt(point))
            Scroll(*level, -SignedHighWord(static_cast<intptr_t>(message.wParam)) * 3 * row_height / WHEEL_DELTA);
        return true;
    default: return message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST;
    }
}

// ---- Keys ----

void Tracker::HandleLetter(wchar_t letter)
{
    const HMENU menu = levels_.empty() ? bar_menu_ : levels_.back()->menu;
    const MenuContent* content = FindMenu(menu);
    if (!content)
        return;
    // In a searched menu a letter only moves the selection; Enter chooses.
    if (!levels_.empty() && IsSearched(*levels_.back()))
        return Search(*levels_.back(), *content, letter);
    const int found = FindItemByAccessKey(*content, letter);
    if (found < 0)
        return;
    if (levels_.empty())
        return OpenByKey(found);
    Select(*levels_.back(), found);
    Choose(content->items[static_cast<size_t>(found)]);
}

void Tracker::Search(Level& level, const MenuContent& menu, wchar_t letter)
{
    if (!level.search.Takes(letter))
        return;
    bool next = false;
    const std::wstring start = level.search.Add(letter, next);
    // While the typed text grows, the search starts at the selected row, which stays if it still
    // matches. With `next` it starts one row further and wraps round, so the selected row is tried
    // last.
    const size_t from = static_cast<size_t>(std::max(0, level.selected + (next ? 1 : 0)));
    for (size_t step = 0; step < level.rows.size(); step++) {
        const size_t index = (from + step) % level.rows.size();
        if (index < menu.items.size() && StartsWithIgnoreCase(menu.items[index].text, start))
            return Select(level, static_cast<int>(index));
    }
}

void Tracker::TurnPage(Level& level, int direction)
{
    const int last = static_cast<int>(level.rows.size()) - 1;
    // The rows that fit, less one, so that a row of the old page stays visible: 258 * 13 / 312 is
    // 10, and the page is 9.
    const int page = std::max(1, level.View().Height() * (last + 1) / std::max(1, level.length) - 1);
    // Goes one past the target so that Step comes back onto it, and Select sees a change and
    // repaints. From row 2 of 13, page down sets 11 + 1 and Step returns to 11; at the ends the
    // value is briefly -1 or 13, which Step brings back into range.
    level.selected = std::clamp(level.selected + direction * page, 0, last) + direction;
    Step(level, -direction); // back to it, or to the nearest that is no separator
}

void Tracker::HandleKey(UINT key)
{
    if (levels_.empty()) { // only a name on the bar is marked
        switch (key) {
        case VK_LEFT: return StepOnBar(-1);
        case VK_RIGHT: return StepOnBar(1);
        case VK_UP:
        case VK_DOWN:
        case VK_RETURN: return OpenByKey(bar_item_);
        case VK_ESCAPE:
        case VK_F1 + 9:
        case VK_MENU: done_ = true; return;
        default: return;
        }
    }
    Level& level = *levels_.back();
    switch (key) {
    case VK_UP: return Step(level, -1);
    case VK_DOWN: return Step(level, 1);
    case VK_PRIOR: return TurnPage(level, -1);
    case VK_NEXT: return TurnPage(level, 1);
    // Both set a start from which Step reaches the end in question: -1 leads to row 0, and 0 leads
    // backwards to the last row.
    case VK_HOME: level.selected = -1; return Step(level, 1);
    case VK_END: level.selected = 0; return Step(level, -1);
    case VK_RIGHT:
        // Right enters the sub-menu of the selected row, or selects the first row of one that has
        // opened with none selected, or else goes to the next name on the bar.
        if (const MenuItem* item = SelectedItem(level); item && item->submenu && item->IsEnabled())
            return OpenSelected(true);
        if (levels_.size() > 1 && !SelectedItem(level)) // the mouse has opened it
            return Step(level, 1);
        return StepOnBar(1);
    case VK_LEFT:
        if (levels_.size() > 1)
            return CloseFrom(levels_.size() - 1);
        return StepOnBar(-1);
    case VK_RETURN:
        if (const MenuItem* item = SelectedItem(level))
            Choose(*item);
        return;
    case VK_ESCAPE:
        CloseFrom(levels_.size() - 1);
        if (!levels_.empty())
            return;
        // After a menu used by keys, Escape goes back to the marked name on the bar, and a second
        // Escape ends the session.
        if (bar_ && by_keys_)
            SelectOnBar(bar_item_, false);
        else
            done_ = true;
        return;
    case VK_F1 + 9:
    case VK_MENU: done_ = true; return;
    default: return;
    }
}

// ---- Drawing ----

void DrawRow(HDC dc, const RECT& row, const MenuItem& item, bool selected, size_t access_key)
{
    if (item.IsSeparator()) {
        const int middle = (row.top + row.bottom) / 2;
        theme::FillArea(dc, {row.left + 6, middle, row.right - 6, middle + 1}, theme::Line);
        return;
    }
    const bool enabled = item.IsEnabled();
    theme::DrawRow(dc, row, {.enabled = enabled, .ground = theme::Menu}, selected);
    // theme::DrawRow has set the text colour for this state; the tick and the arrow take it over.
    const COLORREF color = GetTextColor(dc);
    if (item.state & MFS_CHECKED)
        theme::DrawTick(dc, {row.left, row.top, row.left + mark_width, row.bottom}, color);
    constexpr UINT format = DT_SINGLELINE | DT_VCENTER;
    DrawTextW(dc, MarkAccessKey(item.text, access_key), RECT{row.left + mark_width, row.top, row.right, row.bottom},
              format);
    const RECT right{row.left, row.top, row.right - arrow_width / 2, row.bottom};
    SetTextColor(dc, enabled && !selected ? theme::Gray(0xB8) : color);
    // The shortcut has not been through MarkAccessKey, so DT_NOPREFIX is needed to draw an "&" in
    // it as a character.
    DrawTextW(dc, item.shortcut, right, format | DT_RIGHT | DT_NOPREFIX);
    if (item.submenu)
        theme::DrawArrow(dc, {row.right - arrow_width, row.top, row.right, row.bottom}, theme::Direction::Right, color);
}

void DrawOwnerDrawn(HDC dc, const RECT& row, const MenuItem& item, bool selected, size_t access_key, HWND owner,
                    HWND window)
{
    DRAWITEMSTRUCT draw;
    draw.CtlType = ODT_MENU;
    draw.itemID = item.id;
    draw.itemAction = ODA_DRAWENTIRE;
    draw.itemState = (selected ? UINT{ODS_SELECTED} : 0) | (item.IsEnabled() ? 0 : UINT{ODS_GRAYED} | ODS_DISABLED) |
                     (item.state & MFS_CHECKED ? UINT{ODS_CHECKED} : 0);
    draw.hwndItem = window;
    draw.hDC = dc;
    draw.rcItem = row;
    draw.itemData = item.data;
    draw.accessKey = access_key;
    // Whatever font, colours or clipping the owner sets is undone before the next row is drawn.
    SaveDC(dc);
    IntersectClipRect(dc, row);
    SendMessageW(owner, WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&draw));
    RestoreDC(dc);
}

void Tracker::Paint(HWND window)
{
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, paint);
    const RECT all = GetClientRect(window);
    theme::FillArea(dc, all, theme::Edge);
    theme::FillArea(dc, {1, 1, all.right - 1, all.bottom - 1}, theme::Menu);
    const Level* level = FindLevel(window);
    const MenuContent* menu = level ? FindMenu(level->menu) : nullptr;
    if (menu) {
        SelectObject(dc, GetDefaultFont());
        SetBkMode(dc, TRANSPARENT);
        // The list is empty for a menu used by mouse or a searched one; each row then gets npos,
        // and no letter is underlined.
        const std::vector<size_t> keys =
            by_keys_ && !IsSearched(*level) ? AssignAccessKeys(*menu) : std::vector<size_t>();
        const RECT view = level->View();
        SaveDC(dc);
        // Rows cut by the view's edge must not run into the scroll zones. The clipping is lifted
        // again before the arrows are drawn there.
        IntersectClipRect(dc, view);
        for (size_t i = 0; i < std::min(level->rows.size(), menu->items.size()); i++) {
            const int index = static_cast<int>(i);
            const RECT row = level->RowPlace(index);
            if (row.bottom <= view.top || row.top >= view.bottom)
                continue;
            const size_t key = keys.empty() ? std::wstring::npos : keys[i];
            if (menu->items[i].IsOwnerDrawn() && !menu->items[i].IsSeparator())
                DrawOwnerDrawn(dc, row, menu->items[i], index == level->selected, key, owner_, window);
            else
                DrawRow(dc, row, menu->items[i], index == level->selected, key);
        }
        RestoreDC(dc);
        if (level->IsLong()) {
            const bool at_top = level->scrolled == 0, at_end = level->scrolled >= level->length - view.Height();
            theme::DrawArrow(dc, {edge, edge, all.right - edge, view.top}, theme::Direction::Up,
                             at_top ? theme::DisabledText : theme::Text);
            theme::DrawArrow(dc, {edge, view.bottom, all.right - edge, all.bottom - edge}, theme::Direction::Down,
                             at_end ? theme::DisabledText : theme::Text);
        }
    }
    EndPaint(window, paint);
}

// ---- The loop ----

void Tracker::Cancel()
{
    // Only hides the windows. This comes from PopupProc, possibly while a method further up still
    // uses a Level; Run destroys them after the loop.
    done_ = true;
    for (const auto& level : levels_)
        ShowWindow(level->window, SW_HIDE);
}

void Tracker::Handle(MSG& message)
{
    if (HandleMouse(message))
        return;
    if (message.message == WM_KEYDOWN) {
        // Must be set before HandleKey, whose Escape case reads it.
        by_keys_ |= message.wParam != VK_ESCAPE; // which leaves a menu of the mouse at once
        // Turns the key into a WM_CHAR, which comes back through this loop to HandleLetter.
        TranslateMessage(message);
        HandleKey(static_cast<UINT>(message.wParam));
    } else if (message.message == WM_CHAR) {
        HandleLetter(static_cast<wchar_t>(message.wParam));
    } else if (message.message != WM_KEYUP) {
        // Painting, timers and the messages of other windows go on while the menus are open.
        DispatchMessageW(message);
    }
}

int Tracker::Run()
{
    last_point_ = GetCursorPos();
    // A bar that only has a name marked ends with its hold on the mouse, as open menus do.
    const auto is_over = [this] { return done_ || (levels_.empty() && GetCapture() != bar_); };
    RunLoop(is_over, [this](MSG& message) { Handle(message); });
    // Read before the windows are destroyed. The capture is then released if the bar or a
    // destroyed pop-up held it; a window that has taken it in the meantime keeps it.
    const HWND capture = GetCapture();
    CloseFrom(0);
    if (capture == bar_ || !IsWindow(capture))
        ReleaseCapture();
    HighlightBarItem(bar_, -1);
    return result_;
}

} // namespace

int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, HWND owner)
{
    if (tracker)
        return 0;
    Tracker popup(owner, nullptr, nullptr);
    tracker = &popup;
    // Open returns false for a missing or empty menu, and the result is then 0, as when the menu
    // is dismissed. An item with the id 0 cannot be told from that.
    const int chosen = popup.Open(menu, {x, y, x, y}, flags, false) ? popup.Run() : 0;
    tracker = nullptr;
    if (chosen && !(flags & TPM_RETURNCMD))
        PostMessageW(owner, WM_COMMAND, static_cast<WPARAM>(MakeLong(chosen, 0)));
    return chosen;
}

void TrackMenuBar(HWND window, HWND bar, HMENU menu, int index, BarStart start)
{
    if (tracker)
        return;
    Tracker menus(window, bar, menu);
    tracker = &menus;
    if (start == BarStart::OpenedByKey)
        menus.OpenByKey(index);
    else
        menus.SelectOnBar(index, start == BarStart::OpenedByMouse);
    // If the name could not be selected, there is neither a level nor the bar's capture, and Run
    // returns at once with 0.
    const int chosen = menus.Run();
    tracker = nullptr;
    // Posted rather than sent, so the window handles the command after this session has ended and
    // may open menus of its own.
    if (chosen)
        PostMessageW(window, WM_COMMAND, static_cast<WPARAM>(MakeLong(chosen, 0)));
}
