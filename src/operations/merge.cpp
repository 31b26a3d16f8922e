#include "operations/merge.h"

#include "document/effects/offset.h"
#include "geometry/units.h"
#include "operations/boolean.h"
#include "operations/results.h"
#include "operations/seen_paths.h"

#include <algorithm>

ObjectPtr CVX_VornObjectUtilsMerge::BuildMergedShape()
{
    if (Sources().empty()) {
        Status = Refusal::NothingToDo;
        return nullptr;
    }
    auto shape = std::make_unique<CVX_VornObjectShape>();
    std::vector<ObjectPtr> clipped;
    for (const CVX_VornObject* object : GetSeenPaths(Sources(), clipped, false))
        AppendShownContours(*object, shape->Path());
    if (!HasContours(*shape))
        return nullptr;
    const ObjectLinks outlined = GetReplaceable(Sources());
    PassOnProperties(outlined.empty() ? *Sources().front() : *outlined.front(), *shape, CopyLook);
    shape->name = L"<Merge>";
    return shape;
}

CVX_VornObject* CVX_VornObjectUtilsMerge::MergeInPlace()
{
    ObjectPtr shape = BuildMergedShape();
    CVX_VornObject* placed = shape.get();
    return ReplaceSources(std::move(shape)) ? placed : nullptr;
}

namespace {

constexpr int32_t InFrontOfAll = 9'999'999, BehindAll = -999;

ShapePtr MakeOffset(CVX_VornObject& object, double distance, int32_t order)
{
    CVX_OffsetRequest request;
    request.Distance = distance * InternalUnitsFactor;
    request.MiterLimit = 8;
    CVX_VornObjectUtilsOffset offset;
    std::vector<ObjectPtr> clipped;
    offset.AddObjects(GetSeenPaths(object, clipped));
    ShapePtr outline = offset.CreateOffset(request);
    if (!outline) // cancelled: nobody will see what comes of it
        outline = std::make_unique<CVX_VornObjectShape>();
    outline->order = order;
    return outline;
}

ObjectPtr Combine(CVX_VornObject& a, CVX_VornObject& b, ObjectPtr (CVX_VornObjectUtilsBoolOp::*combine)(BoolOpFlags))
{
    CVX_VornObjectUtilsBoolOp operation;
    operation.AddObjects({&a, &b});
    return (operation.*combine)(RefitCurves | PiecesInGroup);
}

// What of the front object lies over the others
ObjectPtr MakeFrontPart(CVX_VornObject& front, const ObjectLinks& backs, double gap)
{
    CVX_VornObjectUtilsBoolOp all_backs;
    all_backs.AddObjects(backs);
    const ObjectPtr united = all_backs.Union(RefitCurves | WithPictures);
    if (united)
        united->order = BehindAll;
    ObjectPtr part = Combine(front, united ? *united : *backs.front(), &CVX_VornObjectUtilsBoolOp::Intersect);
    if (!part || gap >= 0)
        return part;
    return Combine(*MakeOffset(front, gap, BehindAll), *part, &CVX_VornObjectUtilsBoolOp::Intersect);
}

} // namespace

ObjectPtr CVX_VornObjectUtilsKnockout::MakeKnockout(double gap)
{
    if (Sources().size() < 2)
        return nullptr;
    ObjectLinks backs = Sources();
    std::ranges::stable_sort(backs, {}, &CVX_VornObject::order);
    CVX_VornObject& front = *backs.back();
    backs.pop_back();

    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<Knockout>";
    const ShapePtr grown = gap > 0 ? MakeOffset(front, gap, InFrontOfAll) : nullptr;
    for (CVX_VornObject* back : backs) {
        if (ObjectPtr part = Combine(grown ? *grown : front, *back, &CVX_VornObjectUtilsBoolOp::SubtractFront)) {
            part->name = L"Back";
            folder->AddChild(std::move(part));
        }
    }
    if (ObjectPtr part = MakeFrontPart(front, backs, gap)) {
        for (const ObjectPtr& piece : part->Children()) {
            piece->SetPatternFill(nullptr);
            PassOnProperties(front, *piece, CopyLook);
        }
        part->name = L"Front";
        folder->AddChild(std::move(part));
    }
    return folder;
}
