// The picture that stands for the program, in the splash window and in the about box.
#pragma once

#include "imaging/offscreen_bitmap.h"

// The picture with the version and two lines about the program under it, as wide as `width`; 0: as it was drawn. False,
// and nothing in the bitmap, when there is no picture.
bool DrawProductPicture(CVX_OffscreenBitmap& bitmap, int width, POINT text_place);
