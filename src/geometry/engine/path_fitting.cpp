// Curves through the points of a polyline, each as long as a single one still fits.
#include "geometry/engine/path.h"

namespace engine {

namespace {

struct Cubic {
    Point start, control1, control2, end;

    Point At(double t) const
    {
        const double s = 1 - t;
        return s * s * s * start + 3 * t * s * s * control1 + 3 * t * t * s * control2 + t * t * t * end;
    }
};

// The points of a growing window, and where on the curve each should lie
struct CubicFitTables {
    std::vector<Point> points;
    std::vector<double> t;
    std::vector<double> length; // from the point before
    double total = 0;           // of the lengths in the window
    size_t count = 0;           // points of the last fit
    size_t prepared = 0;        // points that were loaded
};

// Least squares for the first n points, with both ends fixed. Without a solution the controls lie on the ends.
bool SolveCubicControlPoints(const CubicFitTables& tables, size_t n, Cubic& cubic)
{
    cubic = {tables.points[0], tables.points[0], tables.points[n - 1], tables.points[n - 1]};
    double a = 0, b = 0, c = 0;
    Point right1, right2;
    for (size_t i = 1; i + 1 < n; ++i) {
        const double t = tables.t[i], s = 1 - t;
        const double weight1 = 3 * t * s * s, weight2 = 3 * t * t * s;
        const Point rest = tables.points[i] - s * s * s * cubic.start - t * t * t * cubic.end;
        a += weight1 * weight1;
        b += weight1 * weight2;
        c += weight2 * weight2;
        right1 += weight1 * rest;
        right2 += weight2 * rest;
    }
    const double determinant = a * c - b * b;
    if (std::abs(determinant) < 1e-6)
        return false;
    cubic.control1 = (c * right1 - b * right2) / determinant;
    cubic.control2 = (a * right2 - b * right1) / determinant;
    return true;
}

// How far the curve is from the points, squared. Few points are weighed with the pieces between them.
double FitError(const CubicFitTables& tables, size_t n, const Cubic& cubic, bool weighLengths)
{
    const auto squaredDistance = [](Point a, Point b) { return Dot(a - b, a - b); };
    double sum = 0, before = 0;
    for (size_t i = 1; i + 1 < n; ++i) {
        const double here = squaredDistance(cubic.At(tables.t[i]), tables.points[i]);
        if (n > 20) {
            sum += here;
            continue;
        }
        const double between = squaredDistance(cubic.At((tables.t[i] + tables.t[i - 1]) / 2),
                                               (tables.points[i] + tables.points[i - 1]) / 2);
        sum += 0.3333 * (here + before + between) * (weighLengths ? tables.length[i] : 1);
        before = here;
    }
    return n > 20 ? sum : sum / tables.total;
}

// One Newton step towards the place on the curve that is nearest to the point
double RefineCurveParameter(Point point, const Cubic& cubic, double t)
{
    const double s = 1 - t;
    const Point off = point - cubic.At(t);
    const Point first = s * s * (cubic.control1 - cubic.start) + 2 * t * s * (cubic.control2 - cubic.control1) +
                        t * t * (cubic.end - cubic.control2);
    const Point second =
        s * (cubic.control2 - 2 * cubic.control1 + cubic.start) + t * (cubic.end - 2 * cubic.control2 + cubic.control1);
    const double divisor = 18 * Dot(first, first) - 12 * Dot(off, second);
    return std::abs(divisor) > 1e-7 ? t + 6 * Dot(off, first) / divisor : t;
}

// Fits, moves the places on the curve once, and keeps the better of both fits. False when it is off by the threshold.
bool FitWindow(CubicFitTables& tables, size_t n, double threshold, bool weighLengths, Cubic& cubic)
{
    if (!SolveCubicControlPoints(tables, n, cubic))
        return false;
    const double error = FitError(tables, n, cubic, weighLengths);
    if (!(error < threshold * threshold)) // nor when it is no number
        return false;
    for (size_t i = 1; i + 1 < n; ++i)
        tables.t[i] = std::max(RefineCurveParameter(tables.points[i], cubic, tables.t[i]), tables.t[i - 1]);
    Cubic refined;
    if (SolveCubicControlPoints(tables, n, refined) && FitError(tables, n, refined, weighLengths) < error + 1e-5)
        cubic = refined;
    return true;
}

// A window of three points takes its tangents from the point in the middle.
Cubic ThroughMiddle(Point start, Point middle, Point end)
{
    return {start, start + (middle - start) / 3, end - (end - middle) / 3, end};
}

// Fits the first n points of the run, in tables that keep what earlier windows of the same run have loaded.
bool GrowFit(std::span<const PolylinePoint> run, size_t n, CubicFitTables& tables, double threshold, Cubic& cubic)
{
    if (n > tables.prepared) {
        if (n > tables.points.size()) {
            tables.points.resize(n);
            tables.t.resize(n);
            tables.length.resize(n);
        }
        double before = 0;
        for (size_t i = 1; i < tables.prepared; ++i)
            before += tables.length[i];
        tables.total = before;
        for (size_t i = tables.prepared; i < n; ++i) {
            tables.points[i] = run[i].point;
            tables.length[i] = i == 0 ? 0 : Distance(run[i - 1].point, run[i].point);
            tables.t[i] = tables.total += tables.length[i];
        }
        for (size_t i = 1; i < n; ++i)
            tables.t[i] *= (i < tables.prepared ? before : 1) / tables.total;
        tables.prepared = n;
    } else if (n < tables.count) {
        tables.total = 0;
        for (size_t i = 1; i < n; ++i)
            tables.t[i] = tables.total += tables.length[i];
        for (size_t i = 1; i < n; ++i)
            tables.t[i] /= tables.total;
    }
    tables.count = n;
    cubic = {run[0].point, run[0].point, run[n - 1].point, run[n - 1].point};
    return tables.total < 1e-4 || FitWindow(tables, n, threshold, true, cubic);
}

// Fits a window that stays as it is, with places on the curve of its own.
Cubic FitDirect(std::span<const PolylinePoint> window, double threshold)
{
    const size_t n = window.size();
    const Point start = window.front().point, end = window.back().point;
    if (n == 3)
        return ThroughMiddle(start, window[1].point, end);
    CubicFitTables tables{{start}, {0}, {0}};
    for (size_t i = 1; i < n; ++i) {
        tables.points.push_back(window[i].point);
        tables.length.push_back(Distance(window[i - 1].point, window[i].point));
        tables.t.push_back(tables.total += tables.length[i]);
    }
    Cubic cubic{start, start, end, end};
    if (n > 2 && tables.total >= 1e-5) {
        for (double& t : tables.t)
            t /= tables.total;
        FitWindow(tables, n, threshold, false, cubic);
    }
    return cubic;
}

} // namespace

void Path::FitCurvesToPolyline(double threshold)
{
    if (polyline.size() < 2)
        return;
    Clear();
    const std::span<const PolylinePoint> points = polyline;
    for (size_t first = 0, next; first < points.size(); first = next) {
        for (next = first + 1; next < points.size() && !points[next].startsSubpath;)
            ++next;
        FitRun(points.subspan(first, next - first), threshold);
    }
}

void Path::FitRun(std::span<const PolylinePoint> run, double threshold)
{
    if (run.size() < 2)
        return;
    const Point start = run.front().point, end = run.back().point;
    AddMoveTo(start);
    CubicFitTables tables;
    for (std::span<const PolylinePoint> rest = run; rest.size() > 1;) {
        size_t count = 2; // points of the window
        Cubic cubic;
        tables.count = tables.prepared = 0;
        if (polyline.size() == 3 && rest.size() == 3) {
            count = 3;
            cubic = ThroughMiddle(start, run[1].point, end);
        }
        for (const size_t step : {64, 32, 16, 8, 4, 2, 1}) {
            while (count + step <= rest.size()) {
                if (!GrowFit(rest, count + step, tables, threshold, cubic)) {
                    cubic = FitDirect(rest.first(count), threshold);
                    break;
                }
                count += step;
            }
        }
        const Point to = rest[count - 1].point;
        if (count > 2)
            AddCubicTo(to, 3 * (cubic.control1 - cubic.start), 3 * (cubic.end - cubic.control2));
        else
            AddLineTo(to);
        rest = rest.subspan(count - 1);
    }
    if (AreNear(start, end, 1e-5))
        AddClose();
}

} // namespace engine
