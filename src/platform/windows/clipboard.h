// What programs copy and paste, and files that are dropped on windows. For the user-interface thread.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum : UINT {
    CF_TEXT = 1, // other programs' texts of any kind come as CF_UNICODETEXT
    CF_BITMAP = 2,
    CF_OEMTEXT = 7,
    CF_UNICODETEXT = 13,
};
// The same number for the same name; 0 without a name. Other programs' drawings come as "image/svg+xml", and files as
// "text/uri-list": their paths, one on each line.
UINT RegisterClipboardFormatW(std::wstring_view name);

// Everything else happens between these two. False when it is open already.
bool OpenClipboard();
bool CloseClipboard(); // now other programs see what was set

// Reading. Formats come in the order in which their owner prefers them.
std::vector<UINT> GetClipboardFormats();
std::optional<std::wstring> GetClipboardText();
// CF_BITMAP: a header of 40 bytes and the rows, the lowest first, 32 bits per pixel; white where nothing was.
std::optional<std::string> GetClipboardData(UINT format);

// Writing: false unless the clipboard was emptied before.
bool EmptyClipboard();
bool SetClipboardText(std::wstring_view text);
bool SetClipboardData(UINT registered_format, std::string data);

// WM_CLIPBOARDUPDATE after every change, by whatever program.
bool AddClipboardFormatListener(HWND);
bool RemoveClipboardFormatListener(HWND);

// What WM_DROPFILES brings. It lives while the message is handled.
struct DroppedFiles {
    std::vector<std::wstring> paths;
    POINT point; // client coordinates
};
using HDROP = const DroppedFiles*;
