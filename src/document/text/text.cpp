// The letters of a text: how they come, go and are copied.
#include "document/text/text.h"

#include "document/effects/object_utils.h"
#include "document/objects/undo_recorder.h"
#include "document/project/data_list.h"

CVX_VornObjectGroupText::CVX_VornObjectGroupText(TextLayout layout)
    : CVX_VornObjectGroup(CVX_VornObjectType::Text), layout_kind_(layout)
{
}

std::unique_ptr<CVX_VornObjectGroupText> CVX_VornObjectGroupText::Create(TextLayout layout)
{
    switch (layout) {
    case TextLayout::Vertical: return std::make_unique<CVX_VornObjectGroupTextVertical>();
    case TextLayout::OnPath: return std::make_unique<CVX_VornObjectGroupTextPath>();
    case TextLayout::Arched:
        // These defaults can change while the program runs, unlike the radius of 2 that
        // NewSameKind gives.
        return std::make_unique<CVX_VornObjectGroupTextArch>(DefaultArchRadius, DefaultArchPlacement);
    default: return std::make_unique<CVX_VornObjectGroupText>();
    }
}

void CVX_VornObjectGroupText::CopyOwnFields(const CVX_VornObject& source, CloneFlags flags)
{
    CVX_VornObjectGroup::CopyOwnFields(source, flags);
    const auto* text = dynamic_cast<const CVX_VornObjectGroupText*>(&source);
    if (!text)
        return;
    alignment = text->alignment;
    line_spacing = text->line_spacing;
    justification_ = text->justification_;
    // Where the letters lie goes along only with the geometry. The count in laid_out_ and the
    // lines belong together: with the count alone, a later layout could start in the middle
    // without the lines before it.
    if (flags & CloneGeometry) {
        frame_ = text->frame_;
        has_frame_ = text->has_frame_;
        laid_out_ = text->laid_out_;
        lines_ = text->lines_;
    }
}

// The letters took the matrix over. An emptied text keeps its place too.
void CVX_VornObjectGroupText::OnMatrixReset(const CVX_Matrix3x3& baked, bool committed)
{
    frame_.Concat(baked);
    if (layout_kind_ == TextLayout::OnPath)
        laid_out_ = -1; // only the scale of that is laid out again, in all letters or in none
    // A negative determinant means that the matrix mirrors: scaling by -1 and 1 gives -1, while a
    // mere rotation gives 1.
    for (int i = 0; !committed && Determinant(baked) < 0 && i < GetCount(); ++i) {
        if (CVX_VornObjectGlyph* glyph = GlyphAt(i))
            glyph->MirrorTurn();
    }
}

CVX_VornObjectGlyph* CVX_VornObjectGroupText::GlyphAt(int index) const
{
    // Indices out of range give null like other objects do, so callers may ask for a neighbor
    // without checking first.
    if (index < 0 || index >= GetCount() || Children()[index]->GetType() != CVX_VornObjectType::Glyph)
        return nullptr;
    return static_cast<CVX_VornObjectGlyph*>(Children()[index].get());
}

std::wstring CVX_VornObjectGroupText::GetString() const
{
    std::wstring text;
    for (int i = 0; i < GetCount(); ++i) {
        // Other objects are left out, so a position in the string can differ from the index of the
        // child.
        if (const CVX_VornObjectGlyph* glyph = GlyphAt(i))
            text += static_cast<wchar_t>(glyph->character);
    }
    return text;
}

// The label is the name that a text has until the user gives it another one.

std::wstring CVX_VornObjectGroupText::MakeLabel() const
{
    constexpr size_t Length = 8;
    std::wstring label;
    // Counts the characters taken, not the children: "Hello world" gives "Hello wo". Without
    // letters the label is empty.
    for (int i = 0; i < GetCount() && label.size() < Length; ++i) {
        if (const CVX_VornObjectGlyph* glyph = GlyphAt(i))
            label += glyph->character == CVX_VornObjectGlyph::LineBreak ? L' ' : static_cast<wchar_t>(glyph->character);
    }
    return label;
}

// " <dup>", or " (1)" of what was pasted. False without one.
static bool RemoveMarkOfCopy(std::wstring_view& name)
{
    // In "Logo (12)" the mark starts at 4 and the digits at 6; the first character that is no
    // digit is the bracket at 8, the last one, so "Logo" remains. "Logo (1a)" stops at 7 and keeps
    // its name.
    size_t mark = name.rfind(L" (");
    if (name.ends_with(DuplicateMark))
        mark = name.size() - DuplicateMark.size();
    else if (mark == name.npos || !name.ends_with(L')') ||
             name.find_first_not_of(L"0123456789", mark + 2) != name.size() - 1)
        return false;
    name = name.substr(0, mark);
    return true;
}

void CVX_VornObjectGroupText::RenewLabel(const std::wstring& last_label)
{
    std::wstring_view given = name;
    // Compares before it removes anything, since the text itself may end like a mark. With the
    // last label "Hell", the name "Hell (1)" is cut to "Hell" and counts as a label, so it is
    // renewed; a name that the user gave stays.
    while (given != last_label && RemoveMarkOfCopy(given)) {
    }
    if (given.empty() || given == last_label)
        name = MakeLabel();
}

// Inserting

