// The standard controls: names of their window classes, styles, messages, notifications and records.
//
// A control tells its parent what happened: buttons, edit boxes and drop lists by WM_COMMAND (notification code and
// control id in the first parameter), scroll bars and trackbars by WM_HSCROLL and WM_VSCROLL, the others by WM_NOTIFY
// with a record that begins with NMHDR. All of them take WM_SETFONT, WM_ENABLE and the window's text.
#pragma once

#include "platform/controls/image_list.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/window.h"

inline constexpr wchar_t WC_BUTTON[] = L"BUTTON";
inline constexpr wchar_t WC_STATIC[] = L"STATIC";
inline constexpr wchar_t WC_EDIT[] = L"EDIT";
inline constexpr wchar_t WC_COMBOBOX[] = L"COMBOBOX";
inline constexpr wchar_t WC_SCROLLBAR[] = L"SCROLLBAR";
inline constexpr wchar_t WC_LISTVIEW[] = L"SysListView32";
inline constexpr wchar_t WC_TREEVIEW[] = L"SysTreeView32";
inline constexpr wchar_t WC_TABCONTROL[] = L"SysTabControl32";
inline constexpr wchar_t TRACKBAR_CLASS[] = L"msctls_trackbar32";
inline constexpr wchar_t UPDOWN_CLASS[] = L"msctls_updown32";
inline constexpr wchar_t PROGRESS_CLASS[] = L"msctls_progress32";
inline constexpr wchar_t TOOLTIPS_CLASS[] = L"tooltips_class32";

// Makes the classes known; OpenPlatform calls it.
void RegisterStandardControls();

// ---- What several controls share ----

struct NMHDR {
    HWND hwndFrom = nullptr;
    WPARAM idFrom = 0;
    int code = 0;
};

enum : int {
    NM_CLICK = -2,
    NM_DBLCLK = -3,
    NM_RETURN = -4,
    NM_RCLICK = -5,
    NM_RDBLCLK = -6,
};

// WM_DRAWITEM and WM_MEASUREITEM, of controls and menus.
enum : UINT { ODT_MENU = 1, ODT_BUTTON, ODT_COMBOBOX, ODT_LISTVIEW, ODT_STATIC };
enum : UINT { ODA_DRAWENTIRE = 1 };
enum : UINT {
    ODS_SELECTED = 0x01, // a pressed button, a chosen row
    ODS_GRAYED = 0x02,   // a disabled menu item
    ODS_DISABLED = 0x04,
    ODS_CHECKED = 0x08,
    ODS_FOCUS = 0x10,
    ODS_HOTLIGHT = 0x40,      // under the mouse
    ODS_COMBOBOXEDIT = 0x1000 // the closed part of a drop list
};

struct DRAWITEMSTRUCT {
    UINT CtlType = 0;
    UINT CtlID = 0; // 0 for menus
    UINT itemID = 0;
    UINT itemAction = 0;
    UINT itemState = 0;
    HWND hwndItem = nullptr;
    HDC hDC = nullptr;
    RECT rcItem;
    uintptr_t itemData = 0;
    size_t accessKey = SIZE_MAX; // where the underlined letter of a menu item's text stands
};

struct MEASUREITEMSTRUCT {
    UINT CtlType = 0;
    UINT CtlID = 0;
    UINT itemID = 0;
    UINT itemWidth = 0;
    UINT itemHeight = 0;
    uintptr_t itemData = 0;
};

// ---- Button ----

