// What the importers of this folder have in common.
#pragma once

#include "formats/import/importer.h"

inline constexpr double UnitsPerMillimeter = InternalUnitsFactor / 25.4;

// The error codes of these importers
enum class ForeignError : uint32_t {
    NothingRecognized = 1, // the file is of another format, or draws nothing
    CannotOpen = 2,
    BadPathCommand = 3,
    PointsRunOut = 4,
    TooLarge = 5,
    NoDwgReader = 6,
};

class ForeignImporter : public CVX_VornObjectImporter {
public:
    ForeignError GetError() const { return static_cast<ForeignError>(error_code); }

protected:
    ObjectPtr Fail(ForeignError error);
    // The drawing, which then knows its file. None when it draws nothing, or is kilometers large.
    ObjectPtr Finish(ObjectPtr drawing, const CVX_FilePath& file);

    static ObjectPtr OnlyChildOrAll(ObjectPtr group); // named like the group
};
