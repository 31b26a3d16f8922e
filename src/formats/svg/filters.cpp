/*
 * Runs an SVG filter over a drawing object and puts the outcome beside it as a picture.
 * ApplyFilter draws the object onto a surface, FilterRun takes that surface through the steps one
 * by one, TakeInk cuts out what can be seen, and Insert groups the picture with the object. Steps
 * pass layers to each other by name or by simply following one another. When the last step only
 * lays the untouched source on top, the object is kept as it is and the picture holds just what
 * lies below it. Otherwise the picture replaces it to the eye.
 */
#include "formats/svg/filters.h"

#include "document/objects/drawing.h"
#include "document/pictures/image_object.h"
#include "formats/import/shape_builder.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

using namespace vxsvgparser;
using Step = CVX_SvgFilterStep;

namespace {

using Layer = std::shared_ptr<cairo_surface_t>; // colors multiplied with alpha
using Pixel = std::array<double, 4>;            // red, green, blue, alpha, from 0 to 1; straight

// The larger of FinestPixel and a 1200th of the longer side becomes the pixel. A region 600 finest
// pixels long is drawn with 600, one of 2400 gets pixels twice as large and stays at 1200.
constexpr double FinestPixel = InternalUnitsFactor / 300, LongestSide = 1200; // in internal units; in pixels

// From 0 to 1; every pixel asks three times.
template<auto function>
double LookUp(double value)
{
    // Each function given as the template argument has its own table, filled at the first call and
    // kept from then on.
    static const auto table = [] {
        std::array<float, 4097> values;
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = static_cast<float>(function(double(i) / (values.size() - 1)));
        return values;
    }();
    // Clamping keeps the index inside the table, and the half picks the nearest of 4097 entries.
    // Even where FromLight is steepest, near black, one entry is 12.92 / 4096 or about 0.003 from
    // the next, less than one step of a byte.
    return table[static_cast<size_t>(std::clamp(value, 0.0, 1.0) * (table.size() - 1) + 0.5)];
}

// The sRGB curve, from the stored value to the amount of light: 0.5 becomes about 0.214. Steps
// that are linear calculate with the latter.
double ToLight(double value)
{
    return LookUp<[](double v) { return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4); }>(value);
}

// The inverse of ToLight, so 0.214 comes back as about 0.5.
double FromLight(double light)
{
    return LookUp<[](double v) { return v <= 0.0031308 ? v * 12.92 : 1.055 * std::pow(v, 1 / 2.4) - 0.055; }>(light);
}

class FilterRun {
public:
    // The two lengths tell how many pixels one unit of the steps covers along its x and its y
    // axis. They stay the same when the object is turned; blurring and spreading still go along
    // the rows and columns of the surface.
    FilterRun(int width, int height, const CVX_Matrix3x3& to_pixels)
        : width_(width), height_(height),
          to_pixels_(to_pixels), scale_{Length({to_pixels.m00, to_pixels.m01}), Length({to_pixels.m10, to_pixels.m11})}
    {
    }

    // Cairo hands out the surface fully transparent, which the methods below rely on when they
    // paint onto it. The layer destroys it with its last owner.
    Layer NewLayer() const
    {
        return {cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width_, height_), cairo_surface_destroy};
    }

    // Nothing when a step isn't known. Without the source, what lies below it in the last step is the result.
    Layer Run(const std::vector<Step>& steps, Layer source, bool without_source)
    {
        // Both start as the source, so a first step that names no input reads the source.
        source_ = last_ = std::move(source);
        for (const Step& step : steps) {
            // Only the last step may leave out the source. Earlier ones still need it, as their
            // results feed others.
            const bool is_last = &step == &steps.back();
            Layer made = Make(step, is_last && without_source);
            if (!made)
                return nullptr;
            // This has to come before the move below, which empties the pointer. A result name
            // that is used twice stands for the later layer from then on.
            last_ = made;
            if (!step.result.empty())
                results_[step.result] = std::move(made);
        }
        return last_;
    }

