/*
 * Builds, combines, inverts and takes apart affine transforms of the plane, and turns 4x4
 * matrices. Offsets stand in the bottom row, so points count as rows and the left factor of a
 * product acts first. Angles come in degrees and are converted just before the sines and cosines.
 */
#include "geometry/matrix.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double Degree = std::numbers::pi / 180;

} // namespace

CVX_Matrix3x3 CVX_Matrix3x3::Product(const CVX_Matrix3x3& a, const CVX_Matrix3x3& b)
{
    return {
        a.m00 * b.m00 + a.m01 * b.m10 + a.m02 * b.m20, a.m00 * b.m01 + a.m01 * b.m11 + a.m02 * b.m21,
        a.m00 * b.m02 + a.m01 * b.m12 + a.m02 * b.m22, a.m10 * b.m00 + a.m11 * b.m10 + a.m12 * b.m20,
        a.m10 * b.m01 + a.m11 * b.m11 + a.m12 * b.m21, a.m10 * b.m02 + a.m11 * b.m12 + a.m12 * b.m22,
        a.m20 * b.m00 + a.m21 * b.m10 + a.m22 * b.m20, a.m20 * b.m01 + a.m21 * b.m11 + a.m22 * b.m21,
        a.m20 * b.m02 + a.m21 * b.m12 + a.m22 * b.m22,
    };
}

void CVX_Matrix3x3::Translate(double tx, double ty)
{
    Concat({1, 0, 0, 0, 1, 0, tx, ty, 1});
}

void CVX_Matrix3x3::Scale(double sx, double sy)
{
    Concat({sx, 0, 0, 0, sy, 0, 0, 0, 1});
}

void CVX_Matrix3x3::Rotate(double degrees)
{
    const double c = std::cos(degrees * Degree);
    const double s = std::sin(degrees * Degree);
    // A quarter turn takes (1, 0) to (0, -1).
    Concat({c, -s, 0, s, c, 0, 0, 0, 1});
}

std::optional<CVX_Matrix3x3> InverseOf(const CVX_Matrix3x3& matrix)
{
    const double determinant = Determinant(matrix);
    const double largest =
        std::max({std::abs(matrix.m00), std::abs(matrix.m01), std::abs(matrix.m10), std::abs(matrix.m11)});
    // The limit grows with the square of the entries, so a tiny even scale still has an inverse,
    // while scales of 1 and 1e-13 count as flat. NaN and infinity end here too.
    if (!std::isfinite(determinant) || determinant == 0 || std::abs(determinant) < 1e-12 * largest * largest)
        return std::nullopt;
    CVX_Matrix3x3 inverse = {matrix.m11 / determinant,  -matrix.m01 / determinant, 0,
                             -matrix.m10 / determinant, matrix.m00 / determinant,  0};
    // The offset is undone last, through the inverse that has no offset yet: scale 2 with offset
    // (6, 4) gives (-3, -2).
    const Point origin = -inverse.Map({matrix.m20, matrix.m21});
    inverse.m20 = origin.x;
    inverse.m21 = origin.y;
    return inverse;
}

// The first angle shapes the new x, the second the new y, and the pivot stays in place. Equal
// angles give a plain rotation, others a skew; angles 90 degrees apart flatten the plane.
CVX_Matrix3x3 TurnAbout(Point pivot, double angle_x, double angle_y)
{
    const double a = angle_x * Degree;
    const double b = angle_y * Degree;
    CVX_Matrix3x3 turn = Translation(-pivot);
    turn.Concat({std::cos(a), -std::sin(b), 0, std::sin(a), std::cos(b), 0, 0, 0, 1});
    turn.Concat(Translation(pivot));
    return turn;
}

CVX_Matrix4x4 CVX_Matrix4x4::Product(const CVX_Matrix4x4& a, const CVX_Matrix4x4& b)
{
    CVX_Matrix4x4 product;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) {
            product.rows[i][j] = 0;
            for (int k = 0; k < 4; ++k)
                product.rows[i][j] += a.rows[i][k] * b.rows[k][j];
        }
    }
    return product;
}

// Turns about x, then y, then z, after what the matrix already does. A positive az takes x towards
// y, the opposite sense to the 3x3 Rotate.
void RotateMatrix4x4(CVX_Matrix4x4& matrix, double ax, double ay, double az)
{
    const double cx = std::cos(ax * Degree), sx = std::sin(ax * Degree);
    const double cy = std::cos(ay * Degree), sy = std::sin(ay * Degree);
    const double cz = std::cos(az * Degree), sz = std::sin(az * Degree);
    const CVX_Matrix4x4 about_x = {{{{1, 0, 0, 0}, {0, cx, sx, 0}, {0, -sx, cx, 0}, {0, 0, 0, 1}}}};
    const CVX_Matrix4x4 about_y = {{{{cy, 0, -sy, 0}, {0, 1, 0, 0}, {sy, 0, cy, 0}, {0, 0, 0, 1}}}};
    const CVX_Matrix4x4 about_z = {{{{cz, sz, 0, 0}, {-sz, cz, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}};
    const CVX_Matrix4x4 turn = CVX_Matrix4x4::Product(CVX_Matrix4x4::Product(about_x, about_y), about_z);
    matrix = CVX_Matrix4x4::Product(matrix, turn);
}

// The symmetric factor of the polar decomposition. What stored digits leave of it counts as none.
CVX_Matrix3x3 StretchOf(const CVX_Matrix3x3& matrix)
{
    // Dividing by the area drops the even scale: scales 4 and 1 give xx = 4, yy = 0.25, divisor
    // 2.5, and so a stretch of 2 and 0.5.
    const double area = std::abs(matrix.m00 * matrix.m11 - matrix.m01 * matrix.m10);
    const double xx = (matrix.m00 * matrix.m00 + matrix.m10 * matrix.m10) / area;
    const double yy = (matrix.m01 * matrix.m01 + matrix.m11 * matrix.m11) / area;
    const double xy = (matrix.m00 * matrix.m01 + matrix.m10 * matrix.m11) / area;
    const double divisor = std::sqrt(xx + yy + 2);
    // Written as a negation so that NaN, which an area of zero can cause, also ends here.
    if (!(divisor < 1e4) || std::hypot(xx - yy, xy) < 1e-4)
        return {};
    // This short form of the square root holds only because xx * yy - xy * xy is 1 after the
    // division.
    return {(xx + 1) / divisor, xy / divisor, 0, xy / divisor, (yy + 1) / divisor, 0, 0, 0, 1};
}
