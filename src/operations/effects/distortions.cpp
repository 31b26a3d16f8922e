#include "operations/effects/distortions.h"

#include "document/effects/clipping.h"
#include "foundation/random.h"
#include "geometry/units.h"

#include <numbers>

using std::numbers::pi;

static constexpr double K = InternalUnitsFactor;

// Rotation

static PointMapping MakeRotation(const Bounds& box, const CVX_VornFxPerspectiveSettings& angles, double perspective)
{
    CVX_Matrix4x4 turn;
    RotateMatrix4x4(turn, angles.X, angles.Y, angles.Z);
    const double eye = (1.5 - perspective / 100) * std::max(box.Width(), box.Height());
    return [=, center = box.Center()](Point point) {
        const Point offset = point - center;
        const auto turned = [&](int axis) { return offset.x * turn.rows[0][axis] + offset.y * turn.rows[1][axis]; };
        return center + Point{turned(0), turned(1)} * (perspective != 0 ? GetMagnification(eye, turned(2)) : 1);
    };
}

PointMapping CVX_VornFxPerspective::MakeMapping()
{
    return MakeRotation(box_, settings, 0);
}

PointMapping CVX_VornFx3dRotate::MakeMapping()
{
    return MakeRotation(box_, settings, std::min(settings.Perspective, 100.0));
}

// Title crawl

PointMapping CVX_VornFxTitleCrawl::MakeMapping()
{
    const double eye = std::tan(settings.Angle * pi / 180) * K * settings.Height;
    return [eye, center = box_.Center()](Point point) {
        const Point offset = point - center;
        return offset.y == 0 ? point : center + offset * GetMagnification(eye, offset.y);
    };
}

// Tuna can

bool CVX_VornFxTunaCan::Prepare(const CVX_VornSelection& selection)
{
    CVX_VornFx::Prepare(selection);
    if (box_.Width() > 0)
        settings.Diameter = 1.1 * box_.Width() / K;
    return true;
}

Point CVX_VornFxTunaCan::MapPoint(Point point) const
{
    const double radius = K * settings.Diameter / 2;
    const double around = (point.x - box_.Center().x) / radius;
    return {box_.Center().x + radius * std::sin(around),
            point.y - radius * std::sin(settings.Angle * pi / 180) * std::cos(around)};
}

PointMapping CVX_VornFxTunaCan::MakeMapping()
{
    return settings.Diameter > 0 ? [this](Point point) { return MapPoint(point); } : PointMapping();
}

// The rims of the can, and its two sides
ShapePtr CVX_VornFxTunaCan::MakeGuide() const
{
    const double middle = box_.Center().x, half = pi * settings.Diameter * K / 2;
    const double top = box_.top - 20, bottom = box_.bottom + 20;
    CVX_VornPathList lines;
    for (const Bounds& line :
         {Bounds{middle - half, top, middle + half, top}, Bounds{middle - half, bottom, middle + half, bottom},
          Bounds{middle - half / 2, top, middle - half / 2, bottom},
          Bounds{middle + half / 2, top, middle + half / 2, bottom}}) {
        lines.MoveTo({line.left, line.top});
        lines.LineTo({line.right, line.bottom});
    }
    lines.EndSubpath();
    auto guide = std::make_unique<CVX_VornObjectShape>();
    TranslatePathList(
        lines, [this](Point point) { return MapPoint(point); }, guide->Path());
    return guide;
}

// Wave

PointMapping CVX_VornFxWave::MakeMapping()
{
    return [wave = settings](Point point) {
        return point + Point{0, K * wave.Amplitude * std::sin(2 * pi * wave.Cycles * point.x / K)};
    };
}

// Random edge

PointMapping CVX_VornFxRandomEdge::MakeMapping()
{
    const int range = settings.Threshold >= 1 ? static_cast<int>(std::min(settings.Threshold, 32768.0)) : 0;
    return [range](Point point) {
        return range ? point + Point{thread_random.Below(range) - 3.0, thread_random.Below(range) - 3.0} : point;
    };
}

void CVX_VornFxRandomEdge::FinishResultShape(CVX_VornObject& shape) const
{
    UnionObjectInPlace(shape); // the scattered outline crosses itself
}

// Barrel distortion and spherical map

static PointMapping MakeBarrel(const Bounds& box, int32_t threshold, bool whole_units)
{
    const double steps = box.Height() < 1 ? 0 : std::min(std::ceil(box.Height() / 2) + 1, std::trunc(box.Height()) - 1);
    const double amplitude = (steps - 2) * std::clamp(threshold / 100.0, -1.0, 1.0);
    return [=](Point point) {
        const Point corner = {box.left, box.top};
        Point at = point - corner;
        const double across = box.Width() > 0 ? at.x / box.Width() : 0.5;
        const double down = box.Height() > 0 ? at.y / box.Height() : 0.5;
        at.x += (1 - 2 * across) * amplitude * (std::sin(down * pi) - (threshold < 0));
        at.y += (1 - 2 * down) * amplitude * (std::sin(across * pi) - (threshold < 0));
        return corner + (whole_units ? Point{std::trunc(at.x), std::trunc(at.y)} : at);
    };
}

PointMapping CVX_VornFxBarrelDistortion::MakeMapping()
{
    return MakeBarrel(box_, settings.Threshold, false);
}

PointMapping CVX_VornFxSphericalMap::MakeMapping()
{
    return MakeBarrel(box_, settings.Threshold, true);
}
