/*
 * Holds StrokePath against cairo's own stroking, or against itself, by comparing the pixels of 300
 * by 300 masks. Draw makes a fresh context, lets a Case add its path and pen, runs the stroking
 * function it is handed and returns the coverage bytes, so two calls that differ in one thing can
 * be compared byte by byte. The tests use three yardsticks: cairo's result, a drawing with its
 * upper part missing, and the line width worked out from the ink in a column.
 */
#include "imaging/stroking.h"

#include "imaging/graphics_context.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace {

constexpr int Size = 300;

// The first cairo_line_to on an empty path acts as a move, so no start is set. The radius grows by
// 3 per radian, so windings lie about 19 apart: a width of 9 keeps them separate, while 30 makes
// each cover its neighbours.
void AddSpiral(cairo_t* cairo)
{
    for (int i = 0; i < 3000; ++i) {
        const double turn = i * 0.01, radius = 20 + i * 0.03 + 2 * std::sin(i * 0.7);
        cairo_line_to(cairo, 150 + radius * std::cos(turn), 150 + radius * std::sin(turn));
    }
}

// Each petal starts and ends at radius 60 with both handles at 140, so it reaches (60 + 3 * 140 +
// 3 * 140 + 60) / 8 = 120. The feet are only about 1.3 apart, less than the line width of 3, so
// neighbouring petals overlap.
void AddFlower(cairo_t* cairo)
{
    const auto at = [](double turn, double radius) {
        return std::pair(150 + radius * std::cos(turn), 150 + radius * std::sin(turn));
    };
    constexpr int petals = 300;
    cairo_move_to(cairo, 210, 150);
    for (int i = 1; i <= petals; ++i) {
        const double step = 2 * std::numbers::pi / petals, turn = i * step;
        const auto [x1, y1] = at(turn - step, 140);
        const auto [x2, y2] = at(turn, 140);
        const auto [x, y] = at(turn, 60);
        cairo_curve_to(cairo, x1, y1, x2, y2, x, y);
    }
    cairo_close_path(cairo);
}

// Most of the line lies outside the picture, yet the dashes are counted from its start at x =
// -5000. Skipping the hidden part without keeping count would shift the visible dashes.
void AddLongLine(cairo_t* cairo)
{
    cairo_move_to(cairo, -5000, 20);
    cairo_line_to(cairo, 9000, 250);
    cairo_line_to(cairo, 200, 280);
}

void AddWheel(cairo_t* cairo)
{
    constexpr int corners = 300;
    for (int i = 0; i < corners; ++i) {
        const double turn = i * 2 * std::numbers::pi / corners, radius = i % 2 ? 90 : 100;
        cairo_line_to(cairo, 150 + radius * std::cos(turn), 150 + radius * std::sin(turn));
    }
    cairo_close_path(cairo);
}

void AddRound(cairo_t* cairo)
{
    cairo_arc(cairo, 150, 150, 100, 0, 2 * std::numbers::pi);
    cairo_close_path(cairo);
}

struct Case {
    const char* name;
    std::function<void(cairo_t*)> add;
    double width;
    cairo_line_cap_t cap;
    cairo_line_join_t join;
    std::vector<double> dashes;
};

std::vector<int> Draw(const Case& drawn, const std::function<void(cairo_t*)>& stroke)
{
    CVX_GraphicsContext context;
    context.Create(Size, Size, SurfaceKind::Mask);
    cairo_t* cairo = context.Cairo();
    drawn.add(cairo);
    cairo_set_line_width(cairo, drawn.width);
    cairo_set_line_cap(cairo, drawn.cap);
    cairo_set_line_join(cairo, drawn.join);
    // An empty list passes a count of 0, which turns dashing off. With an odd count, lines and
    // gaps swap roles each round: 20, 15, 3 gives 20 on, 15 off, 3 on, 20 off, 15 on, 3 off.
    cairo_set_dash(cairo, drawn.dashes.data(), static_cast<int>(drawn.dashes.size()), 0);
    // Partly transparent on purpose: a spot painted twice gets 0.8 + 0.2 * 0.8 = 0.96 instead of
    // 0.8, so overlaps that are not merged become visible.
    cairo_set_source_rgba(cairo, 0, 0, 0, 0.8);
    stroke(cairo);
    EXPECT_TRUE(cairo_has_current_point(cairo)) << "the path is kept";
    // Cairo may still hold back drawing, so the surface has to be flushed before its bytes are
    // read directly.
    cairo_surface_flush(context.Surface());
    const uint8_t* pixels = cairo_image_surface_get_data(context.Surface());
    std::vector<int> all;
    for (int i = 0; i < Size * Size; ++i)
        all.push_back(pixels[i / Size * context.GetStride() + i % Size]);
    return all;
}

} // namespace

