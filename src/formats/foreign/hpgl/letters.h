// The letters of plotters: a few strokes each, which a pen or a blade follows once.
#pragma once

#include "geometry/point.h"

#include <vector>

inline constexpr double LetterWidth = 4, LetterHeight = 6; // of a capital, from the baseline up

// Lines from point to point; none for a space, and for what plotters have no letter for.
std::vector<std::vector<Point>> GetLetterStrokes(char letter);
