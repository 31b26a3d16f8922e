// Edit box: one line or several that the user writes.
#include "platform/controls/private/edit_text.h"
#include "platform/controls/private/field.h"
#include "platform/controls/private/text_flow.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/menu.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

constexpr uintptr_t caret_timer = 1, drag_timer = 2;
constexpr UINT blink_time = 530;
constexpr int blinks = 20; // then the caret rests, and the program sleeps

// text_ holds the text, the selection and what can be undone; flow_ holds the same text as laid
// out in lines, with composition_ put in at the caret. The two must agree: whoever changes text_
// or composition_ has to call LayOut before asking flow_ for positions. Changes by the user go
// through Insert, Delete or Undo, which check for read-only and end in Changed. Insert also
// applies Accept and the limit; WM_SETTEXT bypasses all of these checks.
class Edit : public Field {
public:
    using Field::Field;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    bool IsMultiline() const { return Style() & ES_MULTILINE; }
    bool IsReadOnly() const { return Style() & ES_READONLY; }
    bool IsHidden() const { return Style() & ES_PASSWORD; }
    bool HasBars() const override { return IsMultiline(); }
    theme::State GetState() const override
    {
        theme::State state = Control::GetState();
        state.read_only = IsReadOnly();
        return state;
    }

    // ---- Changes by the user ----
    void Insert(std::wstring text, EditText::Kind kind);
    void Delete(int from, int to);
    void Undo(bool redo);
    void Changed(); // the text is another one
    std::wstring Accept(std::wstring text);

    // ---- Keys ----
    bool OnKey(UINT key);
    bool OnCommandKey(UINT key, bool shift);
    void OnCharacter(wchar_t character);
    void MoveCaret(int position, bool extend);
    UINT WhatItIs(const MSG* message) const;

    // ---- Mouse ----
    void OnPress(POINT point, bool twice);
    void OnDrag(POINT point);
    void SelectWords(int position);

    // ---- Clipboard ----
    void ShowMenu(POINT place);
    bool Copy() const;
    void Cut();
    void Paste();

    // ---- Place and look ----
    void LayOut();
    int ToShown(int position) const; // with the unfinished text of an input method
    RECT TextRoom() const;           // in the client area
    POINT TextCorner() const;
    int ArrowsWidth() const;
    RECT CaretArea() const; // in the client area
    void ShowCaret();       // brings it into view and starts its blinking anew
    void BlinkCaret();
    void Paint(HDC dc, const RECT& dirty) override;

    EditText text_;
    TextFlow flow_;
    std::wstring composition_; // not part of the text yet
    int composition_caret_ = 0;
    // Greatest length the user may reach by typing or pasting, 0 for none. Text set by the program
    // may be longer.
    int limit_ = 0;

    bool caret_on_ = false;
    int blinks_left_ = 0;
    // Measured in flow_'s coordinates, so scrolling doesn't alter it.
    int column_x_ = -1; // where up and down want to go; -1: where the caret is

    bool selecting_ = false, by_words_ = false;
    int word_from_ = 0, word_to_ = 0; // where selecting by words began
    // Set only while the latest press was a double click; OnPress uses it to recognise a third
    // click.
    std::optional<uint64_t> double_clicked_at_;
    // The last known place of the mouse in the client area. The drag timer uses it again when no
    // mouse messages come.
    POINT mouse_;
};

// The arrows in the box: its child, or the item that follows it in a template.
HWND FindArrows(HWND edit)
{
    for (const HWND other : {GetWindow(edit, GW_CHILD), GetWindow(edit, GW_HWNDNEXT)}) {
        // Disabled arrows are passed over, so they get neither keys nor the wheel. ArrowsWidth
        // doesn't look at that and still leaves them their room.
        if (EqualsIgnoreCase(GetClassNameW(other), UPDOWN_CLASS) && IsWindowEnabled(other) &&
            GetWindowLongPtrW(other, GWL_STYLE) & UDS_ALIGNRIGHT)
            return other;
    }
    return nullptr;
}

