// Where the letters of a text stand.
//
// Lines are laid out from (0, 0) on, without a look at the page. The frame leads from there to the text's coordinates.
// It is found from a letter: the difference between where it stands and where the layout would put it is what happened
// to the text since, be it moved, turned, scaled, mirrored or baked.
#include "document/project/data_list.h"
#include "document/text/text.h"

static constexpr double K = InternalUnitsFactor;

// The frame

static bool IsSameFrame(const CVX_Matrix3x3& a, const CVX_Matrix3x3& b)
{
    const auto near = [](double x, double y, double distance) { return std::abs(x - y) < distance; };
    return near(a.m00, b.m00, 1e-9) && near(a.m01, b.m01, 1e-9) && near(a.m10, b.m10, 1e-9) &&
           near(a.m11, b.m11, 1e-9) && near(a.m20, b.m20, 1e-6) && near(a.m21, b.m21, 1e-6);
}

// Where a new text starts
static Point GetInsertionPoint(const CVX_VornObject& text)
{
    const CVX_VornDataList* projects = CVX_VornDataList::GetOwn();
    const CVX_VornProject* current = projects ? projects->GetCurrentProject() : nullptr;
    const CVX_VornProject* project = text.GetPage() ? &text.GetPage()->GetProject() : current;
    return project ? project->text_insertion_point * K : Point();
}

// Called before letters, their attributes or the line spacing change.
void CVX_VornObjectGroupText::FindFrame()
{
    const CVX_VornObjectGlyph* known = nullptr; // a letter that isn't turned says it most exactly
    for (int i = 0; i < GetCount(); ++i) {
        const CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph || !glyph->placed_)
            continue;
        const bool upright = glyph->rotation == 0 && glyph->skew == 0;
        if (!known || upright)
            known = glyph;
        if (upright)
            break;
    }
    if (known) {
        if (laid_out_ != GetCount())
            SetPensFrom(0);
        const std::optional<CVX_Matrix3x3> found = FrameOf(*known);
        if (found && !(has_frame_ && IsSameFrame(*found, frame_))) // or letters would move by rounding
            frame_ = *found;
    } else if (!has_frame_) {
        const Point start = GetInsertionPoint(*this);
        frame_ = Translation(InverseOf(GetWorldMatrix()).value_or(CVX_Matrix3x3()).Map(start));
    }
    has_frame_ = true;
    if (alignment != LineAlignment::Left && (lines_.empty() || laid_out_ != GetCount()))
        lines_ = MeasureLines(0);
}

std::optional<CVX_Matrix3x3> CVX_VornObjectGroupText::FrameOf(const CVX_VornObjectGlyph& glyph) const
{
    CVX_Matrix3x3 laid_out = CVX_Matrix3x3::Product(glyph.GetOutlineScale(), Translation(OriginOf(glyph)));
    if (layout_kind_ == TextLayout::Arched)
        laid_out.Concat(glyph.arc_matrix);
    std::optional<CVX_Matrix3x3> frame = InverseOf(laid_out);
    if (frame)
        frame->Concat(CVX_Matrix3x3::Product(glyph.outline_matrix, glyph.GetMatrix()));
    return frame;
}

CVX_Matrix3x3 CVX_VornObjectGroupText::PlaceOf(Point origin, Point, CVX_Matrix3x3& bend) const
{
    bend = {};
    return CVX_Matrix3x3::Product(Translation(origin), frame_);
}

// Laying out

void CVX_VornObjectGroupText::Layout()
{
    FindFrame();
    LayOutFrom(0);
}

// The frame is known. Letters before the one that changed stay as they are, unless they depend on it.
void CVX_VornObjectGroupText::LayOutFrom(int changed)
{
    if (alignment == LineAlignment::Left) {
        lines_.clear();
        for (int first = std::max(changed - 1, 0), end; first < GetCount(); first = end) {
            ResetLetters(first, LineEnd(first));
            end = SetPens(first);
            PlaceLetters(first, end);
        }
    } else {
        LayOutAligned(changed);
    }
    laid_out_ = GetCount();
}

