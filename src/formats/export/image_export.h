// What is printed of a page, as a picture. The mat lies as it does in the machine: a horizontal one is turned.
#pragma once

#include "formats/export/exporter.h"

#include <array>

class CVX_GraphicsContext;

// Makes the surface and draws on it. False when it would be too large, and when it is cropped to no objects.
bool RenderPage(const CVX_VornProject& project, CVX_VornPage& page, const CVX_VornExportOptions& options,
                CVX_GraphicsContext& picture);

// The widths of three box blurs that together come near a Gaussian one
std::array<int, 3> GetBlurBoxSizes(double deviation);

enum class PictureFormat { Png, Jpeg, Bmp, Tiff };

class CVX_VornImageExport : public CVX_VornObjectExporter {
public:
    explicit CVX_VornImageExport(PictureFormat format) : format_(format) {}
    template<PictureFormat format>
    static std::unique_ptr<CVX_VornObjectExporter> Make() // the row in the table of formats
    {
        return std::make_unique<CVX_VornImageExport>(format);
    }

    bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                CVX_VornExportOptions& options) override;

private:
    const PictureFormat format_;
};
