#include "operations/dividing_line.h"

#include <algorithm>

static constexpr double OnTheLine = 1e-3; // what rounding and the six digits of files may leave of a distance

void ContourPiece::AppendTo(CVX_VornPathList& path, Ending ending) const
{
    if (stretches.empty())
        return;
    auto contour = std::make_unique<CVX_VornSubpath>();
    contour->AppendPoint(
        CVX_VornPathPoint(stretches.front().curve.start, PointKind::Node, stretches.front().start_mode));
    for (const Stretch& stretch : stretches) {
        if (!stretch.is_line) {
            contour->AppendPoint(CVX_VornPathPoint(stretch.curve.control1, PointKind::Control));
            contour->AppendPoint(CVX_VornPathPoint(stretch.curve.control2, PointKind::Control));
        }
        contour->AppendPoint(CVX_VornPathPoint(stretch.curve.end, PointKind::Node, stretch.end_mode));
    }
    contour->RecomputeBounds();
    const Bounds& size = contour->outlineBounds;
    if (ending == Ending::Close)
        contour->Close();
    else if (ending == Ending::DetectClosed && std::max(size.Width(), size.Height()) > 1) // ends of a crumb always meet
        contour->DetectClosed();
    path.AddSubpath(std::move(contour));
    if (path.owner)
        path.owner->OnPathChanged();
}

int DividingLine::SideOf(Point point) const
{
    const double distance = DistanceOf(point);
    return distance > OnTheLine ? 1 : distance < -OnTheLine ? -1 : 0;
}

int DividingLine::SideOf(const CVX_VornSubpath& contour) const
{
    for (const Stretch& stretch : SplitAtCrossings(contour)) {
        if (stretch.side != 0)
            return stretch.side;
    }
    return contour.FirstPoint() ? SideOf(contour.FirstPoint()->Position()) : 0;
}

void DividingLine::SplitLine(Stretch line, std::vector<Stretch>& out) const
{
    const Point a = line.curve.start, b = line.curve.end;
    if (SideOf(a) * SideOf(b) < 0) {
        const Point crossing = Project(a + (b - a) * (DistanceOf(a) / (DistanceOf(a) - DistanceOf(b))));
        out.push_back({{a, a, crossing, crossing}, true, SideOf(a), line.start_mode, NodeMode::Cusp});
        line.curve.start = crossing;
        line.start_mode = NodeMode::Cusp;
    }
    line.side = SideOf(b) != 0 ? SideOf(b) : SideOf(a);
    out.push_back(line);
}

// Between the places where it turns towards or away from the line, a curve crosses it once at most.
void DividingLine::SplitCurve(Stretch rest, std::vector<Stretch>& out) const
{
    const CVX_BezierSegment whole = rest.curve;
    const auto point_at = [&](double t) { return whole.Split(t).first.end; };
    const double a = Dot(whole.control1 - whole.start, normal_), b = Dot(whole.control2 - whole.control1, normal_),
                 c = Dot(whole.end - whole.control2, normal_);
    const Roots turns = SolveQuadraticInUnitInterval(a - 2 * b + c, 2 * (b - a), a);
    std::vector<double> places(turns.begin(), turns.end());
    places.insert(places.end(), {0.0, 0.5, 1.0});
    std::ranges::sort(places);

    double last_place = 0, done = 0;
    for (const double place : places) {
        const int side = SideOf(point_at(place));
        if (side == 0)
            continue;
        if (side == -rest.side) {
            double low = last_place, high = place;
            for (int step = 0; step < 50; ++step)
                (DistanceOf(point_at((low + high) / 2)) * side > 0 ? high : low) = (low + high) / 2;
            auto [head, tail] = rest.curve.Split((high - done) / (1 - done));
            head.end = tail.start = Project(head.end);
            out.push_back({head, false, rest.side, rest.start_mode, NodeMode::Cusp});
            rest.curve = tail;
            rest.start_mode = NodeMode::Cusp;
            done = high;
        }
        rest.side = side;
        last_place = place;
    }
    out.push_back(rest);
}

std::vector<Stretch> DividingLine::SplitAtCrossings(const CVX_VornSubpath& contour) const
{
    std::vector<Stretch> stretches;
    for (const PathSegment& segment : contour.Segments()) {
        const Point start = segment.start->Position(), end = segment.end->Position();
        if (segment.IsCurve())
            SplitCurve({segment.Bezier(), false, 0, segment.start->nodeMode, segment.end->nodeMode}, stretches);
        else
            SplitLine({{start, start, end, end}, true, 0, segment.start->nodeMode, segment.end->nodeMode}, stretches);
    }
    if (contour.closed && !stretches.empty() &&
        !AreNear(stretches.back().curve.end, stretches[0].curve.start, OnTheLine)) {
        const Point start = stretches.back().curve.end, end = stretches[0].curve.start;
        SplitLine({{start, start, end, end}, true}, stretches);
    }
    return stretches;
}

std::vector<ContourPiece> DividingLine::Divide(const CVX_VornSubpath& contour, int side_of_line,
                                               const std::function<bool(Point)>& reaches) const
{
    std::vector<Stretch> stretches = SplitAtCrossings(contour);
    const auto leaves_line = std::ranges::find_if(stretches, &Stretch::side);
    if (leaves_line == stretches.end())
        return {};
    if (contour.closed)
        std::ranges::rotate(stretches, leaves_line);

    // What runs along the line takes the side of its neighbors.
    for (auto run = stretches.begin();
         (run = std::ranges::find(run, stretches.end(), 0, &Stretch::side)) != stretches.end();) {
        const auto end = std::ranges::find_if(run, stretches.end(), &Stretch::side);
        const int before = run != stretches.begin() ? run[-1].side : end->side;
        const int after = end != stretches.end() ? end->side : contour.closed ? stretches.front().side : before;
        for (; run != end; ++run)
            run->side = before == after ? before : side_of_line;
    }

    const auto is_cut = [&](const Stretch& before, const Stretch& after) {
        return before.side != after.side && (!reaches || reaches(after.curve.start));
    };
    std::vector<ContourPiece> pieces;
    for (const Stretch& stretch : stretches) {
        if (pieces.empty() || is_cut(pieces.back().stretches.back(), stretch))
            pieces.push_back({{}, stretch.side});
        pieces.back().stretches.push_back(stretch);
    }
    if (contour.closed && is_cut(stretches.back(), stretches.front()))
        return pieces;
    if (pieces.size() == 1)
        return {};
    if (contour.closed) {
        std::ranges::copy(pieces.front().stretches, std::back_inserter(pieces.back().stretches));
        pieces.erase(pieces.begin());
    }
    return pieces;
}