enum : UINT { // the kind is one of the first ones
    BS_PUSHBUTTON = 0,
    BS_DEFPUSHBUTTON = 1,
    BS_CHECKBOX = 2,
    BS_AUTOCHECKBOX = 3,
    BS_RADIOBUTTON = 4,
    BS_3STATE = 5,
    BS_AUTO3STATE = 6,
    BS_GROUPBOX = 7,
    BS_AUTORADIOBUTTON = 8,
    BS_OWNERDRAW = 9,
    BS_TYPEMASK = 15,
    BS_ICON = 0x40,
    BS_BITMAP = 0x80,
    BS_LEFT = 0x100,
    BS_RIGHT = 0x200,
    BS_MULTILINE = 0x400,
    BS_PUSHLIKE = 0x800, // a check box or radio button that looks like a push button
    BS_NOTIFY = 0x1000,  // also BN_SETFOCUS, BN_KILLFOCUS and BN_DBLCLK
    BS_FLAT = 0x2000,    // shows a face only under the mouse, and while it is on
    BS_JOINED = 0x4000,  // one piece with the joined buttons that touch it left and right
};

enum : UINT {
    BM_GETCHECK = 0x2000,
    BM_SETCHECK, // BST_UNCHECKED, BST_CHECKED or BST_INDETERMINATE
    BM_GETSTATE, // BST_ bits
    BM_SETSTYLE, // the kind, redraw
    BM_CLICK,
    BM_GETIMAGE, // IMAGE_BITMAP or IMAGE_ICON
    BM_SETIMAGE, // the same, and the handle; answers the previous one. The caller keeps both
};

enum : UINT { BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8, BST_HOT = 16 };

enum : UINT { BN_CLICKED = 0, BN_DBLCLK = 5, BN_SETFOCUS = 6, BN_KILLFOCUS = 7 };

// ---- Static text and pictures ----

enum : UINT { // the kind is one of the first ones
    SS_LEFT = 0,
    SS_CENTER = 1,
    SS_RIGHT = 2,
    SS_ICON = 3,
    SS_LEFTNOWORDWRAP = 5,
    SS_ETCHEDHORZ = 6, // a dividing line
    SS_OWNERDRAW = 8,
    SS_HEADER = 9, // the title of a section
    SS_TYPEMASK = 15,
    SS_NOTIFY = 0x100, // takes clicks and reports them
    SS_CENTERIMAGE = 0x200,
    SS_ENDELLIPSIS = 0x400,
};

enum : UINT { STN_CLICKED = 0, STN_DBLCLK = 1 };

// ---- Edit box ----

enum : UINT {
    ES_LEFT = 0,
    ES_CENTER = 1,
    ES_RIGHT = 2,
    ES_MULTILINE = 0x04,
    ES_UPPERCASE = 0x08,
    ES_LOWERCASE = 0x10,
    ES_PASSWORD = 0x20,
    ES_AUTOHSCROLL = 0x80, // several lines don't wrap
    ES_NOHIDESEL = 0x100,
    ES_READONLY = 0x800,
    ES_WANTRETURN = 0x1000, // Enter begins a new line, also in a dialog
    ES_NUMBER = 0x2000,
    ES_EDGELESS = 0x4000, // part of another control
};

enum : UINT {
    EM_GETSEL = 0x2080, // addresses of two ints, either may be null
    EM_SETSEL,          // from, to; 0 and -1 select all, -1 and any other value nothing
    EM_SETLIMITTEXT,    // of what the user types; 0: none
    EM_SETREADONLY,
    EM_GETLINECOUNT, // lines as shown
    EM_POSFROMCHAR,  // low word x, high word y
    EM_CHARFROMPOS,  // the same the other way; answers the character
};

enum : UINT {
    EN_SETFOCUS = 0x100,
    EN_KILLFOCUS = 0x200,
    EN_CHANGE = 0x300, // also after SetWindowTextW
    EN_MAXTEXT = 0x500,
};

// ---- Drop list and combo box ----

enum : UINT {
    CBS_DROPDOWN = 2,     // with an edit box
    CBS_DROPDOWNLIST = 3, // the user can only choose
    CBS_OWNERDRAWFIXED = 0x10,
    CBS_SORT = 0x100,
};

