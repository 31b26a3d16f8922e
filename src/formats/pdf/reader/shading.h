// Shadings, as gradients with stops.
#pragma once

#include "formats/pdf/reader/color_space.h"

namespace vxpdf {

struct CVX_PDFParser_Gradient {
    enum Type { ByFunction = 1, Axial, Radial, Triangles, Lattice, CoonsPatches, TensorPatches };

    struct Stop {
        double offset = 0;  // 0 to 1, ascending
        uint32_t color = 0; // red in the lowest byte
    };

    bool Parse(Value dictionary, const CVX_PdfColorSpace& space);
    void FindFormOfFunction(Value dictionary, const CVX_PdfColorSpace& space); // axial or radial, if it is
    void FindMeanColor(Value mesh, const CVX_PdfColorSpace& space);

    int type = 0;
    std::vector<Stop> stops; // one alone is the color of the whole
    Point start, end;
    double start_radius = 0, end_radius = 0;
};

} // namespace vxpdf
