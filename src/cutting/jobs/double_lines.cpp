#include "cutting/jobs/double_lines.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double tolerance = 0.05; // internal units: half a step of a usual machine

struct Line {
    PathSegment segment;
    uint32_t contour;
    bool doubled = false;
};

struct Place { // of a line's middle: near ones share a cell
    uint64_t cell;
    uint32_t line;
};

bool IsNear(const CVX_VornPathPoint* a, const CVX_VornPathPoint* b)
{
    return std::abs(a->x - b->x) <= tolerance && std::abs(a->y - b->y) <= tolerance;
}

bool HasLength(const PathSegment& line)
{
    return !IsNear(line.start, line.end) ||
           (line.IsCurve() && !(IsNear(line.start, line.control1) && IsNear(line.start, line.control2)));
}

double GetLength(const PathSegment& line)
{
    return line.IsCurve() ? CVX_BezierSegment(line.Bezier()).ComputeLength()
                          : Distance(line.start->Position(), line.end->Position());
}

// In either direction
bool IsSameLine(const PathSegment& a, const PathSegment& b)
{
    if (a.IsCurve() != b.IsCurve())
        return false;
    const bool forwards = IsNear(a.start, b.start) && IsNear(a.end, b.end) &&
                          (!a.IsCurve() || (IsNear(a.control1, b.control1) && IsNear(a.control2, b.control2)));
    return forwards || (IsNear(a.start, b.end) && IsNear(a.end, b.start) &&
                        (!a.IsCurve() || (IsNear(a.control1, b.control2) && IsNear(a.control2, b.control1))));
}

void AddPlaces(const PathSegment& line, uint32_t index, std::vector<Place>& places)
{
    constexpr double cell_size = 0.5;
    const Point middle =
        line.IsCurve() ? line.Bezier().PointAt(0.5) : (line.start->Position() + line.end->Position()) * 0.5;
    const auto cell = [](double at) { return static_cast<int64_t>(std::floor(at / cell_size)); };
    for (int64_t x = cell(middle.x - tolerance); x <= cell(middle.x + tolerance); ++x) {
        for (int64_t y = cell(middle.y - tolerance); y <= cell(middle.y + tolerance); ++y)
            places.push_back({static_cast<uint64_t>(x) << 32 ^ static_cast<uint32_t>(y), index});
    }
}

void MarkDoubles(std::vector<Line>& lines, const std::vector<ContourInOrder>& contours)
{
    std::vector<Place> places;
    places.reserve(lines.size() + lines.size() / 2);
    for (uint32_t index = 0; index < lines.size(); ++index) {
        if (HasLength(lines[index].segment))
            AddPlaces(lines[index].segment, index, places);
    }
    std::ranges::sort(places, {}, [](const Place& place) { return std::pair(place.cell, ~place.line); }); // last first
    std::vector<uint32_t> kept;                                                                           // of the cell
    for (size_t i = 0; i < places.size(); ++i) {
        if (i == 0 || places[i - 1].cell != places[i].cell)
            kept.clear();
        Line& line = lines[places[i].line];
        line.doubled = line.doubled || std::ranges::any_of(kept, [&](uint32_t other) {
                           return contours[lines[other].contour].way == contours[line.contour].way &&
                                  IsSameLine(lines[other].segment, line.segment);
                       });
        if (!line.doubled)
            kept.push_back(places[i].line);
    }
}

// For a shorter one the blade isn't lifted.
void KeepShortDoubles(std::vector<Line>& lines)
{
    constexpr double shortest = 4; // internal units: a millimeter
    for (auto from = lines.begin(); from != lines.end();) {
        const auto to =
            std::find_if(from, lines.end(), [&](const Line& line) { return line.doubled != from->doubled; });
        double length = 0;
        for (auto line = from; line != to && length < shortest; ++line)
            length += GetLength(line->segment);
        if (length < shortest)
            std::for_each(from, to, [](Line& line) { line.doubled = false; });
        from = to;
    }
}

