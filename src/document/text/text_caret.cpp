// The caret of a text: an index between letters. Letters are found through their own matrices, so this works in turned
// and bent texts as well.
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "imaging/graphics_context.h"

#include <cairo.h>
#include <cmath>
#include <limits>

static constexpr double K = InternalUnitsFactor;

// The index

int CVX_VornObjectGroupText::GetCaret() const
{
    return std::min(caret_, GetCount());
}

int CVX_VornObjectGroupText::GetAnchor() const
{
    return std::min(anchor_, GetCount());
}

void CVX_VornObjectGroupText::SetCaret(int index)
{
    caret_ = anchor_ = std::clamp(index, -1, GetCount());
}

// Without a caret, what is typed goes to the end.
std::pair<int, int> CVX_VornObjectGroupText::GetChosen() const
{
    if (caret_ < 0 || anchor_ < 0)
        return {GetCount(), GetCount()};
    return std::minmax({GetCaret(), GetAnchor()});
}

void CVX_VornObjectGroupText::SelectAll()
{
    anchor_ = 0;
    caret_ = GetCount();
}

void CVX_VornObjectGroupText::SelectAllGlyphs()
{
    SelectAll();
    editing = true;
}

void CVX_VornObjectGroupText::MoveCaret(int step)
{
    const int from = std::max(GetCaret(), 0);
    SetCaret(std::max(step > 0 ? from + 1 : from - 1, 0));
    const CVX_VornObjectGlyph* passed = caret_ == from ? nullptr : GlyphAt(std::min(from, caret_));
    if (passed)
        MoveInsertionPoint(step > 0 ? passed->GetAdvance() : -passed->GetAdvance());
}

void CVX_VornObjectGroupText::MoveCaretUp(bool to_start)
{
    if (to_start) {
        SetCaret(0);
    } else if (IsVertical()) {
        SetCaret(std::max(GetCaret() - 1, 0));
    } else if (const int start = LineStart(std::max(GetCaret(), 0)); start > 0) {
        MoveCaretToLine(LineStart(start - 1));
    }
}

void CVX_VornObjectGroupText::MoveCaretDown(bool to_end)
{
    const int caret = std::max(GetCaret(), 0);
    if (to_end) {
        SetCaret(GetCount());
    } else if (IsVertical()) {
        SetCaret(caret + 1);
    } else if (const int next = LineEnd(LineStart(caret)); LineStart(next) == next && next > caret) {
        MoveCaretToLine(next);
    }
}

void CVX_VornObjectGroupText::MoveCaretInLine(bool to_end)
{
    const int start = LineStart(std::max(GetCaret(), 0)), next = LineEnd(start);
    const CVX_VornObjectGlyph* last = next > start ? GlyphAt(next - 1) : nullptr;
    SetCaret(!to_end ? start : last && last->character == CVX_VornObjectGlyph::LineBreak ? next - 1 : next);
}

// To the letter that lies below or above the caret while lines are straight.
void CVX_VornObjectGroupText::MoveCaretToLine(int start)
{
    if (laid_out_ != GetCount())
        SetPensFrom(0);
    const auto position = [](const CVX_VornObjectGlyph& glyph) { return glyph.pen_.along + glyph.justx * K; };
    const int caret = std::max(GetCaret(), 0);
    const CVX_VornObjectGlyph* before = caret > LineStart(caret) ? GlyphAt(caret - 1) : nullptr;
    const CVX_VornObjectGlyph* after = GlyphAt(caret);
    const double x = before ? position(*before) + before->Advance() : after ? position(*after) : 0;

    constexpr double Rounding = 1e-6;
    const int end = LineEnd(start);
    int index = start;
    for (; index < end; ++index) {
        const CVX_VornObjectGlyph* glyph = GlyphAt(index);
        if (glyph && (glyph->character == CVX_VornObjectGlyph::LineBreak || position(*glyph) > x - Rounding))
            break;
    }
    SetCaret(index);
}

// On the page

// Beside the nearest letter; along straight lines, of the line that is nearest.
int CVX_VornObjectGroupText::FindCaretAt(double x, double y, CVX_VornObjectGlyph*& hit, double* way) const
{
    constexpr double OtherLine = 100;
    int found = -1;
    double nearest = std::numeric_limits<double>::max();
    for (int i = 0; i < GetCount(); ++i) {
        CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph || glyph->character == CVX_VornObjectGlyph::LineBreak)
            continue;
        const auto to_letter = InverseOf(CVX_Matrix3x3::Product(glyph->outline_matrix, glyph->shown_));
        if (!to_letter)
            continue;
        const Point at = to_letter->Map(Point{x, y} * K);
        const double width = glyph->advance_width + std::max(glyph->tracking, 0.0) * glyph->em / glyph->char_width;
        const auto beyond = [&](double place, double low, double high) {
            return std::max({low - place, place - high, 0.0}) / glyph->em;
        };
        const double across = beyond(at.x, 0, width), upright = beyond(at.y, -glyph->descent, glyph->ascent);
        const double distance = GetLayoutKind() >= TextLayout::OnPath ? std::hypot(across, upright)
                                : IsVertical()                        ? across * OtherLine + upright
                                                                      : across + upright * OtherLine;
        if (distance >= nearest)
            continue;
        nearest = distance;
        hit = glyph;
        const Point center = glyph->CellCenter();
        found = IsVertical() ? i + (at.y < center.y) : i + (at.x > center.x);
        if (distance == 0)
            break;
    }
    if (way)
        *way = nearest;
    return found;
}

