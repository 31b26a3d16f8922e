#include "formats/svg/object_builder.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "imaging/image.h"
#include "platform/system/text.h"

#include <numbers>

using namespace vxsvgparser;

namespace {

constexpr uint32_t White = 0xFFFFFF;

// Styles

CVX_VornColor ToColor(uint32_t rgb)
{
    return CVX_VornColor::FromColorRef((rgb >> 16 & 0xFF) | (rgb & 0xFF00) | (rgb & 0xFF) << 16);
}

// How many of the unit make an inch; nothing for units without a size of their own
std::optional<double> GetPerInch(Unit unit)
{
    switch (unit) {
    case Unit::Cm: return 2.54;
    case Unit::In: return 1;
    case Unit::Mm: return 25.4;
    default: return std::nullopt;
    }
}

// Its lengths count as they stand, in the shape's coordinates.
CVX_VornGradient MakeGradient(const CVX_SvgGradientDef& from)
{
    CVX_VornGradient gradient;
    if (from.is_radial) {
        gradient.kind = GradientKind::Radial;
        // The transform may make an ellipse of the circle; a circle of the same area stands for that.
        const double along_x = std::hypot(from.transform.m00, from.transform.m01);
        const double share = along_x > 0 ? GetMeanScale(from.transform) / along_x : 1;
        gradient.SetCircles(from.fx.value, from.fy.value, 0, from.cx.value, from.cy.value, from.r.value * share);
    } else {
        gradient.SetCircles(from.axis.x1.value, from.axis.y1.value, 0, from.axis.x2.value, from.axis.y2.value, 0);
    }
    gradient.Transform(from.transform, StoreMatrix);

    gradient.stops.clear();
    for (const CVX_SvgStop& stop : from.stops)
        gradient.SetStop(float(stop.offset), ToColor(stop.color.rgb), float(std::clamp(stop.opacity, 0.0, 1.0)));
    if (gradient.stops.size() == 1) { // a gradient has two at least
        const GradientStop only = gradient.stops.front();
        gradient.SetStop(only.offset < 1 ? 1 : 0, only.color, only.opacity);
    }
    return gradient;
}

void SetFill(CVX_VornObject& shape, const CVX_SvgPaint& paint)
{
    if (paint.kind == CVX_SvgPaint::Color) {
        shape.SetFillColor(ToColor(paint.color.rgb));
        shape.SetFillType(FillType::Color);
    } else if (paint.kind == CVX_SvgPaint::Gradient && !paint.gradient->stops.empty()) {
        const CVX_VornGradient gradient = MakeGradient(*paint.gradient);
        shape.SetGradient(&gradient);
        shape.SetFillType(FillType::Gradient);
    } else if (paint.kind != CVX_SvgPaint::Pattern) {
        shape.SetFillColor(ToColor(White));
        shape.SetFillType(FillType::None);
    }
}

void SetStroke(CVX_VornObject& shape, const SvgObjectBuilder::StyleLevel& style)
{
    const CVX_SvgPaint& paint = style.stroke;
    shape.SetStrokeColor(ToColor(paint.kind == CVX_SvgPaint::Color ? paint.color.rgb : White));
    shape.SetStrokeType(paint.kind == CVX_SvgPaint::None ? StrokeType::None : StrokeType::Color);
    if (paint.kind == CVX_SvgPaint::None || paint.kind == CVX_SvgPaint::Color)
        return;
    const CVX_SvgLength& width = style.stroke_width;
    shape.SetStrokeOpacity(style.stroke_opacity);
    shape.SetStrokeWidth(width.value * InternalUnitsFactor / GetPerInch(width.unit).value_or(InternalUnitsFactor));
}

// A style that isn't built in becomes one of the user's: only those come back with a saved document.
void SetDashStyle(CVX_VornObject& shape, CVX_VornLineStyle style)
{
    CVX_VornLineStyle* listed = GetLineStyleList().FindStored(style);
    style.stroke_custom = true;
    shape.SetDashStyle(listed ? listed : GetLineStyleList().FindStored(style), false);
}

void ApplyDashes(CVX_VornObject& shape, const std::vector<double>& lengths)
{
    CVX_VornLineStyle style = {.stroke_custom = true};
    for (size_t i = 0; i < std::min(lengths.size(), style.lengths.size()); ++i)
        style.lengths[i] = std::max(lengths[i], 1.0);
    SetDashStyle(shape, style);
}

// ".12.6": dash and gap in points
CVX_VornLineStyle ParsePerforation(std::string_view fields)
{
    CVX_VornLineStyle style;
    for (const int i : {0, 1}) {
        double points = 0;
        size_t end = 1;
        for (; fields.starts_with('.') && end < fields.size() && fields[end] >= '0' && fields[end] <= '9'; ++end)
            points = std::min(points * 10 + (fields[end] - '0'), 1e9);
        if (points == 0)
            return {.lengths = {4, 4}};
        style.lengths[i] = std::floor(points * 96 / 72 + 0.5);
        fields.remove_prefix(end);
    }
    return style;
}

// An id may end in what is to be done with the shape. Returns the shape's name.
std::string_view ApplySuffix(CVX_VornObject& shape, std::string_view id)
{
    static constexpr std::pair<std::string_view, CutDrawType> types[] = {
        {".DRAW", CutDrawType::Draw}, {".P2CP", CutDrawType::PrintCutPrint}, {".P2CC", CutDrawType::PrintCutCut}};
    size_t at = 0;
    const auto holds = [&](std::string_view suffix) { return (at = id.find(suffix)) != std::string_view::npos; };
    if (holds(".SCORE")) {
        SetDashStyle(shape, {.lengths = {4, 4}});
        return id.substr(0, at);
    }
    for (const auto& [suffix, type] : types) {
        if (holds(suffix)) {
            shape.SetCutDrawType(type);
            return id.substr(0, at);
        }
    }
    if (constexpr std::string_view perforation = ".PERF"; holds(perforation)) {
        SetDashStyle(shape, ParsePerforation(id.substr(at + perforation.size())));
        return id.substr(0, at);
    }
    if (holds(".REGMARKS"))
        shape.tag = SvgObjectBuilder::RegMarksTag;
    return id;
}

// Geometry

// Whether it has two nodes; the one that closes it doesn't count.
bool LeadsSomewhere(const std::unique_ptr<CVX_VornSubpath>& subpath)
{
    int missing = subpath->closed ? 3 : 2;
    return std::ranges::any_of(subpath->Points(),
                               [&](const CVX_VornPathPoint* point) { return !point->IsControl() && --missing == 0; });
}

// As curves of a quarter turn at most. False when it isn't curved: a radius is 0, or as good as that.
bool AddArc(CVX_VornPathList& path, Point from, const EllipticalArc& arc)
{
    const double angle = arc.rotation * std::numbers::pi / 180;
    const Point axis = {std::cos(angle), std::sin(angle)};
    Point radius = {std::abs(arc.rx), std::abs(arc.ry)};

    // The work is done where the ellipse is the unit circle and the arc starts at the origin.
    Point chord = {Dot(axis, arc.to - from) / radius.x, Cross(axis, arc.to - from) / radius.y};
    const double reach = Length(chord) / 2;
    if (!std::isnormal(reach * reach))
        return false;
    if (reach > 1) {
        radius = radius * reach;
        chord = chord / reach;
    }
    const auto on_page = [&](Point point) {
        return from + axis * (point.x * radius.x) + Point{-axis.y, axis.x} * (point.y * radius.y);
    };
    const double side = std::sqrt(std::max(0.0, 1 / Dot(chord, chord) - 0.25));
    const Point center = chord / 2 + Point{-chord.y, chord.x} * (arc.is_large == arc.sweeps ? -side : side);
    const double start = std::atan2(-center.y, -center.x);
    double turn = std::atan2(chord.y - center.y, chord.x - center.x) - start;
    if (turn < 0 && arc.sweeps)
        turn += 2 * std::numbers::pi;
    else if (turn > 0 && !arc.sweeps)
        turn -= 2 * std::numbers::pi;
    if (turn == 0 || !std::isfinite(turn))
        return false;

    const int count = static_cast<int>(std::ceil(std::abs(turn) / (std::numbers::pi / 2 + 0.001)));
    const double handle = 4.0 / 3 * std::tan(turn / count / 4);
    const auto direction = [&](int i) {
        return Point{std::cos(start + i * turn / count), std::sin(start + i * turn / count)};
    };
    for (int i = 0; i < count; ++i) {
        const Point a = direction(i), b = direction(i + 1);
        path.CurveTo(on_page(center + a + Point{-a.y, a.x} * handle), on_page(center + b - Point{-b.y, b.x} * handle),
                     i + 1 < count ? on_page(center + b) : arc.to);
    }
    return true;
}

void AddRoundedCorners(CVX_VornPathList& path, const Bounds& box, double rx, double ry)
{
    const Point x = {rx, 0}, y = {0, ry};
    // From the side before the corner to the one after it; both are given as the way from the corner.
    const auto round = [&](Point corner, Point before, Point after) {
        if (!AreNear(path.Current()->LastPoint()->Position(), corner + before, 1e-9))
            path.LineTo(corner + before);
        path.CurveTo(corner + before * (1 - CircleHandle), corner + after * (1 - CircleHandle), corner + after);
    };
    path.MoveTo(Point{box.left, box.top} + x);
    round({box.right, box.top}, -x, y);
    round({box.right, box.bottom}, -y, -x);
    round({box.left, box.bottom}, x, -y);
    round({box.left, box.top}, y, x);
}

} // namespace

