// The caret, attributes of letters, and texts on a page
#include "document/design_page.h"
#include "document/objects/group_path.h"
#include "document/text/font_library.h"
#include "imaging/graphics_context.h"
#include "typing.h"

namespace {

// A point of the letter's cell on the page, in user units; (0, 0) is its left foot, (1, 1) its right head.
Point InCell(const CVX_VornObjectGlyph& glyph, double across, double up)
{
    // Font units go through the letter's own matrix first and then through the world matrix, so
    // the point is right for turned, moved and baked letters alike. The ascent counts as the
    // cell's full height.
    const CVX_Matrix3x3 shown = CVX_Matrix3x3::Product(glyph.outline_matrix, glyph.GetWorldMatrix());
    return shown.Map({across * glyph.advance_width, up * glyph.ascent}) / K;
}

// Counts additions and changes, and keeps deleted glyphs alive so that PutBack can return them to
// their texts.
class TextHistory : public TestHistory {
public:
    void GlyphAdded(CVX_VornObject&) override { ++added_glyphs; }
    void DeleteGlyph(CVX_VornObject& glyph) override
    {
        auto* text = dynamic_cast<CVX_VornObjectGroupText*>(glyph.GetParent());
        // Read before TakeChild takes the glyph out, after which the text no longer knows its
        // index. The parent has to be a text.
        const int index = text->IndexOfChild(&glyph);
        deleted_glyphs.push_back({text, index, text->TakeChild(&glyph)});
    }
    void TextChanges(CVX_VornObject&) override { ++changed_texts; }
    void ArchTextChanges(CVX_VornObject&) override { ++changed_texts; }

    void PutBack()
    {
        // Goes backwards, since an index holds for the text as it was at that deletion. If letter
        // 2 was taken and then letter 1, putting 1 back first makes index 2 right again. The null
        // history keeps these insertions from being counted.
        for (; !deleted_glyphs.empty(); deleted_glyphs.pop_back()) {
            deleted_glyphs.back().text->SetCaret(deleted_glyphs.back().index);
            deleted_glyphs.back().text->InsertGlyphAtCaret(std::move(deleted_glyphs.back().glyph), nullptr);
        }
    }

    struct Deleted {
        CVX_VornObjectGroupText* text;
        int index;
        ObjectPtr glyph;
    };
    std::vector<Deleted> deleted_glyphs;
    int added_glyphs = 0, changed_texts = 0;
};

} // namespace

// The caret

TEST(Caret, IsPutBesideTheLetterUnderAPoint)
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
        const auto text = CVX_VornObjectGroupText::Create(layout);
        Type(*text, L"mmm");
        text->RotateAboutCenter(90);
        const bool vertical = layout == TextLayout::Vertical;
        // The near half of a letter puts the caret before it, the far half behind it: 0.3 across
        // gives 1 and 0.7 gives 2. In a column, up and down decide instead, so 0.8 up is before
        // and 0.1 up behind.
        const Point before = InCell(Letter(*text, 1), vertical ? 0.5 : 0.3, vertical ? 0.8 : 0.5);
        const Point behind = InCell(Letter(*text, 1), vertical ? 0.5 : 0.7, vertical ? 0.1 : 0.5);
        EXPECT_EQ(text->PlaceCaretAt(before.x, before.y), &Letter(*text, 1));
        EXPECT_EQ(text->GetCaret(), 1);
        EXPECT_TRUE(text->editing);
        text->SetCaret(0);
        text->SelectToPoint(behind.x, behind.y);
        EXPECT_EQ(text->GetCaret(), 2);
        EXPECT_EQ(text->GetAnchor(), 0);
        EXPECT_TRUE(text->PlaceCaretAt(50, 50)) << "beside the letter that is nearest";
        EXPECT_NE(text->GetCaret(), 2);
    }
}

TEST(Caret, MovesThroughLines)
{
    CVX_VornObjectGroupText text;
    // The breaks are letters 9 and 12, so the caret can stand at 0 to 9 on the first line, at 10
    // to 12 on the second and at 13 on the empty last one.
    Type(text, L"wide line\nab\n");
    EXPECT_EQ(text.GetCaret(), 13);
    text.MoveCaretUp(false);
    EXPECT_EQ(text.GetCaret(), 10);
    text.SetCaret(8);
    text.MoveCaretDown(false); // to the end of the short line
    EXPECT_EQ(text.GetCaret(), 12);
    text.MoveCaretDown(false);
    EXPECT_EQ(text.GetCaret(), 13);
    text.MoveCaretDown(false);
    EXPECT_EQ(text.GetCaret(), 13);
    text.SetCaret(11); // behind "a"
    text.MoveCaretUp(false);
    EXPECT_EQ(text.GetCaret(), 1);
    text.MoveCaretUp(false);
    EXPECT_EQ(text.GetCaret(), 1);
    text.MoveCaret(-1);
    text.MoveCaret(-1);
    EXPECT_EQ(text.GetCaret(), 0);
    text.MoveCaretDown(true);
    EXPECT_EQ(text.GetCaret(), 13);
    text.SetCaret(-1);
    EXPECT_EQ(text.GetCaret(), -1);
}

