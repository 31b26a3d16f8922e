/*
 * Drives the text tools the way a user does, with clicks, keys and commands on a canvas, and then
 * reads the selected text, the layers, the tool and the undo history. A click chooses where the
 * caret goes, the next keys make or change letters, and undo and redo walk back through those
 * steps. Much of it concerns texts without letters: they vanish, or give a path back as a shape,
 * once typing ends. The tests share the selection as their way to the text, so positions inside
 * letters must be worked out while that text is still selected.
 */
#include "document/objects/group_path.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "testing/disk.h"
#include "ui/canvas/on_the_mat.h"

// The constructor picks the Text tool, so a test can click and type at once; tests of other tools
// switch first.
struct TextTools : OnTheMat {
    TextTools() { Use(Tool::Text); }

    // Dereferences without a check, so exactly one text must be selected when this is called.
    // After a tool change or a deselection, go through Layers() instead.
    CVX_VornObjectGroupText& Text() const { return *Selection().GetSingleText(); }
    // Gives a point at half the letter's height, with share running from 0 at its left edge to 1
    // at its right. For a letter with left 2 and width 0.5, a share of 0.8 gives x = 2.4. Texts
    // are hit in their left or right part this way, which decides on which side of the letter the
    // caret lands.
    Point InLetter(int index, double share) const
    {
        const CVX_VornObject& letter = *Text().GetChild(index);
        return {letter.GetLeft() + letter.GetWidth() * share, letter.GetTop() + letter.GetHeight() / 2};
    }
};

TEST_F(TextTools, EachKeyIsALetterAndAStep)
{
    // Two clicks with nothing typed between them leave no step behind; the text begins at the
    // second one.
    ClickAt({5, 5});
    ClickAt({1, 2});
    EXPECT_EQ(Steps(), 0u);
    ExpectUndoable([&] { Type(L"ab c\nv"); });
    EXPECT_EQ(Text().GetString(), L"ab c\nv");
    // Six characters make six steps, the blank and the line break included.
    EXPECT_EQ(Steps(), 6u);
    EXPECT_NEAR(Text().GetLeft(), 1, 0.1);
    // The clicked y of 2 is where the letters stand, so the middle of the first one lies above it,
    // at about 1.75.
    EXPECT_NEAR(InLetter(0, 0).y, 1.75, 0.1);

    // The caret starts behind "v". Up and Left bring it before "a", Delete leaves "b c\nv", Tab
    // adds nothing, and "X" gives "Xb c\nv". Down then goes from behind "X" to behind "v", which
    // Backspace removes.
    Press(VK_UP);
    Press(VK_LEFT);
    Press(VK_DELETE);
    Press(VK_TAB);
    Type(L"X");
    Press(VK_DOWN);
    Press(VK_BACK);
    EXPECT_EQ(Text().GetString(), L"Xb c\n");
    Press(VK_ESCAPE);
    EXPECT_EQ(canvas.GetToolType(), Tool::Arrow);
    EXPECT_FALSE(Page().caret_active);
}

TEST_F(TextTools, WhatAnInputMethodIsAtMovesWithTheCaret)
{
    ClickAt({1, 2});
    Type(L"some letters");
    Compose(L"にほ", 2);
    // The check runs after every key, so that a stale answer after one key cannot be hidden by the
    // next. Backspace is among them because it changes the letters as well as the caret.
    for (const UINT key : {VK_HOME, VK_RIGHT, VK_BACK}) {
        Press(key);
        ExpectNothingStale();
    }
    Command(command::Undo);
    ExpectNothingStale();
}

TEST_F(TextTools, KeysWithCtrlAreAboutLettersToo)
{
    ClickAt({1, 2});
    Type(L"hello");
    Command(command::SelectAll);
    // With everything still marked, "y" would replace "hello". Ctrl+End has to drop the mark and
    // put the caret at the end first.
    Press(VK_END, MOD_CONTROL);
    Type(L"y");
    EXPECT_EQ(Text().GetString(), L"helloy");
    // One letter goes, not the whole word and not the text object.
    Press(VK_BACK, MOD_CONTROL);
    EXPECT_EQ(Text().GetString(), L"hello");
    EXPECT_EQ(canvas.GetToolType(), Tool::Text);
}

