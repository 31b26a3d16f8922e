// Tooltip: a short text beside the mouse when it rests on a control.
#include "platform/controls/private/control.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr uintptr_t show_timer = 1, hide_timer = 2;
constexpr int widest = 320;
constexpr UINT delay = 500, duration = 10000; // milliseconds

// A tip keeps a list of tools, each a child window or an area of one, with its text. The hook
// shows it the mouse messages: a move onto another tool starts show_timer, Show() measures and
// places the window, and hide_timer, a key or a mouse button puts it away. current_ stays set
// while the tip is hidden, and that keeps it from coming back over the same tool.
class Tooltip : public Control {
public:
    using Control::Control;
    ~Tooltip() override;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    struct Tool {
        TOOLINFOW info;
        std::wstring text;
        bool asks_owner = false;
    };

    Tool* Find(const TOOLINFOW& info);
    bool Add(const TOOLINFOW& info);
    void SetText(Tool& tool, const wchar_t* text);

    // All messages pass here before their windows get them.
    static LRESULT Watch(int code, WPARAM first, LPARAM second);
    void OnWatched(const MSG& message);
    int ToolUnder(const MSG& message) const;

    std::wstring AskText(Tool& tool) const;
    void Show();
    void Hide();
    void Paint(HDC dc, const RECT& dirty) override;

    std::vector<Tool> tools_;
    // An index into tools_, which stays right because that list only grows; -1 stands for none.
    int current_ = -1; // under the mouse
    bool active_ = true, shown_ = false;

    // The tooltips share one hook, which comes with the first of them and goes with the last.
    static std::vector<Tooltip*> all_;
    static HHOOK hook_;
};

std::vector<Tooltip*> Tooltip::all_;
HHOOK Tooltip::hook_ = nullptr;

Tooltip::~Tooltip()
{
    // If WM_NCDESTROY has taken it out already, this finds nothing.
    std::erase(all_, this);
}

LRESULT Tooltip::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_CREATE:
        // The tip must not take the activation from the window in which the user works.
        SetWindowLongPtrW(window_, GWL_EXSTYLE, GetWindowLongPtrW(window_, GWL_EXSTYLE) | WS_EX_NOACTIVATE);
        if (all_.empty())
            hook_ = SetWindowsHookExW(WH_GETMESSAGE, Watch);
        all_.push_back(this);
        break;
    case WM_NCDESTROY:
        std::erase(all_, this);
        if (all_.empty())
            UnhookWindowsHookEx(hook_);
        break;
    // The mouse falls through to the window below, so the tip doesn't catch moves meant for the
    // tool.
    case WM_NCHITTEST: return HTTRANSPARENT;
    case WM_TIMER:
        // Windows timers repeat until they are killed, and these are meant to fire once.
        KillTimer(window_, first);
        if (first == show_timer)
            Show();
        else
            Hide();
        return 0;

    case TTM_ACTIVATE:
        active_ = first != 0;
        if (!active_)
            Hide();
        return 0;
    case TTM_ADDTOOLW: return Add(*reinterpret_cast<const TOOLINFOW*>(second));
    case TTM_UPDATETIPTEXTW: {
        const auto& info = *reinterpret_cast<const TOOLINFOW*>(second);
        if (Tool* tool = Find(info))
            SetText(*tool, info.lpszText);
        return 0;
    }
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

// ---- Tools ----

Tooltip::Tool* Tooltip::Find(const TOOLINFOW& info)
{
    const auto found = std::find_if(tools_.begin(), tools_.end(), [&](const Tool& tool) {
        return tool.info.hwnd == info.hwnd && tool.info.uId == info.uId;
    });
    return found == tools_.end() ? nullptr : &*found;
}

bool Tooltip::Add(const TOOLINFOW& info)
{
    if (info.uFlags & TTF_IDISHWND && !IsWindow(reinterpret_cast<HWND>(info.uId)))
        return false;
    // Window and id together name a tool, so adding the same pair again changes the old entry
    // instead of making a second one.
    Tool* tool = Find(info);
    if (!tool)
        tool = &tools_.emplace_back();
    tool->info = info;
    SetText(*tool, info.lpszText);
    return true;
}

void Tooltip::SetText(Tool& tool, const wchar_t* text)
{
    // LPSTR_TEXTCALLBACKW is a marker and not the address of a text, so it is tested before a
    // string is made from the pointer.
    tool.asks_owner = text == LPSTR_TEXTCALLBACKW;
    tool.text = text && !tool.asks_owner ? text : L"";
    // A tip on the screen is measured and placed anew, which also restarts its hide_timer. If the
    // new text is empty, Show() hides it.
    if (shown_ && &tool - tools_.data() == current_)
        Show();
}

std::wstring Tooltip::AskText(Tool& tool) const
{
    if (!tool.asks_owner)
        return tool.text;
    NMTTDISPINFOW question;
    question.hdr = {window_, tool.info.uId, TTN_GETDISPINFOW};
    question.uFlags = tool.info.uFlags;
    question.lParam = tool.info.lParam;
    // The owner may write into the record's own buffer or point lpszText elsewhere; the result is
    // copied into a string before the record goes.
    question.lpszText = question.szText;
    SendMessageW(tool.info.hwnd, WM_NOTIFY, question.hdr.idFrom, reinterpret_cast<LPARAM>(&question));
    return question.lpszText ? question.lpszText : L"";
}

// ---- The mouse ----

