// The library must cost what is seen of it: 8,000 designs in 141 folders of the user's.
#include "../../timing.h"
#include "library/content.h"
#include "testing/disk.h"
#include "testing/running_program.h"
#include "testing/temporary_home.h"
#include "ui/library/entry_view.h"
#include "ui/library/library_window.h"

#include <benchmark/benchmark.h>

namespace {

// Measures a large library in two stages. First it starts whole programs with the folder of
// designs in place and with it renamed, and compares the sums. Then one program stays open while a
// folder is shown, scrolled and searched, each step building on the one before.
double TimeOf(const std::function<void()>& work)
{
    const double start = GetThreadSeconds();
    work();
    return GetThreadSeconds() - start;
}

void LargeLibrary(benchmark::State& state)
{
    const TemporaryHome home;
    // The program is destroyed at the end of the lambda, so a timed start includes its shutdown.
    const auto start = [] { RunningProgram program; };
    for (auto _ : state) {
        // This start isn't timed, which keeps what only a first start does out of both sums.
        start();
        const CVX_FilePath& mine = GetAppFolderSet().my_designs;
        // Numbers below 1,000 share folder 0. The others go 50 to a folder, from 1000 / 50 = 20 to
        // 7999 / 50 = 159, which makes 140 more.
        for (int number = 0; number < 8000; ++number)
            WriteDrawing(mine, Format(L"All/%d/design %d.svg", number < 1000 ? 0 : number / 50, number));
        constexpr int rounds = 8;
        double with_none = 0, with_all = 0;
        CVX_FilePath all = PathInside(mine, L"All");
        for (int round = 0; round < rounds; ++round) { // in an order that evens out drift
            // If each start were slower than the last by 1, the four would add 1, 2, 3 and 4: 1 +
            // 4 with the folder, 2 + 3 without.
            with_all += TimeOf(start);
            all.Rename(L".hidden");
            with_none += TimeOf(start) + TimeOf(start);
            all.Rename(L"All");
            with_all += TimeOf(start);
        }
        // Each round adds two starts to the sum, so it holds 16.
        state.counters["start_ms"] = with_none * 1000 / (2 * rounds);
        state.counters["start_8000_to_0"] = with_all / with_none;

        RunningProgram program;
        CVX_VornMyLibraryDialog& library = program.window.GetMyLibraryDialog();
        library.Show(true);
        EntryView& view = *library.GetEntryView(LibraryKind::Designs);
        state.counters["show_1000_ms"] = 1000 * TimeOf([&] {
                                             library.ShowFolder(PathInside(all, L"0"));
                                             RunMessages();
                                             Picture(library.GetWindow());
                                         });
        state.counters["shown"] = view.GetGrid().GetCount();
        state.counters["scroll_ms"] = 1000 * BestOfFive([&] {
                                          TurnWheel(view.GetGrid().GetWindow(), 20, 20, -3);
                                          Picture(library.GetWindow());
                                      });
        const auto search = [&](const wchar_t* text) {
            return 1000 * TimeOf([&] {
                       SetWindowTextW(GetDlgItem(view.GetWindow(), EntryView::SearchBox), text);
                       Advance(300);
                   });
        };
        state.counters["first_search_ms"] = search(L"7");
        // Every file's name contains this word, while only 11 begin with the next one: 123 and
        // 1230 to 1239.
        state.counters["search_all_ms"] = search(L"design");
        state.counters["search_few_ms"] = search(L"design 123");
    }
}
BENCHMARK(LargeLibrary)->Iterations(1);

} // namespace
