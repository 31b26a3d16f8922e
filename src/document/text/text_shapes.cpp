// Bent lines: texts along a circle and along a path.
#include "document/objects/group_path.h"
#include "document/text/text.h"

#include <numbers>

static constexpr double K = InternalUnitsFactor;

// Arched texts

CVX_VornObjectGroupTextArch::CVX_VornObjectGroupTextArch(double arch_radius, ArchPlacement arch_placement)
    : CVX_VornObjectGroupText(TextLayout::Arched), radius(arch_radius), placement(arch_placement)
{
}

void CVX_VornObjectGroupTextArch::CopyOwnFields(const CVX_VornObject& source, CloneFlags flags)
{
    CVX_VornObjectGroupText::CopyOwnFields(source, flags);
    if (const auto* arch = dynamic_cast<const CVX_VornObjectGroupTextArch*>(&source)) {
        radius = arch->radius;
        angle = arch->angle;
        placement = arch->placement;
    }
}

// Lines further out or in run on circles of their own.
CVX_Matrix3x3 CVX_VornObjectGroupTextArch::PlaceOf(Point origin, Point middle, CVX_Matrix3x3& bend) const
{
    const bool inside = placement == ArchPlacement::Inside || placement == ArchPlacement::InsideTop;
    const double side = inside ? -1 : 1; // the center lies below the start, or above it
    const double circle = radius * K;
    const double own_circle = std::max(circle - side * middle.y, 1.0);
    const double along = middle.x / own_circle + angle * std::numbers::pi / 180;
    const double turn = -side * along * 180 / std::numbers::pi;
    bend = Translation(-middle);
    bend.Concat(TurnAbout({}, turn, turn));
    bend.Concat(Translation({own_circle * std::sin(along), side * (circle - own_circle * std::cos(along))}));
    return CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(Translation(origin), bend), frame_);
}

// Lines are aligned at the start: before it, behind it or with their middle there.
double CVX_VornObjectGroupTextArch::GetFreeWidth(double width, double) const
{
    return -width;
}

bool CVX_VornObjectGroupTextArch::SetRadius(double new_radius, bool lay_out)
{
    if (!(new_radius > 0) || !std::isfinite(new_radius))
        return false;
    if (std::exchange(radius, new_radius) != new_radius)
        MarkModified();
    if (lay_out)
        Layout();
    return true;
}

bool CVX_VornObjectGroupTextArch::SetAngle(int32_t degrees, bool lay_out)
{
    if (degrees < -360 || degrees > 360)
        return false;
    if (std::exchange(angle, degrees) != degrees)
        MarkModified();
    if (lay_out)
        Layout();
    return true;
}

bool CVX_VornObjectGroupTextArch::SetPlacement(ArchPlacement new_placement, bool lay_out)
{
    if (std::exchange(placement, new_placement) != new_placement)
        MarkModified();
    if (lay_out)
        Layout();
    return true;
}

// Texts on paths. They take their place from the path, and only scale and stretch from the letters. A text that
// was stretched with its path is laid out without the stretch, which is put on afterwards.

std::optional<CVX_Matrix3x3> CVX_VornObjectGroupTextPath::FrameOf(const CVX_VornObjectGlyph& glyph) const
{
    if (!GetTextGuide())
        return CVX_VornObjectGroupText::FrameOf(glyph);
    const double area = Determinant(CVX_Matrix3x3::Product(glyph.outline_matrix, glyph.GetMatrix())) /
                        Determinant(glyph.GetOutlineScale());
    const double scale = std::sqrt(std::abs(area));
    if (!std::isfinite(scale) || scale == 0)
        return std::nullopt;
    const bool was_bent = !IsIdentityMatrix(glyph.arc_matrix); // the stretch of a straight text isn't the path's
    return CVX_Matrix3x3::Product({scale, 0, 0, 0, area < 0 ? -scale : scale},
                                  was_bent ? glyph.GetStretch(glyph.GetMatrix()) : CVX_Matrix3x3());
}

CVX_Matrix3x3 CVX_VornObjectGroupTextPath::PlaceOf(Point origin, Point middle, CVX_Matrix3x3& bend) const
{
    CVX_VornObjectPath* guide = GetTextGuide();
    if (!guide)
        return CVX_VornObjectGroupText::PlaceOf(origin, middle, bend);
    const double scale = GetMeanScale(frame_), along = middle.x * scale;
    guide->SetStretch(StretchOf(frame_));
    bend = CVX_Matrix3x3::Product(Translation({-along, 0}), guide->GetPlaceAtDistance(guide->start_offset + along));
    const CVX_Matrix3x3 size = {scale, 0, 0, 0, Determinant(frame_) < 0 ? -scale : scale};
    return CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(Translation(origin), size), bend);
}

double CVX_VornObjectGroupTextPath::GetFreeWidth(double width, double longest) const
{
    CVX_VornObjectPath* guide = GetTextGuide();
    if (!guide)
        return CVX_VornObjectGroupText::GetFreeWidth(width, longest);
    guide->SetStretch(StretchOf(frame_));
    return std::max((guide->GetLength() - guide->start_offset) / GetMeanScale(frame_) - width, 0.0);
}

bool CVX_VornObjectGroupTextPath::SetStartOffset(double offset)
{
    CVX_VornObjectPath* guide = GetTextGuide();
    if (!guide || !(offset >= 0) || !std::isfinite(offset))
        return false;
    if (std::exchange(guide->start_offset, offset) != offset)
        MarkModified();
    Layout();
    return true;
}

double CVX_VornObjectGroupTextPath::GetStartOffset() const
{
    return GetTextGuide() ? GetTextGuide()->start_offset : 0;
}
