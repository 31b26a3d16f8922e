// What a dragged selection snaps to: the grid, guide lines, and the edges of other objects.
#pragma once

#include "foundation/flags.h"
#include "geometry/point.h"

#include <cstdint>
#include <vector>

class CVX_GraphicsContext;
class CVX_VornGuidelineList;
class CVX_VornPage;

// A vertical line has its position on the x axis, a horizontal one on the y axis. In internal units.
struct CVX_VornSnapLine {
    double position = 0;
    double start = 0, end = 0;
};

// The lines belong to the CVX_VornSnapEdges that found them, and last until its next search or change.
struct CVX_VornSnapResult {
    const CVX_VornSnapLine* left = nullptr;
    const CVX_VornSnapLine* center_x = nullptr;
    const CVX_VornSnapLine* right = nullptr;
    const CVX_VornSnapLine* top = nullptr;
    const CVX_VornSnapLine* center_y = nullptr;
    const CVX_VornSnapLine* bottom = nullptr;
};

// The preferences set these.
struct CVX_VornSnapOptions {
    double distance = 10;   // in internal units; the canvas lessens it as one zooms in
    double grid_step = 0.5; // in user units
    bool to_grid = false, to_guidelines = false, to_object_centers = false, to_sub_layers = false;
};
inline CVX_VornSnapOptions SnapOptions;

class CVX_VornSnapEdges {
public:
    enum class Edge : uint32_t { Left = 1, Top = 2, Right = 4, Bottom = 8 };
    using enum Edge;

    explicit CVX_VornSnapEdges(const CVX_VornGuidelineList& guidelines) : guidelines_(guidelines) {}

    void Clear();
    void BuildFromPage(const CVX_VornPage& page); // from the visible objects that aren't selected

    const CVX_VornSnapLine* FindNearest(const std::vector<CVX_VornSnapLine>& lines, double coordinate) const;
    int SnapRect(const Bounds& rectangle, Flags<Edge> edges, CVX_VornSnapResult& out); // says how many lines it found
    // Returns how many lines it drew; the extent is in internal units.
    int DrawSnapLines(const Bounds& selection, const CVX_VornSnapResult& result, CVX_GraphicsContext& context,
                      Bounds& out_extent) const;

    std::vector<CVX_VornSnapLine> vertical, horizontal; // sorted by position

private:
    void AddEdges(const Bounds& bounds);

    const CVX_VornGuidelineList& guidelines_;
    CVX_VornSnapLine scratch_vertical_, scratch_horizontal_; // given out for the grid and guide lines
};