SvgObjectBuilder::SvgObjectBuilder(double units_per_inch)
    : pixels_per_inch_(units_per_inch), units_per_inch_{units_per_inch, units_per_inch}
{
}

CVX_Matrix3x3 SvgObjectBuilder::GetPlacement() const
{
    CVX_Matrix3x3 placement = root_matrix_;
    placement.Scale(InternalUnitsFactor / units_per_inch_.x, InternalUnitsFactor / units_per_inch_.y);
    return placement;
}

// The tree

CVX_VornObject& SvgObjectBuilder::Begin(ObjectPtr object, const std::wstring& name)
{
    object->name = name;
    const StyleLevel inherited = frames_.empty() ? StyleLevel() : frames_.back().style;
    return *frames_.emplace_back(std::move(object), inherited).object;
}

SvgObjectBuilder::Frame SvgObjectBuilder::End()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    if (!IsIdentityMatrix(frame.matrix))
        frame.object->SetMatrix(frame.matrix, StoreMatrix | SkipPath);
    return frame;
}

// An element may lie in a shape: a symbol without a view box is reported as one.
CVX_VornObject& SvgObjectBuilder::GetGroup() const
{
    return *std::find_if(frames_.rbegin(), frames_.rend(), [](const Frame& frame) {
                return frame.object->IsContainer();
            })->object;
}

