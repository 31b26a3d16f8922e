#include "cut_page.h"
#include "document/pictures/image_object.h"
#include "geometry/nesting.h"

#include <list>
#include <random>

namespace {

using Sorter = CutPage;
using Contours = std::vector<const CVX_VornSubpath*>;

// The same order, found the slow and plain way: by asking each contour about all others
struct PlainSorter {
    struct Node {
        const CVX_VornSubpath* contour;
        std::list<Node> inside = {};
        Point Start() const { return contour->FirstPoint()->Position(); }
    };

    static std::list<Node> Nest(const Contours& contours, const std::vector<std::optional<size_t>>& around,
                                std::optional<size_t> parent = std::nullopt)
    {
        std::list<Node> nodes;
        for (size_t i = 0; i < contours.size(); ++i) {
            if (around[i] == parent)
                nodes.push_back({contours[i], Nest(contours, around, i)});
        }
        return nodes;
    }

    const Node* PickFirst(const std::list<Node>& nodes, const Bounds& window) const
    {
        const Node* best = nullptr;
        const Point corner = {from_right ? window.right : window.left, window.bottom};
        for (double threshold = window.top; mode == SortMode::Up && !best;) {
            threshold -= band ? band : 1;
            for (const Node& node : nodes) {
                if (node.Start().y >= threshold &&
                    (!best || Distance(node.Start(), corner) < Distance(best->Start(), corner)))
                    best = &node;
            }
        }
        if (best)
            return best;
        for (const Node& node : nodes) {
            const Point to = best ? node.Start() - best->Start() : Point();
            const bool by_rows = std::abs(to.y) < (band ? band : K) ? (from_right ? to.x > 0 : to.x < 0) : to.y < 0;
            const bool by_columns = std::abs(to.x) < 2 ? (from_right ? to.y < 0 : to.y > 0) : to.x < 0;
            if (!best || (mode == SortMode::Down ? by_rows : by_columns))
                best = &node;
        }
        return best;
    }

    void Order(const std::list<Node>& nodes, Contours& out) const
    {
        Bounds window = {-50, -50, 12 * K + 50, 12 * K + 50};
        double& edge = *std::array{&window.bottom, &window.top, &window.right, &window.left}[int(mode)];
        const double step = mode == SortMode::Down || mode == SortMode::Right ? band : -band;
        if (band)
            edge = step > 0 ? step : window.bottom + step;

        std::vector<const Node*> left;
        for (const Node& node : nodes)
            left.push_back(&node);
        for (const Node* next = left.empty() ? nullptr : PickFirst(nodes, window); next;) {
            Order(next->inside, out);
            out.push_back(next->contour);
            std::erase(left, next);
            const Point here = std::exchange(next, nullptr)->Start();
            while (!left.empty() && !next) {
                for (const Node* node : left) {
                    if (window.Contains(node->Start()) &&
                        (!next || Distance(here, node->Start()) < Distance(here, next->Start())))
                        next = node;
                }
                edge += next ? 0 : step;
            }
        }
    }

