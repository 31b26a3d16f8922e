// What objects generate from themselves, seen through the objects
#include "contours.h"
#include "document/design.h"
#include "document/effects/clipping.h"
#include "document/effects/dash.h"
#include "document/effects/effect_settings.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "geometry/plane.h"

#include <functional>
#include <numbers>

namespace {

// Both circles are centred on (2, 2), with radii 2 and 1, so the filled band has an area of 4π - π
// = 3π. The inner one turns the same way as the outer, so AreaOf adds the two and gives 5π for the
// bare contours. The tests below count on both numbers.
std::unique_ptr<CVX_VornObjectShape> MakeRing()
{
    auto ring = MakeCircle(2, 2, 2);
    ring->Path().AddCircle({K, K, 3 * K, 3 * K});
    return ring;
}

CVX_LatticeSettings LevelBars()
{
    CVX_LatticeSettings bars;
    bars.lines = HorizontalBars;
    return bars;
}

// The places where lines start and end, in user units
std::vector<std::pair<Point, Point>> LinesOf(const CVX_VornObject& object)
{
    // Closed contours are listed too, so callers that count lines need an object whose effective
    // path holds nothing but the lines.
    std::vector<std::pair<Point, Point>> lines;
    for (const auto& subpath : object.GetEffectivePath().Subpaths())
        lines.push_back({subpath->FirstPoint()->Position() / K, subpath->LastPoint()->Position() / K});
    return lines;
}

} // namespace

// Runs each effect on a ring nested in a turned and a shifted group, then compares the bounds of
// what was generated with those of the ring's own path. A group transform that is missed or
// applied twice shows up as an offset.
TEST(GeneratedEffects, LieOnTheirObjectWhereverItsGroupsAre)
{
    const double spacing = 0.1;
    const CVX_LatticeSettings lattice;
    const CVX_LineFillSettings lines = {.Angle = 30, .CrosshatchCount = 1};
    const CVX_RhinestoneSettings stones;
    const struct {
        const char* name;
        std::function<void(CVX_VornObject&)> apply;
        // How far the effect may reach beyond the object's own outline on each side, in user
        // units. Zero means that it ends at the outline.
        double margin;
    } effects[] = {
        {"shadow", [](auto& object) { object.SetStyle(ObjectStyle::Shadow, true); }, DefaultShadowSize},
        {"lattice", [&](auto& object) { object.SetLatticeSettings(&lattice, true); }, 0},
        {"lines", [&](auto& object) { object.SetLineFillSettings(&lines, true); }, 0},
        {"pierce marks", [&](auto& object) { object.SetPierceSettings(&spacing, true); }, 0},
        {"stones", [&](auto& object) { object.SetRhinestoneSettings(&stones, true); }, 0.75 / 25.4},
    };
    for (const auto& [name, apply, margin] : effects) {
        CVX_VornObjectRoot root;
        auto& layer = Add<CVX_VornObjectGroupFolder>(root);
        auto& outer = Add<CVX_VornObjectGroup>(layer);
        auto& inner = Add<CVX_VornObjectGroup>(outer);
        CVX_VornObjectShape& shape = Add(inner, MakeRing());
        shape.Translate(1, 1, StoreMatrix);
        inner.RotateAboutCenter(40);
        outer.Translate(7, 3, StoreMatrix);
        // Building the scene may have counted changes of its own, so the counter starts again just
        // before the effect is applied.
        ObjectChangeCounter = 0;
        apply(shape);
        // Reads the counter and clears it in one go, so that the rebuild that follows starts from
        // zero. Applying must count as a change, while a rebuild with nothing new to do must not.
        EXPECT_GT(std::exchange(ObjectChangeCounter, 0), 0u) << name;
        shape.RebuildEffects();
        EXPECT_EQ(ObjectChangeCounter, 0u) << name;
        // The steps add up: each starts from where the one before left the shape. The empty first
        // step checks the state right after applying, and the last one checks that baking the
        // transforms into the points moves nothing.
        const std::function<void()> steps[] = {
            [] {},
            [&] { outer.Translate(-2, 1, StoreMatrix); },
            [&] { shape.Translate(3, 0, StoreMatrix); },
            [&] { outer.RotateAboutCenter(75); },
            [&] { shape.CommitTopLevel(BakePoints); },
        };
        for (const auto& step : steps) {
            step();
            shape.RebuildEffects();
            // Taken afresh after each step, since the steps move the path itself as well as the
            // effect.
            Bounds own = InUnits(shape.Path().outlineBounds);
            const Bounds found = InUnits(shape.GetEffectivePath().outlineBounds);
            EXPECT_NEAR(found.left, own.left - margin, 0.06) << name;
            EXPECT_NEAR(found.top, own.top - margin, 0.06) << name;
            EXPECT_NEAR(found.right, own.right + margin, 0.06) << name;
            EXPECT_NEAR(found.bottom, own.bottom + margin, 0.06) << name;
        }
    }
}

