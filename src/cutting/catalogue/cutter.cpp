#include "cutting/catalogue/cutter.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/file_path.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/format.h"
#include "platform/system/kept_file.h"
#include "platform/system/text.h"

#include <algorithm>
#include <map>

namespace {

std::map<std::wstring, DeviceFactory, std::less<>>& GetDeviceFactories()
{
    static std::map<std::wstring, DeviceFactory, std::less<>> factories;
    return factories;
}

// Names of machines hold characters that those of files can't.
std::wstring ToFileName(std::wstring_view text)
{
    std::wstring name(text);
    std::ranges::replace_if(
        name, [](wchar_t letter) { return std::wstring_view(L"/\\:*?\"<>|").find(letter) != std::wstring_view::npos; },
        L'_');
    return name;
}

// Whether other brands have a model of that name. Their presets must not meet in one file.
bool IsSharedModelName(const CutterBrand& brand, std::wstring_view model_name)
{
    return std::ranges::any_of(GetCutterBrands(), [&](const CutterBrand& other) {
        return other.key != brand.key && std::ranges::any_of(other.models, [&](const BrandModel& model) {
                   return EqualsIgnoreCase(model.name, model_name);
               });
    });
}

constexpr LevelScale plain_scale;

CVX_FilePath GetPrefsPath(const CVX_FilePath& folder, const CutterBrand& brand)
{
    CVX_FilePath path;
    path.CombineFolder(ToFileName(brand.name) + L".dat", folder);
    return path;
}

} // namespace

void SetDeviceFactory(std::wstring_view brand_key, DeviceFactory factory)
{
    GetDeviceFactories().insert_or_assign(std::wstring(brand_key), factory);
}

DeviceFactory GetDeviceFactory(const CVX_VornCutter& cutter)
{
    const auto found = GetDeviceFactories().find(cutter.brand.key);
    return found == GetDeviceFactories().end() ? nullptr : found->second;
}

// The brand and its models

CVX_VornCutter::CVX_VornCutter(const CutterBrand& cutter_brand)
    : brand(cutter_brand), margins(cutter_brand.more.margins)
{
    for (const BrandModel& model : brand.models)
        models_.push_back(&AddMember(model));
    for (const BrandModel& model : brand.more.unlisted)
        AddMember(model);
    SelectIndex(brand.more.only_index >= 0 ? brand.more.only_index : brand.more.first_index);
}

CVX_VornCutter::~CVX_VornCutter() = default;

CVX_VornCutterSettings& CVX_VornCutter::AddMember(const BrandModel& row)
{
    const auto make = row.model->make ? row.model->make : MakeSettings<CVX_VornCutterSettings>;
    CVX_VornCutterSettings& settings = *members_.emplace_back(make(this, row.name, *row.model));
    settings.ResetToDefaults(CVX_VornCutterSettings::ResetAll);
    const std::wstring name = ToFileName(row.preset_files ? row.preset_files : row.name);
    settings.SetPresetFileNames(IsSharedModelName(brand, row.name) ? Format(L"%s_%s", brand.key, name) : name, name);
    return settings;
}

std::wstring CVX_VornCutter::GetBrandName() const
{
    return std::wstring(brand.more.full_name.empty() ? brand.name : brand.more.full_name);
}

int32_t CVX_VornCutter::GetOriginCorner() const
{
    const ModelLevels* levels = GetLevels();
    return levels && levels->origin_corner >= 0 ? levels->origin_corner : brand.origin_corner;
}

// The model in use

CVX_VornCutterSettings& CVX_VornCutter::GetModelAt(int32_t index) const
{
    const auto find = [](const std::initializer_list<BrandModel>& models, int32_t model_index) {
        const auto* found = std::ranges::find(models, model_index, &BrandModel::index);
        return found == models.end() ? -1 : static_cast<int32_t>(found - models.begin());
    };
    const auto listed_count = static_cast<int32_t>(models_.size());
    if (index >= 0) {
        const int32_t listed = find(brand.models, index);
        if (listed >= 0)
            return *members_[listed];
        if (index < listed_count) {
            const int32_t other = brand.models.begin()[index].cut_like;
            return *members_[other == BrandModel::own_row ? index : other];
        }
    }
    int32_t unlisted = find(brand.more.unlisted, index);
    if (unlisted < 0)
        unlisted = find(brand.more.unlisted, BrandModel::own_row);
    return *members_[unlisted < 0 ? brand.more.other : listed_count + unlisted];
}

int32_t CVX_VornCutter::GetIndexOfRow(int32_t row) const
{
    const bool listed = row >= 0 && row < static_cast<int32_t>(models_.size());
    const int32_t index = listed ? brand.models.begin()[row].index : BrandModel::own_row;
    return index == BrandModel::own_row ? row : index;
}

int32_t CVX_VornCutter::GetModelListIndex() const
{
    const auto* listed =
        std::ranges::find_if(brand.models, [&](const BrandModel& model) { return model.index == current_model_; });
    return listed == brand.models.end() ? current_model_ : static_cast<int32_t>(listed - brand.models.begin());
}