TEST(Caret, IsAsHighAsItsLetters)
{
    CVX_VornObjectGroupText text;
    CurrentGlyphAttributes.size = 3;
    auto [foot, head] = text.GetCaretLine();
    // An empty text has no letter to measure, so the current size gives the height. The head is
    // above the foot, hence the minus.
    EXPECT_EQ(head, (Point{0, -3 * K}));
    // The attributes are global; a size of 3 left here would reach tests that run later.
    CurrentGlyphAttributes.size = 1;

    Type(text, L"ab\n", Attributes(0.5));
    text.SetCaret(1);
    std::tie(foot, head) = text.GetCaretLine();
    EXPECT_LT(Distance(foot, InCell(Letter(text, 1), 0, 0) * K), 1e-9);
    EXPECT_NEAR(Distance(foot, head), 0.5 * K, 1e-9);
    text.SetCaret(3); // below the letters
    std::tie(foot, head) = text.GetCaretLine();
    // The empty line has a place of its own, 0.5 * 2384 / 2048 = 0.58 below the first. The caret
    // takes its height from the typed letters, 0.5, and not from the current size, 1.
    EXPECT_LT(Distance(foot, {0, 0.5 * K * 2384 / 2048}), 1e-9);
    EXPECT_NEAR(Distance(foot, head), 0.5 * K, 1e-9);
}

TEST(Caret, ShowsWhatIsChosen)
{
    CVX_VornObjectGroupText text;
    Type(text, L"abcd");
    // Letters stand above their baseline, at negative y, and would be outside the picture without
    // this.
    text.Translate(0, 1, StoreMatrix);
    text.SetCaret(1);
    // 0.9 across the third letter is in its far half, so the caret goes from 1 to 3 and letters 1
    // and 2 are chosen.
    const Point third = InCell(Letter(text, 2), 0.9, 0.5);
    text.SelectToPoint(third.x, third.y);
    CVX_GraphicsContext context;
    ASSERT_TRUE(context.Create(300, 200, SurfaceKind::Picture));
    text.DrawSelectionHighlight(context); // nothing: the text isn't edited
    text.editing = true;
    for (const bool shown : {false, true}) {
        if (shown)
            text.DrawSelectionHighlight(context);
        // Cairo may hold back drawing, so the surface has to be flushed before its bytes are read.
        cairo_surface_flush(context.Surface());
        for (int i = 0; i < 4; ++i) {
            for (const Point corner : {Point{0.1, 0.9}, {0.9, 0.9}, {0.1, 0.1}, {0.9, 0.1}}) {
                const Point at = InCell(Letter(text, i), corner.x, corner.y) * K;
                const uint8_t* row = cairo_image_surface_get_data(context.Surface()) + int(at.y) * context.GetStride();
                EXPECT_EQ(row[int(at.x) * 4] > 0, shown && (i == 1 || i == 2)) << i;
            }
        }
    }
}

TEST(Caret, DeletesLetters)
{
    CVX_VornObjectGroupText text;
    TextHistory history;
    Type(text, L"one\ntwo");
    const std::vector<Point> before = ShownPoints(text);
    text.SetCaret(1);
    text.MoveCaretDown(false);
    text.SelectToPoint(InCell(Letter(text, 1), 0.1, 0.5).x, InCell(Letter(text, 1), 0.1, 0.5).y);
    // Letters 1 to 5 go, the line break among them, which leaves the first and the last o.
    EXPECT_EQ(text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, &history), 5);
    EXPECT_EQ(text.GetString(), L"oo");
    EXPECT_TRUE(text.name == L"oo");
    history.PutBack();
    EXPECT_EQ(text.GetString(), L"one\ntwo");
    EXPECT_LT(FarthestApart(ShownPoints(text), before), 1e-6);

    text.SetCaret(4); // the line break joins the lines
    EXPECT_EQ(text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr), 1);
    EXPECT_NEAR(OriginOf(Letter(text, 5)).y, 0, 1e-9);
    text.SetCaret(0);
    EXPECT_EQ(text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr), 0);
    text.SetCaret(6);
    EXPECT_EQ(text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::After, nullptr), 0);

    // An emptied text knows where it stood, and how.
    text.RotateAboutCenter(40);
    const CVX_VornObjectGlyph& first = Letter(text, 0);
    // Taken before the deletion, after which first refers to a letter that is gone. The two points
    // together fix place, direction and width.
    const Point place = OriginOf(first), end = InCell(first, 1, 0);
    text.SelectAll();
    text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr);
    EXPECT_TRUE(text.Children().empty());
    Type(text, L"o");
    EXPECT_LT(Distance(OriginOf(Letter(text, 0)), place), 1e-9);
    EXPECT_LT(Distance(InCell(Letter(text, 0), 1, 0), end), 1e-9);
}

