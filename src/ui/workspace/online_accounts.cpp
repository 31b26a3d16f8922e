#include "ui/workspace/online_accounts.h"

#include "platform/system/format.h"
#include "platform/windows/resource.h"

std::wstring GetLoginCaption(CVX_VornWorkspaceUI& workspace, int kind)
{
    const std::optional<std::wstring> user = GetSignedInUser(workspace, kind);
    return Format(LoadText(user ? 1138 : 1137).value_or(L""), user.value_or(L""));
}
