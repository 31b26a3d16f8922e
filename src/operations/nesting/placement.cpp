#include "operations/nesting/placement.h"

#include "foundation/random.h"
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

int32_t ChooseRotation(const Polygon& part, const Bounds& room, int32_t count, RandomSequence& random)
{
    count = std::clamp(count, 0, 360); // angles are whole degrees
    std::vector<int32_t> angles;
    for (int32_t i = 0; i < count; ++i)
        angles.push_back(i * 360 / count);
    for (int32_t i = 1; i < count; ++i)
        std::swap(angles[i], angles[random.Below(i + 1)]);
    for (const int32_t angle : angles) {
        const Bounds size = GetPolygonBounds(RotatedCopy(part, angle));
        if (size.Width() < room.Width() && size.Height() < room.Height())
            return angle;
    }
    return 0;
}

class Packing {
public:
    Packing(const Polygon& bin, const std::atomic<bool>& stop) : bin_(bin), stop_(stop) {}

    std::optional<IntPoint> Place(const Polygon& part)
    {
        const Bounds size = GetPolygonBounds(part);
        std::optional<std::tuple<double, ClipperLib::cInt, ClipperLib::cInt>> best; // of equals the leftmost, topmost
        for (const Polygon& region : FindFreeOffsets(part)) {
            for (const IntPoint offset : region) {
                const Bounds all = GetExtentWith(size, offset);
                const std::tuple rating(placed_.empty() ? 0 : all.Height() + 2 * all.Width(), offset.X, offset.Y);
                best = std::min(best.value_or(rating), rating);
            }
        }
        if (!best)
            return std::nullopt;
        const IntPoint offset(std::get<1>(*best), std::get<2>(*best));
        extent_ = GetExtentWith(size, offset);
        placed_.push_back(MovePolygon(part, offset));
        return offset;
    }

private:
    Bounds GetExtentWith(Bounds size, IntPoint offset) const
    {
        size.Move({double(offset.X), double(offset.Y)});
        if (!placed_.empty())
            size.Include(extent_);
        return size;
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
};

} // namespace

std::vector<std::optional<CVX_NestPlacement>> PlaceParts(const Polygon& bin, const Paths& parts, int32_t rotations,
                                                         const std::atomic<bool>& stop)
{
    std::vector<size_t> order(parts.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](size_t index) { return ClipperLib::Area(parts[index]); });

    std::vector<std::optional<CVX_NestPlacement>> placements(parts.size());
    RandomSequence random;
    Packing packing(bin, stop);
    for (const size_t index : order) {
        if (stop || bin.size() < 3 || parts[index].size() < 3)
            continue;
        const int32_t rotation = ChooseRotation(parts[index], GetPolygonBounds(bin), rotations, random);
        if (const std::optional<IntPoint> offset = packing.Place(RotatedCopy(parts[index], rotation)))
            placements[index] = {rotation, FromPolygonPoint(*offset)};
    }
    if (stop)
        std::ranges::fill(placements, std::nullopt);
    return placements;
}
