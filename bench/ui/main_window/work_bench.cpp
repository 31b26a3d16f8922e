// What a user waits for with large documents and pictures: from the command until the window is drawn again. Edits are
// measured in the processor's time. "still_ms" is the longest time in which the window didn't answer meanwhile.
#include "../../timing.h"
#include "document/design.h"
#include "formats/export/exporter.h"
#include "formats/native/vtel_versions.h"
#include "imaging/codecs/image_jpg.h"
#include "platform/system/threads.h"
#include "testing/disk.h"
#include "testing/running_program.h"
#include "testing/temporary_home.h"
#include "ui/command_ids.h"
#include "ui/workspace/edit_scope.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <chrono>
#include <random>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// Not for the programs that the other benchmark here starts
struct ProgramAtHome : TemporaryHome, RunningProgram {
    using RunningProgram::RunningProgram;
};

// Time on the clock, which includes waiting and the work of other threads, unlike
// GetThreadSeconds.
double MillisecondsSince(Clock::time_point start)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Asks the window again and again for an answer.
class Watcher {
public:
    // Starts asking at once, so it is created right before the work that it watches.
    Watcher()
    {
        thread_.Start([this] {
            while (!stops_) {
                const Clock::time_point start = Clock::now();
                // The function is empty, so the time that passes here is the wait until the
                // window's thread gets round to it.
                RunOnUserInterface([] {});
                longest_ = std::max(longest_, MillisecondsSince(start));
                // A short pause, so that the questions themselves don't keep the window busy.
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
            }
        });
    }
    // The flag has to be set before the wait, or the loop would never end. After the wait nothing
    // writes to longest_ any more, so it can be read without a lock.
    double Finish()
    {
        stops_ = true;
        thread_.Wait();
        return longest_;
    }

private:
    std::atomic<bool> stops_ = false;
    double longest_ = 0;
    // Declared last and so destroyed first, before the members that its loop uses.
    Thread thread_;
};

// The first value under a name is stored and later ones can only lower it: 12, 9 and 10 leave 9.
// Repeated iterations thus report their best and not their last.
void KeepBest(benchmark::State& state, const std::string& name, double milliseconds)
{
    const auto [best, is_new] = state.counters.try_emplace(name, milliseconds);
    best->second = std::min<double>(best->second, milliseconds);
}

// With the drawing that it sets off
void Measure(benchmark::State& state, const std::string& name, const std::function<void()>& work)
{
    // Handles what earlier steps left in the queue, so that it isn't charged to this work.
    RunMessages();
    const double start = GetThreadSeconds();
    work();
    RunMessages();
    KeepBest(state, name + "_ms", 1000 * (GetThreadSeconds() - start));
}

// For work that may run partly in other threads: it takes time on the clock, where Measure takes
// that of this thread. It also stores the window's longest silence under a second name.
void MeasureWatched(benchmark::State& state, const std::string& name, const std::function<void()>& work)
{
    RunMessages();
    Watcher watcher;
    const Clock::time_point start = Clock::now();
    work();
    RunMessages();
    // Taken before Finish, whose wait for the thread would otherwise count as work.
    KeepBest(state, name + "_ms", MillisecondsSince(start));
    KeepBest(state, name + "_still_ms", watcher.Finish());
}

// ---- Documents ----

// Wavy lines of a thousand points, all over the mat
void AddLines(CVX_VornPage& page, int64_t points)
{
    // The default seed gives the same lines in every run, so that results can be compared.
    std::minstd_rand random;
    // Only whole lines are made: 1,500 points give one line of 1,000.
    for (int64_t line = 0; line < points / 1000; ++line) {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        const Point start = {K * double(random() % 1000) / 100, K * double(random() % 1000) / 100};
        // A line is 999 * 0.15 = 149.85 wide and swings by 5 to either side, with up to 1.98 of
        // noise added.
        for (int i = 0; i < 1000; ++i)
            shape->Path().LineTo(start + Point{i * 0.15, 5 * std::sin(i / 20.0) + double(random() % 100) / 50});
        shape->Path().EndSubpath();
        shape->SetFillType(FillType::None);
        page.Root().AddChild(std::move(shape));
    }
}

