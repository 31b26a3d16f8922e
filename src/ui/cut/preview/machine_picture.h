// The machine that the cut preview draws around the mat: two ends, a bar between them and a body under the mat.
#pragma once

#include "geometry/point.h"

#include <cairo.h>
#include <optional>

class CVX_VornCutter;

// In inches from the top left corner of a vertical mat; the preview turns it with the mat.
class CVX_VornControlCutPreview_Cutter {
public:
    struct Look;

    // For the cutter's model and a mat of this size; none for machines without a picture.
    static std::optional<CVX_VornControlCutPreview_Cutter> Build(const CVX_VornCutter& cutter, double across,
                                                                 double along);

    Bounds GetBounds() const;
    bool TurnsJob() const; // by 180 degrees: its origin is the far corner of the mat

    void Draw(cairo_t* cairo) const; // under the mat

private:
    const Look* look_ = nullptr;
    Bounds left_end_, right_end_, bar_, body_;
    std::optional<Bounds> panel_, foot_;
};
