/*
 * Finds the design within the frame of an older file, and corrects or filters what the base class
 * makes of its objects. ReadEnvelope looks for the root, and ReadRoot takes the version from it,
 * then the descriptions, then the data element, which goes to ReadDocumentData. The object methods
 * wrap those of the base: they add what it doesn't know of these versions, or keep from it what
 * they didn't have.
 */
#include "formats/legacy/older_vtel.h"

#include "document/objects/group_path.h"
#include "document/project/project.h"
#include "formats/native/elements.h"

// The frame

bool CVX_VornVtelOlder::ReadEnvelope(CVX_VornProject& project, const CVX_XmlElement& envelope)
{
    if (envelope.IsNamed("vornatel") && ReadRoot(project, envelope))
        return true;

    CVX_XmlElement undo_marker;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(envelope)) {
        if (element.IsNamed("vornatel") && ReadRoot(project, element))
            return true;
        if (element.IsNamed("vorn_undo"))
            undo_marker = element;
        // The undo files of those versions. What they hold beside the marker isn't read.
        if (element.IsNamed("vorn2_data") && context.load_flags.Has(ReadKeepsProject)) {
            // The marker counts only if it stands before this element, since the loop ends here.
            // One without a page name resets the project; with a name, the project stays.
            std::wstring page;
            int32_t page_index = 0;
            if (undo_marker && (!ReadAttribute(undo_marker, "page", page) || page.empty()))
                project.ResetForLoad();
            // Half of the range at most, so that counting on from it stays far from an overflow.
            if (undo_marker && ReadNumber(undo_marker, "page_index", page_index) && page_index > 0)
                project.page_name_number = std::min(page_index, INT32_MAX / 2);
            return true;
        }
    }
    return false;
}

bool CVX_VornVtelOlder::ReadRoot(CVX_VornProject& project, const CVX_XmlElement& root)
{
    ReadNumber(root, "version_major", context.version_major);
    ReadNumber(root, "version_minor", context.version_minor);
    // Descriptions wait here until the data element turns up, so that a root without one leaves
    // the project's info alone. What follows the data element isn't read.
    std::vector<CVX_XmlElement> before_data;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(root)) {
        if (!IsDataElement(element)) {
            before_data.push_back(element);
            continue;
        }
        if (context.ReplacesProject())
            project.info.Clear();
        for (const CVX_XmlElement& description : before_data)
            ReadDescription(project, description);
        return ReadDocumentData(project, element);
    }
    return false;
}

bool CVX_VornVtelOlder::IsDataElement(const CVX_XmlElement& element) const
{
    return element.IsNamed(dialect_.settings_element);
}

bool CVX_VornVtelOlder::ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element)
{
    return ReadSettings(project, element);
}

// Objects

bool CVX_VornVtelOlder::IsFirstGeneration() const
{
    // Compared as text, since pointers to equal literals needn't be equal.
    return std::string_view(dialect_.outline_element) == "outlines";
}

bool CVX_VornVtelOlder::ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element)
{
    auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(&object);
    if (group && !Since(4) && HasAttribute(element, "stroke_sz"))
        group->SetStartLength(ReadDouble(element, "start_length").value_or(0));
    return CVX_VornVtel::ReadObjectAttributes(object, element);
}

void CVX_VornVtelOlder::ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element)
{
    // An element that isn't listed is dropped, and so is one that the file's version didn't have
    // yet: in version 3 a "linefill" is skipped, but a "lattice" is read.
    constexpr std::pair<const char*, int> FirstVersions[] = {
        {"rhinestone", 2}, {"lattice", 2}, {"pattern_fill", 2}, {"gradient_fill", 3}, {"linefill", 4}, {"pierce", 4},
    };
    const bool is_shape =
        object.GetType() == CVX_VornObjectType::Shape || object.GetType() == CVX_VornObjectType::Glyph;
    if (is_shape && IsFirstGeneration() && element.IsNamed("gradient_fill"))
        return;
    for (const auto& [name, version] : FirstVersions) {
        if (element.IsNamed(name) && Since(version))
            CVX_VornVtel::ReadSettingsElement(object, element);
    }
}

bool CVX_VornVtelOlder::ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element)
{
    CVX_VornVtel::ReadGlyph(glyph, element);
    // Kept to tell whether the steps below change the matrix. If they don't, there is nothing to
    // rebuild or show again.
    const CVX_Matrix3x3 stored = glyph.outline_matrix;
    if (IsFirstGeneration() && glyph.layout_kind == TextLayout::OnPath) // it leads from the font to the letter's place
        glyph.SetMatrix(std::exchange(glyph.outline_matrix, {}), StoreMatrix);
    glyph.FitOutlineMatrix();
    if (glyph.outline_matrix == stored)
        return true;

    // The letter's own turn and the scale of its shadow follow from that matrix.
    if (HasShadowStyle(glyph))
        glyph.RebuildShadow();
    ShowObject(glyph);
    return true;
}
