// Fills, strokes and filters, and what the scale on the page makes of them.
#include "formats/svg/object_builder.h"

#include "document/effects/clipping.h"
#include "document/style/gradient.h"
#include "formats/import/shape_builder.h"
#include "platform/system/cancel.h"

#include <numbers>
#include <unordered_set>

using namespace vxsvgparser;

namespace {

CVX_VornColor ToColor(uint32_t rgb)
{
    return CVX_VornColor::FromColorRef((rgb >> 16 & 0xFF) | (rgb & 0xFF00) | (rgb & 0xFF) << 16);
}

// A stroke has one color: that in the middle stands for a gradient.
CVX_SvgColor GetMeanColor(const std::vector<CVX_SvgStop>& stops)
{
    CVX_SvgColor mean = {.opacity = 0};
    for (const int shift : {16, 8, 0}) {
        double sum = 0;
        for (const CVX_SvgStop& stop : stops)
            sum += stop.color.rgb >> shift & 255;
        mean.rgb |= static_cast<uint32_t>(sum / stops.size()) << shift;
    }
    for (const CVX_SvgStop& stop : stops)
        mean.opacity += stop.color.opacity / stops.size();
    return mean;
}

// A linear gradient keeps its axis square to the lines of equal color, whatever slants them on their way to the page.
void FitGradient(CVX_VornGradient& gradient, const CVX_Matrix3x3& outer)
{
    const std::optional<CVX_Matrix3x3> back = InverseOf(outer);
    if (!back)
        return;
    const CVX_Matrix3x3 whole = CVX_Matrix3x3::Product(gradient.matrix, outer);
    const auto [start, end, start_radius, end_radius] = gradient.base;
    if (gradient.kind == GradientKind::Radial) {
        gradient.SetMappedCircles(gradient.base, whole);
    } else {
        const Point from = whole.Map(start), to = MapAxisEnd(start, end, whole);
        gradient.SetCircles(from.x, from.y, 0, to.x, to.y, 0);
        gradient.matrix = {};
    }
    gradient.Transform(*back, StoreMatrix);
    gradient.Transform(outer, 0);
}

// Strokes have one width. Where the matrix stretches a drawing one way, it depends on where its lines lead.
double GetStrokeScale(const CVX_VornObject& placed)
{
    const CVX_Matrix3x3 matrix = placed.GetWorldMatrix();
    const double mean = GetMeanScale(matrix);
    if (GetLargestScale(matrix) < mean * 1.01)
        return mean;
    double before = 0, after = 0;
    for (const auto& contour : placed.Path().Subpaths()) {
        const CVX_VornPathPoint* last = nullptr;
        for (const CVX_VornPathPoint* point : contour->Points()) {
            if (last) {
                before += Distance(last->Origin(), point->Origin());
                after += Distance(last->Position(), point->Position());
            }
            last = point;
        }
    }
    return after > 0 ? std::abs(Determinant(matrix)) * before / after : mean;
}

// Gradients end in one color at each side. One that goes on is made longer, until it covers the shape.
std::vector<CVX_SvgStop> RepeatStops(const CVX_SvgGradientDef& from, CVX_VornGradient& gradient, const Bounds& box)
{
    constexpr double most = 200;
    const auto spread = from.spread.value_or(CVX_SvgGradientDef::Pad);
    const std::optional<CVX_Matrix3x3> back = InverseOf(gradient.matrix);
    if (spread == CVX_SvgGradientDef::Pad || !back)
        return from.stops;

    // The rounds that the corners lie in
    auto& [start, end, start_radius, end_radius] = gradient.base;
    const Point axis = end - start;
    const bool is_radial = gradient.kind == GradientKind::Radial;
    double first = 0, last = 1;
    for (const Point corner :
         {Point{box.left, box.top}, {box.right, box.top}, {box.left, box.bottom}, {box.right, box.bottom}}) {
        const Point place = back->Map(corner) - start;
        const double round =
            is_radial ? Length(place) / (Distance(end, end_radius) - Length(axis)) : Dot(place, axis) / Dot(axis, axis);
        first = std::min(first, std::floor(round));
        last = std::max(last, std::ceil(round));
    }
    if (!(last - first <= most))
        return from.stops;

    const Point origin = start;
    const double radius = Distance(end, end_radius);
    gradient.SetCircles(origin.x + axis.x * first, origin.y + axis.y * first, Distance(start, start_radius),
                        origin.x + axis.x * last, origin.y + axis.y * last, radius * last);
    gradient.applied = gradient.base.Map(gradient.matrix);
    std::vector<CVX_SvgStop> stops;
    for (double round = first; round < last; ++round) {
        const bool mirrors = spread == CVX_SvgGradientDef::Reflect && std::fmod(round, 2) != 0;
        for (size_t i = 0; i < from.stops.size(); ++i) {
            CVX_SvgStop stop = from.stops[mirrors ? from.stops.size() - 1 - i : i];
            const double offset = std::clamp(stop.offset, 0.0, 1.0);
            stop.offset = (round - first + (mirrors ? 1 - offset : offset)) / (last - first);
            stops.push_back(stop);
        }
    }
    return stops;
}

} // namespace

