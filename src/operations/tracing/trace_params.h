// What every tracer is told, and what the trace dialog keeps between its runs.
#pragma once

#include <array>
#include <cstdint>

enum class TraceMode : int32_t {
    Monochrome = 0,
    ColorLayers = 1,
    SingleColor = 2,
    OutlineHull = 3, // one outline around all pixels whose byte is 0
    Further = 4,     // of the dialog; traced like the first
};

// Which way a contour turns where two pixels touch at their corners
enum class TurnPolicy : int32_t { Black = 0, White, Left, Right, Minority, Majority, Random };

struct CVX_TraceParams {
    void SetDefaults(); // the crop stays
    void SetCrop(int32_t left, int32_t top, int32_t right, int32_t bottom);

    // What is traced. Every caller sets the crop, in pixels; right and bottom don't belong to it.
    TraceMode mode = TraceMode::Monochrome;
    int32_t cropLeft = 0, cropTop = 0, cropRight = 0, cropBottom = 0;
    bool exactMask = false; // only one value is background: 0 with 8 bits per pixel, else 255
    double threshold = 0.5; // what is no brighter is foreground; for CVX_TraceBitmap and the dialog

    // How
    TurnPolicy turnPolicy = TurnPolicy::Minority;
    double alphaMax = 1;  // 0 makes polygons, 1.333 no corners at all
    int32_t turdSize = 2; // contours around no more pixels are dropped
    bool optiCurve = true;
    double optTolerance = 0.2;
    int32_t doubleLineTolerance = 0; // above 0: of two contours that close, one is removed
    double resolution = 72;          // 72 makes one unit of a pixel
    bool writeSvg = false;

    // Color layers
    bool stackLayers = true;                        // each covers the pixels of those before it too
    bool dropLastLayer = true;                      // unless it is the only one
    std::array<bool, 256> colourMask = AllColors(); // which entries of the palette are traced

    // Only for the dialog
    uint32_t colour = 0; // of the single color; red in the lowest byte
    double colourTolerance = 5;
    int32_t colourCount = 5;
    bool useAlpha = false;
    int32_t sourceOpacity = 50; // in percent
    bool showNodes = false;
    int32_t offsetStyle = 0;
    double offsetDistance = 0.1, offsetLimit = 1;
    bool offsetInward = false;
    int32_t resamplePercent = 1;
    bool highPass = false, lowPass = false, despeckle = false;
    int32_t highPassRadius = 1, lowPassRadius = 1;
    bool blackout = false, breakApart = false, addImageLayer = false;
    bool dialogFlag = false;

private:
    static constexpr std::array<bool, 256> AllColors()
    {
        std::array<bool, 256> all = {};
        all.fill(true);
        return all;
    }
};

inline void CVX_TraceParams::SetCrop(int32_t left, int32_t top, int32_t right, int32_t bottom)
{
    cropLeft = left, cropTop = top, cropRight = right, cropBottom = bottom;
}

inline void CVX_TraceParams::SetDefaults()
{
    CVX_TraceParams defaults;
    defaults.SetCrop(cropLeft, cropTop, cropRight, cropBottom);
    defaults.dialogFlag = dialogFlag;
    *this = defaults;
}
