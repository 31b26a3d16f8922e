#include "ui/canvas/late_picture.h"

#include <algorithm>

bool TakeLongToDraw(const ObjectLinks& objects)
{
    constexpr int soon_drawn = 20'000;
    int points = 0;
    const auto count = [&](const auto& self, const CVX_VornObject& object) -> bool {
        points += object.CountOwnPoints();
        const CVX_VornObject* generated = object.GetGeneratedChild();
        return points > soon_drawn || (generated && self(self, *generated)) ||
               std::ranges::any_of(object.Children(), [&](const ObjectPtr& child) { return self(self, *child); });
    };
    return std::ranges::any_of(objects, [&](const CVX_VornObject* object) { return count(count, *object); });
}

const CVX_GraphicsContext& LatePicture::Get(SIZE size, const ObjectLinks& objects,
                                            const KeptPicture::Drawing& draw_ground,
                                            const KeptPicture::Drawing& draw_objects)
{
    constexpr int look_again = 15; // milliseconds
    picture_.SetSize(size);
    if (picture_.IsUpToDate() || picture_.IsDrawnApart())
        return picture_.context;
    const auto draw = [&](CVX_GraphicsContext& context) {
        draw_ground(context);
        draw_objects(context);
    };
    if (TakeLongToDraw(objects)) {
        picture_.FillBlank(draw_ground);
        if (picture_.DrawApart(draw)) {
            timer_.Repeat(look_again);
            return picture_.context;
        }
    }
    picture_.Update(draw);
    return picture_.context;
}

void LatePicture::ShowDrawn()
{
    const CVX_Rect area = picture_.TakeDrawn();
    if (!picture_.IsDrawnApart())
        timer_.Stop();
    if (!area.IsEmpty() || !picture_.IsDrawnApart())
        control_.Invalidate();
}
