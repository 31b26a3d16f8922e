/*
 * Gathers the objects an operation works on and swaps its result in for them. Adding an object
 * records it as a source and breaks folders down into leaves; from these two lists come the paths
 * handed to the operation. ReplaceSources then inserts the result where the first replaceable
 * source lies, takes out what the result stands for, and clears both lists. They hold plain
 * pointers, so the objects must outlive the gathering. The free functions replace single objects,
 * find top-level ones, drop empty groups and measure bounds.
 */
#include "document/effects/object_utils.h"

#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "document/text/glyph.h"

#include <cwctype>
#include <utility>

namespace {

// Of neighbours that are the same object, the first stays.
void DropRepeated(ObjectLinks& objects)
{
    // Only neighbours are compared: A, A, B, A becomes A, B, A.
    objects.erase(std::ranges::unique(objects).begin(), objects.end());
}

void CollectPathBearing(CVX_VornObject& object, ObjectLinks& out)
{
    for (const ObjectPtr& child : object.Children()) {
        if (!child->GetGuidePath() && !IsMereLook(*child)) // the path of a text isn't seen
            CollectPathBearing(*child, out);
    }
    // A picture is left out itself, but its children have been visited above like those of any
    // other object.
    const bool is_picture = object.GetType() == CVX_VornObjectType::Image; // its path is only a frame
    if (!is_picture && !object.GetEffectivePath().Subpaths().empty())
        out.push_back(&object);
}

} // namespace

// Gathering

bool CVX_VornObjectUtilsBase::CollectLeaves(CVX_VornObject* object, CollectFlags flags)
{
    // A folder refused here takes everything in it along, since its children aren't looked at.
    // Null is refused as well, so callers needn't test for it.
    if (!object || ((flags & SkipLocked) && object->IsLocked()) || ((flags & SkipHidden) && !object->IsVisible()))
        return false;
    if (object->GetType() != CVX_VornObjectType::Folder) {
        leaves_.push_back(object);
        return true;
    }
    bool any = false;
    for (const ObjectPtr& child : object->Children())
        any |= CollectLeaves(child.get(), flags);
    return any;
}

void CVX_VornObjectUtilsBase::AddObject(CVX_VornObject* object, CollectFlags flags)
{
    // An object that yields no leaf, such as an empty folder, doesn't become a source. Adding the
    // same object twice records it twice.
    if (!CollectLeaves(object, flags))
        return;
    sources_.push_back(object);
    OnSourcesChanged();
}

void CVX_VornObjectUtilsBase::AddObjects(const ObjectLinks& objects, CollectFlags flags)
{
    for (CVX_VornObject* object : objects)
        AddObject(object, flags);
}

void CVX_VornObjectUtilsBase::AddPageObjects(const CVX_VornPage& page, CollectFlags flags)
{
    for (const ObjectPtr& layer : page.Root().Children())
        AddObject(layer.get(), flags);
}

void CVX_VornObjectUtilsBase::Reset()
{
    sources_.clear();
    leaves_.clear();
    OnSourcesChanged();
}

ObjectLinks CVX_VornObjectUtilsBase::CollectPaths(CollectFlags flags) const
{
    ObjectLinks paths;
    for (CVX_VornObject* leaf : leaves_)
        leaf->CollectLeaves(paths, flags);
    std::erase_if(paths, [&](CVX_VornObject* path) {
        const auto is_chosen = [&](const CVX_VornObject* object) {
            return std::ranges::find(leaves_, object) != leaves_.end();
        };
        // The walk goes from the path up to, but not including, the root. A path below something
        // that is a mere look is dropped unless that object, or one passed as the leaf, was chosen
        // itself.
        for (CVX_VornObject* object = path; object->GetParent(); object = object->GetParent()) {
            if (IsMereLook(*object) && !is_chosen(object))
                return true;
        }
        return path->GetGuidePath() && !is_chosen(path);
    });
    DropRepeated(paths);
    return paths;
}

ObjectLinks CVX_VornObjectUtilsBase::ForEachSource() const
{
    ObjectLinks paths;
    for (CVX_VornObject* source : sources_)
        CollectPathBearing(*source, paths);
    std::erase_if(paths, [](const CVX_VornObject* path) { return !path->IsVisible(); });
    return paths;
}

ObjectLinks CollectPathBearingObjects(CVX_VornObject& object)
{
    ObjectLinks paths;
    CollectPathBearing(object, paths);
    return paths;
}

// Replacing

CVX_VornObject* CVX_VornObjectUtilsBase::GetFirstSource() const
{
    return sources_.empty() ? nullptr : sources_.front();
}

template<class Test>
static bool HoldsAny(const CVX_VornObject& object, Test test)
{
    return test(object) ||
           std::ranges::any_of(object.Children(), [&](const ObjectPtr& child) { return HoldsAny(*child, test); });
}

