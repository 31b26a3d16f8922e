/*
 * Turns titles and names from outside into single file names of limited length and builds paths
 * from them, without asking the disk. CleanWholeFileName splits off a short extension and leaves
 * the rest to CleanFileName.
 */
#include "foundation/file_names.h"

#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cwchar>

namespace {

void ReplaceForbidden(std::wstring& name)
{
    std::ranges::replace_if(
        name, [](wchar_t character) { return character < 0x20 || wcschr(L"/\\:*?\"<>|", character); }, L'_');
}

} // namespace

CVX_FilePath PathInside(const CVX_FilePath& folder, std::wstring_view name)
{
    CVX_FilePath path;
    path.CombineFolder(name, folder);
    return path;
}

std::wstring CleanFileName(std::wstring_view title)
{
    constexpr size_t longest = 230; // in bytes: names of files have 255
    std::wstring name(title.substr(0, longest));
    // The cut above only saves work. This one counts bytes but removes whole characters: 230
    // letters of two bytes each are 460 bytes and lose 115 letters.
    while (ToUtf8(name).size() > longest)
        name.pop_back();
    ReplaceForbidden(name);
    // On an empty name replace inserts the "_"; otherwise it takes the place of the leading point.
    if (name.empty() || name[0] == L'.')
        name.replace(0, 1, L"_");
    return name;
}

std::wstring CleanWholeFileName(std::wstring_view name)
{
    constexpr size_t longest_extension = 12;
    const size_t point = name.rfind(L'.');
    // A leading point, or one with more than 11 characters after it, begins no extension.
    if (point == 0 || point == name.npos || name.size() - point > longest_extension)
        return CleanFileName(name);
    std::wstring extension(name.substr(point));
    ReplaceForbidden(extension);
    return CleanFileName(name.substr(0, point)) + extension;
}

CVX_FilePath NumberFile(const CVX_FilePath& file, int number)
{
    CVX_FilePath numbered = file;
    if (number > 1)
        numbered.SetFileName(Format(L"%s (%d).%s", file.GetFileName(path_no_extension), number, file.GetExtension()));
    return numbered;
}