LRESULT Edit::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const int position = static_cast<int>(first);
    const POINT point{SignedLowWord(second), SignedHighWord(second)};
    switch (message) {
    case WM_CREATE: {
        LRESULT done = Field::OnMessage(message, first, second);
        if (Style() & ES_EDGELESS)
            SetWindowLongPtrW(window_, GWL_EXSTYLE, 0);
        std::wstring text;
        // Asks DefWindowProcW directly, because this class answers WM_GETTEXT from text_, which
        // has yet to be filled with the text the window was created with.
        DefWindowProcW(window_, WM_GETTEXT, 0, reinterpret_cast<LPARAM>(&text));
        text_.Set(std::move(text));
        LayOut();
        return done;
    }
    case WM_SETTEXT:
        text_.Set(*reinterpret_cast<const std::wstring*>(second));
        composition_.clear();
        LayOut();
        ScrollTo({});
        // As with the Windows edit control, a box of several lines doesn't report text set by the
        // program. A parent that sets the text of a one-line box while handling EN_CHANGE gets
        // called again.
        if (!IsMultiline())
            SendCommand(EN_CHANGE);
        return 1;
    case WM_GETTEXT: *reinterpret_cast<std::wstring*>(second) = text_.Get(); return 1;
    case WM_SETFONT:
    case WM_SIZE:
    case WM_STYLECHANGED: {
        // The base class goes first: LayOut reads font_, which this class never sets itself, and
        // the client area.
        LRESULT done = Field::OnMessage(message, first, second);
        LayOut();
        return done;
    }
    case WM_GETDLGCODE: return WhatItIs(reinterpret_cast<const MSG*>(second));

    case WM_SETFOCUS:
        ShowCaret();
        Redraw();
        Field::OnMessage(message, first, second);
        SendCommand(EN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        KillTimer(window_, caret_timer);
        caret_on_ = false;
        // Unfinished input is dropped with the focus. It is still part of flow_, so the lines must
        // be laid out again.
        composition_.clear();
        LayOut();
        Field::OnMessage(message, first, second);
        SendCommand(EN_KILLFOCUS);
        return 0;
    case WM_TIMER:
        if (first == caret_timer)
            BlinkCaret();
        else
            OnDrag(mouse_);
        return 0;

    case WM_MOUSEWHEEL: // without the focus it scrolls what the box lies in: nobody wants to change a value by that
        if (const HWND arrows = GetFocus() == window_ ? FindArrows(window_) : nullptr)
            return SendMessageW(arrows, message, first, second);
        break;
    case WM_CTLCOLORDLG: return SendMessageW(Parent(), message, first, second); // its arrows ask
    case WM_KEYDOWN:
        // Up and down change the value when there are arrows; OnKey sees these keys only without
        // them.
        if (const HWND arrows = FindArrows(window_); arrows && (first == VK_UP || first == VK_DOWN))
            return SendMessageW(arrows, message, first, second);
        if (OnKey(static_cast<UINT>(first)))
            return 0;
        break;
    case WM_CHAR: OnCharacter(static_cast<wchar_t>(first)); return 0;
    case WM_COMPOSITION:
        if (IsReadOnly())
            return 0;
        composition_ = *reinterpret_cast<const std::wstring*>(second);
        // The first parameter is the caret within the unfinished text, not within the whole text;
        // CaretArea adds it to the caret of text_.
        composition_caret_ = std::clamp(position, 0, static_cast<int>(composition_.size()));
        LayOut();
        ShowCaret();
        return 0;

    case WM_CONTEXTMENU: ShowMenu(point); return 0;
    case WM_LBUTTONDOWN: OnPress(point, false); return 0;
    case WM_LBUTTONDBLCLK: OnPress(point, true); return 0;
    case WM_MOUSEMOVE:
        mouse_ = point;
        if (selecting_)
            OnDrag(point);
        break;
    case WM_LBUTTONUP:
        if (selecting_)
            ReleaseCapture();
        return 0;
    case WM_CAPTURECHANGED:
        selecting_ = false;
        KillTimer(window_, drag_timer);
        return 0;

    case EM_GETSEL:
        if (first)
            *reinterpret_cast<int*>(first) = text_.From();
        if (second)
            *reinterpret_cast<int*>(second) = text_.To();
        // The packed answer has 16 bits for each end. Texts longer than 65535 characters need the
        // two addresses.
        return MakeLong(text_.From(), text_.To());
    case EM_SETSEL: {
        const int to = static_cast<int>(second);
        // A start of -1 drops the selection and leaves the caret in place. An end of -1 stands for
        // the end of the text: 3 and -1 select 3 to 10 in a text of 10 characters. The caret goes
        // to the second value, and ShowCaret brings that end into view.
        if (position == -1)
            text_.Select(text_.Caret(), text_.Caret());
        else
            text_.Select(position, to == -1 ? text_.Length() : to);
        column_x_ = -1;
        Redraw();
        ShowCaret();
        return 0;
    }
    case EM_SETLIMITTEXT: limit_ = std::max(0, position); return 0;
    case EM_SETREADONLY:
        SetWindowLongPtrW(window_, GWL_STYLE, first ? Style() | ES_READONLY : Style() & ~ES_READONLY);
        return 1;
    case EM_GETLINECOUNT: return flow_.LineCount();
    case EM_POSFROMCHAR: {
        const RECT caret = flow_.CaretAt(std::clamp(position, 0, text_.Length()));
        return MakeLong(caret.left + TextCorner().x, caret.top + TextCorner().y);
    }
    case EM_CHARFROMPOS: return flow_.PositionAt({point.x - TextCorner().x, point.y - TextCorner().y});
    default: break;
    }
    return Field::OnMessage(message, first, second);
}

