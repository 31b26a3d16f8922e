/*
 * Draws the picker's own controls and turns mouse positions into colours. The hue bar and the map
 * share one HsvColor by reference: ColorField turns a drag into fractions, Take writes them into
 * that colour, and on_change tells the owner, who has to redraw. PaletteView paints and finds
 * clicks through the same ColorAt, so a click gets the colour that is painted there.
 */
#include "ui/toolkit/color_picker/picker_controls.h"

#include "platform/drawing/theme.h"

#include <algorithm>
#include <cairo.h>
#include <numbers>

namespace {

constexpr double marker_gray = 50 / 255.0;

CVX_Rect Inset(const CVX_Rect& area, int by)
{
    return {area.left + by, area.top + by, area.right - by, area.bottom - by};
}

// Takes over the gradient: cairo holds its own reference while the pattern is its source, so ours
// is given up here.
void PaintWith(cairo_t* cairo, cairo_pattern_t* gradient)
{
    cairo_set_source(cairo, gradient);
    cairo_paint(cairo);
    cairo_pattern_destroy(gradient);
}

void AddHue(cairo_pattern_t* gradient, double place, double hue)
{
    const RgbColor color = HsvToRgb({hue, 1, 1}).value_or(RgbColor());
    cairo_pattern_add_color_stop_rgb(gradient, place, color.red, color.green, color.blue);
}

} // namespace

// ---- Samples ----

CVX_ControlColorPickerColorBox::CVX_ControlColorPickerColorBox() : DrawnControl(L"WNDCLASS_CONTROLCOLORPICKERCOLORBOX")
{
}

void CVX_ControlColorPickerColorBox::SetColor(const CVX_VornColor& color)
{
    color_ = color;
    Invalidate();
}

void CVX_ControlColorPickerColorBox::SetSelected(bool selected)
{
    selected_ = selected;
    Invalidate();
}

void CVX_ControlColorPickerColorBox::OnPaint(HDC dc)
{
    const CVX_Rect area = GetClientRect();
    // What the inset colour leaves uncovered is the frame, 3 pixels wide when selected, else 1.
    theme::FillArea(dc, area, selected_ ? theme::HotAccent : theme::Edge);
    theme::FillArea(dc, Inset(area, selected_ ? 3 : 1), color_.ToColorRef());
}

// ---- Hue, saturation, value ----

ColorField::ColorField(const wchar_t* window_class, HsvColor& color) : DrawnControl(window_class), color_(color) {}

void ColorField::OnLButtonDown(int x, int y, UINT keys)
{
    // Must precede OnMouseMove, which ignores a mouse that isn't captured; thus a mere click
    // already sets a colour.
    SetCapture();
    OnMouseMove(x, y, keys);
}

void ColorField::OnMouseMove(int x, int y, UINT)
{
    if (!HasCapture())
        return;
    // A captured mouse also reports places outside the window, so x = -20 counts as 0.
    Take(std::clamp(double(x) / GetWidth(), 0.0, 1.0), std::clamp(double(y) / GetHeight(), 0.0, 1.0));
    on_change();
}

void CVX_ControlColorPickerModelBar::OnPaint(HDC dc)
{
    cairo_t* cairo = DcCairo(dc);
    const double width = GetWidth(), height = GetHeight();
    // Runs from bottom to top, to match Take: 0.75 down gives 360 - 270 = 90, and hue 90 is
    // painted there. Between stops 60 degrees apart only one RGB part changes, and that evenly, so
    // seven stops are enough.
    cairo_pattern_t* hues = cairo_pattern_create_linear(0, height, 0, 0);
    for (int sixth = 0; sixth <= 6; ++sixth)
        AddHue(hues, sixth / 6.0, sixth * 60);
    PaintWith(cairo, hues);

    const double y = height * (1 - color_.hue / 360);
    for (const auto& [edge, tip] : {std::pair(0.0, 8.0), std::pair(width, width - 8)}) {
        cairo_move_to(cairo, edge, y - 6);
        cairo_line_to(cairo, tip, y);
        cairo_line_to(cairo, edge, y + 6);
        cairo_close_path(cairo);
    }
    cairo_set_source_rgb(cairo, marker_gray, marker_gray, marker_gray);
    cairo_fill_preserve(cairo);
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_set_line_width(cairo, 1);
    cairo_stroke(cairo);
}

