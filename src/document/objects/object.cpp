#include "document/objects/object.h"

#include "cutting/catalogue/material_preset.h"
#include "document/effects/dash.h"
#include "document/objects/group_path.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/style/gradient.h"
#include "document/style/pen.h"
#include "platform/system/fork_lock.h"

#include <atomic>
#include <cassert>
#include <thread>
#include <unordered_map>

namespace {

const std::thread::id main_thread = std::this_thread::get_id();

struct Observers {
    struct Entry {
        CVX_ObjectObserver* observer;
        std::thread::id thread;
    };
    static Observers& Get()
    {
        static Observers& observers = *new Observers; // outlives all objects
        return observers;
    }

    ForkLock mutex; // an observer may delete further objects
    std::vector<Entry> entries;
};

// What a worker made and left, a project for example, belongs to the main thread.
struct ObserverHandOver {
    ~ObserverHandOver()
    {
        Observers& observers = Observers::Get();
        const std::lock_guard lock(observers.mutex);
        for (Observers::Entry& entry : observers.entries) {
            if (entry.thread == std::this_thread::get_id())
                entry.thread = main_thread;
        }
    }
};

void TellObservers(const CVX_VornObject& deleted)
{
    Observers& observers = Observers::Get();
    const std::thread::id thread = std::this_thread::get_id();
    const std::lock_guard lock(observers.mutex);
    for (size_t i = 0; i < observers.entries.size(); ++i) {
        const auto [observer, its_thread] = observers.entries[i];
        if (its_thread == thread)
            observer->OnObjectDeleted(deleted);
        else // only the page's own thread may delete what lies on it
            assert(!deleted.GetPage() || observer != &deleted.GetPage()->selection);
    }
}

std::atomic<int32_t> next_id = 1;

} // namespace

CVX_ObjectObserver::CVX_ObjectObserver()
{
    thread_local const ObserverHandOver at_the_end;
    Observers& observers = Observers::Get();
    const std::lock_guard lock(observers.mutex);
    observers.entries.push_back({this, std::this_thread::get_id()});
}

CVX_ObjectObserver::~CVX_ObjectObserver()
{
    Observers& observers = Observers::Get();
    const std::lock_guard lock(observers.mutex);
    std::erase_if(observers.entries, [&](const Observers::Entry& entry) { return entry.observer == this; });
}

// Life

CVX_VornObject::CVX_VornObject() : CVX_VornObject(CVX_VornObjectType::Plain) {}

CVX_VornObject::CVX_VornObject(CVX_VornObjectType type) : path_(this), id_(next_id++), type_(type) {}

CVX_VornObject::~CVX_VornObject()
{
    TellObservers(*this);
    if (CVX_VornObjectPath* guide = GetTextGuide())
        guide->SetText(nullptr);
    for (const ObjectPtr& child : children_)
        child->parent_ = nullptr;
}

void CVX_VornObject::SetId(int32_t id)
{
    // New ids stay below half of what fits, whatever a file holds.
    int32_t next = next_id;
    while (id >= next && id < INT32_MAX / 2 && !next_id.compare_exchange_weak(next, id + 1)) {
    }
    id_ = id;
}

void CVX_VornObject::RenewId()
{
    id_ = next_id++;
}

void CVX_VornObject::Reset()
{
    path_.Clear();
    if (extras_) {
        extras_->cut_preset.reset();
        extras_->guide_path.reset();
        extras_->pattern.reset();
        extras_->pen.reset();
        extras_->gradient.reset();
    }
    if (effects_) {
        ObjectEffects kept;
        kept.style = effects_->style;
        kept.shadow_type = effects_->shadow_type;
        kept.shadow_miter = effects_->shadow_miter;
        kept.dash = std::move(effects_->dash);
        *effects_ = std::move(kept);
    }
    selected_ = false;
    matrix_ = {};
    MarkBoundsStale();
}

void CVX_VornObject::ClearPath()
{
    path_.Clear();
    DeleteShadow();
}

void CVX_VornObject::MarkModified()
{
    for (CVX_VornObject* object = this; object; object = object->parent_) {
        ++ObjectChangeCounter;
        object->thumbnail_dirty_ = true;
        object->look_ = ++last_look_;
    }
}

ObjectExtras& CVX_VornObject::NeedExtras()
{
    if (!extras_)
        extras_ = std::make_unique<ObjectExtras>();
    return *extras_;
}

ObjectEffects& CVX_VornObject::NeedEffects()
{
    if (!effects_)
        effects_ = std::make_unique<ObjectEffects>();
    return *effects_;
}

// Kinds

