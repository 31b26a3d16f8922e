// The settings of a model in the brand's preference file and in the registry.

#include "cutting/catalogue/cutter_settings.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/settings/registry_key.h"
#include "foundation/xml/attributes.h"
#include "platform/system/format.h"

#include <algorithm>

namespace {

constexpr const wchar_t* cut_mode_words[] = {L"wysiwyg", L"origin", L"center"};
constexpr const wchar_t* end_action_words[] = {L"rewind", L"advance", L"nothing"};
constexpr const wchar_t* holder_words[] = {L"b", L"p"};
constexpr const wchar_t* language_words[] = {L"custom", L"hpgl", L"dmpl", L"gpgl"};
constexpr const wchar_t* curve_words[] = {L"low", L"normal", L"high"};
constexpr const wchar_t* comm_speed_words[] = {L"slow", L"medium", L"fast"};
constexpr const wchar_t* comm_speed_letters[] = {L"s", L"m", L"f"};
constexpr const wchar_t* connection_words[] = {
    L"usb",  L"serial", L"bluetooth",   L"parallel", L"printer",         L"local_network",
    nullptr, L"tcpip",  L"bluetoothle", L"file",     L"saga_arms_server"};

// In the order of the files
constexpr struct {
    ConnectionKind kind;
    std::string_view element;
} connections[] = {
    {ConnectionKind::Usb, "conn_usb"},
    {ConnectionKind::Serial, "conn_serial"},
    {ConnectionKind::Parallel, "conn_parallel"},
    {ConnectionKind::Printer, "conn_printer"},
    {ConnectionKind::Bluetooth, "conn_bluetooth"},
    {ConnectionKind::BluetoothLe, "conn_ble"},
    {ConnectionKind::LocalNetwork, "conn_localnet"},
    {ConnectionKind::AirPrint, "conn_airprint"},
    {ConnectionKind::Tcp, "conn_tcp"},
    {ConnectionKind::BridgeServer, "conn_saga_arms_server"},
};

constexpr int32_t last_mark_layout = MarkLayout::ThreeBrBlTl;

using Settings = CVX_VornCutterSettings;
using Tool = CVX_VornCutterSettingsToolData;

// Both directions of every value, so that what is written is read. `Access` is a reader or a writer of attributes.
template<class Access>
void AccessGeneralValues(Settings& settings, const Access& access)
{
    access("uid", settings.steps_per_inch);
    access("uix", settings.steps_per_inch_x);
    access("uiy", settings.steps_per_inch_y);
    access("lx", settings.laser_offset_x);
    access("ly", settings.laser_offset_y);
    access("cbw", settings.blade_compensation);
    access("cma", settings.compensation_minimum_angle);
    access("box", settings.origin_offset_x);
    access("boy", settings.origin_offset_y);
    access("rtox", settings.second_tool_offset_x);
    access("rtoy", settings.second_tool_offset_y);
    access("tlsh", settings.tool_surface_height);
    access("use_softsp", settings.software_speed);
    access("cutmode", settings.cut_mode, cut_mode_words);
    access("aftercut", settings.end_action, end_action_words);
    access("aftercut_adv", settings.advance_distance);
    access("cut_sel", settings.cut_selection_only);
    access("cut_mh", settings.mirror_horizontally);
    access("cut_mv", settings.mirror_vertically);
    access("preview_sp", settings.preview_speed);
    access("curve_res", settings.curve_resolution, curve_words);
    access("pen_prompt", settings.prompt_pen_color);
    access("cut_mat", settings.use_cutting_mat);
}

template<class Access>
void AccessBladeValues(Tool& tool, const Access& access)
{
    access("bl_off", tool.offset);
    access("bl_offi", tool.offset_index);
    access("bl_ov", tool.overcut);
    access("bl_ovi", tool.overcut_index);
}

template<class Access>
void AccessSwitches(Tool& tool, const Access& access)
{
    access("qi", tool.quality);
    access("force_cd", tool.force_cut_draw);
    access("bp_prompt", tool.prompt);
}

template<class Access>
void AccessSpeeds(Tool& tool, const Access& access)
{
    access("spc", tool.speed);
    access("spu", tool.up_speed);
    access("prs", tool.pressure);
    access("multic", tool.passes);
    access("zdepth0", tool.start_depth);
    access("zdepth1", tool.end_depth);
    access("sp_plunge", tool.plunge_speed);
    access("sp_lift", tool.lift_speed);
    access("bl_depth", tool.blade_depth);
}

template<class Access>
void AccessConnectionValues(Settings& settings, const Access& access)
{
    access("baud", settings.port_settings.baud);
    access("last", settings.connection, connection_words);
    access("cmd_lang", settings.command_language, language_words);
    access("comm_sp", settings.comm_speed, comm_speed_letters);
    access("p2c_regmark", settings.mark_layout);
    access("score_pr", settings.scoring_pressure);
    access("use_move_sp", settings.use_move_speed);
    access("move_spv", settings.move_speed);
    access("use_simple_sp", settings.simple_speed);
    access("jog_n", settings.jog_steps[Settings::JogStep::Normal]);
    access("jog_f", settings.jog_steps[Settings::JogStep::Fast]);
}

auto ReaderOf(const CVX_XmlElement& element)
{
    return [&element](const char* name, auto& value, const auto&... words) {
        ReadAttribute(element, name, value, AttributeWords(words)...);
    };
}

auto WriterTo(CVX_XmlWriter& writer)
{
    return [&writer](const char* name, const auto& value, const auto&... words) {
        WriteAttribute(writer, name, value, AttributeWords(words)...);
    };
}

} // namespace

