// Areas and lines of objects combined, grown and shrunk.
//
// Objects count as the page shows them, with their effects. Results are new shapes that lie nowhere yet; they are none
// when there was nothing to compute with, and have no contours when nothing is left.
#pragma once

#include "document/effects/refitting.h"

enum class ClipOperation {
    Union = 0,
    Intersection = 1,
    SecondMinusFirst = 2,
    FirstMinusSecond = 3,
    Exclusion = 4,               // what belongs to one of them only
    SecondOutlineMinusFirst = 5, // as open lines
    SecondOutlineInFirst = 6,
};

struct CVX_ClipParams {
    bool FitCurves = true;          // else the result consists of short lines
    bool CloseFilled = false;       // a filled object is an area, also when its outline is open
    bool SkipInnerSubpaths = false; // those inside others; blackouts never have them
    EffectPathFlags PathListFlags = AllStyledEffects | ShadowPath; // see CVX_VornObject::GetEffectPathList
};

enum class OffsetJoin : int32_t { Square = 0, Round = 1, Miter = 2 };

struct CVX_OffsetRequest : CVX_ClipParams {
    OffsetJoin JoinKind = OffsetJoin::Miter;
    double Distance = 1;             // in internal units; negative ones lead inwards
    double MiterLimit = 10;          // as a multiple of the distance
    bool BothSides = false;          // the band that a stroke of twice the distance covers
    StrokeCap Cap = StrokeCap::Butt; // of open lines
};

// The result has the fill and the stroke of the first object. Open lines take part, too: they stay outside the other
// area, or inside it for an intersection.
ShapePtr ClipObjectPair(CVX_VornObject& first, CVX_VornObject& second, ClipOperation operation,
                        const CVX_ClipParams& params = {});
// The same with each of the others; what the first takes is computed once.
std::vector<ShapePtr> ClipEach(CVX_VornObject& first, const ObjectLinks& others, ClipOperation operation,
                               const CVX_ClipParams& params = {});
// What of the object lies in each of the rectangles, without its look; none where the user has cancelled. Its area is
// computed once.
std::vector<ShapePtr> IntersectWithEach(CVX_VornObject& object, const std::vector<Bounds>& rectangles);
ShapePtr UnionObjectList(const ObjectLinks& objects, const CVX_ClipParams& params = {}); // of two at least
void UnionObjectInPlace(CVX_VornObject& shape, const CVX_ClipParams& params = {});       // of its overlapping contours
// The outline of what a filled shape shows, when contours of it run through that area; else none, also when one runs
// out and back: such a slot is cut.
ShapePtr OutlineOverlaps(CVX_VornObject& shape);

// Where closed contours overlap, the outline of what the winding rule fills takes their place. `size` is about that of
// the path. Other paths keep their points, also those of strokes, whose contours run there and back.
void UniteOverlaps(CVX_VornPathList& path, double size);

ShapePtr OffsetObjectToShape(CVX_VornObject& object, const CVX_OffsetRequest& request);
