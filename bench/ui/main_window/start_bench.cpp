// From the start of a process until its main window is drawn and waits for input, on the display that the benchmark
// runs on. To compare with: the same process with a window that holds nothing. "idle_ms" is the processor's time in
// the second after that.
#include "app/application.h"
#include "app/wiring.h"
#include "document/text/installed_fonts.h"
#include "platform/system/text.h"
#include "testing/disk.h"
#include "ui/main_window/main_window.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

// The benchmark runs its own executable again as a child process and tells it through this
// variable which window to open. The child writes its number of fonts to a pipe once the window is
// drawn, and the parent's clock stops when that arrives. The parent then reads the child's
// processor time and kills it.
constexpr const char* role_variable = "START_BENCH_ROLE";
// The child finds the pipe under this fixed number, because dup2 puts it there before the exec and
// the descriptor stays open across it.
constexpr int ready_pipe = 3;

// ---- In the process that is measured ----

void ReportReady(HWND window, int fonts)
{
    // Paints at once, so that the report can't go out before the window is drawn.
    UpdateWindow(window);
    if (write(ready_pipe, &fonts, sizeof fonts) < 0)
        _exit(1);
}

// Runs at each tick of the timer until the main window is visible. Returning true goes on to the
// thread's next window; if none fits, the next tick tries again.
void WaitForMainWindow(HWND, UINT, uintptr_t timer, uint32_t)
{
    EnumThreadWindows([&](HWND window) {
        const auto* main_window = dynamic_cast<MainWindow*>(FindDialog(window));
        if (!main_window || !IsWindowVisible(window))
            return true;
        // Stopped before the report, so that it is sent once and no ticks add to the idle time
        // measured later.
        KillTimer(nullptr, timer);
        ReportReady(window, static_cast<int>(main_window->GetFontLibrary().GetList(FontView::All).size()));
        return false;
    });
}

void WaitForEmptyWindow(HWND window, UINT, uintptr_t timer, uint32_t)
{
    KillTimer(window, timer);
    ReportReady(window, 0);
}

// Runs in the child and never returns to the benchmark. Normally the parent kills the process
// while it is in its message loop.
[[noreturn]] void Play(std::string_view role)
{
    if (!OpenPlatform(false))
        _exit(1);
    if (role == "program") {
        WireLayers();
        CVX_Application application;
        application.OnAppInit();
        // Set before OnAppRun, which doesn't return while the program runs.
        SetTimer(nullptr, 0, 1, WaitForMainWindow);
        application.OnAppRun({});
    } else if (const HWND empty =
                   CreateWindowExW(0, L"Static", L"Empty", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 1400, 1000)) {
        SetTimer(empty, 1, 1, WaitForEmptyWindow);
        RunMessageLoop(empty);
    }
    _exit(1);
}

// ---- In the one that measures ----

// One file under many names, besides those of the machine
std::string InstallFonts(const std::filesystem::path& folder, int64_t count)
{
    const std::string font = FindInstalledFont(CVX_VornFont::StandardName, false, false).file;
    std::filesystem::create_directory(folder / "fonts");
    std::ofstream settings(folder / "fonts.conf");
    settings << "<fontconfig><include>/etc/fonts/fonts.conf</include><dir>" << (folder / "fonts").string() << "</dir>";
    for (int i = 0; i < count; i++) {
        const std::filesystem::path file = folder / "fonts" / (std::to_string(i) + ".ttf");
        // Links make a thousand fonts without copying the file.
        std::filesystem::create_symlink(font, file);
        // All links lead to the same font and would report the same family. This rule renames each
        // one as fontconfig scans it, so that they count as different families.
        settings << "<match target='scan'><test name='file'><string>" << file.string() << "</string></test>"
                 << "<edit name='family' mode='assign_replace'><string>Font " << i << "</string></edit></match>";
    }
    settings << "</fontconfig>";
    return folder / "fonts.conf";
}

// Counts all threads of the process. 1 s and 250,000,000 ns give 1250; if the process has no clock
// to read, the result is 0.
double GetProcessorMilliseconds(pid_t process)
{
    clockid_t clock = 0;
    timespec time{};
    if (clock_getcpuclockid(process, &clock) == 0)
        clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// A child process that lives as long as this object. The constructor returns when the child has
// reported or has ended; is_ready tells which.
struct Started {
    Started(const char* role, const std::string& home, const std::string& font_settings)
    {
        int ends[2];
        if (pipe(ends) != 0)
            return;
        // Taken before the fork, so that loading the executable is part of the time.
        const auto begin = std::chrono::steady_clock::now();
        if (process = fork(); process == 0) {
            dup2(ends[1], ready_pipe);
            for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
                dup2(open("/dev/null", O_WRONLY), stream);
            setenv(role_variable, role, 1);
            setenv("FONTCONFIG_FILE", font_settings.c_str(), 1);
            for (const char* name : {"HOME", "TMPDIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
                setenv(name, home.c_str(), 1);
            // The filter only has to lead the child into Start, where the variable takes over; it
            // is the same for both roles.
            execl("/proc/self/exe", "start_bench", "--benchmark_filter=Start/empty", nullptr);
            _exit(1);
        }
        // While the parent held this end open, the read below would wait forever for a child that
        // ended without a report.
        close(ends[1]);
        // Returns 0 at the end of the pipe, which leaves is_ready false.
        is_ready = read(ends[0], &fonts, sizeof fonts) > 0;
        seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
        close(ends[0]);
    }
    ~Started()
    {
        // After a failed pipe or fork, process is 0 or -1. Passing those to kill would signal a
        // whole group of processes, or all that may be signalled.
        if (process > 0 && kill(process, SIGKILL) == 0)
            waitpid(process, nullptr, 0);
    }

    pid_t process = 0;
    bool is_ready = false;
    int fonts = 0;
    double seconds = 0;
};

void Start(benchmark::State& state, const char* role)
{
    // Must come first: a child that went past this would install fonts and start children of its
    // own.
    if (const char* own_role = getenv(role_variable))
        Play(own_role);
    const TemporaryFolder folder;
    const std::string home = NativePath(folder.Path()), font_settings = InstallFonts(home, state.range(0));
    {
        const Started first(role, home, font_settings); // also fills the fonts' cache
        if (!first.is_ready)
            return state.SkipWithError("There is no display.");
        // Lets the work that follows the start die down, so that the next second shows an idle
        // program.
        std::this_thread::sleep_for(std::chrono::seconds(2));
        const double before = GetProcessorMilliseconds(first.process);
        std::this_thread::sleep_for(std::chrono::seconds(1));
        state.counters["idle_ms"] = GetProcessorMilliseconds(first.process) - before;
        state.counters["fonts"] = first.fonts;
    }
    double processor = 0;
    for (auto _ : state) {
        const Started started(role, home, font_settings);
        processor += GetProcessorMilliseconds(started.process);
        state.SetIterationTime(started.seconds);
    }
    // The sum over all iterations, which the library divides by their number.
    state.counters["processor_ms"] = benchmark::Counter(processor, benchmark::Counter::kAvgIterations);
}

void WithFewAndManyFonts(benchmark::internal::Benchmark* benchmark)
{
    // Manual time takes the seconds given to SetIterationTime, so that killing the child isn't
    // counted.
    benchmark->Arg(0)->Arg(1000)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK_CAPTURE(Start, empty, "empty")->Apply(WithFewAndManyFonts);
BENCHMARK_CAPTURE(Start, program, "program")->Apply(WithFewAndManyFonts);
