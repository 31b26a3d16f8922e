#include "devices/hpgl/cut_path.h"

#include "geometry/bezier.h"

#include <algorithm>
#include <numbers>

namespace hpgl {
namespace {

constexpr double degrees = 180 / std::numbers::pi;

double GetSignedDirection(Point vector)
{
    return std::atan2(vector.y, vector.x) * degrees;
}

Point OnCircle(Point center, double radius, double direction)
{
    return center + Point{std::cos(direction / degrees), std::sin(direction / degrees)} * radius;
}

struct Turn {
    double start, sweep;
};

Turn GetShorterTurn(Point center, Point from, Point to)
{
    const double start = GetDirection(center, from);
    const double sweep = GetDirection(center, to) - start;
    return {start, sweep > 180 ? sweep - 360 : sweep <= -180 ? sweep + 360 : sweep};
}

// From the turn's start to short of its end. Returns the angle at which the next point would lie.
double AddArc(CutPoints& points, Point center, double radius, Turn turn, double step)
{
    double turned = 0;
    for (; turned < std::abs(turn.sweep); turned += step)
        points.push_back({OnCircle(center, radius, turn.start + std::copysign(turned, turn.sweep))});
    return turned;
}

void AddSwivel(CutPoints& points, Point corner, double radius, Point to)
{
    const Turn turn = GetShorterTurn(corner, points.back().at, to);
    if (AddArc(points, corner, radius, turn, 22) != std::abs(turn.sweep))
        points.push_back({OnCircle(corner, radius, turn.start + turn.sweep)});
    points.push_back({to});
}

size_t FindBestStart(const CutPoints& points, double blade_direction)
{
    constexpr double near_enough = 5;
    size_t best = 0;
    double smallest = 360;
    for (size_t i = 0; i + 1 < points.size() && smallest >= near_enough; ++i) {
        const double difference = std::abs(GetDirection(points[i].at, points[i + 1].at) - blade_direction);
        if (difference < smallest) {
            smallest = difference;
            best = i;
        }
    }
    return best;
}

} // namespace

double GetDirection(Point from, Point to)
{
    const double direction = GetSignedDirection(to - from);
    return direction < 0 ? direction + 360 : direction;
}

bool MustTurn(double from, double to, double offset)
{
    constexpr double most_beside = 2; // steps
    const double turn = std::abs(from - to);
    return offset * (turn < 90 ? std::sin(turn / degrees) : 1) > most_beside;
}

void AddLine(CutPoints& points, Point to)
{
    const Point step = to - points.back().at;
    if (std::abs(step.x) > 1 || std::abs(step.y) > 1)
        points.push_back({to});
}

void AddCurve(CutPoints& points, CVX_BezierSegment curve, double longest_piece, double scale)
{
    constexpr double most_pieces = 100'000; // a curve of fifty meters
    const double length = curve.ComputeLength() / scale;
    const double pieces = length / (length < 300 ? std::min(longest_piece, 30.0) : longest_piece);
    const int count = pieces > 3 ? static_cast<int>(std::min(pieces, most_pieces)) : 3;
    for (int i = 1; i < count; ++i)
        AddLine(points, curve.PointAt(static_cast<double>(i) / count));
    AddLine(points, curve.end);
}

void AlignStart(CutPoints& points, double blade_direction)
{
    const size_t start = FindBestStart(points, blade_direction);
    if (start == 0)
        return;
    // The passes keep their places in the list, whichever points come to lie there.
    const CutPoints old = points;
    const size_t count = old.size();
    int32_t pass = 0;
    for (size_t i = 0; i < count; ++i) {
        points[i].at = old[start + i < count ? start + i : start + i - count + 1].at;
        if (old[i].pass != CutPoint::no_pass)
            points[i].pass = ++pass;
    }
}

void AddOvercut(CutPoints& points, bool closed, const Blade& blade)
{
    if (blade.overcut <= 0)
        return;
    const size_t count = points.size();
    if (blade.end_extensions) {
        const auto beyond = [&](Point inner, Point end) { return end + Normalized(end - inner) * blade.overcut; };
        points.push_back({beyond(points[count - 2].at, points[count - 1].at)});
        points.insert(points.begin(), {beyond(points[1].at, points[0].at)});
        return;
    }
    constexpr double least = 3; // drivers leave shorter ways out, and the blade wouldn't turn into them
    double left = closed ? blade.overcut : 0;
    for (size_t i = 1; i < count && left >= least; ++i) { // once around at most
        const Point from = points[i - 1].at, to = points[i].at;
        const double length = Distance(from, to);
        points.push_back({length <= left ? to : from + (to - from) * (left / length)});
        left -= length;
    }
}

CutPoints CompensateOffset(const CutPoints& points, double offset)
{
    CutPoints way;
    way.reserve(points.size());
    const Point lead = Normalized(points[1].at - points[0].at) * offset;
    way.push_back({points[0].at + lead, points[0].pass});
    way.push_back({points[1].at + lead, points[1].pass});
    double previous_direction = GetSignedDirection(lead);
    for (size_t i = 2; i < points.size(); ++i) {
        const Point corner = points[i - 1].at, edge = points[i].at - corner;
        const double direction = GetSignedDirection(edge);
        const Point ahead = Normalized(edge) * offset;
        if (MustTurn(previous_direction, direction, offset))
            AddSwivel(way, corner, offset, corner + ahead);
        way.push_back({points[i].at + ahead, points[i].pass});
        previous_direction = direction;
    }
    way.shrink_to_fit(); // a job keeps all its paths
    return way;
}

CutPoints MakeLeadIn(Point from, Point to, Point tip, double offset)
{
    CutPoints way;
    AddArc(way, tip, offset, GetShorterTurn(tip, from, to), 20);
    way.push_back({to});
    return way;
}

} // namespace hpgl
