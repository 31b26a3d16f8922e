#include "operations/nesting/placement.h"

#include "geometry/plane.h"
#include "operations/nesting/no_fit_polygons.h"
#include "platform/system/cancel.h"
#include "platform/system/parallel.h"

#include <map>
#include <numbers>
#include <numeric>

using ClipperLib::IntPoint;
using ClipperLib::Paths;
using Polygon = ClipperLib::Path;

namespace {

IntPoint Turned(IntPoint corner, const CVX_Matrix3x3& turn)
{
    return ToPolygonPoint(turn.Map(FromPolygonPoint(corner)));
}

std::vector<int32_t> GetRotations(int32_t count)
{
    count = std::clamp(count, 1, 360); // angles are whole degrees
    std::vector<int32_t> angles;
    for (int32_t i = 0; i < count; ++i)
        angles.push_back(i * 360 / count);
    return angles;
}

// How much the whole grows, of equals the place nearest to the left top corner
struct Rating {
    double size;
    double along, across;

    auto operator<=>(const Rating&) const = default;
};

// The largest disc in a polygon, nearly
struct Disc {
    IntPoint center;
    double radius = 0;
};

Disc FindDisc(const Polygon& polygon)
{
    std::vector<Point> corners;
    for (const IntPoint corner : polygon)
        corners.emplace_back(double(corner.X), double(corner.Y));
    const Bounds box = GetPolygonBounds(polygon);
    Point center = box.Center();
    double radius = 0;
    constexpr int steps = 6; // on each side of the middle, then of the best place so far
    for (double width = box.Width() / 2, height = box.Height() / 2; width + height > radius / 20;
         width /= steps, height /= steps) {
        const Point middle = center;
        for (int i = -steps; i <= steps; ++i) {
            for (int j = -steps; j <= steps; ++j) {
                const Point at = middle + Point{width * i / steps, height * j / steps};
                double room = INFINITY;
                for (size_t k = 0; k < corners.size() && room > radius; ++k)
                    room = std::min(room, DistancePointToSegment(at, corners[k], corners[(k + 1) % corners.size()]));
                if (room > radius && PointInPolygon(at, corners)) {
                    radius = room;
                    center = at;
                }
            }
        }
        if (radius == 0)
            break;
    }
    return {{std::llround(center.x), std::llround(center.y)}, radius};
}

bool Meet(const Bounds& a, const Bounds& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

// Whether the box reaches into the area or over its edge
bool Meets(const Bounds& box, const Paths& area, const std::vector<Bounds>& boxes)
{
    int windings = 0;
    const IntPoint middle(ClipperLib::cInt(box.Center().x), ClipperLib::cInt(box.Center().y));
    for (size_t i = 0; i < area.size(); ++i) {
        if (!Meet(box, boxes[i]))
            continue;
        IntPoint from = area[i].back();
        for (const IntPoint to : area[i]) {
            if (std::min(from.X, to.X) <= box.right && std::max(from.X, to.X) >= box.left &&
                std::min(from.Y, to.Y) <= box.bottom && std::max(from.Y, to.Y) >= box.top)
                return true;
            from = to;
        }
        windings += ClipperLib::PointInPolygon(middle, area[i]) != 0;
    }
    return windings % 2 != 0;
}

// Equal polygons in equal turns are one shape, however often it is placed.
struct Shape {
    const Polygon* polygon = nullptr;
    Bounds box;
    Paths free;      // offsets at which it lies in the bin and meets none of the parts that were placed,
    size_t seen = 0; // as far as it has seen them
    std::map<const Shape*, Polygon> outlines; // around others, where this one touches them
};

class Packing {
public:
    Packing(const Polygon& bin, const Paths& taken) : bin_(bin)
    {
        for (const Polygon& polygon : taken) {
            if (polygon.size() >= 3)
                placed_.push_back({&GetShape(polygon), {}});
        }
        const Bounds room = GetPolygonBounds(bin);
        is_upright_ = room.Height() > room.Width();
    }

    // In the turn and at the place that are best; none when it finds no room
    std::optional<CVX_NestPlacement> Place(const Polygon& part, const std::vector<int32_t>& rotations)
    {
        struct Turn {
            int32_t rotation;
            Shape* shape;
            IntPoint disc_center;
        };
        std::vector<Turn> turns;
        const Disc disc = FindDisc(part);
        for (const int32_t rotation : rotations) {
            const CVX_Matrix3x3 matrix = TurnAbout({}, -rotation, -rotation);
            Polygon turned;
            for (const IntPoint corner : part)
                turned.push_back(Turned(corner, matrix));
            Shape& shape = GetShape(std::move(turned));
            if (std::ranges::find(turns, &shape, &Turn::shape) == turns.end())
                turns.push_back({rotation, &shape, Turned(disc.center, matrix)});
        }
        const Shape* room = placed_.empty() ? nullptr : FindRoomForDisc(disc.radius);
        const bool are_new = std::ranges::any_of(turns, [](const Turn& turn) { return turn.shape->seen == 0; });
        ForEachInParallel(
            turns.size(), [&](size_t i) { UpdateFreeOffsets(*turns[i].shape, room, turns[i].disc_center); },
            are_new ? SIZE_MAX : 1); // else there is little to do

        std::optional<Rating> best;
        CVX_NestPlacement placement;
        Placed placed{};
        for (const Turn& turn : turns) {
            for (const Polygon& region : turn.shape->free) {
                for (const IntPoint offset : region) {
                    const Rating rating = Rate(turn.shape->box, offset);
                    if (best && !(rating < *best))
                        continue;
                    best = rating;
                    placement = {turn.rotation, FromPolygonPoint(offset)};
                    placed = {turn.shape, offset};
                }
            }
        }
        if (!best || IsCancelled())
            return std::nullopt;
        extent_ = GetExtentWith(Moved(placed.shape->box, placed.offset));
        placed_.push_back(placed);
        return placement;
    }

private:
    struct Placed {
        const Shape* shape;
        IntPoint offset;
    };

    static Bounds Moved(Bounds box, IntPoint offset)
    {
        box.Move({double(offset.X), double(offset.Y)});
        return box;
    }

    // Along the longer side of the bin, growth counts double: a roll is filled in its width first.
    Rating Rate(const Bounds& size, IntPoint offset) const
    {
        const Bounds part = Moved(size, offset), all = GetExtentWith(part);
        return is_upright_ ? Rating{all.Width() + 2 * all.Height(), part.top, part.left}
                           : Rating{all.Height() + 2 * all.Width(), part.left, part.top};
    }

    Bounds GetExtentWith(Bounds part) const
    {
        if (extent_)
            part.Include(*extent_);
        return part;
    }

    Shape& GetShape(Polygon polygon)
    {
        const auto [entry, is_new] = shapes_.try_emplace(std::move(polygon));
        if (is_new) {
            entry->second.polygon = &entry->first;
            entry->second.box = GetPolygonBounds(entry->first);
        }
        return entry->second;
    }

    // Where the disc within a part has no room, the part has none. What is left lies mostly beside the outermost parts,
    // so that only these matter for the part itself. Discs of a few sizes serve all parts.
    const Shape* FindRoomForDisc(double radius)
    {
        constexpr double smallest = 100, step = 1.3;
        radius = 0.99 * radius - 2; // corners are rounded
        if (radius < smallest)
            return nullptr;
        radius = smallest * std::pow(step, std::floor(std::log(radius / smallest) / std::log(step)));
        Polygon disc;
        constexpr int corners = 12;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / corners;
            disc.emplace_back(ClipperLib::cInt(radius * std::cos(angle)), ClipperLib::cInt(radius * std::sin(angle)));
        }
        Shape& shape = GetShape(std::move(disc));
        UpdateFreeOffsets(shape, nullptr, {});
        return &shape;
    }

    // The disc, if there is one, lies within the shape, with its middle at `center`.
    void UpdateFreeOffsets(Shape& shape, const Shape* disc, IntPoint center) const
    {
        if (shape.seen == 0) {
            shape.free = GetInnerNoFitPolygons(bin_, *shape.polygon);
            if (disc && !shape.free.empty()) {
                Paths room;
                for (const Polygon& region : disc->free)
                    room.push_back(MovePolygon(region, {-center.X, -center.Y}));
                shape.free = ClipPolygons(ClipperLib::ctIntersection, {shape.free, {}}, room).closed;
            }
        }
        std::vector<Bounds> boxes;
        std::ranges::transform(shape.free, std::back_inserter(boxes), GetPolygonBounds);
        Paths taken;
        for (; shape.seen < placed_.size() && !IsCancelled(); ++shape.seen) {
            const auto& [other, offset] = placed_[shape.seen];
            Bounds reach = Moved(other->box, offset);
            reach = {reach.left - shape.box.right, reach.top - shape.box.bottom, reach.right - shape.box.left,
                     reach.bottom - shape.box.top};
            if (!Meets(reach, shape.free, boxes))
                continue;
            const auto [outline, is_new] = shape.outlines.try_emplace(other);
            if (is_new)
                outline->second = GetOuterNoFitPolygon(*other->polygon, *shape.polygon);
            taken.push_back(MovePolygon(outline->second, offset));
        }
        if (!taken.empty())
            shape.free = ClipPolygons(ClipperLib::ctDifference, {shape.free, {}}, taken, ClipperLib::pftNonZero).closed;
    }

    struct IsLess {
        bool operator()(const Polygon& a, const Polygon& b) const
        {
            const auto place = [](IntPoint corner) { return std::pair(corner.X, corner.Y); };
            return std::ranges::lexicographical_compare(a, b, {}, place, place);
        }
    };

    const Polygon& bin_;
    std::map<Polygon, Shape, IsLess> shapes_;
    std::vector<Placed> placed_;
    std::optional<Bounds> extent_; // of the parts among those
    bool is_upright_ = false;
};

} // namespace

std::vector<std::optional<CVX_NestPlacement>> PlaceParts(const Polygon& bin, const Paths& taken, const Paths& parts,
                                                         int32_t rotations)
{
    std::vector<size_t> order(parts.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](size_t index) { return ClipperLib::Area(parts[index]); });

    std::vector<std::optional<CVX_NestPlacement>> placements(parts.size());
    const std::vector<int32_t> angles = GetRotations(rotations);
    Packing packing(bin, taken);
    for (const size_t index : order) {
        if (IsCancelled() || bin.size() < 3 || parts[index].size() < 3)
            continue;
        placements[index] = packing.Place(parts[index], angles);
    }
    if (IsCancelled())
        std::ranges::fill(placements, std::nullopt);
    return placements;
}
