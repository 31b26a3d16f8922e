/*
 * Holds the Bezier routines against two kinds of answers: values worked out by hand for simple
 * curves, and dense samples taken with PointAt on random ones. PointAt is therefore the yardstick
 * for bounds, splits, crossings and nearest points. The random tests share one seeded generator
 * that moves on with each draw, so the curves a test gets depend on which tests ran before it in
 * the same process.
 */
#include "geometry/bezier.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// Its y is 120t(1 - t), which peaks at 30 for t = 0.5, short of the control points at 40.
const CVX_BezierSegment Arch = {{0, 0}, {0, 40}, {100, 40}, {100, 0}};

std::mt19937 random_numbers(7);

CVX_BezierSegment RandomCurve()
{
    std::uniform_real_distribution<double> coordinate(-500, 500);
    const auto point = [&] { return Point{coordinate(random_numbers), coordinate(random_numbers)}; };
    // A braced list is evaluated from left to right, which fixes which draw goes to which point.
    return {point(), point(), point(), point()};
}

} // namespace

TEST(Bezier, BoundsAreThoseOfTheCurveItself)
{
    EXPECT_EQ(Arch.GetBounds(), (Bounds{0, 0, 100, 30}));
    const CVX_BezierSegment far_away = {{2e7, 0}, {2e7, 40}, {3e7, 40}, {3e7, 0}};
    EXPECT_EQ(far_away.GetBounds(), (Bounds{2e7, 0, 3e7, 30}));
    for (int i = 0; i < 100; ++i) {
        const CVX_BezierSegment curve = RandomCurve();
        Bounds sampled = Bounds::Of(curve.start);
        for (int k = 0; k <= 2000; ++k)
            sampled.Include(curve.PointAt(k / 2000.0));
        const Bounds box = curve.GetBounds();
        // An extremum is at most 1/4000 from a sample, and the second derivative stays within
        // 12000, so sampling falls short by at most 12000 / 2 / 4000², about 0.0004.
        EXPECT_NEAR(box.left, sampled.left, 0.01);
        EXPECT_NEAR(box.top, sampled.top, 0.01);
        EXPECT_NEAR(box.right, sampled.right, 0.01);
        EXPECT_NEAR(box.bottom, sampled.bottom, 0.01);
    }
}

TEST(Bezier, LengthAndTheWayBack)
{
    CVX_BezierSegment line = {{0, 0}, {10, 0}, {20, 0}, {30, 0}};
    EXPECT_NEAR(line.ComputeLength(), 30, 1e-5);
    // Evenly spaced control points give x = 30t, so length 7.5 lies at 7.5 / 30.
    EXPECT_NEAR(*line.ParamAtLength(7.5), 0.25, 1e-6);
    EXPECT_FALSE(line.ParamAtLength(30.1));
    EXPECT_NEAR(line.length, 30, 1e-5);

    CVX_BezierSegment arch = Arch;
    // With true both length and parameter count from the end. The arch is symmetric, so the two
    // agree; a parameter counted from the start would be 1 - t.
    EXPECT_DOUBLE_EQ(*arch.ParamAtLength(20), *arch.ParamAtLength(20, true));

    CVX_BezierSegment spot = {{5, 5}, {5, 5}, {5, 5}, {5, 5}};
    EXPECT_EQ(spot.ComputeLength(), 0);
    EXPECT_FALSE(spot.ParamAtLength(1));
}

TEST(Bezier, HalvesAndTangentsAgreeWithTheWhole)
{
    const CVX_BezierSegment curve = RandomCurve();
    const auto [left, right] = curve.Split(0.25);
    EXPECT_NEAR(Distance(left.PointAt(0.5), curve.PointAt(0.125)), 0, 1e-9);
    // The right part covers 0.25 to 1, so its middle is 0.25 + 0.5 * 0.75 = 0.625.
    EXPECT_NEAR(Distance(right.PointAt(0.5), curve.PointAt(0.625)), 0, 1e-9);

    const auto [point, tangent] = Arch.PointAndTangentAt(0, true);
    EXPECT_EQ(point, Arch.end);
    // Seen from the end the tangent points back into the curve: 3 * (control2 - end) = (0, 120).
    EXPECT_EQ(tangent, (Point{0, 120}));
}

TEST(Bezier, CrossesLinesWithinTheirEnds)
{
    const auto whole = Arch.IntersectLine({-10, 15}, {110, 15});
    ASSERT_EQ(whole.size(), 2u);
    for (const auto& [point, t] : whole)
        EXPECT_NEAR(point.y, 15, 1e-9);
    // The arch has height 15 at x of about 5.8 and 94.2; this line stops at 50 and meets only the
    // first.
    EXPECT_EQ(Arch.IntersectLine({-10, 15}, {50, 15}).size(), 1u);
    EXPECT_EQ(Arch.IntersectLine({50, -10}, {50, 100}).size(), 1u);
    EXPECT_EQ(Arch.IntersectLine({50, 20}, {50, 20}).size(), 0u);
    // Here y is 300t(1 - t)(1 - 2t). The slight tilt of the line moves the two outer crossings off
    // the ends of the curve.
    const CVX_BezierSegment wave = {{0, 0}, {40, 100}, {60, -100}, {100, 0}};
    EXPECT_EQ(wave.IntersectLine({-1, 1}, {101, -1}).size(), 3u);
}

