#include "formats/export/exporter.h"

#include "platform/system/text.h"

namespace {

std::vector<ExportFormat> formats;

} // namespace

void RegisterExportFormat(ExportFormat format)
{
    formats.push_back(std::move(format));
}

std::unique_ptr<CVX_VornObjectExporter> MakeExporter(std::wstring_view extension)
{
    for (const ExportFormat& format : formats) {
        if (EqualsIgnoreCase(format.extension, extension))
            return format.make_exporter();
    }
    return nullptr;
}
