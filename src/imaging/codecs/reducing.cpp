#include "imaging/codecs/reducing.h"

#include <algorithm>
#include <new>

namespace {

constexpr int most_halvings = 7; // a sum of squares of more pixels would need larger numbers

// Where the pixels begin that become the one at `index`
int64_t StartOf(int64_t index, int size, int reduced_size)
{
    return (index * size + reduced_size - 1) / reduced_size;
}

int64_t CountIn(int64_t index, int size, int reduced_size)
{
    return StartOf(index + 1, size, reduced_size) - StartOf(index, size, reduced_size);
}

} // namespace

int CountHalvings(int width, int height, int enough)
{
    int halvings = 0;
    while (enough > 0 && halvings < most_halvings && std::max(width, height) >> (halvings + 1) >= enough)
        ++halvings;
    return halvings;
}

bool PictureReducer::Begin(const Picture& picture, int halvings)
{
    picture_ = picture;
    width_ = std::max(picture.width >> halvings, 1);
    height_ = std::max(picture.height >> halvings, 1);
    channels_ = picture.transparent ? 4 : picture.channels;
    pixels_ = PixelBuffer(uint64_t(width_) * height_ * channels_);
    try {
        row_.resize(size_t(picture.width) * picture.channels);
        sums_.assign(size_t(width_) * (picture.interlaced ? height_ : 1), {});
    } catch (const std::bad_alloc&) {
        return false;
    }
    return !pixels_.empty();
}

void PictureReducer::TakeRow(int y, int first_x, int step)
{
    const int row = static_cast<int>(int64_t(y) * height_ / picture_.height);
    if (!picture_.interlaced && row != row_at_work_) {
        WriteRow(row_at_work_);
        std::ranges::fill(sums_, Sum());
        row_at_work_ = row;
    }
    Sum* const sums = sums_.data() + (picture_.interlaced ? size_t(row) * width_ : 0);
    const uint8_t* pixel = row_.data();
    int64_t index = int64_t(first_x) * width_ / picture_.width, end = StartOf(index + 1, picture_.width, width_);
    for (int x = first_x; x < picture_.width; x += step, pixel += picture_.channels) {
        while (x >= end)
            end = StartOf(++index + 1, picture_.width, width_);
        const bool is_clear =
            picture_.transparent && *picture_.transparent == PaletteColor{pixel[0], pixel[1], pixel[2]};
        const uint32_t alpha = picture_.channels == 4 ? pixel[3] : is_clear ? 0 : 255;
        Sum& sum = sums[index];
        sum.red += pixel[0] * alpha;
        sum.green += pixel[1] * alpha;
        sum.blue += pixel[2] * alpha;
        sum.alpha += alpha;
    }
}

void PictureReducer::WriteRow(int y)
{
    const int64_t rows = CountIn(y, picture_.height, height_);
    uint8_t* pixel = pixels_.data() + size_t(y) * width_ * channels_;
    const Sum* sum = sums_.data() + (picture_.interlaced ? size_t(y) * width_ : 0);
    for (int x = 0; x < width_; ++x, ++sum, pixel += channels_) {
        const uint64_t half = sum->alpha / 2, alpha = std::max(sum->alpha, 1u);
        pixel[0] = static_cast<uint8_t>((sum->red + half) / alpha);
        pixel[1] = static_cast<uint8_t>((sum->green + half) / alpha);
        pixel[2] = static_cast<uint8_t>((sum->blue + half) / alpha);
        const int64_t count = rows * CountIn(x, picture_.width, width_);
        if (channels_ == 4)
            pixel[3] = static_cast<uint8_t>((sum->alpha + count / 2) / count);
    }
}

void PictureReducer::Finish(int& width, int& height, int& channels, PixelBuffer& pixels)
{
    for (int y = picture_.interlaced ? 0 : row_at_work_; y < height_; ++y)
        WriteRow(y);
    width = width_;
    height = height_;
    channels = channels_;
    pixels = std::move(pixels_);
}

int ReducePicture(CVX_Image& picture, int enough)
{
    const int halvings = CountHalvings(picture.width, picture.height, enough);
    PictureReducer reducer;
    if (halvings == 0 || picture.bitsPerPixel < 24 ||
        !reducer.Begin({picture.width, picture.height, picture.BytesPerPixel(), false, std::nullopt}, halvings))
        return 0;
    for (int y = 0; y < picture.height; ++y) {
        std::copy_n(picture.Row(y), picture.Stride(), reducer.GetRoomForRow());
        reducer.TakeRow(y);
    }
    int width = 0, height = 0, channels = 0;
    PixelBuffer pixels;
    reducer.Finish(width, height, channels, pixels);
    picture.TakeOver(width, height, channels * 8, std::move(pixels));
    return halvings;
}