enum : UINT {
    CB_ADDSTRING = 0x2100,
    CB_INSERTSTRING, // -1: at the end
    CB_DELETESTRING,
    CB_RESETCONTENT,
    CB_GETCOUNT,
    CB_GETCURSEL,
    CB_SETCURSEL, // -1: none
    CB_GETLBTEXTLEN,
    CB_GETLBTEXT,       // the room must hold the text and its end
    CB_FINDSTRINGEXACT, // whole text in any case; after the given row, -1: from the first
    CB_SHOWDROPDOWN,
    CB_GETDROPPEDSTATE,
    CB_SETITEMHEIGHT,   // -1: the closed part; 0: the rows
    CB_SETDROPPEDWIDTH, // at least
};

inline constexpr int CB_ERR = -1;

enum : UINT {
    CBN_SELCHANGE = 1,
    CBN_SETFOCUS = 3,
    CBN_KILLFOCUS = 4,
    CBN_EDITCHANGE = 5,
    CBN_DROPDOWN = 7,
    CBN_CLOSEUP = 8,
    CBN_SELENDOK = 9, // before CBN_CLOSEUP
    CBN_SELENDCANCEL = 10,
};

// ---- List view ----

enum : UINT {
    LVS_ICON = 0, // large pictures with the text below
    LVS_REPORT = 1,
    LVS_TYPEMASK = 3,
    LVS_SINGLESEL = 0x04,
    LVS_SHOWSELALWAYS = 0x08,
    LVS_SORTASCENDING = 0x10,
    LVS_SORTDESCENDING = 0x20,
    LVS_OWNERDRAWFIXED = 0x40, // rows of the report
    LVS_NOCOLUMNHEADER = 0x80,
};

enum : UINT {
    LVS_EX_GRIDLINES = 1,
    LVS_EX_CHECKBOXES = 2,
    LVS_EX_FULLROWSELECT = 4,
    LVS_EX_HEADERDRAGDROP = 8, // columns can be moved
};

enum : UINT { LVCF_FMT = 1, LVCF_WIDTH = 2, LVCF_TEXT = 4 };
enum : int { LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2 };

struct LVCOLUMNW {
    UINT mask = 0;
    int fmt = 0;
    int cx = 0;
    wchar_t* pszText = nullptr;
};

enum : UINT { LVIF_TEXT = 1, LVIF_IMAGE = 2, LVIF_PARAM = 4, LVIF_STATE = 8, LVIF_INDENT = 16 };
enum : UINT {
    LVIS_FOCUSED = 1,
    LVIS_SELECTED = 2,
    LVIS_DROPHILITED = 4,
    LVIS_STATEIMAGEMASK = 0xF000, // with LVS_EX_CHECKBOXES: 0x1000 unchecked, 0x2000 checked
};

struct LVITEMW {
    UINT mask = 0;
    int iItem = 0;
    int iSubItem = 0;
    UINT state = 0;
    UINT stateMask = 0;
    wchar_t* pszText = nullptr;
    int cchTextMax = 0; // room for the text when it is read
    int iImage = 0;
    LPARAM lParam = 0;
    int iIndent = 0; // in picture widths
};

enum : UINT { LVHT_NOWHERE = 1, LVHT_ONITEMICON = 2, LVHT_ONITEMLABEL = 4, LVHT_ONITEMSTATEICON = 8 };

