// A Funtime WPC design as a group: paths, circles, ellipses, drill points, bitmaps, letters as shapes, and groups.
// Packed bitmaps come blank. Tried with files made by hand only.
#pragma once

#include "formats/foreign/foreign_importer.h"

class CVX_VornObjectImporterWpc : public ForeignImporter {
public:
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override; // none unless all objects can be read
};
