// The commands that edit the page.
#include "document/effects/effect_settings.h"
#include "document/text/text.h"
#include "imaging/image.h"
#include "platform/system/text.h"
#include "ui/main_window/window.h"
#include "ui/workspace/edit_scope.h"

namespace {

ObjectPtr MakeLine(Point from, Point to)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().MoveTo({from.x * K, from.y * K});
    shape->Path().LineTo({(from.x + to.x) / 2 * K, (to.y + 1) * K});
    shape->Path().LineTo({to.x * K, to.y * K});
    shape->Path().EndSubpath(Ending::AsItIs);
    shape->UpdateBoundsFromPath();
    return shape;
}

// A page with something of every kind on it
struct Editing : Window {
    Editing()
    {
        square = &AddRectangle(1, 1, 2, 2);
        circle = window.AddObject(MakeCircle(3, 3, 1));
        bar = &AddRectangle(6, 1.5, 3, 0.5);
        line = window.AddObject(MakeLine({1, 8}, {2, 9}));
        next_line = window.AddObject(MakeLine({2, 9}, {4, 8}));

        auto turned = std::make_unique<CVX_VornObjectGroup>();
        member = &Add(*turned, MakeRectangle(6, 6, 1, 2));
        Add(*turned, MakeCircle(8, 7, 0.5));
        turned->RotateAboutCenter(30);
        group = window.AddObject(std::move(turned));

        Select({});
        Project().text_insertion_point = {5, 5};
        window.PasteText(L"Bo");
        text = Layers().back().get();
        window.SetTool(CVX_VornToolType::Arrow);
    }

    CVX_VornObject *square, *circle, *bar, *line, *next_line, *group, *member, *text;

    // Undoing makes the objects anew.
    using MemberIds = std::vector<std::pair<CVX_VornObject * Editing::*, int32_t>>;
    MemberIds GetIds() const
    {
        MemberIds ids;
        for (const auto object : {&Editing::square, &Editing::circle, &Editing::bar, &Editing::line,
                                  &Editing::next_line, &Editing::group, &Editing::member, &Editing::text})
            ids.emplace_back(object, (this->*object)->GetId());
        return ids;
    }
    void FindAgain(const MemberIds& ids)
    {
        for (const auto& [object, id] : ids) {
            const CVX_VornObject* parent = object == &Editing::member ? group : &Page().Root();
            ASSERT_TRUE(this->*object = parent->FindChildById(id));
        }
    }
};

using Member = CVX_VornObject* Editing::*;
struct Edit {
    int id;
    std::wstring undo_name;
    std::vector<Member> selected;
    std::vector<int> commands_before = {};
};

const std::vector<Member> pair = {&Editing::square, &Editing::circle}, lines = {&Editing::line, &Editing::next_line},
                          mixed = {&Editing::bar, &Editing::square, &Editing::group, &Editing::text},
                          nested = {&Editing::member, &Editing::circle, &Editing::bar};

