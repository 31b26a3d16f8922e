// Reading and writing 50 MB of XML as documents have it: many short attributes, most of them numbers. What the library
// below takes for the same file is the measure.
#include "../timing.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/stream_reader.h"
#include "foundation/xml/writer.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <libxml/parser.h>

namespace {

void Write(const CVX_FilePath& path)
{
    CVX_XmlWriter writer;
    writer.Open(path, {.header = true}, true);
    for (int i = 0; i < 715'000; i++) {
        writer.AppendRaw("<point x=\"").AppendDouble(i * 0.037).AppendRaw("\" y=\"").AppendDouble(1000.0 / (i + 1));
        writer.AppendRaw("\" x1=\"").AppendDouble(i % 977 * 1.1).AppendRaw("\" y1=\"").AppendDouble(-i / 7.0);
        writer.AppendRaw("\" kind=\"").AppendInt(i % 4).AppendRaw("\" />\n");
    }
    writer.Close();
}

struct Document {
    Document() { Write(path); }
    ~Document() { std::filesystem::remove(NativePath(path.GetPath())); }

    CVX_FilePath path{(std::filesystem::temp_directory_path() / "xml_bench.xml").wstring()};
};

const CVX_FilePath& Path()
{
    static const Document document;
    return document.path;
}

void ReadTree(benchmark::State& state)
{
    const CVX_FilePath& path = Path();
    const std::string native_path = NativePath(path.GetPath());
    for (auto step : state) {
        const double library = BestOfFive(
            [&] { xmlFreeDoc(xmlReadFile(native_path.c_str(), nullptr, XML_PARSE_HUGE | XML_PARSE_COMPACT)); });
        const double own = BestOfFive([&] {
            CVX_XmlReader reader;
            if (!reader.Open(path))
                state.SkipWithError("not read");
        });
        state.counters["ms"] = own * 1000;
        state.counters["library_ms"] = library * 1000;
        state.counters["ratio"] = own / library; // at most 1.3
    }
}

void ReadTenthElement(benchmark::State& state)
{
    for (auto step : state) {
        CVX_XmlReaderSAX reader;
        reader.Open(Path());
        for (int i = 0; i < 10; i++)
            benchmark::DoNotOptimize(reader.NextElement());
        state.counters["bytes"] = static_cast<double>(reader.GetBytesRead());
    }
}

void WriteDocument(benchmark::State& state)
{
    for (auto step : state)
        Write(Path());
    state.counters["bytes"] = static_cast<double>(std::filesystem::file_size(NativePath(Path().GetPath())));
}

BENCHMARK(ReadTree)->Iterations(1);
BENCHMARK(ReadTenthElement)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(WriteDocument)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
