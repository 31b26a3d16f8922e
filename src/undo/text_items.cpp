// Items for texts and their letters.
#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "document/text/text.h"
#include "formats/native/elements.h"
#include "undo/object_finder.h"
#include "undo/undo_format.h"
#include "undo/undo_items.h"

// Letters that come and go

CVX_UndoActionItem_Vorn_AddGlyph::CVX_UndoActionItem_Vorn_AddGlyph(CVX_VornObject& glyph)
    : CVX_UndoActionItem_Vorn(UndoItemType::AddGlyph, glyph)
{
    if (const CVX_VornObject* text = glyph.GetParent()) {
        text_id_ = text->GetId();
        index_ = text->IndexOfChild(&glyph);
    }
}

CVX_UndoActionItem_Vorn_DeleteGlyph::CVX_UndoActionItem_Vorn_DeleteGlyph(CVX_VornObject& glyph)
    : CVX_UndoActionItem_Vorn_AddGlyph(glyph)
{
    type = UndoItemType::DeleteGlyph;
    if (CVX_VornObject* text = glyph.GetParent())
        held_ = text->TakeChild(&glyph);
}

bool CVX_UndoActionItem_Vorn_AddGlyph::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* glyph = held_ ? held_.get() : format.finder.Recall(object_id_);
    if (!glyph)
        return false;
    StartElement(writer);
    WriteAttribute(writer, "p", text_id_);
    WriteAttribute(writer, "i", index_);
    writer.AppendRaw(">\n");
    format.WriteObjectElement(*glyph, writer);
    writer.AppendRaw("</item>\n");
    return true;
}

bool CVX_UndoActionItem_Vorn_AddGlyph::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    text_id_ = ReadId(element, "p");
    index_ = ReadId(element, "i");
    const CVX_XmlElement glyph = FindChild(element, "glyph");
    if (!glyph)
        return true;
    object_id_ = ReadId(glyph, "id");
    held_ = format.ReadNewObject(glyph);
    return held_ != nullptr;
}

void CVX_UndoActionItem_Vorn_AddGlyph::Undo(UndoFormat& format)
{
    auto* text = dynamic_cast<CVX_VornObjectGroupText*>(FindObject(format, text_id_));
    int index = 0;
    if (!text || !text->FindChildById(object_id_, &index))
        return;
    text->SetCaret(index);
    text->DeleteAtCaret(CVX_VornObjectGroupText::Delete::After, nullptr);
}

void CVX_UndoActionItem_Vorn_AddGlyph::Redo(UndoFormat& format)
{
    auto* text = dynamic_cast<CVX_VornObjectGroupText*>(FindObject(format, text_id_));
    if (!text || !held_ || text->FindChildById(object_id_)) // then it came with a text that the same edit added
        return;
    text->SetCaret(index_);
    text->InsertGlyphAtCaret(std::move(held_), nullptr);
    if (text->HasEffects())
        text->RebuildEffects();
}

// The whole text

static CVX_VornObjectGroupPath* GroupOf(const CVX_VornObject& text)
{
    return dynamic_cast<CVX_VornObjectGroupPath*>(text.GetParent());
}

CVX_UndoActionItem_Vorn_EditText::CVX_UndoActionItem_Vorn_EditText(CVX_VornObject& text)
    : ObjectStateItem(UndoItemType::EditText, text)
{
    RecordBefore(text);
}

void CVX_UndoActionItem_Vorn_EditText::WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer,
                                                  UndoFormat& format) const
{
    if (const CVX_VornObjectGroupPath* group = GroupOf(object))
        WriteAttribute(writer, "start_length", group->GetStartLength());
    writer.AppendRaw(">\n");
    format.WriteObjectElement(object, writer);
}

bool CVX_UndoActionItem_Vorn_EditText::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    ObjectStateItem::Read(element, format);
    const CVX_XmlElement text = wanted_ ? CVX_XmlNodeList(wanted_).Item(0) : CVX_XmlElement();
    return !text || format.ReadNewObject(text); // a trial: the text itself stays, since tools know it
}

void CVX_UndoActionItem_Vorn_EditText::ApplyState(CVX_VornObject& target, UndoFormat& format)
{
    auto* text = dynamic_cast<CVX_VornObjectGroupText*>(&target);
    const CVX_XmlElement state = CVX_XmlNodeList(wanted_).Item(0);
    if (!text || !state)
        return;
    const int caret = text->GetCaret();
    const bool all_chosen = std::abs(caret - text->GetAnchor()) == std::ssize(text->Children());
    const bool selected = text->IsSelected();

    text->SelectAll();
    text->DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, nullptr);
    format.ReadObjectElement(*text, state);
    if (CVX_VornObjectGroupPath* group = GroupOf(*text))
        group->SetStartLength(ReadDouble(wanted_, "start_length").value_or(0));
    text->RebuildEffects();

    text->SetSelected(selected, true);
    text->SetCaret(caret);
    if (all_chosen)
        text->SelectAll();
}

// Arches

CVX_UndoActionItem_Vorn_EditTextArchProperties::CVX_UndoActionItem_Vorn_EditTextArchProperties(CVX_VornObject& text)
    : ObjectStateItem(UndoItemType::EditTextArchProperties, text)
{
    RecordBefore(text);
}

void CVX_UndoActionItem_Vorn_EditTextArchProperties::WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer,
                                                                UndoFormat&) const
{
    if (const auto* arch = dynamic_cast<const CVX_VornObjectGroupTextArch*>(&object)) {
        WriteAttribute(writer, "r", arch->radius);
        WriteAttribute(writer, "a", arch->angle);
        WriteAttribute(writer, "p", static_cast<int32_t>(arch->placement));
    }
    writer.AppendRaw(" >");
}

void CVX_UndoActionItem_Vorn_EditTextArchProperties::ApplyState(CVX_VornObject& target, UndoFormat&)
{
    auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(&target);
    if (!arch)
        return;
    int32_t angle = 0, placement = 0;
    ReadAttribute(wanted_, "a", angle);
    ReadAttribute(wanted_, "p", placement);
    arch->SetRadius(ReadDouble(wanted_, "r").value_or(1), false);
    arch->SetAngle(angle, false);
    arch->SetPlacement(static_cast<ArchPlacement>(placement), false);
    arch->Layout();
    arch->RebuildEffects();
}
