// What windows cost, against cairo and pango doing the drawing alone.
#include "platform/windows/testing.h"

#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

namespace {

// Answers any message with 0 and hands none on, so that the handler itself adds next to nothing to
// the cost of a message.
LRESULT Ignore(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

// The reference: one word as cairo and pango draw it without this layer.
void DrawOneWord(benchmark::State& state)
{
    // Surface, context, layout and font are made once, so the loop has only layout and drawing to
    // pay for.
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 200, 50);
    cairo_t* cairo = cairo_create(surface);
    PangoLayout* layout = pango_cairo_create_layout(cairo);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans 8");
    pango_layout_set_font_description(layout, font);
    int number = 0;
    for (auto _ : state) {
        // The words take turns, starting with Cancel, so that pango has to lay out a different
        // text each time. The length of -1 means that the text ends at its zero.
        pango_layout_set_text(layout, ++number & 1 ? "Cancel" : "Continue", -1);
        cairo_move_to(cairo, 5, 5);
        pango_cairo_show_layout(cairo, layout);
    }
    pango_font_description_free(font);
    g_object_unref(layout);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}
BENCHMARK(DrawOneWord);

void PostAndHandleAMessage(benchmark::State& state)
{
    HeadlessPlatform platform;
    RegisterClassExW({.lpfnWndProc = Ignore, .lpszClassName = L"Ignore"});
    const HWND window = CreateWindowExW(0, L"Ignore", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 100, 100);
    // Takes the messages that creating the window has left in the queue, so that the loop meets
    // none but its own.
    RunMessages();
    MSG message;
    for (auto _ : state) {
        // One message is posted and one taken in each iteration. GetMessageW would wait on an
        // empty queue, so the two have to stay in balance.
        PostMessageW(window, WM_USER);
        GetMessageW(message);
        DispatchMessageW(message);
    }
}
BENCHMARK(PostAndHandleAMessage);

} // namespace
