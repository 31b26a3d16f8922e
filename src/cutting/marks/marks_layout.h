// The registration marks of a page as shapes: where they lie, and how they are shown, printed and exported.
#pragma once

#include "cutting/marks/marks_area.h"
#include "document/objects/object.h"

// The shapes lie on no page. Corner marks carry the number by which they are read as their name, where there is one.
class CVX_VornRegMarksLayout {
public:
    explicit operator bool() const { return !GetShapes().empty(); }

    // Red where they don't fit into the room that there is, in inches
    void DrawOnCanvas(CVX_GraphicsContext& context, const std::optional<Bounds>& room = {}) const;
    void DrawForPrint(CVX_GraphicsContext& context) const;
    // Two lines of an inch, two inches outside the area
    void DrawGuideLines(CVX_GraphicsContext& context, const CVX_VornProject& project) const;

    ObjectLinks GetShapes() const;               // all that a machine looks for, as they are exported
    bool FitsInRect(const Bounds& inches) const; // the corner marks and the bar

    ObjectPtr top_left, top_right, bottom_left, bottom_right; // those that the type has
    std::vector<ObjectPtr> top_segments, bottom_segments, left_segments, right_segments;
    ObjectPtr bar; // of OPOS XY
    ObjectPtr feed_arrow;
    Bounds area; // whose corners the marks take, in inches
};

// Also leaves in `marks` what drivers and dialogs need: the area, the expected positions and the segment spacing.
// Without marks when they are to go around a design and there is none.
CVX_VornRegMarksLayout LayoutRegMarks(CVX_VornRegMarks& marks, const CVX_VornCutter& cutter,
                                      const CVX_VornProject& project, const CVX_VornPage& page);
CVX_VornRegMarksLayout LayoutRegMarks(const CVX_VornProject& project, const CVX_VornPage& page); // the current cutter's

// The page keeps where its marks and its design lie now, as they go onto a sheet. False when they lay there at the last
// one too.
bool NotePrintedMarks(CVX_VornPage& page, bool selection_only = false);
// Whether the latest layout meets the sheet that was printed last, if any. Marks around a design move with it.
bool MeetPrintedSheet(const CVX_VornRegMarks& marks, const CVX_VornPage& page);
// Whether the design, or its selection, would be cut where it is on that sheet. What was deleted, added or united since
// is no matter.
bool DesignLiesAsPrinted(const CVX_VornRegMarks& marks, const CVX_VornPage& page, bool selection_only = false);
