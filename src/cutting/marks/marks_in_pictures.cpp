#include "cutting/marks/marks_in_pictures.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "foundation/user_folders.h"
#include "geometry/plane.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/codecs/image_png.h"
#include "platform/system/text.h"

#include <algorithm>
#include <map>
#include <opencv2/imgproc.hpp>

namespace {

using Quad = std::array<cv::Point2f, 4>; // clockwise from the top left
using Points = std::vector<cv::Point2f>;
using Contour = std::vector<cv::Point>;

// Red, green, blue. It may share the pixels of the picture, and is only read.
cv::Mat ToMatrix(const CVX_Image& image)
{
    const cv::Mat pixels(image.height, image.width, CV_8UC(image.BytesPerPixel()), const_cast<uint8_t*>(image.Row(0)));
    if (pixels.channels() == 3)
        return pixels;
    cv::Mat colors;
    cv::cvtColor(pixels, colors, pixels.channels() == 1 ? cv::COLOR_GRAY2RGB : cv::COLOR_RGBA2RGB);
    return colors;
}

cv::Mat ToGray(const cv::Mat& colors)
{
    cv::Mat gray;
    cv::cvtColor(colors, gray, cv::COLOR_RGB2GRAY);
    return gray;
}

bool Write(const cv::Mat& colors, const CVX_FilePath& file)
{
    CVX_Image image;
    if (!image.Allocate(colors.cols, colors.rows, 24))
        return false;
    colors.copyTo(cv::Mat(colors.size(), CV_8UC3, image.Row(0)));
    const auto is = [extension = file.GetExtension()](const wchar_t* kind) {
        return EqualsIgnoreCase(extension, kind);
    };
    if (is(L"jpg") || is(L"jpeg"))
        return WriteJpegFile(image, file, {.quality = 95});
    return is(L"png") ? WritePngFile(image, file) : is(L"bmp") && WriteBmp24(image, file);
}

// The transform that makes a rectangle of that size of the corners, once they are multiplied by their scale
cv::Mat Straightening(Quad corners, double corner_scale, cv::Size2d size)
{
    for (cv::Point2f& corner : corners)
        corner *= corner_scale;
    const auto width = static_cast<float>(size.width), height = static_cast<float>(size.height);
    const Quad rectangle = {{{0, 0}, {width, 0}, {width, height}, {0, height}}};
    return cv::getPerspectiveTransform(corners.data(), rectangle.data());
}

cv::Size Truncated(cv::Size2d size)
{
    return {static_cast<int>(size.width), static_cast<int>(size.height)};
}

cv::Mat Warp(const cv::Mat& picture, const cv::Mat& transform, cv::Size size)
{
    cv::Mat warped;
    cv::warpPerspective(picture, warped, transform, size);
    return warped;
}

cv::Mat Shrunk(const cv::Mat& picture, double factor)
{
    cv::Mat result;
    cv::resize(picture, result, Truncated({picture.cols / factor + 0.5, picture.rows / factor + 0.5}));
    return result;
}

std::vector<Contour> FindContours(const cv::Mat& binary)
{
    std::vector<Contour> contours;
    cv::findContours(binary, contours, cv::RETR_LIST, cv::CHAIN_APPROX_SIMPLE);
    return contours;
}

Contour Simplified(const Contour& contour, double part_of_length)
{
    Contour corners;
    cv::approxPolyDP(contour, corners, part_of_length * cv::arcLength(contour, true), true);
    return corners;
}

// In millimeters, on the i-scan mat
constexpr double frame_side = 283, work_area_inset = 10;

// The i-scan mat has small black squares along its edges. Between the outermost ones lies a frame around the work area.
class CVX_VornIScanProcessor {
public:
    cv::Mat ReadWorkArea(const cv::Mat& photo) // empty when something isn't found
    {
        if (!FindPage(ToGray(photo)) || !FindMarkLines() || !FindCorners())
            return {};
        const cv::Mat straight = Warp(photo, page_transform_, photo.size());
        return Warp(straight, Straightening(outer_marks_, page_scale_, mat_size), Truncated(mat_size))(work_area_);
    }

private:
    static constexpr double mm = 72 / 25.4; // in pixels of the mat's picture
    inline static const cv::Size2d mat_size = {307 * mm, 372 * mm};

    struct Edge {
        bool upright, at_start;
        float stray;        // marks further aside from the first one belong to something else
        size_t least, most; // of marks
    };

