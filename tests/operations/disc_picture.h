// A transparent picture of two inches: a black disc, which touches its edges.
#pragma once

#include "document/design_page.h"
#include "document/pictures/image_object.h"
#include "imaging/image.h"

inline CVX_VornObject& AddPictureOfDisc(CVX_VornObject& parent)
{
    constexpr int radius = 96;
    CVX_Image pixels;
    pixels.Allocate(2 * radius, 2 * radius, 32);
    for (int y = 0; y < pixels.height; ++y) {
        for (int x = 0; x < pixels.width; ++x)
            pixels.Row(y)[4 * x + 3] = std::hypot(x + 0.5 - radius, y + 0.5 - radius) < radius ? 255 : 0;
    }
    auto& picture = Add<CVX_VornObjectImage>(parent);
    picture.SetPicture(pixels, WriteSideFiles | TakePictureSize);
    return picture;
}
