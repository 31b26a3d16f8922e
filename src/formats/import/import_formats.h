// The readers of drawings. app/documents/wiring.cpp adds them to the types of foundation/file_types.cpp.
#pragma once

#include "formats/import/importer.h"

#include <functional>

// What the user can be told of a failure
enum class ImportFailure { Unreadable, Locked, NoDwgReader, UnreadableDwg };

struct ImportedDrawing {
    ObjectPtr object;                                  // none when the file can't be read or draws nothing
    std::optional<Bounds> frame = std::nullopt;        // what the file marks as its page, in the object's coordinates
    ImportFailure failure = ImportFailure::Unreadable; // when there is no object and nothing was left out
    Flags<LeftOut> left_out = {};
    std::set<std::wstring> missing_fonts = {};
    std::optional<Point> page = std::nullopt; // in inches, when nothing says how large it should be
};

struct ImportFormat {
    std::wstring extension; // one of its type's
    // On any thread. The option chooses the page of formats that have several.
    std::function<ImportedDrawing(const CVX_FilePath& file, int32_t option)> read;
    std::function<int(const CVX_FilePath& file)> count{}; // of those pages; 0 when the file can't be read
};

void RegisterImportFormat(ImportFormat format);
const ImportFormat* FindImportFormat(std::wstring_view extension); // letter case doesn't count; null when there is none

// The row of an importer that has neither options nor a frame
template<class Importer>
ImportedDrawing ImportWith(const CVX_FilePath& file, int32_t)
{
    Importer importer;
    ObjectPtr object = importer.Import(file);
    return {.object = std::move(object), .left_out = importer.left_out};
}