    bool FindPage(cv::Mat gray);
    bool FindMarkLines();
    bool FitEdge(const Edge& edge, Points& marks);
    bool FindCorners();

    double page_scale_ = 1;  // from the page to the photograph
    cv::Mat page_;           // the mat alone, straight and gray
    cv::Mat page_transform_; // straightens the photograph
    Quad outer_marks_;       // on the page
    cv::Rect work_area_;     // in the mat's picture
};

// The mat is the largest outline with four corners.
bool CVX_VornIScanProcessor::FindPage(cv::Mat gray)
{
    constexpr double most_rows = 1500, search_rows = 500, least_area = 10;
    if (gray.rows > most_rows) {
        page_scale_ = gray.rows / most_rows;
        gray = Shrunk(gray, page_scale_);
    }
    const double small_scale = gray.rows / search_rows;
    cv::Mat blurred, edges;
    cv::GaussianBlur(Shrunk(gray, small_scale), blurred, {5, 5}, 0);
    cv::Canny(blurred, edges, 30, 50);

    Contour best;
    double best_area = 0;
    for (const Contour& contour : FindContours(edges)) {
        const double area = cv::contourArea(contour);
        if (area < least_area || area <= best_area)
            continue;
        if (Contour corners = Simplified(contour, 0.02); corners.size() == 4) {
            best = std::move(corners);
            best_area = area;
        }
    }
    if (best.empty())
        return false;

    const auto furthest = [&](cv::Point direction) {
        return cv::Point2f(std::ranges::max(best, {}, [&](cv::Point point) { return point.dot(direction); })) *
               small_scale;
    };
    const Quad corners = {furthest({-1, -1}), furthest({1, -1}), furthest({1, 1}), furthest({-1, 1})};
    const auto side = [&](int from, int to) { return cv::norm(corners[to] - corners[from]); };
    const cv::Size2d size = {std::max(side(0, 1), side(3, 2)), std::max(side(0, 3), side(1, 2))};
    if (Truncated(size).empty())
        return false;
    page_ = Warp(gray, Straightening(corners, 1, size), Truncated(size));
    page_transform_ = Straightening(corners, page_scale_, size * page_scale_);
    return true;
}

bool CVX_VornIScanProcessor::FindMarkLines()
{
    constexpr double darkest_paper = 80, least_area = 20;
    cv::Mat dark;
    cv::threshold(page_, dark, darkest_paper, 255, cv::THRESH_BINARY_INV);
    Points centers;
    for (const Contour& contour : FindContours(dark)) {
        if (cv::contourArea(contour) < least_area)
            continue;
        if (const Contour corners = Simplified(contour, 0.1); corners.size() == 4 && cv::isContourConvex(corners)) {
            const cv::Moments moments = cv::moments(contour);
            centers.emplace_back(moments.m10 / moments.m00, moments.m01 / moments.m00);
        }
    }

    Points left = centers, right = centers, top = centers, bottom = centers;
    if (!FitEdge({.upright = true, .at_start = true, .stray = 10, .least = 3, .most = 4}, left) ||
        !FitEdge({.upright = true, .at_start = false, .stray = 10, .least = 3, .most = 3}, right) ||
        !FitEdge({.upright = false, .at_start = true, .stray = 5, .least = 4, .most = 4}, top) ||
        !FitEdge({.upright = false, .at_start = false, .stray = 10, .least = 3, .most = 3}, bottom))
        return false;
    outer_marks_ = {left.front(), right.front(), right.back(), bottom.front()};
    return true;
}

// Keeps the marks of the edge, in order along it, and draws the line through them into the page.
bool CVX_VornIScanProcessor::FitEdge(const Edge& edge, Points& marks)
{
    constexpr float border = 100;       // in which marks are sought
    constexpr double most_off_line = 3; // pixels
    const auto along = edge.upright ? &cv::Point2f::y : &cv::Point2f::x;
    const auto across = edge.upright ? &cv::Point2f::x : &cv::Point2f::y;
    const int length = edge.upright ? page_.rows : page_.cols, width = edge.upright ? page_.cols : page_.rows;

    std::erase_if(marks, [&](cv::Point2f mark) {
        const bool at_start = mark.*across < border;
        return edge.at_start ? !at_start : at_start || mark.*across <= width - border;
    });
    if (marks.empty())
        return false;
    std::ranges::stable_sort(marks, {}, along);
    std::erase_if(marks, [&, first = marks.front()](cv::Point2f mark) {
        return std::abs(mark.*across - first.*across) >= edge.stray;
    });
    if (marks.size() < edge.least || marks.size() > edge.most || marks.front().*along == marks.back().*along)
        return false;

    std::vector<double> alongs, acrosses;
    for (const cv::Point2f mark : marks) {
        alongs.push_back(mark.*along);
        acrosses.push_back(mark.*across);
    }
    const std::vector<double> fitted = FitLinearRegression(alongs, acrosses);
    if (!std::ranges::equal(fitted, acrosses, [](double a, double b) { return std::abs(a - b) <= most_off_line; }))
        return false;

    const double slope = (fitted.back() - fitted.front()) / (alongs.back() - alongs.front());
    const auto on_line = [&](int at) {
        const int aside = cvRound(fitted.front() + slope * (at - alongs.front()));
        return edge.upright ? cv::Point(aside, at) : cv::Point(at, aside);
    };
    cv::line(page_, on_line(0), on_line(length), 0);
    return true;
}

// Of the frame: in each of the places where they can be, the one furthest from the middle.
bool CVX_VornIScanProcessor::FindCorners()
{
    constexpr int box = 73, left = 14, right = 792, top = 144, bottom = 918;
    const cv::Point2f middle = {439, 567};
    const cv::Mat mat = Warp(page_, Straightening(outer_marks_, 1, mat_size), Truncated(mat_size));
    cv::Mat mask = cv::Mat::zeros(mat.size(), CV_8U);
    for (const cv::Point place : {cv::Point(left, top), {right, top}, {left, bottom}, {right, bottom}})
        mask(cv::Rect(place, cv::Size(box, box))) = 255;
    Points features;
    cv::goodFeaturesToTrack(mat, features, 40, 0.1, 5 * mm, mask);

    const auto find_in = [&](int x, int y) {
        std::optional<cv::Point2f> best;
        for (const cv::Point2f feature : features) {
            if (cv::Rect(x, y, box, box).contains(feature) &&
                (!best || cv::norm(feature - middle) > cv::norm(*best - middle)))
                best = feature;
        }
        return best;
    };
    const auto top_right = find_in(right, top), bottom_left = find_in(left, bottom),
               bottom_right = find_in(right, bottom);
    if (!top_right || !bottom_left || !bottom_right)
        return false;

    // Something else may look like a corner, and the picture would lie beside what was photographed.
    constexpr double side = frame_side * mm, most_off = 2 * mm;
    const cv::Point2f along = *bottom_right - *bottom_left, upright = *bottom_right - *top_right;
    if (cv::norm(along - cv::Point2f(side, 0)) > most_off || cv::norm(upright - cv::Point2f(0, side)) > most_off)
        return false;

    constexpr double inset = work_area_inset * mm;
    const cv::Size frame = Truncated({bottom_right->x - bottom_left->x, bottom_right->y - top_right->y});
    work_area_ = {cv::Point(static_cast<int>(bottom_left->x + inset), static_cast<int>(top_right->y + inset)),
                  Truncated({frame.width - 2 * inset, frame.height - 2 * inset})};
    return true;
}

} // namespace

