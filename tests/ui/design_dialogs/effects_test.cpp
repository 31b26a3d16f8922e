/*
 * Tests the effect dialogs in two ways: a table hands its rows to the checks that every dialog
 * passes, and single tests pin down what is particular to one dialog. The same table is run again
 * over a text, a picture and a part of a turned group. Many single tests go through Accept, which
 * opens a dialog by its command, lets the test fill it in, pushes OK and requires it to close; the
 * test then looks at the layers. Layers() runs from the rearmost object to the front one, and the
 * indices in the tests rely on that.
 */
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "operations/generators/codes.h"
#include "testing/disk.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/dialog_test.h"
#include "ui/design_dialogs/previews/scrollable_preview.h"
#include "ui/toolkit/controls/list_view.h"

namespace {

// Item ids hold only within one dialog: 1169 turns on the automatic preview in Wave, but brings
// the offset back to 0.050 in in the path offset dialog.
constexpr int update_preview = 1947, auto_preview = 1169;

// DialogRow::change is a plain function pointer, which cannot carry values, so the ids are
// template arguments. The fold pushes them from left to right: Pushing<1169, 1330> pushes 1169
// first.
template<int... ids>
void Pushing(DesignDialogTest& test)
{
    (test.Push(ids), ...);
}

void BulgeTheTop(DesignDialogTest& test)
{
    test.Enter(1986, L"0.5");
    test.Push(update_preview);
}

void TurnInSpace(DesignDialogTest& test)
{
    test.Enter(1974, L"30");
    test.Push(update_preview);
}

void Tilt(DesignDialogTest& test)
{
    test.Enter(1599, L"30");
    test.Push(update_preview);
}

// Serves both code dialogs. The barcode dialog refuses OK as long as nothing has been entered, so
// without this its row could not make a step.
void TypeDigits(DesignDialogTest& test)
{
    test.Enter(2030, L"12345");
    test.Push(update_preview);
}

// A new row is also tried on text, pictures and parts of groups further down. The third value must
// be exactly the name that the undo step gets, which need not be the name of the command: the code
// dialogs and the puzzle make "Add shape".
const DialogRow rows[] = {
    {"Rotate3D", command::Rotate3D, L"3D Rotate", TurnInSpace},
    {"Arch", command::Arch, L"Arch", Pushing<update_preview>},
    {"Barrel", command::BarrelDistortion, L"Barrel Distortion", Pushing<update_preview>},
    {"BridgeWarp", command::BridgeWarp, L"Bridge Warp", Pushing<update_preview>},
    {"Bulge", command::Bulge, L"Bulge", BulgeTheTop},
    {"Canned", command::Canned, L"Canned", Pushing<update_preview>},
    {"Perspective", command::Perspective, L"Perspective", Tilt},
    {"RandomEdge", command::RandomEdge, L"Random Edge", Pushing<update_preview>},
    {"SphericalMap", command::SphericalMap, L"Spherical Map"},
    {"TitleCrawl", command::TitleCrawl, L"Title Crawl", Pushing<update_preview>},
    {"Wave", command::Wave, L"Wave", Pushing<update_preview>},
    {"Wrapper", command::Wrapper, L"Cone Wrapper"},
    {"CastShadow", command::CastShadow, L"Cast Shadow", Pushing<update_preview>},
    {"DropShadow", command::DropShadow, L"Drop Shadow", Pushing<update_preview>},
    {"Extrude", command::Extrude3D, L"3D Extrude"},
    {"PathOffset", command::OffsetPath, L"Path offset"},
    {"ShadowLayer", command::ShadowLayer, L"Shadow layer"},
    {"Lattice", command::Lattice, L"Lattice", Pushing<1356>},
    {"LineFill", command::LineFill, L"Line fill", Pushing<2039>},
    {"Pierce", command::Pierce, L"Pierce", Pushing<2038>},
    {"Rhinestones", command::Rhinestones, L"Rhinestones", Pushing<1169, 1330>},
    {"Knockout", command::Knockout, L"Knockout", Pushing<2055>},
    {"ObjectOnPath", command::ObjectOnPath, L"Object On Path", Pushing<2067>},
    {"Nest", command::Nest, L"Nest", Pushing<update_preview>},
    {"Mirror", command::SymmetricalMirror, L"Symmetrical Mirror", Pushing<2309>},
    {"QrCode", command::QrCode, L"Add shape", TypeDigits},
    {"Barcode", command::Barcode, L"Add shape", TypeDigits},
    {"Puzzle", command::PuzzleGenerator, L"Add shape"},
};
INSTANTIATE_TEST_SUITE_P(Effects, EveryDialog, testing::ValuesIn(rows), NameOfDialog);

struct EffectDialogs : DesignDialogTest {
    void Accept(int command, const std::function<void()>& use)
    {
        InDialog(command, [&] {
            use();
            Push(IDOK);
            EXPECT_FALSE(IsOpen());
        });
    }

