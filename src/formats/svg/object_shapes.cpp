// Paths, the other basic shapes, and pictures.
#include "formats/svg/object_builder.h"

#include "document/pictures/image_object.h"
#include "imaging/image.h"

#include <numbers>

using namespace vxsvgparser;

namespace {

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

// After a contour was closed, a path may go on from its first point without a move.
CVX_VornPathList& SvgObjectBuilder::ContinuePath()
{
    CVX_VornPathList& path = GetPath();
    if (!path.Current() && !path.Subpaths().empty())
        path.MoveTo(path.Subpaths().back()->FirstPoint()->Position());
    return path;
}

void SvgObjectBuilder::EndContour(Ending ending)
{
    CVX_VornPathList& path = GetPath();
    if (path.Current() && path.Current()->FirstPoint() == path.Current()->LastPoint())
        path.DetachSubpath(); // a move that nothing follows draws nothing
    path.EndSubpath(ending);
}

void SvgObjectBuilder::OnMoveTo(Point to)
{
    EndContour(Ending::DetectClosed);
    GetPath().MoveTo(to);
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
    CVX_VornPathList& path = GetPath();
    const CVX_VornSubpath* contour = path.Current();
    if (contour && contour->FirstPoint() == contour->LastPoint() && frames_.back().style.cap != StrokeCap::Butt)
        path.LineTo(contour->LastPoint()->Position()); // a dot
    path.EndSubpath(Ending::Close);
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

void SvgObjectBuilder::OnRenderImage(const CVX_Image& picture, std::string_view file, const ImageData& data)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPicture(picture, WriteSideFiles, file))
        return;
    images_[data.reference] = std::move(image);
    OnRenderKnownImage(data);
}

bool SvgObjectBuilder::OnRenderKnownImage(const ImageData& data)
{
    const auto known = images_.find(data.reference);
    if (known == images_.end())
        return false;
    const CVX_VornObjectImage& picture = *known->second;
    ObjectPtr image = picture.Clone();
    const Point pixels = {picture.width, picture.height}, corner = Resolve(data.box.x, data.box.y);
    Point size = Resolve(data.box.width, data.box.height);
    if (data.box.width.value == OwnSize)
        size.x = data.box.height.value == OwnSize ? pixels.x : size.y * pixels.x / pixels.y;
    if (data.box.height.value == OwnSize)
        size.y = size.x * pixels.y / pixels.x;
    if (!(size.x > 0 && size.y > 0))
        return true;
    const Frame& frame = frames_.back();
    CVX_Matrix3x3 matrix = FitInto({.width = pixels.x, .height = pixels.y, .fit = data.fit}, size);
    matrix.Translate(corner.x, corner.y);
    matrix.Concat(frame.matrix);
    image->TransformGeometry(matrix, StoreMatrix);
    image->SetFillOpacity(frame.style.opacity);
    image->SetBlendMode(frame.style.blend_mode);
    GetGroup().AddChild(std::move(image));
    return true;
}