enum : UINT {
    LVM_INSERTCOLUMNW = 0x2200, // index, LVCOLUMNW
    LVM_GETCOLUMNWIDTH,
    LVM_SETCOLUMNWIDTH, // LVSCW_ values fit the width to the texts
    LVM_GETCOLUMNORDERARRAY,
    LVM_INSERTITEMW, // answers the new row's index
    LVM_SETITEMW,
    LVM_GETITEMW,
    LVM_SETITEMTEXTW, // row, LVITEMW with sub-item and text
    LVM_GETITEMTEXTW, // the same; answers the length
    LVM_DELETEALLITEMS,
    LVM_GETITEMCOUNT,
    LVM_SETITEMSTATE,  // row (-1: all), LVITEMW with state and mask
    LVM_GETITEMSTATE,  // row, mask
    LVM_GETNEXTITEM,   // after this row (-1: from the first), LVNI_ bits
    LVM_ENSUREVISIBLE, // row, whether a part is enough
    LVM_SCROLL,        // pixels across, pixels down
    LVM_GETTOPINDEX,
    LVM_GETITEMRECT,              // row, RECT; its left says which part (LVIR_)
    LVM_SETIMAGELIST,             // LVSIL_NORMAL for icons, LVSIL_SMALL for rows
    LVM_SETEXTENDEDLISTVIEWSTYLE, // which bits (0: all), their values
    LVM_SETSORTMARK,              // column (-1: none), whether it falls: the small arrow in its title
};

enum : int { LVSCW_AUTOSIZE = -1 };
enum : int { LVIR_BOUNDS = 0, LVIR_ICON = 1, LVIR_LABEL = 2 };
enum : UINT { LVNI_FOCUSED = 1, LVNI_SELECTED = 2 };
enum : UINT { LVSIL_NORMAL = 0, LVSIL_SMALL = 1 };

enum : int {
    LVN_ITEMCHANGED = -100,  // NMLISTVIEW
    LVN_DELETEITEM = -101,   // NMLISTVIEW
    LVN_COLUMNCLICK = -102,  // NMLISTVIEW with the column in iSubItem
    LVN_BEGINDRAG = -103,    // NMLISTVIEW
    LVN_KEYDOWN = -104,      // NMKEY
    LVN_ITEMACTIVATE = -105, // double click or Enter
};

struct NMLISTVIEW {
    NMHDR hdr;
    int iItem = -1;
    int iSubItem = 0;
    UINT uNewState = 0;
    UINT uOldState = 0;
    UINT uChanged = 0; // LVIF_ bits
    POINT ptAction;
    LPARAM lParam = 0;
};

struct NMKEY {
    NMHDR hdr;
    UINT nVKey = 0;
};

// ---- Tree ----

struct TreeItem;
using HTREEITEM = TreeItem*;
inline const HTREEITEM TVI_ROOT = nullptr; // the parent of the topmost items

// Where a new item goes among its siblings; any other value: behind that item.
inline const HTREEITEM TVI_LAST = nullptr;
inline const HTREEITEM TVI_FIRST = reinterpret_cast<HTREEITEM>(intptr_t{-1});
inline const HTREEITEM TVI_SORT = reinterpret_cast<HTREEITEM>(intptr_t{-2});

enum : UINT {
    TVS_HASBUTTONS = 1,    // marks to fold and unfold
    TVS_SHOWSELALWAYS = 2, // the selection is also seen without the focus
    TVS_FULLROWSELECT = 4,
};

enum : UINT {
    TVIF_TEXT = 1,
    TVIF_IMAGE = 2,
    TVIF_PARAM = 4,
    TVIF_STATE = 8,
    TVIF_SELECTEDIMAGE = 16,
    TVIF_CHILDREN = 32, // cChildren: shows the expand mark before there are children
};
enum : UINT {
    TVIS_SELECTED = 2,
    TVIS_DROPHILITED = 4,
    TVIS_BOLD = 8,
    TVIS_EXPANDED = 16,
};

struct TVITEMW {
    UINT mask = 0;
    HTREEITEM hItem = nullptr;
    UINT state = 0;
    UINT stateMask = 0;
    wchar_t* pszText = nullptr;
    int cchTextMax = 0; // room for the text when it is read
    int iImage = 0;
    int iSelectedImage = 0;
    int cChildren = 0;
    LPARAM lParam = 0;
};

struct TVINSERTSTRUCTW {
    HTREEITEM hParent = TVI_ROOT;
    HTREEITEM hInsertAfter = TVI_LAST;
    TVITEMW item;
};

