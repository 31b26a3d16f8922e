/*
 * Tests how the main window changes a document: what becomes an undo step, what is taken back, who
 * hears of it, and where new objects and letters go. An edit scope surrounds a change and turns it
 * into at most one step when it ends. Most checks therefore compare the length of the history with
 * the state of the objects. Announcements and painting wait for the message loop, so tests run the
 * messages before they look at those.
 */
#include "document/text/text.h"
#include "resources/dialogs/panels.h"
#include "resources/strings/panels.h"
#include "testing/main_window.h"
#include "ui/panels/panel.h"
#include "ui/workspace/edit_scope.h"

using Workspace = MainWindowTest;

TEST_F(Workspace, AnEditIsAStepOnlyWhenSomethingChanged)
{
    CVX_VornObject& object = AddRectangle(1, 1, 1, 1);
    // The temporary scope ends with this statement, so its result can be checked on the next line.
    // A move by 0 changes nothing and leaves the one step of the rectangle.
    EditScope{window, text::MoveObject, Record::Transforms}.Selection().MoveRight(0);
    EXPECT_EQ(History().GetCount(), 1u);
    EXPECT_FALSE(Selection().transform_in_progress);
    {
        EditScope outer{window, L"outer", Record::Transforms};
        outer.Selection().MoveRight(1);
        // A scope within another adds no step of its own; the outer one gives the single step its
        // name.
        EditScope{window, L"inner", Record::Items};
    }
    EXPECT_EQ(History().GetCount(), 2u);
    EXPECT_EQ(UndoName(), L"outer");

    const int32_t id = object.GetId();
    // The object lies at 2 after the outer move. Each round moves it to 3 and reverts, so it must
    // be back at 2 whichever kind of record was kept.
    for (const Record record : {Record::Transforms, Record::Page}) {
        EditScope edit{window, text::MoveObject, record};
        edit.Selection().MoveRight(1);
        edit.Revert();
        // Looked up by its id, so that the check does not depend on the old object still being the
        // one on the page.
        ExpectBounds(*Page().Root().FindChildById(id), {2, 1, 3, 2});
    }
    EXPECT_EQ(History().GetCount(), 2u);

    EditScope late{window, text::MoveObject, Record::Items};
    late.MarkChanged();
    NewProject();
    EXPECT_FALSE(late.Commit()) << "not into the history of another project";
}

TEST_F(Workspace, ACancelledEffectLeavesTheOldLook)
{
    CVX_VornObject& object = AddRectangle(1, 1, 1, 1);
    object.SetShadowSize(0.5);
    // The shadow is there before the edit begins, so cancelling must bring back an object with its
    // old shadow and not a bare one.
    object.SetStyle(ObjectStyle::Shadow, true);
    const Bounds bounds = object.GetBounds();
    const size_t steps = History().GetCount();
    EditScope edit{window, text::Style, Record::Appearance};
    EXPECT_FALSE(edit.ComputeChange([&] {
        object.SetShadowSize(2);
        const CVX_RhinestoneSettings stones;
        object.SetRhinestoneSettings(&stones, true);
        // Stops the work from inside, after both changes were made. Computing and committing then
        // report false, and neither the stones nor a step may remain.
        window.StopWork();
    }));
    EXPECT_FALSE(edit.Commit());
    EXPECT_EQ(History().GetCount(), steps);
    EXPECT_FALSE(object.GetRhinestoneSettings());
    EXPECT_EQ(object.GetBounds(), bounds);
}

TEST_F(Workspace, NoWindowIsDrawnWhileAWorkerHasTheDocuments)
{
    CVX_VornPropertiesUI4& panel = window.GetPanel();
    panel.SetFloating(SectionId::Layers, true);
    RunMessages();
    const HWND list = GetDlgItem(panel.GetSection(SectionId::Layers).GetWindow(), dialog::layers_section::List);
    RECT area;
    bool waits = false;
    WaitEvent idle;
    InvalidateRect(list);
    // Runs on this thread while the worker waits. An update rectangle that is still there shows
    // that the list was not painted. Setting the event then lets the worker finish; without it the
    // work would never end.
    WhenIdle([&] {
        waits = GetUpdateRect(list, area);
        idle.Set();
    });
    window.WorkOnDocuments([&] { idle.Wait(); }, window, {.unnoticed = 0});
    EXPECT_TRUE(waits);
    RunMessages();
    // Once the worker is done the messages paint the list, which empties its update rectangle.
    EXPECT_FALSE(GetUpdateRect(list, area));
}

