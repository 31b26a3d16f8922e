// The dialogs of commands for objects, pages and styles.
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "foundation/app_folders.h"
#include "testing/disk.h"
#include "testing/window_items.h"
#include "ui/design_dialogs/dialog_test.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/design_dialogs/styles/name_prompt.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/workspace/panel_dialogs.h"

namespace {

using Test = DesignDialogTest;

void ExpectInches(const Bounds& bounds, const Bounds& inches, double tolerance = 0.001)
{
    EXPECT_NEAR(bounds.left / 96, inches.left, tolerance);
    EXPECT_NEAR(bounds.top / 96, inches.top, tolerance);
    EXPECT_NEAR(bounds.right / 96, inches.right, tolerance);
    EXPECT_NEAR(bounds.bottom / 96, inches.bottom, tolerance);
}

// The pixel of a preview that shows a place, in inches
POINT PixelIn(HWND preview, double x, double y)
{
    const PreviewFit& fit = dynamic_cast<CVX_VornControlObjectPreview&>(*FindControl(preview)).GetFit();
    const Point pixel = (Point{x, y} * 96 + fit.translation) * fit.scale;
    return {static_cast<int>(std::lround(pixel.x)), static_cast<int>(std::lround(pixel.y))};
}

void ClickAt(HWND preview, double x, double y)
{
    const POINT pixel = PixelIn(preview, x, y);
    Click(preview, pixel.x, pixel.y);
}

void AnswerPrompt(const wchar_t* name)
{
    WhenIdle([name] {
        const HWND prompt = GetActiveWindow();
        SetWindowTextW(GetDlgItem(prompt, 1428), name);
        ClickItem(prompt, IDOK);
    });
}

void AddSecondPage(Test& test)
{
    test.Project().AddPage(std::make_unique<CVX_VornPage>(test.Project()));
}

void SelectPolygonOfManyNodes(Test& test)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (int step = 0; step < 200; step++)
        shape->Path().LineTo(Point{3 + std::cos(step * M_PI / 100), 3 + std::sin(step * M_PI / 100)} * 96);
    shape->Path().EndSubpath(Ending::Close);
    test.window.AddObject(std::move(shape));
}

void SelectJustifiedText(Test& test)
{
    test.Select({});
    test.window.PasteText(L"Two long words\nand a b");
    test.Selection().EndTextEditing();
    test.Selection().SetTextAlignment(static_cast<LineAlignment>(3));
    ASSERT_TRUE(test.Selection().IsAllText());
}

void FillWithGradient(Test& test)
{
    test.Selection().SetFillType(FillType::Gradient);
}

void StrokeWithPens(Test& test)
{
    test.Selection().SetStrokeType(StrokeType::Pen);
}

template<int box, int button>
void TryTwo(Test& test)
{
    test.Enter(box, L"2");
    test.Push(button);
}

const DialogRow rows[] = {
    {"Move", command::Move, L"Move object", TryTwo<1172, 1171>},
    {"Rotate", command::Rotate, L"Rotate object", TryTwo<1176, 1178>},
    {"Scale", command::Scale, L"Scale object", TryTwo<1180, 1182>},
    {"Duplicate", command::Duplicate, L"Duplicate", [](Test& test) { test.Enter(1282, L"2"); }},
    {"RotatedDuplicate", command::DuplicateRotated, L"Duplicate", [](Test& test) { test.Enter(2007, L"3"); }},
    {"Simplify", command::Simplify, L"Simplify", [](Test& test) { test.Enter(1238, L"50"); }, SelectPolygonOfManyNodes},
    {"PathDetails", command::PathDetails, nullptr, [](Test& test) { ListOf(test.Item(1600)).SelectItem(2); }},
    {"Weeding", command::Weeding, L"Weeding", [](Test& test) { ClickAt(test.Item(1481), 2, 2.5); }},
    {"Tiling", command::Tiling, nullptr, [](Test& test) { test.Enter(1599, L"3"); }},
    {"AddPage", command::AddPage, L"Add Page"},
    {"PageProperties", command::PageProperties, L"Page Properties", [](Test& test) { test.Enter(1699, L"Front"); }},
    {"SendLayer", command::SendLayerToPage, L"Send layer to page", nullptr, AddSecondPage},
    {"Guidelines", command::EditGuidelines, nullptr, TryTwo<2017, 2330>},
    {"Justification", 0, L"Justification",
     [](Test& test) {
         test.Pick(2341, 0);
         test.Enter(2343, L"20");
         test.Push(2350);
     },
     SelectJustifiedText, [](CVX_VornWorkspaceUI& workspace) { RunJustificationDialog(workspace); }},
    {"LineStyle", 0, nullptr, [](Test& test) { test.Enter(1191, L"12"); }, nullptr,
     [](CVX_VornWorkspaceUI& workspace) { RunLineStyleDialog(workspace, nullptr); }},
    {"PenColor", 0, L"Stroke pen", [](Test& test) { Click(test.Item(1432), 40, 10); }, StrokeWithPens,
     [](CVX_VornWorkspaceUI& workspace) { RunPenColorDialog(workspace); }},
    {"Gradient", 0, L"Gradient", [](Test& test) { Click(test.Item(1760)); }, FillWithGradient,
     [](CVX_VornWorkspaceUI& workspace) { RunGradientDialog(workspace); }},
};
INSTANTIATE_TEST_SUITE_P(Commands, EveryDialog, testing::ValuesIn(rows), NameOfDialog);

