// Which contours lie inside others: holes, and islands in holes.
#pragma once

#include "geometry/subpath.h"

#include <optional>
#include <vector>

// A contour that is asked about many others, flattened when it is first needed. The contours stay as they are.
class NestingCandidate {
public:
    explicit NestingCandidate(const CVX_VornSubpath& contour);
    NestingCandidate(NestingCandidate&&);
    ~NestingCandidate();

    bool Contains(NestingCandidate& other);  // only a closed contour does
    bool Surrounds(NestingCandidate& other); // likewise, and the other may touch it

private:
    class Area;

    bool IsBoxAround(const Bounds& other) const;
    const std::vector<Point>& Flattened();

    const CVX_VornSubpath& contour_;
    std::vector<Point> flattened_;
    std::unique_ptr<Area> area_;
};

// For each contour the place of the smallest closed one around it, which it may touch. Of equal contours none is around
// another, and the first is around what lies in them.
std::vector<std::optional<size_t>> FindContoursAround(const std::vector<const CVX_VornSubpath*>& contours);

// Gives every contour its role among the others.
void ClassifyNesting(const std::vector<CVX_VornSubpath*>& subpaths);
