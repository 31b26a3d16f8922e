// How far the tip of a blade trails its axis, and how far it cuts past the start of a closed contour.
#pragma once

#include "cutting/catalogue/preset_reference.h"
#include "foundation/flags.h"

#include <cstdint>
#include <string>
#include <string_view>

class CVX_RegistryKey;
class CVX_XmlElement;
class CVX_XmlWriter;

enum class PresetType : int32_t { Cut = 0, Draw = 1 };
std::wstring_view GetPresetTypeWord(PresetType type);
void ReadPresetTypeWord(std::wstring_view word, PresetType& type); // an unknown word changes nothing

// A named pair of both, in steps of the machine or as places in lists that the model offers.
class CVX_VornBladePreset : public ReferencedPreset {
public:
    // Which values are in use
    enum class Field { Offset = 1, Overcut = 2, OffsetIndex = 4, OvercutIndex = 8, AutoBlade = 64 };
    using enum Field;
    using Fields = Flags<Field>;

    CVX_VornBladePreset() = default;
    // Offset and overcut go where `fields` says.
    CVX_VornBladePreset(std::wstring_view name, int32_t offset, int32_t overcut, Fields fields, PresetType type);

    void CopyValues(const CVX_VornBladePreset& other); // no name, no type

    // Storing. What is missing stays as it is.
    bool ReadXml(const CVX_XmlElement& element);
    void WriteXml(CVX_XmlWriter& writer) const;

    std::wstring name;
    PresetType type = PresetType::Cut;
    Fields fields;
    int32_t offset = 0, overcut = 0;
    int32_t offset_index = 0, overcut_index = 0;
    bool locked = true; // not one of the user's
};