TEST_F(DesignDialogTest, RepeatedApplyDoesNotAddUp)
{
    InDialog(command::Move, [&] {
        Pick(1174, 1);
        Enter(1172, L"1");
        Enter(1173, L"25.4 mm");
        Push(1171);
        Push(1171);
        Push(IDOK);
    });
    ExpectInches(Selection().GetBounds(), {2, 2, 6, 6});
    InDialog(command::Move, [&] {
        EXPECT_EQ(TextOf(1172) + TextOf(1173), L"0.000 in0.000 in");
        Pick(1174, 0);
        EXPECT_EQ(TextOf(1172), L"2.000 in");
        Enter(1172, L"1");
        Pick(1174, 1); // whoever sees late that the position is absolute
        Push(IDOK);
    });
    ExpectInches(Selection().GetBounds(), {3, 2, 7, 6});

    const CVX_VornObject& bar = AddRectangle(1, 2, 4, 2);
    InDialog(command::Rotate, [&] {
        Enter(1176, L"90");
        Push(1178);
        Push(1178);
        Push(IDOK);
    });
    ExpectInches(bar.GetBounds(), {2, 1, 4, 5});
}

TEST_F(DesignDialogTest, EffectsAreNeverLeftBehind)
{
    CVX_VornObject& bar = AddRectangle(1, 2, 4, 1);
    bar.SetLineFillSettings(&CurrentLineFillSettings, true);
    const auto expect_together = [&] {
        constexpr double gap = 96 * 0.06; // between two lines
        const Bounds object = bar.GetBounds(), lines = bar.GetGeneratedChild()->GetBounds();
        EXPECT_LT(Distance({object.left, object.top}, {lines.left, lines.top}), gap);
        EXPECT_LT(Distance({object.right, object.bottom}, {lines.right, lines.bottom}), gap);
    };
    const std::tuple<int, int, const wchar_t*, int> dialogs[] = {
        {command::Move, 1173, L"5", 1171}, {command::Rotate, 1176, L"90", 1178}, {command::Scale, 1180, L"2", 1182}};
    for (const auto& [id, box, value, try_it] : dialogs) {
        for (const int leave : {IDCANCEL, IDOK}) {
            InDialog(id, [&] {
                Enter(box, value);
                Push(try_it);
                expect_together();
                Push(leave);
            });
            expect_together();
        }
        Command(command::Undo);
        expect_together();
    }
}

TEST_F(DesignDialogTest, TransformsThatNobodyEditedMakeNoStep)
{
    AddRectangle(1.00004, 1, 2.00004, 1);
    const size_t step = History().GetIndex();
    for (const int id : {command::Move, command::Rotate, command::Scale, command::Rotate3D, command::Bulge})
        InDialog(id, [&] { Push(IDOK); });
    EXPECT_EQ(History().GetIndex(), step);
}

