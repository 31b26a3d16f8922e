/*
 * Bends, warps, shadows, traces and filters small shapes and pictures of known size, then compares
 * the outcome with coordinates and areas that can be worked out by hand. Warp tests hand a setup
 * function to the fixture, which prepares the effect on the last child of the page root, applies
 * it and writes the result into the document. Shadow, extrusion, tracing and picture tests drive
 * their classes directly, to look at results before a commit or without one. Shapes are made in
 * inches, while contour points are in units, K of them to the inch.
 */
#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "operations/blur_trace.h"
#include "operations/disc_picture.h"
#include "operations/effects/distortions.h"
#include "operations/effects/image_effects.h"
#include "operations/effects/shadow_layer.h"
#include "operations/effects/shadows.h"
#include "operations/effects/warps.h"
#include "operations/measuring.h"
#include "operations/object_on_path.h"

namespace {

using Setup = std::function<std::unique_ptr<CVX_VornFx>(const CVX_VornSelection&)>;

// Packs an effect type and its settings into one function, so that a table can hold different
// effects side by side. The caller has to name the type, as it can't be deduced from the argument.
// Without an argument the settings stay as Prepare leaves them.
template<class Effect>
Setup Prepared(std::function<void(decltype(Effect::settings)&)> set = [](auto&) {})
{
    return [set](const CVX_VornSelection& selection) {
        auto effect = std::make_unique<Effect>();
        // Settings are written after Prepare, so that the values of the test are the last ones
        // before Apply.
        effect->Prepare(selection);
        set(effect->settings);
        return effect;
    };
}

struct Effects : DesignPage {
    // Runs one effect on the last child of the root, so a test adds its object last or gathers
    // several in one group. False means that the effect refused to commit, which a caller may
    // expect.
    bool Commit(const ::Setup& setup)
    {
        Select(ObjectLinks{root.Children().back().get()});
        const std::unique_ptr<CVX_VornFx> effect = setup(selection);
        // With the selection empty, Apply has to work from what the effect took in during Prepare.
        selection.Clear();
        effect->Apply();
        // Checked before the curves are fitted, so that a coordinate which isn't finite is found
        // in the raw result.
        EXPECT_TRUE(IsFinite(*effect->CreateResultGroup()));
        effect->FitResultCurves();
        return effect->CommitToDocument();
    }

    CVX_VornObjectImage& AddPicture(CVX_VornObject& parent)
    {
        CVX_Image pixels;
        pixels.Allocate(2, 1, 32);
        // Two pixels of four bytes, the last of which is the opacity: a light opaque pixel and a
        // dark one at 100 of 255.
        std::ranges::copy(std::array<uint8_t, 8>{250, 200, 150, 255, 10, 20, 30, 100}, pixels.pixels.data());
        auto& picture = Add<CVX_VornObjectImage>(parent);
        picture.SetPicture(pixels, WriteSideFiles | TakePictureSize);
        return picture;
    }
};

// Takes a place in inches and returns inches. Just the flattened points count, not the lines
// between them, so the answer can be too large for a place in the middle of a long segment, but
// not too small. Without contours it is infinite.
double DistanceToOutline(const CVX_VornObject& object, Point inches)
{
    double nearest = INFINITY;
    for (const CVX_VornSubpath* contour : ContoursOf(object)) {
        for (const Point point : Flattened(*contour))
            nearest = std::min(nearest, Distance(point / K, inches));
    }
    return nearest;
}

} // namespace

