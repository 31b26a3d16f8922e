#include "devices/hpgl/edge_search.h"

#include "geometry/plane.h"

#include <algorithm>

namespace hpgl {
namespace {

// How far from a bar its probes begin and end, in steps. The other edge is probed from the other side.
constexpr int32_t first_reach = 400, next_reach = 300, other_start = 300, other_end = 200;

struct Line {
    Point from, to;
};

Steps Swapped(Steps point)
{
    return {point.y, point.x};
}

bool AreOfOneBar(Steps edge, Steps other_edge)
{
    return std::abs(edge.y - other_edge.y) < 100 && std::abs(edge.x - other_edge.x) < 200;
}

// By least squares, through points that follow each other along one axis
Line FitSide(const std::vector<Point>& centers, bool along_x)
{
    std::vector<double> along, across;
    for (const Point& center : centers) {
        along.push_back(along_x ? center.x : center.y);
        across.push_back(along_x ? center.y : center.x);
    }
    across = FitLinearRegression(along, across);
    const auto point = [&](auto place) {
        const double offset = across[place - along.begin()];
        return along_x ? Point{*place, offset} : Point{offset, *place};
    };
    return {point(std::ranges::min_element(along)), point(std::ranges::max_element(along))};
}

std::optional<Point> Intersect(const Line& a, const Line& b)
{
    const Point along_a = a.to - a.from, along_b = b.to - b.from;
    const double area = Cross(along_a, along_b);
    if (std::abs(area) <= 1e-6 * Length(along_a) * Length(along_b))
        return std::nullopt;
    return a.from + along_a * (Cross(b.from - a.from, along_b) / area);
}

} // namespace

EdgeSearch::EdgeSearch(Probe probe, double bar_length, double bar_thickness)
    : probe_(std::move(probe)), bar_length_(bar_length), bar_thickness_(bar_thickness)
{
}

std::optional<EdgeSearch::Corners> EdgeSearch::SearchMarks(Steps corner_c)
{
    constexpr size_t points_of_a_mark = 6;
    Points ad, bc, ab, cd;
    if (!SearchMark({}, {1, 1}, ad, ab))
        return std::nullopt;
    const bool missed_points = ad.size() + ab.size() < points_of_a_mark;
    if (!SearchMark({corner_c.x, 0}, {-1, 1}, bc, ab) || !SearchMark(corner_c, {-1, -1}, bc, cd) ||
        !SearchMark({0, corner_c.y}, {1, -1}, ad, cd) || (missed_points && !SearchMark({}, {1, 1}, ad, ab)))
        return std::nullopt;

    const Line side_ad = FitSide(ad, false), side_bc = FitSide(bc, false);
    const Line side_ab = FitSide(ab, true), side_cd = FitSide(cd, true);
    const auto a = Intersect(side_ad, side_ab), b = Intersect(side_bc, side_ab);
    const auto c = Intersect(side_bc, side_cd), d = Intersect(side_ad, side_cd);
    if (!a || !b || !c || !d)
        return std::nullopt;
    return Corners{*a, *b, *c, *d};
}

bool EdgeSearch::SearchMark(Steps corner, Steps inwards, Points& side_along_y, Points& side_along_x)
{
    const Steps ends = Truncate(ToPoint(corner) + ToPoint(inwards) * bar_length_);
    return ScanBar({false, corner.y, ends.y, corner.x}, side_along_y) &&
           ScanBar({true, corner.x, ends.x, corner.y}, side_along_x);
}

bool EdgeSearch::ScanBar(const Bar& bar, Points& centers)
{
    const std::optional<Steps> found = FindBar(bar, centers);
    return found && FollowBar(bar, *found, centers);
}

std::optional<Steps> EdgeSearch::FindBar(const Bar& bar, Points& centers)
{
    const double step = 0.2 * (bar.end - bar.start);
    int32_t at = bar.start;
    for (int attempt = 0; attempt < 4; ++attempt) {
        at = Truncate(at + step);
        const auto edge = ProbeAcross(bar, bar.across + first_reach, bar.across - first_reach, at);
        const auto other_edge = ProbeAcross(bar, bar.across - other_start, bar.across + other_end, at);
        if (!edge || !other_edge)
            continue;
        if (AreOfOneBar(*edge, *other_edge)) {
            AddCenter(bar, *edge, *other_edge, centers);
            return edge;
        }
        if (bar.along_x)
            break;
    }
    return std::nullopt;
}

bool EdgeSearch::FollowBar(const Bar& bar, Steps found, Points& centers)
{
    const double step = 0.3 * (bar.end - bar.start);
    int32_t at = found.y;
    bool any = false;
    for (int pass = 0; pass < 2; ++pass) {
        at = Truncate(at + step);
        auto edge = ProbeAcross(bar, found.x + next_reach, found.x - next_reach, at);
        const bool beyond_the_end = !edge;
        if (beyond_the_end) {
            at = Truncate(at - 0.5 * step);
            edge = ProbeAcross(bar, found.x + next_reach, found.x - next_reach, at);
        }
        if (!edge)
            continue;
        const auto other_edge = ProbeAcross(bar, found.x - other_start, found.x + other_end, at);
        if (!other_edge && !beyond_the_end)
            break;
        if (other_edge && AreOfOneBar(*edge, *other_edge) && AddCenter(bar, *edge, *other_edge, centers))
            any = true;
    }
    return any;
}

std::optional<Steps> EdgeSearch::ProbeAcross(const Bar& bar, int32_t from, int32_t to, int32_t at)
{
    if (!bar.along_x)
        return probe_({from, at}, {to, at});
    const std::optional<Steps> edge = probe_({at, from}, {at, to});
    return edge ? std::optional(Swapped(*edge)) : std::nullopt;
}

bool EdgeSearch::AddCenter(const Bar& bar, Steps edge, Steps other_edge, Points& centers) const
{
    if (Length(ToPoint(edge - other_edge)) >= 1.5 * bar_thickness_)
        return false;
    const Steps sum = edge + other_edge;
    centers.push_back(ToPoint(bar.along_x ? Swapped(sum) : sum) / 2);
    return true;
}

} // namespace hpgl