TEST_F(DesignDialogTest, ScalesEachObjectAndAllPagesInOneStep)
{
    AddSecondPage(*this);
    Project().Pages()[1]->AddObject(MakeRectangle(2, 2, 4, 2), true, nullptr);
    ExpectUndoable([&] {
        InDialog(command::Scale, [&] {
            Enter(1180, L"8");
            EXPECT_EQ(TextOf(1181), L"8.000 in");
            Pick(1179, 1);
            EXPECT_EQ(TextOf(1180), L"200.00 %");
            Push(1170);
            Push(2107);
            Enter(1181, L"50");
            Push(1182);
            Push(IDOK);
        });
    });
    ExpectInches(Layers()[0]->GetBounds(), {1, 1, 2.5, 2});
    ExpectInches(Layers()[1]->GetBounds(), {3, 2, 4, 3.5});
    ExpectInches(Project().Pages()[1]->Root().GetChild(0)->GetBounds(), {2, 2, 4, 3});
}

TEST_F(DesignDialogTest, DuplicatesTakeThePlaceOfTheirSource)
{
    Command(command::Delete);
    AddRectangle(1, 1, 1, 1);
    InDialog(command::DuplicateRotated, [&] {
        Enter(2007, L"7");
        EXPECT_EQ(TextOf(2004), L"51.43");
        EXPECT_TRUE(canvas.HasTemporaryObjects());
        Pick(1808, 1);
        Enter(2004, L"725");
        EXPECT_EQ(TextOf(2004), L"5.00");
    });
    InDialog(command::Duplicate, [&] {
        Enter(1282, L"0");
        Push(IDOK);
        ASSERT_TRUE(IsOpen());
        EXPECT_EQ(messages.back(), L"The number of columns must be greater than 0");
        Enter(1282, L"3");
        Enter(1283, L"2");
        Push(1286);
        Push(IDOK);
    });
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_EQ(Layers()[0]->Children().size(), 6u);
    ExpectInches(Layers()[0]->GetBounds(), {1, 1, 4.4, 3.2});

    AddRectangle(2, 2, 1, 1); // in front of them
    for (const int command : {command::Duplicate, command::DuplicateRotated}) {
        Command(command::SelectAll);
        InDialog(command, [&] { Push(IDOK); });
        ASSERT_EQ(Layers().size(), 2u);
        ExpectInches(Layers()[1]->GetBounds(), {2, 2, 3, 3});
    }
}

TEST_F(DesignDialogTest, PathDetailsKeepCurves)
{
    auto circle = std::make_unique<CVX_VornObjectShape>();
    circle->Path().AddCircle({96, 96, 192, 192});
    window.AddObject(std::move(circle));
    InDialog(command::PathDetails, [&] {
        const CVX_ControlListView& list = ListOf(Item(1600));
        ASSERT_EQ(list.GetItemCount(), 5);
        EXPECT_TRUE(list.GetItem(0)->text->starts_with(L"M (1."));
        EXPECT_TRUE(list.GetItem(4)->text->starts_with(L"C (") && list.GetItem(4)->text->ends_with(L") close"));
    });
}

TEST_F(DesignDialogTest, WeedLinesAreCutByTheirKindAndCanBePickedUp)
{
    const auto weed = [&](const std::function<void()>& use) {
        Select({Layers()[0].get()});
        InDialog(command::Weeding, [&] {
            Enter(1480, L"0.5");
            Push(1169); // without the border
            use();
            Push(IDOK);
        });
    };
    const size_t step = History().GetIndex();
    weed([] {});
    EXPECT_EQ(History().GetIndex(), step);

    weed([&] { ClickAt(Item(1481), 2, 2); });
    EXPECT_EQ(Layers().back()->CountSubpaths(true), 2);
    EXPECT_EQ(ValueOf(*Layers().back(), &CVX_VornObject::GetCutDrawType), CutDrawType::ColorLayerKeyCut)
        << "each color needs the lines";
    ExpectInches(Layers().back()->GetBounds(), {0.5, 2, 4.5, 2}, 0.02);

    weed([&] {
        ClickAt(Item(1481), 2, 2);
        Push(1080); // down, inside
        Drag(Item(1481), PixelIn(Item(1481), 0.7, 2), PixelIn(Item(1481), 3, 2));
    });
    ExpectInches(Layers().back()->GetBounds(), {3, 1, 3, 3}, 0.02);
}

