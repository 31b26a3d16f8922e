/*
 * Checks how letters sit on a path: their angle, start offset, alignment, reloading, and what
 * happens once the path is stretched or taken away. Build puts a shape and a text into one group,
 * Type from typing.h adds glyphs to the text, and the tests read back angles, origins or outline
 * points. The group owns both children, so path and text are plain pointers into it. They are null
 * until Build has run, or until a test sets text itself.
 */
#include "document/objects/group_path.h"
#include "typing.h"

namespace {

// A shape of lines, in inches, with a text along it
struct LettersOnPath : testing::Test {
    void Build(const std::vector<Point>& corners)
    {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        for (const Point corner : corners)
            shape->Path().LineTo(corner * K);
        shape->Path().EndSubpath();
        path = &Add(*group, std::move(shape));
        text = &Add<CVX_VornObjectGroupTextPath>(*group);
        group->SetStartLength(0);
    }

    std::unique_ptr<CVX_VornObjectGroupPath> group = std::make_unique<CVX_VornObjectGroupPath>();
    CVX_VornObjectShape* path = nullptr;
    CVX_VornObjectGroupTextPath* text = nullptr;
};

// Reads the direction of the letter's x axis from its own matrix, without the matrices of its
// parents. With m00 = 0 and m01 = 1 the result is 90.
double AngleOf(const CVX_VornObjectGlyph& letter)
{
    const CVX_Matrix3x3& matrix = letter.GetMatrix();
    return std::atan2(matrix.m01, matrix.m00) * 180 / 3.14159265358979;
}

} // namespace

TEST_F(LettersOnPath, TurnsWithThePath)
{
    // Two inches along x, then five along y. Fifteen letters are enough to carry the last one
    // round the corner, where x stays 2.
    Build({{0, 0}, {2, 0}, {2, 5}});
    Type(*text, L"iiiiiiiiiiiiiii");
    EXPECT_NEAR(AngleOf(Letter(*text, 0)), 0, 1e-9);
    EXPECT_NEAR(AngleOf(Letter(*text, 14)), 90, 1e-9);
    EXPECT_NEAR(OriginOf(Letter(*text, 14)).x, 2, 1e-9);

    // The first line now runs from (0, 1) to (2, 0), and atan2(-1, 2) is -26.565 degrees. The
    // letters are expected to follow without further typing.
    path->Path().Subpaths()[0]->FirstPoint()->Place({0, K}); // a node is dragged
    path->Path().UpdateBoundsAndNotify();
    EXPECT_NEAR(AngleOf(Letter(*text, 0)), -26.565, 1e-3);
}

TEST_F(LettersOnPath, StartsWhereItIsTold)
{
    Build({{0, 0}, {8, 0}});
    EXPECT_FALSE(text->SetStartOffset(-1));
    EXPECT_TRUE(text->SetStartOffset(0));
    EXPECT_TRUE(text->SetStartOffset(K));
    Type(*text, L"ab");
    EXPECT_NEAR(OriginOf(Letter(*text, 0)).x, 1, 1e-9);

    // Whatever happens to the group: copied, turned, scaled, mirrored, baked.
    ObjectPtr copy = group->Clone();
    auto& copied = dynamic_cast<CVX_VornObjectGroupTextPath&>(*copy->GetChild(1));
    EXPECT_EQ(copied.GetStartOffset(), K);
    EXPECT_LT(FarthestApart(ShownPoints(copied), ShownPoints(*text)), 1e-6);
    // Both groups get the same edits, but the copy alone is baked afterwards. Its offset must then
    // hold the scale itself, 1.5 * K, for the letters to stay in place.
    for (CVX_VornObject* object : {copy.get(), static_cast<CVX_VornObject*>(group.get())}) {
        object->Scale(1.5, -1.5, StoreMatrix);
        object->RotateAboutCenter(30);
    }
    copy->ApplyIdentity(BakePoints);
    EXPECT_NEAR(copied.GetStartOffset(), 1.5 * K, 1e-9);
    EXPECT_LT(FarthestApart(ShownPoints(copied), ShownPoints(*text)), 1e-6);
    // Puts the copy's caret behind its two letters, so that the c lands at the same place in both
    // texts.
    copied.SetCaret(2);
    Type(copied, L"c");
    Type(*text, L"c");
    EXPECT_LT(FarthestApart(ShownPoints(copied), ShownPoints(*text)), 1e-3);
}

TEST_F(LettersOnPath, IsAlignedBehindItsStart)
{
    Build({{0, 0}, {8, 0}});
    text->SetStartOffset(2 * K);
    Type(*text, L"ab");
    text->SetTracking(0.1, true);
    // Right edge of the last letter in inches. The advance in ems equals inches because Type uses
    // size 1 by default, and tracking is left out, so the space behind the last letter must not
    // count.
    const auto right = [&] {
        const CVX_VornObjectGlyph& last = Letter(*text, 1);
        return OriginOf(last).x + last.advance_width / last.em;
    };
    text->SetAlignment(LineAlignment::Right);
    EXPECT_NEAR(right(), 8, 1e-9);
    text->SetAlignment(LineAlignment::Center);
    // The room goes from the start at 2 to the end of the path at 8, so its middle is 5.
    EXPECT_NEAR((OriginOf(Letter(*text, 0)).x + right()) / 2, 5, 1e-9);
}

TEST_F(LettersOnPath, ComesBackFromADocument)
{
    Build({{0, 0}, {2, 0}, {2, 5}});
    text->SetStartOffset(0.5 * K);
    Type(*text, L"along");
    const std::vector<Point> before = ShownPoints(*text);

    CVX_VornObjectGroupPath loaded;
    auto& loaded_text = Add(loaded, Reload(*text));
    // The path joins after the text, and the start length is set later still. The letters must
    // keep their stored places through both steps.
    Add(loaded, path->Clone());
    EXPECT_LT(FarthestApart(ShownPoints(loaded_text), before), 0.02);
    loaded.SetStartLength(0.5 * K);
    EXPECT_LT(FarthestApart(ShownPoints(loaded_text), before), 0.02);
    Type(*text, L"!");
    Type(dynamic_cast<CVX_VornObjectGroupText&>(loaded_text), L"!");
    EXPECT_LT(FarthestApart(ShownPoints(loaded_text), ShownPoints(*text)), 0.02);
}

TEST_F(LettersOnPath, GoesOnStraightWithoutThePath)
{
    Build({{0, 0}, {5, 5}});
    Type(*text, L"ab");
    const Point first = OriginOf(Letter(*text, 0));
    group->RemoveChild(path);
    Type(*text, L"c");
    EXPECT_LT(Distance(OriginOf(Letter(*text, 0)), first), 1e-9);
    EXPECT_NEAR(AngleOf(Letter(*text, 2)), 45, 1e-6);
}

TEST_F(LettersOnPath, StayWhenTheyWereStretchedWithIt)
{
    for (const TransformFlags flags : {TransformFlags(), TransformFlags(BakePoints)}) {
        group = std::make_unique<CVX_VornObjectGroupPath>();
        Add(*group, MakeCircle(2, 2, 2));
        text = &Add<CVX_VornObjectGroupTextPath>(*group);
        group->SetStartLength(K);
        Type(*text, L"Round about");
        group->Scale(1.5, 1, StoreMatrix);
        group->ApplyIdentity(flags);
        const std::vector<Point> before = ShownPoints(*text);
        // A space has no outline, so it makes the text lay itself out again without changing the
        // number of points. Another count would make FarthestApart return INFINITY.
        Type(*text, L" ");
        EXPECT_LT(FarthestApart(ShownPoints(*text), before), 0.01);
    }
}
