// A contour that is compared with many others, as a stroke of the eraser is.
#pragma once

#include "geometry/box_tree.h"
#include "geometry/subpath.h"

// What the comparisons need of the contour is made once. It counts as closed, and so do the others.
class ContourProbe {
public:
    explicit ContourProbe(const CVX_VornSubpath& contour);

    const Bounds& GetBox() const { return box_; }
    bool Meets(const CVX_VornSubpath& other) const; // their areas overlap

private:
    bool Crosses(const std::vector<Point>& polygon) const;
    bool Contains(Point point) const;

    Bounds box_;
    std::vector<Point> corners_; // the first is the last, too
    BoxTree edges_;              // by the places of their ends
};
