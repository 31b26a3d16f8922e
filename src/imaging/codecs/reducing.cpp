/*
 * Shrinks pictures by averaging, with colors weighted by alpha so that transparent pixels don't
 * tint the result. PictureReducer does it while rows arrive: Begin, then GetRoomForRow and TakeRow
 * for each row, then Finish. ReducePicture does the same to a picture in memory, with several
 * strips in parallel. Both add up pixels with AddRow, divide with WriteMeans, and rely on StartOf
 * to tell which source pixels belong to which target pixel.
 */
#include "imaging/codecs/reducing.h"

#include "platform/system/parallel.h"

#include <algorithm>
#include <new>

namespace {

// The largest square is 255 by 255, when a side of 255 is reduced to 1. Its sum can reach 255 *
// 255 * 255 * 255 = 4,228,250,625, which just fits into 32 bits.
constexpr int most_halvings = 7; // a sum of squares of more pixels would need larger numbers

// Where the pixels begin that become the one at `index`
int64_t StartOf(int64_t index, int size, int reduced_size)
{
    // Rounds up, to match the rounding down in AddRow and TakeRow. 5 pixels reduced to 2 start at
    // 0 and 3, so the first takes three and the second two.
    return (index * size + reduced_size - 1) / reduced_size;
}

int64_t CountIn(int64_t index, int size, int reduced_size)
{
    return StartOf(index + 1, size, reduced_size) - StartOf(index, size, reduced_size);
}

} // namespace

// Adds each pixel to the sum that it belongs to.
static void AddRow(const uint8_t* pixel, const PictureReducer::Picture& picture, int first_x, int step,
                   std::span<PictureReducer::Sum> sums)
{
    const int width = static_cast<int>(sums.size());
    int64_t index = int64_t(first_x) * width / picture.width, end = StartOf(index + 1, picture.width, width);
    for (int x = first_x; x < picture.width; x += step, pixel += picture.channels) {
        // A step in an interlaced row can pass several sums at once, hence a loop.
        while (x >= end)
            end = StartOf(++index + 1, picture.width, width);
        const uint32_t alpha = picture.channels == 4 ? pixel[3] : 255;
        PictureReducer::Sum& sum = sums[index];
        sum.red += pixel[0] * alpha;
        sum.green += pixel[1] * alpha;
        sum.blue += pixel[2] * alpha;
        sum.alpha += alpha;
    }
}

// `rows` of a picture of that width are in the sums.
static void WriteMeans(std::span<const PictureReducer::Sum> sums, int64_t rows, int width, int channels, uint8_t* pixel)
{
    const int reduced_width = static_cast<int>(sums.size());
    for (int x = 0; x < reduced_width; ++x, pixel += channels) {
        const PictureReducer::Sum& sum = sums[x];
        // Half the divisor is added to round. Where all is transparent, the colors become 0
        // instead of a division by zero.
        const uint64_t half = sum.alpha / 2, alpha = std::max(sum.alpha, 1u);
        pixel[0] = static_cast<uint8_t>((sum.red + half) / alpha);
        pixel[1] = static_cast<uint8_t>((sum.green + half) / alpha);
        pixel[2] = static_cast<uint8_t>((sum.blue + half) / alpha);
        const int64_t count = rows * CountIn(x, width, reduced_width);
        if (channels == 4)
            pixel[3] = static_cast<uint8_t>((sum.alpha + count / 2) / count);
    }
}

int CountHalvings(int width, int height, int enough)
{
    int halvings = 0;
    // 4000 by 3000 with 1000 enough gives 2: 4000 >> 2 is still 1000, but 4000 >> 3 is only 500.
    while (enough > 0 && halvings < most_halvings && std::max(width, height) >> (halvings + 1) >= enough)
        ++halvings;
    return halvings;
}

bool PictureReducer::Begin(const Picture& picture, int halvings)
{
    picture_ = picture;
    width_ = std::max(picture.width >> halvings, 1);
    height_ = std::max(picture.height >> halvings, 1);
    pixels_ = PixelBuffer(uint64_t(width_) * height_ * picture.channels);
    try {
        row_.resize(size_t(picture.width) * picture.channels);
        // Later passes of an interlaced picture return to the same target rows, so it needs sums
        // for all of them until the end.
        sums_.assign(size_t(width_) * (picture.interlaced ? height_ : 1), {});
    } catch (const std::bad_alloc&) {
        return false;
    }
    return !pixels_.empty();
}

void PictureReducer::TakeRow(int y, int first_x, int step)
{
    const int row = static_cast<int>(int64_t(y) * height_ / picture_.height);
    // Without interlacing the rows must come from the top down: the first one that belongs to the
    // next target row writes the finished one and clears the sums.
    if (!picture_.interlaced && row != row_at_work_) {
        WriteRow(row_at_work_);
        std::ranges::fill(sums_, Sum());
        row_at_work_ = row;
    }
    AddRow(row_.data(), picture_, first_x, step, GetSums(row));
}

std::span<PictureReducer::Sum> PictureReducer::GetSums(int row)
{
    return std::span(sums_).subspan(picture_.interlaced ? size_t(row) * width_ : 0, width_);
}

void PictureReducer::WriteRow(int y)
{
    WriteMeans(GetSums(y), CountIn(y, picture_.height, height_), picture_.width, picture_.channels,
               pixels_.data() + size_t(y) * width_ * picture_.channels);
}

void PictureReducer::Finish(int& width, int& height, int& channels, PixelBuffer& pixels)
{
    // No further row came to push out the last one, so it is written here. Of an interlaced
    // picture, all rows are.
    for (int y = picture_.interlaced ? 0 : row_at_work_; y < height_; ++y)
        WriteRow(y);
    width = width_;
    height = height_;
    channels = picture_.channels;
    pixels = std::move(pixels_);
}

void ReducePicture(CVX_Image& picture, int halvings)
{
    constexpr size_t rows_at_once = 16;
    if (halvings < 1 || picture.bitsPerPixel < 24)
        return;
    halvings = std::min(halvings, most_halvings);
    const int channels = picture.BytesPerPixel();
    CVX_Image reduced;
    if (!reduced.Allocate(std::max(picture.width >> halvings, 1), std::max(picture.height >> halvings, 1),
                          8 * channels))
        return;
    // Each part has its own sums and target rows, so the parts share only what they read. 100 rows
    // make 7 parts, the last with 4.
    ForEachInParallel((reduced.height + rows_at_once - 1) / rows_at_once, [&](size_t part) {
        std::vector<PictureReducer::Sum> sums(reduced.width);
        const int end = std::min(static_cast<int>((part + 1) * rows_at_once), reduced.height);
        for (int y = static_cast<int>(part * rows_at_once); y < end; ++y) {
            std::ranges::fill(sums, PictureReducer::Sum());
            const int64_t first = StartOf(y, picture.height, reduced.height);
            const int64_t rows = CountIn(y, picture.height, reduced.height);
            for (int64_t row = first; row < first + rows; ++row)
                AddRow(picture.Row(static_cast<int>(row)), {.width = picture.width, .channels = channels}, 0, 1, sums);
            WriteMeans(sums, rows, picture.width, channels, reduced.Row(y));
        }
    });
    picture.TakeOver(reduced.width, reduced.height, reduced.bitsPerPixel, std::move(reduced.pixels));
}
