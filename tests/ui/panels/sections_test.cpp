#include "document/objects/drawing.h"
#include "document/pictures/image_object.h"
#include "document/style/line_style.h"
#include "document/text/font_cache.h"
#include "document/text/glyph.h"
#include "document/text/text.h"
#include "imaging/graphics_context.h"
#include "resources/strings/main_window.h"
#include "testing/disk.h"
#include "ui/panels/fixture.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/panel_dialogs.h"

namespace {

// All that the panel can change of an object
std::wstring Describe(const CVX_VornObject& object)
{
    using O = CVX_VornObject;
    const auto code = [&](auto getter) { return static_cast<int>(ValueOf(object, getter)); };
    std::wstring text = Format(L"at %.3f %.3f %.3f %.3f", object.GetLeft() + 1e-5, object.GetTop() + 1e-5,
                               object.GetWidth() + 1e-5, object.GetHeight() + 1e-5);
    text += Format(L" fill %d %x %.3f stroke %d %x %.3f", code(&O::GetFillType),
                   ValueOf(object, &O::GetFillColor).ToColorRef(), ValueOf(object, &O::GetFillOpacity),
                   code(&O::GetStrokeType), ValueOf(object, &O::GetStrokeColor).ToColorRef(),
                   ValueOf(object, &O::GetStrokeOpacity));
    text += Format(L" line %.3f %d %d %.3f %d", ValueOf(object, &O::GetStrokeWidth), code(&O::GetStrokeCap),
                   code(&O::GetStrokeJoin), ValueOf(object, &O::GetMiterLimit), object.GetDashStyle() ? 1 : 0);
    text += Format(L" style %d weld %d type %d preset %d", code(&O::GetStyle), code(&O::IsWeld),
                   code(&O::GetCutDrawType), object.PeekCutMaterialPreset() ? 1 : 0);
    if (object.GetShadowObject())
        text += Format(L" shadow %d %.3f %.3f", code(&O::GetShadowType), ValueOf(object, &O::GetShadowSize),
                       ValueOf(object, &O::GetShadowParam));
    if (const auto* letters = dynamic_cast<const CVX_VornObjectGroupText*>(&object))
        text += Format(L" aligned %d leading %.3f", static_cast<int>(letters->alignment), letters->line_spacing);
    if (const auto* glyph = dynamic_cast<const CVX_VornObjectGlyph*>(&object))
        text += Format(L" %s %d %d", glyph->font.GetFaceName().ToStdString(), glyph->font.bold ? 1 : 0,
                       glyph->font.italic ? 1 : 0);
    for (const ObjectPtr& child : object.Children())
        text += L"\n" + Describe(*child);
    return text;
}

struct Sections : Panel {
    std::string State() const { return ToUtf8(Describe(Page().Root())); }

    void ExpectOneStep(const std::wstring& name, const std::function<void()>& edit)
    {
        SCOPED_TRACE(ToUtf8(name));
        const std::string before = State();
        const size_t steps = Steps();
        edit();
        const std::string after = State();
        EXPECT_NE(after, before);
        ASSERT_EQ(Steps(), steps + 1);
        EXPECT_EQ(UndoName(), name);
        canvas.Focus();
        Command(command::Undo);
        EXPECT_EQ(State(), before) << "undone";
        Command(command::Redo);
        EXPECT_EQ(State(), after) << "redone";
    }
    void ExpectEntered(const std::wstring& name, int id, std::wstring_view typed, std::wstring_view shown)
    {
        SCOPED_TRACE(id);
        ExpectOneStep(name, [&] { Enter(id, typed); });
        EXPECT_EQ(Text(id), shown);
    }
    void ExpectPicked(const std::wstring& name, int id, int row)
    {
        SCOPED_TRACE(id);
        ExpectOneStep(name, [&] { Pick(id, row); });
        EXPECT_EQ(Row(id), row);
    }
    void ExpectPushed(const std::wstring& name, int id)
    {
        SCOPED_TRACE(id);
        ExpectOneStep(name, [&] { Push(id); });
    }

    void AddTwo()
    {
        AddRectangle(1, 2, 4, 2);
        AddRectangle(6, 5, 1, 1);
        Command(command::SelectAll);
    }
    CVX_VornObject& Layer(size_t index) { return *Layers().at(index); }
    void Reselect() { Select(ObjectLinks(Selection().Objects())); }
};

} // namespace

