// Letters of a script run into each other. A blade that followed each outline would cut the words into pieces.
#pragma once

#include "document/objects/object.h"

// Those whose outlines cross, of the same text and the same look. Texts that are mere outlines stay as they are seen.
std::vector<ObjectLinks> FindJoinedLetters(const ObjectLinks& objects);
