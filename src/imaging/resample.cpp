#include "imaging/resample.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Which source positions make up one output position, and how much each counts.
struct Window {
    int left = 0, count = 0;
    const double* weights = nullptr;
};

// The triangle filter, widened when the picture shrinks. Output position 0 is centered on source position 0.
class Contributions {
public:
    Contributions(int output_length, int source_length)
    {
        const double scale = double(output_length) / source_length;
        const double half_width = scale < 1 ? 1 / scale : 1;
        const double steepness = scale < 1 ? scale : 1;
        const int limit = 2 * static_cast<int>(std::ceil(half_width)) + 1;

        windows_.resize(output_length);
        weights_.resize(size_t(output_length) * limit);
        for (int u = 0; u < output_length; ++u) {
            const double center = u / scale;
            int left = std::max(0, static_cast<int>(std::floor(center - half_width)));
            int right = std::min(static_cast<int>(std::ceil(center + half_width)), source_length - 1);
            if (right - left + 1 > limit) {
                if (left < (source_length - 1) / 2)
                    ++left;
                else
                    --right;
            }
            double* weights = &weights_[size_t(u) * limit];
            double sum = 0;
            for (int i = left; i <= right; ++i) {
                const double distance = std::fabs(center - i) * steepness;
                sum += weights[i - left] = steepness * std::max(0.0, 1 - distance);
            }
            if (sum > 0)
                std::for_each(weights, weights + (right - left + 1), [sum](double& weight) { weight /= sum; });
            windows_[u] = {left, right - left + 1, weights};
        }
    }
    const Window& operator[](int u) const { return windows_[u]; }

private:
    std::vector<Window> windows_;
    std::vector<double> weights_;
};

uint8_t Rounded(double sum)
{
    return static_cast<uint8_t>(static_cast<int>(sum + 0.5));
}

template<int Channels>
void FilterRows(const uint8_t* source, SIZE from, uint8_t* target, int width)
{
    const Contributions contributions(width, from.cx);
    std::vector<double> row(size_t(from.cx) * Channels);
    for (int y = 0; y < from.cy; ++y) {
        std::copy_n(source, row.size(), row.begin());
        source += row.size();
        for (int u = 0; u < width; ++u) {
            const Window& window = contributions[u];
            const double* pixel = &row[size_t(window.left) * Channels];
            double sums[Channels] = {};
            for (int i = 0; i < window.count; ++i, pixel += Channels)
                for (int channel = 0; channel < Channels; ++channel)
                    sums[channel] += pixel[channel] * window.weights[i];
            for (double sum : sums)
                *target++ = Rounded(sum);
        }
    }
}

void FilterColumns(const uint8_t* source, size_t stride, int from_height, uint8_t* target, int height)
{
    const Contributions contributions(height, from_height);
    std::vector<double> sums(stride);
    for (int u = 0; u < height; ++u) {
        const Window& window = contributions[u];
        const uint8_t* row = source + size_t(window.left) * stride;
        std::fill(sums.begin(), sums.end(), 0.0);
        for (int i = 0; i < window.count; ++i, row += stride)
            for (size_t x = 0; x < stride; ++x)
                sums[x] += row[x] * window.weights[i];
        target = std::transform(sums.begin(), sums.end(), target, Rounded);
    }
}

} // namespace

PixelBuffer ResamplePixels(const uint8_t* pixels, SIZE from, SIZE to, int bits_per_pixel)
{
    if (from == to || from.cx < 1 || from.cy < 1 || to.cx < 1 || to.cy < 1)
        return {};
    const size_t bytes = bits_per_pixel / 8, stride = to.cx * bytes;
    PixelBuffer result(uint64_t(stride) * to.cy);
    if (result.empty())
        return {};

    PixelBuffer narrowed;
    if (from.cx != to.cx) {
        narrowed = PixelBuffer(uint64_t(stride) * from.cy);
        if (narrowed.empty())
            return {};
        const auto filter = bytes == 1 ? FilterRows<1> : bytes == 3 ? FilterRows<3> : FilterRows<4>;
        filter(pixels, from, narrowed.data(), to.cx);
        if (from.cy == to.cy)
            return narrowed;
        pixels = narrowed.data();
    }
    FilterColumns(pixels, stride, from.cy, result.data(), to.cy);
    return result;
}
