// What the library's windows call an entry.
#pragma once

#include <string>

class CVX_VornFileEntry;

std::wstring GetCaption(const CVX_VornFileEntry& entry);