TEST_F(TextTools, CopyCutAndPasteWorkOnTheMarkedLetters)
{
    ClickAt({1, 2});
    Type(L"hello");
    // Marks "lo" from the end backwards. End then drops the mark, so the paste adds to the text
    // instead of replacing the two letters.
    Press(VK_LEFT, MOD_SHIFT);
    Press(VK_LEFT, MOD_SHIFT);
    Command(command::Copy);
    Press(VK_END);
    Command(command::Paste);
    EXPECT_EQ(Text().GetString(), L"hellolo");
    // Shift+Home marks all of "hellolo" and Shift+Right takes the first letter out of the mark
    // again, so the cut removes "ellolo" and leaves "h". The layer itself stays, since letters
    // were cut and not the object.
    Press(VK_HOME, MOD_SHIFT);
    Press(VK_RIGHT, MOD_SHIFT);
    Command(command::Cut);
    EXPECT_EQ(Text().GetString(), L"h");
    EXPECT_EQ(Layers().size(), 1u);
    Command(command::Undo);
    EXPECT_EQ(Text().GetString(), L"hellolo");
}

TEST_F(TextTools, TheMouseChoosesLetters)
{
    ClickAt({1, 2});
    Type(L"HHHH");
    // A click in the right part of the first letter puts the caret behind it, which makes "H1HHH".
    // The drag then runs from the left part of letter 2 to the right part of letter 3, so both are
    // marked and "2" replaces them.
    ClickAt(InLetter(0, 0.8));
    Type(L"1");
    DragAlong(InLetter(2, 0.2), InLetter(3, 0.8));
    Type(L"2");
    EXPECT_EQ(Text().GetString(), L"H12H");

    // The point is worked out while the text is still selected. It lies close to the left edge, on
    // the upright stroke of the H, because a point in the gap of the letter might miss it.
    const POINT on_stem = At(InLetter(0, 0.05));
    Use(Tool::Arrow);
    Advance(1000);
    DoubleClick(Mat(), on_stem.x, on_stem.y);
    EXPECT_EQ(canvas.GetToolType(), Tool::Text);
    // The double click has marked the whole text, so one letter replaces all four.
    Type(L"B");
    EXPECT_EQ(Text().GetString(), L"B");

    Press(VK_BACK);
    ClickAt({5, 5});
    EXPECT_TRUE(Layers().empty());
    EXPECT_EQ(UndoName(), L"Delete text");
}

TEST_F(TextTools, ATextOfBlanksGoesWithItsCaret)
{
    ClickAt({1, 4});
    Type(L"H");
    const CVX_VornObject& other = *Layers()[0];
    // The ways to stop typing: a click on an empty place, Escape, and a click into the other text.
    // Each must remove the blank text and leave the other one alone.
    const std::function<void()> ends[] = {[&] {
                                              ClickAt({5, 5});
                                          },
                                          [&] { Press(VK_ESCAPE); },
                                          [&] {
                                              ClickAt({other.GetLeft() + 0.05, other.GetTop() + 0.1});
                                          }};
    for (const auto& end : ends) {
        // Chosen anew in every round, because Escape leaves the Arrow tool behind.
        Use(Tool::Text);
        ClickAt({1, 2});
        Type(L"  \n");
        EXPECT_EQ(Layers().size(), 2u);
        end();
        RunMessages();
        ASSERT_EQ(Layers().size(), 1u);
        EXPECT_EQ(Layers()[0].get(), &other);
        // The removal is a step of its own: undo brings the blanks back as a second layer, and
        // redo removes them again.
        Command(command::Undo);
        ASSERT_EQ(Layers().size(), 2u);
        Command(command::Redo);
        EXPECT_EQ(Layers().size(), 1u);
    }
}

