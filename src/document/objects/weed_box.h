// A box around objects, and lines that cut the waste inside it into strips that are easy to peel off.
#pragma once

#include "document/objects/group.h"

// Which parts of a line are cut
enum class WeedLineKind : int32_t {
    AroundObjects = 0, // from the edges up to the objects
    InsideObjects = 1,
    ClickedPart = 2, // where the user pointed
    Alternating = 3, // from the edge on, every other part, also in holes of objects
};

struct CVX_WeedLine {
    double x = 0, y = 0; // where the user pointed, in user units
    bool horizontal = true;
    WeedLineKind kind = WeedLineKind::AroundObjects;
    std::vector<double> ends; // of its parts, in pairs along the line, in internal units
};

class CVX_VornObjectWeedBox : public CVX_VornObjectShape {
public:
    using Lines = std::vector<std::unique_ptr<CVX_WeedLine>>;

    bool Build(const ObjectLinks& objects, double margin_x, double margin_y); // in user units; false without bounds
    bool SetMargins(double margin_x, double margin_y);

    // Lines. False when the place lies outside the box.
    bool AddHorizontalLine(double x, double y, WeedLineKind kind);
    bool AddVerticalLine(double x, double y, WeedLineKind kind);
    void ClearLines();
    void RemoveLine(const CVX_WeedLine* line);
    const CVX_WeedLine* FindLine(double x, double y) const; // close to the place
    const Lines& HorizontalLines() const { return horizontal_; }
    const Lines& VerticalLines() const { return vertical_; }

    std::unique_ptr<CVX_VornObjectShape> BuildShape() const; // what is cut; none when that is nothing

    bool outline = true; // the box is cut too

protected:
    void DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                     const CVX_VornColor* stroke) override;

private:
    void ComputeLineSegments(CVX_WeedLine& line) const;
    void AddParts(const Lines& lines, CVX_VornPathList& out) const;

    ObjectLinks objects_; // the caller keeps them while the box is used
    Lines horizontal_, vertical_;
};
