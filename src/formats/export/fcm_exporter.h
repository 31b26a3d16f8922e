// What is cut of a page, as a file for Brother's ScanNCut machines. It reads none of the options.
#pragma once

#include "formats/export/exporter.h"

class CVX_VornObject;

class CVX_VornObjectExporterFcm : public CVX_VornObjectExporter {
public:
    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;

    // As one piece, neither welded, clipped nor dashed. The object is moved to the origin for it.
    static bool ExportObject(CVX_VornObject& object, const CVX_FilePath& file);
};
