// The headers by which code names texts, icons, cursors, menus, dialogs and their items.
#pragma once

#include "source.h"

#include <map>

struct NamedSources {
    const std::map<int, SourceLine>&strings, &menus, &accelerators, &dialogs;
};

// Writes icons.h, cursors.h, pictures.h, menus.h, and a header for each file of strings and dialogs, into the folder.
// A header that would stay the same isn't touched, so that nothing is built anew.
void WriteNames(const NamedSources& sources, const std::filesystem::path& resources,
                const std::filesystem::path& folder);
