// The panel must cost what is seen of a design, however large that is.
#include "../../timing.h"
#include "document/design.h"
#include "imaging/graphics_context.h"
#include "testing/running_program.h"
#include "ui/panels/panel.h"

#include <benchmark/benchmark.h>

namespace {

// Compares what the panel costs with a yardstick taken in the same run, so that the results depend
// less on the machine. The list of layers is timed with 20,000 objects against 50, and a refresh
// with everything selected against drawing the page. The list of fonts is timed by itself, filled
// and opened with 1,000 added fonts.
void Fill(RunningProgram& program, int layers)
{
    program.NewProject();
    // Rows of 141 with a step of 0.08, so the rectangles of 0.3 overlap: number 142 lies at (0.08,
    // 0.08).
    for (int i = 0; i < layers; i++)
        program.Page().AddObject(MakeRectangle(i % 141 * 0.08, i / 141 * 0.08, 0.3, 0.3), true, nullptr);
    program.window.RedrawMat();
    program.window.RefreshProperties();
    RunMessages();
}

double ShowAndScroll(RunningProgram& program, int layers)
{
    Fill(program, layers);
    CVX_VornPropertiesUI4& panel = program.window.GetPanel();
    panel.RelayoutGroups();
    const HWND section = panel.GetSection(SectionId::Layers).GetWindow();
    return BestOfFive([&] {
        // Changing to another section first makes each repeat show the list of layers anew.
        panel.ShowSection(SectionId::Document);
        panel.ShowSection(SectionId::Layers);
        RunMessages();
        // Ten notches one way and ten back, so that the next repeat begins where this one did.
        for (int notch = 0; notch < 20; notch++)
            TurnWheel(section, 100, 50, notch < 10 ? -1 : 1);
    });
}

void LayersList(benchmark::State& state)
{
    RunningProgram program;
    for (auto _ : state) {
        const double few = ShowAndScroll(program, 50);
        // A value of 1 means that 20,000 layers cost no more than 50.
        state.counters["20000_to_50"] = ShowAndScroll(program, 20000) / few;
    }
}
BENCHMARK(LayersList)->Iterations(1);

void RefreshForLargeSelection(benchmark::State& state)
{
    RunningProgram program;
    Fill(program, 20000);
    // Measured before everything is selected, so the yardstick doesn't contain the drawing of that
    // selection.
    const double drawing = BestOfFive([&] {
        program.window.RedrawMat();
        RunMessages();
    });
    program.Page().SelectAll(true);
    for (auto _ : state)
        state.counters["to_drawing"] = BestOfFive([&] { program.window.GetPanel().RefreshAll(); }) / drawing;
    state.counters["drawing_ms"] = drawing * 1000;
}
BENCHMARK(RefreshForLargeSelection)->Iterations(1);

void FontList(benchmark::State& state)
{
    RunningProgram program;
    program.NewProject();
    for (int i = 0; i < 1000; i++) {
        CVX_VornFont font;
        font.CreateByName(L"Font " + std::to_wstring(i));
        program.window.GetFontLibrary().AddFont(font);
    }
    program.window.GetPanel().ShowSection(SectionId::Text);
    const HWND section = program.window.GetPanel().GetSection(SectionId::Text).GetWindow();
    const HWND view = GetDlgItem(section, 1118), fonts = GetDlgItem(section, 1086);
    for (auto _ : state) {
        state.counters["fill_and_open_ms"] =
            1000 * BestOfFive([&] {
                // CB_SETCURSEL doesn't notify the parent, so the next line sends the message that
                // a user's choice would cause.
                SendMessageW(view, CB_SETCURSEL, static_cast<WPARAM>(FontView::Favorites));
                SendMessageW(section, WM_COMMAND, MakeLong(1118, CBN_SELCHANGE), reinterpret_cast<LPARAM>(view));
                Click(fonts);
                // Closes the list, so that the next repeat can open it again.
                Press(VK_ESCAPE);
            });
    }
    state.counters["fonts"] = static_cast<double>(SendMessageW(fonts, CB_GETCOUNT));
}
BENCHMARK(FontList)->Iterations(1);

} // namespace
