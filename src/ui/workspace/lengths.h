// Lengths are kept in inches and shown in the project's units.
#pragma once

#include "foundation/settings/mat_sizes.h"
#include "ui/toolkit/controls/edit_box_measure.h"

constexpr double UnitFactor(MatUnits units) // how many of them make an inch
{
    return units == MatUnits::Millimeters ? 25.4 : units == MatUnits::Centimeters ? 2.54 : 1;
}

constexpr MeasureUnit MeasureUnitOf(MatUnits units)
{
    return units == MatUnits::Millimeters   ? MeasureUnit::Millimeter
           : units == MatUnits::Centimeters ? MeasureUnit::Centimeter
                                            : MeasureUnit::Inch;
}
