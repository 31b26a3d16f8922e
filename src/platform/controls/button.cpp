// Push buttons, check boxes, radio buttons and group boxes.
#include "platform/controls/private/control.h"

#include <algorithm>
#include <cairo/cairo.h>

namespace {

// One window class for all kinds, told apart by the type bits of the style. These are read at each
// use, because BM_SETSTYLE can change them. Mouse and space bar set held_ and, through Press,
// pressed_. Letting go of the bar, or of the mouse over the button, leads to Click, which updates
// the check before it sends BN_CLICKED, so that the owner already finds the new state. Paint then
// chooses one of four ways to draw from the kind and these members.
class Button : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    UINT Kind() const { return Style() & BS_TYPEMASK; }
    bool IsRadio() const { return Kind() == BS_RADIOBUTTON || Kind() == BS_AUTORADIOBUTTON; }
    bool IsCheck() const
    {
        return Kind() == BS_CHECKBOX || Kind() == BS_AUTOCHECKBOX || Kind() == BS_3STATE || Kind() == BS_AUTO3STATE;
    }

    // What the user does
    void Press(bool pressed);
    void Click();
    void CheckOnlyThisOfItsGroup();
    UINT WhatItIs() const; // for the dialog

    // What the owner sets
    void SetCheck(UINT check);
    LRESULT SetImage(ImageKind kind, LPARAM image);

    void Paint(HDC dc, const RECT& dirty) override;
    bool IsJoinedTo(WindowRelation side) const; // GW_HWNDPREV, GW_HWNDNEXT
    void PaintPushButton(HDC dc, theme::State state);
    void PaintMarkAndLabel(HDC dc, theme::State state);
    void PaintGroup(HDC dc);
    void LetOwnerPaint(HDC dc, theme::State state);
    void PaintContents(HDC dc, const RECT& area, theme::State state);
    SIZE ImageSize() const;
    void PaintImage(HDC dc, POINT corner, SIZE size, theme::State state);

    UINT check_ = BST_UNCHECKED;
    bool pressed_ = false; // shown so
    bool held_ = false;    // by mouse or space bar, also when the mouse has left it
    // At most one of the two is set, see SetImage. The button doesn't free them; they stay with
    // whoever set them.
    HICON icon_ = nullptr;
    HBITMAP bitmap_ = nullptr;
};

