// Labels, pictures and dividing lines.
#include "platform/controls/private/control.h"

namespace {

class Static : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    // The kind is a number in the low bits of the style, not a set of flags, so it is compared as
    // a whole.
    UINT Kind() const { return Style() & SS_TYPEMASK; }
    void Paint(HDC dc, const RECT& dirty) override;
    void PaintText(HDC dc, const RECT& area);
};

LRESULT Static::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    // Without SS_NOTIFY the mouse goes through to what lies below, so the click commands further
    // down are for labels that have the style.
    case WM_NCHITTEST: return Style() & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_MOUSEMOVE: return 0; // looks the same under the mouse
    case WM_LBUTTONDOWN: SendCommand(STN_CLICKED); return 0;
    case WM_LBUTTONDBLCLK: SendCommand(STN_DBLCLK); return 0;
    default: return Control::OnMessage(message, first, second);
    }
}

void Static::Paint(HDC dc, const RECT&)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORSTATIC);
    switch (Kind()) {
    case SS_ETCHEDHORZ: {
        // One pixel high: in a height of 9 it fills row 4.
        int middle = area.Height() / 2;
        theme::FillArea(dc, {area.left, middle, area.right, middle + 1}, Colors().line);
        break;
    }
    case SS_HEADER: theme::DrawSectionHeader(dc, area, Text(), GetState()); break;
    case SS_ICON: break; // room for a picture
    case SS_OWNERDRAW: {
        DRAWITEMSTRUCT item;
        item.CtlType = ODT_STATIC;
        item.CtlID = GetDlgCtrlID(window_);
        item.itemAction = ODA_DRAWENTIRE;
        item.itemState = BitsIf(!IsWindowEnabled(window_), ODS_DISABLED);
        item.hwndItem = window_;
        item.hDC = dc;
        item.rcItem = area;
        // The parent draws into the same `dc`, on top of the ground filled above, and before this
        // call returns; `item` lives no longer than that.
        SendMessageW(Parent(), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
        break;
    }
    default: PaintText(dc, area); break;
    }
}

void Static::PaintText(HDC dc, const RECT& area)
{
    std::wstring text = Text();
    if (text.empty())
        return;
    // Kinds other than centre and right start at the left.
    UINT format = Kind() == SS_CENTER ? DT_CENTER : Kind() == SS_RIGHT ? DT_RIGHT : DT_LEFT;
    // Text centred in height is a single line. Other text wraps at words, unless its kind forbids
    // it or it is to end in an ellipsis, which again needs a single line.
    if (Style() & SS_CENTERIMAGE)
        format |= DT_SINGLELINE | DT_VCENTER;
    else if (Kind() != SS_LEFTNOWORDWRAP && !(Style() & SS_ENDELLIPSIS))
        format |= DT_WORDBREAK;
    if (Style() & SS_ENDELLIPSIS)
        format |= DT_SINGLELINE | DT_END_ELLIPSIS;
    if (!IsWindowEnabled(window_))
        SetTextColor(dc, Colors().disabled_text);
    // DT_NOPREFIX draws an ampersand as it is instead of underlining the letter behind it.
    DrawTextW(dc, text, area, format | DT_EXPANDTABS | DT_NOPREFIX);
}

} // namespace

void RegisterStatic()
{
    RegisterControl<Static>(WC_STATIC);
}
