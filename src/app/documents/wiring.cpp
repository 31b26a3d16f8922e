#include "app/documents/wiring.h"

#include "document/objects/object_operations.h"
#include "document/text/font_package.h"
#include "formats/export/fcm_exporter.h"
#include "formats/export/image_export.h"
#include "formats/export/pdf_exporter.h"
#include "formats/export/plt_exporter.h"
#include "formats/export/svg_exporter.h"
#include "formats/foreign/dxf/importer.h"
#include "formats/foreign/embroidery/importer.h"
#include "formats/foreign/fcm/importer.h"
#include "formats/foreign/gsd/importer.h"
#include "formats/foreign/hpgl/importer.h"
#include "formats/foreign/mtc/importer.h"
#include "formats/foreign/wpc/importer.h"
#include "formats/legacy/older_vtel.h"
#include "formats/native/digi_file.h"
#include "formats/pdf/importer.h"
#include "formats/postscript/importer.h"
#include "formats/svg/importer.h"
#include "imaging/readers/media_importer_registry.h"
#include "operations/boolean.h"
#include "operations/grouping.h"
#include "undo/project_history.h"

#include <utility>

namespace {

void WireObjects()
{
    RegisterOlderVersions();
    LoadFontPackage = ReadFontPackage;
    MakeProjectHistory = MakeUndoManager;
    ObjectOperations.MakeGroup = MakeGroup;
    ObjectOperations.SubtractFromOthers = EraseFromObjects;
    ObjectOperations.Unite = UniteWithStroke;
}

void WireFormats()
{
    RegisterMediaImporters();

    RegisterImportFormat({L"svg", ImportSvg});
    RegisterImportFormat({L"svgz", ImportSvg});
    RegisterImportFormat({L"eps", ImportEps});
    RegisterImportFormat({L"ps", ImportEps});
    RegisterImportFormat({L"ai", ImportAi});
    RegisterImportFormat({L"pdf", ImportPdf, CVX_VornObjectImporterPdf::GetPageCount});
    RegisterImportFormat({L"dxf", ImportWith<CVX_VornObjectImporterDxf>});
    RegisterImportFormat({L"dwg", ImportDwg});
    RegisterImportFormat({L"mtc", ImportMtc, CVX_VornObjectImporterMtc::CountParts});
    RegisterImportFormat({L"plt", ImportWith<CVX_VornObjectImporterPlt>});
    RegisterImportFormat({L"fcm", ImportWith<CVX_VornObjectImporterFcm>});
    RegisterImportFormat({L"gsd", ImportWith<CVX_VornObjectImporterGsd>});
    RegisterImportFormat({L"wpc", ImportWith<CVX_VornObjectImporterWpc>});
    RegisterImportFormat({L"pes", ImportWith<CVX_VornObjectImporterPes>});
    RegisterImportFormat({L"pec", ImportWith<CVX_VornObjectImporterPes>});
    RegisterImportFormat({L"dst", ImportWith<CVX_VornObjectImporterDst>});
    RegisterImportFormat({L"exp", ImportWith<CVX_VornObjectImporterExp>});
    RegisterImportFormat({L"jef", ImportWith<CVX_VornObjectImporterJef>});
    RegisterImportFormat({L"sew", ImportWith<CVX_VornObjectImporterSew>});
    RegisterImportFormat({L"xxx", ImportWith<CVX_VornObjectImporterXxx>});
    RegisterImportFormat({L"hus", ImportWith<CVX_VornObjectImporterHus>});
    RegisterImportFormat({L"vip", ImportWith<CVX_VornObjectImporterVip>});

    RegisterExportFormat({L"svg", std::make_unique<CVX_VornObjectExporterSvg>});
    RegisterExportFormat({L"pdf", std::make_unique<CVX_VornObjectExporterPdf>});
    RegisterExportFormat({L"fcm", std::make_unique<CVX_VornObjectExporterFcm>});
    RegisterExportFormat({L"plt", std::make_unique<CVX_VornObjectExporterPlt>});
    RegisterExportFormat({L"png", CVX_VornImageExport::Make<PictureFormat::Png>});
    RegisterExportFormat({L"jpg", CVX_VornImageExport::Make<PictureFormat::Jpeg>});
    RegisterExportFormat({L"bmp", CVX_VornImageExport::Make<PictureFormat::Bmp>});
    RegisterExportFormat({L"tiff", CVX_VornImageExport::Make<PictureFormat::Tiff>});
}

} // namespace

void WireDocuments()
{
    static bool wired = false;
    if (std::exchange(wired, true))
        return;
    WireObjects();
    WireFormats();
}