TEST_F(Sections, PositionFollowsReferencePointAndUnits)
{
    AddTwo();
    Command(command::Group);
    EXPECT_EQ(Text(1063) + Text(1064) + Text(1065) + Text(1066), L"1.000 in2.000 in6.000 in4.000 in");
    Click(Item(1922));
    EXPECT_EQ(Text(1063) + Text(1064), L"4.000 in4.000 in");
    ExpectEntered(L"Move object", 1063, L"5", L"5.000 in");
    ExpectEntered(L"Move object", 1064, L"127mm", L"5.000 in");
    EXPECT_NEAR(Layer(0).GetLeft(), 2, 1e-4);

    EXPECT_TRUE(Check(1099));
    ExpectEntered(L"Scale object", 1065, L"3", L"3.000 in");
    EXPECT_EQ(Text(1066), L"2.000 in");
    EXPECT_NEAR(Layer(0).GetLeft(), 2, 1e-4);
    EXPECT_NEAR(Layer(0).GetTop(), 3, 1e-4);

    Command(command::RulerMillimeters);
    EXPECT_EQ(Text(1065), L"76.200 mm");
    ExpectEntered(L"Scale object", 1066, L"25.4", L"25.400 mm");
    const size_t steps = Steps();
    for (const wchar_t* refused : {L"abc", L"nan", L"1e999", L"25.4"}) {
        Enter(1066, refused);
        EXPECT_EQ(Text(1066), L"25.400 mm");
    }
    EXPECT_EQ(Steps(), steps);
    ExpectEntered(L"Scale object", 1066, L"0", L"0.254 mm");

    Push(1099);
    EXPECT_FALSE(Layer(0).GetKeepAspectRatio());
    Select({});
    EXPECT_EQ(Text(1063), L"");
    EXPECT_FALSE(IsWindowEnabled(Item(1095)));
}

TEST_F(Sections, PositionButtonsAreOneStepEach)
{
    AddTwo();
    Layer(1).SetLineFillSettings(&CurrentLineFillSettings, true);
    for (const int id : {1095, 1096, 1097, 1098}) {
        ExpectPushed(L"Move object", id);
        EXPECT_NEAR(Layer(1).GetGeneratedChild()->GetLeft(), Layer(1).GetLeft(), 0.01);
    }
    ExpectPushed(L"Rotate object", 1698);
    ExpectPushed(L"Rotate object", 1112);
    ExpectPushed(L"Flip horizontal", 1140);
    ExpectPushed(L"Flip vertical", 1141);
    for (const int id : {1103, 1104, 1108, 1696, 1110, 1105})
        ExpectPushed(L"Move object", id);
    EXPECT_NEAR(Layer(1).GetLeft() + 1, Project().GetDisplayedCutArea().right, 1e-4);
    Pick(1807, 1);
    EXPECT_FALSE(GetPreferences().align_to_page);
    ExpectPushed(L"Move object", 1103);
    EXPECT_NEAR(Layer(1).GetLeft(), Layer(0).GetLeft(), 1e-4);
}

