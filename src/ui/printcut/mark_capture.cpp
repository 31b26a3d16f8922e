#include "ui/printcut/mark_capture.h"

#include "cutting/marks/marks_correction.h"
#include "document/project/project.h"

#include <vector>

namespace {

using enum SheetCorner;

constexpr SheetCorner corners[] = {TopLeft, TopRight, BottomLeft, BottomRight};

} // namespace

CVX_VornRegMarkCapture::CVX_VornRegMarkCapture(const CutContext& cut)
    : cut_(cut), marks_(*cut.GetCutter().GetRegMarks()),
      vertical_(cut.project.mat_orientation == MatOrientation::Vertical)
{
    if (const auto* earlier = std::any_cast<Confirmed>(&cut.print_cut.marks); earlier && cut.print_cut.has_run) {
        known_ = true;
        confirmed_ = *earlier;
    }
}

bool CVX_VornRegMarkCapture::IsAbsolute() const
{
    return cut_.project.GetCurrentPage()->regmark_mode == RegMarkMode::Corners;
}

Steps CVX_VornRegMarkCapture::ToMachine(Point page) const
{
    return RoundHalfAway(cut_.GetCutter().MapPoint(page, cut_.record.sheet));
}

Point CVX_VornRegMarkCapture::ToPage(Steps machine) const
{
    const auto map = [&](Point page) { return cut_.GetCutter().MapPoint(page, cut_.record.sheet); };
    const Point zero = map({}), way = ToPoint(machine) - zero;
    return {Dot(way, map({1, 0}) - zero), Dot(way, map({0, 1}) - zero)};
}

Point CVX_VornRegMarkCapture::TurnToPage(Point way) const
{
    return vertical_ ? way : Point{way.y, -way.x};
}

Point& CVX_VornRegMarkCapture::At(CVX_VornRegMarks::Positions& all, SheetCorner corner) const
{
    Point* const upright[] = {&all.top_left, &all.top_right, &all.bottom_left, &all.bottom_right};
    Point* const turned[] = {&all.bottom_left, &all.top_left, &all.bottom_right, &all.top_right};
    return *(vertical_ ? upright : turned)[Index(corner)];
}

Point CVX_VornRegMarkCapture::GetLaidOut(SheetCorner corner) const
{
    return At(marks_.expected, corner);
}

bool CVX_VornRegMarkCapture::LieAsPrinted(std::span<const SheetCorner> marks) const
{
    std::vector<Point> printed, found;
    for (const SheetCorner mark : marks) {
        printed.push_back(GetLaidOut(mark));
        found.push_back(*GetConfirmed(mark));
    }
    return ::LieAsPrinted(printed, found);
}

Point CVX_VornRegMarkCapture::Predict(SheetCorner corner, SheetCorner from) const
{
    if (corner == from || !GetConfirmed(from))
        return ToPage({}) + GetLaidOut(corner) - GetLaidOut(BottomRight);
    return *GetConfirmed(from) + GetLaidOut(corner) - GetLaidOut(from);
}

void CVX_VornRegMarkCapture::ApplyRegistration()
{
    const auto found = [&](size_t index) { return confirmed_[index].value_or(Point()); };
    for (const SheetCorner corner : corners) {
        const size_t index = Index(corner), beside = index ^ 1, above_or_below = index ^ 2, opposite = index ^ 3;
        At(marks_.measured, corner) =
            confirmed_[index].value_or(found(beside) + found(above_or_below) - found(opposite));
    }
    if (IsAbsolute())
        ComputeCorrection(marks_, cut_.GetCutter(), cut_.project, cut_.record.sheet);
    else
        ComputeThreePointCorrection(marks_, cut_.GetCutter(), cut_.record.sheet);
    cut_.print_cut.marks = confirmed_;
}

void CVX_VornRegMarkCapture::ApplyFirstMark(SheetCorner first)
{
    for (const SheetCorner corner : corners)
        At(marks_.measured, corner) = *GetConfirmed(first) + GetLaidOut(corner) - GetLaidOut(first);
}
