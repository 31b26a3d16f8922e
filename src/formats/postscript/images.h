// Pictures, whose data mostly stands in the program. What can't be decoded is passed over, and the context told.
#pragma once

#include "formats/postscript/scanner.h"

namespace postscript {

// Each paints what its operator takes off the stack: a dictionary, or the older row of operands.
bool PaintImage(Context& context);
bool PaintColorImage(Context& context);
bool PaintImageMask(Context& context); // in the fill color

// Bytes of a file, a string or a procedure that is run again and again; fewer when there are no more
std::string ReadSource(Context& context, const Object& source, size_t count);

// Takes the description from the operand stack; false when that is empty.
bool DecodeBinarySection(Context& context, const BinarySection& section);

} // namespace postscript
