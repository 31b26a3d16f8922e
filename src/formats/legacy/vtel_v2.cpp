#include "formats/legacy/vtel_v2.h"

#include "document/objects/group_path.h"
#include "document/project/project.h"
#include "formats/legacy/dialects.h"
#include "formats/legacy/outlines.h"
#include "formats/native/elements.h"

#include <unordered_map>

namespace {

constexpr const wchar_t* MatSizeNames[] = {L"12x6", L"12x12", L"24x12"};
constexpr Point MatSizes[] = {{12, 6}, {12, 12}, {24, 12}};

constexpr double SmallestZoom = 0.01, LargestZoom = 100;
constexpr int DeepestFolder = 200; // members of deeper ones wouldn't join their groups again

std::vector<int32_t> ReadMemberIds(const CVX_XmlElement& group)
{
    std::vector<int32_t> ids;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(group)) {
        int32_t id = 0;
        if ((child.IsNamed("obj") || child.IsNamed("obj_group")) && ReadNumber(child, "id", id) && id >= 0)
            ids.push_back(id);
    }
    return ids;
}

void IndexById(const CVX_VornObject& container, std::unordered_map<int32_t, CVX_VornObject*>& objects)
{
    for (const ObjectPtr& child : container.Children()) {
        objects.try_emplace(child->GetId(), child.get());
        if (child->GetType() != CVX_VornObjectType::Text)
            IndexById(*child, objects);
    }
}

bool NeedsLayerFolder(const CVX_VornObject& object)
{
    return object.IsContainer() && object.GetType() != CVX_VornObjectType::Text;
}

void StartLayerElement(const char* name, const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<").AppendRaw(name);
    WriteAttribute(writer, "name", std::wstring_view(object.name));
    WriteColor(writer, "color", object.GetLayerColor());
    WriteAttribute(writer, "selected", object.IsSelected());
    WriteAttribute(writer, "visible", object.IsVisible());
    WriteAttribute(writer, "locked", object.IsLocked());
    WriteAttribute(writer, "expanded", object.expanded);
    writer.AppendRaw(" >\n");
}

} // namespace

CVX_VornVtelV2::CVX_VornVtelV2() : CVX_VornVtelLayered(Version2) {}

// Reading: the settings

bool CVX_VornVtelV2::IsDataElement(const CVX_XmlElement& element) const
{
    // What is handed to the older program has its layers packed. They aren't read, and it mustn't pass for empty.
    bool has_pages = false, is_packed = false;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        has_pages |= child.IsNamed("pages");
        is_packed |= child.IsNamed("layers_data");
    }
    return (element.IsNamed("vorn2_data") || element.IsNamed("vorn_data")) && (has_pages || !is_packed);
}

bool CVX_VornVtelV2::ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element)
{
    const bool in_thousandths = HasAttribute(element, "mat_wu") || HasAttribute(element, "mat_hu");
    return in_thousandths || element.IsNamed("vorn_data") ? ReadSettings(project, element)
                                                          : ReadVersion2Settings(project, element);
}

// The form with the mat in inches. Its pages are always added, and the last one is the current one.
bool CVX_VornVtelV2::ReadVersion2Settings(CVX_VornProject& project, const CVX_XmlElement& element)
{
    if (context.load_flags.Has(ReadInserts))
        context.load_flags |= ReadAppendsPages;
    ReadSettings(project, element);
    project.SetCurrentPage(project.Pages().back().get());
    if (!context.ReplacesProject())
        return true;

    const std::optional<int32_t> kind = ReadWord<int32_t>(element, "mat_size", MatSizeNames);
    const Point named = MatSizes[kind.value_or(0)];
    project.legacy_mat_size = kind.value_or(project.legacy_mat_size);
    if (!project.SetMatSize(ReadDouble(element, "mat_w").value_or(named.x),
                            ReadDouble(element, "mat_h").value_or(named.y)))
        project.SetMatSize(12, 12);
    if (const double zoom = ReadDouble(element, "mat_zoom").value_or(0); zoom >= SmallestZoom && zoom <= LargestZoom)
        project.mat_zoom = zoom;
    return true;
}

// Reading: folders and groups

void CVX_VornVtelV2::ReadLayerFolder(CVX_VornObject& parent, const CVX_XmlElement& element)
{
    const LayerRecord record = ReadLayerRecord(element);
    ObjectPtr folder;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("objects") && !folder) {
            folder = std::make_unique<CVX_VornObjectGroupFolder>();
            folder->SetId(NoId);
            ApplyLayerRecord(record, *folder);
            folder->expanded = record.expanded;
        }
        if (child.IsNamed("objects"))
            ReadFolderObjects(*folder, child);
        else if (child.IsNamed("layers") && folder)
            ReadLayers(*folder, child);
    }
    if (!folder)
        return;
    // What is hidden or locked by itself stays so in a folder that isn't.
    if (!record.visible)
        folder->SetVisible(false);
    if (record.locked)
        folder->SetLocked(true);
    PlaceObject(std::move(folder), parent);
}

void CVX_VornVtelV2::ReadFolderObjects(CVX_VornObject& folder, const CVX_XmlElement& element)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        ObjectPtr object;
        if (child.IsNamed("group") || child.IsNamed("group_path")) {
            object = ReadGroupElement(child);
        } else if (child.IsNamed("shape") || child.IsNamed("shape_svg")) {
            object = std::make_unique<CVX_VornObjectShape>();
            object->SetId(NoId);
            ReadObjectElement(*object, child);
        } else {
            continue;
        }
        object->SetLayerColor(folder.GetLayerColor());
        folder.AddChild(std::move(object));
    }
}

