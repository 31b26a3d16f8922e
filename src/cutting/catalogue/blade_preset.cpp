#include "cutting/catalogue/blade_preset.h"

#include "foundation/xml/attributes.h"

namespace {

struct Value {
    CVX_VornBladePreset::Field field;
    int32_t CVX_VornBladePreset::*member;
    const char* attribute;
};

constexpr Value values[] = {
    {CVX_VornBladePreset::Offset, &CVX_VornBladePreset::offset, "bo"},
    {CVX_VornBladePreset::OffsetIndex, &CVX_VornBladePreset::offset_index, "boi"},
    {CVX_VornBladePreset::Overcut, &CVX_VornBladePreset::overcut, "ov"},
    {CVX_VornBladePreset::OvercutIndex, &CVX_VornBladePreset::overcut_index, "ovi"},
};

} // namespace

std::wstring_view GetPresetTypeWord(PresetType type)
{
    return type == PresetType::Draw ? L"draw" : L"cut";
}

void ReadPresetTypeWord(std::wstring_view word, PresetType& type)
{
    if (word == L"cut")
        type = PresetType::Cut;
    else if (word == L"draw")
        type = PresetType::Draw;
}

CVX_VornBladePreset::CVX_VornBladePreset(std::wstring_view preset_name, int32_t preset_offset, int32_t preset_overcut,
                                         Fields preset_fields, PresetType preset_type)
    : name(preset_name), type(preset_type), fields(preset_fields)
{
    (fields & OffsetIndex ? offset_index : offset) = preset_offset;
    (fields & OvercutIndex ? overcut_index : overcut) = preset_overcut;
}

void CVX_VornBladePreset::CopyValues(const CVX_VornBladePreset& other)
{
    fields = other.fields;
    for (const Value& value : values) {
        if (fields & value.field)
            this->*value.member = other.*value.member;
    }
}

bool CVX_VornBladePreset::ReadXml(const CVX_XmlElement& element)
{
    if (!element)
        return false;
    fields = 0;
    ReadAttribute(element, "name", name);
    for (const Value& value : values) {
        if (ReadAttribute(element, value.attribute, this->*value.member))
            fields |= value.field;
    }
    std::wstring word;
    ReadAttribute(element, "type", word);
    ReadPresetTypeWord(word, type);
    return true;
}

void CVX_VornBladePreset::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("<preset");
    WriteAttribute(writer, "name", name);
    for (const Value& value : values) {
        if (fields & value.field)
            WriteAttribute(writer, value.attribute, this->*value.member);
    }
    WriteAttribute(writer, "type", GetPresetTypeWord(type));
    writer.AppendRaw(" />\n");
}
