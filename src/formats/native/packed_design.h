// Designs as content packages hold them.
#pragma once

#include "document/objects/object.h"

#include <string>

// Groups of plain shapes become compact records, anything else the element that a document would have. Empty when a
// picture is nowhere to be found.
std::string WriteDesign(const CVX_VornObject& design);
ObjectPtr ReadDesign(std::string bytes); // none when they are damaged
