// Importing large EPS files, against Ghostscript with its null device where that is installed.
#include "formats/postscript/importer.h"
#include "testing/disk.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <random>

namespace {

std::string MakeDrawing(int64_t paths)
{
    std::mt19937 random(1);
    const auto numbers = [&](int count, int range) {
        std::string text;
        while (count-- > 0)
            text += std::to_string(random() % range) + "." + std::to_string(random() % 1000) + " ";
        return text;
    };
    std::string text = "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 600 600\n%%EndComments\n/m {moveto} bind def "
                       "/c {rcurveto} bind def /f {closepath fill} bind def /rg {setrgbcolor} bind def\n";
    while (paths-- > 0) {
        text += numbers(3, 1) + "rg " + numbers(2, 550) + "m\n";
        text += numbers(6, 9) + "c " + numbers(6, 9) + "c " + numbers(6, 9) + "c f\n";
    }
    return text + "showpage\n%%EOF\n";
}

template<class Work>
double SecondsOf(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void ImportEpsFile(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"drawing.eps"));
    file.WriteAll(MakeDrawing(state.range(0)), true);
    const std::string command = "gs -q -dBATCH -dNOPAUSE -sDEVICE=nullpage '" + NativePath(file.GetPath()) + "'";
    for (auto _ : state) {
        bool is_read = false, is_judged = false;
        const double ours = SecondsOf([&] {
            const ObjectPtr group = CVX_VornObjectImporterPs().Import(file);
            is_read = group && std::ssize(group->Children()) == state.range(0);
        });
        const double theirs = SecondsOf([&] { is_judged = std::system(command.c_str()) == 0; });
        if (!is_read)
            state.SkipWithError("not read");
        state.counters["ms"] = ours * 1000;
        if (is_judged)
            state.counters["times Ghostscript"] = ours / theirs;
    }
}
BENCHMARK(ImportEpsFile)->ArgName("paths")->Arg(50'000)->Arg(100'000)->Arg(200'000)->Iterations(1);

} // namespace