// Gets the items' parameters and lParam; below 0 when the first comes first.
using PFNTVCOMPARE = int (*)(LPARAM, LPARAM, LPARAM);
struct TVSORTCB {
    HTREEITEM hParent = TVI_ROOT;
    PFNTVCOMPARE lpfnCompare = nullptr;
    LPARAM lParam = 0;
};

enum : UINT {
    TVHT_NOWHERE = 1,
    TVHT_ONITEMICON = 2,
    TVHT_ONITEMLABEL = 4,
    TVHT_ONITEMBUTTON = 8,
};

enum : UINT {
    TVM_INSERTITEMW = 0x2300, // TVINSERTSTRUCTW; answers the item
    TVM_DELETEITEM,           // TVI_ROOT: all
    TVM_EXPAND,               // TVE_, item
    TVM_GETCOUNT,
    TVM_GETNEXTITEM, // TVGN_, item
    TVM_SELECTITEM,  // TVGN_CARET or TVGN_DROPHILITE, item
    TVM_GETITEMW,
    TVM_GETITEMRECT, // item, RECT; its left says whether only the text's. False when it can't be seen
    TVM_ENSUREVISIBLE,
    TVM_SETIMAGELIST,
    TVM_SORTCHILDRENCB, // TVSORTCB
};

enum : UINT { TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3 };
enum : UINT {
    TVGN_ROOT = 0,
    TVGN_NEXT,
    TVGN_PREVIOUS,
    TVGN_PARENT,
    TVGN_CHILD,
    TVGN_FIRSTVISIBLE,
    TVGN_NEXTVISIBLE,
    TVGN_PREVIOUSVISIBLE,
    TVGN_DROPHILITE,
    TVGN_CARET // the selected item
};

enum : int {
    TVN_SELCHANGINGW = -400, // true keeps the old selection
    TVN_SELCHANGEDW = -401,
    TVN_ITEMEXPANDINGW = -403, // true keeps the item as it is
    TVN_ITEMEXPANDEDW = -404,
    TVN_BEGINDRAGW = -405,
    TVN_DELETEITEMW = -406,
    TVN_KEYDOWN = -407, // NMKEY
};

struct NMTREEVIEWW {
    NMHDR hdr;
    UINT action = 0; // TVE_ for expanding; TVC_ for selecting
    TVITEMW itemOld;
    TVITEMW itemNew;
    POINT ptDrag;
};
enum : UINT { TVC_UNKNOWN = 0, TVC_BYMOUSE = 1, TVC_BYKEYBOARD = 2 };

// ---- Tabs ----

enum : UINT { TCIF_TEXT = 1, TCIF_PARAM = 4 };

struct TCITEMW {
    UINT mask = 0;
    wchar_t* pszText = nullptr;
    int cchTextMax = 0; // room for the text when it is read
    LPARAM lParam = 0;
};

enum : UINT {
    TCM_INSERTITEMW = 0x2400, // index, TCITEMW; answers the index
    TCM_GETITEMW,
    TCM_GETITEMCOUNT,
    TCM_GETCURSEL,
    TCM_SETCURSEL, // sends no notification
    TCM_GETITEMRECT,
};

enum : int { TCN_SELCHANGE = -551, TCN_SELCHANGING = -552 }; // the second, answered with true, keeps the tab

// ---- Trackbar ----

enum : UINT { TBS_HORZ = 0, TBS_VERT = 1, TBS_AUTOTICKS = 2 };

enum : UINT {
    TBM_GETPOS = 0x2500,
    TBM_SETPOS,      // redraw, position
    TBM_SETRANGEMIN, // redraw, value
    TBM_SETRANGEMAX,
    TBM_SETTICFREQ,
};

// Requests in WM_HSCROLL and WM_VSCROLL, the position in the high word for the thumb's.
enum : UINT {
    TB_LINEUP = 0,
    TB_LINEDOWN = 1,
    TB_PAGEUP = 2,
    TB_PAGEDOWN = 3,
    TB_THUMBPOSITION = 4,
    TB_THUMBTRACK = 5,
    TB_TOP = 6,
    TB_BOTTOM = 7,
    TB_ENDTRACK = 8,
};

