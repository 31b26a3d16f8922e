// Settings that few objects have: effects, gradients, material presets. What they generate isn't stored.
#include "cutting/catalogue/material_preset.h"
#include "document/effects/stone_shapes.h"
#include "document/style/gradient.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"

namespace {

// The index is the bits of the lattice's lines: 1 is written as h, 2 as v, and both together, 3,
// as a. No bits at all have no word, hence the null.
constexpr const wchar_t* LatticeLines[] = {nullptr, L"h", L"v", L"a"};
constexpr const wchar_t* Adjustments[] = {L"both", L"decrease", L"increase"};
constexpr const wchar_t* GradientKinds[] = {L"l", L"r"};
constexpr const wchar_t* PresetTypes[] = {L"c", L"d"};

// The coordinates of a gradient, by the attributes that hold them
struct PointNames {
    // A pointer to the member lets one table serve the base, applied and displayed geometry alike,
    // for writing from a const gradient as well as for reading into one.
    Point GradientGeometry::*point;
    const char *x, *y;
    int placed_since; // the version that stores where the matrices take the point
};
constexpr PointNames BasePoints[] = {{&GradientGeometry::start, "x1", "y1", 3},
                                     {&GradientGeometry::end, "x2", "y2", 3},
                                     {&GradientGeometry::start_radius, "rx1", "ry1", 4},
                                     {&GradientGeometry::end_radius, "rx2", "ry2", 4}};

// Calls `each` with the attribute and the number, for all of them in the order in which they are written.
template<class Gradient, class Call>
void ForEachNumber(Gradient& gradient, int version, Call each)
{
    // From version 4 on, the start point gives x1, y1, x1a, y1a, x1d and y1d. In version 3 the
    // radii give only their base numbers, such as rx1 and ry1, because their placed_since is 4.
    // Writer and reader both walk through here, so the names can't drift apart.
    for (const PointNames& names : BasePoints) {
        const auto point = [&](auto& geometry, const char* suffix) {
            each(std::string(names.x) + suffix, (geometry.*names.point).x);
            each(std::string(names.y) + suffix, (geometry.*names.point).y);
        };
        point(gradient.base, "");
        if (version < names.placed_since)
            continue;
        point(gradient.applied, "a");
        point(gradient.displayed, "d");
    }
    // The letter advances with each cell, row by row, so m00 is a, m10 is d and m22 is i. The
    // second matrix has the same letters after a g, from ga to gi, which keeps the two apart.
    const auto matrix = [&](auto& cells, const std::string& prefix) {
        char name = 'a';
        for (auto* cell : {&cells.m00, &cells.m01, &cells.m02, &cells.m10, &cells.m11, &cells.m12, &cells.m20,
                           &cells.m21, &cells.m22})
            each(prefix + name++, *cell);
    };
    matrix(gradient.matrix, "");
    matrix(gradient.ellipse, "g");
}

} // namespace

// Effects

void CVX_VornVtel::WriteRhinestone(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const CVX_RhinestoneSettings* settings = object.GetRhinestoneSettings();
    if (!settings)
        return;
    writer.AppendRaw("<rhinestone");
    // Settings without a stone still write the attribute, with an empty name.
    WriteAttribute(writer, "name", settings->stone ? std::wstring_view(settings->stone->name) : std::wstring_view());
    WriteAttribute(writer, "sizemm", settings->sizemm);
    WriteAttribute(writer, "spacingmm", settings->spacingmm);
    if (Since(5))
        WriteAttribute(writer, "aa", settings->aa);
    WriteAttribute(writer, "fill", settings->fill);
    // The two details are written only while aa is on. When it is off, their values don't reach
    // the file.
    if (settings->aa && Since(5)) { // how, which older programs pass over
        WriteAttribute(writer, "threshold", settings->threshold);
        WriteAttribute(writer, "adjust", settings->adjustment, Adjustments);
    }
    writer.AppendRaw(" />\n");
}

// An attribute that is missing leaves the setting as the caller passed it in, so the caller's
// settings act as the defaults. The stone is looked up by its name among the known shapes, and
// only if the file has a name.
bool CVX_VornVtel::ReadRhinestone(CVX_RhinestoneSettings& settings, const CVX_XmlElement& element)
{
    std::wstring name;
    if (ReadAttribute(element, "name", name))
        settings.stone = GetStoneShapes().FindShape(name);
    ReadNumber(element, "sizemm", settings.sizemm);
    ReadNumber(element, "spacingmm", settings.spacingmm);
    ReadAttribute(element, "aa", settings.aa);
    ReadAttribute(element, "fill", settings.fill);
    ReadNumber(element, "threshold", settings.threshold);
    ReadAttribute(element, "adjust", settings.adjustment, Adjustments);
    return true;
}

