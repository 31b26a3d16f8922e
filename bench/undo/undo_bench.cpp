// Moving one object and taking that back costs the same however many others lie on the page.
#include "undo/history.h"

#include <benchmark/benchmark.h>

static void RecordAndUndoAMove(benchmark::State& state)
{
    EditedProject edited;
    for (int i = 0; i < state.range(0); ++i) {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        shape->Path().AddCircle({i * 0.05, 0, i * 0.05 + 9, 9});
        edited.Root().AddChild(std::move(shape));
    }
    edited.Selection().AddObject(edited.Root().GetChild(static_cast<int>(state.range(0) / 2)));
    for (auto _ : state) {
        edited.Transform([&] { edited.Selection().MoveTo(3, 3); });
        if (!edited.history.Undo() || edited.Selection().GetBounds().top != 0)
            state.SkipWithError("not undone");
    }
}
BENCHMARK(RecordAndUndoAMove)->Arg(20)->Arg(20000)->Unit(benchmark::kMicrosecond);
