// Files and addresses in the hands of the programs that the user has chosen for them.
#pragma once

#include <string_view>

// A file, a folder or an address such as "https://...". False when there is no program for it.
bool ShellExecuteW(std::wstring_view file_or_address);

// The file's folder in the desktop's file manager, with the file selected.
bool ShowInFileManager(std::wstring_view file);
