// The pen moves of an HPGL plot file: one shape for each page, at the origin. Of the language only PU, PD, their short
// forms U and D, PA, PG and TB count. The first two pages are read, and letters as lines, but none that the file
// defines.
#pragma once

#include "formats/foreign/foreign_importer.h"

class CVX_VornObjectImporterPlt : public ForeignImporter {
public:
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override;
};
