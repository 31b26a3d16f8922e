// What kinds of files the main window offers when it asks for one.
#pragma once

#include "ui/toolkit/file_dialog.h"

// To open or import: all together first, then kind by kind, then all files
void SetProjectFilters(CVX_FileDialogParams& params);
void SetReadableFilters(CVX_FileDialogParams& params);
void SetImageFilters(CVX_FileDialogParams& params);
void SetFontFilters(CVX_FileDialogParams& params);

// To save
void SetProjectFilter(CVX_FileDialogParams& params);
void SetExportFilters(CVX_FileDialogParams& params);
