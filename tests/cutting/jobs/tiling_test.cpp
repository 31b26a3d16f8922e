#include "cutting/jobs/tiling.h"
#include "document/design_page.h"

namespace {

using Rects = std::vector<CVX_Rect>;

struct Tiling : DesignPage {
    void Set(const Rects& rectangles, TileRule rule = TileRule::Even)
    {
        tiling = {};
        tiling.column_type = tiling.row_type = rule;
        for (const CVX_Rect& rectangle : rectangles)
            tiling.tiles.push_back({rectangle});
    }

    Rects Tiles() const
    {
        Rects rectangles;
        for (const auto& tile : tiling.tiles)
            rectangles.push_back(tile.rectangle);
        return rectangles;
    }

    static Point At(int x, int y) { return Point(x + 0.5, y + 0.5) / K; }

    CVX_VornTileSettings& tiling = page.tiling;
};

TEST_F(Tiling, ColumnsByCountOrSize)
{
    const struct {
        int width;
        TileRule rule;
        int32_t count;
        double size;
        std::vector<int> widths;
    } cases[] = {
        {2880, TileRule::Fixed, 1, 12, {1152, 1152, 576}},
        {202, TileRule::Fixed, 1, 1, {101, 101}},
        {203, TileRule::Fixed, 1, 1, {96, 96, 11}},
        {50, TileRule::Fixed, 1, 1, {50}},
        {50, TileRule::Fixed, 1, 0.001, {50}},
        {100, TileRule::Even, 3, 1, {33, 33, 33}},
        {3, TileRule::Even, 1000000, 1, {1, 1, 1}},
        {100, TileRule::Even, 0, 1, {}},
        {100, TileRule::Custom, 3, 1, {100}},
    };
    for (const auto& [width, rule, count, size, widths] : cases) {
        Set({{10, 0, 10 + width, 40}});
        tiling.column_type = rule;
        tiling.column_count = count;
        tiling.column_width = size;
        tiling.row_count = 2;
        ComputeTileGrid(tiling);
        Rects wanted;
        for (const int top : {0, 20}) {
            for (int left = 10; const int column : widths)
                wanted.push_back({std::exchange(left, left + column), top, left, top + 20});
        }
        EXPECT_TRUE(Tiles() == wanted) << width << " by " << count << " or " << size;
    }
}

TEST_F(Tiling, FollowsTheDesign)
{
    LayoutTiles(tiling, page);
    EXPECT_EQ(Tiles(), (Rects{{-9, -9, 1161, 1161}}));
    EXPECT_EQ(tiling.margin, 0);

    CVX_VornObject& design = Add(root, MakeRectangle(1, 1, 2, 1));
    LayoutTiles(tiling, page);
    ASSERT_TRUE(SplitTileAtX(tiling, At(150, 100)));
    design.SetPosition(101 / K, 1);
    LayoutTiles(tiling, page);
    EXPECT_EQ(Tiles(), (Rects{{96, 96, 150, 192}, {150, 96, 288, 192}}));
    design.SetPosition(116 / K, 1);
    LayoutTiles(tiling, page);
    EXPECT_EQ(Tiles(), (Rects{{116, 96, 170, 192}, {170, 96, 308, 192}}));
    design.SetSize(3, design.GetHeight());
    LayoutTiles(tiling, page);
    EXPECT_EQ(tiling.tiles.size(), 1u);
}

TEST_F(Tiling, SplitsMergesAndMoves)
{
    Set({{0, 0, 100, 100}, {100, 0, 200, 100}});
    tiling.tiles[0].active = false;
    tiling.current_tile = 1;
    EXPECT_FALSE(SplitAllTilesAtX(tiling, At(100, 0).x));
    EXPECT_FALSE(SplitTileAtY(tiling, At(300, 50)));
    ASSERT_TRUE(SplitAllTilesAtY(tiling, At(0, 40).y));
    EXPECT_TRUE(tiling.tiles[0].active);
    EXPECT_EQ(tiling.current_tile, -1);
    ASSERT_TRUE(SplitTileAtX(tiling, At(30, 10)));
    ASSERT_TRUE(MergeTileIntoNeighbours(tiling, FindTileAt(tiling, At(50, 50))));
    EXPECT_EQ(Tiles(), (Rects{{0, 0, 30, 100}, {30, 0, 100, 100}, {100, 0, 200, 40}, {100, 40, 200, 100}}));
    EXPECT_EQ(tiling.row_type, TileRule::Custom);

    tiling.current_tile = 0;
    ASSERT_TRUE(MoveTile(tiling, 0, 3));
    EXPECT_EQ(tiling.current_tile, 2);
    EXPECT_EQ(Tiles()[2], (CVX_Rect{0, 0, 30, 100}));

    Set({{0, 0, 20, 10}, {20, 0, 30, 20}, {10, 20, 30, 30}, {0, 10, 10, 30}, {10, 10, 20, 20}});
    EXPECT_FALSE(MergeTileIntoNeighbours(tiling, 4)) << "the middle of a pinwheel";
}

TEST_F(Tiling, EdgesAreDraggedWithTheTilesOnBothSides)
{
    // Above the line y = 100 tiles end at 100, 200, 300 and 400; below it at 50, 200 and 400. A tall one follows.
    const Rects bricks = {{0, 0, 100, 100},  {100, 0, 200, 100},  {200, 0, 300, 100},   {300, 0, 400, 100},
                          {0, 100, 50, 200}, {50, 100, 200, 200}, {200, 100, 400, 200}, {400, 0, 500, 200}};
    Set(bricks);
    const auto sides = [&](Point at, TileEdge flag) {
        const auto group = FindEdgeAt(tiling, at, flag);
        return group ? std::pair(group->before, group->after) : std::pair(std::vector{-1}, std::vector{-1});
    };
    using Sides = std::pair<std::vector<int>, std::vector<int>>;
    EXPECT_EQ(sides(At(150, 104), TileEdge::SingleHorizontal), Sides({0, 1}, {4, 5}));
    EXPECT_EQ(sides(At(150, 96), TileEdge::WholeVertical), Sides({0, 1, 2, 3}, {4, 5, 6}));
    EXPECT_EQ(sides(At(200, 50), TileEdge::SingleVertical), Sides({1}, {2}));
    EXPECT_EQ(sides(At(200, 50), TileEdge::WholeVertical), Sides({1, 5}, {2, 6}));
    EXPECT_EQ(sides(At(2, 50), TileEdge::SingleVertical), Sides({}, {0, 4}));
    EXPECT_FALSE(FindEdgeAt(tiling, At(150, 105), TileEdge::WholeHorizontal));

    const auto line = *FindEdgeAt(tiling, At(200, 50), TileEdge::WholeVertical);
    EXPECT_FALSE(MoveEdge(tiling, line, At(300, 0)));
    EXPECT_FALSE(MoveEdge(tiling, line, At(100, 0)));
    EXPECT_EQ(Tiles(), bricks);
    ASSERT_TRUE(MoveEdge(tiling, line, At(250, 0)));
    EXPECT_EQ(Tiles()[5], (CVX_Rect{50, 100, 250, 200}));
    EXPECT_EQ(Tiles()[2], (CVX_Rect{250, 0, 300, 100}));
    ASSERT_TRUE(MoveEdge(tiling, *FindEdgeAt(tiling, At(500, 50), TileEdge::WholeVertical), At(600, 0)));
    EXPECT_EQ(tiling.tiles.size(), bricks.size()) << "they are the user's own by now";

    Set({{0, 0, 100, 100}, {100, 0, 200, 100}});
    tiling.column_count = 2;
    ASSERT_TRUE(MoveEdge(tiling, *FindEdgeAt(tiling, At(200, 50), TileEdge::WholeVertical), At(300, 0)));
    EXPECT_EQ(Tiles(), (Rects{{0, 0, 150, 100}, {150, 0, 300, 100}}));
}

} // namespace