// Attributes

TEST(TextAttributes, AreSetOnTheChosenLetters)
{
    using Text = CVX_VornObjectGroupText;
    // Each row has a setter, the field that must take the value, a value to set and one to refuse.
    // Angle and skew share the field skew, and sizing is checked by size.
    struct {
        const char* name;
        bool (*set)(Text& text, double value, bool whole);
        double GlyphData::*field;
        double value, refused;
    } const cases[] = {
        {"size", [](Text& t, double v, bool w) { return t.SetSize(v, w); }, &GlyphData::size, 2, 0},
        {"sizing", [](Text& t, double v, bool w) { return t.SetSizing(TextSizing::CapitalHeight, v, w); },
         &GlyphData::size, 2, -1},
        {"width", [](Text& t, double v, bool w) { return t.SetCharWidth(v, w); }, &GlyphData::char_width, 2, 0},
        {"tracking", [](Text& t, double v, bool w) { return t.SetTracking(v, w); }, &GlyphData::tracking, 0.5, NAN},
        {"offset", [](Text& t, double v, bool w) { return t.SetVerticalOffset(v, w); }, &GlyphData::vertical_offset,
         0.5, INFINITY},
        {"angle", [](Text& t, double v, bool w) { return t.SetRotateAngle(v, w); }, &GlyphData::skew, 20, NAN},
        {"skew", [](Text& t, double v, bool w) { return t.SetSkewAngle(v, w); }, &GlyphData::skew, 20, NAN},
    };
    for (const auto& each : cases) {
        Text text;
        Type(text, L"abcd");
        const Point fourth = OriginOf(Letter(text, 3));
        text.SetCaret(2);
        EXPECT_FALSE(each.set(text, each.value, false)) << each.name;
        const Point second = InCell(Letter(text, 0), 0.1, 0.1);
        // The anchor stays at 2 and the caret goes to 0, so letters 0 and 1 are chosen.
        text.SelectToPoint(second.x, second.y);
        EXPECT_FALSE(each.set(text, each.refused, false)) << each.name;
        EXPECT_TRUE(each.set(text, each.value, false)) << each.name;
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(Letter(text, i).*each.field == each.value, i < 2) << each.name;
        // Letter 3 isn't chosen, but it moves right when those before it get wider or further
        // apart. The value 20 marks the rows for angle and skew, which like the offset mustn't
        // push it.
        EXPECT_EQ(OriginOf(Letter(text, 3)).x > fourth.x + 0.1, each.value != 20 &&
                                                                    each.field != &GlyphData::vertical_offset &&
                                                                    std::string_view(each.name) != "offset")
            << each.name;
        ObjectChangeCounter = 0;
        // The same value again is no change: the setter has to return false and leave the counter
        // at 0.
        EXPECT_FALSE(each.set(text, each.value, false)) << each.name;
        EXPECT_EQ(ObjectChangeCounter, 0u) << each.name;
    }
}

TEST(TextAttributes, KeepLettersThatTheNewFontLacks)
{
    CVX_VornObjectGroupText text;
    Type(text, L"a\x2603z"); // a snowman
    text.RotateAboutCenter(20);
    const Point start = OriginOf(Letter(text, 0));
    CVX_VornFont font;
    font.CreateByName(L"Liberation Sans");
    // True even though the snowman keeps its old font: a changed letter is enough. The second call
    // finds nothing left to change.
    EXPECT_TRUE(text.SetFont(font, true));
    EXPECT_EQ(Letter(text, 0).font.GetFaceName(), L"Liberation Sans");
    EXPECT_EQ(Letter(text, 1).font.GetFaceName(), L"DejaVu Sans");
    EXPECT_LT(Distance(OriginOf(Letter(text, 0)), start), 1e-9);
    EXPECT_FALSE(text.SetFont(font, true));
}

// Pages

struct TextPage : DesignPage {
    // Adds letters one by one; the page decides whether each joins the selected text or starts a
    // new one. Returns null unless just one text is selected afterwards.
    CVX_VornObjectGroupText* TypeOnPage(std::wstring_view characters, TextLayout layout = TextLayout::Horizontal)
    {
        for (const wchar_t character : characters) {
            auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, layout, Attributes());
            EXPECT_TRUE(glyph->LoadOutline());
            EXPECT_TRUE(page.AddObject(std::move(glyph), true, &history));
        }
        return selection.GetSingleText();
    }

    TextHistory history;
};

