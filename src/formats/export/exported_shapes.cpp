#include "formats/export/exported_shapes.h"

#include "cutting/jobs/tiling.h"
#include "document/effects/dash.h"
#include "document/effects/object_utils.h"
#include "document/objects/object_tree.h"
#include "document/style/pen.h"
#include "foundation/file_path.h"
#include "operations/crop.h"

void ForEachExportedPath(CVX_VornObject& shape, const std::optional<Bounds>& tile, bool dashes_as_paths,
                         const std::function<void(const CVX_VornPathList&)>& write)
{
    const Bounds& box = shape.GetEffectivePath().outlineBounds;
    if (shape.GetGuidePath() || (tile && !tile->Overlaps(box)))
        return; // the path of a text isn't seen
    const ObjectPtr cropped = tile && !tile->Contains(box) ? CropToRect(shape, *tile, CropMode::KeepWhole) : nullptr;
    for (CVX_VornObject* piece : CollectPathBearingObjects(cropped ? *cropped : shape)) {
        if (CVX_VornObjectDash dash; dashes_as_paths && piece->HasDash() && dash.BuildFromSource(*piece))
            write(dash.Path());
        else
            write(piece->GetEffectivePath());
    }
}

std::vector<const CVX_VornSubpath*> GetExportedContours(const CVX_VornPathList& path, const CVX_VornObject& shape)
{
    return GetShownContours(shape, path, IsBlackout(ValueOf(shape, &CVX_VornObject::GetStyle)));
}

FillType GetExportedFillType(const CVX_VornObject& shape)
{
    return shape.GetRhinestoneSettings() ? FillType::Color : ValueOf(shape, &CVX_VornObject::GetFillType);
}

std::optional<CVX_VornColor> GetExportedStrokeColor(const CVX_VornObject& shape)
{
    const StrokeType stroke = ValueOf(shape, &CVX_VornObject::GetStrokeType);
    if (stroke == StrokeType::Color)
        return ValueOf(shape, &CVX_VornObject::GetStrokeColor);
    const CVX_VornPen* pen = ValueOf(shape, &CVX_VornObject::GetPen);
    return pen && stroke == StrokeType::Pen ? std::optional(pen->color) : std::nullopt;
}

ExportedGradient GetExportedGradient(const CVX_VornGradient& gradient, const CVX_Matrix3x3& to_file)
{
    const CVX_Matrix3x3 ellipse = gradient.GetEllipseMatrix();
    const auto from_ellipse = InverseOf(ellipse), from_file = InverseOf(to_file);
    if (IsIdentityMatrix(ellipse) || !from_ellipse || !from_file)
        return {gradient.displayed.Map(to_file), {}};
    GradientGeometry circles = gradient.displayed;
    circles.start = from_ellipse->Map(circles.start);
    circles.start_radius += circles.start - gradient.displayed.start;
    return {circles.Map(to_file), CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(*from_file, ellipse), to_file)};
}

double GetPictureFineness(const CVX_VornObject& shape)
{
    constexpr double finest = 3, longest_side = 4000;
    const Bounds& box = shape.GetBounds();
    return std::clamp(longest_side / std::max({box.Width(), box.Height(), 1.0}), 1.0, finest);
}

Bounds GetTileBounds(const CVX_VornTileSettings& tiling, int index)
{
    const CVX_Rect area = GetTileArea(tiling, tiling.tiles[index]);
    return {double(area.left), double(area.top), double(area.right), double(area.bottom)};
}

CVX_FilePath GetTileFile(const CVX_FilePath& first, int index, const wchar_t* extension)
{
    CVX_FilePath file = first;
    if (index > 0)
        file.SetFileName(Format(L"%s_T%02d.%s", first.GetFileName(), index + 1, extension));
    return file;
}
