/*
 * Turns a distance along a contour into a point and a direction, and a point back into a distance.
 * The constructor lays the segments end to end as parts, each with its length and the distance
 * where it starts; a lookup finds the part first and then the parameter in it. Lookups by distance
 * need at least one part, so a contour of some length.
 */
#include "geometry/contour_ruler.h"

#include <algorithm>

ContourRuler::ContourRuler(const CVX_VornSubpath& subpath)
{
    for (const PathSegment& segment : subpath.Segments()) {
        Part part = {{}, !segment.IsCurve(), length_};
        if (part.is_line) {
            const Point start = segment.start->Position(), end = segment.end->Position();
            // Handles at the thirds make t grow evenly with the distance, so along / length is the
            // parameter.
            part.curve = {start, start + (end - start) / 3, end - (end - start) / 3, end};
            part.curve.length = Distance(start, end);
        } else {
            part.curve = segment.Bezier();
            part.curve.ComputeLength();
        }
        // Later steps divide by the length.
        if (!(part.curve.length > 0))
            continue;
        length_ += part.curve.length;
        parts_.push_back(part);
    }
}

const ContourRuler::Part& ContourRuler::PartAt(double distance) const
{
    const auto behind = std::ranges::upper_bound(parts_, distance, {}, &Part::from);
    // With parts from 0, 10 and 25, a distance of 10 gives the second, and one below 0 the first.
    return behind == parts_.begin() ? parts_.front() : *std::prev(behind);
}

double ContourRuler::Part::ParameterAt(double along) const
{
    if (along <= 0 || along >= curve.length)
        return along <= 0 ? 0 : 1;
    // Works on a copy because ParamAtLength may write the length. Its sum can differ from
    // ComputeLength's by rounding, so a distance just before the end may not be found; 1 then
    // stands for it.
    return is_line ? along / curve.length : CVX_BezierSegment(curve).ParamAtLength(along).value_or(1);
}

// On lines exactly: curves count their parameter in single precision.
Point ContourRuler::Part::PointAt(double along, double parameter) const
{
    if (!is_line)
        return curve.PointAt(parameter);
    return curve.start + std::clamp(along / curve.length, 0.0, 1.0) * (curve.end - curve.start);
}

Point ContourRuler::Part::DirectionAt(double parameter) const
{
    const Point tangent = Normalized(curve.PointAndTangentAt(parameter).tangent);
    return tangent != Point() ? tangent : Normalized(curve.end - curve.start); // a handle lies on its node
}

Point ContourRuler::PointAt(double distance) const
{
    const Part& part = PartAt(distance);
    const double along = distance - part.from;
    return part.PointAt(along, part.ParameterAt(along));
}

void ContourRuler::GetPlaceAt(double distance, Point& point, Point& direction) const
{
    const Part& part = PartAt(distance + AtCorner);
    const double along = distance - part.from;
    const double parameter = part.ParameterAt(along);
    direction = part.DirectionAt(parameter);
    // Beyond the ends the place runs on straight: 3 past the last part lies 3 along its direction.
    // This also makes up for a part that AtCorner chose early.
    point = part.PointAt(along, parameter) + (along - std::clamp(along, 0.0, part.curve.length)) * direction;
}

std::optional<double> ContourRuler::FindDistance(Point point, double tolerance) const
{
    for (const Part& part : parts_) {
        const NearestOnBezier nearest = NearestPointOnBezier(part.curve, point);
        // The first part within the tolerance wins, even if a later one is nearer.
        if (Distance(nearest.point, point) <= tolerance)
            return part.from + (nearest.t > 0 ? part.curve.Split(nearest.t).first.ComputeLength() : 0);
    }
    return std::nullopt;
}