// Lines above the one that changed stay as they are, too, as long as the longest line has the same length. When that
// changes, the middle of the text stays in its place, or the right edge. Bent lines have one of their own.
void CVX_VornObjectGroupText::LayOutAligned(int changed)
{
    const double longest = GetLongest(lines_);
    const int first = LineStart(std::max(changed - 1, 0));
    std::erase_if(lines_, [=](const Line& line) { return line.first >= first; });

    ResetLetters(first, GetCount());
    SetPensFrom(first);
    std::ranges::copy(MeasureLines(first), std::back_inserter(lines_));
    const double now_longest = GetLongest(lines_);
    const double way = GetShareBefore(alignment) * (GetFreeWidth(0, longest) - GetFreeWidth(0, now_longest));
    frame_ = CVX_Matrix3x3::Product(Translation(IsVertical() ? Point{0, way} : Point{way, 0}), frame_);
    if (first > 0 && now_longest != longest)
        return LayOutAligned(0);
    AlignLines(first);
    PlaceLetters(first, GetCount());
}

void CVX_VornObjectGroupText::ResetLetters(int first, int end) const
{
    for (int i = first; i < end; ++i) {
        if (CVX_VornObjectGlyph* glyph = GlyphAt(i))
            glyph->ApplySizing();
    }
}

void CVX_VornObjectGroupText::PlaceLetters(int first, int end) const
{
    for (int i = first; i < end; ++i) {
        CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph)
            continue;
        const Point origin = OriginOf(*glyph);
        const double width = glyph->advance_width / glyph->em * glyph->char_width * glyph->fixsx * glyph->size * K;
        CVX_Matrix3x3 bend;
        const CVX_Matrix3x3 place = PlaceOf(origin, {origin.x + width / 2, PenOf(*glyph).y}, bend);
        glyph->Place(bend, place);
    }
}

int CVX_VornObjectGroupText::LineStart(int index) const
{
    const auto is_break = [&](int i) { return GlyphAt(i) && GlyphAt(i)->character == CVX_VornObjectGlyph::LineBreak; };
    while (index > 0 && !is_break(index - 1))
        --index;
    return index;
}

int CVX_VornObjectGroupText::LineEnd(int index) const
{
    while (index < GetCount()) {
        const CVX_VornObjectGlyph* glyph = GlyphAt(index++);
        if (glyph && glyph->character == CVX_VornObjectGlyph::LineBreak)
            break;
    }
    return index;
}

double CVX_VornObjectGroupText::StepOf(const CVX_VornObjectGlyph& glyph) const
{
    return IsVertical() ? glyph.CellHeight() : glyph.Advance();
}

// From the letter on to the end of its line, which is returned. When that moves the line, from the line's start on.
int CVX_VornObjectGroupText::SetPens(int& first) const
{
    int previous = first - 1;
    while (previous >= 0 && !GlyphAt(previous))
        --previous;
    const CVX_VornObjectGlyph* before = GlyphAt(previous);
    const bool starts_line = !before || before->character == CVX_VornObjectGlyph::LineBreak;
    const int line = before ? before->line + starts_line : 1;
    CVX_VornObjectGlyph::Pen pen;
    if (before && starts_line) {
        pen.line_above = before->pen_.across;
    } else if (before) {
        pen = before->pen_;
        pen.along += StepOf(*before);
    }

    const int end = LineEnd(first);
    for (int i = first; i < end; ++i) {
        CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph)
            continue;
        pen.tallest = std::max(pen.tallest, glyph->LineHeight());
        glyph->line = line;
        glyph->pen_ = pen;
        pen.along += StepOf(*glyph);
    }
    const double across = line == 1 ? 0 : pen.line_above + pen.tallest + line_spacing * K;
    if (!starts_line && across != before->pen_.across) {
        first = LineStart(first);
        return SetPens(first);
    }
    for (int i = first; i < end; ++i) {
        if (CVX_VornObjectGlyph* glyph = GlyphAt(i))
            glyph->pen_.across = across;
    }
    return end;
}

void CVX_VornObjectGroupText::SetPensFrom(int first) const
{
    while (first < GetCount())
        first = SetPens(first);
}

Point CVX_VornObjectGroupText::PenOf(const CVX_VornObjectGlyph& glyph) const
{
    const CVX_VornObjectGlyph::Pen& pen = glyph.pen_;
    return IsVertical() ? Point{pen.across, pen.along} : Point{pen.along, pen.across};
}

// Where the letter's origin lies on the straight line. The letters of a column have their middles below each other.
Point CVX_VornObjectGroupText::OriginOf(const CVX_VornObjectGlyph& glyph) const
{
    Point origin = PenOf(glyph);
    if (IsVertical()) {
        const double scale = glyph.size * K / glyph.em;
        origin.x -= glyph.advance_width * glyph.char_width * glyph.fixsx * scale / 2;
        origin.y += glyph.ascent * glyph.fixsy * scale;
    }
    return origin + Point{glyph.justx, glyph.justy + glyph.fixty - glyph.vertical_offset} * K;
}
