#include "imaging/filters/neighborhood_filters.h"

#include "foundation/xml/attributes.h"
#include "imaging/sharpen.h"
#include "platform/system/parallel.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Blur and high pass run along lines of bytes. Several lines go side by side, so that the processor does them at once.
constexpr int Lanes = 32;
using Step = std::array<uint8_t, Lanes>; // one byte of each line
using LineFilter = std::function<void(std::vector<Step>& lines)>;

// The first `channels` bytes of each pixel
void FilterRows(CVX_Image& image, int channels, const LineFilter& filter)
{
    const int bytes = image.BytesPerPixel();
    const auto each_byte = [&](std::vector<Step>& lines, int top, int channel, auto exchange) {
        for (int lane = 0; lane < std::min(Lanes, image.height - top); ++lane) {
            uint8_t* byte = image.Row(top + lane) + channel;
            for (Step& step : lines)
                exchange(*std::exchange(byte, byte + bytes), step[lane]);
        }
    };
    ForEachInParallel((image.height + Lanes - 1) / Lanes, [&](size_t strip) {
        std::vector<Step> lines(image.width);
        const int top = static_cast<int>(strip) * Lanes;
        for (int channel = 0; channel < channels; ++channel) {
            each_byte(lines, top, channel, [](uint8_t pixel, uint8_t& line) { line = pixel; });
            filter(lines);
            each_byte(lines, top, channel, [](uint8_t& pixel, uint8_t line) { pixel = line; });
        }
    });
}

// All but alpha
void FilterColumns(CVX_Image& image, const LineFilter& filter)
{
    ForEachInParallel((image.Stride() + Lanes - 1) / Lanes, [&](size_t strip) {
        std::vector<Step> lines(image.height);
        const int64_t left = static_cast<int64_t>(strip) * Lanes;
        const int64_t count = std::min<int64_t>(Lanes, image.Stride() - left);
        for (int y = 0; y < image.height; ++y)
            std::copy_n(image.Row(y) + left, count, lines[y].data());
        filter(lines);
        for (int y = 0; y < image.height; ++y) {
            uint8_t* row = image.Row(y) + left;
            for (int alpha = 3; image.bitsPerPixel == 32 && alpha < count; alpha += 4)
                lines[y][alpha] = row[alpha];
            std::copy_n(lines[y].data(), count, row);
        }
    });
}

// The weights fall off evenly from the middle. From one place to the next, the sum loses the bytes up to the middle
// once and gains those behind it.
void StackBlur(std::vector<Step>& lines, int radius)
{
    const std::vector<Step> source = lines;
    const int last = static_cast<int>(lines.size()) - 1;
    const auto at = [&](int index) { return source[std::clamp(index, 0, last)]; };
    std::array<int32_t, Lanes> sum = {};
    std::array<int16_t, Lanes> slope = {};
    for (int i = -radius; i <= radius + 1; ++i) {
        const Step step = at(i);
        for (int lane = 0; lane < Lanes; ++lane) {
            sum[lane] += step[lane] * (radius + 1 - std::abs(i));
            slope[lane] += i > 0 ? step[lane] : -step[lane];
        }
    }
    const float share = 1.0f / float((radius + 1) * (radius + 1));
    for (int i = 0; i <= last; ++i) {
        const Step leaving = at(i - radius), middle = at(i + 1), entering = at(i + radius + 2);
        Step blurred;
        for (int lane = 0; lane < Lanes; ++lane) {
            blurred[lane] = static_cast<uint8_t>((float(sum[lane]) + 0.5f) * share); // as a division rounds down
            sum[lane] += slope[lane];
            slope[lane] += leaving[lane] + entering[lane] - 2 * middle[lane];
        }
        lines[i] = blurred;
    }
}

// Two recursive filters in a row: forwards, backwards, and what is left of them forwards again.
void Smooth(std::vector<Step>& lines, double radius)
{
    const double k = 2 / (radius * radius) + 1;
    const double keep = k - std::sqrt(k * k - 1), take = 1 - keep;
    std::array<double, Lanes> first = {}, second = {};
    const auto advance = [&](Step& step) {
        for (int lane = 0; lane < Lanes; ++lane) {
            first[lane] = step[lane] * take + first[lane] * keep;
            second[lane] = first[lane] * take + second[lane] * keep;
            step[lane] = static_cast<uint8_t>(static_cast<int>(second[lane]));
        }
    };
    std::for_each(lines.begin(), lines.end(), advance);
    std::for_each(lines.rbegin(), lines.rend(), advance);
    for (int lane = 0; lane < Lanes; ++lane) {
        for (Step& step : lines) {
            first[lane] *= keep;
            second[lane] = first[lane] * take + second[lane] * keep;
            if (first[lane] + second[lane] < 1.0 / 255)
                break;
            step[lane] = static_cast<uint8_t>(std::min(step[lane] + second[lane], 255.0));
        }
    }
}

// The median in constant time, after Perreault and Hébert: each column keeps a histogram of its part of the window.
// The window's own is kept for the high four bits of the values, and for the low four only where the median lies.
class MedianStripe {
public:
    static constexpr int Width = 512; // so that the histograms stay in the processor's cache

    MedianStripe(const CVX_Image& source, int left, int channel, int radius)
        : source_(source), left_(left), channel_(channel), radius_(radius), side_(2 * radius + 1),
          columns_(std::min(Width, source.width - left) + 2 * radius)
    {
    }