// Changes the look of an object that already has an effect, notes the look of the generated child,
// then applies the same effect again. Both looks must agree, so the setters have to hand on to an
// existing child just what a new child would get.
TEST(GeneratedEffects, TakeTheNextLookOfTheirObjectAsIfTheyWereMadeAnew)
{
    using Object = CVX_VornObject;
    const double spacing = 0.1;
    const CVX_LatticeSettings lattice;
    const CVX_LineFillSettings lines;
    const CVX_RhinestoneSettings stones;
    const std::function<void(Object&)> effects[] = {
        [&](Object& object) { object.SetLatticeSettings(&lattice, true); },
        [&](Object& object) { object.SetLineFillSettings(&lines, true); },
        [&](Object& object) { object.SetPierceSettings(&spacing, true); },
        [&](Object& object) { object.SetRhinestoneSettings(&stones, true); },
    };
    // The gradient counts just as present or absent, so a child that holds a different gradient
    // object still compares equal.
    const auto look_of_effect = [](const Object& object) {
        const Object& effect = *object.GetGeneratedChild();
        return std::tuple(ValueOf(effect, &Object::GetFillType), ValueOf(effect, &Object::GetGradient) != nullptr,
                          ValueOf(effect, &Object::GetFillOpacity), ValueOf(effect, &Object::GetStrokeOpacity),
                          ValueOf(effect, &Object::GetStrokeWidth), effect.GetDashStyle());
    };
    CVX_VornLineStyle dashes{.lengths = {6, 6}};
    const CVX_VornGradient gradient;
    for (const auto& apply : effects) {
        const auto square = MakeRectangle(1, 1, 1, 1);
        apply(*square);
        square->SetFillType(FillType::Gradient);
        square->SetGradient(&gradient);
        square->SetFillOpacity(0.25);
        square->SetStrokeOpacity(0.5);
        square->SetStrokeWidth(3);
        square->SetDashStyle(&dashes, false);
        // Must be read before the second apply, which may replace the child that the values come
        // from.
        const auto look = look_of_effect(*square);
        apply(*square);
        EXPECT_TRUE(look_of_effect(*square) == look) << &apply - effects;
    }
}

// A square with sides of 2 gets a shadow of 0.5. The expected area is 4 for the square, 4 for the
// four side strips of 2 × 0.5, and the corners, each of which fits in a 0.5 × 0.5 field.
TEST(Shadows, HaveTheCornersAndTheHolesThatTheirStyleAsksFor)
{
    // The area of a quarter circle with radius 1, which is the share of its corner field that a
    // rounded corner fills.
    const double quarter = std::numbers::pi / 4;
    const struct {
        ShadowType type;
        // The field corners is the area of the four corners together for a shadow of size 1;
        // dividing by 4 scales it to size 0.5. Rounded gives π, so 8.785 in total, and pointed
        // fills the whole fields, so 9. A straight corner is cut along the tangent of the rounded
        // one, which costs (√2 - 1)² ≈ 0.172 each: 4 - 0.686 = 3.314, so 8.828 in total.
        double miter, corners;
    } cases[] = {
        {ShadowType::Rounded, 1, 4 * quarter},
        {ShadowType::Pointed, 4, 4},
        {ShadowType::Straight, 1, 4 - 4 * std::pow(std::numbers::sqrt2 - 1, 2)},
    };
    for (const auto& each : cases) {
        const auto square = MakeRectangle(0, 0, 2, 2);
        square->SetShadowType(each.type, true);
        square->SetShadowParam(each.miter);
        square->SetShadowSize(0.5);
        square->SetStyle(ObjectStyle::Shadow, true);
        EXPECT_NEAR(AreaOf(square->GetEffectivePath()), 4 + 4 + each.corners / 4, 0.01) << int(each.type);
        // The shadow shows in the effective path, while the object's own path must stay as it was.
        EXPECT_NEAR(AreaOf(square->Path()), 4, 0.001);
    }

    // The ring's shadow has an outer contour and a smaller hole, hence two subpaths with either
    // style.
    const auto ring = MakeRing();
    ring->SetShadowSize(0.5);
    for (const ObjectStyle style : {ObjectStyle::ShadowBlackout, ObjectStyle::Shadow}) {
        ring->SetStyle(style, true);
        EXPECT_EQ(ring->GetEffectivePath().Subpaths().size(), 2u); // the blackout is in how it is drawn and cut
    }
    ring->SetShadowSize(-3); // nothing would be left
    EXPECT_FALSE(ring->IsEmpty());
}

