#include "ui/main_window/web_addresses.h"

#include "platform/windows/shell.h"
#include "resources/strings/main_window.h"
#include "ui/toolkit/message_box.h"

void OpenInBrowser(CVX_Window owner, const std::wstring& file_or_address)
{
    if (!ShellExecuteW(file_or_address))
        ShowErrorMessageById(owner, text::Error, text::NoBrowser, file_or_address);
}
