// Opening and saving a project of 20,000 objects with a million points, beside what the XML library needs to parse the
// same file.
#include "document/project.h"
#include "formats/native/vtel_v5.h"
#include "foundation/xml/writer.h"
#include "platform/files.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <libxml/parser.h>
#include <malloc.h>

namespace {

constexpr int Objects = 20000;
constexpr int CurvesPerObject = 16; // 49 points

ObjectPtr MakeObject(int number)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    const Point center = Point{number % 200 * 0.06, number / 200 * 0.12} * InternalUnitsFactor;
    const auto at = [&](int point) {
        const double angle = point * 2 * 3.141592653589793 / (3 * CurvesPerObject);
        return center + 4 * Point{std::cos(angle), std::sin(angle)};
    };
    shape->Path().MoveTo(at(0));
    for (int point = 0; point < 3 * CurvesPerObject; point += 3)
        shape->Path().CurveTo(at(point + 1), at(point + 2), at(point + 3));
    shape->Path().EndSubpath(Ending::Close);
    shape->SetFillColor(CVX_VornColor::FromColorRef(number % 7 * 30));
    return shape;
}

// Memory stays with the program, as in a long session; getting it anew would take most of the time.
const bool keeps_memory = mallopt(M_TRIM_THRESHOLD, 1 << 30) && mallopt(M_MMAP_THRESHOLD, 1 << 30);

struct Design {
    Design()
    {
        project.SetCurrentPage(&page);
        for (int i = 0; i < Objects; ++i) {
            if (i % 100 == 0)
                page.Root().AddChild(std::make_unique<CVX_VornObjectGroupFolder>());
            page.Root().Children().back()->AddChild(MakeObject(i));
        }
        CVX_VornVtelV5().Save(file, project, OmitPreview);
    }
    ~Design() { file.Delete(); }

    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    const CVX_FilePath file{(std::filesystem::temp_directory_path() / "bench.vtel5").wstring()};
};

Design& Shared()
{
    static Design design;
    return design;
}

} // namespace

static void ParseWithLibrary(benchmark::State& state)
{
    const std::string path = NativePath(Shared().file.GetPath());
    for (auto _ : state)
        xmlFreeDoc(xmlReadFile(path.c_str(), nullptr, XML_PARSE_HUGE));
}
BENCHMARK(ParseWithLibrary)->Unit(benchmark::kMillisecond);

static void Open(benchmark::State& state)
{
    for (auto _ : state) {
        CVX_VornProject project;
        CVX_VornVtelV5().Load(Shared().file, project, 0);
        state.PauseTiming();
        project.DeletePages();
        state.ResumeTiming();
    }
}
BENCHMARK(Open)->Unit(benchmark::kMillisecond);

static void Save(benchmark::State& state)
{
    for (auto _ : state)
        CVX_VornVtelV5().Save(Shared().file, Shared().project, OmitPreview);
}
BENCHMARK(Save)->Unit(benchmark::kMillisecond);

// As undo takes it before a change
static void TakeSnapshot(benchmark::State& state)
{
    const CVX_FilePath file(Shared().file.GetPath() + L".undo");
    for (auto _ : state) {
        CVX_VornVtelV5 vtel;
        vtel.context.project = &Shared().project;
        vtel.context.save_flags = WriteSnapshot;
        CVX_XmlWriter writer;
        writer.Open(file, {.header = true}, true);
        vtel.WritePage(Shared().page, writer);
        writer.Close();
    }
    file.Delete();
}
BENCHMARK(TakeSnapshot)->Unit(benchmark::kMillisecond);