// A square of two inches around (3, 3), and places that its bent outline passes, also between the corners
TEST_F(Effects, BendWholeEdges)
{
    // In the perspective case, turning by 60 degrees about Y halves the width to 1, and turning by
    // 90 about Z then lays that side upright: the square ends at 2 to 4 by 2.5 to 3.5. The other
    // order would miss these places. In the 3D case a corner lies cos 30 = 0.866 and 1 from the
    // center; the near side grows by 1 / (1 - 0.5) = 2 to (1.732, 2), the far side shrinks by 1 /
    // (1 + 0.5) to (0.577, 0.667).
    const struct {
        const char* what;
        ::Setup setup;
        // For the bridge, a height of 4 about the center reaches from 1 to 5. A top offset of 1
        // over a half width of 1 is a half circle around (3, 1), which passes (3, 0) and, at 45
        // degrees, (3.707, 0.293). The straight roof dips to 2.5 in its middle, so halfway to the
        // corner it is at 2.25.
        std::vector<Point> places;
    } cases[] = {
        {"perspective", Prepared<CVX_VornFxPerspective>([](auto& s) { s.Y = 60, s.Z = 90; }), {{2, 3.5}, {4, 2.5}}},
        {"3D",
         Prepared<CVX_VornFx3dRotate>([](auto& s) { s.Y = 30, s.Perspective = 150; }),
         {{4.732, 5}, {2.423, 3.667}}},
        {"crawl", Prepared<CVX_VornFxTitleCrawl>(), {{3.75, 2.25}, {4.5, 4.5}, {4, 3}}},
        {"can", Prepared<CVX_VornFxTunaCan>(), {{3, 2.191}, {3.868, 2.117}}},
        {"wave", Prepared<CVX_VornFxWave>([](auto& s) { s.Cycles = 1; }), {{2.25, 2.2}, {2.75, 1.8}}},
        {"barrel",
         Prepared<CVX_VornFxBarrelDistortion>([](auto& s) { s.Threshold = 50; }),
         {{2.495, 3}, {3, 3.505}, {2, 2}}},
        {"sphere", Prepared<CVX_VornFxSphericalMap>([](auto& s) { s.Threshold = -50; }), {{2, 3}, {2.49, 2.49}}},
        {"bulge",
         Prepared<CVX_VornFxBulge>([](auto& s) {
             // CoupleEdges comes last, as it works with the offsets and the mode set before it.
             // Top and bottom both move up by 0.5, to 1.5 and 3.5; the left edge moves in by 0.25,
             // and the corners stay.
             s.top.offset = 0.5, s.left.offset = -0.25, s.top_bottom = decltype(s.top_bottom)::Together,
             s.CoupleEdges();
         }),
         {{3, 1.5}, {3, 3.5}, {2.25, 3}, {4, 2}}},
        {"bridge",
         Prepared<CVX_VornFxBridgeWarp>([](auto& s) { s.top_offset = 1, s.height = 4; }),
         {{3, 0}, {3.707, 0.293}, {3, 4.9}, {2, 5}}},
        {"roof",
         Prepared<CVX_VornFxBridgeWarp>([](auto& s) { s.top_offset = -0.5, s.straight = true; }),
         {{3, 2.5}, {3.5, 2.25}}},
    };
    for (const auto& each : cases) {
        // The distance is measured over the whole root, so an outline left from the previous case
        // could satisfy this one.
        root.RemoveAllChildren();
        Add(root, MakeRectangle(2, 2, 2, 2));
        ASSERT_TRUE(Commit(each.setup));
        for (const Point place : each.places)
            EXPECT_LT(DistanceToOutline(root, place), 0.012) << each.what << " " << place.x << " " << place.y;
        EXPECT_TRUE(ContoursOf(root).at(0)->closed);
        // Compared as text, because equal literals need not have equal addresses. The limit shows
        // that curves were fitted instead of leaving many short lines.
        if (each.what != std::string_view("sphere")) { // a staircase
            EXPECT_LT(root.CountPoints(true), 80) << each.what;
        }
    }
}

