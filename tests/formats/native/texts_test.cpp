#include "document/objects/group_path.h"
#include "formats/native/documents.h"

using Texts = Documents;

// Texts read like the stored ones, and typing goes on as in them.
TEST_F(Texts, ComeBackInEveryLayout)
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
        for (const bool baked : {false, true}) {
            root.RemoveAllChildren();
            auto& group = Add<CVX_VornObjectGroup>(Add<CVX_VornObjectGroupFolder>(root));
            auto& text = Add(group, CVX_VornObjectGroupText::Create(layout));
            Type(text, L"one\ntwo");
            text.SetAlignment(LineAlignment::Right);
            text.SetCaret(2);
            text.SetRotateAngle(20, true);
            text.Scale(-1.5, layout == TextLayout::Arched ? 1.5 : 1.25, StoreMatrix);
            text.RotateAboutPivot(35, 35, StoreMatrix);
            group.Translate(3, 4, StoreMatrix);
            if (baked)
                group.ApplyIdentity(BakePoints);
            ASSERT_TRUE(Save());

            Opened opened(file);
            auto& read = dynamic_cast<CVX_VornObjectGroupText&>(*opened.Object()->GetChild(0)->GetChild(0));
            EXPECT_EQ(read.GetLayoutKind(), layout);
            EXPECT_EQ(read.GetString(), L"one\ntwo");
            EXPECT_EQ(read.alignment, LineAlignment::Right);
            EXPECT_LT(FarthestApart(ShownPoints(read), ShownPoints(text)), 0.02) << int(layout) << baked;
            text.SetCaret(7);
            read.SetCaret(7);
            Type(text, L"!");
            Type(read, L"!");
            EXPECT_LT(FarthestApart(ShownPoints(read), ShownPoints(text)), 0.04) << int(layout) << baked;
            EXPECT_EQ(opened.vtel.context.missing_fonts.size(), 1u);
        }
    }
}

TEST_F(Texts, ComeBackOnTheirPath)
{
    auto& group = Add<CVX_VornObjectGroupPath>(Add<CVX_VornObjectGroupFolder>(root));
    auto& text = Add<CVX_VornObjectGroupTextPath>(group);
    auto& circle = Add(group, MakeCircle(3, 3, 2));
    Type(text, L"round");
    group.SetStartLength(100);
    group.Scale(1.5, 1.5, StoreMatrix);
    Select({&group});
    ASSERT_TRUE(Save());

    Opened opened(file);
    auto& read = dynamic_cast<CVX_VornObjectGroupPath&>(*opened.Object()->GetChild(0));
    ASSERT_TRUE(read.GetTextChild() && read.GetSourceChild());
    EXPECT_EQ(read.GetStartLength(), 100);
    EXPECT_EQ(read.GetSourceChild()->GetId(), circle.GetId());
    EXPECT_LT(FarthestApart(ShownPoints(*read.GetTextChild()), ShownPoints(text)), 0.02);
    EXPECT_EQ(opened.Page().selection.Objects(), ObjectLinks{&read});
}

TEST_F(Texts, StayWhenTheirPathWasTakenIntoAGroup)
{
    auto& on_path = Add<CVX_VornObjectGroupPath>(root);
    auto& text = Add<CVX_VornObjectGroupTextPath>(on_path);
    auto& circle = Add(on_path, MakeCircle(3, 3, 2));
    Type(text, L"round");
    Add<CVX_VornObjectGroup>(root).AddChild(circle.DetachFromParent());
    ASSERT_TRUE(Save());

    Opened opened(file);
    ASSERT_EQ(opened.Object()->Children().size(), 1u);
    EXPECT_LT(FarthestApart(ShownPoints(*opened.Object()->GetChild(0)), ShownPoints(text)), 0.02);
}

TEST_F(Texts, StayJustified)
{
    auto& text = Add(root, CVX_VornObjectGroupText::Create(TextLayout::Horizontal));
    Type(text, L"a b\nlonger line");
    text.SetAlignment(LineAlignment::Justified);
    const CVX_VornTextJustification justification{JustifyBy::LettersAndWords, JustifyTo::Width, LastLine::Center, 9};
    text.SetJustification(justification);
    ASSERT_TRUE(Save());
    Opened opened(file);
    auto& read = dynamic_cast<CVX_VornObjectGroupText&>(*opened.Object());
    EXPECT_EQ(read.alignment, LineAlignment::Justified);
    EXPECT_EQ(read.GetJustification(), justification);
    Type(text, L".");
    Type(read, L".");
    EXPECT_LT(FarthestApart(ShownPoints(read), ShownPoints(text)), 0.04);
}

TEST_F(Texts, ReadThoseOfOtherPrograms)
{
    WriteObjects("<group_text/><group_text_path/><group_text justify='r'>"
                 "<glyph glyph_id='65' line='9' library='Lost' name='a name that is long'/>"
                 "<glyph glyph_id='10' line='9'/><glyph glyph_id='66' em=''><font src='digi' name='Kept' bold='true'/>"
                 "</glyph></group_text>");
    Opened opened(file);
    EXPECT_EQ(opened.vtel.context.error_code, 1);
    ASSERT_EQ(opened.Root().Children().size(), 2u);
    const auto& text = dynamic_cast<CVX_VornObjectGroupText&>(*opened.Object(1));
    EXPECT_EQ(text.GetString(), L"A\nB");
    EXPECT_EQ(Letter(text, 0).line, 1);
    EXPECT_EQ(Letter(text, 1).line, 1);
    EXPECT_EQ(Letter(text, 2).line, 2);
    EXPECT_EQ(Letter(text, 2).em, 1024);
    EXPECT_EQ(Letter(text, 0).font.GetFaceName(), L"Lost");
    EXPECT_EQ(Letter(text, 2).font.GetFaceName(), L"Kept");
    EXPECT_TRUE(Letter(text, 2).font.bold);
    EXPECT_TRUE(Letter(text, 0).name.IsEmpty());
    EXPECT_TRUE(opened.vtel.context.missing_fonts.contains(L"Lost"));
}
