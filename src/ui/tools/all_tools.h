// Gives a canvas its tools.
#pragma once

class CVX_VornControlMatUI;

void InstallTools(CVX_VornControlMatUI& canvas); // once, before the first tool is selected
