/*
 * Scales pixels in two passes, first across the rows and then down the columns, each with a
 * triangle filter. Contributions works out beforehand which source positions make up each output
 * position and with what weights, so the passes only multiply and add. ShareRows splits the output
 * rows of a pass among threads, which all read the same windows and source but write separate
 * rows. The second pass starts when the first is complete, since it reads that one's result.
 */
#include "imaging/resample.h"

#include <algorithm>
#include <cmath>
#include <system_error>
#include <thread>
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
        // The most positions a window may hold, and the room each gets in weights_. From 10 to 5
        // the scale is 0.5, the half width 2 and the limit 5.
        const int limit = 2 * static_cast<int>(std::ceil(half_width)) + 1;

        windows_.resize(output_length);
        // The windows point into this vector, so it gets its full size now and must not grow
        // later. A copy of the object would point into the original's weights.
        weights_.resize(size_t(output_length) * limit);
        for (int u = 0; u < output_length; ++u) {
            const double center = u / scale;
            int left = std::max(0, static_cast<int>(std::floor(center - half_width)));
            int right = std::min(static_cast<int>(std::ceil(center + half_width)), source_length - 1);
            // Rounding both ends outward can give one position too many, whose weight would land
            // in the next window's room. Doubling a length of 10, center 1.5 spans 0 to 3, four
            // with a limit of 3, so 0 is dropped. Nothing is lost: an end that wasn't cut at the
            // picture's edge has weight 0.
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
            // Makes the weights add up to 1, or the edges would darken where part of the triangle
            // lies outside. From 10 to 5, position 0 has 0.5 and 0.25, which become 2/3 and 1/3.
            if (sum > 0)
                std::for_each(weights, weights + (right - left + 1), [sum](double& weight) { weight /= sum; });
            // Zeros at the end would only cost time in the filters; one position always stays.
            while (left < right && weights[right - left] == 0)
                --right;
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

// Calls the function with a first row and the one behind the last, at once on several processors when there is much to
// do.
template<class Function>
void ShareRows(int rows, size_t bytes, Function filter)
{
    constexpr size_t much = 1 << 20;
    // hardware_concurrency may return 0 when it can't tell, which the clamp turns into 1. There
    // are never more shares than rows.
    const int shares = bytes < much ? 1 : std::clamp<int>(std::thread::hardware_concurrency(), 1, std::min(rows, 8));
    std::vector<std::jthread> workers;
    int next = 0;
    try {
        for (int i = 1; i < shares; ++i) {
            // Ten rows in four shares end at 2, 5 and 7, and the calling thread takes 7 to 10.
            // Since next moves on only after a thread has started, a failed start leaves its rows
            // to the caller as well. The jthreads join when workers is destroyed, so all rows are
            // done on return.
            const int end = static_cast<int>(int64_t(rows) * i / shares);
            workers.emplace_back(filter, next, end);
            next = end;
        }
    } catch (const std::system_error&) {
        // No more threads: this one does what is left.
    }
    filter(next, rows);
}

template<int Channels>
void FilterRows(const uint8_t* source, SIZE from, uint8_t* target, int width)
{
    const Contributions contributions(width, from.cx);
    const size_t stride = size_t(from.cx) * Channels;
    ShareRows(from.cy, stride * from.cy, [&](int first, int end) {
        // Three channels are summed up as four: the compiler then takes them all at once.
        constexpr int lanes = Channels == 3 ? 4 : Channels;
        // The extra element is for three channels: the fourth lane of the last pixel reads one
        // past the row. That lane's sum is never written out.
        std::vector<double> row(stride + 1);
        uint8_t* to = target + size_t(first) * width * Channels;
        for (int y = first; y < end; ++y) {
            std::copy_n(source + y * stride, stride, row.begin());
            for (int u = 0; u < width; ++u) {
                const Window& window = contributions[u];
                const double* pixel = row.data() + size_t(window.left) * Channels;
                double sums[lanes] = {};
                for (int i = 0; i < window.count; ++i, pixel += Channels)
                    for (int lane = 0; lane < lanes; ++lane)
                        sums[lane] += pixel[lane] * window.weights[i];
                to = std::transform(sums, sums + Channels, to, Rounded);
            }
        }
    });
}

// Sums up adjacent bytes, each down its own column. Which channel a byte belongs to doesn't matter
// here, so all pixel formats share this code.
template<int Lanes>
void FilterColumn(const uint8_t* source, size_t stride, const Window& window, uint8_t* target)
{
    double sums[Lanes] = {};
    for (int i = 0; i < window.count; ++i, source += stride)
        for (int lane = 0; lane < Lanes; ++lane)
            sums[lane] += source[lane] * window.weights[i];
    std::transform(sums, sums + Lanes, target, Rounded);
}

void FilterColumns(const uint8_t* source, size_t stride, int from_height, uint8_t* target, int height)
{
    const Contributions contributions(height, from_height);
    ShareRows(height, stride * from_height, [&](int first, int end) {
        for (int u = first; u < end; ++u) {
            const Window& window = contributions[u];
            const uint8_t* top = source + size_t(window.left) * stride;
            uint8_t* to = target + u * stride;
            size_t x = 0;
            // Sixteen bytes at a time, then the rest singly: a row of 50 bytes takes three blocks
            // and two single steps.
            for (; x + 16 <= stride; x += 16)
                FilterColumn<16>(top + x, stride, window, to + x);
            for (; x < stride; ++x)
                FilterColumn<1>(top + x, stride, window, to + x);
        }
    });
}

} // namespace

PixelBuffer ResamplePixels(const uint8_t* pixels, SIZE from, SIZE to, int bits_per_pixel)
{
    // An empty result also stands for equal sizes, so the caller can't take it for a failure
    // without comparing them.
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
        // From here on the source is the narrowed picture, which has the new width but still the
        // old height; it has to outlive the pass over the columns.
        pixels = narrowed.data();
    }
    FilterColumns(pixels, stride, from.cy, result.data(), to.cy);
    return result;
}
