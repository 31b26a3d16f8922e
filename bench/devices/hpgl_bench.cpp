// How long a large job takes from the page to the machine's bytes, without the pauses that the machine needs.
#include "../timing.h"
#include "testing/cutter_rig.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <malloc.h>

namespace {

class CountingFinder : public RecordingFinder {
public:
    using RecordingFinder::RecordingFinder;
    bool Write(std::string_view bytes, size_t& written) override
    {
        if (count == 0) // all commands are built by now
            memory = GetUsedMemory();
        count += written = bytes.size();
        return true;
    }
    static size_t GetUsedMemory() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

    size_t count = 0, memory = 0;
};

// Wavy rings of 500 points, with a sharp corner at every tenth; the counter is the time in terms of printing the
// points.
void JobOfPoints(benchmark::State& state)
{
    CutterRig rig(L"quorvanta");
    std::vector<Steps> all;
    for (int ring = 0; ring < state.range(0) / 500; ++ring) {
        std::vector<Point> points;
        for (int i = 0; i < 500; ++i) {
            const double angle = i * 2 * M_PI / 500, radius = 2 + 0.01 * std::abs(i % 20 - 10);
            points.push_back(Point{3 + ring % 50 * 0.1, 3 + ring / 50 * 0.1} +
                             Point{std::cos(angle), std::sin(angle)} * radius);
            all.push_back(RoundHalfAway(rig.ToSteps(points.back())));
        }
        rig.AddLines(points, true);
    }
    rig.project.cut_order.inner_paths_first = state.range(1);
    rig.tool().offset = 12;
    rig.tool().overcut = 40;
    const JobRecord record = rig.MakeRecord();
    auto owned = std::make_unique<CountingFinder>(rig.machine, FinderBrand::SkyCut);
    CountingFinder& finder = *owned;
    rig.device->SetFinder(std::move(owned));

    for (auto _ : state) {
        const double printing = BestOfFive([&] {
            char text[32];
            for (const Steps point : all)
                benchmark::DoNotOptimize(std::snprintf(text, sizeof text, "PD%d,%d;", point.x, point.y));
        });
        const size_t memory_before = CountingFinder::GetUsedMemory();
        const double own = BestOfFive([&] {
            finder.count = 0;
            if (!rig.device->StartJob(record, &rig.progress))
                state.SkipWithError("the job failed");
        });
        state.counters["snprintf_ms"] = printing * 1000;
        state.counters["own_ms"] = own * 1000;
        state.counters["ratio"] = own / printing;
        state.counters["bytes"] = static_cast<double>(finder.count);
        state.counters["memory"] = static_cast<double>(finder.memory - memory_before);
    }
}
// The second number: whether inner paths are cut first, as they are by default
BENCHMARK(JobOfPoints)->ArgsProduct({{100'000, 1'000'000}, {0, 1}})->Iterations(1);

} // namespace
