// What all readers of other programs' drawings have in common.
#pragma once

#include "document/objects/object.h"
#include "foundation/file_path.h"
#include "foundation/flags.h"

#include <set>

enum class ImportFlag : uint32_t {
    KeepPosition = 0x08, // else the drawing's top left corner comes to the origin
    At72Dpi = 0x20,      // whatever resolution the user chose for SVG files; wins over At96Dpi
    At96Dpi = 0x40,
    WithoutPictures = 0x80, // of PDF pages
    AsPicture = 0x100,      // a PDF page, rendered at 300 dpi
};
using ImportFlags = Flags<ImportFlag>;

// What a file holds and a drawing here doesn't. The window names it after the import, so a kind needs its words in
// ui/file_dialogs/left_out_message.cpp.
enum class LeftOut : uint32_t {
    Texts = 0x01,
    Pictures = 0x02,
    Patterns = 0x04, // and hatches
    Markers = 0x08,
    Filters = 0x10,
    Dimensions = 0x20,
    Bodies = 0x40, // in three dimensions
    Others = 0x80,
    LineGradients = 0x100, // a line has one color
    Looks = 0x200,         // of shapes that arrive hidden, since they have neither fill nor stroke
    Scale = 0x400,         // of a drawing without a size of its own that was fitted to the mat
};

// An importer serves one file, on any thread. The objects that it returns lie on no page; none means failure.
class CVX_VornObjectImporter {
public:
    virtual ~CVX_VornObjectImporter() = default;

    virtual ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {});
    // For formats that hold several pages: the option says which.
    virtual ObjectPtr ImportWithOptions(const CVX_FilePath& file, int32_t option, ImportFlags flags = {});
    virtual bool CanImport(const CVX_FilePath& file);

    // A child that lies within the bounds of another becomes contours of that one. Pictures, texts and groups stay.
    // False for no group.
    static bool CombineNestedShapes(CVX_VornObject* group);

    uint32_t error_code = 0;              // of a failed import, in the format's own numbers
    Flags<LeftOut> left_out;              // each importer adds what it passes over; also when nothing else is there
    std::set<std::wstring> missing_fonts; // that others took the place of

protected:
    double scale_ = 72; // from the file's units to internal units
};
