#include "operations/blur_trace.h"

#include "document/objects/group.h"
#include "geometry/curve_fitting.h"
#include "imaging/filters/neighborhood_filters.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <algorithm>
#include <array>
#include <unordered_map>

// One pixel is one internal unit.
static std::unique_ptr<CVX_Image> RenderBlurred(const ObjectLinks& objects, Point origin, Point size)
{
    constexpr double MostPixels = 100e6;
    CVX_GraphicsContext context;
    if (!(size.x * size.y <= MostPixels) || !context.Create(int(size.x), int(size.y), SurfaceKind::Picture))
        return nullptr;
    context.FillAll(0xFFFFFF);
    cairo_translate(context.Cairo(), -origin.x, -origin.y);
    const CVX_VornColor black = CVX_VornColor::FromColorRef(0);
    for (CVX_VornObject* object : objects)
        object->Draw(context, DrawStrokes | DrawFills | FillWithColor | StrokeWithColor, &black, &black);
    std::unique_ptr<CVX_Image> picture = context.CreateImage();
    return picture && CVX_ImageFilterGaussianBlur().Apply(*picture) ? std::move(picture) : nullptr;
}

// Where the picture is half dark, to a small part of a pixel: black and white pixels alone would give facets. Each cell
// between four pixels has the pieces of the contours that cross it.
static std::vector<std::vector<Point>> FindHalfDark(const CVX_Image& picture)
{
    constexpr double Level = 128.5;
    const auto width = static_cast<size_t>(picture.width), height = static_cast<size_t>(picture.height);
    const auto gray_at = [&](size_t pixel) { return picture.pixels.data()[pixel * picture.BytesPerPixel()]; };

    std::unordered_map<size_t, size_t> next; // from side to side: 2 * pixel to its right neighbor, + 1 to the lower one
    for (size_t y = 0; y + 1 < height; ++y) {
        for (size_t x = 0; x + 1 < width; ++x) {
            const size_t pixel = y * width + x;
            const std::array corners = {pixel, pixel + 1, pixel + width + 1, pixel + width};
            const std::array sides = {2 * pixel, 2 * (pixel + 1) + 1, 2 * (pixel + width), 2 * pixel + 1};
            const auto is_dark = [&](size_t corner) { return gray_at(corners[corner % 4]) < Level; };
            for (size_t from = 0; from < 4; ++from) {
                if (!is_dark(from) || is_dark(from + 1))
                    continue;
                size_t to = from + 1;
                while (!is_dark(to + 1))
                    ++to;
                next[sides[from]] = sides[to % 4];
            }
        }
    }

    const auto place_of = [&](size_t side) {
        const size_t pixel = side / 2, other = pixel + (side % 2 ? width : 1);
        const double part = (Level - gray_at(pixel)) / (gray_at(other) - gray_at(pixel));
        return Point{0.5 + static_cast<double>(pixel % width) + (side % 2 ? 0 : part),
                     0.5 + static_cast<double>(pixel / width) + (side % 2 ? part : 0)};
    };
    std::vector<std::vector<Point>> contours;
    while (!next.empty()) {
        std::vector<Point>& contour = contours.emplace_back();
        for (auto at = next.begin(); at != next.end();) {
            contour.push_back(place_of(at->first));
            const size_t to = at->second;
            next.erase(at);
            at = next.find(to);
        }
    }
    return contours;
}

// Without the small steps that 256 shades leave
static std::vector<Point> Smoothed(const std::vector<Point>& contour)
{
    std::vector<Point> smooth;
    const size_t count = contour.size();
    for (size_t i = 0; i < count; ++i) {
        Point sum;
        for (const auto& [offset, weight] : {std::pair(0, 6), {1, 4}, {count - 1, 4}, {2, 1}, {count - 2, 1}})
            sum += contour[(i + offset) % count] * weight;
        smooth.push_back(sum / 16);
    }
    return smooth;
}

// Where a curve through the points can begin and end without a corner
static ptrdiff_t FindStraightest(const std::vector<Point>& contour)
{
    constexpr size_t Reach = 4;
    const size_t count = contour.size();
    const auto turn_at = [&](size_t i) {
        const Point way = contour[(i + Reach) % count] - contour[i],
                    before = contour[i] - contour[(i + count - Reach) % count];
        return Length(Normalized(way) - Normalized(before));
    };
    size_t best = 0;
    for (size_t i = 1; i < count; ++i) {
        if (turn_at(i) < turn_at(best))
            best = i;
    }
    return static_cast<ptrdiff_t>(best);
}

ObjectPtr CVX_VornObjectUtilsBlurTrace::Trace() const
{
    constexpr double Margin = 50, SquaredError = 0.01;
    constexpr size_t FewestPoints = 8;
    const Bounds bounds = GetObjectsBoundsRect(Sources()).value_or(Bounds());
    const Point origin = {std::trunc(bounds.left - Margin), std::trunc(bounds.top - Margin)};
    const auto picture = RenderBlurred(Leaves(), origin, {bounds.Width() + 2 * Margin, bounds.Height() + 2 * Margin});
    if (!picture)
        return nullptr;

    auto outline = std::make_unique<CVX_VornObjectShape>();
    for (const std::vector<Point>& contour : FindHalfDark(*picture)) {
        if (contour.size() < FewestPoints)
            continue;
        std::vector<Point> points = Smoothed(contour);
        std::ranges::rotate(points, points.begin() + FindStraightest(points));
        points.push_back(points.front());
        if (std::unique_ptr<CVX_VornSubpath> fitted = FitFreehandPoints(points, SquaredError)) {
            fitted->Close();
            outline->Path().AddSubpath(std::move(fitted));
        }
    }
    if (outline->Path().Subpaths().empty())
        return nullptr;
    outline->TransformGeometry(Translation(origin), StoreMatrix);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->AddChild(std::move(outline));
    return group;
}
