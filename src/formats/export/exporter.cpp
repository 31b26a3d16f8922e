#include "formats/export/exporter.h"

#include "platform/system/text.h"

namespace {

std::vector<ExportFormat> formats;

} // namespace

void RegisterExportFormat(ExportFormat format)
{
    std::erase_if(formats, [&](const ExportFormat& known) { return known.extension == format.extension; });
    formats.push_back(std::move(format));
}

const ExportFormat* FindExportFormat(std::wstring_view extension)
{
    for (const ExportFormat& format : formats) {
        if (EqualsIgnoreCase(format.extension, extension))
            return &format;
    }
    return nullptr;
}

std::unique_ptr<CVX_VornObjectExporter> MakeExporter(std::wstring_view extension)
{
    const ExportFormat* format = FindExportFormat(extension);
    return format ? format->make_exporter() : nullptr;
}
