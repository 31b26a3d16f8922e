// Where the marks of a sheet were printed, and where the user has found them.
#pragma once

#include "cutting/catalogue/reg_marks.h"
#include "ui/cut/cut_context.h"

#include <array>
#include <optional>
#include <span>

// As the user sees the sheet in the machine. The page of a horizontal mat lies turned against that.
enum class SheetCorner { TopLeft, TopRight, BottomLeft, BottomRight }; // the first bit is right, the second bottom

// Positions are steps on the page, unless they are called the machine's.
class CVX_VornRegMarkCapture {
public:
    // With the marks as they are laid out now, and with those that the last window of this cut found when a job has
    // run since.
    explicit CVX_VornRegMarkCapture(const CutContext& cut);

    bool IsKnown() const { return known_; } // from the last window
    bool IsAbsolute() const;                // the page has four marks at places of its own

    // As the points of a job are mapped, and back
    Steps ToMachine(Point page) const;
    Point ToPage(Steps machine) const;
    Point TurnToPage(Point way_on_sheet) const; // to the right and down

    Point GetLaidOut(SheetCorner corner) const;
    const std::optional<Point>& GetConfirmed(SheetCorner corner) const { return confirmed_[Index(corner)]; }
    void Confirm(SheetCorner corner, Point at) { confirmed_[Index(corner)] = at; }
    void Forget(SheetCorner corner) { confirmed_[Index(corner)].reset(); }

    // Whether marks that are confirmed lie to each other as they were printed: as far apart, and not mirrored.
    bool LieAsPrinted(std::span<const SheetCorner> marks) const;

    // Where a mark is to be expected. Until `from` is confirmed, the bottom right one is taken to lie at the origin.
    Point Predict(SheetCorner corner, SheetCorner from) const;

    // Corrects the cut that follows. One mark may be unconfirmed: it completes the parallelogram.
    void ApplyRegistration();
    void ApplyFirstMark(SheetCorner corner); // for a machine that finds the others, and computes, by itself

private:
    using Confirmed = std::array<std::optional<Point>, 4>;

    static size_t Index(SheetCorner corner) { return static_cast<size_t>(corner); }
    Point& At(CVX_VornRegMarks::Positions& positions, SheetCorner corner) const;

    const CutContext cut_;
    CVX_VornRegMarks& marks_;
    const bool vertical_;
    bool known_ = false;
    Confirmed confirmed_;
};
