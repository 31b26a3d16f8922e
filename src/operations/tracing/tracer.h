// Pictures become closed contours. A tracer serves one picture, on any thread.
//
// Results lie in the pixels of the traced area, with y downwards, times the resolution / 72; callers scale them.
#pragma once

#include "document/objects/object.h"
#include "operations/tracing/trace_params.h"

class CVX_Image;

// What tracers return
enum TraceResult : int {
    Traced = 0,
    TraceNotWritten = 1, // the SVG file; or there are no pixels to make it of
    TraceWithoutMemory = 2,
    TraceWithoutPalette = 3,
    TraceFailed = -1,
};

// One shape with all contours, in the default style: each outline, its holes, then what lies in the holes.
class CVX_TraceBitmap4 {
public:
    virtual ~CVX_TraceBitmap4() = default;

    // The SVG file is written only when the parameters ask for it.
    virtual TraceResult Trace(const CVX_Image& image, const CVX_FilePath& svg_file, const CVX_TraceParams& params);
    // One byte for each pixel, whatever the bits say; 0 to 127 is foreground. No pixels give no shape, and no failure.
    TraceResult TracePixels(const uint8_t* pixels, int width, int height, int bits_per_pixel, int stride,
                            const CVX_FilePath& svg_file, const CVX_TraceParams& params);

    ObjectPtr result; // for the caller to take
};

// For pictures of 24 bits with a palette: a group with a shape in each color that is there. The last color's shape
// comes first and is named "1".
class CVX_TraceBitmap4Color : public CVX_TraceBitmap4 {
public:
    TraceResult Trace(const CVX_Image& image, const CVX_FilePath& svg_file, const CVX_TraceParams& params) override;
};

// Traces what is no brighter than the threshold, in the whole of a picture of any depth. Its only result is the SVG
// file: imported with KeepPosition, one pixel is one point.
class CVX_TraceBitmap {
public:
    TraceResult Trace(const CVX_Image& image, const CVX_FilePath& svg_file, const CVX_TraceParams& params);
};