TEST_F(DesignDialogTest, TilesAreSplitDraggedAndMerged)
{
    InDialog(command::Tiling, [&] {
        const HWND preview = Item(1875);
        Enter(1599, L"0");
        Enter(1599, L"2");
        Drag(preview, PixelIn(preview, 3, 4), PixelIn(preview, 2, 4));
        EXPECT_FALSE(IsWindowVisible(Item(1599)));
        ClickAt(preview, 4, 3);
        Push(1488);
        ClickAt(preview, 4, 4);
        Push(IDOK);
    });
    ASSERT_EQ(Page().tiling.tiles.size(), 3u);
    EXPECT_NEAR(Page().tiling.tiles[0].rectangle.right, 2 * 96, 2);

    InDialog(command::Tiling, [&] {
        Push(1876);
        ClickAt(Item(1875), 4, 4);
        Push(IDOK);
    });
    EXPECT_EQ(Page().tiling.tiles.size(), 2u);
    EXPECT_EQ(Page().tiling.row_type, TileRule::Custom);
    EXPECT_EQ(Page().tiling.column_type, TileRule::Even);
}

TEST_F(DesignDialogTest, EachTileThatHoldsSomethingBecomesAPage)
{
    Command(command::Delete);
    Select({&AddRectangle(1, 1, 3, 1), &AddRectangle(16, 1, 1, 1)});
    ExpectUndoable([&] {
        InDialog(command::Tiling, [&] {
            Pick(1807, 1);
            Enter(1599, L"2");
            Push(1169);
            Enter(1853, L"0.05");
            Push(2430);
        });
    });
    ASSERT_EQ(Project().Pages().size(), 5u); // five of nine tiles are empty
    EXPECT_EQ(Project().Pages()[4]->GetName().ToStdString(), L"Tile 4");
    ExpectInches(Project().Pages()[2]->Root().GetChild(0)->GetBounds(), {2.85, 1, 4, 2}, 0.02);
    ExpectInches(Project().Pages()[4]->Root().GetChild(0)->GetBounds(), {0, 1, 0.15, 2}, 0.02); // from beyond the mat
}

TEST_F(DesignDialogTest, GuidelinesChangeAtOnce)
{
    Project().mat_units = MatUnits::Millimeters;
    InDialog(command::EditGuidelines, [&] {
        Enter(2017, L"25.4");
        Push(2330);
        Push(2330);
        EXPECT_EQ(ListOf(Item(2334)).GetItemCount(), 1);
        EXPECT_EQ(ListOf(Item(2334)).GetItem(0)->text, L"0.00, 25.40");
        Pick(2336, 1);
        Push(1897);
    });
    EXPECT_TRUE(Page().guidelines.Horizontal().empty());
    EXPECT_EQ(Page().guidelines.Vertical().size(), 1u);
}

TEST_F(DesignDialogTest, GradientStopsAreAddedDraggedAndRemoved)
{
    FillWithGradient(*this);
    InDialog([&] { RunGradientDialog(window); },
             [&] {
                 const HWND stops = Item(1760);
                 const int width = FindControl(stops)->GetWidth();
                 Click(stops, width / 4, 4);
                 Click(stops, width / 2, 4);
                 Drag(stops, {width / 4, 4}, {width * 3 / 4, 4}); // past its neighbor
                 Click(stops, width / 8, 4);
                 Drag(stops, {width / 8, 4}, {width / 8, 40});
                 Push(IDOK);
             });
    const CVX_VornGradient* gradient = nullptr;
    Layers()[0]->GetGradient(gradient);
    ASSERT_EQ(gradient->stops.size(), 4u);
    EXPECT_NEAR(gradient->stops[2].offset, 0.75, 0.02);
    EXPECT_NEAR(gradient->stops[2].color.red, 0.25, 0.02);
}

TEST_F(DesignDialogTest, DialogsOutliveThePathThatThePenGivesUp)
{
    GetDefaultStyle().fill_type = FillType::Gradient;
    GetDefaultStyle().gradient = std::make_unique<CVX_VornGradient>();
    for (const auto& run : {std::function([&] { RunGradientDialog(window); }), {[&] { RunPenColorDialog(window); }}}) {
        const size_t layers = Layers().size();
        window.SetTool(CVX_VornToolType::Draw);
        Click(canvas.GetWindow(), 100, 100);
        ASSERT_TRUE(Project().tool_state.pen_path);
        InDialog(run, [&] { Push(IDCANCEL); });
        EXPECT_EQ(Layers().size(), layers);
    }
}