TEST_F(Sections, AppearanceEditsObjectsAndTheDefaultStyle)
{
    AddTwo();
    In(SectionId::Appearance);
    AnswerPicker(CVX_VornColor::FromColorRef(RGB(9, 8, 7)));
    ExpectPushed(L"Fill color", 1204);
    ExpectPushed(L"Stroke color", 1206);
    ExpectPicked(L"Fill", 1692, 0);
    ExpectPicked(L"Stroke", 1075, 0);
    const size_t unpainted = Steps();
    Push(1204);
    Push(1206);
    EXPECT_EQ(Steps(), unpainted) << "an empty swatch has no color to change";
    ExpectPicked(L"Fill", 1692, 1);
    ExpectPicked(L"Stroke", 1075, 1);
    ExpectEntered(L"Fill", 1599, L"57", L"57 %");
    ExpectEntered(L"Stroke", 1600, L"29", L"29 %");
    ExpectEntered(L"Stroke", 1600, L"150", L"100 %");
    ExpectOneStep(L"Fill", [&] { SetFocus(Item(1805)), Press(VK_RIGHT); });
    EXPECT_EQ(Text(1599), L"58 %");
    ExpectEntered(L"Stroke", 1914, L"2.5", L"2.50");
    ExpectEntered(L"Stroke", 1915, L"3", L"3.0");
    ExpectPushed(L"Stroke", 1413);
    ExpectPushed(L"Stroke", 1917);
    EXPECT_TRUE(Check(1413) && Check(1917) && !Check(1411) && !Check(1916) && !IsWindowEnabled(Item(1915)));
    ExpectPicked(L"Line style", 1189, 2);
    ExpectPicked(L"Fill", 1692, 3);
    ExpectPicked(L"Stroke", 1075, 0);

    const CVX_VornDefaultStyle& style = GetDefaultStyle();
    EXPECT_EQ(style.fill_type, FillType::Gradient);
    EXPECT_EQ(style.stroke_color.ToColorRef(), RGB(9, 8, 7));
    EXPECT_EQ(style.stroke_cap, StrokeCap::Square);
    const size_t steps = Steps();
    auto clipped = std::make_unique<CVX_VornObjectGroup>();
    clipped->AddChild(std::make_unique<CVX_VornObjectImage>());
    clipped->AddChild(MakeRectangle(1, 1, 1, 1));
    clipped->SetClipMode(ClipMode::Path);
    clipped->SetStrokeWidth(1);
    Select({window.AddObject(std::move(clipped))});
    EXPECT_EQ(style.fill_type, FillType::Gradient) << "nobody sees a picture's";
    EXPECT_EQ(style.stroke_width, 2.5);
    Layer(0).SetFillType(FillType::Color);
    Layer(0).SetFillColor(CVX_VornColor::FromColorRef(RGB(9, 8, 7)));
    Select({&Layer(0)});
    Command(command::SelectAll);
    EXPECT_EQ(style.fill_color.ToColorRef(), RGB(9, 8, 7)) << "nor in front of others";
    Command(command::Undo);
    Select({});
    Enter(1914, L"7");
    EXPECT_EQ(style.stroke_width, 7);
    EXPECT_EQ(Steps(), steps);
}

TEST_F(Sections, AnEmptiedTextShowsAndTakesTheColorOfItsNextLetters)
{
    AddText(L"a").SetFillColor(CVX_VornColor::FromColorRef(1));
    Select({&Layer(0)});
    window.DeleteTextGlyphs(true);
    RunMessages();
    In(SectionId::Appearance);
    EXPECT_EQ(Row(1692), 1);
    AnswerPicker(CVX_VornColor::FromColorRef(2));
    Push(1204);
    window.PasteText(L"b");
    EXPECT_EQ(ValueOf(Layer(0), &CVX_VornObject::GetFillColor).ToColorRef(), 2u);
}

TEST_F(Sections, APatternOfOneRowShowsInTheSwatch)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"row.png"));
    CVX_GraphicsContext picture;
    picture.Create(1000, 1, SurfaceKind::Picture);
    picture.FillAll(RGB(0, 0, 255));
    CVX_VornPatternFill pattern;
    ASSERT_TRUE(picture.SavePng(file) && pattern.SetFromFile(file));
    const auto browser = RunPatternBrowser;
    RunPatternBrowser = [&](CVX_VornWorkspaceUI&, EditScope& edit) {
        edit.Selection().SetPatternFill(&pattern);
        return true;
    };
    AddTwo();
    In(SectionId::Appearance);
    ExpectPicked(L"Fill", 1692, 2);
    RunPatternBrowser = browser;
    BITMAP face;
    ASSERT_TRUE(GetObjectW(reinterpret_cast<HBITMAP>(SendMessageW(Item(1204), BM_GETIMAGE, IMAGE_BITMAP)), face));
    EXPECT_EQ(static_cast<const uint32_t*>(face.bmBits)[10] & 0xFFFFFF, 0x0000FFu);
    GetDefaultStyle() = {};
}