UINT Edit::WhatItIs(const MSG* message) const
{
    // Asks for all keys only when the message at hand is Enter and the style wants it, so that a
    // dialog keeps the other keys it handles itself, such as Tab and Escape. The message may be
    // null.
    const bool breaks_line = IsMultiline() && Style() & ES_WANTRETURN && message && message->wParam == VK_RETURN &&
                             (message->message == WM_KEYDOWN || message->message == WM_CHAR);
    return DLGC_HASSETSEL | DLGC_WANTCHARS | DLGC_WANTARROWS | BitsIf(breaks_line, DLGC_WANTALLKEYS);
}

// ---- Changes by the user ----

void Edit::Changed()
{
    composition_.clear();
    column_x_ = -1;
    LayOut();
    ShowCaret();
    SendCommand(EN_CHANGE);
}

// What of a text may stand here.
std::wstring Edit::Accept(std::wstring text)
{
    std::erase(text, L'\0');
    if (IsMultiline()) { // a line ends in one character
        // Turns both a pair and a single carriage return into one line feed: "a\r\nb\rc" becomes
        // "a\nb\nc".
        for (size_t i = text.find(L'\r'); i != std::wstring::npos; i = text.find(L'\r', i))
            text.replace(i, text.compare(i, 2, L"\r\n") == 0 ? 2 : 1, L"\n");
    } else if (const size_t end = text.find_first_of(L"\r\n"); end != std::wstring::npos) {
        // One line keeps only what stands before the first break: "one\r\ntwo" becomes "one".
        text.resize(end);
    }
    // Drops signs and separators too, so "-1,5" becomes "15", and in a box of several lines also
    // the line breaks.
    if (Style() & ES_NUMBER)
        std::erase_if(text, [](wchar_t letter) { return letter < L'0' || letter > L'9'; });
    for (wchar_t& letter : text)
        letter = Style() & ES_UPPERCASE ? ToUpper(letter) : Style() & ES_LOWERCASE ? ToLower(letter) : letter;
    return text;
}

// Replaces the selection, or inserts at the caret when there is none. An empty text is a valid
// request, by which Cut deletes; a text of which Accept leaves nothing is refused with a beep, and
// the selection then stays.
void Edit::Insert(std::wstring text, EditText::Kind kind)
{
    const bool wanted = !text.empty();
    text = Accept(std::move(text));
    bool refused = wanted && text.empty();
    if (limit_ > 0) {
        // The selection is going to be replaced, so its length counts as free: limit 10, length 9
        // and 3 selected leave room for 4. Text set by the program may exceed the limit, hence the
        // lower bound of 0. A longer text is cut to fit and refused only when nothing of it fits.
        const size_t room = std::max(0, limit_ - text_.Length() + text_.To() - text_.From());
        if (text.size() > room) {
            text.resize(room);
            refused = text.empty();
            SendCommand(EN_MAXTEXT);
        }
    }
    if (IsReadOnly() || refused) {
        MessageBeep();
        return;
    }
    text_.Replace(text, kind);
    Changed();
}

