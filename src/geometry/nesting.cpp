#include "geometry/nesting.h"

#include "geometry/box_tree.h"
#include "geometry/plane.h"
#include "geometry/units.h"

namespace {

constexpr double FlatteningStep = 5;
constexpr double SharedBoxTolerance = 20;
constexpr double TouchDistance = 0.1 / 25.4 * InternalUnitsFactor; // a curve that two share is flattened twice

// A contour is larger than all that lies in it: by its box, or where that is the same, by the area of its points.
double GetSize(const CVX_VornSubpath& contour)
{
    const double box = contour.outlineBounds.Width() * contour.outlineBounds.Height();
    double area = 0;
    Point before = contour.LastPoint() ? contour.LastPoint()->Position() : Point();
    for (const CVX_VornPathPoint* point : contour.Points()) {
        area += Cross(before, point->Position()) / 2;
        before = point->Position();
    }
    return box + std::min(std::abs(area), box);
}

// A polygon that is asked about many points. Level strips hold the edges that pass through them, so that a point needs
// only those at its height.
class Area {
public:
    explicit Area(const std::vector<Point>& polygon)
    {
        if (polygon.empty())
            return;
        box_ = Bounds::Of(polygon.front());
        double climbed = 0;
        Point before = polygon.back();
        for (const Point point : polygon) {
            box_.Include(point);
            climbed += std::abs(point.y - before.y);
            before = point;
        }
        // A level line meets as many edges on average; more strips than this would only repeat them.
        const double edges_per_level = box_.Height() > 0 ? climbed / box_.Height() : 1;
        strips_.resize(static_cast<size_t>(polygon.size() / std::max(edges_per_level, 1.0)) + 1);
        for (const Point point : polygon) {
            const size_t last = StripAt(std::max(before.y, point.y));
            for (size_t strip = StripAt(std::min(before.y, point.y)); strip <= last; ++strip)
                strips_[strip].push_back({before, point});
            before = point;
        }
    }

    bool Contains(Point point) const
    {
        if (strips_.empty() || !box_.Contains(point))
            return false;
        bool inside = false;
        for (const auto& [a, b] : strips_[StripAt(point.y)])
            inside ^= CrossesEdge(point, a, b);
        return inside;
    }

    bool Touches(Point point) const
    {
        if (strips_.empty() || !Grown(box_, TouchDistance).Contains(point))
            return false;
        const size_t last = StripAt(std::min(point.y + TouchDistance, box_.bottom));
        for (size_t strip = StripAt(std::max(point.y - TouchDistance, box_.top)); strip <= last; ++strip) {
            for (const auto& [a, b] : strips_[strip]) {
                if (DistancePointToSegment(point, a, b) <= TouchDistance)
                    return true;
            }
        }
        return false;
    }

private:
    size_t StripAt(double y) const
    {
        const double place = box_.Height() > 0 ? (y - box_.top) / box_.Height() : 0;
        return std::min(static_cast<size_t>(place * strips_.size()), strips_.size() - 1);
    }

    Bounds box_;
    std::vector<std::vector<std::pair<Point, Point>>> strips_;
};

// A contour that is asked about many others, flattened once, when it is first needed
class Candidate {
public:
    explicit Candidate(const CVX_VornSubpath& contour) : contour_(contour) {}