    // Bounds are kept in units of 1/96 inch, so an edge at 120 is compared as 1.25. The tolerance
    // of 0.01 inch is about one unit.
    static void ExpectInches(const CVX_VornObject& object, const Bounds& expected)
    {
        const Bounds& bounds = object.GetBounds();
        EXPECT_NEAR(bounds.left / 96, expected.left, 0.01);
        EXPECT_NEAR(bounds.top / 96, expected.top, 0.01);
        EXPECT_NEAR(bounds.right / 96, expected.right, 0.01);
        EXPECT_NEAR(bounds.bottom / 96, expected.bottom, 0.01);
    }
};

TEST_F(EffectDialogs, EnterGoesFromBoxToBoxAndEndsWithOk)
{
    InDialog(command::DropShadow, [&] {
        // Each Enter moves the focus on by one item; the fourth is pressed on OK itself and ends
        // the dialog.
        for (const int box : {1599, 1600, 1601, int{IDOK}}) {
            EXPECT_EQ(GetDlgCtrlID(GetFocus()), box);
            Press(VK_RETURN);
        }
        EXPECT_FALSE(IsOpen());
    });
    EXPECT_EQ(UndoName(), L"Drop Shadow");
    InDialog(command::Move, [&] {
        Type(L"3"); // in the place of what is there
        Press(VK_RETURN);
        Press(VK_RETURN);
        Press(VK_RETURN);
    });
    EXPECT_NEAR(Layers().back()->GetLeft(), 3, 0.001);
}

// Parts are remembered by id, because every round ends with an Undo and the objects have to be
// looked up afresh for the next.
TEST_F(EffectDialogs, TextsPicturesAndPartsOfTurnedGroupsComeBackExactly)
{
    Command(command::Group);
    Selection().RotateAboutCenter(20);
    const int part = Layers()[0]->Children()[0]->GetId();
    Select({});
    window.PasteText(L"Bo");
    const int text = Layers().back()->GetId();
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"picture.png"));
    CVX_GraphicsContext pixels;
    pixels.Create(40, 30, SurfaceKind::Picture);
    pixels.FillAll(0x2040C0);
    ASSERT_TRUE(pixels.SavePng(file) && window.ImportImageFile(file));
    window.SetTool(CVX_VornToolType::Arrow);
    const int picture = Layers().back()->GetId();
    // The two rectangles have become one group, so group, text and picture make three.
    ASSERT_EQ(Layers().size(), 3u);

    const Design design = DescribeProject();
    const size_t step = History().GetIndex();
    AutoPreviewOfEffects = true;
    // The picture is tried alone as well, since what a command does with a mixed selection says
    // little about a selection without any outline.
    for (const std::vector<int>& ids : {std::vector{part, text, picture}, std::vector{picture}}) {
        for (const DialogRow& row : rows) {
            SCOPED_TRACE(row.name);
            ObjectLinks objects;
            for (const int id : ids)
                objects.push_back(FindObjectById(Page().Root(), id));
            Select(objects);
            if (!window.IsCommandEnabled(ItemId(row.command)))
                continue;
            InDialog(row.command, [&] {
                // The window seen may have been a message box, which FindDialog does not know;
                // there would be no items to work.
                if (!IsOpen()) // it only says that pictures have no outlines
                    return;
                if (row.change)
                    row.change(*this);
                Push(IDOK);
            });
            // No step at all is fine too, since a dialog may refuse such objects. The design is
            // compared with ASSERT, because each later row starts from it.
            ASSERT_LE(History().GetIndex(), step + 1);
            if (History().GetIndex() > step)
                Command(command::Undo);
            ASSERT_EQ(DescribeProject(), design);
        }
    }
}

