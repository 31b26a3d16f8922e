#include "cutting/jobs/double_lines.h"

#include <algorithm>
#include <cmath>

namespace {

// In internal units
constexpr double tolerance = 0.05; // half a step of a usual machine
constexpr double shortest = 4;     // a millimeter: for a shorter common line the blade isn't lifted

// A segment, or a stretch of a straight one
struct Line {
    PathSegment segment;
    uint32_t contour;
    bool doubled = false;
    double from = 0, to = 1;

    bool IsCurve() const { return segment.IsCurve(); }
    Point At(double t) const
    {
        const Point start = segment.start->Position(), end = segment.end->Position();
        return t == 0 ? start : t == 1 ? end : start + (end - start) * t;
    }
    Point Start() const { return At(from); }
    Point End() const { return At(to); }
    double GetLength() const
    {
        return IsCurve() ? CVX_BezierSegment(segment.Bezier()).ComputeLength() : Distance(Start(), End());
    }
};
using Lines = std::vector<Line>;

bool IsNear(Point a, Point b)
{
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance;
}

bool HasLength(const Line& line)
{
    const auto is_at_start = [&](const CVX_VornPathPoint* point) { return IsNear(line.Start(), point->Position()); };
    return !IsNear(line.Start(), line.End()) ||
           (line.IsCurve() && !(is_at_start(line.segment.control1) && is_at_start(line.segment.control2)));
}

// In either direction
bool IsSameLine(const Line& a, const Line& b)
{
    const auto is_near = [](const CVX_VornPathPoint* one, const CVX_VornPathPoint* other) {
        return IsNear(one->Position(), other->Position());
    };
    const PathSegment &first = a.segment, &second = b.segment;
    if (a.IsCurve() != b.IsCurve())
        return false;
    if (IsNear(a.Start(), b.Start()) && IsNear(a.End(), b.End()) &&
        (!a.IsCurve() || (is_near(first.control1, second.control1) && is_near(first.control2, second.control2))))
        return true;
    return IsNear(a.Start(), b.End()) && IsNear(a.End(), b.Start()) &&
           (!a.IsCurve() || (is_near(first.control1, second.control2) && is_near(first.control2, second.control1)));
}

// The line that is cut for it, in its own direction. Machines may round the two to different steps, and what is left
// must meet the one that is cut.
void TakePlaceOf(const Line& kept, Line& line)
{
    const bool reversed = !IsNear(kept.Start(), line.Start()) || !IsNear(kept.End(), line.End());
    line.segment = kept.segment;
    line.from = reversed ? 1 - kept.to : kept.from;
    line.to = reversed ? 1 - kept.from : kept.to;
    if (reversed) {
        std::swap(line.segment.start, line.segment.end);
        std::swap(line.segment.control1, line.segment.control2);
    }
    line.doubled = true;
}

int64_t CellOf(double at, double size)
{
    return static_cast<int64_t>(std::floor(at / size));
}

constexpr double cell_size = 0.5;

// ---- Straight lines that cover each other in part ----

struct Stretch {
    uint64_t ray; // lines on one ray have this in common
    double from, to, offset;
    uint32_t line;
    bool reversed;
};

void AddStretches(const Line& line, uint32_t index, std::vector<Stretch>& stretches)
{
    constexpr double angle_cell = 1e-3, upright = 1e-6;
    const double length = line.IsCurve() ? 0 : line.GetLength();
    if (length < shortest)
        return;
    Point direction = (line.End() - line.Start()) / length;
    const bool reversed = std::abs(direction.x) > upright ? direction.x < 0 : direction.y < 0;
    if (reversed)
        direction = -direction;
    const double offset = Cross(direction, line.Start());
    const double from = Dot(direction, reversed ? line.End() : line.Start());
    const int64_t angle = CellOf(std::atan2(direction.y, direction.x) + angle_cell / 2, angle_cell);
    for (int64_t cell = CellOf(offset - tolerance, cell_size); cell <= CellOf(offset + tolerance, cell_size); ++cell)
        stretches.push_back({static_cast<uint64_t>(cell) << 16 ^ static_cast<uint16_t>(angle), from, from + length,
                             offset, index, reversed});
}

using Cuts = std::vector<std::pair<uint32_t, double>>; // lines, and where each is to be divided, from 0 to 1

void Cut(const Stretch& stretch, double at, Cuts& cuts)
{
    if (at <= stretch.from + tolerance || at >= stretch.to - tolerance)
        return;
    const double t = (at - stretch.from) / (stretch.to - stretch.from);
    cuts.emplace_back(stretch.line, stretch.reversed ? 1 - t : t);
}

Cuts FindCuts(const Lines& lines, const std::vector<ContourInOrder>& contours)
{
    constexpr size_t most_neighbors = 1000;
    const size_t most_cuts = 8 * lines.size(); // where more lines lie on each other, those that differ are cut whole
    std::vector<Stretch> stretches;
    for (uint32_t index = 0; index < lines.size(); ++index)
        AddStretches(lines[index], index, stretches);
    std::ranges::sort(stretches, {}, [](const Stretch& stretch) { return std::pair(stretch.ray, stretch.from); });

    Cuts cuts;
    for (size_t i = 0; i < stretches.size(); ++i) {
        const Stretch& a = stretches[i];
        for (size_t k = i + 1; k < std::min(stretches.size(), i + most_neighbors); ++k) {
            const Stretch& b = stretches[k];
            if (b.ray != a.ray || b.from > a.to - shortest)
                break;
            if (std::abs(a.offset - b.offset) > tolerance || b.to - b.from < shortest ||
                contours[lines[a.line].contour].way != contours[lines[b.line].contour].way)
                continue;
            Cut(a, b.from, cuts);
            Cut(a, b.to, cuts);
            Cut(b, a.to, cuts);
        }
        if (cuts.size() > most_cuts)
            return {};
    }
    std::ranges::sort(cuts);
    return cuts;
}

// So that what lies on each other becomes lines of its own
Lines DivideWhereLinesMeet(Lines lines, const std::vector<ContourInOrder>& contours)
{
    const Cuts cuts = FindCuts(lines, contours);
    if (cuts.empty())
        return lines;
    Lines divided;
    auto cut = cuts.begin();
    for (uint32_t index = 0; index < lines.size(); ++index) {
        Line rest = lines[index];
        const double length = cut != cuts.end() && cut->first == index ? rest.GetLength() : 0;
        for (; cut != cuts.end() && cut->first == index; ++cut) {
            if ((cut->second - rest.from) * length <= tolerance)
                continue;
            divided.push_back(rest);
            divided.back().to = rest.from = cut->second;
        }
        divided.push_back(rest);
    }
    return divided;
}

// ---- The same lines ----

struct Place { // of a line's middle: near ones share a cell
    uint64_t cell;
    uint32_t line;
};

void AddPlaces(const Line& line, uint32_t index, std::vector<Place>& places)
{
    const Point middle = line.IsCurve() ? line.segment.Bezier().PointAt(0.5) : (line.Start() + line.End()) * 0.5;
    for (int64_t x = CellOf(middle.x - tolerance, cell_size); x <= CellOf(middle.x + tolerance, cell_size); ++x) {
        for (int64_t y = CellOf(middle.y - tolerance, cell_size); y <= CellOf(middle.y + tolerance, cell_size); ++y)
            places.push_back({static_cast<uint64_t>(x) << 32 ^ static_cast<uint32_t>(y), index});
    }
}

void MarkDoubles(Lines& lines, const std::vector<ContourInOrder>& contours)
{
    std::vector<Place> places;
    places.reserve(lines.size() + lines.size() / 2);
    for (uint32_t index = 0; index < lines.size(); ++index) {
        if (HasLength(lines[index]))
            AddPlaces(lines[index], index, places);
    }
    const auto last_first = [](const Place& place) { return std::pair(place.cell, ~place.line); };
    std::ranges::sort(places, {}, last_first);
    std::vector<uint32_t> kept; // of the cell
    for (size_t i = 0; i < places.size(); ++i) {
        if (i == 0 || places[i - 1].cell != places[i].cell)
            kept.clear();
        Line& line = lines[places[i].line];
        const ContourInOrder& contour = contours[line.contour];
        const auto repeats = [&](uint32_t other) {
            return contours[lines[other].contour].way == contour.way && lines[other].contour <= contour.around &&
                   IsSameLine(lines[other], line);
        };
        if (line.doubled)
            continue;
        if (const auto other = std::ranges::find_if(kept, repeats); other != kept.end())
            TakePlaceOf(lines[*other], line);
        else
            kept.push_back(places[i].line);
    }
}

// Of a closed contour: else a piece would end where the contour happens to start.
void BeginWithDouble(Lines& lines)
{
    const auto meets_double = [](const Line& a, const Line& b) { return !a.doubled && b.doubled; };
    if (const auto last = std::ranges::adjacent_find(lines, meets_double); last != lines.end())
        std::ranges::rotate(lines, last + 1);
}

void KeepShortDoubles(Lines& lines)
{
    for (auto from = lines.begin(); from != lines.end();) {
        const auto to =
            std::find_if(from, lines.end(), [&](const Line& line) { return line.doubled != from->doubled; });
        double length = 0;
        for (auto line = from; line != to && length < shortest; ++line)
            length += line->GetLength();
        if (length < shortest)
            std::for_each(from, to, [](Line& line) { line.doubled = false; });
        from = to;
    }
}

// ---- What is left ----

void BeginWithEndOf(const Line& line, double length, CVX_VornSubpath& piece)
{
    const double share = std::min(length / line.GetLength(), 1.0);
    if (line.IsCurve()) {
        const CVX_BezierSegment part = line.segment.Bezier().Split(1 - share).second;
        piece.MoveTo(part.start);
        piece.CurveTo(part.control1, part.control2, part.end);
    } else {
        piece.MoveTo(line.End() + (line.Start() - line.End()) * share);
        piece.LineTo(line.End());
    }
}

void EndWithBeginOf(const Line& line, double length, CVX_VornSubpath& piece)
{
    const double share = std::min(length / line.GetLength(), 1.0);
    if (line.IsCurve()) {
        const CVX_BezierSegment part = line.segment.Bezier().Split(share).first;
        piece.CurveTo(part.control1, part.control2, part.end);
    } else {
        piece.LineTo(line.Start() + (line.End() - line.Start()) * share);
    }
}

// The lines that aren't doubled, those that follow each other in one piece
std::vector<std::unique_ptr<CVX_VornSubpath>> MakeRest(const ContourInOrder& whole, const Lines& lines)
{
    std::vector<std::unique_ptr<CVX_VornSubpath>> rest;
    const Line* before = whole.contour->closed ? &lines.back() : nullptr;
    bool goes_on = false;
    for (const Line& line : lines) {
        if (line.doubled && goes_on && whole.overcut > 0)
            EndWithBeginOf(line, whole.overcut, *rest.back());
        if (line.doubled || (!goes_on && !HasLength(line))) {
            goes_on = false;
            before = line.doubled ? &line : before;
            continue;
        }
        if (!std::exchange(goes_on, true)) {
            CVX_VornSubpath& piece = *rest.emplace_back(std::make_unique<CVX_VornSubpath>());
            piece.color = whole.contour->color;
            piece.nestingRole = whole.contour->nestingRole;
            if (before && before->doubled && whole.overcut > 0)
                BeginWithEndOf(*before, whole.overcut, piece);
            else
                piece.MoveTo(line.Start());
        }
        if (line.IsCurve())
            rest.back()->CurveTo(line.segment.control1->Position(), line.segment.control2->Position(), line.End());
        else
            rest.back()->LineTo(line.End());
    }
    if (goes_on && whole.contour->closed && lines.front().doubled && whole.overcut > 0)
        EndWithBeginOf(lines.front(), whole.overcut, *rest.back());
    return rest;
}

} // namespace

