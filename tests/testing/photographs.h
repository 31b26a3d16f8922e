// Photographs of sheets, made up.
#pragma once

#include "geometry/point.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <algorithm>
#include <cmath>

// Looks at a picture from its middle, turned and from the side.
struct TiltedCamera {
    double degrees = 0, tilt = 0;

    Point ToSheet(Point seen, const CVX_Image& picture) const
    {
        const Point middle = Point(picture.width, picture.height) / 2, at = seen - middle;
        const double angle = degrees * M_PI / 180, depth = 1 + tilt * at.y / picture.height;
        const Point turned = {at.x * std::cos(angle) - at.y * std::sin(angle),
                              at.x * std::sin(angle) + at.y * std::cos(angle)};
        return middle + turned / depth;
    }

    Point ToPhoto(Point on_sheet, const CVX_Image& picture) const
    {
        Point seen = on_sheet;
        for (int step = 0; step < 50; ++step)
            seen += on_sheet - ToSheet(seen, picture);
        return seen;
    }

    CVX_Image Photograph(const CVX_Image& picture) const
    {
        CVX_Image photo;
        photo.Allocate(picture.width, picture.height, 24);
        for (int y = 0; y < photo.height; ++y) {
            uint8_t* out = photo.Row(y);
            for (int x = 0; x < photo.width; ++x, out += 3) {
                const Point at = ToSheet(Point(x, y), picture);
                const uint8_t* in = picture.Row(std::clamp(int(at.y + 0.5), 0, picture.height - 1));
                std::copy_n(in + 4 * std::clamp(int(at.x + 0.5), 0, picture.width - 1), 3, out);
            }
        }
        return photo;
    }
};

// The i-scan mat on a table, with a red spot in its work area
inline CVX_Image DrawIScanMat(double pixels_per_mm, bool all_marks = true, double frame_bottom = 342)
{
    CVX_GraphicsContext context;
    context.Create(int(430 * pixels_per_mm), int(490 * pixels_per_mm), SurfaceKind::Picture);
    context.FillAll(0x707070);
    cairo_scale(context.Cairo(), pixels_per_mm, pixels_per_mm);
    cairo_translate(context.Cairo(), 60, 60);
    context.FillRectF({-12, -12, 319, 384}, 0xFFFFFF);
    std::vector<Point> marks = {{0, 0}, {100, 0}, {200, 0}, {307, 0}, {0, 186}, {307, 186}, {0, 372}, {307, 372}};
    if (all_marks)
        marks.push_back({150, 372});
    for (const Point at : marks)
        context.FillRectF({at.x - 3, at.y - 3, at.x + 3, at.y + 3}, 0);
    context.FillRectF({12, 59, 295, frame_bottom}, 0xA0A0A0);
    context.FillRectF({22 + 200, 69 + 50, 22 + 210, 69 + 60}, 0x0000FF);
    return *context.CreateImage();
}

inline Point FindRedSpot(const CVX_Image& image) // its middle, in parts of the picture
{
    Point sum;
    int count = 0;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            const uint8_t* pixel = image.Row(y) + x * image.BytesPerPixel();
            if (pixel[0] > 200 && pixel[2] < 80) {
                sum += Point((x + 0.5) / image.width, (y + 0.5) / image.height);
                ++count;
            }
        }
    }
    return sum / count;
}