// A radius of 0.01 enlarged 200 times becomes 2, and the shadow of 0.005 becomes 1, so the result
// is a circle with radius 3: area 9π, width 6. A curve worked out too coarsely at the small size
// would miss this area once enlarged.
TEST(Shadows, OfEnlargedShapesAreRound)
{
    const auto circle = MakeCircle(0, 0, 0.01);
    circle->Scale(200, 200, StoreMatrix);
    circle->SetShadowSize(0.005); // grows with the object
    circle->SetStyle(ObjectStyle::Shadow, true);
    EXPECT_NEAR(AreaOf(circle->GetEffectivePath()), 9 * std::numbers::pi, 0.02);
    EXPECT_NEAR(circle->GetWidth(), 6, 0.01);
}

// Draws a wavy spiral of nearly five turns and measures how far the points of its shadow lie from
// the nearest stretch of it, both as a closed outline and as an open line.
TEST(Shadows, KeepTheirDistanceFromIntricateOutlines)
{
    constexpr int corners = 1000;
    std::vector<Point> snail;
    for (int i = 0; i < corners; i++) {
        // In internal units. One turn takes about 209 steps and widens the radius by about 63,
        // while the sine moves it by at most 5 either way, so neighbouring turns come close but do
        // not cross.
        const double turn = i * 0.03, radius = 50 + i * 0.3 + 5 * std::sin(i * 0.7);
        snail.push_back({radius * std::cos(turn), radius * std::sin(turn)});
    }
    for (const bool closed : {true, false}) {
        CVX_VornObjectShape shape;
        auto contour = std::make_unique<CVX_VornSubpath>();
        contour->ReplacePoints(snail);
        contour->closed = closed;
        shape.Path().AddSubpath(std::move(contour));
        shape.SetShadowType(ShadowType::Rounded, false);
        shape.SetShadowSize(0.4);
        shape.SetStyle(ObjectStyle::Shadow, true);
        size_t looked_at = 0;
        for (const auto& edge : shape.GetEffectivePath().Subpaths()) {
            for (const CVX_VornPathPoint* point : edge->Points()) {
                // The ends of an open line are left out, with 0.41 giving a little room above the
                // shadow size of 0.4. A closed outline has no ends, so nothing is left out there.
                const bool is_at_end = !closed && (Distance(point->Position(), snail.front()) < 0.41 * K ||
                                                   Distance(point->Position(), snail.back()) < 0.41 * K);
                // Control points shape a curve without lying on it, so their distance says
                // nothing.
                if (point->IsControl() || is_at_end)
                    continue;
                ++looked_at;
                double distance = INFINITY;
                // Segment i runs from the point before it to point i. For a closed outline i
                // starts at 0, where the modulo gives point 999 and thus the closing segment; for
                // an open one it starts at 1, as that segment does not exist.
                for (size_t i = !closed; i < corners; ++i)
                    distance = std::min(distance, DistancePointToSegment(point->Position(), snail[i],
                                                                         snail[(i + corners - 1) % corners]));
                EXPECT_NEAR(distance, 0.4 * K, 0.2);
            }
        }
        // Without this the test would pass if the shadow were empty or if the conditions above
        // skipped nearly everything.
        EXPECT_GT(looked_at, 20u);
    }
}