TEST_F(Effects, NothingIsLostAtTheLimitsOfTheirFormulas)
{
    // Each setup sits at an edge of its formula, such as a plane seen edge on, an angle of zero or
    // an arch far smaller than the line. A slant height of 0.375 still works while 0.3 is refused
    // below: the slant of a cone can't be shorter than the difference of its radii.
    const ::Setup setups[] = {
        Prepared<CVX_VornFx3dRotate>([](auto& s) { s.Y = 90, s.Perspective = 100; }),
        Prepared<CVX_VornFxTitleCrawl>([](auto& s) { s.Height = 1; }),
        Prepared<CVX_VornFxTitleCrawl>([](auto& s) { s.Angle = 0; }),
        Prepared<CVX_VornFxRandomEdge>([](auto& s) { s.Threshold = 0.5; }),
        Prepared<CVX_VornFxBarrelDistortion>(),
        Prepared<CVX_VornFxSphericalMap>(),
        Prepared<CVX_VornFxBulge>([](auto& s) { s.top.offset = s.left.offset = 1; }),
        Prepared<CVX_VornFxBridgeWarp>(),
        Prepared<CVX_VornFxArch>([](auto& s) { s.x_diameter = s.y_diameter = 0.01; }),
        Prepared<CVX_VornFxWrapper>([](auto& s) { s.slant_height = 0.375; }),
        Prepared<CVX_VornFxCastShadow>([](auto& s) { s.light_y = 0; }),
    };
    for (const ::Setup& setup : setups) {
        // A diagonal, a level and an upright line, since a formula may collapse one direction and
        // keep the others. More than one point has to remain of each.
        for (const Point far : {Point{4, 4}, {4, 2}, {2, 4}}) {
            root.RemoveAllChildren();
            Add(root, MakeLine({{2, 2}, far}));
            ASSERT_TRUE(Commit(setup));
            EXPECT_TRUE(IsFinite(root));
            EXPECT_GT(root.CountPoints(true), 1) << &setup - setups;
        }
    }
    // Points that aren't finite must not spoil the bounds, which here span just (0, 0) and (1, 1).
    Add(root, MakeLine({{0, 0}, {NAN, 1}, {INFINITY, 0}, {1, 1}}));
    CVX_VornPathList mapped;
    TranslatePathList(root.Children().back()->Path(), std::identity(), mapped);
    EXPECT_EQ(mapped.outlineBounds, (Bounds{0, 0, K, K}));
    // A refused commit has to leave the object as it was.
    Add(root, MakeRectangle(0, 0, 1, 1));
    EXPECT_FALSE(Commit(Prepared<CVX_VornFxWrapper>([](auto& s) { s.slant_height = 0.3; }))) << "there is no such cone";
    ExpectBounds(*root.Children().back(), {0, 0, 1, 1});
}

TEST_F(Effects, ResultsTakeThePlacesOfTheirSourcesAndPicturesStay)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    // The fill colors 1 and 2 serve as marks, by which the objects are recognized after they have
    // been replaced.
    Add(group, Filled(MakeCircle(1, 1, 1), 1));
    auto& picture = AddPicture(group);
    Add(group, Filled(MakeText(L"a b", 3, 1), 2)).name = L"Words";
    group.Translate(2, 2, StoreMatrix);
    const Bounds before = InUnits(group.GetBounds());
    // This effect replaces objects inside their group: the order, name and fill stay, and the
    // picture is the very same object. The text becomes a group.
    Commit(Prepared<CVX_VornFxPerspective>());
    ASSERT_EQ(group.Children().size(), 3u);
    EXPECT_EQ(group.GetChild(1), &picture);
    EXPECT_TRUE(group.GetChild(2)->name == L"Words" && group.GetChild(2)->GetType() == CVX_VornObjectType::Group);
    EXPECT_EQ(FillOf(*group.GetChild(2)), 2u);
    ExpectRoughBounds(group, before);

    // This effect moves its result out into a new group beside the old one, in which just the
    // picture remains.
    Commit(Prepared<CVX_VornFxBarrelDistortion>());
    EXPECT_EQ(group.Children().size(), 1u);
    const CVX_VornObject& bent = *root.GetChild(1);
    EXPECT_TRUE(bent.name == L"<barreldistort>" && FillOf(*bent.GetChild(0)) == 1 && FillOf(*bent.GetChild(2)) == 2);
    EXPECT_LT(Distance(bent.GetBounds().Center() / K, before.Center()), 0.005);
}

TEST_F(Effects, GradientsBendWithTheirObjects)
{
    const auto add_square = [&] {
        auto& square = Add(root, MakeRectangle(1, 1, 2, 2));
        const CVX_VornGradient gradient; // from left to right
        square.SetFillType(FillType::Gradient);
        square.SetGradient(&gradient, &square.GetBounds());
    };
    add_square();
    // After a quarter turn the gradient runs along y over the full 2 inches. Its sense is left
    // open, hence the absolute value.
    Commit(Prepared<CVX_VornFxPerspective>([](auto& s) { s.Z = 90; }));
    const GradientGeometry& bent = root.GetChild(0)->EditGradient()->displayed;
    EXPECT_NEAR(std::abs(bent.end.y - bent.start.y), 2 * K, 0.1);
    EXPECT_NEAR(bent.end.x, bent.start.x, 0.1);

    root.RemoveAllChildren();
    add_square();
    root.GetChild(0)->EditGradient()->SetEndPoints(3, 2, 1, 2); // as one drags it
    // A circle of diameter 2 / 3.1416 has a circumference of 2, the width of the square, so the
    // arch closes to a full ring. Both ends of the bent gradient line would meet at one place
    // there; instead the gradient spans the width of the ring, still from right to left.
    Commit(Prepared<CVX_VornFxArch>([](auto& s) { s.x_diameter = s.y_diameter = 2 / 3.1416; }));
    const GradientGeometry& ring = root.GetChild(0)->GetChild(0)->EditGradient()->displayed;
    EXPECT_NEAR(ring.start.x - ring.end.x, root.GetChild(0)->GetWidth() * K, 1) << "once across, the same way";
}

