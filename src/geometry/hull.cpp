#include "geometry/hull.h"

#include "geometry/plane.h"

#include <cstdint>
#include <list>
#include <optional>
#include <utility>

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

struct Cells { // all four belong to it
    int left = 0, top = 0, right = -1, bottom = -1;
};

// The points inside a hull, by square cells.
class HullGrid {
public:
    HullGrid(const std::vector<Point>& points, const Bounds& box, double cell_size)
        : corner_{box.left, box.top}, cell_size_(cell_size), columns_(ColumnOf(box.right) + 1),
          rows_(RowOf(box.bottom) + 1), cells_(size_t(columns_) * rows_), points_(points.size())
    {
        for (const Point point : points)
            ++cells_[IndexOf(point)].count;
        uint32_t first = 0;
        for (Cell& cell : cells_) {
            cell.first = first;
            first += std::exchange(cell.count, 0);
        }
        for (size_t i = points.size(); i-- > 0;) { // the last ones come first: along a straight side they are further
            Cell& cell = cells_[IndexOf(points[i])];
            points_[cell.first + cell.count++] = points[i];
        }
    }

    void RemovePoint(Point point)
    {
        Cell& cell = cells_[IndexOf(point)];
        Point* end = points_.data() + cell.first + cell.count--;
        Point* found = std::find(points_.data() + cell.first, end, point);
        std::move(found + 1, end, found);
    }

    Cells CellsOf(const Bounds& box) const
    {
        return {std::clamp(ColumnOf(box.left), 0, columns_ - 1), std::clamp(RowOf(box.top), 0, rows_ - 1),
                std::clamp(ColumnOf(box.right), 0, columns_ - 1), std::clamp(RowOf(box.bottom), 0, rows_ - 1)};
    }

    // Calls the function for the points of the cells, but not of the inner ones, that lie beside the edge: between the
    // lines that are square to it at its ends. It may be called for a few more.
    template<class Function>
    void VisitBeside(Point a, Point b, const Cells& cells, const Cells& inner, Function visit) const
    {
        const auto [left, right] = Beside({a.y - corner_.y, a.x - corner_.x}, {b.y - corner_.y, b.x - corner_.x},
                                          cells.top, cells.bottom, cells.left, cells.right);
        for (int column = left; column <= right; ++column) {
            const auto [top, bottom] = Beside(a - corner_, b - corner_, column, column, cells.top, cells.bottom);
            for (int row = top; row <= bottom; ++row) {
                if (column >= inner.left && column <= inner.right && row >= inner.top && row <= inner.bottom) {
                    row = inner.bottom;
                    continue;
                }
                const Cell& cell = cells_[size_t(column) * rows_ + row];
                std::for_each_n(points_.begin() + cell.first, cell.count, visit);
            }
        }
    }

private:
    struct Cell {
        uint32_t first = 0, count = 0; // of the points
    };

    static int Whole(double value) { return static_cast<int>(std::clamp(value, -1e9, 1e9)); }
    int ColumnOf(double x) const { return Whole(std::floor((x - corner_.x) / cell_size_)); }
    int RowOf(double y) const { return Whole(std::floor((y - corner_.y) / cell_size_)); }
    size_t IndexOf(Point point) const { return size_t(ColumnOf(point.x)) * rows_ + RowOf(point.y); }

    // Which rows, from the first to the last, lie beside the edge somewhere in the columns; or the other way round.
    std::pair<int, int> Beside(Point a, Point b, int first_column, int last_column, int first, int last) const
    {
        const Point along = b - a;
        const double x[] = {first_column * cell_size_, (last_column + 1) * cell_size_};
        if (along.y == 0) {
            const bool any = x[1] >= std::min(a.x, b.x) && x[0] <= std::max(a.x, b.x);
            return {any ? first : last + 1, last};
        }
        double lowest = INFINITY, highest = -INFINITY;
        for (const Point end : {a, b}) {
            for (const double at : x) {
                const double y = end.y - along.x * (at - end.x) / along.y;
                lowest = std::min(lowest, y);
                highest = std::max(highest, y);
            }
        }
        return {std::max(first, Whole(std::floor(lowest / cell_size_))),
                std::min(last, Whole(std::floor(highest / cell_size_)))};
    }

    Point corner_;
    double cell_size_;
    int columns_, rows_;
    std::vector<Cell> cells_; // column by column
    std::vector<Point> points_;
};

// The edges of the outline, by square cells, so that a crossing is found without looking at all of them.
class OutlineEdges {
public:
    struct Edge {
        Point a, b;
        friend bool operator==(const Edge&, const Edge&) = default;
    };

    explicit OutlineEdges(const Bounds& box)
        : corner_{box.left, box.top}, cell_size_(std::max({1.0, box.Width() / Side, box.Height() / Side})),
          cells_(Side * Side)
    {
    }

    void Add(const Edge& edge)
    {
        AnyCell(edge, [&](std::vector<Edge>& cell) {
            cell.push_back(edge);
            return false;
        });
    }

