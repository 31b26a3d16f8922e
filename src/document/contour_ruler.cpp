#include "document/contour_ruler.h"

#include <algorithm>

ContourRuler::ContourRuler(const CVX_VornSubpath& subpath)
{
    for (const PathSegment& segment : subpath.Segments()) {
        Part part = {{}, !segment.IsCurve(), length_};
        if (part.is_line) {
            part.curve.start = segment.start->Position();
            part.curve.end = segment.end->Position();
            part.curve.length = Distance(part.curve.start, part.curve.end);
        } else {
            part.curve = segment.Bezier();
            part.curve.ComputeLength();
        }
        if (!(part.curve.length > 0))
            continue;
        length_ += part.curve.length;
        parts_.push_back(part);
    }
}

Point ContourRuler::PointAt(double distance) const
{
    const auto behind = std::ranges::upper_bound(parts_, distance, {}, &Part::from);
    const Part& part = behind == parts_.begin() ? parts_.front() : *std::prev(behind);
    CVX_BezierSegment curve = part.curve;
    const double along = distance - part.from;
    if (along >= curve.length)
        return curve.end;
    if (part.is_line)
        return curve.start + along / curve.length * (curve.end - curve.start);
    return along > 0 ? curve.PointAt(curve.ParamAtLength(along).value_or(1)) : curve.start;
}
