// One layer of the canvas: a picture of the window's size that knows which of its parts are out of date.
#pragma once

#include "imaging/graphics_context.h"
#include "platform/system/apart.h"

#include <chrono>
#include <functional>
#include <vector>

inline cairo_rectangle_int_t ToRectangle(const CVX_Rect& area)
{
    return {area.left, area.top, area.Width(), area.Height()};
}

class KeptPicture {
public:
    KeptPicture() = default;
    ~KeptPicture();
    KeptPicture(const KeptPicture&) = delete;
    KeptPicture& operator=(const KeptPicture&) = delete;

    void SetSize(SIZE size); // as fine as the screen; all is out of date when it changes
    void Invalidate(const CVX_Rect& area);
    void InvalidateAll() { Invalidate({0, 0, context.Width(), context.Height()}); }
    bool IsUpToDate() const;
    std::vector<CVX_Rect> GetBoxesToDraw() const; // a few, around all that is out of date and not being drawn apart
    void Shift(POINT by);                         // what comes in at the edges is out of date, and blank

    // Draws what is out of date, with a clip: all at once, or one box after the other, for shapes of many nodes, which
    // take cairo up to a hundred times as long when the clip is more than a box.
    using Drawing = std::function<void(CVX_GraphicsContext&)>;
    void Update(const Drawing& draw);
    void UpdateInBoxes(const Drawing& draw);

    // For drawing that takes long. It goes on in other processes, with the documents as they are now, while the program
    // edits them: what is invalidated meanwhile comes from there too, and stays out of date.
    bool DrawApart(const Drawing& draw); // false when there are no processes to be had
    bool IsDrawnApart() const { return parts_.HasStarted(); }
    CVX_Rect TakeDrawn();   // where something has come
    void EndDrawingApart(); // what hasn't come is out of date

    // What is shown until then: where nothing of the page has been since it was forgotten
    void Forget(); // all
    void FillBlank(const Drawing& draw);

    void CopyTo(CVX_GraphicsContext& target) const; // into its clip

    CVX_GraphicsContext context;

private:
    using Clock = std::chrono::steady_clock;

    void DrawClipped(const cairo_region_t* area, const Drawing& draw);
    void MarkDrawn(const cairo_region_t* area);
    void CopyRows(const CVX_Rect& band, std::byte* pixels) const;
    void PaintDrawn(const cairo_region_t* area);

    cairo_region_t* stale_ = cairo_region_create();
    cairo_region_t* coming_ = cairo_region_create(); // is being drawn apart
    cairo_region_t* blank_ = cairo_region_create();  // of these: where nothing has been seen

    Apart parts_;
    std::vector<CVX_Rect> bands_; // one for each part, as it lay at the start; empty once it was taken
    POINT moved_;                 // since then
    Clock::time_point start_;
    bool has_failed_ = false; // the last time
};
