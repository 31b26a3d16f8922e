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

static ShapePtr MakeOffset(CVX_VornObject& object, double distance)
{
    CVX_OffsetRequest request;
    request.Distance = distance * InternalUnitsFactor;
    request.MiterLimit = 8;
    CVX_VornObjectUtilsOffset offset;
    std::vector<ObjectPtr> clipped;
    offset.AddObjects(GetSeenPaths(object, clipped));
    ShapePtr outline = offset.CreateOffset(request);
    return outline ? std::move(outline) : std::make_unique<CVX_VornObjectShape>(); // cancelled: nobody will see it
}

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
    constexpr BoolOpFlags flags = RefitCurves | PiecesInGroup | FilledAreAreas;
    const ShapePtr offset = gap != 0 ? MakeOffset(front, gap) : nullptr;
    CVX_VornObject& cutter = gap > 0 ? *offset : front;
    for (CVX_VornObject* back : backs)
        folder->AddChild(CutIntoPieces({&cutter}, *back, ClipOperation::SecondMinusFirst, L"Back", flags));
    const ObjectPtr inset =
        gap < 0 ? CutIntoPieces({offset.get()}, front, ClipOperation::Intersection, L"", flags) : nullptr;
    folder->AddChild(CutIntoPieces(backs, inset ? *inset : front, ClipOperation::Intersection, L"Front", flags));
    return folder;
}
