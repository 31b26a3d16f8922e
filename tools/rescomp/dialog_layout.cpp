/*
 * Turns the source lines of a dialog into a template whose items have their places in pixels.
 * Lines become a tree of boxes; the least sizes are added up from the innermost boxes outwards,
 * then the room there is gets handed down from the dialog to the items. Items with a place of
 * their own stay out of that flow and are only moved when a translation needs more room. After
 * placing, the tree is flattened into a list of pointers into it, on which widening, grouping and
 * checking work, so the tree must keep its shape from then on. Mistakes in the source are reported
 * and the work goes on.
 */
#include "dialog_layout.h"

#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/system/text.h"
#include "platform/windows/dialog.h"

#include <algorithm>
#include <cstdio>
#include <set>

namespace {

// These are pixels already, unlike the numbers in the source, which are dialog units.
constexpr int margin = 12, gap = 8, mark_gap = 4, pair_gap = 14, section_gap = 16;
constexpr int group_side = 10, group_top = 22, tab_top = 30;

struct Kind {
    const char* name;
    const wchar_t* window_class;
    UINT style;
    // The width is a least width: a button is 75 wide until its text and the 24 beside it need
    // more, so a text of 60 gives 84.
    int width, height; // 0: as the text needs
    int text_room;     // what the control needs beside its text
    bool stretches;    // as wide as the room there is
};

constexpr UINT tab_stop = WS_TABSTOP;
constexpr int mark_room = theme::MarkSize + theme::Gap + 4;
// The first entry has to stay a plain one, because ReadBox falls back on it for an unknown kind.
constexpr Kind kinds[] = {
    {"label", WC_STATIC, SS_LEFT, 0, 0, 1, false},
    {"header", WC_STATIC, SS_HEADER, 0, theme::RowHeight, 4 * theme::Padding, true},
    {"edit", WC_EDIT, ES_AUTOHSCROLL | tab_stop, 90, theme::ControlHeight, 2 * theme::Padding, true},
    {"multiline", WC_EDIT, ES_MULTILINE | ES_WANTRETURN | tab_stop, 240, 80, 2 * theme::Padding, true},
    {"combo", WC_COMBOBOX, CBS_DROPDOWNLIST | tab_stop, 120, theme::ControlHeight, 0, true},
    {"list", WC_LISTVIEW, LVS_REPORT | LVS_SHOWSELALWAYS | tab_stop, 240, 130, 0, true},
    {"tree", WC_TREEVIEW, TVS_HASBUTTONS | TVS_SHOWSELALWAYS | tab_stop, 200, 130, 0, true},
    {"button", WC_BUTTON, BS_PUSHBUTTON | tab_stop, 75, theme::ControlHeight, 24, false},
    {"check", WC_BUTTON, BS_AUTOCHECKBOX | tab_stop, 0, theme::MarkSize + 4, mark_room, false},
    {"check3", WC_BUTTON, BS_AUTO3STATE | tab_stop, 0, theme::MarkSize + 4, mark_room, false},
    {"radio", WC_BUTTON, BS_AUTORADIOBUTTON | tab_stop, 0, theme::MarkSize + 4, mark_room, false},
    {"toggle", WC_BUTTON, BS_AUTOCHECKBOX | BS_PUSHLIKE | tab_stop, 24, 24, 16, false},
    {"group", WC_BUTTON, BS_GROUPBOX, 0, 0, 2 * group_side + 4, true},
    {"slider", TRACKBAR_CLASS, TBS_HORZ | tab_stop, 130, theme::ControlHeight, 0, true},
    {"updown", UPDOWN_CLASS, UDS_ALIGNRIGHT, 0, 0, 0, false}, // inside the item before it
    {"progress", PROGRESS_CLASS, 0, 240, 12, 0, true},
    {"vscroll", WC_SCROLLBAR, SBS_VERT, theme::ScrollBarWidth, 100, 0, false},
    {"hscroll", WC_SCROLLBAR, SBS_HORZ, 100, theme::ScrollBarWidth, 0, true},
    {"tab", WC_TABCONTROL, tab_stop, 240, tab_top, 0, true},
    {"icon", WC_STATIC, SS_ICON, 32, 32, 0, false},
    {"line", WC_STATIC, SS_ETCHEDHORZ, 0, 2, 0, true},
    {"color", WC_BUTTON, BS_BITMAP | tab_stop, 32, theme::ControlHeight, 0, false},
    {"own", L"", 0, 0, 0, 0, false}, // its text names the window class
};

// What a word adds to the style of some kinds, and what it takes away.
struct StyleWord {
    const char* word;
    const wchar_t* window_class; // null: any
    // The bits to remove go first, so a word can swap one type for another within the same mask.
    UINT add, remove;
};
// A word may stand here several times for different window classes, and the first entry that fits
// counts. A word whose class doesn't fit is reported like an unknown one.
constexpr StyleWord style_words[] = {
    {"hidden", nullptr, 0, WS_VISIBLE},
    {"disabled", nullptr, WS_DISABLED, 0},
    {"notab", nullptr, 0, WS_TABSTOP},
    {"tabstop", nullptr, WS_TABSTOP, 0},
    {"default", WC_BUTTON, BS_DEFPUSHBUTTON, BS_TYPEMASK},
    {"icon", WC_BUTTON, BS_ICON, 0},
    {"bitmap", WC_BUTTON, BS_BITMAP, 0},
    {"flat", WC_BUTTON, BS_FLAT, 0},
    {"joined", WC_BUTTON, BS_JOINED | BS_PUSHLIKE, 0},
    {"pushlike", WC_BUTTON, BS_PUSHLIKE, 0},
    {"ownerdraw", WC_BUTTON, BS_OWNERDRAW, BS_TYPEMASK},
    {"ownerdraw", WC_STATIC, SS_OWNERDRAW, SS_TYPEMASK},
    {"ownerdraw", WC_COMBOBOX, CBS_OWNERDRAWFIXED, 0},
    {"ownerdraw", WC_LISTVIEW, LVS_OWNERDRAWFIXED, 0},
    {"sorted", WC_COMBOBOX, CBS_SORT, 0},
    {"sorted", WC_LISTVIEW, LVS_SORTASCENDING, 0},
    {"editable", WC_COMBOBOX, CBS_DROPDOWN, CBS_DROPDOWNLIST},
    {"single", WC_LISTVIEW, LVS_SINGLESEL, 0},
    {"noheader", WC_LISTVIEW, LVS_NOCOLUMNHEADER, 0},
    {"right", WC_STATIC, SS_RIGHT, SS_TYPEMASK},
    {"center", WC_STATIC, SS_CENTER, SS_TYPEMASK},
    {"notify", WC_STATIC, SS_NOTIFY, 0},
    {"right", WC_EDIT, ES_RIGHT, 0},
    {"center", WC_EDIT, ES_CENTER, 0},
    {"password", WC_EDIT, ES_PASSWORD, 0},
    {"number", WC_EDIT, ES_NUMBER, 0},
    {"readonly", WC_EDIT, ES_READONLY, 0},
    {"vertical", TRACKBAR_CLASS, TBS_VERT, 0},
    {"marquee", PROGRESS_CLASS, PBS_MARQUEE, 0},
};

// A node of the layout: an item, or a row, column or form that only arranges others. It points to
// its source line, which has to outlive it.
struct Box {
    const SourceLine* line = nullptr;
    const Kind* kind = nullptr; // none: a row, column or form
    // Holds dialog units while the words are read. SizeItem turns a given place into pixels; for
    // the other items Place writes the final numbers.
    DialogItem item;
    std::vector<Box> boxes;
    // The least size in pixels, without regard to the room there is. It stays 0 for an item with
    // "at", which rows and columns don't size.
    int width = 0, height = 0; // at least
    bool fixed = false;        // "at"
    bool fixed_width = false;
    bool grows = false;
    std::string alignment; // "right" or "center"

