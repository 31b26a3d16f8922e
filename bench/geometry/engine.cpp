// Cleaning polygons, against the same union by the Clipper library.
#include "../timing.h"
#include "geometry/engine/outline_file.h"
#include "geometry/engine/shape.h"

#include <benchmark/benchmark.h>
#include <numbers>
#include <polyclipping/clipper.hpp>
#include <random>

namespace {

using Contours = std::vector<std::vector<Point>>;

// A hundred points around a center
template<class Radius>
std::vector<Point> Around(Point center, Radius radius)
{
    std::vector<Point> contour;
    for (int i = 0; i < 100; ++i) {
        // The radius is drawn once per point, so both coordinates lie on the same ray. The
        // negative angle sets the direction in which the contour runs.
        const double angle = -2 * std::numbers::pi * i / 100, r = radius();
        contour.push_back(center + Point{r * std::cos(angle), r * std::sin(angle)});
    }
    return contour;
}

// Overlapping stars with random rays, in rows
Contours Stars(size_t edges)
{
    std::mt19937 random_numbers(1);
    std::uniform_real_distribution<double> ray(20, 60), shift(-10, 10);
    Contours contours;
    // A star has 100 edges: 1000 edges make 10 stars in 3 columns. Below 100 edges there are no
    // columns, but no star either, so the divisions by columns are not reached.
    const int count = static_cast<int>(edges / 100), columns = static_cast<int>(std::sqrt(count));
    for (int i = 0; i < count; ++i) {
        // Centers are 100 apart while rays reach up to 60 and shifts up to 10, so neighbors can
        // run into each other.
        const Point center{100 + 100.0 * (i % columns), 100 + 100.0 * (i / columns)};
        contours.push_back(
            Around(center + Point{shift(random_numbers), shift(random_numbers)}, [&] { return ray(random_numbers); }));
    }
    return contours;
}

// Nested contours around one center, 3 apart. They share their angles and so never cross; the
// even-odd rule turns them into alternating bands. With 100,000 edges the outermost has a radius
// of 10 + 3 * 999 = 3007, which keeps the coordinates positive.
Contours Rings(size_t edges)
{
    Contours contours;
    for (size_t i = 0; i < edges / 100; ++i)
        contours.push_back(Around({4000, 4000}, [i] { return 10 + 3.0 * i; }));
    return contours;
}

// Lines of letters, flattened as for a shadow
Contours Text(size_t edges)
{
    std::vector<engine::Path> letters;
    std::ifstream file(TEST_DATA "outlines.txt");
    for (std::string line; std::getline(file, line);) {
        // Other lines of the file are passed over. The four letters of the keyword are cut off
        // before the rest is read as a path.
        if (line.starts_with("path")) {
            std::istringstream text(line.substr(4));
            letters.push_back(engine::ReadPath(text));
            letters.back().Flatten(0.5);
        }
    }
    Contours contours;
    // The grid widens with the size: 1000 edges give 4 + 2 = 6 columns, 100,000 give 4 + 22 = 26.
    const int columns = 4 + static_cast<int>(std::sqrt(edges / 200));
    size_t points = 0;
    // The letters are used over and over until there are enough points. The limit is tested
    // between letters, so the last one stays whole and the total may exceed the number asked for.
    for (int i = 0; points < edges; ++i) {
        const Point origin{400.0 * (i % columns), 400.0 * (i / columns)};
        // A letter's first point has to start a subpath: without a new contour, the point would be
        // added to the one before, and for the very first letter there is none.
        for (const engine::PolylinePoint& point : letters[i % letters.size()].polyline) {
            if (point.startsSubpath)
                contours.emplace_back();
            contours.back().push_back(origin + point.point);
            ++points;
        }
    }
    return contours;
}

void Clean(benchmark::State& state, Contours (*make)(size_t))
{
    // Both sides get the same contours, converted before the timing starts.
    engine::Shape source;
    ClipperLib::Paths paths;
    for (const std::vector<Point>& contour : make(state.range(0))) {
        const int first = static_cast<int>(source.points.size()), count = static_cast<int>(contour.size());
        ClipperLib::Path& path = paths.emplace_back();
        for (const Point point : contour) {
            source.AddPoint(point);
            // Clipper works on integers, so the coordinates are scaled to steps of 1/32: 10.5
            // becomes 336.
            path.emplace_back(std::llround(point.x * 32), std::llround(point.y * 32));
        }
        // Points of all contours share one array, hence the offset. The remainder closes the
        // contour: with 100 points, the last edge leads from 99 back to 0.
        for (int i = 0; i < count; ++i)
            source.AddEdge(first + i, first + (i + 1) % count);
    }
    double own = 0, clipper = 0;
    for (auto _ : state) {
        // A new result for each run, so that none starts with what an earlier one has built.
        own = BestOfFive([&] {
            engine::Shape result;
            if (result.ResolveCrossings(source, engine::FillRule::EvenOdd) != engine::Done)
                state.SkipWithError("not cleaned");
        });
        clipper = BestOfFive([&] {
            // Loading the paths counts as part of the library's time, because a Clipper object has
            // to take them in before it can execute. The last argument marks them as closed.
            ClipperLib::Clipper library;
            ClipperLib::Paths result;
            library.AddPaths(paths, ClipperLib::ptSubject, true);
            library.Execute(ClipperLib::ctUnion, result, ClipperLib::pftEvenOdd, ClipperLib::pftEvenOdd);
        });
    }
    state.counters["own_ms"] = own * 1000;
    state.counters["clipper_ms"] = clipper * 1000;
    state.counters["ratio"] = own / clipper;
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    // The arguments are numbers of edges. One iteration is enough, as the work is repeated five
    // times inside it.
    benchmark->Arg(1000)->Arg(10000)->Arg(100000)->Iterations(1);
}
// The first of the two names labels the case, the second is the function that makes the contours.
BENCHMARK_CAPTURE(Clean, Stars, Stars)->Apply(Sizes);
BENCHMARK_CAPTURE(Clean, Text, Text)->Apply(Sizes);
BENCHMARK_CAPTURE(Clean, Rings, Rings)->Apply(Sizes);

} // namespace
