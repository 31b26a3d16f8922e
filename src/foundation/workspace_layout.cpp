#include "foundation/workspace_layout.h"

#include "platform/resource.h"

CVX_VornWorkspaceLayout::CVX_VornWorkspaceLayout() : name(LoadText(722).value_or(std::wstring())) {}
