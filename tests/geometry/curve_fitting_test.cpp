/*
 * Fits curves to lists of points in two ways, with CVX_CurveFitter and with FitFreehandPoints, and
 * checks the resulting contours by their points, their number of segments and their distance from
 * the input. Short lists have results that can be written down exactly; longer ones are held to a
 * tolerance. The distance is measured from the given points to the contour and not the other way
 * round, so tests that care about the stretches in between add probe points or look at the bounds.
 */
#include "geometry/curve_fitting.h"
#include "geometry/plane.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

// Returns count + 1 points. The last one closes the circle only up to rounding, since the computed
// sine of 2π is not quite 0.
std::vector<Point> Circle(int count, double radius)
{
    std::vector<Point> points;
    for (int i = 0; i <= count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count;
        points.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    return points;
}

// A bulge of the contour between two points goes unnoticed here, because only the given points are
// looked up.
double LargestDistance(const std::vector<Point>& points, const CVX_VornSubpath& contour)
{
    double largest = 0;
    for (const Point point : points) {
        double distance = 0;
        EXPECT_TRUE(contour.FindNearestPoint(point, nullptr, 0, &distance));
        largest = std::max(largest, distance);
    }
    return largest;
}

size_t CountSegments(const CVX_VornSubpath& contour)
{
    return std::ranges::distance(contour.Segments());
}

} // namespace

TEST(CurveFitter, ShortLists)
{
    CVX_CurveFitter fitter;
    // A single point yields no contour.
    EXPECT_FALSE(fitter.FitSubpath(std::vector<Point>{{1, 1}}, 0.2));
    EXPECT_EQ(fitter.FitSubpath(std::vector<Point>{{1, 1}, {5, 5}}, 0.2)->Points().size(), 2u);
    const auto bend = fitter.FitSubpath(std::vector<Point>{{0, 0}, {30, 0}, {30, 30}}, 0.2);
    // Three points become one curve: start, two control points, end. The control points lie a
    // third of the way from each end to the middle point, so (10, 0) and (30, 20).
    ASSERT_EQ(bend->Points().size(), 4u);
    EXPECT_EQ(bend->Points()[1]->Position(), (Point{10, 0}));
    EXPECT_EQ(bend->Points()[2]->Position(), (Point{30, 20}));
    const auto spot = fitter.FitSubpath(std::vector<Point>(10, Point{3, 3}), 0.2);
    EXPECT_EQ(spot->Points().size(), 2u);
}

TEST(CurveFitter, FewCurvesCloseToThePoints)
{
    CVX_CurveFitter fitter;
    const std::vector<Point> circle = Circle(5000, 300);
    const auto contour = fitter.FitSubpath(circle, 0.2);
    EXPECT_LE(CountSegments(*contour), 12u);
    EXPECT_LT(LargestDistance(circle, *contour), 0.2);
    EXPECT_EQ(contour->LastPoint()->Position(), circle.back());
}

TEST(CurveFitter, StaysOnTheLineBehindABend)
{
    std::vector<Point> points = Circle(48, 10);
    points.resize(13); // a quarter, up to (0, 10)
    // A single step of 20 follows steps of about 1.3 along the arc, and it leaves in the direction
    // the arc has there.
    points.push_back({-20, 10});
    const auto contour = CVX_CurveFitter().FitSubpath(points, 0.2);
    // The probes lie between the last two points, where the fitter was given nothing to hold on
    // to.
    EXPECT_LT(LargestDistance({{-3, 10}, {-6, 10}, {-10, 10}, {-15, 10}}, *contour), 0.2);
}

TEST(CurveFitter, CornersStayAndLinesAreLines)
{
    CVX_VornSubpath square;
    square.MoveTo({0, 0});
    for (const Point corner : {Point{960, 0}, Point{960, 500}, Point{0, 500}, Point{0, 0}})
        square.LineTo(corner);
    const auto contour = CVX_CurveFitter().FitSubpath(square.FlattenForFitting(0.03), 0.2);
    // Five points are the start and four corners, so no side has gained control points or been
    // divided.
    ASSERT_EQ(contour->Points().size(), 5u);
    for (size_t i = 0; i < 5; ++i)
        EXPECT_EQ(contour->Points()[i]->Position(), square.Points()[i]->Position());
}

TEST(FreehandFitting, FollowsTheStroke)
{
    EXPECT_FALSE(FitFreehandPoints({}, 20));
    const auto two = FitFreehandPoints(std::vector<Point>{{0, 0}, {30, 0}}, 20);
    // Two points give a straight curve with its control points at the thirds.
    ASSERT_EQ(two->Points().size(), 4u);
    EXPECT_EQ(two->Points()[1]->Position(), (Point{10, 0}));
    EXPECT_EQ(two->Points()[2]->Position(), (Point{20, 0}));

    // A corner between two straight strokes
    std::vector<Point> corner;
    for (int i = 0; i <= 20; ++i)
        corner.push_back({i * 10.0, 0});
    for (int i = 1; i <= 20; ++i)
        corner.push_back({200, i * 10.0});
    const auto contour = FitFreehandPoints(corner, 20);
    // The 20 handed over counts as a squared distance here, which allows √20, about 4.47.
    EXPECT_LT(LargestDistance(corner, *contour), std::sqrt(20));
    EXPECT_LE(CountSegments(*contour), 8u);

    const std::vector<Point> hook = {{0, 0}, {10, 15}, {0, 20}, {5, 30}, {-5, 55}};
    // The points span a height of 55, so the curve may swing out by less than 5 in total.
    EXPECT_LT(FitFreehandPoints(hook, 20)->GetBounds().Height(), 60) << "near each point, but not between them";

    // Points that rest in one place, at the start and in between
    const auto resting = FitFreehandPoints(
        std::vector<Point>{{0, 0}, {0, 0}, {0, 0}, {50, 80}, {50, 80}, {50, 80}, {50, 80}, {100, 0}, {0, 0}}, 20);
    // Equal neighbours have no direction between them; dividing by their distance of 0 would give
    // values that are not finite.
    for (const CVX_VornPathPoint* point : resting->Points())
        EXPECT_TRUE(std::isfinite(point->x) && std::isfinite(point->y));
    EXPECT_EQ(resting->Points()[1]->Position(), (Point{0, 0}));
    EXPECT_TRUE(FitFreehandPoints(std::vector<Point>(5, Point{4, 4}), 20)->LastPoint());
}
