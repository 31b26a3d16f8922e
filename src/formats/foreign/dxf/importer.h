// What a DXF or DWG drawing shows, as a folder of shapes in its true size and colors, with a group for each insert of a
// block. Lines of one color that meet are joined. Texts, hatches, dimensions and the like are left out, and
// construction lines without a word.
#pragma once

#include "formats/foreign/foreign_importer.h"
#include "formats/import/import_formats.h"

class CVX_VornObjectImporterDxf : public ForeignImporter {
public:
    // A drawing of one object is that object.
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override;

    // The program that turns DWG into DXF; a build may lack it.
    CVX_FilePath dwg_reader = GetDwgReader();

private:
    static CVX_FilePath GetDwgReader();
};

ImportedDrawing ImportDwg(const CVX_FilePath& file, int32_t); // the row in the table of formats
