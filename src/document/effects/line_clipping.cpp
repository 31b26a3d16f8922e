#include "document/effects/line_clipping.h"

#include "geometry/plane.h"
#include "platform/system/cancel.h"

#include <numbers>

namespace {

Point ToPoint(const ClipperLib::IntPoint& corner)
{
    return {double(corner.X), double(corner.Y)};
}

// The borders of an area by the cells of a grid, so that a place needs only those in its cell.
class AreaBorders {
public:
    explicit AreaBorders(const ClipperLib::Paths& area)
    {
        size_t count = 0;
        for (const ClipperLib::Path& polygon : area) {
            for (const auto& corner : polygon) {
                if (count++ == 0)
                    box_ = Bounds::Of(ToPoint(corner));
                box_.Include(ToPoint(corner));
            }
        }
        constexpr double most = 250;
        side_ = static_cast<int>(std::min(std::sqrt(count), most)) + 1;
        cells_.resize(size_t(side_) * side_);
        for (const ClipperLib::Path& polygon : area) {
            for (size_t i = 0; i < polygon.size(); ++i)
                Add(ToPoint(polygon[i]), ToPoint(polygon[(i + 1) % polygon.size()]));
        }
        for (int row = 0; row < side_; ++row) {
            for (int column = 1; column < side_; ++column)
                CellAt(column, row).is_probe_inside ^= CellAt(column - 1, row).is_probe_inside;
        }
    }

    bool Contains(Point point) const
    {
        const int column = ColumnAt(point.x), row = RowAt(point.y);
        const Cell& cell = cells_[size_t(row) * side_ + column];
        const Point probe = ProbeOf(column, row);
        bool inside = cell.is_probe_inside;
        for (const auto& [from, to] : cell.edges)
            inside ^= AreApart(from, to, probe, point) && AreApart(probe, point, from, to);
        return inside;
    }

    // Where a line meets borders, from 0 at its start to 1 at its end, which are always among the places
    std::vector<double> FindPlaces(Point start, Point end) const
    {
        const Point way = end - start;
        std::vector<double> places = {0, 1};
        const auto add = [&](Point meeting) {
            if (const double place = Dot(meeting - start, way) / Dot(way, way); place > 0 && place < 1)
                places.push_back(place);
        };
        VisitCells(start, end, [&](size_t cell) {
            for (const auto& [from, to] : cells_[cell].edges) {
                const double side_from = Cross(way, from - start), side_to = Cross(way, to - start);
                if (side_from == 0)
                    add(from);
                if (side_to == 0)
                    add(to);
                if ((side_from < 0 && side_to > 0) || (side_from > 0 && side_to < 0))
                    add(from + side_from / (side_from - side_to) * (to - from));
            }
        });
        std::ranges::sort(places);
        places.erase(std::ranges::unique(places).begin(), places.end());
        return places;
    }

private:
    struct Edge {
        Point from, to;
    };
    struct Cell {
        std::vector<Edge> edges;
        bool is_probe_inside = false;
    };

    // Whether the line through a and b passes between the other two
    static bool AreApart(Point a, Point b, Point one, Point other)
    {
        return (Cross(b - a, one - a) > 0) != (Cross(b - a, other - a) > 0);
    }

    void Add(Point from, Point to)
    {
        // What runs along an edge lies on the same side of it, whichever way the area turns.
        const bool is_first = std::pair(from.y, from.x) < std::pair(to.y, to.x);
        const Edge edge = is_first ? Edge{from, to} : Edge{to, from};
        VisitCells(edge.from, edge.to, [&](size_t cell) { cells_[cell].edges.push_back(edge); });
        // All probes to the right of the edge lie on its other side.
        for (int row = RowAt(edge.from.y); row <= RowAt(edge.to.y); ++row) {
            const double y = ProbeOf(0, row).y;
            if ((edge.from.y > y) == (edge.to.y > y))
                continue;
            const double x = edge.from.x + (y - edge.from.y) / (edge.to.y - edge.from.y) * (edge.to.x - edge.from.x);
            int column = ColumnAt(x);
            column += ProbeOf(column, row).x <= x;
            if (column < side_)
                CellAt(column, row).is_probe_inside ^= true;
        }
    }

