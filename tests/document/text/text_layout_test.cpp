/*
 * Types texts and checks where their letters stand: on lines, in columns and along circles,
 * aligned, justified, turned and skewed. Many tests take the shown points, then save, copy, bake
 * or go on typing, and compare. They lean on one rule: what letters and text have stored must lead
 * a new layout to the points that the text showed before. Typing a letter or calling Layout sets
 * off such a layout; loading a text doesn't.
 */
#include "document/effects/effect_settings.h"
#include "typing.h"

#include <numbers>
#include <random>

// At size 1 an em is one inch, so 2384, the distance of lines in the same units, comes to 2384 /
// 2048 = 1.164 inches.
static constexpr double Em = 2048; // of DejaVu Sans

TEST(TextLayout, PutsLettersOnLines)
{
    CVX_VornObjectGroupText text;
    Type(text, L"AB\nC");
    EXPECT_EQ(text.GetString(), L"AB\nC");
    EXPECT_EQ(text.name, L"AB C");
    for (const auto& [index, line] : {std::pair(0, 1), {1, 1}, {2, 1}, {3, 2}})
        EXPECT_EQ(Letter(text, index).line, line);
    EXPECT_NEAR(OriginOf(Letter(text, 3)).x, 0, 1e-12);
    EXPECT_NEAR(OriginOf(Letter(text, 3)).y, 2384 / Em, 1e-12);

    const Point first = OriginOf(Letter(text, 0)), second = OriginOf(Letter(text, 1));
    text.SetCaret(1);
    Type(text, L"x");
    EXPECT_EQ(OriginOf(Letter(text, 0)), first);
    // The B, now letter 2, moves by the advance of the x, 1212 / 2048 = 0.592.
    EXPECT_NEAR(OriginOf(Letter(text, 2)).x - second.x, 1212 / Em, 1e-12);

    // Larger letters need more room above them, and an empty line is as high as its line break.
    text.SetCaret(4);
    Type(text, L"\n", Attributes(2));
    // The C is on the third line now. The line of the large break takes 2 * 1.164 and that of the
    // C another 1.164, 3.49 together.
    EXPECT_NEAR(OriginOf(Letter(text, 5)).y, 3 * 2384 / Em, 1e-12);
    text.SetLeading(0.5);
    EXPECT_NEAR(OriginOf(Letter(text, 5)).y, 3 * 2384 / Em + 1, 1e-12);
}

TEST(TextLayout, KeepsANameThatTheUserGave)
{
    CVX_VornObjectGroupText text;
    Type(text, L"Birthday party");
    EXPECT_EQ(text.name, L"Birthday");
    text.name = L"Invitation";
    Type(text, L"!");
    EXPECT_EQ(text.name, L"Invitation");
    // Marks of copies at the end don't make a name the user's own, so it still follows the
    // letters. In "No (1) a" the (1) stands inside and has to stay.
    for (const wchar_t* copied : {L"Birthday <dup> <dup>", L"Birthday (12) (1)"}) {
        text.SelectAll();
        Type(text, L"Birthday");
        text.name = copied;
        text.SelectAll();
        Type(text, L"No (1) a");
        EXPECT_EQ(text.name, L"No (1) a");
    }
}

namespace {

std::unique_ptr<CVX_VornObjectGroupText> MakeText(TextLayout layout)
{
    auto text = CVX_VornObjectGroupText::Create(layout);
    if (auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(text.get()))
        arch->SetAngle(20, false);
    Type(*text, L"Two\nlines");
    text->SetRotateAngle(25, true);
    return text;
}

void Change(CVX_VornObject& object)
{
    object.Translate(1, 2, StoreMatrix);
    object.Scale(1.5, 1.5, StoreMatrix);
    object.RotateAboutCenter(33);
    object.FlipHorizontal(false, 0);
}

} // namespace

