// What kinds of files a file dialog offers. A kind is known by its key, "*.svg".
#pragma once

#include "foundation/file_types.h"
#include "platform/windows/file_dialogs.h"

class CVX_FileFilterList {
public:
    void AddFileType(std::wstring_view key);
    void AddFileType(const FileType& type);
    void AddFilter(std::wstring_view description, std::initializer_list<std::wstring_view> keys);
    void AddAllFiles();
    void AddAllReadable(); // in front: everything that the filters so far have

    const std::vector<FileFilter>& GetFilters() const { return filters_; }

private:
    std::vector<FileFilter> filters_;
};
