// For what is saved again and again, maybe by several copies of the program: only a copy that has something new writes.
#pragma once

#include "platform/system/files.h"

// `kept` is what this copy has last written, or found there.
inline bool KeepInFile(std::wstring_view path, std::string_view data, std::string& kept)
{
    if (data == kept && GetFileStatus(path))
        return true;
    if (ReadWholeFile(path) != data && !ReplaceWholeFile(path, data))
        return false;
    kept = data;
    return true;
}
