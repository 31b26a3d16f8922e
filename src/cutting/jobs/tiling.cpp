#include "cutting/jobs/tiling.h"

#include "document/objects/object_tree.h"
#include "document/objects/reorder.h"
#include "document/project/project.h"

#include <array>
#include <climits>
#include <numeric>
#include <span>

namespace {

using Tiling = CVX_VornTileSettings;
using Indexes = std::vector<int>;

// In internal units
constexpr int smallest_remainder = 11; // less is spread over the others
constexpr int layout_tolerance = 5;    // a design that changed by less keeps its tiles
constexpr int edge_reach = 5;          // of the pointer

constexpr int64_t most_in_line = 2000; // counts and sizes come from documents

// Far enough within the range of numbers for differences to fit too
int Whole(double units)
{
    constexpr double limit = INT_MAX / 2;
    return std::isnan(units) ? 0 : static_cast<int>(std::clamp(units, -limit, limit));
}

int ToUnits(double inches)
{
    return Whole(inches * InternalUnitsFactor);
}

// A direction, by the sides of a rectangle that lie along it. Everything is done alike for both.
struct Axis {
    int CVX_Rect::*start, CVX_Rect::*end;
};
constexpr Axis x_axis = {&CVX_Rect::left, &CVX_Rect::right}, y_axis = {&CVX_Rect::top, &CVX_Rect::bottom};

void MakeCustom(Tiling& tiling)
{
    tiling.column_type = tiling.row_type = TileRule::Custom;
}

// Where the columns or rows begin, and where the last one ends
std::vector<int> Divide(int start, int end, TileRule rule, int64_t count, double inches)
{
    const int64_t length = int64_t(end) - start, size = ToUnits(inches);
    int64_t remainder = 0;
    if (rule == TileRule::Fixed && size >= 1 && size <= length) {
        count = length / size;
        remainder = length % size >= smallest_remainder ? length % size : 0;
    } else if (rule != TileRule::Even) {
        count = 1;
    }
    if (count < 1)
        return {};
    count = std::clamp<int64_t>(length, 1, std::min(count, most_in_line));

    std::vector<int> lines;
    for (int64_t index = 0; index <= count; ++index)
        lines.push_back(static_cast<int>(start + index * ((length - remainder) / count)));
    if (remainder > 0)
        lines.push_back(end);
    return lines;
}

bool Split(Tiling& tiling, size_t index, const Axis& axis, int at)
{
    CVX_Rect first = tiling.tiles[index].rectangle, second = first;
    if (at <= first.*axis.start || at >= first.*axis.end)
        return false;
    first.*axis.end = second.*axis.start = at;
    tiling.tiles[index] = {first};
    tiling.tiles.insert(tiling.tiles.begin() + index + 1, {second});
    tiling.current_tile = -1;
    return true;
}

bool SplitAll(Tiling& tiling, const Axis& axis, int at)
{
    bool any = false;
    for (size_t index = tiling.tiles.size(); index-- > 0;)
        any |= Split(tiling, index, axis, at);
    return any;
}

// One side of a tile, and the tiles along the line that it lies on
class Side {
public:
    Side(const Tiling& tiling, int tile, const Axis& across, bool at_start)
        : tiling_(tiling), tile_(tile), along_(&across == &x_axis ? y_axis : x_axis), at_start_(at_start),
          own_(at_start ? across.start : across.end), facing_(at_start ? across.end : across.start)
    {
    }

    static std::array<Side, 4> AllOf(const Tiling& tiling, int tile)
    {
        return {Side(tiling, tile, y_axis, true), Side(tiling, tile, y_axis, false), Side(tiling, tile, x_axis, true),
                Side(tiling, tile, x_axis, false)};
    }

    bool IsVertical() const { return &along_ == &y_axis; }

    bool IsHit(int x, int y) const
    {
        const int64_t across = IsVertical() ? x : y, along = IsVertical() ? y : x;
        return std::abs(across - Box(tile_).*own_) < edge_reach && along >= Start(tile_) && along <= End(tile_);
    }

    // The neighbours grow over the tile, when together they are exactly as long as this side.
    bool GiveToNeighbors(Tiling& tiling) const
    {
        const Indexes neighbors = Touching(OnLine(facing_));
        if (neighbors.empty() || Start(neighbors.front()) != Start(tile_) || End(neighbors.back()) != End(tile_))
            return false;
        for (const int neighbor : neighbors)
            tiling.tiles[neighbor].rectangle.*facing_ = Box(tile_).*facing_;
        return true;
    }