    bool Surrounds(Candidate& other)
    {
        if (!contour_.closed || !IsBoxAround(other.contour_.outlineBounds))
            return false;
        if (!area_)
            area_.emplace(Flattened());
        bool any_inside = false;
        const auto may_be_inside = [&](Point point) {
            const bool inside = area_->Contains(point);
            if ((inside && any_inside) || area_->Touches(point))
                return true;
            any_inside |= inside;
            return inside;
        };
        const std::vector<Point>& points = other.Flattened();
        if (points == Flattened() || !std::ranges::all_of(points, may_be_inside))
            return false;
        for (size_t i = 1; i < points.size() && !any_inside; ++i) { // all corners touch it
            if (!may_be_inside((points[i - 1] + points[i]) * 0.5))
                return false;
        }
        return any_inside;
    }

private:
    // Where both boxes are nearly the same, only the points can tell.
    bool IsBoxAround(const Bounds& other) const
    {
        const Bounds& box = contour_.outlineBounds;
        return Grown(box, TouchDistance).Contains(other) ||
               std::max({std::abs(box.left - other.left), std::abs(box.top - other.top),
                         std::abs(box.right - other.right), std::abs(box.bottom - other.bottom)}) <= SharedBoxTolerance;
    }

    const std::vector<Point>& Flattened()
    {
        if (flattened_.empty())
            contour_.FlattenByLength(flattened_, FlatteningStep);
        return flattened_;
    }

    const CVX_VornSubpath& contour_;
    std::vector<Point> flattened_;
    std::optional<Area> area_;
};

} // namespace

bool CVX_VornSubpath::ContainsSubpath(CVX_VornSubpath& other) const
{
    Candidate inner(other);
    if (!Candidate(*this).Surrounds(inner))
        return false;
    other.nestingRole = NestingRole::Inner;
    return true;
}

std::vector<std::optional<size_t>> FindContoursAround(const std::vector<const CVX_VornSubpath*>& contours)
{
    std::vector<Candidate> candidates;
    candidates.reserve(contours.size());
    std::vector<float> sizes(contours.size()); // so precise that rounding makes no difference
    std::vector<size_t> closed;
    for (size_t i = 0; i < contours.size(); ++i) {
        candidates.emplace_back(*contours[i]);
        if (!contours[i]->closed)
            continue;
        closed.push_back(i);
        sizes[i] = static_cast<float>(GetSize(*contours[i]));
    }
    std::ranges::stable_sort(closed, {}, [&](size_t i) {
        return std::tuple(sizes[i], contours[i]->outlineBounds.left, contours[i]->outlineBounds.top);
    });
    const auto are_equal = [&](size_t a, size_t b) {
        return std::ranges::equal(contours[a]->Points(), contours[b]->Points(), {}, &CVX_VornPathPoint::Position,
                                  &CVX_VornPathPoint::Position);
    };
    closed.erase(std::ranges::unique(closed, are_equal).begin(), closed.end()); // the first stands for them
    std::ranges::sort(closed, {}, [&](size_t i) { return std::pair(sizes[i], i); });
    std::vector<BoxTree::Item> boxes;
    for (size_t rank = 0; rank < closed.size(); ++rank)
        boxes.push_back({Grown(contours[closed[rank]]->outlineBounds, TouchDistance), rank});
    const BoxTree by_place(boxes);

    std::vector<std::optional<size_t>> around(contours.size());
    std::vector<size_t> ranks;
    for (size_t i = 0; i < contours.size(); ++i) {
        if (!contours[i]->FirstPoint())
            continue;
        by_place.FindOverlapping(Bounds::Of(contours[i]->FirstPoint()->Position()), ranks);
        std::ranges::sort(ranks); // the smallest first
        const auto found = std::ranges::find_if(ranks, [&](size_t rank) {
            return sizes[closed[rank]] > sizes[i] && candidates[closed[rank]].Surrounds(candidates[i]);
        });
        if (found != ranks.end())
            around[i] = closed[*found];
    }
    return around;
}

void ClassifyNesting(const std::vector<CVX_VornSubpath*>& subpaths)
{
    const std::vector<std::optional<size_t>> around = FindContoursAround({subpaths.begin(), subpaths.end()});
    for (size_t i = 0; i < subpaths.size(); ++i)
        subpaths[i]->nestingRole = subpaths.size() == 1 ? NestingRole::Only
                                   : around[i]          ? NestingRole::Inner
                                                        : NestingRole::Outer;
}
