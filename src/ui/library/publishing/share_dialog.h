// "Share Project": describes the current project and uploads it.
#pragma once

class CVX_VornOnlineAccount;
class CVX_VornWorkspaceUI;

void RunShareProjectDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account);
