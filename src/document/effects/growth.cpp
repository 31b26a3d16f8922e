#include "document/effects/growth.h"

#include "platform/system/cancel.h"
#include "platform/system/parallel.h"

#include <numbers>

using ClipperLib::IntPoint, ClipperLib::Paths, ClipperLib::pftNonZero;
using Polygon = ClipperLib::Path;

namespace {

// The strips between contours and what lies at the distance from them. A strip consists of an oblong for each edge and
// a corner piece at each convex corner, which all turn the same way.
class StripMaker {
public:
    StripMaker(double distance, OffsetJoin join, double miter_limit)
        : distance_(distance), join_(join), miter_limit_(std::max(miter_limit, 2.0))
    {
        // Large arcs needn't be finer than they can be seen.
        const double size = std::abs(distance), tolerance = std::max(1.0, size / 30'000);
        arc_step_ = size > tolerance ? 2 * std::acos(1 - tolerance / size) : std::numbers::pi / 2;
    }

    // Of `count` edges from the one that begins at `first`
    Polygon MakeStrip(const Polygon& contour, bool closed, size_t first, size_t count) const
    {
        const auto corner = [&](size_t index) { return ToPoint(contour[index % contour.size()]); };
        Polygon strip;
        Point before{};
        if (closed || first > 0)
            before = NormalOf(corner(first + contour.size() - 1), corner(first));
        for (size_t i = first; i < first + count; ++i) {
            const Point normal = NormalOf(corner(i), corner(i + 1));
            if (before != Point())
                AddCorner(corner(i), before, normal, strip);
            Add(corner(i) + normal * distance_, strip);
            Add(corner(i + 1) + normal * distance_, strip);
            before = normal;
        }
        for (size_t i = first + count + 1; i-- > first;)
            strip.push_back(contour[i % contour.size()]);
        return strip;
    }

    Polygon SurroundPoint(IntPoint center) const
    {
        Polygon around;
        const double step = join_ == OffsetJoin::Round ? arc_step_ : std::numbers::pi / 2;
        const double radius = join_ == OffsetJoin::Round ? distance_ : distance_ * std::numbers::sqrt2;
        for (double angle = std::numbers::pi / 4; angle < std::numbers::pi * 9 / 4 - step / 2; angle += step)
            Add(ToPoint(center) + Point{std::cos(angle), std::sin(angle)} * radius, around);
        return around;
    }

private:
    static Point ToPoint(IntPoint corner) { return {double(corner.X), double(corner.Y)}; }
    static void Add(Point point, Polygon& out) { out.emplace_back(std::llround(point.x), std::llround(point.y)); }
    static Point NormalOf(Point from, Point to) { return Normalized({to.y - from.y, from.x - to.x}); }

    // Between the ends of two edges' sides
    void AddCorner(Point at, Point before, Point after, Polygon& out) const
    {
        const double sine = Cross(before, after), cosine = Dot(before, after);
        Add(at + before * distance_, out);
        if (sine * distance_ < 0)
            return Add(at, out); // the sides cross
        // Outwards, also where a line turns back: the sine may be -0.
        const double turn = std::atan2(std::copysign(sine, distance_), cosine);
        const Point middle = Normalized(before + after);
        if (join_ == OffsetJoin::Round) {
            const int steps = static_cast<int>(std::ceil(std::abs(turn) / arc_step_));
            for (int i = 1; i < steps; ++i) {
                const double angle = turn * i / steps;
                Add(at + Rotated(before, std::sin(angle), std::cos(angle)) * distance_, out);
            }
        } else if (join_ == OffsetJoin::Miter && std::cos(turn / 2) * miter_limit_ >= 1) {
            Add(at + middle * (distance_ / std::cos(turn / 2)), out);
        } else { // cut off where a circle would end
            const double aside = std::tan(turn / 4) * distance_;
            Add(at + before * distance_ + Point{-before.y, before.x} * aside, out);
            Add(at + after * distance_ - Point{-after.y, after.x} * aside, out);
        }
    }

    static Point Rotated(Point vector, double sine, double cosine)
    {
        return {vector.x * cosine - vector.y * sine, vector.x * sine + vector.y * cosine};
    }

    double distance_;
    OffsetJoin join_;
    double miter_limit_, arc_step_ = 0;
};

void ForEach(size_t count, const std::function<void(size_t)>& work)
{
    constexpr size_t worth_threads = 16;
    ForEachInParallel(count, work, count < worth_threads ? 1 : SIZE_MAX);
}

// Ends a line beyond its last point.
void Prolong(Polygon& line, double length)
{
    const IntPoint end = line.back();
    const auto before = std::find_if(line.rbegin(), line.rend(), [&](IntPoint point) { return point != end; });
    if (before == line.rend())
        return;
    const Point way = Normalized({double(end.X - before->X), double(end.Y - before->Y)}) * length;
    line.emplace_back(end.X + std::llround(way.x), end.Y + std::llround(way.y));
}

// What lies beside the polygons: outside of areas, or inside for a negative distance, and around lines
Paths MakeMargin(const Polygons& polygons, double distance, OffsetJoin join, double miter_limit, StrokeCap cap)
{
    constexpr size_t edges_at_once = 64;
    const StripMaker maker(distance, join, miter_limit);
    std::vector<Paths> strips;
    size_t room = 0;
    const auto add = [&](const Polygon& contour, bool closed) {
        const size_t edges = contour.size() - !closed;
        for (size_t first = 0; first < edges && !IsCancelled();) {
            if (room == 0) {
                strips.emplace_back();
                room = edges_at_once;
            }
            const size_t count = std::min(room, edges - first);
            strips.back().push_back(maker.MakeStrip(contour, closed, first, count));
            first += count;
            room -= count;
        }
    };
    for (const Polygon& area : polygons.closed)
        add(area, true);
    if (distance > 0) {
        const StripMaker round(distance, OffsetJoin::Round, miter_limit);
        for (Polygon line : polygons.open) {
            if (cap == StrokeCap::Round)
                strips.push_back({round.SurroundPoint(line.front()), round.SurroundPoint(line.back())});
            else if (line.size() == 1)
                strips.push_back({maker.SurroundPoint(line.front())});
            for (int side = 0; side < 2; side++) {
                if (cap == StrokeCap::Square)
                    Prolong(line, distance);
                std::ranges::reverse(line);
            }
            add(line, false);
            std::ranges::reverse(line);
            add(line, false);
        }
    }
    ForEach(strips.size(), [&](size_t i) {
        if (!IsCancelled())
            strips[i] = Simplify(strips[i], pftNonZero);
    });
    return UniteAreas(std::move(strips));
}

} // namespace

Paths Grow(const Polygons& polygons, double distance, OffsetJoin join, double miter_limit, StrokeCap cap)
{
    if (distance == 0)
        return polygons.closed;
    const Paths margin = MakeMargin(polygons, distance, join, miter_limit, cap);
    if (IsCancelled())
        return {};
    const auto type = distance < 0 ? ClipperLib::ctDifference : ClipperLib::ctUnion;
    return ClipPolygons(type, {polygons.closed, {}}, margin, pftNonZero).closed;
}

Paths CoverStrokes(Polygons outlines, double distance, OffsetJoin join, double miter_limit, StrokeCap cap)
{
    Paths backward = outlines.closed;
    for (Polygon& contour : backward)
        std::ranges::reverse(contour);
    Append(backward, outlines.closed);
    return MakeMargin(outlines, distance, join, miter_limit, cap);
}
