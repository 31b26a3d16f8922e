#include "foundation/settings/workspace_layout.h"

#include "platform/system/resource.h"
#include "resources/texts.h"

CVX_VornWorkspaceLayout::CVX_VornWorkspaceLayout() : name(ProgramText(text::MyWorkspace)) {}
