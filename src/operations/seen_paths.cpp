#include "operations/seen_paths.h"

#include "document/effects/clipping.h"
#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "operations/results.h"
#include "operations/tracing/picture_outlines.h"

#include <ranges>

namespace {

bool IsBlack(const CVX_VornObject& object)
{
    const auto color = ValueOf(object, &CVX_VornObject::GetFillColor);
    return ValueOf(object, &CVX_VornObject::GetFillType) == FillType::Color &&
           ValueOf(object, &CVX_VornObject::GetFillOpacity) > 0.99 &&
           GetBrightness(color.red, color.green, color.blue) < 0.01;
}

// What isn't hidden wholly. None when pictures or more than hairlines have a part in it.
ShapePtr MakeMaskOutline(const ObjectLinks& members)
{
    const auto has_outline = [](const CVX_VornObject* member) {
        return member->HasFill() && (!member->HasStroke() || ValueOf(*member, &CVX_VornObject::GetStrokeWidth) <= 1);
    };
    if (members.empty() || !std::ranges::all_of(members, has_outline))
        return nullptr;
    auto area = std::make_unique<CVX_VornObjectShape>();
    for (CVX_VornObject* member : members) {
        const ClipOperation way = IsBlack(*member) ? ClipOperation::SecondMinusFirst : ClipOperation::Union;
        area = ClipObjectPair(*member, *area, way, {.FitCurves = false});
        if (!area)
            return nullptr;
        area->SetFillType(FillType::Color);
    }
    return area;
}

ObjectPtr CopyOntoPage(const CVX_VornObject& object)
{
    ObjectPtr copy = object.Clone();
    copy->TransformGeometry(object.GetAncestorMatrix(), StoreMatrix);
    copy->CommitTopLevel(0);
    return copy;
}

// What a group that clips or masks lets through: the outline of its last child
class Frame {
public:
    explicit Frame(const CVX_VornObject& group)
    {
        CVX_VornObject& cover = *clipped_.emplace_back(CopyOntoPage(*GetClip(group)));
        if (group.GetClipMode() == ClipMode::Path)
            cover.ClosePaths(); // many don't end where they begin, but clip as areas all the same
        const ObjectLinks members = GetSeenPaths(cover, clipped_);
        if (!cover.IsVisible()) // then nothing is
            made_ = std::make_unique<CVX_VornObjectShape>();
        else if (group.GetClipMode() == ClipMode::Mask)
            made_ = IsMereLook(cover) ? nullptr : MakeMaskOutline(members); // the former is the opacity of the group
        else if (members.size() != 1)
            made_ = members.empty() ? std::make_unique<CVX_VornObjectShape>() : UnionObjectList(members, AsFilled);
        outline_ = made_ || group.GetClipMode() == ClipMode::Mask ? made_.get() : members.front();
    }

    bool HidesNothing() const { return !outline_; }

    // None when the shape lies inside. A part has nothing of the frame's look.
    ShapePtr Clip(CVX_VornObject& shape, ClipOperation way) const
    {
        if (!outline_ || (IsRectangle() && GetBox(*outline_).Contains(GetBox(shape))))
            return nullptr;
        auto part = std::make_unique<CVX_VornObjectShape>();
        if (const CVX_VornObject* dots = shape.GetEffectChild(PiercePath))
            AppendDots(dots->Path(), part->Path());
        else if (const ShapePtr clipped = ClipObjectPair(*outline_, shape, way, AsFilled))
            AppendShownContours(*clipped, part->Path());
        return part;
    }

private:
    static constexpr CVX_ClipParams AsFilled = {.CloseFilled = true};

    void AppendDots(const CVX_VornPathList& dots, CVX_VornPathList& out) const
    {
        for (const auto& contour : dots.Subpaths()) {
            for (const CVX_VornPathPoint* dot : contour->Points()) {
                if (outline_->GetEffectivePath().HitTestPoint(dot->Position(), 0))
                    out.LineTo(dot->Position());
            }
            if (CVX_VornSubpath* seen = out.EndSubpath())
                seen->pierce = true;
        }
    }

    static const Bounds& GetBox(const CVX_VornObject& object) { return object.GetEffectivePath().outlineBounds; }

