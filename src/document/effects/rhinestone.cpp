#include "document/effects/rhinestone.h"

#include "document/effects/clipping.h"
#include "document/effects/stone_shapes.h"
#include "document/objects/object_tree.h"
#include "geometry/contour_ruler.h"
#include "platform/system/cancel.h"

#include <numbers>
#include <optional>
#include <unordered_map>

namespace {

constexpr double MillimetersPerInch = 25.4;
constexpr double Rounding = 1e-6;

// Settings come from documents. An object that would need more stones than this gets none.
constexpr double MaximumStones = 100000;

// Points by the squares that they lie in
class PointGrid {
public:
    explicit PointGrid(double cell) : cell_(cell) {}

    void Add(Point point) { cells_[KeyOf(ColumnOf(point.x), ColumnOf(point.y))].push_back(point); }

    // Whether one is closer, and meets the condition. At most a cell's width
    template<class Condition>
    bool HasCloserThan(Point point, double distance, Condition condition) const
    {
        for (int64_t x = ColumnOf(point.x) - 1; x <= ColumnOf(point.x) + 1; ++x) {
            for (int64_t y = ColumnOf(point.y) - 1; y <= ColumnOf(point.y) + 1; ++y) {
                const auto found = cells_.find(KeyOf(x, y));
                if (found == cells_.end())
                    continue;
                for (const Point other : found->second) {
                    if (Distance(point, other) < distance && condition(other))
                        return true;
                }
            }
        }
        return false;
    }
    bool HasCloserThan(Point point, double distance) const
    {
        return HasCloserThan(point, distance, [](Point) { return true; });
    }

private:
    int64_t ColumnOf(double coordinate) const { return static_cast<int64_t>(std::floor(coordinate / cell_)); }
    static uint64_t KeyOf(int64_t x, int64_t y) { return uint64_t(x) << 32 ^ (uint64_t(y) & 0xFFFFFFFF); }

    double cell_;
    std::unordered_map<uint64_t, std::vector<Point>> cells_;
};

// Lays the stones of one object. Lengths are in internal units.
class StoneLayout {
public:
    explicit StoneLayout(const CVX_RhinestoneSettings& settings)
        : settings_(settings), size_(settings.sizemm / MillimetersPerInch * InternalUnitsFactor),
          distance_(std::max(size_, settings.spacingmm / MillimetersPerInch * InternalUnitsFactor)), border_(size_),
          placed_(distance_)
    {
    }

    double Size() const { return size_; }
    double RowDistance() const { return std::max(size_, distance_ * std::numbers::sqrt3 / 2); }
    // About how many stones it takes; no number for settings that can't be laid
    double Estimate(double length, const Bounds& filled) const
    {
        const double in_area = (filled.Width() / distance_ + 1) * (filled.Height() / distance_ + 1);
        return size_ > Rounding && std::isfinite(distance_) ? length / distance_ + in_area : NAN;
    }
    std::vector<Point> TakeStones() { return std::move(stones_); }

    // Stones that lie there already
    void Avoid(const std::vector<Point>& stones)
    {
        for (const Point stone : stones)
            placed_.Add(stone);
    }

    // What the next stones lie on and in
    void SetOutline(const std::vector<ContourRuler>& outline, FillRule rule)
    {
        rule_ = rule;
        polygons_.clear();
        border_ = PointGrid(size_);
        for (const ContourRuler& ruler : outline) {
            std::vector<Point>& polygon = polygons_.emplace_back();
            for (double at = 0; at < ruler.GetLength() && !IsCancelled(); at += std::max(size_ / 8, distance_ / 100))
                border_.Add(polygon.emplace_back(ruler.PointAt(at)));
        }
    }

    void AddOutline(const ContourRuler& ruler, bool closed) { AddRow(ruler, closed, FitDistance(ruler.GetLength())); }
    void AddInnerRow(const ContourRuler& ruler) // of an area: evenly spread
    {
        const double length = ruler.GetLength();
        AddRow(ruler, true, length / std::max(std::floor(length / distance_ + Rounding), 1.0));
    }