LRESULT Tooltip::Watch(int code, WPARAM first, LPARAM second)
{
    // A negative code has to be passed on untouched. A message that was only peeked at comes
    // again, so it counts when it is removed from the queue.
    if (code >= 0 && first & PM_REMOVE) {
        const MSG message = *reinterpret_cast<const MSG*>(second);
        // Handling a message may create or destroy tooltips, so the loop runs over a copy and
        // skips those that have left all_ meanwhile.
        const std::vector<Tooltip*> tips = all_;
        for (Tooltip* tip : tips)
            if (std::find(all_.begin(), all_.end(), tip) != all_.end())
                tip->OnWatched(message);
    }
    return CallNextHookEx(hook_, code, first, second);
}

void Tooltip::OnWatched(const MSG& message)
{
    const bool leaves = message.message == WM_MOUSELEAVE;
    if (message.message == WM_MOUSEMOVE || leaves) {
        int tool = ToolUnder(message);
        // A leave names the window that was left. With current_ at 2, a late leave from the window
        // of tool 1 gives 2 again and changes nothing, while one from the window of tool 2 gives
        // -1.
        if (leaves) // the mouse may be over the next one already
            tool = tool == current_ ? -1 : current_;
        if (tool == current_)
            return;
        // Hide() resets shown_, so it is read first. Hide() also ends the wait for the tool the
        // mouse was on before.
        const bool was_shown = shown_;
        Hide();
        current_ = tool;
        if (tool >= 0 && active_)
            SetTimer(window_, show_timer, was_shown ? delay / 5 : delay); // the next one comes sooner
        return;
    }
    // The range covers the mouse buttons and the wheel. current_ keeps its value, so further moves
    // over the same tool return early above and start no timer.
    const bool acts =
        message.message == WM_KEYDOWN || (message.message > WM_MOUSEMOVE && message.message <= WM_MOUSELAST);
    if (acts) // and it stays away until the mouse has been elsewhere
        Hide();
}

int Tooltip::ToolUnder(const MSG& message) const
{
    // The search goes from the message's window outward through its parents, so the innermost
    // window with a tool wins, and within one window the tool added first. A TTF_IDISHWND tool has
    // its window in uId; another has a rectangle in client coordinates, for which the screen point
    // is converted.
    for (HWND window = message.hwnd; window; window = GetAncestor(window, GA_PARENT))
        for (size_t i = 0; i < tools_.size(); ++i) {
            const TOOLINFOW& info = tools_[i].info;
            if (info.uFlags & TTF_IDISHWND
                    ? info.uId == reinterpret_cast<uintptr_t>(window)
                    : info.hwnd == window && info.rect.Contains(ScreenToClient(window, message.pt)))
                return static_cast<int>(i);
        }
    return -1;
}

// ---- The tip ----

void Tooltip::Show()
{
    // While a window holds the capture, as during a drag, no tip comes up.
    if (current_ < 0 || !active_ || GetCapture())
        return;
    const std::wstring text = AskText(tools_[current_]);
    if (text.empty())
        return Hide();
    SetWindowTextW(window_, text);

    HDC dc = GetDC(nullptr);
    SelectObject(dc, font_);
    RECT extent{0, 0, widest, 0};
    DrawTextW(dc, text, extent, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    ReleaseDC(nullptr, dc);
    // The margins are made for the offsets at which Paint() starts the text: Padding + 2 from the
    // left and Padding / 2 + 1 from the top.
    const SIZE size{extent.Width() + 2 * theme::Padding + 4, extent.Height() + theme::Padding + 2};

    constexpr int below_pointer = 20;
    const POINT mouse = GetCursorPos();
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromPoint(mouse, MONITOR_DEFAULTTONEAREST), monitor);
    const RECT& room = monitor.rcWork;
    // The left edge of the work area wins if the tip is too wide. With a work area of 1920 by 1040
    // and a tip of 200 by 30, a mouse at 1800, 1030 gives x = 1720; below the pointer the tip
    // would end at 1080, so it goes above, to y = 996.
    const int x = std::max(room.left, std::min(mouse.x, room.right - size.cx));
    int y = mouse.y + below_pointer;
    if (y + size.cy > room.bottom)
        y = mouse.y - size.cy - 4;
    SetWindowPos(window_, HWND_TOPMOST, x, y, size.cx, size.cy, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    shown_ = true;
    SetTimer(window_, hide_timer, duration);
}

void Tooltip::Hide()
{
    // This comes before the early return, so that a tip still waiting to appear is cancelled too.
    KillTimer(window_, show_timer);
    if (!std::exchange(shown_, false))
        return;
    KillTimer(window_, hide_timer);
    ShowWindow(window_, SW_HIDE);
}

void Tooltip::Paint(HDC dc, const RECT&)
{
    const RECT area = GetClientRect(window_);
    // The whole area gets the line color, and the inside, one pixel smaller on each side, is
    // filled over it, which leaves a frame.
    theme::FillArea(dc, area, theme::Line);
    theme::FillArea(dc, {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}, theme::Tip);
    SelectObject(dc, font_);
    SetTextColor(dc, theme::Text);
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, Text(),
              RECT{area.left + theme::Padding + 2, area.top + theme::Padding / 2 + 1, area.right, area.bottom},
              DT_WORDBREAK | DT_NOPREFIX);
}

} // namespace

void RegisterTooltip()
{
    RegisterControl<Tooltip>(TOOLTIPS_CLASS);
}