    bool IsRectangle() const // but for the rounding of files
    {
        const auto& contours = outline_->GetEffectivePath().Subpaths();
        if (contours.size() != 1 || contours[0]->Points().size() > 5)
            return false;
        const Bounds& box = GetBox(*outline_);
        const Point center = box.Center();
        int corners = 0; // that it has, a bit for each: a triangle lacks one
        for (const CVX_VornPathPoint* point : contours[0]->Points()) {
            const Point at = point->Position();
            const bool left = at.x < center.x, top = at.y < center.y;
            if (!AreNear(at, {left ? box.left : box.right, top ? box.top : box.bottom}, 0.001))
                return false;
            corners |= 1 << (2 * left + top);
        }
        return corners == 0b1111;
    }

    std::vector<ObjectPtr> clipped_;
    ShapePtr made_;
    CVX_VornObject* outline_; // none lets everything through
};

class Seen {
public:
    Seen(ObjectLinks& out, std::vector<ObjectPtr>& made, bool with_pictures,
         ClipOperation unfilled = ClipOperation::Intersection)
        : out_(out), made_(made), with_pictures_(with_pictures), unfilled_(unfilled)
    {
    }

    // Of an object that lies directly or deeper in `around`. Paths of one group stand together.
    void Append(const ObjectLinks& paths, const CVX_VornObject* around)
    {
        for (auto path = paths.begin(); path != paths.end();) {
            const CVX_VornObject* group = FindClippingGroup(**path, around);
            if (!group) {
                out_.push_back(*path++);
                continue;
            }
            ObjectLinks inner;
            for (; path != paths.end() && FindClippingGroup(**path, around) == group; ++path)
                inner.push_back(*path);
            AppendClipped(*group, inner);
        }
    }

private:
    static bool IsIn(const CVX_VornObject* object, const CVX_VornObject& tree)
    {
        while (object && object != &tree)
            object = object->GetParent();
        return object != nullptr;
    }

    void AppendClipped(const CVX_VornObject& group, ObjectLinks paths)
    {
        const CVX_VornObject& cover = *GetClip(group);
        std::erase_if(paths, [&](const CVX_VornObject* path) {
            return path->GetType() == CVX_VornObjectType::Image || IsIn(path, cover);
        });
        const Frame frame(group);
        if (frame.HidesNothing())
            return Append(paths, &group);
        ObjectLinks seen;
        Seen members(seen, made_, with_pictures_, unfilled_);
        members.Append(paths, &group);
        if (with_pictures_)
            members.AppendPictures(group);
        for (CVX_VornObject* path : seen) {
            ShapePtr part = frame.Clip(*path, path->HasFill() ? ClipOperation::Intersection : unfilled_);
            if (!part) {
                out_.push_back(path);
            } else if (HasContours(*part)) {
                PassOnProperties(*path, *part, CopyLookAndName);
                part->order = path->order;
                out_.push_back(made_.emplace_back(std::move(part)).get());
            }
        }
    }

    void AppendPictures(const CVX_VornObject& group)
    {
        ObjectLinks leaves;
        for (const ObjectPtr& member : GetMembers(group))
            member->CollectLeaves(leaves, SkipHidden);
        for (const CVX_VornObject* leaf : leaves) {
            if (FindClippingGroup(*leaf, &group)) // its own paths bring that one along
                continue;
            if (ObjectPtr outline = MakePictureOutline(*leaf)) {
                outline->order = leaf->order;
                out_.push_back(made_.emplace_back(std::move(outline)).get());
            }
        }
    }

