// A template of rhinestones, from the page to the builder, beside drawing that page once.
#include "../../timing.h"
#include "cutting/catalogue/sheet_placement.h"
#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "cutting/jobs/cut_object_sorter.h"
#include "document/project/project.h"
#include "imaging/graphics_context.h"
#include "testing/cutters.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <random>

namespace {

// Memory stays with the program, as in a long session; else only the large page would have to get it anew each time.
const bool keeps_memory = mallopt(M_TRIM_THRESHOLD, 1 << 30) && mallopt(M_MMAP_THRESHOLD, 1 << 30);

// The stones lie 2 mm apart in a box to weed by, in no order: each as an object, or all as the contours of one.
struct Template {
    Template(int stones, bool one_object)
    {
        constexpr double pitch = 2 / 25.4 * InternalUnitsFactor;
        const int across = static_cast<int>(std::ceil(std::sqrt(stones)));
        std::vector<Point> places;
        for (int n = 0; n < stones; ++n)
            places.push_back(Point(n % across + 1, n / across + 1) * pitch);
        std::ranges::shuffle(places, std::mt19937(1));

        CVX_VornObject* shape = nullptr;
        for (const Point at : places) {
            if (!shape || !one_object)
                shape = AddShape();
            shape->Path().AddCircle(Bounds::Of(at, at + Point{0.8, 0.8} * pitch));
        }
        shape = AddShape();
        shape->Path().AddRectangle({1, 1, (across + 2) * pitch, (across + 2) * pitch});
        shape->SetFillType(FillType::None);
    }

    CVX_VornObject* AddShape()
    {
        page.Root().AddChild(std::make_unique<CVX_VornObjectShape>());
        return page.Root().Children().back().get();
    }

    double TimeDrawing()
    {
        CVX_GraphicsContext context;
        context.Create(1152, 1152, SurfaceKind::Window);
        return BestOfFive([&] { page.Root().Draw(context, DrawStrokes | DrawFills); });
    }

    double TimeCutting(SortMode mode, SortFlags flags)
    {
        return BestOfFive([&] {
            CVX_VornCutJobList list;
            list.Build(page, *cutter, {});
            list.BuildJobs({}, *cutter);
            CVX_VornCutObjectSorter sorter(project, *cutter);
            sorter.AddJob(*list.jobs.at(0));
            sorter.Sort(mode, flags);
            CVX_VornCommandBuilderBase builder;
            sorter.EmitCommands(SheetPlacement(), builder);
        });
    }

    CVX_VornProject project;
    CVX_VornPage page{project};
    std::unique_ptr<CVX_VornCutter> cutter = StartCutter(L"gcc");
};

void FormAndOrder(benchmark::State& state)
{
    const bool one_object = state.range(0);
    const auto mode = static_cast<SortMode>(state.range(1));
    const SortFlags flags = SortFlag::InnerFirst | SortFlag::Bands | FlagIf(state.range(2), SortFlag::KeepCompound);
    Template small(2000, one_object), large(20000, one_object);
    double time = 0;
    for (auto _ : state)
        state.SetIterationTime(time = large.TimeCutting(mode, flags));
    state.counters["drawings"] = time / large.TimeDrawing();
    state.counters["of_a_tenth"] = time / small.TimeCutting(mode, flags);
}

} // namespace

BENCHMARK(FormAndOrder)
    ->ArgNames({"one_object", "mode", "compound"})
    ->ArgsProduct({{0, 1}, {0, 1, 2, 3, 4, 5}, {0, 1}})
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
