/*
 * Gathers what a read can't settle at once and settles it when the rest has arrived. Ids of
 * selected objects wait in a list until their page is complete and are then looked up in its tree.
 * Groups wait under the ids of children stored elsewhere, and each finished object is offered to
 * them. The waiting groups and the images with missing files are plain pointers, so deleted
 * objects have to be reported.
 */
#include "formats/native/vtel_context.h"

#include "document/project/page.h"

#include <unordered_map>

bool CVX_VornVtelContext::AddGlyphFontName(std::wstring_view font)
{
    // An entry that exists keeps its substitute, since try_emplace doesn't overwrite.
    return !font.empty() && missing_fonts.try_emplace(std::wstring(font)).second;
}

void CVX_VornVtelContext::AddMissingImage(std::wstring_view file_name, CVX_VornObjectImage& image)
{
    missing_images[std::wstring(file_name)].images.push_back(&image);
}

// The records of what was selected, and which of them an id stands for
namespace {

struct Wanted {
    size_t record; // the first with that id
    int count;     // of records with it
};

// With the ids 7, 5, 5 and two objects of id 5, the second object overwrites the first in slot 1,
// and slot 2 stays null.
void FindObjects(const CVX_VornObject& container, std::unordered_map<int32_t, Wanted>& wanted, ObjectLinks& found)
{
    for (const ObjectPtr& child : container.Children()) {
        const auto entry = wanted.find(child->GetId());
        if (entry != wanted.end()) {
            found[entry->second.record] = child.get();
            if (--entry->second.count == 0)
                wanted.erase(entry);
        }
        if (child->GetType() != CVX_VornObjectType::Text)
            FindObjects(*child, wanted, found);
    }
}

} // namespace

void CVX_VornVtelContext::RestoreSelection(CVX_VornSelection& selection)
{
    selection.Clear();
    // Emptied even when there is no page, so these ids can't be applied to a later one.
    const std::vector<int32_t> ids = std::exchange(pending_selection_, {});
    if (ids.empty() || !selection.GetPage())
        return;
    std::unordered_map<int32_t, Wanted> wanted;
    for (size_t record = 0; record < ids.size(); ++record)
        ++wanted.try_emplace(ids[record], Wanted{record, 0}).first->second.count;
    ObjectLinks found(ids.size());
    FindObjects(selection.GetPage()->Root(), wanted, found);
    for (CVX_VornObject* object : found)
        selection.AddObject(object);
}

// Groups that list each other could nest deeper than any walk through them can go.
static bool CanJoin(const CVX_VornObject& group, const CVX_VornObject& child)
{
    constexpr int DeepestMember = 200;
    const auto height = [](const auto& self, const CVX_VornObject& object) -> int {
        int highest = 0;
        for (const ObjectPtr& below : object.Children())
            highest = std::max(highest, self(self, *below) + 1);
        return highest;
    };
    // The height of the child plus the number of groups above it: a childless object put into a
    // root gives 0 + 1.
    int depth = height(height, child);
    for (const CVX_VornObject* above = &group; above; above = above->GetParent(), ++depth) {
        if (above == &child)
            return false;
    }
    return depth <= DeepestMember;
}

CVX_VornObject* CVX_VornVtelContext::TakeWaitingGroup(const CVX_VornObject& child)
{
    // The entry is gone even when CanJoin refuses, so the group doesn't wait for that id any
    // longer.
    const auto entry = pending_children.extract(child.GetId());
    return entry && CanJoin(*entry.mapped(), child) ? entry.mapped() : nullptr;
}

bool CVX_VornVtelContext::AttachPendingChild(ObjectPtr& object)
{
    if (!object)
        return false;
    if (CVX_VornObject* group = TakeWaitingGroup(*object))
        return group->PutBackChild(std::move(object));
    // Only the child moves into the group; the folder stays with the caller.
    CVX_VornObject* first = object->GetType() == CVX_VornObjectType::Folder ? object->GetChild(0) : nullptr;
    CVX_VornObject* group = first ? TakeWaitingGroup(*first) : nullptr;
    return group && group->PutBackChild(object->TakeChild(first));
}

// What was read may be dropped again, as a second copy of a page is.
void CVX_VornVtelContext::OnObjectDeleted(const CVX_VornObject& object)
{
    for (auto& [name, missing] : missing_images)
        std::erase(missing.images, &object);
    std::erase_if(pending_children, [&](const auto& pending) { return pending.second == &object; });
}
