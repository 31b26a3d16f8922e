// Letters thrown over each other, cleaned and offset, against the answers of another geometry library (GEOS). The
// answers are points near the true outline, inside and outside of it; data/outlines.py tells how far away and makes new
// ones.
#include "geometry/engine/outline_file.h"
#include "geometry/engine/shape.h"

#include <gtest/gtest.h>

namespace engine {

namespace {

Shape MakeRegion(Path& path, const std::string& kind, double distance)
{
    Shape raw, clean, grown, outline;
    path.Flatten(0.02);
    path.ToShapeEdges(raw);
    EXPECT_EQ(clean.ResolveCrossings(raw, kind == "positive" ? FillRule::Positive : FillRule::EvenOdd), Done);
    if (distance == 0)
        return clean;
    EXPECT_EQ(grown.OffsetOf(clean, distance, kind == "round" ? JoinKind::Round : JoinKind::Bevel, 160), Done);
    EXPECT_EQ(outline.ResolveCrossings(grown, FillRule::Positive), Done);
    return outline;
}

bool Contains(const Shape& shape, Point point)
{
    bool inside = false;
    for (const ShapeEdge& edge : shape.edges) {
        const Point a = shape.points[edge.start], b = shape.points[edge.end];
        if ((a.y <= point.y) != (b.y <= point.y) && a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y) < point.x)
            inside = !inside;
    }
    return inside;
}

} // namespace

TEST(EngineOutlines, AgreeWithAnotherLibrary)
{
    std::ifstream file(TEST_DATA "outlines.txt");
    Path path;
    Shape region;
    std::string name;
    int paths = 0, points = 0;
    for (std::string line; std::getline(file, line);) {
        std::istringstream text(line);
        std::string kind;
        text >> kind;
        if (kind == "path") {
            path = ReadPath(text);
            ++paths;
        } else if (kind == "in" || kind == "out") {
            for (Point point; text >> point.x >> point.y; ++points) {
                EXPECT_EQ(Contains(region, point), kind == "in")
                    << "path " << paths << ", " << name << ": " << point.x << " " << point.y;
            }
        } else if (kind != "#") {
            double distance = 0;
            text >> distance;
            region = MakeRegion(path, kind, distance);
            name = line;
        }
    }
    EXPECT_EQ(paths, 12);
    EXPECT_GT(points, 1500);
}

} // namespace engine
