// Items that restore the properties of an object that stays where it is.
#include "cutting/catalogue/material_preset.h"
#include "document/objects/group_path.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/style/gradient.h"
#include "formats/native/elements.h"
#include "undo/object_finder.h"
#include "undo/undo_format.h"
#include "undo/undo_items.h"

#include <functional>
#include <unordered_map>

using Property = CVX_UndoRecorder::Property;

// The two states

void ObjectStateItem::RecordBefore(const CVX_VornObject& object)
{
    if (!object.GetPage())
        return;
    UndoFormat format(object.GetPage()->GetProject(), pictures_);
    CVX_XmlWriterMemory writer;
    writer.Open({.exact = true});
    WriteState(object, writer, format);
    writer.Close();
    before_ = writer.GetDocument();
}

bool ObjectStateItem::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* object = format.finder.Recall(object_id_);
    if (!object || before_.empty())
        return false;
    CVX_XmlWriterMemory after;
    after.Open({.exact = true});
    WriteState(*object, after, format);
    after.Close();
    format.Hold(pictures_);
    StartElement(writer, edit_);
    WriteAttribute(writer, "i", object_id_);
    writer.AppendRaw(">\n<attr0").AppendRaw(before_).AppendRaw("</attr0>\n<attr1");
    writer.AppendRaw(after.GetDocument()).AppendRaw("</attr1>\n</item>\n");
    return after.GetDocument() != before_;
}

bool ObjectStateItem::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    object_id_ = ReadId(element, "i");
    if (HasAttribute(element, "e"))
        edit_ = ReadId(element, "e");
    wanted_ = format.GetWantedState(element);
    other_ = format.GetOtherState(element);
    return true;
}

void ObjectStateItem::Undo(UndoFormat& format)
{
    CVX_VornObject* target = FindObject(format, object_id_);
    if (target && wanted_)
        ApplyState(*target, format);
}

// Copying a state

namespace {

// Of an object without children
void CopyLook(const CVX_VornObject& state, CVX_VornObject& target, CopyFlags flags)
{
    const CVX_FilePath source_file = target.GetSourceFile(); // files hold neither of the two
    const int32_t header_value = target.header_value;
    state.CopyProperties(target, flags);
    target.SetSourceFile(source_file);
    target.header_value = header_value;
    target.SetCutDrawType(ValueOf(state, &CVX_VornObject::GetCutDrawType)); // presets change it
    if (!flags.Has(CopyFill))
        return;
    if (!state.GetPatternObject())
        target.SetPatternFill(nullptr);
    if (CVX_VornGradient* gradient = target.EditGradient())
        gradient->Transform(target.GetAncestorMatrix(), 0);
}

void CopyAppearance(const CVX_VornObject& state, CVX_VornObject& target)
{
    if (target.GetType() != CVX_VornObjectType::Glyph) // letters know theirs from their angles
        target.SetRotateType(state.GetRotateType());
    target.SetKeepAspectRatio(state.GetKeepAspectRatio());
    if (!target.IsContainer()) {
        target.RemoveEffects(RemoveAllEffects); // or a line fill would take the restored fill away again
        if (const double miter = ValueOf(state, &CVX_VornObject::GetShadowParam);
            miter != ValueOf(target, &CVX_VornObject::GetShadowParam))
            target.SetShadowParam(miter);
        CopyLook(state, target, CopyEverything);
        return;
    }

    // What a container passes on to its children, they take from their own states afterwards.
    target.name = state.name;
    target.SetLibrary(state.GetLibrary().GetText());
    target.SetVisible(state.IsVisible());
    target.SetLocked(state.IsLocked());
    target.SetLayerColor(state.GetLayerColor());
    target.SetClipMode(state.GetClipMode());
    target.SetCutMaterialPreset(state.PeekCutMaterialPreset());
    std::unordered_map<int32_t, CVX_VornObject*> children;
    for (const ObjectPtr& child : target.Children())
        children.emplace(child->GetId(), child.get());
    for (const ObjectPtr& child : state.Children()) {
        if (const auto found = children.find(child->GetId()); found != children.end())
            CopyAppearance(*child, *found->second);
    }
}

// Setting a container's preset reaches all below it, which have items of their own.
void SetOwnPreset(CVX_VornObject& container, const CVX_VornCutMaterialPreset* preset)
{
    struct Kept {
        CVX_VornObject* object;
        std::optional<CVX_VornCutMaterialPreset> preset;
        CutDrawType type;
    };
    std::vector<Kept> below;
    const auto keep = [&](const auto& self, const CVX_VornObject& parent) -> void {
        for (const ObjectPtr& child : parent.Children()) {
            const CVX_VornCutMaterialPreset* own = child->PeekCutMaterialPreset();
            below.push_back(
                {child.get(), own ? std::optional(*own) : std::nullopt,
                 child->IsContainer() ? CutDrawType::Keep : ValueOf(*child, &CVX_VornObject::GetCutDrawType)});
            self(self, *child);
        }
    };
    keep(keep, container);
    container.SetCutMaterialPreset(preset);
    for (const Kept& kept : below) {
        kept.object->SetCutMaterialPreset(kept.preset ? &*kept.preset : nullptr);
        kept.object->SetCutDrawType(kept.type);
    }
}

} // namespace

