// How long a large job takes from the page to the machine's bytes. It is saved, as a machine would add its pauses.
#include "../timing.h"
#include "testing/cutter_rig.h"
#include "testing/disk.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <malloc.h>

namespace {

size_t GetUsedMemory()
{
    return mallinfo2().uordblks + mallinfo2().hblkhd;
}

struct MemoryAtFullList : CVX_VornProgress {
    void SetRange(int32_t, int32_t) override { bytes = GetUsedMemory(); } // all commands are built by then

    size_t bytes = 0;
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
    JobRecord record = rig.MakeRecord();
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"job.plt"));
    record.output = file;
    MemoryAtFullList memory;

    for (auto _ : state) {
        const double printing = BestOfFive([&] {
            char text[32];
            for (const Steps point : all)
                benchmark::DoNotOptimize(std::snprintf(text, sizeof text, "PD%d,%d;", point.x, point.y));
        });
        const size_t memory_before = GetUsedMemory();
        const double own = BestOfFive([&] {
            if (!rig.device->StartJob(record, &memory))
                state.SkipWithError("the job failed");
        });
        state.counters["snprintf_ms"] = printing * 1000;
        state.counters["own_ms"] = own * 1000;
        state.counters["ratio"] = own / printing;
        state.counters["bytes"] = static_cast<double>(file.ReadAll()->size());
        state.counters["memory"] = static_cast<double>(memory.bytes - memory_before);
    }
}
// The second number: whether inner paths are cut first, as they are by default
BENCHMARK(JobOfPoints)->ArgsProduct({{100'000, 1'000'000}, {0, 1}})->Iterations(1);

} // namespace
