#include "app/wiring.h"

#include "app/documents/wiring.h"
#include "devices/device_factories.h"
#include "document/project/page.h"
#include "formats/export/vorn2_exporter.h"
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

#include <utility>

namespace {

void WireAccounts()
{
    GetSignedInUser = [](CVX_VornWorkspaceUI& workspace, int kind) {
        const auto& account =
            static_cast<MainWindow&>(workspace).GetOnline().GetAccount(static_cast<AccountKind>(kind));
        return account.GetRecord() ? std::optional(account.GetUserName()) : std::nullopt;
    };
    ToggleLogin = [](CVX_VornWorkspaceUI& workspace, int kind, CVX_Window owner) {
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
    WireAccounts();
    ExportForOlderProgram = [](CVX_VornPage& page, const CVX_FilePath& file) {
        CVX_VornExportOptions options;
        return CVX_VornObjectExporterVorn2().Export(page.GetProject(), &page, file, options);
    };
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
