#include "document/objects/weed_box.h"

#include "document/objects/object_tree.h"
#include "imaging/graphics_context.h"

#include <algorithm>

namespace {

constexpr double K = InternalUnitsFactor;

// Where a contour crosses a level or upright line, as places along it. A contour that only touches the line doesn't
// cross it.
class LineCrossings {
public:
    LineCrossings(bool horizontal, double level) : horizontal_(horizontal), level_(level) {}

    void Collect(const PathSegment& segment, std::vector<double>& out) const
    {
        if (!segment.IsCurve()) {
            const Point a = segment.start->Position();
            const Point b = segment.end->Position();
            if (IsBehind(a) != IsBehind(b))
                out.push_back(Along(a) + (level_ - Across(a)) / (Across(b) - Across(a)) * (Along(b) - Along(a)));
            return;
        }
        // Between its turning points a curve crosses the line once at most.
        const CVX_BezierSegment curve = segment.Bezier();
        const double p0 = Across(curve.start), p1 = Across(curve.control1), p2 = Across(curve.control2);
        std::vector<double> turns = {0, 1};
        for (const double t :
             SolveQuadraticInUnitInterval(Across(curve.end) - 3 * p2 + 3 * p1 - p0, 2 * (p2 - 2 * p1 + p0), p1 - p0))
            turns.push_back(t);
        std::ranges::sort(turns);
        for (size_t i = 1; i < turns.size(); ++i)
            CollectBetween(curve, turns[i - 1], turns[i], out);
    }

private:
    double Along(Point point) const { return horizontal_ ? point.x : point.y; }
    double Across(Point point) const { return horizontal_ ? point.y : point.x; }
    bool IsBehind(Point point) const { return Across(point) > level_; }

    void CollectBetween(const CVX_BezierSegment& curve, double from, double to, std::vector<double>& out) const
    {
        const auto point_at = [&](double t) { return t <= 0 ? curve.start : t >= 1 ? curve.end : curve.PointAt(t); };
        const bool starts_behind = IsBehind(point_at(from));
        if (starts_behind == IsBehind(point_at(to)))
            return;
        for (int i = 0; i < 30; ++i) {
            const double middle = (from + to) / 2;
            (IsBehind(point_at(middle)) == starts_behind ? from : to) = middle;
        }
        out.push_back(Along(point_at(to)));
    }

    bool horizontal_;
    double level_;
};

// Two equal places bound nothing.
void RemovePairs(std::vector<double>& sorted)
{
    std::vector<double> kept;
    for (const double place : sorted) {
        if (!kept.empty() && place - kept.back() < 1e-3)
            kept.pop_back();
        else
            kept.push_back(place);
    }
    sorted = std::move(kept);
}

struct Range {
    double from, to;
};

// Ranges in order; those that overlap become one.
std::vector<Range> Join(std::vector<Range> ranges)
{
    std::ranges::sort(ranges, {}, &Range::from);
    std::vector<Range> joined;
    for (const Range& range : ranges) {
        if (joined.empty() || range.from > joined.back().to)
            joined.push_back(range);
        else
            joined.back().to = std::max(joined.back().to, range.to);
    }
    return joined;
}

} // namespace

// The box

bool CVX_VornObjectWeedBox::Build(const ObjectLinks& objects, double margin_x, double margin_y)
{
    Bounds box;
    if (!GetObjectsBounds(objects, box))
        return false;
    objects_ = objects;
    Path().Clear();
    Path().AddRectangle(
        {(box.left - margin_x) * K, (box.top - margin_y) * K, (box.right + margin_x) * K, (box.bottom + margin_y) * K});
    UpdateBoundsFromPath();
    return true;
}

bool CVX_VornObjectWeedBox::SetMargins(double margin_x, double margin_y)
{
    if (!Build(ObjectLinks(objects_), margin_x, margin_y))
        return false;
    for (const Lines* lines : {&horizontal_, &vertical_}) {
        for (const auto& line : *lines)
            ComputeLineSegments(*line);
    }
    return true;
}

// Lines

bool CVX_VornObjectWeedBox::AddHorizontalLine(double x, double y, WeedLineKind kind)
{
    const Bounds& box = GetBounds();
    if (!(y * K >= box.top && y * K <= box.bottom))
        return false;
    horizontal_.push_back(std::make_unique<CVX_WeedLine>(CVX_WeedLine{x, y, true, kind, {}}));
    ComputeLineSegments(*horizontal_.back());
    return true;
}

bool CVX_VornObjectWeedBox::AddVerticalLine(double x, double y, WeedLineKind kind)
{
    const Bounds& box = GetBounds();
    if (!(x * K >= box.left && x * K <= box.right))
        return false;
    vertical_.push_back(std::make_unique<CVX_WeedLine>(CVX_WeedLine{x, y, false, kind, {}}));
    ComputeLineSegments(*vertical_.back());
    return true;
}