TEST_F(EffectDialogs, BoxesCorrectWhatIsTyped)
{
    const struct {
        int command, box;
        const wchar_t *typed, *shown;
    } cases[] = {
        {command::BarrelDistortion, 2034, L"150", L"50"},
        {command::TitleCrawl, 1599, L"-725", L"-5.0"},
        {command::TitleCrawl, 1599, L"360", L"0.0"},
        {command::TitleCrawl, 1949, L"50.8 mm", L"2.000 in"},
        {command::Rotate3D, 1972, L"450", L"90"},
        {command::Rotate3D, 1972, L"-360", L"-360"},
        {command::Rotate3D, 1975, L"12.5", L"12.5"},
        {command::BridgeWarp, 2318, L"0", L"4.00 in"},
        {command::Nest, 1599, L"0", L"0.100 in"},
        {command::Nest, 2017, L"150", L"100"},
        {command::LineFill, 2017, L"725", L"5"},
        {command::LineFill, 2104, L"99999", L"10"},
        {command::Lattice, 1354, L"-30", L"330"},
        {command::ShadowLayer, 2017, L"99999", L"10"},
        {command::PuzzleGenerator, 1954, L"99999", L"200"},
    };
    for (const auto& each : cases) {
        InDialog(each.command, [&] {
            Enter(each.box, each.typed);
            EXPECT_EQ(TextOf(each.box), each.shown);
        });
    }
}

TEST_F(EffectDialogs, ARefusedValueKeepsTheDialogOpen)
{
    const struct {
        int command, box;
        const wchar_t* typed;
    } cases[] = {{command::Wave, 1599, L"-1"},    {command::Arch, 1988, L"0"},        {command::Wrapper, 1599, L""},
                 {command::Pierce, 2037, L"0"},   {command::Rhinestones, 1328, L"0"}, {command::QrCode, 1599, L"0"},
                 {command::OffsetPath, 1599, L""}};
    // Taken once for all cases: a refused OK changes nothing, and InDialog cancels what is still
    // open.
    const Design design = DescribeProject();
    for (const auto& each : cases) {
        InDialog(each.command, [&] {
            Enter(each.box, each.typed);
            Push(IDOK);
            EXPECT_TRUE(IsOpen()) << each.command;
            // Enter has left the focus on Cancel, so finding it in the box shows that the refusal
            // has moved it there.
            EXPECT_EQ(GetFocus(), Item(each.box));
            EXPECT_EQ(DescribeProject(), design);
        });
    }
}

TEST_F(EffectDialogs, AutoPreviewIsSharedAndWaitsForTheInput)
{
    InDialog(command::Wave, [&] {
        // Typed without setting the focus, which shows that the dialog opens with it in the first
        // box.
        Type(L"2");
        EXPECT_EQ(TextOf(1599), L"2");
        Enter(1951, L"1");
        EXPECT_FALSE(canvas.HasTemporaryObjects());
        // ClickItem and not Push, which would end with Advance and so bring the preview before the
        // next line could see that it is still missing.
        ClickItem(dialog, auto_preview);
        EXPECT_FALSE(canvas.HasTemporaryObjects());
        Advance(1);
        EXPECT_TRUE(canvas.HasTemporaryObjects());
    });
    Project().mat_units = MatUnits::Millimeters;
    InDialog(command::Canned, [&] {
        // InDialog has called Advance before this, and the setting is still on from the dialog
        // before. The length shown below is 4.4 inches: 4.4 * 25.4 = 111.76.
        EXPECT_TRUE(canvas.HasTemporaryObjects());
        EXPECT_EQ(TextOf(1950), L"111.760 mm");
    });
}