TEST_F(Workspace, ChangesAreToldOnceAndAfterwards)
{
    std::vector<Changes> heard;
    // Held in an optional so that the callback can end its own watch while it is being called.
    std::optional<ChangeWatch> watch;
    watch.emplace(window, Change::Selection, [&](Changes changes) {
        heard.push_back(changes);
        if (changes.Has(Change::Project))
            watch.reset();
    });
    window.AddObject(MakeRectangle(1, 1, 1, 1));
    window.AddObject(MakeRectangle(2, 2, 1, 1));
    // Nothing is told during the changes. Both additions arrive in one call, which also names
    // kinds of change other than the selection that was asked for.
    EXPECT_TRUE(heard.empty());
    RunMessages();
    ASSERT_EQ(heard.size(), 1u);
    EXPECT_TRUE(heard[0].HasAll(Change::Objects | Change::History));

    Command(command::ZoomIn);
    NewProject();
    AddRectangle(1, 1, 1, 1);
    // The new project accounts for the second call. Zooming brings none of its own, and the
    // rectangle none either, since the watch ended itself at the project change.
    EXPECT_EQ(heard.size(), 2u);
}

TEST_F(Workspace, AddedObjectsArePlacedAsAsked)
{
    const auto shape = MakeRectangle(5, 5, 2, 1);
    // The shape is 2 wide and 1 high, so placed at (1, 3) it ends at (3, 4). Each copy beside the
    // last starts at the right edge before it: 3, then 5.
    ExpectBounds(*window.AddCopy(*shape, AddFlag::AtPoint | AddFlag::NoRedraw, 1, 3), {1, 3, 3, 4});
    ExpectBounds(*window.AddCopy(*shape, AddFlag::BesideLast | AddFlag::NoRedraw), {3, 3, 5, 4});
    ExpectBounds(*window.AddCopy(*shape, AddFlag::BesideLast), {5, 3, 7, 4});
    ExpectBounds(*window.AddCopy(*shape, AddFlag::AtOrigin | AddFlag::NoUndo), {0, 0, 2, 1});
    // Four copies but three steps, as the last one was added with NoUndo.
    EXPECT_EQ(History().GetCount(), 3u);

    // Moves the view far in first, so that a copy left at the shape's own place could be out of
    // sight.
    window.SetZoom(4, 9, 9);
    const CVX_VornObject* added = window.AddCopy(*shape, AddFlag::InView);
    EXPECT_TRUE(canvas.IsDocumentPointVisible({added->GetLeft(), added->GetTop()}));
    EXPECT_EQ(Selection().Objects().size(), 1u);
    EXPECT_TRUE(Selection().Contains(added));
    EXPECT_FALSE(window.AddObject(nullptr));
}

TEST_F(Workspace, EachLetterIsAStepAndEmptyTextsGo)
{
    Project().text_insertion_point = {2, 0.5};
    ExpectUndoable([&] {
        for (const wchar_t letter : std::wstring(L"a b\n\uFFFF"))
            window.AddGlyph(letter, CVX_VornToolType::Text);
    });
    // Five characters were sent; the one without a glyph makes no step.
    EXPECT_EQ(History().GetCount(), 4u) << "no font has the last one";
    EXPECT_GT(Layers().at(0)->GetTop(), 0) << "its first line is seen";

    Select({Layers()[0].get()});
    window.SetTool(CVX_VornToolType::Text);
    canvas.Focus();
    Press(VK_END);
    // The text stays selected when its last letter is gone, so the loop can still ask it for its
    // children. It is removed when the tool changes.
    while (!Selection().GetSingleText()->Children().empty())
        Press(VK_BACK);
    window.SetTool(CVX_VornToolType::Arrow);
    EXPECT_TRUE(Layers().empty());
    EXPECT_EQ(UndoName(), L"Delete text");
}

