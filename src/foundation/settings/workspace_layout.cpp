#include "foundation/settings/workspace_layout.h"

#include "platform/system/resource.h"

CVX_VornWorkspaceLayout::CVX_VornWorkspaceLayout() : name(ProgramText(722)) {}
