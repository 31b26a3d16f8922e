#include "undo/history.h"

#include "document/effects/effect_settings.h"
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "document/text/typing.h"
#include "imaging/image.h"
#include "testing/disk.h"
#include "undo/mat_turn.h"
#include "undo/undo_items.h"

#include <unistd.h>

namespace {

struct History : testing::Test, EditedProject {
    History() { history.SetMaxDepth(100); }

    std::vector<CVX_FilePath> Files(std::wstring_view prefix) const
    {
        CVX_FilePathList files;
        history.GetUndoFolder().ListFolder(files);
        std::erase_if(files, [&](const CVX_FilePath& file) { return !file.GetFileName().starts_with(prefix); });
        return files;
    }

    void AddSquare()
    {
        Edit([&](auto& undo) { Page().AddObject(MakeRectangle(1, 1, 1, 1), false, &undo); });
    }
};

} // namespace

TEST_F(History, DropsWhatWasUndoneAndWhatIsTooOld)
{
    history.SetMaxDepth(3);
    EXPECT_TRUE(history.Undo() && history.Redo()) << "nothing to do is no failure";
    for (int i = 0; i < 4; ++i)
        AddSquare();
    EXPECT_EQ(Files(L"cp_").size(), 3u);
    history.Undo();
    history.Undo();
    EXPECT_EQ(Root().Children().size(), 2u);
    EXPECT_NE(history.GetRedoAction(), nullptr);
    AddSquare();
    EXPECT_EQ(history.GetRedoAction(), nullptr);
    EXPECT_EQ(Files(L"cp_").size(), 2u);
    for (int i = 0; i < 5; ++i)
        history.Undo();
    EXPECT_EQ(Root().Children().size(), 1u);
}

TEST_F(History, AStepThatContinuesAnotherGoesWithIt)
{
    AddSquare();
    AddSquare();
    auto step = std::make_unique<CVX_UndoAction_Vorn>(project, L"And its twin");
    step->SaveBeforeState(UndoMode::Items);
    Page().AddObject(MakeRectangle(5, 5, 1, 1), false, step.get());
    step->Commit();
    step->continues = true;
    history.Add(std::move(step));
    history.Undo();
    EXPECT_EQ(Root().Children().size(), 1u);
    history.Redo();
    EXPECT_EQ(Root().Children().size(), 3u);
}

TEST_F(History, AStepOfTheWholePageLeavesItsGuidelinesAlone)
{
    AddSquare();
    Edit([&](auto&) { Root().GetChild(0)->SetWeld(true); }, UndoMode::PageSnapshot);
    Page().guidelines.Add(std::make_unique<CVX_VornGuideline>());
    history.Undo();
    EXPECT_FALSE(ValueOf(*Root().GetChild(0), &CVX_VornObject::IsWeld));
    EXPECT_EQ(Page().guidelines.Horizontal().size() + Page().guidelines.Vertical().size(), 1u);
}