    bool Is(std::string_view name) const { return line->Word(0) == name; }
    bool IsContainer() const { return !kind; }
    // A given width keeps an item from stretching unless it also says "grow". Containers are asked
    // about first, as they have no kind to look at.
    bool Stretches() const { return grows || (!fixed_width && (IsContainer() || kind->stretches)); }
    bool IsMark() const { return Is("check") || Is("check3") || Is("radio"); }
};

int PixelsAcross(int units)
{
    RECT area{0, 0, units, 0};
    MapDialogRect(area);
    return area.right;
}

int PixelsDown(int units)
{
    RECT area{0, 0, 0, units};
    MapDialogRect(area);
    return area.bottom;
}

// Without a width the text is measured unwrapped. With one it is broken between words, and the
// height tells how many lines that takes.
SIZE MeasureText(const std::wstring& text, int width = 0)
{
    static const HDC dc = CreateCompatibleDC();
    SelectObject(dc, GetDefaultFont());
    RECT area{0, 0, width, 0};
    DrawTextW(dc, text, area, width ? UINT{DT_CALCRECT} | DT_WORDBREAK : UINT{DT_CALCRECT});
    return {area.Width(), area.Height()};
}

// ---- From lines to boxes ----

bool ReadSize(const std::string& word, SIZE& size)
{
    // %n stores how many characters were read, so "90x14" is a size but "90x14a" is not. The
    // numbers may be written even when the answer is false; callers use them only after true.
    int used = 0;
    return std::sscanf(word.c_str(), "%dx%d%n", &size.cx, &size.cy, &used) == 2 && used == int(word.size());
}

bool ReadPlace(const std::string& word, POINT& place)
{
    int used = 0;
    return std::sscanf(word.c_str(), "%d,%d%n", &place.x, &place.y, &used) == 2 && used == int(word.size());
}

bool ApplyStyleWord(Box& box, const std::string& word)
{
    for (const StyleWord& style : style_words) {
        if (word == style.word && (!style.window_class || box.item.window_class == style.window_class)) {
            box.item.style = (box.item.style & ~style.remove) | style.add;
            return true;
        }
    }
    return false;
}

// Has to run once the window class is set, because the style words depend on it.
void ReadItemWords(Box& box)
{
    SIZE size;
    POINT place;
    // The kind and the number are words 0 and 1. "hidden" also begins with an h, but "idden" is no
    // number, so it gets through to the style words.
    for (size_t i = 2; i < box.line->words.size(); i++) {
        const std::string& word = box.line->words[i];
        if (ReadSize(word, size)) {
            box.item.width = size.cx;
            box.item.height = size.cy;
        } else if (word == "at" && ReadPlace(box.line->Word(i + 1), place)) {
            box.fixed = true;
            box.item.x = place.x;
            box.item.y = place.y;
            // The place is a word of its own and would otherwise be reported as meaningless in the
            // next round.
            i++;
        } else if ((word[0] == 'w' || word[0] == 'h') && ParseInteger(word.substr(1))) {
            (word[0] == 'w' ? box.item.width : box.item.height) = *ParseInteger(word.substr(1));
        } else if (word == "grow") {
            box.grows = true;
        } else if (word == "group") {
            box.item.style |= WS_GROUP;
        } else if (!ApplyStyleWord(box, word)) {
            ReportError(*box.line, "\"" + word + "\" means nothing here");
        }
    }
}

void SizeItem(Box& box)
{
    DialogItem& item = box.item;
    if (box.fixed) { // both edges are rounded, so that equal distances stay equal
        // Needs x and y in dialog units, so it comes before they are overwritten with pixels.
        const int right = PixelsAcross(item.x + item.width), bottom = PixelsDown(item.y + item.height);
        item.x = PixelsAcross(item.x);
        item.y = PixelsDown(item.y);
        item.width = right - item.x;
        item.height = bottom - item.y;
        return;
    }
    box.fixed_width = item.width > 0;
    box.width = PixelsAcross(item.width);
    // A label with a given width wraps inside it, and the height of the wrapped text becomes its
    // own height below. For other items the text counts as unwrapped.
    const SIZE text = MeasureText(item.text, box.Is("label") ? box.width : 0);
    if (!box.fixed_width)
        box.width = std::max(box.kind->width, item.text.empty() ? 0 : text.cx + box.kind->text_room);
    // A given height comes first, then that of the kind, then that of the text. The "X" keeps an
    // empty label one line high.
    box.height = item.height > 0    ? PixelsDown(item.height)
                 : box.kind->height ? box.kind->height
                                    : std::max(text.cy, MeasureText(L"X").cy);
}

// Reads a line and, through itself, the lines below it. For an item the order matters: class and
// text, then the words, then the size that follows from both.
Box ReadBox(const SourceLine& line, int dialog, Translation& translation)
{
    Box box;
    box.line = &line;
    if (line.Word(0) == "row" || line.Word(0) == "column" || line.Word(0) == "form") {
        for (size_t i = 1; i < line.words.size(); i++) {
            const std::string& word = line.words[i];
            if (word == "right" || word == "center")
                box.alignment = word;
            else if (word == "grow")
                box.grows = true;
            else
                ReportError(line, "\"" + word + "\" means nothing here");
        }
    } else {
        const auto kind = std::find_if(std::begin(kinds), std::end(kinds),
                                       [&](const Kind& known) { return line.Word(0) == known.name; });
        if (kind == std::end(kinds)) {
            ReportError(line, "there is no kind of item called \"" + line.Word(0) + "\"");
            // A box without a kind would count as a container, so an unknown one goes on as a
            // label. The lines below it are not read.
            box.kind = &kinds[0];
            return box;
        }
        box.kind = kind;
        const auto id = ParseInteger(line.Word(1));
        if (!id && line.Word(1) != "-")
            ReportError(line, "an item begins with its kind and its number, or \"-\"");
        // -1 marks an item without a number; Check lets any number of those pass.
        box.item.id = id.value_or(-1);
        box.item.style = kind->style | WS_CHILD | WS_VISIBLE;
        if (box.Is("own")) {
            // Here the text is the name of a window class, so it must not be translated.
            box.item.window_class = line.text.value_or(L"");
        } else {
            box.item.window_class = kind->window_class;
            box.item.text = translation.TranslateItem(line, dialog, box.item.id);
        }
        ReadItemWords(box);
        SizeItem(box);
    }
    for (const SourceLine& below : line.below)
        box.boxes.push_back(ReadBox(below, dialog, translation));
    return box;
}

// ---- Rows and columns ----

// In a row a label belongs to what follows it.
int GapBeside(const Box& left, const Box& right)
{
    // Both neighbours must have the joined style for the gap to vanish.
    if (left.item.window_class == WC_BUTTON && right.item.window_class == WC_BUTTON &&
        left.item.style & right.item.style & BS_JOINED)
        return 0;
    // Label, edit, label, edit get the gaps 8, 14 and 8, so each label stays closer to its own
    // field than to the one before.
    return right.Is("label") && !left.Is("label") ? pair_gap : gap;
}

int GapBetween(const Box& above, const Box& below)
{
    if (above.IsMark() && below.IsMark())
        return mark_gap;
    // A row with an alignment, such as the closing buttons, stands further off.
    return below.Is("row") && !below.alignment.empty() ? section_gap : gap;
}

// Buttons side by side, or one below the other, are equally wide.
void MatchButtons(Box& box)
{
    // Works only when the box holds nothing but buttons without a given place or width; anything
    // else leaves all widths alone. Widths of 75, 75 and 96 all become 96. It has to come before
    // the widths are added up.
    int widest = 0;
    for (const Box& item : box.boxes) {
        if (!item.Is("button") || item.fixed || item.fixed_width)
            return;
        widest = std::max(widest, item.width);
    }
    for (Box& item : box.boxes)
        item.width = widest;
}

// The widest box gives the width; heights and gaps add up. Both are added to what the box has, so
// it has to start at 0. Boxes with a given place take no part, not even as the neighbour for a
// gap.
void MeasureColumn(Box& box)
{
    MatchButtons(box);
    const Box* above = nullptr;
    for (Box& below : box.boxes) {
        if (below.fixed)
            continue;
        box.width = std::max(box.width, below.width);
        box.height += below.height + (above ? GapBetween(*above, below) : 0);
        above = &below;
    }
}

void MeasureRow(Box& box)
{
    MatchButtons(box);
    const Box* left = nullptr;
    for (Box& item : box.boxes) {
        box.width += item.width + (left ? GapBeside(*left, item) : 0);
        box.height = std::max(box.height, item.height);
        left = &item;
    }
}

// The last item of a row takes what is left, so it doesn't widen a column.
void MeasureForm(Box& box)
{
    // The rows are measured by now, so a cell that grows must add the difference to its row as
    // well. With labels 50 and 80 wide the first becomes 80 and its row 30 wider, and the fields
    // behind them begin at the same x.
    std::vector<int> columns;
    for (Box& row : box.boxes) {
        for (size_t i = 0; row.Is("row") && i + 1 < row.boxes.size(); i++) {
            if (columns.size() <= i)
                columns.push_back(0);
            columns[i] = std::max(columns[i], row.boxes[i].width);
        }
    }
    for (Box& row : box.boxes) {
        for (size_t i = 0; row.Is("row") && i + 1 < row.boxes.size(); i++) {
            row.width += columns[i] - row.boxes[i].width;
            row.boxes[i].width = columns[i];
        }
    }
    MeasureColumn(box);
}

// Goes into the inner boxes first, because every outer size is made from theirs.
void Measure(Box& box)
{
    for (Box& below : box.boxes)
        Measure(below);
    if (box.Is("row"))
        return MeasureRow(box);
    if (box.Is("form"))
        return MeasureForm(box);
    if (box.IsContainer())
        return MeasureColumn(box);
    if (box.boxes.empty())
        return;
    // A group or tab control round its items
    Box inside;
    // The inner boxes are lent to an empty box so that their heights add up from 0 and not from
    // the item's own size. That box has no source line, so nothing may ask for its kind by name.
    inside.boxes.swap(box.boxes);
    MeasureColumn(inside);
    box.boxes.swap(inside.boxes);
    box.width = std::max(box.width, inside.width + 2 * group_side);
    // Contents of 100 by 60 make a group at least 120 wide and 60 + 22 + 10 = 92 high.
    box.height = std::max(box.height, inside.height + (box.Is("tab") ? tab_top : group_top) + group_side);
}

void Place(Box& box, int x, int y, int width, int height);

void PlaceRow(Box& box, int x, int y, int width)
{
    // What the given width leaves beyond the least width goes to the growing items or, if there
    // are none, into the alignment.
    int left_over = width - box.width;
    int growing = 0;
    for (const Box& item : box.boxes)
        growing += item.grows;
    // Without one that asks for it, the last item fills the row when that is its nature.
    Box* last = box.boxes.empty() ? nullptr : &box.boxes.back();
    if (growing == 0 && box.alignment.empty() && last && last->Stretches()) {
        // Now the last item is treated below like one that says "grow".
        last->grows = true;
        growing = 1;
    }
    if (growing == 0 && !box.alignment.empty())
        x += box.alignment == "right" ? left_over : left_over / 2;
    const Box* left = nullptr;
    for (Box& item : box.boxes) {
        if (left)
            x += GapBeside(*left, item);
        left = &item;
        int item_width = item.width;
        if (item.grows) {
            // The share is taken from what is still left, so no pixel is lost in rounding: 10
            // among three items gives 3, 3 and 4. The divisor counts the growing items still to
            // come, this one included, and so can't be 0 here.
            item_width += left_over / growing;
            left_over -= left_over / growing--;
        }
        const bool tall = item.IsContainer() || item.Is("group") || item.Is("vscroll") || item.grows;
        // Only items that are clearly higher than a single control take the row's full height; a
        // growing edit field keeps its one line.
        const int item_height = tall && item.height > theme::ControlHeight + 2 ? box.height : item.height;
        // Lower items are centred: a label 16 high in a row 80 high stands 32 below its top.
        Place(item, x, y + (box.height - item_height) / 2, item_width, item_height);
        x += item_width;
    }
}

// Takes the bare list of boxes, because groups and tabs lay out their insides with it too.
void PlaceColumn(std::vector<Box>& boxes, int x, int y, int width, int left_over)
{
    int growing = 0;
    // The loop below passes over boxes with a given place, so they must not count for a share.
    for (const Box& below : boxes)
        growing += below.grows && !below.fixed;
    const Box* above = nullptr;
    for (Box& below : boxes) {
        if (below.fixed)
            continue;
        if (above)
            y += GapBetween(*above, below);
        if (below.grows) {
            below.height += left_over / growing;
            left_over -= left_over / growing--;
        } else if (&below == &boxes.back() && below.Is("row") && !below.alignment.empty()) {
            // Growing boxes above have used up the rest by now, and then this adds nothing. Only
            // the very last line of the column can be such a row.
            y += left_over; // the closing buttons stand at the bottom
        }
        Place(below, x, y, below.Stretches() ? width : below.width, below.height);
        y += below.height;
        above = &below;
    }
}

// Settles the final place of a box and passes the room on to what is inside. All places count from
// the dialog's corner, also within a group.
void Place(Box& box, int x, int y, int width, int height)
{
    if (box.Is("row")) {
        // PlaceRow centres and stretches by the row's own height, so that is raised first.
        box.height = std::max(box.height, height);
        return PlaceRow(box, x, y, width);
    }
    if (box.IsContainer())
        return PlaceColumn(box.boxes, x, y, width, height - box.height);
    box.item.x = x;
    box.item.y = y;
    box.item.width = width;
    box.item.height = height;
    if (!box.boxes.empty())
        PlaceColumn(box.boxes, x + group_side, y + (box.Is("tab") ? tab_top : group_top), width - 2 * group_side,
                    height - box.height);
}

// Lists outer items before inner ones in the order of the source, which is also their order in the
// template. Rows, columns and forms leave no item behind. The pointers hold only while no list of
// boxes changes.
void Collect(Box& box, std::vector<Box*>& items)
{
    if (box.kind)
        items.push_back(&box);
    for (Box& below : box.boxes)
        Collect(below, items);
}

// ---- Longer words in a place that was given ----

RECT AreaOf(const Box& box)
{
    const DialogItem& item = box.item;
    return {item.x, item.y, item.x + item.width, item.y + item.height};
}

bool Holds(const RECT& outer, const RECT& inner)
{
    return inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top &&
           inner.bottom <= outer.bottom;
}

bool WrapsText(const Box& box)
{
    // Two lines of height are taken as a sign that the text may wrap; Check then looks at the
    // height that the wrapped text needs.
    return box.Is("label") && box.item.height >= 2 * MeasureText(L"X").cy;
}

// The width below which the text would be cut, or 0 where the width says nothing about that, so
// that no comparison finds such an item too narrow.
int WidthForText(const Box& box)
{
    if (box.item.text.empty() || box.Is("own") || WrapsText(box))
        return 0;
    const int room = box.Is("button") ? 2 * theme::Padding : box.kind->text_room; // a little is enough in a given place
    return MeasureText(box.item.text).cx + room;
}

// Makes the item wider; what stands right of it moves as far as it must, a frame round it grows along.
void Widen(Box& box, int by, const std::vector<Box*>& items)
{
    // Also ends the chain of calls when a label's spare room takes up the whole move.
    if (by <= 0)
        return;
    // Neighbours are judged by where the item ended before it grew.
    const RECT before = AreaOf(box);
    box.item.width += by;
    for (Box* other : items) {
        const RECT area = AreaOf(*other);
        // Only what shares some height with the item is in its way.
        if (other == &box || area.top >= before.bottom || area.bottom <= before.top)
            continue;
        if (area.left >= before.right) {
            // Leaves 2 pixels between them, but never moves further than the item grew. If the
            // edge goes from 100 to 120, a neighbour at 110 moves by 12 and one at 130 stays.
            const int move = std::min(by, before.right + by + 2 - area.left);
            if (move > 0) {
                // A label gives up the room that it doesn't need.
                const int spare = other->Is("label") ? std::max(0, other->item.width - WidthForText(*other)) : 0;
                // Widening comes before the move, so that what stands further right is pushed on
                // first. A label with 5 to spare that has to move by 12 is widened by 7, then
                // gives up 12 on its left: its right edge is 7 further on and it is 5 narrower.
                Widen(*other, move - std::min(move, spare), items);
                other->item.x += move;
                other->item.width -= move;
            }
        } else if (other->Is("group") && Holds(area, before) && before.right + by + group_side / 2 > area.right) {
            // Half of group_side stays free inside the frame. The frame in turn pushes what stands
            // right of it.
            Widen(*other, before.right + by + group_side / 2 - area.right, items);
        }
    }
}

// Looks only at visible items with a given place, and is 0 when there are none.
int RightmostEdge(const std::vector<Box*>& items)
{
    int edge = 0;
    for (const Box* box : items) {
        if (box->fixed && (box->item.style & WS_VISIBLE))
            edge = std::max(edge, AreaOf(*box).right);
    }
    return edge;
}

// ---- Checks ----

std::string NameOf(const Box& box)
{
    if (box.item.id >= 0)
        return box.line->Word(0) + " " + std::to_string(box.item.id);
    return box.line->Word(0) + " \"" + ToUtf8(box.item.text) + "\"";
}

// Overlapping is fine for hidden items, for an updown inside its field, and for a group or tab
// that holds the other item completely.
bool MayOverlap(const Box& a, const Box& b)
{
    const auto hidden = [](const Box& box) { return !(box.item.style & WS_VISIBLE) || box.Is("updown"); };
    const auto frames = [](const Box& box, const Box& other) {
        return (box.Is("group") || box.Is("tab")) && Holds(AreaOf(box), AreaOf(other));
    };
    return hidden(a) || hidden(b) || frames(a, b) || frames(b, a);
}

// Reports what wouldn't look right and changes nothing. It needs the final places.
void Check(const DialogTemplate& dialog, const std::vector<Box*>& items)
{
    std::set<int> ids;
    for (const Box* box : items) {
        const DialogItem& item = box->item;
        const RECT area = AreaOf(*box);
        if (item.id >= 0 && !ids.insert(item.id).second)
            ReportError(*box->line, "the dialog has an item " + std::to_string(item.id) + " already");
        if (item.width <= 0 && !box->Is("updown"))
            ReportError(*box->line, NameOf(*box) + " needs a size");
        if (!Holds({0, 0, dialog.width, dialog.height}, area) && (item.style & WS_VISIBLE))
            ReportError(*box->line, NameOf(*box) + " reaches out of the dialog");
        // A label that wraps passes the first test, so its height is compared with that of its
        // text at the final width.
        if (WidthForText(*box) > item.width || (WrapsText(*box) && MeasureText(item.text, item.width).cy > item.height))
            ReportError(*box->line, NameOf(*box) + " cuts its text off");
        // Stops at the item itself, so each pair is looked at once.
        for (const Box* other : items) {
            if (other == box)
                break;
            const RECT taken = AreaOf(*other);
            // Edges that only touch don't count, as with joined buttons.
            if (area.left < taken.right && taken.left < area.right && area.top < taken.bottom &&
                taken.top < area.bottom && !MayOverlap(*box, *other))
                ReportError(*box->line, NameOf(*box) + " overlaps " + NameOf(*other));
        }
    }
}

// The first radio button of a row begins a group for the arrow keys, and so does what follows the last one.
void SetGroups(const std::vector<Box*>& items)
{
    // Labels neither begin nor end a group. In radio, label, radio, edit the first radio and the
    // edit get the style.
    bool in_radios = false;
    for (Box* box : items) {
        if (box->Is("radio") != in_radios && !box->Is("label"))
            box->item.style |= WS_GROUP;
        in_radios = box->Is("radio") || (in_radios && box->Is("label"));
    }
}

void ReadDialogWords(const SourceLine& line, DialogTemplate& dialog, int& margin_width)
{
    dialog.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_CENTER;
    SIZE size;
    for (size_t i = 2; i < line.words.size(); i++) {
        const std::string& word = line.words[i];
        if (ReadSize(word, size)) {
            dialog.width = PixelsAcross(size.cx);
            dialog.height = PixelsDown(size.cy);
        } else if (word == "child") { // a page or panel in another dialog
            // "child", "popup" and "window" replace the whole style, so "resizable" has to come
            // after them to have an effect.
            dialog.style = WS_CHILD | WS_VISIBLE | DS_CONTROL;
            dialog.extended_style |= WS_EX_CONTROLPARENT;
        } else if (word == "popup") {
            dialog.style = WS_POPUP | DS_CENTER;
        } else if (word == "window") {
            dialog.style = WS_OVERLAPPEDWINDOW;
        } else if (word == "resizable") {
            dialog.style |= WS_THICKFRAME;
        } else if (word == "tool") {
            dialog.extended_style |= WS_EX_TOOLWINDOW;
        } else if (word == "files") {
            dialog.extended_style |= WS_EX_ACCEPTFILES;
        } else if (word[0] == 'm' && ParseInteger(word.substr(1))) { // the room round the items
            // Given in dialog units, while the default margin is in pixels.
            margin_width = PixelsAcross(*ParseInteger(word.substr(1)));
        } else {
            ReportError(line, "\"" + word + "\" means nothing here");
        }
    }
}

// In every dialog, however it is written.
void PutCancelBeforeOk(std::vector<DialogItem>& items)
{
    const auto button = [&](int id) {
        return std::ranges::find_if(
            items, [&](const DialogItem& item) { return item.id == id && item.window_class == WC_BUTTON; });
    };
    const auto ok = button(IDOK), cancel = button(IDCANCEL);
    // Nothing to do unless both buttons exist, at the same height, with OK on the left.
    if (ok == items.end() || cancel == items.end() || ok->y != cancel->y || ok->x > cancel->x)
        return;
    const int between = cancel->x - ok->x - ok->width;
    if (between > theme::ControlHeight * 2) { // others may stand there
        // Far apart, they trade place and width, so whatever stands between them keeps its room.
        std::swap(ok->x, cancel->x);
        std::swap(ok->width, cancel->width);
    } else {
        // Close together, each keeps its width and the pair its outer edges. OK at 100, 75 wide,
        // and Cancel at 183, 90 wide, become Cancel at 100 and OK at 198, still ending at 273.
        cancel->x = ok->x;
        ok->x = cancel->x + cancel->width + between;
    }
    // The order in the list follows the order on the screen.
    std::iter_swap(ok, cancel);
}

} // namespace

