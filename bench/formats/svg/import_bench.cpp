// Importing a large SVG file, against libxml2's parse of the same file.
#include "../../timing.h"
#include "formats/svg/importer.h"
#include "testing/disk.h"

#include <benchmark/benchmark.h>
#include <libxml/parser.h>
#include <random>

namespace {

// As drawing programs write it: groups of styled paths, each of so many curves
std::string MakeDrawing(size_t bytes, int curves)
{
    std::mt19937 random(1);
    const auto number = [&](int range) {
        return std::to_string(random() % range) + "." + std::to_string(random() % 100000);
    };
    std::string text = "<svg xmlns='http://www.w3.org/2000/svg' width='300mm' height='300mm' viewBox='0 0 999 999'>\n";
    for (int id = 0; text.size() < bytes;) {
        text += "<g transform='translate(" + number(50) + "," + number(50) + ")'>\n";
        for (int path = 0; path < 20; ++path) {
            text += "  <path id='path" + std::to_string(++id) + "' style='fill:#" +
                    std::to_string(100000 + random() % 40) +
                    ";fill-opacity:1;fill-rule:evenodd;stroke:#000000;stroke-width:1px' d='m " + number(900) + "," +
                    number(900) + " c";
            for (int point = 0; point < 3 * curves; ++point)
                text.append(random() % 2 ? " -" : " ")
                    .append(number(9))
                    .append(random() % 2 ? ",-" : ",")
                    .append(number(9));
            text += " z'/>\n";
        }
        text += "</g>\n";
    }
    return text + "</svg>\n";
}

void ImportSvgFile(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"drawing.svg"));
    file.WriteAll(MakeDrawing(state.range(0) * 1'000'000, static_cast<int>(state.range(1))), true);
    for (auto _ : state) {
        // Neither side's freeing is counted, and neither gets memory that is warm from the run before.
        std::vector<ObjectPtr> drawings;
        const double ours = BestOfFive([&] { drawings.push_back(CVX_VornObjectImporterSvg().Import(file)); });
        std::vector<xmlDocPtr> documents;
        const double theirs = BestOfFive(
            [&] { documents.push_back(xmlReadFile(NativePath(file.GetPath()).c_str(), nullptr, XML_PARSE_HUGE)); });
        if (!drawings[0] || !documents[0])
            state.SkipWithError("not read");
        std::ranges::for_each(documents, xmlFreeDoc);
        state.counters["ms"] = ours * 1000;
        state.counters["times libxml2"] = ours / theirs;
    }
}
BENCHMARK(ImportSvgFile)
    ->ArgNames({"MB", "curves"})
    ->ArgsProduct({{5, 10, 20}, {3, 30}})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

} // namespace
