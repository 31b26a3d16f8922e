/*
 * Reads version 1 in two ways. A whole document is read as rows, which are converted onto one new
 * page and scaled there together. Single shapes and letters fill an object that exists already:
 * first the outline, then size and position, which depend on it. Neither way expects offsets in
 * the coordinates.
 */
#include "formats/legacy/v1/vtel_v1.h"

#include "document/project/project.h"
#include "formats/legacy/dialects.h"
#include "formats/legacy/outlines.h"
#include "formats/legacy/v1/rows.h"
#include "formats/native/elements.h"

// A little more than 96 / 56; designs have had this size ever since.
static constexpr double ModelToInternalUnits = 1.71526586620926;

CVX_VornVtelV1::CVX_VornVtelV1() : CVX_VornVtelOlder(Version1) {}

// The size of the mat in the file isn't the project's.
bool CVX_VornVtelV1::ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element)
{
    if (!context.load_flags.Has(ReadInserts))
        project.ResetToNew();
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    project.SetCurrentPage(&page);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        // Each element gets a fresh row. One without members adds nothing to the page.
        if (CVX_CricutObjectGroup row; child.IsNamed("group_data") && row.ReadXml(child))
            row.ConvertToDocument(page.Root());
    }
    // Once for the whole page, after the last row: an inch of 56 units becomes about 96.05.
    page.Root().Scale(ModelToInternalUnits, ModelToInternalUnits, StoreMatrix);
    return true;
}

void CVX_VornVtelV1::ReadOutlineAndWeld(CVX_VornObject& object, const CVX_XmlElement& element)
{
    if (const auto weld = ReadFlag(element, "weld"))
        object.SetWeld(*weld);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("outlines"))
            ReadPathList(object, child);
    }
    // The callers set a width and a height next, in whatever proportion the file has.
    object.SetKeepAspectRatio(false);
}

bool CVX_VornVtelV1::ReadShape(CVX_VornObject& shape, const CVX_XmlElement& element)
{
    const Placement place = ReadPlacement(element);
    ReadOutlineAndWeld(shape, element);
    shape.SetSize(place.w, place.h);
    shape.SetPosition(place.x, place.y);
    return true;
}

// The advance spans the width, the em the height.
bool CVX_VornVtelV1::ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element)
{
    const Placement place = ReadPlacement(element);
    ReadOutlineAndWeld(glyph, element);
    const Bounds box = glyph.GetBounds();
    // With an advance of 512 and a place 1 wide, the scale is 1 / 512: a box that is 256 wide and
    // starts at 128 becomes 0.5 wide and moves 0.25 to the right of the place.
    const double scale_x = place.w / ReadEmLength(element, "advance_width"), scale_y = place.h / EmSize;
    glyph.SetSize(box.Width() * scale_x, box.Height() * scale_y);
    glyph.SetPosition(place.x + box.left * scale_x, place.y + box.top * scale_y);
    return true;
}

CVX_VornSubpath* CVX_VornVtelV1::ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element, uint32_t)
{
    return ReadOutlinePath(object.Path(), element, 0);
}
