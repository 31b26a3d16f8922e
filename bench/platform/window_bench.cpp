// What windows cost, against cairo and pango doing the drawing alone.
#include "platform/controls.h"
#include "platform/testing.h"

#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

namespace {

LRESULT Ignore(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

// The reference: one word as cairo and pango draw it without this layer.
void DrawOneWord(benchmark::State& state)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 200, 50);
    cairo_t* cairo = cairo_create(surface);
    PangoLayout* layout = pango_cairo_create_layout(cairo);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans 8");
    pango_layout_set_font_description(layout, font);
    int number = 0;
    for (auto _ : state) {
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
    RunMessages();
    MSG message;
    for (auto _ : state) {
        PostMessageW(window, WM_USER);
        GetMessageW(message);
        DispatchMessageW(message);
    }
}
BENCHMARK(PostAndHandleAMessage);

constexpr int columns = 6, rows = 10;
constexpr SIZE dialog{600, 300};
const std::wstring texts[] = {L"Offset:", L"12.5", L"Inset Offset"};

// The reference: the area filled and the texts drawn once.
void DrawSixtyTexts(benchmark::State& state)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, dialog.cx, dialog.cy);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans 8");
    const char* words[] = {"Offset:", "12.5", "Inset Offset"};
    for (auto _ : state) {
        cairo_t* cairo = cairo_create(surface);
        cairo_set_source_rgb(cairo, 0.34, 0.34, 0.34);
        cairo_paint(cairo);
        cairo_set_source_rgb(cairo, 1, 1, 1);
        PangoLayout* layout = pango_cairo_create_layout(cairo);
        pango_layout_set_font_description(layout, font);
        for (int i = 0; i < columns * rows; ++i) {
            pango_layout_set_text(layout, words[i % 3], -1);
            cairo_move_to(cairo, i % columns * 100 + 5, i / columns * 30 + 5);
            pango_cairo_show_layout(cairo, layout);
        }
        g_object_unref(layout);
        cairo_destroy(cairo);
    }
    pango_font_description_free(font);
    cairo_surface_destroy(surface);
}
BENCHMARK(DrawSixtyTexts)->Unit(benchmark::kMicrosecond);

HWND OpenSixtyControls()
{
    const HWND window = CreateWindowExW(0, L"Dialog", L"", WS_POPUP | WS_CAPTION, 0, 0, dialog.cx, dialog.cy);
    const wchar_t* kinds[] = {WC_STATIC, WC_EDIT, WC_BUTTON};
    for (int i = 0; i < columns * rows; ++i)
        CreateWindowExW(0, kinds[i % 3], texts[i % 3], WS_CHILD | WS_VISIBLE, i % columns * 100 + 5,
                        i / columns * 30 + 4, 90, 22, window, i + 1);
    ShowWindow(window, SW_SHOW);
    UpdateWindow(window);
    return window;
}

void RepaintSixtyControls(benchmark::State& state)
{
    HeadlessPlatform platform;
    RegisterClassExW({.hbrBackground = GetSysColorBrush(COLOR_BTNFACE), .lpszClassName = L"Dialog"});
    const HWND window = OpenSixtyControls();
    for (auto _ : state) {
        InvalidateRect(window);
        UpdateWindow(window);
    }
}
BENCHMARK(RepaintSixtyControls)->Unit(benchmark::kMicrosecond);

void OpenAndCloseSixtyControls(benchmark::State& state)
{
    HeadlessPlatform platform;
    RegisterClassExW({.hbrBackground = GetSysColorBrush(COLOR_BTNFACE), .lpszClassName = L"Dialog"});
    for (auto _ : state)
        DestroyWindow(OpenSixtyControls());
}
BENCHMARK(OpenAndCloseSixtyControls)->Unit(benchmark::kMicrosecond);

} // namespace