TEST_F(TextTools, AnotherToolLeavesWhatCanBeRedone)
{
    ClickAt({1, 2});
    Type(L"H");
    Press(VK_BACK);
    Type(L"new");
    // Three undos take back "new" and leave a text without letters. Changing the tool must not
    // record its removal here, since a new step would throw away the three that can still be
    // redone.
    for (int step = 0; step < 3; ++step)
        Command(command::Undo);
    Use(Tool::Arrow);
    for (int step = 0; step < 3; ++step)
        Command(command::Redo);
    EXPECT_EQ(Text().GetString(), L"new");

    AddRectangle(1, 4, 4, 2);
    Use(Tool::TextPath);
    ClickAt({2, 4});
    Use(Tool::Arrow);
    Command(command::Undo);
    // The single undo must stop short of the step that added the rectangle; otherwise the text
    // "new" would be the last layer.
    EXPECT_EQ(Layers().back()->GetType(), CVX_VornObjectType::Shape) << "the empty text was no step of its own";
    Use(Tool::TextPath);
    ClickAt({2, 4});
    Type(L"a");
    Command(command::Undo);
    // The undo took the letter away and left an empty text on the path. Leaving the tool shows the
    // plain shape, yet "a" must still come back by redo.
    Use(Tool::Arrow);
    EXPECT_EQ(Layers().back()->GetType(), CVX_VornObjectType::Shape) << "which is drawn and cut again";
    Command(command::Redo);
    Command(command::Redo);
    EXPECT_EQ(Text().GetString(), L"a");
}

TEST_F(TextTools, UndoAndRedoStopAtATextWithoutLettersOnlyForWhoTypes)
{
    AddRectangle(1, 4, 4, 2);
    const auto is_shape = [&] { return Layers().back()->GetType() == CVX_VornObjectType::Shape; };
    Use(Tool::TextPath);
    ClickAt({2, 4});
    Type(L"a");
    Command(command::Undo);
    // While the text tool is in use, undo stops at the path with an empty text, so the next letter
    // still goes onto that path.
    Type(L"b");
    EXPECT_FALSE(is_shape());
    Press(VK_BACK);
    Command(command::Undo);
    Use(Tool::Arrow);
    // Redo returns to the state after Backspace, a text without letters. With the Arrow tool that
    // state appears as a shape.
    Command(command::Redo);
    EXPECT_TRUE(is_shape()) << "else it would neither be seen nor cut";
    Command(command::Undo);
    EXPECT_EQ(Text().GetString(), L"b");
    // Undoing "b" would end at the empty text, but nobody is typing now, so the shape comes back.
    // The redo after it leads straight to "b" again.
    Command(command::Undo);
    EXPECT_TRUE(is_shape());
    Command(command::Redo);
    EXPECT_EQ(Text().GetString(), L"b");
}

TEST_F(TextTools, KeysAndClicksBesideTheLettersReachTheirLine)
{
    ClickAt({1, 2});
    Type(L"HHHH");
    Press(VK_HOME);
    Type(L"1");
    Press(VK_END);
    Type(L"2");
    EXPECT_EQ(Text().GetString(), L"1HHHH2");
    // Marks "H2", the last two of six letters, which "3" replaces.
    Press(VK_LEFT, MOD_SHIFT);
    Press(VK_LEFT, MOD_SHIFT);
    Type(L"3");
    EXPECT_EQ(Text().GetString(), L"1HHH3");

    // The drag ends 1 to the right of the last letter and a little lower, and still counts for
    // that line. Letters 1 to 4 are marked, so "4" leaves "14".
    HoldAlong({InLetter(1, 0.2), InLetter(4, 0.8) + Point{1, 0.1}}); // beyond the last letter
    LetGo();
    Type(L"4");
    EXPECT_EQ(Text().GetString(), L"14");
    HoldKey(VK_CONTROL, MOD_CONTROL); // as Ctrl+A does
    window.RunCommand(command::SelectAll);
    ReleaseKey(VK_CONTROL);
    Type(L"5");
    EXPECT_EQ(Text().GetString(), L"5");
}

