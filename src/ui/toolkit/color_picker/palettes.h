// The colours that the picker keeps: sixteen of the user's own, and palettes from files.
#pragma once

#include "foundation/color.h"
#include "foundation/file_path.h"

#include <array>
#include <vector>

using CustomColors = std::array<CVX_VornColor, 16>;
CustomColors& GetCustomColors();
bool LoadCustomColors(const CVX_FilePath& file); // those that it doesn't have become white
bool SaveCustomColors(const CVX_FilePath& file);

struct CVX_PaletteColor {
    std::wstring name;
    CVX_VornColor color;
};

struct CVX_Palette {
    std::wstring name;
    std::vector<CVX_PaletteColor> colors;
};

struct CVX_PaletteList {
    void LoadFolder(const CVX_FilePath& folder); // adds its "pal" files, as far as they can be read

    std::vector<CVX_Palette> palettes;
};

// The program's palettes, then the user's; read when they are first asked for.
const CVX_PaletteList& GetPaletteList();