    void FillArea(const Bounds& bounds)
    {
        bool shifted = false;
        for (double y = bounds.top; y <= bounds.bottom; y += distance_ * std::numbers::sqrt3 / 2, shifted = !shifted) {
            if (IsCancelled())
                return;
            const std::vector<Crossing> crossings = CrossLine(y);
            auto next = crossings.begin();
            int winding = 0;
            for (double x = bounds.left + (shifted ? distance_ / 2 : 0); x <= bounds.right; x += distance_) {
                for (; next != crossings.end() && next->x <= x; ++next)
                    winding += next->direction;
                if (IsInside(winding) && !border_.HasCloserThan({x, y}, size_ / 2))
                    AddStone({x, y}, size_);
            }
        }
    }

private:
    void AddRow(const ContourRuler& ruler, bool closed, double distance)
    {
        if (IsCancelled())
            return;
        const int inner_side = closed ? FindInnerSide(ruler) : 0;
        const double length = ruler.GetLength();
        const double step = std::max(size_ / 50, distance / 100);
        const double end = closed ? length - Rounding : length + Rounding; // a closed one ends on its first stone
        for (double at = 0; at <= end && !IsCancelled();) {
            const std::optional<Place> stone = FindPlace(ruler, at, inner_side);
            if (!stone) {
                at += step;
                continue;
            }
            // The other side of a narrow stroke has the same middle.
            AddStone(stone->center, stone->is_middle ? std::max(size_, 0.9 * distance_) : size_);
            // Where the outline turns, the next stone may have to lie further on.
            const double last = at + 2 * distance;
            const auto is_too_near = [&] {
                const std::optional<Place> next = FindPlace(ruler, at, inner_side);
                return !next || Distance(stone->center, next->center) < size_ - Rounding;
            };
            for (at += distance; at < last && is_too_near();)
                at += step;
        }
    }

    struct Crossing {
        double x;
        int direction;
    };
    std::vector<Crossing> CrossLine(double y) const
    {
        std::vector<Crossing> crossings;
        for (const std::vector<Point>& polygon : polygons_) {
            Point before = polygon.back();
            for (const Point point : polygon) {
                if ((before.y > y) != (point.y > y))
                    crossings.push_back({before.x + (y - before.y) / (point.y - before.y) * (point.x - before.x),
                                         point.y > before.y ? 1 : -1});
                before = point;
            }
        }
        std::ranges::sort(crossings, {}, &Crossing::x);
        return crossings;
    }

    bool IsInside(int winding) const { return rule_ == FillRule::Winding ? winding != 0 : winding % 2 != 0; }
    bool Contains(Point point) const
    {
        int winding = 0;
        for (const Crossing& crossing : CrossLine(point.y))
            winding += crossing.x < point.x ? crossing.direction : 0;
        return IsInside(winding);
    }

    // On which side of a closed contour its area lies: 1 for that of the normal, -1 for the other
    int FindInnerSide(const ContourRuler& ruler) const
    {
        Point edge, along;
        ruler.GetPlaceAt(ruler.GetLength() / 3, edge, along);
        return Contains(edge + size_ / 50 * Normalized(Point{-along.y, along.x})) ? 1 : -1;
    }

    struct Place {
        Point center;
        bool is_middle = false; // of a stroke
    };

    // Where a stone of an outline lies. Where no two fit side by side between its edges, that is in the middle, and
    // none lies beyond the end of that, in a corner.
    std::optional<Place> FindPlace(const ContourRuler& ruler, double at, int inner_side) const
    {
        const Edge edge = GetEdge(ruler, at, inner_side);
        if (inner_side == 0 || GetRoom(edge.place + 0.65 * size_ * edge.inward) > 0.6 * size_)
            return Place{edge.place};
        double width = FindWidth(edge);
        for (const double way : {-1.2, -0.6, 0.6, 1.2}) { // at a corner or a branch, the edges around it tell
            if (width >= size_)
                width = FindWidth(GetEdge(ruler, at + way * size_, inner_side));
        }
        if (width >= size_)
            return Place{edge.place};
        const Point middle = edge.place + width / 2 * edge.inward;
        return GetRoom(middle) > 0.45 * width ? std::optional(Place{middle, true}) : std::nullopt;
    }