void BeginWithEndOf(const PathSegment& line, double length, CVX_VornSubpath& piece)
{
    const double share = std::min(length / GetLength(line), 1.0);
    const Point start = line.start->Position(), end = line.end->Position();
    if (line.IsCurve()) {
        const CVX_BezierSegment part = line.Bezier().Split(1 - share).second;
        piece.MoveTo(part.start);
        piece.CurveTo(part.control1, part.control2, end);
    } else {
        piece.MoveTo(end + (start - end) * share);
        piece.LineTo(end);
    }
}

void EndWithBeginOf(const PathSegment& line, double length, CVX_VornSubpath& piece)
{
    const double share = std::min(length / GetLength(line), 1.0);
    const Point start = line.start->Position(), end = line.end->Position();
    if (line.IsCurve()) {
        const CVX_BezierSegment part = line.Bezier().Split(share).first;
        piece.CurveTo(part.control1, part.control2, part.end);
    } else {
        piece.LineTo(start + (end - start) * share);
    }
}

// The lines that aren't doubled, those that follow each other in one piece
std::vector<std::unique_ptr<CVX_VornSubpath>> MakeRest(const ContourInOrder& whole, const std::vector<Line>& lines)
{
    std::vector<std::unique_ptr<CVX_VornSubpath>> rest;
    const Line* before = whole.contour->closed ? &lines.back() : nullptr;
    bool goes_on = false;
    for (const Line& line : lines) {
        const PathSegment& segment = line.segment;
        if (line.doubled && goes_on && whole.overcut > 0)
            EndWithBeginOf(segment, whole.overcut, *rest.back());
        if (line.doubled || (!goes_on && !HasLength(segment))) {
            goes_on = false;
            before = line.doubled ? &line : before;
            continue;
        }
        if (!std::exchange(goes_on, true)) {
            CVX_VornSubpath& piece = *rest.emplace_back(std::make_unique<CVX_VornSubpath>());
            piece.color = whole.contour->color;
            piece.nestingRole = whole.contour->nestingRole;
            if (before && before->doubled && whole.overcut > 0)
                BeginWithEndOf(before->segment, whole.overcut, piece);
            else
                piece.MoveTo(segment.start->Position());
        }
        if (segment.IsCurve())
            rest.back()->CurveTo(segment.control1->Position(), segment.control2->Position(), segment.end->Position());
        else
            rest.back()->LineTo(segment.end->Position());
    }
    if (goes_on && whole.contour->closed && lines.front().doubled && whole.overcut > 0)
        EndWithBeginOf(lines.front().segment, whole.overcut, *rest.back());
    return rest;
}

} // namespace

ContourRests RemoveDoubleLines(const std::vector<ContourInOrder>& contours)
{
    std::vector<Line> lines;
    std::vector<size_t> first_lines;
    for (const ContourInOrder& entry : contours) {
        first_lines.push_back(lines.size());
        for (const PathSegment& segment : entry.contour->Segments())
            lines.push_back({segment, static_cast<uint32_t>(first_lines.size() - 1)});
    }
    first_lines.push_back(lines.size());
    MarkDoubles(lines, contours);

    ContourRests rests;
    for (size_t index = 0; index < contours.size(); ++index) {
        std::vector<Line> own(lines.begin() + first_lines[index], lines.begin() + first_lines[index + 1]);
        if (std::ranges::none_of(own, &Line::doubled))
            continue;
        const CVX_VornSubpath& contour = *contours[index].contour;
        if (std::ranges::all_of(own, [](const Line& line) { return line.doubled || !HasLength(line.segment); })) {
            rests[index];
            continue;
        }
        // A closed contour begins where a common line does, or a piece would end where the contour happens to start.
        const auto meets_double = [](const Line& a, const Line& b) { return !a.doubled && b.doubled; };
        if (const auto last = std::ranges::adjacent_find(own, meets_double); contour.closed && last != own.end())
            std::ranges::rotate(own, last + 1);
        KeepShortDoubles(own);
        if (!contour.pierce && std::ranges::any_of(own, &Line::doubled)) // dots do no harm to each other
            rests[index] = MakeRest(contours[index], own);
    }
    return rests;
}
