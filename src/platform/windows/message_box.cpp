/*
 * Builds a message box as a dialog template in memory, runs it modally and returns the id of the
 * button that was chosen. MessageBoxW first looks for a preset answer, which it returns without
 * showing anything; otherwise MakeBox lists the items and BoxProc serves the dialog. The style
 * travels as the dialog's parameter, and WM_INITDIALOG puts it into the window's user data, where
 * later messages find it. The sizes in the template are provisional: Arrange measures the texts
 * and places everything, at the start and again on activation.
 */
#include "platform/controls/controls.h"
#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"
#include "platform/windows/dialog.h"
#include "platform/windows/interruption.h"
#include "platform/windows/private/backend.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <numbers>

namespace {

// Must differ from the button ids, because Arrange looks up every control of the box by its id.
constexpr int icon_id = 0xFFF0, text_id = 0xFFF1;
constexpr int icon_size = 32, margin = 16, gap = 8;
constexpr int widest_text = 400, narrowest_button = 75, button_room = 24;

// Their texts are strings of the program, so that language modules can have them too.
struct Button {
    int id;
    int text;
    const wchar_t* english;
};
// Needs an entry for each id that ButtonsOf can return: MakeBox uses what it finds here without
// checking for the end.
constexpr Button buttons[] = {
    {IDOK, 61001, L"OK"},        {IDCANCEL, 61002, L"Cancel"},  {IDABORT, 61003, L"&Abort"},
    {IDRETRY, 61004, L"&Retry"}, {IDIGNORE, 61005, L"&Ignore"}, {IDYES, 61006, L"&Yes"},
    {IDNO, 61007, L"&No"},
};

// The order matters: DefaultButtonOf counts along it, Answer looks at the last entry, and MakeBox
// creates the buttons in it. An unknown type gets a lone OK.
std::vector<int> ButtonsOf(UINT style)
{
    switch (style & MB_TYPEMASK) {
    case MB_OKCANCEL: return {IDOK, IDCANCEL};
    case MB_ABORTRETRYIGNORE: return {IDABORT, IDRETRY, IDIGNORE};
    case MB_YESNOCANCEL: return {IDYES, IDNO, IDCANCEL};
    case MB_YESNO: return {IDYES, IDNO};
    case MB_RETRYCANCEL: return {IDRETRY, IDCANCEL};
    default: return {IDOK};
    }
}

// As in all dialogs: Cancel stands before OK.
std::vector<int> ButtonsAsShown(UINT style)
{
    // Changes the places on the screen and nothing else. The default button is still counted with
    // OK first.
    return (style & MB_TYPEMASK) == MB_OKCANCEL ? std::vector<int>{IDCANCEL, IDOK} : ButtonsOf(style);
}

int DefaultButtonOf(UINT style)
{
    const std::vector<int> ids = ButtonsOf(style);
    // MB_DEFBUTTON2 is one step of this field, so the division gives an index from zero: MB_YESNO
    // with MB_DEFBUTTON2 gives 1, which is No. MB_DEFBUTTON3 there gives 2, past the end, and
    // falls back to Yes.
    const size_t index = (style & MB_DEFMASK) / MB_DEFBUTTON2;
    return index < ids.size() ? ids[index] : ids.front();
}

// ---- The sign beside the text ----

void DrawDisc(cairo_t* cr, COLORREF color)
{
    SetSource(cr, color);
    cairo_arc(cr, 16, 16, 14, 0, 2 * std::numbers::pi);
    cairo_fill(cr);
}

void DrawStroke(cairo_t* cr, double from_x, double from_y, double to_x, double to_y)
{
    cairo_move_to(cr, from_x, from_y);
    cairo_line_to(cr, to_x, to_y);
    cairo_stroke(cr);
}

void DrawSign(HDC dc, UINT style)
{
    cairo_t* cr = DcCairo(dc);
    // The caller's context gets its own line settings back at the end.
    cairo_save(cr);
    cairo_set_line_width(cr, 3);
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
    switch (style & MB_ICONMASK) {
    case MB_ICONERROR:
        DrawDisc(cr, RGB(0xD6, 0x45, 0x45));
        SetSource(cr, theme::Text);
        DrawStroke(cr, 11, 11, 21, 21);
        DrawStroke(cr, 21, 11, 11, 21);
        break;
    case MB_ICONWARNING:
        SetSource(cr, RGB(0xF2, 0xB1, 0x34));
        cairo_move_to(cr, 16, 4.5);
        cairo_line_to(cr, 28.5, 26.5);
        cairo_line_to(cr, 3.5, 26.5);
        cairo_close_path(cr);
        // Keeps the path for the stroke, which rounds the corners and widens the triangle by half
        // the line width, 1.5, on each side.
        cairo_fill_preserve(cr);
        cairo_stroke(cr);
        SetSource(cr, theme::Gray(0x28));
        DrawStroke(cr, 16, 12, 16, 18.5);
        // A stroke without length still leaves a dot, because the line caps are round.
        DrawStroke(cr, 16, 23.5, 16, 23.5);
        break;
    case MB_ICONINFORMATION:
        DrawDisc(cr, theme::Accent);
        SetSource(cr, theme::Text);
        DrawStroke(cr, 16, 15, 16, 22.5);
        DrawStroke(cr, 16, 9.5, 16, 9.5);
        break;
    case MB_ICONQUESTION:
        DrawDisc(cr, theme::Accent);
        SetSource(cr, theme::Text);
        // Angles grow clockwise here, as y points down: the hook starts at the left, goes over the
        // top and ends at the lower right, where the curve leads it back to the middle.
        cairo_arc(cr, 16, 12.5, 4, -std::numbers::pi, std::numbers::pi * 0.3);
        cairo_curve_to(cr, 17, 17, 16, 17, 16, 19);
        cairo_stroke(cr);
        DrawStroke(cr, 16, 23.5, 16, 23.5);
        break;
    default: break;
    }
    cairo_restore(cr);
}

// ---- The box ----

SIZE MeasureText(HWND window, const std::wstring& text, UINT format, int width)
{
    const HDC dc = GetDC(window);
    SelectObject(dc, GetDefaultFont());
    RECT area{0, 0, width, 0};
    // DT_CALCRECT fits the rectangle to the text instead of drawing. The width matters for
    // DT_WORDBREAK, as the place to wrap; callers with DT_SINGLELINE pass 0.
    DrawTextW(dc, text, area, DT_CALCRECT | format);
    ReleaseDC(window, dc);
    return {area.Width(), area.Height()};
}

void Put(HWND box, int id, int x, int y, int width, int height)
{
    SetWindowPos(GetDlgItem(box, id), nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}

// Gives everything the room that its text needs. The middle of the box stays where it is.
void Arrange(HWND box, UINT style)
{
    const std::vector<int> ids = ButtonsAsShown(style);
    // All buttons get the width that the longest text needs.
    int button_width = narrowest_button;
    for (int id : ids) {
        const SIZE text = MeasureText(box, GetWindowTextW(GetDlgItem(box, id)), DT_SINGLELINE, 0);
        button_width = std::max(button_width, text.cx + button_room);
    }
    // There is one gap fewer than buttons: two of 75 take 2 * (75 + 8) - 8 = 158.
    const int row_width = static_cast<int>(ids.size()) * (button_width + gap) - gap;
    const int text_left = margin + (style & MB_ICONMASK ? icon_size + margin : 0);
    const SIZE text =
        MeasureText(box, GetWindowTextW(GetDlgItem(box, text_id)), DT_WORDBREAK | DT_NOPREFIX, widest_text);
    const int content_height = std::max(text.cy, style & MB_ICONMASK ? icon_size : 0);
    // An allowance for the title bar rather than an exact width: a title of 100 counts as 210.
    const int title_width = MeasureText(box, GetWindowTextW(box), DT_SINGLELINE | DT_NOPREFIX, 0).cx * 3 / 2 + 60;
    // With a sign and a text 400 wide, text_left is 64, so the box becomes 64 + 400 + 2 + 16 = 482
    // wide if nothing else needs more.
    const int width = std::max({text_left + text.cx + 2, margin + row_width, title_width, 220}) + margin;
    const int buttons_top = margin + content_height + margin + gap;
    const int height = buttons_top + theme::ControlHeight + margin;

    Put(box, icon_id, margin, margin, icon_size, icon_size);
    // A text lower than the sign is centred beside it: 16 high beside 32 starts 8 below the
    // margin.
    Put(box, text_id, text_left, margin + (content_height - text.cy) / 2, width - text_left - margin, text.cy);
    // The row ends at the right margin.
    int x = width - margin - row_width;
    for (int id : ids) {
        Put(box, id, x, buttons_top, button_width, theme::ControlHeight);
        x += button_width + gap;
    }
    const RECT place = GetWindowRect(box);
    // Half the difference goes to each side: a box at 100 that grows from 300 to 482 moves to 100
    // - 91 = 9.
    SetWindowPos(box, nullptr, place.left + (place.Width() - width) / 2, place.top + (place.Height() - height) / 2,
                 width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}

void Answer(HWND box, UINT style, int id)
{
    const std::vector<int> ids = ButtonsOf(style);
    // Cancelling a box without a Cancel button counts as its harmless answer where there is one:
    // OK if it stands alone, No beside Yes. Abort, Retry, Ignore has none, so the box stays open
    // and beeps.
    if (id == IDCANCEL && (ids.size() == 1 || ids.back() == IDNO))
        id = ids.back();
    if (std::find(ids.begin(), ids.end(), id) != ids.end())
        EndDialog(box, id);
    else
        MessageBeep(); // Escape where only a clear answer will do
}

LRESULT BoxProc(HWND box, UINT message, WPARAM first, LPARAM second)
{
    const UINT style = static_cast<UINT>(GetWindowLongPtrW(box, GWLP_USERDATA));
    switch (message) {
    case WM_INITDIALOG:
        if (second & MB_STRANGER)
            HoldInputBack(2000);
        // Has to come before any message that reads the style from the user data. This case itself
        // uses the parameter, as `style` was read before it was stored.
        SetWindowLongPtrW(box, GWLP_USERDATA, second);
        Arrange(box, static_cast<UINT>(second));
        SetFocus(GetDlgItem(box, DefaultButtonOf(static_cast<UINT>(second))));
        return true;
    case WM_ACTIVATE: // the activation hook may have given the buttons other texts
        if (first != WA_INACTIVE)
            Arrange(box, style);
        return false;
    case WM_DRAWITEM: DrawSign(reinterpret_cast<const DRAWITEMSTRUCT*>(second)->hDC, style); return true;
    case WM_COMMAND: Answer(box, style, static_cast<int>(LowWord(static_cast<intptr_t>(first)))); return true;
    default: return false;
    }
}

DialogTemplate MakeBox(std::wstring_view text, std::wstring_view caption, UINT style)
{
    DialogTemplate box;
    box.in_pixels = true;
    box.title = caption;
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_CENTER;
    if (style & MB_TOPMOST)
        box.extended_style = WS_EX_TOPMOST;
    box.width = 300;
    box.height = 140;
    if (style & MB_ICONMASK)
        box.items.push_back({icon_id, WC_STATIC, L"", UINT{WS_VISIBLE} | SS_OWNERDRAW});
    box.items.push_back({text_id, WC_STATIC, std::wstring(text), WS_VISIBLE});
    for (int id : ButtonsOf(style)) {
        const Button& button =
            *std::find_if(std::begin(buttons), std::end(buttons), [&](const Button& known) { return known.id == id; });
        const UINT kind = id == DefaultButtonOf(style) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
        box.items.push_back({id, WC_BUTTON, LoadText(TextId{button.text}).value_or(button.english),
                             UINT{WS_VISIBLE} | WS_TABSTOP | kind});
    }
    return box;
}

// What a test has set for this box.
int TakePresetAnswer(std::wstring_view text, UINT style)
{
    std::vector<int>& answers = GetPresetAnswers().message_boxes;
    // The caller has made sure that there is one. Unlike in Answer, IDCANCEL isn't translated: a
    // box with a lone OK needs IDOK here.
    const int answer = answers.front();
    answers.erase(answers.begin());
    const std::vector<int> ids = ButtonsOf(style);
    if (std::find(ids.begin(), ids.end(), answer) == ids.end()) {
        std::fprintf(stderr, "The message box \"%ls\" has no button %d.\n", std::wstring(text).c_str(), answer);
        std::abort();
    }
    return answer;
}

} // namespace

int MessageBoxW(HWND owner, std::wstring_view text, std::wstring_view caption, UINT style)
{
    return OnUserInterface([&] {
        if (!GetPresetAnswers().message_boxes.empty())
            return TakePresetAnswer(text, style);
        MessageBeep(style & MB_ICONMASK);
        // Collected before the box exists, so the box itself isn't among them.
        const std::vector<HWND> others = style & MB_TASKMODAL ? GetTopLevelWindows() : std::vector<HWND>();
        // A negative result, as for a dialog that couldn't be made, becomes 0, which is no
        // button's id.
        return static_cast<int>(std::max<intptr_t>(
            0, DialogBoxIndirectParamW(MakeBox(text, caption, style), owner, BoxProc, style, others)));
    });
}
