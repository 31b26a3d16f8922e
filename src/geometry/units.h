// Lengths. Users give inches; geometry is stored in internal units.
#pragma once

inline constexpr double InternalUnitsFactor = 96.0; // internal units in an inch
