#include "ui/main_window/older_program.h"

#include "foundation/language.h"
#include "foundation/settings/registry_key.h"
#include "platform/ports/hand_over.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

namespace {

constexpr uint32_t import_code = 1001;
constexpr wchar_t file_name[] = L"vorn2";

bool Fail(CVX_Window owner, std::wstring_view text)
{
    ShowErrorMessage(owner, TranslateName(L"Error"), TranslateName(text));
    return false;
}

bool StartOlderProgram(CVX_Window owner, const std::wstring& folder)
{
    return StartProgram({folder + L"/Vornatel 2.exe", L"/i", file_name}, folder) ||
           Fail(owner, L"Unable to start Vornatel 2");
}

} // namespace

bool SendToOlderProgram(CVX_VornWorkspaceUI& workspace)
{
    CVX_RegistryKey key(RegOpenKeyExW(L"Software\\Tessivane\\Vornatel2"));
    CVX_WideBuffer program_folder, import_folder;
    if (!key.key)
        return Fail(workspace, L"Unable to locate VORN2.");
    if (!key.ReadString(L"app_path", program_folder) || program_folder.IsEmpty())
        return Fail(workspace, L"VORN2 path has not been set.");
    if (!key.ReadString(L"import_path", import_folder) || import_folder.IsEmpty())
        return false;

    CVX_FilePath(import_folder).CreateFolder();
    CVX_FilePath file;
    file.Combine(std::wstring(file_name) + L".vtel2", import_folder);
    CVX_VornPage* page = workspace.GetCurrentPage();
    if (!page || !ExportForOlderProgram(*page, file))
        return false;
    return SendCopyData(L"Vornatel 2:", import_code, ToUtf8(file_name)) ||
           StartOlderProgram(workspace, program_folder.ToStdString());
}