std::vector<Edit> AllEdits()
{
    using namespace command;
    std::vector<Edit> edits = {
        {Cut, L"Cut", mixed},
        {Cut, L"Cut", nested},
        {Delete, L"Delete shape", mixed},
        {DeleteCurrentLayer, L"Delete shape", nested},
        {Paste, L"Paste", mixed, {Copy}},
        {Paste, L"Paste", nested, {Cut}},
        {PasteInPlace, L"Paste in Place", nested, {Copy}},
        {PasteAutoFill, L"Auto fill", pair, {Copy}},
        {BringToFront, L"Send to front", pair},
        {BringForward, L"Send forward", nested},
        {SendBackward, L"Send backward", {&Editing::bar}},
        {SendToBack, L"Send to back", {&Editing::text}},
        {RaiseLayer, L"Send forward", {&Editing::bar}},
        {LowerLayer, L"Send backward", {&Editing::bar}},
        {LayerToTop, L"Send to front", {&Editing::bar}},
        {LayerToBottom, L"Send to back", {&Editing::bar}},
        {Group, L"Group", mixed},
        {Group, L"Group", nested},
        {Ungroup, L"Ungroup", mixed},
        {SetClipPath, L"Group", pair},
        {SetMask, L"Group", {&Editing::group}},
        {ReleaseClipPath, L"Group", pair, {SetClipPath}},
        {ReleaseMask, L"Group", pair, {SetMask}},
        {BreakApart, L"Break apart", mixed},
        {Merge, L"Merge", mixed},
        {Union, L"Union", mixed},
        {Union, L"Union", nested},
        {Intersection, L"Intersection", pair},
        {Exclude, L"Exclude", pair},
        {FrontMinusBack, L"Front minus back", pair},
        {BackMinusFront, L"Back minus front", pair},
        {ReversePath, L"Reverse path", nested},
        {ClosePath, L"Close path", lines},
        {JoinPaths, L"Join Paths", lines},
        {ObjectToPath, L"Object to Path", mixed},
        {ContextObjectToPath, L"Object to Path", {&Editing::text}},
        {StrokeToPath, L"Close path", mixed},
        {TextSize3, L"Font size", {&Editing::text}},
        {FirstFont + 1, L"Select font", {&Editing::text}},
    };
    for (const std::vector<Member>& selected : {mixed, nested}) {
        edits.push_back({FlipHorizontal, L"Flip horizontal", selected});
        edits.push_back({FlipVertical, L"Flip vertical", selected});
        edits.push_back({AutoFit, L"Auto fit", selected});
        for (const int id :
             {AlignLeft, AlignRight, AlignTop, AlignBottom, AlignCenters, AlignHorizontalCenter, AlignVerticalCenter,
              DistributeLeft, DistributeCenterHorizontally, DistributeRight, DistributeSpaceHorizontally, DistributeTop,
              DistributeCenterVertically, DistributeBottom, DistributeSpaceVertically})
            edits.push_back({id, L"Move object", selected});
    }
    return edits;
}

} // namespace

// All on one page, which each leaves as it found it: what a step leaves behind would show in a later one.
TEST_F(Editing, EveryCommandIsUndoneAndRedone)
{
    const Design design = DescribeProject();
    const size_t first_step = History().GetIndex();
    const MemberIds ids = GetIds();

    for (const Edit& edit : AllEdits()) {
        SCOPED_TRACE(testing::Message() << edit.id << " " << ToUtf8(edit.undo_name) << " " << edit.selected.size());
        ASSERT_NO_FATAL_FAILURE(FindAgain(ids));
        ObjectLinks selected;
        for (const Member object : edit.selected)
            selected.push_back(this->*object);
        Select(selected);
        for (const int id : edit.commands_before)
            Command(id);

        const size_t step = History().GetIndex();
        ExpectUndoable([&] { Command(edit.id); });
        EXPECT_EQ(History().GetIndex(), step + 1);
        EXPECT_EQ(UndoName(), edit.undo_name);
        EXPECT_FALSE(Selection().transform_in_progress);
        while (History().GetIndex() > first_step)
            Command(command::Undo);
        ASSERT_EQ(DescribeProject(), design);
    }
}

TEST_F(Editing, InWhichOrderTheObjectsWereClickedOnDoesntMatter)
{
    const auto run = [&](const Edit& edit, bool backwards) {
        ObjectLinks selected;
        for (const Member object : edit.selected)
            selected.push_back(this->*object);
        if (backwards)
            std::ranges::reverse(selected);
        Select(selected);
        for (const int id : edit.commands_before)
            Command(id);
        Command(edit.id);
        return DescribeProject();
    };
    const size_t first_step = History().GetIndex();
    const MemberIds ids = GetIds();
    for (const Edit& edit : AllEdits()) {
        if (edit.id == command::Merge || edit.id == command::Union)
            continue; // their result takes the place of the first one
        std::vector<Design> results;
        for (const bool backwards : {false, true}) {
            ASSERT_NO_FATAL_FAILURE(FindAgain(ids));
            results.push_back(run(edit, backwards));
            while (History().GetIndex() > first_step)
                Command(command::Undo);
        }
        EXPECT_EQ(results[0], results[1]) << edit.id << ToUtf8(edit.undo_name);
    }
}

TEST_F(Editing, PathCommandsGoOnWithWhatTheLastOneMade)
{
    using namespace command;
    Select({line, next_line});
    for (const int id : {JoinPaths, StrokeToPath, ObjectToPath, Merge, BreakApart}) {
        Command(id);
        EXPECT_FALSE(Selection().IsEmpty()) << id;
    }
}