void SvgObjectBuilder::SetFill(CVX_VornObject& shape, const StyleLevel& style)
{
    const bool is_white = style.role == Role::AlphaMask; // only its opacity counts
    double opacity = style.fill_opacity * style.opacity;
    std::optional<CVX_SvgColor> color = style.fill.color;
    FillType type = FillType::None;
    if (IsOf(style.fill.reference, CVX_SvgElementType::Gradient)) {
        const auto& from = std::get<CVX_SvgGradientDef>((*style.fill.reference)->data);
        const Bounds box = GetStoredBounds(shape);
        color.reset();
        if (from.stops.size() == 1) {
            color = from.stops.front().color;
        } else if (from.stops.size() > 1 && (!from.fits_box.value_or(true) || (box.Width() > 0 && box.Height() > 0))) {
            CVX_VornGradient gradient = MakeGradient(from, box);
            for (GradientStop& stop : gradient.stops)
                stop.color = is_white ? ToColor(0xFFFFFF) : stop.color;
            shape.SetGradient(&gradient);
            type = FillType::Gradient;
        }
    } else if (IsOf(style.fill.reference, CVX_SvgElementType::Pattern)) {
        const CVX_VornPatternFill* pattern = frames_.back().pattern;
        color.reset();
        if (pattern && shape.SetPatternFill(pattern))
            type = FillType::Pattern;
        else
            left_out |= LeftOut::Patterns;
    }
    if (color) {
        const CVX_SvgColor& shown = color->is_current_color ? style.color : *color;
        shape.SetFillColor(ToColor(is_white ? 0xFFFFFF : shown.rgb));
        opacity *= shown.opacity;
        type = FillType::Color;
    } else if (type == FillType::None) {
        shape.SetFillColor(ToColor(0xFFFFFF));
    }
    shape.SetFillOpacity(opacity);
    shape.SetFillType(type);
}

void SvgObjectBuilder::SetStroke(CVX_VornObject& shape, const StyleLevel& style)
{
    std::optional<CVX_SvgColor> color = style.stroke.color;
    if (IsOf(style.stroke.reference, CVX_SvgElementType::Gradient)) {
        const std::vector<CVX_SvgStop>& stops = std::get<CVX_SvgGradientDef>((*style.stroke.reference)->data).stops;
        color = stops.empty() ? std::nullopt : std::optional(GetMeanColor(stops));
    } else if (IsOf(style.stroke.reference, CVX_SvgElementType::Pattern)) {
        left_out |= LeftOut::Patterns;
        color.reset();
    }
    const double diagonal = Length(style.viewport) / std::numbers::sqrt2;
    const double width = Resolve(style.stroke_width, diagonal);
    if (!color || !(width > 0)) {
        shape.SetStrokeColor(ToColor(0xFFFFFF));
        shape.SetStrokeType(StrokeType::None);
        return;
    }
    const CVX_SvgColor& shown = color->is_current_color ? style.color : *color;
    shape.SetStrokeColor(ToColor(style.role == Role::AlphaMask ? 0xFFFFFF : shown.rgb));
    shape.SetStrokeType(StrokeType::Color);
    shape.SetStrokeOpacity(style.stroke_opacity * style.opacity * shown.opacity);
    shape.SetStrokeWidth(style.keeps_stroke_width ? width / GetScaleOnPage() : width);
    shape.SetStrokeCap(style.cap);
    shape.SetStrokeJoin(style.join);
    shape.SetMiterLimit(style.miter_limit);
}

