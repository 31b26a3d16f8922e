#include "cutting/catalogue/model_settings.h"

#include "cutting/catalogue/model_class.h"
#include "foundation/settings/registry_key.h"
#include "foundation/xml/attributes.h"

#include <algorithm>

using Preset = CVX_VornCutMaterialPreset;

// The pointer

void PointerCalibration::WriteXml(CVX_XmlWriter& writer) const
{
    WriteAttribute(writer, "zo_cal", pending);
    WriteAttribute(writer, "zo_calx", x);
    WriteAttribute(writer, "zo_caly", y);
    WriteAttribute(writer, "zo_calxa", machine_x);
    WriteAttribute(writer, "zo_calya", machine_y);
}

void PointerCalibration::ReadXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "zo_cal", pending);
    ReadAttribute(element, "zo_calx", x);
    ReadAttribute(element, "zo_caly", y);
    ReadAttribute(element, "zo_calxa", machine_x);
    ReadAttribute(element, "zo_calya", machine_y);
}

// GCC i-Craft

// They leave the blade as it is.
void CVX_VornCutterSettings_GccICraft::SetCustomMaterialPresetValues()
{
    CVX_VornCutMaterialPresetManager& presets = GetMaterialPresets(0);
    for (Preset* preset : {&presets.custom_cut, &presets.custom_draw}) {
        preset->speed = model.more.material.cut_speed;
        preset->pressure = model.more.material.cut_pressure;
        preset->fields |= Preset::Speed | Preset::Pressure;
    }
}

// KNK Force

void CVX_VornCutterSettings_KnkForce::ResetToDefaults(ResetGroups groups)
{
    CVX_VornCutterSettings::ResetToDefaults(groups);
    if (groups & ResetSecondHead) {
        second_tool_offset_x = 0;
        second_tool_offset_y = 1778;
    }
}

PrintCutMode CVX_VornCutterSettings_KnkForce::GetPrintCutMode() const
{
    return mark_layout == model.marks.second_layout ? PrintCutMode::Automatic : PrintCutMode::Manual;
}

void CVX_VornCutterSettings_KnkForce::FillDepthList(TextList& list) const
{
    FillNumberList(list, std::max(lowest_surface - tool_surface_height, 1));
}

void CVX_VornCutterSettings_KnkForce::FillHeadSpeedList(TextList& list) const
{
    FillNumberList(list, 40);
}

void CVX_VornCutterSettings_KnkForce::ReadExtraSettingsXml(const CVX_XmlElement&)
{
    origin_offset_x = origin_offset_y = 0; // each job sets it
}

void CVX_VornCutterSettings_KnkForce::SetCustomMaterialPresetValues()
{
    const auto set_head = [](Preset& preset, int32_t up_speed, int32_t head_speed, int32_t depth) {
        preset.passes = 1;
        preset.up_speed = up_speed;
        preset.plunge_speed = preset.lift_speed = head_speed;
        preset.start_depth = preset.end_depth = depth;
        preset.fields |= Preset::Passes | Preset::UpSpeed | Preset::PlungeSpeed | Preset::LiftSpeed |
                         Preset::StartDepth | Preset::EndDepth;
    };
    for (int32_t head : {0, 1}) {
        CVX_VornCutMaterialPresetManager& presets = GetMaterialPresets(head);
        presets.custom_cut.speed = model.more.material.cut_speed;
        presets.custom_cut.pressure = model.more.material.cut_pressure;
        presets.custom_cut.fields |= Preset::Speed | Preset::Pressure;
        set_head(presets.custom_cut, model.more.material.cut_speed, 20, 80);
        set_head(presets.custom_draw, 25, 15, 35);
        presets.custom_draw.SetHolder(&GetBladePresets(0).GetDefaultDrawOrCustom());
    }
}

// KNK Zing Orbit

namespace {

constexpr const wchar_t* orbit_mode_words[] = {L"n", L"e", L"c"};

} // namespace

void CVX_VornCutterSettings_KnkOrbit::ResetToDefaults(ResetGroups groups)
{
    CVX_VornCutterSettings::ResetToDefaults(groups);
    orbit_mode = OrbitMode::Normal;
    diameter = 1;
    motor_enabled = false;
    if (groups & ResetLaserOffset)
        calibration.Reset();
}

void CVX_VornCutterSettings_KnkOrbit::WriteExtraSettingsXml(CVX_XmlWriter& writer) const
{
    WriteAttribute(writer, "orbit_mode", orbit_mode, orbit_mode_words);
    WriteAttribute(writer, "diameter", diameter);
    WriteAttribute(writer, "enable_motor", motor_enabled);
    calibration.WriteXml(writer);
}

