#include "operations/tracing/mixed_colors.h"

#include "imaging/image.h"
#include "platform/system/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bitset>
#include <numeric>
#include <vector>

namespace {

using Color = std::array<double, 3>;

double Dot(const Color& a, const Color& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

Color Minus(const Color& a, const Color& b)
{
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}

struct Mixture {
    double share = 0; // of the second color
    double aside = 0; // how far the mixed color is from the line between both, squared
    double length = 0;
};

Mixture FindMixture(const Color& mixed, const Color& first, const Color& second)
{
    const Color whole = Minus(second, first), part = Minus(mixed, first);
    const double length = std::max(Dot(whole, whole), 1.0), share = std::clamp(Dot(part, whole) / length, 0.0, 1.0);
    const Color rest = {part[0] - share * whole[0], part[1] - share * whole[1], part[2] - share * whole[2]};
    return {share, Dot(rest, rest), length};
}

class Merger {
public:
    Merger(const CVX_Image& original, CVX_Image& picture)
        : original_(original), picture_(picture), indexes_(size_t(picture.width) * picture.height), solid_(indexes_)
    {
        for (const PaletteColor& color : picture.palette)
            colors_.push_back({double(color.red), double(color.green), double(color.blue)});
    }

    void Merge()
    {
        ForEachRow([&](int y) {
            for (int x = 0; x < picture_.width; ++x)
                At(indexes_, x, y) = FindIndex(picture_.Row(y) + 3 * x);
        });
        JoinTwins();
        ForEachRow([&](int y) { FindSolid(y); });
        if (IsPhotograph())
            return;
        DropMixtures();
        ForEachRow([&](int y) {
            for (int x = 0; x < picture_.width; ++x) {
                const uint8_t own = At(indexes_, x, y);
                const bool stays = is_kept_[own] && (At(solid_, x, y) || IsNearSolid(x, y));
                const PaletteColor& color = picture_.palette[stays ? own : Choose(x, y)];
                uint8_t* pixel = picture_.Row(y) + 3 * x;
                pixel[0] = color.red, pixel[1] = color.green, pixel[2] = color.blue;
            }
        });
        size_t index = 0;
        std::erase_if(picture_.palette, [&](const PaletteColor&) { return !is_kept_[index++]; });
    }

private:
    void ForEachRow(const std::function<void(int)>& work) const
    {
        ForEachInParallel(picture_.height, [&](size_t y) { work(static_cast<int>(y)); });
    }
    uint8_t& At(std::vector<uint8_t>& map, int x, int y) const { return map[size_t(y) * picture_.width + x]; }

    uint8_t FindIndex(const uint8_t* pixel) const
    {
        const auto found = std::ranges::find(picture_.palette, PaletteColor{pixel[0], pixel[1], pixel[2]});
        return static_cast<uint8_t>(found == picture_.palette.end() ? 0 : found - picture_.palette.begin());
    }

    // Noise around a border of the quantizer's cells gives a color twice. The commoner one stays. The shades of a soft
    // ground have other neighbors each.
    void JoinTwins()
    {
        constexpr double least_difference = 10;
        std::array<size_t, MostMixedColors> pixels = {};
        for (const uint8_t index : indexes_)
            ++pixels[index];
        std::array<std::bitset<MostMixedColors>, MostMixedColors> near = {};
        for (size_t i = 0; i < colors_.size(); ++i) {
            for (size_t other = 0; other < colors_.size(); ++other) {
                const Color difference = Minus(colors_[i], colors_[other]);
                near[i][other] = Dot(difference, difference) < least_difference * least_difference;
            }
        }
        for (uint8_t i = 0; i < colors_.size(); ++i) {
            twins_[i] = i;
            for (uint8_t other = 0; other < colors_.size(); ++other) {
                if (near[other] == near[i] && pixels[other] > pixels[twins_[i]])
                    twins_[i] = other;
            }
        }
        for (uint8_t& index : indexes_)
            index = twins_[index];
    }

    // Those that lie among their own color
    void FindSolid(int y)
    {
        std::array<int, MostMixedColors> all = {}, solid = {};
        for (int x = 0; x < picture_.width; ++x) {
            const uint8_t own = At(indexes_, x, y);
            bool is_solid = true;
            for (int near_y = std::max(y - 1, 0); near_y <= std::min(y + 1, picture_.height - 1); ++near_y)
                for (int near_x = std::max(x - 1, 0); near_x <= std::min(x + 1, picture_.width - 1); ++near_x)
                    is_solid &= At(indexes_, near_x, near_y) == own;
            At(solid_, x, y) = is_solid;
            ++all[own];
            solid[own] += is_solid;
        }
        for (int i = 0; i < MostMixedColors; ++i)
            all_[i] += all[i], solid_count_[i] += solid[i];
    }

    // Its colors have no even areas.
    bool IsPhotograph() const
    {
        constexpr double least_solid = 0.8;
        const double solid = std::accumulate(solid_count_.begin(), solid_count_.end(), 0.0);
        return solid < least_solid * static_cast<double>(indexes_.size());
    }

    void DropMixtures()
    {
        constexpr double least_solid = 0.2;
        const int count = static_cast<int>(colors_.size());
        is_kept_.fill(true);
        for (int mixed = 0; mixed < count; ++mixed)
            is_kept_[mixed] = solid_count_[mixed] >= least_solid * all_[mixed];
        const std::array<bool, MostMixedColors> has_areas = is_kept_;
        for (int mixed = 0; mixed < count; ++mixed)
            for (int a = 0; a < count; ++a)
                for (int b = 0; b < a && !is_kept_[mixed]; ++b) // none: a color of thin lines
                    is_mixture_[mixed] |= has_areas[a] && has_areas[b] && IsMixture(colors_[mixed], a, b);
        for (int mixed = 0; mixed < count; ++mixed)
            is_kept_[mixed] = twins_[mixed] == mixed && (has_areas[mixed] || !is_mixture_[mixed]);
    }

    bool IsMixture(const Color& color, int a, int b) const
    {
        const Mixture mixture = FindMixture(color, colors_[a], colors_[b]);
        return mixture.share > 0 && mixture.share < 1 && mixture.aside < 0.06 * mixture.length;
    }

    bool IsNearSolid(int x, int y)
    {
        constexpr int reach = 2;
        const uint8_t own = At(indexes_, x, y);
        for (int near_y = std::max(y - reach, 0); near_y <= std::min(y + reach, picture_.height - 1); ++near_y)
            for (int near_x = std::max(x - reach, 0); near_x <= std::min(x + reach, picture_.width - 1); ++near_x)
                if (At(solid_, near_x, near_y) && At(indexes_, near_x, near_y) == own)
                    return true;
        return false;
    }

    int Choose(int x, int y) const
    {
        const uint8_t* pixel = original_.Row(y) + x * original_.BytesPerPixel();
        const Color color = {double(pixel[0]), double(pixel[1]), double(pixel[2])};
        const int count = static_cast<int>(colors_.size());
        int best = 0;
        double least = 1e9;
        for (int a = 0; a < count; ++a) {
            const Color difference = Minus(color, colors_[a]);
            if (is_kept_[a] && Dot(difference, difference) < least)
                best = a, least = Dot(difference, difference);
        }
        least /= 4; // else it is that color, somewhat off
        for (int a = 0; a < count; ++a) {
            for (int b = 0; b < a; ++b) {
                const Mixture mixture = FindMixture(color, colors_[a], colors_[b]);
                if (is_kept_[a] && is_kept_[b] && mixture.aside < least)
                    best = mixture.share < 0.5 ? a : b, least = mixture.aside;
            }
        }
        return best;
    }

    const CVX_Image& original_;
    CVX_Image& picture_;
    std::vector<Color> colors_;
    std::array<uint8_t, MostMixedColors> twins_ = {};
    std::vector<uint8_t> indexes_, solid_;
    std::array<std::atomic<int>, MostMixedColors> all_ = {}, solid_count_ = {};
    std::array<bool, MostMixedColors> is_kept_ = {}, is_mixture_ = {};
};

} // namespace

void MergeMixedColors(const CVX_Image& original, CVX_Image& picture)
{
    if (picture.bitsPerPixel == 24 && !picture.palette.empty() && picture.palette.size() <= MostMixedColors &&
        original.width == picture.width && original.height == picture.height && original.bitsPerPixel >= 24)
        Merger(original, picture).Merge();
}
