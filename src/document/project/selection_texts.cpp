// The texts among the selected objects.
#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "document/text/font_library.h"
#include "document/text/glyph.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"

namespace {

// The text that an object stands for: itself, or the one that runs along the other child of its group.
CVX_VornObjectGroupText* TextOf(CVX_VornObject& object)
{
    if (object.GetType() == CVX_VornObjectType::Text)
        return dynamic_cast<CVX_VornObjectGroupText*>(&object);
    if (object.Children().size() != 2)
        return nullptr;
    for (const ObjectPtr& child : object.Children()) {
        if (auto* text = dynamic_cast<CVX_VornObjectGroupTextPath*>(child.get()))
            return text;
    }
    return nullptr;
}

template<class Change>
int CountChanged(const ObjectLinks& objects, Change change)
{
    return static_cast<int>(std::ranges::count_if(TextsOf(objects), [&](auto* text) { return change(*text); }));
}

// False as soon as a text refuses.
template<class Set>
bool SetOnArchedTexts(const ObjectLinks& objects, CVX_UndoRecorder* undo, Set set)
{
    for (CVX_VornObjectGroupText* text : TextsOf(objects)) {
        auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(text);
        if (arch && undo)
            undo->ArchTextChanges(*arch);
        if (arch && !set(*arch))
            return false;
    }
    return true;
}

} // namespace

std::vector<CVX_VornObjectGroupText*> TextsOf(const ObjectLinks& objects)
{
    std::vector<CVX_VornObjectGroupText*> texts;
    for (CVX_VornObject* object : objects) {
        if (CVX_VornObjectGroupText* text = TextOf(*object))
            texts.push_back(text);
    }
    return texts;
}

std::optional<CVX_GlyphAttributes> CollectGlyphAttributes(const ObjectLinks& objects)
{
    CVX_GlyphAttributes attributes;
    bool first = true;
    const auto collect = [&](const auto& self, const CVX_VornObject& object) -> void {
        const auto* text = dynamic_cast<const CVX_VornObjectGroupText*>(&object);
        for (const ObjectPtr& child : object.Children()) {
            const auto* glyph = dynamic_cast<const CVX_VornObjectGlyph*>(child.get());
            if (text && glyph)
                attributes.Collect(*glyph, *text, std::exchange(first, false));
            else
                self(self, *child);
        }
    };
    for (const CVX_VornObject* object : objects)
        collect(collect, *object);
    return first ? std::nullopt : std::optional(attributes);
}

bool CVX_VornSelection::IsAllText() const
{
    return !IsEmpty() && std::ranges::all_of(objects_, [](CVX_VornObject* object) { return TextOf(*object); });
}

bool CVX_VornSelection::IsAllPathTextGroups() const
{
    return !IsEmpty() && std::ranges::all_of(objects_, [](CVX_VornObject* object) {
        return object->GetType() != CVX_VornObjectType::Text && TextOf(*object);
    });
}

CVX_VornObjectGroupText* CVX_VornSelection::GetSingleText() const
{
    return objects_.size() == 1 ? TextOf(*objects_.front()) : nullptr;
}

void CVX_VornSelection::TakeTextsAlong()
{
    for (CVX_VornObject* object : ObjectLinks(objects_))
        AddObject(WithItsText(object));
}

void CVX_VornSelection::EndTextEditing()
{
    for (CVX_VornObjectGroupText* text : TextsOf(objects_))
        text->editing = false;
}

bool CVX_VornSelection::DeleteEmptyTexts(CVX_VornPage& page, CVX_UndoRecorder* undo)
{
    return page.DeleteEmptyContainers(page.Root(), EmptyTexts, undo) > 0;
}

// Texts on paths and arched texts

static CVX_VornObjectGroupTextPath* FindPathText(const ObjectLinks& objects)
{
    for (CVX_VornObjectGroupText* text : TextsOf(objects)) {
        if (auto* path_text = dynamic_cast<CVX_VornObjectGroupTextPath*>(text))
            return path_text;
    }
    return nullptr;
}

double CVX_VornSelection::GetTextPathOffset() const
{
    const CVX_VornObjectGroupTextPath* text = FindPathText(objects_);
    return text ? text->GetStartOffset() : 0;
}

