#include "document/effects/line_clipping.h"
#include "document/effects/polygons.h"

#include <limits>

using namespace ClipperLib;

namespace {

// A contour that became a line was cut where it starts, too. Mends that.
void JoinAtStart(const ClipperLib::Path& contour, Paths& lines)
{
    const auto leaves = std::ranges::find(lines, contour.front(), [](const auto& line) { return line.front(); });
    const auto arrives = std::ranges::find(lines, contour.front(), [](const auto& line) { return line.back(); });
    if (leaves == lines.end() || arrives == lines.end() || leaves == arrives)
        return;
    arrives->insert(arrives->end(), leaves->begin() + 1, leaves->end());
    lines.erase(leaves);
}

Paths ClipOutlines(const Polygons& polygons, const Paths& area, bool keep_inside)
{
    Paths outlines = polygons.closed;
    for (ClipperLib::Path& outline : outlines)
        outline.push_back(outline.front());
    Paths lines = outlines;
    Append(polygons.open, lines);
    lines = ClipLines(lines, area, keep_inside);
    for (const ClipperLib::Path& outline : outlines)
        JoinAtStart(outline, lines);
    return lines;
}

// What lies beyond one side of the other object makes no difference to it. A scribble of the eraser has thousands of
// corners, and meets thousands of objects.
void DropFarCorners(Paths& polygons, const Polygons& near)
{
    constexpr cInt Farthest = std::numeric_limits<cInt>::max();
    cInt left = Farthest, top = Farthest, right = -Farthest, bottom = -Farthest;
    for (const Paths* paths : {&near.closed, &near.open}) {
        for (const ClipperLib::Path& path : *paths) {
            for (const IntPoint corner : path) {
                left = std::min(left, corner.X), right = std::max(right, corner.X);
                top = std::min(top, corner.Y), bottom = std::max(bottom, corner.Y);
            }
        }
    }
    const auto drop = [&](const auto& is_beyond) {
        for (ClipperLib::Path& polygon : polygons) {
            ClipperLib::Path kept;
            for (size_t i = 0, count = polygon.size(); i < count; ++i) {
                if (!is_beyond(polygon[i]) || !is_beyond(polygon[(i + 1) % count]) ||
                    !is_beyond(polygon[(i + count - 1) % count]))
                    kept.push_back(polygon[i]);
            }
            polygon = std::move(kept);
        }
        std::erase_if(polygons, [](const ClipperLib::Path& polygon) { return polygon.empty(); });
    };
    drop([&](IntPoint corner) { return corner.X < left; });
    drop([&](IntPoint corner) { return corner.X > right; });
    drop([&](IntPoint corner) { return corner.Y < top; });
    drop([&](IntPoint corner) { return corner.Y > bottom; });
}

} // namespace

ShapePtr ClipObjectPair(CVX_VornObject& first, CVX_VornObject& second, ClipOperation operation,
                        const CVX_ClipParams& params)
{
    Polygons a = ObjectToPolygons(first, params);
    Polygons b = ObjectToPolygons(second, params);
    if (a.IsEmpty() && b.IsEmpty())
        return nullptr;
    if (params.CloseFilled && second.HasFill())
        Append(std::exchange(b.open, {}), b.closed);
    const bool keeps_outline =
        operation == ClipOperation::SecondOutlineMinusFirst || operation == ClipOperation::SecondOutlineInFirst;
    if (keeps_outline || operation == ClipOperation::SecondMinusFirst)
        DropFarCorners(a.closed, b);
    a.closed = Simplify(a.closed);
    if (!keeps_outline)
        b.closed = Simplify(b.closed);

    Paths lines = a.open;
    Append(b.open, lines);
    const auto combine = [&](ClipType type) { // the order makes no difference, unless the first has no area
        return a.closed.empty() ? ClipPolygons(type, {{}, lines}, b.closed)
                                : ClipPolygons(type, {b.closed, lines}, a.closed);
    };
    Polygons result;
    switch (operation) {
    case ClipOperation::Union:
        result.closed = ClipPolygons(ctUnion, {a.closed, {}}, b.closed).closed;
        result.open = ClipLines(lines, result.closed, false);
        break;
    case ClipOperation::Intersection: result = combine(ctIntersection); break;
    case ClipOperation::Exclusion: result = combine(ctXor); break;
    case ClipOperation::SecondMinusFirst: result = ClipPolygons(ctDifference, b, a.closed); break;
    case ClipOperation::FirstMinusSecond: result = ClipPolygons(ctDifference, a, b.closed); break;
    case ClipOperation::SecondOutlineMinusFirst: result.open = ClipOutlines(b, a.closed, false); break;
    case ClipOperation::SecondOutlineInFirst: result.open = ClipOutlines(b, a.closed, true); break;
    }
    ShapePtr shape = BuildShapeFromPolygons(result, params.FitCurves);
    first.CopyProperties(*shape, CopyFill | CopyStroke);
    return shape;
}

ShapePtr UnionObjectList(const ObjectLinks& objects, const CVX_ClipParams& params)
{
    if (objects.size() < 2)
        return nullptr;
    ShapePtr shape = BuildShapeFromPolygons(UnionObjectsToPolygons(objects, params, true), params.FitCurves);
    objects.front()->CopyProperties(*shape, CopyFill | CopyStroke);
    return shape;
}

void UnionObjectInPlace(CVX_VornObject& shape, const CVX_ClipParams& params)
{
    Polygons polygons = ObjectToPolygons(shape, params);
    polygons.closed = Simplify(polygons.closed);
    const ShapePtr united = BuildShapeFromPolygons(polygons, params.FitCurves);
    shape.Path().Clear();
    shape.Path().AppendCopy(&united->Path());
}

ShapePtr OffsetObjectToShape(CVX_VornObject& object, const CVX_OffsetRequest& request)
{
    Polygons polygons = ObjectToPolygons(object, request);
    polygons.closed = Simplify(polygons.closed);
    return OffsetPolygonsToShape(polygons, request);
}
