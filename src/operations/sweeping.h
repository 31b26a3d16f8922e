// The area that a line passes over while it moves.
#pragma once

#include "document/effects/polygons.h"

// `moved` has a point for each of `line`. The strips that are added all wind the same way: united by the non-zero rule
// they are the area. Neighboring edges that face the same way share a strip, which is far less work for the union than
// a face for each.
void AppendSweptStrips(const ClipperLib::Path& line, const ClipperLib::Path& moved, ClipperLib::Paths& out);