void SvgObjectBuilder::OnBeginGroup(std::string_view id, const CVX_SvgElementStyle& style)
{
    ObjectPtr group = frames_.empty() ? ObjectPtr(std::make_unique<CVX_VornObjectGroupFolder>())
                                      : std::make_unique<CVX_VornObjectGroup>();
    Begin(std::move(group), FromUtf8(id)).SetVisible(style.is_visible);
    frames_.back().style.fill_opacity *= style.opacity;
    ++groups_begun_;
}

void SvgObjectBuilder::OnEndGroup()
{
    Frame frame = End();
    if (frame.object->Children().empty())
        return;
    frame.object->AddChild(std::move(frame.cover));
    if (!frames_.empty()) {
        GetGroup().AddChild(std::move(frame.object));
    } else if (frame.object->GetType() == CVX_VornObjectType::Folder) {
        root_ = std::move(frame.object);
        root_matrix_ = frame.matrix;
    } else { // the outermost element is clipped
        root_ = std::make_unique<CVX_VornObjectGroupFolder>();
        root_->name = L"<svg>";
        root_->AddChild(std::move(frame.object));
    }
}

void SvgObjectBuilder::OnBeginElement(std::string_view id)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->SetFillOpacity(frames_.back().style.fill_opacity);
    shape->SetVisible(GetGroup().IsVisible());
    const std::string_view name = ApplySuffix(*shape, id);
    Begin(std::move(shape), FromUtf8(name));
}

void SvgObjectBuilder::OnEndElement()
{
    GetPath().EndSubpath();
    Frame frame = End();
    CVX_VornObject& shape = *frame.object;
    if (std::ranges::none_of(shape.Path().Subpaths(), LeadsSomewhere))
        return;
    SetFill(shape, frame.style.fill);
    SetStroke(shape, frame.style);
    // Editors leave the dashes of a stroke that was taken off; they would perforate what is seen as a plain area.
    const bool is_area = frame.style.stroke.kind == CVX_SvgPaint::None && frame.style.fill.kind != CVX_SvgPaint::None;
    if (frame.style.dashes && !frame.style.dashes->empty() && !is_area)
        ApplyDashes(shape, *frame.style.dashes);
    if (CVX_VornGradient* gradient = shape.EditGradient())
        gradient->Transform(frame.matrix, StoreMatrix);
    GetGroup().AddChild(std::move(frame.object));
}

