// Contours as documents store them: a text of commands, with an offset on each coordinate that follows from three
// numbers stored beside it.
#pragma once

#include "geometry/path_list.h"

#include <string>
#include <string_view>

inline constexpr const wchar_t* RoleLetters[] = {L"u", L"e", L"i"}; // of NestingRole

struct PointKeys {
    uint32_t list = 0;    // random, one for all contours of an object
    uint32_t contour = 0; // random
    uint32_t index = 0;   // of the contour, from 1
    bool plain = false;   // without offsets, as undo files have it
    bool older = false;   // versions 2 to 4: smaller offsets, and none unless both random numbers are there
};

inline constexpr uint32_t ListKeys = 65536, ContourKeys = 8192;
uint32_t NewPointKey(uint32_t below); // never 0

Point GetPointOffset(const PointKeys& keys, uint32_t ordinal); // of a point of the contour, from 1
// All digits that tell the number from others, and never an exponent
void AppendCoordinate(std::string& out, double number);

// "Mp:1,2 Lc:3,4 Cs:5,6,7,8,9,10 Z;" with the untransformed positions. A curve without an end is left out.
void AppendPointText(std::string& out, const CVX_VornSubpath& contour, const PointKeys& keys);

// Adds the contour to the list; a closed one ends as `closing` says. Null for a faulty text: what stands before the
// fault is still being built then, and joins the list when the next contour begins.
CVX_VornSubpath* ReadPointText(std::string_view text, const PointKeys& keys, CVX_VornPathList& path,
                               Ending closing = Ending::Close);
