// The sizes in which the designs of the canvas library are offered.
#pragma once

#include "foundation/database.h"
#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"

#include <optional>
#include <vector>

struct CanvasDesignSize {
    CVX_WideBuffer name;
    double width = 0, height = 0;
};

// "Mats.dat" in the user's data folder. False when there was none; an empty database is then open.
bool OpenMatsDatabase(Database& database, const CVX_FilePath& data_folder);

// Of a canvas design, for a variant of it; all sizes without a variant name. Nothing when the database has no such
// data.
std::optional<std::vector<CanvasDesignSize>> LoadMatSizes(Database& database, std::wstring_view canvas_name,
                                                          std::wstring_view variant_name);