void CVX_VornCutterSettings_KnkOrbit::ReadExtraSettingsXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "orbit_mode", orbit_mode, orbit_mode_words);
    ReadAttribute(element, "diameter", diameter);
    ReadAttribute(element, "enable_motor", motor_enabled);
    laser_offset_x = laser_offset_y = 0; // the calibration replaces it
    calibration.ReadXml(element);
}

// Pembrolin eMalto

namespace {

constexpr const wchar_t* paper_mode_words[] = {L"tray", L"roll"};
constexpr const wchar_t* cut_draw_words[] = {L"normal", L"cutall", L"drawall"};
constexpr const wchar_t* firmware_words[] = {L"1", L"2"};

} // namespace

void CVX_VornCutterSettings_Pembrolin::ResetToDefaults(ResetGroups groups)
{
    CVX_VornCutterSettings::ResetToDefaults(groups);
    if (groups & ResetDrawMode)
        cut_draw_mode = CutDrawMode::Normal;
    if (groups & ResetCutOptions) {
        paper_mode = PaperMode::Tray;
        second_firmware = true;
    }
}

void CVX_VornCutterSettings_Pembrolin::SaveExtraToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const
{
    const std::wstring base(prefix);
    key.WriteString(base + L"_emalto_papermode", paper_mode_words[static_cast<size_t>(paper_mode)]);
    key.WriteString(base + L"_emalto_cutdraw", cut_draw_words[static_cast<size_t>(cut_draw_mode)]);
    key.WriteString(base + L"_emalto_firmware", firmware_words[second_firmware]);
}

void CVX_VornCutterSettings_Pembrolin::WriteExtraSettingsXml(CVX_XmlWriter& writer) const
{
    WriteAttribute(writer, "emalto_papermode", paper_mode, paper_mode_words);
    WriteAttribute(writer, "emalto_cutdraw", cut_draw_mode, cut_draw_words);
    WriteAttribute(writer, "emalto_firmware", second_firmware, firmware_words);
}

void CVX_VornCutterSettings_Pembrolin::ReadExtraSettingsXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "emalto_papermode", paper_mode, paper_mode_words);
    ReadAttribute(element, "emalto_cutdraw", cut_draw_mode, cut_draw_words);
    ReadAttribute(element, "emalto_firmware", second_firmware, firmware_words);
}

// Saga ARMS

void CVX_VornCutterSettings_SagaArms::ResetToDefaults(ResetGroups groups)
{
    constexpr const wchar_t* server = L"127.0.0.1";
    CVX_VornCutterSettings::ResetToDefaults(groups);
    if (groups & ResetConnection)
        port_settings.address = server;
    if (groups & ResetPorts) {
        CVX_DevicePort& port = GetPort(ConnectionKind::BridgeServer);
        port = {ConnectionKind::BridgeServer, model.reset->port.network_port, server, {}};
    }
    if (CVX_VornRegMarks* marks = GetRegMarks())
        marks->ResetDefaults();
}

// SkyCut

void CVX_VornCutterSettings_SkyCut::ResetToDefaults(ResetGroups groups)
{
    CVX_VornCutterSettings::ResetToDefaults(groups);
    cylinder_mode = motor_enabled = false;
    if (groups & ResetLaserOffset)
        calibration.Reset();
}

void CVX_VornCutterSettings_SkyCut::WriteExtraSettingsXml(CVX_XmlWriter& writer) const
{
    WriteAttribute(writer, "cylinder_mode", cylinder_mode);
    WriteAttribute(writer, "enable_motor", motor_enabled);
    calibration.WriteXml(writer);
}

void CVX_VornCutterSettings_SkyCut::ReadExtraSettingsXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "cylinder_mode", cylinder_mode);
    ReadAttribute(element, "enable_motor", motor_enabled);
    laser_offset_x = laser_offset_y = 0; // the calibration replaces it
    calibration.ReadXml(element);
}

// PrismCut

void CVX_VornCutterSettings_USCutterPrismCut::ResetToDefaults(ResetGroups groups)
{
    constexpr const wchar_t* factory_address = L"192.168.4.1";
    CVX_VornCutterSettings_SkyCut::ResetToDefaults(groups);
    if (groups & ResetCutOptions)
        end_action = EndAction::Nothing;
    if (groups & ResetConnection)
        port_settings.address = factory_address;
    if (groups & ResetPorts)
        GetPort(ConnectionKind::Tcp).path = factory_address;
}
