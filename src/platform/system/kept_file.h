// For what is saved again and again: a file that holds the same already is left alone.
#pragma once

#include "platform/system/files.h"

inline bool KeepInFile(std::wstring_view path, std::string_view data)
{
    return ReadWholeFile(path) == data || ReplaceWholeFile(path, data);
}
