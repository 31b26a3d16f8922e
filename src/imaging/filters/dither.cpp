/*
 * Reduces a picture to the greys that a GreyMap allows, and hides the loss by spreading it over
 * neighboring pixels. Dither picks one function for the whole picture: a plain lookup, fixed
 * thresholds from a repeated pattern, or error diffusion. It then passes each row through it from
 * the top down, as means of the colors. MakeOrdered puts all its work into tables beforehand, and
 * its rows don't depend on each other. A Diffuser carries errors from row to row, so it needs them
 * in order and serves one picture only.
 */
#include "imaging/filters/dither.h"

#include "imaging/filters/grey_rows.h"

#include <functional>

namespace {

// Ordered dithering

// A cell is white from the level on that stands in it.
struct Pattern {
    DitherPattern type;
    int size;
    // Room for the largest pattern, 10 by 10. Smaller ones use the first size * size entries, and
    // FindPattern compares the size before it returns one.
    uint8_t thresholds[100]; // row by row

    // The 45 degree patterns hold each threshold twice, so one of 4 by 4 has only 8 levels above
    // black.
    int GetHighestLevel() const { return size * size / (type == DitherPattern::Degree45 ? 2 : 1); }
    bool IsOn(int cell, int level) const
    {
        // This cell has the threshold 25, so it is white at 25 to 27, black again at 28 to 30, and
        // white from 31 on.
        const bool pauses = type == DitherPattern::Dot && size == 7 && cell == 5 * 7 + 5 && level >= 28 && level <= 30;
        return level >= thresholds[cell] && !pauses;
    }
};

// clang-format off
constexpr Pattern Patterns[] = {
    {DitherPattern::Dot, 2, {
         1,  4,
         2,  3}},
    {DitherPattern::Dot, 3, {
         7,  4,  6,
         5,  1,  3,
         8,  2,  9}},
    {DitherPattern::Dot, 4, {
        13,  5,  9, 16,
        10,  1,  4,  8,
         6,  2,  3, 12,
        14, 11,  7, 15}},
    {DitherPattern::Dot, 5, {
        24, 19, 11, 15, 23,
        16,  8,  4,  7, 18,
        12,  5,  1,  3, 10,
        20,  9,  2,  6, 14,
        25, 17, 13, 21, 22}},
    {DitherPattern::Dot, 6, {
        34, 29, 25, 21, 17, 33,
        18, 14,  9,  5, 13, 32,
        22,  6,  1,  4, 12, 28,
        26, 10,  2,  3,  8, 24,
        30, 15,  7, 11, 16, 20,
        35, 19, 23, 27, 31, 36}},
    {DitherPattern::Dot, 7, {
        46, 38, 30, 26, 34, 42, 49,
        43, 23, 14, 10, 18, 22, 41,
        35, 19,  7,  2,  6, 17, 33,
        27, 11,  3,  1,  5, 13, 29,
        31, 15,  8,  4,  9, 21, 37,
        39, 24, 20, 12, 16, 25, 45,
        47, 44, 36, 28, 32, 40, 48}},
    {DitherPattern::Dot, 8, {
        61, 53, 45, 37, 41, 49, 57, 64,
        58, 34, 25, 17, 21, 29, 33, 56,
        50, 30, 13,  9,  5, 16, 28, 48,
        42, 22,  6,  1,  4, 12, 20, 40,
        38, 18, 10,  2,  3,  8, 24, 44,
        46, 26, 14,  7, 11, 15, 32, 52,
        54, 35, 31, 23, 19, 27, 36, 60,
        62, 59, 51, 43, 39, 47, 55, 63}},
    {DitherPattern::Bayer, 2, {
         1,  3,
         4,  2}},
    {DitherPattern::Bayer, 3, {
         1,  8,  4,
         6,  5,  7,
         3,  9,  2}},
    {DitherPattern::Bayer, 4, {
         1, 13,  4, 16,
         9,  5, 12,  8,
         3, 15,  2, 14,
        11,  7, 10,  6}},
    {DitherPattern::Bayer, 5, {
         1, 13,  4, 16, 21,
         9,  5, 12,  8, 23,
         3, 15,  2, 14, 19,
        11,  7, 10,  6, 25,
        20, 22, 18, 24, 17}},
    {DitherPattern::Bayer, 6, {
         1, 16,  7, 19,  5, 24,
        12,  8, 15, 11, 30, 28,
         6, 18,  2, 17, 26, 33,
        14, 10, 13,  9, 32, 21,
         4, 29, 25, 34,  3, 36,
        23, 27, 31, 20, 35, 19}},
    {DitherPattern::Bayer, 7, {
         1, 33,  6, 41, 10, 39, 16,
        26, 17, 30, 21, 42, 25, 45,
         5, 40,  2, 34,  9, 38, 15,
        29, 20, 27, 18, 43, 24, 47,
         8, 37,  7, 36,  3, 35, 14,
        32, 23, 31, 22, 28, 19, 49,
        13, 44, 12, 46, 11, 48,  4}},
    {DitherPattern::Bayer, 8, {
         1, 31,  4, 34, 53, 45, 62, 49,
        21,  5, 24,  8, 55, 54, 57, 64,
         3, 33,  2, 32, 11, 48, 37, 47,
        23,  7, 22,  6, 27, 14, 62, 60,
        50, 56, 10, 36,  9, 35, 17, 40,
        41, 63, 26, 13, 25, 12, 30, 20,
        52, 44, 51, 58, 16, 39, 15, 38,
        43, 59, 42, 61, 29, 19, 28, 18}},
    {DitherPattern::Degree45, 4, {
         8,  4,  1,  7,
         3,  6,  5,  2,
         1,  7,  8,  4,
         5,  2,  3,  6}},
    {DitherPattern::Degree45, 6, {
        18, 14,  6,  1, 11, 17,
        13,  5,  9,  8,  2, 12,
         4, 10, 16, 15,  7,  3,
         1, 11, 17, 18, 14,  6,
         8,  2, 12, 13,  5,  9,
        15,  7,  3,  4, 10, 16}},
    {DitherPattern::Degree45, 8, {
        32, 28, 20,  8,  1, 15, 25, 31,
        27, 19,  7, 12, 11,  2, 16, 26,
        18,  6, 13, 23, 22, 10,  3, 17,
         5, 14, 24, 30, 29, 21,  9,  4,
         1, 15, 25, 31, 32, 28, 20,  8,
        11,  2, 16, 26, 27, 19,  7, 12,
        22, 10,  3, 17, 18,  6, 13, 23,
        29, 21,  9,  4,  5, 14, 24, 30}},
    {DitherPattern::Degree45, 10, {
        50, 46, 38, 26, 10,  1, 19, 33, 43, 49,
        45, 37, 25,  9, 15, 14,  2, 20, 34, 44,
        36, 24,  8, 16, 30, 29, 13,  3, 21, 35,
        23,  7, 17, 31, 41, 40, 28, 12,  4, 22,
         6, 18, 32, 42, 48, 47, 39, 27, 11,  5,
         1, 19, 33, 43, 49, 50, 46, 38, 26, 10,
        14,  2, 20, 34, 44, 45, 37, 25,  9, 15,
        29, 13,  3, 21, 35, 36, 24,  8, 16, 30,
        40, 28, 12,  4, 22, 23,  7, 17, 31, 41,
        47, 39, 27, 11,  5,  6, 18, 32, 42, 48}},
};
// clang-format on

// Fills diagonal by diagonal.
Pattern MakeCornerPattern(int size)
{
    Pattern pattern = {DitherPattern::Corner, size, {}};
    uint8_t level = 0;
    for (int sum = 0; sum <= 2 * (size - 1); ++sum) {
        // The limits keep both x and sum - x inside the square. Size 3 gives the rows 1 3 6, 2 5 8
        // and 4 7 9.
        for (int x = std::max(0, sum - size + 1); x <= std::min(sum, size - 1); ++x)
            pattern.thresholds[(sum - x) * size + x] = ++level;
    }
    return pattern;
}

std::optional<Pattern> FindPattern(DitherPattern type, int size)
{
    if (type == DitherPattern::Corner && size >= 2 && size <= 8)
        return MakeCornerPattern(size);
    for (const Pattern& pattern : Patterns) {
        if (pattern.type == type && pattern.size == size)
            return pattern;
    }
    return std::nullopt;
}

// Turns the means of a row into its output. The rows come from the top down.
using RowDitherer = std::function<void(std::span<uint8_t> row, int y)>;

// Works out the result for each cell and grey in advance, so that a pixel costs one lookup.
RowDitherer MakeOrdered(const Pattern& pattern, const GreyMap& map)
{
    std::vector<GreyMap> cells(pattern.size * pattern.size);
    for (int cell = 0; cell < std::ssize(cells); ++cell) {
        for (int grey = 0; grey < 256; ++grey) {
            // Rounded to the nearest level. With 4 levels, grey 128 gives 2.008 + 0.5, so level 2,
            // and the cells with thresholds 1 and 2 turn white. Thresholds start at 1, so grey 0
            // leaves all cells black.
            const int level = static_cast<int>(grey / 255.0 * pattern.GetHighestLevel() + 0.5);
            cells[cell][grey] = map[pattern.IsOn(cell, level) ? 255 : 0];
        }
    }
    // Takes the tables and the size along by value, since the function outlives the pattern.
    return [cells = std::move(cells), size = pattern.size](std::span<uint8_t> row, int y) {
        const GreyMap* line = &cells[y % size * size];
        int column = 0;
        for (uint8_t& grey : row) {
            grey = line[column][grey];
            // The pattern starts again at its right edge; y % size does the same from top to
            // bottom.
            column = column + 1 < size ? column + 1 : 0;
        }
    };
}

// Error diffusion

// The shares of a pixel's error for its own row and the two below, from two columns to its left to two to its right
struct Kernel {
    double divisor;
    int weights[3][5];
};
// The weights of each kernel add up to its divisor, so an error is handed on whole: 7 + 3 + 5 + 1
// = 16. An error of 100 gives 43.75 to the right and 18.75, 31.25 and 6.25 below.
constexpr Kernel Floyd = {16, {{0, 0, 0, 7, 0}, {0, 3, 5, 1, 0}, {}}};
constexpr Kernel Jarvis = {48, {{0, 0, 0, 7, 5}, {3, 5, 7, 5, 3}, {1, 3, 5, 3, 1}}};
constexpr Kernel Stucki = {42, {{0, 0, 0, 8, 4}, {2, 4, 8, 4, 2}, {1, 2, 4, 2, 1}}};

// A row hands on to its own next pixels one by one, and to the rows below all at once afterwards, which is much
// quicker.
class Diffuser {
public:
    Diffuser(const Kernel& kernel, const GreyMap& map, int width) : kernel_(kernel), made_(width)
    {
        for (std::vector<float>& row : errors_)
            row.resize(width + 2 * Margin);
        // Both tables have an entry for each sum from -256 to 511, stored at the sum plus Reach.
        // Sums outside 0 to 255 are clamped before the error is taken, so no error exceeds 255
        // either way.
        for (int sum = -Reach; sum < 256 + Reach; ++sum) {
            const int value = std::clamp(sum, 0, 255);
            const double error = value - map[value];
            to_next_.push_back(error * (kernel.weights[0][3] / kernel.divisor));
            outcomes_.push_back({error, error * (kernel.weights[0][4] / kernel.divisor), map[value]});
        }
    }

