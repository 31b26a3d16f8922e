#include "formats/import/import_formats.h"

#include "foundation/file_types.h"

#include <algorithm>
#include <list>

namespace {

std::list<ImportFormat> formats;

} // namespace

void RegisterImportFormat(ImportFormat format)
{
    formats.push_back(std::move(format));
}

const ImportFormat* FindImportFormat(std::wstring_view extension)
{
    const auto& endings = GetFileType(extension).extensions;
    const auto found =
        std::ranges::find_if(formats, [&](auto& format) { return std::ranges::count(endings, format.extension) > 0; });
    return found == formats.end() ? nullptr : &*found;
}