LRESULT Button::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_CREATE:
        // Together with HTTRANSPARENT below, this lets a group box lie over the controls that it
        // frames without taking their clicks.
        if (Kind() == BS_GROUPBOX)
            SetWindowLongPtrW(window_, GWL_EXSTYLE, GetWindowLongPtrW(window_, GWL_EXSTYLE) | WS_EX_TRANSPARENT);
        break;
    case WM_NCHITTEST:
        if (Kind() == BS_GROUPBOX)
            return HTTRANSPARENT;
        break;
    case WM_GETDLGCODE: return WhatItIs();

    // The second press of a double click arrives as its own message. It is treated like a first
    // one, or every other click of a quick series would be lost.
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        SetFocus(window_);
        SetCapture(window_);
        held_ = true;
        Press(true);
        if (message == WM_LBUTTONDBLCLK && Style() & BS_NOTIFY)
            SendCommand(BN_DBLCLK);
        return 0;
    case WM_MOUSEMOVE:
        // While the button is held, its look follows the mouse: released outside, pressed again on
        // return. The coordinates are signed because a captured mouse can be left of or above the
        // window, where -5 would otherwise read as 65531.
        if (held_ && GetCapture() == window_)
            Press(GetClientRect(window_).Contains({SignedLowWord(second), SignedHighWord(second)}));
        break;
    case WM_LBUTTONUP: {
        if (!held_)
            return 0;
        // Releasing the mouse outside takes the press back. Click comes last, when the capture is
        // gone and the button is shown released, because the owner may do anything in answer to
        // it, such as open a dialog.
        const bool clicked = GetClientRect(window_).Contains({SignedLowWord(second), SignedHighWord(second)});
        ReleaseCapture();
        held_ = false;
        Press(false);
        if (clicked)
            Click();
        return 0;
    }
    // Another window took the mouse, so the press ends without a click.
    case WM_CAPTURECHANGED:
        held_ = false;
        Press(false);
        return 0;
    case WM_KEYDOWN:
        if (first != VK_SPACE)
            break;
        // Repeats of a held key are swallowed. A space bar that was already down when the focus
        // came here therefore doesn't press the button.
        if (!(second & KEY_REPEATED)) {
            held_ = true;
            Press(true);
        }
        return 0;
    case WM_KEYUP:
        // Only a press that began here ends in a click; the key may have gone down in another
        // control.
        if (first != VK_SPACE || !held_)
            break;
        held_ = false;
        Press(false);
        Click();
        return 0;
    case WM_SETFOCUS:
        Redraw();
        if (Style() & BS_NOTIFY)
            SendCommand(BN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        // A press doesn't outlive the focus: mouse and space bar are both let go, and no click
        // follows.
        if (GetCapture() == window_)
            ReleaseCapture();
        held_ = false;
        Press(false);
        Redraw();
        if (Style() & BS_NOTIFY)
            SendCommand(BN_KILLFOCUS);
        return 0;

    case BM_CLICK: Click(); return 0;
    case BM_GETCHECK: return check_;
    case BM_SETCHECK: SetCheck(static_cast<UINT>(first)); return 0;
    // The check lies in the lowest two bits and the flags above them: a checked button with the
    // focus gives 1 + 8 = 9.
    case BM_GETSTATE:
        return check_ | BitsIf(pressed_, BST_PUSHED) | BitsIf(HasFocus(), BST_FOCUS) | BitsIf(hot_, BST_HOT);
    case BM_SETSTYLE:
        // Replaces the type alone; other bits of the style, such as BS_NOTIFY, stay. The second
        // parameter says whether to redraw now.
        SetWindowLongPtrW(window_, GWL_STYLE, (Style() & ~BS_TYPEMASK) | (first & BS_TYPEMASK));
        if (second)
            Redraw();
        return 0;
    case BM_GETIMAGE:
        return first == IMAGE_ICON ? reinterpret_cast<LRESULT>(icon_) : reinterpret_cast<LRESULT>(bitmap_);
    case BM_SETIMAGE: return SetImage(static_cast<ImageKind>(first), second);
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

// Besides the dialog, CheckOnlyThisOfItsGroup relies on this answer to tell radio buttons from
// other controls.
UINT Button::WhatItIs() const
{
    switch (Kind()) {
    case BS_GROUPBOX: return DLGC_STATIC;
    case BS_DEFPUSHBUTTON: return DLGC_BUTTON | DLGC_DEFPUSHBUTTON;
    case BS_PUSHBUTTON: return DLGC_BUTTON | DLGC_UNDEFPUSHBUTTON;
    default: return DLGC_BUTTON | BitsIf(IsRadio(), DLGC_RADIOBUTTON);
    }
}

// Changes only the look. Without the early return, each movement of a held mouse would redraw the
// button.
void Button::Press(bool pressed)
{
    if (pressed_ == pressed)
        return;
    pressed_ = pressed;
    Redraw();
}

// Also reached through BM_CLICK, without mouse or key. Kinds that aren't automatic keep their
// check; their owner sets it in answer to BN_CLICKED.
void Button::Click()
{
    switch (Kind()) {
    case BS_AUTOCHECKBOX: SetCheck(check_ == BST_UNCHECKED ? BST_CHECKED : BST_UNCHECKED); break;
    // Goes from unchecked to checked to indeterminate and back: 0, 1, 2, 0.
    case BS_AUTO3STATE: SetCheck((check_ + 1) % 3); break;
    case BS_AUTORADIOBUTTON: CheckOnlyThisOfItsGroup(); break;
    default: break;
    }
    SendCommand(BN_CLICKED);
}

void Button::CheckOnlyThisOfItsGroup()
{
    // A group begins with a control that has WS_GROUP and ends before the next one.
    auto style = [](HWND window) { return static_cast<UINT>(GetWindowLongPtrW(window, GWL_STYLE)); };
    // Goes back to the start of the group, or to the first sibling if none has WS_GROUP. With
    // radio buttons A, B and C, where A has WS_GROUP, a click on C ends up at A.
    HWND first = window_;
    while (!(style(first) & WS_GROUP) && GetWindow(first, GW_HWNDPREV))
        first = GetWindow(first, GW_HWNDPREV);
    // The first control has WS_GROUP itself and must not end the loop; the next one that has it
    // does. In the example, A and B are unchecked and C is passed over.
    for (HWND sibling = first; sibling; sibling = GetWindow(sibling, GW_HWNDNEXT)) {
        if (sibling != first && style(sibling) & WS_GROUP)
            break;
        // Siblings can be of other classes, so they are asked by message what they are. This
        // button is left out, as it would otherwise be redrawn unchecked in between.
        if (sibling != window_ && SendMessageW(sibling, WM_GETDLGCODE) & DLGC_RADIOBUTTON)
            SendMessageW(sibling, BM_SETCHECK, BST_UNCHECKED);
    }
    SetCheck(BST_CHECKED);
}

// Tells the owner nothing, so BM_SETCHECK can't set off a chain of commands. Push buttons and
// group boxes ignore it.
void Button::SetCheck(UINT check)
{
    if (!IsRadio() && !IsCheck())
        return;
    // Kinds with two states take anything but 0 as checked: BST_INDETERMINATE becomes BST_CHECKED.
    if (Kind() != BS_3STATE && Kind() != BS_AUTO3STATE)
        check = check != BST_UNCHECKED ? BST_CHECKED : BST_UNCHECKED;
    if (check_ == check)
        return;
    check_ = check;
    Redraw();
}

// Setting one kind of picture clears the other. The answer is the earlier picture of the same
// kind, which the caller may still have to free.
LRESULT Button::SetImage(ImageKind kind, LPARAM image)
{
    LRESULT previous = SendMessageW(window_, BM_GETIMAGE, kind);
    icon_ = kind == IMAGE_ICON ? reinterpret_cast<HICON>(image) : nullptr;
    bitmap_ = kind == IMAGE_BITMAP ? reinterpret_cast<HBITMAP>(image) : nullptr;
    Redraw();
    return previous;
}

// ---- Painting ----

void Button::Paint(HDC dc, const RECT&)
{
    // GetState knows nothing of pressed_, so it is filled in here. A check box or radio button
    // with BS_PUSHLIKE is drawn as a push button that stays down.
    theme::State state = GetState();
    state.pressed = pressed_;
    if (Kind() == BS_OWNERDRAW)
        LetOwnerPaint(dc, state);
    else if (Kind() == BS_GROUPBOX)
        PaintGroup(dc);
    else if ((IsCheck() || IsRadio()) && !(Style() & BS_PUSHLIKE))
        PaintMarkAndLabel(dc, state);
    else
        PaintPushButton(dc, state);
}

void Button::LetOwnerPaint(HDC dc, theme::State state)
{
    // Font and text color are set beforehand, so an owner that only writes text gets the usual
    // look.
    SelectObject(dc, font_);
    SetTextColor(dc, state.enabled ? Colors().text : Colors().disabled_text);
    DRAWITEMSTRUCT item;
    item.CtlType = ODT_BUTTON;
    item.CtlID = GetDlgCtrlID(window_);
    item.itemAction = ODA_DRAWENTIRE;
    item.itemState = BitsIf(state.pressed, ODS_SELECTED) | BitsIf(!state.enabled, ODS_DISABLED) |
                     BitsIf(state.focused, ODS_FOCUS) | BitsIf(state.hot, ODS_HOTLIGHT);
    item.hwndItem = window_;
    item.hDC = dc;
    item.rcItem = GetClientRect(window_);
    SendMessageW(Parent(), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
}

// Joined takes BS_JOINED on both sides, a visible neighbour, equal tops and touching edges.
// Windows from 0 to 40 and from 40 to 80 are joined; a gap of one pixel parts them.
bool Button::IsJoinedTo(WindowRelation side) const
{
    const HWND other = GetWindow(window_, side);
    const RECT here = GetWindowRect(window_), there = GetWindowRect(other);
    return Style() & GetWindowLongPtrW(other, GWL_STYLE) & BS_JOINED && IsWindowVisible(other) &&
           here.top == there.top && (here.left == there.right || here.right == there.left);
}

void Button::PaintPushButton(HDC dc, theme::State state)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORBTN);
    // Joined buttons reach beyond their windows: only the ends of the row are round.
    constexpr int beyond = 6;
    const bool left = IsJoinedTo(GW_HWNDPREV), right = IsJoinedTo(GW_HWNDNEXT), on = check_ == BST_CHECKED;
    // The window cuts off what reaches beyond it, and with it the round corners there. With a
    // neighbour only on the right, a button 80 wide draws a face from 0 to 86.
    const RECT face{area.left - (left ? beyond : 0), area.top, area.right + (right ? beyond : 0), area.bottom};
    if (Style() & BS_FLAT)
        theme::DrawFlatButton(dc, face, state, on);
    else if (IsCheck() || IsRadio())
        theme::DrawToggle(dc, face, state, on);
    else
        theme::DrawButton(dc, face, state, Kind() == BS_DEFPUSHBUTTON);
    // A joined face has no edge of its own inside the window, so the seam is drawn here. The
    // button on the right of a seam draws it; one that is checked also draws its right side, to be
    // framed in full.
    const COLORREF seam = on && state.enabled ? Colors().accent : Colors().edge;
    if (left)
        theme::FillArea(dc, {area.left, area.top, area.left + 1, area.bottom}, seam);
    if (right && on)
        theme::FillArea(dc, {area.right - 1, area.top, area.right, area.bottom}, seam);
    // The default button is filled with the accent color, so the text must come from the palette
    // for that ground. The changed state also reaches PaintContents.
    if (Kind() == BS_DEFPUSHBUTTON && state.enabled && !(Style() & BS_FLAT))
        state.ground = theme::Accent;
    const theme::Palette& colors = theme::PaletteOn(state.ground);
    SetTextColor(dc, state.enabled ? colors.text : colors.disabled_text);
    PaintContents(dc, {area.left + 3, area.top + 1, area.right - 3, area.bottom - 1}, state);
}

