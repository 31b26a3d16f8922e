// Lines cut where they enter or leave an area. The Clipper library can do that, too, but loses and repeats pieces.
#pragma once

#include <clipper.hpp>

// By the even-odd rule. Lines keep their direction and their order.
ClipperLib::Paths ClipLines(const ClipperLib::Paths& lines, const ClipperLib::Paths& area, bool keep_inside);
