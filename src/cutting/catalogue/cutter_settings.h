// What the program knows of one machine model, and what the user chose for it.
#pragma once

#include "cutting/catalogue/blade_preset_manager.h"
#include "cutting/catalogue/device_port.h"
#include "cutting/catalogue/material_preset_manager.h"
#include "cutting/catalogue/model_flags.h"
#include "cutting/catalogue/reg_marks.h"
#include "cutting/catalogue/tool_data.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;
class CVX_RegistryKey;
class CVX_VornCutter;
class CVX_XmlElement;
class CVX_XmlWriter;
struct MaterialRow;
struct ModelClass;

enum class CutMode : int32_t { Wysiwyg = 0, Origin = 1, Center = 2 };
enum class EndAction : int32_t { Rewind = 0, Advance = 1, Nothing = 2 };
enum class CommandLanguage : int32_t { Custom = 0, Hpgl = 1, Dmpl = 2, Gpgl = 3 };
enum class CurveResolution : int32_t { Low = 0, Normal = 1, High = 2 };
enum class CommSpeed : int32_t { Slow = 0, Medium = 1, Fast = 2 };
enum class LengthUnit : int32_t { Inch = 0, Millimeter = 1, Steps = 2 };

// Texts for a list to choose from, in order.
using TextList = std::vector<std::wstring>;

// What is set for a model, apart from its tools. A copy can put it back.
class CutterValues {
public:
    // How it cuts
    CutMode cut_mode = CutMode::Wysiwyg;
    EndAction end_action = EndAction::Rewind;
    double advance_distance = 1; // inches
    // Kept for the files alone: a cut goes by CutChoices.
    bool cut_selection_only = false, mirror_horizontally = false, mirror_vertically = false;
    bool software_speed = false; // the program sets speed and pressure, not the machine's panel
    bool simple_speed = false;   // one control for both
    bool use_move_speed = false;
    int32_t move_speed = 5;
    int32_t preview_speed = 5;
    int32_t scoring_pressure = 5;
    int32_t copies = 1;
    int32_t mark_layout = MarkLayout::ThreeTlTrBr;
    CurveResolution curve_resolution = CurveResolution::Normal;

    // What a motor turns in place of the mat
    enum class OrbitMode : int32_t { Normal = 0, Orbit = 1, Cylinder = 2 };
    OrbitMode orbit_mode = OrbitMode::Normal;
    bool cylinder_mode = false; // of the machines that know no orbit
    bool motor_enabled = false;
    double diameter = 1; // inches

    // Measures, in steps
    int32_t steps_per_inch = 1016, steps_per_inch_x = 1016, steps_per_inch_y = 1016;
    int32_t blade_compensation = 28, compensation_minimum_angle = 33;
    int32_t default_laser_offset_x = 0, default_laser_offset_y = 0;
    int32_t laser_offset_x = 0, laser_offset_y = 0;
    int32_t origin_offset_x = 0, origin_offset_y = 0;
    double shown_origin_x = 0, shown_origin_y = 0;
    int32_t second_tool_offset_x = 0, second_tool_offset_y = 0;
    static constexpr int32_t lowest_surface = 670; // counted downwards
    int32_t tool_surface_height = 300;
    enum JogStep : int32_t { Finest = 0, Fine = 1, Normal = 2, Fast = 3, Fastest = 4 };
    std::array<int32_t, 5> jog_steps = {2, 10, 50, 300, 1016}; // by JogStep

    // How it is connected
    ConnectionKind connection = ConnectionKind::Usb;
    std::array<CVX_DevicePort, 11> ports; // by kind
    CVX_DevicePortSettings port_settings;
    CommandLanguage command_language;
    CommSpeed comm_speed = CommSpeed::Fast;

protected:
    std::optional<CVX_VornRegMarks> marks_, second_marks_;
};

// Steps are those of the machine; speeds and pressures are levels, which the brand translates. What a model has from
// its class (see models.h) stands in `model`, everything else may change.
class CVX_VornCutterSettings : public CutterValues {
public:
    explicit CVX_VornCutterSettings(CVX_VornCutter* owner = nullptr, std::wstring_view model_name = {},
                                    const ModelClass& model = GetPlainModel());
    virtual ~CVX_VornCutterSettings();
    CVX_VornCutterSettings(const CVX_VornCutterSettings&) = delete;
    CVX_VornCutterSettings& operator=(const CVX_VornCutterSettings&) = delete;