TEST_F(Sections, ThePressedDropperShowsWhatItWouldTake)
{
    CVX_VornObject& sample = *window.AddObject(MakeRectangle(1, 1, 1, 1));
    sample.SetFillType(FillType::Color);
    sample.SetFillColor(CVX_VornColor::FromColorRef(RGB(1, 2, 3)));
    sample.SetFillOpacity(0.25);
    Select({window.AddObject(MakeRectangle(4, 1, 1, 1))});
    In(SectionId::Appearance);
    EXPECT_EQ(Text(1599), L"100 %");
    const double of_new_objects = GetDefaultStyle().fill_opacity;
    window.SetTool(CVX_VornToolType::EyeDropper);
    RunMessages();
    const POINT hot = GetHotOffset(canvas.GetCursorKind());
    const auto aim = [&](double x) { return POINT{PixelOf(x, 1.5).x - hot.x, PixelOf(x, 1.5).y - hot.y}; };
    PressMouse(canvas.GetWindow(), aim(1.5).x, aim(1.5).y);
    EXPECT_EQ(Text(1599), L"25 %");
    EXPECT_EQ(GetDefaultStyle().fill_opacity, of_new_objects);
    MoveMouse(canvas.GetWindow(), PixelOf(3, 1.5).x, PixelOf(3, 1.5).y);
    EXPECT_EQ(Text(1599), L"100 %") << "there is nothing";
    const size_t steps = Steps();
    ReleaseMouse(canvas.GetWindow(), PixelOf(3, 1.5).x, PixelOf(3, 1.5).y);
    EXPECT_EQ(Steps(), steps);
}

TEST_F(Sections, MixedValuesShowAndStay)
{
    AddTwo();
    Layer(0).SetFillType(FillType::None);
    Layer(0).SetStrokeColor(CVX_VornColor::FromColorRef(RGB(0, 0, 255)));
    Layer(0).SetStrokeWidth(4);
    Layer(0).SetStrokeJoin(StrokeJoin::Bevel);
    Layer(0).SetStyle(ObjectStyle::Shadow, true);
    Layer(0).SetCutDrawType(CutDrawType::Draw);
    Layer(0).SetWeld(true);
    Reselect();
    const std::string before = State();

    In(SectionId::Appearance);
    EXPECT_EQ(Row(1692), 4);
    EXPECT_FALSE(IsWindowVisible(Item(1204)) || Check(1916) || Check(1918));
    EXPECT_EQ(PixelAt(Item(1206), 12, 6), RGB(255, 255, 255));
    Pick(1692, 4);
    AnswerPicker(std::nullopt);
    Push(1206);
    WhenIdle([] { ClickItem(GetActiveWindow(), IDCANCEL); });
    Pick(1692, 2);
    EXPECT_EQ(Row(1692), 4);
    EXPECT_EQ(GetDefaultStyle().fill_type, FillType::Color);

    In(SectionId::Style);
    EXPECT_EQ(Row(1071), 8);
    EXPECT_EQ(Row(1190), 5);
    EXPECT_EQ(Check(1142), BST_INDETERMINATE);
    Pick(1071, 8);
    Pick(1190, 5);
    EXPECT_EQ(State(), before);

    ExpectPushed(L"Weld", 1142);
    EXPECT_FALSE(ValueOf(Layer(0), &CVX_VornObject::IsWeld));
    ExpectPicked(L"Style", 1071, 4);
    EXPECT_EQ(Rows(1071), 8);
    In(SectionId::Appearance);
    ExpectEntered(L"Stroke", 1914, Text(1914), L"1.00");
}