TEST_F(TextTools, WithoutAClickATextBeginsWithinTheMat)
{
    for (const LineAlignment alignment : {LineAlignment::Center, LineAlignment::Right, LineAlignment::Left}) {
        // A new project for each alignment, so that no earlier click or text decides where this
        // one begins.
        NewProject();
        Use(Tool::Text);
        CurrentGlyphAttributes.alignment = alignment;
        Type(L"HHHHHH");
        EXPECT_GT(Text().GetLeft(), 0.25) << int(alignment);
        EXPECT_LT(Text().GetLeft() + Text().GetWidth(), 11.75) << int(alignment);
        EXPECT_GT(Text().GetTop(), 0.25);

        NewProject();
        Use(Tool::TextVert);
        CurrentGlyphAttributes.alignment = alignment;
        Type(L"HHHHH");
        // Vertical letters follow one another along y, so the top and the bottom are what could
        // leave the mat.
        EXPECT_GT(Text().GetTop(), 0.25) << int(alignment);
        EXPECT_LT(Text().GetTop() + Text().GetHeight(), 11.75) << int(alignment);
    }
}

TEST_F(TextTools, ANewTextHasTheAlignmentThatThePanelShows)
{
    // The share says which part of the text's width lies at the click. With Right and a width of
    // 1.2, the left edge is at 4.8 and 4.8 + 1 * 1.2 gives 6.
    for (const auto& [alignment, share] :
         {std::pair{LineAlignment::Center, 0.5}, {LineAlignment::Right, 1}, {LineAlignment::Left, 0}}) {
        NewProject();
        Use(Tool::Text);
        CurrentGlyphAttributes.alignment = alignment;
        ClickAt({6, 4});
        Type(L"HHH");
        EXPECT_EQ(Text().alignment, alignment);
        EXPECT_NEAR(Text().GetLeft() + share * Text().GetWidth(), 6, 0.12) << "where it was clicked";
    }
}

TEST_F(TextTools, AClickBehindTheLastLetterGoesOnInThatText)
{
    // The offset leads past the end of the text in the direction in which its letters run: to the
    // right, or downwards for the vertical tool.
    for (const auto& [tool, behind] :
         {std::pair{Tool::Text, Point{0.2, 0}}, {Tool::TextVert, Point{0, 0.7}}, {Tool::TextArch, Point{0.2, 0}}}) {
        Use(tool);
        ClickAt({3, 3});
        Type(L"HH");
        const Point end = InLetter(1, 1) + behind;
        // After this the text is neither selected nor being typed into, so the click has to find
        // it by its place alone.
        Use(Tool::Arrow);
        canvas.DeselectAll();
        Use(tool);
        ClickAt(end);
        Type(L"I");
        EXPECT_EQ(Layers().size(), 1u);
        EXPECT_EQ(Text().GetString(), L"HHI");
        // Further away the same tool begins a second text.
        ClickAt(end + Point{3, -1});
        Type(L"new");
        EXPECT_EQ(Layers().size(), 2u);
        Use(Tool::Arrow);
        Command(command::SelectAll);
        window.DeleteSelectionAndRefresh();
    }
    Use(Tool::Text);
    window.SetCurrentTextSize(4);
    ClickAt({1, 6});
    Type(L"H");
    // The gap of 1.5 beside a letter of size 4 is already out of reach, so the size must not
    // stretch the reach that far.
    ClickAt(InLetter(0, 1) + Point{1.5, 0});
    Type(L"new");
    EXPECT_EQ(Layers().size(), 2u) << "beside a large letter there is room for another text";
}

TEST_F(TextTools, AClickedTextBringsItsToolAndItsSize)
{
    for (const auto& [tool, layout] :
         {std::pair{Tool::TextVert, TextLayout::Vertical}, {Tool::TextArch, TextLayout::Arched}}) {
        Use(tool);
        ClickAt({4, 2});
        Type(L"HH");
        EXPECT_EQ(Text().GetLayoutKind(), layout);
        const Point in_text = InLetter(0, 0.3);
        Use(Tool::Text);
        // This click leaves the first text, so the size set next applies to what is typed later
        // and not to that text. Clicking back into it must bring back its own size, 1, and its
        // tool.
        ClickAt({1, 6});
        window.SetCurrentTextSize(3);
        ClickAt(in_text);
        EXPECT_EQ(canvas.GetToolType(), tool);
        EXPECT_EQ(CurrentGlyphAttributes.size, 1);
        window.DeleteSelectionAndRefresh();
    }
}