// On a square with an area of 1 the expected area is the share that the bars cover. Bars in one
// direction cover 0.3; with both directions the crossings count once, so 0.3 + 0.3 - 0.09 = 0.51.
// Without a gap the whole square is covered, and the inverse of 0.2 is 0.8.
TEST(Lattices, FillTheirObjectWithBars)
{
    CVX_LatticeSettings inverse = LevelBars();
    inverse.inverse = true;
    CVX_LatticeSettings upright = {.angle = 0, .lines = VerticalBars};
    CVX_LatticeSettings both = {.angle = 0};
    CVX_LatticeSettings touching = {.bar_width = 0.1, .gap = 0};
    const struct {
        CVX_LatticeSettings settings;
        double area;
    } cases[] = {
        {upright, 0.3}, {both, 0.51}, {touching, 1}, {LevelBars(), 0.2}, {inverse, 0.8},
    };
    for (const auto& each : cases) {
        const auto square = MakeRectangle(3, 3, 1, 1);
        // Set before the lattice, so that the check below shows the color reaching the child when
        // it is generated.
        square->SetFillColor(CVX_VornColor::FromColorRef(0x00FF00));
        square->SetLatticeSettings(&each.settings, true);
        EXPECT_NEAR(AreaOf(square->GetEffectivePath()), each.area, 0.001) << &each - cases;
        CVX_VornColor color;
        square->GetGeneratedChild()->GetFillColor(color);
        EXPECT_EQ(color.ToColorRef(), 0x00FF00u);
    }
}

// A plain move must shift the existing lattice object, while a change to the outline must give new
// bars.
TEST(Lattices, AreMovedWithTheirObjectAndMadeAnewWhenItChanges)
{
    CVX_VornObjectGroup group;
    CVX_VornObjectShape& ring = Add(group, MakeRing());
    const CVX_LatticeSettings settings;
    ring.SetLatticeSettings(&settings, true);
    const CVX_VornObject* lattice = ring.GetGeneratedChild();
    const auto first_point = [&] { return lattice->Path().Subpaths()[0]->FirstPoint()->Position() / K; };
    const Point before = first_point();
    ring.Translate(1, 0, StoreMatrix);
    group.Translate(1, 5, StoreMatrix);
    // Marks the group and what is in it as moved before the rebuild, which is to shift the lattice
    // along rather than generate it again.
    group.SetEditStateRecursive(EditState::Moved);
    ring.RebuildEffects();
    // Has to stop the test on failure: first_point reads through this pointer, which would dangle
    // if the lattice had been replaced.
    ASSERT_EQ(ring.GetGeneratedChild(), lattice);
    // The ring moves by (1, 0) and its group by (1, 5), so the lattice must have gone by (2, 5) in
    // total.
    EXPECT_NEAR(first_point().x, before.x + 2, 1e-9);
    EXPECT_NEAR(first_point().y, before.y + 5, 1e-9);

    // The shadow widens the band from radii 1 and 2 to 0.5 and 2.5, so its area goes from 3π to
    // 6π. The factor of 1.2 leaves ample room for how the bars happen to fall.
    const double area = AreaOf(ring.GetEffectivePath());
    ring.SetShadowSize(0.5);
    ring.SetStyle(ObjectStyle::Shadow, true); // the bars cover the shadow, too
    EXPECT_GT(AreaOf(ring.GetEffectivePath()), area * 1.2);
}

// The outline stops 0.001 short of its start and is not closed, yet has to be filled like the full
// square.
TEST(LineFills, AndLatticesFillWhatLacksTheLastStretchOfItsOutline)
{
    CVX_VornObjectShape square;
    for (const Point corner : {Point{1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 1.001}})
        square.Path().LineTo(corner * K);
    square.Path().EndSubpath();
    // The path was built point by point, so the bounds have to be brought up to date before
    // effects are generated from it.
    square.UpdateBoundsFromPath();
    const CVX_LatticeSettings bars = LevelBars();
    square.SetLatticeSettings(&bars, true);
    EXPECT_NEAR(AreaOf(square.GetEffectivePath()), 0.2, 0.001);
    square.SetLatticeSettings(nullptr, true);
    square.SetShadowSize(0.5);
    square.SetStyle(ObjectStyle::Shadow, true);
    // A filled square has one contour around its shadow. Treated as a bare line, it would get a
    // second one on the inside.
    EXPECT_EQ(square.GetEffectivePath().Subpaths().size(), 1u);
    square.SetStyle(ObjectStyle::Normal, true);
    const CVX_LineFillSettings lines = {.Spacing = 0.25};
    square.SetLineFillSettings(&lines, true);
    EXPECT_EQ(LinesOf(square).size(), 4u);
}

