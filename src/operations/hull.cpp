#include "operations/hull.h"

#include "geometry/hull.h"
#include "operations/results.h"

#include <climits>

static ShapePtr MakePolygon(const std::vector<Point>& corners)
{
    if (corners.empty())
        return nullptr;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    AppendPolygon(corners, shape->Path());
    return shape;
}

std::vector<Point> CVX_VornObjectUtilsHull::CollectHullPoints() const
{
    std::vector<Point> points;
    for (const CVX_VornObject* object : ForEachSource()) {
        const CVX_VornPathList& path = object->GetEffectivePath();
        const double width = path.outlineBounds.Width(), height = path.outlineBounds.Height();
        const double step = std::max<double>(width * height < 100 ? 2 : 5, (width + height) / 4000);
        for (const auto& contour : path.Subpaths()) {
            const std::unique_ptr<CVX_VornSubpath> flat = contour->FlattenToSubpath(step, 1, true);
            for (const CVX_VornPathPoint* point : flat ? flat->Points() : contour->Points())
                points.push_back(point->Position());
        }
    }
    return points;
}

ShapePtr CVX_VornObjectUtilsHull::ConvexHull() const
{
    constexpr int longer_than_any_edge = INT_MAX; // ComputeConvexHull would lose the fractions
    return MakePolygon(ComputeHullOutline(CollectHullPoints(), longer_than_any_edge));
}

ShapePtr CVX_VornObjectUtilsHull::ConcaveHull() const
{
    std::vector<Point> points = CollectHullPoints();
    return points.empty() ? nullptr : MakePolygon(ComputeHullOutline(std::move(points), Concavity));
}