TEST_F(Editing, NodesOfWhatIsNotSelectedAreConvertedWhereTheyAreSeen)
{
    window.SetTool(CVX_VornToolType::ArrowNode);
    Select({});
    CVX_VornObject& letter = *text->Children()[1];
    CVX_VornSubpath& contour = *letter.Path().Subpaths().front();
    Selection().nodes.AddNode(letter, *contour.Points()[3], contour, 0);
    Command(command::ConvertNodeToCorner);
    const Design converted = DescribeProject();
    Command(command::Undo);
    Command(command::Redo);
    EXPECT_EQ(DescribeProject(), converted);
}

TEST_F(Editing, NodesAndEffectsAreUndoneToo)
{
    const auto choose_nodes = [&](std::initializer_list<size_t> indexes) {
        CVX_VornObject& object = *Layers()[1];
        window.SetTool(CVX_VornToolType::ArrowNode);
        Select({&object});
        Selection().nodes.Clear();
        CVX_VornSubpath& contour = *object.Path().Subpaths().front();
        for (const size_t index : indexes)
            Selection().nodes.AddNode(object, *contour.Points()[index], contour, 0);
    };
    choose_nodes({3});
    ExpectUndoable([&] { Command(command::ConvertNodeToCorner); });

    choose_nodes({});
    const Design whole = DescribeProject();
    ExpectBox(L"Error", IDOK);
    Command(command::SplitPath);
    EXPECT_EQ(DescribeProject(), whole);
    choose_nodes({3, 9});
    ExpectUndoable([&] { Command(command::SplitPath); });
    EXPECT_EQ(Layers().size(), 8u);

    const CVX_LatticeSettings lattice;
    Layers()[0]->SetLatticeSettings(&lattice, true);
    Select({Layers()[0].get()});
    EXPECT_TRUE(IsEnabled(command::RemoveEffects));
    ExpectUndoable([&] { Command(command::RemoveEffects); });
    EXPECT_EQ(UndoName(), L"Remove Effects");
}

TEST_F(Editing, WhatChangesNothingLeavesNoStep)
{
    using namespace command;
    const std::pair<ItemId, std::vector<Member>> cases[] = {
        {Cut, {}},
        {Group, {}},
        {FlipHorizontal, {}},
        {AutoFit, {}},
        {BringForward, {&Editing::text}},
        {AlignLeft, {&Editing::group}},
        {DistributeLeft, pair},
        {Intersection, nested},
        {SetClipPath, {&Editing::bar}},
        {ReleaseMask, {&Editing::group}},
        {RemoveEffects, pair},
        {JoinPaths, pair},
        {StrokeToPath, {&Editing::text}},
        {ConvertNodeToSmooth, pair},
        {TextSize3, pair},
        {Sepia, pair},
    };
    const Design design = DescribeProject();
    const size_t steps = History().GetCount();
    for (const auto& [id, members] : cases) {
        ObjectLinks selected;
        for (const Member object : members)
            selected.push_back(this->*object);
        Select(selected);
        EXPECT_TRUE(window.RunCommand(id));
        ASSERT_EQ(History().GetCount(), steps) << int{id};
        ASSERT_EQ(DescribeProject(), design) << int{id};
    }
}

using Commanding = Window;

TEST_F(Commanding, PastesMoveOnAndTakeWhatTheDesktopOffers)
{
    AddRectangle(1, 1, 1, 1).name = L"box";
    Press('C', MOD_CONTROL);
    Press('V', MOD_CONTROL);
    Press('V', MOD_CONTROL);
    Press('V', MOD_CONTROL | MOD_SHIFT);
    ASSERT_EQ(Layers().size(), 4u);
    ExpectBounds(*Layers()[2], {1.5, 1.5, 2.5, 2.5});
    ExpectBounds(*Layers()[3], {1, 1, 2, 2});
    EXPECT_EQ(Layers()[3]->name, L"box (3)");

    CopyElsewhere({{"com.tessivane.vorn.obj", std::string("\xD2\x04\0\0", 4)}}); // by another running copy
    Command(command::Paste);
    EXPECT_EQ(Layers().size(), 4u);

    CopyElsewhere({{"text/plain;charset=utf-8", "a\r\nb"}});
    ExpectUndoable([&] { Command(command::Paste); });
    Select({Layers().back().get()});
    EXPECT_EQ(Selection().GetSingleText()->GetString(), L"a\nb");
    Selection().GetSingleText()->SetCaret(1);
    ExpectUndoable([&] { Command(command::Paste); });
    EXPECT_EQ(static_cast<CVX_VornObjectGroupText&>(*Layers().back()).GetString(), L"aa\nb\nb");

    CVX_Image picture;
    picture.Allocate(4, 2, 24);
    std::fill_n(picture.Row(0), 24, uint8_t{7});
    CopyElsewhere({{"image/png", *picture.EncodePng()}});
    Command(command::Paste);
    EXPECT_EQ(Layers().back()->GetType(), CVX_VornObjectType::Image);
}

