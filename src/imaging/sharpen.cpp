#include "imaging/sharpen.h"

#include "imaging/image.h"

#include <algorithm>
#include <cmath>

void SharpenImage(CVX_Image& image)
{
    const int size = std::min({5, image.width, image.height}), reach = size / 2;
    if (image.IsEmpty() || image.bitsPerPixel < 24 || size % 2 == 0)
        return;

    double kernel[5][5], sum = 0;
    for (int i = -reach; i <= reach; ++i)
        for (int j = -reach; j <= reach; ++j)
            sum += kernel[i + reach][j + reach] = std::exp(-(i * i + j * j));
    kernel[reach][reach] = -2 * sum;
    const double total = -sum - 1; // of the kernel as it is now

    const PixelBuffer source = image.pixels;
    const int bytes = image.BytesPerPixel();
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            double value[3] = {};
            for (int i = -reach; i <= reach; ++i) {
                const uint8_t* row = source.data() + std::clamp(y + i, 0, image.height - 1) * image.Stride();
                for (int j = -reach; j <= reach; ++j) {
                    const uint8_t* pixel = row + std::clamp(x + j, 0, image.width - 1) * bytes;
                    for (int channel = 0; channel < 3; ++channel)
                        value[channel] += kernel[i + reach][j + reach] / total * pixel[channel];
                }
            }
            for (int channel = 0; channel < 3; ++channel)
                image.Row(y)[x * bytes + channel] = static_cast<uint8_t>(std::clamp(value[channel] + 0.5, 0.0, 255.0));
        }
    }
}
