// Signing in, and what the user is told when the service says no.
#pragma once

#include "platform/system/types.h"
#include "ui/toolkit/window.h"

#include <cstdint>

class CVX_VornOnlineAccount;
class CVX_VornWorkspaceUI;

bool NeedOnlineService(CVX_Window owner); // false, and the user is told, when none is set
void ShowSessionError(CVX_Window owner, int32_t code);

bool ShowLoginDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account,
                     CVX_Window owner); // true: signed in

// Whatever is needed until the account is ready: nothing, the saved credentials, or the login dialog.
bool SignIn(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account, CVX_Window owner);
// After the saved credentials have failed with this code. No password mends a lost connection: that is told instead.
bool AskToSignIn(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account, CVX_Window owner, int32_t code);
