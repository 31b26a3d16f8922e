#include "devices/binary/gpgl_builder.h"

#include "cutting/catalogue/cutter_settings.h"
#include "devices/steps.h"
#include "geometry/bezier.h"

#include <algorithm>

namespace {

using Type = GpglCommand::Type;

constexpr double point_distance_mm = 0.4;

void Subdivide(CVX_BezierSegment curve, double point_distance, std::vector<Point>& points, int depth = 0)
{
    constexpr int most_points = 16; // of one piece, whose length is an estimate
    constexpr int deepest = 14;     // further than any mat reaches

    const double length = curve.ComputeLength(), longest_piece = most_points * point_distance;
    if (length > longest_piece && depth < deepest) {
        const auto [first, second] = curve.Split(0.5);
        Subdivide(first, point_distance, points, depth + 1);
        Subdivide(second, point_distance, points, depth + 1);
        return;
    }
    const int count = static_cast<int>(std::ceil(std::min(length, longest_piece) / point_distance));
    for (int i = 1; i < count; i++)
        points.push_back(curve.PointAt(1.0 * i / count));
    points.push_back(curve.end);
}

} // namespace

bool CVX_VornGraphtecCommandBuilder::Begin()
{
    Clear();
    ResetBounds();
    return true;
}

void CVX_VornGraphtecCommandBuilder::MirrorAbout(bool horizontally, bool vertically, Point center)
{
    if (!horizontally && !vertically)
        return;
    const auto mirror = [&](Point& point) {
        const Point whole = ToPoint(Truncate(point)), opposite = ToPoint(Truncate(2 * center - whole));
        point = {horizontally ? opposite.x : whole.x, vertically ? opposite.y : whole.y};
    };
    for (GpglCommand& command : commands_) {
        std::ranges::for_each(command.points, mirror);
        std::ranges::for_each(command.curve, mirror);
    }
}

void CVX_VornGraphtecCommandBuilder::MirrorAboutCentre(bool horizontally, bool vertically)
{
    MirrorAbout(horizontally, vertically, GetBounds().Center());
}

void CVX_VornGraphtecCommandBuilder::MoveTo(Point point)
{
    IncludeInBounds(point);
    commands_.push_back({Type::Move, {point}});
}

void CVX_VornGraphtecCommandBuilder::LineTo(Point, Point to)
{
    IncludeInBounds(to);
    commands_.push_back({Type::CutLine, {to}});
}

void CVX_VornGraphtecCommandBuilder::CurveTo(Point from, Point control1, Point control2, Point to)
{
    const CVX_BezierSegment curve = {from, control1, control2, to};
    const Bounds box = curve.GetBounds();
    IncludeInBounds({box.left, box.top});
    IncludeInBounds({box.right, box.bottom});
    commands_.push_back({Type::CutCurve, {}, {from, control1, control2, to}});
    const double steps_per_inch = settings ? settings->steps_per_inch_x : usual_gpgl_steps_per_inch;
    Subdivide(curve, point_distance_mm / 25.4 * steps_per_inch, commands_.back().points);
}

void CVX_VornGraphtecCommandBuilder::EndPath(bool)
{
    if (!commands_.empty())
        commands_.push_back({Type::EndCut});
}

void CVX_VornSilhouetteCommandBuilder::SetToolData(const CVX_VornCutterSettingsToolData* tool)
{
    commands_.push_back({.type = Type::CutToolData, .tool = tool});
    CVX_VornGraphtecCommandBuilder::SetToolData(tool);
}
