// A page of a PDF file as a group of shapes, clip and mask groups, gradients and pictures. Texts are left out.
#pragma once

#include "formats/import/import_formats.h"

class CVX_VornObjectImporterPdf : public CVX_VornObjectImporter {
public:
    // Pages count from 0. The result is named after the file and lies at the origin; of a damaged page it holds what
    // came before the fault. None when that is nothing, when the page is too large to hold, and when it is cancelled.
    ObjectPtr ImportWithOptions(const CVX_FilePath& file, int32_t page_index, ImportFlags flags = {}) override;

    static int GetPageCount(const CVX_FilePath& file); // 0 when it can't be read

    bool is_locked = false; // the file, by a password
};

// The row in the table of formats. A page without shapes and pictures gives none, so that the user is told.
ImportedDrawing ImportPdf(const CVX_FilePath& file, int32_t page_index);