inline constexpr int TBN_MOVED = -600; // the same again by WM_NOTIFY

// ---- Up-down arrows ----

enum : UINT {
    UDS_ALIGNRIGHT = 1, // they stand at the right in an edit box and look like a part of it
    UDS_HORZ = 2,
};

enum : UINT {
    UDM_SETRANGE = 0x2600, // low word the up arrow's end, high word the down arrow's end, both signed
    UDM_SETPOS,
};

inline constexpr int UDN_DELTAPOS = -700; // NMUPDOWN, also at the end of the range. True: the position stays

struct NMUPDOWN {
    NMHDR hdr;
    int iPos = 0;
    int iDelta = 0;
};

// ---- Progress bar ----

enum : UINT { PBS_MARQUEE = 8 };

enum : UINT {
    PBM_SETRANGE32 = 0x2700, // lowest, highest
    PBM_SETPOS,              // answers the previous one
    PBM_GETPOS,
    PBM_SETMARQUEE, // whether it runs, milliseconds between steps
};

// ---- Scroll bar ----

enum : UINT { SBS_HORZ = 0, SBS_VERT = 1 };

// Requests in WM_HSCROLL and WM_VSCROLL, the position in the high word for the thumb's.
enum : UINT {
    SB_LINEUP = 0,
    SB_LINEDOWN = 1,
    SB_PAGEUP = 2,
    SB_PAGEDOWN = 3,
    SB_THUMBPOSITION = 4,
    SB_THUMBTRACK = 5,
    SB_TOP = 6,
    SB_BOTTOM = 7,
    SB_ENDSCROLL = 8,
};

enum : UINT { SIF_RANGE = 1, SIF_PAGE = 2, SIF_POS = 4, SIF_TRACKPOS = 16 };

struct SCROLLINFO {
    UINT fMask = 0;
    int nMin = 0;
    int nMax = 0;
    UINT nPage = 0; // the thumb's length; the position then ends at nMax - nPage + 1
    int nPos = 0;
    int nTrackPos = 0; // while the thumb is dragged
};

int SetScrollInfo(HWND bar, const SCROLLINFO&, bool redraw); // the position it has then
bool GetScrollInfo(HWND bar, SCROLLINFO&);
int SetScrollPos(HWND bar, int position, bool redraw); // the previous one
int GetScrollPos(HWND bar);

// ---- Tooltip ----

enum : UINT { TTS_ALWAYSTIP = 1, TTS_NOPREFIX = 2 };
enum : UINT { TTF_IDISHWND = 1, TTF_SUBCLASS = 2 }; // the tool is a window; the tooltip watches its mouse by itself

// Text instead of which TTN_GETDISPINFOW asks for it each time.
inline wchar_t* const LPSTR_TEXTCALLBACKW = reinterpret_cast<wchar_t*>(intptr_t{-1});

struct TOOLINFOW {
    UINT uFlags = 0;
    HWND hwnd = nullptr; // gets the notifications
    uintptr_t uId = 0;   // the window with TTF_IDISHWND, else a number of the owner's
    RECT rect;           // without TTF_IDISHWND
    HINSTANCE hinst = nullptr;
    wchar_t* lpszText = nullptr;
    LPARAM lParam = 0;
};

enum : UINT {
    TTM_ACTIVATE = 0x2800,
    TTM_ADDTOOLW,
    TTM_UPDATETIPTEXTW,
};

inline constexpr int TTN_GETDISPINFOW = -530;

struct NMTTDISPINFOW {
    NMHDR hdr;
    wchar_t* lpszText = nullptr; // a text that lives on, or szText
    wchar_t szText[256] = {};
    HINSTANCE hinst = nullptr;
    UINT uFlags = 0;
    LPARAM lParam = 0;
};