TEST_F(Commanding, DrawingsAndFilesThatOtherProgramsCopiedArePastedAsSuch)
{
    const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'><path d='M0 0h72v72z'/></svg>";
    const CVX_FilePath file(folder.Path(L"a b.svg"));
    file.WriteAll(svg, true);
    const std::string text = "text/plain;charset=utf-8";
    for (const auto& copied : std::vector<std::vector<std::pair<std::string, std::string>>>{
             {{"image/png", "shown"}, {"image/svg+xml", svg}},
             {{text, "\n<?xml version='1.0'?>\n" + svg}},
             {{text, ToUtf8(file.GetPath())}, {"text/uri-list", ToUtf8(file.GetPath()) + "\n"}},
         }) {
        CopyElsewhere(copied);
        ExpectUndoable([&] { Command(command::Paste); });
        EXPECT_EQ(Layers().back()->name,
                  copied.size() == 2 && copied[0].first == text ? L"a b.svg" : L"Pasted Drawing");
        EXPECT_NEAR(Layers().back()->GetWidth(), 1, 1e-9);
    }
    CopyElsewhere({{"text/uri-list", ""}, {text, "https://a.b"}});
    Command(command::Paste);
    EXPECT_EQ(Layers().back()->GetType(), CVX_VornObjectType::Text);
}

TEST_F(Commanding, AutoFillCoversWhatTheCutterReaches)
{
    AddRectangle(3, 3, 1, 1);
    Project().cut_area = {0.25, 0.25, 11.75, 6}; // the mat is shown turned
    Command(command::Copy);
    Command(command::PasteAutoFill);
    ASSERT_EQ(Layers().size(), 1u) << "what was copied would lie below its copies";
    EXPECT_EQ(Layers().back()->Children().size(), 50u);
    ExpectBounds(*Layers().back(), {0.35, 0.35, 5.75, 11.25});
}

TEST_F(Commanding, AutoFillTakesAwayOnlyWhatWasCopied)
{
    const auto is_there_after_fill = [&](CVX_VornObject& selected) {
        const int32_t id = selected.GetId();
        Select({&selected});
        Command(command::PasteAutoFill);
        return FindObjectById(Page().Root(), id) != nullptr;
    };
    Select({&AddRectangle(1, 1, 3, 3)});
    Command(command::Copy);
    EXPECT_TRUE(is_there_after_fill(AddRectangle(1, 1, 8, 8)));
    CVX_VornObject& copied = AddRectangle(1, 1, 3, 3);
    Select({&copied});
    Command(command::Copy);
    Command(command::FlipHorizontal);
    EXPECT_TRUE(is_there_after_fill(copied)) << "it is another one now";
    Command(command::Undo);
    Command(command::Undo);
    for (const char* time : {"first", "second"}) {
        EXPECT_FALSE(is_there_after_fill(*Layers().back())) << "or it would be cut twice, " << time;
        Command(command::Undo);
    }
}