    struct Edge {
        Point place, inward;
    };
    static Edge GetEdge(const ContourRuler& ruler, double at, int inner_side)
    {
        const double length = ruler.GetLength();
        Point place, along;
        ruler.GetPlaceAt(inner_side == 0 ? at : std::fmod(at + length, length), place, along);
        return {place, inner_side * Normalized(Point{-along.y, along.x})};
    }

    // Of the stroke that has this edge; a stone's size when it is wider
    double FindWidth(const Edge& edge) const
    {
        double width = size_;
        border_.HasCloserThan(edge.place, size_, [&](Point other) {
            const Point way = other - edge.place;
            const double across = Dot(way, edge.inward);
            if (across > size_ / 4 && across < width && std::abs(Cross(way, edge.inward)) < size_ / 10)
                width = across;
            return false;
        });
        const bool is_stroke =
            GetRoom(edge.place + width / 2 * edge.inward) > 0.45 * width; // else a corner's next side
        return is_stroke ? width : size_;
    }

    // From a point to the outline, as far as that matters
    double GetRoom(Point point) const
    {
        double room = size_;
        border_.HasCloserThan(point, size_, [&](Point other) {
            room = std::min(room, Distance(point, other));
            return false;
        });
        return room;
    }

    // The distance at which whole numbers of stones fit, unless that is too far from the wanted one.
    double FitDistance(double length) const
    {
        if (!settings_.aa)
            return distance_;
        double gaps = length / distance_;
        if (settings_.adjustment == SpacingAdjustment::Decrease)
            gaps = std::ceil(gaps - Rounding);
        else if (settings_.adjustment == SpacingAdjustment::Increase)
            gaps = std::floor(gaps + Rounding);
        else
            gaps = std::round(gaps);
        const double fitted = length / std::max(gaps, 1.0);
        const bool is_near = std::abs(fitted - distance_) <= settings_.threshold / 100.0 * distance_;
        return is_near && fitted >= size_ ? fitted : distance_;
    }

    void AddStone(Point center, double least_distance)
    {
        if (placed_.HasCloserThan(center, least_distance - 2 * Rounding))
            return;
        placed_.Add(center);
        stones_.push_back(center);
    }

