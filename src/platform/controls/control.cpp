/*
 * Registers the standard control classes and supplies what the controls share: default message
 * handling, painting, messages to the parent and small text helpers. A derived control handles its
 * own messages first and passes the rest to Control::OnMessage, which keeps the font and hover
 * state and ends in DefWindowProcW. Painting runs from WM_PAINT through PaintWindow to the derived
 * Paint, which can use GetState and DrawGround to fit in with the parent's background.
 */
#include "platform/controls/private/control.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/system/clock.h"

#include <algorithm>

void RegisterStandardControls()
{
    RegisterButton();
    RegisterStatic();
    RegisterEdit();
    RegisterComboBox();
    RegisterScrollBar();
    RegisterListView();
    RegisterTree();
    RegisterTab();
    RegisterTrackbar();
    RegisterUpDown();
    RegisterProgress();
    RegisterTooltip();
}

LRESULT Control::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_PAINT: PaintWindow(reinterpret_cast<HDC>(first)); return 0;
    // Reported as done without erasing, since the ground is drawn together with the rest in Paint.
    case WM_ERASEBKGND: return 1;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(font_);
    case WM_SETFONT:
        font_ = first ? reinterpret_cast<HFONT>(first) : GetDefaultFont();
        if (second)
            Redraw();
        return 0;
    case WM_ENABLE:
        hot_ = hot_ && first;
        Redraw();
        return 0;
    case WM_MOUSEMOVE:
        // The highlight is set only if tracking was granted; without a later WM_MOUSELEAVE it
        // would never go out.
        if (!hot_ && TrackMouseEvent(window_)) {
            hot_ = true;
            Redraw();
        }
        return 0;
    case WM_MOUSELEAVE:
        hot_ = false;
        Redraw();
        return 0;
    case WM_SETTEXT: {
        LRESULT done = DefWindowProcW(window_, message, first, second);
        Redraw();
        return done;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_STYLECHANGED: Redraw(); return 0;
    default: return DefWindowProcW(window_, message, first, second);
    }
}

theme::State Control::GetState() const
{
    const HWND parent = Parent();
    // The parent's brush for dialogs tells which colour lies behind the control; if no brush is
    // found for the answer, the theme's ground is used.
    const auto answer = SendMessageW(parent, WM_CTLCOLORDLG, 0, reinterpret_cast<LPARAM>(parent));
    const auto brush = drawing::Find<drawing::Brush>(reinterpret_cast<HBRUSH>(answer));
    return {.enabled = IsWindowEnabled(window_),
            .hot = hot_,
            .focused = HasFocus(),
            .ground = brush ? brush->color : theme::Ground};
}

void Control::PaintWindow(HDC given)
{
    if (given) { // to be drawn somewhere else
        SaveDC(given);
        Paint(given, GetClientRect(window_));
        RestoreDC(given);
        return;
    }
    PAINTSTRUCT paint;
    if (!BeginPaint(window_, paint))
        return;
    // An empty area needs no drawing, but EndPaint must still follow the successful BeginPaint.
    if (!paint.rcPaint.IsEmpty())
        Paint(paint.hdc, paint.rcPaint);
    EndPaint(window_, paint);
}

void Control::SendCommand(UINT notification) const
{
    // The id fills the low word and the notification the high word: id 5 with code 1 gives
    // 0x10005. The mask keeps a negative id from spilling into the code.
    WPARAM sender = static_cast<UINT>(GetDlgCtrlID(window_)) & 0xFFFF;
    SendMessageW(Parent(), WM_COMMAND, sender | notification << 16, reinterpret_cast<LPARAM>(window_));
}

LRESULT Control::SendNotification(int code) const
{
    NMHDR header;
    return SendNotification(header, code);
}

LRESULT Control::SendNotification(NMHDR& record, int code) const
{
    // The parent gets the address of the caller's record, so a larger structure that begins with
    // an NMHDR travels along, and the parent's changes to it can be read after the call.
    record = {window_, static_cast<WPARAM>(GetDlgCtrlID(window_)), code};
    return SendMessageW(Parent(), WM_NOTIFY, record.idFrom, reinterpret_cast<LPARAM>(&record));
}

void Control::DrawGround(HDC dc, const RECT& area, UINT color_message) const
{
    SelectObject(dc, font_);
    SetTextColor(dc, Colors().text);
    SetBkMode(dc, TRANSPARENT);
    HWND parent = Parent();
    auto ask = [&](UINT message, HWND about) {
        return SendMessageW(parent, message, reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(about));
    };
    // Asked after the defaults above are set, so the parent can change font and text colour in its
    // answer. Without a brush the dialog's is tried, then the theme's ground.
    LRESULT brush = ask(color_message, window_);
    if (!brush)
        brush = ask(WM_CTLCOLORDLG, parent);
    if (brush)
        FillRect(dc, area, reinterpret_cast<HBRUSH>(brush));
    else
        theme::FillArea(dc, area, theme::Ground);
    // Set again because the parent may have changed the mode while answering.
    SetBkMode(dc, TRANSPARENT);
}

int LineHeight(HFONT font)
{
    HDC dc = GetDC(nullptr);
    SelectObject(dc, font);
    int height = GetTextMetricsW(dc).tmHeight;
    ReleaseDC(nullptr, dc);
    return height;
}

SIZE MeasureText(HFONT font, std::wstring_view text)
{
    HDC dc = GetDC(nullptr);
    SelectObject(dc, font);
    SIZE size = GetTextExtentPoint32W(dc, text);
    ReleaseDC(nullptr, dc);
    return size;
}

bool TypedSearch::IsUnderWay() const
{
    constexpr uint64_t pause = 1000; // after which a new word begins
    return !typed_.empty() && GetTickCount64() - last_ <= pause;
}

std::wstring TypedSearch::Add(wchar_t letter, bool& next)
{
    // Has to be checked before last_ is renewed, or the pause would always seem to be zero.
    if (!IsUnderWay())
        typed_.clear();
    last_ = GetTickCount64();
    typed_ += letter;
    // A single letter counts as repeated too: "b" and "bb" both return "b" with next set, while
    // "be" returns "be" with next false.
    const bool repeated = typed_.find_first_not_of(letter) == std::wstring::npos;
    next = repeated;
    return repeated ? std::wstring(1, letter) : typed_;
}

int CopyText(const std::wstring& text, wchar_t* room, int capacity)
{
    if (!room || capacity <= 0)
        return 0;
    // One place is kept for the closing zero: "Hello" with a capacity of 4 becomes "Hel" and
    // returns 3.
    size_t length = std::min<size_t>(text.size(), capacity - 1);
    text.copy(room, length);
    room[length] = 0;
    return static_cast<int>(length);
}
