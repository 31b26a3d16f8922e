// Counts how many letters use each font.
#pragma once

#include "document/text/font.h"

class CVX_VornObject;

class CVX_FontUsageMap {
public:
    int32_t AddFont(const CVX_VornFont* font); // by face name. The new count; -1 without a font

    const std::map<std::wstring, int32_t>& Counts() const { return counts_; } // never 0
    bool changed = false;                                                     // a name came or went

private:
    std::map<std::wstring, int32_t> counts_;
};

void CountFonts(const CVX_VornObject& object, CVX_FontUsageMap& map); // of the letters in the object
