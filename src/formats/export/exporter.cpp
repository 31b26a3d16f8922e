#include "formats/export/exporter.h"

#include "foundation/file_types.h"

#include <algorithm>

namespace {

std::vector<ExportFormat> formats;

} // namespace

void RegisterExportFormat(ExportFormat format)
{
    formats.push_back(std::move(format));
}

const ExportFormat* FindExportFormat(std::wstring_view extension)
{
    const auto& endings = GetFileType(extension).extensions;
    const auto found =
        std::ranges::find_if(formats, [&](auto& format) { return std::ranges::count(endings, format.extension) > 0; });
    return found == formats.end() ? nullptr : &*found;
}

std::unique_ptr<CVX_VornObjectExporter> MakeExporter(std::wstring_view extension)
{
    const ExportFormat* format = FindExportFormat(extension);
    return format ? format->make_exporter() : nullptr;
}