DialogTemplate LayOutDialog(const SourceLine& line, int id, Translation& translation)
{
    DialogTemplate dialog;
    dialog.in_pixels = true;
    dialog.title = translation.TranslateTitle(line, id);
    int margin_width = margin;
    ReadDialogWords(line, dialog, margin_width);

    // The outermost box needs a line that calls it a column. This copy has to live as long as the
    // box, which points to it.
    SourceLine column_line = line;
    column_line.words = {"column"};
    Box column;
    column.line = &column_line;
    for (const SourceLine& below : line.below)
        column.boxes.push_back(ReadBox(below, id, translation));
    Measure(column);

    std::vector<Box*> items;
    Collect(column, items);
    // When every item has its place there is nothing to flow, and the size comes from the dialog's
    // own words. Otherwise that size is only a minimum.
    if (std::any_of(column.boxes.begin(), column.boxes.end(), [](const Box& box) { return !box.fixed; })) {
        dialog.width = std::max(dialog.width, column.width + 2 * margin_width);
        dialog.height = std::max(dialog.height, column.height + 2 * margin_width);
        // The desktop writes the title in its own font, between the window's buttons.
        if (dialog.style & WS_CAPTION)
            dialog.width = std::max(dialog.width, MeasureText(dialog.title).cx * 3 / 2 + 100);
        Place(column, margin_width, margin_width, dialog.width - 2 * margin_width, dialog.height - 2 * margin_width);
    }
    // Given places are made for the words of the program's own language, so only translations are
    // widened.
    if (!translation.IsOwnLanguage()) {
        // Taken before anything moves, to keep the free room at the right, at most 8. With 300
        // wide and an edge at 280, an edge pushed to 305 makes the dialog 313 wide.
        const int room = std::min(gap, dialog.width - RightmostEdge(items));
        for (Box* box : items) {
            // Worked out anew for each item, as widening an earlier one may have changed this one.
            if (const int missing = WidthForText(*box) - box->item.width; box->fixed && missing > 0)
                Widen(*box, missing, items);
        }
        dialog.width = std::max(dialog.width, RightmostEdge(items) + room);
    }
    SetGroups(items);
    Check(dialog, items);
    // The items are copied here, so styles and places have to be final in the boxes; the swap of
    // the buttons below touches only the copies.
    for (const Box* box : items)
        dialog.items.push_back(box->item);
    PutCancelBeforeOk(dialog.items);
    return dialog;
}