private:
    Layer Get(const std::string& name)
    {
        if (name == "SourceGraphic")
            return source_;
        // Black with the alpha of the source. The colors are all 0, so there is no light to
        // convert.
        if (name == "SourceAlpha")
            return Map(source_, false, [](Pixel& pixel) { pixel = {0, 0, 0, pixel[3]}; });
        // What lies behind the object isn't drawn here, so these inputs are transparent.
        if (name == "BackgroundImage" || name == "BackgroundAlpha")
            return NewLayer();
        // An empty or unknown name means the result of the step before, or the source in the first
        // step.
        const auto known = results_.find(name);
        return known != results_.end() ? known->second : last_;
    }

    Layer Make(const Step& step, bool without_source)
    {
        // Numbers that were left out get the usual value. A blur with the single number 3 thus
        // takes 3 for both directions.
        const auto number = [&](size_t index, double usual = 0) {
            return index < step.numbers.size() ? step.numbers[index] : usual;
        };
        switch (step.kind) {
        case Step::Blur: return Blur(Get(step.in), number(0), number(1, number(0)), step.is_linear);
        case Step::Offset: return Move(Get(step.in), {number(0), number(1)});
        case Step::Flood: return Fill(step.color, nullptr);
        case Step::Matrix: return Recolor(step);
        case Step::Composite:
            // The second input lies below and the first is put onto it. Without the source only
            // the second is left, as a plain copy.
            return step.mode == "arithmetic"
                       ? Mix(step)
                       : Combine(Get(step.in2), without_source ? nullptr : Get(step.in), OperatorOf(step.mode));
        case Step::Blend: return Combine(Get(step.in2), without_source ? nullptr : Get(step.in), OperatorOf(step.mode));
        // The list runs from the bottom to the top. Without the source the flag counts as 1 and
        // drops the last entry: of a blurred layer and SourceGraphic only the blurred one is
        // painted.
        case Step::Merge: {
            Layer merged = NewLayer();
            for (size_t i = 0; i + without_source < step.merged.size(); ++i)
                merged = Combine(merged, Get(step.merged[i]), CAIRO_OPERATOR_OVER);
            return merged;
        }
        // The numbers are the deviation, then the way in x and y. The blurred and moved input
        // serves only as a mask for the color, so its own colors don't matter.
        case Step::Shadow: {
            const Layer blurred = Blur(Get(step.in), number(0), number(0), step.is_linear);
            const Layer shadow = Fill(step.color, Move(blurred, {number(1), number(2)}));
            return without_source ? shadow : Combine(shadow, Get(step.in), CAIRO_OPERATOR_OVER);
        }
        case Step::Morphology: return Spread(Get(step.in), number(0), number(1, number(0)), step.mode == "dilate");
        // No layer ends the run, and ApplyFilter then gives up before it has changed the object.
        default: return nullptr;
        }
    }

    static cairo_operator_t OperatorOf(const std::string& mode)
    {
        static constexpr std::pair<std::string_view, cairo_operator_t> operators[] = {{"in", CAIRO_OPERATOR_IN},
                                                                                      {"out", CAIRO_OPERATOR_OUT},
                                                                                      {"atop", CAIRO_OPERATOR_ATOP},
                                                                                      {"xor", CAIRO_OPERATOR_XOR},
                                                                                      {"lighter", CAIRO_OPERATOR_ADD}};
        for (const auto& [name, action] : operators) {
            if (name == mode)
                return action;
        }
        // The position of the word is used as the BlendMode, so both have to keep the same order.
        // An empty or unknown mode paints the one layer over the other.
        const auto blend = std::ranges::find(BlendModeWords, mode);
        return blend == std::end(BlendModeWords) ? CAIRO_OPERATOR_OVER
                                                 : GetCairoOperator(BlendMode(blend - BlendModeWords));
    }

    // Neither input is changed. With no layer above, the result is a copy of the one below, which
    // Spread uses to get pixels of its own.
    Layer Combine(const Layer& below, const Layer& above, cairo_operator_t action) const
    {
        Layer combined = NewLayer();
        cairo_t* cairo = cairo_create(combined.get());
        cairo_set_source_surface(cairo, below.get(), 0, 0);
        cairo_paint(cairo);
        if (above) {
            cairo_set_operator(cairo, action);
            cairo_set_source_surface(cairo, above.get(), 0, 0);
            cairo_paint(cairo);
        }
        cairo_destroy(cairo);
        return combined;
    }

    Layer Move(const Layer& from, Point way) const
    {
        Layer moved = NewLayer();
        cairo_t* cairo = cairo_create(moved.get());
        // Taking away the mapped origin leaves only the turning and scaling of the way, not the
        // place of the object. What is pushed over the edge is lost, and what comes in is
        // transparent.
        const Point pixels = to_pixels_.Map(way) - to_pixels_.Map({});
        cairo_set_source_surface(cairo, from.get(), pixels.x, pixels.y);
        cairo_paint(cairo);
        cairo_destroy(cairo);
        return moved;
    }

    // Everywhere, or where the mask is
    Layer Fill(const CVX_SvgColor& color, const Layer& mask) const
    {
        Layer filled = NewLayer();
        cairo_t* cairo = cairo_create(filled.get());
        cairo_set_source_rgba(cairo, (color.rgb >> 16 & 255) / 255.0, (color.rgb >> 8 & 255) / 255.0,
                              (color.rgb & 255) / 255.0, color.opacity);
        // A mask lets the color through by its alpha alone.
        mask ? cairo_mask_surface(cairo, mask.get(), 0, 0) : cairo_paint(cairo);
        cairo_destroy(cairo);
        return filled;
    }

    // Cairo may make a row longer than four bytes per pixel, so steps from row to row must use the
    // stride. The wider type keeps the product from overflowing.
    uint8_t* Row(const Layer& layer, int y) const
    {
        return cairo_image_surface_get_data(layer.get()) + ptrdiff_t(y) * cairo_image_surface_get_stride(layer.get());
    }

    // Of two layers, or of one
    template<class Change>
    Layer Map(const Layer& first, bool is_linear, Change change, const Layer& second = nullptr) const
    {
        Layer changed = NewLayer();
        // The pixels are read and written behind Cairo's back: it must finish its drawing before,
        // and be told of the change afterwards.
        for (const Layer& layer : {first, second, changed}) {
            if (layer)
                cairo_surface_flush(layer.get());
        }
        for (int y = 0; y < height_; ++y) {
            const uint8_t* from = Row(first, y);
            const uint8_t* other = second ? Row(second, y) : from;
            uint8_t* to = Row(changed, y);
            for (int x = 0; x < width_; ++x, from += 4, other += 4, to += 4) {
                Pixel pixel = ToPixel(from, is_linear);
                // The parameters of the change decide whether it gets the pixel of the second
                // layer as well.
                if constexpr (std::is_invocable_v<Change, Pixel&, const Pixel&>)
                    change(pixel, ToPixel(other, is_linear));
                else
                    change(pixel);
                // Changes may leave the range from 0 to 1, so everything is clamped before the
                // color is multiplied with alpha. This also keeps each color byte at or below the
                // alpha byte, as Cairo expects: full red at alpha 0.5 is stored as 128 and 128.
                const double alpha = std::clamp(pixel[3], 0.0, 1.0);
                for (int i = 0; i < 3; ++i) {
                    const double value = std::clamp(pixel[i], 0.0, 1.0);
                    to[2 - i] = static_cast<uint8_t>(std::lround((is_linear ? FromLight(value) : value) * alpha * 255));
                }
                to[3] = static_cast<uint8_t>(std::lround(alpha * 255));
            }
        }
        cairo_surface_mark_dirty(changed.get());
        return changed;
    }

    static Pixel ToPixel(const uint8_t* from, bool is_linear)
    {
        // A transparent pixel has no color to recover, and dividing by its alpha would fail.
        if (from[3] == 0)
            return {};
        // The bytes lie as blue, green, red, alpha. A red byte of 64 at an alpha of 128 is a
        // straight red of 0.5.
        Pixel pixel = {from[2] / double(from[3]), from[1] / double(from[3]), from[0] / double(from[3]),
                       from[3] / 255.0};
        for (int i = 0; is_linear && i < 3; ++i)
            pixel[i] = ToLight(pixel[i]);
        return pixel;
    }

    // The matrix has four rows, for red, green, blue and alpha, of five numbers each: a factor for
    // each old channel and a constant. The named modes are turned into such a matrix first.
    Layer Recolor(const Step& step)
    {
        std::vector<double> m = step.numbers;
        const double value = m.empty() ? 1 : m[0];
        if (step.mode == "saturate") {
            const double s = value;
            // At 1 this is the matrix that changes nothing, as 0.213 + 0.787 = 1. At 0 the three
            // color rows are equal and give gray.
            m = {0.213 + 0.787 * s,
                 0.715 - 0.715 * s,
                 0.072 - 0.072 * s,
                 0,
                 0,
                 0.213 - 0.213 * s,
                 0.715 + 0.285 * s,
                 0.072 - 0.072 * s,
                 0,
                 0,
                 0.213 - 0.213 * s,
                 0.715 - 0.715 * s,
                 0.072 + 0.928 * s,
                 0,
                 0,
                 0,
                 0,
                 0,
                 1,
                 0};
        } else if (step.mode == "luminanceToAlpha") {
            // Only the alpha row, which starts at 15, is filled, so the colors become black.
            m.assign(20, 0);
            m[15] = 0.2125, m[16] = 0.7154, m[17] = 0.0721;
        }
        // Modes that aren't handled above end here too, unless they bring 20 numbers.
        if (m.size() != 20)
            return nullptr;
        return Map(Get(step.in), step.is_linear, [&](Pixel& pixel) {
            // All four rows must read the old values, while the pixel is overwritten channel by
            // channel.
            const Pixel old = pixel;
            for (size_t i = 0; i < 4; ++i)
                pixel[i] = m[5 * i] * old[0] + m[5 * i + 1] * old[1] + m[5 * i + 2] * old[2] + m[5 * i + 3] * old[3] +
                           m[5 * i + 4];
        });
    }

    // k1 a b + k2 a + k3 b + k4, with colors that are multiplied with their alpha
    Layer Mix(const Step& step)
    {
        std::vector<double> k = step.numbers;
        // Factors that are missing count as 0.
        k.resize(4);
        return Map(
            Get(step.in), step.is_linear,
            [&](Pixel& pixel, const Pixel& other) {
                const double a = pixel[3], b = other[3];
                const double alpha = std::clamp(k[0] * a * b + k[1] * a + k[2] * b + k[3], 0.0, 1.0);
                for (int i = 0; i < 3; ++i) {
                    const double first = pixel[i] * a, second = other[i] * b;
                    const double mixed = k[0] * first * second + k[1] * first + k[2] * second + k[3];
                    // The color may not exceed alpha while it is multiplied, so that it is at most
                    // 1 after the division. With factors 0, 0.5, 0.5, 0 an opaque red of 1 and one
                    // of 0 give 0.5.
                    pixel[i] = alpha > 0 ? std::clamp(mixed, 0.0, alpha) / alpha : 0;
                }
                pixel[3] = alpha;
            },
            Get(step.in2));
    }

    // Three boxes after each other are a good bell.
    Layer Blur(const Layer& from, double deviation_x, double deviation_y, bool is_linear) const
    {
        // The width of the box for a deviation in pixels, about 1.88 times as large and rounded: 2
        // gives 3.76 and so 4.
        const auto size = [](double deviation) {
            return static_cast<int>(std::clamp(deviation, 0.0, LongestSide) * 3 * std::sqrt(2 * std::numbers::pi) / 4 +
                                    0.5);
        };
        const int across = size(deviation_x * scale_.x), down = size(deviation_y * scale_.y);
        // The light is kept in the layer meanwhile.
        Layer blurred = Map(from, false, [&](Pixel& pixel) {
            // Map is told that nothing is linear, or it would turn the light back into stored
            // values at once. It makes a new layer, so the rows and columns can be blurred in
            // place.
            for (int i = 0; is_linear && i < 3; ++i)
                pixel[i] = ToLight(pixel[i]);
        });
        // Room for the longer of a row and a column, as both are copied here in turn.
        std::vector<uint8_t> line(4 * size_t(std::max(width_, height_)));
        const ptrdiff_t stride = cairo_image_surface_get_stride(blurred.get());
        for (int round = 0; round < 3; ++round) {
            for (int y = 0; y < height_; ++y)
                BlurLine(Row(blurred, y), width_, 4, across, round, line);
            for (int x = 0; x < width_; ++x)
                BlurLine(Row(blurred, 0) + 4 * x, height_, stride, down, round, line);
        }
        cairo_surface_mark_dirty(blurred.get());
        return !is_linear ? blurred : Map(blurred, false, [](Pixel& pixel) {
            for (int i = 0; i < 3; ++i)
                pixel[i] = FromLight(pixel[i]);
        });
    }

    // An even box lies half a pixel to the left, then to the right, and is one larger the third time.
    static void BlurLine(uint8_t* pixels, int count, ptrdiff_t step, int size, int round, std::vector<uint8_t>& old)
    {
        // A box of one pixel or none changes nothing. This is decided for each direction, so a
        // blur can go along one only.
        if (size < 2)
            return;
        // For a size of 4 the boxes reach from -2 to 1, from -1 to 2 and, with a width of 5, from
        // -2 to 2. The shifts cancel out and the picture stays in place. Odd sizes are centered
        // anyway.
        const int box = size + (size % 2 == 0 && round == 2);
        const int before = size % 2 == 0 && round == 1 ? box / 2 - 1 : box / 2;
        // The box still needs old values behind the pixel that is being written.
        for (int i = 0; i < count; ++i)
            std::copy_n(pixels + i * step, 4, old.data() + 4 * i);
        std::array<int, 4> sum{};
        const auto add = [&](int at, int sign) {
            // Pixels beyond the ends add nothing, as if they were transparent, but the sum is
            // still divided by the whole box. Edges of the surface therefore fade.
            for (int i = 0; i < 4 && at >= 0 && at < count; ++i)
                sum[i] += sign * old[4 * at + i];
        };
        for (int i = -before; i < box - before; ++i)
            add(i, 1);
        // The sum slides along: one pixel leaves it and one enters, so the time doesn't depend on
        // the size of the box. Half the box is added to round, so a sum of 10 over 4 gives 3.
        for (int at = 0; at < count; ++at) {
            for (int i = 0; i < 4; ++i)
                pixels[at * step + i] = static_cast<uint8_t>((sum[i] + box / 2) / box);
            add(at - before, -1);
            add(at - before + box, 1);
        }
    }

    // The largest or the smallest value around each pixel
    Layer Spread(const Layer& from, double radius_x, double radius_y, bool grows) const
    {
        // The time grows with the radius, unlike in BlurLine, hence the limit of 60 pixels.
        const auto reach = [](double radius) { return static_cast<int>(std::clamp(radius, 0.0, 60.0) + 0.5); };
        const int across = reach(radius_x * scale_.x), down = reach(radius_y * scale_.y);
        Layer spread = Combine(from, nullptr, CAIRO_OPERATOR_OVER);
        cairo_surface_flush(spread.get());
        std::vector<uint8_t> old(4 * size_t(std::max(width_, height_)));
        const auto run = [&](uint8_t* pixels, int count, ptrdiff_t step, int radius) {
            for (int i = 0; i < count; ++i)
                std::copy_n(pixels + i * step, 4, old.data() + 4 * i);
            // Goes byte by byte, with each channel compared only to itself in steps of four. The
            // largest or smallest color can't exceed the largest or smallest alpha, so the pixels
            // stay valid.
            for (int at = 0; at < 4 * count && radius > 0; ++at) {
                uint8_t value = old[at];
                for (int other = at - 4 * radius; other <= at + 4 * radius; other += 4) {
                    // Beyond the ends everything is transparent, so shrinking also eats in from
                    // the edge of the surface.
                    const uint8_t near = other >= 0 && other < 4 * count ? old[other] : 0;
                    value = grows ? std::max(value, near) : std::min(value, near);
                }
                pixels[at / 4 * step + at % 4] = value;
            }
        };
        for (int y = 0; y < height_; ++y)
            run(Row(spread, y), width_, 4, across);
        // Running down the columns over what the rows gave covers the whole rectangle around each
        // pixel.
        for (int x = 0; x < width_; ++x)
            run(Row(spread, 0) + 4 * x, height_, cairo_image_surface_get_stride(spread.get()), down);
        cairo_surface_mark_dirty(spread.get());
        return spread;
    }

    const int width_, height_;
    const CVX_Matrix3x3 to_pixels_; // from what the steps count in
    const Point scale_;
    Layer source_, last_;
    std::map<std::string, Layer> results_;
};

