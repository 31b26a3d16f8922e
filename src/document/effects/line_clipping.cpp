#include "document/effects/line_clipping.h"

#include "geometry/plane.h"
#include "platform/system/cancel.h"

namespace {

Point ToPoint(const ClipperLib::IntPoint& corner)
{
    return {double(corner.X), double(corner.Y)};
}

// The borders of an area, in level strips, so that a place needs only those at its height.
class AreaBorders {
public:
    explicit AreaBorders(const ClipperLib::Paths& area)
    {
        size_t count = 0;
        for (const ClipperLib::Path& polygon : area) {
            for (const auto& corner : polygon) {
                top_ = count == 0 ? corner.Y : std::min(top_, double(corner.Y));
                bottom_ = count++ == 0 ? corner.Y : std::max(bottom_, double(corner.Y));
            }
        }
        strips_.resize(static_cast<size_t>(std::sqrt(count)) + 1);
        for (const ClipperLib::Path& polygon : area) {
            for (size_t i = 0; i < polygon.size(); ++i) {
                const Edge edge = {ToPoint(polygon[i]), ToPoint(polygon[(i + 1) % polygon.size()])};
                for (size_t strip = StripAt(std::min(edge.from.y, edge.to.y));
                     strip <= StripAt(std::max(edge.from.y, edge.to.y)); ++strip)
                    strips_[strip].push_back(edge);
            }
        }
    }

    bool Contains(Point point) const
    {
        bool inside = false;
        for (const auto& [from, to] : strips_[StripAt(point.y)])
            inside ^= CrossesEdge(point, from, to);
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
        for (size_t strip = StripAt(std::min(start.y, end.y)); strip <= StripAt(std::max(start.y, end.y)); ++strip) {
            for (const auto& [from, to] : strips_[strip]) {
                const double side_from = Cross(way, from - start), side_to = Cross(way, to - start);
                if (side_from == 0)
                    add(from);
                if ((side_from < 0 && side_to > 0) || (side_from > 0 && side_to < 0))
                    add(from + side_from / (side_from - side_to) * (to - from));
            }
        }
        std::ranges::sort(places);
        places.erase(std::ranges::unique(places).begin(), places.end());
        return places;
    }

private:
    struct Edge {
        Point from, to;
    };

    size_t StripAt(double y) const
    {
        const double place = bottom_ > top_ ? std::clamp((y - top_) / (bottom_ - top_), 0.0, 1.0) : 0;
        return std::min(static_cast<size_t>(place * strips_.size()), strips_.size() - 1);
    }

    double top_ = 0, bottom_ = 0;
    std::vector<std::vector<Edge>> strips_;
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
