// Ten times the file may take fifteen times as long.
#include "../../timing.h"
#include "formats/foreign/dxf/importer.h"
#include "formats/foreign/embroidery/importer.h"
#include "formats/foreign/gsd/importer.h"
#include "formats/foreign/hpgl/importer.h"
#include "testing/disk.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <random>

namespace {

// Squares of four lines each
std::vector<std::array<int, 4>> MakeLines(int count)
{
    std::vector<std::array<int, 4>> lines;
    for (int square = 0; square < count / 4; ++square) {
        const int x = square % 200 * 3, y = square / 200 * 3;
        lines.insert(lines.end(),
                     {{x, y, x + 2, y}, {x + 2, y, x + 2, y + 2}, {x, y + 2, x + 2, y + 2}, {x, y + 2, x, y}});
    }
    return lines;
}

std::string WriteDxf(const std::vector<std::array<int, 4>>& lines)
{
    std::string text = "0\nSECTION\n2\nENTITIES\n";
    for (const auto& line : lines) {
        text += "0\nLINE\n8\n0\n";
        for (int i = 0; const char* code : {"10\n", "20\n", "11\n", "21\n"})
            text += code + std::to_string(line[i++]) + ".25\n";
    }
    return text + "0\nENDSEC\n0\nEOF\n";
}

std::string DxfOfSquares(int lines)
{
    return WriteDxf(MakeLines(lines));
}

std::string DxfOfOneShuffledContour(int count)
{
    std::vector<std::array<int, 4>> lines;
    for (int i = 0; i < count; ++i)
        lines.push_back({i, i % 2, i + 1, (i + 1) % 2});
    std::ranges::shuffle(lines, std::mt19937(1));
    return WriteDxf(lines);
}

std::string Plot(int lines)
{
    std::string text;
    for (const auto& line : MakeLines(lines)) {
        for (int i = 0; const char* before : {";PU", ",", ";PD", ","})
            text += before + std::to_string(40 * line[i++]);
    }
    return text;
}

std::string Gsd(int lines)
{
    std::string bytes = "GRAPHTEC PRT&CUT" + std::string(112, 0);
    for (const auto& [x0, y0, x1, y1] : MakeLines(lines)) {
        bytes.append("\0\4\0\0\1\4\0\0", 8);
        for (const Point point : {Point{double(x0), double(y0)}, Point{double(x1), double(y1)}})
            bytes.append("\n\4\4\2").append(reinterpret_cast<const char*>(&point), sizeof point);
    }
    return bytes;
}

std::string Stitches(int count)
{
    std::string bytes;
    for (int i = 0; i < count; ++i)
        bytes += i % 50 == 0 ? "\x80\x04\x09\x09" : i % 2 ? "\x14\x01" : "\xEC\x01";
    return bytes;
}

template<class Importer, std::string (*make)(int)>
void Import(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"drawing"));
    const auto measure = [&](int size) {
        file.WriteAll(make(size), true);
        double best = 1e9;
        for (int i = 0; i < 5; ++i) {
            malloc_trim(0); // else only the small file finds its memory ready from the run before
            const double start = GetThreadSeconds();
            const ObjectPtr drawing = Importer().Import(file);
            best = std::min(best, GetThreadSeconds() - start);
            state.counters["contours"] = drawing ? drawing->CountSubpaths(true) : 0;
        }
        return best;
    };
    for (auto _ : state) {
        const double small = measure(10'000), large = measure(100'000);
        state.counters["ms for 100,000"] = large * 1000;
        state.counters["times 10,000"] = large / small;
    }
}
BENCHMARK(Import<CVX_VornObjectImporterDxf, DxfOfSquares>)->Iterations(1);
BENCHMARK(Import<CVX_VornObjectImporterDxf, DxfOfOneShuffledContour>)->Iterations(1);
BENCHMARK(Import<CVX_VornObjectImporterPlt, Plot>)->Iterations(1);
BENCHMARK(Import<CVX_VornObjectImporterGsd, Gsd>)->Iterations(1);
BENCHMARK(Import<CVX_VornObjectImporterExp, Stitches>)->Iterations(1);

} // namespace