TEST_F(Commanding, AutoFitTakesTheMaterialAtTheEdgeWhereTheMatGoesIn)
{
    const struct {
        MatOrientation orientation;
        int32_t material_wu, material_hu;
        Bounds result;
    } cases[] = {
        {MatOrientation::Horizontal, 12000, 12000, {0.5625, 1.0625, 11.4375, 10.9375}},
        {MatOrientation::Horizontal, 8000, 6000, {0.5625, 7.0625, 7.4375, 10.9375}},
        {MatOrientation::Vertical, 8000, 6000, {1.0625, 0.5625, 4.9375, 7.4375}},
        {MatOrientation::Vertical, 8000, 2000, {3, 3, 4, 5}}, // narrower than the margins: left alone
    };
    for (const auto& [orientation, material_wu, material_hu, result] : cases) {
        Project().mat_orientation = orientation;
        Project().cut_area = {0.5, 1, 11.5, 11};
        window.SetMaterialSize(material_wu, material_hu);
        const CVX_VornObject& object = AddRectangle(3, 3, 1, 2);
        Command(command::AutoFit);
        ExpectBounds(object, result);
    }
}

TEST_F(Commanding, DistributingGoesByTheChosenReference)
{
    const ObjectLinks objects = {&AddRectangle(2, 0, 8, 8), &AddRectangle(3, 1, 1, 1), &AddRectangle(4, 1, 1, 1),
                                 &AddRectangle(5, 1, 1, 1)};
    Select({objects[3], objects[2], objects[1]});
    EXPECT_TRUE(IsChecked(command::DistributeToPage));
    Command(command::DistributeLeft);
    ExpectBounds(*objects[2], {5.5, 1, 6.5, 2});

    Select({objects[3], objects[0], objects[2], objects[1]});
    Command(command::DistributeToSelectionBelow);
    EXPECT_FALSE(IsChecked(command::DistributeToPage));
    Command(command::DistributeLeft);
    ExpectBounds(*objects[0], {2, 0, 10, 8});
    ExpectBounds(*objects[3], {9, 1, 10, 2});
}

TEST_F(Commanding, AGroupOfEverythingLooksAsThePageDid)
{
    const CVX_VornObject *back = &AddRectangle(1, 1, 2, 2), *front = &AddRectangle(2, 2, 2, 2);
    Press('A', MOD_CONTROL);
    Press('G', MOD_CONTROL);
    EXPECT_EQ(Layers().at(0)->GetChild(0), back);
    EXPECT_EQ(Layers().at(0)->GetChild(1), front);
}

TEST_F(Commanding, HidingAndLockingAreUndone)
{
    CVX_VornObject& object = AddRectangle(1, 1, 1, 1);
    Command(command::Hide);
    EXPECT_TRUE(!object.IsVisible() && Selection().IsEmpty());
    Command(command::ShowAll);
    Select({&object});
    Command(command::LockAll);
    EXPECT_TRUE(object.IsVisible() && object.IsLocked() && Selection().IsEmpty());
    Command(command::UnlockAll);
    EXPECT_FALSE(object.IsLocked());
    EXPECT_EQ(History().GetCount(), 5u);
    for (int step = 0; step < 4; step++)
        Command(command::Undo);
    EXPECT_TRUE(object.IsVisible() && !object.IsLocked() && Selection().Contains(&object));
}

TEST_F(Commanding, TheMatTakesSizesAndTurns)
{
    Command(command::MatSize12x24);
    EXPECT_EQ(std::pair(Project().mat_wu, Project().mat_hu), std::pair(24000, 12000));
    EXPECT_TRUE(IsChecked(command::MatSize12x24));
    EXPECT_EQ(canvas.GetScrollRange().cx, 0) << "it is fitted to the window";

    GetPreferences().mat_sizes.push_back({L"Card", MatUnits::Millimeters, 12000, 7000});
    GetPreferences().mat_sizes.push_back({L"Tiny", MatUnits::Inches, 900, 6000});
    window.Notify(Change::Preferences);
    EXPECT_EQ(TextOf(command::FirstCustomMatSize), L"Card (304.80 x 177.80 mm)");
    Command(command::FirstCustomMatSize);
    EXPECT_TRUE(IsChecked(command::FirstCustomMatSize));
    EXPECT_FALSE(IsChecked(command::MatSizeCustom));
    Command(command::FirstCustomMatSize + 1);
    EXPECT_EQ(std::pair(Project().mat_wu, Project().mat_hu), std::pair(7000, 12000));

    Command(command::MaterialSize12x24);
    EXPECT_EQ(Project().material_wu, 7000);

    Command(command::MatHorizontal); // an empty page turns without a question
    const CVX_VornObject& object = AddRectangle(1, 1, 2, 1);
    SaveAs(L"a.plenar");
    ExpectBox(L"Rotate Objects?", IDYES);
    Command(command::MatVertical);
    EXPECT_TRUE(IsChecked(command::MatVertical));
    ExpectBounds(object, {10, 1, 11, 3});
    EXPECT_TRUE(History().HasUnsavedChanges());
}