// Presses Cancel from a second thread, because the caller's own is busy with the work to be
// cancelled. The thread keeps a reference to pressed, so the caller must wait for it before that
// variable goes away.
void PressCancelAfter(int milliseconds, Thread& thread, Clock::time_point& pressed)
{
    thread.Start([milliseconds, &pressed] {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        // GetActiveWindow knows only the windows of the thread that calls it, so this has to run
        // on the interface's.
        RunOnUserInterface([&pressed] {
            pressed = Clock::now();
            // Posted and not sent, so that the press doesn't wait until the cancelling is done.
            PostMessageW(GetActiveWindow(), WM_COMMAND, IDCANCEL);
        });
    });
}

void OpenAndSave(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"large.plenar"));
    ProgramAtHome program;
    AddLines(*program.NewProject().GetCurrentPage(), state.range(0));
    // The file is written and the project closed before the loop, so that the first opening starts
    // without a project.
    CVX_VornVtelWriter().Save(file, program.Project(), PreviewFirstPage);
    program.Command(command::CloseProject);
    for (auto _ : state) {
        MeasureWatched(state, "open", [&] { program.window.OpenProjectFile(file); });
        // Needs the project that the step above has just opened.
        MeasureWatched(state, "save", [&] { program.Command(command::SaveProject); });
        // Saving comes first because it needs the open project, which the second step closes
        // before it opens the file again.
        for (const auto& [name, work] : {std::pair<const char*, std::function<void()>>(
                                             "cancel_save_ms", [&] { program.Command(command::SaveProject); }),
                                         {"cancel_open_ms", [&] {
                                              program.Command(command::CloseProject);
                                              program.window.OpenProjectFile(file);
                                          }}}) {
            Thread user;
            Clock::time_point pressed;
            // The work has to last longer than these 700 ms, or there is nothing left to cancel.
            PressCancelAfter(700, user, pressed);
            work();
            // From the press until the work has returned.
            state.counters[name] = MillisecondsSince(pressed);
            user.Wait();
            RunMessages();
        }
    }
}
BENCHMARK(OpenAndSave)->Arg(5'000'000)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- Many objects ----

struct FullPage : ProgramAtHome {
    explicit FullPage(int64_t objects) : ProgramAtHome([] { SetScreen({1920, 1080}); })
    {
        MoveWindow(window.GetWindow(), 0, 0, 1920, 1080);
        NewProject();
        // The smallest square grid that holds them all: for 20,000 objects the root is 141.4,
        // which gives 142 columns. Neighbours are then 10 / 142, about 0.07, apart.
        const int columns = static_cast<int>(std::ceil(std::sqrt(objects)));
        for (int i = 0; i < objects; ++i)
            Page().AddObject(MakeCircle(1 + 10.0 * (i % columns) / columns, 1 + 10.0 * (i / columns) / columns, 0.03),
                             true, nullptr);
        // Leaves one object selected, from the middle of the list: number 10,000 of 20,000.
        Selection().Clear();
        Selection().AddObject(Layers()[Layers().size() / 2].get());
        // Draws the full page here, so that the first measured edit doesn't pay for it.
        window.RedrawMat();
        RunMessages();
    }
};

