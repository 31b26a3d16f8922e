// Questions about several objects, or about a tree of them.
#pragma once

#include "document/objects/object.h"

#include <span>

CVX_VornObject* FindObjectById(CVX_VornObject& object, int32_t id); // the object itself, or what lies below it
ObjectLinks ChildrenOf(const CVX_VornObject& object);               // for walks that change the list

// What clips or masks the others of a group, and is none of them: its last child. Null: nothing does.
CVX_VornObject* GetClip(const CVX_VornObject& group);
std::span<const ObjectPtr> GetMembers(const CVX_VornObject& container); // its children without that one
bool IsClip(const CVX_VornObject& object);                              // of the group that it lies in
// The outermost group around the object that has one, below `within` if that is given. Null: none has.
CVX_VornObject* FindClippingGroup(const CVX_VornObject& object, const CVX_VornObject* within = nullptr);

// The object itself, or what it lies in directly below the root.
CVX_VornObject* GetTopLevelObject(CVX_VornObject* object);
CVX_VornObject* OutermostGroup(const CVX_VornObject& object); // around it; layers are no groups. Null: none
// The outermost group of the object that is drawn first. The page must have numbered its objects.
CVX_VornObject* FindFirstInOrder(const ObjectLinks& objects);
bool InsertBehind(ObjectPtr&& object, CVX_VornObject* reference); // at the very back when that is the root
inline bool IsMereLook(const CVX_VornObject& object)
{
    return object.look_part != LookPart::None;
}
void SetLookPart(CVX_VornObject& object, LookPart part); // with a name that tells it to older programs
LookPart FindLookPart(std::wstring_view name);           // of their files
bool IsPicture(const CVX_VornObject& object);            // or pictures in a group, maybe clipped
ObjectPtr MakeWhiteArea(LookPart part, const Bounds& box, double opacity);

void MultiplyOpacity(CVX_VornObject& object, double opacity); // of its fill and its stroke
// Groups have no opacity. Where members cover each other, the lower ones must not show through, so a mask takes it.
// The area is what they cover, in their coordinates. Whoever takes the group apart gives it to the members.
void SetGroupOpacity(CVX_VornObject& group, double opacity, const Bounds& area);
void GiveOpacityToMembers(CVX_VornObject& group);
bool HasMaskedGroup(const CVX_VornObject& object);
int CountObjectStones(const CVX_VornObject& object);

// In user units; all 0 without any object that has bounds. False for an empty list only.
bool GetObjectsBounds(const ObjectLinks& objects, Bounds& out);

// Of one of the object's paths. A blackout shows its outline without the contours that lie inside others.
std::vector<const CVX_VornSubpath*> GetShownContours(const CVX_VornObject& object, const CVX_VornPathList& path,
                                                     bool outer_only = false);

// The contours that cutting the object cuts, in the color of its stroke. They stay where they are.
void CollectCutPaths(CVX_VornObject& object, CVX_VornPathListReference& out);

// Inserts a node on the segment that starts at a and ends at b, nearest to a place in user units.
bool InsertPathPointOnSegment(double x, double y, CVX_VornPathPoint* a, CVX_VornPathPoint* b);
