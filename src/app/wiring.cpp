#include "app/wiring.h"

#include "document/text/font_package.h"
#include "formats/native/digi_file.h"
#include "formats/svg/importer.h"
#include "imaging/readers/media_importer_registry.h"
#include "ui/toolkit/color_button.h"
#include "ui/toolkit/color_picker/color_picker.h"

#include <utility>

namespace {

void WireDocuments()
{
    LoadFontPackage = ReadFontPackage;
}

void WireFormats()
{
    RegisterMediaImporters();

    RegisterImportFormat({L"svg", ImportSvg});
    RegisterImportFormat({L"svgz", ImportSvg});
}

} // namespace

void WireLayers()
{
    static bool wired = false;
    if (std::exchange(wired, true))
        return;
    WireDocuments();
    WireFormats();
    PickColor = RunColorPicker;
}
