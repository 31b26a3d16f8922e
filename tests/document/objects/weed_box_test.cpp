/*
 * Puts a box with a margin around objects, lays lines through it and checks where they are cut.
 * Build comes first, as a box without objects takes no margins. A line remembers its ends in
 * pairs, a start and a stop for each piece, and works them out again when the margins change.
 * BuildShape then turns the outline and the pieces into subpaths of one shape.
 */
#include "document/objects/weed_box.h"

#include <gtest/gtest.h>

namespace {

// Works in units of 96. A hole is a second circle in the same path, and a radius of 0 adds none.
ObjectPtr MakeCircle(double x, double y, double radius, double hole = 0)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const double r : {radius, hole}) {
        if (r > 0)
            shape->Path().AddCircle({(x - r) * 96, (y - r) * 96, (x + r) * 96, (y + r) * 96});
    }
    shape->UpdateBoundsFromPath();
    return shape;
}

// The ends in user units, rounded
std::vector<double> Ends(const CVX_WeedLine& line)
{
    std::vector<double> ends;
    // Rounding to hundredths takes out the small errors of cutting curves.
    for (const double end : line.ends)
        ends.push_back(std::round(end / 96 * 100) / 100);
    return ends;
}

} // namespace

TEST(WeedBox, LinesEndAtTheObjects)
{
    const ObjectPtr ring = MakeCircle(3, 3, 2, 1); // from 1 to 5
    const ObjectPtr ball = MakeCircle(6, 3, 2);    // from 4 to 8
    struct Case {
        ObjectLinks objects;
        WeedLineKind kind;
        double x, y;
        std::vector<double> ends;
    };
    using enum WeedLineKind;
    // At y = 3 the ring is crossed at 1, 2, 4 and 5, and its box runs from 0 to 6. Alternating
    // therefore keeps 0 to 1, 2 to 4 and 5 to 6. A click at 9 takes the nearest piece, 5 to 6, and
    // a line that misses the ring or just touches it stays whole.
    for (const Case& each : {
             Case{{ring.get()}, AroundObjects, 3, 3, {0, 1, 5, 6}},
             Case{{ring.get()}, InsideObjects, 3, 3, {1, 2, 4, 5}}, Case{{ring.get()}, ClickedPart, 3, 3, {2, 4}},
             Case{{ring.get()}, ClickedPart, 9, 3, {5, 6}}, // beside the box
             Case{{ring.get()}, Alternating, 3, 3, {0, 1, 2, 4, 5, 6}},
             Case{{ring.get(), ball.get()}, AroundObjects, 3, 3, {0, 1, 8, 9}}, // never through where they overlap
             Case{{ring.get()}, AroundObjects, 3, 0.5, {0, 6}},
             Case{{ring.get()}, Alternating, 3, 1, {0, 6}}, // touches the ring
         }) {
        CVX_VornObjectWeedBox box;
        ASSERT_TRUE(box.Build(each.objects, 1, 1));
        ASSERT_TRUE(box.AddHorizontalLine(each.x, each.y, each.kind));
        EXPECT_EQ(Ends(*box.HorizontalLines()[0]), each.ends) << int(each.kind) << " at " << each.x << ", " << each.y;
    }
}

TEST(WeedBox, BecomesOneShape)
{
    const ObjectPtr ball = MakeCircle(3, 3, 2);
    CVX_VornObjectWeedBox box;
    EXPECT_FALSE(box.Build({}, 1, 1));
    EXPECT_FALSE(box.SetMargins(1, 1));
    ASSERT_TRUE(box.Build({ball.get()}, 0.5, 0.5));
    // The ball ends at 5 and the margin is 0.5, so 5.6 lies outside the box.
    EXPECT_FALSE(box.AddHorizontalLine(3, 5.6, WeedLineKind::AroundObjects));
    ASSERT_TRUE(box.AddHorizontalLine(3, 3, WeedLineKind::AroundObjects));
    ASSERT_TRUE(box.AddVerticalLine(3, 3, WeedLineKind::InsideObjects));
    ASSERT_TRUE(box.SetMargins(1, 1));
    EXPECT_EQ(Ends(*box.HorizontalLines()[0]), (std::vector<double>{0, 1, 5, 6}));
    // The outline, two pieces of the horizontal line and one of the vertical.
    EXPECT_EQ(box.BuildShape()->Path().Subpaths().size(), 4u);
    box.outline = false;
    EXPECT_EQ(box.BuildShape()->Path().Subpaths().size(), 3u);

    const CVX_WeedLine* upright = box.FindLine(3.02, 5);
    ASSERT_TRUE(upright);
    EXPECT_FALSE(upright->horizontal);
    // The horizontal line has no piece here, since the ball lies between 1 and 5, but it is found
    // by its full length. It wins with a distance of 0 over 0.02.
    EXPECT_TRUE(box.FindLine(3.02, 3)->horizontal);
    EXPECT_FALSE(box.FindLine(4, 4));
    box.RemoveLine(upright);
    EXPECT_TRUE(box.VerticalLines().empty());
    box.ClearLines();
    // Without outline and lines there is nothing to make a shape of.
    EXPECT_FALSE(box.BuildShape());
}
