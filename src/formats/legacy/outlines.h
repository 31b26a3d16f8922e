// Outlines as the oldest versions store them: an element for each point, with the offsets of point_text.h.
#pragma once

#include "formats/native/point_text.h"
#include "foundation/xml/element.h"

#include <span>

class CVX_VornObject;
class CVX_XmlWriter;

inline constexpr const wchar_t* PointKindLetters[] = {L"l", L"c", L"co"}; // a line or a curve starts; a control point

// The element "outlines"
void WriteOutlines(const CVX_VornObject& owner, std::span<const CVX_VornSubpath* const> contours, PositionOf position,
                   CVX_XmlWriter& writer);

// One "path" of it. None for one without points. A key of 0 means that the points have no offsets.
CVX_VornSubpath* ReadOutlinePath(CVX_VornPathList& path, const CVX_XmlElement& element, uint32_t list_key);