ObjectPtr ReadIScanImage(const CVX_Image& photo)
try {
    if (photo.IsEmpty())
        return nullptr;
    const cv::Mat work_area = CVX_VornIScanProcessor().ReadWorkArea(ToMatrix(photo));
    const CVX_FilePath file = GetTempFilePath(L"iscan.png", true);
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (work_area.empty() || !Write(work_area, file) || !image->SetPictureFromFile(file))
        return nullptr;

    constexpr double side = (frame_side - 2 * work_area_inset) / 25.4, margin = 20 / 25.4;
    image->SetSize(side, side);
    image->SetPosition(margin, margin);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->AddChild(std::move(image));
    return group;
} catch (const cv::Exception&) {
    return nullptr;
}

bool FindStrongestCorner(const CVX_Image& image, Point& corner)
try {
    if (image.IsEmpty())
        return false;
    cv::Mat_<float> response;
    cv::cornerHarris(ToGray(ToMatrix(image)), response, 7, 5, 0.05);
    cv::normalize(response, response, 0, 255, cv::NORM_MINMAX);
    const auto level = [](float value) { return static_cast<int>(value); };
    const float* first = response[0];
    const float* strongest = std::ranges::max_element(first, first + response.total(), {}, level);
    if (level(*strongest) <= 200)
        return false;
    const auto [row, column] = std::div(strongest - first, std::ptrdiff_t{response.cols});
    corner = {static_cast<double>(column), static_cast<double>(row)};
    return true;
} catch (const cv::Exception&) {
    return false;
}

