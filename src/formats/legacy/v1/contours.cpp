/*
 * Tells outer contours from inner ones by their boxes, and grows shadows around outlines. For a
 * shadow, the contours are scaled to an em of 1024 and drawn into an engine path, whose crossings
 * are resolved before it is offset. The result is fitted with curves again and scaled back to the
 * units it came from.
 */
#include "formats/legacy/v1/contours.h"

#include "geometry/engine/path.h"
#include "geometry/engine/shape.h"

void CVX_CricutContour::AddPoint(Point at, CVX_CricutPoint::Kind kind)
{
    points.push_back({at, kind});
    box = {std::min(box.left, at.x), std::min(box.top, at.y), std::max(box.right, at.x), std::max(box.bottom, at.y)};
}

void ClassifyContours(CricutContours& contours)
{
    if (contours.size() == 1 && contours[0].role == NestingRole::Outer)
        contours[0].role = NestingRole::Only;
    // A contour that has turned inner no longer counts as a container. So of two whose boxes
    // contain each other, the first in the list stays outer.
    for (const CVX_CricutContour& outer : contours) {
        if (outer.role != NestingRole::Outer)
            continue;
        for (CVX_CricutContour& other : contours) {
            if (&other != &outer && other.role == NestingRole::Outer && outer.box.Contains(other.box))
                other.role = NestingRole::Inner;
        }
    }
}

// Shadows. The engine's tolerances suit the em of letters, so every outline is brought to that size meanwhile.

namespace {

constexpr double Farthest = 32 * EmSize; // no real outline leaves its em by so much
constexpr double FittingStep = 4, FittingThreshold = 1;

struct EnginePen {
    static Point Near(Point at)
    {
        return {std::clamp(at.x, -Farthest, Farthest), std::clamp(at.y, -Farthest, Farthest)};
    }

    void MoveTo(Point to) { path.AddMoveTo(pen = Near(to)); }
    void LineTo(Point to) { path.AddLineTo(pen = Near(to)); }
    void CurveTo(Point control1, Point control2, Point to)
    {
        // The engine takes tangents instead of control points: three times the way from the start
        // to the first, and from the second to the end. The pen has to be the old point until
        // then.
        path.AddCubicTo(Near(to), (Near(control1) - pen) * 3, (Near(to) - Near(control2)) * 3);
        pen = Near(to);
    }

    engine::Path path;
    Point pen;
};

engine::Shape Resolve(engine::Path& path, double tolerance)
{
    engine::Shape raw, resolved;
    path.Flatten(tolerance);
    path.ToShapeEdges(raw);
    // With the even-odd rule, a contour within another is a hole whichever way it runs.
    resolved.ResolveCrossings(raw, engine::FillRule::EvenOdd);
    return resolved;
}

// The engine gives up on some polygons; slightly different ones get through.
engine::Shape OffsetOutline(engine::Path& path, double distance)
{
    constexpr int MostTries = 100;
    engine::Shape outline;
    // The tolerance rises from 0.5 to 10.4 over the tries. If none succeeds, the shape comes back
    // empty.
    for (int tries = 0; tries < MostTries && outline.points.empty(); ++tries) {
        engine::Shape grown;
        grown.OffsetOf(Resolve(path, 0.5 + 0.1 * tries), distance, engine::JoinKind::Bevel, 160);
        outline.ResolveCrossings(grown, engine::FillRule::Positive);
    }
    return outline;
}

CricutContours LoadFromShape(const engine::Shape& shape, double scale)
{
    engine::Path path;
    shape.ToPath(path);
    path.FlattenEvenly(FittingStep);
    path.FitCurvesToPolyline(FittingThreshold);

    CricutContours contours;
    Point pen;
    for (const engine::PathDescr& command : path.commands) {
        if (command.kind == engine::PathDescr::Close)
            continue;
        if (command.kind == engine::PathDescr::MoveTo)
            contours.emplace_back();
        // Relies on a MoveTo ahead of all other commands. New contours have the role Outer, holes
        // too.
        CVX_CricutContour& contour = contours.back();
        if (command.kind == engine::PathDescr::CubicTo) {
            // A node says what starts there, so the curve is noted at the node before, which was
            // added as a line. Dividing the tangents by 3 undoes what EnginePen does.
            contour.points.back().kind = CVX_CricutPoint::CURVE_POINT;
            contour.AddPoint((pen + command.startTangent / 3) * scale, CVX_CricutPoint::CURVE_CONTROL_POINT);
            contour.AddPoint((command.point - command.endTangent / 3) * scale, CVX_CricutPoint::CURVE_CONTROL_POINT);
        }
        pen = command.point;
        contour.AddPoint(pen * scale, CVX_CricutPoint::LINE_POINT);
    }
    return contours;
}

} // namespace

CricutContours BuildShadow(const CricutContours& contours, double em_height, double percent)
{
    const double scale = EmSize / em_height;
    EnginePen outline;
    for (const CVX_CricutContour& contour : contours)
        contour.AddTo(outline, {scale, 0, 0, 0, scale});
    outline.path.AddClose();
    // The 0.001 keeps the distance above zero at 0 percent. With an em of 2048 and 3 percent, the
    // scale is 0.5 and the distance 0.031 * 1024 = 31.744, which becomes 63.488 in the units of
    // the outline.
    return LoadFromShape(OffsetOutline(outline.path, (percent / 100 + 0.001) * EmSize), 1 / scale);
}
