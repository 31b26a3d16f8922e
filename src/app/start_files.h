// Files that an installer leaves for the program's first start.
#pragma once

#include "foundation/settings/mat_sizes.h"

#include <cstdint>
#include <optional>
#include <string>

class CVX_FilePath;

// "Installer.xml": for which maker of cutters this copy was sold.
struct Edition {
    int32_t bundle = 0; // 1 to 7; 0: for all
    MatUnits units = MatUnits::Inches;
};
std::optional<Edition> ReadInstallerXml(const CVX_FilePath& path); // nothing when it can't be read
MatUnits GetDesktopUnits();                                        // by its region: what a file without units means

// The largest mat, and for the first start the sizes that suit the edition's cutters.
void ApplyEditionDefaults(const Edition& edition);

// "Setup_Lang.xml", a plain text: the language code. The file is gone then.
std::optional<std::wstring> ReadSetupLanguageFile(const CVX_FilePath& path);
