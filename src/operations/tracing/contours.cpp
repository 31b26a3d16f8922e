#include "operations/tracing/contours.h"

#include "foundation/file_path.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <bit>
#include <charconv>
#include <cstring>

namespace {

constexpr int WordBits = 8 * sizeof(potrace_word);

// Calls the pen with each contour: an outline, its holes, then what lies in the holes.
template<class Pen>
void DrawPaths(const potrace_path_t* first, double scale, Pen& pen)
{
    const auto draw = [&](const potrace_curve_t& curve, bool is_hole) {
        if (curve.n == 0)
            return;
        const auto at = [&](int segment, int i) { return Point{curve.c[segment][i].x, curve.c[segment][i].y} * scale; };
        pen.MoveTo(at(curve.n - 1, 2), is_hole);
        for (int segment = 0; segment < curve.n; ++segment) {
            if (curve.tag[segment] == POTRACE_CURVETO) {
                pen.CurveTo(at(segment, 0), at(segment, 1), at(segment, 2));
            } else {
                pen.LineTo(at(segment, 1));
                pen.LineTo(at(segment, 2));
            }
        }
        pen.Close();
    };
    for (const potrace_path_t* outline = first; outline; outline = outline->sibling) {
        draw(outline->curve, false);
        for (const potrace_path_t* hole = outline->childlist; hole; hole = hole->sibling)
            draw(hole->curve, true);
        for (const potrace_path_t* hole = outline->childlist; hole; hole = hole->sibling)
            DrawPaths(hole->childlist, scale, pen);
    }
}

struct ShapePen {
    void MoveTo(Point to, bool) { path.MoveTo(to); }
    void LineTo(Point to) { path.LineTo(to); }
    void CurveTo(Point control1, Point control2, Point to) { path.CurveTo(control1, control2, to); }
    void Close() { path.EndSubpath(Ending::Close); }

    CVX_VornPathList& path;
};

// Writes path data. Only outlines start at an absolute place.
class SvgPen {
public:
    explicit SvgPen(std::string& text) : text_(text) {}

    void MoveTo(Point to, bool is_hole)
    {
        if (!is_hole)
            current_ = {};
        Write(is_hole ? 'm' : 'M', {to});
    }
    void LineTo(Point to) { Write('l', {to}); }
    void CurveTo(Point control1, Point control2, Point to) { Write('c', {control1, control2, to}); }
    void Close() { text_ += "z "; }

private:
    void Write(char letter, std::initializer_list<Point> points)
    {
        if (std::exchange(last_letter_, letter) != letter)
            text_ += letter;
        for (const Point& point : points) {
            for (const double number : {point.x - current_.x, point.y - current_.y}) {
                char digits[400];
                text_.append(digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 3).ptr);
                text_ += ' ';
            }
        }
        current_ = *std::rbegin(points);
    }

    std::string& text_;
    Point current_;
    char last_letter_ = 0;
};

} // namespace

TraceBits::TraceBits(int width, int height)
    : bitmap_{width, height, (width + WordBits - 1) / WordBits, nullptr},
      words_(new (std::nothrow) potrace_word[size_t(bitmap_.dy) * height]()), flags_(size_t(bitmap_.dy) * WordBits)
{
    bitmap_.map = words_.get();
}

void TraceBits::Clear()
{
    std::fill_n(bitmap_.map, size_t(bitmap_.dy) * bitmap_.h, 0);
}

// The leftmost pixel is a word's highest bit.
void TraceBits::PackRow(int y)
{
    static_assert(std::endian::native == std::endian::little);
    const uint8_t* flags = flags_.data();
    for (int i = 0; i < bitmap_.dy; ++i) {
        potrace_word word = 0;
        for (int bit = 0; bit < WordBits; bit += 8, flags += 8) {
            uint64_t eight;
            std::memcpy(&eight, flags, sizeof eight);
            word = word << 8 | eight * 0x8040201008040201 >> 56; // gathers the low bit of each byte
        }
        bitmap_.map[size_t(y) * bitmap_.dy + i] |= word;
    }
}

TracedContours::TracedContours(const TraceBits& bits, const CVX_TraceParams& params)
    : state_(nullptr, potrace_state_free), scale_(params.resolution / 72), width_(bits.Get().w), height_(bits.Get().h)
{
    if (width_ == 0 || height_ == 0)
        return;
    potrace_param_t settings = {};
    settings.turdsize = params.turdSize;
    settings.turnpolicy = static_cast<int>(params.turnPolicy);
    settings.alphamax = params.alphaMax;
    settings.opticurve = params.optiCurve;
    settings.opttolerance = params.optTolerance;
    state_.reset(potrace_trace(&settings, &bits.Get()));
    is_valid_ = state_ && state_->status == POTRACE_STATUS_OK;
}

std::unique_ptr<CVX_VornObjectShape> TracedContours::BuildShape() const
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    ShapePen pen = {shape->Path()};
    DrawPaths(state_ ? state_->plist : nullptr, scale_, pen);
    shape->UpdateBoundsFromPath();
    return shape;
}

bool TracedContours::WriteSvg(const CVX_FilePath& file, Rows rows) const
{
    const int width = std::max(width_, 1), height = std::max(height_, 1);
    const bool flips = rows == Rows::BottomFirst;
    std::string text = ToUtf8(Format(L"<?xml version=\"1.0\" standalone=\"no\"?>\n"
                                     L"<!DOCTYPE svg PUBLIC \"-//W3C//DTD SVG 20010904//EN\"\n"
                                     L" \"http://www.w3.org/TR/2001/REC-SVG-20010904/DTD/svg10.dtd\">\n"
                                     L"<svg version=\"1.0\" xmlns=\"http://www.w3.org/2000/svg\"\n"
                                     L" width=\"%dpt\" height=\"%dpt\" viewBox=\"0 0 %d %d\"\n"
                                     L" >\n"
                                     L"<g transform=\"%sscale(%f,%f)\"\n"
                                     L"fill=\"#000000\" stroke=\"none\">\n"
                                     L"<path d=\"",
                                     width, height, width, height, flips ? Format(L"translate(0,%d) ", height) : L"",
                                     1.0, flips ? -1.0 : 1.0));
    SvgPen pen(text);
    DrawPaths(state_ ? state_->plist : nullptr, scale_, pen);
    text += "\"/>\n</g>\n</svg>\n";
    return file.WriteAll(text, true);
}