ObjectPtr SvgObjectBuilder::MakeGradientLine(CVX_VornObject& shape, const StyleLevel& style)
{
    constexpr size_t most_points = 1'000'000;
    if (!shape.HasStroke() || style.role != Role::Drawn || !IsOf(style.stroke.reference, CVX_SvgElementType::Gradient))
        return nullptr;
    const auto& from = std::get<CVX_SvgGradientDef>((*style.stroke.reference)->data);
    const Bounds box = GetStoredBounds(shape);
    if (from.stops.size() < 2 || (from.fits_box.value_or(true) && !(box.Width() > 0 && box.Height() > 0)))
        return nullptr;
    points_of_lines_ += shape.Path().CountPoints();
    if (points_of_lines_ > most_points) {
        left_out |= LeftOut::LineGradients;
        return nullptr;
    }
    ObjectPtr line = MakeMaskedLine(shape, box, style.stroke_opacity * style.opacity);
    const CVX_VornGradient gradient = MakeGradient(from, box);
    line->GetChild(0)->SetGradient(&gradient);
    line->GetChild(0)->SetFillType(FillType::Gradient);
    return line;
}

// Of a stroke below an opaque fill, the outer half is seen. It becomes an area of its own, so that no line is cut
// twice.
ObjectPtr SvgObjectBuilder::PutStrokeBelow(CVX_VornObject& shape, const StyleLevel& style)
{
    double opacity = 0, width = 0;
    shape.GetFillOpacity(opacity);
    shape.GetStrokeWidth(width);
    const auto is_open = [](const auto& contour) { return !contour->closed; };
    if (!style.has_stroke_below || style.role != Role::Drawn || !shape.HasStroke() || !shape.HasFill() || opacity < 1 ||
        shape.tag > 0 || std::ranges::any_of(shape.Path().Subpaths(), is_open))
        return nullptr;

    const double scale = GetScaleOnPage() * InternalUnitsFactor / units_per_inch_; // a small drawing may be enlarged
    CVX_VornObjectShape area;
    area.SetFillRule(style.fill_rule);
    area.Path().AppendCopy(&shape.Path(), BakePositions);
    area.Path().TransformBake({scale, 0, 0, 0, scale, 0, 0, 0, 1});
    CVX_OffsetRequest request;
    request.JoinKind = style.join == StrokeJoin::Round   ? OffsetJoin::Round
                       : style.join == StrokeJoin::Bevel ? OffsetJoin::Square
                                                         : OffsetJoin::Miter;
    request.MiterLimit = style.miter_limit;
    request.Distance = width / 2 * scale;
    ObjectPtr edge = OffsetObjectToShape(area, request);
    if (edge->Path().Subpaths().empty())
        return nullptr;
    edge->Path().TransformBake({1 / scale, 0, 0, 0, 1 / scale, 0, 0, 0, 1});
    edge->UpdateBoundsFromPath();
    CVX_VornColor color;
    shape.GetStrokeColor(color);
    shape.GetStrokeOpacity(opacity);
    edge->name = shape.name;
    edge->SetFillColor(color);
    edge->SetFillOpacity(opacity);
    edge->SetFillType(FillType::Color);
    edge->SetStrokeType(StrokeType::None);
    edge->SetBlendMode(style.blend_mode);
    edge->SetVisible(shape.IsVisible());
    edge->SetCutDrawType(ValueOf(shape, &CVX_VornObject::GetCutDrawType));
    shape.SetStrokeType(StrokeType::None);
    return edge;
}

// Editors leave the dashes of a stroke that was taken off; they would perforate what is seen as a plain area.
void SvgObjectBuilder::SetDashes(CVX_VornObject& shape, const StyleLevel& style)
{
    if (!style.dashes || style.role == Role::Clip || (!shape.HasStroke() && shape.HasFill()))
        return;
    std::vector<double> lengths;
    const double diagonal = Length(style.viewport) / std::numbers::sqrt2;
    for (const CVX_SvgLength& length : *style.dashes)
        lengths.push_back(Resolve(length, diagonal) / (style.keeps_stroke_width ? GetScaleOnPage() : 1));
    if (std::ranges::any_of(lengths, [](double length) { return length > 0; })) {
        dashes_.push_back(std::move(lengths));
        shape.tag = static_cast<int32_t>(dashes_.size());
    }
}

