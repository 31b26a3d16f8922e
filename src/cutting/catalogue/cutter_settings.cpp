#include "cutting/catalogue/cutter_settings.h"

#include "cutting/catalogue/model_class.h"
#include "platform/system/format.h"

#include <cmath>

namespace {

constexpr double millimeters_per_inch = 25.4;

double ToSteps(double value, LengthUnit unit, int32_t steps_per_inch)
{
    switch (unit) {
    case LengthUnit::Inch: return value * steps_per_inch;
    case LengthUnit::Millimeter: return value / millimeters_per_inch * steps_per_inch;
    case LengthUnit::Steps: break;
    }
    return value;
}

double FromSteps(double steps, LengthUnit unit, int32_t steps_per_inch)
{
    switch (unit) {
    case LengthUnit::Inch: return steps / steps_per_inch;
    case LengthUnit::Millimeter: return steps / steps_per_inch * millimeters_per_inch;
    case LengthUnit::Steps: break;
    }
    return steps;
}

// The row of a list that a tool names; null when there is none.
const ChoiceRow* GetChoice(std::span<const ChoiceRow> choices, int32_t index)
{
    return index >= 0 && index < static_cast<int32_t>(choices.size()) ? &choices[index] : nullptr;
}

} // namespace

const ModelClass& CVX_VornCutterSettings::GetPlainModel()
{
    static constexpr ModelClass plain;
    return plain;
}

CVX_VornCutterSettings::CVX_VornCutterSettings(CVX_VornCutter* cutter, std::wstring_view name,
                                               const ModelClass& model_class)
    : model(model_class), owner(cutter), model_name(name), feature_flags(model.feature_flags),
      mark_layouts(model.mark_layouts), capabilities(model.capabilities), capabilities2(model.capabilities2),
      scan_options(model.more.scan_options), origin_at_laser(model.more.origin_at_laser),
      tool_count_(model.more.tool_count)
{
    ResetPlainModel(ResetAll);
    command_language = model.command_language;

    if (model.marks.family)
        marks_.emplace(*model.marks.family);
    if (marks_ && model.marks.type != ModelMarks::own_type)
        marks_->SetType(model.marks.type);
    if (model.marks.second_family)
        second_marks_.emplace(*model.marks.second_family).SetType(model.marks.second_layout);

    SetPresetFileNames(model_name, model_name);
    if (model.more.holders[0]) {
        second_blade_presets_ = std::make_unique<CVX_VornBladePresetManagerRef>(blade_presets_);
        second_material_presets_ = std::make_unique<CVX_VornCutMaterialPresetManagerRef>(material_presets_);
    }
    PrepareCustomPresets();
}

CVX_VornCutterSettings::~CVX_VornCutterSettings() = default;

bool CVX_VornCutterSettings::HasOption(ModelOption option) const
{
    return model.more.options.Has(option);
}

// Lengths

double CVX_VornCutterSettings::UnitsToStepsX(double value, LengthUnit unit) const
{
    return ToSteps(value, unit, steps_per_inch_x);
}

double CVX_VornCutterSettings::UnitsToStepsY(double value, LengthUnit unit) const
{
    return ToSteps(value, unit, steps_per_inch_y);
}

double CVX_VornCutterSettings::StepsToUnitsX(double steps, LengthUnit unit) const
{
    return FromSteps(steps, unit, steps_per_inch_x);
}

double CVX_VornCutterSettings::StepsToUnitsY(double steps, LengthUnit unit) const
{
    return FromSteps(steps, unit, steps_per_inch_y);
}

void CVX_VornCutterSettings::SetStepsPerInch(int32_t steps)
{
    steps_per_inch = steps_per_inch_x = steps_per_inch_y = steps;
}

void CVX_VornCutterSettings::GetOriginOffset(double& x, double& y, LengthUnit unit) const
{
    x = StepsToUnitsX(origin_offset_x, unit);
    y = StepsToUnitsY(origin_offset_y, unit);
}

void CVX_VornCutterSettings::SetOriginOffset(double x, double y, LengthUnit unit)
{
    origin_offset_x = static_cast<int32_t>(std::lround(UnitsToStepsX(x, unit)));
    origin_offset_y = static_cast<int32_t>(std::lround(UnitsToStepsY(y, unit)));
}

// Holders and their tools

bool CVX_VornCutterSettings::SetCurrentTool(int32_t holder)
{
    if (holder < 0 || holder >= tool_count_)
        return false;
    current_tool_ = holder;
    return true;
}

CVX_VornCutterSettings::Holder* CVX_VornCutterSettings::GetHolder(int32_t holder)
{
    if (holders_.empty())
        return nullptr;
    return &holders_[holder >= 0 && holder < static_cast<int32_t>(holders_.size()) ? holder : 0];
}

CVX_VornCutterSettingsToolData* CVX_VornCutterSettings::GetCutTool(int32_t holder)
{
    Holder* found = GetHolder(holder);
    return found ? &found->cut : nullptr;
}

CVX_VornCutterSettingsToolData* CVX_VornCutterSettings::GetDrawTool(int32_t holder)
{
    Holder* found = GetHolder(holder);
    return found ? &found->draw : nullptr;
}

