#include "geometry/hull.h"

#include "geometry/plane.h"

#include <map>

namespace {

bool ComesBefore(Point a, Point b)
{
    return a.x != b.x ? a.x < b.x : a.y < b.y;
}

// Adds one side of the convex hull of sorted points, without its last corner.
template<class Iterator>
void BuildHullChain(Iterator first, Iterator last, std::vector<Point>& hull)
{
    const size_t start = hull.size();
    for (; first != last; ++first) {
        while (hull.size() >= start + 2 &&
               Cross(hull.back() - hull[hull.size() - 2], *first - hull[hull.size() - 2]) <= 0)
            hull.pop_back();
        hull.push_back(*first);
    }
    hull.pop_back();
}

} // namespace

std::vector<Point> ComputeConvexHull(std::span<const Point> points)
{
    if (points.size() < 3)
        return {};
    std::vector<Point> sorted;
    for (const Point point : points)
        sorted.push_back({std::trunc(point.x), std::trunc(point.y)});
    std::ranges::sort(sorted, ComesBefore);
    std::vector<Point> hull;
    BuildHullChain(sorted.begin(), sorted.end(), hull);
    BuildHullChain(sorted.rbegin(), sorted.rend(), hull);
    hull.push_back(sorted.front());
    return hull;
}

namespace {

// The points inside a hull, by square cells.
class HullGrid {
public:
    explicit HullGrid(double cell_size) : cell_size_(cell_size) {}

    void Add(Point point) { columns_[Cell(point.x)][Cell(point.y)].push_back(point); }

    void RemovePoint(Point point)
    {
        std::vector<Point>& cell = columns_[Cell(point.x)][Cell(point.y)];
        cell.erase(std::ranges::find(cell, point));
    }

    // Calls the function for every point of the cells that the box touches.
    template<class Function>
    void RangePoints(const Bounds& box, Function function) const
    {
        const auto last_column = columns_.upper_bound(Cell(box.right));
        for (auto column = columns_.lower_bound(Cell(box.left)); column != last_column; ++column) {
            const auto last_row = column->second.upper_bound(Cell(box.bottom));
            for (auto row = column->second.lower_bound(Cell(box.top)); row != last_row; ++row)
                std::ranges::for_each(row->second, function);
        }
    }

private:
    double Cell(double coordinate) const { return std::trunc(coordinate / cell_size_); }

    double cell_size_;
    std::map<double, std::map<double, std::vector<Point>>> columns_;
};

// The edges of the outline, by upright strips, so that a crossing is found without looking at all of them.
class OutlineEdges {
public:
    struct Edge {
        Point a, b;
        friend bool operator==(const Edge&, const Edge&) = default;
    };

    explicit OutlineEdges(const Bounds& box)
        : left_(box.left), strip_width_(std::max(1.0, box.Width() / 256)), strips_(256)
    {
    }

    void Add(const Edge& edge)
    {
        const auto [first, last] = StripsOf(edge);
        for (size_t strip = first; strip <= last; ++strip)
            strips_[strip].push_back(edge);
    }

    void Remove(const Edge& edge)
    {
        const auto [first, last] = StripsOf(edge);
        for (size_t strip = first; strip <= last; ++strip)
            strips_[strip].erase(std::ranges::find(strips_[strip], edge));
    }

    // Edges that begin or end where the line starts don't count.
    bool AreCrossed(Point from, Point to) const
    {
        const auto [first, last] = StripsOf({from, to});
        for (size_t strip = first; strip <= last; ++strip) {
            for (const auto& [a, b] : strips_[strip]) {
                if (from != a && from != b && DoCross(from, to, a, b))
                    return true;
            }
        }
        return false;
    }

private:
    // The first and the last strip, with one unit more on each side, since crossings are found without the fractions.
    std::pair<size_t, size_t> StripsOf(const Edge& edge) const
    {
        const auto strip_at = [this](double x) {
            return static_cast<size_t>(std::clamp((x - left_) / strip_width_, 0.0, strips_.size() - 1.0));
        };
        return {strip_at(std::min(edge.a.x, edge.b.x) - 1), strip_at(std::max(edge.a.x, edge.b.x) + 1)};
    }

    // Coordinates count without their fractions.
    static bool DoCross(Point from, Point to, Point a, Point b)
    {
        if (std::max(a.y, b.y) + 1 < std::min(from.y, to.y) || std::min(a.y, b.y) - 1 > std::max(from.y, to.y))
            return false;
        for (Point* point : {&from, &to, &a, &b})
            *point = {std::trunc(point->x), std::trunc(point->y)};
        const auto turns_left = [](Point p, Point q, Point r) { return Cross(q - p, r - p) >= 0; };
        return turns_left(from, a, b) != turns_left(to, a, b) && turns_left(from, to, a) != turns_left(from, to, b);
    }