ContourRests RemoveDoubleLines(const std::vector<ContourInOrder>& contours)
{
    Lines lines;
    for (uint32_t index = 0; index < contours.size(); ++index) {
        for (const PathSegment& segment : contours[index].contour->Segments())
            lines.push_back({segment, index});
    }
    lines = DivideWhereLinesMeet(std::move(lines), contours);
    MarkDoubles(lines, contours);

    ContourRests rests;
    for (auto from = lines.begin(), to = from; from != lines.end(); from = to) {
        const uint32_t index = from->contour;
        to = std::find_if(from, lines.end(), [&](const Line& line) { return line.contour != index; });
        if (std::none_of(from, to, [](const Line& line) { return line.doubled; }))
            continue;
        Lines own(from, to);
        const CVX_VornSubpath& contour = *contours[index].contour;
        if (std::ranges::all_of(own, [](const Line& line) { return line.doubled || !HasLength(line); })) {
            rests[index];
            continue;
        }
        if (contour.closed)
            BeginWithDouble(own);
        KeepShortDoubles(own);
        if (contour.closed)
            BeginWithDouble(own);
        if (!contour.pierce && std::ranges::any_of(own, &Line::doubled)) // dots do no harm to each other
            rests[index] = MakeRest(contours[index], own);
    }
    return rests;
}
