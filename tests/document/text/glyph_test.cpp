/*
 * Checks single letters: the tests build glyphs from a character and attributes, change some of
 * them, and read back metrics, matrices and shown points. Literal metrics such as 1540 and 1493
 * are in the font's units, 2048 to the em; divided by 2048 they give user units at size 1. Two of
 * the tests take their letters from a typed text instead, to see them beside others.
 */
#include "document/text/font_cache.h"
#include "testing/disk.h"
#include "typing.h"

TEST(Glyph, TakesOutlineAndMetricsFromItsFont)
{
    const auto letter = MakeGlyph(L'H', Attributes());
    ASSERT_TRUE(letter);
    EXPECT_NEAR(letter->GetAdvance(), 1540 / 2048.0, 1e-12);
    EXPECT_EQ(letter->em_bounds, (Bounds{201, 0, 1339, 1493}));
    EXPECT_EQ(letter->right_bearing, 1540 - 1339);
    EXPECT_EQ(letter->Path().Subpaths().size(), 1u);
    EXPECT_TRUE(letter->Path().Subpaths()[0]->closed);
    // Font units count upwards and the page downwards, so the top of the letter is at -1493 / 2048
    // = -0.729 and its foot at 0.
    ExpectBounds(*letter, {201 / 2048.0, -1493 / 2048.0, 1339 / 2048.0, 0});
    EXPECT_EQ(letter->GetLibrary(), L"DejaVu Sans");
    EXPECT_EQ(MakeGlyph(L'A', Attributes())->Path().Subpaths().size(), 2u);

    EXPECT_EQ(MakeGlyph(L'\t', Attributes())->GetAdvance(), MakeGlyph(L' ', Attributes())->GetAdvance());
    EXPECT_EQ(MakeGlyph(L'\n', Attributes())->GetAdvance(), 0);
    EXPECT_FALSE(MakeGlyph(L'\r', Attributes(1, L"Liberation Sans"))); // though that font has something for it
    // 0x10041 cut to 16 bits would be 0x41, an 'A', so this also catches a lookup that drops the
    // high bits. 0xD83D is half of a surrogate pair and no character by itself.
    for (const wchar_t character : {L'\x1', L'\r', L'\xD83D', L'\x1F600', L'\x10041', L'\xE123'})
        EXPECT_FALSE(MakeGlyph(character, Attributes())) << int(character);
}

TEST(Glyph, IsDrawnBoldOrSlantedWhereTheFontIsNot)
{
    CVX_GlyphAttributes attributes = Attributes();
    attributes.font.bold = true;
    EXPECT_EQ(MakeGlyph(L'H', attributes)->advance_width, 1714); // from the bold file

    const TemporaryFolder folder;
    const CVX_FilePath regular(FromUtf8(FindInstalledFont(L"DejaVu Sans", false, false).file));
    ASSERT_TRUE(regular.CopyTo(CVX_FilePath(folder.Path()), L"own.ttf", false));
    // The copy stands alone in its folder, so no bold or italic file goes with it and the glyph
    // has to thicken or slant the regular outline. For bold that adds 2048 / 24 = 85 units to the
    // width.
    ASSERT_TRUE(attributes.font.CreateFromFile(CVX_FilePath(folder.Path(L"own.ttf"))));
    const Bounds plain = MakeGlyph(L'H', attributes)->em_bounds;
    attributes.font.bold = true;
    const auto bold = MakeGlyph(L'H', attributes);
    EXPECT_NEAR(bold->em_bounds.Width() - plain.Width(), 2048 / 24.0, 2);
    EXPECT_NEAR(bold->advance_width - 1540, 2048 / 24.0, 2);
    attributes.font.bold = false;
    attributes.font.italic = true;
    // The slant moves a point right by 0.2125 of its height, which is 317 units at the top of the
    // H.
    EXPECT_NEAR(MakeGlyph(L'H', attributes)->em_bounds.right - plain.right, 0.2125 * 1493, 1e-6);

    // The letters of fonts for pens are strokes.
    ASSERT_TRUE(regular.CopyTo(CVX_FilePath(folder.Path()), L"strokes.opf", false));
    ASSERT_TRUE(attributes.font.CreateFromFile(CVX_FilePath(folder.Path(L"strokes.opf"))));
    const auto stroke = MakeGlyph(L'H', attributes);
    // The file holds the same font as before; its extension alone makes the outline open. The 12
    // corners of an H stay 12 nodes.
    EXPECT_FALSE(stroke->Path().Subpaths()[0]->closed);
    EXPECT_EQ(stroke->Path().CountNodes(), 12u);
}