// The picture, the text, or the picture left of the text, in the middle.
void Button::PaintContents(HDC dc, const RECT& area, theme::State state)
{
    SIZE image = ImageSize();
    // BS_ICON and BS_BITMAP show the picture alone, even if the window has a text.
    std::wstring text = Style() & (BS_ICON | BS_BITMAP) ? L"" : Text();
    if (text.empty()) {
        if (image.cx)
            PaintImage(dc, {area.left + (area.Width() - image.cx) / 2, area.top + (area.Height() - image.cy) / 2},
                       image, state);
        return;
    }
    UINT format = Style() & BS_MULTILINE ? DT_WORDBREAK : DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS;
    RECT label = area;
    if (image.cx) {
        RECT extent;
        DrawTextW(dc, text, extent, DT_SINGLELINE | DT_CALCRECT);
        // Centers picture, gap and text as one block. With an area of 100, a picture of 16, a text
        // of 40 and a gap of 4, it begins 20 from the left. A text that is too long would make
        // this negative, so the block then begins at the edge.
        label.left = std::max(area.left, area.left + (area.Width() - image.cx - theme::Gap - extent.Width()) / 2);
        PaintImage(dc, {label.left, area.top + (area.Height() - image.cy) / 2}, image, state);
        label.left += image.cx + theme::Gap;
    } else if (Style() & BS_MULTILINE) {
        // DT_VCENTER works for single lines only, so wrapped text is measured first and moved down
        // by half of what is left. Text higher than the area begins at its top.
        RECT extent = area;
        DrawTextW(dc, text, extent, DT_WORDBREAK | DT_CALCRECT);
        label.top += std::max(0, (area.Height() - extent.Height()) / 2);
    }
    if (!image.cx)
        format |= Style() & BS_RIGHT ? DT_RIGHT : Style() & BS_LEFT ? DT_LEFT : DT_CENTER;
    DrawTextW(dc, text, label, format);
}

