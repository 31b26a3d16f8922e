// A page as an SVG file of the mat's size: groups, clip paths and masks, shapes as their effects make them, pictures.
#pragma once

#include "document/objects/object.h"
#include "formats/export/exporter.h"

// In the compatible mode the file has no ids, pictures, clip paths or gradients and no size but its view box; dashes
// become paths, and the options' resolution becomes 72.
class CVX_VornObjectExporterSvg : public CVX_VornObjectExporter {
public:
    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;
    // The first tile goes into the file, the others beside it: "a.svg_T02.svg" and so on. False when any fails.
    bool ExportTiles(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                     CVX_VornExportOptions& options);
    // The file is as large as the tile with its overlaps.
    bool ExportTile(int index, CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                    CVX_VornExportOptions& options);
};