TEST_F(EffectDialogs, LinkedValuesFollow)
{
    InDialog(command::Bulge, [&] {
        Enter(1986, L"0.25");
        Enter(1987, L"30");
        // Choice 1 makes the second side follow with the opposite sign and closes its box; choice
        // 2 makes it follow with the same sign.
        Pick(1807, 1);
        EXPECT_EQ(TextOf(1988), L"-0.25 in");
        EXPECT_EQ(TextOf(1989), L"30");
        EXPECT_FALSE(IsWindowEnabled(Item(1988)));
        Pick(1807, 2);
        Enter(1986, L"0.5");
        EXPECT_EQ(TextOf(1988), L"0.5 in");
    });
    InDialog(command::BridgeWarp, [&] {
        Push(2315);
        Push(2314);
        Enter(2317, L"0.7");
        EXPECT_EQ(TextOf(2316), L"0.70 in");
    });
    InDialog(command::Wrapper, [&] {
        Enter(1599, L"3");
        Enter(1952, L"2");
        Enter(1946, L"2.25");
        // Shows the same cone by its circumference instead of its diameter: 3 * 3.14159 = 9.425.
        Pick(1807, 2);
        EXPECT_EQ(TextOf(1599), L"9.425 in");
        // Changes from the length along the side to the upright height. The radii are 1.5 and 1,
        // so the height is the root of 2.25² - 0.5² = 4.8125, which is 2.194.
        Pick(1979, 1);
        EXPECT_EQ(TextOf(1946), L"2.194 in");
        Enter(1980, L"150");
        EXPECT_EQ(TextOf(1981), L"150 %");
        Push(update_preview);
    });
    // The dialog before was cancelled while this box showed a circumference; a new one shows the
    // diameter again.
    InDialog(command::Wrapper, [&] { EXPECT_EQ(TextOf(1599), L"3.000 in"); });
}

TEST_F(EffectDialogs, ABoxThatNobodyEditedKeepsItsValue)
{
    // Boxes show a rounded text, so reading 0.12345 back from its box would lose digits. Only the
    // kind of lines is picked below, and the whole struct is compared to show that the width has
    // come through unrounded.
    const CVX_LatticeSettings lattice = {.bar_width = 0.12345, .angle = 22.5};
    Selection().SetLatticeSettings(&lattice);
    Accept(command::Lattice, [&] { Pick(1742, 2); });
    CVX_LatticeSettings expected = lattice;
    expected.lines = VerticalBars;
    EXPECT_EQ(*Layers()[0]->GetLatticeSettings(), expected);
}

TEST_F(EffectDialogs, PathOffsetFollowsItsSliderAndRemembers)
{
    Accept(command::OffsetPath, [&] {
        // The End key takes the slider to its upper end, and the box has to show the value that
        // belongs to it.
        SetFocus(Item(1805));
        Press(VK_END);
        EXPECT_EQ(TextOf(1599), L"3.000 in");
        Push(1169);
        EXPECT_EQ(TextOf(1599), L"0.050 in");
        Pick(1807, 1);
        EXPECT_FALSE(IsWindowVisible(Item(2017)));
        Enter(1599, L"0.25");
    });
    // Type 1 goes inwards by 0.25 on each side: the rectangle from 1,1 to 4,3 becomes 1.25,1.25 to
    // 3.75,2.75.
    ExpectInches(*Layers()[0], {1.25, 1.25, 3.75, 2.75});
    EXPECT_TRUE(Selection().Contains(Layers()[0].get()));
    EXPECT_EQ(GetPreferences().path_offset_type, 1);
    InDialog(command::OffsetPath, [&] { EXPECT_EQ(TextOf(1599), L"0.250 in"); });
}

