#include "ui/canvas/mat_drawing.h"

#include "cutting/marks/marks_area.h"
#include "document/objects/drawing.h"
#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "imaging/gdi_font.h"
#include "imaging/graphics_context.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"
#include "resources/strings/tools.h"

#include <numbers>

namespace {

constexpr double K = InternalUnitsFactor;
constexpr double CentimetersPerInch = 2.54;

// The one design that mats have
struct CVX_VornMatStyle {
    uint32_t background = 0x363636;
    uint32_t board = 0x5A5A5A;
    uint32_t cutting_area = 0xFFFFFF;
    uint32_t minor_grid = 0x5A5A5A;
    uint32_t major_grid = 0x000000;
    uint32_t ticks = 0x5A5A5A;
    uint32_t ruler = 0x505050;
    uint32_t ruler_edge = 0x717171;
    uint32_t ruler_marks = 0xEEEEEE;
};
constexpr CVX_VornMatStyle Style;

Bounds GetClip(const CVX_GraphicsContext& context)
{
    Bounds clip;
    cairo_clip_extents(context.Cairo(), &clip.left, &clip.top, &clip.right, &clip.bottom);
    return clip;
}

// Whole pixels of the screen, on a scale of 150 % too
int GetPixelsOfLine(const CVX_GraphicsContext& context)
{
    return std::max(static_cast<int>(context.Fineness()), 1);
}

double GetLineWidth(const CVX_GraphicsContext& context)
{
    return GetPixelsOfLine(context) / context.Fineness();
}

void SelectFontOfSize(CVX_GraphicsContext& context, int pixels)
{
    CVX_GdiFont font;
    font.SetSize(pixels);
    context.SelectFont(font);
}

// One direction of the window. Lines "across" it mark places along it.
class Axis {
public:
    Axis(CVX_GraphicsContext& context, bool is_x) : context_(context), is_x_(is_x), clip_(Grown(GetClip(context), 2)) {}

    double Of(Point point) const { return is_x_ ? point.x : point.y; }
    double Low(const Bounds& bounds) const { return is_x_ ? bounds.left : bounds.top; }
    double High(const Bounds& bounds) const { return is_x_ ? bounds.right : bounds.bottom; }
    double LowAcross(const Bounds& bounds) const { return is_x_ ? bounds.top : bounds.left; }
    double HighAcross(const Bounds& bounds) const { return is_x_ ? bounds.bottom : bounds.right; }

    // On the middle of its pixels. It is cut to the clip by whole periods, so that its dashes stay where they are.
    void AddLine(double place, double from, double to, double period = 4) const
    {
        from += std::max(0.0, std::floor((LowAcross(clip_) - from) / period)) * period;
        to = std::min(to, HighAcross(clip_));
        if (!(place >= Low(clip_) - period && place <= High(clip_) + period && from < to))
            return;
        const double fineness = context_.Fineness();
        place = (std::floor(place * fineness + Rounding) + GetPixelsOfLine(context_) / 2.0) / fineness;
        context_.MoveTo(is_x_ ? Point{place, from} : Point{from, place});
        context_.LineTo(is_x_ ? Point{place, to} : Point{to, place});
    }

    // Calls with each i from `first` to `last`, and with start + i × step, as far as that lies near the clip. Steps of
    // less than a pixel can't be told apart, and are left out.
    template<class Call>
    void ForEachStep(double start, double step, double first, double last, Call call, double reach = 0) const
    {
        if (!(step >= 1) || !std::isfinite(step))
            return;
        first = std::max(first, std::floor((Low(clip_) - reach - start) / step));
        last = std::min(last, std::ceil((High(clip_) + reach - start) / step));
        for (double i = first; i <= last; ++i)
            call(static_cast<int>(i), start + i * step);
    }

    static double CountStepsBelow(double length, double step) { return std::ceil(length / step - Rounding) - 1; }

private:
    static constexpr double Rounding = 1e-6;

