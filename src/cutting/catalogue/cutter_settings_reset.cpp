// A model's defaults, restored in groups.

#include "cutting/catalogue/cutter_settings.h"
#include "cutting/catalogue/model_class.h"

namespace {

template<class Value>
void Restore(Value& value, int32_t default_value)
{
    if (default_value != keep)
        value = static_cast<Value>(default_value);
}

} // namespace

void CVX_VornCutterSettings::ResetToDefaults(ResetGroups groups)
{
    if (!model.reset)
        return ResetPlainModel(groups);
    const ModelReset& reset = *model.reset;
    if (reset.further.all_groups)
        groups = ResetAll;

    default_laser_offset_x = reset.laser_offset.x;
    default_laser_offset_y = reset.laser_offset.y;
    connection = reset.connection;

    if (groups & ResetStepsPerInch) {
        steps_per_inch = reset.steps_per_inch.general;
        steps_per_inch_x = reset.steps_per_inch.x;
        steps_per_inch_y = reset.steps_per_inch.y;
    }
    if (groups & ResetBladeCompensation) {
        blade_compensation = reset.blade_compensation.width;
        compensation_minimum_angle = reset.blade_compensation.minimum_angle;
    }
    if (groups & ResetMarkLayout)
        Restore(mark_layout, reset.further.mark_layout);
    if (groups & ResetOriginOffset)
        ClearOriginOffset();
    if (groups & ResetLaserOffset) {
        laser_offset_x = default_laser_offset_x;
        laser_offset_y = default_laser_offset_y;
    }
    if (groups & ResetConnection) {
        if (reset.port.baud != keep)
            port_settings.data_bits = 8, port_settings.xon = 0x11, port_settings.xoff = 0x13;
        port_settings.handshake = reset.port.handshake.value_or(port_settings.handshake);
        Restore(port_settings.baud, reset.port.baud);
        Restore(port_settings.network_port, reset.port.network_port);
        Restore(port_settings.read_timeout, reset.port.read_timeout);
        Restore(port_settings.write_timeout, reset.port.write_timeout);
        Restore(port_settings.read_interval, reset.port.read_interval);
        Restore(port_settings.read_timeout_per_byte, reset.port.read_timeout_per_byte);
        Restore(port_settings.write_timeout_per_byte, reset.port.write_timeout_per_byte);
        Restore(port_settings.out_pipe, reset.port.out_pipe);
        Restore(port_settings.in_pipe, reset.port.in_pipe);
    }
    if (groups & ResetPorts)
        ClearPorts(reset.cleared_ports);
    if (groups & ResetCutMode)
        cut_mode = reset.cut_mode;
    if (groups & ResetCurveResolution)
        Restore(curve_resolution, reset.further.curve_resolution);
    if (groups & ResetCutOptions) {
        if (reset.further.all_cut_options)
            ClearCutOptions();
        software_speed = reset.software_speed;
    }
    if (groups & ResetCommandLanguage)
        Restore(command_language, reset.further.command_language);
}

void CVX_VornCutterSettings::ResetPlainModel(ResetGroups groups)
{
    default_laser_offset_x = default_laser_offset_y = 0;

    if (groups & ResetStepsPerInch)
        SetStepsPerInch(1016);
    if (groups & ResetBladeCompensation) {
        blade_compensation = 28;
        compensation_minimum_angle = 33;
    }
    if (groups & ResetMarkLayout)
        mark_layout = MarkLayout::ThreeTlTrBr;
    if (groups & ResetOriginOffset)
        ClearOriginOffset();
    if (groups & ResetLaserOffset)
        laser_offset_x = laser_offset_y = 0;
    if (groups & ResetScoringPressure)
        scoring_pressure = 5;
    if (groups & ResetPreviewSpeed)
        preview_speed = 5;
    if (groups & ResetConnection) {
        connection = ConnectionKind::Usb;
        port_settings.baud = 9600;
        port_settings.handshake = CVX_DevicePortSettings::XonXoff;
        port_settings.data_bits = 8, port_settings.xon = 0x11, port_settings.xoff = 0x13;
    }
    if (groups & ResetPorts)
        ClearPorts(ConnectionKinds::All());
    if (groups & ResetCutMode)
        cut_mode = CutMode::Wysiwyg;
    if (groups & ResetCurveResolution)
        curve_resolution = CurveResolution::Normal;
    if (groups & ResetCutOptions)
        ClearCutOptions();
    if (groups & ResetCommandLanguage)
        command_language = CommandLanguage::Custom;
    if (groups & ResetCommSpeed)
        comm_speed = CommSpeed::Fast;
    if (groups & ResetSimpleSpeed)
        simple_speed = false;
    if (groups & ResetJogSteps)
        jog_steps = {2, 10, 50, 300, 1016};
    if (groups & ResetMoveSpeed) {
        use_move_speed = false;
        move_speed = 5;
    }
}

void CVX_VornCutterSettings::ClearOriginOffset()
{
    origin_offset_x = origin_offset_y = 0;
    shown_origin_x = shown_origin_y = 0;
}

void CVX_VornCutterSettings::ClearCutOptions()
{
    software_speed = false;
    end_action = EndAction::Rewind;
    advance_distance = 1;
    cut_selection_only = mirror_horizontally = mirror_vertically = false;
}

void CVX_VornCutterSettings::ClearPorts(ConnectionKinds kinds)
{
    for (size_t index = 0; index < ports.size(); ++index) {
        const auto kind = static_cast<ConnectionKind>(index);
        if (kinds.Has(kind)) {
            ports[index] = {};
            ports[index].kind = kind;
        }
    }
}
