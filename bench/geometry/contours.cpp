// What users wait for when they move, click and bend large designs.
#include "../timing.h"
#include "geometry/path_list.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

// A million points: curves between random nodes near a circle
std::unique_ptr<CVX_VornSubpath> LargeContour()
{
    // The fixed seed gives each call the same contour, so that runs can be compared.
    std::mt19937 random_numbers(1);
    std::uniform_real_distribution<double> noise(-20, 20);
    auto contour = std::make_unique<CVX_VornSubpath>();
    // A node's angle is its index times 2e-5. The last one, 333,333, lies at 6.67 radians, so the
    // contour closes a full turn of 6.28 and overlaps its own start a little.
    const auto place = [&](double i) {
        return Point{2000 * std::cos(i * 2e-5) + noise(random_numbers),
                     2000 * std::sin(i * 2e-5) + noise(random_numbers)};
    };
    contour->MoveTo(place(0));
    // One point from MoveTo and three from each curve: 1 + 3 * 333,333 = 1,000,000.
    for (int i = 1; i <= 333'333; ++i)
        contour->CurveTo(place(i - 0.7), place(i - 0.3), place(i));
    return contour;
}

// The counter is the time in terms of a copy of the same contour.
void AgainstClone(benchmark::State& state, const std::function<void(CVX_VornSubpath&)>& work)
{
    // Built once, before the timing. The work gets this contour itself, not a copy, so changes it
    // makes carry over into the next of the five runs.
    const auto contour = LargeContour();
    double copy = 0, own = 0;
    for (auto _ : state) {
        copy = BestOfFive([&] { benchmark::DoNotOptimize(contour->Clone()); });
        own = BestOfFive([&] { work(*contour); });
    }
    state.counters["clone_ms"] = copy * 1000;
    state.counters["own_ms"] = own * 1000;
    state.counters["ratio"] = own / copy;
}

void Transform(benchmark::State& state)
{
    CVX_Matrix3x3 matrix;
    matrix.Rotate(30);
    AgainstClone(state, [&](CVX_VornSubpath& contour) { contour.Transform(matrix); });
}
BENCHMARK(Transform)->Iterations(1);

void RecomputeBounds(benchmark::State& state)
{
    AgainstClone(state, [](CVX_VornSubpath& contour) { contour.RecomputeBounds(); });
}
BENCHMARK(RecomputeBounds)->Iterations(1);

void HitTest(benchmark::State& state)
{
    // The point is about 1749 from the center, some 250 inside the ring of nodes at 2000 ± 20, so
    // the outline is nowhere near it.
    AgainstClone(state, [](CVX_VornSubpath& contour) { contour.HitTest({-1500, 900}, 1, nullptr, 4); });
}
BENCHMARK(HitTest)->Iterations(1);

void ClassifyNesting(benchmark::State& state)
{
    CVX_VornPathList list;
    list.AddRectangle({-100, -100, 10000, 10000});
    for (int i = 0; i < state.range(0); ++i) {
        // The row comes from a division of integers: circle 250 stands in column 50 of row 2, at
        // (2500, 100). Even 10,000 circles end at 4990, inside the rectangle, and the gaps of 10
        // keep them apart.
        const double x = i % 100 * 50, y = i / 100 * 50.0;
        list.AddCircle({x, y, x + 40, y + 40});
    }
    for (auto _ : state)
        list.ClassifyNesting();
}
BENCHMARK(ClassifyNesting)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

} // namespace
