/*
 * Checks where a moving rectangle snaps to: the grid, guidelines or the edges of other objects.
 * BuildFromPage collects the object edges, SnapRect looks for a line near each requested edge and
 * fills the result, and DrawSnapLines shows what the result holds. Positions here are in stored
 * coordinates, K = 96 to a unit, while the grid step and guidelines are set in units.
 */
#include "document/design_page.h"
#include "imaging/graphics_context.h"

namespace {

struct Snapping : DesignPage {
    // The options outlive a test, so they go back to their defaults for the next one.
    ~Snapping() override { SnapOptions = {}; }

    CVX_VornSnapEdges& edges = page.snap_edges;
    CVX_VornSnapResult result;
    using Edges = Flags<CVX_VornSnapEdges::Edge>;
    static constexpr Edges AllEdges = Edges::FromBits(15);

    // Where a rectangle of 50 x 50 whose left edge lies there snaps to
    std::optional<double> SnapLeft(double left, Edges which = CVX_VornSnapEdges::Left)
    {
        edges.SnapRect({left, 0, left + 50, 50}, which, result);
        return result.left ? std::optional(result.left->position) : std::nullopt;
    }
};

} // namespace

TEST_F(Snapping, ToTheGrid)
{
    SnapOptions.to_grid = true;
    SnapOptions.grid_step = 24 / K;
    // Lines lie 24 apart. 100 and 94 are 4 and 2 away from 96, but 84 is 12 away from both 72 and
    // 96, which is too far.
    EXPECT_EQ(SnapLeft(100), 96);
    EXPECT_EQ(SnapLeft(94), 96);
    EXPECT_EQ(SnapLeft(84), std::nullopt);
    SnapOptions.grid_step = 0.5 / 2.54;
    // The fifth line of half a centimeter, at about 94.49, must not be rounded to a whole
    // coordinate.
    EXPECT_DOUBLE_EQ(*SnapLeft(100), 2.5 / 2.54 * K) << "exactly, or neighbors leave a gap";
    // A step of 0 means no grid and must not be divided by.
    SnapOptions.grid_step = 0;
    EXPECT_EQ(SnapLeft(100), std::nullopt);
}

TEST_F(Snapping, ToOtherObjects)
{
    EXPECT_EQ(SnapLeft(0), std::nullopt);
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    Add(layer, MakeRectangle(1, 0, 1, 1));
    CVX_VornObjectShape& hidden = Add(layer, MakeRectangle(3, 0, 1, 1));
    hidden.SetVisible(false);
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(layer);
    Select({&Add(group, MakeRectangle(5, 0, 1, 1))});
    edges.BuildFromPage(page);
    // The two are the left and right edge of the first rectangle, 96 and 192.
    EXPECT_EQ(edges.vertical.size(), 2u) << "neither what is hidden nor what moves, alone or in its group";

    // 9 away still snaps and 11 no longer does.
    EXPECT_EQ(SnapLeft(105), 96);
    EXPECT_EQ(SnapLeft(107), std::nullopt);
    EXPECT_EQ(SnapLeft(185), 192);
    // Both are 5 away; the earlier one wins.
    EXPECT_EQ(edges.FindNearest({{90, 0, 0}, {100, 0, 0}}, 95)->position, 90);

    SnapOptions.distance = 0; // what the canvas asks to show the lines, after the move
    // Even at distance 0 a rounding error must not hide a line that the rectangle was snapped to.
    EXPECT_EQ(SnapLeft(96 / K * K + 1e-10), 96);
    EXPECT_EQ(SnapLeft(97), std::nullopt);
}

TEST_F(Snapping, ToWhatLiesInGroupsOnlyWhenAskedFor)
{
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(1, 0, 1, 1));
    Add(group, MakeRectangle(3, 0, 1, 1));
    for (const bool on : {false, true}) {
        SnapOptions.to_sub_layers = on;
        edges.Clear();
        edges.BuildFromPage(page);
        // The group itself has edges at 96 and 384. 288 belongs to the second rectangle inside it.
        EXPECT_EQ(SnapLeft(290) == 288, on);
    }
}

TEST_F(Snapping, TheFirstKindThatIsFoundWins)
{
    Add(root, MakeRectangle(1, 0, 1, 1));
    edges.BuildFromPage(page);
    auto guideline = std::make_unique<CVX_VornGuideline>();
    guideline->kind = GuidelineKind::Vertical;
    guideline->x = 100 / K;
    page.guidelines.Add(std::move(guideline));
    SnapOptions.to_guidelines = true;
    // The object's edge at 96 is nearer, 1 against 3, but guidelines go first.
    EXPECT_EQ(SnapLeft(97), 100);
    // The result counts the snapped edges. The guideline holds the left one, and the other three
    // are not then matched with the object; without guidelines all four are.
    EXPECT_EQ(edges.SnapRect({97, 0, 192, 96}, AllEdges, result), 1);
    SnapOptions.to_guidelines = false;
    EXPECT_EQ(edges.SnapRect({97, 0, 192, 96}, AllEdges, result), 4);
}

TEST_F(Snapping, ShowsTheLines)
{
    Add(root, MakeRectangle(1, 0, 1, 1));
    edges.BuildFromPage(page);
    edges.SnapRect({96, 200, 150, 250}, CVX_VornSnapEdges::Left, result);
    CVX_GraphicsContext context;
    context.Create(300, 300, SurfaceKind::Picture);
    Bounds extent;
    EXPECT_EQ(edges.DrawSnapLines({96, 200, 150, 250}, result, context, extent), 1);
    // The line runs from the top of the object at 0 to the bottom of the moved rectangle at 250.
    EXPECT_EQ(extent, (Bounds{96, 0, 96, 250}));
}
