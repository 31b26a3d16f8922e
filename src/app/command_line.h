// What the program was started for.
#pragma once

#include "foundation/file_path.h"

#include <optional>
#include <string>
#include <vector>

struct StartRequest {
    enum class Kind {
        Open,          // a document
        ImportDrawing, // an SVG file that another program has handed over
    } kind = Kind::Open;
    CVX_FilePath file;
};

// "design.vtel5"; "/o" and any path; "/i" and the name of a drawing in the import folder. Nothing for all else.
std::optional<StartRequest> ReadCommandLine(const std::vector<std::wstring>& arguments);
