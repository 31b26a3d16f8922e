// Sharpening of pictures that were made smaller.
#pragma once

class CVX_Image;

// 24 or 32 bits; alpha stays. Pictures with a smaller side of 2 or 4 pixels stay as they are.
void SharpenImage(CVX_Image& image);