TEST_F(TextTools, AFontSizeIsForTheMarkedLettersOrForAll)
{
    Use(Tool::Text);
    ClickAt({2, 2});
    Type(L"ab");
    // Reads the letters through the layer. The cast to a reference throws if a child is no glyph,
    // so the test cannot go on with a wrong object.
    const auto size_of = [&](int letter) {
        return dynamic_cast<const CVX_VornObjectGlyph&>(*Layers().at(0)->GetChild(letter)).size;
    };
    // Nothing is marked, so both letters change. Afterwards "b" alone is marked and goes back to
    // 1, while "a" keeps 2.
    window.SetTextSize(2);
    EXPECT_EQ(std::pair(size_of(0), size_of(1)), std::pair(2.0, 2.0));
    Press(VK_LEFT, MOD_SHIFT);
    window.SetTextSize(1);
    EXPECT_EQ(std::pair(size_of(0), size_of(1)), std::pair(2.0, 1.0));
}

TEST_F(TextTools, TheCaretBlinksOnItsOwnPageOnly)
{
    ClickAt({1.5, 2});
    // Half a unit above the click, where the caret is drawn and no letter can be, so the pixel
    // alternates between black and white.
    const POINT on_caret = At({1.5, 1.5});
    EXPECT_EQ(ColorAt(on_caret), 0u);
    Advance(400);
    EXPECT_EQ(ColorAt(on_caret), 0xFFFFFFu);
    Advance(400);
    EXPECT_EQ(ColorAt(on_caret), 0u);

    Project().AddPage(std::make_unique<CVX_VornPage>(Project()));
    Project().SetCurrentPage(Project().Pages()[0].get());
    window.SelectPage(1);
    // Two checks, one blink apart: a single one could fall into the phase in which the caret is
    // hidden anyway.
    for (int i = 0; i < 2; ++i) {
        Advance(400);
        EXPECT_EQ(ColorAt(on_caret), 0xFFFFFFu);
    }
}

TEST_F(TextTools, APathTakesATextFromWhereItWasClicked)
{
    AddRectangle(1, 2, 4, 2);
    AddRectangle(1, 7, 1, 1); // in front of it
    Use(Tool::TextPath);
    // The click misses both rectangles, so a message must be answered. The steps are still the two
    // that added them.
    NextMessageBox(IDOK);
    ClickAt({7, 6});
    EXPECT_EQ(Steps(), 2u);

    const Design bare = DescribeProject();
    // The point is on the top edge of the first rectangle, 1 to the right of its corner at (1, 2);
    // the text starts there and not at the corner.
    ClickAt({2, 2});
    Use(Tool::Arrow);
    EXPECT_EQ(DescribeProject(), bare) << "nothing was typed";

    Use(Tool::TextPath);
    ClickAt({2, 2});
    CopyElsewhere({{"text/plain;charset=utf-8", "H"}});
    Press('V', MOD_CONTROL); // the selection tool comes and goes meanwhile
    Type(L"I");
    EXPECT_TRUE(Page().caret_active);
    // The group has taken the place of the first rectangle at the bottom of the layers, behind the
    // second one.
    const auto& group = dynamic_cast<CVX_VornObjectGroupPath&>(*Layers().at(0));
    EXPECT_EQ(group.name, L"<Text Path>");
    EXPECT_NEAR(group.GetStartLength(), K, 0.01);
    EXPECT_EQ(Text().GetString(), L"HI");
    // This is the right edge of the same path. The three undos take back "I", the pasted "H" and
    // the click that made the group; a second text would have needed more.
    ClickAt({5, 3});
    for (int step = 0; step < 3; ++step) // no second text came
        Command(command::Undo);
    EXPECT_EQ(DescribeProject(), bare);
}