// A selection takes precedence over the range, which matters only without one. An empty range, as
// for Delete at the end of the text, changes nothing and sends no EN_CHANGE.
void Edit::Delete(int from, int to)
{
    if (IsReadOnly()) {
        MessageBeep();
        return;
    }
    if (text_.HasSelection())
        text_.Replace(L"", EditText::Kind::Deleting);
    else if (from < to)
        text_.Erase(from, to);
    else
        return;
    Changed();
}

void Edit::Undo(bool redo)
{
    if (IsReadOnly() || !(redo ? text_.CanRedo() : text_.CanUndo()))
        return;
    if (redo)
        text_.Redo();
    else
        text_.Undo();
    Changed();
}

// ---- Keys ----

void Edit::MoveCaret(int position, bool extend)
{
    text_.Select(extend ? text_.Anchor() : position, position);
    Redraw();
    ShowCaret();
}

bool Edit::OnKey(UINT key)
{
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    if (control && OnCommandKey(key, shift))
        return true;
    const int caret = text_.Caret();
    // A page is one line less than fits, so that one line stays in sight: a height of 200 with
    // lines of 18 gives 11 - 1 = 10. It is at least one line, also in a very low box.
    const int page = std::max(1, GetClientRect(window_).Height() / std::max(1, LineHeight(font_)) - 1);
    const bool vertical = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
    if (vertical && !IsMultiline())
        return false;
    // The first vertical move notes where the caret stands, and further ones aim at the same
    // place. So the caret returns to its column after passing a shorter line.
    if (vertical && column_x_ < 0)
        column_x_ = flow_.CaretAt(caret).left;
    if (!vertical)
        column_x_ = -1;

    switch (key) {
    case VK_LEFT:
    case VK_RIGHT: {
        const int direction = key == VK_LEFT ? -1 : 1;
        // Without Shift or Ctrl an arrow only drops the selection and goes to its edge: with 2 to
        // 5 selected, left goes to 2 and right to 5.
        if (text_.HasSelection() && !shift && !control)
            MoveCaret(direction < 0 ? text_.From() : text_.To(), false);
        else
            MoveCaret(control ? flow_.NextWord(caret, direction) : flow_.Step(caret, direction), shift);
        return true;
    }
    case VK_UP: MoveCaret(flow_.Below(caret, -1, column_x_), shift); return true;
    case VK_DOWN: MoveCaret(flow_.Below(caret, 1, column_x_), shift); return true;
    case VK_PRIOR: MoveCaret(flow_.Below(caret, -page, column_x_), shift); return true;
    case VK_NEXT: MoveCaret(flow_.Below(caret, page, column_x_), shift); return true;
    case VK_HOME: MoveCaret(control ? 0 : flow_.StartOfLine(flow_.LineOf(caret)), shift); return true;
    case VK_END: MoveCaret(control ? text_.Length() : flow_.EndOfLine(flow_.LineOf(caret)), shift); return true;
    case VK_DELETE:
        if (shift)
            Cut();
        else
            Delete(caret, control ? flow_.NextWord(caret, 1) : flow_.Next(caret, 1));
        return true;
    case VK_BACK:
        if (!control)
            return false; // comes as a character
        Delete(flow_.NextWord(caret, -1), caret);
        return true;
    case VK_INSERT:
        if (shift)
            Paste();
        // Insert without Shift isn't used here. With Ctrl it has already copied in OnCommandKey.
        return shift;
    default: return false;
    }
}