CVX_VornCutterSettingsToolData* CVX_VornCutterSettings::GetActiveTool(int32_t holder)
{
    if (holder < 0 || holder >= static_cast<int32_t>(holders_.size()))
        return nullptr;
    return holders_[holder].active == HolderKind::Pen ? &holders_[holder].draw : &holders_[holder].cut;
}

void CVX_VornCutterSettings::SetActiveTool(int32_t holder, HolderKind kind)
{
    if (holder >= 0 && holder < static_cast<int32_t>(holders_.size()))
        holders_[holder].active = kind;
}

void CVX_VornCutterSettings::BuildToolRecords()
{
    holders_.clear();
    for (int32_t index = 0; index < tool_count_; ++index) {
        Holder holder = {{this, HolderKind::Blade, index}, {this, HolderKind::Pen, index}};
        holder.cut.offset = model.more.blade.offset;
        holder.cut.overcut = model.more.blade.overcut;
        holder.cut.offset_index = model.more.blade.offset_index;
        holder.cut.blade_depth = model.more.blade_depth;
        if (index == 1)
            holder.active = HolderKind::Pen; // the second holder carries the pen
        CVX_VornCutMaterialPresetManager& materials = GetMaterialPresets(index);
        holder.cut.SetMaterialPreset(&materials.custom_cut);
        holder.draw.SetMaterialPreset(materials.FindFirstDraw());
        holders_.push_back(holder);
    }
}

// Values of a tool

double CVX_VornCutterSettings::GetOffsetIndexMm(int32_t index) const
{
    const ChoiceRow* choice = GetChoice(model.more.offsets, index);
    return choice ? choice->millimeters : 0;
}

double CVX_VornCutterSettings::GetOvercutIndexMm(int32_t index) const
{
    const ChoiceRow* choice = GetChoice(model.more.overcuts, index);
    return choice ? choice->millimeters : 0;
}

double CVX_VornCutterSettings::GetToolOffsetMm(const CVX_VornCutterSettingsToolData& tool) const
{
    return model.more.offsets.empty() ? StepsToUnitsX(tool.offset, LengthUnit::Millimeter)
                                      : GetOffsetIndexMm(tool.offset_index);
}

double CVX_VornCutterSettings::GetToolOvercutMm(const CVX_VornCutterSettingsToolData& tool) const
{
    return model.more.overcuts.empty() ? StepsToUnitsX(tool.overcut, LengthUnit::Millimeter)
                                       : GetOvercutIndexMm(tool.overcut_index);
}

int32_t CVX_VornCutterSettings::GetToolOvercutSteps(const CVX_VornCutterSettingsToolData& tool) const
{
    if (model.more.overcuts.empty())
        return static_cast<int32_t>(tool.overcut);
    return static_cast<int32_t>(UnitsToStepsX(GetToolOvercutMm(tool), LengthUnit::Millimeter));
}

std::wstring CVX_VornCutterSettings::GetQualityNameAt(int32_t index) const
{
    if (model.more.qualities.empty())
        return Format(L"%d", index);
    const ChoiceRow* choice = GetChoice(model.more.qualities, index);
    return choice ? choice->text : L"";
}

std::string CVX_VornCutterSettings::GetAccelerationCommand(const CVX_VornCutterSettingsToolData& tool) const
{
    if (model.more.qualities.empty())
        return {};
    const ChoiceRow* choice = GetChoice(model.more.qualities, tool.quality);
    return choice ? choice->command : model.more.qualities.front().command;
}

std::string CVX_VornCutterSettings::GetToolOffsetCommand(const CVX_VornCutterSettingsToolData& tool) const
{
    if (model.more.offsets.empty())
        return {};
    const bool is_pen = tool.holder_kind == HolderKind::Pen;
    const ChoiceRow* choice = is_pen ? nullptr : GetChoice(model.more.offsets, tool.offset_index);
    return choice ? choice->command : model.more.offsets.front().command; // the first is none
}

// Registration marks

PrintCutMode CVX_VornCutterSettings::GetPrintCutMode() const
{
    return model.print_cut_mode;
}

CVX_VornRegMarks* CVX_VornCutterSettings::GetRegMarks()
{
    if (second_marks_ && mark_layout == model.marks.second_layout)
        return &*second_marks_;
    return marks_ ? &*marks_ : nullptr;
}

void CVX_VornCutterSettings::SetRegMarkType(int32_t layout)
{
    mark_layout = layout;
    if (CVX_VornRegMarks* marks = GetRegMarks())
        marks->SetType(layout);
}

// The connection in use

bool CVX_VornCutterSettings::OffersConnection(ConnectionKind kind) const
{
    return model.reset ? model.reset->connections.Has(kind) : kind == ConnectionKind::Usb;
}

CVX_DevicePort& CVX_VornCutterSettings::GetPortForConnection()
{
    const bool shared = connection == ConnectionKind::File || connection == ConnectionKind::BridgeServer;
    return GetPort(shared ? ConnectionKind::Usb : connection);
}

void CVX_VornCutterSettings::SetCurrentPort(const CVX_DevicePort* port)
{
    CVX_DevicePort& current = GetPortForConnection();
    CVX_DevicePort cleared;
    cleared.kind = current.kind;
    if (port)
        current.Assign(*port);
    else
        current = cleared;
}
