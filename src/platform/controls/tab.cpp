// Tabs: the strip at the top; the pages below it are the owner's.
#include "platform/controls/private/control.h"

#include <algorithm>

namespace {

constexpr int strip_height = 26;
constexpr int text_room = 14; // beside the text

struct TabItem {
    std::wstring text;
    LPARAM parameter = 0;
};

// ends_ runs parallel to items_ and is rebuilt by LayOut. AreaOf reads it without a check, so a
// change to items_ has to reach LayOut before the next painting or mouse message.
class Tab : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    int Count() const { return static_cast<int>(items_.size()); }
    // The index is unsigned, so a negative one sent by an owner turns into a huge number and fails
    // too.
    bool Exists(WPARAM index) const { return index < items_.size(); }

    int Insert(int index, const TCITEMW& settings);
    void Set(TabItem& item, const TCITEMW& settings);
    void Get(const TabItem& item, TCITEMW& settings) const;

    void SelectByUser(int index);
    bool OnKey(UINT key);

    void LayOut();
    RECT AreaOf(int index) const;
    int TabAt(LPARAM point) const;
    void Paint(HDC dc, const RECT& dirty) override;
    void PaintTab(HDC dc, int index);

    std::vector<TabItem> items_;
    std::vector<int> ends_; // right edge of each tab
    int selected_ = -1, under_mouse_ = -1;
};

LRESULT Tab::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_CTLCOLORDLG: return SendMessageW(Parent(), message, first, second); // what stands on it asks
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_SIZE: LayOut(); break;
    case WM_SETFONT: {
        // The base class goes first, since LayOut measures with font_.
        LRESULT done = Control::OnMessage(message, first, second);
        LayOut();
        return done;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (int index = TabAt(second); index >= 0) {
            // A click on another tab changes the page and leaves the focus alone; a second click
            // on the selected tab takes it.
            if (index == selected_)
                SetFocus(window_);
            SelectByUser(index);
        }
        return 0;
    case WM_MOUSEMOVE:
        if (int index = TabAt(second); index != under_mouse_) {
            under_mouse_ = index;
            Redraw();
        }
        break;
    case WM_MOUSELEAVE: under_mouse_ = -1; break;
    case WM_KEYDOWN:
        if (OnKey(static_cast<UINT>(first)))
            return 0;
        break;

    case TCM_INSERTITEMW: return Insert(static_cast<int>(first), *reinterpret_cast<const TCITEMW*>(second));
    case TCM_GETITEMW:
        if (!Exists(first))
            return 0;
        Get(items_[first], *reinterpret_cast<TCITEMW*>(second));
        return 1;
    case TCM_GETITEMCOUNT: return Count();
    case TCM_GETCURSEL: return selected_;
    case TCM_SETCURSEL: {
        int previous = selected_;
        // -1 selects nothing, and other indexes without a tab leave the selection as it was. The
        // owner gets no notification for a change it makes itself.
        if (Exists(first) || static_cast<int>(first) == -1)
            selected_ = static_cast<int>(first);
        Redraw();
        return previous;
    }
    case TCM_GETITEMRECT:
        if (!Exists(first))
            return 0;
        *reinterpret_cast<RECT*>(second) = AreaOf(static_cast<int>(first));
        return 1;
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

// ---- Tabs ----

int Tab::Insert(int index, const TCITEMW& settings)
{
    // An index behind the end appends, a negative one inserts at the front.
    index = std::clamp(index, 0, Count());
    items_.insert(items_.begin() + index, TabItem{});
    // With nothing selected, the first tab becomes the selected one, without a notification.
    // Otherwise the selection stays with its tab: if tab 1 is selected and one is inserted at 0,
    // it is now tab 2.
    if (selected_ < 0)
        selected_ = 0;
    else if (index <= selected_)
        ++selected_;
    Set(items_[index], settings);
    return index;
}

void Tab::Set(TabItem& item, const TCITEMW& settings)
{
    if (settings.mask & TCIF_TEXT)
        item.text = settings.pszText ? settings.pszText : L"";
    if (settings.mask & TCIF_PARAM)
        item.parameter = settings.lParam;
    // Insert relies on this call to give the new tab its entry in ends_.
    LayOut();
}

void Tab::Get(const TabItem& item, TCITEMW& settings) const
{
    if (settings.mask & TCIF_TEXT)
        CopyText(item.text, settings.pszText, settings.cchTextMax);
    if (settings.mask & TCIF_PARAM)
        settings.lParam = item.parameter;
}

// ---- The user ----

void Tab::SelectByUser(int index)
{
    // The owner can refuse by answering TCN_SELCHANGING with nonzero. Its handler runs in the
    // middle of this condition, so the index is compared with the count once more afterwards.
    // During that notification selected_ is still the old tab; at TCN_SELCHANGE it is the new one.
    if (index == selected_ || index < 0 || index >= Count() || SendNotification(TCN_SELCHANGING) || index >= Count())
        return;
    selected_ = index;
    Redraw();
    SendNotification(TCN_SELCHANGE);
}

bool Tab::OnKey(UINT key)
{
    switch (key) {
    case VK_LEFT:
    // The arrow keys stop at the ends, because SelectByUser turns down an index outside the tabs.
    case VK_UP: SelectByUser(selected_ - 1); return true;
    case VK_RIGHT:
    case VK_DOWN: SelectByUser(selected_ + 1); return true;
    case VK_TAB: // with Ctrl, from the dialog
        // This key goes round. Adding the count keeps the sum from being negative: with three
        // tabs, Shift on tab 0 gives (0 + 3 - 1) % 3 = 2. Without tabs the remainder would divide
        // by zero.
        if (Count() > 0)
            SelectByUser((std::max(0, selected_) + Count() + (GetKeyState(VK_SHIFT) < 0 ? -1 : 1)) % Count());
        return true;
    case VK_HOME: SelectByUser(0); return true;
    case VK_END: SelectByUser(Count() - 1); return true;
    default: return false;
    }
}

// ---- Place and look ----

void Tab::LayOut()
{
    std::vector<int> widths;
    int all = 0;
    for (const TabItem& item : items_) {
        widths.push_back(std::max(48, MeasureText(font_, item.text).cx + 2 * text_room));
        all += widths.back();
    }
    // Too many share the room there is.
    int room = GetClientRect(window_).Width();
    ends_.clear();
    int end = 0;
    for (int width : widths) {
        // Widths of 100, 100 and 200 in a room of 300 become 75, 75 and 150, with ends at 75, 150
        // and 300. Division rounds down, so the shares never pass the room. A window without a
        // width yet keeps the full widths.
        end += room > 0 && all > room ? width * room / all : width;
        ends_.push_back(end);
    }
    Redraw();
}

RECT Tab::AreaOf(int index) const
{
    // A tab starts where the one before it ends, and leaves the last row of the strip to the
    // dividing line.
    return {index ? ends_[index - 1] : 0, 0, ends_[index], strip_height - 1};
}

int Tab::TabAt(LPARAM point) const
{
    // -1 stands for the room behind the last tab and for the page below the strip.
    for (int i = 0; i < Count(); ++i)
        if (AreaOf(i).Contains({SignedLowWord(point), SignedHighWord(point)}))
            return i;
    return -1;
}

void Tab::Paint(HDC dc, const RECT&)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORSTATIC);
    // Drawn before the tabs, so that the selected one can cover its piece of the line.
    theme::FillArea(dc, {area.left, strip_height - 1, area.right, strip_height}, Colors().line);
    for (int i = 0; i < Count(); ++i)
        PaintTab(dc, i);
}