TEST_F(Commanding, ATurnOfTheMatIsAStepThatEarlierOnesRelyOn)
{
    AddPage().AddObject(MakeRectangle(3, 1, 1, 4), true, nullptr);
    ExpectUndoable([&] {
        AddRectangle(1, 1, 2, 1);
        Command(command::FlipHorizontal);
        Command(command::AutoFit);
        ExpectBox(L"Rotate Objects?", IDYES);
        Command(command::MatHorizontal);
    });
    EXPECT_TRUE(IsChecked(command::MatHorizontal));
    Command(command::Undo);
    EXPECT_TRUE(IsChecked(command::MatVertical));
    Command(command::Undo);
    ExpectBounds(*Layers().at(0), {1, 1, 3, 2});

    ExpectBox(L"Rotate Objects?", IDNO);
    Command(command::MatHorizontal);
    ExpectBounds(*Layers().at(0), {1, 1, 3, 2});
    Command(command::Undo);
    EXPECT_TRUE(IsChecked(command::MatVertical));
    Command(command::Redo);
    EXPECT_TRUE(IsChecked(command::MatHorizontal));
}

TEST_F(Commanding, TheEndsOfALineStayWhatTheyAreAndEarlierStepsRight)
{
    auto line = std::make_unique<CVX_VornObjectShape>();
    line->Path().LineTo(Point{1, 1} * InternalUnitsFactor);
    line->Path().LineTo(Point{3, 2} * InternalUnitsFactor);
    line->Path().EndSubpath();
    window.AddObject(std::move(line));
    if (EditScope edit{window, L"Move", Record::Transforms})
        edit.Selection().SetLeft(5);
    const size_t steps = History().GetIndex();
    window.SetTool(CVX_VornToolType::ArrowNode);
    Command(command::SelectAll);
    Command(command::ConvertNodeToSmooth);
    EXPECT_EQ(History().GetIndex(), steps);
    ExpectBounds(*Layers().at(0), {5, 1, 7, 2});
    Command(command::Undo);
    ExpectBounds(*Layers().at(0), {1, 1, 3, 2});
}

TEST_F(Commanding, WhatIsNoStepIsStillAChangeToSave)
{
    const auto run = [&](int id) { return [=, this] { Command(id); }; };
    const std::function<void()> changes[] = {
        run(command::Hide),
        run(command::ShowAll),
        run(command::LockAllLayers),
        run(command::MatSize12x24),
        run(command::MaterialSize6x6),
        [&] {
            Drag(canvas.GetWindow(), {200, 5}, {200, 200}); },
        run(command::LockGuidelines),
        run(command::ClearGuidelines),
        [&] { window.MovePage(0, 2); },
    };
    AddPage();
    AddRectangle(1, 1, 1, 1);
    for (const auto& change : changes) {
        History().MarkSaved();
        change();
        EXPECT_TRUE(History().HasUnsavedChanges()) << &change - changes;
    }
    const CVX_FilePath file = SaveAs(L"a.plenar");
    Command(command::CloseProject);
    Open(file);
    EXPECT_EQ(Project().material_wu, Project().mat_wu) << "or it would be cut as if it lay elsewhere";
    Command(command::ClearGuidelines);
    Command(command::MatSize12x24);
    EXPECT_FALSE(History().HasUnsavedChanges());
}

TEST_F(Commanding, RestackedObjectsKeepTheirOrder)
{
    const std::tuple<std::wstring, int, std::wstring> cases[] = {
        {L"ca", command::BringToFront, L"bdac"}, {L"bd", command::SendToBack, L"bdac"},
        {L"ab", command::BringForward, L"cabd"}, {L"dc", command::SendBackward, L"acdb"},
        {L"cd", command::BringForward, L"abcd"}, {L"abd", command::SendBackward, L"abdc"},
        {L"dc", command::BringToFront, L"abcd"},
    };
    for (const auto& [selected, id, result] : cases) {
        NewProject();
        for (const wchar_t* name : {L"a", L"b", L"c", L"d"})
            AddRectangle(1, 1, 1, 1).name = name;
        Selection().Clear();
        for (const wchar_t letter : selected)
            Selection().AddObject(Layers()[letter - L'a'].get());
        window.UpdateTextObjects();
        Command(id);
        std::wstring order;
        for (const ObjectPtr& layer : Layers())
            order += layer->name.ToStdString();
        EXPECT_EQ(order, result);
        EXPECT_EQ(History().GetCount(), result == L"abcd" ? 4u : 5u);
    }
}