    double left_;
    double strip_width_;
    std::vector<std::vector<Edge>> strips_;
};

// Digs into the edges of a convex hull until they lie close to the points.
class HullDigger {
public:
    HullDigger(const std::vector<Point>& sorted, const Bounds& box, const std::vector<Point>& hull,
               const ConcaveHullParams& params)
        : params_(params), reach_{box.Width() * params.search_fraction, box.Height() * params.search_fraction},
          // Dense clouds, and those without width or height, would get cells without extent.
          cell_size_(std::max(1.0, std::trunc(box.Width() * box.Height() / sorted.size() + 0.5))), grid_(cell_size_),
          edges_(box)
    {
        std::vector<Point> corners = hull;
        std::ranges::sort(corners, ComesBefore);
        for (size_t i = sorted.size(); i-- > 0;) {
            if (!std::ranges::binary_search(corners, sorted[i], ComesBefore))
                grid_.Add(sorted[i]);
        }
        for (const Point corner : hull) {
            if (!outline_.empty())
                edges_.Add({outline_.back().at, corner});
            outline_.push_back({corner, false});
        }
    }

    std::vector<Point> Dig(double concavity)
    {
        while (DigConcave(concavity)) {
        }
        std::vector<Point> outline;
        for (const Corner& corner : outline_)
            outline.push_back(corner.at);
        return outline;
    }

private:
    struct Corner {
        Point at;
        bool is_edge_done; // nothing more to find for the edge that starts here
    };

    bool DigConcave(double concavity)
    {
        bool dug = false;
        for (size_t i = 0; i + 1 < outline_.size(); ++i) {
            const Point a = outline_[i].at;
            const Point b = outline_[i + 1].at;
            if (outline_[i].is_edge_done || Dot(b - a, b - a) < concavity * concavity)
                continue;
            Bounds box = Bounds::Of(a, b);
            const Point* found = nullptr;
            for (double margin = 0;; margin += cell_size_) {
                box = {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin};
                found = FindMidPoint(a, b, box);
                const bool searched_all = box.Width() >= reach_.x && box.Height() >= reach_.y;
                outline_[i].is_edge_done = searched_all && !found;
                if (found || searched_all)
                    break;
            }
            if (!found)
                continue;
            const Point corner = *found;
            grid_.RemovePoint(corner);
            edges_.Remove({a, b});
            edges_.Add({a, corner});
            edges_.Add({corner, b});
            outline_.insert(outline_.begin() + i + 1, {corner, false});
            dug = true;
        }
        return dug;
    }

    // The point that sees the edge under the widest angles at both its ends, and can be reached without crossing it
    // all.
    const Point* FindMidPoint(Point a, Point b, const Bounds& box) const
    {
        const Point* best = nullptr;
        double cosine_a = params_.cosine;
        double cosine_b = params_.cosine;
        grid_.RangePoints(box, [&](const Point& point) {
            const double at_a = CosineBetween(b - a, point - a);
            const double at_b = CosineBetween(a - b, point - b);
            if (at_a > cosine_a && at_b > cosine_b && !edges_.AreCrossed(a, point) && !edges_.AreCrossed(b, point)) {
                best = &point;
                cosine_a = at_a;
                cosine_b = at_b;
            }
        });
        return best;
    }

    static double CosineBetween(Point a, Point b) { return Dot(a, b) / std::sqrt(Dot(a, a) * Dot(b, b)); }

    ConcaveHullParams params_;
    Point reach_;
    double cell_size_;
    HullGrid grid_;
    OutlineEdges edges_;
    std::vector<Corner> outline_;
};

} // namespace

std::vector<Point> ComputeHullOutline(std::vector<Point> points, int concavity, const ConcaveHullParams& params)
{
    std::ranges::sort(points, ComesBefore);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.empty())
        return {};
    std::vector<Point> hull;
    BuildHullChain(points.rbegin(), points.rend(), hull);
    BuildHullChain(points.begin(), points.end(), hull);
    hull.push_back(points.back());
    Bounds box = Bounds::Of(points.front(), points.back());
    for (const Point point : points)
        box.Include(point);
    return HullDigger(points, box, hull, params).Dig(concavity);
}

std::vector<Point> SimplifyPolyline(std::span<const Point> points, double epsilon)
{
    if (points.size() <= 2)
        return {points.begin(), points.end()};
    std::vector<bool> kept(points.size(), false);
    kept.front() = kept.back() = true;
    std::vector<std::pair<size_t, size_t>> open = {{0, points.size() - 1}};
    while (!open.empty()) {
        const auto [first, last] = open.back();
        open.pop_back();
        // The distance to the segment, not to the endless line: a stroke that turns back must not lose its far end.
        double largest = 0;
        size_t furthest = 0;
        for (size_t i = first + 1; i < last; ++i) {
            const double distance = DistancePointToSegment(points[i], points[first], points[last]);
            if (distance > largest) {
                largest = distance;
                furthest = i;
            }
        }
        if (largest > epsilon) {
            kept[furthest] = true;
            open.push_back({first, furthest});
            open.push_back({furthest, last});
        }
    }
    std::vector<Point> simplified;
    for (size_t i = 0; i < points.size(); ++i) {
        if (kept[i])
            simplified.push_back(points[i]);
    }
    return simplified;
}