// Whatever happened to a text, the next letter stands as if it had been there before.
TEST(TextLayout, GoesOnWhereTheTextWent)
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
        const auto wanted = MakeText(layout);
        Type(*wanted, L"X");
        Change(*wanted);
        const Point center = wanted->GetBounds().Center();
        ASSERT_GT(wanted->GetWidth(), 1);

        const auto typed_then_changed = MakeText(layout);
        Type(*typed_then_changed, L"X");
        // Shows that the matrix alone carries what Change did. The cases below rely on that: they
        // take this matrix, as their text still lacks the X and would turn about another center.
        typed_then_changed->SetMatrix(wanted->GetMatrix(), StoreMatrix);
        ASSERT_LT(FarthestApart(ShownPoints(*typed_then_changed), ShownPoints(*wanted)), 1e-6);

        struct {
            const char* name;
            void (*store)(std::unique_ptr<CVX_VornObjectGroupText>& text);
            // How far points may be off: 0.02 where the text is saved and loaded, 1e-6 elsewhere.
            // After the X is typed twice that is allowed, as it is placed from a text that may
            // have an error already.
            double tolerance;
        } const cases[] = {
            {"moved", [](auto&) {}, 1e-6},
            {"handed down", [](auto& text) { text->ApplyIdentity(0); }, 1e-6},
            {"baked", [](auto& text) { text->ApplyIdentity(BakePoints); }, 1e-6},
            {"saved", [](auto& text) { text = Reload(*text); }, 0.02},
            {"baked and saved",
             [](auto& text) {
                 text->ApplyIdentity(BakePoints);
                 text = Reload(*text);
             },
             0.02},
            {"copied",
             [](auto& text) {
                 ObjectPtr copy = text->Clone();
                 text.reset(dynamic_cast<CVX_VornObjectGroupText*>(copy.release()));
             },
             1e-6},
        };
        for (const auto& each : cases) {
            auto text = MakeText(layout);
            text->SetMatrix(wanted->GetMatrix(), StoreMatrix);
            const std::vector<Point> before = ShownPoints(*text);
            each.store(text);
            EXPECT_LT(FarthestApart(ShownPoints(*text), before), each.tolerance) << each.name << int(layout);
            text->SetCaret(9);
            Type(*text, L"X");
            EXPECT_LT(FarthestApart(ShownPoints(*text), ShownPoints(*wanted)), 2 * each.tolerance)
                << each.name << int(layout);
        }
        EXPECT_EQ(wanted->GetBounds().Center(), center);
    }
}

TEST(TextLayout, KeepsTheLettersOfDocuments)
{
    CVX_VornObjectGroupText text;
    Type(text, L"abc");
    Letter(text, 1).SetMatrix({1, 0, 0, 0, 1, 0, 500, 500, 1}, StoreMatrix);
    const auto loaded = Reload(text);
    // Loading keeps the odd place of the b; typing then lays out the line and puts it back beside
    // the a.
    EXPECT_LT(Distance(OriginOf(Letter(*loaded, 1)), Point{500, 500} / K), 1e-4);
    Type(*loaded, L"d");
    EXPECT_LT(OriginOf(Letter(*loaded, 1)).x, 1);
}

TEST(TextLayout, RepairsTheValuesOfDocuments)
{
    CVX_VornObjectGroupText text;
    Type(text, L"ab");
    // A size of 0 and a width of -1 become 1, and an em that is no number becomes 1024, while the
    // valid skew stays and sets the rotate type. Typing afterwards lays out the line with the
    // repaired values.
    Letter(text, 0).size = 0;
    Letter(text, 0).em = NAN;
    Letter(text, 1).char_width = -1;
    Letter(text, 1).skew = 20;
    const auto loaded = Reload(text);
    Type(*loaded, L"c");
    EXPECT_EQ(Letter(*loaded, 0).size, 1);
    EXPECT_EQ(Letter(*loaded, 0).em, 1024);
    EXPECT_EQ(Letter(*loaded, 1).char_width, 1);
    EXPECT_EQ(Letter(*loaded, 1).GetRotateType(), RotateType::Skew);
    EXPECT_LT(loaded->GetWidth(), 10);
}