    std::optional<CVX_VornTileEdgeGroup> BuildEdgeGroup(bool whole_line) const
    {
        Indexes near = OnLine(own_), far = OnLine(facing_);
        const Indexes neighbors = Touching(far);
        if (neighbors.empty())
            return MakeGroup(near, {});

        const Run near_run = RunThrough(near, tile_, tile_);
        const Run far_run = RunThrough(far, neighbors.front(), neighbors.back());
        if (whole_line) {
            const CVX_Rect all = tiling_.GetTileBounds();
            if (Start(far_run.front()) <= all.*along_.start && End(far_run.back()) >= all.*along_.end)
                return MakeGroup(near_run, far_run);
            if (Run a = near_run, b = far_run; ShrinkUntilAligned(a, b))
                return MakeGroup(a, b);
        }
        Run a = Between(near, tile_, tile_), b = Between(far, neighbors.front(), neighbors.back());
        if (!GrowUntilAligned(a, near_run, b, far_run))
            return std::nullopt;
        return MakeGroup(a, b);
    }

private:
    using Run = std::span<const int>;

    const CVX_Rect& Box(int tile) const { return tiling_.tiles[tile].rectangle; }
    int Start(int tile) const { return Box(tile).*along_.start; }
    int End(int tile) const { return Box(tile).*along_.end; }

    Indexes OnLine(int CVX_Rect::*side) const
    {
        Indexes tiles;
        for (int tile = 0; tile < std::ssize(tiling_.tiles); ++tile) {
            if (Box(tile).*side == Box(tile_).*own_ && (tile != tile_ || side == own_))
                tiles.push_back(tile);
        }
        std::ranges::stable_sort(tiles, {}, [this](int tile) { return Start(tile); });
        return tiles;
    }

    Indexes Touching(Indexes tiles) const
    {
        std::erase_if(tiles, [this](int tile) { return End(tile) <= Start(tile_) || Start(tile) >= End(tile_); });
        return tiles;
    }

    static Run Between(const Indexes& line, int first, int last)
    {
        return {std::ranges::find(line, first), std::ranges::find(line, last) + 1};
    }

    // As far as one tile follows the other without a gap
    Run RunThrough(const Indexes& line, int first, int last) const
    {
        auto from = std::ranges::find(line, first), to = std::ranges::find(line, last) + 1;
        while (from != line.begin() && End(from[-1]) == Start(from[0]))
            --from;
        while (to != line.end() && End(to[-1]) == Start(to[0]))
            ++to;
        return {from, to};
    }

    bool ShrinkUntilAligned(Run& a, Run& b) const
    {
        while (!a.empty() && !b.empty()) {
            if (Start(a.front()) != Start(b.front())) {
                Run& earlier = Start(a.front()) < Start(b.front()) ? a : b;
                earlier = earlier.subspan(1);
            } else if (End(a.back()) != End(b.back())) {
                Run& later = End(a.back()) > End(b.back()) ? a : b;
                later = later.first(later.size() - 1);
            } else {
                return true;
            }
        }
        return false;
    }

    bool GrowUntilAligned(Run& a, Run all_a, Run& b, Run all_b) const
    {
        while (Start(a.front()) != Start(b.front())) {
            const bool first = Start(a.front()) > Start(b.front());
            Run& later = first ? a : b;
            if (later.data() == (first ? all_a : all_b).data())
                return false;
            later = {later.data() - 1, later.size() + 1};
        }
        while (End(a.back()) != End(b.back())) {
            const bool first = End(a.back()) < End(b.back());
            Run& earlier = first ? a : b;
            if (&earlier.back() == &(first ? all_a : all_b).back())
                return false;
            earlier = {earlier.data(), earlier.size() + 1};
        }
        return true;
    }

    CVX_VornTileEdgeGroup MakeGroup(Run near, Run far) const
    {
        const Run before = at_start_ ? far : near, after = at_start_ ? near : far;
        return {IsVertical(), {before.begin(), before.end()}, {after.begin(), after.end()}};
    }

    const Tiling& tiling_;
    const int tile_;
    const Axis& along_;
    const bool at_start_;
    int CVX_Rect::*const own_, CVX_Rect::*const facing_; // the same side of other tiles, and the opposite one
};

} // namespace