// Writing

void CVX_VornCutterSettings::WriteModelXml(CVX_XmlWriter& writer)
{
    writer.AppendRaw("<model");
    WriteAttribute(writer, "n", model_name);
    writer.AppendRaw(" >\n<settings");
    AccessGeneralValues(*this, WriterTo(writer));
    WriteExtraSettingsXml(writer);
    writer.AppendRaw(">\n");
    for (Holder& holder : holders_) {
        WriteToolXml(writer, holder.cut, holder.active == HolderKind::Blade);
        WriteToolXml(writer, holder.draw, holder.active == HolderKind::Pen);
    }
    if (const CVX_VornRegMarks* marks = GetRegMarks())
        marks->WriteXml(writer);
    WriteConnectionXml(writer);
    writer.AppendRaw("</settings>\n</model>\n");
}

void CVX_VornCutterSettings::WriteToolXml(CVX_XmlWriter& writer, CVX_VornCutterSettingsToolData& tool, bool in_use)
{
    const bool draw = &tool == GetDrawTool(tool.holder);
    writer.AppendRaw(draw ? "<tool_draw" : "<tool");
    WriteAttribute(writer, "i", tool.holder);
    WriteAttribute(writer, "holder", tool.holder_kind, holder_words);
    AccessBladeValues(tool, WriterTo(writer));
    AccessSwitches(tool, WriterTo(writer));
    AccessSpeeds(tool, WriterTo(writer));
    if (const CVX_VornCutMaterialPreset* preset = tool.GetMaterialPreset()) {
        WriteAttribute(writer, "preset_m", preset->name);
        WriteAttribute(writer, "preset_m_lk", preset->locked);
    }
    if (const CVX_VornBladePreset* preset = tool.GetBladePreset()) {
        WriteAttribute(writer, "preset_h", preset->name);
        WriteAttribute(writer, "preset_h_lk", preset->locked);
    }
    WriteAttribute(writer, "in_use", in_use);
    writer.AppendRaw(" />");
}

void CVX_VornCutterSettings::WriteConnectionXml(CVX_XmlWriter& writer)
{
    writer.AppendRaw("<connection");
    AccessConnectionValues(*this, WriterTo(writer));
    writer.AppendRaw(" >\n");
    for (const auto& [kind, element] : connections) {
        if (!OffersConnection(kind))
            continue;
        writer.AppendRaw("<").AppendRaw(element).AppendRaw(">");
        GetPort(kind).WriteXml(writer);
        writer.AppendRaw("</").AppendRaw(element).AppendRaw(">");
    }
    writer.AppendRaw("</connection>\n");
}

