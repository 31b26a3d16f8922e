#include "app/wiring.h"

#include "devices/device_factories.h"
#include "document/objects/object_operations.h"
#include "document/project/page.h"
#include "document/text/font_package.h"
#include "formats/export/fcm_exporter.h"
#include "formats/export/image_export.h"
#include "formats/export/pdf_exporter.h"
#include "formats/export/plt_exporter.h"
#include "formats/export/svg_exporter.h"
#include "formats/export/vorn2_exporter.h"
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
#include "ui/cut/machine_families.h"
#include "ui/design_dialogs/styles/style_dialogs.h"
#include "ui/library/account/online_services.h"
#include "ui/library/browsers.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/older_program.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/toolkit/color_picker/color_picker.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/workspace/online_accounts.h"
#include "ui/workspace/panel_dialogs.h"
#include "undo/project_history.h"

#include <utility>

namespace {

void WireDocuments()
{
    RegisterOlderVersions();
    ExportForOlderProgram = [](CVX_VornPage& page, const CVX_FilePath& file) {
        CVX_VornExportOptions options;
        return CVX_VornObjectExporterVorn2().Export(page.GetProject(), &page, file, options);
    };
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

void WireAccounts()
{
    GetSignedInUser = [](CVX_VornWorkspaceUI& workspace, int kind) {
        const auto& account =
            static_cast<MainWindow&>(workspace).GetOnline().GetAccount(static_cast<AccountKind>(kind));
        return account.GetRecord() ? std::optional(account.GetUserName()) : std::nullopt;
    };
    ToggleLogin = [](CVX_VornWorkspaceUI& workspace, int kind, HWND owner) {
        static_cast<MainWindow&>(workspace).GetOnline().ToggleLogin(static_cast<AccountKind>(kind), owner);
    };
}

} // namespace

void WireLayers()
{
    static bool wired = false;
    if (std::exchange(wired, true))
        return;
    WireDocuments();
    WireFormats();
    WireAccounts();
    RegisterDeviceFactories();
    RegisterCutDialogs();
    RegisterMachineDialogs();
    PickColor = RunColorPicker;
    RunGradientDialog = EditGradient;
    RunPenColorDialog = ChoosePen;
    RunPatternBrowser = ChoosePatternFill;
    RunMatTemplateBrowser = [](CVX_VornWorkspaceUI& workspace) { ChooseMatTemplate(workspace); };
    RunLineStyleDialog = EditLineStyle;
    RunJustificationDialog = EditJustification;
}