void EditOneOfMany(benchmark::State& state)
{
    FullPage program(state.range(0));
    // The undo puts the page back, so that each edit meets the same objects as the one before.
    const auto edit_and_undo = [&](const std::string& name, int id) {
        Measure(state, name, [&] { program.Command(id); });
        Measure(state, "undo_" + name, [&] { program.Command(command::Undo); });
    };
    for (auto _ : state) {
        edit_and_undo("delete", command::Delete);
        edit_and_undo("to_front", command::BringToFront);
        edit_and_undo("reverse", command::ReversePath);
        // A group needs a second object, which comes from a third of the way through the list. It
        // is taken out of the selection again below.
        program.Selection().AddObject(program.Layers()[program.Layers().size() / 3].get());
        edit_and_undo("group", command::Group);
        program.Selection().RemoveObject(program.Selection().Objects().back());
        Measure(state, "zoom_step", [&] { TurnWheel(program.canvas.GetWindow(), 600, 500, 1, MOD_CONTROL); });
        // Lets what follows a zoom step happen outside the measured times.
        Advance(1000);
    }
}
BENCHMARK(EditOneOfMany)->Arg(20'000)->Iterations(3)->Unit(benchmark::kMillisecond);

void EditAll(benchmark::State& state)
{
    FullPage program(state.range(0));
    // Measures the edit, its undo and its redo. The last undo isn't measured; it only restores the
    // page for the next edit.
    const auto measure = [&](const std::string& name, const std::function<void()>& edit) {
        program.Command(command::SelectAll);
        Measure(state, name, edit);
        Measure(state, "undo_" + name, [&] { program.Command(command::Undo); });
        Measure(state, "redo_" + name, [&] { program.Command(command::Redo); });
        program.Command(command::Undo);
    };
    const auto style = [&](CVX_UndoRecorder::Property property, const std::function<void(CVX_VornObject&)>& change) {
        EditScope edit(program.window, L"Style");
        // Recorded before the change, since undo needs the old appearance.
        edit.Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), property);
        for (CVX_VornObject* object : edit.Selection().Objects())
            change(*object);
    };
    program.Command(command::Delete); // the first edit is saved for recovery too
    for (auto _ : state) {
        measure("nudge", [] { Press(VK_RIGHT); });
        measure("color", [&] {
            style(CVX_UndoRecorder::Property::Fill,
                  [](CVX_VornObject& object) { object.SetFillColor(CVX_VornColor::FromColorRef(0x3366CC)); });
        });
        measure("stroke", [&] {
            style(CVX_UndoRecorder::Property::Stroke, [](CVX_VornObject& object) { object.SetStrokeWidth(3); });
        });
        measure("delete", [&] { program.Command(command::Delete); });
        measure("group", [&] { program.Command(command::Group); });
        // Copying leaves the page as it is, so there is nothing to undo and measure isn't used. It
        // has to come before the paste, which needs the clipboard filled.
        program.Command(command::SelectAll);
        Measure(state, "copy", [&] { program.Command(command::Copy); });
        measure("paste", [&] { program.Command(command::Paste); });
    }
}
BENCHMARK(EditAll)->Arg(2'000)->Arg(20'000)->Iterations(2)->Unit(benchmark::kMillisecond);

void MergeAll(benchmark::State& state)
{
    FullPage program(state.range(0));
    for (auto _ : state) {
        program.Command(command::SelectAll);
        Measure(state, "merge", [&] { program.Command(command::Merge); });
        // Not measured: it brings back the separate objects for the next round.
        program.Command(command::Undo);
    }
}
BENCHMARK(MergeAll)->Arg(5'000)->Arg(20'000)->Iterations(2)->Unit(benchmark::kMillisecond);

// ---- Other large documents ----

void AddCircles(CVX_VornPage& page, int count)
{
    // Twenty to a row, half a unit apart: circle 45 is in column 5 and row 2, at (3.5, 2). After
    // 400 the positions repeat.
    for (int i = 0; i < count; ++i)
        page.AddObject(MakeCircle(1 + i % 20 / 2.0, 1 + i / 20 % 20 / 2.0, 0.2), true, nullptr);
}

void ManyPages(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"pages.plenar"));
    ProgramAtHome program([] { SetScreen({1920, 1080}); });
    CVX_VornProject& project = program.NewProject();
    AddCircles(program.Page(), 200);
    // Begins at 1 because the new project already has a page.
    for (int i = 1; i < state.range(0); ++i)
        AddCircles(project.AddPage(std::make_unique<CVX_VornPage>(project)), 200);
    // Saved and opened again, so that the save in the loop has a file to go to.
    CVX_VornVtelWriter().Save(file, project, PreviewFirstPage);
    program.window.OpenProjectFile(file);
    const auto edit_and_undo = [&](const std::string& name, const std::function<void()>& edit) {
        Measure(state, name, edit);
        Measure(state, "undo_" + name, [&] { program.Command(command::Undo); });
    };
    for (auto _ : state) {
        // Page 50 of 100, or 1 of 2, counted from 0.
        Measure(state, "switch", [&] { program.window.SelectPage(static_cast<int>(state.range(0) / 2)); });
        edit_and_undo("add", [&] {
            // Prepared before the command, which opens a dialog that has to be answered before it
            // goes on.
            WhenIdle([] { PostMessageW(GetActiveWindow(), WM_COMMAND, IDOK); });
            program.Command(command::AddPage);
        });
        edit_and_undo("delete", [&] {
            // The answer has to be ready before the command asks its question.
            NextMessageBox(IDYES);
            program.Command(command::DeletePage);
        });
        program.Command(command::SelectAll);
        edit_and_undo("nudge", [] { Press(VK_RIGHT); });
        edit_and_undo("group", [&] { program.Command(command::Group); });
        MeasureWatched(state, "save", [&] { program.Command(command::SaveProject); });
    }
}
BENCHMARK(ManyPages)->Arg(2)->Arg(100)->Iterations(2)->Unit(benchmark::kMillisecond);

