// Tells the user what an import left out.
#pragma once

#include "formats/import/importer.h"
#include "ui/toolkit/window.h"

using FontNames = std::set<std::wstring>;

std::wstring DescribeLeftOut(Flags<LeftOut> left_out, const FontNames& missing_fonts = {}); // in one line
// Nothing when all is there
void ShowLeftOut(CVX_Window owner, Flags<LeftOut> left_out, const FontNames& missing_fonts = {});