    CVX_GraphicsContext& context_;
    const bool is_x_;
    const Bounds clip_;
};

class MatPainter {
public:
    MatPainter(CVX_GraphicsContext& context, const MatView& view, const CVX_VornProject& project)
        : context_(context), view_(view), project_(project), axes_{{context, true}, {context, false}},
          size_(Point{view.width, view.height} * view.PixelsPerUnit()),
          area_(Bounds::Of(view.DocumentToScreen({}),
                           view.DocumentToScreen({}) + Point{std::trunc(size_.x), std::trunc(size_.y)})),
          board_(Grown(area_, view.Border() + view.Band()))
    {
    }

    void DrawBoard() const
    {
        const CVX_VornPage* page = project_.GetCurrentPage();
        const bool colored = page && GetPreferences().show_page_color;
        context_.FillAll(Style.background);
        context_.FillRoundedRect(NearClip(Grown(board_, 1)), 10, 0);
        context_.FillRoundedRect(NearClip(board_), 10, Style.board);
        context_.FillRect(NearClip(area_), colored ? page->GetColor().ToColorRef() : Style.cutting_area);
    }

    void DrawMatGrid() const
    {
        const CVX_VornPreferences& preferences = GetPreferences();
        if (!preferences.show_grid || !(preferences.user_grid_hdistance > 0))
            return;
        const double major = preferences.user_grid_hdistance * view_.PixelsPerUnit();
        const int parts = std::max(preferences.user_grid_hsubdivisions, 1);
        constexpr double closest = 8; // pixels: lines that are closer hide the design
        for (const Axis& axis : axes_) {
            if (major / parts < closest)
                break;
            const double last = Axis::CountStepsBelow(axis.Of(size_), major / parts);
            axis.ForEachStep(axis.Low(area_), major / parts, 1, last, [&](int i, double place) {
                if (i % parts != 0)
                    AddLineOverArea(axis, place);
            });
        }
        Stroke(Style.minor_grid);
        for (const Axis& axis : axes_) {
            const double last = std::floor((axis.High(area_) - axis.Low(area_)) / major);
            if (major >= closest)
                axis.ForEachStep(axis.Low(area_), major, 1, last,
                                 [&](int, double place) { AddLineOverArea(axis, place); });
            AddLineOverArea(axis, axis.Low(area_));
            AddLineOverArea(axis, axis.High(area_));
        }
        Stroke(Style.major_grid);
    }

    void DrawMatCircles() const
    {
        if (!GetPreferences().show_mat_cake_circles)
            return;
        const Point center = area_.Center();
        const Bounds clip = Grown(GetClip(context_), 2);
        const double nearest = clip.DistanceTo(center);
        const double farthest = nearest + Length({clip.Width(), clip.Height()});
        const int largest = std::max(std::min(view_.WholeWidth(), view_.WholeHeight()) / 2, 1);
        for (int halves = 2; halves <= 2 * largest; ++halves) {
            const double radius = halves * view_.PixelsPerUnit() / 2;
            if (radius < nearest || radius > farthest)
                continue;
            cairo_new_path(context_.Cairo());
            cairo_arc(context_.Cairo(), center.x, center.y, radius, 0, 2 * std::numbers::pi);
            context_.SetSourceRgba(halves % 2 ? Style.minor_grid : Style.major_grid, halves % 2 ? 0.7 : 1);
            context_.Stroke();
        }
    }

    // What the cutter reaches
    void DrawCutArea() const
    {
        Bounds reach = project_.cut_area;
        if (project_.mat_orientation == MatOrientation::Vertical)
            reach = {reach.top, reach.left, reach.bottom, reach.right};
        reach = view_.MatRectToScreen(Scaled(reach, K));
        for (const Axis& axis : axes_) {
            for (const double place : {axis.Low(reach), axis.High(reach)})
                axis.AddLine(place, std::floor(axis.LowAcross(reach)), std::floor(axis.HighAcross(reach)));
        }
        const double dash = 2;
        cairo_set_dash(context_.Cairo(), &dash, 1, 0);
        Stroke(Style.major_grid);
        cairo_set_dash(context_.Cairo(), nullptr, 0, 0);
    }