// Without a picture the width is 0, which is what callers test for.
SIZE Button::ImageSize() const
{
    if (icon_)
        return GetIconSize(icon_);
    BITMAP size;
    if (bitmap_ && GetObjectW(bitmap_, size))
        return {size.bmWidth, size.bmHeight};
    return {};
}

void Button::PaintImage(HDC dc, POINT corner, SIZE size, theme::State state)
{
    if (icon_)
        return theme::DrawIcon(dc, {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy}, icon_, state);
    cairo_t* cr = DcCairo(dc);
    cairo_save(cr);
    const RECT inside = GetClientRect(window_);
    const int edge = state.focused ? 3 : 1; // a picture as large as the button leaves it visible
    // Keeps a bitmap off the border and, with the focus, off its ring: a button of 40 by 20 leaves
    // 38 by 18, or 34 by 14 with the focus. Saving and restoring keeps the clip from affecting
    // later drawing.
    cairo_rectangle(cr, inside.left + edge, inside.top + edge, inside.Width() - 2 * edge, inside.Height() - 2 * edge);
    cairo_clip(cr);
    cairo_set_source_surface(cr, GetBitmapSurface(bitmap_), corner.x, corner.y);
    cairo_paint_with_alpha(cr, state.enabled ? 1 : theme::DimmedPicture);
    cairo_restore(cr);
}

