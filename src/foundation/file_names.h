// Names of files and folders that are made from what users and servers say.
#pragma once

#include "foundation/file_path.h"

CVX_FilePath PathInside(const CVX_FilePath& folder, std::wstring_view name);

// One name, never empty or hidden, with room for an extension. What names can't hold becomes "_".
std::wstring CleanFileName(std::wstring_view title);

// The same of a name with an extension, which stays
std::wstring CleanWholeFileName(std::wstring_view name);

// "Rose.vorn" for 1, "Rose (2).vorn" for 2
CVX_FilePath NumberFile(const CVX_FilePath& file, int number);
