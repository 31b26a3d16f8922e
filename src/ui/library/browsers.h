// Choosing a pattern or a mat template from the library, for the current page.
#pragma once

class CVX_VornFileEntry;
class CVX_VornWorkspaceUI;
class EditScope;

bool ChoosePatternFill(CVX_VornWorkspaceUI& workspace, EditScope& edit);                       // see RunPatternBrowser
void FillSelectionWithPattern(CVX_VornWorkspaceUI& workspace, const CVX_VornFileEntry& entry); // as an undo step

void ChooseMatTemplate(CVX_VornWorkspaceUI& workspace, CVX_VornFileEntry* selected = nullptr);