// One of two objects is changed through the control; then both are selected and brought into line through it.
TEST_F(Sections, EveryControlTellsOfDifferences)
{
    using enum SectionId;
    enum Kind { Box, List, Toggle };
    struct Case {
        SectionId section;
        Kind kind;
        int id;
        std::wstring first, mixed, both; // texts of a box, rows of a list
    };
    const Case cases[] = {
        {Appearance, Box, 1599, L"40", L"40 %", L"40"}, // these four boxes keep what they showed
        {Appearance, Box, 1600, L"40", L"40 %", L"40"},
        {Appearance, Box, 1914, L"4", L"4.00", L"4"},
        {Appearance, Box, 1915, L"7", L"7.0", L"7"},
        {Appearance, Toggle, 1413, L"", L"", L""},
        {Appearance, Toggle, 1917, L"", L"", L""},
        {Appearance, List, 1692, L"0", L"4", L"1"},
        {Appearance, List, 1075, L"0", L"3", L"1"},
        {Text, Box, 1116, L"2", L"", L"3"},
        {Text, Box, 1121, L"150", L"", L"80"},
        {Text, Box, 1125, L"5", L"", L"9"},
        {Text, Box, 1599, L"0.5", L"", L"0.2"},
        {Text, Box, 1127, L"0.5", L"", L"0.2"},
        {Text, Box, 1128, L"20", L"", L"10"},
        {Text, List, 1123, L"1", L"2", L"1"},
        {Text, Box, 1129, L"5", L"", L"8"},
        {Text, List, 1807, L"1", L"3", L"2"},
        {Style, List, 1190, L"3", L"5", L"2"},
        {Style, List, 1071, L"4", L"8", L"1"},
        {Style, Box, 1139, L"0.2", L"?", L"0.1"},
        {Style, Box, 1599, L"6", L"?", L"3"},
    };
    AddText(L"a");
    AddText(L"b");
    for (const Case& each : cases) {
        SCOPED_TRACE(testing::Message() << static_cast<int>(each.section) << " " << each.id);
        const auto set = [&](const std::wstring& value) {
            each.kind == Box    ? Enter(each.id, value)
            : each.kind == List ? Pick(each.id, std::stoi(value))
                                : Push(each.id);
        };
        const auto shown = [&] {
            return each.kind == Box    ? Panel::Text(each.id)
                   : each.kind == List ? std::to_wstring(Row(each.id))
                                       : std::wstring(Check(each.id) ? L"pressed" : L"");
        };
        Select({&Layer(0)});
        In(each.section);
        set(each.first);
        Select({&Layer(0), &Layer(1)});
        EXPECT_EQ(shown(), each.mixed);

        const size_t steps = Steps();
        set(each.both);
        EXPECT_EQ(Steps(), steps + 1);
        const std::wstring common = shown();
        for (const size_t layer : {0, 1}) {
            Select({&Layer(layer)});
            EXPECT_EQ(shown(), common);
        }
    }
    GetDefaultStyle() = {};
}

TEST_F(Sections, StyleEditsAreOneStepEach)
{
    AddTwo();
    Command(command::RulerMillimeters);
    In(SectionId::Style);
    ExpectPicked(L"Style", 1071, 1);
    EXPECT_EQ(Text(1139), L"1.270 mm");
    ExpectEntered(L"Shadow size", 1139, L"2.54", L"2.540 mm");
    EXPECT_NEAR(ValueOf(Layer(1), &CVX_VornObject::GetShadowSize), 0.1, 1e-9);
    ExpectEntered(L"Style", 1599, L"6", L"6.000");
    ExpectPicked(L"Style", 1071, 6);
    EXPECT_TRUE(IsWindowVisible(Item(1139)) && !IsWindowVisible(Item(1599)));
    Layer(0).SetShadowSize(0.3);
    Reselect();
    EXPECT_EQ(Text(1139), L"?");
    ExpectPicked(L"Style", 1071, 0);
    ExpectPushed(L"Weld", 1142);
    ExpectPicked(L"Cut/Draw", 1190, 1);
    EXPECT_EQ(ValueOf(Layer(0), &CVX_VornObject::GetStrokeType), StrokeType::Pen);
    CVX_VornObjectShape next;
    GetDefaultStyle().ApplyStroke(next);
    EXPECT_EQ(ValueOf(next, &CVX_VornObject::GetCutDrawType), CutDrawType::Draw) << "it looks like that";
    Layer(1).SetCutMaterialPreset(nullptr);
    ExpectPicked(L"Cut/Draw", 1190, 0);
    EXPECT_FALSE(Layer(0).PeekCutMaterialPreset());

    ExpectUndoable([&] { Pick(2269, 1); });
    EXPECT_EQ(Layer(0).GetClipMode(), ClipMode::Path);
    EXPECT_EQ(Row(2269), 1);
    ExpectUndoable([&] { Pick(2269, 0); });
}