int32_t CVX_VornCutter::GetCurrentModel() const
{
    const auto& numbers = brand.more.driver_models;
    if (!numbers.size())
        return current_model_;
    return numbers.begin()[std::clamp(current_model_, 0, static_cast<int32_t>(numbers.size()) - 1)];
}

std::wstring CVX_VornCutter::GetModelName() const
{
    return GetModelNameAt(current_model_);
}

std::wstring CVX_VornCutter::GetModelNameAt(size_t index) const
{
    const auto& reported = brand.more.reported;
    if (reported.size())
        return index < reported.size() ? reported.begin()[index] : L"";
    return index < models_.size() ? models_[index]->model_name : L"";
}

void CVX_VornCutter::SelectIndex(int32_t index)
{
    current_model_ = index;
    settings_ = &GetModelAt(index);
}

void CVX_VornCutter::SetCurrentModel(int32_t row)
{
    model_chosen_ = true;
    users_model_.reset();
    if (brand.more.only_index < 0)
        SelectIndex(GetIndexOfRow(row));
}

// The index that a text selects; -1: none.
int32_t CVX_VornCutter::FindSelectable(std::wstring_view name) const
{
    const auto find = [&](const std::initializer_list<const wchar_t*>& texts) {
        const auto* found = std::ranges::find(texts, name, [](const wchar_t* text) { return std::wstring_view(text); });
        return found == texts.end() ? -1 : static_cast<int32_t>(found - texts.begin());
    };
    switch (brand.more.selected_by) {
    case ModelTexts::Names: return FindModelIndex(name);
    case ModelTexts::Reported: return find(brand.more.reported);
    case ModelTexts::Any: return brand.more.only_index;
    case ModelTexts::None: return -1;
    case ModelTexts::Shown: break;
    }
    const int32_t row = find(brand.more.shown);
    return row < 0 ? -1 : GetIndexOfRow(row);
}

bool CVX_VornCutter::SelectModelByName(std::wstring_view name)
{
    const int32_t index = FindSelectable(name);
    if (index >= 0) {
        model_chosen_ = true;
        users_model_.reset();
        SelectIndex(index);
    }
    return index >= 0 || brand.more.selected_by == ModelTexts::Names;
}

bool CVX_VornCutter::SelectModelForJob(std::wstring_view name)
{
    const int32_t index = FindStored(name);
    if (index < 0)
        return false;
    users_model_ = users_model_.value_or(current_model_);
    SelectIndex(index);
    return true;
}

void CVX_VornCutter::RestoreUsersModel()
{
    if (users_model_)
        SelectIndex(*users_model_);
    users_model_.reset();
}

// All models

void CVX_VornCutter::FillModelList(TextList& list) const
{
    list.assign(brand.more.shown.begin(), brand.more.shown.end());
    if (!list.empty())
        return;
    for (const CVX_VornCutterSettings* model : models_)
        list.push_back(model->model_name);
}

int32_t CVX_VornCutter::FindModelIndex(std::wstring_view name) const
{
    const auto found =
        std::ranges::find(models_, name, [](const auto* model) { return std::wstring_view(model->model_name); });
    return found == models_.end() ? -1 : static_cast<int32_t>(found - models_.begin());
}

CVX_VornCutterSettings* CVX_VornCutter::FindModelSettings(std::wstring_view name) const
{
    const int32_t row = FindModelIndex(name);
    return row < 0 ? nullptr : models_[row];
}

// Presets of the model in use

int CVX_VornCutter::FindMaterialPresetIndex(const CVX_VornCutMaterialPreset* preset)
{
    return preset ? GetMaterialPresetManager().FindStored(*preset) : -1;
}

// Levels and what they mean

const ModelLevels* CVX_VornCutter::GetLevels() const
{
    const auto found = std::ranges::find_if(
        brand.more.levels, [&](const ModelLevels& levels) { return levels.models.Has(current_model_); });
    return found == brand.more.levels.end() ? nullptr : &*found;
}

const LevelScale& CVX_VornCutter::GetSpeedScale() const
{
    const ModelLevels* levels = GetLevels();
    if (levels && levels->speed_scale)
        return *levels->speed_scale;
    return brand.more.speed_scale ? *brand.more.speed_scale : plain_scale;
}

const LevelScale& CVX_VornCutter::GetPressureScale() const
{
    return brand.more.pressure_scale ? *brand.more.pressure_scale : plain_scale;
}

LevelRange CVX_VornCutter::GetSpeedRange() const
{
    const ModelLevels* levels = GetLevels();
    return levels ? levels->speed : brand.speed;
}

LevelRange CVX_VornCutter::GetPressureRange() const
{
    const ModelLevels* levels = GetLevels();
    return levels ? levels->pressure : brand.pressure;
}

int32_t CVX_VornCutter::SpeedToDevice(int32_t level) const
{
    return GetSpeedScale().to_device(level);
}