// In the shape's own coordinates; what its matrix makes of them stands in the gradient's.
CVX_VornGradient SvgObjectBuilder::MakeGradient(const CVX_SvgGradientDef& from, const Bounds& box) const
{
    using Def = CVX_SvgGradientDef;
    const bool fits_box = from.fits_box.value_or(true);
    const Point whole = fits_box ? Point{1, 1} : frames_.back().style.viewport;
    const auto get = [&](Def::Length which, double size, CVX_SvgLength fallback) {
        return Resolve(from.lengths[which].value_or(fallback), size);
    };
    CVX_VornGradient gradient;
    if (from.is_radial) {
        gradient.kind = GradientKind::Radial;
        const double diagonal = Length(whole) / std::numbers::sqrt2;
        const Point center = {get(Def::Cx, whole.x, Percent(50)), get(Def::Cy, whole.y, Percent(50))};
        const Point focus = {get(Def::Fx, whole.x, {center.x}), get(Def::Fy, whole.y, {center.y})};
        gradient.SetCircles(focus.x, focus.y, get(Def::Fr, diagonal, {}), center.x, center.y,
                            get(Def::R, diagonal, Percent(50)));
    } else {
        gradient.SetCircles(get(Def::X1, whole.x, {}), get(Def::Y1, whole.y, {}), 0,
                            get(Def::X2, whole.x, Percent(100)), get(Def::Y2, whole.y, {}), 0);
    }
    gradient.Transform(from.transform.value_or(CVX_Matrix3x3()), StoreMatrix);
    if (fits_box)
        gradient.Transform(ToBox(box), StoreMatrix);

    gradient.stops.clear();
    double last = 0;
    for (const CVX_SvgStop& stop :
         RepeatStops(from, gradient, box)) { // two at one place are a hard edge; the document keeps one at each
        constexpr double nearest = 1e-4;
        double offset = std::clamp(stop.offset, last, 1.0);
        if (!gradient.stops.empty() && offset < last + nearest)
            offset = last + nearest;
        if (offset > 1) {
            for (GradientStop& earlier : gradient.stops)
                earlier.offset -= static_cast<float>(nearest);
            offset = 1;
        }
        gradient.stops.push_back({float(offset), ToColor(stop.color.rgb), float(stop.color.opacity)});
        last = offset;
    }
    return gradient;
}

void SvgObjectBuilder::KeepFilter(const Frame& frame)
{
    if (!frame.filter)
        return;
    const CVX_SvgFilterPtr& filter = std::get<CVX_SvgFilterPtr>((*frame.filter)->data);
    const Bounds box = GetOwnBounds(*frame.object);
    const auto place = [&](CVX_SvgLength length, double start, double size, double viewport) {
        return filter->region_fits_box ? start + Resolve(length, 1) * size : Resolve(length, viewport);
    };
    const Point viewport = frame.style.viewport;
    const Box& region = filter->region;
    const Point corner = {place(region.x, box.left, box.Width(), viewport.x),
                          place(region.y, box.top, box.Height(), viewport.y)};
    const Point size = {place(region.width, 0, box.Width(), viewport.x),
                        place(region.height, 0, box.Height(), viewport.y)};
    filtered_.push_back({frame.object.get(), filter, Bounds::Of(corner, corner + size),
                         filter->steps_fit_box ? Point{box.Width(), box.Height()} : Point{1, 1}});
}

void SvgObjectBuilder::ApplyFilters(const CVX_VornObject& placed, size_t first)
{
    std::unordered_set<const CVX_VornObject*> there; // some were dropped
    const auto list = [&](const auto& self, const CVX_VornObject& object) -> void {
        there.insert(&object);
        for (const ObjectPtr& child : object.Children())
            self(self, *child);
    };
    if (filtered_.size() > first)
        list(list, placed);
    for (const FilteredObject& filtered : std::span(filtered_).subspan(first)) {
        if (there.contains(filtered.object) && (IsCancelled() || !ApplyFilter(filtered, filter_work_left_)))
            left_out |= LeftOut::Filters;
    }
    filtered_.resize(first);
}

void SvgObjectBuilder::FitLooks(CVX_VornObject& placed) const
{
    for (const ObjectPtr& child : placed.Children())
        FitLooks(*child);
    if (placed.IsContainer() || placed.GetType() == CVX_VornObjectType::Image)
        return;
    StrokeType stroke = StrokeType::None;
    placed.GetStrokeType(stroke);
    if (stroke != StrokeType::None) // else its width is the usual one, for whoever gives it a stroke or a pen
        placed.ScaleStrokeWidth(GetStrokeScale(placed));
    if (placed.tag > 0) {
        std::vector<double> lengths = dashes_[std::exchange(placed.tag, 0) - 1];
        for (double& length : lengths)
            length *= GetMeanScale(placed.GetWorldMatrix());
        ::SetDashes(placed, lengths);
    }
    if (CVX_VornGradient* gradient = placed.EditGradient())
        FitGradient(*gradient, placed.GetAncestorMatrix());
}