TEST_F(Effects, WhatAClipHidesFarAwayIsNotFoldedOntoWhatIsSeen)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    // The circle, added last, is the clip and shows x from 2.5 to 3.5. The rectangle goes far
    // beyond it, and the three places tested below lie inside the circle.
    Add(group, MakeRectangle(0, 1, 7, 4));
    Add(group, MakeCircle(3, 3, 0.5));
    group.SetClipMode(ClipMode::Path);
    Commit(Prepared<CVX_VornFxTunaCan>());
    for (const double x : {2.6, 3.0, 3.4})
        EXPECT_TRUE(Covers(*group.GetChild(0), {x, 3}));
}

TEST_F(Effects, ArchAndConeKeepLengthsAlongTheirLines)
{
    // The width is half the circumference of a circle of diameter 2, so the bottom edge becomes
    // the inner arc of radius 1 and the top edge an arc of radius 1.5. That makes the total width
    // 3.
    Add(root, MakeRectangle(1, 1, 3.1416, 0.5));
    Commit(Prepared<CVX_VornFxArch>([](auto& s) { s.x_diameter = 2; }));
    EXPECT_NEAR(AreaOf(root), 3.1416 / 2 * (1.5 * 1.5 - 1), 0.01) << "half a ring, without a tear at its top";
    EXPECT_NEAR(root.GetChild(0)->GetWidth(), 3, 0.01);

    // A cup that widens upwards, one that widens downwards, and a straight one, whose pattern has
    // no finite radius. The side of a cone has the area of its mean circumference times its slant
    // height: for 2.25 and 1.5 that is 5.89 * 2.25 = 13.25.
    for (const auto [top, bottom] : {std::array{2.25, 1.5}, {1.5, 2.25}, {2, 2}}) {
        root.RemoveAllChildren();
        const double around = 3.14159 * (top + bottom) / 2;
        Add(root, MakeRectangle(1, 1, around, 2.25)); // just fills the cup
        Commit(Prepared<CVX_VornFxWrapper>([&](auto& s) { s.top_diameter = top, s.bottom_diameter = bottom; }));
        const CVX_VornObject &design = *root.GetChild(0)->GetChild(0), &pattern = *root.GetChild(0)->GetChild(1);
        EXPECT_NEAR(AreaOf(pattern), around * 2.25, 0.01);
        ExpectRoughBounds(design, InUnits(pattern.GetBounds()));
        // Looks just below the highest level, in the middle. With the wider end on top the pattern
        // arches upwards and is highest there; with the wider end below, its upper edge sags and
        // the place stays empty.
        EXPECT_EQ(Covers(pattern, {1 + around / 2, pattern.GetTop() + 0.05}), top >= bottom);
    }
}

TEST_F(Effects, SyncedBridgeEdgesShareTheirCenter)
{
    Select({&Add(root, MakeRectangle(0, 0, 2, 1))});
    CVX_VornFxBridgeWarp warp;
    warp.Prepare(selection);
    // With a half width of 1 the radius is (1 + 0.0625) / 0.5. The center lies 1.875 below the top
    // edge, thus 0.875 below the bottom edge at a height of 1. A circle around it through the
    // bottom corners rises 1.3288 - 0.875 = 0.4538 above that edge.
    warp.settings.top_offset = 0.25; // a radius of 2.125
    warp.SyncBottomOffset();
    EXPECT_NEAR(warp.settings.bottom_offset, std::hypot(1, 0.875) - 0.875, 1e-9);
    warp.SyncTopOffset();
    EXPECT_NEAR(warp.settings.top_offset, 0.25, 1e-9);
}

TEST_F(Effects, ARandomEdgeStaysNearTheOutline)
{
    Add(root, MakeRectangle(1, 1, 2, 2));
    Commit(Prepared<CVX_VornFxRandomEdge>());
    ExpectRoughBounds(root, {1 - 3 / K, 1 - 3 / K, 3 + 6 / K, 3 + 6 / K});
    // The plain square has a perimeter of 8, so the edge has to be clearly jagged although it
    // strays by a few units at most.
    EXPECT_GT(LengthOf(root), 12);
}

