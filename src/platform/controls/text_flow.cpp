/*
 * Splits a text at its line breaks into paragraphs, gives each a Pango layout of its own, and
 * answers all questions about places through them. Set builds the paragraphs and stacks them, and
 * must run before anything that asks a layout. The other methods find a paragraph by position,
 * height or line, put their question to its layout in bytes and Pango units, and add the
 * paragraph's start, top or first line to the answer. Positions are characters of the whole text,
 * line breaks included.
 */
#include "platform/controls/private/text_flow.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"

#include <algorithm>
#include <cmath>
#include <pango/pangocairo.h>

namespace {

// Pango counts bytes of UTF-8, this program characters.
int ToByte(PangoLayout* layout, int character)
{
    const char* text = pango_layout_get_text(layout);
    // In "aéb" the é takes two bytes, so character 2 stands at byte 3. The text is walked from its
    // beginning, so the cost grows with the paragraph.
    return static_cast<int>(g_utf8_offset_to_pointer(text, character) - text);
}

int ToCharacter(PangoLayout* layout, int byte)
{
    const char* text = pango_layout_get_text(layout);
    return static_cast<int>(g_utf8_pointer_to_offset(text, text + byte));
}

int Pixels(int units)
{
    // Halves are rounded away from zero: 1536 units of 1024 to a pixel give 2.
    return static_cast<int>(std::lround(static_cast<double>(units) / PANGO_SCALE));
}

const PangoLogAttr* Attributes(PangoLayout* layout, int& count)
{
    // The array belongs to the layout and must not be freed. It has an entry for each place
    // between characters, one more than there are characters.
    return pango_layout_get_log_attrs_readonly(layout, &count);
}

bool RunsToTheLeft(PangoLayout* layout)
{
    PangoLayoutLine* line = pango_layout_get_line_readonly(layout, 0);
    return line && line->resolved_dir == PANGO_DIRECTION_RTL;
}

} // namespace

// ---- Layout ----

void TextFlow::Set(const std::wstring& text, const Settings& settings)
{
    // The last condition lets the first call through even with an empty text and default settings,
    // when the initial paragraph has no layout yet.
    if (text == text_ && settings == settings_ && paragraphs_.front().layout)
        return;
    std::vector<Paragraph> old;
    // Another font, width or alignment makes the old layouts useless, so `old` stays empty and
    // everything is laid out anew.
    if (settings == settings_)
        old = std::move(paragraphs_);
    text_ = text;
    settings_ = settings;
    paragraphs_.clear();

    size_t start = 0;
    // Runs at least once, so an empty text still has one paragraph, and a break at the end adds an
    // empty one. "a\r\nb" gives "a" at 0 and "b" at 3. With one_line the breaks stay within the
    // single paragraph.
    do {
        size_t end = settings.one_line ? std::wstring::npos : text.find_first_of(L"\r\n", start);
        Paragraph& paragraph = paragraphs_.emplace_back();
        paragraph.text = text.substr(start, end == std::wstring::npos ? end : end - start);
        paragraph.start = static_cast<int>(start);
        start = end;
        if (start != std::wstring::npos)
            start += text.compare(start, 2, L"\r\n") == 0 ? 2 : 1;
    } while (start != std::wstring::npos);

    // Those before and behind a change are as they were.
    const auto take = [](Paragraph& to, const Paragraph& from) {
        if (!from.layout || to.text != from.text)
            return false;
        // The copy shares the old layout but keeps its new start, as the text before it may have
        // changed in length. Top and first line are set again further down.
        const int place = to.start;
        to = from;
        to.start = place;
        return true;
    };
    const size_t common = std::min(old.size(), paragraphs_.size());
    size_t first = 0, last = 0;
    while (first < common && take(paragraphs_[first], old[first]))
        ++first;
    // The sum keeps a paragraph from being matched from both ends. From A, B, C to A, X, B, C the
    // first loop takes A and this one C and B; X alone is laid out.
    while (first + last < common && take(paragraphs_[paragraphs_.size() - 1 - last], old[old.size() - 1 - last]))
        ++last;

    size_ = {};
    int line = 0;
    for (Paragraph& paragraph : paragraphs_) {
        if (!paragraph.layout)
            LayOut(paragraph);
        paragraph.top = size_.cy;
        paragraph.first_line = line;
        line += paragraph.lines;
        size_.cy += paragraph.height;
        PangoRectangle extents;
        pango_layout_get_extents(paragraph.layout.get(), nullptr, &extents);
        // The extra pixel is room for the caret behind the last character.
        size_.cx = std::max(size_.cx, Pixels(extents.x + extents.width) + 1);
    }
}

