#include "cutting/commands/command_builder.h"

#include "cutting/catalogue/cutter.h"
#include "geometry/bezier.h"
#include "geometry/subpath.h"

#include <algorithm>
#include <cmath>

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

int CountStraightPieces(const CVX_BezierSegment& curve, double steps_per_inch)
{
    // A hole of 3 mm with corners of 30 degrees is off by 0.05 mm only. Machines with large steps can't do better.
    const double tolerance = std::clamp(0.4 / steps_per_inch, 0.02 / 25.4, 0.05 / 25.4);
    constexpr double most = 1000;
    const double bend = std::max(Length(curve.start - 2 * curve.control1 + curve.control2),
                                 Length(curve.control1 - 2 * curve.control2 + curve.end));
    return static_cast<int>(std::ceil(std::min(std::sqrt(0.75 * bend / (tolerance * steps_per_inch)), most)));
}

void EmitToBuilder(const CVX_VornSubpath& contour, const CVX_VornCutter& cutter, const SheetPlacement& sheet,
                   CVX_VornCommandBuilderBase& builder)
{
    contour.SendToCommandBuilder([&](Point point) { return MapToMachine(point, cutter, sheet); }, builder);
}