void CVX_VornVtel::WriteLattice(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const CVX_LatticeSettings* settings = object.GetLatticeSettings();
    if (!settings)
        return;
    writer.AppendRaw("<lattice");
    WriteAttribute(writer, "line", settings->lines.Bits(), LatticeLines);
    WriteAttribute(writer, "w", settings->bar_width);
    WriteAttribute(writer, "g", settings->gap);
    WriteAttribute(writer, "a", settings->angle);
    WriteAttribute(writer, "r", settings->rotate);
    WriteAttribute(writer, "i", settings->inverse);
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadLattice(CVX_LatticeSettings& settings, const CVX_XmlElement& element)
{
    // The present bits go in first, so a missing line attribute gives back the same lines. The
    // detour through a number is needed because the word list works on plain values, not on Flags.
    uint32_t lines = settings.lines.Bits();
    ReadAttribute(element, "line", lines, LatticeLines);
    settings.lines = Flags<LatticeBar>::FromBits(lines);
    ReadNumber(element, "w", settings.bar_width);
    ReadNumber(element, "g", settings.gap);
    ReadNumber(element, "a", settings.angle);
    ReadNumber(element, "r", settings.rotate);
    ReadAttribute(element, "i", settings.inverse);
    return true;
}

// The letters are names within this element only: a is an angle here and in the lattice, but k and
// d occur just here. ReadLineFill has to use the same ones, or a setting is silently left at its
// default.
void CVX_VornVtel::WriteLineFill(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const CVX_LineFillSettings* settings = object.GetLineFillSettings();
    if (!settings)
        return;
    writer.AppendRaw("<linefill");
    WriteAttribute(writer, "s", settings->Spacing);
    WriteAttribute(writer, "a", settings->Angle);
    WriteAttribute(writer, "h", settings->CrosshatchCount);
    WriteAttribute(writer, "k", settings->KeepOriginal);
    WriteAttribute(writer, "d", settings->Alternate);
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadLineFill(CVX_LineFillSettings& settings, const CVX_XmlElement& element)
{
    ReadNumber(element, "s", settings.Spacing);
    ReadNumber(element, "a", settings.Angle);
    ReadNumber(element, "h", settings.CrosshatchCount);
    ReadAttribute(element, "k", settings.KeepOriginal);
    ReadAttribute(element, "d", settings.Alternate);
    return true;
}

void CVX_VornVtel::WritePierce(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    // The whole setting is one number, and a null pointer means that the object has no such
    // effect.
    const double* spacing = object.GetPierceSettings();
    if (!spacing)
        return;
    writer.AppendRaw("<pierce");
    WriteAttribute(writer, "s", *spacing);
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadPierce(double& spacing, const CVX_XmlElement& element)
{
    ReadNumber(element, "s", spacing);
    return true;
}

// Gradients

void CVX_VornVtel::WriteGradientFill(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    // Stays null for containers, which are not asked, and for objects that have no gradient to
    // hand out. In both cases no element is written. Unlike the other attributes, a container's
    // gradient isn't replaced by that of a standard object.
    const CVX_VornGradient* gradient = nullptr;
    if (!object.IsContainer())
        object.GetGradient(gradient);
    if (!gradient)
        return;
    writer.AppendRaw("<gradient_fill");
    WriteAttribute(writer, "type", gradient->kind, GradientKinds);
    ForEachNumber(*gradient, dialect_.version,
                  [&](const std::string& name, double number) { WriteAttribute(writer, name.c_str(), number); });
    writer.AppendRaw(" >\n");
    // The stops are written in the order in which they are held, which ReadGradientFill keeps. For
    // two stops at one offset, that order decides which color lies on which side.
    for (const GradientStop& stop : gradient->stops) {
        writer.AppendRaw("<stop");
        WriteAttribute(writer, "o", double(stop.offset));
        WriteColor(writer, "c", stop.color);
        WriteAttribute(writer, "a", double(stop.opacity));
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</gradient_fill>\n");
}

bool CVX_VornVtel::ReadGradientFill(CVX_VornGradient& gradient, const CVX_XmlElement& element)
{
    ReadAttribute(element, "type", gradient.kind, GradientKinds);
    ForEachNumber(gradient, dialect_.version,
                  [&](const std::string& name, double& number) { ReadNumber(element, name.c_str(), number); });
    // Files older than placed_since hold only the base point, so the placed ones are calculated.
    // This needs the base points and the matrix, and so has to follow ForEachNumber. In version 3
    // it concerns the two radii, below that all four points. Applied and displayed get the same
    // result.
    for (const PointNames& names : BasePoints) {
        if (!Since(names.placed_since))
            gradient.displayed.*names.point = gradient.applied.*names.point =
                                                  gradient.matrix.Map(gradient.base.*names.point);
    }
    std::vector<GradientStop> stops;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("stop"))
            continue;
        // A stop without an offset lies at 0 and one without an opacity is opaque. Numbers outside
        // the range are brought to its ends, so an offset of 1.4 becomes 1.
        const float offset = static_cast<float>(ReadDouble(child, "o").value_or(0));
        const float opacity = static_cast<float>(ReadDouble(child, "a").value_or(1));
        stops.push_back({std::clamp(offset, 0.0f, 1.0f), ReadColor(child, "c").value_or(CVX_VornColor()),
                         std::clamp(opacity, 0.0f, 1.0f)});
    }
    // The stops aren't sorted or merged here. With none or one, the list goes through SetStops and
    // isn't moved in directly.
    if (stops.size() >= 2)
        gradient.stops = std::move(stops); // as they are: two at one place make an edge
    else
        gradient.SetStops(stops);
    return true;
}

// Material presets, of which documents keep no values

void CVX_VornVtel::WriteMaterialPreset(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    // Nothing is written below version 5, so an object saved in an older version loses the link to
    // its preset.
    const CVX_VornCutMaterialPreset* preset = object.PeekCutMaterialPreset();
    if (!preset || !Since(5))
        return;
    writer.AppendRaw("<cmpreset");
    WriteAttribute(writer, "t", preset->type, PresetTypes);
    WriteAttribute(writer, "n", std::wstring_view(preset->name));
    WriteAttribute(writer, "l", preset->locked);
    writer.AppendRaw(" />\n");
}

// Only type, name and lock are filled in, which is what tells one preset from another in the file.
// The other values of the preset stay as the caller passed them.
bool CVX_VornVtel::ReadMaterialPreset(CVX_VornCutMaterialPreset& preset, const CVX_XmlElement& element)
{
    ReadAttribute(element, "t", preset.type, PresetTypes);
    ReadAttribute(element, "n", preset.name);
    ReadAttribute(element, "l", preset.locked);
    return true;
}