void TextFlow::LayOut(Paragraph& paragraph) const
{
    HDC dc = CreateCompatibleDC();
    SelectObject(dc, settings_.font);
    // The dc serves to hand the font to the new layout and can go afterwards. The layout is
    // released with the last paragraph that shares it.
    paragraph.layout = {CreateTextLayout(dc, paragraph.text), [](PangoLayout* layout) { g_object_unref(layout); }};
    DeleteDC(dc);
    PangoLayout* layout = paragraph.layout.get();
    // Pango would otherwise begin a new line at a break that one_line has left in the text.
    pango_layout_set_single_paragraph_mode(layout, true);
    if (settings_.wraps) {
        // Breaks between words, and inside a word that is wider than the room.
        pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
        // At least 1, because Pango takes a width of -1 as no wrapping at all.
        pango_layout_set_width(layout, std::max(1, settings_.width) * PANGO_SCALE);
        pango_layout_set_alignment(layout, settings_.alignment == Alignment::Center ? PANGO_ALIGN_CENTER
                                           : settings_.alignment == Alignment::End  ? PANGO_ALIGN_RIGHT
                                                                                    : PANGO_ALIGN_LEFT);
    }
    int width = 0;
    pango_layout_get_pixel_size(layout, &width, &paragraph.height);
    paragraph.lines = pango_layout_get_line_count(layout);
    paragraph.left = 0;
    // Without wrapping the layout has no width in which Pango could align, so the paragraph is
    // moved as a whole. A text of 40 in a room of 100 leaves 59: centred it starts at 29. It
    // starts at 59 if it is aligned to the end, or to the start while running to the left. Text
    // too wide for the room stays at 0.
    if (!settings_.wraps && width < settings_.width) {
        const int rest = settings_.width - width - 1; // the caret needs one pixel
        if (settings_.alignment == Alignment::Center)
            paragraph.left = rest / 2;
        else if ((settings_.alignment == Alignment::End) != RunsToTheLeft(layout))
            paragraph.left = rest;
    }
}

const TextFlow::Paragraph& TextFlow::ParagraphOf(int position) const
{
    // Finds the first paragraph that starts behind the position and goes one back. With starts at
    // 0 and 3, position 2 inside the line break belongs to the first. A negative position would
    // have nothing before it and gets the first paragraph too.
    const auto next = std::upper_bound(paragraphs_.begin(), paragraphs_.end(), position,
                                       [](int at, const Paragraph& paragraph) { return at < paragraph.start; });
    return *std::prev(next == paragraphs_.begin() ? next + 1 : next);
}

const TextFlow::Paragraph& TextFlow::ParagraphAt(int y) const
{
    // The same search by height: a point above the text gets the first paragraph, one below it the
    // last.
    const auto next = std::upper_bound(paragraphs_.begin(), paragraphs_.end(), y,
                                       [](int at, const Paragraph& paragraph) { return at < paragraph.top; });
    return *std::prev(next == paragraphs_.begin() ? next + 1 : next);
}

const TextFlow::Paragraph& TextFlow::ParagraphOfLine(int line) const
{
    const auto next = std::upper_bound(paragraphs_.begin(), paragraphs_.end(), line,
                                       [](int at, const Paragraph& paragraph) { return at < paragraph.first_line; });
    return *std::prev(next == paragraphs_.begin() ? next + 1 : next);
}

// ---- Positions and places ----

int TextFlow::LineCount() const
{
    return paragraphs_.back().first_line + paragraphs_.back().lines;
}

RECT TextFlow::CaretAt(int position) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    PangoLayout* layout = paragraph.layout.get();
    // A position within the line break stands at the end of the paragraph's text.
    const int inside = std::min(position - paragraph.start, static_cast<int>(paragraph.text.size()));
    PangoRectangle strong;
    pango_layout_get_cursor_pos(layout, ToByte(layout, inside), &strong, nullptr);
    const int x = paragraph.left + Pixels(strong.x), y = paragraph.top + Pixels(strong.y);
    return {x, y, x + 1, y + Pixels(strong.height)};
}

int TextFlow::PositionAt(POINT point) const
{
    const Paragraph& paragraph = ParagraphAt(point.y);
    PangoLayout* layout = paragraph.layout.get();
    int byte = 0, behind = 0;
    pango_layout_xy_to_index(layout, (point.x - paragraph.left) * PANGO_SCALE, (point.y - paragraph.top) * PANGO_SCALE,
                             &byte, &behind);
    // For a point on the far half of a letter, `behind` is the number of characters the letter
    // has, which takes the position past it.
    return paragraph.start + ToCharacter(layout, byte) + behind;
}