// Fixes where the lines lie, which way they run and what color they get. The square's sides are
// 100 internal units long.
TEST(LineFills, CrossTheirObjectAtEqualDistances)
{
    const auto square = MakeRectangle(1, 1, 100 / K, 100 / K);
    square->SetStrokeType(StrokeType::None);
    square->SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    CVX_LineFillSettings settings = {.Spacing = 0.25, .Alternate = true};
    square->SetLineFillSettings(&settings, true);
    const auto lines = LinesOf(*square);
    ASSERT_EQ(lines.size(), 4u);
    const double left = 1, right = 1 + 100 / K;
    const double top = 1 + (50 - (std::hypot(100, 100) + 40) / 2 + 6) / K + 0.5; // two lines lie above
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto& [start, end] = lines[i];
        EXPECT_NEAR(start.y, top + 0.25 * i, 1e-9);
        EXPECT_NEAR(end.y, start.y, 1e-9);
        EXPECT_NEAR(start.x, i % 2 == 0 ? left : right, 0.001); // back and forth
        EXPECT_NEAR(end.x, i % 2 == 0 ? right : left, 0.001);
    }

    // The color goes over to the lines.
    FillType fill = FillType::Keep;
    CVX_VornColor color;
    // Both the object and its child must end up without a fill and with a stroke in the former
    // fill color, although the object had no stroke before.
    for (const CVX_VornObject* object : ObjectLinks{square.get(), square->GetGeneratedChild()}) {
        object->GetFillType(fill);
        object->GetStrokeColor(color);
        EXPECT_TRUE(fill == FillType::None && object->HasStroke());
        EXPECT_EQ(color.ToColorRef(), 0x0000FFu);
    }
}

// A level line crosses about 6000 flanks of the zigzag and so falls into about 3000 pieces. The
// spacing of 0.02 needs 50 times as many lines as 1.0, and there no child may be generated. As the
// same comb is used twice, the child from the first round has to go as well.
TEST(LineFills, GiveUpWhenACombWouldCutThemIntoMillions)
{
    CVX_VornObjectShape comb;
    constexpr int teeth = 3000;
    for (int i = 0; i <= 2 * teeth; ++i)
        comb.Path().LineTo({i * 0.5, i % 2 * 1000.0});
    comb.Path().EndSubpath();
    comb.UpdateBoundsFromPath();
    for (const auto& [spacing, is_filled] : {std::pair{1.0, true}, {0.02, false}}) {
        const CVX_LineFillSettings settings = {.Spacing = spacing};
        comb.SetLineFillSettings(&settings, true);
        EXPECT_EQ(comb.GetGeneratedChild() != nullptr, is_filled);
    }
}

// With KeepOriginal the object's own look stays in use, so a later fill and stroke must survive a
// move, a rebuild and a clone, and must reach the child too.
TEST(LineFills, LeaveTheStyleThatTheirObjectGetsLater)
{
    const auto square = MakeRectangle(1, 1, 1, 1);
    const CVX_LineFillSettings settings = {.KeepOriginal = true};
    square->SetLineFillSettings(&settings, true);
    square->SetFillType(FillType::Color);
    square->SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    square->SetStrokeType(StrokeType::None);
    square->Translate(1, 0, StoreMatrix);
    square->RebuildEffects();
    const ObjectPtr copy = square->Clone();
    for (const CVX_VornObject* object : ObjectLinks{square.get(), copy.get(), copy->GetGeneratedChild()}) {
        EXPECT_TRUE(object->HasFill() && !object->HasStroke());
        EXPECT_EQ(ValueOf(*object, &CVX_VornObject::GetFillColor).ToColorRef(), 0x0000FFu);
    }
}

