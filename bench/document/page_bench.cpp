// A page of 20,000 objects with a million points: what users wait for on a large design.
#include "document/project/project.h"
#include "imaging/graphics_context.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <malloc.h>

namespace {

constexpr int Objects = 20000;
constexpr int PointsPerObject = 50;

// A round outline, drawn as tools and importers draw: point by point
ObjectPtr MakeObject(int number)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    const Point center = Point{number % 200 * 0.06, number / 200 * 0.12} * InternalUnitsFactor;
    for (int i = 0; i < PointsPerObject; ++i) {
        const double angle = i * 2 * 3.141592653589793 / (PointsPerObject - 1);
        shape->Path().LineTo(center + 4 * Point{std::cos(angle), std::sin(angle)});
    }
    shape->Path().EndSubpath();
    shape->SetFillColor(CVX_VornColor::FromColorRef(number % 7 * 30));
    return shape;
}

struct Design {
    explicit Design(int objects = Objects)
    {
        auto layer = std::make_unique<CVX_VornObjectGroupFolder>();
        folder = layer.get();
        page.Root().AddChild(std::move(layer));
        for (int i = 0; i < objects; ++i)
            folder->AddChild(MakeObject(i));
    }

    CVX_VornProject project;
    CVX_VornPage page{project};
    CVX_VornObjectGroupFolder* folder;
};

// Memory stays with the program, as in a long session; getting it anew would take most of the time.
const bool keeps_memory = mallopt(M_TRIM_THRESHOLD, 1 << 30) && mallopt(M_MMAP_THRESHOLD, 1 << 30);

Design& Shared()
{
    static Design design;
    return design;
}

} // namespace

// Takes time in proportion to the number of objects.
static void BuildPage(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(Design(state.range(0)));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BuildPage)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);

// At most 800 bytes for an object, beside 64 for each of its points; as the heap counts.
static void Memory(benchmark::State& state)
{
    for (auto _ : state) {
        const size_t before = mallinfo2().uordblks;
        const Design design;
        const auto used = static_cast<double>(mallinfo2().uordblks - before);
        state.counters["bytes_per_object"] = used / Objects - 64 * PointsPerObject;
    }
}
BENCHMARK(Memory)->Iterations(1);

static void Click(benchmark::State& state)
{
    const Design& design = Shared();
    for (auto _ : state)
        benchmark::DoNotOptimize(design.page.HitTest(0.06, 0.12, 2, 2)); // lies at the very back
}
BENCHMARK(Click)->Unit(benchmark::kMicrosecond);

// A click finds its object in less than a hundredth of the time that this takes.
static void DrawPage(benchmark::State& state)
{
    CVX_VornObjectRoot& root = Shared().page.Root();
    CVX_GraphicsContext context;
    context.Create(1200, 1200, SurfaceKind::Window);
    const double zoom = state.range(0) / 100.0;
    cairo_scale(context.Cairo(), zoom, zoom);
    for (auto _ : state) {
        context.FillAll(0xFFFFFF);
        root.Draw(context, DrawStrokes | DrawFills | DrawTranslucent);
    }
}
BENCHMARK(DrawPage)->ArgName("zoom")->Arg(25)->Arg(100)->Arg(800)->Unit(benchmark::kMillisecond);

// The same contours in one shape
static void DrawTracing(benchmark::State& state)
{
    CVX_VornObjectShape tracing;
    for (int i = 0; i < Objects; ++i)
        tracing.Path().AddSubpath(MakeObject(i)->Path().Subpaths().front()->Clone());
    CVX_GraphicsContext context;
    context.Create(1200, 1200, SurfaceKind::Window);
    const double zoom = state.range(0) / 100.0;
    cairo_scale(context.Cairo(), zoom, zoom);
    for (auto _ : state) {
        context.FillAll(0xFFFFFF);
        tracing.Draw(context, DrawStrokes | DrawFills | DrawTranslucent);
    }
}
BENCHMARK(DrawTracing)->ArgName("zoom")->Arg(25)->Arg(100)->Arg(800)->Unit(benchmark::kMillisecond);

// Costs nothing for the others, however many there are.
static void MoveOneObject(benchmark::State& state)
{
    Design design(static_cast<int>(state.range(0)));
    design.page.selection.AddObject(design.folder->GetChild(10));
    for (auto _ : state)
        design.page.selection.MoveRight(0.01);
}
BENCHMARK(MoveOneObject)->Arg(100)->Arg(20000);

static void CopyAllPoints(benchmark::State& state)
{
    std::vector<CVX_VornPathPoint> copies(Objects * PointsPerObject);
    for (auto _ : state) {
        size_t next = 0;
        for (const ObjectPtr& object : Shared().folder->Children()) {
            for (const CVX_VornPathPoint* point : object->Path().Subpaths()[0]->Points())
                copies[next++] = *point;
        }
        benchmark::DoNotOptimize(copies.data());
    }
}
BENCHMARK(CopyAllPoints)->Unit(benchmark::kMillisecond);

// At most five times as long as copying all points
static void SelectAndMoveAll(benchmark::State& state)
{
    CVX_VornPage& page = Shared().page;
    for (auto _ : state) {
        page.SelectAll(true);
        page.selection.MoveRight(0.01);
        benchmark::DoNotOptimize(page.selection.GetBounds());
    }
}
BENCHMARK(SelectAndMoveAll)->Unit(benchmark::kMillisecond);

static void CloneAllObjects(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(Shared().page.Root().Clone());
}
BENCHMARK(CloneAllObjects)->Unit(benchmark::kMillisecond);