TEST_F(EffectDialogs, ShadowLayersGrowAndShade)
{
    Selection().Objects()[0]->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    Selection().Objects()[1]->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    Accept(command::ShadowLayer, [&] {
        Enter(1406, L"0.1");
        Enter(2017, L"3");
        Enter(2053, L"2");
    });
    const std::vector<ObjectPtr>& layers = Layers()[0]->Children();
    ASSERT_EQ(layers.size(), 3u);
    // The gaps double as they go outwards, by the factor 2 entered above: 0.1, then 0.1 + 0.2 =
    // 0.3, then 0.3 + 0.4 = 0.7. The widest layer is the rearmost and so comes first.
    const double distances[] = {0.7, 0.3, 0.1};
    const uint32_t grays[] = {40, 68, 96};
    for (int i = 0; i < 3; i++) {
        // Measured from the bounds of both rectangles together, 1,1 to 5,5; the widest layer thus
        // runs from 0.3 to 5.7.
        ExpectInches(*layers[i], {1 - distances[i], 1 - distances[i], 5 + distances[i], 5 + distances[i]});
        CVX_VornColor fill;
        layers[i]->GetFillColor(fill);
        EXPECT_NEAR(fill.red * 255, grays[i], 0.01);
    }
}

TEST_F(EffectDialogs, UndoOfAPrintAndCutOutlineMakesTheDesignCutAgain)
{
    const auto type_of = [&](size_t layer) {
        CutDrawType type = CutDrawType::Keep;
        Layers()[layer]->GetCutDrawType(type);
        return type;
    };
    Accept(command::ShadowLayer, [&] {
        Push(1170);
        Push(2313);
    });
    // The outline to be cut lies at the back, and the design in front of it is now printed. Undo
    // has to restore both the layers and this setting of the objects that stay.
    EXPECT_EQ(type_of(0), CutDrawType::PrintCutCut);
    EXPECT_EQ(type_of(1), CutDrawType::PrintCutPrint);
    Command(command::Undo);
    EXPECT_EQ(type_of(0), CutDrawType::Cut);
    Command(command::Redo);
    EXPECT_EQ(type_of(2), CutDrawType::PrintCutPrint);
}

TEST_F(EffectDialogs, ABorderFollowsTheCutLineOfATracedPictureWhichWouldCoverIt)
{
    CVX_Image pixels; // opaque, of two inches
    pixels.Allocate(192, 192, 24);
    auto image = std::make_unique<CVX_VornObjectImage>();
    ASSERT_TRUE(image->SetPicture(pixels, WriteSideFiles | TakePictureSize));
    CVX_VornObject& picture = *image;
    Page().Root().InsertChild(std::move(image), 0);
    CVX_VornObject& line = AddRectangle(0.5, 0.5, 1, 1);
    // This adds a second subpath, from 0.75 to 1.25 inches, within the figure from 0.5 to 1.5. The
    // border must follow the outer edge alone, which the count of one subpath below checks.
    line.Path().AddRectangle({72, 72, 120, 120}); // white within the figure
    line.SetFillType(FillType::None);
    line.SetCutDrawType(CutDrawType::PrintCutCut);
    ObjectLinks sticker = {&line, &picture}; // as a rubber band takes them
    const auto add_border = [&](bool print_and_cut) {
        Select(sticker);
        Accept(command::ShadowLayer, [&] {
            Enter(1406, L"0.1");
            if (print_and_cut)
                Push(1170);
        });
    };
    for (int i = 0; i < 2; i++) { // again after it was deleted
        add_border(true);
        EXPECT_EQ(Layers().back()->CountSubpaths(true), 1);
        // The cut line and not the picture is what the border follows: 0.5 - 0.1 = 0.4 and 1.5 +
        // 0.1 = 1.6. It lies in front, since the picture would cover it at the back.
        ExpectInches(*Layers().back(), {0.4, 0.4, 1.6, 1.6});
        Select({Layers().back().get()});
        Command(command::Delete);
    }
    // Without print and cut the border goes around everything selected, picture included: from 0 -
    // 0.1 to 2 + 0.1.
    add_border(false);
    EXPECT_EQ(Layers()[1].get(), &picture) << "what is printed lies behind it, and shows around it";
    ExpectInches(*Layers()[0], {-0.1, -0.1, 2.1, 2.1});

    Page().Root().InsertChild(picture.Clone(), 0); // a photograph, on which the sticker's picture lies as a logo
    sticker.push_back(Layers()[0].get());
    add_border(true);
    // With a second picture that has no cut line of its own, the border runs around the full two
    // inches again, and still lies in front.
    ExpectInches(*Layers().back(), {-0.1, -0.1, 2.1, 2.1});
}

