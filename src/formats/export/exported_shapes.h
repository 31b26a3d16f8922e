// What the SVG and PDF exporters both write of a shape, and of a tile.
#pragma once

#include "document/objects/object.h"
#include "document/style/gradient.h"

#include <functional>

struct CVX_VornTileSettings;

// The paths that stand for the shape with its effects. A tile gets what lies in it.
void ForEachExportedPath(CVX_VornObject& shape, const std::optional<Bounds>& tile, bool dashes_as_paths,
                         const std::function<void(const CVX_VornPathList&)>& write);
// Of one of those paths; a blackout has no holes.
std::vector<const CVX_VornSubpath*> GetExportedContours(const CVX_VornPathList& path, const CVX_VornObject& shape);

FillType GetExportedFillType(const CVX_VornObject& shape);
std::optional<CVX_VornColor> GetExportedStrokeColor(const CVX_VornObject& shape);

// Its circles in the file's coordinates, and what makes the ellipses of them that are seen
struct ExportedGradient {
    GradientGeometry geometry;
    CVX_Matrix3x3 matrix;
};
ExportedGradient GetExportedGradient(const CVX_VornGradient& gradient, const CVX_Matrix3x3& to_file);

// For pictures of what the format can't say: how many pixels a unit gets, which is enough for a print
double GetPictureFineness(const CVX_VornObject& shape);

Bounds GetTileBounds(const CVX_VornTileSettings& tiling, int index); // with its overlaps
CVX_FilePath GetTileFile(const CVX_FilePath& first, int index, const wchar_t* extension);