void CVX_VornObjectWeedBox::ClearLines()
{
    horizontal_.clear();
    vertical_.clear();
}

void CVX_VornObjectWeedBox::RemoveLine(const CVX_WeedLine* line)
{
    for (Lines* lines : {&horizontal_, &vertical_})
        std::erase_if(*lines, [&](const auto& held) { return held.get() == line; });
}

const CVX_WeedLine* CVX_VornObjectWeedBox::FindLine(double x, double y) const
{
    constexpr double close = 3 / K;
    for (const auto& line : horizontal_) {
        if (std::abs(line->y - y) < close)
            return line.get();
    }
    for (const auto& line : vertical_) {
        if (std::abs(line->x - x) < close)
            return line.get();
    }
    return nullptr;
}

void CVX_VornObjectWeedBox::ComputeLineSegments(CVX_WeedLine& line) const
{
    const Bounds& box = GetBounds();
    const double first = line.horizontal ? box.left : box.top;
    const double last = line.horizontal ? box.right : box.bottom;
    const LineCrossings crossings(line.horizontal, (line.horizontal ? line.y : line.x) * K);

    std::vector<double> places;
    std::vector<Range> covered; // from the first to the last crossing of each object
    ObjectLinks leaves;
    for (CVX_VornObject* object : objects_)
        object->CollectLeaves(leaves, 0);
    for (const CVX_VornObject* leaf : leaves) {
        std::vector<double> of_leaf;
        for (const auto& subpath : leaf->GetEffectivePath().Subpaths()) {
            for (const PathSegment& segment : subpath->Segments())
                crossings.Collect(segment, of_leaf);
        }
        if (of_leaf.empty())
            continue;
        const auto [from, to] = std::ranges::minmax(of_leaf);
        covered.push_back({from, to});
        places.insert(places.end(), of_leaf.begin(), of_leaf.end());
    }

    if (line.kind == WeedLineKind::AroundObjects) {
        places.clear();
        for (const Range& range : Join(covered))
            places.insert(places.end(), {range.from, range.to});
    }
    if (line.kind != WeedLineKind::InsideObjects)
        places.insert(places.end(), {first, last});
    for (double& place : places)
        place = std::clamp(place, first, last); // objects may reach out of the box
    std::ranges::sort(places);
    RemovePairs(places);
    if (line.kind == WeedLineKind::ClickedPart && !places.empty()) {
        const double clicked = std::clamp((line.horizontal ? line.x : line.y) * K, places.front(), places.back());
        const auto behind = std::min(std::ranges::upper_bound(places, clicked), places.end() - 1);
        places = {*std::prev(behind), *behind};
    }
    if (places.size() % 2 == 1)
        places.pop_back();
    line.ends = std::move(places);
}

// The result

void CVX_VornObjectWeedBox::AddParts(const Lines& lines, CVX_VornPathList& out) const
{
    for (const auto& line : lines) {
        for (size_t i = 0; i + 1 < line->ends.size(); i += 2) {
            const double from = line->ends[i];
            const double to = line->ends[i + 1];
            out.MoveTo(line->horizontal ? Point{from, line->y * K} : Point{line->x * K, from});
            out.LineTo(line->horizontal ? Point{to, line->y * K} : Point{line->x * K, to});
            out.EndSubpath();
        }
    }
}

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectWeedBox::BuildShape() const
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->name = name;
    shape->SetFillType(FillType::None);
    shape->SetStrokeType(StrokeType::Color);
    shape->SetStrokeColor(CVX_VornColor::FromColorRef(0x888888));
    if (outline)
        shape->Path().AppendCopy(&Path());
    AddParts(vertical_, shape->Path());
    AddParts(horizontal_, shape->Path());
    if (shape->Path().Subpaths().empty())
        return nullptr;
    shape->UpdateBoundsFromPath();
    return shape;
}

void CVX_VornObjectWeedBox::DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                                        const CVX_VornColor* stroke)
{
    CVX_VornObjectShape::DrawContent(context, flags, fill, stroke);
    CVX_VornPathList parts;
    AddParts(vertical_, parts);
    AddParts(horizontal_, parts);
    cairo_t* cairo = context.Cairo();
    cairo_save(cairo);
    for (const auto& part : parts.Subpaths()) {
        cairo_move_to(cairo, part->FirstPoint()->x, part->FirstPoint()->y);
        cairo_line_to(cairo, part->LastPoint()->x, part->LastPoint()->y);
    }
    cairo_set_source_rgb(cairo, 1, 0, 0);
    cairo_set_line_width(cairo, 1);
    cairo_stroke(cairo);
    cairo_restore(cairo);
}
