// Transformations. Points are row vectors, multiplied from the left: A x B applies A first.
#pragma once

#include "geometry/point.h"

#include <algorithm>
#include <array>
#include <optional>

// The translation stands in the third row. The third column takes part in products, not in Map.
struct CVX_Matrix3x3 {
    double m00 = 1, m01 = 0, m02 = 0;
    double m10 = 0, m11 = 1, m12 = 0;
    double m20 = 0, m21 = 0, m22 = 1;

    static CVX_Matrix3x3 Product(const CVX_Matrix3x3& a, const CVX_Matrix3x3& b);

    // Each applies after what the matrix does already.
    void Concat(const CVX_Matrix3x3& other) { *this = Product(*this, other); }
    void Translate(double tx, double ty);
    void Scale(double sx, double sy);
    void Rotate(double degrees); // (1, 0) goes towards (0, -1)

    Point Map(Point point) const { return {point.x * m00 + point.y * m10 + m20, point.x * m01 + point.y * m11 + m21}; }
    // Divides by the third column, as a perspective needs it.
    Point MapPerspective(Point point) const { return Map(point) / (point.x * m02 + point.y * m12 + m22); }

    friend bool operator==(const CVX_Matrix3x3&, const CVX_Matrix3x3&) = default;
};

inline CVX_Matrix3x3 Translation(Point offset)
{
    return {1, 0, 0, 0, 1, 0, offset.x, offset.y, 1};
}

inline CVX_Matrix3x3 Scaling(double sx, double sy)
{
    return {sx, 0, 0, 0, sy, 0, 0, 0, 1};
}

// Below 0 when the matrix mirrors; how much larger areas become.
inline double Determinant(const CVX_Matrix3x3& matrix)
{
    return matrix.m00 * matrix.m11 - matrix.m01 * matrix.m10;
}

// Of the affine part, however small its scale. Nothing when it flattens the plane.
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

// The length that a unit has on average
inline double GetMeanScale(const CVX_Matrix3x3& matrix)
{
    return std::sqrt(std::abs(Determinant(matrix)));
}

// Pointers to the nine cells, row by row
template<class Matrix>
auto Cells(Matrix& matrix)
{
    return std::array{&matrix.m00, &matrix.m01, &matrix.m02, &matrix.m10, &matrix.m11,
                      &matrix.m12, &matrix.m20, &matrix.m21, &matrix.m22};
}

struct CVX_Matrix4x4 {
    std::array<std::array<double, 4>, 4> rows = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

    static CVX_Matrix4x4 Product(const CVX_Matrix4x4& a, const CVX_Matrix4x4& b);

    friend bool operator==(const CVX_Matrix4x4&, const CVX_Matrix4x4&) = default;
};

// Turns by the three angles, in degrees, after what the matrix does already: about x, then y, then z.
void RotateMatrix4x4(CVX_Matrix4x4& matrix, double ax, double ay, double az);

// What a matrix does beside turning, mirroring, sizing and moving. It comes after those, and keeps areas.
CVX_Matrix3x3 StretchOf(const CVX_Matrix3x3& matrix);
