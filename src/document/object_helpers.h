// Questions about several objects, or about a tree of them.
#pragma once

#include "document/object.h"

#include <optional>

CVX_VornObject* FindObjectById(CVX_VornObject& object, int32_t id); // the object itself, or what lies below it
// The object itself, or what it lies in directly below the root.
CVX_VornObject* GetTopLevelObject(CVX_VornObject* object);
// The outermost group of the object that is drawn first. The page must have numbered its objects.
CVX_VornObject* FindFirstInOrder(const ObjectLinks& objects);
bool InsertBehind(ObjectPtr&& object, CVX_VornObject* reference); // at the very back when that is the root
bool HasMaskedGroup(const CVX_VornObject& object);
int CountObjectStones(const CVX_VornObject& object);

inline CVX_Matrix3x3 Translation(Point offset)
{
    return {1, 0, 0, 0, 1, 0, offset.x, offset.y, 1};
}

// Below 0 when the matrix mirrors; how much larger areas become.
inline double Determinant(const CVX_Matrix3x3& matrix)
{
    return matrix.m00 * matrix.m11 - matrix.m01 * matrix.m10;
}

// Of the affine part. Scales down to a font's units too, which are too small for CVX_Matrix3x3::Invert.
std::optional<CVX_Matrix3x3> InverseOf(const CVX_Matrix3x3& matrix);

// Turns the x axis by one angle and the y axis by the other, in degrees, about a point in internal units.
CVX_Matrix3x3 TurnAbout(Point pivot, double angle_x, double angle_y);

inline bool IsIdentityMatrix(const CVX_Matrix3x3& matrix)
{
    return matrix == CVX_Matrix3x3();
}

// The length that a unit has where the matrix stretches most
inline double GetLargestScale(const CVX_Matrix3x3& matrix)
{
    return std::max(Length({matrix.m00, matrix.m01}), Length({matrix.m10, matrix.m11}));
}

// In user units; false, and all 0, without any object that has bounds.
bool GetObjectsBounds(const ObjectLinks& objects, Bounds& out);

// The contours that cutting the object cuts, in the color of its stroke. They stay where they are.
void CollectCutPaths(CVX_VornObject& object, CVX_VornPathListReference& out);

// Inserts a node on the segment that starts at a and ends at b, nearest to a place in user units.
bool InsertPathPointOnSegment(double x, double y, CVX_VornPathPoint* a, CVX_VornPathPoint* b);

// Whether the point lies in a polygon, by the even-odd rule.
bool PointInPolygon(double x, double y, const std::vector<Point>& polygon);
