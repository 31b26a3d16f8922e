// What windows offer that ask for a picture
#pragma once

#include "ui/toolkit/file_dialog.h"

void SetImageFilters(CVX_FileDialogParams& params); // all together first, then kind by kind, then all files