TEST_F(History, AStepOfTheWholePageStoresOnlyWhatItChanges)
{
    auto& group = Add<CVX_VornObjectGroup>(Root());
    for (int i = 0; i < 500; ++i)
        Add(group, MakeCircle(i, 3, 1));
    const CVX_VornObject* neighbor = group.GetChild(6);
    Edit([&](auto&) { group.GetChild(7)->SetPosition(1, 8); }, UndoMode::PageSnapshot);
    for (const std::wstring_view side : {L"_undo", L"_redo"})
        EXPECT_LT(Files(side).at(0).ReadAll()->size(), 20'000u);
    EXPECT_TRUE(history.Undo() && group.GetChild(7)->GetTop() == 2);
    EXPECT_TRUE(history.Redo() && group.GetChild(7)->GetTop() == 8);
    EXPECT_EQ(group.GetChild(6), neighbor);
}

TEST_F(History, ClearingOneProjectLeavesTheFilesOfAnother)
{
    AddSquare();
    EditedProject other;
    other.history.Clear();
    AddSquare();
    EXPECT_TRUE(history.Undo() && history.Undo());
    EXPECT_TRUE(Root().Children().empty());
    history.Clear();
    EXPECT_TRUE(Files(L"").empty());
}

TEST_F(History, SavesForRecoveryAtTheFirstAndEverySixteenthAction)
{
    const auto saved = [&] {
        while (history.autosave.IsWriting())
            usleep(1000);
        return Files(L"_vornpage_").at(0).ReadAll();
    };
    AddSquare();
    const auto first = saved();
    for (int i = 0; i < 15; ++i)
        AddSquare();
    EXPECT_EQ(saved(), first);
    project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
    AddSquare();
    saved();
    for (const CVX_FilePath& file : Files(L"_vornpage_"))
        EXPECT_NE(file.ReadAll(), first) << "the edited page too, which is no longer the current one";
}

TEST_F(History, RestoresSelectionAndCurrentPage)
{
    CVX_VornPage& first = Page();
    Selection().AddObject(&Add(Root(), MakeCircle(1, 1, 1)));
    CVX_VornPage& second = project.AddPage(std::make_unique<CVX_VornPage>(project));
    Edit([&](auto& undo) { Selection().SendToPage(&second, false, &undo); });
    ASSERT_TRUE(first.Root().Children().empty());
    project.SetCurrentPage(&second);
    history.Undo();
    EXPECT_TRUE(second.Root().Children().empty());
    EXPECT_EQ(first.selection.Objects(), ObjectLinks{first.Root().GetChild(0)});

    Transform([] {});
    project.SetCurrentPage(&first);
    Transform([&] { Selection().MoveTo(5, 5); });
    project.SetCurrentPage(&second);
    history.Undo();
    EXPECT_EQ(project.GetCurrentPage(), &first);

    const auto type = [&](auto& undo) { Page().AddObject(MakeGlyph(L'a', Attributes()), false, &undo); };
    Edit(type);
    for (const UndoMode mode : {UndoMode::Items, UndoMode::PageSnapshot}) {
        Edit(type, mode);
        for (const auto replay : {&CVX_UndoManager::Undo, &CVX_UndoManager::Redo}) {
            project.SetCurrentPage(&second);
            (history.*replay)();
            EXPECT_EQ(project.GetCurrentPage(), &first) << "who has turned to another page sees what changes";
        }
    }
    TurnMat(project, MatOrientation::Horizontal, true, L"Turn");
    history.Undo();
    EXPECT_EQ(project.GetCurrentPage(), &first) << "all pages have changed";
}

TEST_F(History, AFileThatCannotBeReadChangesNothing)
{
    AddSquare();
    Edit([&](auto& undo) {
        Page().AddObject(MakeCircle(1, 1, 1), false, &undo);
        Page().DeleteObject(Root().GetChild(0), nullptr, &undo);
    });
    Edit([&](auto&) { Root().GetChild(0)->SetPosition(3, 3), Root().AddChild(MakeCircle(3, 3, 1)); },
         UndoMode::PageSnapshot);
    const auto damage = [](const CVX_FilePath& file, std::string_view what, std::string_view with) {
        std::string text = *file.ReadAll();
        if (const size_t at = text.rfind(what); at != text.npos)
            file.WriteAll(text.replace(at, what.size(), with), true);
    };
    damage(Files(L"_undo").at(0), "pts=\"M", "pts=\"M?");
    for (const CVX_FilePath& file : Files(L"cp_"))
        damage(file, "t=\"4\"", "t=\"18\"");

    const CVX_VornObject* circle = Root().GetChild(0);
    EXPECT_FALSE(history.Undo());
    EXPECT_FALSE(history.Undo());
    EXPECT_EQ(history.GetIndex(), 1u);
    EXPECT_EQ(Root().Children().size(), 2u);
    EXPECT_EQ(Root().GetChild(0), circle);
}

TEST_F(History, OnAFullDiskEveryStepCanBeTakenBackAllTheSame)
{
    AddSquare();
    {
        const FullDisk full(100);
        Edit([&](auto& undo) { Page().DeleteObject(Root().GetChild(0), nullptr, &undo); });
        EXPECT_TRUE(history.IsDiskFull());
        Edit([&](auto&) { Root().AddChild(MakeCircle(3, 3, 1)); }, UndoMode::PageSnapshot);
        EXPECT_TRUE(history.Undo() && history.Undo());
        EXPECT_EQ(Root().GetChild(0)->GetWidth(), 1);
    }
    EXPECT_TRUE(history.Undo() && Root().Children().empty());
    EXPECT_TRUE(history.Redo() && history.Redo() && history.Redo());
    EXPECT_EQ(Root().GetChild(0)->GetWidth(), 2);
    AddSquare();
    EXPECT_FALSE(history.IsDiskFull());
}

TEST_F(History, LargePagesComeBackAlsoWhenNothingCanBeStored)
{
    for (const bool has_folder : {true, false}) {
        Edit(
            [&](auto&) {
                for (int i = 0; i < 2000; ++i)
                    Root().AddChild(MakeCircle(i, 3, 1));
            },
            UndoMode::PageSnapshot);
        CVX_Image picture;
        picture.Allocate(5, 4, 24);
        Add<CVX_VornObjectImage>(Root()).SetPicture(picture, WriteSideFiles | TakePictureSize);
        if (!has_folder)
            std::filesystem::remove_all(NativePath(history.GetUndoFolder().GetPath()));
        Edit([&](auto&) { Root().RemoveChildren([](auto&) { return true; }); }, UndoMode::PageSnapshot);
        EXPECT_TRUE(history.Undo());
        ASSERT_EQ(Root().Children().size(), 2001u);
        EXPECT_EQ(Root().GetChild(7)->GetBounds().Center(), (Point{7 * K, 3 * K}));
        EXPECT_TRUE(dynamic_cast<CVX_VornObjectImage&>(*Root().Children().back()).LoadImage(picture));
        EXPECT_TRUE(history.Redo() && Root().Children().empty());
    }
}

TEST_F(History, ADeletedPictureComesBackWithItsPixels)
{
    CVX_Image picture;
    picture.Allocate(5, 4, 24);
    std::ranges::fill(picture.pixels, uint8_t(7));
    Add<CVX_VornObjectImage>(Root()).SetPicture(picture, WriteSideFiles | TakePictureSize);
    Edit([&](auto& undo) { Page().DeleteObject(Root().GetChild(0), nullptr, &undo); });
    history.Undo();
    CVX_Image again;
    ASSERT_TRUE(dynamic_cast<CVX_VornObjectImage&>(*Root().GetChild(0)).LoadImage(again));
    EXPECT_EQ(again.width, 5);
}

TEST_F(History, AnAddedPageIsRemovedWhereverItWasDragged)
{
    const int32_t first = Page().GetId();
    Edit([&](auto& undo) { undo.PageAdded(project.AddPage(std::make_unique<CVX_VornPage>(project))); });
    project.MovePage(1, 0);
    history.Undo();
    ASSERT_EQ(project.Pages().size(), 1u);
    EXPECT_EQ(Page().GetId(), first);

    Edit([&](auto& undo) { project.DeletePage(&Page(), &undo); });
    EXPECT_NE(Page().GetId(), first);
    history.Undo();
    ASSERT_EQ(project.Pages().size(), 1u);
    EXPECT_EQ(Page().GetId(), first);
}

TEST_F(History, ThePagesThatAreSavedForRecoveryComeAndGoWithTheProjects)
{
    project.AddPage(std::make_unique<CVX_VornPage>(project));
    const auto is_due_after = [&](const std::function<void()>& step) {
        while (history.autosave.IsWriting())
            usleep(1000);
        EXPECT_TRUE(history.autosave.Save(project, CVX_VornAutoSave::AllPages));
        step();
        return history.autosave.IsDue();
    };
    AddSquare(); // the first step is saved by itself
    EXPECT_TRUE(is_due_after([&] { Edit([&](auto& undo) { project.DeletePage(&Page(), &undo); }); }));
    EXPECT_TRUE(is_due_after([&] { history.Undo(); }));
    EXPECT_TRUE(is_due_after([&] { history.Redo(); }));
}

TEST_F(History, APageComesBackWithWhatNoStepHasChanged)
{
    Edit([&](auto& undo) {
        project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
        undo.PageAdded(Page());
    });
    Page().guidelines.Add(std::make_unique<CVX_VornGuideline>());
    Page().ShowCanvas(false);
    for (int i = 0; i < 2; ++i) {
        history.Undo();
        ASSERT_EQ(project.Pages().size(), 1u);
        history.Redo();
        EXPECT_EQ(Page().guidelines.Horizontal().size() + Page().guidelines.Vertical().size(), 1u);
        EXPECT_FALSE(Page().IsCanvasShown());
    }
}

TEST_F(History, LayerAttributesLeaveHiddenMembersHidden)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(Root());
    auto& hidden = Add(layer, MakeCircle(1, 1, 1));
    auto& shown = Add(layer, MakeCircle(1, 1, 1));
    hidden.SetVisible(false);
    const auto edit = [&](LayerAttributes attributes, auto change) {
        Edit([&](auto& undo) {
            undo.AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditObjectLayerAttributes>(layer, attributes));
            change();
        });
        history.Undo();
        EXPECT_TRUE(shown.IsVisible() && !hidden.IsVisible());
    };
    edit(LayerAttributes::All, [&] { layer.name = L"New"; });
    EXPECT_TRUE(layer.name.IsEmpty());
    edit(LayerAttributes::AllButName, [&] { layer.name = L"New", layer.SetVisible(false); });
    EXPECT_TRUE(layer.name == L"New");

    shown.SetLocked(true);
    edit(LayerAttributes::All, [&] { layer.SetVisible(true), layer.SetLocked(false); }); // only the members change
    EXPECT_TRUE(shown.IsLocked() && !hidden.IsLocked());
    history.Redo();
    EXPECT_TRUE(hidden.IsVisible() && !shown.IsLocked());
}