TEST_F(TextPage, TypesIntoTheSelectedTextOrANewOne)
{
    project.text_insertion_point = {2, 3};
    CVX_VornObjectGroupText* text = TypeOnPage(L"ab");
    ASSERT_TRUE(text);
    EXPECT_EQ(root.Children().size(), 1u);
    EXPECT_TRUE(text->editing);
    // The a came in with the new text as one added object; the b was added to a text that was
    // already there.
    EXPECT_EQ(history.added, 1);
    EXPECT_EQ(history.added_glyphs, 1);
    EXPECT_LT(Distance(OriginOf(Letter(*text, 0)), {2, 3}), 1e-9);
    EXPECT_NEAR(project.text_insertion_point.x, 2 + Letter(*text, 0).GetAdvance() + Letter(*text, 1).GetAdvance(),
                1e-9);
    text->MoveCaret(-1);
    EXPECT_NEAR(project.text_insertion_point.x, 2 + Letter(*text, 0).GetAdvance(), 1e-9);
    // The selected text wins over the layout asked for: the c joins the horizontal text at the
    // caret.
    EXPECT_EQ(TypeOnPage(L"c", TextLayout::Vertical), text);
    EXPECT_EQ(text->GetString(), L"acb");

    selection.EndTextEditing();
    EXPECT_FALSE(text->editing);
    selection.Clear();
    EXPECT_EQ(TypeOnPage(L"d", TextLayout::Vertical)->GetLayoutKind(), TextLayout::Vertical);
    EXPECT_EQ(root.Children().size(), 2u);
    history.Undo();
    EXPECT_TRUE(root.Children().empty());
}

TEST_F(TextPage, LosesEmptyTextsButNoPaths)
{
    auto& group = Add<CVX_VornObjectGroupPath>(root);
    auto& text = Add<CVX_VornObjectGroupTextPath>(group);
    auto& circle = Add(group, MakeCircle(2, 2, 1));
    group.SetStartLength(0);
    group.Translate(3, 0, StoreMatrix);
    EXPECT_FALSE(circle.CanBeCut());
    Add<CVX_VornObjectGroupText>(root);
    Select({&group});
    EXPECT_TRUE(selection.IsAllPathTextGroups() && selection.IsAllText());
    EXPECT_EQ(selection.GetSingleText(), &text);
    // The group without letters is dissolved and hands its shift of 3 to the circle, whose bounds
    // go from 1 and 3 to 4 and 6 across. The empty text beside it goes too, although it isn't
    // selected.
    EXPECT_TRUE(selection.DeleteEmptyTexts(page, &history));
    ASSERT_EQ(root.Children().size(), 1u);
    EXPECT_TRUE(root.GetChild(0)->CanBeCut());
    ExpectBounds(*root.GetChild(0), {4, 1, 6, 3});
    EXPECT_FALSE(selection.DeleteEmptyTexts(page, &history));
}

TEST_F(TextPage, ChangesAllSelectedTexts)
{
    CVX_VornObjectGroupText* first = TypeOnPage(L"one");
    selection.Clear();
    CVX_VornObjectGroupText* second = TypeOnPage(L"two", TextLayout::Arched);
    second->SetSize(2, true);
    Select({first, second});
    EXPECT_TRUE(selection.IsAllText());
    EXPECT_FALSE(selection.GetSingleText());
    // The result counts changed texts: the second has size 2 already, so just the first is changed
    // and recorded.
    EXPECT_EQ(selection.SetTextSize(2, true, &history), 1);
    EXPECT_EQ(history.changed_texts, 1);
    EXPECT_EQ(selection.SetTextTracking(0.1, false, &history), 0); // no letter is marked
    EXPECT_EQ(selection.SetTextAlignment(LineAlignment::Center), 2);
    EXPECT_EQ(selection.SetTextLeading(0.1, &history), 2);
    // The radius concerns the arched text alone, and that one success is enough. Neither text runs
    // along a path, so the offset finds nothing to change.
    EXPECT_TRUE(selection.SetArchTextRadius(4, &history));
    EXPECT_FALSE(selection.SetArchTextRadius(-4, &history));
    EXPECT_FALSE(selection.SetTextPathOffset(1, &history));

    CVX_VornFontLibrary fonts;
    // Both texts take the font, but the library lists it once.
    EXPECT_EQ(selection.SetTextFont(Attributes(1, L"Liberation Serif").font, &fonts, true, &history), 2);
    EXPECT_EQ(fonts.GetList(FontView::Project).size(), 1u);

    CVX_VornTextJustification settings;
    EXPECT_EQ(selection.GetCommonJustification(settings), Agreement::Same);
    settings.last_line = LastLine::Right;
    second->SetJustification(settings);
    EXPECT_EQ(selection.GetCommonJustification(settings), Agreement::Differ);
    selection.SetJustification(settings);
    EXPECT_EQ(selection.GetCommonJustification(settings), Agreement::Same);
}