TEST(TextLayout, SurvivesWithoutTheFont)
{
    CVX_VornObjectGroupText text;
    Type(text, L"old");
    for (int i = 0; i < 3; ++i) {
        Letter(text, i).font.CreateByName(L"");
        Letter(text, i).SetLibrary(L"Lost Font");
    }
    const double width = text.GetWidth();
    // No outline can be loaded again, so the ones that the letters have are enlarged, and the
    // width doubles.
    EXPECT_TRUE(text.SetSize(2, true));
    EXPECT_NEAR(text.GetWidth(), 2 * width, 1e-9);

    CVX_FontSubstitutes substitutes;
    substitutes[L"Lost Font"];
    text.RelinkFonts(substitutes); // nothing was chosen
    EXPECT_NEAR(text.GetWidth(), 2 * width, 1e-9);
    substitutes[L"Lost Font"] = Attributes(1, L"Liberation Serif").font;
    text.RelinkFonts(substitutes);
    EXPECT_LT(text.GetWidth(), 1.8 * width);
    EXPECT_EQ(Letter(text, 0).GetLibrary(), L"Liberation Serif");
}

TEST(TextLayout, SurvivesBeingScaledToNothing)
{
    CVX_VornObjectGroupText text;
    Type(text, L"ab");
    text.SetRotateAngle(10, true);
    // A width scaled to 0 leaves a matrix that can't be inverted. Typing has to go on with
    // sensible values, here size 1, and no point can be traced back to a letter.
    text.Scale(0, 1, StoreMatrix);
    text.ApplyIdentity(BakePoints);
    Type(text, L"c");
    EXPECT_EQ(text.GetString(), L"abc");
    EXPECT_EQ(Letter(text, 2).size, 1);
    EXPECT_FALSE(text.PlaceCaretAt(0, 0));
}

// Alignment

namespace {

// In inches, from the start of the text
double RightEdge(const CVX_VornObjectGroupText& text, int index)
{
    const CVX_VornObjectGlyph& glyph = Letter(text, index);
    // From the origin to the end of the advance, which is 1540 / 2048 = 0.752 for an H of size 1
    // when fixsx is 1. Tracking is left out, so this is the edge of the letter and not the start
    // of the next.
    return OriginOf(glyph).x + glyph.advance_width / glyph.em * glyph.size * glyph.fixsx;
}

} // namespace

TEST(TextAlignment, MovesLinesAgainstEachOther)
{
    CVX_VornObjectGroupText text;
    Type(text, L"wide line \nab");
    // 8 is the e; the space behind it, letter 9, doesn't count for the alignment.
    const int last = 8, first_below = 11, last_below = 12;
    const double width = RightEdge(text, last), width_below = RightEdge(text, last_below);
    EXPECT_TRUE(text.SetAlignment(LineAlignment::Center));
    EXPECT_NEAR(OriginOf(Letter(text, 0)).x, 0, 1e-9);
    // The longest line stays at 0 and the shorter one moves by half of the difference, or by the
    // whole of it for Right.
    EXPECT_NEAR(OriginOf(Letter(text, first_below)).x, (width - width_below) / 2, 1e-9);
    EXPECT_TRUE(text.SetAlignment(LineAlignment::Right));
    EXPECT_NEAR(RightEdge(text, last_below), width, 1e-9);
    EXPECT_FALSE(text.SetAlignment(LineAlignment::Right));
    text.SetAlignment(LineAlignment::Left);
    EXPECT_NEAR(RightEdge(text, last_below), width_below, 1e-9);
}

TEST(TextAlignment, KeepsTheMiddleOrTheRightEdge)
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical}) {
        for (const LineAlignment alignment : {LineAlignment::Center, LineAlignment::Right}) {
            auto text = CVX_VornObjectGroupText::Create(layout);
            Type(*text, L"o\nEmma");
            text->SetAlignment(alignment);
            Change(*text);
            const Point other_line = OriginOf(Letter(*text, 0));
            const auto expect_same_place = [&] {
                EXPECT_LT(Distance(OriginOf(Letter(*text, 0)), other_line), 1e-3) << int(layout) << int(alignment);
            };
            for (const wchar_t* name : {L"Maximilian", L"Jo"}) {
                text = Reload(*text);
                text->SetCaret(2);
                // 99 is beyond the end, so the second line, from 2 on, is chosen and the name
                // replaces it. The first line mustn't move, whether the new name is longer or
                // shorter.
                text->SetAnchor(99);
                Type(*text, name);
                expect_same_place();
            }
            text->SetSize(0.5, true);
            text->SetSize(1, true);
            text->SelectAll();
            text->DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr);
            Type(*text, L"o\nJo");
            expect_same_place();
        }
    }
}