// The whole appearance

CVX_UndoActionItem_Vorn_EditObjectAppearance::CVX_UndoActionItem_Vorn_EditObjectAppearance(CVX_VornObject& object)
    : CVX_UndoActionItem_Vorn_EditObject(UndoItemType::EditObjectAppearance, object)
{
    edit_ = 0;
    RecordBefore(object);
}

void CVX_UndoActionItem_Vorn_EditObject::WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer,
                                                    UndoFormat& format) const
{
    writer.AppendRaw(">\n");
    format.WriteObjectElement(object, writer);
}

bool CVX_UndoActionItem_Vorn_EditObject::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    ObjectStateItem::Read(element, format);
    const CVX_XmlElement object = wanted_ ? CVX_XmlNodeList(wanted_).Item(0) : CVX_XmlElement();
    state_ = object ? format.ReadNewObject(object) : nullptr;
    return !object || state_;
}

void CVX_UndoActionItem_Vorn_EditObject::ApplyState(CVX_VornObject& target, UndoFormat&)
{
    if (state_)
        CopyAppearance(*state_, target);
    target.RefreshGeometry(0);
    target.RebuildEffects();
}

// One property

CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple::CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple(
    CVX_VornObject& object, Property property)
    : ObjectStateItem(UndoItemType::EditObjectAppearanceSimple, object)
{
    edit_ = static_cast<int32_t>(property);
    RecordBefore(object);
}

void CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple::WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer,
                                                                    UndoFormat& format) const
{
    format.WriteObjectAttributes(object, writer);
    writer.AppendRaw(" >\n");
    if (!object.IsContainer()) {
        format.WritePatternFill(object, writer);
        format.WriteGradientFill(object, writer);
    }
    format.WriteMaterialPreset(object, writer);
}

void CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple::ApplyState(CVX_VornObject& target, UndoFormat& format)
{
    CVX_VornObject state;
    if (target.GetType() == CVX_VornObjectType::Glyph)
        state.SetFillRule(FillRule::Winding); // elements only name what is unusual for their kind
    format.ReadObject(state, wanted_);

    const auto property = static_cast<Property>(edit_.value_or(0));
    if (!target.IsContainer()) {
        CopyLook(state, target,
                 FlagIf(property == Property::Fill, CopyFill) | FlagIf(property == Property::Stroke, CopyStroke) |
                     FlagIf(property == Property::MaterialPreset, CopyCutPreset));
    } else if (property == Property::MaterialPreset) { // all else it only reports of its children
        SetOwnPreset(target, state.PeekCutMaterialPreset());
    }
}

// Layer attributes