TEST_F(TextTools, APathWithoutLettersIsAShapeAgainWhenAnotherObjectIsSelected)
{
    AddRectangle(5, 2, 1, 1);
    AddRectangle(1, 2, 3, 2);
    Use(Tool::TextPath);
    ClickAt({2, 2});
    HoldKey(VK_CONTROL, MOD_CONTROL);
    // No tool is changed here. Selecting the other rectangle by its left edge must be enough to
    // give the path back, and the messages are run before the check.
    ClickAt({5, 2.5}, MOD_CONTROL);
    ReleaseKey(VK_CONTROL);
    RunMessages();
    EXPECT_EQ(Layers().back()->GetType(), CVX_VornObjectType::Shape);
}

TEST_F(TextTools, APathThatWasSavedWithoutLettersIsAShapeAgainWhenItIsOpened)
{
    const TemporaryFolder folder;
    AddRectangle(1, 2, 3, 2);
    Use(Tool::TextPath);
    ClickAt({2, 2});
    Type(L"a");
    Press(VK_BACK);
    NextFile(folder.Path(L"a.plenar"));
    Command(command::SaveProject);
    Command(command::CloseProject);
    window.OpenProjectFile(CVX_FilePath(folder.Path(L"a.plenar")));
    // Nobody can be typing into a file just opened, so the empty text is dropped and the rectangle
    // has its old bounds: 1 + 3 and 2 + 2 for right and bottom.
    EXPECT_EQ(Layers().at(0)->GetType(), CVX_VornObjectType::Shape);
    ExpectBounds(*Layers()[0], {1, 2, 4, 4});
}

TEST_F(TextTools, APathWhoseTextNeverGotLettersTakesANewOne)
{
    AddRectangle(1, 2, 4, 2);
    Use(Tool::TextPath);
    ClickAt({2, 2});
    Command(command::DeselectAll);
    // With nothing selected, this letter does not join the empty text on the path. The path is
    // then free for the next click, whose text holds "b" alone.
    Type(L"a");
    ClickAt({3, 2});
    Type(L"b");
    EXPECT_EQ(Text().GetString(), L"b");
    EXPECT_EQ(Text().GetLayoutKind(), TextLayout::OnPath);
}

TEST_F(TextTools, ThePathOfATextIsTakenWithIt)
{
    using namespace command;
    // The number is how many objects with a guide path remain. Union and conversion to a path use
    // it up, a duplicate brings its own, and the other two keep one.
    for (const auto& [id, texts_on_paths] :
         {std::pair{Union, 0}, {ObjectToPath, 0}, {DuplicateCurrentLayer, 2}, {Group, 1}, {command::Cut, 1}}) {
        NewProject();
        AddRectangle(1, 2, 4, 2);
        Use(Tool::TextPath);
        ClickAt({2, 2});
        Type(L"H");
        Use(Tool::ArrowNode);
        canvas.DeselectAll();
        ClickAt({5, 4});
        CVX_VornObject* path = Selection().Objects().at(0);
        // Makes sure that the click took the path itself and not the whole text, as the commands
        // are to be tried on the path.
        ASSERT_TRUE(path->GetGuidePath());
        if (id == Union || id == Group) {
            CVX_VornObject& other = AddRectangle(1, 5, 1, 1);
            Select({path, &other});
        }
        Command(id);
        if (id == command::Cut)
            Command(Paste);
        ObjectLinks leaves;
        Page().Root().CollectLeaves(leaves, 0);
        EXPECT_EQ(std::ranges::count_if(leaves, &CVX_VornObject::GetGuidePath), texts_on_paths) << id;
        // A letter that is still a glyph must sit in a text that has its guide; letters that
        // became shapes pass.
        for (const CVX_VornObject* leaf : leaves)
            EXPECT_TRUE(leaf->GetType() != CVX_VornObjectType::Glyph || leaf->GetParent()->GetTextGuide()) << id;
    }
}
