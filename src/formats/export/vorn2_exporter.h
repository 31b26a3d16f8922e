// A page for Vornatel 2, the older program of this family: welded and dashed as for cutting, each outline a layer.
#pragma once

#include "formats/export/exporter.h"

class CVX_VornCutObjectSet;
class CVX_VornObject;
class CVX_XmlWriter;

class CVX_VornObjectExporterVorn2 : public CVX_VornObjectExporter {
public:
    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;

private:
    void WritePageData(const CVX_VornPage& page, const CVX_VornCutObjectSet& prepared, CVX_XmlWriter& writer);
    void WriteObjectLayer(const CVX_VornObject& object, CVX_XmlWriter& writer);

    int32_t layers_ = 0; // that were written; each has one shape
};