// Serves both the keys pressed with Ctrl and the context menu, whose item ids are these key codes.
// True means that the key is used up, even when there was nothing to copy or undo.
bool Edit::OnCommandKey(UINT key, bool shift)
{
    switch (key) {
    case 'A':
        text_.Select(0, text_.Length());
        Redraw();
        return true;
    case 'C':
    case VK_INSERT: Copy(); return true;
    case 'X': Cut(); return true;
    case 'V': Paste(); return true;
    case 'Z': Undo(shift); return true;
    case 'Y': Undo(true); return true;
    default: return false;
    }
}

void Edit::OnCharacter(wchar_t character)
{
    if (character == VK_BACK) {
        Delete(flow_.Next(text_.Caret(), -1), text_.Caret());
        return;
    }
    const bool breaks_line = character == L'\r' || character == L'\n';
    if (breaks_line && IsMultiline())
        Insert(L"\n", EditText::Kind::Typing);
    else if (character >= L' ' && character != 127)
        Insert(std::wstring(1, character), EditText::Kind::Typing);
}

// ---- Mouse ----

void Edit::OnPress(POINT point, bool twice)
{
    SetFocus(window_);
    SetCapture(window_);
    // Must come before the position is looked up: while flow_ contains the unfinished text,
    // positions behind the caret are shifted by its length.
    if (!std::exchange(composition_, {}).empty())
        LayOut();
    selecting_ = true;
    mouse_ = point;
    column_x_ = -1;
    const int position = static_cast<int>(SendMessageW(window_, EM_CHARFROMPOS, 0, MakeLong(point.x, point.y)));
    // A third press comes as a plain WM_LBUTTONDOWN, so it is told from a first one by its time,
    // less than 400 ms after the double click.
    const bool third = !twice && double_clicked_at_ && GetTickCount64() - *double_clicked_at_ < 400;
    double_clicked_at_ = twice ? std::optional(GetTickCount64()) : std::nullopt;
    by_words_ = twice;
    if (third) { // a third click takes the whole line
        const int line = flow_.LineOf(position);
        text_.Select(flow_.StartOfLine(line), flow_.EndOfLine(line));
        // The line is final, so no dragging follows; selecting_ is cleared here so that the timer
        // below isn't started.
        selecting_ = false;
        ReleaseCapture();
        Redraw();
        ShowCaret();
    } else if (twice) {
        flow_.WordAt(position, word_from_, word_to_);
        SelectWords(position);
    } else {
        MoveCaret(position, GetKeyState(VK_SHIFT) < 0);
    }
    if (selecting_)
        SetTimer(window_, drag_timer, 50); // goes on scrolling while the mouse rests outside
}

// Runs on each mouse move and on each tick of the drag timer. With the mouse outside, MoveCaret
// scrolls the text, so the same point meets another position at the next tick and the selection
// goes on growing.
void Edit::OnDrag(POINT point)
{
    const int position = static_cast<int>(SendMessageW(window_, EM_CHARFROMPOS, 0, MakeLong(point.x, point.y)));
    if (by_words_)
        SelectWords(position);
    else if (position != text_.Caret())
        MoveCaret(position, true);
}

// Keeps the word first clicked selected whichever way the mouse goes. From a word at 5 to 9, going
// back into a word at 1 to 4 selects from 9 to 1, with the caret in front; going on into one at 11
// to 15 selects 5 to 15.
void Edit::SelectWords(int position)
{
    int from = 0, to = 0;
    flow_.WordAt(position, from, to);
    if (position < word_from_)
        text_.Select(word_to_, from);
    else
        text_.Select(word_from_, std::max(to, word_to_));
    Redraw();
    ShowCaret();
}

// ---- Clipboard ----

// What a right click offers. The key does the same with Ctrl.
struct MenuEntry {
    // Also the item's id, so it must be a key that OnCommandKey knows. 0 makes a dividing line,
    // and 0 is also what the menu answers when nothing is chosen.
    wchar_t key;
    int text;
    // Shown when LoadText finds nothing for the number.
    const wchar_t* english;
};
constexpr MenuEntry menu_entries[] = {
    {L'Z', 61011, L"Undo"},  {}, {L'X', 61012, L"Cut"},        {L'C', 61013, L"Copy"},
    {L'V', 61014, L"Paste"}, {}, {L'A', 61015, L"Select All"},
};