    // Those that the line from a to b passes through, and perhaps a few beside them. Outside the grid those at its rim
    // stand for all.
    template<class Visit>
    void VisitCells(Point a, Point b, Visit visit) const
    {
        if (a.y > b.y)
            std::swap(a, b);
        const double slope = b.y > a.y ? (b.x - a.x) / (b.y - a.y) : 0;
        const int first = RowAt(a.y - 1), last = RowAt(b.y + 1);
        for (int row = first; row <= last; ++row) {
            const double above = row == first ? a.y : std::clamp(TopOf(row) - 1, a.y, b.y);
            const double below = row == last ? b.y : std::clamp(TopOf(row + 1) + 1, a.y, b.y);
            const double x1 = b.y > a.y ? a.x + (above - a.y) * slope : a.x;
            const double x2 = b.y > a.y ? a.x + (below - a.y) * slope : b.x;
            for (int column = ColumnAt(std::min(x1, x2) - 1); column <= ColumnAt(std::max(x1, x2) + 1); ++column)
                visit(size_t(row) * side_ + column);
        }
    }

    int IndexOf(double distance, double size) const
    {
        return size > 0 ? static_cast<int>(std::clamp(distance / size * side_, 0.0, side_ - 1.0)) : 0;
    }
    int ColumnAt(double x) const { return IndexOf(x - box_.left, box_.Width()); }
    int RowAt(double y) const { return IndexOf(y - box_.top, box_.Height()); }
    double TopOf(int row) const { return box_.top + box_.Height() * row / side_; }
    // A place in the cell that no border touches, not even the box's diagonal, since their corners are whole numbers
    Point ProbeOf(int column, int row) const
    {
        constexpr double across = std::numbers::phi - 1, down = std::numbers::sqrt2 - 1;
        return {box_.left + box_.Width() * (column + across) / side_, box_.top + box_.Height() * (row + down) / side_};
    }
    Cell& CellAt(int column, int row) { return cells_[size_t(row) * side_ + column]; }

    Bounds box_;
    int side_ = 1;
    std::vector<Cell> cells_; // row by row
};

} // namespace

ClipperLib::Paths ClipLines(const ClipperLib::Paths& lines, const ClipperLib::Paths& area, bool keep_inside)
{
    if (lines.empty())
        return {};
    const AreaBorders borders(area);
    ClipperLib::Paths pieces;
    for (const ClipperLib::Path& line : lines) {
        bool drawing = false;
        for (size_t i = 1; i < line.size(); ++i) {
            const Point start = ToPoint(line[i - 1]), end = ToPoint(line[i]);
            if (IsCancelled())
                return {};
            if (start == end)
                continue;
            const auto at = [&](double place) {
                const Point point = start + place * (end - start);
                return place < 1 ? ClipperLib::IntPoint(std::llround(point.x), std::llround(point.y)) : line[i];
            };
            const std::vector<double> places = borders.FindPlaces(start, end);
            for (size_t next = 1; next < places.size(); ++next) {
                const double middle = (places[next - 1] + places[next]) / 2;
                const bool keep = borders.Contains(start + middle * (end - start)) == keep_inside;
                if (keep && !drawing)
                    pieces.push_back({at(places[next - 1])});
                if (!keep && drawing && next > 1)
                    pieces.back().push_back(at(places[next - 1]));
                drawing = keep;
            }
            if (drawing)
                pieces.back().push_back(line[i]);
        }
    }
    // A border that was only touched leaves nothing.
    std::erase_if(pieces, [](const auto& piece) { return std::ranges::count(piece, piece[0]) == std::ssize(piece); });
    return pieces;
}
