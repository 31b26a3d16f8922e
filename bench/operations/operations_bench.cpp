// Welding and nesting letters, and bending a line of text.
#include "document/effects/polygons.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "operations/boolean.h"
#include "operations/effects/distortions.h"
#include "operations/effects/shadows.h"
#include "operations/nesting/nest.h"
#include "platform/system/cancel.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>

namespace {

// Letters of an inch in rows of 40, so close that each overlaps its neighbors
struct Letters {
    explicit Letters(int count)
    {
        CVX_GlyphAttributes attributes;
        attributes.font.CreateByName(L"DejaVu Sans");
        attributes.size = 1;
        for (int i = 0; i < count; ++i) {
            auto text = CVX_VornObjectGroupText::Create(TextLayout::Horizontal);
            // Capitals and small letters take turns through the alphabet: 0 is A, 1 is a, 2 is B,
            // and 52 is A again.
            auto glyph = std::make_unique<CVX_VornObjectGlyph>((i % 2 ? L'a' : L'A') + i / 2 % 26,
                                                               TextLayout::Horizontal, attributes);
            // Has to come before the next line, which gives the glyph away and leaves the pointer
            // empty.
            glyph->LoadOutline();
            text->InsertGlyphAtCaret(std::move(glyph), nullptr);
            // Letter 85 stands in column 5 of row 2, at (1.5, 0.9). The row is a division of
            // integers and must come before the multiplication.
            text->SetPosition(i % 40 * 0.3, i / 40 * 0.45);
            page.Root().AddChild(std::move(text));
        }
        // Only after the last letter has been added, so that the selection holds them all. The
        // wave and the extrusion take their objects from it.
        page.SelectAll(true);
    }

    // Declared before the page, which is built with a reference to it; in this order it also
    // outlives the page.
    CVX_VornProject project;
    CVX_VornPage page{project};
};

CVX_NestSettings SheetOfLetters(const benchmark::State& state)
{
    // The benchmark's argument becomes the fit threshold; the sheet stays 12 by 12.
    return {.FitThreshold = static_cast<int32_t>(state.range(0)), .AreaWidth = 12, .AreaHeight = 12};
}

} // namespace

static void WeldAndRefit1000Letters(benchmark::State& state)
{
    const Letters letters(1000);
    for (auto _ : state) {
        // A new object for each iteration, so that the letters of earlier ones do not pile up.
        // Collecting them is part of the time.
        CVX_VornObjectUtilsBoolOp weld;
        weld.AddPageObjects(letters.page);
        benchmark::DoNotOptimize(weld.Union(RefitCurves));
    }
}
BENCHMARK(WeldAndRefit1000Letters)->Unit(benchmark::kMillisecond);

// The reference: the library's union of the same letters, flattened beforehand
static void BareUnionOf1000Letters(benchmark::State& state)
{
    const Letters letters(1000);
    // Filled before the loop: unlike the weld above, the reference pays neither for flattening nor
    // for refitting curves.
    ClipperLib::Paths polygons;
    for (CVX_VornObject* letter : CollectPathBearingObjects(letters.page.Root()))
        Append(ObjectToPolygons(*letter, {}).closed, polygons);
    for (auto _ : state) {
        ClipperLib::Clipper clipper;
        ClipperLib::Paths united;
        clipper.AddPaths(polygons, ClipperLib::ptSubject, true);
        // Under the nonzero rule, overlapping letters grow together. The even-odd rule would cut
        // holes where two of them overlap.
        clipper.Execute(ClipperLib::ctUnion, united, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    }
}
BENCHMARK(BareUnionOf1000Letters)->Unit(benchmark::kMillisecond);

// By the fit threshold: convex, and with all bays
static void Nest50Letters(benchmark::State& state)
{
    const Letters letters(50);
    for (auto _ : state) {
        // Starts anew in each iteration, so that no placement is left over from the one before.
        CVX_VornObjectUtilsNest nest;
        nest.AddPageObjects(letters.page);
        nest.Configure(SheetOfLetters(state));
        nest.NestObjects(SheetOfLetters(state));
        // Shown beside the time, because a faster run is no gain if it leaves more letters out.
        // The value of the last iteration remains.
        state.counters["unplaced"] = nest.CountUnplaced();
    }
}
BENCHMARK(Nest50Letters)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);

// From the request to the end of a run that would take much longer
static void StopNesting(benchmark::State& state)
{
    const Letters letters(1000);
    CVX_VornObjectUtilsNest nest;
    nest.AddPageObjects(letters.page);
    nest.Configure(SheetOfLetters(state));
    for (auto _ : state) {
        // Written by this thread and read by the other, so it has to be atomic. Being declared
        // inside the loop, it is false again for each run.
        std::atomic<bool> stop = false;
        std::thread run([&] {
            // Opened in the thread that does the nesting, and open until NestObjects returns.
            const CancelScope scope([&] { return stop.load(); });
            nest.NestObjects(SheetOfLetters(state));
        });
        // Lets the run get well into its work before it is stopped. This second is not part of the
        // result, which counts from the request to the end of the thread.
        std::this_thread::sleep_for(std::chrono::seconds(1));
        const auto asked = std::chrono::steady_clock::now();
        stop = true;
        // Must come before the end of the iteration, as the thread uses the flag by reference.
        run.join();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - asked).count());
    }
}
// The fixed number of iterations keeps the benchmark short: each takes at least the second of
// waiting, which the measured time does not show.
BENCHMARK(StopNesting)->Arg(100)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

static void PreviewAWaveOf40Letters(benchmark::State& state)
{
    const Letters letters(40);
    CVX_VornFxWave wave;
    // Done once outside the loop, so that only what is repeated for a new preview is timed.
    wave.Prepare(letters.page.selection);
    for (auto _ : state) {
        wave.Apply();
        benchmark::DoNotOptimize(wave.CreateResultGroup());
    }
}
BENCHMARK(PreviewAWaveOf40Letters)->Unit(benchmark::kMillisecond);

static void Extrude40Letters(benchmark::State& state)
{
    const Letters letters(40);
    for (auto _ : state)
        benchmark::DoNotOptimize(BuildExtrusion(letters.page.selection.Objects(), {}));
}
BENCHMARK(Extrude40Letters)->Unit(benchmark::kMillisecond);
