// What support wants to know of the computer and of how the program is set up.
#pragma once

#include "ui/toolkit/window.h"

#include <string>

class CVX_VornProject;

std::string MakeSystemReport(const CVX_Window& main_window, const CVX_VornProject* project); // in UTF-8
