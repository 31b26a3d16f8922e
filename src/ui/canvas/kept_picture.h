// One layer of the canvas: a picture of the window's size that knows which of its parts are out of date.
#pragma once

#include "imaging/graphics_context.h"

#include <functional>

class KeptPicture {
public:
    KeptPicture() = default;
    ~KeptPicture() { cairo_region_destroy(stale_); }
    KeptPicture(const KeptPicture&) = delete;
    KeptPicture& operator=(const KeptPicture&) = delete;

    void SetSize(SIZE size); // as fine as the screen; all is out of date when it changes
    void Invalidate(const CVX_Rect& area);
    void InvalidateAll() { Invalidate({0, 0, context.Width(), context.Height()}); }
    bool IsUpToDate() const { return context.Surface() && cairo_region_is_empty(stale_); }
    bool IsAllStale() const; // nothing of it can be kept
    void Shift(POINT by);    // what comes in at the edges is out of date

    // Draws what is out of date, with a clip: all at once, or each strip by itself, for drawing whose cost grows with
    // the box around the clip.
    using Drawing = std::function<void(CVX_GraphicsContext&)>;
    void Update(const Drawing& draw);
    void UpdateInStrips(const Drawing& draw);

    void CopyTo(CVX_GraphicsContext& target) const; // into its clip

    CVX_GraphicsContext context;

private:
    void DrawClipped(int first_rectangle, int end_rectangle, const Drawing& draw);
    void Validate();

    cairo_region_t* stale_ = cairo_region_create();
};