// Each line stands for a strip as wide as the spacing, so length times spacing comes close to the
// area filled: 3π for each direction. Lines that ran on through the hole would give 4π.
TEST(LineFills, RunInSeveralDirectionsAroundHoles)
{
    const auto ring = MakeRing();
    const double area = 3 * std::numbers::pi;
    for (const int32_t directions : {1, 2, 3}) {
        // CrosshatchCount is the number of directions beyond the first, hence the minus one.
        CVX_LineFillSettings settings = {.Angle = 15, .Spacing = 0.02, .CrosshatchCount = directions - 1};
        ring->SetLineFillSettings(&settings, true);
        EXPECT_NEAR(OpenLengthOf(ring->GetEffectivePath()) * 0.02, directions * area, 0.02);
        // Brings back the two closed contours. AreaOf skips the open lines and adds both circles:
        // 4π + π = 5π.
        settings.KeepOriginal = true;
        ring->SetLineFillSettings(&settings, true);
        EXPECT_NEAR(AreaOf(ring->GetEffectivePath()), 5 * std::numbers::pi, 0.01); // both contours
    }
}

// A shadow edited by hand must be copied as it is, and applying it must turn it into the object's
// own path without replacing its points.
TEST(Shadows, GoAlongWithCopiesAndBecomeTheOutlineOfWhatIsEdited)
{
    const auto ring = MakeRing();
    ring->Translate(3, 1, StoreMatrix);
    ring->SetStyle(ObjectStyle::Shadow, true);
    const Bounds seen = ring->GetBounds();
    CVX_VornPathPoint* node = ring->GetShadowObject()->Path().Subpaths()[0]->FirstPoint();
    // Moves one point by hand, so that a copy with a newly generated shadow can be told from one
    // that took over the edited shadow.
    node->Place(node->Position() + Point{-50, 0}); // which a new shadow wouldn't have
    const ObjectPtr copy = ring->Clone();
    EXPECT_EQ(copy->GetOutlinePath().Subpaths()[0]->FirstPoint()->Position(), node->Position());

    ring->ApplyShadowToPath();
    EXPECT_EQ(ValueOf(*ring, &CVX_VornObject::GetStyle), ObjectStyle::Normal);
    EXPECT_EQ(ring->Path().Subpaths()[0]->FirstPoint(), node) << "whoever has chosen it still knows it";
    EXPECT_NEAR(ring->GetBounds().right, seen.right, 1e-9);
}

// Each entry has one or two extreme values and defaults for the rest. Those with NAN need their
// own care, since comparisons such as less than are false for it, and it slips through a plain
// range check.
TEST(GeneratedEffects, SettingsFromDamagedFilesDoNoHarm)
{
    const CVX_LineFillSettings lines[] = {
        {.Spacing = 1e-9}, {.Spacing = 0},         {.Spacing = -1}, {.Spacing = NAN}, {.CrosshatchCount = 2000000000},
        {.Angle = NAN},    {.CrosshatchCount = -5}};
    const CVX_LatticeSettings lattices[] = {
        {.bar_width = 1e-9, .gap = 0}, {.bar_width = 0}, {.gap = -0.1},       {.bar_width = NAN}, {.angle = NAN},
        {.rotate = INFINITY},          {.lines = 0},     {.bar_width = 1e300}};
    const auto circle = MakeCircle(0, 0, 5);
    const size_t points = circle->Path().CountPoints();
    for (const CVX_LineFillSettings& settings : lines) {
        circle->SetLineFillSettings(&settings, true);
        // An unchanged number of points means that no lines were generated and that the circle
        // itself is still there.
        EXPECT_EQ(circle->GetEffectivePath().CountPoints(), points) << &settings - lines;
    }
    for (const CVX_LatticeSettings& settings : lattices) {
        circle->SetLatticeSettings(&settings, true);
        // Some of these settings may still yield a lattice, so the test sets a bound instead of an
        // exact number.
        EXPECT_LE(circle->GetEffectivePath().CountPoints(), 4 * points) << &settings - lattices;
    }
    circle->SetShadowSize(1e300);
    circle->SetShadowParam(1e300);
    circle->SetStyle(ObjectStyle::Shadow, true);
    EXPECT_FALSE(circle->IsEmpty());
}