    void operator()(std::span<uint8_t> row, int)
    {
        DitherRow(row);
        // The buffers begin Margin before the picture, so starting at column 2 puts a share right
        // below its pixel, and at 0 or 4 two to the left or right.
        for (const int below : {1, 2}) {
            for (int column = 4; column >= 0; --column) // as the pixels come from the left
                HandDown(kernel_.weights[below][column] / kernel_.divisor, errors_[below].data() + column);
        }
        // The used row is emptied before it moves to the end, where it becomes the second row
        // below the next one. The others move up by one.
        std::ranges::fill(errors_[0], 0);
        std::ranges::rotate(errors_, errors_.begin() + 1);
    }

private:
    static constexpr int Margin = 2;  // takes what falls outside the picture
    // The shares that reach a pixel have weights of 1 in total, and each error is at most 255. The
    // tables rely on this, as DitherRow looks up its sums without a check.
    static constexpr int Reach = 256; // no pixel receives as much error

    // Of a pixel, by its value with the error that it has received
    struct Outcome {
        double error, to_second;
        uint8_t grey;
    };

    void DitherRow(std::span<uint8_t> row)
    {
        // Points at the entry for the sum 0, so that negative sums can be used as an index too.
        const Outcome* outcomes = outcomes_.data() + Reach;
        const double* to_next = to_next_.data() + Reach;
        const float* received = errors_[0].data() + Margin;
        double* made = made_.data();
        // These hold what the current pixel and the one after it have received, so shares within
        // the row needn't go through memory.
        float own = received[0], next = received[1];
        for (size_t x = 0; x < row.size(); ++x) {
            // Cuts off the fraction, which is lost: 100 + 43.75 is looked up as 143.
            const auto sum = static_cast<ptrdiff_t>(row[x] + own);
            own = static_cast<float>(next + to_next[sum]);
            // At the last pixel this reads into the margin, which is as wide as needed for that.
            next = static_cast<float>(received[x + 2] + outcomes[sum].to_second);
            made[x] = outcomes[sum].error;
            row[x] = outcomes[sum].grey;
        }
    }

