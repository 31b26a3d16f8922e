// One edit of one object costs the same however many others lie on the page.
#include "document/objects/group.h"
#include "undo/history.h"

#include <benchmark/benchmark.h>

namespace {

// Fills a page with overlapping circles in one row, then makes an edit in the middle of them and
// undoes it in each iteration. Every iteration so starts from the same page, and both benchmarks
// run with 20 and with 20,000 objects to compare.
struct FullPage : EditedProject {
    explicit FullPage(int64_t objects)
    {
        for (int i = 0; i < objects; ++i) {
            auto shape = std::make_unique<CVX_VornObjectShape>();
            shape->Path().AddCircle({i * 0.05, 0, i * 0.05 + 9, 9});
            Root().AddChild(std::move(shape));
        }
    }
};

void Move(benchmark::State& state)
{
    FullPage edited(state.range(0));
    edited.Selection().AddObject(edited.Root().GetChild(static_cast<int>(state.range(0) / 2)));
    for (auto _ : state) {
        edited.Transform([&] { edited.Selection().MoveTo(3, 3); });
        // All circles begin with their top at 0 and the move takes it to 3, so a 0 here proves
        // that the undo worked.
        if (!edited.history.Undo() || edited.Selection().GetBounds().top != 0)
            state.SkipWithError("not undone");
    }
}
BENCHMARK(Move)->Arg(20)->Arg(20'000)->Unit(benchmark::kMicrosecond);

void GroupTwo(benchmark::State& state)
{
    FullPage edited(state.range(0));
    const int middle = static_cast<int>(state.range(0) / 2);
    const auto group = [&](CVX_UndoAction_Vorn&) {
        auto made = std::make_unique<CVX_VornObjectGroup>();
        // Detaching moves the next child up to the same index, so this takes two neighbours: 10
        // and 11 of 20.
        for (int i = 0; i < 2; ++i)
            made->AddChild(edited.Root().DetachChild(edited.Root().GetChild(middle)));
        edited.Root().InsertChild(std::move(made), middle);
    };
    for (auto _ : state) {
        edited.Edit(group, UndoMode::PageSnapshot);
        // Grouping leaves one child fewer on the page, 19 of 20, until the undo restores the
        // count.
        if (!edited.history.Undo() || std::ssize(edited.Root().Children()) != state.range(0))
            state.SkipWithError("not undone");
    }
}
BENCHMARK(GroupTwo)->Arg(20)->Arg(20'000)->Unit(benchmark::kMicrosecond);

} // namespace
