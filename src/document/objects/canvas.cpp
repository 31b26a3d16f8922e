#include "document/objects/canvas.h"

// The record

namespace {

// The other side follows when the sides shall keep their proportion. A side of 0 has none to keep.
void ChangeSide(double& side, double& other_side, double value, bool keep_ratio)
{
    if (keep_ratio && side > 0)
        other_side *= value / side;
    side = value;
}

} // namespace

CVX_VornCanvasRecord::CVX_VornCanvasRecord()
{
    fill_color.SetRgb(0.9, 0.9, 0.9);
}

void CVX_VornCanvasRecord::SetWidth(double new_width)
{
    if (new_width == width)
        return;
    ChangeSide(width, height, new_width, keep_ratio);
    ++change_count;
}

void CVX_VornCanvasRecord::SetHeight(double new_height)
{
    if (new_height == height)
        return;
    ChangeSide(height, width, new_height, keep_ratio);
    ++change_count;
}

double CVX_VornCanvasRecord::SetRotation(double angle)
{
    const double old_rotation = rotation;
    if (!std::isfinite(angle))
        return old_rotation;
    double turned = std::fmod(angle, 360);
    if (turned < 0)
        turned += 360;
    if (turned >= 360) // it was less than a double can tell from 0
        turned = 0;
    if (turned != rotation) {
        rotation = turned;
        ++change_count;
    }
    return old_rotation;
}

void CVX_VornCanvasRecord::CopyFrom(const CVX_VornCanvasRecord& other)
{
    const int32_t changes = change_count;
    *this = other;
    change_count = changes + 1;
}

// The object

void CVX_VornObjectCanvas::ApplyCanvasRecord(const CVX_VornCanvasRecord& new_record)
{
    record_.CopyFrom(new_record);
    if (applied_angle_ != 0)
        RotateAboutCenter(-std::exchange(applied_angle_, 0));
    SetKeepAspectRatio(record_.keep_ratio);
    SetSize(record_.width, record_.height);
    SetPosition(record_.x, record_.y);
    if (record_.rotation != 0) {
        RotateAboutCenter(record_.rotation);
        applied_angle_ = record_.rotation;
    }
    SetFillType(record_.use_fill_color ? FillType::Color : FillType::None);
    if (record_.use_fill_color)
        SetFillColor(record_.fill_color);
}

void CVX_VornObjectCanvas::CopyOwnFields(const CVX_VornObject& source, CloneFlags flags)
{
    CVX_VornObjectGroup::CopyOwnFields(source, flags);
    const auto& canvas = static_cast<const CVX_VornObjectCanvas&>(source);
    record_ = canvas.record_;
    applied_angle_ = canvas.applied_angle_;
}
