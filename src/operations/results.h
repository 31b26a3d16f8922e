// How operations make their results from objects, and put them in the objects' places. Results are made in the
// coordinates of the page.
#pragma once

#include "document/effects/object_utils.h"
#include "document/effects/refitting.h"

#include <span>

// What results take from the objects that they are made of
inline constexpr CopyFlags CopyLook = CopyFill | CopyStroke | CopyVisibility;
inline constexpr CopyFlags CopyLookAndName = CopyLook | CopyNames;
inline constexpr CopyFlags CopyLabels = CopyNames | CopyVisibility;

// Reading
bool HasContours(const CVX_VornObject& object);                   // of its own, with its effects; pictures have none
CVX_VornObject* GetTextOfGroupPath(const CVX_VornObject& object); // none for other objects

// Making
void AppendShownContours(const CVX_VornObject& object, CVX_VornPathList& out); // with effects; blackouts without holes
void AppendPolygon(std::span<const Point> corners, CVX_VornPathList& out);
void RemoveCrumbs(
    CVX_VornObject& result); // contours that are thinner than any blade cuts, and pieces that held no other
void PassOnProperties(const CVX_VornObject& object, CVX_VornObject& result, CopyFlags flags); // gradients stay in place
ShapePtr MakePlainShape(const CVX_VornObject& object); // with its look and its name
// Lines that came of lines among the sources would get the fill of the areas around them: then the result is a group of
// both, with the areas first.
ObjectPtr SplitOffLines(ShapePtr shape, const ObjectLinks& sources);

// Placing. The old object is deleted; without a parent nothing happens, and none is returned.
CVX_VornObject* PutInPlaceOf(CVX_VornObject& object, ObjectPtr result);
CVX_VornObject* TurnIntoFolder(CVX_VornObject& group);
void ReplaceContours(CVX_VornObject& object, const CVX_VornPathList& contours); // they stand for its effects too