TEST(TextAlignment, JustifiesLines)
{
    for (const double tracking : {0.0, 0.2}) {
        for (int by = 0; by < 4; ++by) {
            CVX_VornObjectGroupText text;
            Type(text, L"to be or\nnot");
            text.SetTracking(tracking, true);
            const double natural = RightEdge(text, 11), first_width = Letter(text, 0).GetWidth();
            CVX_VornTextJustification settings;
            // The values 2 and 3 widen the letters themselves, as the check of the first letter's
            // width shows; 0 and 1 leave that width alone and reach the 10 inches by moving
            // letters apart.
            settings.adjust = JustifyBy(by);
            settings.width_kind = JustifyTo::Width;
            settings.last_line = LastLine::Left;
            settings.width = 10;
            text.SetJustification(settings);
            EXPECT_NEAR(RightEdge(text, 11), natural, 1e-9); // not yet justified
            text.SetAlignment(LineAlignment::Justified);
            EXPECT_NEAR(RightEdge(text, 7), 10, 1e-9) << by;
            EXPECT_NEAR(RightEdge(text, 11), natural, 1e-9) << by;
            EXPECT_EQ(Letter(text, 0).GetWidth() > first_width * 1.01, by >= 2);

            settings.width = 0.1; // too narrow
            text.SetJustification(settings);
            // A width that can't be met may cramp the letters but mustn't put one left of the
            // letter before it.
            for (int i = 1; i < 8; ++i)
                EXPECT_GE(OriginOf(Letter(text, i)).x, OriginOf(Letter(text, i - 1)).x - 1e-9) << by;

            settings.width_kind = JustifyTo::LongestLine;
            text.SetJustification(settings);
            text.SetAlignment(LineAlignment::Left);
            EXPECT_NEAR(Letter(text, 0).GetWidth(), first_width, 1e-9);
            const double longest = RightEdge(text, 7);
            // Going back to Left undid the stretch, so the longest line is measured at its natural
            // width and not at the last justified one. The width in the settings then becomes that
            // of the longest line.
            text.SetAlignment(LineAlignment::Justified);
            EXPECT_NEAR(RightEdge(text, 7), longest, 1e-9);
            EXPECT_NEAR(text.GetJustification().width, longest, 1e-9);
        }
    }
}

TEST(TextAlignment, ACopyIsJustifiedAnewAsTheText)
{
    CVX_VornObjectGroupText text;
    Type(text, L"ab\ncdef");
    text.SetJustification({.adjust = JustifyBy::LetterWidth});
    text.SetAlignment(LineAlignment::Justified);
    const ObjectPtr copy = text.Clone();
    // Deletes the f, letter 6, from both, which justifies them anew. The copy must know the
    // natural widths of its stretched letters, or it would end up with another width than the
    // text.
    for (CVX_VornObjectGroupText* each : {&text, static_cast<CVX_VornObjectGroupText*>(copy.get())}) {
        each->SetCaret(7);
        each->DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr);
    }
    EXPECT_NEAR(copy->GetWidth(), text.GetWidth(), 1e-6);
}

// Vertical texts

TEST(VerticalText, StacksLettersInColumns)
{
    CVX_VornObjectGroupTextVertical text;
    Type(text, L"iW\nabc");
    const auto center = [&](int index) { return Letter(text, index).GetHiliteBox().GetBounds().Center() / K; };
    EXPECT_NEAR(center(0).x, center(1).x, 1e-9);
    EXPECT_NEAR(center(1).y - center(0).y, 2384 / Em, 1e-9);
    EXPECT_GT(center(3).x, center(0).x);
    EXPECT_NEAR(center(3).y, center(0).y, 1e-9);
    text.SetAlignment(LineAlignment::Center);
    // The middle between the two letters of the first column is level with b, the middle one of
    // three. For Right the last letters of both columns are level.
    EXPECT_NEAR(center(0).y + center(1).y, 2 * center(4).y, 1e-9);
    text.SetAlignment(LineAlignment::Right);
    EXPECT_NEAR(center(1).y, center(5).y, 1e-9);
}

// Arched texts

