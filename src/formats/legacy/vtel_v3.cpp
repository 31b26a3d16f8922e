#include "formats/legacy/vtel_v3.h"

#include "formats/legacy/dialects.h"

CVX_VornVtelV3::CVX_VornVtelV3(Generation generation) : CVX_VornVtelLayered(Version3)
{
    SetGeneration(generation);
}

void CVX_VornVtelV3::SetGeneration(Generation generation)
{
    dialect_ = generation == Generation::First ? Version3FirstGeneration : Version3;
    if (generation == Generation::First)
        context.load_flags |= ReadKeepsEmptyTexts;
}

bool CVX_VornVtelV3::Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options)
{
    SetGeneration(Generation::Second);
    return CVX_VornVtelLayered::Save(path, project, options);
}

bool CVX_VornVtelV3::IsDataElement(const CVX_XmlElement& element) const
{
    return element.IsNamed(Version3.settings_element) || element.IsNamed(Version3FirstGeneration.settings_element);
}

bool CVX_VornVtelV3::ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element)
{
    SetGeneration(element.IsNamed(Version3.settings_element) ? Generation::Second : Generation::First);
    return ReadSettings(project, element);
}

// The layers of a folder go into what its objects name: a group, or the group of a text and its path.
void CVX_VornVtelV3::ReadLayerFolder(CVX_VornObject& parent, const CVX_XmlElement& element)
{
    ObjectPtr container;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("objects") && !container)
            container = ReadFolderObjects(child);
        else if (child.IsNamed("layers") && container)
            ReadLayers(*container, child);
    }
    if (!container)
        return;
    const LayerRecord record = ReadLayerRecord(element);
    ApplyLayerRecord(record, *container);
    container->expanded = record.expanded;
    parent.AddChild(std::move(container));
}

ObjectPtr CVX_VornVtelV3::ReadFolderObjects(const CVX_XmlElement& element)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("group") || child.IsNamed("group_path"))
            return ReadMemberGroupElement(child);
    }
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->SetId(NoId);
    return folder;
}
