// All that lies between a picture and its outlines on the mat: filters, the tracer, colors and an offset.
#pragma once

#include "document/objects/object.h"
#include "imaging/image.h"
#include "operations/tracing/trace_params.h"

struct PictureTrace {
    ObjectPtr outlines;                // as large as the picture is by its resolution, at the origin; none: it failed
    std::vector<PaletteColor> palette; // of color layers: what the color mask chooses from
};

bool ReadPictureToTrace(const CVX_FilePath& file, CVX_Image& picture); // with 32 bits and a resolution

// On any thread, for a picture of 32 bits. The color mask counts only while the palette is the one that it was chosen
// from.
PictureTrace TracePicture(const CVX_Image& picture, CVX_TraceParams params,
                          const std::vector<PaletteColor>& palette_of_mask);
