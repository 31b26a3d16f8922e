#include "devices/binary/emalto_builder.h"

#include "devices/steps.h"
#include "geometry/arc_fitting.h"
#include "geometry/bezier.h"

#include <algorithm>

bool CVX_VornEmaltoCommandBuilder::Begin()
{
    Clear();
    return true;
}

void CVX_VornEmaltoCommandBuilder::CurveTo(Point from, Point control1, Point control2, Point to)
{
    constexpr double longest_sampled = 24, points_per_unit = 0.5;
    constexpr int most_points = 100'000; // more than the longest mat needs

    CVX_BezierSegment curve = {from, control1, control2, to};
    const double length = curve.ComputeLength();
    std::vector<CVX_ArcSegment> pieces;
    if (length > longest_sampled && ApproximateCubicWithArcs(pieces, from, control1, control2, to)) {
        for (const CVX_ArcSegment& piece : pieces) {
            if (piece.kind == CVX_ArcSegment::Arc)
                commands_.push_back({Type::CutArc, {piece.end}, piece.center, piece.sweep < 0});
            else
                LineTo(piece.start, piece.end);
        }
        return;
    }
    std::vector<Point> points;
    const int count = std::min(Truncate(length * points_per_unit), most_points);
    for (int i = 1; i < count; i++)
        points.push_back(curve.PointAt(1.0 * i / count));
    points.push_back(to);
    commands_.push_back({Type::CutCurve, std::move(points)});
}
