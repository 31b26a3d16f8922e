// Tracing a picture of 12 megapixels, against potrace's own work on the thresholded bitmap.
#include "../../timing.h"
#include "foundation/file_path.h"
#include "imaging/image.h"
#include "operations/tracing/contours.h"
#include "operations/tracing/tracer.h"

#include <benchmark/benchmark.h>

namespace {

// Blots of about the size that is given
void TracePicture(benchmark::State& state)
{
    CVX_Image image;
    image.Allocate(4000, 3000, 8);
    // Half a wave is about 3.14 times this length, so the blots come out near the argument: for 30
    // the length is 10 and half a wave 31 pixels.
    const double size = static_cast<double>(state.range(0)) / 3;
    for (int y = 0; y < image.height; ++y) {
        // Values lie between 70 and 250, so they fit a byte and fall on both sides of the
        // threshold of 128 used below.
        for (int x = 0; x < image.width; ++x)
            image.Row(y)[x] = uint8_t(160 + 90 * std::sin(x / size + std::sin(y / size)) * std::cos(y / size * 0.9));
    }
    CVX_TraceParams params;
    params.SetCrop(0, 0, image.width, image.height);
    // Filled before the timing: potrace gets finished bits, while the tracer starts from the gray
    // picture.
    TraceBits bits(image.width, image.height);
    for (int y = 0; y < image.height; ++y)
        bits.AddRow(y, [&](int x) { return image.Row(y)[x] < 128; });
    potrace_param_t* settings = potrace_param_default();
    for (auto _ : state) {
        const double ours = BestOfFive([&] { CVX_TraceBitmap4().Trace(image, {}, params); });
        // Each trace allocates its result, so it is freed within the run, and freeing counts in
        // the time. The settings are shared by the runs and freed at the end.
        const double theirs = BestOfFive([&] { potrace_state_free(potrace_trace(settings, &bits.Get())); });
        state.counters["ms"] = ours * 1000;
        state.counters["times potrace"] = ours / theirs;
    }
    potrace_param_free(settings);
}
BENCHMARK(TracePicture)->Arg(30)->Arg(500)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
