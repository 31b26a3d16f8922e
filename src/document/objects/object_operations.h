// What pages ask of the operations on objects.
#pragma once

#include "document/objects/object.h"
#include "foundation/hook.h"

class CVX_UndoRecorder;

struct CVX_ObjectOperations {
    // The objects leave their places for a new group, which has none yet.
    Hook<ObjectPtr(const ObjectLinks& objects)> MakeGroup{"MakeGroup"};

    // Puts what remains of the objects in their places and returns how many changed. The outline stays. A recorder that
    // doesn't save the whole page gets to know of each.
    Hook<int(CVX_VornObject& outline, const ObjectLinks& objects, bool keep_closed, CVX_UndoRecorder* undo)>
        SubtractFromOthers{"SubtractFromOthers"};

    // The result takes the place, the style and the name of the object. Takes the outline only when it succeeds.
    Hook<bool(CVX_VornObject& object, ObjectPtr&& outline)> Unite{"Unite"};
};

inline CVX_ObjectOperations ObjectOperations;
