// Saving and restoring the graphics state, its parameters, and colors.
#include "formats/postscript/operators/operators.h"

#include <algorithm>

namespace postscript {

// Whole states

bool SaveState(Context& context)
{
    GraphicsState copy = context.State();
    copy.compound_count = 0;
    copy.saved_nodes += copy.path.nodes.size();
    context.states.push_back(std::move(copy));
    return context.Spend(4 + context.State().path.nodes.size() / 4);
}

bool RestoreState(Context& context)
{
    if (context.states.size() > 1)
        context.states.pop_back();
    return true;
}

namespace {

bool RestoreAll(Context& context)
{
    context.states.resize(1);
    return true;
}

bool MakeGState(Context& context)
{
    return context.Spend(context.State().path.nodes.size()) && context.Push(context.heap.Make<GState>(context.State()));
}

bool CurrentGState(Context& context)
{
    if (context.operands.empty())
        return context.Fail(Error::TooFewOperands);
    GState* saved = context.operands.back().As<GState>();
    if (!saved)
        return context.Fail(Error::WrongKind);
    saved->state = context.State();
    context.heap.CountGrowth(saved->state.path.nodes.size() * sizeof(Path::Node));
    return context.Spend(saved->state.path.nodes.size());
}

bool SetGState(Context& context)
{
    Object saved;
    if (!context.Pop(saved, Kind::GState))
        return false;
    GraphicsState copy = saved.As<GState>()->state;
    copy.compound_count = context.State().compound_count;
    copy.saved_nodes = context.State().saved_nodes;
    context.State() = std::move(copy);
    return context.Spend(context.State().path.nodes.size());
}

bool InitGraphics(Context& context)
{
    static_cast<GraphicsParameters&>(context.State()) = {};
    context.State().color_space = MakeColorSpace(context, "DeviceGray", {});
    return true;
}

// Parameters

template<class Number>
bool SetParameter(Context& context, Number GraphicsParameters::*parameter)
{
    Object value;
    if (!context.PopNumber(value))
        return false;
    if constexpr (std::is_same_v<Number, double>)
        context.State().*parameter = value.GetReal();
    else
        context.State().*parameter = value.GetInt();
    return true;
}

template<auto parameter>
bool PushParameter(Context& context)
{
    return context.Push(double(context.State().*parameter));
}

bool SetStrokeAdjust(Context& context)
{
    Object value;
    if (!context.Pop(value))
        return false;
    context.State().stroke_adjust = value.GetInt() != 0;
    return true;
}

template<int count>
bool TakesProcedures(Context& context)
{
    Object procedure;
    for (int i = 0; i < count; ++i) {
        if (!context.PopProcedure(procedure))
            return false;
    }
    return true;
}

template<int count>
bool PushEmptyProcedures(Context& context)
{
    for (int i = 0; i < count; ++i)
        context.Push(context.NewProcedure());
    return true;
}

// Colors

RgbColor FromHsb(double hue, double saturation, double v)
{
    const double turn = hue == 1 ? 0 : hue * 6;
    const int32_t sector = Truncate(turn);
    const double part = turn - sector;
    const double p = (1 - saturation) * v, q = (1 - part * saturation) * v, t = (1 - (1 - part) * saturation) * v;
    switch (sector) {
    case 0: return {v, t, p};
    case 1: return {q, v, p};
    case 2: return {p, v, t};
    case 3: return {p, q, v};
    case 4: return {t, p, v};
    default: return {v, p, q};
    }
}

bool SetGray(Context& context)
{
    double gray[1];
    if (!context.PopNumbers(gray))
        return false;
    context.State().SetColor(RgbColor{gray[0], gray[0], gray[0]});
    return true;
}

bool SetRgbColor(Context& context)
{
    double rgb[3];
    if (!context.PopNumbers(rgb))
        return false;
    context.State().SetColor(RgbColor{rgb[0], rgb[1], rgb[2]});
    return true;
}

bool SetHsbColor(Context& context)
{
    double hsb[3];
    if (!context.PopNumbers(hsb))
        return false;
    context.State().SetColor(FromHsb(hsb[0], hsb[1], hsb[2]));
    return true;
}

bool SetCmykColor(Context& context)
{
    double inks[4];
    if (!context.PopNumbers(inks))
        return false;
    context.State().SetColor(CmykColor{inks[0], inks[1], inks[2], inks[3]});
    return true;
}

bool CurrentGray(Context& context)
{
    const RgbColor color = context.State().stroke_color.told;
    return context.Push((color.red + color.green + color.blue) / 3);
}

bool CurrentRgbColor(Context& context)
{
    const RgbColor color = context.State().stroke_color.told;
    return context.Push(color.red, color.green, color.blue);
}

bool CurrentHsbColor(Context& context)
{
    const HsvColor color = RgbToHsv(context.State().stroke_color.told);
    return context.Push(color.hue / 360, color.saturation, color.value);
}

bool CurrentCmykColor(Context& context)
{
    const CmykColor inks = ToPlainInks(context.State().stroke_color.told);
    return context.Push(inks.cyan, inks.magenta, inks.yellow, inks.black);
}

// Color spaces

// What currentcolor reports: nulls where the family's values aren't kept
std::vector<Object> DescribeColor(std::string_view family, const RgbColor& color)
{
    const CmykColor inks = ToPlainInks(color);
    if (family == "DeviceGray" || family == "CIEBasedA")
        return {color.red};
    if (family == "DeviceRGB" || family == "CIEBasedABC")
        return {color.red, color.green, color.blue};
    if (family == "DeviceCMYK")
        return {inks.cyan, inks.magenta, inks.yellow, inks.black};
    if (family == "Indexed")
        return {color.red, Object(), Object()};
    if (family == "Separation" || family == "DeviceN" || family == "CIEBasedDEF")
        return std::vector<Object>(3);
    return std::vector<Object>(family == "CIEBasedDEFG" ? 4 : 1);
}

Object ParameterOf(const Object& space, int32_t index)
{
    return space.kind == Kind::Array && index < space.Length() ? space.As<Array>()->elements[index] : Object();
}

std::optional<Color> ComputeDeviceColor(std::string_view family, std::span<const double> values)
{
    if (family == "DeviceGray" && !values.empty())
        return RgbColor{values[0], values[0], values[0]};
    if (family == "DeviceRGB" && values.size() >= 3)
        return RgbColor{values[0], values[1], values[2]};
    if (family == "DeviceCMYK" && values.size() >= 4)
        return CmykColor{values[0], values[1], values[2], values[3]};
    return std::nullopt;
}

bool SetColorSpace(Context& context)
{
    Object space;
    if (!context.Pop(space))
        return false;
    GraphicsState& state = context.State();
    if (const Array* array = space.As<Array>(); !array)
        state.color_space = MakeColorSpace(context, TextOf(context, space), state.stroke_color.told);
    else if (!array->elements.empty())
        state.color_space = context.NewArray({array->elements.begin(), array->elements.end()});
    return context.Spend(space.Length() / 4);
}

bool SetPatternColor(Context& context, const Object& space)
{
    Object operand;
    if (!context.Pop(operand))
        return false;
    const std::shared_ptr<const Pattern> pattern = operand.kind == Kind::Dict ? operand.As<Dict>()->pattern : nullptr;
    if (!pattern)
        return true;
    if (const Object base = ParameterOf(space, 1); pattern->is_uncolored && base.kind != Kind::Null) {
        std::vector<double> components(CountComponents(base));
        if (!context.PopReals(components))
            return false;
        if (const std::optional<Color> color = ComputeColor(context, base, components))
            context.State().SetColor(*color);
    }
    context.State().pattern = pattern;
    return true;
}

bool SetColor(Context& context)
{
    const Object space = context.State().color_space;
    if (GetColorSpaceFamily(space) == "Pattern")
        return SetPatternColor(context, space);
    std::vector<double> components(CountComponents(space));
    if (!context.PopReals(components))
        return false;
    if (const std::optional<Color> color = ComputeColor(context, space, components))
        context.State().SetColor(*color);
    return true;
}

bool CurrentColor(Context& context)
{
    const GraphicsState& state = context.State();
    return context.Push(
        context.NewArray(DescribeColor(GetColorSpaceFamily(state.color_space), state.stroke_color.told)));
}

} // namespace

std::string_view GetColorSpaceFamily(const Object& space)
{
    const Object family = space.kind == Kind::Array ? ParameterOf(space, 0) : space;
    constexpr int32_t longest = 64;
    return family.Length() <= longest ? family.GetText() : "";
}

size_t CountComponents(const Object& space)
{
    constexpr int32_t most_inks = 256;
    const std::string_view family = GetColorSpaceFamily(space);
    if (family == "DeviceN" && ParameterOf(space, 1).kind == Kind::Array)
        return std::min(ParameterOf(space, 1).Length(), most_inks);
    if (family == "DeviceRGB" || family == "CIEBasedABC" || family == "CIEBasedDEF")
        return 3;
    return family == "DeviceCMYK" || family == "CIEBasedDEFG" ? 4 : 1;
}

// The table is a string with a byte for each component, or a procedure that finds them.
static std::optional<Color> ComputeIndexedColor(Context& context, const Object& space, double index)
{
    const Object base = ParameterOf(space, 1), table = ParameterOf(space, 3);
    index = std::clamp(std::trunc(index), 0.0, std::max(0.0, double(ParameterOf(space, 2).GetInt())));
    std::vector<double> components(CountComponents(base));
    if (table.IsProcedure()) {
        if (!context.Push(index) || !context.Execute(table) || !context.PopReals(components))
            return std::nullopt;
    } else {
        const std::string_view bytes = table.kind == Kind::String ? table.As<String>()->View() : "";
        const size_t first = static_cast<size_t>(index) * components.size();
        if (first + components.size() > bytes.size())
            return std::nullopt;
        for (size_t i = 0; i < components.size(); ++i)
            components[i] = static_cast<uint8_t>(bytes[first + i]) / 255.0;
    }
    return GetColorSpaceFamily(base) != "Indexed" ? ComputeColor(context, base, components) : std::nullopt;
}

std::optional<Color> ComputeColor(Context& context, const Object& space, std::span<const double> components)
{
    const std::string_view family = GetColorSpaceFamily(space);
    if (family == "Indexed" && !components.empty())
        return ComputeIndexedColor(context, space, components[0]);
    if (family != "Separation" && family != "DeviceN")
        return ComputeDeviceColor(family, components);
    const Object alternative = ParameterOf(space, 2), tint = ParameterOf(space, 3);
    if (!tint.IsProcedure())
        return std::nullopt;

    const size_t depth = context.operands.size();
    context.operands.insert(context.operands.end(), components.begin(), components.end());
    std::vector<double> values(CountComponents(alternative));
    const bool computed = context.Spend(components.size()) && context.Execute(tint) &&
                          context.operands.size() >= depth + values.size() && context.PopReals(values);
    context.operands.resize(std::min(depth, context.operands.size()));
    return computed ? ComputeDeviceColor(GetColorSpaceFamily(alternative), values) : std::nullopt;
}

Array* MakeColorSpace(Context& context, std::string_view family, const RgbColor& color)
{
    std::vector<Object> values = DescribeColor(family, color);
    if (family == "Indexed")
        values = {0, 255, 0};
    else if (family == "Separation" || family == "DeviceN")
        values = {context.heap.Intern(""), context.heap.Intern("DeviceGray"), 0.0};
    else if (family == "CIEBasedDEF" || family == "CIEBasedDEFG")
        std::ranges::fill(values, Object(color.red));
    else if (values[0].kind == Kind::Null)
        values.clear();
    values.insert(values.begin(), context.heap.Intern(family));
    return context.NewArray(std::move(values));
}

bool SetLineWidth(Context& context)
{
    return SetParameter(context, &GraphicsParameters::line_width);
}

bool SetLineCap(Context& context)
{
    return SetParameter(context, &GraphicsParameters::line_cap);
}

bool SetLineJoin(Context& context)
{
    return SetParameter(context, &GraphicsParameters::line_join);
}

bool SetMiterLimit(Context& context)
{
    return SetParameter(context, &GraphicsParameters::miter_limit);
}

bool SetFlat(Context& context)
{
    return SetParameter(context, &GraphicsParameters::flatness);
}

bool SetDash(Context& context)
{
    Object offset, lengths;
    if (!context.PopNumber(offset) || !context.Pop(lengths, Kind::Array))
        return false;
    constexpr size_t most = 16; // more than a line style holds
    const std::span<Object> elements = lengths.As<Array>()->elements;
    std::vector<double>& dashes = context.State().dashes;
    dashes.clear();
    for (const Object& length : elements.first(std::min(elements.size(), most)))
        dashes.push_back(length.GetReal());
    context.State().dash_offset = offset.GetReal();
    return true;
}

static bool CurrentDash(Context& context)
{
    const GraphicsState& state = context.State();
    return context.Push(context.NewArray({state.dashes.begin(), state.dashes.end()}), state.dash_offset);
}

OperatorTable StateOperators()
{
    static constexpr Operator table[] = {
        {"gsave", SaveState},
        {"grestore", RestoreState},
        {"grestoreall", RestoreAll},
        {"gstate", MakeGState},
        {"currentgstate", CurrentGState},
        {"setgstate", SetGState},
        {"initgraphics", InitGraphics},
        {"setlinewidth", SetLineWidth},
        {"currentlinewidth", PushParameter<&GraphicsParameters::line_width>},
        {"setlinecap", SetLineCap},
        {"currentlinecap", PushParameter<&GraphicsParameters::line_cap>},
        {"setlinejoin", SetLineJoin},
        {"currentlinejoin", PushParameter<&GraphicsParameters::line_join>},
        {"setmiterlimit", SetMiterLimit},
        {"currentmiterlimit", PushParameter<&GraphicsParameters::miter_limit>},
        {"setflat", SetFlat},
        {"currentflat", PushParameter<&GraphicsParameters::flatness>},
        {"setdash", SetDash},
        {"currentdash", CurrentDash},
        {"setstrokeadjust", SetStrokeAdjust},
        {"currentstrokeadjust", [](Context& c) { return c.Push(c.State().stroke_adjust); }},
        {"setoverprint", TakesOne<Kind::Boolean>},
        {"settransfer", TakesProcedures<1>},
        {"currenttransfer", PushEmptyProcedures<1>},
        {"setcolortransfer", TakesProcedures<4>},
        {"currentcolortransfer", PushEmptyProcedures<4>},
        {"currentblackgeneration", PushEmptyProcedures<1>},
        {"currentundercolorremoval", PushEmptyProcedures<1>},
        {"setscreen", Takes<0>},
        {"currentscreen", [](Context& c) { return c.Push(60, 0, Object()); }},
        {"setcolorscreen", Takes<0>},
        {"currentcolorscreen", Takes<0>},
    };
    return table;
}

OperatorTable ColorOperators()
{
    static constexpr Operator table[] = {
        {"setgray", SetGray},
        {"currentgray", CurrentGray},
        {"setrgbcolor", SetRgbColor},
        {"currentrgbcolor", CurrentRgbColor},
        {"sethsbcolor", SetHsbColor},
        {"currenthsbcolor", CurrentHsbColor},
        {"setcmykcolor", SetCmykColor},
        {"currentcmykcolor", CurrentCmykColor},
        {"setcolorspace", SetColorSpace},
        {"currentcolorspace", [](Context& c) { return c.Push(c.State().color_space); }},
        {"setcolor", SetColor},
        {"currentcolor", CurrentColor},
    };
    return table;
}

} // namespace postscript