int32_t CVX_VornCutter::DeviceToSpeed(int32_t value) const
{
    return GetSpeedScale().to_level(value);
}

int32_t CVX_VornCutter::PressureToDevice(int32_t level) const
{
    return GetPressureScale().to_device(level);
}

int32_t CVX_VornCutter::DeviceToPressure(int32_t value) const
{
    return GetPressureScale().to_level(value);
}

std::wstring CVX_VornCutter::FormatSpeed(int32_t level) const
{
    return Format(GetSpeedScale().text, GetSpeedScale().to_shown(level));
}

std::wstring CVX_VornCutter::FormatPressure(int32_t level) const
{
    return Format(GetPressureScale().text, GetPressureScale().to_shown(level));
}

// Files

void CVX_VornCutter::LoadPresets(const CVX_FilePath& folder, bool all_models)
{
    if (!all_models)
        return GetSettings().LoadPresets(folder);
    const bool is_kept = prefs_loaded_ && DescribePrefs() == kept_prefs_;
    for (const auto& member : members_)
        member->LoadPresets(folder);
    if (is_kept)
        kept_prefs_ = DescribePrefs(); // a preset that was deleted elsewhere is no choice that was made here
}

bool CVX_VornCutter::SavePresets(const CVX_FilePath& folder, bool all_models)
{
    if (!all_models)
        return GetSettings().SavePresets(folder);
    bool saved = true;
    for (CVX_VornCutterSettings* model : models_)
        saved = model->SavePresets(folder) && saved;
    return saved;
}

bool CVX_VornCutter::LoadPrefs(const CVX_FilePath& folder)
{
    const CVX_FilePath file = GetPrefsPath(folder, brand);
    if (prefs_loaded_ && (DescribePrefs() != kept_prefs_ || ReadWholeFile(file.GetPath()) == kept_prefs_))
        return true;
    CVX_XmlReader reader;
    if (!HasPresets() || !reader.Open(file))
        return false;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
        std::wstring key, model;
        ReadAttribute(element, "c", key);
        if (!element.IsNamed("cutter_prefs") || key != brand.key)
            continue;
        ReadAttribute(element, "m", model);
        if (!model_chosen_)
            RestoreModel(model);
        prefs_loaded_ = ReadCutterXml(element);
        kept_prefs_ = model_chosen_ ? "" : DescribePrefs(); // that choice is still to be saved
        return prefs_loaded_;
    }
    return false;
}

// Some machines are told apart in lists alone.
std::wstring CVX_VornCutter::GetStoredModelName() const
{
    const auto index = static_cast<size_t>(users_model_.value_or(current_model_));
    const auto& shown = brand.more.shown;
    return index >= models_.size() && index < shown.size() ? shown.begin()[index] : GetModelNameAt(index);
}

// Files hold what GetModelName answered, which may be another text than the one that selects the model.
int32_t CVX_VornCutter::FindStored(std::wstring_view name) const
{
    const int32_t index = FindSelectable(name);
    const int32_t row = FindModelIndex(name);
    return index < 0 && row >= 0 ? GetIndexOfRow(row) : index;
}

void CVX_VornCutter::RestoreModel(std::wstring_view name)
{
    const int32_t index = FindStored(name);
    if (index >= 0 && users_model_)
        users_model_ = index;
    else if (index >= 0)
        SelectIndex(index);
}

std::string CVX_VornCutter::DescribePrefs() const
{
    CVX_XmlWriterMemory writer;
    writer.Open({.header = true});
    writer.AppendRaw("<cutter_prefs");
    WriteAttribute(writer, "c", brand.key);
    WriteAttribute(writer, "m", GetStoredModelName());
    writer.AppendRaw(">\n");
    for (CVX_VornCutterSettings* model : models_)
        model->WriteModelXml(writer);
    writer.AppendRaw("</cutter_prefs>");
    writer.Close();
    return std::string(writer.GetDocument());
}

bool CVX_VornCutter::SavePrefs(const CVX_FilePath& folder)
{
    if (!HasPresets())
        return false;
    if (!prefs_loaded_) // or a cutter that was not used since the start would lose what the file has
        LoadPrefs(folder);
    if (!KeepInFile(GetPrefsPath(folder, brand).GetPath(), DescribePrefs(), kept_prefs_))
        return false;
    prefs_loaded_ = true;
    model_chosen_ = false;
    return true;
}

bool CVX_VornCutter::ReadCutterXml(const CVX_XmlElement& element)
{
    if (!element)
        return false;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        std::wstring name;
        if (!child.IsNamed("model") || !ReadAttribute(child, "n", name))
            continue;
        if (CVX_VornCutterSettings* model = FindModelSettings(name))
            model->ReadSettingsXml(child);
    }
    return true;
}

void CVX_VornCutter::WriteCutterXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("<cutter");
    WriteAttribute(writer, "company", brand.key);
    WriteAttribute(writer, "model", GetModelName());
    writer.AppendRaw(" >\n</cutter>\n");
}
