// What users wait for when a dialog opens or is drawn anew, against cairo and pango drawing its ground and texts alone.
#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/windows/dialog.h"
#include "platform/windows/testing.h"

#include <benchmark/benchmark.h>
#include <iterator>
#include <pango/pangocairo.h>
#include <string>

namespace {

// The places below depend on these numbers: 60 controls in 4 columns make 15 rows, and the last
// starts at 12 + 14 * 33 = 474, above the lower edge of 520.
constexpr int width = 640, height = 520, control_count = 60;

struct Kind {
    const wchar_t* window_class;
    UINT style;
    const wchar_t* text;
};
constexpr Kind kinds[] = {
    {WC_STATIC, 0, L"Messerversatz:"},
    {WC_EDIT, ES_AUTOHSCROLL, L"0.250 mm"},
    {WC_STATIC, 0, L"Speed of the blade:"},
    {TRACKBAR_CLASS, TBS_HORZ, L""},
    {WC_BUTTON, BS_AUTOCHECKBOX, L"Cut selection only"},
    {WC_STATIC, 0, L"Type:"},
    {WC_COMBOBOX, CBS_DROPDOWNLIST, L"Draw (Pen)"},
    {WC_BUTTON, BS_AUTORADIOBUTTON, L"Inside first"},
    {WC_EDIT, ES_AUTOHSCROLL, L"12.50 in"},
    {WC_BUTTON, BS_PUSHBUTTON, L"Defaults..."},
};

// The ten kinds repeat, so each appears six times among the 60 controls; 0, 10 and 20 are alike.
const Kind& KindOf(int i)
{
    return kinds[i % std::size(kinds)];
}

RECT PlaceOf(int i)
{
    // Columns are 156 apart and controls 144 wide, which leaves gaps of 12. Control 59, in column
    // 3, runs from 480 to 624 and so ends before the width of 640.
    const int x = 12 + i % 4 * 156, y = 12 + i / 4 * 33;
    return {x, y, x + 144, y + theme::ControlHeight};
}

LRESULT FillLists(HWND dialog, UINT message, WPARAM, LPARAM)
{
    // The message is tested in the loop's condition, so for other messages nothing is filled.
    for (int i = 0; i < control_count && message == WM_INITDIALOG; ++i) {
        const HWND item = GetDlgItem(dialog, i + 1);
        // Meant for the combo boxes, whose lists start empty, but sent to each control without
        // asking for its kind. The entry has to be added before it can be selected.
        SendMessageW(item, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(KindOf(i).text));
        SendMessageW(item, CB_SETCURSEL, 0);
    }
    // True for the first message lets the dialog set the focus itself; false for the others leaves
    // them to its usual handling.
    return message == WM_INITDIALOG;
}

HWND OpenDialog()
{
    DialogTemplate settings;
    settings.title = L"Cut";
    settings.style = WS_POPUP | WS_CAPTION;
    settings.width = width;
    settings.height = height;
    // PlaceOf counts in pixels, not in the units that dialog templates otherwise use.
    settings.in_pixels = true;
    for (int i = 0; i < control_count; ++i) {
        const RECT place = PlaceOf(i);
        const Kind& kind = KindOf(i);
        // Numbers start at 1, and FillLists looks the controls up by the same numbers.
        settings.items.push_back({i + 1, kind.window_class, kind.text, WS_VISIBLE | WS_TABSTOP | kind.style, 0,
                                  place.left, place.top, place.Width(), place.Height()});
    }
    const HWND dialog = CreateDialogIndirectParamW(settings, nullptr, FillLists, 0);
    ShowWindow(dialog, SW_SHOW);
    // Paints at once instead of waiting for the message loop. So the first drawing is part of the
    // time to open, and a repaint measured afterwards starts from a finished dialog.
    UpdateWindow(dialog);
    return dialog;
}

void GroundAndTextsAlone(benchmark::State& state)
{
    // Surface and font last for the whole run, while the context and the layout are made anew for
    // each drawing.
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans 8");
    for (auto _ : state) {
        cairo_t* cr = cairo_create(surface);
        cairo_set_source_rgb(cr, 0.34, 0.34, 0.34);
        cairo_paint(cr);
        cairo_set_source_rgb(cr, 1, 1, 1);
        PangoLayout* layout = pango_cairo_create_layout(cr);
        pango_layout_set_font_description(layout, font);
        for (int i = 0; i < control_count; ++i) {
            char text[64];
            // Pango wants narrow characters. The longest text has 19 of them, so the buffer of 64
            // does not cut any off, and the length returned is the length written.
            const int length = std::snprintf(text, sizeof text, "%ls", KindOf(i).text);
            pango_layout_set_text(layout, text, length);
            cairo_move_to(cr, PlaceOf(i).left, PlaceOf(i).top);
            pango_cairo_show_layout(cr, layout);
        }
        g_object_unref(layout);
        cairo_destroy(cr);
    }
    pango_font_description_free(font);
    cairo_surface_destroy(surface);
}
BENCHMARK(GroundAndTextsAlone);

// At most twice as long
void RepaintDialog(benchmark::State& state)
{
    // Has to exist before the dialog is created, and goes after the last use of it.
    HeadlessPlatform platform;
    HWND dialog = OpenDialog();
    for (auto _ : state) {
        // Without this, UpdateWindow would find nothing to paint and return at once.
        InvalidateRect(dialog);
        UpdateWindow(dialog);
    }
}
BENCHMARK(RepaintDialog);

// At most five times as long as the repaint
void OpenAndCloseDialog(benchmark::State& state)
{
    HeadlessPlatform platform;
    // Creation, filling the lists, the first drawing and destruction are all in the time; the
    // platform is set up just once.
    for (auto _ : state)
        DestroyWindow(OpenDialog());
}
BENCHMARK(OpenAndCloseDialog);

} // namespace
