// What sets one class of machines apart from the next. Each class is a row of such values; they stand in tables/.
#pragma once

#include "cutting/catalogue/cutter_settings.h"
#include "platform/system/resource_ids.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

constexpr int32_t keep = -1; // a reset leaves the value as it is

struct StepsPerInch {
    constexpr StepsPerInch(int32_t all) : general(all), x(all), y(all) {}
    constexpr StepsPerInch(int32_t general_steps, int32_t x_steps, int32_t y_steps)
        : general(general_steps), x(x_steps), y(y_steps)
    {
    }
    int32_t general, x, y;
};

// The defaults that CVX_VornCutterSettings::ResetToDefaults restores.
struct ModelReset {
    ConnectionKinds connections; // that the model offers
    ConnectionKind connection;   // at first
    struct {
        int32_t x, y;
    } laser_offset;
    StepsPerInch steps_per_inch;
    struct {
        int32_t width, minimum_angle;
    } blade_compensation;
    bool software_speed;
    CutMode cut_mode;
    struct {
        std::optional<Flags<CVX_DevicePortSettings::Handshake>> handshake{};
        int32_t baud = keep, network_port = keep;
        int32_t read_timeout = keep, write_timeout = keep, read_interval = keep;
        int32_t read_timeout_per_byte = keep, write_timeout_per_byte = keep;
        int32_t out_pipe = keep, in_pipe = keep;
    } port;
    ConnectionKinds cleared_ports;
    struct {
        int32_t mark_layout = keep;
        int32_t curve_resolution = keep;
        int32_t command_language = keep;
        bool all_cut_options = false; // end action, selection and mirrors as well
        bool all_groups = false;      // whichever are asked for
    } further;
};

// Changes that make one row out of another
constexpr ModelReset WithLaser(ModelReset reset, int32_t x, int32_t y)
{
    reset.laser_offset = {x, y};
    return reset;
}
constexpr ModelReset WithPrinter(ModelReset reset)
{
    reset.connections = reset.connections | ConnectionKind::Printer;
    return reset;
}
constexpr ModelReset WithSteps(ModelReset reset, StepsPerInch steps)
{
    reset.steps_per_inch = steps;
    return reset;
}
constexpr ModelReset WithBaud(ModelReset reset, int32_t baud)
{
    reset.port.baud = baud;
    return reset;
}

struct BladeRow {
    const wchar_t* name;
    int32_t offset, overcut;
    CVX_VornBladePreset::Fields fields;
    PresetType type;
    bool selected;
    TextId text_id{}; // of the name in other languages
};

struct MaterialRow {
    enum Role {
        Plain,
        Selected,
        Pen,         // to draw, with the custom blade preset for pens
        SelectedPen, // to draw, with the first blade preset for pens
        CuttingPen,  // as a pen, but it stands among the presets for cutting
    };
    struct More {
        int32_t passes = keep;
        int32_t up_speed = keep;
        int32_t head_speed = keep; // down and up
        int32_t start_depth = keep, end_depth = keep;
        int32_t offset_index = keep;
        TextId text_id{}; // of the name in other languages
        bool creasing = false;
    };

    const wchar_t* name;
    int32_t speed, pressure;
    Role role = Plain;
    More more = {};
};

// An entry of a list that a tool's value is chosen from, with what the driver sends for it.
struct ChoiceRow {
    const wchar_t* text;
    double millimeters = 0;
    const char* command = "";
};

struct ModelMarks {
    static constexpr int32_t own_type = -1;

    std::optional<RegMarksFamily> family = {};
    int32_t type = own_type;
    // Other marks, for one mark layout
    std::optional<RegMarksFamily> second_family = {};
    int32_t second_layout = -1;
};

struct ModelClass {
    Flags<Feature> feature_flags = {};
    Flags<OfferedLayout> mark_layouts = {};
    Flags<Capability> capabilities = {};
    Flags<Capability2> capabilities2 = {};
    CommandLanguage command_language = CommandLanguage::Custom;
    ModelMarks marks = {};
    PrintCutMode print_cut_mode = PrintCutMode::None;
    const ModelReset* reset = nullptr;

    struct {
        Flags<ModelOption> options = {};
        Flags<ScanOption> scan_options = {};
        bool user_blades = true;      // in the list of blade presets
        bool blade_values = true;     // behind the names there
        bool origin_at_laser = false; // see CVX_VornCutterSettings

        int32_t tool_count = 1;
        const wchar_t* holders[2] = {}; // names; a machine that has any keeps presets for each
        int32_t depth_count = 0;        // blade depths to choose from
        int32_t blade_depth = 1;        // of new tools

        struct {
            int32_t offset = 12, overcut = 40;
            int32_t offset_index = 0;
        } blade = {};
        struct {
            int32_t cut_speed = 20, cut_pressure = 10, pen_speed = 10, pen_pressure = 8;
        } material = {}; // of the custom presets, and of the built-in ones unless there is a table
        std::span<const BladeRow> blades = {};
        std::span<const MaterialRow> materials = {}, second_materials = {}; // of each holder
        std::span<const ChoiceRow> offsets = {}, overcuts = {}, qualities = {};

        int32_t cut_line_type = -1; // one more that objects can have
        const wchar_t* camera = L"";
    } more = {};

    // For classes that behave in their own way
    std::unique_ptr<CVX_VornCutterSettings> (*make)(CVX_VornCutter*, std::wstring_view, const ModelClass&) = nullptr;
};

template<class Settings>
std::unique_ptr<CVX_VornCutterSettings> MakeSettings(CVX_VornCutter* owner, std::wstring_view name,
                                                     const ModelClass& model)
{
    return std::make_unique<Settings>(owner, name, model);
}
