// Matrices, and the mapping between user space and device space.
#include "formats/postscript/operators/operators.h"

#include <algorithm>
#include <numbers>

namespace postscript {

bool PopMatrix(Context& context, Object& array)
{
    return context.Pop(array, Kind::Array) && (array.Length() >= 6 || context.Fail(Error::OutOfRange));
}

CVX_Matrix3x3 ReadMatrixArray(const Object& array)
{
    const auto at = [&](int i) { return array.As<Array>()->elements[i].GetReal(); };
    return {at(0), at(1), 0, at(2), at(3), 0, at(4), at(5), 1};
}

namespace {

using Matrix = CVX_Matrix3x3;

bool PushWith(Context& context, const Object& array, const Matrix& m)
{
    const Object values[] = {m.m00, m.m01, m.m10, m.m11, m.m20, m.m21};
    std::ranges::copy(values, array.As<Array>()->elements.begin());
    return context.Push(array);
}

bool FillOperand(Context& context, const Matrix& matrix)
{
    Object array;
    return PopMatrix(context, array) && PushWith(context, array, matrix);
}

bool SetCurrent(Context& context, const Matrix& matrix)
{
    context.State().matrix = matrix;
    return true;
}

bool ApplyFirst(Context& context, const Matrix& matrix)
{
    return SetCurrent(context, Matrix::Product(matrix, context.State().matrix));
}

// Several operators work on a matrix on top of the stack, when there is one, in place of the current one.
bool PopOptionalMatrix(Context& context, Object& array)
{
    return context.operands.empty() || context.operands.back().kind != Kind::Array || PopMatrix(context, array);
}

bool Transform(Context& context, size_t count, Matrix (*make)(const double* operands))
{
    Object array;
    double operands[2] = {};
    if (!PopOptionalMatrix(context, array) || !context.PopReals({operands, count}))
        return false;
    if (array.kind != Kind::Array)
        return ApplyFirst(context, make(operands));
    return PushWith(context, array, Matrix::Product(ReadMatrixArray(array), make(operands)));
}

Matrix MakeTranslation(const double* offset)
{
    return Translation({offset[0], offset[1]});
}

Matrix MakeScaling(const double* factors)
{
    return {factors[0], 0, 0, 0, factors[1], 0, 0, 0, 1};
}

Matrix MakeRotation(const double* degrees)
{
    const double angle = *degrees * std::numbers::pi / 180, cos = std::cos(angle), sin = std::sin(angle);
    return {cos, sin, 0, -sin, cos, 0, 0, 0, 1};
}

// What lies above the matrix is dropped.
bool SetMatrix(Context& context)
{
    Object array;
    if (!context.Pop(array))
        return false;
    if (array.kind == Kind::Array && array.Length() < 6)
        return context.Fail(Error::OutOfRange);
    while (array.kind != Kind::Array || array.Length() < 6) {
        if (!context.Pop(array))
            return context.Fail(Error::WrongKind);
    }
    return SetCurrent(context, ReadMatrixArray(array));
}

bool Concat(Context& context)
{
    Object array;
    return PopMatrix(context, array) && ApplyFirst(context, ReadMatrixArray(array));
}

bool ConcatMatrix(Context& context)
{
    Object first, second, result;
    return PopMatrix(context, result) && PopMatrix(context, second) && PopMatrix(context, first) &&
           PushWith(context, result, Matrix::Product(ReadMatrixArray(first), ReadMatrixArray(second)));
}

Matrix InverseOrSame(const Matrix& matrix)
{
    return InverseOf(matrix).value_or(matrix);
}

bool InvertMatrix(Context& context)
{
    Object source, result;
    return PopMatrix(context, result) && PopMatrix(context, source) &&
           PushWith(context, result, InverseOrSame(ReadMatrixArray(source)));
}

enum class Mapped { Place, Distance };
enum class Towards { Device, User };

template<Mapped what, Towards space>
bool Map(Context& context)
{
    Object array;
    double point[2];
    if (!PopOptionalMatrix(context, array) || !context.PopReals(point))
        return false;
    Matrix matrix = array.kind == Kind::Array ? ReadMatrixArray(array) : context.State().matrix;
    if (space == Towards::User)
        matrix = InverseOrSame(matrix);
    if (what == Mapped::Distance)
        matrix.m20 = matrix.m21 = 0;
    const Point mapped = matrix.Map({point[0], point[1]});
    return context.Push(mapped.x, mapped.y);
}

} // namespace

OperatorTable MatrixOperators()
{
    static constexpr Operator table[] = {
        {"matrix", [](Context& c) { return PushWith(c, c.NewArray(std::vector<Object>(6)), {}); }},
        {"initmatrix", [](Context& c) { return SetCurrent(c, {}); }},
        {"identmatrix", [](Context& c) { return FillOperand(c, {}); }},
        {"defaultmatrix", [](Context& c) { return FillOperand(c, {}); }},
        {"currentmatrix", [](Context& c) { return FillOperand(c, c.State().matrix); }},
        {"setmatrix", SetMatrix},
        {"translate", [](Context& c) { return Transform(c, 2, MakeTranslation); }},
        {"scale", [](Context& c) { return Transform(c, 2, MakeScaling); }},
        {"rotate", [](Context& c) { return Transform(c, 1, MakeRotation); }},
        {"concat", Concat},
        {"concatmatrix", ConcatMatrix},
        {"invertmatrix", InvertMatrix},
        {"transform", Map<Mapped::Place, Towards::Device>},
        {"dtransform", Map<Mapped::Distance, Towards::Device>},
        {"itransform", Map<Mapped::Place, Towards::User>},
        {"idtransform", Map<Mapped::Distance, Towards::User>},
    };
    return table;
}

} // namespace postscript
