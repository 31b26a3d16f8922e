#include "document/pierce.h"

namespace {

// The spacing comes from documents. A contour that would get more points than this gets none.
constexpr double MaximumPoints = 100000;

// Points along a contour, in equal distances from its first node on
std::vector<Point> PlacePoints(const CVX_VornSubpath& subpath, double distance)
{
    std::vector<Point> points = {subpath.FirstNode()->Position()};
    double next = distance; // from the start of the segment
    for (const PathSegment& segment : subpath.Segments()) {
        CVX_BezierSegment curve;
        double length = Distance(segment.start->Position(), segment.end->Position());
        if (segment.IsCurve()) {
            curve = segment.Bezier();
            length = curve.ComputeLength();
        }
        constexpr double Rounding = 1e-6; // or the last point of a closed contour could be missing
        for (; next <= length + Rounding; next += distance) {
            const double at = std::min(next, length);
            if (segment.IsCurve())
                points.push_back(at < length ? curve.PointAt(curve.ParamAtLength(at).value_or(1)) : curve.end);
            else
                points.push_back(segment.start->Position() +
                                 at / length * (segment.end->Position() - segment.start->Position()));
        }
        next -= length;
    }
    return points;
}

} // namespace

bool CVX_VornObjectPierce::BuildFromOwner(CVX_VornObject& owner, double wanted_spacing)
{
    const double distance = wanted_spacing * InternalUnitsFactor;
    if (!(distance > 0))
        return false;
    SetSourceObject(&owner);
    spacing = wanted_spacing;
    Path().Clear();
    for (const auto& subpath : owner.GetEffectivePath().Subpaths()) {
        if (!subpath->FirstNode() || subpath->GetLength() / distance > MaximumPoints)
            continue;
        for (const Point point : PlacePoints(*subpath, distance))
            Path().LineTo(point);
        if (CVX_VornSubpath* marks = Path().EndSubpath())
            marks->pierce = true;
    }
    owner.CopyStyleTo(*this);
    owner.CopyToolSettingsTo(*this);
    SetDashStyle(nullptr, false);
    return true;
}

void CVX_VornObjectPierce::CopyOwnFields(const CVX_VornObject& source, unsigned)
{
    if (const auto* other = dynamic_cast<const CVX_VornObjectPierce*>(&source))
        spacing = other->spacing;
}
