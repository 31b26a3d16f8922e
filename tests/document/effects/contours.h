// Measures of whole paths, in user units.
#pragma once

#include "geometry/path_list.h"
#include "geometry/units.h"

// Holes that turn the other way count as such.
inline double AreaOf(const CVX_VornPathList& path)
{
    double area = 0;
    for (const auto& subpath : path.Subpaths()) {
        if (!subpath->closed)
            continue;
        const auto flat = subpath->FlattenToSubpath(0.1);
        for (const PathSegment& segment : flat->Segments())
            area += Cross(segment.start->Position(), segment.end->Position()) / 2;
    }
    return std::abs(area) / (InternalUnitsFactor * InternalUnitsFactor);
}

inline double OpenLengthOf(const CVX_VornPathList& path)
{
    double length = 0;
    for (const auto& subpath : path.Subpaths())
        length += subpath->closed ? 0 : subpath->GetLength();
    return length / InternalUnitsFactor;
}
