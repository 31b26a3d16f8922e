// What the user waits for on the canvas, through the input of the real main window of 1920 × 1080. "copies" is the
// time in plain copies of one such frame by cairo, measured in the same run.
#include "../../timing.h"
#include "document/design.h"
#include "testing/running_program.h"
#include "testing/temporary_home.h"
#include "ui/command_ids.h"

#include <benchmark/benchmark.h>
#include <cairo.h>

namespace {

// Size of the screen, the window and the copied surfaces alike; the counter makes sense only while
// they agree.
constexpr SIZE Frame = {1920, 1080};

// Set up before any benchmark starts the program, and kept until the process ends.
const TemporaryHome home;

double MeasureFrameCopy()
{
    constexpr int Rounds = 100;
    cairo_surface_t* from = cairo_image_surface_create(CAIRO_FORMAT_RGB24, Frame.cx, Frame.cy);
    cairo_surface_t* to = cairo_image_surface_create(CAIRO_FORMAT_RGB24, Frame.cx, Frame.cy);
    cairo_t *source = cairo_create(from), *target = cairo_create(to);
    cairo_set_source_rgb(source, 0.2, 0.4, 0.6);
    cairo_paint(source);
    cairo_set_source_surface(target, from, 0, 0);
    // A first copy outside the timing, so that the timed ones find the target's memory already in
    // use.
    cairo_paint(target);
    const double start = GetThreadSeconds();
    for (int i = 0; i < Rounds; ++i)
        cairo_paint(target);
    // The mean of 100 copies, as one alone is too short to time well.
    const double seconds = (GetThreadSeconds() - start) / Rounds;
    cairo_destroy(source);
    cairo_destroy(target);
    cairo_surface_destroy(from);
    cairo_surface_destroy(to);
    return seconds;
}

// Small circles in rows all over the mat but for its edge, and one larger box in front of them
struct FullPage : RunningProgram {
    // The screen is set through the base class, because its constructor runs before anything in
    // the body below.
    explicit FullPage(int64_t objects) : RunningProgram([] { SetScreen(Frame); })
    {
        MoveWindow(window.GetWindow(), 0, 0, Frame.cx, Frame.cy);
        NewProject();
        // For 20 objects there are 5 columns, 2 apart: object 7 goes to column 2 of row 1, at (5,
        // 3). 20,000 objects make 142 columns, about 0.07 apart.
        const int columns = static_cast<int>(std::ceil(std::sqrt(objects)));
        // Starts at 1 because the box added below is one of the objects: 19 circles and the box
        // make 20.
        for (int i = 1; i < objects; ++i)
            Page().AddObject(MakeCircle(1 + 10.0 * (i % columns) / columns, 1 + 10.0 * (i / columns) / columns, 0.03),
                             true, nullptr);
        window.AddObject(MakeRectangle(5, 5, 1, 1));
        // Lets the page be drawn before a benchmark starts to measure.
        RunMessages();
    }

