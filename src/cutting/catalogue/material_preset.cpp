#include "cutting/catalogue/material_preset.h"

#include "foundation/settings/registry_key.h"
#include "foundation/xml/attributes.h"

#include <algorithm>

namespace {

using Preset = CVX_VornCutMaterialPreset;

template<class T>
struct Value {
    Preset::Field field;
    T Preset::*member;
    const char* attribute;
};

constexpr Value<int32_t> speed_and_pressure[] = {
    {Preset::Speed, &Preset::speed, "speed"},
    {Preset::Pressure, &Preset::pressure, "pressure"},
};
constexpr Value<int32_t> tool_values[] = {
    {Preset::BladeDepth, &Preset::blade_depth, "bd"},
    {Preset::Offset, &Preset::offset, "bo"},
    {Preset::OffsetIndex, &Preset::offset_index, "boi"},
    {Preset::Overcut, &Preset::overcut, "ov"},
    {Preset::OvercutIndex, &Preset::overcut_index, "ovi"},
    {Preset::Quality, &Preset::quality, "qi"},
    {Preset::Passes, &Preset::passes, "mc"},
};
constexpr Value<bool> abt_switch[] = {{Preset::Abt, &Preset::abt, "abt"}};
constexpr Value<int32_t> head_values[] = {
    {Preset::StartDepth, &Preset::start_depth, "szd"}, {Preset::EndDepth, &Preset::end_depth, "ezd"},
    {Preset::UpSpeed, &Preset::up_speed, "msp"},       {Preset::PlungeSpeed, &Preset::plunge_speed, "plsp"},
    {Preset::LiftSpeed, &Preset::lift_speed, "lfsp"},
};
constexpr Value<bool> creasing_switch[] = {{Preset::Creasing, &Preset::creasing, "crs"}};

// Calls `visit` with each list of values whose fields alone decide whether they count, in the order of the files.
template<class Visit>
void VisitOptionalValues(const Visit& visit)
{
    visit(tool_values);
    visit(abt_switch);
    visit(head_values);
    visit(creasing_switch);
}

void Write(CVX_XmlWriter& writer, const Preset& preset, const auto& values)
{
    for (const auto& value : values) {
        if (preset.fields & value.field)
            WriteAttribute(writer, value.attribute, preset.*value.member);
    }
}

void Read(const CVX_XmlElement& element, Preset& preset, const auto& values)
{
    for (const auto& value : values) {
        if (ReadAttribute(element, value.attribute, preset.*value.member))
            preset.fields |= value.field;
    }
}

} // namespace

CVX_VornCutMaterialPreset::CVX_VornCutMaterialPreset(std::wstring_view preset_name, int32_t preset_speed,
                                                     int32_t preset_pressure, PresetType preset_type)
    : name(preset_name), type(preset_type), fields(Speed | Pressure | UpSpeed), speed(preset_speed),
      pressure(preset_pressure), up_speed(preset_speed), plunge_speed(preset_speed), lift_speed(preset_speed)
{
}

bool CVX_VornCutMaterialPreset::Matches(const CVX_VornCutMaterialPreset& other, bool compare_locked) const
{
    return type == other.type && (!compare_locked || locked == other.locked) && EqualValues(other);
}

bool CVX_VornCutMaterialPreset::EqualValues(const CVX_VornCutMaterialPreset& other) const
{
    if (speed != other.speed || pressure != other.pressure || name != other.name)
        return false;
    if (fields & Blade && blade != other.blade)
        return false;
    bool equal = true;
    VisitOptionalValues([&](const auto& values) {
        for (const auto& value : values)
            equal = equal && (!(fields & value.field) || this->*value.member == other.*value.member);
    });
    return equal;
}

void CVX_VornCutMaterialPreset::CopyFrom(const CVX_VornCutMaterialPreset& other)
{
    name = other.name;
    type = other.type;
    fields = other.fields;
    speed = other.speed;
    pressure = other.pressure;
    locked = other.locked;
    if (fields & Blade)
        blade = other.blade;
    VisitOptionalValues([&](const auto& values) {
        for (const auto& value : values) {
            if (fields & value.field)
                this->*value.member = other.*value.member;
        }
    });
}

void CVX_VornCutMaterialPreset::SetHolder(const CVX_VornBladePreset* preset)
{
    if (!preset)
        return;
    blade = preset->name;
    blade_locked = preset->locked;
    fields |= Blade;
}

bool CVX_VornCutMaterialPreset::ReadXml(const CVX_XmlElement& element)
{
    if (!element)
        return false;
    ReadAttribute(element, "name", name);
    Read(element, *this, speed_and_pressure);
    std::wstring word;
    ReadAttribute(element, "type", word);
    ReadPresetTypeWord(word, type);
    std::wstring blade_name;
    ReadAttribute(element, "h", blade_name);
    if (!blade_name.empty()) {
        blade = blade_name;
        fields |= Blade;
    }
    VisitOptionalValues([&](const auto& values) { Read(element, *this, values); });
    passes = std::clamp(passes, 1, most_passes);
    return true;
}

void CVX_VornCutMaterialPreset::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("<preset");
    WriteAttribute(writer, "name", name);
    Write(writer, *this, speed_and_pressure);
    WriteAttribute(writer, "type", GetPresetTypeWord(type));
    if (fields & Blade)
        WriteAttribute(writer, "h", blade);
    VisitOptionalValues([&](const auto& values) { Write(writer, *this, values); });
    writer.AppendRaw(" />\n");
}