// Reading

bool CVX_VornCutterSettings::ReadSettingsXml(const CVX_XmlElement& model_element)
{
    if (!model_element)
        return false;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(model_element)) {
        if (child.IsNamed("settings"))
            ReadGeneralXml(child);
    }
    return true;
}

void CVX_VornCutterSettings::ReadGeneralXml(const CVX_XmlElement& element)
{
    const int32_t steps[] = {steps_per_inch, steps_per_inch_x, steps_per_inch_y};
    AccessGeneralValues(*this, ReaderOf(element));
    if (steps_per_inch <= 0 || steps_per_inch_x <= 0 || steps_per_inch_y <= 0) {
        steps_per_inch = steps[0];
        steps_per_inch_x = steps[1];
        steps_per_inch_y = steps[2];
    }
    ReadExtraSettingsXml(element);

    // The connection holds the mark layout, which decides whose values those of the marks are.
    const CVX_XmlNodeList children(element);
    for (const CVX_XmlElement& child : children) {
        if (child.IsNamed("connection"))
            ReadConnectionXml(child);
    }
    for (const CVX_XmlElement& child : children) {
        if (child.IsNamed("tool") || child.IsNamed("tool_draw"))
            ReadToolXml(child, child.IsNamed("tool_draw"));
        else if (child.IsNamed("regmarks") && GetRegMarks())
            GetRegMarks()->ReadXml(child);
    }
}

void CVX_VornCutterSettings::ReadToolXml(const CVX_XmlElement& element, bool draw)
{
    int32_t index = 0;
    const bool has_index = ReadAttribute(element, "i", index);
    CVX_VornCutterSettingsToolData* tool = draw ? GetDrawTool(index) : GetCutTool(index);
    if (!has_index || !tool)
        return;
    const auto read = ReaderOf(element);
    AccessBladeValues(*tool, read);
    AccessSwitches(*tool, read);
    AccessSpeeds(*tool, read);
    tool->passes = std::clamp(tool->passes, 1, most_passes);
    bool in_use = false;
    read("in_use", in_use);
    if (in_use)
        SetActiveTool(index, draw ? HolderKind::Pen : HolderKind::Blade);

    CVX_VornCutMaterialPresetManager& materials = GetMaterialPresets(index);
    CVX_VornCutMaterialPreset& custom = draw ? materials.custom_draw : materials.custom_cut;
    for (const auto& [value, default_value] :
         {std::pair(&tool->speed, custom.speed), std::pair(&tool->up_speed, custom.up_speed),
          std::pair(&tool->pressure, custom.pressure)}) {
        if (!*value)
            *value = default_value;
    }

    // A preset of a name has its values from elsewhere. The custom ones have those of the tool.
    std::wstring name;
    bool locked = false;
    if (ReadAttribute(element, "preset_m", name) && !name.empty() && ReadAttribute(element, "preset_m_lk", locked)) {
        CVX_VornCutMaterialPreset* preset = locked ? materials.FindByName(name) : materials.FindUserByName(name);
        if (preset && !preset->custom) {
            tool->SetMaterialPreset(preset);
        } else {
            preset = &custom;
            tool->StoreToMaterialPreset(preset, false);
            tool->RememberMaterialPreset(preset);
        }
        if (GetActiveTool(index) == tool)
            materials.SetCurrent(preset);
    }
    CVX_VornBladePresetManager& blades = GetBladePresets(index);
    if (ReadAttribute(element, "preset_h", name) && !name.empty() && ReadAttribute(element, "preset_h_lk", locked)) {
        CVX_VornBladePreset* preset = locked ? blades.FindByName(name) : blades.FindUserByName(name);
        if (preset && preset != &blades.custom_cut && preset != &blades.custom_draw) {
            tool->SetBladePreset(preset);
        } else {
            preset = draw ? &blades.custom_draw : &blades.custom_cut;
            AccessBladeValues(*tool, read); // the material preset may have brought its own
            tool->StoreToBladePreset(preset);
            tool->RememberBladePreset(preset);
        }
        if (tool->GetMaterialPreset() == &custom)
            custom.SetHolder(preset); // or the next change by hand would bring back the model's default blade
        if (GetActiveTool(index) == tool)
            blades.SetCurrent(preset);
    }
}

