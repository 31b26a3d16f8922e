// Patterns, shadings, halftones and pictures. Of shadings, the axial and the radial ones become gradients.
#include "formats/import/shape_builder.h"
#include "formats/postscript/filters.h"
#include "formats/postscript/images.h"
#include "formats/postscript/operators/operators.h"
#include "formats/postscript/painter.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace postscript {

namespace {

using Gradient = CVX_PostscriptParser_Gradient;

constexpr size_t MostNumbers = 1024; // of one array; a gradient has twice as many stops at most
constexpr int DeepestStitching = 4;

enum FunctionType { Sampled = 0, Exponential = 2, Stitching = 3 };

// Null unless it is a dictionary with that key
Object EntryOf(Context& context, const Object& dict, std::string_view key)
{
    return dict.kind == Kind::Dict ? context.heap.Get(*dict.As<Dict>(), key) : Object();
}

int32_t TypeOf(Context& context, const Object& dict, std::string_view key)
{
    const Object type = EntryOf(context, dict, key);
    return type.kind == Kind::Integer ? type.integer : -1;
}

std::span<const Object> ElementsOf(const Object& array)
{
    if (array.kind != Kind::Array)
        return {};
    return array.As<Array>()->elements.first(std::min<size_t>(array.Length(), MostNumbers));
}

std::vector<double> NumbersOf(const Object& object)
{
    std::vector<double> numbers;
    if (object.IsNumber())
        numbers.push_back(object.GetReal());
    for (const Object& element : ElementsOf(object))
        numbers.push_back(element.GetReal());
    return numbers;
}

// Functions, by what they give at even steps of their domain

using Samples = std::vector<std::vector<double>>;

Samples ReadSamples(Context& context, const Object& function, size_t components)
{
    constexpr size_t most = 256;
    const int32_t bits = EntryOf(context, function, "BitsPerSample").GetInt();
    const std::span<const Object> sizes = ElementsOf(EntryOf(context, function, "Size"));
    String* source = EntryOf(context, function, "DataSource").As<String>();
    if (bits < 1 || bits > 32 || sizes.empty() || sizes[0].GetInt() < 1 || !source)
        return {};
    std::string decoded;
    if (source->is_ascii85 && context.Spend(source->View().size()))
        decoded = Decode(Filter::Ascii85, source->View(), SIZE_MAX).value_or("");
    const std::string_view data = source->is_ascii85 ? decoded : source->View();

    const size_t last = sizes[0].GetInt() - 1;
    Samples samples(std::min(last + 1, most));
    for (size_t i = 0; i < samples.size(); ++i) {
        const size_t at = i * last / std::max<size_t>(samples.size() - 1, 1);
        for (size_t j = 0; j < components; ++j)
            samples[i].push_back(ReadSample(data, at * components + j, bits));
    }
    return samples;
}

// The inputs of a function at two offsets of the gradient
struct Stretch {
    double from, to, first_input, last_input;
};

double ShareOf(double value, double low, double high)
{
    return low == high ? 0 : (value - low) / (high - low);
}

std::array<double, 2> DomainOf(Context& context, const Object& dict)
{
    const std::vector<double> domain = NumbersOf(EntryOf(context, dict, "Domain"));
    return domain.size() >= 2 && domain[0] != domain[1] ? std::array{domain[0], domain[1]} : std::array{0.0, 1.0};
}

// Of the stops behind the first, those that a straight way past them would miss: whoever recolors it finds a few.
void AddNeeded(std::span<const Gradient::Stop> stops, std::vector<Gradient::Stop>& needed)
{
    constexpr double unseen = 3.0 / 255;
    const Gradient::Stop &first = stops.front(), &last = stops.back();
    const auto miss = [&](const Gradient::Stop& stop) {
        const double share = ShareOf(stop.offset, first.offset, last.offset);
        const auto miss_of = [&](double RgbColor::*part) {
            return std::abs(std::lerp(first.color.*part, last.color.*part, share) - stop.color.*part);
        };
        return std::max({miss_of(&RgbColor::red), miss_of(&RgbColor::green), miss_of(&RgbColor::blue)});
    };
    const auto between = stops.size() > 2 ? stops.subspan(1, stops.size() - 2) : stops.first(0);
    const auto inner = std::ranges::max_element(between, {}, miss);
    if (inner == between.end() || !(miss(*inner) > unseen))
        return needed.push_back(last);
    const auto farthest = stops.begin() + 1 + (inner - between.begin());
    AddNeeded({stops.begin(), farthest + 1}, needed);
    AddNeeded({farthest, stops.end()}, needed);
}

void AddSampledStops(Context& context, Gradient& gradient, const Object& space, const Object& function, Stretch stretch)
{
    Samples samples;
    if (const int32_t type = TypeOf(context, function, "FunctionType"); type == Sampled)
        samples = ReadSamples(context, function, CountComponents(space));
    else if (type == Exponential)
        samples = {NumbersOf(EntryOf(context, function, "C0")), NumbersOf(EntryOf(context, function, "C1"))};
    samples.resize(std::max<size_t>(samples.size(), 1));
    const auto [low, high] = DomainOf(context, function);
    const auto place_of = [&](double input) {
        return std::clamp(ShareOf(input, low, high), 0.0, 1.0) * (samples.size() - 1);
    };
    const double first = place_of(stretch.first_input), last = place_of(stretch.last_input);
    const double steps = std::max(std::ceil(std::abs(last - first)), 1.0);
    std::vector<Gradient::Stop> stops;
    for (int i = 0; i <= steps && context.Spend(2 * samples[0].size()); ++i) {
        const double place = std::lerp(first, last, i / steps);
        const std::vector<double>&before = samples[size_t(place)], &after = samples[size_t(std::ceil(place))];
        std::vector<double> color(std::min(before.size(), after.size()));
        for (size_t j = 0; j < color.size(); ++j)
            color[j] = std::lerp(before[j], after[j], place - std::floor(place));
        stops.push_back(
            {std::lerp(stretch.from, stretch.to, i / steps), ComputeColor(context, space, color).value_or(RgbColor())});
    }
    if (stops.empty())
        return;
    gradient.stops.push_back(stops.front());
    AddNeeded(stops, gradient.stops);
}

void AddStops(Context& context, Gradient& gradient, const Object& space, const Object& function, Stretch stretch,
              int depth)
{
    if (gradient.stops.size() >= 2 * MostNumbers || !context.Spend(20))
        return;
    if (TypeOf(context, function, "FunctionType") != Stitching || depth == DeepestStitching)
        return AddSampledStops(context, gradient, space, function, stretch);

    const auto [low, high] = DomainOf(context, function);
    std::vector<double> bounds = NumbersOf(EntryOf(context, function, "Bounds"));
    bounds.insert(bounds.begin(), low);
    bounds.push_back(high);
    const std::vector<double> encode = NumbersOf(EntryOf(context, function, "Encode"));
    const std::span<const Object> parts = ElementsOf(EntryOf(context, function, "Functions"));
    const auto [least, most] = std::minmax(stretch.first_input, stretch.last_input);
    context.Spend(bounds.size() + encode.size());
    for (size_t i = 0; i + 1 < bounds.size(); ++i) {
        const double begin = std::max(bounds[i], least), end = std::min(bounds[i + 1], most);
        if (!(begin < end))
            continue;
        const auto offset_of = [&](double input) {
            return std::lerp(stretch.from, stretch.to, ShareOf(input, stretch.first_input, stretch.last_input));
        };
        const auto encoded = [&](double input) {
            const double share = ShareOf(input, bounds[i], bounds[i + 1]);
            return 2 * i + 1 < encode.size() ? std::lerp(encode[2 * i], encode[2 * i + 1], share) : share;
        };
        AddStops(context, gradient, space, i < parts.size() ? parts[i] : Object(),
                 {offset_of(begin), offset_of(end), encoded(begin), encoded(end)}, depth + 1);
    }
}

// Shadings

Gradient LoadShading(Context& context, const Object& shading, const CVX_Matrix3x3 matrix)
{
    const auto shape = Gradient::Shape(TypeOf(context, shading, "ShadingType"));
    const Object space = EntryOf(context, shading, "ColorSpace");
    const std::vector<double> coords = NumbersOf(EntryOf(context, shading, "Coords"));
    const bool is_axial = shape == Gradient::Shape::Axial && coords.size() == 4;
    const bool is_radial = shape == Gradient::Shape::Radial && coords.size() == 6;
    if (space.kind == Kind::Null || (!is_axial && !is_radial))
        return {};

    Gradient gradient;
    gradient.shape = shape;
    gradient.start = matrix.Map({coords[0], coords[1]});
    gradient.end = is_axial ? MapAxisEnd({coords[0], coords[1]}, {coords[2], coords[3]}, matrix)
                            : matrix.Map({coords[3], coords[4]});
    if (is_radial) {
        const double scale = Length({matrix.m00, matrix.m01});
        gradient.start_radius = coords[2] * scale;
        gradient.end_radius = coords[5] * scale;
    }
    const Object function = EntryOf(context, shading, "Function");
    const auto [first, last] = DomainOf(context, shading);
    if (const int32_t type = TypeOf(context, function, "FunctionType");
        type == Sampled || type == Exponential || type == Stitching)
        AddStops(context, gradient, space, function, {0, 1, first, last}, 0);
    return gradient;
}

bool ShFill(Context& context)
{
    Object shading;
    if (!context.Pop(shading, Kind::Dict))
        return false;
    if (context.painter)
        context.painter->OnShadingFill(context, LoadShading(context, shading, context.State().matrix));
    return true;
}

// Patterns

bool MakePattern(Context& context)
{
    constexpr int32_t tiling = 1, shaded = 2, uncolored = 2;
    Object matrix, description;
    if (!PopMatrix(context, matrix) || !context.Pop(description, Kind::Dict))
        return false;
    const int32_t type = TypeOf(context, description, "PatternType");
    auto pattern = std::make_shared<Pattern>();
    pattern->is_uncolored = type == tiling && EntryOf(context, description, "PaintType").GetInt() == uncolored;
    if (type == shaded) {
        pattern->gradient = LoadShading(context, EntryOf(context, description, "Shading"),
                                        CVX_Matrix3x3::Product(ReadMatrixArray(matrix), context.State().matrix));
    }
    context.heap.CountKept(sizeof(Pattern) + pattern->gradient.stops.capacity() * sizeof(Gradient::Stop));
    Dict* made = context.heap.Make<Dict>();
    made->pattern = std::move(pattern);
    return context.Push(made);
}

bool SetPattern(Context& context)
{
    Object operand;
    if (!context.Pop(operand))
        return false;
    if (const Dict* dict = operand.As<Dict>(); dict && dict->pattern)
        context.State().pattern = dict->pattern;
    return true;
}

} // namespace

OperatorTable PatternOperators()
{
    static constexpr Operator table[] = {
        {"makepattern", MakePattern},
        {"setpattern", SetPattern},
        {"shfill", ShFill},
        {"sethalftone", Takes<1>},
        {"currenthalftone", [](Context& c) { return c.Push(c.standard.halftone); }},
        {"image", PaintImage},
        {"colorimage", PaintColorImage},
        {"imagemask", PaintImageMask},
    };
    return table;
}

OperatorTable HalftoneOperators()
{
    static constexpr Operator table[] = {
        {"HalftoneType", [](Context& c) { return c.Push(1); }},
        {"Frequency", [](Context& c) { return c.Push(1); }},
        {"Angle", [](Context& c) { return c.Push(1); }},
        {"SpotFunction", Takes<0>},
    };
    return table;
}

} // namespace postscript
