// Where on the material a job and its copies are cut.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "devices/device.h"
#include "document/project/project.h"
#include "geometry/units.h"

#include <algorithm>
#include <cmath>

namespace {

// The corner that lies nearest to the machine's origin
Point GetCornerOf(const Bounds& bounds, int32_t origin_corner, bool vertical)
{
    const bool right = origin_corner & OriginCorner::Right, bottom = origin_corner & OriginCorner::Bottom;
    if (vertical)
        return {right ? bounds.right : bounds.left, bottom ? bounds.bottom : bounds.top};
    return {bottom ? bounds.right : bounds.left, right ? bounds.top : bounds.bottom};
}

Point GetMappedSize(const CVX_VornCutter& cutter, const SheetPlacement& sheet, const Bounds& bounds)
{
    const Point size =
        cutter.MapPoint({bounds.right, bounds.bottom}, sheet) - cutter.MapPoint({bounds.left, bounds.top}, sheet);
    return {std::abs(size.x), std::abs(size.y)};
}

} // namespace

SheetPlacement PlaceSheet(const CVX_VornProject& project, const CVX_VornCutter& cutter)
{
    const bool vertical = project.mat_orientation == MatOrientation::Vertical;
    return {.turned = vertical != cutter.brand.more.fed_sideways,
            .mat_width = project.GetMatWidth(),
            .mat_height = project.GetMatHeight()};
}

bool CVX_VornDevice::IsMatVertical() const
{
    return record_.project && record_.project->mat_orientation == MatOrientation::Vertical;
}

// The next job must find its origin where this one did, and the cut its own where the laser pointer has traced it.
EndAction CVX_VornDevice::GetEndAction() const
{
    return is_followed_ || record_.laser_preview ? EndAction::Rewind : choices.end_action;
}

int32_t CVX_VornDevice::GetAdvanceSteps() const
{
    return Truncate(cutter_->DocToDeviceY(GetSettings().advance_distance * InternalUnitsFactor));
}

void CVX_VornDevice::GrowExtents(Steps point)
{
    extents_max_ = {std::max(extents_max_.x, point.x), std::max(extents_max_.y, point.y)};
}

Bounds CVX_VornDevice::GetJobBounds() const
{
    if (!record_.job)
        return builder_ ? builder_->GetBounds() : Bounds();
    return ToSteps(record_.job->GetBoundsOnMaterial());
}

Bounds CVX_VornDevice::ToSteps(const Bounds& bounds) const
{
    return {cutter_->DocToDeviceX(bounds.left), cutter_->DocToDeviceY(bounds.top), cutter_->DocToDeviceX(bounds.right),
            cutter_->DocToDeviceY(bounds.bottom)};
}

bool CVX_VornDevice::IsMatAcrossCommands() const
{
    return cutter_->MapPoint({1, 0}, record_.sheet).x != cutter_->MapPoint({}, record_.sheet).x;
}

// As the user sees the mat, however it lies in the machine
void CVX_VornDevice::MirrorCommands()
{
    if (!record_.list)
        return;
    bool horizontally = choices.mirror_horizontally, vertically = choices.mirror_vertically;
    if (IsMatAcrossCommands())
        std::swap(horizontally, vertically);

    // Jobs on one sheet, such as the pen's and the blade's, must meet again, also when they are cut in two runs.
    const CVX_VornCutJob* job = record_.job;
    const Bounds area = job ? job->GetMirroredArea() : Bounds();
    Bounds own;
    if (job && (record_.list->jobs.size() > 1 || job->tiled || !job->GetBounds(own) || area.Center() != own.Center()))
        builder_->MirrorAbout(horizontally, vertically, cutter_->MapPoint(ToSteps(area).Center(), record_.sheet));
    else
        builder_->MirrorAboutCentre(horizontally, vertically);
}

void CVX_VornDevice::ComputeOrigin()
{
    origin_ = {};
    const CVX_VornCutterSettings& settings = GetSettings();
    const Bounds bounds = GetJobBounds();
    const int32_t origin_corner = cutter_->GetOriginCorner();
    const Point corner = cutter_->MapPoint(GetCornerOf(bounds, origin_corner, IsMatVertical()), record_.sheet);

    if (IsPrintAndCut()) {
        ApplyPointerOffset();
    } else if (choices.place == CutMode::Origin) {
        origin_ =
            origin_corner == OriginCorner::BottomRight && IsMatVertical() ? Truncate(-corner) : ToWholeSteps(-corner);
        // There the holder of a trailing blade needs room ahead. It's the same for all tools, as their runs must meet.
        constexpr double room_mm = 1;
        if (!GoesBelowZero())
            origin_ += Truncate(Point{settings.UnitsToStepsX(room_mm, LengthUnit::Millimeter),
                                      settings.UnitsToStepsY(room_mm, LengthUnit::Millimeter)});
    } else if (choices.place == CutMode::Center) {
        const Point start = origin_corner == OriginCorner::BottomRight ? ToPoint(RoundHalfAway(corner)) : corner;
        origin_ = RoundHalfAway(-start - GetMappedSize(*cutter_, record_.sheet, bounds) / 2);
    }
    ComputeCopiesLayout();
    origin_ += {settings.origin_offset_x, settings.origin_offset_y};
}

void CVX_VornDevice::ComputeCopiesLayout()
{
    copies_across_ = copies_down_ = 1;
    copy_offset_ = copy_step_ = {};
    if (!record_.list || !record_.list->copies.enabled)
        return;
    const CVX_VornCutJobList::Copies& copies = record_.list->copies;
    // The machine's first axis runs along the material, as the rows follow each other.
    const Point gap = {cutter_->DocToDeviceY(copies.row_spacing * InternalUnitsFactor),
                       cutter_->DocToDeviceX(copies.column_spacing * InternalUnitsFactor)};
    copy_step_ = Truncate(GetMappedSize(*cutter_, record_.sheet, GetJobBounds()) + gap);
    copies_across_ = copies.across;
    copies_down_ = copies.down;
}