    void DrawMatEdgeTicks() const
    {
        const bool metric = project_.mat_units != MatUnits::Inches;
        const double step = view_.PixelsPerUnit() / (metric ? CentimetersPerInch * (view_.zoom >= 2 ? 10 : 5) : 4);
        const double length = 6 * view_.zoom;
        for (const Axis& axis : axes_) {
            const double before = axis.LowAcross(area_) - view_.Band() + 1, behind = axis.HighAcross(area_) + 2;
            const double last = Axis::CountStepsBelow(axis.Of(size_), step);
            axis.ForEachStep(axis.Low(area_), step, 1, last, [&](int, double place) {
                axis.AddLine(place, before, before + length);
                axis.AddLine(place, behind, behind + length);
            });
        }
        Stroke(Style.ticks);
    }

    // Points to the side that goes into the machine first.
    void DrawFeedArrow() const
    {
        const double half = view_.PixelsPerUnit() / 4, depth = 8 * view_.zoom;
        const int inset = view_.Border() / 2 + 4;
        const bool upwards = project_.mat_orientation == MatOrientation::Vertical;
        const Point foot = upwards
                               ? Point{board_.left + std::floor(board_.Width() / 2), board_.top + inset + depth / 4}
                               : Point{board_.left + inset + depth / 2, board_.top + std::floor(board_.Height() / 2)};
        if (GetClip(context_).DistanceTo(foot) > half + 2)
            return;
        const Point side = upwards ? Point{half, 0} : Point{0, half};
        context_.MoveTo(foot - side);
        context_.LineTo(foot - (upwards ? Point{0, depth} : Point{depth, 0}));
        context_.LineTo(foot + side);
        context_.SetSourceRgb(0);
        context_.Fill();
    }

private:
    // cairo's coordinates end at eight million pixels; a long mat that is zoomed in doesn't.
    CVX_Rect NearClip(const Bounds& bounds) const
    {
        const Bounds near = Grown(GetClip(context_), 100);
        const auto x = [&](double value) { return static_cast<int>(std::clamp(value, near.left, near.right)); };
        const auto y = [&](double value) { return static_cast<int>(std::clamp(value, near.top, near.bottom)); };
        return {x(bounds.left), y(bounds.top), x(bounds.right), y(bounds.bottom)};
    }

    void AddLineOverArea(const Axis& axis, double place) const
    {
        axis.AddLine(place, axis.LowAcross(area_), axis.HighAcross(area_));
    }

    void Stroke(uint32_t color) const
    {
        cairo_set_line_width(context_.Cairo(), GetLineWidth(context_));
        context_.SetSourceRgb(color);
        context_.Stroke();
    }

    CVX_GraphicsContext& context_;
    const MatView& view_;
    const CVX_VornProject& project_;
    const Axis axes_[2];
    const Point size_;          // of the cutting area, unrounded
    const Bounds area_, board_; // in whole pixels
};

} // namespace

// ---- The mat ----

void DrawStandardMat(CVX_GraphicsContext& context, const MatView& view, const CVX_VornProject& project, MatMarks marks)
{
    const MatPainter painter(context, view, project);
    painter.DrawBoard();
    if (marks == MatMarks::AsPreferred) {
        painter.DrawMatGrid();
        painter.DrawMatCircles();
    }
    painter.DrawCutArea();
    painter.DrawMatEdgeTicks();
    painter.DrawFeedArrow();
}

void DrawPageTemplates(CVX_GraphicsContext& context, const CVX_VornPage& page)
{
    for (size_t i = std::size(page.background); i-- > 0;) {
        if (page.background[i])
            page.background[i]->Draw(context, DrawStrokes | DrawFills);
    }
}

