// The steps of a drag that moves, sizes or turns the selection. Each step starts again from the matrices that were
// saved when the drag began, snaps, and shows the result over the page as it was.
#pragma once

#include "document/objects/object_types.h"
#include "document/project/snap_edges.h"
#include "imaging/graphics_context.h"
#include "platform/system/rect.h"

#include <array>

class CVX_VornControlMatUI;
class CVX_VornPage;

// Lengths are in user units, angles in degrees. It lives for one drag, on one page.
class TransformFeedback {
public:
    TransformFeedback(CVX_VornControlMatUI& canvas, CVX_VornPage& page);
    TransformFeedback(const TransformFeedback&) = delete;
    TransformFeedback& operator=(const TransformFeedback&) = delete;

    const Bounds& GetStartBounds() const { return start_; }

    enum class Way { Free, Horizontal, Vertical, InEighths }; // the last: in multiples of 45 degrees
    void MoveSelectionFeedback(Point top_left, Way way);

    struct Sizing {
        POINT side; // of the handle: -1, 0 or 1 each way
        bool keep_proportions = false;
        bool about_center = false;
    };
    void ScaleSelectionFeedback(Point growth, Sizing sizing); // how far the handle has moved outwards

    enum class Turn { Rotate, SkewHorizontally, SkewVertically };
    void RotateSelectionFeedback(double angle, Turn turn); // anticlockwise

    void PinchSelectionFeedback(Point way, double factor, double angle); // all at once, about its center

    void Draw(CVX_GraphicsContext& context) const; // in internal units

private:
    // The lines of one search, which the next search would overwrite
    struct SnapLines {
        void Keep(const CVX_VornSnapResult& found);

        std::array<CVX_VornSnapLine, 6> lines;
        CVX_VornSnapResult result;
    };

    Point SnapMove(Point top_left);
    Bounds SnapSize(Bounds box, Sizing sizing);
    Bounds Place(Point size, Sizing sizing) const;
    void Restart(EditState state);
    void DrawObjects(CVX_GraphicsContext& context) const;
    bool KeepPicture() const;
    void ResizeTo(const Bounds& box);
    void Show();

    CVX_VornControlMatUI& canvas_;
    CVX_VornPage& page_;
    const Bounds start_;
    SnapLines snapped_, touched_; // what the selection snapped to, and what else it meets there

    // Many objects that are only moved are drawn once, and laid down again with each step.
    bool is_moved_ = false;
    mutable CVX_GraphicsContext picture_;
    mutable double picture_zoom_ = 0;
    mutable Point corner_; // in internal units, from that of the selection
};

// Towards the nearest of eight directions, with the same length. 22.9 degrees still count as level.
Point SnapToEighths(Point way);