ObjectLinks GetReplaceable(const ObjectLinks& objects)
{
    ObjectLinks found;
    for (CVX_VornObject* object : objects) {
        // Three cases follow. An object with neither picture nor hidden part goes as a whole. One
        // that holds a picture and has a clip stays as a whole. Any other is searched member by
        // member, so a group of one visible and one hidden shape gives up only the visible one.
        const bool holds_picture =
            HoldsAny(*object, [](const auto& each) { return each.GetType() == CVX_VornObjectType::Image; });
        if (!holds_picture && !HoldsAny(*object, [](const auto& each) { return !each.IsVisible(); })) {
            found.push_back(object);
        } else if (!holds_picture || !GetClip(*object)) {
            ObjectLinks members = ChildrenOf(*object);
            // Cuts the list to as many children as GetMembers returns, so that those behind them
            // aren't considered for replacement.
            members.resize(GetMembers(*object).size());
            std::ranges::copy(GetReplaceable(members), std::back_inserter(found));
        }
    }
    return found;
}

bool CVX_VornObjectUtilsBase::ReplaceSources(ObjectPtr&& result)
{
    const ObjectLinks replaced_sources = GetReplaceable(sources_);
    const auto find_replaced = [&](CVX_VornObject* object) { // the outermost that goes, with all that lies in it
        CVX_VornObject* found = nullptr;
        for (; object; object = object->GetParent()) {
            if (std::ranges::find(replaced_sources, object) != replaced_sources.end())
                found = object;
        }
        return found;
    };
    CVX_VornObject* place = find_replaced(GetFirstSource());
    // The first source may have to stay, for instance because it is hidden. Then the first object
    // that does go lends its place.
    if (!place && !replaced_sources.empty())
        place = find_replaced(replaced_sources.front());
    CVX_VornObject* parent = place ? place->GetParent() : nullptr;
    // Nothing has been changed up to here, so on failure the caller still owns the result and the
    // sources remain.
    if (!result || !parent)
        return false;
    place->CommitTopLevel(0); // or the matrices above would move the result
    // Inserted before anything is taken out, while the index is still valid. With the place at 3,
    // the result gets 3 and the old object moves to 4 until it is detached. It also keeps this
    // parent from being removed as empty below.
    if (!parent->InsertChild(std::move(result), parent->IndexOfChild(place)))
        return false;

    std::vector<ObjectPtr> replaced; // until all are out: one may be a source twice, or lie in another
    for (CVX_VornObject* source : replaced_sources) {
        CVX_VornObject* around = source->GetParent();
        replaced.push_back(source->DetachFromParent());
        // Climbs as long as detaching has left an empty parent, and stops below the root, which
        // has no parent. The exchange steps up before the emptied one is detached, as it would
        // lose its parent by that.
        while (around && around->GetParent() && around->Children().empty()) // a folder that held nothing else
            replaced.push_back(std::exchange(around, around->GetParent())->DetachFromParent());
    }
    // The lists still point to objects that are deleted when replaced goes out of scope, so they
    // are cleared first.
    Reset();
    return true;
}

bool ReplaceObject(CVX_VornObject& old_object, ObjectPtr&& new_object)
{
    CVX_VornObject* parent = old_object.GetParent();
    // Without a parent there is no place to fill: the result is false and new_object stays with
    // the caller.
    if (!parent)
        return false;
    old_object.CommitTopLevel(0);
    return parent->ReplaceChild(&old_object, std::move(new_object)) != nullptr;
}

// Helpers

ObjectLinks GetTopObjects(const ObjectLinks& objects)
{
    ObjectLinks tops;
    std::unordered_set<const CVX_VornObject*> seen;
    for (CVX_VornObject* object : objects) {
        CVX_VornObject* top = GetTopLevelObject(object);
        // The set lets each top object in once, while the vector keeps the order in which they
        // were first met.
        if (seen.insert(top).second)
            tops.push_back(top);
    }
    return tops;
}

void RefreshTopObjects(const ObjectLinks& objects)
{
    for (CVX_VornObject* object : GetTopObjects(objects))
        object->ApplyIdentity(BakePoints);
}

static bool IsBlankLetter(const CVX_VornObject& object)
{
    // The no-break space is tested separately because iswspace doesn't report it as a space
    // everywhere.
    constexpr wchar_t hard_blank = 0xA0;
    const auto* letter = dynamic_cast<const CVX_VornObjectGlyph*>(&object);
    return letter && (std::iswspace(letter->character) || letter->character == hard_blank);
}

ObjectPtr RemoveEmptyGroups(CVX_VornObject& object)
{
    // The pointers are copied first, because the recursion detaches children and would disturb a
    // loop over the live list.
    ObjectLinks children;
    for (const ObjectPtr& child : object.Children())
        children.push_back(child.get());
    for (CVX_VornObject* child : children) {
        if (!IsBlankLetter(*child)) // those keep words and lines apart
            RemoveEmptyGroups(*child);
    }
    // Tested after the children, so a group that held only empty groups has become empty itself by
    // now. The caller receives the detached object and with it the decision to keep or delete it.
    return object.GetBounds() == Bounds() ? object.DetachFromParent() : nullptr;
}

std::optional<Bounds> GetObjectsBoundsRect(const ObjectLinks& objects)
{
    constexpr double K = InternalUnitsFactor;
    Bounds bounds;
    if (!GetObjectsBounds(objects, bounds))
        return std::nullopt;
    return Bounds{bounds.left * K, bounds.top * K, bounds.right * K, bounds.bottom * K};
}