    void HandDown(double share, float* errors) const
    {
        // A share of 0 ends the loop at once, which spares Floyd its whole second row below.
        for (size_t x = 0; share != 0 && x < made_.size(); ++x)
            errors[x] = static_cast<float>(errors[x] + made_[x] * share);
    }

    Kernel kernel_;
    std::vector<Outcome> outcomes_;
    std::vector<double> to_next_;              // apart, since each pixel waits for it
    std::vector<double> made_;                 // the errors of the row's own pixels
    std::array<std::vector<float>, 3> errors_; // what this row and the next two have received
};

} // namespace

bool CVX_ImageFilterDitherBase::Dither(const CVX_Image& source, CVX_Image& target, const GreyMap& map) const
{
    if (!IsTargetFor(source, target))
        return false;
    // Stays in use when no other choice below applies, such as ordered dithering with a type and
    // size that have no pattern.
    RowDitherer dither = [&](std::span<uint8_t> row, int) {
        for (uint8_t& grey : row)
            grey = map[grey];
    };
    if (const std::optional<Pattern> pattern = FindPattern(pattern_type_, pattern_size_);
        pattern && mode_ == DitherMode::Ordered)
        dither = MakeOrdered(*pattern, map);
    else if (mode_ == DitherMode::Floyd)
        dither = Diffuser(Floyd, map, source.width);
    else if (mode_ == DitherMode::Jarvis)
        dither = Diffuser(Jarvis, map, source.width);
    else if (mode_ == DitherMode::Stucki)
        dither = Diffuser(Stucki, map, source.width);

    // A copy of one row, reused for all, so the source stays as it is while errors are spread.
    std::vector<uint8_t> row(source.width);
    for (int y = 0; y < source.height; ++y) {
        if (source.bitsPerPixel == 8)
            std::copy_n(source.Row(y), source.width, row.data());
        else
            ReadGreyRow(source, y, row.data(), [](int red, int green, int blue) { return MeanOf(red, green, blue); });
        dither(row, y);
        WriteGreyRow(target, y, row.data(), 255);
    }
    return true;
}