int TextFlow::LineOf(int position) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    PangoLayout* layout = paragraph.layout.get();
    const int inside = std::min(position - paragraph.start, static_cast<int>(paragraph.text.size()));
    int line = 0;
    // A position at which a wrapped line starts counts to that line, not to the end of the one
    // before.
    pango_layout_index_to_line_x(layout, ToByte(layout, inside), false, &line, nullptr);
    return paragraph.first_line + line;
}

int TextFlow::StartOfLine(int line) const
{
    const Paragraph& paragraph = ParagraphOfLine(line);
    PangoLayout* layout = paragraph.layout.get();
    const PangoLayoutLine* inner = pango_layout_get_line_readonly(layout, line - paragraph.first_line);
    return paragraph.start + (inner ? ToCharacter(layout, inner->start_index) : 0);
}

int TextFlow::EndOfLine(int line) const
{
    const Paragraph& paragraph = ParagraphOfLine(line);
    PangoLayout* layout = paragraph.layout.get();
    const int inside = line - paragraph.first_line;
    if (inside + 1 >= paragraph.lines)
        return paragraph.start + static_cast<int>(paragraph.text.size());
    // The blank at which the line was broken belongs to it.
    return paragraph.start + ToCharacter(layout, pango_layout_get_line_readonly(layout, inside + 1)->start_index) - 1;
}

// ---- Movement ----

int TextFlow::Step(int position, int direction) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    PangoLayout* layout = paragraph.layout.get();
    const int inside = std::min(position - paragraph.start, static_cast<int>(paragraph.text.size()));
    int byte = 0, behind = 0;
    pango_layout_move_cursor_visually(layout, true, ToByte(layout, inside), 0, direction, &byte, &behind);
    // Pango reports -1 or G_MAXINT when the caret would leave the layout; neither is a byte that
    // could be converted.
    const bool leaves = byte < 0 || byte == G_MAXINT;
    if (!leaves)
        return paragraph.start + ToCharacter(layout, byte) + behind;
    // From here the move is by order of the text, where a step to the right goes back if the text
    // runs to the left.
    return Next(position, RunsToTheLeft(layout) ? -direction : direction);
}

int TextFlow::Next(int position, int direction) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    const int length = static_cast<int>(paragraph.text.size());
    int inside = position - paragraph.start, count = 0;
    // The neighbour is reached through the address of the paragraph, which works because the
    // reference points into the vector. In "a\r\nb" this leads from 3 to 1, over both characters
    // of the break.
    if (direction < 0 && inside <= 0) // to the end of the paragraph before
        return &paragraph == &paragraphs_.front()
                   ? 0
                   : (&paragraph)[-1].start + static_cast<int>((&paragraph)[-1].text.size());
    if (direction > 0 && inside >= length)
        return &paragraph == &paragraphs_.back() ? paragraph.start + length : (&paragraph)[1].start;
    const PangoLogAttr* attributes = Attributes(paragraph.layout.get(), count);
    do
        inside += direction;
    while (inside > 0 && inside < length && inside < count && !attributes[inside].is_cursor_position);
    return paragraph.start + inside;
}

int TextFlow::NextWord(int position, int direction) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    const int length = static_cast<int>(paragraph.text.size());
    int inside = position - paragraph.start, count = 0;
    // At an end of the paragraph the move only crosses the break; the next call goes on to a word.
    if ((direction < 0 && inside <= 0) || (direction > 0 && inside >= length))
        return Next(position, direction);
    const PangoLogAttr* attributes = Attributes(paragraph.layout.get(), count);
    do
        inside += direction;
    while (inside > 0 && inside < length && inside < count && !attributes[inside].is_word_start);
    return paragraph.start + inside;
}

int TextFlow::Below(int position, int lines, int x) const
{
    const int line = LineOf(position) + lines;
    if (line < 0)
        return 0;
    if (line >= LineCount())
        return static_cast<int>(text_.size());
    const RECT start = CaretAt(StartOfLine(line));
    // Aims at the middle of the line's height, so that rounding at its edges can't hit a
    // neighbour.
    const int found = PositionAt({x, (start.top + start.bottom) / 2});
    // A point to the right of a wrapped line can yield the start of the next one; the limit keeps
    // the caret in the wanted line.
    return std::min(found, EndOfLine(line));
}