// Their cubic term is rounding noise, or what six stored digits leave.
TEST(Bezier, QuadraticCurvesHaveTheirBoundsAndCrossings)
{
    EXPECT_NEAR((CVX_BezierSegment{{0, 0.1}, {0, 100.1}, {100, 100.1}, {100, 0.1}}.GetBounds().bottom), 75.1, 1e-9);
    for (int i = 0; i < 2000; ++i) {
        CVX_BezierSegment curve = RandomCurve();
        const Point control = curve.control1;
        // A quadratic written as a cubic has its control points two thirds of the way from each
        // end to the single control point.
        curve.control1 = curve.start + 2.0 / 3 * (control - curve.start);
        curve.control2 = curve.end + 2.0 / 3 * (control - curve.end);
        // Rounding to thousandths shifts control1 by up to 0.0005 in x and y, which leaves a cubic
        // term of up to 0.0015.
        if (i % 2)
            curve.control1 = Point{std::round(curve.control1.x * 1000), std::round(curve.control1.y * 1000)} / 1000;
        Bounds sampled = Bounds::Of(curve.start);
        for (int step = 1; step <= 128; ++step)
            sampled.Include(curve.PointAt(step / 128.0));
        const Bounds box = curve.GetBounds();
        ASSERT_NEAR(box.Width() + box.Height(), sampled.Width() + sampled.Height(), 0.2) << i;

        const Point on_curve = curve.PointAt(0.375), direction = RandomCurve().start;
        // The line has a known point of the curve at its middle, so at least one crossing must be
        // found there.
        const auto crossings = curve.IntersectLine(on_curve - direction, on_curve + direction);
        ASSERT_TRUE(std::ranges::any_of(crossings, [&](const auto& found) {
            return Distance(found.point, on_curve) < 1e-4;
        })) << i;
    }
}

TEST(Bezier, SolversFindRootsInTheirOrder)
{
    const auto list = [](const Roots& roots) { return std::vector<double>(roots.begin(), roots.end()); };
    // The coefficients start with the square here, while SolveCubic takes the constant first. The
    // roots are 1 and 0, the larger one first.
    EXPECT_EQ(list(SolveQuadraticInUnitInterval(1, -1, 0)), (std::vector<double>{1, 0}));
    EXPECT_EQ(list(SolveQuadraticInUnitInterval(0, 2, -1)), (std::vector<double>{0.5}));
    EXPECT_TRUE(list(SolveQuadraticInUnitInterval(0, 0, 3)).empty());
    // This is (t - 0.5)³; its triple root is reported twice.
    EXPECT_EQ(list(SolveCubic(std::vector{-0.125, 0.75, -1.5, 1.0})), (std::vector<double>{0.5, 0.5}));
    EXPECT_TRUE(list(SolveCubic(std::vector{1.0, 2.0, 3.0})).empty());
    // This is (t - 1)(t - 2)(t - 3). The roots come back as 3, 1, 2, so callers must not take them
    // as sorted.
    const Roots three = SolveCubic(std::vector{-6.0, 11.0, -6.0, 1.0});
    ASSERT_EQ(three.size(), 3u);
    EXPECT_NEAR(three[0], 3, 1e-9);
    EXPECT_NEAR(three[1], 1, 1e-9);
    EXPECT_NEAR(three[2], 2, 1e-9);
}

TEST(Bezier, NearestPointBeatsEverySample)
{
    std::uniform_real_distribution<double> coordinate(-700, 700);
    for (int i = 0; i < 200; ++i) {
        const CVX_BezierSegment curve = RandomCurve();
        const Point point = {coordinate(random_numbers), coordinate(random_numbers)};
        double sampled = 1e9;
        for (int k = 0; k <= 1000; ++k)
            sampled = std::min(sampled, Distance(curve.PointAt(k / 1000.0), point));
        const NearestOnBezier nearest = NearestPointOnBezier(curve, point);
        // The samples lie on the curve too, so the nearest point may not be farther away than the
        // best of them.
        EXPECT_LE(Distance(nearest.point, point), sampled + 1e-9);
        EXPECT_NEAR(Distance(curve.PointAt(nearest.t), nearest.point), 0, 1e-3);
    }
    const CVX_BezierSegment line = {{0, 0}, {10, 0}, {20, 0}, {30, 0}};
    // The point lies beyond the end, so t stops at exactly 1.
    EXPECT_EQ(NearestPointOnBezier(line, {50, 5}).t, 1);
    // Every point of a curve without extent is the nearest.
    EXPECT_EQ(NearestPointOnBezier({{5, 5}, {5, 5}, {5, 5}, {5, 5}}, {9, 9}).t, 0);
}