// Shadows lie below what casts them, which then stays as it is.
bool HasSourceOnTop(const std::vector<Step>& steps)
{
    const Step& last = steps.back();
    const std::string source = "SourceGraphic";
    const bool takes_source = last.in == source || (last.in.empty() && steps.size() == 1);
    switch (last.kind) {
    case Step::Merge: return !last.merged.empty() && last.merged.back() == source;
    case Step::Blend: return takes_source && (last.mode.empty() || last.mode == "normal");
    case Step::Composite: return takes_source && (last.mode.empty() || last.mode == "over");
    case Step::Shadow: return takes_source;
    default: return false;
    }
}

struct Ink {
    CVX_Image picture;
    int left = 0, top = 0; // where it lies on the surface
};

// What is more than transparent; nothing when all is
std::optional<Ink> TakeInk(cairo_surface_t* surface)
{
    const int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    cairo_surface_flush(surface);
    const auto row = [surface](int y) {
        return cairo_image_surface_get_data(surface) + ptrdiff_t(y) * cairo_image_surface_get_stride(surface);
    };
    // The bounds start inside out, and right and bottom lie one behind the last pixel. A right of
    // 0 afterwards means that no pixel was found.
    int left = width, top = height, right = 0, bottom = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (row(y)[4 * x + 3] == 0)
                continue;
            left = std::min(left, x), right = std::max(right, x + 1);
            top = std::min(top, y), bottom = y + 1;
        }
    }
    Ink ink = {{}, left, top};
    if (right == 0 || !ink.picture.Allocate(right - left, bottom - top, 32))
        return std::nullopt;
    for (int y = top; y < bottom; ++y) {
        const uint8_t* from = row(y) + 4 * left;
        uint8_t* to = ink.picture.Row(y - top);
        // Red and blue change places, from Cairo's order to that of the picture.
        for (int x = left; x < right; ++x, from += 4, to += 4)
            to[0] = from[2], to[1] = from[1], to[2] = from[0], to[3] = from[3];
    }
    UnpremultiplyPixels(ink.picture.pixels.data(), size_t(right - left) * (bottom - top));
    return ink;
}

