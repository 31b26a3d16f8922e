// Patterns, shadings, halftones and pictures. Of shadings, the axial and the radial ones become gradients.
#include "formats/postscript/filters.h"
#include "formats/postscript/images.h"
#include "formats/postscript/operators/operators.h"
#include "formats/postscript/painter.h"

#include <algorithm>
#include <array>

namespace postscript {

namespace {

using Gradient = CVX_PostscriptParser_Gradient;

constexpr size_t MostNumbers = 1024; // of one array; a gradient has twice as many stops at most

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

// Functions: only the colors at their two ends count.

using EndValues = std::array<std::vector<double>, 2>;

EndValues ReadEndSamples(Context& context, const Object& function, size_t components)
{
    const int32_t bits = EntryOf(context, function, "BitsPerSample").GetInt();
    const std::span<const Object> sizes = ElementsOf(EntryOf(context, function, "Size"));
    String* source = EntryOf(context, function, "DataSource").As<String>();
    if (bits < 1 || bits > 32 || sizes.empty() || sizes[0].GetInt() < 1 || !source)
        return {};
    std::string decoded;
    if (source->is_ascii85 && context.Spend(source->View().size()))
        decoded = Decode(Filter::Ascii85, source->View(), SIZE_MAX).value_or("");
    const std::string_view data = source->is_ascii85 ? decoded : source->View();

    EndValues ends;
    for (size_t i = 0; i < components; ++i) {
        ends[0].push_back(ReadSample(data, i, bits));
        ends[1].push_back(ReadSample(data, size_t(sizes[0].GetInt() - 1) * components + i, bits));
    }
    return ends;
}

void AddStops(Context& context, Gradient& gradient, const Object& space, const Object& function, double from, double to)
{
    EndValues ends;
    if (const int32_t type = TypeOf(context, function, "FunctionType"); type == Sampled)
        ends = ReadEndSamples(context, function, CountComponents(space));
    else if (type == Exponential)
        ends = {NumbersOf(EntryOf(context, function, "C0")), NumbersOf(EntryOf(context, function, "C1"))};
    context.Spend(20 + ends[0].size() + ends[1].size());
    gradient.stops.push_back({from, ComputeColor(context, space, ends[0]).value_or(RgbColor())});
    gradient.stops.push_back({to, ComputeColor(context, space, ends[1]).value_or(RgbColor())});
}

void ReadStops(Context& context, Gradient& gradient, const Object& space, const Object& function)
{
    const int32_t type = TypeOf(context, function, "FunctionType");
    if (type == Sampled || type == Exponential)
        AddStops(context, gradient, space, function, 0, 1);
    if (type != Stitching)
        return;
    const std::vector<double> bounds = NumbersOf(EntryOf(context, function, "Bounds"));
    const std::span<const Object> parts = ElementsOf(EntryOf(context, function, "Functions"));
    for (size_t i = 0; i <= bounds.size(); ++i) {
        AddStops(context, gradient, space, i < parts.size() ? parts[i] : Object(), i > 0 ? bounds[i - 1] : 0,
                 i < bounds.size() ? bounds[i] : 1);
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
    gradient.end = matrix.Map({coords[coords.size() / 2], coords[coords.size() / 2 + 1]});
    if (is_radial) {
        const double scale = Length({matrix.m00, matrix.m01});
        gradient.start_radius = coords[2] * scale;
        gradient.end_radius = coords[5] * scale;
    }
    ReadStops(context, gradient, space, EntryOf(context, shading, "Function"));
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

// Pictures: only those that a dictionary describes are painted, and no masks.

template<bool paints>
bool Image(Context& context)
{
    Object top;
    if (!context.Pop(top))
        return false;
    if (top.kind != Kind::Dict)
        return context.Discard(4);
    if (paints)
        DecodeFromDictionary(context, *top.As<Dict>());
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
        {"image", Image<true>},
        {"colorimage", Image<true>},
        {"imagemask", Image<false>},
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