TEST_F(History, LettersOnAPathKeepTheirSizeWhateverHappenedInBetween)
{
    auto& group = Add<CVX_VornObjectGroupPath>(Root());
    auto& path = Add(group, MakeCircle(5, 5, 1));
    auto& text = Add<CVX_VornObjectGroupTextPath>(group);
    group.SetStartLength(20);
    Type(text, L"lit", Attributes(0.5));
    Selection().AddObject(&group);
    Transform([&] { Selection().Resize(1.5, 1.5, false, true); });
    const double width = text.GetChild(0)->GetWidth();
    const auto resize_letters = [&](auto& undo) { Selection().SetTextSize(0.7, true, &undo); };

    Edit(resize_letters);
    Selection().SelectOnly(&path);
    Transform([&] { Selection().MoveTo(3, 3); });
    history.Undo();
    history.Undo();
    EXPECT_NEAR(text.GetChild(0)->GetWidth(), width, 1e-6) << "the path was moved by itself";

    Edit([&](auto&) { group.CommitTopLevel(BakePoints); }, UndoMode::PageSnapshot); // as for an offset
    Transform([&] { Selection().MoveTo(3, 3); });
    Edit(resize_letters); // places them anew
    history.Undo();
    history.Undo();
    EXPECT_NEAR(text.GetChild(0)->GetWidth(), width, 1e-6) << "the scale went into their points";
}