void Edit::ShowMenu(POINT place)
{
    SetFocus(window_);
    const bool writable = !IsReadOnly(), copyable = text_.HasSelection() && !IsHidden();
    HMENU menu = CreatePopupMenu();
    for (const MenuEntry& entry : menu_entries) {
        MENUITEMINFOW item;
        item.fMask = MIIM_ID | MIIM_STRING | MIIM_FTYPE | MIIM_STATE;
        item.wID = entry.key;
        if (entry.key)
            item.text = LoadText(TextId{entry.text}).value_or(entry.english) + L"\tCtrl+" + entry.key;
        else
            item.fType = MFT_SEPARATOR;
        // Copying and cutting are greyed for a password, matching Copy, which refuses it. The last
        // case serves Select All, which needs some text.
        const bool usable = entry.key == L'Z'   ? writable && text_.CanUndo()
                            : entry.key == L'X' ? writable && copyable
                            : entry.key == L'C' ? copyable
                            : entry.key == L'V' ? writable
                                                : text_.Length() > 0;
        item.fState = usable ? MFS_ENABLED : MFS_GRAYED;
        InsertMenuItemW(menu, UINT32_MAX, true, item);
    }
    const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD, place.x, place.y, window_);
    DestroyMenu(menu);
    if (chosen)
        OnCommandKey(static_cast<UINT>(chosen), false);
}

bool Edit::Copy() const
{
    // The clipboard is opened last, so that an early return never leaves it open.
    if (!text_.HasSelection() || IsHidden() || !OpenClipboard())
        return false;
    const bool copied = EmptyClipboard() && SetClipboardText(text_.Selected());
    // Closing stands first in the condition, because it must happen even when copying failed.
    return CloseClipboard() && copied;
}

void Edit::Cut()
{
    // Deletes only what has reached the clipboard, so a failed copy loses no text. In a read-only
    // box the copy succeeds, and Insert then beeps and leaves the text as it is.
    if (Copy())
        Insert(L"", EditText::Kind::Other);
}

void Edit::Paste()
{
    if (!OpenClipboard())
        return;
    const std::wstring text = GetClipboardText().value_or(L"");
    // Closed before Insert, whose notifications run the parent's code; that code can then open the
    // clipboard itself.
    CloseClipboard();
    if (!text.empty())
        Insert(text, EditText::Kind::Other);
}

// ---- Place and look ----

int Edit::ToShown(int position) const
{
    // Positions up to the caret stay, later ones move behind the unfinished text: with the caret
    // at 4 and 3 characters of input, 4 stays 4 and 7 becomes 10.
    return position > text_.Caret() ? position + static_cast<int>(composition_.size()) : position;
}

// Arrows that count the value up and down stand at the right, in the box or above it.
int Edit::ArrowsWidth() const
{
    const RECT box = GetWindowRect(window_);
    for (HWND arrows : {GetWindow(window_, GW_CHILD), GetWindow(window_, GW_HWNDNEXT)})
        if (arrows && EqualsIgnoreCase(GetClassNameW(arrows), UPDOWN_CLASS))
            if (const RECT place = GetWindowRect(arrows); place.left > box.left && place.left < box.right)
                return box.right - place.left;
    return 0;
}

RECT Edit::TextRoom() const
{
    RECT room = GetClientRect(window_);
    constexpr int beside = theme::Padding - 2, above = 2;
    room.left += beside;
    // At least one pixel wide, even when margins and arrows take up the whole box.
    room.right = std::max(room.left + 1, room.right - beside - ArrowsWidth());
    if (IsMultiline())
        room.top += above;
    else
        room.top += (room.Height() - flow_.Size().cy) / 2;
    return room;
}

POINT Edit::TextCorner() const
{
    const RECT room = TextRoom();
    return {room.left - Offset().x, room.top - Offset().y};
}

