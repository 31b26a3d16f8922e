#include "formats/legacy/layered_vtel.h"

#include "document/effects/rhinestone.h"
#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "formats/legacy/outlines.h"
#include "formats/native/elements.h"

namespace {

template<class Object>
ObjectPtr New()
{
    return std::make_unique<Object>();
}

constexpr struct {
    const char* element;
    ObjectPtr (*create)();
} Kinds[] = {
    {"shape", New<CVX_VornObjectShape>},
    {"shape_svg", New<CVX_VornObjectShape>},
    {"shape_rhinestone", New<CVX_VornObjectRhinestone>},
    {"group_text", New<CVX_VornObjectGroupText>},
    {"group_text_vert", New<CVX_VornObjectGroupTextVertical>},
    {"group_text_path", New<CVX_VornObjectGroupTextPath>},
    {"image", New<CVX_VornObjectImage>},
};

ObjectPtr NewOfKind(const CVX_XmlElement& element)
{
    const auto kind = std::ranges::find_if(Kinds, [&](const auto& each) { return element.IsNamed(each.element); });
    return kind != std::end(Kinds) ? kind->create() : nullptr;
}

// For an element within that of another object; none when it is no object.
ObjectPtr NewMember(const CVX_XmlElement& element)
{
    if (element.IsNamed("object"))
        return New<CVX_VornObjectShape>();
    if (element.IsNamed("group") || element.IsNamed("object_group"))
        return New<CVX_VornObjectGroup>();
    return NewOfKind(element);
}

// What holds other objects has to be a group: a plain object would lose them when it is saved.
ObjectPtr NewLayerObject(const CVX_XmlElement& element)
{
    if (ObjectPtr object = NewOfKind(element))
        return object;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (NewMember(child))
            return New<CVX_VornObjectGroup>();
    }
    return New<CVX_VornObject>();
}

// All members have come.
void Complete(CVX_VornObject& object, int32_t no_id)
{
    if (object.GetId() == no_id)
        object.RenewId();
    for (const ObjectPtr& child : object.Children())
        Complete(*child, no_id);
    if (auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(&object))
        group->SetStartLength(group->GetStartLength());
}

} // namespace

// Pages and layers

void CVX_VornVtelLayered::ReadPageElements(CVX_VornPage& page, const CVX_XmlElement& element)
{
    if (!IsFirstGeneration())
        return CVX_VornVtelOlder::ReadPageElements(page, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("selection"))
            ReadSelection(page, child);
        else if (child.IsNamed("layers"))
            ReadLayers(page.Root(), child);
        else if (child.IsNamed("groups"))
            ReadGroups(page, child);
        else if (child.IsNamed("tiles") && Since(3))
            ReadTiles(page, child);
    }
    context.pending_children.clear();
    emptied_folders_.clear();
    Complete(page.Root(), NoId);
}

void CVX_VornVtelLayered::ReadLayers(CVX_VornObject& parent, const CVX_XmlElement& element)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("layer"))
            ReadLayer(parent, child);
        else if (child.IsNamed("layer_folder"))
            ReadLayerFolder(parent, child);
    }
}

LayerRecord CVX_VornVtelLayered::ReadLayerRecord(const CVX_XmlElement& element) const
{
    LayerRecord record;
    record.color.mode = Since(3) ? ColorMode::Rgb : ColorMode::Cmyk;
    record.color = ReadColor(element, "color").value_or(record.color);
    ReadAttribute(element, "name", record.name);
    ReadAttribute(element, "visible", record.visible);
    ReadAttribute(element, "locked", record.locked);
    ReadAttribute(element, "expanded", record.expanded);
    return record;
}

void CVX_VornVtelLayered::ApplyLayerRecord(const LayerRecord& record, CVX_VornObject& object)
{
    object.name = record.name;
    object.SetLayerColor(record.color);
    object.SetVisible(record.visible);
    object.SetLocked(record.locked);
}

void CVX_VornVtelLayered::ReadLayer(CVX_VornObject& parent, const CVX_XmlElement& element)
{
    const LayerRecord record = ReadLayerRecord(element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("objects"))
            ReadLayerObjects(parent, child, record);
    }
}

void CVX_VornVtelLayered::ReadLayerObjects(CVX_VornObject& parent, const CVX_XmlElement& element,
                                           const LayerRecord& record)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("group_path")) // only folders have them
            continue;
        ObjectPtr object = NewLayerObject(child);
        object->SetId(NoId);
        if (!ReadObjectElement(*object, child))
            continue;
        ApplyLayerRecord(record, *object);
        PlaceObject(std::move(object), parent);
    }
}

// A folder that only carried a member to its group has done its part then.
void CVX_VornVtelLayered::PlaceObject(ObjectPtr object, CVX_VornObject& parent)
{
    const bool joined_group = context.AttachPendingChild(object);
    if (object && joined_group && object->Children().empty())
        emptied_folders_.push_back(std::move(object));
    else if (object)
        parent.AddChild(std::move(object));
}

// Objects

ObjectPtr CVX_VornVtelLayered::ReadMemberGroupElement(const CVX_XmlElement& element)
{
    ObjectPtr group = element.IsNamed("group_path") ? New<CVX_VornObjectGroupPath>() : New<CVX_VornObjectGroup>();
    group->SetId(NoId);
    ReadObjectAttributes(*group, element);
    if (auto* on_path = dynamic_cast<CVX_VornObjectGroupPath*>(group.get()))
        on_path->SetStartLength(ReadDouble(element, "start_length").value_or(0));
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("transform"))
            ReadTransform(*group, child);
    }
    return group;
}

bool CVX_VornVtelLayered::ReadGroup(CVX_VornObject& group, const CVX_XmlElement& element)
{
    if (!IsFirstGeneration())
        return CVX_VornVtelOlder::ReadGroup(group, element);
    CVX_Matrix3x3 matrix;
    ReadObjectAttributes(group, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
        else if (ObjectPtr member = NewMember(child); member && ReadObjectElement(*member, child))
            group.AddChild(std::move(member));
    }
    group.SetMatrix(matrix, StoreMatrix);
    return true;
}

CVX_VornSubpath* CVX_VornVtelLayered::ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element,
                                                      uint32_t emx)
{
    return IsFirstGeneration() ? ReadOutlinePath(object.Path(), element, emx)
                               : CVX_VornVtelOlder::ReadPathElement(object, element, emx);
}
