// The one rule of which geometry the files for cutting machines get.
#pragma once

#include "cutting/jobs/cut_object_set.h"

class CVX_VornProject;

// The visible shapes at and below the object, without pictures and the guides of texts
ObjectLinks CollectCutShapes(CVX_VornObject& object);

// Of a shape with its effects; a blackout has no holes.
std::vector<const CVX_VornSubpath*> GetCutContours(const CVX_VornObject& shape);

// The shapes of a page as they are cut: welded, clipped to the cutting area and dashed. They live as long as this does.
class CutOutlines {
public:
    CutOutlines(const CVX_VornProject& project, CVX_VornPage& page);

    // From back to front. A piece is what the user moves as one: a shape, or all of a group or a text.
    const std::vector<ObjectLinks>& Pieces() const { return pieces_; }

private:
    CVX_VornCutObjectSet set_;
    std::vector<ObjectLinks> pieces_;
};
