// The sizes in which the designs of the canvas library are offered.
#pragma once

#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"

#include <memory>
#include <optional>
#include <vector>

struct sqlite3;

struct CanvasDesignSize {
    CVX_WideBuffer name;
    double width = 0, height = 0;
};

struct CloseDatabase {
    void operator()(sqlite3* database) const;
};
using MatsDatabase = std::unique_ptr<sqlite3, CloseDatabase>;

// "Mats.dat" in the user's data folder. False when there was none; an empty database is then open.
bool OpenMatsDatabase(MatsDatabase& database, const CVX_FilePath& data_folder);

// Of a canvas design, for a variant of it; all sizes without a variant name. Nothing when the database has no such
// data.
std::optional<std::vector<CanvasDesignSize>> LoadMatSizes(const MatsDatabase& database, std::wstring_view canvas_name,
                                                          std::wstring_view variant_name);
