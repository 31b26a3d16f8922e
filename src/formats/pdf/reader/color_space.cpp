#include "formats/pdf/reader/color_space.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vxpdf {

using Family = CVX_PdfColorSpace::Family;

namespace {

double At(std::span<const double> color, size_t index)
{
    return index < color.size() ? color[index] : 0;
}

double Limit(double component)
{
    return component > 0 ? std::min(component, 1.0) : 0;
}

RgbColor FromDevice(std::span<const double> color, size_t components)
{
    const auto at = [&](size_t index) { return Limit(At(color, index)); };
    if (components == 4)
        return CmykToRgb({at(0), at(1), at(2), at(3)});
    return components == 3 ? RgbColor{at(0), at(1), at(2)} : RgbColor{at(0), at(0), at(0)};
}

// Its white, whichever that is, becomes the white of sRGB.
RgbColor FromLab(std::span<const double> color)
{
    const auto expand = [](double f) { return f * f * f > 0.008856 ? f * f * f : (f - 16.0 / 116) / 7.787; };
    const auto encode = [](double v) {
        return Limit(v > 0.0031308 ? 1.055 * std::pow(v, 1 / 2.4) - 0.055 : 12.92 * v);
    };
    const double fy = (At(color, 0) + 16) / 116;
    const double x = expand(fy + At(color, 1) / 500), y = expand(fy), z = expand(fy - At(color, 2) / 200);
    return {encode(3.02173 * x - 1.61687 * y - 0.40485 * z), encode(-0.94375 * x + 1.91614 * y + 0.02762 * z),
            encode(0.06937 * x - 0.22899 * y + 1.15963 * z)};
}

} // namespace

uint8_t ToByte(double component)
{
    return static_cast<uint8_t>(Limit(component) * 255 + 0.5);
}

uint32_t ToPacked(const RgbColor& color)
{
    return ToByte(color.red) | ToByte(color.green) << 8 | ToByte(color.blue) << 16;
}

// Converting

RgbColor CVX_PdfColorSpace::ToRgb(std::span<const double> color) const
{
    switch (family) {
    case Family::Device: return FromDevice(color, components);
    case Family::IccBased: return ThroughProfile(color);
    case Family::Lab: return FromLab(color);
    case Family::Pattern: return base ? base->ToRgb(color) : FromDevice(color, color.size());
    case Family::Indexed: return palette[At(color, 0) > 0 ? size_t(std::min(At(color, 0), palette.size() - 1.0)) : 0];
    case Family::Separation: return FromTint(Limit(At(color, 0)));
    case Family::DeviceN: return FromColorants(color);
    default: return {};
    }
}

RgbColor CVX_PdfColorSpace::ToRgbWithoutProfile(std::span<const double> color) const
{
    return family == Family::IccBased ? FromDevice(color, components) : ToRgb(color);
}

RgbColor CVX_PdfColorSpace::ThroughProfile(std::span<const double> color) const
{
    if (!profile_)
        return FromDevice(color, components);
    uint8_t from[4], to[3];
    for (size_t i = 0; i < 4; ++i)
        from[i] = static_cast<uint8_t>(Limit(At(color, i)) * 255);
    profile_->Convert(from, to, 1);
    return {to[0] / 255.0, to[1] / 255.0, to[2] / 255.0};
}

// A tint is that share of the inks of the full color.
RgbColor CVX_PdfColorSpace::FromTint(double tint) const
{
    const RgbColor full = base->ToRgbWithoutProfile(full_tint_);
    if (tint == 1)
        return full;
    const CmykColor plain = ToPlainInks(full);
    std::array inks = {plain.cyan, plain.magenta, plain.yellow, plain.black};
    for (size_t i = 0; i < inks.size(); ++i)
        inks[i] = tint * (base->components == 4 ? At(full_tint_, i) : inks[i]);
    return FromDevice(inks, 4);
}

RgbColor CVX_PdfColorSpace::FromColorants(std::span<const double> color) const
{
    if (tint_transform_)
        return base->ToRgbWithoutProfile(tint_transform_->Evaluate(color));
    std::array<double, 4> inks{};
    for (size_t i = 0; i < channels_.size(); ++i) {
        if (channels_[i] >= 0)
            inks[channels_[i]] = At(color, i);
    }
    return FromDevice(inks, 4);
}

// Reading

CVX_PdfColorSpace ColorSpaces::MakePatternSpace()
{
    CVX_PdfColorSpace space;
    space.family = Family::Pattern;
    return space;
}