CVX_Rect GetTileArea(const Tiling& tiling, const CVX_VornTilingData_Tile& tile)
{
    const double x = tiling.column_overlap_on ? ToUnits(tiling.column_overlap) : 0;
    const double y = tiling.row_overlap_on ? ToUnits(tiling.row_overlap) : 0;
    const CVX_Rect& box = tile.rectangle;
    return {Whole(box.left - x), Whole(box.top - y), Whole(box.right + x), Whole(box.bottom + y)};
}

// By the rules

void LayoutTiles(Tiling& tiling, const CVX_VornPage& page)
{
    const int margin = ToUnits(tiling.margin);
    Bounds design = page.Root().GetBounds();
    ObjectLinks pictures;
    page.Root().CollectImages(pictures);
    for (const CVX_VornObject* object : pictures) { // each is cut out along its clip path, which may be larger
        for (; object; object = object->GetParent()) {
            if (const CVX_VornObject* clip = GetClip(*object))
                design.Include(clip->GetBounds());
        }
    }
    if (design.Width() == 0 && design.Height() == 0) {
        double width = 0, height = 0;
        page.GetProject().GetDisplayedMatSize(width, height);
        design = {0, 0, width * InternalUnitsFactor, height * InternalUnitsFactor};
        tiling.margin = 0;
    }
    const CVX_Rect target = {Whole(std::round(design.left) - margin), Whole(std::round(design.top) - margin),
                             Whole(std::round(design.right) + margin), Whole(std::round(design.bottom) + margin)};

    const CVX_Rect now = tiling.GetTileBounds();
    const double left = double(target.left) - now.left, right = double(target.right) - now.right;
    const double top = double(target.top) - now.top, bottom = double(target.bottom) - now.bottom;
    const bool has_tiles = now.left != now.right || now.top != now.bottom;
    if (has_tiles && std::max({std::abs(left), std::abs(top), std::abs(right), std::abs(bottom)}) <= layout_tolerance)
        return;
    if (!has_tiles || std::abs(right - left) >= layout_tolerance || std::abs(bottom - top) >= layout_tolerance)
        return SetSingleTile(tiling, target);
    for (CVX_VornTilingData_Tile& tile : tiling.tiles) {
        CVX_Rect& box = tile.rectangle;
        box = {Whole(box.left + left), Whole(box.top + top), Whole(box.right + left), Whole(box.bottom + top)};
    }
}

void FitTilesToMat(Tiling& tiling, const CVX_VornPage& page)
{
    LayoutTiles(tiling, page);
    if (tiling.tiles.size() != 1)
        return;
    const Bounds mat = Scaled(page.GetProject().GetDisplayedCutArea(), InternalUnitsFactor);
    const CVX_Rect& tile = tiling.tiles[0].rectangle;
    const auto count = [](double length, double room) { // no more than 500: sizes come from documents
        return static_cast<int32_t>(std::clamp(std::ceil((length - TileTolerance) / std::max(room, 1.0)), 1.0, 500.0));
    };
    const int32_t columns = count(tile.Width(), mat.Width()), rows = count(tile.Height(), mat.Height());
    if (columns == 1 && rows == 1)
        return;
    tiling.column_type = tiling.row_type = TileRule::Even;
    tiling.column_count = columns;
    tiling.row_count = rows;
    ComputeTileGrid(tiling);
}

void ComputeTileGrid(Tiling& tiling)
{
    const CVX_Rect all = tiling.GetTileBounds();
    const auto xs = Divide(all.left, all.right, tiling.column_type, tiling.column_count, tiling.column_width);
    const auto ys = Divide(all.top, all.bottom, tiling.row_type, tiling.row_count, tiling.row_height);
    tiling.tiles.clear();
    tiling.current_tile = -1;
    for (size_t row = 1; row < ys.size(); ++row) {
        for (size_t column = 1; column < xs.size(); ++column)
            tiling.tiles.push_back({{xs[column - 1], ys[row - 1], xs[column], ys[row]}});
    }
}

void SetSingleTile(Tiling& tiling, const CVX_Rect& rectangle)
{
    tiling.tiles = {{rectangle}};
    tiling.current_tile = -1;
}

void CopyTileSettings(Tiling& target, const Tiling& source)
{
    target = source;
    target.current_tile = -1;
    for (CVX_VornTilingData_Tile& tile : target.tiles)
        tile.active = true;
}

// By hand

int FindTileAt(const Tiling& tiling, Point point)
{
    const int x = ToUnits(point.x), y = ToUnits(point.y);
    for (int index = 0; index < std::ssize(tiling.tiles); ++index) {
        const CVX_Rect& box = tiling.tiles[index].rectangle;
        if (x >= box.left && x <= box.right && y >= box.top && y <= box.bottom)
            return index;
    }
    return -1;
}