bool CVX_VornSelection::SetTextPathOffset(double offset, CVX_UndoRecorder* undo)
{
    CVX_VornObjectGroupTextPath* text = FindPathText(objects_);
    if (text && undo)
        undo->TextChanges(*text);
    return text && text->SetStartOffset(offset);
}

bool CVX_VornSelection::SetArchTextRadius(double radius, CVX_UndoRecorder* undo)
{
    return SetOnArchedTexts(objects_, undo, [=](auto& text) { return text.SetRadius(radius, true); });
}

bool CVX_VornSelection::SetArchTextAngle(int32_t angle, CVX_UndoRecorder* undo)
{
    return SetOnArchedTexts(objects_, undo, [=](auto& text) { return text.SetAngle(angle, true); });
}

bool CVX_VornSelection::SetArchTextPosition(ArchPlacement position, CVX_UndoRecorder* undo)
{
    return SetOnArchedTexts(objects_, undo, [=](auto& text) { return text.SetPlacement(position, true); });
}

// Lines

Agreement CVX_VornSelection::GetCommonJustification(CVX_VornTextJustification& out) const
{
    const std::vector<CVX_VornObjectGroupText*> texts = TextsOf(objects_);
    if (texts.empty())
        return Agreement::Empty;
    out = texts.front()->GetJustification();
    const auto same = [&](const CVX_VornObjectGroupText* text) { return text->GetJustification() == out; };
    return std::ranges::all_of(texts, same) ? Agreement::Same : Agreement::Differ;
}

void CVX_VornSelection::SetJustification(const CVX_VornTextJustification& settings)
{
    for (CVX_VornObjectGroupText* text : TextsOf(objects_))
        text->SetJustification(settings);
}

int CVX_VornSelection::SetTextAlignment(LineAlignment alignment)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetAlignment(alignment); });
}

int CVX_VornSelection::SetTextLeading(double leading, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetLeading(leading, undo); });
}

// Letters

using Text = CVX_VornObjectGroupText;

// Fonts and sizes are the whole text's unless some of its letters are marked.
template<class Set, class... Values>
static int SetOnLetters(const ObjectLinks& objects, bool whole_text, CVX_UndoRecorder* undo, Set set,
                        const Values&... values)
{
    return CountChanged(objects, [&](Text& text) {
        return (text.*set)(values..., whole_text || text.GetCaret() == text.GetAnchor(), undo);
    });
}

int CVX_VornSelection::SetTextFont(const CVX_VornFont& font, CVX_VornFontLibrary* fonts, bool whole_text,
                                   CVX_UndoRecorder* undo)
{
    const int changed = SetOnLetters(objects_, whole_text, undo, &Text::SetFont, font);
    if (fonts && changed > 0)
        fonts->AddFileFont(font);
    return changed;
}

int CVX_VornSelection::SetTextSizing(TextSizing sizing, double size, bool whole_text, CVX_UndoRecorder* undo)
{
    return SetOnLetters(objects_, whole_text, undo, &Text::SetSizing, sizing, size);
}

int CVX_VornSelection::SetTextSize(double size, bool whole_text, CVX_UndoRecorder* undo)
{
    return SetOnLetters(objects_, whole_text, undo, &Text::SetSize, size);
}

int CVX_VornSelection::SetTextCharWidth(double width, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetCharWidth(width, whole_text, undo); });
}

int CVX_VornSelection::SetTextTracking(double tracking, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetTracking(tracking, whole_text, undo); });
}

int CVX_VornSelection::SetTextVerticalOffset(double offset, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetVerticalOffset(offset, whole_text, undo); });
}

int CVX_VornSelection::SetTextRotateType(RotateType type, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetRotateType(type, whole_text, undo); });
}

int CVX_VornSelection::SetTextRotateAngle(double angle, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetRotateAngle(angle, whole_text, undo); });
}

int CVX_VornSelection::SetTextSkewAngle(double angle, bool whole_text, CVX_UndoRecorder* undo)
{
    return CountChanged(objects_, [=](auto& text) { return text.SetSkewAngle(angle, whole_text, undo); });
}
