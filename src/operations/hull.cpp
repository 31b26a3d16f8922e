#include "operations/hull.h"

#include "geometry/hull.h"
#include "operations/results.h"
#include "platform/system/cancel.h"

#include <climits>

static ShapePtr MakePolygon(const std::vector<Point>& corners)
{
    if (corners.empty())
        return nullptr;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    AppendPolygon(corners, shape->Path());
    return shape;
}

std::vector<Point> CVX_VornObjectUtilsHull::CollectHullPoints(bool split_lines) const
{
    constexpr double most_points = 200'000;
    const ObjectLinks sources = ForEachSource();
    double length = 0;
    for (const CVX_VornObject* object : sources) {
        for (const auto& contour : object->GetEffectivePath().Subpaths())
            length += contour->GetLength();
    }
    std::vector<Point> points;
    for (const CVX_VornObject* object : sources) {
        const CVX_VornPathList& path = object->GetEffectivePath();
        const double width = path.outlineBounds.Width(), height = path.outlineBounds.Height();
        const double step = std::max({width * height < 100 ? 2.0 : 5.0, (width + height) / 4000, length / most_points});
        for (const auto& contour : path.Subpaths()) {
            if (IsCancelled())
                return {};
            const std::unique_ptr<CVX_VornSubpath> flat = contour->FlattenToSubpath(step, 1, split_lines);
            for (const CVX_VornPathPoint* point : flat ? flat->Points() : contour->Points())
                points.push_back(point->Position());
        }
    }
    return points;
}

ShapePtr CVX_VornObjectUtilsHull::ConvexHull() const
{
    constexpr int longer_than_any_edge = INT_MAX; // ComputeConvexHull would lose the fractions
    return MakePolygon(ComputeHullOutline(CollectHullPoints(false), longer_than_any_edge));
}

ShapePtr CVX_VornObjectUtilsHull::ConcaveHull() const
{
    std::vector<Point> points = CollectHullPoints(true);
    return points.empty() ? nullptr : MakePolygon(ComputeHullOutline(std::move(points), Concavity));
}
