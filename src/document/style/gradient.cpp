#include "document/style/gradient.h"

#include "document/objects/drawing.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "geometry/units.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"

#include <algorithm>

namespace {

int32_t last_identifier = 0;

int AddSorted(std::vector<GradientStop>& stops, const GradientStop& stop)
{
    std::ranges::stable_sort(stops, {}, &GradientStop::offset); // the user may have dragged one past others
    const auto place = std::ranges::upper_bound(stops, stop.offset, {}, &GradientStop::offset);
    const int index = static_cast<int>(place - stops.begin());
    stops.insert(place, stop);
    return index;
}

// Adds the stop, or changes the one that is at its offset.
int PutStop(std::vector<GradientStop>& stops, GradientStop stop)
{
    stop.offset = stop.offset > 0 ? std::min(stop.offset, 1.0f) : 0; // no number is 0
    const auto same = std::ranges::find(stops, stop.offset, &GradientStop::offset);
    if (same != stops.end()) {
        *same = stop;
        return static_cast<int>(same - stops.begin());
    }
    return AddSorted(stops, stop);
}

uint32_t Mix(uint32_t left, uint32_t right, double part)
{
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16}) {
        const int from = left >> shift & 255;
        const int to = right >> shift & 255;
        mixed |= static_cast<uint32_t>(from + static_cast<int>((to - from) * part)) << shift;
    }
    return mixed;
}

} // namespace

GradientGeometry GradientGeometry::Map(const CVX_Matrix3x3& matrix) const
{
    return {matrix.Map(start), matrix.Map(end), matrix.Map(start_radius), matrix.Map(end_radius)};
}

CVX_VornGradient::CVX_VornGradient(bool is_preset) : identifier(++last_identifier), preset(is_preset)
{
    SetStops({});
}

void CVX_VornGradient::CopyFrom(const CVX_VornGradient& other)
{
    const CVX_Matrix3x3 kept = saved_matrix;
    *this = other;
    saved_matrix = kept;
}

bool CVX_VornGradient::Equals(const CVX_VornGradient& other) const
{
    if (kind != other.kind || base.start != other.base.start || base.end != other.base.end)
        return false;
    if (kind == GradientKind::Radial &&
        (base.start_radius != other.base.start_radius || base.end_radius != other.base.end_radius))
        return false;
    return std::ranges::equal(stops, other.stops, [](const GradientStop& a, const GradientStop& b) {
        return a.offset == b.offset && a.opacity == b.opacity && a.color.mode == b.color.mode &&
               !a.color.IsDifferent(b.color);
    });
}

// Stops

void CVX_VornGradient::SetStops(const std::vector<GradientStop>& new_stops)
{
    std::vector<GradientStop> sorted;
    for (const GradientStop& stop : new_stops)
        PutStop(sorted, stop);
    if (sorted.size() < 2)
        sorted = {{0, CVX_VornColor::FromColorRef(0)}, {1, CVX_VornColor::FromColorRef(0xFFFFFF)}};
    stops = std::move(sorted);
}

int CVX_VornGradient::SetStop(float offset, const CVX_VornColor& color, float opacity)
{
    return PutStop(stops, {offset, color, opacity});
}

int CVX_VornGradient::InsertStop(float offset)
{
    GradientStop stop{offset, stops.front().color};
    const auto right = std::ranges::find_if(stops, [&](const GradientStop& other) { return other.offset >= offset; });
    if (right == stops.end() || offset == stops.back().offset) {
        stop.color = stops.back().color;
    } else if (right != stops.begin()) {
        const GradientStop& left = *std::prev(right);
        const double part = (offset - left.offset) / (right->offset - left.offset);
        stop.color = CVX_VornColor::FromColorRef(Mix(left.color.ToColorRef(), right->color.ToColorRef(), part));
    }
    return AddSorted(stops, stop);
}

int CVX_VornGradient::RemoveStop(int index)
{
    if (stops.size() <= 2 || index < 0 || index >= std::ssize(stops))
        return 0;
    stops.erase(stops.begin() + index);
    return std::max(index - 1, 0);
}

void CVX_VornGradient::Reverse()
{
    std::ranges::reverse(stops);
    for (GradientStop& stop : stops)
        stop.offset = 1 - stop.offset;
}

// Placing