ObjectPtr CVX_VornVtelV2::ReadGroupElement(const CVX_XmlElement& element)
{
    ObjectPtr group = ReadMemberGroupElement(element);
    for (const int32_t id : ReadMemberIds(element))
        context.pending_children[id] = group.get();
    return group;
}

// Groups that stand beside the layers take their members out of them.
void CVX_VornVtelV2::ReadGroups(CVX_VornPage& page, const CVX_XmlElement& element)
{
    std::unordered_map<int32_t, CVX_VornObject*> objects;
    IndexById(page.Root(), objects);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("group"))
            continue;
        ObjectPtr group = ReadGroupElement(child);
        for (const int32_t id : ReadMemberIds(child)) {
            const auto found = objects.find(id);
            CVX_VornObject* member = found != objects.end() ? found->second : nullptr;
            if (page.Root().ContainsObjectBelow(member) && context.TakeWaitingGroup(*member))
                group->AddChild(member->DetachFromParent());
        }
        objects.try_emplace(group->GetId(), group.get());
        page.Root().AddChild(std::move(group));
    }
}

// Writing

void CVX_VornVtelV2::WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    WriteLayers(page.Root(), false, 0, writer);
}

void CVX_VornVtelV2::WriteLayers(const CVX_VornObject& container, bool is_grouped, int depth, CVX_XmlWriter& writer)
{
    if (depth >= DeepestFolder)
        return writer.Discard(); // the old file stays
    writer.AppendRaw(depth == 0 ? "<layers current=\"0\">\n" : "<layers>\n");
    for (const ObjectPtr& child : container.Children()) {
        if (NeedsLayerFolder(*child))
            WriteLayerFolder(*child, is_grouped, depth, writer);
        else
            WriteLayer(*child, writer);
    }
    writer.AppendRaw("</layers>\n");
}

void CVX_VornVtelV2::WriteLayer(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    StartLayerElement("layer", object, writer);
    writer.AppendRaw("<objects>\n");
    WriteObjectElement(object, writer);
    writer.AppendRaw("</objects>\n</layer>\n");
}

// A group comes back within a folder, so a folder that holds nothing else is written as one with it. A folder within a
// group becomes a group: only those can be listed as members.
void CVX_VornVtelV2::WriteLayerFolder(const CVX_VornObject& container, bool is_grouped, int depth,
                                      CVX_XmlWriter& writer)
{
    const auto is_folder = [](const CVX_VornObject& object) { return object.GetType() == CVX_VornObjectType::Folder; };
    const CVX_VornObject* only = container.Children().size() == 1 ? container.GetChild(0) : nullptr;
    const CVX_VornObject* group = nullptr;
    if (is_grouped || !is_folder(container))
        group = &container;
    else if (only && NeedsLayerFolder(*only) && !is_folder(*only))
        group = only;

    StartLayerElement("layer_folder", container, writer);
    writer.AppendRaw("<objects>\n");
    if (group)
        WriteGroupElement(*group, writer);
    writer.AppendRaw("</objects>\n");
    WriteLayers(group ? *group : container, group != nullptr, depth + 1, writer);
    writer.AppendRaw("</layer_folder>\n");
}

void CVX_VornVtelV2::WriteGroupElement(const CVX_VornObject& group, CVX_XmlWriter& writer)
{
    const auto* on_path = dynamic_cast<const CVX_VornObjectGroupPath*>(&group);
    const char* name = on_path ? "group_path" : "group";
    writer.AppendRaw("<").AppendRaw(name).AppendRaw(" ");
    WriteObjectAttributes(group, writer);
    if (on_path && on_path->GetSourceChild())
        WriteAttribute(writer, "start_length", on_path->GetStartLength());
    writer.AppendRaw(" >\n");
    WriteTransform(group, writer);
    for (const ObjectPtr& member : group.Children()) {
        writer.AppendRaw(member->IsGroupLike() ? "<obj_group" : "<obj");
        WriteAttribute(writer, "id", member->GetId());
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</").AppendRaw(name).AppendRaw(">\n");
}

// The points before the object's matrix, which readers apply.
void CVX_VornVtelV2::WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    std::vector<const CVX_VornSubpath*> contours;
    for (const auto& contour : object.Path().Subpaths())
        contours.push_back(contour.get());
    WriteOutlines(object, contours, &CVX_VornPathPoint::Origin, writer);
}

// Readers close contours, and drop their last nodes, by distances between the points as they are stored. So those
// mustn't be much shorter than the ones that are seen.
void CVX_VornVtelV2::WriteShape(const CVX_VornObject& shape, CVX_XmlWriter& writer)
{
    if (GetLargestScale(shape.GetMatrix()) <= 2)
        return CVX_VornVtelLayered::WriteShape(shape, writer);
    const ObjectPtr baked = shape.Clone(CloneGeometry | CloneId);
    baked->RefreshGeometry(0); // without what the shape lies in
    baked->ApplyIdentity(BakePoints);
    CVX_VornVtelLayered::WriteShape(*baked, writer);
}

// A letter on a path is placed by its outline matrix alone, so its points go back into the units of the font.
void CVX_VornVtelV2::WriteGlyph(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer)
{
    if (glyph.layout_kind != TextLayout::OnPath)
        return CVX_VornVtelLayered::WriteGlyph(glyph, writer);
    const ObjectPtr copy = glyph.Clone(CloneGeometry | CloneId);
    auto& letter = dynamic_cast<CVX_VornObjectGlyph&>(*copy);
    const std::optional<CVX_Matrix3x3> to_font = InverseOf(glyph.outline_matrix);
    letter.Path().TransformBake(to_font.value_or(CVX_Matrix3x3()));
    letter.outline_matrix = CVX_Matrix3x3::Product(to_font ? glyph.outline_matrix : CVX_Matrix3x3(), glyph.GetMatrix());
    CVX_VornVtelLayered::WriteGlyph(letter, writer);
}
