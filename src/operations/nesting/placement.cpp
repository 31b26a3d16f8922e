#include "operations/nesting/placement.h"

#include "operations/nesting/no_fit_polygons.h"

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
        std::optional<Rating> best;
        CVX_NestPlacement placement;
        Polygon placed;
        for (const int32_t rotation : rotations) {
            const Polygon turned = RotatedCopy(part, rotation);
            const Bounds size = GetPolygonBounds(turned);
            for (const Polygon& region : FindFreeOffsets(turned)) {
                for (const IntPoint offset : region) {
                    const Rating rating = Rate(size, offset);
                    if (best && !(rating < *best))
                        continue;
                    best = rating;
                    placement = {rotation, FromPolygonPoint(offset)};
                    placed = MovePolygon(turned, offset);
                }
            }
        }
        if (!best || stop_)
            return std::nullopt;
        extent_ = GetExtentWith(GetPolygonBounds(placed));
        placed_.push_back(std::move(placed));
        return placement;
    }

private:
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

    Paths FindFreeOffsets(const Polygon& part) const
    {
        const Paths in_bin = GetInnerNoFitPolygons(bin_, part);
        if (placed_.empty() || in_bin.empty())
            return in_bin;
        Paths taken;
        for (const Polygon& other : placed_) {
            if (stop_)
                return {};
            taken.push_back(GetOuterNoFitPolygon(other, part));
        }
        return ClipPolygons(ClipperLib::ctDifference, {in_bin, {}}, taken, ClipperLib::pftNonZero).closed;
    }

    const Polygon& bin_;
    const std::atomic<bool>& stop_;
    Paths placed_;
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