// Two bars of 3 × 1 cross in a field of 1 × 1. By the winding rule that field is filled, giving 3
// + 3 - 1 = 5; by the even-odd rule it is a hole, giving 4.
TEST(Generated, FollowTheWindingRule)
{
    const auto make_cross = [] {
        auto cross = MakeRectangle(0, 1, 3, 1);
        cross->Path().AddRectangle({K, 0, 2 * K, 3 * K});
        cross->SetFillRule(FillRule::Winding);
        return cross;
    };
    auto cross = make_cross();
    // The separate unit square brings the 5 of the cross to 6. The temporary square lives until
    // the end of the full expression, so its raw pointer stays valid throughout the union.
    EXPECT_NEAR(AreaOf(UnionObjectList({cross.get(), MakeRectangle(5, 5, 1, 1).get()})->Path()), 6, 0.01);
    cross->SetStyle(ObjectStyle::Shadow, true);
    // A hole in the middle would add contours to the shadow.
    EXPECT_EQ(cross->GetOutlinePath().Subpaths().size(), 1u);
    EXPECT_EQ(cross->Clone()->GetOutlinePath().Subpaths().size(), 1u);

    cross = make_cross();
    const CVX_LineFillSettings lines = {.Spacing = 0.01};
    cross->SetLineFillSettings(&lines, true);
    EXPECT_NEAR(OpenLengthOf(cross->GetEffectivePath()) * lines.Spacing, 5, 0.1);
    // No settings are applied again here: the change of rule alone must make the lines leave out
    // the middle.
    cross->SetFillRule(FillRule::EvenOdd);
    EXPECT_NEAR(OpenLengthOf(cross->GetEffectivePath()) * lines.Spacing, 4, 0.1);
}

// Dashes and gaps of equal length cover half of an outline. The outer circle is 4π long, which
// gives 2π; dashing the hole as well would give 3π. Likewise the pierce marks must leave a single
// contour.
TEST(Generated, LeaveTheHolesOfABlackoutAlone)
{
    const auto ring = MakeRing();
    ring->SetStyle(ObjectStyle::Blackout, true);
    CVX_VornLineStyle dashes;
    dashes.lengths = {10, 10};
    ring->SetDashStyle(&dashes, true);
    EXPECT_NEAR(OpenLengthOf(ring->GetDashChild()->Path()), 2 * std::numbers::pi, 0.1);
    const double spacing = 0.1;
    ring->SetPierceSettings(&spacing, true);
    EXPECT_EQ(ring->GetEffectivePath().Subpaths().size(), 1u);
}

// The group moves after the bars are generated, so the copy's bars would lie off by 5 if that
// shift were lost or applied twice.
TEST(Generated, OfACopyLieWhereTheOriginalsDo)
{
    CVX_VornObjectGroup group;
    auto& square = Add(group, MakeRectangle(0, 0, 1, 1));
    const CVX_LatticeSettings bars = LevelBars();
    square.SetStyle(ObjectStyle::Shadow, true);
    square.SetLatticeSettings(&bars, true);
    group.Translate(5, 0, StoreMatrix);
    group.RebuildEffects();
    const ObjectPtr copy = group.Clone();
    EXPECT_NEAR(copy->GetChild(0)->GetGeneratedChild()->GetLeft(), square.GetGeneratedChild()->GetLeft(), 0.01);
}

// The tip's half angle has a tangent of 0.1, so a full point reaches 1 / sin ≈ 10 times the shadow
// size beyond it, about 1.0 here. The limit of 20 allows that; a copy that lost the limit or the
// corner type could cut the tip and come out narrower.
TEST(Generated, ShadowsOfCopiesAreTheSame)
{
    CVX_VornObjectShape spike;
    for (const Point corner : {Point{0, 0}, {5, 0.5}, {0, 1}, {0, 0}})
        spike.Path().LineTo(corner * K);
    spike.Path().EndSubpath(Ending::Close);
    spike.SetShadowSize(0.1);
    spike.SetShadowType(ShadowType::Pointed, false);
    spike.SetShadowParam(20);
    spike.SetStyle(ObjectStyle::Shadow, true);
    EXPECT_NEAR(spike.Clone()->GetWidth(), spike.GetWidth(), 0.01);
    spike.Scale(3, 3, StoreMatrix);
    // Bakes the enlargement into the points. The shadow size has to grow threefold with them, or
    // the copy's shadow would differ from the one seen on the original.
    spike.ApplyIdentity(BakePoints);
    EXPECT_NEAR(spike.Clone()->GetWidth(), spike.GetWidth(), 0.01);
}
