// How the lines of a text are moved against each other, or brought to one width. Along a column all is the same, with
// heights in place of widths.
#include "document/text/text.h"

static constexpr double K = InternalUnitsFactor;

static bool IsBlank(const CVX_VornObjectGlyph* glyph)
{
    constexpr uint16_t Tab = 9, HardBlank = 0xA0;
    return !glyph || glyph->character == L' ' || glyph->character == Tab || glyph->character == HardBlank ||
           glyph->character == CVX_VornObjectGlyph::LineBreak;
}

// Blanks at the end of a line don't count, nor does the space that tracking adds behind the last letter.
std::vector<CVX_VornObjectGroupText::Line> CVX_VornObjectGroupText::MeasureLines(int first) const
{
    std::vector<Line> lines;
    for (int end; first < GetCount(); first = end) {
        end = LineEnd(first);
        Line line{first, end, 0};
        double along = 0;
        for (int i = first; i < end; ++i) {
            const CVX_VornObjectGlyph* glyph = GlyphAt(i);
            if (!glyph)
                continue;
            along += StepOf(*glyph);
            const double factor = IsVertical() ? glyph->fixsy : glyph->fixsx;
            if (!IsBlank(glyph))
                line.width = along - glyph->tracking * factor * glyph->size * K;
        }
        lines.push_back(line);
    }
    return lines;
}

double CVX_VornObjectGroupText::GetLongest(const std::vector<Line>& lines)
{
    double longest = 0;
    for (const Line& line : lines)
        longest = std::max(longest, line.width);
    return longest;
}

double CVX_VornObjectGroupText::GetFreeWidth(double width, double longest) const
{
    return longest - width;
}

// From the line on that starts with that letter
void CVX_VornObjectGroupText::AlignLines(int first)
{
    const double longest = GetLongest(lines_);
    const auto lines = std::ranges::subrange(std::ranges::lower_bound(lines_, first, {}, &Line::first), lines_.end());
    if (alignment != LineAlignment::Justified) {
        for (const Line& line : lines)
            AlignLine(line, alignment, GetFreeWidth(line.width, longest));
        return;
    }

    if (justification_.width_kind == JustifyTo::LongestLine && longest > 0) // else its letters are still to come
        justification_.width = longest / K;
    const double target = justification_.width * K;
    for (const Line& line : lines) {
        if (&line != &lines_.back() || justification_.last_line == LastLine::Justified)
            JustifyLine(line, target);
        else if (justification_.last_line == LastLine::Center)
            AlignLine(line, LineAlignment::Center, target - line.width);
        else if (justification_.last_line == LastLine::Right)
            AlignLine(line, LineAlignment::Right, target - line.width);
    }
    SetPensFrom(first); // letters may be larger now
}

void CVX_VornObjectGroupText::MoveAlong(CVX_VornObjectGlyph& glyph, double distance) const
{
    (IsVertical() ? glyph.justy : glyph.justx) += distance / K;
}

double CVX_VornObjectGroupText::GetShareBefore(LineAlignment how)
{
    return how == LineAlignment::Center ? 0.5 : how == LineAlignment::Right ? 1 : 0;
}

void CVX_VornObjectGroupText::AlignLine(const Line& line, LineAlignment how, double free_width) const
{
    for (int i = line.first; i < line.end; ++i) {
        if (CVX_VornObjectGlyph* glyph = GlyphAt(i))
            MoveAlong(*glyph, GetShareBefore(how) * free_width);
    }
}

void CVX_VornObjectGroupText::JustifyLine(const Line& line, double target) const
{
    if (line.width <= 0)
        return;
    const JustifyBy by = justification_.adjust;
    if (by == JustifyBy::LetterWidth || by == JustifyBy::LetterSize) {
        const double ratio = target / line.width;
        for (int i = line.first; i < line.end; ++i) {
            CVX_VornObjectGlyph* glyph = GlyphAt(i);
            if (glyph && (by == JustifyBy::LetterSize || !IsVertical()))
                glyph->fixsx *= ratio;
            if (glyph && (by == JustifyBy::LetterSize || IsVertical()))
                glyph->fixsy *= ratio;
        }
        return;
    }

    int last = line.end - 1; // that is seen
    while (IsBlank(GlyphAt(last)))
        --last;
    const auto has_gap_behind = [&](int i) {
        return i < last && GlyphAt(i) && (by == JustifyBy::LettersAndWords || IsBlank(GlyphAt(i)));
    };
    int gaps = 0;
    for (int i = line.first; i < last; ++i)
        gaps += has_gap_behind(i);
    double moved = 0;
    for (int i = line.first; i < line.end; ++i) {
        CVX_VornObjectGlyph* glyph = GlyphAt(i);
        if (!glyph)
            continue;
        MoveAlong(*glyph, moved);
        if (has_gap_behind(i)) // in a narrow line no letter comes before the one that it follows
            moved += std::max((target - line.width) / gaps, -StepOf(*glyph));
    }
}