    void Move(double x, double y) { MoveMouse(canvas.GetWindow(), PixelOf(x, y).x, PixelOf(x, y).y); }
    // Presses the button without releasing it, so that each Move afterwards is a drag.
    void Hold(double x, double y) { PressMouse(canvas.GetWindow(), PixelOf(x, y).x, PixelOf(x, y).y); }
};

// The step gets a number that goes back and forth between 0 and 1.
void Measure(benchmark::State& state, const std::function<void(double)>& step)
{
    // The copy is measured first and the clock read after it, so the steps do not pay for it.
    const double copy = MeasureFrameCopy(), start = GetThreadSeconds();
    int count = 0;
    // Step 1 gives 0.98, step 50 gives 0, step 100 gives 1; then it starts over. Neighboring steps
    // differ by 0.02.
    for (auto _ : state)
        step(std::abs(++count % 100 - 50) / 50.0);
    // The mean over all steps, not the best of them, so an occasional slow step counts as well.
    state.counters["copies"] = (GetThreadSeconds() - start) / count / copy;
}

void PointerMove(benchmark::State& state)
{
    FullPage page(state.range(0));
    // Goes along a slanted line from (2, 2) to (10, 9), over circles and gaps and through the
    // corner of the box.
    Measure(state, [&](double swing) { page.Move(2 + 8 * swing, 2 + 7 * swing); });
}

void PointerMoveWithAllSelected(benchmark::State& state)
{
    FullPage page(state.range(0));
    page.canvas.SelectAll();
    // Draws the new selection before the timing starts.
    RunMessages();
    Measure(state, [&](double swing) { page.Move(2 + 8 * swing, 2 + 7 * swing); });
}

// As an imported drawing is. The pointer goes on and off it all the time.
void PointerMoveOverOneGroup(benchmark::State& state)
{
    FullPage page(state.range(0));
    page.canvas.SelectAll();
    page.Command(command::Group);
    // The group has to lose its selection, or this would measure a selected object like the
    // benchmark above.
    page.canvas.DeselectAll();
    RunMessages();
    Measure(state, [&](double swing) { page.Move(2 + 8 * swing, 2 + 7 * swing); });
}

void RubberBand(benchmark::State& state)
{
    FullPage page(state.range(0));
    // Pressed near the corner, before the first row and column of objects, so that the drag opens
    // a band instead of moving something. The other corner then swings between x 10 and 18, which
    // keeps the box within the band.
    page.Hold(0.2, 0.2);
    Measure(state, [&](double swing) { page.Move(10 + 8 * swing, 10 + swing); });
}

void CaretBlink(benchmark::State& state)
{
    FullPage page(state.range(0));
    page.window.SetTool(CVX_VornToolType::Text);
    // The tool has to be chosen first, so that the click places a caret instead of selecting.
    Click(page.canvas.GetWindow(), 400, 400);
    Measure(state, [&](double) { Advance(400); });
}

void DragStep(benchmark::State& state)
{
    FullPage page(state.range(0));
    // The middle of the box, which lies in front of the circles, so the box is what gets dragged.
    page.Hold(5.5, 5.5);
    Measure(state, [&](double swing) { page.Move(4 + 3 * swing, 4 + 2 * swing); });
}

void ScrollStep(benchmark::State& state)
{
    FullPage page(state.range(0));
    page.window.SetZoom(2, 6, 6);
    RunMessages();
    Measure(state, [&](double swing) {
        // Scrolls up and down between 300 and 800, by 10 in each step. The messages are run within
        // the step, so that its drawing is counted.
        page.window.SetScrollPosition(200, static_cast<int>(300 + 500 * swing));
        RunMessages();
    });
}

void MeasureRedraw(benchmark::State& state, FullPage& page)
{
    // Finishes what the caller's changes have left to draw, so that it does not count for the
    // first step.
    RunMessages();
    Measure(state, [&](double) {
        page.canvas.Redraw();
        RunMessages();
    });
}

void Redraw(benchmark::State& state)
{
    FullPage page(state.range(0));
    MeasureRedraw(state, page);
}

// Some 80 of 20,000 objects are seen. To compare with, the others are deleted.
void RedrawZoomedIn(benchmark::State& state, bool with_unseen)
{
    FullPage page(20'000);
    // The zoom comes before the sorting below, which asks the view where an object lies at this
    // zoom.
    page.window.SetZoom(20, 3, 3);
    // The objects are taken off the page and put back in their old order. Those not put back are
    // destroyed with the list. When the unseen stay, the first half of the condition holds and
    // each one returns.
    for (ObjectPtr& object : page.Page().Root().DetachAllChildren()) {
        if (with_unseen || !page.canvas.GetView().GetPixelsOf(object->GetBounds(), 20).IsEmpty())
            page.Page().Root().AddChild(std::move(object));
    }
    MeasureRedraw(state, page);
}

void OnTwoPages(benchmark::internal::Benchmark* benchmark)
{
    // 300 iterations let the pointer's swing of 100 steps run through three times.
    benchmark->Arg(20)->Arg(20'000)->Iterations(300)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(PointerMove)->Apply(OnTwoPages);
BENCHMARK(PointerMoveWithAllSelected)->Apply(OnTwoPages);
BENCHMARK(PointerMoveOverOneGroup)->Apply(OnTwoPages);
BENCHMARK(RubberBand)->Apply(OnTwoPages);
BENCHMARK(CaretBlink)->Apply(OnTwoPages);
BENCHMARK(DragStep)->Apply(OnTwoPages);
BENCHMARK(ScrollStep)->Apply(OnTwoPages);
// Fewer iterations than above, as each draws the whole canvas and the swing plays no part.
BENCHMARK(Redraw)->Arg(20)->Arg(20'000)->Iterations(10)->Unit(benchmark::kMillisecond);
// The two cases show the same picture, so the difference between them is what the unseen objects
// cost.
BENCHMARK_CAPTURE(RedrawZoomedIn, all, true)->Iterations(50)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RedrawZoomedIn, only_those_seen, false)->Iterations(50)->Unit(benchmark::kMillisecond);
