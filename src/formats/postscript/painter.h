// Makes document objects of what a program paints.
#pragma once

#include "formats/postscript/graphics_state.h"

class CVX_Image;
class CVX_VornObject;

namespace postscript {

struct Paint {
    bool fills = false, strokes = false, is_even_odd = false;
    const CVX_PostscriptParser_Gradient* gradient = nullptr; // in place of the fill color
};

uint8_t ToByte(double component); // truncated

// Path, colors, matrix and clip are those of the context's current state. What lies out of all reach isn't painted.
class Painter {
public:
    Painter();
    ~Painter();

    void OnPaintPath(Context& context, const Paint& paint);
    void OnClipPath(Context& context, bool is_even_odd);
    void OnShadingFill(Context& context, const CVX_PostscriptParser_Gradient& gradient); // nothing without a clip
    // Over the unit square, unless a matrix leads from there to the pixels
    void OnImage(Context& context, const CVX_Image& picture, const std::optional<CVX_Matrix3x3>& to_pixels);

    std::unique_ptr<CVX_VornObject> Finish(); // a group in device space; none when nothing was painted

private:
    struct Clip {
        int32_t outer, depth;
        std::unique_ptr<CVX_VornObject> mask; // joins the group at the end, as its last child
        CVX_VornObject* group = nullptr;      // once something is painted in it
    };

    CVX_VornObject& GetTargetGroup(int32_t clip);

    std::unique_ptr<CVX_VornObject> root_;
    std::vector<Clip> clips_;
    CVX_VornObject* compound_shape_ = nullptr;
};

} // namespace postscript