void Tab::PaintTab(HDC dc, int index)
{
    const TabItem& item = items_[index];
    RECT area = AreaOf(index);
    theme::State state = GetState();
    bool selected = index == selected_;
    if (index == under_mouse_ && !selected)
        theme::FillRounded(dc, {area.left + 2, area.top + 2, area.right - 2, area.bottom - 2}, Colors().hot_ground);
    if (selected) // a line in place of a box: the page below belongs to it
        theme::FillArea(dc, {area.left, strip_height - 3, area.right, strip_height},
                        state.enabled ? Colors().accent : Colors().disabled_text);
    // The frame ends at row 22, where the accent line begins at 23, so the two don't run into each
    // other.
    if (selected && state.focused)
        theme::DrawFrame(dc, {area.left + 2, area.top + 2, area.right - 2, area.bottom - 3}, Colors().focus);

    const RECT text{area.left + text_room, area.top, area.right - text_room, area.bottom};
    SetTextColor(dc, !state.enabled ? Colors().disabled_text : selected ? Colors().text : Colors().quiet_text);
    DrawTextW(dc, item.text, text, DT_SINGLELINE | DT_VCENTER | DT_CENTER | DT_END_ELLIPSIS | DT_NOPREFIX);
}

} // namespace

void RegisterTab()
{
    RegisterControl<Tab>(WC_TABCONTROL);
}