    // Back to the model's defaults, in groups. A model's class covers some of them; the rest stays as it is.
    enum class ResetGroup : uint32_t {
        ResetStepsPerInch = 0x1,
        ResetBladeCompensation = 0x2,
        ResetMarkLayout = 0x4,
        ResetOriginOffset = 0x8,
        ResetLaserOffset = 0x10,
        ResetScoringPressure = 0x20,
        ResetPreviewSpeed = 0x40,
        ResetConnection = 0x80,
        ResetPorts = 0x100,
        ResetCutMode = 0x200,
        ResetDrawMode = 0x400,
        ResetCurveResolution = 0x800,
        ResetCutOptions = 0x1000,
        ResetCommandLanguage = 0x2000,
        ResetCommSpeed = 0x4000,
        ResetSimpleSpeed = 0x8000,
        ResetJogSteps = 0x10000,
        ResetMoveSpeed = 0x20000,
        ResetSecondHead = 0x40000,
        ResetAll = 0xFFFFF,
        ResetByUser = 0xB48EB, // "Set Defaults"
    };
    using enum ResetGroup;
    using ResetGroups = Flags<ResetGroup>;
    virtual void ResetToDefaults(ResetGroups groups);

    // Lengths. Steps stay what they are.
    double UnitsToStepsX(double value, LengthUnit unit) const;
    double UnitsToStepsY(double value, LengthUnit unit) const;
    double StepsToUnitsX(double steps, LengthUnit unit) const;
    double StepsToUnitsY(double steps, LengthUnit unit) const;
    void SetStepsPerInch(int32_t steps);
    void GetOriginOffset(double& x, double& y, LengthUnit unit) const;
    void SetOriginOffset(double x, double y, LengthUnit unit);

    // The holders, which windows number as tools. Each has a record of tool values for cutting and one for drawing.
    int32_t GetToolCount() const { return tool_count_; }
    int32_t GetCurrentTool() const { return current_tool_; }
    bool SetCurrentTool(int32_t holder);                           // with its presets
    CVX_VornCutterSettingsToolData* GetCutTool(int32_t holder);    // the first when there is no such holder
    CVX_VornCutterSettingsToolData* GetDrawTool(int32_t holder);   // likewise; null before the presets were loaded
    CVX_VornCutterSettingsToolData* GetActiveTool(int32_t holder); // the one that the holder uses
    void SetActiveTool(int32_t holder, HolderKind kind);
    void BuildToolRecords();

    // Values of a tool that the model takes from lists or from steps
    double GetToolOffsetMm(const CVX_VornCutterSettingsToolData& tool) const;
    double GetToolOvercutMm(const CVX_VornCutterSettingsToolData& tool) const;
    double GetOffsetIndexMm(int32_t index) const;
    double GetOvercutIndexMm(int32_t index) const;
    int32_t GetToolOvercutSteps(const CVX_VornCutterSettingsToolData& tool) const;
    std::wstring GetQualityNameAt(int32_t index) const;
    std::string GetAccelerationCommand(const CVX_VornCutterSettingsToolData& tool) const;
    std::string GetToolOffsetCommand(const CVX_VornCutterSettingsToolData& tool) const;

    // Presets. A machine with two holders has a selection for each; without a holder it is the current one's.
    CVX_VornBladePresetManager& GetBladePresets(int32_t holder);
    CVX_VornBladePresetManager& GetBladePresetManager() { return GetBladePresets(current_tool_); }
    CVX_VornCutMaterialPresetManager& GetMaterialPresets(int32_t holder);
    CVX_VornCutMaterialPresetManager& GetMaterialPresetManager() { return GetMaterialPresets(current_tool_); }
    // The files carry the key in their names. The older one is read as long as there is none of the newer.
    void SetPresetFileNames(std::wstring_view key, std::wstring_view older_key);
    // Makes the tool records, which refer to them. From then on it takes what other copies of the program have saved.
    void LoadPresets(const CVX_FilePath& folder);
    bool SavePresets(const CVX_FilePath& folder);
    bool SaveBladePresets(const CVX_FilePath& folder);
    bool SaveMaterialPresets(const CVX_FilePath& folder);

