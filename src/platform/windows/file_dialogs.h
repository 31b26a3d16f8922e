// The desktop's dialogs for files and folders. In tests platform/windows/testing.h sets what the user chooses.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

struct FileFilter {
    std::wstring name;                  // as the user reads it
    std::vector<std::wstring> patterns; // "*.svg"; "*.*" is every file
};

struct FileRequest {
    enum class Kind { Open, OpenSeveral, Save, Folder } kind = Kind::Open;
    HWND owner = nullptr;
    std::wstring title{};  // empty: the desktop's own
    std::wstring folder{}; // to begin in; empty: the last one
    std::wstring name{};   // to begin with
    std::vector<FileFilter> filters{};
    size_t chosen_filter = 0;                                  // in and out
    std::wstring default_extension{};                          // without "."; empty: that of the chosen filter
    std::function<bool(const std::wstring& name)> can_write{}; // names that stay though no filter has their extension
    std::function<bool(std::wstring_view)> is_extension{};     // of any type, which another's replaces

    // Draws a picture of the file that is marked; false: there is none.
    std::function<bool(const std::wstring& path, HDC, SIZE)> draw_preview{};
};

// Absolute paths; none when the user cancelled. Returns when the dialog is closed; timers and workers go on meanwhile.
// A name to save under gets an extension when it lacks one, and the user is asked before an existing file is replaced.
std::vector<std::wstring> ChooseFiles(FileRequest& request);

// The name as it will be saved with the chosen filter.
std::wstring CompleteFileName(std::wstring_view name, const FileRequest& request);
// The same for the name that the user confirms: one typed with the extension of another filter chooses that.
std::wstring AcceptFileName(std::wstring_view name, FileRequest& request);