void CVX_VornGradient::FitToRect(const Bounds& rect)
{
    const auto half = [](double length) { return std::floor(std::trunc(length) / 2); }; // whole numbers
    const double middle = rect.top + half(rect.Height());
    if (kind == GradientKind::Linear) {
        base.start = {rect.left, middle};
        base.end = {rect.right, middle};
    } else {
        base.start = base.end = base.start_radius = {rect.left + half(rect.Width()), middle};
        base.end_radius = {rect.right, middle};
    }
    applied = displayed = base;
    matrix = ellipse = {};
}

void CVX_VornGradient::SetEndPoints(double x1, double y1, double x2, double y2)
{
    const Point first = Point{x1, y1} * InternalUnitsFactor;
    const Point last = Point{x2, y2} * InternalUnitsFactor;
    if (kind == GradientKind::Linear) {
        base.start = first;
        base.end = last;
    } else {
        base = {first, first, first, last};
    }
    applied = displayed = base;
    matrix = {};
}

void CVX_VornGradient::SetCircles(double cx1, double cy1, double r1, double cx2, double cy2, double r2)
{
    base = {{cx1, cy1}, {cx2, cy2}, {cx1 + r1, cy1}, {cx2 + r2, cy2}};
    applied = displayed = base;
}

void CVX_VornGradient::SetMappedCircles(GradientGeometry circles, const CVX_Matrix3x3& by)
{
    // What the matrix does to a circle: the longer axis, its direction, and the shorter one
    const Point even = {by.m00 + by.m11, by.m01 - by.m10}, odd = {by.m00 - by.m11, by.m01 + by.m10};
    const double longer = (Length(even) + Length(odd)) / 2, shorter = std::abs(Length(even) - Length(odd)) / 2;
    const bool is_circle = shorter > longer * 0.999;
    const double angle = (std::atan2(even.y, even.x) + std::atan2(odd.y, odd.x)) / 2;
    const Point axis = is_circle ? Point{by.m00, by.m01} : Point{std::cos(angle), std::sin(angle)} * longer;
    base.start = by.Map(circles.start);
    base.end = by.Map(circles.end);
    base.start_radius = base.start + axis * Distance(circles.start, circles.start_radius);
    base.end_radius = base.end + axis * Distance(circles.end, circles.end_radius);
    applied = displayed = base;
    matrix = ellipse = {};
    if (shorter > 0 && !is_circle)
        ellipse.m11 = shorter / longer;
}

void CVX_VornGradient::Transform(const CVX_Matrix3x3& change, TransformFlags flags)
{
    if (flags & StoreMatrix) {
        matrix.Concat(change);
        applied = displayed = base.Map(matrix); // the same to the last digit, in however many steps it came there
    } else {
        displayed = applied.Map(change);
    }
}

void CVX_VornGradient::RestoreMatrix()
{
    matrix = saved_matrix;
    applied = displayed = base.Map(matrix);
}

void CVX_VornGradient::Bake()
{
    base = applied = displayed;
    matrix = {};
}

CVX_Matrix3x3 CVX_VornGradient::GetEllipseMatrix() const
{
    const Point center = displayed.end, axis = Normalized(displayed.end_radius - center);
    const double width = ellipse.m11;
    if (kind != GradientKind::Radial || width == 1 || !(width > 0) || axis == Point())
        return {};
    CVX_Matrix3x3 matrix_to_page = Translation(-center);
    matrix_to_page.Concat({axis.x, -axis.y, 0, axis.y, axis.x, 0, 0, 0, 1}); // the axis lies level
    matrix_to_page.Scale(1, width);
    matrix_to_page.Concat({axis.x, axis.y, 0, -axis.y, axis.x, 0, 0, 0, 1});
    matrix_to_page.Translate(center.x, center.y);
    return matrix_to_page;
}

// Drawing

void FreePattern::operator()(cairo_pattern_t* pattern) const
{
    cairo_pattern_destroy(pattern);
}

