// Tells the user what an import left out.
#pragma once

#include "formats/import/importer.h"
#include "ui/toolkit/window.h"

std::wstring DescribeLeftOut(Flags<LeftOut> left_out);       // in one line
void ShowLeftOut(CVX_Window owner, Flags<LeftOut> left_out); // nothing for no flags