// In the object's place, together with it
void Insert(ObjectPtr picture, CVX_VornObject& object, bool is_below)
{
    CVX_VornObject& parent = *object.GetParent();
    // The index has to be asked for while the object is still a child, and the name copied before
    // the object is handed to the group.
    const int index = parent.IndexOfChild(&object);
    ObjectPtr own = parent.TakeChild(&object);
    const CVX_WideBuffer name = own->name;
    ObjectPtr group = is_below ? GroupTogether(std::move(picture), std::move(own))
                               : GroupTogether(std::move(own), std::move(picture));
    group->name = name;
    parent.InsertChild(std::move(group), index);
}

} // namespace

// False comes before the object is regrouped or made transparent, so the caller still has it as it
// was. True may also mean that the result was fully transparent and no picture was added.
bool ApplyFilter(const FilteredObject& filtered, size_t& work_left)
{
    CVX_VornObject& object = *filtered.object;
    const std::optional<CVX_Matrix3x3> to_parent = InverseOf(object.GetAncestorMatrix());
    const CVX_Matrix3x3 to_page = object.GetWorldMatrix();
    if (!object.GetParent() || !to_parent || filtered.filter->steps.empty() || !object.IsVisible())
        return false;
    const Bounds place = MapBounds(to_page, filtered.region);
    const double side = std::max(place.Width(), place.Height());
    // Written as a negation so that sizes that aren't numbers are turned away too.
    if (!(place.Width() > 0 && place.Height() > 0 && side < 1e6))
        return false;
    const double pixel = std::max(FinestPixel, side / LongestSide);
    const auto count = [&](double length) { return std::max(1, static_cast<int>(std::ceil(length / pixel))); };

    CVX_GraphicsContext context;
    constexpr size_t work_of_file = 20'000; // every picture is written to a file of its own
    // Three steps on 1200 by 800 pixels cost 20,000 + 2,880,000 = 2,900,000. The number of steps
    // comes first, so the whole product is calculated in size_t.
    const size_t work = work_of_file + filtered.filter->steps.size() * count(place.Width()) * count(place.Height());
    // The cost is compared before the surface is made and taken off only after that worked, so the
    // rest can't fall below zero.
    if (work > work_left || !context.Create(count(place.Width()), count(place.Height()), SurfaceKind::Picture))
        return false;
    work_left -= work;
    context.Clear();
    // Puts the left top corner of the region at the first pixel.
    const cairo_matrix_t matrix = {1 / pixel, 0, 0, 1 / pixel, -place.left / pixel, -place.top / pixel};
    cairo_set_matrix(context.Cairo(), &matrix);
    context.scale = 1 / pixel;
    object.Draw(context, DrawStrokes | DrawFills | DrawFullPictures);

    // Leads from the units of the steps through the object and the page to pixels. The corner of
    // the region isn't taken off, as the run uses only lengths and differences.
    CVX_Matrix3x3 to_pixels = {.m00 = filtered.unit.x, .m11 = filtered.unit.y};
    to_pixels.Concat(to_page);
    to_pixels.Scale(1 / pixel, 1 / pixel);
    FilterRun run(context.Width(), context.Height(), to_pixels);
    const bool stays = HasSourceOnTop(filtered.filter->steps);
    // The context keeps its own hold on the surface, so the layer needs a reference of its own to
    // give back.
    const Layer source(cairo_surface_reference(context.Surface()), cairo_surface_destroy);
    const Layer result = run.Run(filtered.filter->steps, source, stays);
    if (!result)
        return false;

    if (const std::optional<Ink> ink = TakeInk(result.get())) {
        auto image = std::make_unique<CVX_VornObjectImage>();
        if (!image->SetPicture(ink->picture, WriteSideFiles))
            return false;
        image->name = L"<filter>";
        image->SetCutDrawType(CutDrawType::PrintCutPrint);
        // Sizes one pixel of the picture on the page, moves it to where the ink began and goes on
        // into the parent's coordinates. With a pixel of 2, a region at 100 and ink from column 5,
        // the left edge is at 110.
        image->TransformGeometry(CVX_Matrix3x3::Product({pixel, 0, 0, 0, pixel, 0, place.left + ink->left * pixel,
                                                         place.top + ink->top * pixel, 1},
                                                        *to_parent),
                                 StoreMatrix);
        Insert(std::move(image), object, stays);
    }
    // This also happens when there was no ink: a filter that leaves nothing makes the object
    // invisible, but it stays in the document.
    if (!stays) { // the picture shows it
        object.SetFillOpacity(0);
        object.SetStrokeOpacity(0);
    }
    return true;
}
