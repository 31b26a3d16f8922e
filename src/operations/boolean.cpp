#include "operations/boolean.h"

#include "document/objects/object_tree.h"
#include "document/objects/undo_recorder.h"
#include "document/project/page.h"
#include "operations/results.h"
#include "operations/seen_paths.h"
#include "platform/system/long_work.h"

#include <span>

namespace {

CVX_ClipParams ParamsFor(BoolOpFlags flags)
{
    return {.FitCurves = flags.Has(RefitCurves), .CloseFilled = flags.Has(FilledAreAreas)};
}

// One outline for objects that may consist of many, or have none
class Cutter {
public:
    explicit Cutter(const ObjectLinks& objects, bool with_pictures = true)
        : members_(GetSeenPaths(objects, clipped_, with_pictures))
    {
        if (members_.size() != 1)
            made_ = members_.empty() ? std::make_unique<CVX_VornObjectShape>()
                                     : UnionObjectList(members_, ParamsFor(FilledAreAreas));
        if (made_)
            made_->SetFillType(FillType::None); // lines among them stay lines
        outline_ = made_ ? made_.get() : members_.front();
    }

    // A piece of each target; none where nothing is left.
    std::vector<ShapePtr> Cut(const ObjectLinks& targets, ClipOperation operation, BoolOpFlags flags,
                              CopyFlags properties) const
    {
        std::vector<ShapePtr> pieces = ClipEach(*outline_, targets, operation, ParamsFor(flags));
        for (size_t i = 0; i < pieces.size(); ++i) {
            const ShapePtr clipped = std::move(pieces[i]);
            if (!clipped || !HasContours(*clipped))
                continue;
            pieces[i] = std::make_unique<CVX_VornObjectShape>(); // with nothing of the cutter's look
            AppendShownContours(*clipped, pieces[i]->Path());
            PassOnProperties(*targets[i], *pieces[i], properties);
        }
        return pieces;
    }

    CVX_VornObject& GetOutline() const { return *outline_; }
    const ObjectLinks& GetMembers() const { return members_; }

private:
    std::vector<ObjectPtr> clipped_;
    const ObjectLinks members_;
    ShapePtr made_;
    CVX_VornObject* outline_;
};

ClipOperation SubtractionFor(BoolOpFlags flags)
{
    return flags & CutAsOpenLines ? ClipOperation::SecondOutlineMinusFirst : ClipOperation::SecondMinusFirst;
}

ObjectPtr Gather(std::span<ShapePtr> pieces, const CVX_WideBuffer& name, bool in_group)
{
    ObjectPtr container = std::make_unique<CVX_VornObjectGroupFolder>();
    if (in_group)
        container = std::make_unique<CVX_VornObjectGroup>();
    container->name = name;
    for (ShapePtr& piece : pieces) {
        if (piece && container->Children().empty())
            container->SetLayerColor(piece->GetLayerColor());
        container->AddChild(std::move(piece));
    }
    return container;
}

// Without a result the target just goes.
void ReplaceTarget(CVX_VornObject& target, ObjectPtr result, CVX_UndoRecorder* undo)
{
    CVX_VornObject& parent = *target.GetParent();
    CVX_VornObject* added = result.get();
    target.CommitTopLevel(0);
    parent.InsertChild(std::move(result), parent.IndexOfChild(&target));
    if (undo && added)
        undo->ObjectAdded(*added);
    if (CVX_VornPage* page = target.GetPage())
        page->DeleteObject(&target, nullptr, undo);
    else
        parent.RemoveChild(&target);
}

} // namespace

ObjectPtr CutIntoPieces(const ObjectLinks& cutters, CVX_VornObject& target, ClipOperation operation,
                        const wchar_t* name, BoolOpFlags flags)
{
    std::vector<ObjectPtr> clipped;
    const ObjectLinks targets = GetSeenPaths(target, clipped, false);
    if (targets.empty())
        return nullptr;
    std::vector<ShapePtr> pieces = Cutter(cutters).Cut(targets, operation, flags, CopyLook);
    return Gather(pieces, name, flags.Has(PiecesInGroup));
}

ObjectPtr CVX_VornObjectUtilsBoolOp::Union(BoolOpFlags flags)
{
    std::vector<ObjectPtr> clipped;
    const ObjectLinks objects = GetSeenPaths(Sources(), clipped, false);
    if (objects.empty()) {
        Status = Refusal::NothingToDo;
        return nullptr;
    }
    KeyObject = Sources().front();
    const bool is_clipped = objects.size() == 1 && Sources().size() == 1 && GetClip(*KeyObject);
    ShapePtr shape = is_clipped ? MakePlainShape(*objects.front()) : UnionObjectList(objects, ParamsFor(flags));
    if (!shape)
        return nullptr;
    shape->SetPatternFill(nullptr); // of the first object
    PassOnProperties(**std::ranges::min_element(objects, {}, &CVX_VornObject::order), *shape, CopyLook);
    ObjectPtr result = flags & KeepFirstName ? std::move(shape) : SplitOffLines(std::move(shape), objects);
    result->name = flags & KeepFirstName ? KeyObject->name : CVX_WideBuffer(L"<Union>");
    return result;
}

