/*
 * Completes the names under which files are saved and passes requests for files on to the
 * desktop's backend. AcceptFileName first lets a typed extension choose the filter, then
 * CompleteFileName adds or replaces the extension by the chosen filter. Extensions are compared
 * without regard to case, and an empty one stands both for a name that has none and for a pattern
 * that takes everything.
 */
#include "platform/windows/file_dialogs.h"

#include "platform/system/text.h"
#include "platform/windows/private/backend.h"

#include <algorithm>

namespace {

// What follows the last "." of a name or pattern; empty for "*.*", which stands for all.
std::wstring_view ExtensionOf(std::wstring_view name)
{
    // Without a "/" rfind gives npos, and npos + 1 is 0: nothing is cut off.
    name.remove_prefix(name.rfind(L'/') + 1);
    size_t point = name.rfind(L'.');
    // A "." in front doesn't begin an extension: ".profile" has none, while "a.tar.gz" has "gz".
    std::wstring_view extension = point == name.npos || point == 0 ? std::wstring_view() : name.substr(point + 1);
    return extension == L"*" ? std::wstring_view() : extension;
}

bool Matches(const FileFilter& filter, std::wstring_view extension)
{
    return std::any_of(filter.patterns.begin(), filter.patterns.end(), [&](const std::wstring& pattern) {
        return !ExtensionOf(pattern).empty() && EqualsIgnoreCase(ExtensionOf(pattern), extension);
    });
}

bool TakesAll(const FileFilter& filter)
{
    return std::any_of(filter.patterns.begin(), filter.patterns.end(),
                       [](const std::wstring& pattern) { return ExtensionOf(pattern).empty(); });
}

} // namespace

std::wstring CompleteFileName(std::wstring_view name, const FileRequest& request)
{
    const FileFilter all{L"", {L"*.*"}};
    // A filter index out of range, as with no filters at all, counts as "*.*".
    const FileFilter& filter =
        request.chosen_filter < request.filters.size() ? request.filters[request.chosen_filter] : all;
    std::wstring_view extension = ExtensionOf(name);
    std::wstring result(name);
    if (name.empty() || name.back() == L'/' || Matches(filter, extension) || (TakesAll(filter) && !extension.empty()))
        return result;
    if (request.can_write && request.can_write(result))
        return result;

    std::wstring_view wanted = request.default_extension;
    // The default extension gives way when the chosen filter wouldn't show such a file; the
    // filter's first pattern then decides.
    if (!TakesAll(filter) && !Matches(filter, wanted))
        wanted = filter.patterns.empty() ? std::wstring_view() : ExtensionOf(filter.patterns[0]);
    if (wanted.empty())
        return result;
    // "drawing.svg" becomes "drawing.png" with another type; "version 1.2" keeps its number.
    if ((request.is_extension && request.is_extension(extension)) ||
        std::any_of(request.filters.begin(), request.filters.end(),
                    [&](const FileFilter& other) { return Matches(other, extension); }))
        result.resize(result.size() - extension.size() - 1);
    if (result.back() != L'.')
        result += L'.';
    return result += wanted;
}

std::wstring AcceptFileName(std::wstring_view name, FileRequest& request)
{
    const std::vector<FileFilter>& filters = request.filters;
    const auto fits = [&](const FileFilter& filter) { return Matches(filter, ExtensionOf(name)); };
    const auto named = std::ranges::find_if(filters, fits);
    // A chosen filter that fits stays, even if an earlier one has the same extension.
    if (named != filters.end() && !(request.chosen_filter < filters.size() && fits(filters[request.chosen_filter])))
        request.chosen_filter = static_cast<size_t>(named - filters.begin());
    return CompleteFileName(name, request);
}

std::vector<std::wstring> ChooseFiles(FileRequest& request)
{
    std::vector<std::wstring> paths;
    RunOnUserInterface([&] { paths = GetBackend().ChooseFiles(request); });
    return paths;
}