namespace {

// The ink that hangs together with what lies at a place, or next to it
std::vector<cv::Point> GetMarkAt(const cv::Mat& gray, Point place)
{
    constexpr double reach = 10;
    cv::Mat binary, labels;
    cv::threshold(gray, binary, 0, 255, cv::THRESH_BINARY_INV | cv::THRESH_OTSU);
    cv::connectedComponents(binary, labels);
    std::vector<cv::Point> ink;
    cv::findNonZero(binary, ink);
    const auto distance = [&](cv::Point dot) { return Distance(Point(dot.x, dot.y), place); };
    const auto nearest = std::ranges::min_element(ink, {}, distance);
    if (nearest == ink.end() || distance(*nearest) > reach)
        return {};
    const int mark = labels.at<int>(*nearest);
    std::erase_if(ink, [&](cv::Point dot) { return labels.at<int>(dot) != mark; });
    return ink;
}

// How much of the ink lies at each place of an axis
class InkProfile {
public:
    InkProfile(const std::vector<cv::Point>& ink, Point from, Point axis)
    {
        for (const cv::Point dot : ink)
            ++amounts_[cvRound(Dot(Point(dot.x, dot.y) - from, axis))];
    }

    double GetSharpness() const
    {
        double sum = 0;
        for (const auto& [place, amount] : amounts_)
            sum += amount * amount;
        return sum;
    }

    std::optional<double> FindMiddleOfLine() const // the band with the most ink
    {
        constexpr int thinnest = 3, thickest = 40;
        double most = 0;
        for (const auto& [place, amount] : amounts_)
            most = std::max(most, amount);
        const auto is_dense = [most](const auto& entry) { return entry.second > 0.7 * most; };
        const auto first = std::ranges::find_if(amounts_, is_dense);
        const auto last = std::find_if(amounts_.rbegin(), amounts_.rend(), is_dense);
        if (first == amounts_.end() || last->first - first->first + 1 < thinnest ||
            last->first - first->first + 1 > thickest)
            return std::nullopt;
        return (first->first + last->first) / 2.0;
    }

private:
    std::map<int, double> amounts_;
};

} // namespace

Point FindMiddleOfCorner(const CVX_Image& image, Point corner)
try {
    if (image.IsEmpty())
        return corner;
    const std::vector<cv::Point> mark = GetMarkAt(ToGray(ToMatrix(image)), corner);
    const auto get_axis = [](double degrees) {
        return Point{std::cos(degrees * CV_PI / 180), std::sin(degrees * CV_PI / 180)};
    };
    // The sheet may lie askew: along its lines, the ink lies in the fewest places.
    constexpr double most_turned = 20, step = 0.5;
    double turned = 0, sharpest = 0;
    for (double degrees = -most_turned; degrees <= most_turned; degrees += step) {
        const double sharpness = InkProfile(mark, corner, get_axis(degrees)).GetSharpness() +
                                 InkProfile(mark, corner, get_axis(degrees + 90)).GetSharpness();
        if (sharpness > sharpest) {
            sharpest = sharpness;
            turned = degrees;
        }
    }
    const Point across = get_axis(turned), down = get_axis(turned + 90);
    const std::optional<double> x = InkProfile(mark, corner, across).FindMiddleOfLine(),
                                y = InkProfile(mark, corner, down).FindMiddleOfLine();
    return x && y ? corner + across * *x + down * *y : corner;
} catch (const cv::Exception&) {
    return corner;
}

bool RectifyImage(const CVX_Image& image, const CVX_VornRectifyParams& params)
try {
    constexpr double most_pixels = 2e8;
    const cv::Size2d size = {std::trunc(params.scale * params.width), std::trunc(params.scale * params.height)};
    if (image.IsEmpty() || !(size.width >= 1 && size.height >= 1 && size.area() <= most_pixels))
        return false;
    const auto at = [](Point point) { return cv::Point2f(cv::Point2d(point.x, point.y)); };
    const Quad corners = {at(params.top_left), at(params.top_right), at(params.bottom_right), at(params.bottom_left)};
    return Write(Warp(ToMatrix(image), Straightening(corners, 1, size), Truncated(size)), params.output_file);
} catch (const cv::Exception&) {
    return false;
}