void SvgObjectBuilder::BeginCoveredGroup(ClipMode mode, const std::wstring& name, const wchar_t* cover_name)
{
    Begin(std::make_unique<CVX_VornObjectGroup>(), name).SetClipMode(mode);
    frames_.back().cover = std::make_unique<CVX_VornObjectGroup>();
    frames_.back().cover->name = cover_name;
}

void SvgObjectBuilder::OnBeginClipGroup(std::string_view id)
{
    BeginCoveredGroup(ClipMode::Path, FromAnsi(id) + L"<clipped>", L"<ClipPath>");
}

void SvgObjectBuilder::OnBeginMaskGroup(std::string_view id)
{
    BeginCoveredGroup(ClipMode::Mask, FromUtf8(id) + L"<masked>", L"<Mask>");
}

void SvgObjectBuilder::OnBeginClipPath(std::string_view id)
{
    Begin(std::make_unique<CVX_VornObjectGroup>(), FromUtf8(id) + L" <clipping>");
}

void SvgObjectBuilder::OnBeginMask(std::string_view id)
{
    Begin(std::make_unique<CVX_VornObjectGroup>(), FromUtf8(id) + L" <mask>");
}

void SvgObjectBuilder::EndCover()
{
    ObjectPtr content = End().object;
    const auto covered =
        std::find_if(frames_.rbegin(), frames_.rend(), [](const Frame& frame) { return !!frame.cover; });
    covered->cover->AddChild(std::move(content));
}

// Coordinates and style

void SvgObjectBuilder::OnApplyViewBox(const CVX_SvgViewBox& view_box, const Box& viewport)
{
    CVX_SvgLength width = viewport.width, height = viewport.height;
    if (width.unit == Unit::Mm && height.unit == Unit::Px)
        height.unit = Unit::Mm;

    // The outermost element's size on paper gives the scale of the whole drawing; one side serves for both.
    const std::optional<double> per_inch_x = GetPerInch(width.unit), per_inch_y = GetPerInch(height.unit);
    if (groups_begun_ == 1) {
        root_view_box_ = view_box;
        const double x = view_box.width / width.value * per_inch_x.value_or(0);
        const double y = view_box.height / height.value * per_inch_y.value_or(0);
        if (per_inch_x || per_inch_y) {
            units_per_inch_ = {per_inch_x ? x : y, per_inch_y ? y : x};
            if (const auto [least, most] = std::minmax({units_per_inch_.x, units_per_inch_.y}); !view_box.stretches)
                units_per_inch_.x = units_per_inch_.y = view_box.slices ? least : most;
            width = height = Percent(100);
            pixels_per_inch_ = 96; // as in browsers
        }
    }

    const auto get_scale = [](CVX_SvgLength size, double seen, double units_per_inch) {
        if (const std::optional<double> per_inch = GetPerInch(size.unit))
            return units_per_inch / *per_inch * size.value / seen;
        if (size.unit == Unit::Em)
            return units_per_inch * size.value / 1024 / seen;
        return size.unit == Unit::Percent ? 1 : size.value / seen;
    };
    const Point fit = {get_scale(width, view_box.width, units_per_inch_.x),
                       get_scale(height, view_box.height, units_per_inch_.y)};
    double scale = fit.x;
    if (view_box.alignment && height.unit != Unit::Percent)
        scale = view_box.slices ? std::max(fit.x, fit.y) : std::min(fit.x, fit.y);
    const Point share = view_box.alignment.value_or(Point());
    const double spare_height = height.unit == Unit::Percent ? 0 : (fit.y - scale) * view_box.height;

    CVX_Matrix3x3 matrix = Translation({-view_box.x, -view_box.y});
    matrix.Scale(scale, scale);
    matrix.Translate(viewport.x.value + share.x * (fit.x - scale) * view_box.width,
                     viewport.y.value + share.y * spare_height);
    OnTransform(matrix);
}

void SvgObjectBuilder::OnSetStyle(const CVX_SvgElementStyle& style)
{
    StyleLevel& level = frames_.back().style;
    level.fill = style.fill.value_or(level.fill);
    level.stroke = style.stroke.value_or(level.stroke);
    level.fill_opacity = style.fill_opacity.value_or(level.fill_opacity);
    level.stroke_opacity = style.stroke_opacity.value_or(level.stroke_opacity);
    level.stroke_width = style.stroke_width.value_or(level.stroke_width);
    if (style.dashes)
        level.dashes = &*style.dashes;
}