void DrawPrintMargins(CVX_GraphicsContext& context, const CVX_VornProject& project, std::wstring_view printer_name)
{
    if (printer_name.empty())
        return;
    constexpr int label_height = 16;
    const Bounds area = Scaled(GetPrintableArea(project), K);
    cairo_t* cairo = context.Cairo();
    context.Save();
    context.SetSourceRgb(area.top < label_height / 2 ? Style.ruler_marks : 0); // on the mat's frame
    SelectFontOfSize(context, label_height);
    context.MoveTo({area.left + 2, area.top - 2});
    cairo_show_text(cairo, ToUtf8(std::wstring(printer_name) + ProgramText(text::PrintMargin)).c_str());
    cairo_new_path(cairo);
    context.SetSourceRgb(0);
    const double dash = 2;
    cairo_set_dash(cairo, &dash, 1, 0);
    cairo_set_line_width(cairo, 2);
    context.AddRectangle({area.left, area.top}, area.Width(), area.Height());
    context.Stroke();
    context.Restore();
}

void DrawCutDrawLegend(CVX_GraphicsContext& context, SIZE client)
{
    const Point corner = ToPoint({client.cx - 90, client.cy - 60});
    context.SetSourceRgba(0xE0E0E0, 0.9);
    context.AddRectangle(corner, 80, 50);
    context.Fill();
    SelectFontOfSize(context, 10);
    const auto draw_entry = [&](double y, uint32_t color, TextId text) {
        context.SetSourceRgba(color, 0.8);
        context.AddRectangle(corner + Point{4, y}, 16, 8);
        context.Fill();
        context.MoveTo(corner + Point{28, y + 8});
        cairo_show_text(context.Cairo(), ToUtf8(ProgramText(text)).c_str());
        cairo_new_path(context.Cairo());
    };
    draw_entry(4, RGB(255, 0, 0), text::Cut);
    draw_entry(16, RGB(0, 0, 255), text::Draw);
}

// ---- Guide lines and rulers ----

namespace {

// Those that mark places along the axis, from one place across it to another
void StrokeGuidelines(CVX_GraphicsContext& context, const MatView& view, const CVX_VornPage& page, bool is_x,
                      double from, double to, double width)
{
    const Axis axis(context, is_x);
    const double dash = 2 * width;
    context.Save();
    cairo_set_line_width(context.Cairo(), width * GetLineWidth(context));
    cairo_set_dash(context.Cairo(), &dash, 1, 0);
    for (const auto& guideline : is_x ? page.guidelines.Vertical() : page.guidelines.Horizontal()) {
        if (!guideline->visible)
            continue;
        axis.AddLine(axis.Of(view.DocumentToScreen({guideline->x, guideline->y})), from, to, 2 * dash);
        context.SetSourceColor(guideline->color);
        context.Stroke();
    }
    context.Restore();
}

} // namespace

void DrawGuidelines(CVX_GraphicsContext& context, const MatView& view, const CVX_VornPage& page)
{
    const Bounds reach = view.MatRectToScreen({-100, -100, (view.width + 100) * K, (view.height + 100) * K});
    const double width = std::max(std::floor(view.zoom), 1.0);
    StrokeGuidelines(context, view, page, false, std::floor(reach.left), reach.right, width);
    StrokeGuidelines(context, view, page, true, std::floor(reach.top), reach.bottom, width);
}

// Per inch or centimeter. They stay some pixels apart.
static int GetRulerTicks(bool metric, double zoom)
{
    if (metric)
        return zoom < 2 ? 5 : zoom < 4 ? 10 : zoom < 10 ? 20 : zoom < 20 ? 50 : 100;
    return zoom < 2 ? 4 : zoom < 4 ? 8 : zoom < 8 ? 16 : zoom < 16 ? 32 : 64;
}

