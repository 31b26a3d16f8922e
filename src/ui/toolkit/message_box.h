// Questions, warnings and errors. Any thread may ask.
#pragma once

#include "platform/system/format.h"
#include "platform/windows/dialog.h"
#include "ui/toolkit/window.h"

#include <string>
#include <string_view>

struct CVX_MessageBox {
    CVX_Window owner{};
    UINT style = MB_OK; // buttons and icon: MB_ bits
    // In place of the system's words; empty: those.
    std::wstring yes_text{}, no_text{}, cancel_text{};
    UINT default_button = MB_DEFBUTTON2; // MB_DEFBUTTON1, which is Yes, wherever No loses work
};

// The pressed button (IDOK, IDCANCEL, IDYES, IDNO), 0 when the box can't be shown.
int ShowMessageBoxText(const CVX_MessageBox& box, std::wstring_view caption, std::wstring_view text);

// The text is a format for the arguments. Names and texts from outside are always arguments.
template<class... Arguments>
int ShowMessageBox(const CVX_MessageBox& box, std::wstring_view caption, std::wstring_view text,
                   const Arguments&... arguments)
{
    return ShowMessageBoxText(box, caption, Format(text, arguments...));
}

// A text that is missing is empty.
template<class... Arguments>
int ShowMessageBoxById(const CVX_MessageBox& box, TextId caption_id, TextId text_id, const Arguments&... arguments)
{
    return ShowMessageBox(box, ProgramText(caption_id), ProgramText(text_id), arguments...);
}

template<class... Arguments>
void ShowErrorMessage(CVX_Window owner, std::wstring_view caption, std::wstring_view text,
                      const Arguments&... arguments)
{
    ShowMessageBoxText({owner, MB_ICONERROR}, caption, Format(text, arguments...));
}

template<class... Arguments>
void ShowErrorMessageById(CVX_Window owner, TextId caption_id, TextId text_id, const Arguments&... arguments)
{
    ShowMessageBoxById({owner, MB_ICONERROR}, caption_id, text_id, arguments...);
}
