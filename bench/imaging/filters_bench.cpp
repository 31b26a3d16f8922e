// Each filter on 12 megapixels, in copies of that picture for each pass that the filter makes over it.
#include "../timing.h"
#include "imaging/filters/neighborhood_filters.h"
#include "imaging/filters/point_filters.h"
#include "imaging/filters/quantizer.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <random>

namespace {

// Soft colors with some noise, as a photograph has them
CVX_Image MakePicture(int bits)
{
    CVX_Image image;
    image.Allocate(4000, 3000, bits);
    // Without a seed from outside, the generator starts the same way each time, and so the noise
    // is the same in each run.
    std::minstd_rand random;
    for (int y = 0; y < image.height; ++y) {
        // Goes through the bytes of a row, not its pixels: at 24 bits, byte 7 is channel 1 of
        // pixel 2.
        for (int i = 0; i < image.Stride(); ++i) {
            const int x = i / image.BytesPerPixel(), channel = i % image.BytesPerPixel();
            // The waves stay within 10 and 230 and the noise adds at most 15, so 245 is the
            // highest value and the byte does not overflow. The divisors differ by channel, 500,
            // 370 and 240 for y, so that the channels drift apart and give colors.
            image.Row(y)[i] =
                uint8_t(120 + 110 * std::sin(x / (300.f + 90 * channel) + y / (500.f - 130 * channel)) + random() % 16);
        }
    }
    return image;
}

// The second picture starts as a copy of the first.
void Filter(benchmark::State& state, int bits, int passes, void (*work)(const CVX_Image&, CVX_Image&))
{
    const CVX_Image source = MakePicture(bits);
    // Filters that work in place need the picture here. They share this target over the five runs,
    // so from the second run on they filter their own result.
    CVX_Image target = source;
    for (auto _ : state) {
        const double copy = BestOfFive([&] {
            const CVX_Image copied = source;
            // Nobody reads the copy. These two calls keep the compiler from leaving it out, which
            // would make the measure meaningless.
            benchmark::DoNotOptimize(copied.pixels.data());
            benchmark::ClobberMemory();
        });
        const double ours = BestOfFive([&] { work(source, target); });
        state.counters["ms"] = ours * 1000;
        state.counters["passes"] = passes;
        // A filter of 60 ms with 3 passes, where a copy takes 10 ms, comes to 60 / 3 / 10 = 2.
        state.counters["copies a pass"] = ours / passes / copy;
    }
}

// Filter takes a plain function pointer, which cannot carry settings along. Therefore the mode,
// like the radius below, is a template argument.
template<DitherMode Mode>
void BlackWhite(const CVX_Image& source, CVX_Image& target)
{
    CVX_ImageFilterBlackWhite filter;
    filter.SetMode(Mode);
    filter.ApplyTo(source, target);
}

template<class Kind>
void WithDefaults(const CVX_Image& source, CVX_Image& target)
{
    Kind().ApplyTo(source, target);
}

// Works in place: the source has no name because it is not used, and is there just to fit the
// signature that Filter expects.
template<int Radius>
void Blur(const CVX_Image&, CVX_Image& target)
{
    CVX_ImageFilterGaussianBlur filter;
    filter.SetRadius(Radius);
    filter.Apply(target);
}

template<int Radius>
void HighPass(const CVX_Image& source, CVX_Image& target)
{
    CVX_ImageFilterHighPass filter;
    filter.radius = Radius;
    filter.ApplyTo(source, target);
}

template<int Radius>
void Median(const CVX_Image&, CVX_Image& target)
{
    CVX_ImageFilterMedian2 filter;
    filter.radius = Radius;
    filter.Apply(target);
}

void Sharpen(const CVX_Image&, CVX_Image& target)
{
    CVX_ImageFilterSharpen().Apply(target);
}

// One iteration, since Filter repeats the work itself and overwrites its counters in each
// iteration.
#define FILTER(name, bits, passes, work)                                                                               \
    BENCHMARK_CAPTURE(Filter, name, bits, passes, work)->Iterations(1)->Unit(benchmark::kMillisecond)

// The number of passes is given by hand and does not change what runs, only the last counter. A
// filter that gains or loses a pass needs a new number here.
FILTER(threshold, 24, 1, BlackWhite<DitherMode::None>);
FILTER(ordered, 24, 1, BlackWhite<DitherMode::Ordered>);
FILTER(floyd, 24, 1, BlackWhite<DitherMode::Floyd>);
FILTER(jarvis, 24, 1, BlackWhite<DitherMode::Jarvis>);
FILTER(brightness, 24, 1, WithDefaults<CVX_ImageFilterBrightness>);
FILTER(grayscale, 24, 1, WithDefaults<CVX_ImageFilterGrayscale>);
FILTER(closest_color, 24, 1, WithDefaults<CVX_ImageFilterClosestColor>);
FILTER(quantize, 24, 3, WithDefaults<CVX_ImageFilterQuantize2>); // smoothing, counting, mapping
FILTER(blur_2, 24, 2, Blur<2>);
FILTER(blur_24, 24, 2, Blur<24>);
FILTER(high_pass_1, 8, 4, HighPass<1>); // there and back in both directions
FILTER(high_pass_30, 8, 4, HighPass<30>);
FILTER(sharpen, 24, 1, Sharpen);
// Both radii count as one pass, so the two results show directly what a larger radius costs.
FILTER(median_2, 8, 1, Median<2>);
FILTER(median_50, 8, 1, Median<50>);

} // namespace
