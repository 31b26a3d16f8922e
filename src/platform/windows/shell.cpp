/*
 * Turns a path or an address into a URI and hands it to the backend, whose flag says whether to
 * open the file or to show it in its folder.
 */
#include "platform/windows/shell.h"

#include "platform/system/files.h"
#include "platform/windows/private/backend.h"

#include <filesystem>
#include <gio/gio.h>

namespace {

std::string AddressOf(std::wstring_view file_or_address)
{
    std::string text = NativePath(file_or_address);
    if (char* scheme = text.starts_with('/') ? nullptr : g_uri_parse_scheme(text.c_str())) {
        g_free(scheme);
        return text;
    }
    std::error_code error;
    // GLib accepts only absolute paths here; a failure gives an empty address.
    char* address = g_filename_to_uri(std::filesystem::absolute(text, error).c_str(), nullptr, nullptr);
    std::string result = address ? address : "";
    g_free(address);
    return result;
}

} // namespace

bool ShellExecuteW(std::wstring_view file_or_address)
{
    bool opened = false;
    RunOnUserInterface([&] { opened = GetBackend().OpenAddress(AddressOf(file_or_address), false); });
    return opened;
}

bool ShowInFileManager(std::wstring_view file)
{
    bool opened = false;
    RunOnUserInterface([&] { opened = GetBackend().OpenAddress(AddressOf(file), true); });
    return opened;
}
