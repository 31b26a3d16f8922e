// What one material is cut or drawn with.
#pragma once

#include "cutting/catalogue/blade_preset.h"

#include <cstdint>
#include <string>
#include <string_view>

// How often a tool may go over a line. Files may ask for more, or for none, which would end a job without a cut.
inline constexpr int32_t most_passes = 100;

// A named set of values, in the units of one machine. Each preset carries those that its model offers.
class CVX_VornCutMaterialPreset : public ReferencedPreset {
public:
    // Which values it carries
    enum class Field {
        Speed = 1,
        Pressure = 2,
        Blade = 4,
        Offset = 8,
        OffsetIndex = 16,
        Overcut = 32,
        OvercutIndex = 64,
        Passes = 128,
        Quality = 256,
        Abt = 512,
        StartDepth = 1024,
        EndDepth = 2048,
        UpSpeed = 4096,
        PlungeSpeed = 8192,
        LiftSpeed = 16384,
        Creasing = 32768,
        BladeDepth = 65536,
    };
    using enum Field;
    using Fields = Flags<Field>;

    CVX_VornCutMaterialPreset() = default;
    CVX_VornCutMaterialPreset(std::wstring_view name, int32_t speed, int32_t pressure, PresetType type);

    // Comparing. Values count when this preset carries them.
    bool IsSame(const CVX_VornCutMaterialPreset& other) const { return type == other.type && name == other.name; }
    bool Matches(const CVX_VornCutMaterialPreset& other, bool compare_locked) const;
    bool EqualValues(const CVX_VornCutMaterialPreset& other) const; // whatever the types are

    // Takes over name, type and what `other` carries. `=` copies all.
    void CopyFrom(const CVX_VornCutMaterialPreset& other);
    void SetHolder(const CVX_VornBladePreset* preset); // it becomes the `blade`; null changes nothing

    // Storing. What is missing stays as it is.
    bool ReadXml(const CVX_XmlElement& element);
    void WriteXml(CVX_XmlWriter& writer) const;

    std::wstring name;
    PresetType type = PresetType::Cut;
    Fields fields;
    int32_t speed = 0, pressure = 0;
    std::wstring blade;       // the name of its blade preset; windows list these as holders
    bool blade_locked = true; // it is sought among the model's own first
    int32_t offset = 0, offset_index = 0;
    int32_t overcut = 0, overcut_index = 0;
    int32_t passes = 1;
    int32_t quality = 0;
    int32_t blade_depth = 1;
    int32_t start_depth = 0, end_depth = 0;                 // of the first and the last pass
    int32_t up_speed = 0, plunge_speed = 0, lift_speed = 0; // with the tool up, going down, going up
    bool creasing = false;                                  // the line is pressed in, not cut
    bool abt = false;
    bool locked = true;  // not one of the user's
    bool custom = false; // one of the two that follow what the user sets by hand
};