TEST_F(EffectDialogs, NothingCastsNoShadow)
{
    const size_t count = Layers().size();
    Select({});
    Accept(command::CastShadow, [] {});
    EXPECT_EQ(Layers().size(), count);
}

TEST_F(EffectDialogs, ADropShadowLiesBehindTheHindmostSelectedObject)
{
    CVX_VornObject& front = AddRectangle(6, 6, 1, 1);
    // Layer 0 is left out, so the shadow belongs directly in front of it, at index 1. The
    // selection names the front object first, which must not decide the place.
    Select({&front, Layers()[1].get()});
    Accept(command::DropShadow, [] {});
    EXPECT_EQ(Layers()[1]->name.ToStdString(), L"Shadow");
}

TEST_F(EffectDialogs, ObjectOnPathRemovesWhatIsTickedButNoPicture)
{
    Page().Root().InsertChild(std::make_unique<CVX_VornObjectImage>(), 0);
    Select({Layers()[2].get(), Layers()[1].get(), Layers()[0].get()});
    const CVX_VornObject *picture = Layers()[0].get(), *path = Layers()[1].get();
    Accept(command::ObjectOnPath, [&] {
        Push(2063);
        Enter(1599, L"2");
    });
    ASSERT_EQ(Layers().size(), 3u);
    // Of the three only the front rectangle is gone. Picture and path are still the same objects,
    // and the result takes the third place.
    EXPECT_TRUE(Layers()[0].get() == picture && Layers()[1].get() == path);
    EXPECT_EQ(Layers()[2]->Children().size(), 3u);
}

TEST_F(EffectDialogs, AStoneSizeIsPickedFromTheTable)
{
    Accept(command::Rhinestones, [&] {
        EXPECT_EQ(static_cast<CVX_ControlListView*>(FindControl(Item(1327)))->GetSelectedIndex(), 7);
        SetFocus(Item(1327));
        Press(VK_END);
        EXPECT_EQ(TextOf(1328), L"18.22 mm");
        Push(1330);
        // Counted on the objects in the design while the dialog is still open, so the preview has
        // to be made first.
        EXPECT_EQ(TextOf(2096), std::to_wstring(CountObjectStones(*Layers()[0]) + CountObjectStones(*Layers()[1])));
        EXPECT_NE(TextOf(2096), L"0");
    });
    // Compared exactly: a size that had gone through inches and back could differ in its last
    // digits.
    EXPECT_EQ(Layers()[1]->GetRhinestoneSettings()->sizemm, 18.22);
}

TEST_F(EffectDialogs, NestRunsAgainForChangedSettingsAndKnowsTheSelection)
{
    Select({Layers()[1].get()});
    Accept(command::Nest, [&] {
        Enter(1599, L"1");
        // The rectangle is 2 by 3 inches and cannot lie within a width of 1, whichever way it is
        // turned.
        Push(update_preview);
        EXPECT_EQ(messages, std::vector<std::wstring>{L"Unable to fit all shapes within the boundaries"});
        Enter(1599, L"12");
        Push(2410);
    });
    // The object that was not selected keeps its place, and the nested one has to go around it:
    // its top of 3.1 is just below the other's bottom edge at 3.
    ExpectInches(*Layers()[0], {1, 1, 4, 3});
    EXPECT_NEAR(Layers()[1]->GetLeft(), 0.05, 0.001);
    EXPECT_NEAR(Layers()[1]->GetTop(), 3.1, 0.001) << "below the one that stays";

    Accept(command::Nest, [&] { Enter(1599, L"2"); });
    EXPECT_EQ(Selection().Objects().size(), 2u) << "they found no place";
}

