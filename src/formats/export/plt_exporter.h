// What is cut of a page, as an HPGL plot file. Curves become short lines, and y grows downwards as on the page.
#pragma once

#include "formats/export/exporter.h"

class CVX_VornObjectExporterPlt : public CVX_VornObjectExporter {
public:
    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;
};
