/*
 * Sharpens a picture in place by weighting each byte up and taking off a blur of its surroundings,
 * at most five pixels wide. Each row is blurred down into floats and then across, so that 5 + 5
 * values are read instead of 25.
 */
#include "imaging/sharpen.h"

#include "imaging/image.h"

#include <algorithm>
#include <cmath>
#include <vector>

void SharpenImage(CVX_Image& image)
{
    const int size = std::min({5, image.width, image.height}), reach = size / 2;
    if (image.IsEmpty() || image.bitsPerPixel < 24 || size % 2 == 0)
        return;

    // The kernel is a bell, one across times one down, with its middle replaced by twice its sum the other way round.
    const float near = reach > 0 ? std::exp(-1.0f) : 0, far = reach > 1 ? std::exp(-4.0f) : 0;
    const float sum = std::pow(1 + 2 * near + 2 * far, 2.0f);
    // The weights add up to one, so even areas keep their value: for a size of 5 sum is 3.14, and
    // 100 becomes 175.9 - 75.9.
    const float of_middle = (2 * sum + 1) / (sum + 1), of_bell = 1 / (sum + 1);

    // Rows above are read again after they have been overwritten in the image.
    const PixelBuffer source = image.pixels;
    const int64_t bytes = image.BytesPerPixel(), stride = image.Stride();
    std::vector<float> padded(stride + 4 * bytes); // the pixels at the borders repeat
    float* const down = padded.data() + 2 * bytes;
    for (int y = 0; y < image.height; ++y) {
        const auto row = [&](int dy) { return source.data() + std::clamp(y + dy, 0, image.height - 1) * stride; };
        const uint8_t *top = row(-2), *above = row(-1), *own = row(0), *below = row(1), *bottom = row(2);
        for (int64_t i = 0; i < stride; ++i)
            down[i] = own[i] + near * float(above[i] + below[i]) + far * float(top[i] + bottom[i]);
        // Counting up matters: the second pixel outward copies the first, which has just been
        // filled.
        for (int64_t i = 0; i < 2 * bytes; ++i) {
            down[-1 - i] = down[bytes - 1 - i];
            down[stride + i] = down[stride + i - bytes];
        }
        uint8_t* const out = image.Row(y);
        for (int64_t i = 0; i < stride; ++i) {
            const float bell = down[i] + near * (down[i - bytes] + down[i + bytes]) +
                               far * (down[i - 2 * bytes] + down[i + 2 * bytes]);
            out[i] =
                static_cast<uint8_t>(std::clamp(static_cast<int>(of_middle * own[i] - of_bell * bell + 0.5f), 0, 255));
        }
        for (int64_t alpha = 3; bytes == 4 && alpha < stride; alpha += 4)
            out[alpha] = own[alpha];
    }
}
