#include "formats/import/import_formats.h"

#include "platform/system/text.h"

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
    for (const ImportFormat& format : formats) {
        if (EqualsIgnoreCase(format.extension, extension))
            return &format;
    }
    return nullptr;
}
