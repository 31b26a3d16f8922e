/*
 * Writes outlines with one element for each point, and reads single contours back into a path.
 * Stored coordinates are shifted by an offset that depends on the keys of the list and the contour
 * and on the indices; the reader works out the same offset and subtracts it. So the keys and
 * indices that the writer used have to be in the file, as "emx", "s" and "i".
 */
#include "formats/legacy/outlines.h"

#include "document/objects/object.h"
#include "formats/native/elements.h"

namespace {

constexpr const wchar_t* NodeModeLetters[] = {L"p", L"c", L"s", L"y"};

// The index wraps at 16 bits: point 65537 takes the offset of point 1. Writing and reading both
// come through here, so they agree.
Point OffsetOf(const PointKeys& keys, uint32_t index)
{
    return GetPointOffset(keys, static_cast<uint16_t>(index));
}

void WriteOutlinePoint(const CVX_VornPathPoint& point, uint32_t index, Point stored, CVX_XmlWriter& writer)
{
    std::string coordinates = " x=\"";
    AppendCoordinate(coordinates, stored.x);
    coordinates += "\" y=\"";
    AppendCoordinate(coordinates, stored.y);

    writer.AppendRaw("<pt");
    WriteUnsigned(writer, "i", index);
    writer.AppendRaw(coordinates).AppendRaw("\"");
    WriteAttribute(writer, "t", point.kind, PointKindLetters);
    WriteAttribute(writer, "a", point.nodeMode, NodeModeLetters);
    writer.AppendRaw(" />\n");
}

CVX_VornPathPoint ReadOutlinePoint(const CVX_XmlElement& element, const PointKeys& keys)
{
    const Point stored = {ReadDouble(element, "x").value_or(0), ReadDouble(element, "y").value_or(0)};
    // A line and a curve both make a node here. Which of them it is follows in ReadOutlinePath
    // from the control points between two nodes.
    const bool is_control = ReadWord<int>(element, "t", PointKindLetters) == static_cast<int>(PointKind::Control);
    NodeMode mode = NodeMode::Cusp;
    ReadAttribute(element, "a", mode, NodeModeLetters);
    return CVX_VornPathPoint(stored - OffsetOf(keys, ReadUnsigned(element, "i")),
                             is_control ? PointKind::Control : PointKind::Node, mode);
}

} // namespace

void WriteOutlines(const CVX_VornObject& owner, std::span<const CVX_VornSubpath* const> contours, PositionOf position,
                   CVX_XmlWriter& writer)
{
    PointKeys keys{.list = NewPointKey(ListKeys), .older = true};
    writer.AppendRaw("<outlines");
    WriteAttribute(writer, "emw", owner.em_width);
    WriteAttribute(writer, "emh", owner.em_height);
    WriteUnsigned(writer, "emx", keys.list);
    writer.AppendRaw(" >\n");
    for (const CVX_VornSubpath* contour : contours) {
        keys.contour = NewPointKey(ContourKeys);
        writer.AppendRaw("<path");
        WriteUnsigned(writer, "i", ++keys.index);
        WriteAttribute(writer, "t", contour->nestingRole, RoleLetters);
        WriteUnsigned(writer, "s", keys.contour);
        writer.AppendRaw(" >\n");
        // Points count from 1, in the attribute as in the offset.
        uint32_t index = 0;
        for (const CVX_VornPathPoint* point : contour->Points()) {
            ++index;
            WriteOutlinePoint(*point, index, (point->*position)() + OffsetOf(keys, index), writer);
        }
        writer.AppendRaw("</path>\n");
    }
    writer.AppendRaw("</outlines>\n");
}

CVX_VornSubpath* ReadOutlinePath(CVX_VornPathList& path, const CVX_XmlElement& element, uint32_t list_key)
{
    const PointKeys keys{
        .list = list_key, .contour = ReadUnsigned(element, "s"), .index = ReadUnsigned(element, "i"), .older = true};
    CVX_VornSubpath* contour = nullptr;
    std::vector<CVX_VornPathPoint> controls;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("pt"))
            continue;
        CVX_VornPathPoint point = ReadOutlinePoint(child, keys);
        if (!contour) {
            // A contour can't start with a control point, so the first point is a node whatever
            // its letter says.
            point.kind = PointKind::Node;
            contour = &path.MoveToPoint(point, Ending::DetectClosed);
        } else if (point.IsControl()) {
            controls.push_back(point);
        } else {
            if (controls.size() == 2) {
                // The first handle belongs to the node before, the second to the node that comes;
                // at a corner the handle is hidden. The last point has to be asked before anything
                // is appended.
                controls[0].handleVisible = contour->LastPoint()->nodeMode != NodeMode::Corner;
                controls[1].handleVisible = point.nodeMode != NodeMode::Corner;
                contour->AppendPoint(controls[0]);
                contour->AppendPoint(controls[1]);
            }
            if (controls.empty() || controls.size() == 2) // else it is neither a line nor a curve
                contour->AppendPoint(point);
            // Emptied even if they weren't used, or they would count for the next segment. With
            // nodes A, B and C and a single control point between A and B, B is left out and a
            // line leads from A to C. Control points after the last node are dropped.
            controls.clear();
        }
    }
    if (!contour)
        return nullptr;
    contour->RecomputeBounds();
    // Ending the contour can return null, so the pointer is taken anew and checked before the role
    // is set.
    contour = path.EndSubpath(Ending::DetectClosed);
    if (contour)
        ReadAttribute(element, "t", contour->nestingRole, RoleLetters);
    return contour;
}