TEST(ArchedText, RunsAlongACircle)
{
    for (const ArchPlacement placement : {ArchPlacement::Outside, ArchPlacement::Inside}) {
        CVX_VornObjectGroupTextArch text(2, placement);
        Type(text, L"OO\nO");
        // The text starts at the top of the circle when outside and at its bottom when inside, so
        // the center is 2 below or 2 above the origin.
        const Point center = {0, placement == ArchPlacement::Outside ? 2.0 : -2.0};
        const auto foot = [&](int index) {
            const CVX_VornObjectGlyph& glyph = Letter(text, index);
            const CVX_Matrix3x3 shown = CVX_Matrix3x3::Product(glyph.outline_matrix, glyph.GetMatrix());
            return shown.Map({glyph.advance_width / 2, 0}) / K;
        };
        const double advance = Letter(text, 0).GetAdvance();
        EXPECT_NEAR(Distance(foot(0), center), 2, 1e-9);
        // Advances are measured along the arc: the middle of the second letter is 1.5 advances
        // from the start, an angle of 1.5 * advance / 2 radians at radius 2.
        EXPECT_NEAR(foot(1).x, 2 * std::sin(1.5 * advance / 2), 1e-9);
        // The second line is nearer to the center when outside, 2 - 1.164 = 0.836, and farther
        // from it when inside, 2 + 1.164 = 3.164.
        EXPECT_NEAR(Distance(foot(3), center), placement == ArchPlacement::Outside ? 2 - 2384 / Em : 2 + 2384 / Em,
                    1e-9);

        text.SetAlignment(LineAlignment::Center);
        EXPECT_NEAR(foot(0).x, -foot(1).x, 1e-9);
        EXPECT_NEAR(foot(0).y, foot(1).y, 1e-9);
        const std::vector<Point> before = ShownPoints(text);
        text.SetPlacement(placement == ArchPlacement::Outside ? ArchPlacement::Inside : ArchPlacement::Outside, true);
        EXPECT_GT(FarthestApart(ShownPoints(text), before), 10);
        text.SetPlacement(placement, true);
        EXPECT_LT(FarthestApart(ShownPoints(text), before), 1e-6);
    }
}

TEST(ArchedText, RefusesWhatCantBe)
{
    CVX_VornObjectGroupTextArch text(2);
    Type(text, L"a text that is much longer than its circle");
    const std::vector<Point> before = ShownPoints(text);
    EXPECT_FALSE(text.SetRadius(0, true) || text.SetRadius(-1, true) || text.SetRadius(NAN, true) ||
                 text.SetAngle(361, true));
    EXPECT_EQ(ShownPoints(text), before);
    // The circle is just 0.63 around, far less than the text is long, so the letters have to run
    // around it repeatedly and the text stays narrow.
    EXPECT_TRUE(text.SetRadius(0.1, true));
    EXPECT_LT(text.GetWidth(), 3);
}

// Only what a change concerns is laid out again. That must make no difference.
TEST(TextLayouts, ChangesLeadWhereAWholeLayoutDoes)
{
    // Without a seed the numbers are the same each time the test runs, so a failure comes back.
    std::minstd_rand random;
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int run = 0; run < 96; ++run) {
        // The divisors make the first 64 runs pair each layout with each alignment and each way to
        // justify.
        const auto text = CVX_VornObjectGroupText::Create(TextLayout(run % 4));
        text->alignment = LineAlignment(run / 4 % 4);
        text->SetJustification({JustifyBy(run / 16 % 4), JustifyTo(run % 3 > 0), LastLine(run % 4), 5});
        text->Translate(3, 3, StoreMatrix);
        for (int i = 0; i < 40; ++i) {
            // Two times of three the caret stays where the last edit left it; otherwise it jumps,
            // with the end of the text among the places.
            text->SetCaret(below(3) ? text->GetCaret() : below(std::ssize(text->Children()) + 1));
            // 0 to 3 are a deletion, a new tracking, a break and a space; 4 to 7, half of the
            // edits, type letters.
            const int edit = below(8);
            if (edit == 0)
                text->DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr);
            else if (edit == 1)
                text->SetTracking(below(3) * 0.1, true);
            else
                Type(*text, edit == 2 ? L"\n" : edit == 3 ? L" " : L"wi", Attributes(1 + below(2)));
        }
        const std::vector<Point> before = ShownPoints(*text);
        text->Layout();
        EXPECT_LT(FarthestApart(ShownPoints(*text), before), 1e-6) << run;
    }
}