TEST(Glyph, CanBeAsHighAsACapital)
{
    CVX_GlyphAttributes attributes = Attributes(2);
    const double width = MakeGlyph(L'H', attributes)->GetWidth();
    // Size 2 now means the height of a capital instead of the em. CapitalHeight stretches just
    // upwards; CapitalProportional enlarges the width too, by 2048 / 1493 = 1.37.
    attributes.sizing = TextSizing::CapitalHeight;
    auto letter = MakeGlyph(L'H', attributes);
    EXPECT_NEAR(letter->GetHeight(), 2, 1e-9);
    EXPECT_NEAR(letter->GetWidth(), width, 1e-9);
    attributes.sizing = TextSizing::CapitalProportional;
    letter = MakeGlyph(L'H', attributes);
    EXPECT_NEAR(letter->GetHeight(), 2, 1e-9);
    EXPECT_NEAR(letter->GetWidth(), width * 2048 / 1493, 1e-9);
}

TEST(Glyph, TurnsAboutTheMiddleOfItsCell)
{
    CVX_VornObjectGroupText text;
    Type(text, L"ab");
    CVX_VornObjectGlyph& letter = Letter(text, 1);
    const Bounds cell = letter.GetHiliteBox().GetBounds();
    const std::vector<Point> upright = ShownPoints(letter);
    letter.RotateAboutPivot(90, 90, 0);
    const std::vector<Point> turned = ShownPoints(letter);
    for (size_t i = 0; i < upright.size(); ++i) { // counter-clockwise
        const Point from_center = upright[i] - cell.Center();
        EXPECT_LT(Distance(turned[i], cell.Center() + Point{from_center.y, -from_center.x}), 1e-6);
    }
    // The angle is absolute, so the same call again turns nothing further.
    letter.RotateAboutPivot(90, 90, 0);
    EXPECT_LT(FarthestApart(ShownPoints(letter), turned), 1e-9);
    EXPECT_LT(FarthestApart(ShownPoints(*letter.ToShape()), turned), 1e-9);

    letter.SetRotateType(RotateType::Skew);
    const ObjectPtr copy = letter.Clone();
    EXPECT_EQ(ShownPoints(*copy), turned);
    EXPECT_EQ(copy->GetRotateType(), RotateType::Skew);
    EXPECT_NE(copy->GetId(), letter.GetId());
    const auto& same = dynamic_cast<const CVX_VornObjectGlyph&>(*copy);
    EXPECT_TRUE(same.font.Equals(letter.font));
    EXPECT_EQ(same.GetHiliteBox().GetBounds(), letter.GetHiliteBox().GetBounds());
}

TEST(Glyph, FitsOutlinesThatDontFollowFromTheirMatrices)
{
    const auto letter = MakeGlyph(L'g', Attributes());
    const CVX_Matrix3x3 right = letter->outline_matrix;
    letter->FitOutlineMatrix();
    EXPECT_EQ(letter->outline_matrix, right);
    letter->outline_matrix = {1, 0, 0, 0, 1}; // the points aren't in the font's units
    letter->FitOutlineMatrix();
    EXPECT_NEAR(letter->outline_matrix.m00, right.m00, 1e-9);
    EXPECT_NEAR(letter->outline_matrix.m11, right.m11, 1e-9);
    EXPECT_LT(Length(letter->outline_matrix.Map({})), 1e-6);

    CVX_Matrix3x3 turn;
    turn.Rotate(30);
    letter->SetMatrix(turn, StoreMatrix);
    // Baking moves the turn into the points, and outline_matrix has to take it on as well, or the
    // fit would find a difference.
    letter->ApplyIdentity(BakePoints);
    const CVX_Matrix3x3 turned = letter->outline_matrix;
    letter->FitOutlineMatrix();
    EXPECT_EQ(letter->outline_matrix, turned);
}

TEST(Glyph, TellsWhatLettersHaveInCommon)
{
    CVX_VornObjectGroupText text;
    Type(text, L"a", Attributes(1));
    Type(text, L"b", Attributes(2));
    text.SelectAll();
    CVX_GlyphAttributes common;
    text.GetCaretAttributes(common);
    EXPECT_EQ(common.size, 1);
    EXPECT_TRUE(common.mixed.size);
    EXPECT_FALSE(common.mixed.font || common.mixed.tracking || common.mixed.sizing);
    EXPECT_EQ(common.font.GetFaceName(), L"DejaVu Sans");
    // No letter is chosen now, so the one before the caret counts, and the mark for mixed sizes
    // has to go from the struct that the last call filled.
    text.SetCaret(2);
    text.GetCaretAttributes(common);
    EXPECT_EQ(common.size, 2);
    EXPECT_FALSE(common.mixed.size);
}
