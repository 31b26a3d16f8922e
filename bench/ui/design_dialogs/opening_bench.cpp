// How long each dialog takes to open on a selection of 1,000 objects, with the preview that it begins with.

#include "../../timing.h"
#include "testing/running_program.h"
#include "ui/command_ids.h"

#include <benchmark/benchmark.h>

namespace {

// Puts 1,000 circles on a page, selects them all and runs one command that opens a dialog. A
// callback left for the first idle moment takes both times and closes the dialog again. The macro
// at the end registers this function once for each command.
void OpenDialog(benchmark::State& state, int id)
{
    RunningProgram program;
    program.NewProject();
    constexpr int objects = 1000, in_a_row = 32;
    for (int i = 0; i < objects; ++i) {
        // For i = 33 the column and the row are both 1, so the circle starts at (45, 45).
        const double x = 10 + i % in_a_row * 35, y = 10 + i / in_a_row * 35;
        auto shape = std::make_unique<CVX_VornObjectShape>();
        shape->Path().AddCircle({x, y, x + 20, y + 20});
        shape->UpdateBoundsFromPath();
        program.Page().Root().AddChild(std::move(shape));
    }
    program.Command(command::SelectAll);
    for (auto _ : state) {
        const double start = GetThreadSeconds();
        WhenIdle([&] { // it is drawn by then
            state.counters["opening_ms"] = (GetThreadSeconds() - start) * 1000;
            // Both figures count from the same start, so the second one includes the first.
            Advance(1);
            state.counters["with_preview_ms"] = (GetThreadSeconds() - start) * 1000;
            SendMessageW(GetActiveWindow(), WM_CLOSE);
        });
        program.Command(id);
    }
}

// The one name serves as the benchmark's label and as the command: OPEN(Move) passes
// command::Move.
#define OPEN(name) BENCHMARK_CAPTURE(OpenDialog, name, command::name)->Iterations(1)->Unit(benchmark::kMillisecond)
OPEN(Move);
OPEN(Rotate);
OPEN(Scale);
OPEN(Duplicate);
OPEN(DuplicateRotated);
OPEN(Simplify);
OPEN(PathDetails);
OPEN(OffsetPath);
OPEN(Arch);
OPEN(Bulge);
OPEN(Wave);
OPEN(Wrapper);
OPEN(Rotate3D);
OPEN(DropShadow);
OPEN(Extrude3D);
OPEN(ShadowLayer);
OPEN(Lattice);
OPEN(LineFill);
OPEN(Pierce);
OPEN(Rhinestones);
OPEN(Knockout);
OPEN(ObjectOnPath);
OPEN(Nest);
OPEN(SymmetricalMirror);
OPEN(Weeding);
OPEN(Tiling);
OPEN(Grayscale);
OPEN(ProjectInfo);
OPEN(Preferences);

} // namespace
