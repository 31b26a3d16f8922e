// What kinds of files a file dialog offers. A kind is known by its key, "*.svg".
#pragma once

#include "platform/windows/file_dialogs.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

std::wstring GetFileTypeDescription(std::wstring_view key);           // "SVG (*.svg)"; empty for an unknown key
std::vector<std::wstring> GetFileTypePatterns(std::wstring_view key); // "*.jpg": "*.jpg" and "*.jpeg"

class CVX_FileFilterList {
public:
    void AddFileType(std::wstring_view key);
    void AddFilter(std::wstring_view description, std::initializer_list<std::wstring_view> keys);
    void AddAllFiles();
    void AddAllReadable(); // in front: everything that the filters so far have

    const std::vector<FileFilter>& GetFilters() const { return filters_; }

private:
    std::vector<FileFilter> filters_;
};