CVX_UndoActionItem_Vorn_EditObjectLayerAttributes::CVX_UndoActionItem_Vorn_EditObjectLayerAttributes(
    CVX_VornObject& object, LayerAttributes attributes)
    : ObjectStateItem(UndoItemType::EditObjectLayerAttributes, object)
{
    edit_ = static_cast<int32_t>(attributes);
    RecordBefore(object);
}

// What differs from its parent would be lost when the parent's attributes are set, from the top down.
static void WriteExceptions(const CVX_VornObject& parent, CVX_XmlWriter& writer, UndoFormat& format)
{
    for (const ObjectPtr& child : parent.Children()) {
        if (child->IsVisible() != parent.IsVisible() || child->IsLocked() != parent.IsLocked() ||
            !child->GetLayerColor().Equals(parent.GetLayerColor())) {
            writer.AppendRaw("<member");
            WriteAttribute(writer, "id", child->GetId());
            format.WriteObjectLabels(*child, writer);
            writer.AppendRaw(" />\n");
        }
        WriteExceptions(*child, writer, format);
    }
}

void CVX_UndoActionItem_Vorn_EditObjectLayerAttributes::WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer,
                                                                   UndoFormat& format) const
{
    format.WriteObjectLabels(object, writer);
    writer.AppendRaw(" >\n");
    WriteExceptions(object, writer, format);
}

namespace {

// The attributes that reach what lies below an object, as one side of an item has them
class Labels {
public:
    Labels(int32_t id, const CVX_XmlElement& element, UndoFormat& format)
    {
        format.ReadObjectLabels(states_[id], element);
        for (const CVX_XmlElement& member : CVX_XmlNodeList(element))
            format.ReadObjectLabels(states_[ReadId(member, "id")], member);
    }

    const CVX_VornObject& Of(const CVX_VornObject& object) const // the item's, or one below it
    {
        const auto found = states_.find(object.GetId());
        return found != states_.end() ? found->second : Of(*object.GetParent());
    }

private:
    std::unordered_map<int32_t, CVX_VornObject> states_;
};

// Each is set from the top down, and only when the edit changed it anywhere.
void RestoreLabels(CVX_VornObject& target, const Labels& wanted, const Labels& other)
{
    ObjectLinks objects = {&target};
    for (size_t i = 0; i < objects.size(); ++i) {
        for (const ObjectPtr& child : objects[i]->Children())
            objects.push_back(child.get());
    }
    const auto restore = [&](auto get, auto set, auto equal) {
        const auto is_kept = [&](const CVX_VornObject* object) {
            return std::invoke(equal, (wanted.Of(*object).*get)(), (other.Of(*object).*get)());
        };
        if (std::ranges::all_of(objects, is_kept))
            return;
        for (CVX_VornObject* object : objects)
            (object->*set)((wanted.Of(*object).*get)());
    };
    restore(&CVX_VornObject::IsVisible, &CVX_VornObject::SetVisible, std::equal_to());
    restore(&CVX_VornObject::IsLocked, &CVX_VornObject::SetLocked, std::equal_to());
    restore(&CVX_VornObject::GetLayerColor, &CVX_VornObject::SetLayerColor,
            [](const CVX_VornColor& a, const CVX_VornColor& b) { return a.Equals(b); });
}

} // namespace

// Only what the edit changed is restored.
void CVX_UndoActionItem_Vorn_EditObjectLayerAttributes::ApplyState(CVX_VornObject& target, UndoFormat& format)
{
    if (!other_)
        return;
    const Labels wanted(object_id_, wanted_, format), other(object_id_, other_, format);
    if (edit_ != static_cast<int32_t>(LayerAttributes::AllButName)) {
        const CVX_VornObject &own = wanted.Of(target), &left = other.Of(target);
        if (!(own.name == left.name))
            target.name = own.name;
        if (!(own.GetLibrary() == left.GetLibrary()))
            target.SetLibrary(own.GetLibrary().GetText());
    }
    RestoreLabels(target, wanted, other);
    target.MarkModified();
}