    const CVX_RhinestoneSettings& settings_;
    const double size_, distance_;
    FillRule rule_ = FillRule::EvenOdd;
    std::vector<std::vector<Point>> polygons_; // the outline
    PointGrid border_;                         // its points
    PointGrid placed_;
    std::vector<Point> stones_;
};

// Letters of a script run into each other: each leaves room for the stones of those before it.
void AvoidLettersBefore(const CVX_VornObject& letter, StoneLayout& layout)
{
    const CVX_VornObject* text = letter.GetType() == CVX_VornObjectType::Glyph ? letter.GetParent() : nullptr;
    if (!text)
        return;
    const Bounds near = Grown(letter.GetBounds(), 2 * layout.Size());
    for (const ObjectPtr& other : text->Children()) {
        if (other.get() == &letter)
            return;
        const CVX_VornObject* stones = other->GetEffectChild(RhinestonePath);
        if (stones && near.Overlaps(other->GetBounds()))
            layout.Avoid(static_cast<const CVX_VornObjectRhinestone*>(stones)->stones);
    }
}

// First a row along the edge: the strokes of letters are three or four stones wide, and rows that run across them would
// leave gaps of all sizes.
void FillWithin(CVX_VornObject& owner, StoneLayout& layout)
{
    CVX_OffsetRequest inwards;
    inwards.PathListFlags = ShadowPath;
    inwards.CloseFilled = true;
    inwards.FitCurves = false;
    inwards.Distance = -layout.RowDistance();
    const ShapePtr inner = OffsetObjectToShape(owner, inwards);
    std::vector<ContourRuler> rows;
    for (const auto& contour : inner->Path().Subpaths())
        rows.emplace_back(*contour);
    std::erase_if(rows, &ContourRuler::IsEmpty);
    if (rows.empty() || IsCancelled())
        return;
    layout.SetOutline(rows, FillRule::EvenOdd);
    for (const ContourRuler& row : rows)
        layout.AddInnerRow(row);
    inner->UpdateBoundsFromPath();
    layout.FillArea(inner->GetBounds());
}

void AppendOutlines(const CVX_VornObject& object, CVX_VornPathList& out)
{
    out.AppendCopy(&object.GetOutlinePath(), BakePositions);
    for (const ObjectPtr& child : object.Children())
        AppendOutlines(*child, out);
}

// The contours of one stone, around the origin and one unit wide
void MakeStone(const CVX_VornObject* shape, CVX_VornPathList& out)
{
    if (!shape && !GetStoneShapes().shapes.empty())
        shape = GetStoneShapes().shapes.front().get();
    const Bounds bounds = shape ? shape->GetBounds() : Bounds();
    if (!(bounds.Width() > 0)) {
        out.AddCircle({-0.5, -0.5, 0.5, 0.5});
        return;
    }
    AppendOutlines(*shape, out);
    const Point center = bounds.Center();
    const double scale = 1 / bounds.Width();
    out.TransformBake({scale, 0, 0, 0, scale, 0, -center.x * scale, -center.y * scale, 1});
}

} // namespace

bool CVX_VornObjectRhinestone::BuildFromOwner(CVX_VornObject& owner, const CVX_RhinestoneSettings& new_settings)
{
    SetSourceObject(&owner);
    settings = new_settings;
    stones.clear();
    Path().Clear();

    FillRule rule = FillRule::EvenOdd;
    owner.GetFillRule(rule);
    std::vector<ContourRuler> rulers;
    std::vector<bool> closed;
    double length = 0;
    for (const CVX_VornSubpath* subpath : GetShownContours(owner, owner.GetOutlinePath())) {
        const ContourRuler& ruler = rulers.emplace_back(*subpath);
        if (ruler.IsEmpty()) {
            rulers.pop_back();
            continue;
        }
        closed.push_back(subpath->closed);
        length += ruler.GetLength();
    }

    StoneLayout layout(settings);
    const Bounds& bounds = owner.GetBounds();
    if (!(layout.Estimate(length, settings.fill ? bounds : Bounds()) < MaximumStones))
        return false;
    AvoidLettersBefore(owner, layout);
    layout.SetOutline(rulers, rule);
    if (IsCancelled())
        return false;
    for (size_t i = 0; i < rulers.size(); ++i)
        layout.AddOutline(rulers[i], closed[i]);
    if (settings.fill)
        FillWithin(owner, layout);
    stones = layout.TakeStones();
    if (IsCancelled())
        return false;

    CVX_VornPathList stone;
    MakeStone(settings.stone, stone);
    for (const Point center : stones) {
        const double size = layout.Size();
        for (const auto& contour : stone.Subpaths()) {
            auto placed = contour->Clone();
            placed->TransformBake({size, 0, 0, 0, size, 0, center.x, center.y, 1});
            Path().AddSubpath(std::move(placed));
        }
    }
    UpdateBoundsFromPath();
    return !stones.empty();
}

void CVX_VornObjectRhinestone::CopyOwnFields(const CVX_VornObject& source, CloneFlags)
{
    const auto& other = static_cast<const CVX_VornObjectRhinestone&>(source);
    settings = other.settings;
    stones = other.stones;
}