TEST_F(History, WhatADialogTriedIsTakenBackWithoutAStep)
{
    auto& shape = Add(Root(), MakeCircle(1, 1, 1));
    Selection().AddObject(&shape);
    CVX_UndoAction_Vorn action(project, L"Line fill");
    Selection().AddAppearanceUndoItems(action);
    action.SaveBeforeState(UndoMode::Items);
    const CVX_LineFillSettings lines;
    shape.SetLineFillSettings(&lines, true);
    action.Commit();
    EXPECT_TRUE(action.Undo());
    EXPECT_TRUE(shape.HasFill() && !shape.HasEffects() && shape.IsSelected());
}

TEST_F(History, ThePenGoesBackNodeByNodeOnItsOwnContour)
{
    auto& shape = Add(Root(), MakeCircle(5, 5, 1));
    CVX_VornPathList& path = shape.Path();
    path.MoveTo({0, 0});
    path.LineTo({100, 1e-15});
    CVX_VornSubpath& drawn = *path.EndSubpath();
    project.tool_state.pen_path = &shape;
    path.BeginPenEdit(*drawn.LastPoint(), true);
    for (const Point click : {Point{100, 100}, Point{0, 0}}) {
        Edit([&](auto& undo) {
            undo.AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPath>(shape));
            drawn.LastPoint()->Place(click);
            drawn.PenBeginSegment(click, false);
            path.PenCommitSegment(true, true);
        });
    }
    ASSERT_TRUE(drawn.closed);
    const size_t closed_points = drawn.Points().size();
    project.tool_state.pen_path = nullptr;
    Selection().AddObject(&shape);
    Transform([&] { Selection().MoveTo(3, 3); });

    history.Undo();
    history.Undo();
    EXPECT_EQ(project.tool_state.pen_path, &shape);
    EXPECT_FALSE(drawn.closed);
    EXPECT_LT(Distance(drawn.LastPoint()->Position(), {100, 100}), 0.01);
    history.Undo();
    EXPECT_EQ(drawn.Points().size(), 2u);
    EXPECT_EQ(path.Subpaths().size(), 2u);
    history.Redo();
    history.Redo();
    EXPECT_TRUE(drawn.closed);
    EXPECT_EQ(drawn.Points().size(), closed_points);
    EXPECT_EQ(project.tool_state.pen_path, nullptr);
}

TEST_F(History, LettersComeBackInOrderWithTheCaretBehindThem)
{
    Edit([&](auto& undo) { // pasted: the first letter makes the text
        for (const wchar_t letter : std::wstring_view(L"abc"))
            Page().AddObject(MakeGlyph(letter, Attributes()), false, &undo);
    });
    history.Undo();
    history.Redo();
    auto& text = *Selection().GetSingleText();
    EXPECT_EQ(text.GetString(), L"abc");
    Selection().text_cursor = true;
    text.SelectAll();
    Edit([&](auto& undo) { Page().AddObject(MakeGlyph(L'x', Attributes()), false, &undo); });
    Selection().EndTextEditing();
    history.Undo();
    EXPECT_EQ(text.GetString(), L"abc");
    EXPECT_EQ(text.GetCaret(), 3);
    EXPECT_TRUE(Selection().text_cursor && text.editing);
}

TEST_F(History, CleaningUpFollowsNoLinks)
{
    const TemporaryFolder foreign;
    const CVX_FilePath precious(foreign.Path(L"cp_1"));
    precious.WriteAll("mine", true);
    std::filesystem::create_directory_symlink(NativePath(foreign.Path()), NativePath(GetUndoRoot().GetPath() + L"/77"));
    AddSquare();
    DeleteUndoFolders();
    EXPECT_TRUE(precious.Exists());
    EXPECT_TRUE(history.Undo()) << "projects that are open keep their files";
}
