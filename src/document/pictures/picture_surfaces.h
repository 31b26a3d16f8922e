// A decoded picture in the sizes that drawing has needed so far. A photograph has many times the pixels that the screen
// shows of it.
#pragma once

#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <map>
#include <memory>

// A scale is the size of a picture's pixel on the surface that it is drawn on.
class PictureSurfaces {
public:
    const CVX_GraphicsContext* Find(double scale); // null when the picture must be added
    // Perhaps it was halved already, so often. Null without memory for it.
    const CVX_GraphicsContext* Add(CVX_Image picture, double scale, int halvings = 0);

    // What is known of a picture from reading it: as many pixels as a screen shows, until it is drawn. The full width
    // tells how often it was halved before.
    void Keep(CVX_Image picture, int full_width = 0);
    const CVX_GraphicsContext* AddKept(double scale); // null unless there is one, and fine enough

    bool IsEnoughFor(double scale) const; // or nothing more is to be had
    void TakeFrom(PictureSurfaces& others);

    const CVX_GraphicsContext* GetFinest() const
    {
        return by_halvings_.empty() ? nullptr : begin(by_halvings_)->second.get();
    }

    bool can_load = true; // its file could be read when it was last tried

private:
    CVX_Image kept_;
    int kept_halvings_ = 0;
    std::map<int, std::unique_ptr<CVX_GraphicsContext>> by_halvings_; // how often width and height were halved
    int finest_ = 0;                                                  // more for pictures that are too large
};