void Edit::LayOut()
{
    // One bullet for each character keeps positions in flow_ equal to those in text_. Moves by
    // words in a password then see only bullets and don't show where its words end.
    std::wstring shown = IsHidden() ? std::wstring(text_.Length(), L'\u2022') : text_.Get();
    shown.insert(text_.Caret(), composition_);
    TextFlow::Settings settings;
    settings.font = font_;
    settings.one_line = !IsMultiline();
    settings.wraps = IsMultiline() && !(Style() & ES_AUTOHSCROLL);
    settings.alignment = Style() & ES_CENTER  ? TextFlow::Alignment::Center
                         : Style() & ES_RIGHT ? TextFlow::Alignment::End
                                              : TextFlow::Alignment::Start;
    // If SetContentSize changes the client area, the second pass lays the lines out for the new
    // width. Two passes are the limit, so a bar whose appearance alters the need for it can't keep
    // this going.
    for (int pass = 0; pass < 2; ++pass) { // a scroll bar that appears takes room from the lines
        settings.width = TextRoom().Width();
        flow_.Set(shown, settings);
        const SIZE size = flow_.Size();
        const RECT client = GetClientRect(window_);
        const int margins = client.Width() - settings.width;
        SetContentSize({settings.wraps ? 0 : size.cx + margins, IsMultiline() ? size.cy + 6 : 0});
        if (GetClientRect(window_) == client)
            break;
    }
    Redraw();
}

RECT Edit::CaretArea() const
{
    const RECT caret = flow_.CaretAt(text_.Caret() + (composition_.empty() ? 0 : composition_caret_));
    const POINT corner = TextCorner();
    return {caret.left + corner.x, caret.top + corner.y, caret.right + corner.x, caret.bottom + corner.y};
}

void Edit::ShowCaret()
{
    // Scrolls only as far as needed: a caret already inside the room leaves the offset unchanged.
    // This part also runs without the focus, so EM_SETSEL can bring a place into view in a box
    // that isn't being used.
    const RECT room = TextRoom(), caret = CaretArea();
    const POINT offset = Offset();
    POINT wanted = offset;
    if (caret.left < room.left)
        wanted.x -= room.left - caret.left;
    else if (caret.right > room.right)
        wanted.x += caret.right - room.right;
    if (IsMultiline()) {
        if (caret.top < room.top)
            wanted.y -= room.top - caret.top;
        else if (caret.bottom > room.bottom - 3)
            wanted.y += caret.bottom - room.bottom + 3;
    }
    ScrollTo(wanted);
    if (!HasFocus())
        return;
    // The area is computed anew, as the one above dates from before the scrolling.
    SetTextInputArea(window_, CaretArea());
    Redraw(CaretArea());
    caret_on_ = true;
    blinks_left_ = blinks;
    SetTimer(window_, caret_timer, blink_time);
}

void Edit::BlinkCaret()
{
    caret_on_ = !caret_on_;
    Redraw(CaretArea());
    // Stops only with the caret visible, so that it rests shown and not hidden.
    if (--blinks_left_ <= 0 && caret_on_)
        KillTimer(window_, caret_timer);
}

void Edit::Paint(HDC dc, const RECT& dirty)
{
    DrawFieldGround(dc, dirty);
    const RECT room = TextRoom();
    SaveDC(dc);
    // Keeps scrolled text out of the margins and from under the arrows. The extra pixel on both
    // sides leaves room for a caret at the very edge.
    IntersectClipRect(dc, {room.left - 1, 0, room.right + 1, GetClientRect(window_).bottom});
    TextFlow::Marks marks;
    if (HasFocus() || Style() & ES_NOHIDESEL) {
        // flow_ contains the unfinished text, so the ends of the selection have to be converted to
        // its positions.
        marks.selected_from = ToShown(text_.From());
        marks.selected_to = ToShown(text_.To());
        marks.selection = HasFocus() ? Colors().selection : Colors().idle_selection;
    }
    marks.underlined_from = text_.Caret();
    marks.underlined_to = text_.Caret() + static_cast<int>(composition_.size());
    flow_.Draw(dc, TextCorner(), dirty, marks);
    if (caret_on_ && HasFocus())
        theme::FillArea(dc, CaretArea(), Colors().text);
    RestoreDC(dc);
}

} // namespace

void RegisterEdit()
{
    RegisterControl<Edit>(WC_EDIT, IDC_IBEAM);
}