    SortMode mode;
    double band;
    bool from_right;
};

// Of all sizes, many in one another; on a grid, so that distances are often equal
void Scatter(CVX_VornObject& root, int count)
{
    std::mt19937 random(7);
    for (int n = 0; n < count; ++n) {
        const double size = n % 10 ? 0.125 : 0.3 + random() % 25 / 10.0;
        const double x = random() % 36 / 4.0, y = random() % 36 / 4.0;
        CVX_VornObject& shape =
            Add(root, n % 3 ? MakeRectangle(x, y, size, size) : MakeCircle(x + size / 2, y + size / 2, size / 2));
        if (n % 7 == 0) {
            shape.Path().MoveTo(Point{x + 0.05, y + 0.05} * K);
            shape.Path().LineTo(Point{x + 0.06, y + 0.08} * K);
            shape.Path().EndSubpath();
        }
    }
}

TEST_F(Sorter, SweepsAsThePlainSearchDoes)
{
    Scatter(root, 300);
    ObjectLinks objects;
    root.CollectCuttable(objects);
    Contours contours;
    for (CVX_VornObject* object : objects) {
        for (const auto& contour : object->Path().Subpaths())
            contours.push_back(contour.get());
    }
    const std::list<PlainSorter::Node> nodes = PlainSorter::Nest(contours, FindContoursAround(contours));
    ASSERT_LT(nodes.size(), 250u);

    CVX_VornCutObjectSorter sorter(project, *cutter);
    sorter.objects = objects;
    sorter.roller_threshold = 1.5;
    for (int variant = 0; variant < 16; ++variant) {
        const PlainSorter plain = {SortMode(variant % 4), variant & 4 ? 1.5 * K : 0, (variant & 8) != 0};
        sorter.Sort(plain.mode, SortFlag::InnerFirst | FlagIf(plain.band, SortFlag::Bands) |
                                    FlagIf(plain.from_right, SortFlag::FromFarthest));
        Contours wanted, found;
        plain.Order(nodes, wanted);
        for (const auto* entry : sorter.GetCutOrder())
            found.push_back(entry->subpath);
        EXPECT_TRUE(found == wanted) << variant;
    }
}

TEST_F(Sorter, EveryContourIsCutOncePerPassAndInnerOnesFirst)
{
    Scatter(root, 60);
    Add(root, MakeRectangle(-30, 40, 1, 1)); // where no band gets
    for (const double radius : {0.6, 0.2, 0.4})
        Add(root, MakeCircle(11, 11, radius));
    const Recorder once = Cut({.clip = false});
    ASSERT_EQ(std::ssize(once.strokes), root.CountSubpaths(true));

    Tool().passes = 3;
    for (int variant = 0; variant < 128; ++variant) {
        SCOPED_TRACE(variant);
        project.cut_order = {CutOrder(variant % 4), variant & 4 ? 0.0 : 2.0, (variant & 8) != 0, (variant & 16) != 0,
                             (variant & 32) != 0};
        project.mat_orientation = MatOrientation(variant / 64);
        const Recorder cut = Cut({.clip = false});

        std::map<std::pair<double, double>, double> lengths; // by start point
        for (const auto& stroke : once.strokes)
            lengths[{stroke.start.x, stroke.start.y}] += 3 * stroke.length;
        std::vector<long> rings;
        for (const auto& stroke : cut.strokes) {
            lengths[{stroke.start.x, stroke.start.y}] -= stroke.length;
            if (Distance(stroke.bounds.Center(), {11, 11}) < 0.01)
                rings.push_back(std::lround(stroke.bounds.Width() * 5));
        }
        EXPECT_TRUE(std::ranges::all_of(lengths, [](const auto& left) { return std::abs(left.second) < 1e-6; }));
        if (project.cut_order.inner_paths_first) {
            EXPECT_EQ(rings, (std::vector<long>{2, 4, 6}));
        }
    }
    for (const ObjectPtr& object : root.Children())
        EXPECT_NE(object->Path().Subpaths().front()->nestingRole, NestingRole::Inner) << "a blackout would lose it";
}

TEST_F(Sorter, EveryObjectIsCutWholeThoughOthersHaveTheSameLines)
{
    for (const int hole : {0, 1, 2}) {
        root.RemoveAllChildren();
        for (int n = 0; n < 3; ++n)
            Add(root, n == hole ? MakeCircle(3, 3, 0.5) : MakeRectangle(1, 1, 4, 4));
        const Recorder cut = Cut();
        ASSERT_EQ(cut.strokes.size(), 3u);
        EXPECT_NEAR(cut.strokes[0].bounds.Width(), 1, 1e-3) << "what lies inside comes first";
        EXPECT_NEAR(cut.Length(), 2 * 16 + std::numbers::pi, 0.01);
    }

    root.RemoveAllChildren();
    for (const double x : {1, 2}) { // lines that meet
        CVX_VornObject& line = Add(root, std::make_unique<CVX_VornObjectShape>());
        line.Path().MoveTo(Point{x + 1, 1} * K);
        line.Path().LineTo(Point{x, 1} * K);
        line.Path().EndSubpath();
        line.UpdateBoundsFromPath();
    }
    const Recorder cut = Cut();
    ASSERT_EQ(cut.strokes.size(), 2u);
    EXPECT_NEAR(cut.strokes[0].start.x + cut.strokes[1].start.x, 2 + 3, 1e-6) << "each from its own start";
}

TEST_F(Sorter, WhatTouchesAnOutlineFromInsideComesBeforeIt)
{
    for (const Point place : {Point{1, 3}, {4, 3}, {3, 1}, {3, 4}, {1, 1}, {4, 4}}) {
        root.RemoveAllChildren();
        Add(root, MakeRectangle(1, 1, 4, 4));
        Add(root, MakeRectangle(place.x, place.y, 1, 1));
        EXPECT_NEAR(Cut().strokes[0].bounds.Width(), 1, 0.1) << place.x << " " << place.y;
    }

    root.RemoveAllChildren();
    constexpr Point middle = {3, 3};
    constexpr double radius = 0.3, sweep = 1, arm = 0.3405 * radius; // of a curve's control points
    Add(root, MakeCircle(middle.x, middle.y, radius));
    for (const double angle : {0.1, 1.3, 2.9, 4.0}) { // slices of a pie
        const auto on_circle = [&](double at) { return Point{std::cos(at), std::sin(at)}; };
        const Point from = on_circle(angle), to = on_circle(angle + sweep);
        CVX_VornObject& slice = Add(root, std::make_unique<CVX_VornObjectShape>());
        slice.Path().MoveTo(middle * K);
        slice.Path().LineTo((middle + from * radius) * K);
        slice.Path().CurveTo((middle + from * radius + Point{-from.y, from.x} * arm) * K,
                             (middle + to * radius - Point{-to.y, to.x} * arm) * K, (middle + to * radius) * K);
        slice.Path().EndSubpath(Ending::Close);
        slice.UpdateBoundsFromPath();
    }
    EXPECT_NEAR(Cut().strokes.back().bounds.Width(), 2 * radius, 1e-3);

    root.RemoveAllChildren();
    Add(root, MakeRectangle(1, 1, 4, 4));
    for (const double x : {3, 5}) { // lines that meet where they meet the outline
        CVX_VornObject& line = Add(root, std::make_unique<CVX_VornObjectShape>());
        line.Path().MoveTo(Point{x, 3} * K);
        line.Path().LineTo(Point{x + 2, 3} * K);
        line.Path().EndSubpath();
        line.UpdateBoundsFromPath();
    }
    const Recorder cut = Cut();
    ASSERT_EQ(cut.strokes.size(), 3u);
    EXPECT_NEAR(cut.strokes[0].bounds.right, 5, 1e-3);
    EXPECT_NEAR(cut.strokes[1].bounds.Width(), 4, 1e-3);
}

TEST_F(Sorter, ModeFollowsTheOriginAndTheMat)
{
    const auto mode_of = [&](CutOrder order, MatOrientation orientation) {
        project.mat_orientation = orientation;
        SortMode mode = {};
        SortFlags flags;
        CVX_VornCutObjectSorter(project, *cutter).ComputeSortMode({.order = order}, mode, flags);
        return int(mode);
    };
    EXPECT_EQ(mode_of(CutOrder::ClosestToOrigin, MatOrientation::Vertical), 0);
    Use(L"gcc");
    EXPECT_EQ(mode_of(CutOrder::ClosestToOrigin, MatOrientation::Vertical), 1);
    EXPECT_EQ(mode_of(CutOrder::FarthestFromOrigin, MatOrientation::Vertical), 0);
    EXPECT_EQ(mode_of(CutOrder::ClosestToOrigin, MatOrientation::Horizontal), 3);
    EXPECT_EQ(mode_of(CutOrder::FarthestFromOrigin, MatOrientation::Horizontal), 2);
}

TEST_F(Sorter, CompoundsStayTogetherAndNestByTheirBoxes)
{
    CVX_VornObject& pair = Add(root, MakeRectangle(8, 8, 1, 1));
    pair.Path().AddRectangle({K, K, 2 * K, 2 * K});
    Add(root, MakeRectangle(3, 3, 1, 1)); // in the box of the pair, in none of its contours
    Add(root, MakeRectangle(10, 0.5, 1, 1));
    const auto lefts = [&] {
        std::vector<long> found;
        for (const auto& stroke : Cut().strokes)
            found.push_back(std::lround(stroke.bounds.left));
        return found;
    };
    project.cut_order = {.order = CutOrder::FrontToBack};
    EXPECT_EQ(lefts(), (std::vector<long>{10, 3, 8, 1}));
    project.cut_order = {.minimize_roller_movement = false};
    EXPECT_EQ(lefts(), (std::vector<long>{1, 3, 8, 10}));
    project.cut_order.keep_compound_paths = true;
    EXPECT_EQ(lefts(), (std::vector<long>{10, 3, 1, 8}));
    project.cut_order.inner_paths_first = false;
    EXPECT_EQ(lefts(), (std::vector<long>{10, 8, 1, 3}));
}

TEST_F(Sorter, ActionsComeInTheirOrderWithPresetsWhereWanted)
{
    list.choices.all_lines[0] = true;
    list.choices.each_pen = false;
    project.cut_order.order = CutOrder::BackToFront;
    Square(L"", 0, CutDrawType::FlexCutGcc);
    Square(L"").SetCutMaterialPreset(cutter->GetMaterialPresetAt(0));
    for (const CutDrawType type : {CutDrawType::Creasing, CutDrawType::Draw, CutDrawType::Score, CutDrawType::FlexCut})
        Square(L"", 0, type);
    Square(L"", 0, CutDrawType::PrintCutPrint);
    Add<CVX_VornObjectImage>(root).Path().AddRectangle({0, 500, 10, 510});

    EXPECT_EQ(Cut().calls, "Cpm"
                           "pRm"
                           "Dpm"
                           "pSm"
                           "Gpm"
                           "Fpm");
    project.cut_order.use_material_presets = true;
    EXPECT_EQ(Cut({.images = true}, SortFlag::SeparateScore | SortFlag::SeparateDraw | SortFlag::EngraveImages).calls,
              "Dpm"
              "pSm"
              "pRm"
              "CPm"
              "E"
              "Gpm"
              "Fpm");

    root.RemoveAllChildren();
    project.cut_order = {};
    Add(root, MakeCircle(3, 3, 2));
    Add(root, MakeCircle(3, 3, 1)).SetCutMaterialPreset(cutter->GetMaterialPresetAt(0));
    EXPECT_EQ(Cut().calls, "Cp(m)Cpm") << "a laser preview leaves out what lies inside";
    project.cut_order.keep_compound_paths = true;
    EXPECT_EQ(Cut().calls, "CPmCpm");
}

} // namespace
