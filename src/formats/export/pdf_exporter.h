// A page as a PDF file of the mat's size, as the canvas shows it. In the compatible mode there are no pictures, every
// shape is filled with its fill color, dashes become paths, and the options' resolution becomes 72.
#pragma once

#include "formats/export/exporter.h"

class CVX_VornObjectExporterPdf : public CVX_VornObjectExporter {
public:
    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;

private:
    // The first tile goes into the file, the others beside it: "a.pdf_T02.pdf" and so on. Each is as large as its tile
    // with the overlaps. False when any fails.
    static bool ExportTiles(CVX_VornProject& project, CVX_VornPage& page, const CVX_FilePath& file,
                            CVX_VornExportOptions& options);
};