TEST(Stroking, LooksAsCairosOwn)
{
    const Case cases[] = {
        {"thin spiral", AddSpiral, 1, CAIRO_LINE_CAP_BUTT, CAIRO_LINE_JOIN_MITER, {}},
        {"wide spiral", AddSpiral, 30, CAIRO_LINE_CAP_ROUND, CAIRO_LINE_JOIN_ROUND, {}},
        {"square ends", AddSpiral, 9, CAIRO_LINE_CAP_SQUARE, CAIRO_LINE_JOIN_BEVEL, {}},
        {"flower", AddFlower, 3, CAIRO_LINE_CAP_BUTT, CAIRO_LINE_JOIN_MITER, {}},
        {"dashed line", AddLongLine, 12, CAIRO_LINE_CAP_ROUND, CAIRO_LINE_JOIN_MITER, {20, 15, 3}},
        {"dashed round", AddRound, 4, CAIRO_LINE_CAP_BUTT, CAIRO_LINE_JOIN_ROUND, {0.7, 0.8}},
        {"dashes that close", AddWheel, 5, CAIRO_LINE_CAP_BUTT, CAIRO_LINE_JOIN_MITER, {60, 5}},
    };
    for (const Case& drawn : cases) {
        const std::vector<int> expected = Draw(drawn, cairo_stroke_preserve);
        const std::vector<int> pixels = Draw(drawn, [](cairo_t* cairo) { StrokePath(cairo); });
        // The count catches few but clear errors, the sum slight ones spread over the picture:
        // 20'000 over 90'000 pixels is less than a quarter of a level each.
        int different = 0, difference = 0;
        for (int i = 0; i < Size * Size; ++i) {
            different += std::abs(pixels[i] - expected[i]) > 40;
            difference += std::abs(pixels[i] - expected[i]);
        }
        EXPECT_LT(different, 100) << drawn.name; // where edges cross
        EXPECT_LT(difference, 20'000) << drawn.name;
    }
}

// Lines that cover each other in part show which of them are stroked together.
TEST(Stroking, LooksTheSameWhereverOtherPartsAreLeftOut)
{
    constexpr int top = 150, contours = 40 * StrokedTogether;
    for (const std::vector<double>& dashes : {std::vector<double>(), {7, 2}}) {
        const auto add = [](int first) {
            return [=](cairo_t* cairo) {
                for (int i = first; i < contours; ++i) {
                    // i / 3 * 3 gives three contours in a row the same y, so they lie exactly on
                    // each other.
                    const double y = (i / 3 * 3 + 0.3) * Size / contours;
                    cairo_move_to(cairo, 0, y);
                    cairo_line_to(cairo, 200, y + 5);
                    cairo_line_to(cairo, 280, y);
                }
            };
        };
        // The path is copied and put back because the rectangle would join it and cairo_clip
        // clears it. Appending it again also restores the current point that Draw checks for.
        const auto stroke = [](cairo_t* cairo) {
            cairo_path_t* path = cairo_copy_path(cairo);
            cairo_new_path(cairo);
            cairo_rectangle(cairo, 0, top, Size, Size);
            cairo_clip(cairo);
            cairo_append_path(cairo, path);
            cairo_path_destroy(path);
            StrokePath(cairo, true);
        };
        const Case whole = {"", add(0), 0.7, CAIRO_LINE_CAP_ROUND, CAIRO_LINE_JOIN_MITER, dashes};
        Case part = whole;
        // Leaves out 40 * 2 / 5 = 16 whole groups, so the rest still begins at a group's start.
        // The missing contours end above y = 126, clear of the compared rows from 150 on.
        part.add = add(contours * 2 / 5 / StrokedTogether * StrokedTogether);
        const std::vector<int> expected = Draw(whole, [](cairo_t* cairo) { StrokePath(cairo); });
        const std::vector<int> pixels = Draw(part, stroke);
        int different = 0;
        for (int i = top * Size; i < Size * Size; ++i)
            different += std::abs(pixels[i] - expected[i]) > 3;
        EXPECT_EQ(different, 0) << dashes.size();
    }
}

// Tracings and stretched shapes have many.
TEST(Stroking, CurvesWithShortHandlesKeepTheirWidth)
{
    for (const double handle : {0.05, 0.3, 1.0}) {
        for (const bool at_end : {false, true}) {
            const auto add = [=](cairo_t* cairo) {
                const double y = 150 + handle;
                cairo_move_to(cairo, 0, at_end ? y : 150);
                cairo_curve_to(cairo, at_end ? 150 : 0, y, at_end ? Size : 150, y, Size, at_end ? 150 : y);
            };
            const std::vector<int> pixels =
                Draw({"", add, 3, CAIRO_LINE_CAP_BUTT, CAIRO_LINE_JOIN_MITER, {}}, [](cairo_t* cairo) {
                    // The handles lie below, at and above this tolerance, so a curve's short
                    // handle may be smaller than the error that flattening allows.
                    cairo_set_tolerance(cairo, 0.3);
                    StrokePath(cairo);
                });
            // The line is nearly level, so the ink of a column divided by full ink, 0.8 * 255 =
            // 204, is its width in pixels. Columns 5 and 295 look close to the ends, where the
            // short handles are.
            for (const int x : {5, 100, 200, 295}) {
                int ink = 0;
                for (int y = 0; y < Size; ++y)
                    ink += pixels[y * Size + x];
                EXPECT_NEAR(ink / (0.8 * 255), 3, 0.2) << handle << ' ' << x;
            }
        }
    }
}
