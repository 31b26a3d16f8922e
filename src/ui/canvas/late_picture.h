// A picture of what may take long to draw.
#pragma once

#include "document/objects/object.h"
#include "ui/canvas/kept_picture.h"
#include "ui/toolkit/timer.h"

bool TakeLongToDraw(const ObjectLinks& objects);

// Then other processes draw it, as the objects are when they begin, and the window goes on. What changes meanwhile is
// shown a step old, and drawn once more.
class LatePicture {
public:
    explicit LatePicture(CVX_Window& control)
        : LatePicture(control, [&control](const CVX_Rect&) { control.Invalidate(); })
    {
    }
    LatePicture(const CVX_Window& control, std::function<void(const CVX_Rect&)> handler);

    void MarkStale() { picture.InvalidateAll(); }

    // To be shown by a control that is being painted; it is painted again when more has come.
    const CVX_GraphicsContext& Get(SIZE size, const ObjectLinks& objects, const KeptPicture::Drawing& draw_ground,
                                   const KeptPicture::Drawing& draw_objects);

    // Draws what is out of date, here or apart. Where nothing of it has been seen, `draw_ground` stands in.
    void Update(const KeptPicture::Drawing& draw, const KeptPicture::Drawing& draw_ground, bool takes_long);
    void Rest(int milliseconds) { timer_.Once(milliseconds); } // nothing begins apart before
    void Hurry(); // the next Update begins at once, and with all that isn't there

    KeptPicture picture;
    const std::function<void(const CVX_Rect&)> on_drawn; // where; or it is to be painted again

private:
    void OnTime();

    Timer timer_; // while it rests, and while it is drawn apart
};
