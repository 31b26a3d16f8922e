// Importing a PDF page of many paths, against pdftocairo (package poppler-utils) turning it into SVG.
#include "formats/pdf/importer.h"
#include "testing/disk.h"
#include "testing/pdf_file.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

std::string MakeContent(int64_t paths)
{
    std::mt19937 random(1);
    const auto number = [&](int from, int range) {
        return std::to_string(from + random() % range) + "." + std::to_string(random() % 1000) + " ";
    };
    std::string content;
    for (int64_t path = 0; path < paths; ++path) {
        const int x = static_cast<int>(random() % 580), y = static_cast<int>(random() % 760);
        const auto point = [&] { return number(x, 20) + number(y, 20); };
        content += "0." + std::to_string(random() % 40) + " 0.5 0.25 rg " + point() + "m ";
        for (int curve = 0; curve < 3; ++curve)
            content += point() + point() + point() + "c ";
        content += "h f\n";
    }
    return content;
}

// Of this program and of those that it has waited for
double GetProcessorSeconds()
{
    double seconds = 0;
    for (const auto who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage{};
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) * 1e-6;
    }
    return seconds;
}

void ImportPdfFile(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"drawing.pdf"));
    file.WriteAll(MakePdf({MakeContent(state.range(0))}), true);
    const std::string command = "pdftocairo -svg '" + NativePath(file.GetPath()) + "' - >/dev/null";
    for (auto _ : state) {
        const double start = GetProcessorSeconds();
        const bool is_read = ImportPdf(file, 0).object != nullptr; // and freed again
        const double middle = GetProcessorSeconds();
        if (std::system(command.c_str()) != 0 || !is_read)
            state.SkipWithError("not read");
        state.counters["ms"] = (middle - start) * 1000;
        state.counters["times pdftocairo"] = (middle - start) / (GetProcessorSeconds() - middle);
    }
}
BENCHMARK(ImportPdfFile)->Arg(50'000)->Arg(100'000)->Arg(200'000)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
