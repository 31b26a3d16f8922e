// How long the cut window takes to open, against drawing the same page on the canvas.

#include "../../timing.h"
#include "document/objects/group.h"
#include "testing/running_program.h"
#include "ui/command_ids.h"

#include <benchmark/benchmark.h>

namespace {

// Fills a page with 20,000 circles and times two things on it: redrawing the canvas, and the cut
// window from its command until the program is idle. The ratio of the two shows how the opening
// compares with one plain drawing of the same objects.
void OpenCutWindow(benchmark::State& state)
{
    RunningProgram program;
    program.NewProject();
    constexpr int objects = 20'000, in_a_row = 142;
    for (int i = 0; i < objects; ++i) {
        // Integer division gives the row: for i = 143 both column and row are 1, so the circle
        // starts at (17.9, 17.9), with a gap of 1.9 to its neighbours.
        const double x = 10 + i % in_a_row * 7.9, y = 10 + i / in_a_row * 7.9;
        auto shape = std::make_unique<CVX_VornObjectShape>();
        shape->Path().AddCircle({x, y, x + 6, y + 6});
        shape->UpdateBoundsFromPath();
        program.Page().Root().AddChild(std::move(shape));
    }
    const auto draw = [&] {
        program.window.RedrawMat();
        Picture(program.window.GetWindow());
    };
    const auto open = [&] {
        double seconds = 0;
        const double start = GetThreadSeconds();
        // Set up before the command, and it writes to a local of this lambda, so it has to run
        // before Command returns.
        WhenIdle([&] { // it is drawn by then
            seconds = GetThreadSeconds() - start;
            ClickItem(GetActiveWindow(), IDCANCEL);
        });
        program.Command(command::CutWith);
        return seconds;
    };
    for (auto _ : state) {
        const double drawing = BestOfFive(draw), opening = std::min({open(), open(), open()});
        state.counters["drawing_ms"] = drawing * 1000;
        state.counters["opening_ms"] = opening * 1000;
        state.counters["ratio"] = opening / drawing;
    }
}
BENCHMARK(OpenCutWindow)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