TEST_F(Commanding, ZoomHasStepsAndBounds)
{
    window.SetZoom(0.15, 0, 0);
    Press(VK_OEM_MINUS, MOD_CONTROL);
    Press(VK_OEM_MINUS, MOD_CONTROL);
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), 0.1);
    window.SetZoom(100, 0, 0);
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), 0.1);

    AddRectangle(5, 5, 1, 1);
    Command(command::ZoomSelection);
    EXPECT_GT(Project().mat_zoom, 3);
    EXPECT_NEAR(canvas.GetClientCentre().x, 5.5, 0.01);
    const int y = window.GetScrollPosition().y;
    TurnWheel(canvas.GetWindow(), 200, 200, -1);
    EXPECT_EQ(window.GetScrollPosition().y, y + 48);
}

TEST_F(Commanding, KeysAreNoCommandsDuringADrag)
{
    AddRectangle(1, 1, 2, 2);
    const POINT from = PixelOf(2, 2), to = PixelOf(5, 5);
    PressMouse(canvas.GetWindow(), from.x, from.y);
    MoveMouse(canvas.GetWindow(), to.x, to.y);
    for (const int id : {command::Undo, command::Cut, command::CloseProject})
        Command(id);
    ReleaseMouse(canvas.GetWindow(), to.x, to.y);
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_NEAR(Layers()[0]->GetLeft(), 4, 0.05);
}

TEST_F(Commanding, AGroupAloneInItsFolderCanBeUnited)
{
    Select({&AddRectangle(1, 1, 2, 1), &AddRectangle(2, 1, 2, 1)});
    Command(command::Group);
    CVX_VornObject& group = *Selection().Objects().front();
    auto layer = std::make_unique<CVX_VornObjectGroupFolder>(); // as an imported drawing comes
    layer->AddChild(group.DetachFromParent());
    Select({window.AddObject(std::move(layer))});
    ASSERT_TRUE(window.IsCommandEnabled(command::Union));
    Command(command::Union);
    EXPECT_EQ(Selection().Objects().front()->CountSubpaths(true), 1);
}

// The teeth of one comb cross all those of the other, a million times.
TEST_F(Commanding, WhatTakesLongCanBeCancelled)
{
    const auto make_comb = [](bool upright) {
        constexpr int teeth = 1000;
        auto comb = std::make_unique<CVX_VornObjectShape>();
        for (int i = 0; i < teeth; ++i) {
            const Point tip = {100 + i % 2 * 800.0, 100 + i * 800.0 / teeth};
            comb->Path().LineTo(upright ? Point{tip.y, tip.x} : tip);
        }
        comb->Path().EndSubpath(Ending::Close);
        comb->UpdateBoundsFromPath();
        return comb;
    };
    const auto make_clipped = [&] {
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->AddChild(make_comb(false));
        group->AddChild(make_comb(true));
        group->SetClipMode(ClipMode::Path);
        return group;
    };
    for (const int id : {command::Union, command::BreakApart}) {
        NewProject();
        const bool unites = id == command::Union;
        auto group = std::make_unique<CVX_VornObjectGroup>();
        for (const bool upright : {false, true})
            group->AddChild(unites ? ObjectPtr(make_comb(upright)) : make_clipped());
        Select({window.AddObject(std::move(group))});
        const Design before = DescribeProject();
        const std::wstring last_step = UndoName();
        WhenIdle([] { Press(VK_ESCAPE); }); // in the window that tells of the work
        Command(id);
        EXPECT_EQ(DescribeProject(), before);
        EXPECT_EQ(Selection().Objects().size(), 1u);
        EXPECT_TRUE(IsEnabled(id));
        EXPECT_EQ(UndoName(), last_step);
    }
}
