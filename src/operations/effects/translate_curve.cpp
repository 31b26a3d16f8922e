#include "operations/effects/translate_curve.h"

#include "document/effects/refitting.h"
#include "platform/system/cancel.h"

namespace {

constexpr double LongestLinePiece = 2, CurvePiece = 0.5;
constexpr double MostPieces = 4000; // of a segment, whatever its size
constexpr double Farthest = 1e7;    // further out than any mat reaches

bool IsUsable(Point point)
{
    return std::abs(point.x) <= Farthest && std::abs(point.y) <= Farthest;
}

double LengthAround(const PathSegment& segment)
{
    const Point start = segment.start->Position(), end = segment.end->Position();
    if (!segment.IsCurve())
        return Distance(start, end);
    const Point control1 = segment.control1->Position(), control2 = segment.control2->Position();
    return Distance(start, control1) + Distance(control1, control2) + Distance(control2, end);
}

// How many times as long pieces must be for the outlines of huge objects to stay within bounds
double FindCoarseness(const CVX_VornPathList& path)
{
    constexpr double most_pieces = 200'000;
    double pieces = 0;
    for (const auto& contour : path.Subpaths()) {
        for (const PathSegment& segment : contour->Segments()) {
            if (const double length = LengthAround(segment); length <= 4 * Farthest)
                pieces += std::min(length / (segment.IsCurve() ? CurvePiece : LongestLinePiece), MostPieces);
        }
    }
    return std::max(pieces / most_pieces, 1.0);
}

std::vector<Point> CutIntoPieces(const CVX_VornSubpath& contour, double coarseness)
{
    std::vector<Point> points;
    if (contour.FirstNode() && IsUsable(contour.FirstNode()->Position()))
        points.push_back(contour.FirstNode()->Position());
    for (const PathSegment& segment : contour.Segments()) {
        const Point end = segment.end->Position();
        if (!IsUsable(end))
            continue;
        const Point start = points.empty() ? end : points.back();
        if (segment.IsCurve() && IsUsable(segment.control1->Position()) && IsUsable(segment.control2->Position())) {
            const CVX_BezierSegment curve = {start, segment.control1->Position(), segment.control2->Position(), end};
            const double pieces = std::ceil(std::min(LengthAround(segment) / CurvePiece, MostPieces) / coarseness);
            for (int i = 1; i < pieces; ++i)
                points.push_back(curve.PointAt(i / pieces));
        } else {
            int pieces = 1;
            while (pieces < MostPieces / coarseness && Distance(start, end) / pieces >= LongestLinePiece * coarseness)
                pieces *= 2;
            for (int i = 1; i < pieces; ++i)
                points.push_back(start + (end - start) * i / pieces);
        }
        points.push_back(end);
    }
    return points;
}

} // namespace

void TranslatePathList(const CVX_VornPathList& source, const PointMapping& map, CVX_VornPathList& out)
{
    const double coarseness = FindCoarseness(source);
    for (const auto& contour : source.Subpaths()) {
        if (IsCancelled())
            break;
        std::vector<Point> points = CutIntoPieces(*contour, coarseness);
        for (Point& point : points)
            point = map(point);
        std::erase_if(points, std::not_fn(IsUsable));
        if (points.empty())
            continue;
        auto image = std::make_unique<CVX_VornSubpath>();
        image->ReplacePoints(points);
        image->pierce = contour->pierce;
        if (contour->closed)
            image->Close();
        out.AddSubpath(std::move(image));
    }
    out.UpdateBoundsAndNotify();
}

void FitTranslatedCurves(CVX_VornPathList& path)
{
    CVX_VornSweepSet::Build(path, 0.1);
    path.UpdateBoundsAndNotify();
}