bool CVX_VornObjectGroupText::InsertGlyph(ObjectPtr glyph)
{
    if (!glyph || glyph->GetType() != CVX_VornObjectType::Glyph)
        return false;
    auto& letter = static_cast<CVX_VornObjectGlyph&>(*glyph);
    if (!letter.placed_)
        return InsertGlyphAtCaret(std::move(glyph), nullptr);
    const std::wstring last_label = MakeLabel();
    const auto [first, end] = GetChosen();
    RemoveGlyphs(first, end, nullptr);
    letter.AcceptData();
    letter.layout_kind = layout_kind_;
    CVX_VornObjectGroup::InsertChild(std::move(glyph), first);
    // No layout follows here, so the letter keeps its place. With -1, GetFirstChange returns 0,
    // and the next change lays out all letters.
    laid_out_ = -1;
    SetCaret(first + 1);
    RenewLabel(last_label);
    return true;
}

// The next layout takes out of the letters' points what was baked into them, which is more than a letter that comes or
// goes can tell.
static void RecordBakedLetters(CVX_VornObjectGroupText& text, CVX_UndoRecorder* undo)
{
    const auto is_baked = [](const ObjectPtr& child) {
        const auto* glyph = dynamic_cast<const CVX_VornObjectGlyph*>(child.get());
        return glyph && glyph->outline_matrix != glyph->GetOutlineScale();
    };
    // One such letter is enough to record the whole text. This has to come before letters are
    // removed or laid out.
    if (undo && std::ranges::any_of(text.Children(), is_baked))
        undo->TextChanges(text);
}

bool CVX_VornObjectGroupText::InsertGlyphAtCaret(ObjectPtr glyph, CVX_UndoRecorder* undo)
{
    if (!glyph || glyph->GetType() != CVX_VornObjectType::Glyph)
        return false;
    auto& letter = static_cast<CVX_VornObjectGlyph&>(*glyph);
    const std::wstring last_label = MakeLabel();
    const auto [first, end] = GetChosen();
    // Asked before the count changes. With 5 letters laid out and the caret at 3 this gives 3;
    // after the insertion there would be 6 letters against 5, and the whole text would be laid out
    // again.
    const int changed = GetFirstChange(first);
    // The frame is taken from the letters as they stand, so it has to be found before any of them
    // goes or moves.
    FindFrame();
    RecordBakedLetters(*this, undo);
    RemoveGlyphs(first, end, undo);
    if (letter.placed_)
        letter.AcceptData();
    letter.layout_kind = layout_kind_;
    letter.SetSelected(IsSelected(), false);
    letter.placed_ = false;
    CVX_VornObjectGroup::InsertChild(std::move(glyph), first);
    SetCaret(first + 1);
    RenewLabel(last_label);
    LayOutFrom(changed);
    // The advance is read after the layout. Without a recorder, as when InsertGlyph calls, the
    // insertion point stays.
    if (undo)
        MoveInsertionPoint(letter.GetAdvance());
    return true;
}

bool CVX_VornObjectGroupText::InsertChild(ObjectPtr&& child, int index)
{
    auto* glyph = dynamic_cast<CVX_VornObjectGlyph*>(child.get());
    // Placed letters and other objects go in without a layout. The count then no longer equals
    // laid_out_, so the next change starts from the first letter.
    if (!glyph || glyph->placed_)
        return CVX_VornObjectGroup::InsertChild(std::move(child), index);
    const std::wstring last_label = MakeLabel();
    const int changed = GetFirstChange(std::clamp(index, 0, GetCount()));
    FindFrame();
    glyph->layout_kind = layout_kind_;
    CVX_VornObjectGroup::InsertChild(std::move(child), index);
    RenewLabel(last_label);
    LayOutFrom(changed);
    return true;
}

// Deleting

int CVX_VornObjectGroupText::DeleteAtCaret(Delete which, CVX_UndoRecorder* undo)
{
    auto [first, end] = GetChosen();
    // With the caret at 3, Before takes letter 2 and After takes letter 3. At the start Before
    // gives -1, and at the end After goes beyond the count; both delete nothing.
    if (first == end && which == Delete::Before)
        --first;
    else if (first == end)
        ++end;
    if (first < 0 || end > GetCount())
        return 0;
    const std::wstring last_label = MakeLabel();
    const int changed = GetFirstChange(first);
    const CVX_VornObjectGlyph* letter = GlyphAt(first);
    // Read now, as the letter is gone later. Only a single letter deleted with Before moves the
    // insertion point back, be it chosen or not.
    const double advance = letter && end == first + 1 && which == Delete::Before ? letter->GetAdvance() : 0;
    FindFrame();
    RecordBakedLetters(*this, undo);
    // The text is about to lose all its letters. GetNeighborOfCaret gives this copy afterwards, so
    // that the attributes are still known.
    if (end - first == GetCount())
        last_letter_ = GetChild(first)->Clone(0);
    RemoveGlyphs(first, end, undo);
    SetCaret(first);
    RenewLabel(last_label);
    LayOutFrom(changed);
    if (undo)
        MoveInsertionPoint(-advance);
    return end - first;
}

// From the last to the first: that is how undo puts them back.
void CVX_VornObjectGroupText::RemoveGlyphs(int first, int end, CVX_UndoRecorder* undo)
{
    // For 2 to 5 this removes 4, 3 and 2, so the indices still to come stay valid. An empty range
    // removes nothing.
    for (int i = end; i-- > first;) {
        if (!undo)
            RemoveChild(GetChild(i));
        else if (CVX_VornObjectGlyph* glyph = GlyphAt(i))
            undo->DeleteGlyph(*glyph);
        else
            undo->DeleteObject(*GetChild(i));
    }
}

// The next new text starts where the last letter was typed.
void CVX_VornObjectGroupText::MoveInsertionPoint(double advance)
{
    if (GetPage())
        GetPage()->GetProject().text_insertion_point.x += advance;
}