bool CVX_VornObjectUtilsBoolOp::FindPair(CVX_VornObject*& front, CVX_VornObject*& back)
{
    if (Leaves().size() != 2) {
        Status = Refusal::WrongNumber;
        return false;
    }
    front = Leaves()[0];
    back = Leaves()[1];
    if (back->order > front->order)
        std::swap(front, back);
    return true;
}

ObjectPtr CVX_VornObjectUtilsBoolOp::Intersect(BoolOpFlags flags)
{
    CVX_VornObject* front = nullptr;
    if (!FindPair(front, KeyObject))
        return nullptr;
    return CutIntoPieces({front}, *KeyObject, ClipOperation::Intersection, L"<Intersection>", flags);
}

ObjectPtr CVX_VornObjectUtilsBoolOp::Exclude(BoolOpFlags flags)
{
    CVX_VornObject* back = nullptr;
    if (!FindPair(KeyObject, back))
        return nullptr;
    const Cutter front({KeyObject}, false), behind({back}, false); // letters of a text may overlap
    ShapePtr shape =
        ClipObjectPair(front.GetOutline(), behind.GetOutline(), ClipOperation::Exclusion, ParamsFor(flags));
    if (!shape)
        return nullptr;
    PassOnProperties(*KeyObject, *shape, CopyLook);
    ObjectLinks members = front.GetMembers();
    members.insert(members.end(), behind.GetMembers().begin(), behind.GetMembers().end());
    ObjectPtr result = SplitOffLines(std::move(shape), members);
    result->name = L"<Exclude>";
    return result;
}

ObjectPtr CVX_VornObjectUtilsBoolOp::SubtractBack(BoolOpFlags flags)
{
    CVX_VornObject* back = nullptr;
    if (!FindPair(KeyObject, back))
        return nullptr;
    return CutIntoPieces({back}, *KeyObject, ClipOperation::SecondMinusFirst, L"<F-B>",
                         flags & (RefitCurves | FilledAreAreas));
}

ObjectPtr CVX_VornObjectUtilsBoolOp::SubtractFront(BoolOpFlags flags)
{
    CVX_VornObject* front = nullptr;
    if (!FindPair(front, KeyObject))
        return nullptr;
    return CutIntoPieces({front}, *KeyObject, SubtractionFor(flags), L"<B-F>", flags);
}

CVX_VornObject* CVX_VornObjectUtilsBoolOp::PutInPlace(ObjectPtr result)
{
    CVX_VornObject* placed = result.get();
    return ReplaceSources(std::move(result)) ? placed : nullptr;
}

int CVX_VornObjectUtilsBoolOp::SubtractFromOthers(BoolOpFlags flags, CVX_UndoRecorder* undo)
{
    if (Leaves().size() < 2) {
        Status = Refusal::WrongNumber;
        return 0;
    }
    ObjectLinks targets, members;
    std::vector<size_t> ends; // of each target's members
    for (CVX_VornObject* target : std::span(Leaves()).subspan(1)) {
        const ObjectLinks own = target->GetParent() ? CollectPathBearingObjects(*target) : ObjectLinks();
        if (own.empty())
            continue;
        targets.push_back(target);
        members.insert(members.end(), own.begin(), own.end());
        ends.push_back(members.size());
    }
    std::vector<ShapePtr> pieces;
    const auto cut = [&] {
        pieces = Cutter({Leaves().front()}).Cut(members, SubtractionFor(flags), flags, CopyLookAndName);
    };
    if (!DoLongWork(cut))
        return 0;
    for (size_t i = 0; i < targets.size(); ++i) {
        const std::span own(pieces.begin() + (i ? ends[i - 1] : 0), pieces.begin() + ends[i]);
        ObjectPtr result;
        if (own.size() == 1)
            result = std::move(own.front());
        else if (std::ranges::any_of(own, [](const ShapePtr& piece) { return piece != nullptr; }))
            result = Gather(own, targets[i]->name, false);
        ReplaceTarget(*targets[i], std::move(result), undo && !undo->SavesWholePage() ? undo : nullptr);
    }
    Reset();
    return static_cast<int>(targets.size());
}

int EraseFromObjects(CVX_VornObject& outline, const ObjectLinks& objects, bool keep_closed, CVX_UndoRecorder* undo)
{
    CVX_VornObjectUtilsBoolOp operation;
    operation.AddObject(&outline);
    operation.AddObjects(objects);
    return operation.SubtractFromOthers(RefitCurves | (keep_closed ? FilledAreAreas : CutAsOpenLines), undo);
}

bool UniteWithStroke(CVX_VornObject& object, ObjectPtr&& outline)
{
    CVX_VornObjectUtilsBoolOp operation;
    operation.AddObjects({&object, outline.get()});
    ObjectPtr united;
    if (!DoLongWork([&] { united = operation.Union(RefitCurves | KeepFirstName); }) || !united ||
        !PutInPlaceOf(object, std::move(united)))
        return false;
    outline.reset();
    return true;
}