bool SplitTileAtY(Tiling& tiling, Point point)
{
    const int tile = FindTileAt(tiling, point);
    return tile >= 0 && Split(tiling, tile, y_axis, ToUnits(point.y));
}

bool SplitTileAtX(Tiling& tiling, Point point)
{
    const int tile = FindTileAt(tiling, point);
    return tile >= 0 && Split(tiling, tile, x_axis, ToUnits(point.x));
}

bool SplitAllTilesAtY(Tiling& tiling, double y)
{
    return SplitAll(tiling, y_axis, ToUnits(y));
}

bool SplitAllTilesAtX(Tiling& tiling, double x)
{
    return SplitAll(tiling, x_axis, ToUnits(x));
}

bool MergeTileIntoNeighbours(Tiling& tiling, int tile)
{
    if (tile < 0 || tile >= std::ssize(tiling.tiles))
        return false;
    if (std::ranges::none_of(Side::AllOf(tiling, tile), [&](const Side& side) { return side.GiveToNeighbors(tiling); }))
        return false;
    tiling.tiles.erase(tiling.tiles.begin() + tile);
    tiling.current_tile = -1;
    MakeCustom(tiling);
    return true;
}

bool MoveTile(Tiling& tiling, int from, int to)
{
    Indexes places(tiling.tiles.size());
    std::iota(places.begin(), places.end(), 0);
    MoveVectorItem(places, from, to);
    if (const auto current = std::ranges::find(places, tiling.current_tile); current != places.end())
        tiling.current_tile = static_cast<int>(current - places.begin());
    return MoveVectorItem(tiling.tiles, from, to);
}

std::optional<CVX_VornTileEdgeGroup> FindEdgeAt(const Tiling& tiling, Point point, Flags<TileEdge> flags)
{
    for (int tile = 0; tile < std::ssize(tiling.tiles); ++tile) {
        for (const Side& side : Side::AllOf(tiling, tile)) {
            if (side.IsHit(ToUnits(point.x), ToUnits(point.y)))
                return side.BuildEdgeGroup(flags.Has(TileEdge::WholeHorizontal | TileEdge::WholeVertical));
        }
    }
    return std::nullopt;
}

bool MoveEdge(Tiling& tiling, const CVX_VornTileEdgeGroup& group, Point to)
{
    const Axis& axis = group.vertical ? x_axis : y_axis;
    const int at = ToUnits(group.vertical ? to.x : to.y);
    const auto box = [&](int tile) -> CVX_Rect& { return tiling.tiles[tile].rectangle; };
    const auto exists = [&](int tile) { return tile >= 0 && tile < std::ssize(tiling.tiles); };
    if (!std::ranges::all_of(group.before, exists) || !std::ranges::all_of(group.after, exists))
        return false;

    const bool custom = tiling.column_type == TileRule::Custom && tiling.row_type == TileRule::Custom;
    if ((group.before.empty() || group.after.empty()) && !custom) {
        CVX_Rect all = tiling.GetTileBounds();
        all.*(group.after.empty() ? axis.end : axis.start) = at;
        if (all.*axis.start == all.*axis.end)
            return false;
        if (all.*axis.start > all.*axis.end)
            std::swap(all.*axis.start, all.*axis.end);
        SetSingleTile(tiling, all);
        ComputeTileGrid(tiling);
        return true;
    }

    if (std::ranges::any_of(group.before, [&](int tile) { return at <= box(tile).*axis.start; }) ||
        std::ranges::any_of(group.after, [&](int tile) { return at >= box(tile).*axis.end; }))
        return false;
    for (const int tile : group.before)
        box(tile).*axis.end = at;
    for (const int tile : group.after)
        box(tile).*axis.start = at;
    MakeCustom(tiling);
    return true;
}

Point GetShiftOntoMat(const Bounds& design, const CVX_Rect& tile, const Bounds& mat)
{
    const auto shift = [](double low, double high, double mat_low, double mat_high) {
        return low < mat_low - TileTolerance || high > mat_high + TileTolerance ? mat_low - low : 0;
    };
    return {shift(std::max<double>(design.left, tile.left), std::min<double>(design.right, tile.right), mat.left,
                  mat.right),
            shift(std::max<double>(design.top, tile.top), std::min<double>(design.bottom, tile.bottom), mat.top,
                  mat.bottom)};
}