    // Registration marks
    virtual PrintCutMode GetPrintCutMode() const;
    CVX_VornRegMarks* GetRegMarks(); // those of the mark layout; null when the model has none
    void SetRegMarkType(int32_t layout);

    // The connection in use
    bool OffersConnection(ConnectionKind kind) const;
    CVX_DevicePort& GetPortForConnection();
    CVX_DevicePort& GetPort(ConnectionKind kind) { return ports[static_cast<size_t>(kind)]; }
    void SetCurrentPort(const CVX_DevicePort* port); // null: whichever is found

    // Lists to choose from. Those that the model doesn't have stay empty.
    void FillBladePresetList(TextList& list);
    void FillHolderList(TextList& list) const;
    void FillHolderNumberList(TextList& list) const;
    void FillOffsetList(TextList& list) const;
    void FillOvercutList(TextList& list) const;
    void FillQualityList(TextList& list) const;
    virtual void FillDepthList(TextList& list) const;     // of the first and the last pass
    virtual void FillHeadSpeedList(TextList& list) const; // cutting, up, plunging and lifting
    void FillCommandLanguageList(TextList& list) const;
    int GetCommandLanguageRow() const;
    void ApplyCommandLanguage(int row);
    void FillStepSizeList(TextList& list) const;
    int GetStepSizeRow() const;
    int GetUsualStepSizeRow(int language_row) const;
    void ApplyStepSize(int row);
    std::vector<int32_t> GetCutLineTypes() const; // each a CutDrawType that objects can have on this machine

    // The model's element in the preference file. What is missing or unknown in it stays as it is.
    void WriteModelXml(CVX_XmlWriter& writer);
    bool ReadSettingsXml(const CVX_XmlElement& model_element);
    void SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const;

    const ModelClass& model;
    CVX_VornCutter* const owner;
    const std::wstring model_name;

    // What the machine can do
    bool HasOption(ModelOption option) const;
    Flags<Feature> feature_flags;
    Flags<OfferedLayout> mark_layouts;
    Flags<Capability> capabilities;
    Flags<Capability2> capabilities2;

    // Options of the model, some of which the user can change
    bool prompt_pen_color = true;
    bool use_cutting_mat = true;
    Flags<ScanOption> scan_options;
    bool origin_at_laser; // the set-origin dialog moves the head by the laser offset first

protected:
    // Values of the model's own, as attributes of the "settings" element
    virtual void SaveExtraToRegistry(CVX_RegistryKey&, std::wstring_view) const {}
    virtual void WriteExtraSettingsXml(CVX_XmlWriter&) const {}
    virtual void ReadExtraSettingsXml(const CVX_XmlElement&) {}

    virtual void SetCustomMaterialPresetValues(); // to the model's defaults

    static void FillNumberList(TextList& list, int32_t count);

    static const ModelClass& GetPlainModel(); // with no more than every model has

private:
    void ResetPlainModel(ResetGroups groups);
    void ClearOriginOffset();
    void ClearCutOptions();
    void ClearPorts(ConnectionKinds kinds);

    void PrepareCustomPresets();
    void AddDefaultBladePresets();
    void AddBuiltInMaterialPresets();
    void AddMaterial(int32_t holder, const MaterialRow& row);

    struct Holder {
        CVX_VornCutterSettingsToolData cut, draw;
        HolderKind active = HolderKind::Blade;
    };
    Holder* GetHolder(int32_t index); // the first when there is no such one
    void WriteToolXml(CVX_XmlWriter& writer, CVX_VornCutterSettingsToolData& tool, bool in_use);
    void WriteConnectionXml(CVX_XmlWriter& writer);
    void ReadGeneralXml(const CVX_XmlElement& element);
    void ReadToolXml(const CVX_XmlElement& element, bool draw);
    void ReadConnectionXml(const CVX_XmlElement& element);

    int32_t tool_count_;
    int32_t current_tool_ = 0;
    std::vector<Holder> holders_;

    std::wstring preset_file_key_, older_preset_file_key_;
    CVX_VornBladePresetManager blade_presets_;
    CVX_VornCutMaterialPresetManager material_presets_;
    std::unique_ptr<CVX_VornBladePresetManagerRef> second_blade_presets_; // null when the model has one holder
    std::unique_ptr<CVX_VornCutMaterialPresetManagerRef> second_material_presets_;
};
