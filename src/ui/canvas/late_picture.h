// What a control shows of objects that may take long to draw.
#pragma once

#include "document/objects/object.h"
#include "ui/canvas/kept_picture.h"
#include "ui/toolkit/timer.h"

bool TakeLongToDraw(const ObjectLinks& objects);

// Then other processes draw them as they are now, and the control shows meanwhile what it has shown.
class LatePicture {
public:
    explicit LatePicture(CVX_Window& control) : control_(control) {}

    void MarkStale() { picture_.InvalidateAll(); }

    // To be shown by a control that is being painted; it is painted again when more has come.
    const CVX_GraphicsContext& Get(SIZE size, const ObjectLinks& objects, const KeptPicture::Drawing& draw_ground,
                                   const KeptPicture::Drawing& draw_objects);

private:
    void ShowDrawn();

    CVX_Window& control_;
    KeptPicture picture_;
    Timer timer_{control_, [this] { ShowDrawn(); }}; // while it is drawn apart
};