void CVX_VornCutterSettings::ReadConnectionXml(const CVX_XmlElement& element)
{
    const int32_t old_layout = mark_layout;
    AccessConnectionValues(*this, ReaderOf(element));
    if (mark_layout < 0 || mark_layout > last_mark_layout)
        mark_layout = old_layout;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        for (const auto& [kind, name] : connections) {
            if (!child.IsNamed(name))
                continue;
            for (const CVX_XmlElement& port : CVX_XmlNodeList(child)) {
                if (port.IsNamed("devport"))
                    GetPort(kind).ReadXml(port);
            }
            GetPort(kind).kind = kind; // not every kind has a word of its own
        }
    }
}

// The registry

void CVX_VornCutterSettings::SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const
{
    const auto number = [&](const wchar_t* name, int32_t value) { key.WriteNumber(Format(name, prefix), value); };
    const auto word = [&](const wchar_t* name, auto value, AttributeWords words) {
        if (const wchar_t* text = words[static_cast<size_t>(value)])
            key.WriteString(Format(name, prefix), text);
    };
    number(L"%s_units_inchx", steps_per_inch_x);
    number(L"%s_units_inchy", steps_per_inch_y);
    number(L"%s_laser_offsetx", laser_offset_x);
    number(L"%s_laser_offsety", laser_offset_y);
    number(L"%s_compensation_bladewidth", blade_compensation);
    number(L"%s_compensation_minangle", compensation_minimum_angle);
    number(L"%s_origin_offset_x", origin_offset_x);
    number(L"%s_origin_offset_y", origin_offset_y);
    number(L"%s_rtool_offsetx", second_tool_offset_x);
    number(L"%s_rtool_offsety", second_tool_offset_y);
    number(L"%s_tool_surfaceh", tool_surface_height);
    SaveExtraToRegistry(key, prefix);
    number(L"%s_use_software_speedforce", software_speed);
    word(L"%s_cutmode", cut_mode, cut_mode_words);
    word(L"%s_aftercut", end_action, end_action_words);
    key.WriteReal(Format(L"%s_aftercut_advance", prefix), advance_distance);
    number(L"%s_cut_selection", cut_selection_only);
    number(L"%s_cut_mirrorh", mirror_horizontally);
    number(L"%s_cut_mirrorv", mirror_vertically);
    number(L"%s_comm_baudrate", port_settings.baud);
    for (const auto& [kind, element] : connections) {
        if (OffersConnection(kind) && kind != ConnectionKind::BridgeServer)
            ports[static_cast<size_t>(kind)].SaveToRegistry(key, prefix);
    }
    if (connection != ConnectionKind::BridgeServer)
        word(L"%s_last_connection_type", connection, connection_words);
    word(L"%s_command_lang", command_language, language_words);
    number(L"%s_p2c_regmarks", mark_layout);
    number(L"%s_scoring_pressurev", scoring_pressure);
    number(L"%s_preview_speedv", preview_speed);
    number(L"%s_use_move_speed", use_move_speed);
    number(L"%s_move_speedv", move_speed);
    number(L"%s_use_simple_speed_force", simple_speed);
    word(L"%s_origin_curve_resolution", curve_resolution, curve_words);
    word(L"%s_comm_speed", comm_speed, comm_speed_words);
    number(L"%s_jog_normal", jog_steps[JogStep::Normal]);
    number(L"%s_jog_fast", jog_steps[JogStep::Fast]);
    if (feature_flags.Has(Feature::StepSizeList))
        number(L"%s_stepsize", steps_per_inch);
}