TEST_F(Effects, ADropShadowLeavesOutTheForegroundAndItsGap)
{
    Select({&Add(root, MakeRectangle(1, 1, 1, 1)), &Add(root, MakeRectangle(2, 1, 1, 1))});
    CVX_VornFxDropShadow shadow;
    ASSERT_TRUE(shadow.Prepare(selection));
    // Apply has to run again after a change of settings, before the result is created anew.
    const auto area = [&] { return shadow.Apply(), AreaOf(*shadow.CreateResultGroup()); };
    // The squares share an edge, and their joint shadow has the area of both.
    EXPECT_NEAR(area(), 2, 0.001);
    ExpectRoughBounds(*shadow.CreateResultGroup(), {1.1, 1.1, 3.1, 2.1});
    shadow.settings.remove_foreground = true;
    // The shadow lies 0.1 to the right and below, so the foreground covers 1.9 by 0.9 of it and
    // 0.29 remains.
    EXPECT_NEAR(area(), 2 - 1.9 * 0.9, 0.001);
    shadow.settings.inset = 0.05;
    // The gap widens what is cut away by 0.05 on each side, which takes 1.95 by 0.95 from the
    // shadow.
    EXPECT_NEAR(area(), 2 - 1.95 * 0.95, 0.001);
    EXPECT_EQ(FillOf(*shadow.CreateResultGroup()), ShadowGray().ToColorRef());
}

TEST_F(Effects, TheShadowOfALineIsALine)
{
    auto& balloon = Add(root, MakeCircle(2, 2, 1));
    auto& string = Add(root, MakeLine({{2, 2}, {3, 4}, {2, 6}}));
    // The bent line would enclose a triangle if it were filled, so its shadow must not gain a fill
    // either.
    string.SetFillType(FillType::None);
    Select({&balloon, &string});
    CVX_VornFxDropShadow dropped;
    CVX_VornFxCastShadow cast;
    for (CVX_VornFx* effect : {static_cast<CVX_VornFx*>(&dropped), static_cast<CVX_VornFx*>(&cast)}) {
        ASSERT_TRUE(effect->Prepare(selection) && effect->Apply());
        const ObjectPtr shadow = effect->CreateResultGroup();
        ASSERT_EQ(shadow->Children().size(), 2u);
        EXPECT_TRUE(shadow->GetChild(0)->HasFill());
        EXPECT_FALSE(shadow->GetChild(1)->HasFill());
        const std::vector<Point> shown = ShownPoints(*shadow);
        // Geometry computed afresh has to give the same points, or the shadow would look different
        // once reopened.
        shadow->RefreshGeometry(0); // as when a document is read
        EXPECT_LT(FarthestApart(ShownPoints(*shadow), shown), 1e-6);
    }
    Select({&string});
    ASSERT_TRUE(dropped.Prepare(selection) && dropped.Apply());
    EXPECT_EQ(ValueOf(*dropped.CreateResultGroup(), &CVX_VornObject::GetStrokeColor).ToColorRef(),
              ShadowGray().ToColorRef());
}

TEST_F(Effects, ADropShadowHoldsNothingThinnerThanABladeCuts)
{
    Select({&Add(root, MakeText(L"Rag8%k", 1, 1))});
    CVX_VornFxDropShadow shadow;
    ASSERT_TRUE(shadow.Prepare(selection));
    shadow.settings.remove_foreground = true;
    for (const double offset : {0.01, 0.03, 0.1}) {
        shadow.settings.x_offset = shadow.settings.y_offset = offset;
        ASSERT_TRUE(shadow.Apply());
        const ObjectPtr result = shadow.CreateResultGroup();
        EXPECT_FALSE(ContoursOf(*result).empty());
        for (const CVX_VornSubpath* contour : ContoursOf(*result)) {
            const std::vector<Point> corners = Flattened(*contour);
            double area = 0, length = 0;
            for (size_t i = 0; i < corners.size(); ++i) {
                const Point next = corners[(i + 1) % corners.size()];
                area += Cross(corners[i], next) / 2;
                length += Distance(corners[i], next);
            }
            // Twice the area over the perimeter is the mean width of a thin strip: 1 by 0.002
            // inches gives 0.004 / 2.004, just under 0.002. The area is signed by direction, hence
            // the absolute value.
            EXPECT_GT(2 * std::abs(area) / length, 0.0019 * K) << offset;
        }
    }
}