TEST_F(EffectDialogs, TheMirrorAxisIsDraggedWithinTheObjects)
{
    Select({Layers()[0].get()});
    Accept(command::SymmetricalMirror, [&] {
        // A short drag leaves the axis at the middle of the object: (1 + 4) / 2 = 2.5. The next
        // one goes far past the right edge and is held at 4.
        Drag(Item(2312), {100, 100}, {102, 100});
        EXPECT_EQ(TextOf(1599), L"2.500 in");
        Drag(Item(2312), {20, 100}, {280, 100});
        EXPECT_EQ(TextOf(1599), L"4.000 in");
        Enter(1599, L"3");
        Push(2309);
        const auto& output = *static_cast<CVX_VornControlObjectPreviewScrollable*>(FindControl(Item(1760)));
        // Mirrored at 3, the left edge at 1 lands on 3 + (3 - 1) = 5. What lay between 3 and 4
        // does not widen the result.
        EXPECT_NEAR(output.GetObjectsBounds().right, 5 * 96, 0.1);
    });
    ExpectInches(*Layers()[0], {1, 1, 5, 3});
}

TEST_F(EffectDialogs, TheMirrorsOutputIsWhatOkMakesOfAPartOfATurnedGroup)
{
    Command(command::Group);
    Selection().RotateAboutCenter(20);
    Select({Layers()[0]->Children()[0].get()});
    Bounds shown;
    Accept(command::SymmetricalMirror, [&] {
        Push(2309);
        // Copied while the dialog is open, since the control is gone once OK has closed it.
        shown = static_cast<CVX_VornControlObjectPreviewScrollable*>(FindControl(Item(1760)))->GetObjectsBounds();
    });
    ExpectInches(*Layers()[0]->Children()[0], {shown.left / 96, shown.top / 96, shown.right / 96, shown.bottom / 96});
}

TEST_F(EffectDialogs, PreviewsShowWhatIsIntricateAsSoonAsItIsDrawn)
{
    Select({window.AddObject(MakeIntricateDisc(RGB(255, 0, 0)))});
    InDialog(command::SymmetricalMirror, [&] {
        const HWND preview = Item(2312);
        const CVX_Rect area = GetClientRect(preview);
        // The picture of an intricate object may come later than the first drawing of the control,
        // so the color is waited for.
        ExpectColorSoon(preview, area.right / 3, area.bottom / 2, RGB(255, 0, 0));
    });
}

TEST_F(EffectDialogs, ZoomingOutNeverEnlargesAHugeMat)
{
    Project().SetMatSizeRaw(12000, 400000);
    InDialog(command::Nest, [&] {
        const auto& preview = *static_cast<CVX_VornControlObjectPreviewScrollable*>(FindControl(Item(2320)));
        const double fit = preview.GetZoom();
        EXPECT_GT(fit, 0);
        EXPECT_LT(fit, 0.1);
        // The mat is so long that it fits only at a zoom below 0.1. If the lower limit of 0.1 were
        // applied here, zooming out would make the mat larger.
        Push(1409);
        EXPECT_EQ(preview.GetZoom(), fit);
        Push(2324);
        Push(1409);
        // From a zoom above the limit, zooming out does stop at 0.1 and does not go on to the
        // smaller zoom that fits.
        EXPECT_EQ(preview.GetZoom(), 0.1);
    });
}

TEST_F(EffectDialogs, OkPlacesTheCodeOfWhatWasTypedLast)
{
    Accept(command::QrCode, [&] {
        Pick(1807, 4);
        EXPECT_EQ(TextOf(2303), L"Longitude:");
        // The preview is made before anything is typed, so a code kept from it would be the wrong
        // one to place.
        Push(update_preview);
        Enter(2030, L"48.2");
        Enter(2031, L"16.37");
    });
    CVX_QrCodePayload payload;
    payload.type = QrPayloadType::Text;
    payload.text = L"geo:48.2,16.37";
    Design expected, placed;
    expected.Add(*payload.BuildQrCode());
    placed.Add(*Layers().back());
    EXPECT_EQ(placed, expected);
}

TEST_F(EffectDialogs, ACodeThatCannotBeIsReported)
{
    InDialog(command::Barcode, [&] {
        Push(IDOK);
        // The exchange empties the list, so that the comparison further down sees the second
        // message alone.
        EXPECT_EQ(std::exchange(messages, {}), std::vector<std::wstring>{L"Please enter what the code is to say."});
        Pick(1807, 2);
        Enter(2030, L"letters");
        Push(IDOK);
        EXPECT_EQ(messages, std::vector<std::wstring>{L"Invalid data"});
        EXPECT_TRUE(IsOpen());
    });
}

} // namespace
