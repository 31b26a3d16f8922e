#include "document/effects/line_clipping.h"
#include "document/effects/polygons.h"
#include "platform/system/cancel.h"

#include <functional>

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

// One of the objects that another is combined with
struct Target {
    CVX_VornObject* object;
    size_t number;
    Polygons polygons;
    Bounds box; // in polygon units
};

void DropFarCorners(Paths& polygons, const Bounds& near)
{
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
    drop([&](IntPoint corner) { return double(corner.X) < near.left; });
    drop([&](IntPoint corner) { return double(corner.X) > near.right; });
    drop([&](IntPoint corner) { return double(corner.Y) < near.top; });
    drop([&](IntPoint corner) { return double(corner.Y) > near.bottom; });
}

// Gives the work each target with what of the area is near it: what lies beyond one side makes no difference. A
// scribble of the eraser has thousands of corners, and meets thousands of objects.
void VisitTargets(Paths area, std::span<Target> targets, const std::function<void(Target&, Paths)>& work)
{
    if (targets.empty() || IsCancelled())
        return;
    Bounds box = targets.front().box;
    for (const Target& target : targets)
        box.Include(target.box);
    DropFarCorners(area, box);
    if (targets.size() == 1)
        return work(targets.front(), std::move(area));

    const auto [first, second] = SplitInHalves(targets, box);
    VisitTargets(area, first, work);
    VisitTargets(std::move(area), second, work);
}

bool KeepsOutline(ClipOperation operation)
{
    return operation == ClipOperation::SecondOutlineMinusFirst || operation == ClipOperation::SecondOutlineInFirst;
}

Polygons Combine(Polygons a, Polygons b, ClipOperation operation)
{
    a.closed = Simplify(a.closed);
    if (!KeepsOutline(operation))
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
    return result;
}

} // namespace

std::vector<ShapePtr> ClipEach(CVX_VornObject& first, const ObjectLinks& others, ClipOperation operation,
                               const CVX_ClipParams& params)
{
    std::vector<Target> targets;
    for (CVX_VornObject* other : others) {
        Polygons polygons = ObjectToPolygons(*other, params);
        Paths all = polygons.closed;
        Append(polygons.open, all);
        const Bounds box = BoxOf(all);
        targets.push_back({other, targets.size(), std::move(polygons), box});
    }
    const Polygons own = ObjectToPolygons(first, params);
    std::vector<ShapePtr> results(targets.size());
    const auto combine = [&](Target& target, Paths area) {
        if (own.IsEmpty() && target.polygons.IsEmpty())
            return;
        const Polygons result = Combine({std::move(area), own.open}, std::move(target.polygons), operation);
        ShapePtr& shape = results[target.number] = BuildShapeFromPolygons(result, params.FitCurves);
        first.CopyProperties(*shape, CopyFill | CopyStroke);
    };
    if (operation == ClipOperation::SecondMinusFirst || KeepsOutline(operation)) {
        VisitTargets(own.closed, targets, combine);
    } else {
        for (Target& target : targets)
            combine(target, own.closed);
    }
    return results;
}

std::vector<ShapePtr> IntersectWithEach(CVX_VornObject& object, const std::vector<Bounds>& rectangles)
{
    std::vector<Target> targets;
    for (const Bounds& rectangle : rectangles) {
        const IntPoint first = ToPolygonPoint({rectangle.left, rectangle.top});
        const IntPoint last = ToPolygonPoint({rectangle.right, rectangle.bottom});
        Polygons frame = {{{first, {last.X, first.Y}, last, {first.X, last.Y}}}, {}};
        const Bounds box = BoxOf(frame.closed);
        targets.push_back({nullptr, targets.size(), std::move(frame), box});
    }
    const Polygons own = ObjectToPolygons(object, {});
    std::vector<ShapePtr> results(targets.size());
    VisitTargets(Simplify(own.closed), targets, [&](Target& target, Paths area) {
        const Polygons part = ClipPolygons(ctIntersection, {std::move(area), own.open}, target.polygons.closed);
        results[target.number] = BuildShapeFromPolygons(part, true);
    });
    return results;
}

ShapePtr ClipObjectPair(CVX_VornObject& first, CVX_VornObject& second, ClipOperation operation,
                        const CVX_ClipParams& params)
{
    return std::move(ClipEach(first, {&second}, operation, params).front());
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

// A contour that runs out and back covers nothing, but its stroke does.
static void MakeLinesOfFlatContours(Polygons& polygons)
{
    std::erase_if(polygons.closed, [&](Path& contour) {
        if (contour.empty() || std::abs(ClipperLib::Area(contour)) >= 1)
            return false;
        contour.push_back(contour.front());
        polygons.open.push_back(std::move(contour));
        return true;
    });
}

ShapePtr OffsetObjectToShape(CVX_VornObject& object, const CVX_OffsetRequest& request)
{
    if (request.BothSides) {
        Polygons outlines = FlattenOutlines(object, request);
        MakeLinesOfFlatContours(outlines);
        return OffsetPolygonsToShape(outlines, request);
    }
    Polygons polygons = CloseNearlyClosed(ObjectToPolygons(object, request), object.HasFill());
    polygons.closed = Simplify(polygons.closed);
    return OffsetPolygonsToShape(polygons, request);
}