TEST_F(Effects, AnExtrusionCoversAllThatItsObjectsPassOver)
{
    // A sweep adds to the square what its sides pass over: a shift by 0.5 both ways gives 1 + 0.5
    // + 0.5 = 2. The level line gains just from the downward part, 0.5.
    const ObjectPtr square = MakeRectangle(1, 1, 1, 1), line = MakeLine({{0, 0}, {1, 0}});
    EXPECT_NEAR(AreaOf(*BuildExtrusion({square.get()}, {})), 2, 0.001);
    EXPECT_NEAR(AreaOf(*BuildExtrusion({square.get()}, {.remove_foreground = true})), 1, 0.001);
    EXPECT_NEAR(AreaOf(*BuildExtrusion({line.get()}, {})), 0.5, 0.001);
    // The shift is the offset times the depth, here 20 * 20 = 400 to the right.
    ExpectRoughBounds(*BuildExtrusion({square.get()}, {.x_offset = 20, .depth = 20}), {1, 1, 402, 22});
    // In perspective, a depth of 1 halves the far copy and its shift: its center moves from 1.5 to
    // 3, and its half width of 0.25 ends at 3.25.
    ExpectRoughBounds(
        *BuildExtrusion({square.get()}, {.x_offset = 3, .y_offset = 0, .depth = 1, .use_perspective = true}),
        {1, 1, 3.25, 2});

    const ObjectPtr ring = MakeText(L"O", 1, 1);
    const ShapePtr solid = BuildExtrusion({ring.get()}, {.x_offset = 0.4, .y_offset = 0});
    EXPECT_EQ(solid->CountSubpaths(false), 2) << "one can still look through it";
    EXPECT_NEAR(solid->GetWidth(), ring->GetWidth() + 0.2, 0.005);
}

TEST_F(Effects, ABlurredOutlineLiesOverItsObjects)
{
    const ObjectPtr a = MakeRectangle(0.1, 0.2, 2, 1), b = MakeCircle(4, 1, 0.5);
    const ObjectPtr outline = With<CVX_VornObjectUtilsBlurTrace>({a.get(), b.get()}).Trace();
    ASSERT_NE(outline, nullptr);
    EXPECT_EQ(outline->CountSubpaths(true), 2);
    ExpectRoughBounds(*outline, {0.1, 0.2, 4.5, 1.5}, 0.025);
    EXPECT_FALSE(Covers(*outline, {0.1, 0.2})) << "corners are rounded";
    // Something this large gives no outline but a null result. The temporary rectangle lives until
    // the end of the whole expression, so its raw pointer is valid during Trace.
    EXPECT_EQ(With<CVX_VornObjectUtilsBlurTrace>({MakeRectangle(0, 0, 400, 400).get()}).Trace(), nullptr);
}

TEST_F(Effects, OutlinesFollowWhatIsSeenOfAPicture)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    CVX_VornObject& disc = AddPictureOfDisc(group);
    group.Translate(3, 2, StoreMatrix);
    for (const bool fabric : {false, true}) {
        const ShadowLayerSettings settings = {.size = 0.1, .join = OffsetJoin::Round, .fabric = fabric};
        const ObjectPtr around = ShadowLayerMaker({&group}).BuildShadow(settings, true);
        ASSERT_NE(around, nullptr);
        EXPECT_EQ(around->CountSubpaths(true), 1);
        ExpectRoughBounds(*around, {2.9, 1.9, 5.1, 4.1}, 0.03);
        // The disc has its center at (4, 3) and a radius of 1. A dent in the outline would bring a
        // point closer than 1.1.
        EXPECT_NEAR(DistanceToOutline(*around, {4, 3}), 1.1, 0.03) << "a circle";
    }
    // Added after the move, yet the rectangle still takes part in it: it lies at 3.5 to 4.5 by 2.5
    // to 3.5 on the page. As the last child it then clips the disc.
    Add(group, MakeRectangle(0.5, 0.5, 1, 1));
    group.SetClipMode(ClipMode::Path);
    ExpectRoughBounds(*ShadowLayerMaker({&group}).BuildShadow({.size = 0.1}, true), {3.4, 2.4, 4.6, 3.6}, 0.01);
    group.SetClipMode(ClipMode::None);
    // Now the rectangle is not a clip but the one visible object, which has to give the same
    // bounds.
    disc.SetVisible(false);
    ExpectRoughBounds(*ShadowLayerMaker({&group}).BuildShadow({.size = 0.1}, true), {3.4, 2.4, 4.6, 3.6}, 0.01);
}

