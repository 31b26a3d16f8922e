// Dialogs: windows made from a template, with Tab, Enter, Escape and access keys; message boxes; accelerators.
#pragma once

#include "platform/system/resource.h"
#include "platform/windows/window.h"

#include <string>
#include <string_view>
#include <vector>

// ---- Templates ----

struct DialogItem {
    int id = -1;
    std::wstring window_class, text;
    UINT style = 0, extended_style = 0; // WS_CHILD is added
    int x = 0, y = 0, width = 0, height = 0;
};

struct DialogTemplate {
    std::wstring title;
    UINT style = 0, extended_style = 0;
    int x = 0, y = 0, width = 0, height = 0; // of the client area
    bool in_pixels = false;                  // all positions; else dialog units
    std::vector<DialogItem> items;
};

inline constexpr UINT DS_CENTER = 0x0800;  // over its owner, or on the screen
inline constexpr UINT DS_CONTROL = 0x0400; // a page of another dialog: Tab, Enter and Escape are that dialog's

// A horizontal dialog unit is a quarter of cx, a vertical one an eighth of cy.
SIZE GetDialogBaseUnits();
void MapDialogRect(RECT&); // dialog units to pixels

// ---- Dialogs ----

// Answers 0 for what the dialog is to handle by itself. WM_INITDIALOG brings the creation parameter; the answer 0 says
// that the procedure has set the focus.
using DLGPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);

// Modal: returns what EndDialog was given, -1 when the dialog can't be made. The parent's window takes no input
// meanwhile, nor do those that `others` names.
intptr_t DialogBoxParamW(HINSTANCE, DialogId, HWND parent, DLGPROC, LPARAM parameter,
                         const std::vector<HWND>& others = {});
intptr_t DialogBoxIndirectParamW(const DialogTemplate&, HWND parent, DLGPROC, LPARAM parameter,
                                 const std::vector<HWND>& others = {});
bool EndDialog(HWND dialog, intptr_t result);

// Modeless: the message loop offers its messages to IsDialogMessageW. Shown only with WS_VISIBLE.
HWND CreateDialogParamW(HINSTANCE, DialogId, HWND parent, DLGPROC, LPARAM parameter);
HWND CreateDialogIndirectParamW(const DialogTemplate&, HWND parent, DLGPROC, LPARAM parameter);

// Handles the message when it is for the dialog or its items: keys that move the focus or press a button, else its
// usual dispatch. False when it belongs to another window.
bool IsDialogMessageW(HWND dialog, const MSG&);

HWND GetNextDlgTabItem(HWND dialog, HWND item, bool backwards);
HWND GetNextDlgGroupItem(HWND item, bool backwards);

// Every top-level window, or those that the owner has.
std::vector<HWND> GetTopLevelWindows(HWND owner = nullptr);

// Disables windows while something else is modal, and enables exactly those that it disabled again. Dialogs and message
// boxes do it by themselves.
class ModalRun {
public:
    explicit ModalRun(const std::vector<HWND>& windows);
    ~ModalRun();
    ModalRun(const ModalRun&) = delete;
    ModalRun& operator=(const ModalRun&) = delete;

private:
    std::vector<HWND> disabled_;
};

// ---- Message boxes ----

// MB_OK and the icons stand in platform/windows/window.h.
enum : UINT {
    MB_OKCANCEL = 1,
    MB_ABORTRETRYIGNORE = 2,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_RETRYCANCEL = 5,
    MB_TYPEMASK = 0x0F,
    MB_ICONMASK = 0xF0,
    MB_DEFBUTTON1 = 0,
    MB_DEFBUTTON2 = 0x100,
    MB_DEFBUTTON3 = 0x200,
    MB_DEFBUTTON4 = 0x300,
    MB_DEFMASK = 0xF00,
    MB_STRANGER = 0x1000, // asks, and the user may be typing or drawing: takes nothing of that for an answer
    MB_TASKMODAL = 0x2000,
    MB_SETFOREGROUND = 0x10000,
    MB_TOPMOST = 0x40000,
};

enum : int {
    IDOK = 1,
    IDCANCEL = 2,
    IDABORT = 3,
    IDRETRY = 4,
    IDIGNORE = 5,
    IDYES = 6,
    IDNO = 7,
};

// The id of the button that was pressed. The buttons are the box's items of these ids: the activation hook may give
// them other texts, and the box makes room for them.
int MessageBoxW(HWND owner, std::wstring_view text, std::wstring_view caption, UINT style);

// ---- Accelerators ----

struct AcceleratorTable;
using HACCEL = const AcceleratorTable*;

HACCEL LoadAcceleratorsW(HINSTANCE, AcceleratorsId); // kept: the same handle each time
// True when the message is a key of the table: the window got its command, unless its menu has the item disabled.
bool TranslateAcceleratorW(HWND, HACCEL, const MSG&);