bool CVX_VornObject::IsContainer() const
{
    switch (type_) {
    case CVX_VornObjectType::Group:
    case CVX_VornObjectType::Text:
    case CVX_VornObjectType::Folder:
    case CVX_VornObjectType::GroupPath:
    case CVX_VornObjectType::Root:
    case CVX_VornObjectType::Canvas: return true;
    default: return false;
    }
}

static bool IsKindWithoutClass(CVX_VornObjectType type)
{
    return type == CVX_VornObjectType::Kind19 || type == CVX_VornObjectType::Kind23 ||
           type == CVX_VornObjectType::Kind24;
}

bool CVX_VornObject::IsGroupLike() const
{
    return IsContainer() || IsKindWithoutClass(type_);
}

bool CVX_VornObject::HasChildGeometry() const
{
    return type_ == CVX_VornObjectType::Group || type_ == CVX_VornObjectType::Folder || IsKindWithoutClass(type_);
}

bool CVX_VornObject::HasNoMatrix() const
{
    return type_ == CVX_VornObjectType::Folder || type_ == CVX_VornObjectType::Root;
}

// The tree

bool CVX_VornObject::AddChild(ObjectPtr&& child)
{
    return InsertChild(std::move(child), static_cast<int>(children_.size()));
}

bool CVX_VornObject::InsertChild(ObjectPtr&& child, int index)
{
    if (!child)
        return false;
    for (const CVX_VornObject* above = this; above; above = above->parent_) {
        if (above == child.get())
            return false;
    }
    CVX_VornObject& added = *child;
    if (!HasNoMatrix() && !puts_back_)
        added.TakeLayerColor(layer_color_);
    added.parent_ = this;
    added.SetPage(page_);
    children_.insert(children_.begin() + std::clamp<ptrdiff_t>(index, 0, std::ssize(children_)), std::move(child));

    const CVX_Matrix3x3 world = GetWorldMatrix();
    if (!IsIdentityMatrix(world))
        added.ShowThrough(world);
    if (added.unsettled_)
        MarkUnsettled();
    MarkBoundsStale();
    MarkModified();
    return true;
}

bool CVX_VornObject::PutBackChild(ObjectPtr&& child, int index)
{
    puts_back_ = true;
    const bool done = InsertChild(std::move(child), std::min(index, static_cast<int>(children_.size())));
    puts_back_ = false;
    return done;
}

// Takes a child out of the list, and says where it was.
ObjectPtr CVX_VornObject::Unlink(const CVX_VornObject* child, int* out_index)
{
    const int index = IndexOfChild(child);
    if (index < 0)
        return nullptr;
    ObjectPtr taken = std::move(children_[index]);
    children_.erase(children_.begin() + index);
    taken->parent_ = nullptr;
    if (out_index)
        *out_index = index;
    return taken;
}

// When a text on a path or the path leaves their group for good, the path is a shape again, which is drawn and cut.
static void EndTextOnPath(const CVX_VornObject& group, CVX_VornObject& child)
{
    if (group.GetType() != CVX_VornObjectType::GroupPath)
        return;
    if (CVX_VornObjectPath* guide = child.GetTextGuide())
        guide->GetSourceObject()->DeleteGuidePath();
    child.DeleteGuidePath();
}

bool CVX_VornObject::RemoveChild(const CVX_VornObject* child, int* out_index)
{
    if (!child)
        return false;
    if (child == GetClip(*this)) // or the next one would clip the others
        SetClipMode(ClipMode::None);
    if (const ObjectPtr removed = Unlink(child, out_index))
        EndTextOnPath(*this, *removed);
    MarkBoundsStale();
    MarkModified();
    return true;
}

ObjectPtr CVX_VornObject::DetachChild(const CVX_VornObject* child, int* out_index)
{
    if (!child)
        return nullptr;
    if (child == GetClip(*this))
        SetClipMode(ClipMode::None);
    ObjectPtr detached = Unlink(child, out_index);
    if (detached) {
        EndTextOnPath(*this, *detached);
        detached->ApplyStored(GetWorldMatrix());
    }
    MarkBoundsStale();
    MarkModified();
    return detached;
}

ObjectPtr CVX_VornObject::TakeChild(const CVX_VornObject* child)
{
    ObjectPtr taken = Unlink(child, nullptr);
    if (!taken)
        return nullptr;
    if (!IsIdentityMatrix(GetWorldMatrix()))
        taken->ShowThrough({});
    MarkBoundsStale();
    MarkModified();
    return taken;
}

ObjectPtr CVX_VornObject::DetachFromParent()
{
    return parent_ ? parent_->DetachChild(this) : nullptr;
}

