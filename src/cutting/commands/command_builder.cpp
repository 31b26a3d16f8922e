#include "cutting/commands/command_builder.h"

#include "cutting/catalogue/cutter.h"
#include "geometry/subpath.h"

#include <algorithm>

void CVX_VornCommandBuilderBase::SetToolData(const CVX_VornCutterSettingsToolData* tool)
{
    tool_ = tool;
    if (!first_tool_)
        first_tool_ = tool;
}

const CVX_VornCutterSettingsToolData* CVX_VornCommandBuilderBase::KeepCopyOf(const CVX_VornCutterSettingsToolData* tool)
{
    return tool ? kept_tools_.emplace_back(std::make_shared<CVX_VornCutterSettingsToolData>(*tool)).get() : nullptr;
}

int CVX_VornCommandBuilderBase::GetPassCount() const
{
    return tool_ ? std::clamp(tool_->passes, 1, most_passes) : 1;
}

void CVX_VornCommandBuilderBase::IncludeInBounds(Point point)
{
    if (point_count_++ == 0)
        bounds_ = Bounds::Of(point);
    else
        bounds_.Include(point);
}

void CVX_VornCommandBuilderBase::ResetBounds()
{
    bounds_ = {};
    point_count_ = 0;
}

Point MapToMachine(Point point, const CVX_VornCutter& cutter, const SheetPlacement& sheet)
{
    return cutter.MapPoint(cutter.MapPointForDevice(point, sheet), sheet);
}

void EmitToBuilder(const CVX_VornSubpath& contour, const CVX_VornCutter& cutter, const SheetPlacement& sheet,
                   CVX_VornCommandBuilderBase& builder)
{
    contour.SendToCommandBuilder([&](Point point) { return MapToMachine(point, cutter, sheet); }, builder);
}