    void Remove(const Edge& edge)
    {
        AnyCell(edge, [&](std::vector<Edge>& cell) {
            cell.erase(std::ranges::find(cell, edge));
            return false;
        });
    }

    // Edges that begin or end where the line starts don't count.
    bool AreCrossed(Point from, Point to)
    {
        return AnyCell({from, to}, [&](const std::vector<Edge>& cell) {
            return std::ranges::any_of(cell, [&](const Edge& edge) {
                return from != edge.a && from != edge.b && DoCross(from, to, edge.a, edge.b);
            });
        });
    }

private:
    static constexpr int Side = 256;

    static int CellAt(double distance) { return static_cast<int>(std::clamp(distance, 0.0, Side - 1.0)); }

    // Whether the function says yes to a cell on the way, from the start on. With one unit more on each side, since
    // crossings are found without the fractions.
    template<class Function>
    bool AnyCell(const Edge& edge, Function function)
    {
        const Point from = (edge.a - corner_) / cell_size_, to = (edge.b - corner_) / cell_size_;
        const double margin = 1 / cell_size_, slope = to.x == from.x ? 0 : (to.y - from.y) / (to.x - from.x);
        const double left = std::min(from.x, to.x), right = std::max(from.x, to.x);
        const int step = to.x < from.x ? -1 : 1;
        const int end = CellAt(to.x + step * margin) + step;
        for (int column = CellAt(from.x - step * margin); column != end; column += step) {
            double y[] = {from.y, to.y};
            if (left != right) {
                y[0] = from.y + (std::clamp(column - margin, left, right) - from.x) * slope;
                y[1] = from.y + (std::clamp(column + 1 + margin, left, right) - from.x) * slope;
            }
            const int last = CellAt(std::max(y[0], y[1]) + margin);
            for (int row = CellAt(std::min(y[0], y[1]) - margin); row <= last; ++row) {
                if (function(cells_[column * Side + row]))
                    return true;
            }
        }
        return false;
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

    Point corner_;
    double cell_size_;
    std::vector<std::vector<Edge>> cells_;
};

// Digs into the edges of a convex hull until they lie close to the points.
class HullDigger {
public:
    HullDigger(const std::vector<Point>& sorted, const Bounds& box, const std::vector<Point>& hull,
               const ConcaveHullParams& params)
        : params_(params), reach_{box.Width() * params.search_fraction, box.Height() * params.search_fraction},
          // Dense clouds, and those without width or height, would get cells without extent, or too many.
          cell_size_(std::max({1.0, std::trunc(box.Width() * box.Height() / sorted.size() + 0.5),
                               (box.Width() + box.Height()) / sorted.size()})),
          grid_(WithoutCorners(sorted, hull), box, cell_size_), edges_(box)
    {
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

    static std::vector<Point> WithoutCorners(const std::vector<Point>& sorted, std::vector<Point> corners)
    {
        std::ranges::sort(corners, ComesBefore);
        std::vector<Point> others;
        std::ranges::set_difference(sorted, corners, std::back_inserter(others), ComesBefore);
        return others;
    }

    bool DigConcave(double concavity)
    {
        bool dug = false;
        for (auto next = outline_.begin(), corner = next++; next != outline_.end(); corner = next++) {
            const Point a = corner->at, b = next->at;
            if (corner->is_edge_done || Dot(b - a, b - a) < concavity * concavity)
                continue;
            const std::optional<Point> found = FindMidPoint(a, b);
            corner->is_edge_done = !found;
            if (!found)
                continue;
            grid_.RemovePoint(*found);
            edges_.Remove({a, b});
            edges_.Add({a, *found});
            edges_.Add({*found, b});
            next = outline_.insert(next, {*found, false});
            dug = true;
        }
        return dug;
    }

    // In a box that grows until it holds one
    std::optional<Point> FindMidPoint(Point a, Point b)
    {
        Bounds box = Bounds::Of(a, b);
        Cells searched;
        for (double margin = 0;; margin += cell_size_) {
            box = {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin};
            const Cells cells = grid_.CellsOf(box);
            const std::optional<Point> found = FindMidPoint(a, b, cells, searched);
            if (found || (box.Width() >= reach_.x && box.Height() >= reach_.y))
                return found;
            searched = cells;
        }
    }

    // The point that sees the edge under the widest angles at both its ends, and can be reached without crossing it
    // all.
    std::optional<Point> FindMidPoint(Point a, Point b, const Cells& cells, const Cells& searched)
    {
        std::optional<Point> best;
        double cosine_a = params_.cosine;
        double cosine_b = params_.cosine;
        grid_.VisitBeside(a, b, cells, searched, [&](Point point) {
            const double at_a = CosineBetween(b - a, point - a);
            const double at_b = CosineBetween(a - b, point - b);
            if (at_a > cosine_a && at_b > cosine_b && !edges_.AreCrossed(a, point) && !edges_.AreCrossed(b, point)) {
                best = point;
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
    std::list<Corner> outline_;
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