    void WriteTo(CVX_Image& target)
    {
        for (int y = -radius_; y < radius_; ++y)
            CountRow(y, 1);
        for (int y = 0; y < source_.height; ++y) {
            CountRow(y + radius_, 1);
            FindMedians(target.Row(y) + left_ * target.BytesPerPixel() + channel_);
            CountRow(y - radius_, -1);
        }
    }

private:
    using Bins = std::array<uint16_t, 16>;
    struct Histogram {
        Bins coarse = {};
        std::array<Bins, 16> fine = {};
    };

    static void Add(Bins& sum, Bins bins, int sign)
    {
        for (size_t i = 0; i < sum.size(); ++i)
            sum[i] += sign * bins[i];
    }

    // The bin that holds the rank, which becomes the rank in that bin
    static int FindBin(const Bins& bins, int& rank)
    {
        int bin = 0;
        for (; rank >= bins[bin]; ++bin)
            rank -= bins[bin];
        return bin;
    }

    void CountRow(int y, int change)
    {
        const uint8_t* row = source_.Row(std::clamp(y, 0, source_.height - 1)) + channel_;
        const int bytes = source_.BytesPerPixel(), last = source_.width - 1;
        int x = left_ - radius_;
        for (Histogram& column : columns_) {
            const uint8_t value = row[std::clamp(x++, 0, last) * bytes];
            column.coarse[value >> 4] += change;
            column.fine[value >> 4][value & 15] += change;
        }
    }

    void FindMedians(uint8_t* out) const
    {
        Histogram window;
        std::array<int, 16> fine_end = {}; // the column behind those that each of the fine histograms counts
        for (int i = 0; i + 1 < side_; ++i)
            Add(window.coarse, columns_[i].coarse, 1);
        for (int x = 0; x + side_ <= std::ssize(columns_); ++x) {
            Add(window.coarse, columns_[x + side_ - 1].coarse, 1);
            int rank = side_ * side_ / 2;
            const int high = FindBin(window.coarse, rank);
            Bins& fine = window.fine[high];
            int& end = fine_end[high];
            if (end <= x) { // nothing of it is in the window any more
                fine = {};
                for (end = x; end < x + side_; ++end)
                    Add(fine, columns_[end].fine[high], 1);
            }
            for (; end < x + side_; ++end) {
                Add(fine, columns_[end].fine[high], 1);
                Add(fine, columns_[end - side_].fine[high], -1);
            }
            out[x * source_.BytesPerPixel()] = static_cast<uint8_t>(high << 4 | FindBin(fine, rank));
            Add(window.coarse, columns_[x].coarse, -1);
        }
    }

    const CVX_Image& source_;
    const int left_, channel_, radius_, side_;
    std::vector<Histogram> columns_; // from the radius before the stripe to the radius behind it
};

} // namespace

// Blur

std::unique_ptr<CVX_ImageFilter> CVX_ImageFilterGaussianBlur::Clone() const
{
    auto copy = std::make_unique<CVX_ImageFilterGaussianBlur>();
    copy->radius_ = radius_;
    return copy;
}

int CVX_ImageFilterGaussianBlur::GetWholeRadius() const
{
    return radius_ > 0 ? static_cast<int>(std::min(radius_, 24.0)) : 0;
}

bool CVX_ImageFilterGaussianBlur::Apply(CVX_Image& image)
{
    const int radius = GetWholeRadius();
    if (image.IsEmpty() || radius == 0)
        return true;
    const LineFilter blur = [radius](std::vector<Step>& lines) { StackBlur(lines, radius); };
    FilterRows(image, std::min(image.BytesPerPixel(), 3), blur);
    FilterColumns(image, blur);
    return true;
}

void CVX_ImageFilterGaussianBlur::ReadXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "radius", radius_);
}

void CVX_ImageFilterGaussianBlur::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("\" radius=\"").AppendDouble(radius_);
}

// High pass

bool CVX_ImageFilterHighPass::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    if (source.bitsPerPixel != 8 || source.IsEmpty() || !target.CopyFrom(source))
        return false;
    if (!(radius > 0.001))
        return true;
    const LineFilter smooth = [this](std::vector<Step>& lines) { Smooth(lines, radius); };
    FilterRows(target, 1, smooth);
    FilterColumns(target, smooth);
    std::ranges::transform(source.pixels, target.pixels, target.pixels.begin(), [](uint8_t value, uint8_t smoothed) {
        return static_cast<uint8_t>(std::clamp(value - smoothed + 128, 0, 255));
    });
    return true;
}

// Median

std::unique_ptr<CVX_ImageFilter> CVX_ImageFilterMedian2::Clone() const
{
    auto copy = std::make_unique<CVX_ImageFilterMedian2>();
    copy->radius = radius;
    return copy;
}

bool CVX_ImageFilterMedian2::Apply(CVX_Image& image)
{
    if (image.IsEmpty() || radius <= 0)
        return true;
    CVX_Image source;
    if (!source.CopyFrom(image))
        return false;
    const int channels = image.BytesPerPixel();
    const size_t stripes = (image.width + MedianStripe::Width - 1) / MedianStripe::Width;
    ForEachInParallel(stripes * channels, [&](size_t i) {
        const int left = static_cast<int>(i / channels) * MedianStripe::Width, channel = static_cast<int>(i % channels);
        MedianStripe(source, left, channel, std::min(radius, 127)).WriteTo(image); // counts fit 16 bits
    });
    return true;
}

bool CVX_ImageFilterSharpen::Apply(CVX_Image& image)
{
    SharpenImage(image);
    return true;
}
