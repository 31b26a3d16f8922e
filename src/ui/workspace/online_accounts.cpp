/*
 * Asks for the signed-in user and words the caption to match; without one the name passed in is
 * empty.
 */
#include "ui/workspace/online_accounts.h"

#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "resources/strings/main_window.h"

std::wstring GetLoginCaption(CVX_VornWorkspaceUI& workspace, int kind)
{
    const std::optional<std::wstring> user = GetSignedInUser(workspace, kind);
    return Format(ProgramText(user ? text::Logout : text::Login), user.value_or(L""));
}
