// Machines of the catalogue for tests, as the program starts them.
#pragma once

#include "cutting/catalogue/cutter_brand.h"
#include "foundation/file_path.h"

#include <algorithm>

inline std::unique_ptr<CVX_VornCutter> StartCutter(std::wstring_view brand_key)
{
    auto cutter = std::make_unique<CVX_VornCutter>(*std::ranges::find(GetCutterBrands(), brand_key, &CutterBrand::key));
    cutter->LoadPresets(CVX_FilePath(L"/nonexistent"), false);
    return cutter;
}
