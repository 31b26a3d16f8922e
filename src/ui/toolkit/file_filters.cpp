#include "ui/toolkit/file_filters.h"

#include "foundation/language.h"
#include "platform/system/resource.h"
#include "resources/strings/general.h"

#include <algorithm>

namespace {

std::wstring_view ExtensionOf(std::wstring_view key)
{
    return key.substr(key.find(L'.') + 1);
}

void AddPatterns(FileFilter& filter, const FileType& type)
{
    for (const std::wstring_view extension : type.extensions) {
        if (!extension.empty())
            filter.patterns.push_back(L"*." + std::wstring(extension));
    }
}

} // namespace

void CVX_FileFilterList::AddFileType(std::wstring_view key)
{
    AddFileType(GetFileType(ExtensionOf(key)));
}

void CVX_FileFilterList::AddFileType(const FileType& type)
{
    AddPatterns(filters_.emplace_back(TranslateName(type.name)), type);
}

void CVX_FileFilterList::AddFilter(std::wstring_view description, std::initializer_list<std::wstring_view> keys)
{
    FileFilter& filter = filters_.emplace_back(TranslateName(description));
    for (const std::wstring_view key : keys)
        AddPatterns(filter, GetFileType(ExtensionOf(key)));
}

void CVX_FileFilterList::AddAllFiles()
{
    filters_.push_back({ProgramText(text::AllFiles), {L"*.*"}});
}

void CVX_FileFilterList::AddAllReadable()
{
    FileFilter all{ProgramText(text::AllReadableFiles), {}};
    for (const FileFilter& filter : filters_) {
        for (const std::wstring& pattern : filter.patterns) {
            if (std::find(all.patterns.begin(), all.patterns.end(), pattern) == all.patterns.end())
                all.patterns.push_back(pattern);
        }
    }
    filters_.insert(filters_.begin(), std::move(all));
}