TEST_F(Sections, TextEditsAreOneStepEach)
{
    AddText(L"Hello");
    In(SectionId::Text);
    ExpectEntered(L"Text size", 1116, L"2", L"2.00 in");
    ExpectEntered(L"Character width", 1121, L"150", L"150.00 %");
    ExpectEntered(L"Text tracking", 1125, L"-5", L"-5.00 %");
    ExpectEntered(L"Text tracking", 1599, L"0.5", L"0.50 in");
    ExpectEntered(L"Text vertical offset", 1127, L"0.25", L"0.25 in");
    ExpectEntered(L"Text rotate", 1128, L"20", L"20.00");
    EXPECT_FALSE(IsWindowVisible(Item(1129)));
    Pick(1123, 1);
    ExpectEntered(L"Text skew", 1129, L"5", L"5.00");
    ExpectPicked(L"Text size", 1807, 1);
    ExpectPushed(L"Text alignment", 1411);
    EXPECT_TRUE(Check(1411) && !Check(1919) && IsWindowVisible(Item(1412)));
    ExpectPushed(L"Italic text", 1024);
    ExpectEntered(L"Text size", 1116, L"0", L"0.05 in");
    Command(command::Undo);
    EXPECT_EQ(Text(1116), L"2.00 in");
}

TEST_F(Sections, BesideACaretSpacingAndWidthAreForTheNextLetters)
{
    window.SetTool(CVX_VornToolType::Text);
    Click(canvas.GetWindow(), PixelOf(2, 3).x, PixelOf(2, 3).y);
    Type(L"a");
    In(SectionId::Text);
    Enter(1125, L"20");
    Enter(1121, L"150");
    canvas.Focus();
    Type(L"bc");
    std::wstring numbers;
    for (const ObjectPtr& letter : Layer(0).Children()) {
        const auto& glyph = static_cast<const CVX_VornObjectGlyph&>(*letter);
        numbers += Format(L"%.1f %.1f, ", glyph.tracking, glyph.char_width);
    }
    EXPECT_EQ(numbers, L"0.0 1.0, 0.2 1.5, 0.2 1.5, ");
}

TEST_F(Sections, TextsKeepTheirOwnFonts)
{
    const auto font_of = [&](size_t layer) {
        return static_cast<CVX_VornObjectGlyph&>(*Layer(layer).GetChild(0)).font;
    };
    In(SectionId::Text);
    AddText(L"a");
    const int other = Row(1086) == 1 ? 2 : 1;
    AddText(L"b");
    ExpectPicked(LoadText(text::SelectFont).value(), 1086, other);
    Enter(1116, L"2");
    const int fonts = Rows(1086);
    Select({&Layer(0), &Layer(1)});
    EXPECT_EQ(Rows(1086), fonts + 1);
    EXPECT_EQ(Text(1116), L"");
    ExpectPushed(L"Bold text", 1087);
    EXPECT_TRUE(font_of(0).bold && font_of(1).bold && !font_of(0).SameFace(font_of(1)));
    Select({&Layer(1)});
    EXPECT_TRUE(Check(1087));

    window.SetTool(CVX_VornToolType::Text); // its caret marks no letters, so all are meant
    ExpectPushed(L"Bold text", 1087);
    EXPECT_FALSE(font_of(1).bold);
    ExpectPushed(L"Bold text", 1087);
    window.SetTool(CVX_VornToolType::Arrow);
    EXPECT_EQ(Row(1086), other);

    CVX_VornFont missing, drawn;
    missing.CreateByName(L"Lost");
    drawn.CreateByName(missing.OpenFace().face->GetFamily());
    static_cast<CVX_VornObjectGlyph&>(*Layer(1).GetChild(0)).font = missing;
    Select({&Layer(0)});
    Select({&Layer(1)});
    EXPECT_EQ(Row(1086), window.GetFontLibrary().FindFont(drawn, FontView::All));

    Pick(1118, 1);
    const int favorites = Rows(1086);
    Pick(1118, 0);
    Push(1026);
    Pick(1118, 1);
    ASSERT_EQ(Rows(1086), favorites + 1);
    Push(1026);
    Push(1026);
    EXPECT_EQ(Row(1086), Rows(1086) ? 0 : -1);
}