// Paths

// After a contour was closed, a path may go on from its first point without a move.
CVX_VornPathList& SvgObjectBuilder::ContinuePath()
{
    CVX_VornPathList& path = GetPath();
    if (!path.Current() && !path.Subpaths().empty())
        path.MoveTo(path.Subpaths().back()->FirstPoint()->Position());
    return path;
}

void SvgObjectBuilder::OnMoveTo(Point to)
{
    GetPath().MoveTo(to, Ending::DetectClosed);
}

void SvgObjectBuilder::OnLineTo(Point to)
{
    ContinuePath().LineTo(to);
}

void SvgObjectBuilder::OnCurveTo(Point control1, Point control2, Point to)
{
    ContinuePath().CurveTo(control1, control2, to);
}

void SvgObjectBuilder::OnQuadraticCurveTo(Point control, Point to)
{
    ContinuePath().QuadTo(control, to);
}

void SvgObjectBuilder::OnArcTo(const EllipticalArc& arc)
{
    CVX_VornPathList& path = ContinuePath();
    if (!path.Current())
        return;
    const Point from = path.Current()->LastPoint()->Position();
    if (from != arc.to && !AddArc(path, from, arc))
        path.LineTo(arc.to);
}

void SvgObjectBuilder::OnClosePath()
{
    GetPath().EndSubpath(Ending::Close);
}

// Other content

// Lengths in cm, mm and inches have their size, percentages refer to the outermost view box. Others count as they
// stand.
Point SvgObjectBuilder::Resolve(CVX_SvgLength x, CVX_SvgLength y) const
{
    const auto resolve = [&](CVX_SvgLength length, double whole) {
        if (const std::optional<double> per_inch = GetPerInch(length.unit))
            return length.value / *per_inch * pixels_per_inch_;
        return length.unit == Unit::Percent ? length.value / 100 * whole : length.value;
    };
    return {resolve(x, root_view_box_ ? root_view_box_->width : 100),
            resolve(y, root_view_box_ ? root_view_box_->height : 100)};
}

void SvgObjectBuilder::OnRenderLine(const LineData& line)
{
    GetPath().MoveTo(Resolve(line.x1, line.y1));
    GetPath().LineTo(Resolve(line.x2, line.y2));
}

void SvgObjectBuilder::OnRenderEllipse(const EllipseData& ellipse)
{
    auto contour = std::make_unique<CVX_VornSubpath>();
    const Point radius = Resolve(ellipse.rx, ellipse.ry);
    const bool is_circle = ellipse.rx.value == ellipse.ry.value && ellipse.rx.unit == ellipse.ry.unit;
    const double mean = Length(radius) / std::numbers::sqrt2; // what a circle's percentage refers to
    if (is_circle && radius.x != radius.y)
        contour->AddEllipse(Resolve(ellipse.cx, ellipse.cy), mean, mean);
    else
        contour->AddEllipse(Resolve(ellipse.cx, ellipse.cy), radius.x, radius.y);
    contour->Close();
    GetPath().AddSubpath(std::move(contour));
}

void SvgObjectBuilder::OnRenderRect(const RectData& rect)
{
    const Point corner = Resolve(rect.box.x, rect.box.y);
    const Point size = Resolve(rect.box.width, rect.box.height);
    const Point radius = Resolve(rect.rx, rect.ry);
    const double rx = std::min(radius.x, size.x / 2), ry = std::min(radius.y, size.y / 2);
    CVX_VornPathList& path = GetPath();
    if (rx > 0 && ry > 0) {
        AddRoundedCorners(path, Bounds::Of(corner, corner + size), rx, ry);
    } else {
        path.MoveTo(corner);
        for (const Point offset : {Point{size.x, 0}, size, Point{0, size.y}})
            path.LineTo(corner + offset);
    }
    path.EndSubpath(Ending::Close);
}

void SvgObjectBuilder::OnRenderImage(const CVX_Image& picture, const Box& place)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPicture(picture, WriteSideFiles))
        return;
    CVX_Matrix3x3 matrix;
    matrix.Scale(place.width.value / picture.width, place.height.value / picture.height);
    matrix.Translate(place.x.value, place.y.value);
    matrix.Concat(frames_.back().matrix);
    image->TransformGeometry(matrix, StoreMatrix);
    GetGroup().AddChild(std::move(image));
}
