// A Graphtec GSD drawing as a folder of shapes, texts and pictures. Shapes that lie within others become their holes.
// Tried with files made by hand only.
#pragma once

#include "formats/foreign/foreign_importer.h"

class CVX_VornObjectImporterGsd : public ForeignImporter {
public:
    // A drawing of one object is that object.
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override;
};
