#include "foundation/settings/workspace_layout.h"

#include "platform/system/resource.h"
#include "resources/strings/main_window.h"

CVX_VornWorkspaceLayout::CVX_VornWorkspaceLayout() : name(ProgramText(text::MyWorkspace)) {}