TEST_F(DesignDialogTest, GradientPresetsGetAFileEach)
{
    const auto& presets = GetActiveGradientList().gradients;
    const size_t first = presets.size();
    InDialog([&] { RunGradientDialog(window); },
             [&] {
                 SetFocus(Item(1958));
                 Press(VK_RIGHT);
                 Click(Item(1961), 50, 10); // one that is built in
                 EXPECT_FALSE(IsWindowEnabled(Item(1963)));
                 for (const wchar_t* name : {L"Warm.blue", L"Warm.red"}) {
                     AnswerPrompt(name);
                     Push(1960);
                 }
                 ASSERT_EQ(presets.size(), first + 2);
                 const CVX_FilePath blue = presets[first]->file, red = presets[first + 1]->file;
                 EXPECT_EQ(red.GetFileName(), L"Warm (2).grad");
                 Click(Item(1961), 50, 32 * static_cast<int>(first) + 10);
                 if (const char* folder = std::getenv("TEST_PICTURES"))
                     SavePicture(dialog, FromUtf8(folder) + L"/GradientPresets.png");
                 Push(1963);
                 EXPECT_FALSE(blue.Exists());
                 EXPECT_TRUE(red.Exists());
                 EXPECT_EQ(presets.back()->name.ToStdString(), L"Warm.red");
                 red.Delete();
             });
}

TEST_F(DesignDialogTest, APenOfTheProgramsOwnSetIsChosen)
{
    StrokeWithPens(*this);
    InDialog([&] { RunPenColorDialog(window); },
             [&] {
                 Choose(dialog, 33282); // the set is locked, and can't be removed
                 Click(Item(1432), 40, 3 * 24 + 10);
                 Push(IDOK);
             });
    EXPECT_TRUE(messages.empty());
    const CVX_VornPen* pen = nullptr;
    Selection().GetCommonPen(pen);
    ASSERT_TRUE(pen);
    EXPECT_EQ(pen->set_name.ToStdString() + L' ' + pen->name.ToStdString(), L"Standard Red");
}

TEST_F(DesignDialogTest, PenSetsOfOneNameBothLast)
{
    const TemporaryFolder folder;
    StrokeWithPens(*this);
    GetDefaultPenLibrary().folder = CVX_FilePath(folder.Path());
    InDialog([&] { RunPenColorDialog(window); },
             [&] {
                 for (int count = 0; count < 2; count++) {
                     AnswerPrompt(L"../Gel");
                     Choose(dialog, 33280);
                 }
                 Push(IDOK);
                 EXPECT_TRUE(IsOpen()) << "no pen is chosen";
             });
    CVX_VornPenLibrary stored;
    stored.LoadFolder(CVX_FilePath(folder.Path()));
    ASSERT_EQ(stored.sets.size(), 2u);
    EXPECT_EQ(stored.sets[1]->name.ToStdString(), L"../Gel");
}

TEST_F(DesignDialogTest, LineStylesAreNormalized)
{
    using Lengths = std::vector<double>;
    for (const auto& [typed, pattern] :
         {std::pair<Lengths, Lengths>{{5}, {5, 5}}, {{6, 3, 0, 4}, {6, 3}}, {{0, 3}, {}}}) {
        const CVX_VornLineStyle* style = nullptr;
        InDialog([&] { style = RunLineStyleDialog(window, nullptr); },
                 [&, &typed = typed] {
                     for (int box = 1191; const double length : typed)
                         Enter(box++, Format(L"%g", length));
                     Push(1200);
                 });
        ASSERT_TRUE(style && style->stroke_custom);
        EXPECT_EQ(style->GetPattern(), pattern);
    }
}

TEST_F(DesignDialogTest, AReplacedLineStyleLeavesTheDashesOfOtherObjects)
{
    CVX_VornLineStyle stored{.lengths = {7, 3}, .stroke_custom = true};
    CVX_VornLineStyle* style = GetLineStyleList().FindStored(stored);
    CVX_VornObject &changed = *Layers()[0], &other = *Layers()[1];
    for (CVX_VornObject* object : {&changed, &other})
        object->SetDashStyle(style, false);
    Select({&changed});
    InDialog([&] { EXPECT_EQ(RunLineStyleDialog(window, style), style); },
             [&] {
                 Enter(1191, L"12");
                 Push(1199);
             });
    EXPECT_EQ(style->lengths[0], 12);
    EXPECT_EQ(other.GetDashStyle()->lengths[0], 7);
    EXPECT_EQ(changed.GetDashStyle()->lengths[0], 7) << "until the panel gives it the new ones, in a step";
}

} // namespace