void DrawRulerBand(CVX_GraphicsContext& context, Ruler ruler, const MatView& view, const CVX_VornProject& project)
{
    constexpr int Size = MatView::RulerSize;
    const bool is_x = ruler == Ruler::Top;
    const Axis axis(context, is_x);
    context.FillAll(Style.ruler);
    context.FillRect(is_x ? CVX_Rect{0, Size - 1, context.Width(), Size}
                          : CVX_Rect{Size - 1, 0, Size, context.Height()},
                     Style.ruler_edge);

    const bool metric = project.mat_units != MatUnits::Inches;
    const double per_inch = metric ? CentimetersPerInch : 1;
    const int parts = GetRulerTicks(metric, view.zoom);
    const int fine = std::max(parts / (metric ? 10 : 4), 1); // of which only each such one is as long as from afar
    const double origin = axis.Of(view.DocumentToScreen({}));
    const double step = view.PixelsPerUnit() / per_inch;
    const double length = (is_x ? view.WholeWidth() : view.WholeHeight()) * per_inch;

    // Where numbers would run into each other, only every second, fifth, tenth … is written.
    int skip = 1;
    for (int i = 0; skip * step < 22; ++i)
        skip = i % 3 == 1 ? skip / 2 * 5 : skip * 2;
    const int label_step = skip * (project.mat_units == MatUnits::Millimeters ? 10 : 1);
    context.SetSourceRgb(Style.ruler_marks);
    SelectFontOfSize(context, 8);
    const auto draw_label = [&](int i, double place) {
        const std::wstring text = Format(L"%d", i * label_step);
        const int at = static_cast<int>(place);
        if (is_x)
            context.DrawText(text, {at - 20, 0, at + 20, Size / 2 - 2}, TextAlignment::Center);
        else
            context.DrawText(text, {1, at - 4, Size, text.size() > 2 ? at - 2 : at + 4}, TextAlignment::Left);
    };
    axis.ForEachStep(origin, skip * step, 0, std::floor(length / skip), draw_label, 20);

    if (step / parts >= 2) {
        axis.ForEachStep(origin, step / parts, 0, std::floor(parts * length), [&](int i, double place) {
            const double share = i % parts == 0 ? 0.5 : i % fine == 0 ? 0.75 : 0.85;
            axis.AddLine(place, Size * share, Size);
        });
    } else {
        axis.ForEachStep(origin, skip * step, 0, std::floor(length / skip),
                         [&](int, double place) { axis.AddLine(place, Size / 2, Size); });
    }
    cairo_set_line_width(context.Cairo(), GetLineWidth(context));
    context.Stroke();

    if (const CVX_VornPage* page = project.GetCurrentPage())
        StrokeGuidelines(context, view, *page, is_x, 0, Size, 1);
    context.FillRect({0, 0, Size - 1, Size - 1}, Style.ruler); // the corner, where the two cross
}

// ---- Objects ----

namespace {

void DrawBranch(CVX_GraphicsContext& context, CVX_VornObject& object, DrawFlags flags, ObjectChoice choice,
                const CVX_VornObject* left_out, const Bounds& visible)
{
    if (!object.IsVisible() || &object == left_out ||
        (choice == ObjectChoice::Unselected && !(flags & BuildPathOnly) && object.IsSelected()))
        return;
    if (object.IsContainer()) {
        DrawChildren(context, object, flags, [&](CVX_VornObject& child, DrawFlags child_flags) {
            DrawBranch(context, child, child_flags, choice, left_out, visible);
        });
    } else if (flags & BuildPathOnly || visible.Overlaps(GetInkBounds(object))) {
        object.Draw(context, flags);
    }
}

} // namespace

void DrawObjectTree(CVX_GraphicsContext& context, CVX_VornObject& object, ObjectChoice choice,
                    const CVX_VornObject* left_out)
{
    const DrawFlags flags =
        GetPreferences().outlines_only ? DrawStrokes | DrawOutlines : DrawStrokes | DrawFills | DrawTranslucent;
    DrawBranch(context, object, flags, choice, left_out, Grown(GetClip(context), 2 * GetPixelSize(context.Cairo())));
}