ObjectPtr CVX_VornObject::ReplaceChild(const CVX_VornObject* old_child, ObjectPtr&& new_child)
{
    const int index = IndexOfChild(old_child);
    const ClipMode mode = clip_mode_; // what takes the clip's place clips too
    if (index < 0 || !InsertChild(std::move(new_child), index))
        return nullptr;
    ObjectPtr replaced = DetachChild(old_child);
    SetClipMode(mode);
    return replaced;
}

void CVX_VornObject::RemoveAllChildren()
{
    RemoveChildren([](const CVX_VornObject&) { return true; });
}

void CVX_VornObject::RemoveChildren(const std::function<bool(const CVX_VornObject& child)>& which)
{
    std::vector<ObjectPtr> removed; // who hears of a deletion doesn't find them in the list any more
    for (ObjectPtr& child : children_) {
        if (!which(*child))
            continue;
        child->parent_ = nullptr;
        removed.push_back(std::move(child));
    }
    std::erase(children_, nullptr);
    removed.clear();
    MarkBoundsStale();
    MarkModified();
}

std::vector<ObjectPtr> CVX_VornObject::DetachAllChildren()
{
    std::vector<ObjectPtr> detached = std::exchange(children_, {});
    const CVX_Matrix3x3 world = GetWorldMatrix();
    for (const ObjectPtr& child : detached) {
        child->parent_ = nullptr;
        EndTextOnPath(*this, *child);
        child->ApplyStored(world);
    }
    MarkBoundsStale();
    MarkModified();
    return detached;
}

int CVX_VornObject::IndexOfChild(const CVX_VornObject* child) const
{
    // Many callers take one child after the other, from either end, and may put others in their places.
    static thread_local ptrdiff_t latest = 0;
    const ptrdiff_t count = std::ssize(children_);
    for (ptrdiff_t near = std::max<ptrdiff_t>(latest - 2, 0); near < std::min(latest + 3, count); ++near) {
        if (children_[near].get() == child)
            return static_cast<int>(latest = near);
    }
    if (count > 0 && children_.back().get() == child)
        return static_cast<int>(latest = count - 1);
    const auto found = std::ranges::find(children_, child, &ObjectPtr::get);
    return found == children_.end() ? -1 : static_cast<int>(latest = found - children_.begin());
}

CVX_VornObject* CVX_VornObject::GetChild(int index) const
{
    return index >= 0 && index < std::ssize(children_) ? children_[index].get() : nullptr;
}

CVX_VornObject* CVX_VornObject::FindChildById(int32_t wanted, int* out_index) const
{
    const auto found = std::ranges::find(children_, wanted, &CVX_VornObject::id_);
    if (found == children_.end())
        return nullptr;
    if (out_index)
        *out_index = static_cast<int>(found - children_.begin());
    return found->get();
}

bool CVX_VornObject::ContainsObjectBelow(const CVX_VornObject* object) const
{
    const CVX_VornObject* above = object ? object->parent_ : nullptr;
    while (above && above != this)
        above = above->parent_;
    return above != nullptr;
}

int CVX_VornObject::GetLayerDepth() const
{
    int depth = 0;
    for (const CVX_VornObject* above = parent_; above && above->type_ != CVX_VornObjectType::Root;
         above = above->parent_)
        ++depth;
    return depth;
}

int CVX_VornObject::CountObjects() const
{
    int count = 0;
    for (const ObjectPtr& child : children_)
        count += child->type_ == CVX_VornObjectType::Folder ? child->CountObjects() : 1;
    return count;
}

// Stacking order

void CVX_VornObject::PlaceChildren(std::vector<ChildPlace> places)
{
    std::ranges::stable_sort(places, {}, &ChildPlace::second);
    std::unordered_map<const CVX_VornObject*, ObjectPtr> moved;
    for (const auto& [child, index] : places)
        moved.try_emplace(child);
    std::vector<ObjectPtr> others;
    for (ObjectPtr& child : children_) {
        const auto entry = moved.find(child.get());
        (entry != moved.end() ? entry->second : others.emplace_back()) = std::move(child);
    }
    children_.clear();
    auto next = others.begin();
    for (const auto& [child, index] : places) {
        while (next != others.end() && std::ssize(children_) < index)
            children_.push_back(std::move(*next++));
        if (ObjectPtr& placed = moved[child])
            children_.push_back(std::move(placed));
    }
    std::move(next, others.end(), std::back_inserter(children_));
    MarkModified();
}

// Page and layer

void CVX_VornObject::SetPage(CVX_VornPage* page)
{
    page_ = page;
    for (const ObjectPtr& child : children_)
        child->SetPage(page);
}