void Button::PaintMarkAndLabel(HDC dc, theme::State state)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORSTATIC);
    // The mark stands at the left edge, halfway down, and the label takes the rest of the width.
    int top = area.top + (area.Height() - theme::MarkSize) / 2;
    RECT mark{area.left, top, area.left + theme::MarkSize, top + theme::MarkSize};
    if (IsRadio())
        theme::DrawRadioButton(dc, mark, check_ == BST_CHECKED, state);
    else
        theme::DrawCheckBox(dc, mark,
                            check_ == BST_CHECKED         ? theme::Mark::Checked
                            : check_ == BST_INDETERMINATE ? theme::Mark::Mixed
                                                          : theme::Mark::None,
                            state);
    if (!state.enabled)
        SetTextColor(dc, Colors().disabled_text);
    RECT label{mark.right + theme::Gap, area.top, area.right, area.bottom};
    // A picture goes between mark and text and moves the text to the right.
    if (SIZE image = ImageSize(); image.cx) {
        PaintImage(dc, {label.left, area.top + (area.Height() - image.cy) / 2}, image, state);
        label.left += image.cx + theme::Gap;
    }
    std::wstring text = Text();
    if (text.empty())
        return;
    UINT format = Style() & BS_MULTILINE ? DT_WORDBREAK : DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS;
    DrawTextW(dc, text, label, format);
}

void Button::PaintGroup(HDC dc)
{
    // Only the frame and the title: what the group holds may lie under this window.
    RECT area = GetClientRect(window_);
    SelectObject(dc, font_);
    SetTextColor(dc, Colors().text);
    // The parent may change the colors of dc here. Its brush isn't used, as nothing is filled, and
    // the color for disabled text comes afterwards so that it wins.
    SendMessageW(Parent(), WM_CTLCOLORSTATIC, reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(window_));
    SetBkMode(dc, TRANSPARENT);
    if (!IsWindowEnabled(window_))
        SetTextColor(dc, Colors().disabled_text);

    std::wstring text = Text();
    RECT title;
    if (!text.empty())
        DrawTextW(dc, text, title, DT_SINGLELINE | DT_NOPREFIX | DT_CALCRECT);
    title = {area.left + 8, area.top, std::min(area.left + 8 + title.Width(), area.right - 8),
             area.top + title.Height()};
    // The frame's upper line runs through the middle of the title: a title 16 high moves it down
    // by 8.
    area.top += title.Height() / 2;

    cairo_t* cr = DcCairo(dc);
    cairo_save(cr);
    if (!text.empty()) { // the line makes room for the title
        cairo_rectangle(cr, area.left, title.top, area.Width(), area.bottom - title.top);
        // The width is negative, so this rectangle runs against the first one and, by cairo's
        // winding rule, cuts a hole into it. A title from 8 to 48 starts it at 52 with a width of
        // -48, which spares 4 pixels on either side.
        cairo_rectangle(cr, title.right + 4, title.top, title.left - title.right - 8, title.Height());
        cairo_clip(cr);
    }
    theme::DrawFrame(dc, area, Colors().line);
    cairo_restore(cr);
    // Drawn after the clip is gone, since the title stands in the hole that the clip left out.
    if (!text.empty())
        DrawTextW(dc, text, title, DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
}

} // namespace

void RegisterButton()
{
    RegisterControl<Button>(WC_BUTTON);
}