const CVX_PdfColorSpace* ColorSpaces::FindBuiltIn(std::string_view name) const
{
    if (name == "DeviceGray" || name == "CalGray")
        return &gray;
    if (name == "DeviceRGB" || name == "CalRGB")
        return &rgb;
    if (name == "DeviceCMYK")
        return &cmyk;
    return name == "Pattern" ? &pattern_ : nullptr;
}

const CVX_PdfColorSpace& ColorSpaces::Load(Value definition, int depth)
{
    const std::string name = (definition.IsArray() ? definition.At(0) : definition).Name();
    if (const CVX_PdfColorSpace* built_in = FindBuiltIn(name); built_in && !(name == "Pattern" && definition.At(1)))
        return *built_in;
    if (depth > DeepestNesting)
        return not_set;
    const void* key = (name == "ICCBased" ? definition.At(1) : definition).Identity();
    if (const auto known = loaded_.find(key); known != loaded_.end())
        return known->second;

    CVX_PdfColorSpace space;
    if (name == "ICCBased") {
        LoadIccBased(space, definition.At(1), depth + 1);
    } else if (name == "Indexed") {
        LoadIndexed(space, definition, depth + 1);
    } else if (name == "Separation") {
        LoadSeparation(space, definition, depth + 1);
    } else if (name == "DeviceN") {
        LoadDeviceN(space, definition, depth + 1);
    } else if (name == "Pattern") {
        space.family = Family::Pattern;
        space.base = &Load(definition.At(1), depth + 1);
    } else if (name == "Lab") {
        space.family = Family::Lab;
        space.components = 3;
    }
    // One that names itself is there by now, and stays: no chain of bases leads in a circle.
    return loaded_.try_emplace(key, std::move(space)).first->second;
}

void ColorSpaces::LoadIccBased(CVX_PdfColorSpace& space, Value stream, int depth)
{
    const size_t count = stream["N"] ? stream["N"].Integer() : Load(stream["Alternate"], depth).components;
    if (count != 1 && count != 3 && count != 4)
        return;
    const std::string profile = stream.Stream().value_or("");
    constexpr size_t kind_of_color = 16;
    const bool is_lab = count == 3 && profile.find("Lab ", kind_of_color) == kind_of_color; // Illustrator's spot colors
    space.family = is_lab ? Family::Lab : Family::IccBased;
    space.components = count;
    if (CVX_IccTransform transform;
        count > 1 && transform.CreateColorTransform(profile, count == 3 ? ColorSource::Rgb : ColorSource::Cmyk))
        space.profile_ = std::move(transform);
}

void ColorSpaces::LoadIndexed(CVX_PdfColorSpace& space, Value definition, int depth)
{
    const CVX_PdfColorSpace& base = Load(definition.At(1), depth);
    if (definition.Size() != 4 || base.components == 0)
        return;
    space.family = Family::Indexed;
    space.components = 1;
    const std::string lookup = definition.At(3).Stream().value_or(definition.At(3).String());
    std::vector<double> color(base.components);
    for (int entry = 0; entry <= std::clamp(definition.At(2).Integer(), 0, 255); ++entry) {
        for (size_t i = 0; i < color.size(); ++i) {
            const double byte = GetSample(lookup, entry * color.size() + i, 8);
            color[i] = base.family != Family::Lab ? byte / 255 : i == 0 ? byte / 2.55 : byte - 128;
        }
        space.palette.push_back(base.ToRgbWithoutProfile(color));
    }
}

void ColorSpaces::LoadSeparation(CVX_PdfColorSpace& space, Value definition, int depth)
{
    if (definition.Size() < 4)
        return;
    space.family = Family::Separation;
    space.components = 1;
    space.base = &Load(definition.At(2), depth);
    if (const auto transform = CreatePdfFunction(definition.At(3)))
        space.full_tint_ = transform->Evaluate(1);
    if (space.full_tint_.empty())
        space.base = &gray; // black
}

void ColorSpaces::LoadDeviceN(CVX_PdfColorSpace& space, Value definition, int depth)
{
    static constexpr std::array<std::string_view, 4> inks = {"Cyan", "Magenta", "Yellow", "Black"};
    space.family = Family::DeviceN;
    space.components = std::min<size_t>(definition.At(1).Size(), 32);
    for (size_t i = 0; i < space.components; ++i) {
        const auto ink = std::ranges::find(inks, definition.At(1).At(i).Name());
        space.channels_.push_back(ink == inks.end() ? -1 : int(ink - inks.begin()));
    }
    space.base = &Load(definition.At(2), depth);
    if (std::ranges::count(space.channels_, -1) > 0) // spot colors
        space.tint_transform_ = CreatePdfFunction(definition.At(3));
}

} // namespace vxpdf
