// One part of an MTC project as a group of filled shapes, the last of the file at the back.
// Tried with files made by hand only.
#pragma once

#include "formats/foreign/foreign_importer.h"
#include "formats/import/import_formats.h"

class CVX_VornObjectImporterMtc : public ForeignImporter {
public:
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags = {}) override { return ImportWithOptions(file, 0); }
    // Parts count from 0. Of a damaged one, what came before the fault.
    ObjectPtr ImportWithOptions(const CVX_FilePath& file, int32_t part, ImportFlags flags = {}) override;

    static int CountParts(const CVX_FilePath& file); // 0 when it can't be read
};

ImportedDrawing ImportMtc(const CVX_FilePath& file, int32_t part); // the row in the table of formats
