// The fonts that the system offers to all programs, and those that this program adds for itself.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct InstalledFont {
    std::string file; // empty when there is no font at all
    int32_t index = 0;
    bool is_substitute = false; // no font has that name
};
// Of several names with commas between them, the first that there is counts.
InstalledFont FindInstalledFont(std::wstring_view face_name, bool bold, bool italic);

std::vector<std::wstring> ListInstalledFonts(); // names of families, each once

// Samples that are drawn by name show the fonts of this file as well.
bool AddFontFile(const std::string& file);
void RefreshInstalledFonts(); // finds what was installed meanwhile
