/*
 * Hands out a picture that is drawn at once when the objects are simple, and otherwise in other
 * processes while a timer collects what is ready. Get brings the size up to date and starts the
 * drawing; OnTime reports through on_drawn each area that has come. Until then the picture shows
 * older content, or just the ground.
 */
#include "ui/canvas/late_picture.h"

#include <algorithm>

bool TakeLongToDraw(const ObjectLinks& objects)
{
    constexpr int soon_drawn = 20'000;
    int points = 0;
    const auto count = [&](const auto& self, const CVX_VornObject& object) -> bool {
        // The sum runs over all objects and stops once it is past the limit: three of 8,000 points
        // pass it at the third, with 24,000.
        points += object.CountOwnPoints();
        const CVX_VornObject* generated = object.GetGeneratedChild();
        return points > soon_drawn || (generated && self(self, *generated)) ||
               std::ranges::any_of(object.Children(), [&](const ObjectPtr& child) { return self(self, *child); });
    };
    return std::ranges::any_of(objects, [&](const CVX_VornObject* object) { return count(count, *object); });
}

LatePicture::LatePicture(const CVX_Window& control, std::function<void(const CVX_Rect&)> handler)
    : on_drawn(std::move(handler)), timer_(control, [this] { OnTime(); })
{
}

const CVX_GraphicsContext& LatePicture::Get(SIZE size, const ObjectLinks& objects,
                                            const KeptPicture::Drawing& draw_ground,
                                            const KeptPicture::Drawing& draw_objects)
{
    const auto draw = [&](CVX_GraphicsContext& context) {
        draw_ground(context);
        draw_objects(context);
    };
    picture.SetSize(size);
    if (!picture.IsUpToDate())
        Update(draw, draw_ground, TakeLongToDraw(objects));
    return picture.context;
}

void LatePicture::Update(const KeptPicture::Drawing& draw, const KeptPicture::Drawing& draw_ground, bool takes_long)
{
    constexpr int look_again = 15; // milliseconds
    if (takes_long) {
        picture.FillBlank(draw_ground);
        // A drawing is under way; what was invalidated since waits in stale_ until it ends.
        if (timer_.IsRunning())
            return;
        if (picture.DrawApart(draw))
            return timer_.Repeat(look_again);
    }
    // Also reached when no processes could be had: DrawApart has then put everything back into
    // stale_.
    picture.UpdateInBoxes(draw);
}

void LatePicture::Hurry()
{
    timer_.Stop();
    picture.EndDrawingApart();
}

void LatePicture::OnTime()
{
    const CVX_Rect drawn = picture.TakeDrawn();
    // Stopped before on_drawn is called, or the next Update would take the drawing for still
    // running and return.
    if (!picture.IsDrawnApart())
        timer_.Stop();
    // The processes are done but something was invalidated meanwhile or failed, so the whole
    // picture is reported.
    const bool has_more = !picture.IsDrawnApart() && !picture.IsUpToDate();
    if (has_more)
        on_drawn({0, 0, picture.context.Width(), picture.context.Height()});
    else if (!drawn.IsEmpty())
        on_drawn(drawn);
}