bool CVX_VornObjectGroupText::IsBesideCell(double x, double y) const
{
    constexpr double Reach = 0.5, Farthest = 0.25; // in the letter's size, and in inches
    CVX_VornObjectGlyph* hit = nullptr;
    double way = 0;
    FindCaretAt(x, y, hit, &way);
    return hit && way <= std::min(Reach, Farthest / hit->size);
}

CVX_VornObjectGlyph* CVX_VornObjectGroupText::PlaceCaretAt(double x, double y)
{
    CVX_VornObjectGlyph* hit = nullptr;
    const int index = FindCaretAt(x, y, hit);
    if (hit) {
        SetCaret(index);
        editing = true;
    }
    return hit;
}

void CVX_VornObjectGroupText::SelectToPoint(double x, double y)
{
    CVX_VornObjectGlyph* hit = nullptr;
    const int index = FindCaretAt(x, y, hit);
    if (hit)
        caret_ = index;
}

std::pair<Point, Point> CVX_VornObjectGroupText::GetCaretLine()
{
    const int caret = caret_ < 0 ? GetCount() : GetCaret();
    const CVX_VornObjectGlyph* before = GlyphAt(caret - 1);
    if (before && before->character == CVX_VornObjectGlyph::LineBreak)
        before = nullptr;
    const CVX_VornObjectGlyph* beside = before ? before : GlyphAt(caret);
    if (!beside)
        return GetCaretLineBehindText();

    const CVX_Matrix3x3 shown = CVX_Matrix3x3::Product(beside->outline_matrix, beside->shown_);
    const double em = beside->em;
    if (IsVertical()) {
        const double y = before ? -beside->descent - beside->tracking * em : beside->ascent;
        const double x = beside->advance_width / 2;
        return {shown.Map({x - em / 2, y}), shown.Map({x + em / 2, y})};
    }
    const double x = before ? beside->advance_width + beside->tracking * em / beside->char_width : 0;
    return {shown.Map({x, 0}), shown.Map({x, em})};
}

// Where the next letter would stand, in an empty text or on an empty last line.
std::pair<Point, Point> CVX_VornObjectGroupText::GetCaretLineBehindText()
{
    FindFrame();
    double size = CurrentGlyphAttributes.size * K;
    Point start;
    if (const CVX_VornObjectGlyph* line_break = GlyphAt(GetCount() - 1)) {
        if (laid_out_ != GetCount())
            SetPensFrom(0);
        size = line_break->size * K;
        const double next = line_break->LineHeight() + line_spacing * K;
        (IsVertical() ? start.x : start.y) = line_break->pen_.across + next;
    }
    (IsVertical() ? start.y : start.x) += GetShareBefore(alignment) * GetFreeWidth(0, GetLongest(MeasureLines(0)));

    CVX_Matrix3x3 bend;
    const CVX_Matrix3x3 shown = CVX_Matrix3x3::Product(PlaceOf(start, start, bend), GetWorldMatrix());
    if (IsVertical())
        return {shown.Map({-size / 2, 0}), shown.Map({size / 2, 0})};
    return {shown.Map({}), shown.Map({0, -size})};
}

void CVX_VornObjectGroupText::DrawSelectionHighlight(CVX_GraphicsContext& context) const
{
    if (!editing)
        return;
    cairo_t* cairo = context.Cairo();
    const auto [first, end] = GetChosen();
    for (int i = first; i < end; ++i) {
        const CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph)
            continue;
        const CVX_Matrix3x3 shown = CVX_Matrix3x3::Product(glyph->outline_matrix, glyph->shown_);
        cairo_new_sub_path(cairo);
        for (const Point corner : {Point{0, glyph->ascent}, Point{glyph->advance_width, glyph->ascent},
                                   Point{glyph->advance_width, -glyph->descent}, Point{0, -glyph->descent}}) {
            const Point at = shown.Map(corner);
            cairo_line_to(cairo, at.x, at.y);
        }
        cairo_close_path(cairo);
    }
    context.Save();
    cairo_set_source_rgba(cairo, 0.2, 0.45, 1, 0.3);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_WINDING); // letters that overlap are chosen there too
    cairo_fill(cairo);
    context.Restore();
}
