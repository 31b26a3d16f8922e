// What pages ask of the operations on objects. Those fill this in when the program starts; until then pages do nothing
// and say so.
#pragma once

#include "document/objects/object.h"

class CVX_UndoRecorder;

struct CVX_ObjectOperations {
    // The objects leave their places for a new group, which has none yet.
    ObjectPtr (*MakeGroup)(const ObjectLinks& objects) = nullptr;

    // Puts what remains of the objects in their places and returns how many changed. The outline stays. A recorder that
    // doesn't save the whole page gets to know of each.
    int (*SubtractFromOthers)(CVX_VornObject& outline, const ObjectLinks& objects, bool keep_closed,
                              CVX_UndoRecorder* undo) = nullptr;

    // The result takes the place, the style and the name of the object. Takes the outline only when it succeeds.
    bool (*Unite)(CVX_VornObject& object, ObjectPtr&& outline) = nullptr;
};

inline CVX_ObjectOperations ObjectOperations;