TEST_F(Effects, AFabricOutlineIsSmoothOnLargeCurves)
{
    Add(root, MakeCircle(5, 5, 4));
    CVX_VornObjectUtilsBlurTrace tracer;
    tracer.AddObjects({root.GetChild(0)});
    const ObjectPtr traced = tracer.Trace();
    const ObjectPtr outline = ShadowLayerMaker({root.GetChild(0)})
                                  .BuildShadow({.size = 0.25, .join = OffsetJoin::Round, .fabric = true}, true);
    for (const CVX_VornObject* object : {traced->GetChild(0), outline.get()}) {
        ASSERT_EQ(object->Path().Subpaths().size(), 1u);
        const CVX_VornSubpath& contour = *object->Path().Subpaths().front();
        std::vector<Point> points;
        contour.FlattenByLength(points, 4);
        double sharpest = 0;
        for (size_t i = 2; i < points.size(); i++) {
            // The cross product of two unit vectors is the sine of the turn between them. Steps of
            // a unit or less are passed over, since their direction says little.
            const Point way = Normalized(points[i] - points[i - 1]), before = Normalized(points[i - 1] - points[i - 2]);
            if (Distance(points[i], points[i - 1]) > 1 && Distance(points[i - 1], points[i - 2]) > 1)
                sharpest = std::max(sharpest, std::abs(std::asin(way.x * before.y - way.y * before.x)));
        }
        EXPECT_LT(sharpest * 180 / 3.14159, 1.5) << "a circle turns by 0.6 degrees in that length";
        EXPECT_LT(contour.Points().size(), 120u);
    }
}

TEST_F(Effects, FilteredPicturesKeepTheirPlaceAndTheirTransparency)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    auto& picture = AddPicture(group);
    group.Translate(1, 2, StoreMatrix);
    // The turned group checks that a filter changes the pixels without touching the matrices above
    // the picture.
    group.RotateAboutCenter(30);
    const Bounds before = InUnits(picture.GetBounds());
    Select({&group});
    const auto commit = [&](CVX_VornImageFx& effect) {
        effect.Prepare(selection);
        effect.Apply();
        ExpectBounds(*effect.GetPreviews().at(0), before);
        EXPECT_TRUE(effect.CommitToDocument());
        ExpectBounds(picture, before);
        CVX_Image pixels;
        picture.LoadImage(pixels);
        return std::vector<int>(pixels.pixels.begin(), pixels.pixels.end());
    };
    CVX_VornImageFxGrayscale gray;
    gray.settings.method = GreyMethod::Maximum;
    const std::vector<int> grays = commit(gray);
    // The largest channel of the first pixel is 250, and one level is allowed for rounding. Bytes
    // 3 and 7 are the opacities.
    EXPECT_TRUE(grays[2] >= 249 && grays[3] == 255 && grays[7] == 100);
    // This filter works on the gray picture which the first commit left behind, and still keeps
    // the opacity of 100.
    CVX_VornImageFxBlackWhite black_white;
    EXPECT_EQ(commit(black_white), (std::vector{255, 255, 255, 255, 0, 0, 0, 100}));
}

TEST_F(Effects, BrightnessShiftsGraysAndHalftonesKeepTheirMean)
{
    auto& picture = Add<CVX_VornObjectImage>(root);
    Select({&picture});
    const auto filter = [&](CVX_VornImageFx& effect, uint8_t gray) {
        CVX_Image pixels;
        pixels.Allocate(64, 64, 24);
        std::ranges::fill(pixels.pixels, gray);
        picture.SetPicture(pixels, WriteSideFiles | TakePictureSize);
        effect.Prepare(selection);
        effect.Apply();
        EXPECT_TRUE(effect.CommitToDocument() && picture.LoadImage(pixels));
        return std::vector<int>(pixels.pixels.begin(), pixels.pixels.end());
    };
    // Contrast scales the distance from 127: at 100 it doubles, 127 - 2 * 27 = 73, and at -100 it
    // vanishes. A brightness of 50 adds half of 127, cut to 63, and -100 ends at black.
    for (const auto [brightness, contrast, wanted] :
         {std::array{0, 0, 100}, {50, 0, 163}, {-100, 0, 0}, {0, 100, 73}, {0, -100, 127}}) {
        CVX_VornImageFxBrightness effect;
        effect.settings = {brightness, contrast};
        EXPECT_EQ(filter(effect, 100).at(0), wanted) << brightness << " " << contrast;
    }

    std::vector<CVX_VornImageFxHalftoneSettings> screens = {{.matrix = 2}, {.matrix = 4}};
    for (int pattern = 0; pattern < 4; ++pattern)
        screens.push_back({.pattern = DitherPattern(pattern)});
    for (int kernel = 0; kernel < 3; ++kernel)
        screens.push_back({.kind = HalftoneMode::ErrorDiffusion, .kernel = HalftoneKernel(kernel)});
    for (size_t i = 0; i < screens.size(); ++i) {
        for (const uint8_t gray : {0, 64, 192, 255}) {
            CVX_VornImageFxHalftone effect;
            effect.settings = screens[i];
            const std::vector<int> dots = filter(effect, gray);
            const auto white = std::ranges::count(dots, 255);
            EXPECT_EQ(white + std::ranges::count(dots, 0), std::ssize(dots));
            // The share of white dots has to give back the gray, so about a quarter are white for
            // 64. Pure black and white must be exact, as 0 and 255 leave no remainder.
            EXPECT_NEAR(255.0 * double(white) / double(dots.size()), gray, gray % 255 ? 16 : 0) << i;
        }
    }
}

