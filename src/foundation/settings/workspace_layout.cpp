#include "foundation/settings/workspace_layout.h"

#include "platform/windows/resource.h"

CVX_VornWorkspaceLayout::CVX_VornWorkspaceLayout() : name(ProgramText(722)) {}
