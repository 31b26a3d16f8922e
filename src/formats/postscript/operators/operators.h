// The vocabulary, in tables by subject, and what several subjects need.
#pragma once

#include "formats/postscript/context.h"

namespace postscript {

using OperatorTable = std::span<const Operator>;

OperatorTable StackOperators(); // composites.cpp
OperatorTable CompositeOperators();
OperatorTable DictionaryOperators();
OperatorTable MathOperators();    // math.cpp
OperatorTable ControlOperators(); // control.cpp
OperatorTable ConversionOperators();
OperatorTable MatrixOperators(); // matrices.cpp
OperatorTable StateOperators();  // state.cpp
OperatorTable ColorOperators();
OperatorTable PathOperators(); // paths.cpp
OperatorTable IllustratorOperators();
OperatorTable PatternOperators(); // patterns.cpp
OperatorTable HalftoneOperators();
OperatorTable ResourceOperators(); // environment.cpp
OperatorTable FileOperators();
OperatorTable FontOperators();
OperatorTable DeviceOperators();

// Operators without an effect
template<int count>
bool Takes(Context& context)
{
    return context.Discard(count);
}
template<Kind kind>
bool TakesOne(Context& context)
{
    Object operand;
    return context.Pop(operand, kind);
}

// For one more holder: the object itself, but a copy of a graphics state
Object Share(Context& context, const Object& object);
// These count the length of a string as work.
std::string_view TextOf(Context& context, const Object& object);
Name KeyOf(Context& context, const Object& object);

bool PopMatrix(Context& context, Object& array); // of six elements or more
CVX_Matrix3x3 ReadMatrixArray(const Object& array);

bool SaveState(Context& context);
bool RestoreState(Context& context);

// Those that Illustrator has short names for
bool SetLineWidth(Context& context);
bool SetLineCap(Context& context);
bool SetLineJoin(Context& context);
bool SetMiterLimit(Context& context);
bool SetDash(Context& context);
bool SetFlat(Context& context);

} // namespace postscript