TEST(TurnedLetters, StayWhereStretchesAndMirrorsPutThem)
{
    for (const Point scale : {Point{2, 1}, {-1, 1}, {1, -3}}) {
        for (const TransformFlags flags : {TransformFlags(), TransformFlags(BakePoints)}) {
            CVX_VornObjectGroupText text;
            Type(text, L"Turn");
            text.SetRotateAngle(30, true);
            text.Scale(scale.x, scale.y, StoreMatrix);
            const std::vector<Point> before = ShownPoints(text);
            // The second round starts from what the first one stored, so a transform that was
            // applied twice or lost would show here.
            for (int round = 0; round < 2; ++round) {
                text.ApplyIdentity(flags);
                EXPECT_LT(FarthestApart(ShownPoints(*Reload(text)), before), 0.05) << scale.x << " " << flags.Bits();
                text.Layout();
                EXPECT_LT(FarthestApart(ShownPoints(text), before), 1e-6) << scale.x << " " << flags.Bits();
            }
        }
    }
}

TEST(SkewedLetters, StayWhereStretchesMirrorsAndTurnsPutThem)
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
        for (const auto [x, y, angle] : {std::array{2.0, 1.0, 0.0}, {1, 1, 70}, {-1, 3, 25}}) {
            for (const TransformFlags flags : {TransformFlags(), TransformFlags(BakePoints)}) {
                SCOPED_TRACE(testing::Message() << int(layout) << " " << angle << " " << flags.Bits());
                const auto text = CVX_VornObjectGroupText::Create(layout);
                Type(*text, L"Skew");
                ASSERT_TRUE(text->SetSkewAngle(25, true));
                for (int round = 0; round < 2; ++round) {
                    // Each round adds another stretch and turn to letters that already hold the
                    // last ones. The points are taken after that and before ApplyIdentity, since
                    // it is the storing and the new layout that have to keep them.
                    text->Scale(x, y, StoreMatrix);
                    text->RotateAboutCenter(angle);
                    const std::vector<Point> before = ShownPoints(*text);
                    text->ApplyIdentity(flags);
                    EXPECT_LT(FarthestApart(ShownPoints(*Reload(*text)), before), 0.1);
                    text->Layout();
                    EXPECT_LT(FarthestApart(ShownPoints(*text), before), 1e-6);
                }
            }
        }
    }
}

TEST(LatticeOfLetters, FollowsTheirAttributes)
{
    CVX_VornObjectGroupText text;
    Type(text, L"H", Attributes(2));
    const CVX_LatticeSettings fine = {.bar_width = 0.05, .gap = 0.02};
    text.SetLatticeSettings(&fine, true);
    const CVX_VornObjectGlyph& letter = Letter(text, 0);
    text.SetSize(4, true);
    // The lattice is a child made from the letter, so it has to follow the new size; its width may
    // differ by 0.05, as much as a bar is wide.
    EXPECT_NEAR(letter.GetGeneratedChild()->GetWidth(), letter.GetWidth(), 0.05);
    text.SetRotateAngle(45, true);
    EXPECT_NEAR(letter.GetGeneratedChild()->GetWidth(), letter.GetWidth(), 0.05);
}

TEST(ShadowOfLetters, KeepsItsSizeWhenTheyAreBaked)
{
    CVX_VornObjectGroupText text;
    Type(text, L"H");
    text.SetShadowSize(0.1);
    text.SetStyle(ObjectStyle::Shadow, true);
    text.Scale(3, 3, StoreMatrix);
    const double width = text.GetWidth();
    text.ApplyIdentity(BakePoints);
    // If the copy or the new layout gave the shadow a size that doesn't fit the baked letters, the
    // width would no longer be the one from before the bake.
    EXPECT_NEAR(text.Clone()->GetWidth(), width, 0.01);
    text.Layout();
    EXPECT_NEAR(text.GetWidth(), width, 0.01);
}
