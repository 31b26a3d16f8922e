// Areas of objects united, intersected and taken from each other.
#pragma once

#include "document/effects/clipping.h"
#include "document/effects/object_utils.h"

class CVX_UndoRecorder;

enum class BoolOpFlag : uint32_t {
    RefitCurves = 2,       // else results consist of short lines
    CutAsOpenLines = 8,    // SubtractFront and SubtractFromOthers: what is left of the outlines, not of the areas
    PiecesInGroup = 0x10,  // Intersect and SubtractFront: not in a folder
    KeepFirstName = 0x20,  // Union
    FilledAreAreas = 0x40, // also where their outline is open
};
using enum BoolOpFlag;
using BoolOpFlags = Flags<BoolOpFlag>;

// Front and back follow the objects' `order`: number the page first. Results lie nowhere, and are none when the
// operation refuses. A command is `operation.PutInPlace(operation.Union(flags))`.
class CVX_VornObjectUtilsBoolOp : public CVX_VornObjectUtilsBase {
public:
    ObjectPtr Union(BoolOpFlags flags = {}); // one shape, with the look of the object furthest back

    // Of exactly two leaves. All but Exclude give a container with a piece for each object of the one that is cut.
    ObjectPtr Intersect(BoolOpFlags flags = {});
    ObjectPtr Exclude(BoolOpFlags flags = {});
    ObjectPtr SubtractBack(BoolOpFlags flags = {});  // from the front
    ObjectPtr SubtractFront(BoolOpFlags flags = {}); // from the back

    CVX_VornObject* PutInPlace(ObjectPtr result); // of the sources, which are deleted; none without a result

    // Cuts the first leaf out of the others, in their places. Says how many that were.
    int SubtractFromOthers(BoolOpFlags flags = {}, CVX_UndoRecorder* undo = nullptr);

private:
    CVX_VornObject* GetFirstSource() const override { return KeyObject; }
    bool FindPair(CVX_VornObject*& front, CVX_VornObject*& back);

    CVX_VornObject* KeyObject = nullptr; // whose place the result takes
};

// A container with a piece for each seen object of the target; none without any. Takes the flags of Intersect.
ObjectPtr CutIntoPieces(const ObjectLinks& cutters, CVX_VornObject& target, ClipOperation operation,
                        const wchar_t* name, BoolOpFlags flags);

// The eraser's two ways, for CVX_ObjectOperations
int EraseFromObjects(CVX_VornObject& outline, const ObjectLinks& objects, bool keep_closed, CVX_UndoRecorder* undo);
bool UniteWithStroke(CVX_VornObject& object, ObjectPtr&& outline);