void ManyPoints(benchmark::State& state)
{
    ProgramAtHome program([] { SetScreen({1920, 1080}); });
    program.NewProject();
    AddLines(program.Page(), state.range(0));
    MeasureWatched(state, "first", [&] { program.window.RedrawMat(); });
    for (auto _ : state) {
        MeasureWatched(state, "zoom", [&] { TurnWheel(program.canvas.GetWindow(), 600, 500, 1, MOD_CONTROL); });
        MeasureWatched(state, "pan", [&] { TurnWheel(program.canvas.GetWindow(), 600, 500, -3); });
        // Measures what the program still does once the zooming and moving have stopped.
        MeasureWatched(state, "sharp", [] { Advance(1000); });
        // One line of 1,000 points among all the others; the group below adds a second one.
        program.Selection().SelectOnly(program.Layers()[5].get());
        MeasureWatched(state, "nudge", [] { Press(VK_RIGHT); });
        program.Selection().AddObject(program.Layers()[7].get());
        MeasureWatched(state, "group", [&] { program.Command(command::Group); });
        MeasureWatched(state, "undo", [&] { program.Command(command::Undo); });
    }
}
BENCHMARK(ManyPoints)->Arg(1'000'000)->Arg(10'000'000)->Iterations(1)->Unit(benchmark::kMillisecond);

void LongText(benchmark::State& state)
{
    ProgramAtHome program([] { SetScreen({1920, 1080}); });
    program.NewProject();
    program.window.SetTool(CVX_VornToolType::Text);
    Click(program.canvas.GetWindow(), 300, 200);
    // 99 letters and a line break, so that each pass of the loop types exactly 100 characters.
    std::wstring line(100, L'n');
    line.back() = L'\n';
    for (int i = 0; i < state.range(0); i += 100)
        Type(line);
    // Goes to the start and then down half of the lines: 10 of 20 for 2,000 characters. The edits
    // below thus happen inside the text and not at its end.
    Press(VK_HOME, MOD_CONTROL);
    for (int i = 0; i < state.range(0) / 200; ++i)
        Press(VK_DOWN);
    for (auto _ : state) {
        Measure(state, "letter", [] { Type(L"m"); });
        // Removes the letter just typed, so that the text doesn't grow from round to round.
        Measure(state, "delete", [] { Press(VK_BACK); });
        Measure(state, "arrow", [] { Press(VK_RIGHT); });
        Measure(state, "undo", [&] { program.Command(command::Undo); });
    }
}
BENCHMARK(LongText)->Arg(500)->Arg(2'000)->Iterations(3)->Unit(benchmark::kMillisecond);

// ---- Pictures ----

CVX_Image MakePhotograph(int width, int height)
{
    CVX_Image image;
    image.Allocate(width, height, 24);
    std::minstd_rand random;
    for (int y = 0; y < height; ++y) {
        // Goes over bytes and not pixels, so it fills all three colours and any padding of the
        // row. The values stay between 28 and 235 and fit into a byte.
        for (int64_t i = 0; i < image.Stride(); ++i)
            image.Row(y)[i] = static_cast<uint8_t>(128 + 100 * std::sin(double(i) / 2000 + y / 700.0) + random() % 8);
    }
    return image;
}

void PlacePicture(benchmark::State& state)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"photograph.jpg"));
    // About 50 million pixels. Writing the file isn't part of the measured time.
    WriteJpegFile(MakePhotograph(8660, 5774), file, {});
    ProgramAtHome program;
    program.NewProject();
    // Nothing is undone, so each round adds another picture to the same page.
    for (auto _ : state)
        MeasureWatched(state, "place", [&] { program.window.ImportImageFile(file); });
}
BENCHMARK(PlacePicture)->Iterations(3)->Unit(benchmark::kMillisecond);

void ExportPng(benchmark::State& state)
{
    const TemporaryFolder folder;
    ProgramAtHome program;
    program.NewProject();
    AddLines(program.Page(), 200'000);
    CVX_VornExportOptions options{.resolution = 600};
    for (auto _ : state) {
        // Creating the exporter is part of the time, and each round writes to the same file.
        Measure(state, "export", [&] {
            MakeExporter(L"png")->Export(program.Project(), &program.Page(), CVX_FilePath(folder.Path(L"a.png")),
                                         options);
        });
    }
}
BENCHMARK(ExportPng)->Iterations(2)->Unit(benchmark::kMillisecond);

} // namespace