void CVX_ControlColorPickerModelMap::OnPaint(HDC dc)
{
    cairo_t* cairo = DcCairo(dc);
    const double width = GetWidth(), height = GetHeight();
    cairo_pattern_t* saturations = cairo_pattern_create_linear(0, 0, width, 0);
    cairo_pattern_add_color_stop_rgb(saturations, 0, 1, 1, 1);
    AddHue(saturations, 1, color_.hue);
    PaintWith(cairo, saturations);
    // Black that grows denser downwards dims by the value: red at saturation 0.5 is 1, 0.5, 0.5,
    // and halfway down it becomes 0.5, 0.25, 0.25.
    cairo_pattern_t* shade = cairo_pattern_create_linear(0, 0, 0, height);
    cairo_pattern_add_color_stop_rgba(shade, 0, 0, 0, 0, 0);
    cairo_pattern_add_color_stop_rgba(shade, 1, 0, 0, 0, 1);
    PaintWith(cairo, shade);

    cairo_set_line_width(cairo, 1);
    for (const auto& [radius, gray] : {std::pair(6, marker_gray), std::pair(7, 1.0)}) {
        cairo_arc(cairo, color_.saturation * width, (1 - color_.value) * height, radius, 0, 2 * std::numbers::pi);
        cairo_set_source_rgb(cairo, gray, gray, gray);
        cairo_stroke(cairo);
    }
}

// ---- Palettes ----

PaletteView::PaletteView(Form form)
    : CVX_ControlScrollViewContent(form == Form::List ? L"WNDCLASS_CONTROLVORNPALETTES_COLORLIST"
                                                      : L"WNDCLASS_CONTROLCOLORPICKERPALETTE"),
      form_(form)
{
}

void PaletteView::SetPalette(const CVX_Palette& palette)
{
    // Only the address is kept, so the palette must outlive its use here. selected_ pointed into
    // the old palette and has to go.
    palette_ = &palette;
    selected_ = nullptr;
    GetScrollView()->UpdateScrollBars(0, 0);
}

SIZE PaletteView::GetContentSize() const
{
    const int columns = CountColumns(), count = palette_ ? static_cast<int>(palette_->colors.size()) : 0;
    // Width in pixels but height in rows, rounded up: 26 colours in 10 columns take 3 rows. A grid
    // narrower than one cell has no columns.
    return {GetWidth(), columns ? (count + columns - 1) / columns : 0};
}

const CVX_PaletteColor* PaletteView::ColorAt(int x, int y) const
{
    const int column = form_ == Form::List ? 0 : x / cell_size;
    // Negative places need their own test because -1 / 24 is 0, which would hit the first column;
    // OnMouseLeave counts on it.
    if (!palette_ || x < 0 || y < 0 || column >= CountColumns())
        return nullptr;
    // With 10 columns and 2 rows scrolled away, the point 50, 30 lies in column 2 of the second
    // visible row: (1 + 2) * 10 + 2 = 32.
    const auto index = static_cast<size_t>((y / cell_size + GetScrollPos().y) * CountColumns() + column);
    return index < palette_->colors.size() ? &palette_->colors[index] : nullptr;
}

void PaletteView::OnPaint(HDC dc)
{
    const CVX_Rect area = GetClientRect();
    theme::FillArea(dc, area, theme::Field);
    for (int y = 0; y < area.bottom; y += cell_size) {
        for (int x = 0; x < CountColumns() * cell_size; x += cell_size) {
            const CVX_PaletteColor* entry = ColorAt(x, y);
            // Colours fill the cells without holes, so the first empty cell ends the painting.
            if (!entry)
                return;
            const CVX_Rect cell{x, y, x + cell_size, y + cell_size};
            if (form_ == Form::List) {
                theme::DrawRow(dc, {0, y, area.right, cell.bottom}, {.ground = theme::Field}, entry == selected_);
                DrawTextW(dc, entry->name, RECT{cell.right + theme::Gap, y, area.right, cell.bottom},
                          DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
            }
            const CVX_Rect swatch = Inset(cell, form_ == Form::List ? 3 : 1);
            theme::FillArea(dc, swatch, theme::Line);
            theme::FillArea(dc, Inset(swatch, 1), entry->color.ToColorRef());
        }
    }
}

void PaletteView::OnLButtonDown(int x, int y, UINT)
{
    if (const CVX_PaletteColor* entry = ColorAt(x, y)) {
        selected_ = entry;
        Invalidate();
        on_pick(entry->color);
    }
}

void PaletteView::OnMouseMove(int x, int y, UINT)
{
    const CVX_PaletteColor* entry = ColorAt(x, y);
    // The empty name also goes out when the mouse leaves, so the last colour's name doesn't
    // linger.
    if (on_hover)
        on_hover(entry ? entry->name : L"");
}
