// Pictures whose data stands in the program. What can't be decoded is passed over.
#pragma once

#include "formats/postscript/scanner.h"

namespace postscript {

// Reads the ASCII85 data that follows in the program, and paints it.
void DecodeFromDictionary(Context& context, Dict& description);

// Takes the description from the operand stack; false when that is empty.
bool DecodeBinarySection(Context& context, const BinarySection& section);

} // namespace postscript
