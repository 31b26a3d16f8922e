#include "operations/generators/puzzle.h"

#include "foundation/random.h"
#include "geometry/units.h"

namespace {

constexpr double K = InternalUnitsFactor;

using Curves = std::vector<CVX_BezierSegment>;

double Scatter(double reach) // a whole number within the reach to either side
{
    const int whole = static_cast<int>(std::clamp(reach, 0.0, 16383.0));
    return thread_random.Below(2 * whole + 1) - whole;
}

// The lines end on the border itself, or the pieces would hang together there.
std::vector<double> Divide(double length, int pieces, double jitter)
{
    std::vector<double> places = {0};
    for (int i = 1; i < pieces; ++i)
        places.push_back(std::trunc(length * i / pieces + Scatter(jitter * 0.1 * length / pieces)));
    places.push_back(length);
    return places;
}

// One side of a piece on an upright line: a wave, and in its middle a knob that points the other way
void AddSide(double x, double top, double bottom, double piece_width, Curves& out)
{
    const double handle = 0.2 * (bottom - top);
    const Point middle = {x + Scatter(0.15 * piece_width), (top + bottom) / 2};
    CVX_BezierSegment before =
        CVX_BezierSegment{{x, top}, {x, top + handle}, middle - Point{0, handle}, middle}.Split(0.5).first;
    CVX_BezierSegment after =
        CVX_BezierSegment{middle, middle + Point{0, handle}, {x, bottom - handle}, {x, bottom}}.Split(0.5).second;

    const Point neck1 = before.end, neck2 = after.start;
    const Point tip = middle + Point{(middle.x < x ? 0.3 : -0.3) * piece_width, 0};
    const auto towards_tip = [&](Point neck) { return neck + (tip - neck) * (0.4 + Scatter(10) / 100); };
    const auto head = [&] { return (1 + Scatter(15) / 100) * Distance(neck1, neck2); };
    const Point leaving = towards_tip(neck2);
    const double tilt = Scatter(5);
    const CVX_BezierSegment rising = {neck1, leaving, tip + Point{tilt, -head()}, tip};
    const CVX_BezierSegment falling = {tip, tip + Point{-tilt, head()}, towards_tip(neck1), neck2};

    before.control2 = neck1 + Normalized(neck1 - rising.control1) * Distance(neck1, before.control2);
    after.control1 = neck2 + Normalized(neck2 - falling.control2) * Distance(neck2, after.control1);
    out.insert(out.end(), {before, rising, falling, after});
}

// Rows are made as columns, with x and y exchanged.
void AddLines(const std::vector<double>& lines, const std::vector<double>& crossings, bool are_rows,
              CVX_VornPathList& path)
{
    const auto placed = [=](Point point) { return are_rows ? Point{point.y, point.x} : point; };
    const double piece_width = lines.back() / double(lines.size() - 1);
    for (size_t line = 1; line + 1 < lines.size(); ++line) {
        Curves curves;
        for (size_t i = 1; i < crossings.size(); ++i)
            AddSide(lines[line], crossings[i - 1], crossings[i], piece_width, curves);
        path.MoveTo(placed(curves.front().start));
        for (const CVX_BezierSegment& curve : curves)
            path.CurveTo(placed(curve.control1), placed(curve.control2), placed(curve.end));
        path.EndSubpath();
    }
}

} // namespace

ShapePtr GeneratePuzzle(const CVX_PuzzleSettings& settings)
{
    constexpr int64_t MostPieces = 250'000;
    if (!(settings.width > 0 && settings.height > 0) || settings.rows < 1 || settings.columns < 1 ||
        int64_t(settings.rows) * settings.columns > MostPieces)
        return nullptr;
    const Bounds border = {0, 0, K * settings.width, K * settings.height};
    const std::vector<double> xs = Divide(border.right, settings.columns, settings.column_jitter);
    const std::vector<double> ys = Divide(border.bottom, settings.rows, settings.row_jitter);

    auto puzzle = std::make_unique<CVX_VornObjectShape>();
    if (settings.corner_radius != 0)
        puzzle->Path().AddRoundedRectangle(border, K * settings.corner_radius);
    else
        puzzle->Path().AddRectangle(border);
    AddLines(xs, ys, false, puzzle->Path());
    AddLines(ys, xs, true, puzzle->Path());
    puzzle->RefreshGeometry(0);
    puzzle->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    puzzle->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    puzzle->SetFillType(FillType::None);
    return puzzle;
}
