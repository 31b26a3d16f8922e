/*
 * Tests how a cubic Bezier curve is turned into arcs and lines. Known shapes are checked for the
 * number, kind and direction of their pieces. Awkward and random curves are checked by distance:
 * Deviation takes points on the curve and DistanceToPieces finds how far each is from the nearest
 * piece. Joined pieces must share their end points exactly.
 */
#include "geometry/arc_fitting.h"
#include "geometry/bezier.h"
#include "geometry/plane.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

// Replaces each piece with 64 short chords and returns the smallest distance to one of them. The
// error of this is small against the limits in the tests: for 45 degrees at radius 100 a chord is
// off by about 0.002. Without pieces the result is 1e9, which fails each limit.
double DistanceToPieces(const std::vector<CVX_ArcSegment>& pieces, Point point)
{
    double best = 1e9;
    for (const CVX_ArcSegment& piece : pieces) {
        const double from = std::atan2(piece.start.y - piece.center.y, piece.start.x - piece.center.x);
        const double radius = Distance(piece.start, piece.center);
        Point before = piece.start;
        for (int i = 1; i <= 64; ++i) {
            // The sweep is added to the angle of the start point, so a clockwise arc needs a
            // negative one.
            const double angle = from + piece.sweep * i / 64;
            const Point here = piece.kind == CVX_ArcSegment::Line
                                   ? piece.start + (piece.end - piece.start) * (i / 64.0)
                                   : piece.center + Point{std::cos(angle), std::sin(angle)} * radius;
            best = std::min(best, DistancePointToSegment(point, before, here));
            before = here;
        }
    }
    return best;
}

// Measured from the curve to the pieces at 201 evenly spaced parameters, both ends included.
double Deviation(const std::vector<CVX_ArcSegment>& pieces, const CVX_BezierSegment& curve)
{
    double largest = 0;
    for (int i = 0; i <= 200; ++i)
        largest = std::max(largest, DistanceToPieces(pieces, curve.PointAt(i / 200.0)));
    return largest;
}

} // namespace

TEST(ArcFitting, QuarterCircleIsTwoArcs)
{
    for (const double side : {1.0, -1.0}) { // one of them passes the angle where atan2 jumps
        std::vector<CVX_ArcSegment> pieces;
        // 55.228 is 100 times 0.55228, the usual control length with which a cubic follows a
        // quarter circle. Each arc should therefore have its center near the origin and cover half
        // of the 90 degrees.
        ASSERT_TRUE(ApproximateCubicWithArcs(pieces, {side * 100, 0}, {side * 100, side * 55.228},
                                             {side * 55.228, side * 100}, {0, side * 100}));
        ASSERT_EQ(pieces.size(), 2u);
        for (const CVX_ArcSegment& piece : pieces) {
            EXPECT_EQ(piece.kind, CVX_ArcSegment::Arc);
            EXPECT_NEAR(Length(piece.center), 0, 0.1);
            EXPECT_NEAR(piece.sweep, std::numbers::pi / 4, 0.01);
            EXPECT_FALSE(piece.clockwise);
        }
        EXPECT_EQ(pieces[0].end, pieces[1].start);
    }
}

TEST(ArcFitting, StraightAndTinyCurvesAreLines)
{
    // In order: a straight curve, one whose controls lie on its ends, a single point, and a bow of
    // length 8 that rises just 0.75 above its chord.
    const CVX_BezierSegment lines[] = {{{0, 0}, {33, 0}, {66, 0}, {100, 0}},
                                       {{0, 0}, {0, 0}, {100, 50}, {100, 50}},
                                       {{5, 5}, {5, 5}, {5, 5}, {5, 5}},
                                       {{0, 0}, {1, 1}, {7, 1}, {8, 0}}};
    for (const auto& [start, control1, control2, end, length] : lines) {
        std::vector<CVX_ArcSegment> pieces;
        EXPECT_TRUE(ApproximateCubicWithArcs(pieces, start, control1, control2, end));
        ASSERT_EQ(pieces.size(), 1u);
        EXPECT_EQ(pieces[0].kind, CVX_ArcSegment::Line);
        // Lines are marked as clockwise, whatever their direction, so this flag has a meaning only
        // for arcs.
        EXPECT_TRUE(pieces[0].clockwise);
    }
}

TEST(ArcFitting, SCurveTurnsOnce)
{
    std::vector<CVX_ArcSegment> pieces;
    ASSERT_TRUE(ApproximateCubicWithArcs(pieces, {0, 0}, {100, 0}, {0, 100}, {100, 100}));
    // Lines must go before the count, as their fixed flag would look like a change of direction
    // between two arcs that turn the other way.
    std::erase_if(pieces, [](const CVX_ArcSegment& piece) { return piece.kind == CVX_ArcSegment::Line; });
    int changes = 0;
    for (size_t i = 1; i < pieces.size(); ++i)
        changes += pieces[i].clockwise != pieces[i - 1].clockwise;
    EXPECT_EQ(changes, 1);
}

// These once became their chord, because one of the two arcs is straight, or the ends are parallel to the chord.
TEST(ArcFitting, StaysCloseToAwkwardCurves)
{
    // The third curve stays on one line but runs back and forth: at t = 0.25 it is at x = 128,
    // beyond its end at 100. The fourth ends where it starts, so its chord has no length or
    // direction.
    const CVX_BezierSegment curves[] = {{{0, 0}, {100, 0}, {300, 0}, {300, 100}},
                                        {{0, 0}, {333, 14}, {667, -14}, {1000, 0}},
                                        {{0, 0}, {400, 0}, {-300, 0}, {100, 0}},
                                        {{0, 0}, {200, 100}, {-200, 100}, {0, 0}}};
    for (const CVX_BezierSegment& curve : curves) {
        std::vector<CVX_ArcSegment> pieces;
        ASSERT_TRUE(ApproximateCubicWithArcs(pieces, curve.start, curve.control1, curve.control2, curve.end));
        EXPECT_LT(Deviation(pieces, curve), 0.5);
    }
}

TEST(ArcFitting, RandomCurvesStayTogether)
{
    // The fixed seed yields the same 100 curves each time.
    std::mt19937 random_numbers(5);
    std::uniform_real_distribution<double> coordinate(0, 300);
    const auto point = [&] { return Point{coordinate(random_numbers), coordinate(random_numbers)}; };
    for (int i = 0; i < 100; ++i) {
        const CVX_BezierSegment curve = {point(), point(), point(), point()};
        std::vector<CVX_ArcSegment> pieces;
        ASSERT_TRUE(ApproximateCubicWithArcs(pieces, curve.start, curve.control1, curve.control2, curve.end));
        ASSERT_LE(pieces.size(), 32u);
        EXPECT_EQ(pieces.front().start, curve.start);
        EXPECT_EQ(pieces.back().end, curve.end);
        // Compared without tolerance: a piece has to take over the end of the one before, since
        // even a tiny gap would break the outline.
        for (size_t k = 1; k < pieces.size(); ++k)
            EXPECT_EQ(pieces[k].start, pieces[k - 1].end);
        EXPECT_LT(Deviation(pieces, curve), 1.5);
    }
}
