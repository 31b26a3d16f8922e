// What every operation on objects starts from.
#pragma once

#include "document/objects/object.h"

class CVX_VornPage;

inline constexpr std::wstring_view DuplicateMark = L" <dup>"; // behind the names of duplicates

// Gathers the objects that an operation works on, and puts its result in their place. Made for a single run: the caller
// adds objects, runs the operation, and drops it.
class CVX_VornObjectUtilsBase {
public:
    enum class Refusal : int32_t { None = 0, NothingToDo = 2, WrongNumber = 3 };

    CVX_VornObjectUtilsBase() = default;
    virtual ~CVX_VornObjectUtilsBase() = default;
    CVX_VornObjectUtilsBase(const CVX_VornObjectUtilsBase&) = delete;
    CVX_VornObjectUtilsBase& operator=(const CVX_VornObjectUtilsBase&) = delete;

    // Sources are the objects that were added and hold anything. Their leaves are what counts as one object: groups and
    // texts too, but not layers, which only order what lies in them.
    void AddObject(CVX_VornObject* object, CollectFlags flags = 0);
    void AddObjects(const ObjectLinks& objects, CollectFlags flags = 0);
    void AddPageObjects(const CVX_VornPage& page, CollectFlags flags = 0);
    virtual void Reset();
    const ObjectLinks& Sources() const { return sources_; }
    const ObjectLinks& Leaves() const { return leaves_; }

    ObjectLinks CollectPaths(CollectFlags flags) const; // the objects without children below the leaves
    ObjectLinks ForEachSource() const;                  // the sources' path-bearing objects that are seen

    Refusal Status = Refusal::None; // of the last run

protected:
    virtual void OnSourcesChanged() {}              // what was derived from them is out of date
    virtual CVX_VornObject* GetFirstSource() const; // the one whose place the result takes
    // Deletes the sources but for their pictures. Takes the result, which is in page coordinates, only when it
    // succeeds.
    bool ReplaceSources(ObjectPtr&& result);

private:
    bool CollectLeaves(CVX_VornObject* object, CollectFlags flags);

    ObjectLinks sources_, leaves_;
};

// The new object is in page coordinates too. The old one is deleted.
bool ReplaceObject(CVX_VornObject& old_object, ObjectPtr&& new_object);

// What a result made of outlines stands for. Pictures have none, and nobody sees what is hidden: they stay, with the
// groups that clip them.
ObjectLinks GetReplaceable(const ObjectLinks& objects);

// The objects below this one, children first, and itself that have contours when their effects are taken into account.
ObjectLinks CollectPathBearingObjects(CVX_VornObject& object);

ObjectLinks GetTopObjects(const ObjectLinks& objects); // what they lie in directly below the root, each once
void RefreshTopObjects(const ObjectLinks& objects);    // bakes those, so that no matrix is left
ObjectPtr RemoveEmptyGroups(CVX_VornObject& object);   // what has no size; the object itself when that is so for it too

// In internal units; nothing without objects.
std::optional<Bounds> GetObjectsBoundsRect(const ObjectLinks& objects);