GradientPattern CVX_VornGradient::MakePattern(double opacity, bool as_mask) const
{
    const auto& [start, end, start_radius, end_radius] = displayed;
    const CVX_Matrix3x3 to_circles = InverseOf(GetEllipseMatrix()).value_or(CVX_Matrix3x3());
    const Point from = to_circles.Map(start);
    GradientPattern pattern(kind == GradientKind::Radial
                                ? cairo_pattern_create_radial(from.x, from.y, Distance(start, start_radius), end.x,
                                                              end.y, Distance(end, end_radius))
                                : cairo_pattern_create_linear(start.x, start.y, end.x, end.y));
    const cairo_matrix_t same = {to_circles.m00, to_circles.m01, to_circles.m10,
                                 to_circles.m11, to_circles.m20, to_circles.m21};
    cairo_pattern_set_matrix(pattern.get(), &same);
    for (const GradientStop& stop : stops) {
        const CVX_VornColor& color = stop.color;
        const double brightness = as_mask ? GetBrightness(color.red, color.green, color.blue) : 1;
        const uint32_t packed = color.ToColorRef();
        cairo_pattern_add_color_stop_rgba(pattern.get(), stop.offset, (packed & 255) / 255.0,
                                          (packed >> 8 & 255) / 255.0, (packed >> 16 & 255) / 255.0,
                                          brightness * stop.opacity * opacity);
    }
    return pattern;
}

void CVX_VornGradient::DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area) const
{
    CVX_VornGradient fitted = *this;
    fitted.FitToRect({double(area.left), double(area.top), double(area.right), double(area.bottom)});
    cairo_rectangle(context.Cairo(), area.left, area.top, area.Width(), area.Height());
    context.SetGradientSource(fitted.MakePattern(1).get(), false);
}

// Files

bool CVX_VornGradient::LoadFromFile(const CVX_FilePath& from)
{
    CVX_XmlReader reader;
    if (!reader.Open(from) || !reader.GetRoot())
        return false;
    std::vector<GradientStop> loaded;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
        if (!element.IsNamed("gradient"))
            continue;
        std::wstring text;
        if (ReadAttribute(element, "name", text))
            name = text;
        if (ReadAttribute(element, "type", text)) {
            if (EqualsIgnoreCase(text, L"linear"))
                kind = GradientKind::Linear;
            else if (EqualsIgnoreCase(text, L"radial"))
                kind = GradientKind::Radial;
        }
        for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
            if (!child.IsNamed("stop"))
                continue;
            double offset = 0, opacity = 1;
            int32_t color = 0;
            ReadAttribute(child, "offset", offset);
            ReadAttribute(child, "color", color);
            ReadAttribute(child, "opacity", opacity);
            loaded.push_back({float(offset), CVX_VornColor::FromColorRef(color), float(opacity)});
        }
    }
    SetStops(loaded);
    file = from;
    return true;
}

bool CVX_VornGradient::SaveToFile(const CVX_FilePath* to)
{
    if (to)
        file = *to;
    CVX_XmlWriter writer;
    if (!writer.Open(file, {.header = true}, true))
        return false;
    writer.AppendRaw("<gradient");
    WriteAttribute(writer, "name", std::wstring_view(name));
    WriteAttribute(writer, "type", std::wstring_view(kind == GradientKind::Linear ? L"linear" : L"radial"));
    writer.AppendRaw(" >\n");
    for (const GradientStop& stop : stops) {
        writer.AppendRaw("<stop offset=\"").AppendFloat(stop.offset);
        writer.AppendRaw("\" color=\"").AppendULong(stop.color.ToColorRef());
        writer.AppendRaw("\" opacity=\"").AppendFloat(stop.opacity).AppendRaw("\" />\n");
    }
    writer.AppendRaw("</gradient>\n");
    return writer.Close();
}

// The list

void CVX_VornGradientList::Clear()
{
    current = nullptr;
    gradients.clear();
}

void CVX_VornGradientList::AddPresets()
{
    for (const GradientKind kind : {GradientKind::Linear, GradientKind::Radial}) {
        auto gradient = std::make_unique<CVX_VornGradient>(true);
        gradient->kind = kind;
        gradient->name = kind == GradientKind::Linear ? L"BW Linear" : L"BW Radial";
        if (kind == GradientKind::Linear)
            current = gradient.get();
        gradients.push_back(std::move(gradient));
    }
}

void CVX_VornGradientList::LoadFolder(const CVX_FilePath& folder)
{
    for (const CVX_FilePath& file : ListFilesOfKind(folder, L"grad")) {
        auto gradient = std::make_unique<CVX_VornGradient>();
        if (gradient->LoadFromFile(file))
            gradients.push_back(std::move(gradient));
    }
}

CVX_VornGradientList& GetActiveGradientList()
{
    static CVX_VornGradientList list;
    return list;
}