TEST_F(Sections, DocumentChangesMatAndView)
{
    In(SectionId::Document);
    Pick(1089, 3);
    EXPECT_EQ(Project().mat_hu, 8500);
    EXPECT_EQ(Row(1089), 3);
    GetPreferences().mat_sizes.push_back({L"Card", MatUnits::Inches, 4000, 6000});
    window.Notify(Change::Preferences);
    Pick(1089, 7);
    EXPECT_EQ(Project().mat_wu, 6000);
    EXPECT_EQ(Row(1089), 7);
    GetPreferences().mat_sizes.clear();
    window.SetMatSize(5000, 6000);
    EXPECT_EQ(Row(1089), 7);
    std::wstring opened;
    SetFocus(Item(1089));
    Press(VK_DOWN, MOD_ALT);
    WhenIdle([&] {
        opened = GetWindowTextW(GetActiveWindow());
        ClickItem(GetActiveWindow(), IDCANCEL);
    });
    Press(VK_RETURN); // on "Custom Size...", which is chosen already
    EXPECT_EQ(opened, L"Custom Mat Size");
    EXPECT_EQ(Row(1089), 7);

    Pick(1090, 0);
    EXPECT_EQ(Project().mat_orientation, MatOrientation::Horizontal);
    Pick(1114, 1);
    EXPECT_EQ(Text(1599), L"152.40 mm");
    Enter(1599, L"50.8");
    Enter(1911, L"4");
    EXPECT_NEAR(SnapOptions.grid_step, 0.5, 1e-9);
    Enter(1911, L"0");
    Enter(1599, L"0");
    EXPECT_EQ(Text(1911), L"0");
    Command(command::SnapToGrid);
    Enter(1599, L"25.4");
    EXPECT_TRUE(SnapOptions.to_grid);
    Command(command::SnapToGrid);

    const CVX_VornPreferences& preferences = GetPreferences();
    for (const auto& [id, value] :
         std::initializer_list<std::pair<int, const bool*>>{{1169, &preferences.show_grid},
                                                            {1912, &preferences.outlines_only},
                                                            {2273, &preferences.show_print_margins},
                                                            {2313, &preferences.show_reg_marks},
                                                            {2271, &preferences.show_page_color},
                                                            {2270, &Page().guidelines_shown}}) {
        const bool before = *value;
        Push(id);
        EXPECT_EQ(*value, !before) << id;
        EXPECT_EQ(Check(id), *value) << id;
    }
    EXPECT_FALSE(IsWindowEnabled(Item(1599)));
    DefaultGuidelinesShown = false;
    AnswerPicker(CVX_VornColor::FromColorRef(RGB(1, 2, 3)));
    Push(2274);
    EXPECT_EQ(Page().GetColor().ToColorRef(), RGB(1, 2, 3));
    Command(command::Undo);
    EXPECT_NE(Page().GetColor().ToColorRef(), RGB(1, 2, 3));
    SetFocus(Item(1805));
    Press(VK_LEFT);
    EXPECT_EQ(Text(1913), L"99");
    EXPECT_EQ(ObjectDrawTranslucency, 0.99);
    EXPECT_EQ(Steps(), 1u) << "the turn of the mat alone";
}

TEST_F(Sections, PassingThroughWithTabChangesNothing)
{
    AddText(L"a").SetFillOpacity(0.333);
    AddText(L"b").SetStrokeWidth(1.23456);
    window.SetTextSize(1.23456);
    Selection().MoveLeft(0.00044);
    GetPreferences().user_grid_hdistance = 1.23456;
    window.Notify(Change::Preferences);
    for (const ObjectLinks& selected : {ObjectLinks{&Layer(1)}, ObjectLinks{&Layer(0), &Layer(1)}}) {
        Select(selected);
        Selection().SetStyle(ObjectStyle::Shadow, true);
        Selection().SetShadowSize(0.12345);
        const size_t steps = Steps();
        const std::string before = State();
        for (int id = 2; id <= 7; id++) {
            const HWND shown = In(SectionId{id});
            SendMessageW(shown, WM_NEXTDLGCTL);
            for (int tab = 0; tab < 30; tab++)
                Press(VK_TAB);
            EXPECT_TRUE(IsChild(shown, GetFocus())) << id;
        }
        EXPECT_EQ(Steps(), steps);
        EXPECT_EQ(State(), before);
    }
    EXPECT_EQ(GetPreferences().user_grid_hdistance, 1.23456);
}
