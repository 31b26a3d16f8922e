#include "operations/effects/translate_curve.h"

#include "document/effects/refitting.h"

namespace {

constexpr double LongestLinePiece = 2, CurvePiece = 0.5;
constexpr int MostPieces = 1 << 16; // of one segment, which is longer than any mat then
constexpr double Farthest = 1e7;    // likewise

bool IsUsable(Point point)
{
    return std::abs(point.x) <= Farthest && std::abs(point.y) <= Farthest;
}

std::vector<Point> CutIntoPieces(const CVX_VornSubpath& contour)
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
            const double around = Distance(start, curve.control1) + Distance(curve.control1, curve.control2) +
                                  Distance(curve.control2, end);
            const double pieces = std::min<double>(std::ceil(around / CurvePiece), MostPieces);
            for (int i = 1; i < pieces; ++i)
                points.push_back(curve.PointAt(i / pieces));
        } else {
            int pieces = 1;
            while (Distance(start, end) / pieces >= LongestLinePiece && pieces < MostPieces)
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
    for (const auto& contour : source.Subpaths()) {
        std::vector<Point> points = CutIntoPieces(*contour);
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
