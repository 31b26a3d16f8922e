#include "operations/seen_paths.h"

#include "document/effects/clipping.h"
#include "document/objects/object_tree.h"
#include "operations/results.h"
#include "operations/tracing/picture_outlines.h"

#include <utility>

namespace {

class Seen {
public:
    Seen(ObjectLinks& out, std::vector<ObjectPtr>& made) : out_(out), made_(made) {}

    // Of an object that lies directly or deeper in `around`. Paths of one group stand together.
    void Append(const ObjectLinks& paths, const CVX_VornObject* around)
    {
        for (auto path = paths.begin(); path != paths.end();) {
            const CVX_VornObject* group = FindClipping(**path, around);
            if (!group) {
                out_.push_back(*path++);
                continue;
            }
            ObjectLinks inner;
            for (; path != paths.end() && FindClipping(**path, around) == group; ++path)
                inner.push_back(*path);
            AppendClipped(*group, inner);
        }
    }

private:
    // The outermost one
    static const CVX_VornObject* FindClipping(const CVX_VornObject& path, const CVX_VornObject* around)
    {
        const CVX_VornObject* found = nullptr;
        for (const CVX_VornObject* group = path.GetParent(); group && group != around; group = group->GetParent()) {
            if (group->GetClipMode() != ClipMode::None)
                found = group;
        }
        return found;
    }

    static bool IsIn(const CVX_VornObject* object, const CVX_VornObject& tree)
    {
        while (object && object != &tree)
            object = object->GetParent();
        return object != nullptr;
    }

    void AppendClipped(const CVX_VornObject& group, ObjectLinks paths)
    {
        CVX_VornObject& cover = *group.Children().back();
        const ObjectLinks frame = CollectPathBearingObjects(cover);
        std::erase_if(paths, [&](const CVX_VornObject* path) {
            return path->GetType() == CVX_VornObjectType::Image || IsIn(path, cover);
        });
        if (frame.empty() || IsMereLook(cover)) // a picture that masks, or the opacity of the group
            return Append(paths, &group);
        ObjectLinks seen;
        Seen members(seen, made_);
        members.Append(paths, &group);
        members.AppendPictures(group);

        constexpr CVX_ClipParams as_filled = {.CloseFilled = true};
        const ShapePtr united = frame.size() > 1 ? UnionObjectList(frame, as_filled) : nullptr;
        const std::vector<ShapePtr> parts =
            ClipEach(united ? *united : *frame.front(), seen, ClipOperation::Intersection, as_filled);
        for (size_t i = 0; i < parts.size(); i++) {
            if (!parts[i] || !HasContours(*parts[i]))
                continue;
            auto part = std::make_unique<CVX_VornObjectShape>(); // with nothing of the frame's look
            AppendShownContours(*parts[i], part->Path());
            PassOnProperties(*seen[i], *part, CopyLookAndName);
            part->order = seen[i]->order;
            out_.push_back(made_.emplace_back(std::move(part)).get());
        }
    }

    void AppendPictures(const CVX_VornObject& group)
    {
        ObjectLinks leaves;
        for (const ObjectPtr& member : group.Children()) {
            if (member != group.Children().back())
                member->CollectLeaves(leaves, SkipHidden);
        }
        for (const CVX_VornObject* leaf : leaves) {
            if (FindClipping(*leaf, &group)) // its own paths bring that one along
                continue;
            if (ObjectPtr outline = MakePictureOutline(*leaf)) {
                outline->order = leaf->order;
                out_.push_back(made_.emplace_back(std::move(outline)).get());
            }
        }
    }

    ObjectLinks& out_;
    std::vector<ObjectPtr>& made_;
};

} // namespace

void RemoveHidden(const CVX_VornObject& object, ObjectLinks& members)
{
    std::erase_if(members, [&](const CVX_VornObject* member) {
        while (member && member != &object && member->IsVisible())
            member = member->GetParent();
        return member && member != &object;
    });
}

ObjectLinks ClipPaths(const CVX_VornObject& object, const ObjectLinks& paths, std::vector<ObjectPtr>& made)
{
    ObjectLinks seen;
    Seen(seen, made).Append(paths, object.GetParent());
    return seen;
}

ObjectLinks GetSeenPaths(CVX_VornObject& object, std::vector<ObjectPtr>& made)
{
    ObjectLinks paths = CollectPathBearingObjects(object);
    RemoveHidden(object, paths);
    return ClipPaths(object, paths, made);
}

ObjectLinks GetSeenPaths(const ObjectLinks& objects, std::vector<ObjectPtr>& made)
{
    ObjectLinks paths;
    for (CVX_VornObject* object : objects) {
        const ObjectLinks seen = GetSeenPaths(*object, made);
        paths.insert(paths.end(), seen.begin(), seen.end());
    }
    return paths;
}
