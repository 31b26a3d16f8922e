// The dialogs of commands for files, pictures, fonts and preferences. All but the last two need a current page.
#pragma once

class CVX_VornWorkspaceUI;
struct CVX_TraceParams;

void OnExport(CVX_VornWorkspaceUI& workspace);
void ExportTiles(CVX_VornWorkspaceUI& workspace);                             // as SVG, one file for each
void OnTraceImage(CVX_VornWorkspaceUI& workspace, CVX_TraceParams& settings); // OK changes them

void OnBlackWhite(CVX_VornWorkspaceUI& workspace);
void OnBrightnessContrast(CVX_VornWorkspaceUI& workspace);
void OnGrayscale(CVX_VornWorkspaceUI& workspace);
void OnHalftone(CVX_VornWorkspaceUI& workspace);

void OnProjectInfo(CVX_VornWorkspaceUI& workspace);
void OnFontPreview(CVX_VornWorkspaceUI& workspace);

void OnPreferences(CVX_VornWorkspaceUI& workspace);
void OnFcmBatchConvert(CVX_VornWorkspaceUI& workspace);
