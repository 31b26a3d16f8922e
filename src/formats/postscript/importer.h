// PostScript, EPS and Illustrator files: they are run, and what they paint becomes a group.
#pragma once

#include "formats/import/import_formats.h"

// A program that fails gives what it has painted until then; one that doesn't end, or is cancelled, gives nothing. The
// error code is a postscript::Error.
class CVX_VornObjectImporterPs : public CVX_VornObjectImporter {
public:
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override;
    bool CanImport(const CVX_FilePath&) override { return true; }
};

// Rows of the table of formats. Files of both kinds may be PDF files inside, and are then handed to that row.
ImportedDrawing ImportEps(const CVX_FilePath& file, int32_t option);
ImportedDrawing ImportAi(const CVX_FilePath& file, int32_t option);
