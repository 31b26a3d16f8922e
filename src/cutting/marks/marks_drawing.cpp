// Marks that were laid out: on the screen, on paper, in exports.
#include "cutting/catalogue/reg_marks.h"
#include "cutting/marks/marks_layout.h"
#include "document/project/project.h"
#include "imaging/graphics_context.h"

namespace {

constexpr double K = InternalUnitsFactor;
constexpr uint32_t black = 0, gray = 0x999999, red = 0x0000FF; // the lowest byte is the red part

bool IsInside(const CVX_VornObject& mark, const Bounds& inches)
{
    constexpr double rounding = 1e-6; // marks that touch an edge fit
    return Grown(Scaled(inches, K), rounding).Contains(mark.GetBounds());
}

void DrawNumber(CVX_GraphicsContext& context, const ObjectPtr& mark, bool on_right, bool at_bottom)
{
    if (!mark || mark->name.IsEmpty())
        return;
    const Bounds& box = mark->GetBounds();
    context.MoveTo({std::trunc(on_right ? box.right + 0.1 * K : box.left - 0.15 * K),
                    std::trunc(at_bottom ? box.bottom : box.top + 0.1 * K)});
    cairo_show_text(context.Cairo(), mark->name.ToUtf8().c_str());
    cairo_new_path(context.Cairo());
}

void Draw(const CVX_VornRegMarksLayout& layout, CVX_GraphicsContext& context, uint32_t number_color)
{
    context.Save();
    for (CVX_VornObject* shape : layout.GetShapes())
        shape->Draw(context, DrawStrokes | DrawFills);
    if (layout.feed_arrow)
        layout.feed_arrow->Draw(context, DrawFills);

    context.SetSourceRgb(number_color);
    cairo_set_font_size(context.Cairo(), 10);
    DrawNumber(context, layout.top_left, false, false);
    DrawNumber(context, layout.top_right, true, false);
    DrawNumber(context, layout.bottom_right, true, true);
    DrawNumber(context, layout.bottom_left, false, true);
    context.Restore();
}

void DrawLine(CVX_GraphicsContext& context, Point from, Point to) // in inches
{
    context.MoveTo(from * K);
    context.LineTo(to * K);
    context.Stroke();
}

} // namespace

void CVX_VornRegMarksLayout::DrawOnCanvas(CVX_GraphicsContext& context, const std::optional<Bounds>& room) const
{
    const CVX_VornColor warning = CVX_VornColor::FromColorRef(red);
    for (CVX_VornObject* mark : GetShapes()) {
        if (!room || IsInside(*mark, *room))
            continue;
        mark->SetFillColor(warning);
        mark->SetStrokeColor(warning);
    }
    Draw(*this, context, black);
}

void CVX_VornRegMarksLayout::DrawForPrint(CVX_GraphicsContext& context) const
{
    Draw(*this, context, gray); // which no sensor takes for a mark
}

void CVX_VornRegMarksLayout::DrawGuideLines(CVX_GraphicsContext& context, const CVX_VornProject& project) const
{
    if (!*this)
        return;
    context.Save();
    context.SetSourceRgb(black);
    cairo_set_line_width(context.Cairo(), 1);
    const auto [left, top, right, bottom] = area;
    if (project.mat_orientation == MatOrientation::Vertical) {
        DrawLine(context, {left, top - 2}, {left + 1, top - 2});
        DrawLine(context, {right, bottom + 2}, {right - 1, bottom + 2});
    } else {
        DrawLine(context, {left - 2, bottom}, {left - 2, bottom - 1});
        DrawLine(context, {right + 2, top}, {right + 2, top + 1});
    }
    context.Restore();
}

ObjectLinks CVX_VornRegMarksLayout::GetShapes() const
{
    ObjectLinks shapes = {top_left.get(), top_right.get(), bottom_right.get(), bottom_left.get(), bar.get()};
    std::erase(shapes, nullptr);
    for (const auto* segments : {&top_segments, &bottom_segments, &left_segments, &right_segments})
        std::ranges::transform(*segments, std::back_inserter(shapes), &ObjectPtr::get);
    return shapes;
}

bool CVX_VornRegMarksLayout::FitsInRect(const Bounds& inches) const
{
    return std::ranges::all_of(std::array{&top_left, &top_right, &bottom_right, &bottom_left, &bar},
                               [&](const ObjectPtr* mark) { return !*mark || IsInside(**mark, inches); });
}
