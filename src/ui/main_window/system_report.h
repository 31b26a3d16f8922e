// What support wants to know of the computer and of how the program is set up.
#pragma once

#include "platform/system/types.h"

#include <string>

class CVX_VornProject;

std::string MakeSystemReport(HWND main_window, const CVX_VornProject* project); // in UTF-8