    ObjectLinks& out_;
    std::vector<ObjectPtr>& made_;
    const bool with_pictures_;
    const ClipOperation unfilled_;
};

// Pictures, and shapes that are only printed
bool IsPrintedOnly(const CVX_VornObject& object)
{
    return object.IsPrintable() && !object.CanBeCut() &&
           (object.GetType() == CVX_VornObjectType::Image || object.CountPoints(true) > 0);
}

bool HasPrintedOnly(const CVX_VornObject& object)
{
    if (!object.HasChildGeometry())
        return IsPrintedOnly(object);
    return std::ranges::any_of(GetMembers(object), [](const ObjectPtr& member) { return HasPrintedOnly(*member); });
}

// Removes all others, but for what covers them. The closest cover around each is the frame that it is cut along, as far
// as it is seen through those farther out. Returns whether one has no frame yet.
bool KeepPrintedOnly(CVX_VornObject& object)
{
    CVX_VornObject* cover = GetClip(object);
    ObjectLinks inside;
    bool needs_frame = false;
    for (CVX_VornObject* child : ChildrenOf(object)) {
        if (child == cover)
            continue;
        if (!HasPrintedOnly(*child)) {
            object.RemoveChild(child);
            continue;
        }
        needs_frame |= !child->HasChildGeometry() || KeepPrintedOnly(*child);
        child->CollectLeaves(inside, 0);
    }
    if (!cover)
        return needs_frame;

    if (object.GetClipMode() == ClipMode::Path)
        cover->ClosePaths();
    const Frame outer(object);
    for (CVX_VornObject* frame : inside) {
        if (!frame->CanBeCut())
            continue;
        if (const ShapePtr seen = outer.Clip(*frame, ClipOperation::Intersection))
            ReplaceContours(*frame, seen->Path());
    }
    if (needs_frame)
        return !cover->CanBeCut(); // a mere opacity, a picture that masks, what clips in an EPS file
    if (!outer.HidesNothing())
        cover->SetCutDrawType(CutDrawType::PrintCutPrint);
    return false;
}

// Of a copy that lies nowhere
void AppendParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned)
{
    ObjectLinks members, shapes;
    for (const ObjectPtr& member : GetMembers(group))
        member->CollectCuttable(members);
    for (CVX_VornObject* member : members) {
        if (GetClip(*member))
            AppendParts(*member, shapes, owned);
        else
            shapes.push_back(member);
    }
    if (!shapes.empty()) {
        const Frame frame(group);
        for (CVX_VornObject*& shape : shapes) {
            const bool is_filled = shape->HasFill();
            ShapePtr part =
                frame.Clip(*shape, is_filled ? ClipOperation::Intersection : ClipOperation::SecondOutlineInFirst);
            if (!part)
                continue;
            shape->CopyToolSettingsTo(*part); // the preset may have a say in what is drawn, the object the last word
            PassOnProperties(*shape, *part, CopyFill | CopyStroke);
            part->name = shape->name;
            shape = owned.emplace_back(std::move(part)).get();
        }
        std::erase_if(shapes, [](const CVX_VornObject* shape) { return !shape->CanBeCut(); });
    }
    out.insert(out.end(), shapes.begin(), shapes.end());
}

} // namespace

void RemoveHidden(const CVX_VornObject& object, ObjectLinks& members)
{
    std::erase_if(members, [&](const CVX_VornObject* member) {
        while (member && member != &object && member->IsVisible())
            member = member->GetParent();
        return member && member != &object;
    });
}

ObjectLinks ClipPaths(const CVX_VornObject& object, const ObjectLinks& paths, std::vector<ObjectPtr>& made,
                      bool with_pictures)
{
    ObjectLinks seen;
    Seen(seen, made, with_pictures).Append(paths, object.GetParent());
    return seen;
}

ObjectLinks GetSeenPaths(CVX_VornObject& object, std::vector<ObjectPtr>& made, bool with_pictures)
{
    ObjectLinks paths = CollectPathBearingObjects(object);
    RemoveHidden(object, paths);
    return ClipPaths(object, paths, made, with_pictures);
}

ObjectLinks GetSeenPaths(const ObjectLinks& objects, std::vector<ObjectPtr>& made, bool with_pictures)
{
    ObjectLinks paths;
    for (CVX_VornObject* object : objects) {
        const ObjectLinks seen = GetSeenPaths(*object, made, with_pictures);
        paths.insert(paths.end(), seen.begin(), seen.end());
    }
    return paths;
}

ObjectLinks GetSeenLines(CVX_VornObject& object, std::vector<ObjectPtr>& made)
{
    ObjectLinks paths = CollectPathBearingObjects(object), seen;
    RemoveHidden(object, paths);
    Seen(seen, made, false, ClipOperation::SecondOutlineInFirst).Append(paths, object.GetParent());
    return seen;
}

void AppendSeenParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned)
{
    const size_t first = out.size();
    CVX_VornObject& copy = *owned.emplace_back(CopyOntoPage(group));
    AppendParts(copy, out, owned);
    if (HasPrintedOnly(copy)) {
        CVX_VornObject* printed = out.emplace_back(owned.emplace_back(CopyOntoPage(group)).get());
        KeepPrintedOnly(*printed);
    }
    for (CVX_VornObject* part : out | std::views::drop(first)) {
        part->SetSelected(group.IsSelected(), true);
        part->order = group.order;
    }
}