TEST_F(Workspace, TellsWhatTheFontLacks)
{
    window.PasteText(L"soft\u00ADhy\u200Bphen\uFE0F"); // marks that web pages are full of
    EXPECT_EQ(Selection().GetSingleText()->GetString(), L"softhyphen");
    window.PasteText(L"\u00A0\u2009");
    // The two special blanks arrive as plain spaces, while the invisible marks before them were
    // dropped.
    EXPECT_EQ(Selection().GetSingleText()->GetString(), L"softhyphen  ");
    // Queued before the paste, because the message box keeps PasteText from returning until Return
    // closes it. The letter that the font has is pasted all the same.
    WhenIdle([] {
        EXPECT_EQ(GetWindowTextW(GetActiveWindow()), L"Paste");
        Press(VK_RETURN);
    });
    window.PasteText(L"s\uFFFF");
    EXPECT_EQ(Selection().GetSingleText()->GetString(), L"softhyphen  s");
    // A single typed letter is reported in the status line instead of a message box.
    window.AddGlyph(L'\uFFFF', CVX_VornToolType::Text);
    EXPECT_EQ(window.GetStatus().message, L"Not in this font: \uFFFF");
}

TEST_F(Workspace, AGradientIsFittedToEachLengthOfItsText)
{
    GetDefaultStyle().fill_type = FillType::Gradient;
    window.PasteText(L"ab");
    // The default goes back to a plain color, so the gradient of "c" can come only from the text.
    // Its end must then have moved to the new right edge.
    GetDefaultStyle().fill_type = FillType::Color;
    ExpectUndoable([&] { window.AddGlyph(L'c', CVX_VornToolType::Text); });
    const CVX_VornGradient* gradient = nullptr;
    EXPECT_EQ(Layers()[0]->GetGradient(gradient), Agreement::Same);
    EXPECT_NEAR(gradient->base.end.x, Layers()[0]->GetBounds().right, 1);
}

TEST_F(Workspace, LettersAreCutAndLookAsTheTextDoesThatTheyAreTypedInto)
{
    window.PasteText(L"Emma");
    CVX_VornObject& text = *Layers()[0];
    text.SetWeld(true);
    text.SetCutDrawType(CutDrawType::Draw);
    text.SetFillColor(CVX_VornColor::FromColorRef(1));
    text.Children().back()->SetFillColor(CVX_VornColor::FromColorRef(2));
    // Puts the three properties into one tuple, so that a single comparison covers them.
    const auto describe = [](const CVX_VornObject& letter) {
        return std::tuple(ValueOf(letter, &CVX_VornObject::IsWeld), ValueOf(letter, &CVX_VornObject::GetCutDrawType),
                          ValueOf(letter, &CVX_VornObject::GetFillColor).ToColorRef());
    };
    window.AddGlyph(L's', CVX_VornToolType::Text);
    // The new letter follows the last one and takes its color, 2, although the rest of the text
    // has 1.
    EXPECT_EQ(describe(*text.Children().back()), std::tuple(true, CutDrawType::Draw, 2u));
    EXPECT_EQ(describe(*text.Children().front()), std::tuple(true, CutDrawType::Draw, 1u));

    Selection().GetSingleText()->SelectAll();
    window.PasteText(L"Nora");
    // All letters are replaced, and the new ones take color 1, which the first of them had, not
    // the 2 of the last.
    EXPECT_EQ(describe(*text.Children().back()), std::tuple(true, CutDrawType::Draw, 1u));

    // Ends when nothing more can be deleted as well as when the text is empty, so it cannot run
    // forever.
    while (window.DeleteTextGlyphs(true) && !text.Children().empty()) {
    }
    GetDefaultStyle().fill_color = CVX_VornColor::FromColorRef(3); // chosen meanwhile
    window.PasteText(L"Ida");
    // With no letter left to copy from, the color comes from the default style, while weld and cut
    // type still come from the text.
    EXPECT_EQ(describe(*text.Children().back()), std::tuple(true, CutDrawType::Draw, 3u));
}