TEST_F(Effects, CopiesFollowAPath)
{
    using Settings = CVX_ObjectOnPathSettings;
    const ObjectPtr line = MakeLine({{1, 5}, {11, 5}}), down = MakeLine({{5, 0}, {5, 10}}),
                    circle = MakeCircle(5, 5, 2);
    const ObjectPtr bar = MakeRectangle(20, 20, 1, 0.5);
    const auto place = [&](const ObjectPtr& path, const Settings& settings) {
        return With<CVX_VornObjectUtilsObjectOnPath>({path.get(), bar.get()}).PlaceOnPath(settings);
    };
    // Copies of width 1 with gaps of 0.2 fit eight times into the length of 10. They are spread to
    // steps of 10 / 8 = 1.25, so the last one reaches from 9.75 to 10.75.
    const ObjectPtr filled = place(line, {.RepeatMode = Settings::Repeat::FillLength, .Spacing = 0.2});
    EXPECT_EQ(filled->Children().size(), 8u);
    ExpectBounds(*filled, {1, 4.75, 10.75, 5.25});
    ExpectBounds(*place(line, {.Count = 2, .Alignment = Settings::Edge::Top, .StartOffset = 1, .Offset = 2}),
                 {2, 3, 5, 3.5});
    ExpectBounds(*place(line, {.Count = 1, .StretchToLength = true}), {1, 4.75, 11, 5.25});
    // The reversed path starts at x = 11 and turns the copy upside down, so its bottom edge lies
    // on the line and its body below.
    ExpectBounds(*place(line, {.Alignment = Settings::Edge::Bottom, .ReversePath = true}), {10, 5, 11, 5.5});
    // An offset beyond the path's length of 10 is held at the end, where the middle of the copy
    // comes to lie.
    ExpectBounds(*place(down, {.StartOffset = 50}), {4.75, 9.5, 5.25, 10.5});
    ExpectBounds(*place(down, {.FollowOrientation = false}), {4.5, 0.25, 5.5, 0.75});
    // A gap of -1 cancels the width of the bar, so no number of copies would fill the path. With
    // the next value the step is 0.00001, which would take a million copies; both are refused.
    EXPECT_EQ(place(line, {.RepeatMode = Settings::Repeat::FillLength, .Spacing = -1}), nullptr);
    EXPECT_EQ(place(line, {.RepeatMode = Settings::Repeat::FillLength, .Spacing = -0.99999}), nullptr);

    // The bar is 0.5 high and centered on the circle of radius 2, so the warped copies form a ring
    // from 1.75 to 2.25.
    Settings ring = {.Count = 5, .StretchToLength = true, .WarpToPath = true};
    EXPECT_NEAR(AreaOf(*place(circle, ring)), 3.1416 * (2.25 * 2.25 - 1.75 * 1.75), 0.02);
    ring.Crop = Settings::CutAway::Outside;
    // The negative gap makes neighbors overlap, so that welding joins them and the shared parts
    // count once in the area.
    ring.Spacing = -0.1;
    ring.Weld = true;
    const ObjectPtr welded = place(circle, ring);
    EXPECT_TRUE(welded->name == L"<Union>");
    EXPECT_NEAR(AreaOf(*welded), 3.1416 * (2 * 2 - 1.75 * 1.75), 0.02);
}
