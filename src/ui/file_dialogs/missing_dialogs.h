// Asks what is to take the place of a picture or a font that a project names and this computer doesn't have.
#pragma once

#include "document/text/font.h"

class CVX_VornWorkspaceUI;

// Nothing when the user skips it.
std::optional<CVX_FilePath> AskForMissingImage(CVX_VornWorkspaceUI& workspace, const std::wstring& name);
std::optional<CVX_VornFont> AskForMissingFont(CVX_VornWorkspaceUI& workspace, const std::wstring& name);
