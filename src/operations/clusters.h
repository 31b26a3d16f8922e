// Which objects may touch each other, going by their bounds: those are welded together for a cut.
#pragma once

#include "document/objects/object.h"

struct CVX_ObjectCluster {
    void Add(CVX_VornObject& object);
    void Absorb(const CVX_ObjectCluster& other);

    ObjectLinks Objects; // in the order in which they joined
    Bounds bounds;
};

// Every object is in one cluster. Objects whose bounds overlap or touch are in the same.
std::vector<CVX_ObjectCluster> FindIntersectingShapes(const ObjectLinks& objects);
