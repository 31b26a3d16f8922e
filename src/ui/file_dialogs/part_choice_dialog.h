// Lets the user choose among the pages of a PDF file or the designs of an MTC file, and imports them.
#pragma once

class CVX_FilePath;
class CVX_VornWorkspaceUI;
struct ImportFormat;

// False, and nothing is shown, when the file has fewer than two. Needs a current page.
bool ImportChosenParts(CVX_VornWorkspaceUI& workspace, const CVX_FilePath& file, const ImportFormat& format);
