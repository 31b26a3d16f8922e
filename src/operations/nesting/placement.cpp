#include "operations/nesting/placement.h"

#include "operations/nesting/no_fit_polygons.h"
#include "platform/system/parallel.h"

#include <map>
#include <numeric>

using ClipperLib::IntPoint;
using ClipperLib::Paths;
using Polygon = ClipperLib::Path;

namespace {

Polygon RotatedCopy(Polygon polygon, int32_t degrees)
{
    const CVX_Matrix3x3 turn = TurnAbout({}, -degrees, -degrees);
    for (IntPoint& corner : polygon)
        corner = ToPolygonPoint(turn.Map(FromPolygonPoint(corner)));
    return polygon;
}

std::vector<int32_t> GetRotations(int32_t count)
{
    count = std::clamp(count, 1, 360); // angles are whole degrees
    std::vector<int32_t> angles;
    for (int32_t i = 0; i < count; ++i)
        angles.push_back(i * 360 / count);
    return angles;
}

// How much the whole grows, of equals the place nearest to where packing began
struct Rating {
    double size;
    ClipperLib::cInt along, across;

    auto operator<=>(const Rating&) const = default;
};

// Equal polygons in equal turns are one shape, however often it is placed.
class Shapes {
public:
    size_t Add(Polygon polygon)
    {
        const auto [entry, is_new] = numbers_.try_emplace(std::move(polygon), polygons_.size());
        if (is_new)
            polygons_.push_back(&entry->first);
        return entry->second;
    }
    const Polygon& operator[](size_t number) const { return *polygons_[number]; }

private:
    struct IsLess {
        bool operator()(const Polygon& a, const Polygon& b) const
        {
            const auto place = [](IntPoint corner) { return std::pair(corner.X, corner.Y); };
            return std::ranges::lexicographical_compare(a, b, {}, place, place);
        }
    };
    std::map<Polygon, size_t, IsLess> numbers_;
    std::vector<const Polygon*> polygons_;
};

class Packing {
public:
    Packing(const Polygon& bin, const std::atomic<bool>& stop) : bin_(bin), stop_(stop)
    {
        const Bounds room = GetPolygonBounds(bin);
        is_upright_ = room.Height() > room.Width();
    }

    // In the turn and at the place that are best; none when it finds no room
    std::optional<CVX_NestPlacement> Place(const Polygon& part, const std::vector<int32_t>& rotations)
    {
        std::vector<size_t> turned;
        for (const int32_t rotation : rotations)
            turned.push_back(shapes_.Add(RotatedCopy(part, rotation)));
        MakeOutlinesAround(turned);
        std::vector<Paths> regions(turned.size());
        ForEachInParallel(turned.size(), [&](size_t i) { regions[i] = FindFreeOffsets(turned[i]); });

        std::optional<Rating> best;
        CVX_NestPlacement placement;
        Placed placed{};
        for (size_t i = 0; i < turned.size(); ++i) {
            const Bounds size = GetPolygonBounds(shapes_[turned[i]]);
            for (const Polygon& region : regions[i]) {
                for (const IntPoint offset : region) {
                    const Rating rating = Rate(size, offset);
                    if (best && !(rating < *best))
                        continue;
                    best = rating;
                    placement = {rotations[i], FromPolygonPoint(offset)};
                    placed = {turned[i], offset};
                }
            }
        }
        if (!best || stop_)
            return std::nullopt;
        extent_ = GetExtentWith(GetPolygonBounds(MovePolygon(shapes_[placed.shape], placed.offset)));
        placed_.push_back(placed);
        return placement;
    }

private:
    struct Placed {
        size_t shape;
        IntPoint offset;
    };

    // Along the longer side of the bin, growth counts double: a roll is filled in its width first.
    Rating Rate(Bounds size, IntPoint offset) const
    {
        size.Move({double(offset.X), double(offset.Y)});
        const Bounds all = GetExtentWith(size);
        return is_upright_ ? Rating{all.Width() + 2 * all.Height(), offset.Y, offset.X}
                           : Rating{all.Height() + 2 * all.Width(), offset.X, offset.Y};
    }

    Bounds GetExtentWith(Bounds part) const
    {
        if (!placed_.empty())
            part.Include(extent_);
        return part;
    }

    // Of each shape that lies there already
    void MakeOutlinesAround(const std::vector<size_t>& parts)
    {
        std::vector<std::pair<const std::pair<size_t, size_t>, Polygon>*> missing;
        for (const size_t part : parts) {
            for (const Placed& other : placed_) {
                if (const auto [entry, is_new] = outlines_.try_emplace({other.shape, part}); is_new)
                    missing.push_back(&*entry);
            }
        }
        ForEachInParallel(missing.size(), [&](size_t i) {
            auto& [pair, outline] = *missing[i];
            if (!stop_)
                outline = GetOuterNoFitPolygon(shapes_[pair.first], shapes_[pair.second]);
        });
    }

    Paths FindFreeOffsets(size_t part) const
    {
        const Paths in_bin = GetInnerNoFitPolygons(bin_, shapes_[part]);
        if (placed_.empty() || in_bin.empty() || stop_)
            return in_bin;
        Paths taken;
        for (const Placed& other : placed_)
            taken.push_back(MovePolygon(outlines_.at({other.shape, part}), other.offset));
        return ClipPolygons(ClipperLib::ctDifference, {in_bin, {}}, taken, ClipperLib::pftNonZero).closed;
    }

    const Polygon& bin_;
    const std::atomic<bool>& stop_;
    Shapes shapes_;
    std::map<std::pair<size_t, size_t>, Polygon> outlines_; // around the first, where the second touches it
    std::vector<Placed> placed_;
    Bounds extent_; // of those
    bool is_upright_ = false;
};

} // namespace

std::vector<std::optional<CVX_NestPlacement>> PlaceParts(const Polygon& bin, const Paths& parts, int32_t rotations,
                                                         const std::atomic<bool>& stop)
{
    std::vector<size_t> order(parts.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](size_t index) { return ClipperLib::Area(parts[index]); });

    std::vector<std::optional<CVX_NestPlacement>> placements(parts.size());
    const std::vector<int32_t> angles = GetRotations(rotations);
    Packing packing(bin, stop);
    for (const size_t index : order) {
        if (stop || bin.size() < 3 || parts[index].size() < 3)
            continue;
        placements[index] = packing.Place(parts[index], angles);
    }
    if (stop)
        std::ranges::fill(placements, std::nullopt);
    return placements;
}