void TextFlow::WordAt(int position, int& from, int& to) const
{
    const Paragraph& paragraph = ParagraphOf(position);
    const int length = static_cast<int>(paragraph.text.size());
    int count = 0;
    const PangoLogAttr* attributes = Attributes(paragraph.layout.get(), count);
    const auto is_border = [&](int at) {
        // The ends are tested before the array is read, which also stops both loops below.
        return at <= 0 || at >= length || attributes[at].is_word_start || attributes[at].is_word_end;
    };
    // Starts from one character and widens to both sides. In "one two" position 5 gives 4 to 7,
    // and position 3 the blank alone. At the end of the paragraph the last character counts, and
    // an empty paragraph gives an empty range.
    from = std::clamp(position - paragraph.start, 0, std::max(0, length - 1));
    to = std::min(from + 1, length);
    while (!is_border(from))
        --from;
    while (!is_border(to))
        ++to;
    from += paragraph.start;
    to += paragraph.start;
}

// ---- Drawing ----

// Behind the characters from `from` to `to`, or as a line below them.
void TextFlow::FillRange(HDC dc, const Paragraph& paragraph, POINT corner, int from, int to, COLORREF color,
                         int line_height) const
{
    PangoLayout* layout = paragraph.layout.get();
    const int length = static_cast<int>(paragraph.text.size());
    const int end = paragraph.start + length;
    // Selecting 1 to 3 in "a\r\nb" covers the break alone. Both ends are 1 after the clamping, and
    // without this flag the selection would leave no mark; an empty paragraph within a selection
    // is the same case.
    const bool goes_on = from <= end && to > end; // the line break is in the range too
    from = std::clamp(from - paragraph.start, 0, length);
    to = std::clamp(to - paragraph.start, 0, length);
    if (from >= to && !goes_on)
        return;
    const int from_byte = ToByte(layout, from), to_byte = ToByte(layout, to);
    PangoLayoutIter* iterator = pango_layout_get_iter(layout);
    do {
        const PangoLayoutLine* line = pango_layout_iter_get_line_readonly(iterator);
        PangoRectangle extents;
        pango_layout_iter_get_line_extents(iterator, nullptr, &extents);
        const int top = corner.y + paragraph.top + Pixels(extents.y), bottom = top + Pixels(extents.height);
        const int x = corner.x + paragraph.left;
        if (from_byte < line->start_index + line->length && to_byte > line->start_index) {
            int *ranges = nullptr, count = 0;
            // The range is cut to the line, because Pango stretches one that begins or ends
            // outside it to the edge of the layout. One line can give several pieces where text of
            // both directions is mixed, though the characters follow one another.
            pango_layout_line_get_x_ranges(const_cast<PangoLayoutLine*>(line), std::max(from_byte, line->start_index),
                                           std::min(to_byte, line->start_index + line->length), &ranges, &count);
            for (int i = 0; i < count; ++i)
                theme::FillArea(dc,
                                {x + Pixels(ranges[2 * i]), line_height ? bottom - line_height : top,
                                 x + Pixels(ranges[2 * i + 1]), bottom},
                                color);
            g_free(ranges);
        }
        // A strip of 4 pixels stands for the selected line break. An underline gets none.
        if (goes_on && !line_height && pango_layout_iter_at_last_line(iterator)) {
            const int right = x + Pixels(extents.x + extents.width);
            theme::FillArea(dc, {right, top, right + 4, bottom}, color);
        }
    } while (pango_layout_iter_next_line(iterator));
    pango_layout_iter_free(iterator);
}

void TextFlow::Draw(HDC dc, POINT corner, const RECT& dirty, const Marks& marks) const
{
    cairo_t* cr = DcCairo(dc);
    const COLORREF color = GetTextColor(dc);
    for (const Paragraph& paragraph : paragraphs_) {
        const int top = corner.y + paragraph.top;
        // Paragraphs outside the part to be redrawn are skipped, which keeps long texts quick to
        // paint.
        if (top + paragraph.height <= dirty.top || top >= dirty.bottom)
            continue;
        // The selection has to come before the text, or it would cover the letters; the underline
        // comes last.
        FillRange(dc, paragraph, corner, marks.selected_from, marks.selected_to, marks.selection, 0);
        // Set again for each paragraph, since filling the selection draws with another colour in
        // between.
        SetSource(cr, color);
        cairo_move_to(cr, corner.x + paragraph.left, top);
        pango_cairo_show_layout(cr, paragraph.layout.get());
        FillRange(dc, paragraph, corner, marks.underlined_from, marks.underlined_to, color, 1);
    }
}
