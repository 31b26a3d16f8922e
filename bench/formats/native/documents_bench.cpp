// Opening and saving a project of 20,000 objects with a million points, beside what the XML library needs to parse the
// same file.
#include "../../timing.h"
#include "document/project/project.h"
#include "formats/native/vtel_v5.h"
#include "foundation/xml/writer.h"
#include "platform/system/files.h"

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

// How many times as long as the library takes for the same file
void Report(benchmark::State& state, const std::function<void()>& work)
{
    static const double library = BestOfFive([path = NativePath(Shared().file.GetPath())] {
        xmlFreeDoc(xmlReadFile(path.c_str(), nullptr, XML_PARSE_HUGE));
    });
    for (auto _ : state) {
        const double time = BestOfFive(work);
        state.counters["ms"] = 1000 * time;
        state.counters["times_parsing"] = time / library;
    }
}

// At most 2.5 times
void Open(benchmark::State& state)
{
    Report(state, [] {
        CVX_VornProject project;
        CVX_VornVtelV5().Load(Shared().file, project, 0);
    });
}
BENCHMARK(Open)->Iterations(1);

// At most twice
void Save(benchmark::State& state)
{
    const CVX_FilePath file(Shared().file.GetPath() + L".saved");
    Report(state, [&] { CVX_VornVtelV5().Save(file, Shared().project, PreviewFirstPage); });
    file.Delete();
}
BENCHMARK(Save)->Iterations(1);

// As undo takes it before a change. No more than saving.
void TakeSnapshot(benchmark::State& state)
{
    const CVX_FilePath file(Shared().file.GetPath() + L".undo");
    Report(state, [&] {
        CVX_VornVtelV5 vtel;
        CVX_XmlWriter writer;
        vtel.context.save_flags = WriteSnapshot;
        writer.Open(file, {.header = true}, true);
        vtel.WritePage(Shared().page, writer);
        writer.Close();
    });
    file.Delete();
}
BENCHMARK(TakeSnapshot)->Iterations(1);

} // namespace
