// A brand of cutting machines, with the models that it offers.
#pragma once

#include "cutting/catalogue/brand_models.h"
#include "cutting/catalogue/cutter_settings.h"
#include "geometry/point.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;
class CVX_VornCutter;
class CVX_VornDevice;
class CVX_XmlElement;
class CVX_XmlWriter;
struct BrandModel;
struct CutterBrand;
struct LevelScale;
struct ModelLevels;
struct SheetPlacement;

// Makes the driver of a brand. The drivers enter themselves here by the brand's key.
using DeviceFactory = std::unique_ptr<CVX_VornDevice> (*)(CVX_VornCutter& cutter);
void SetDeviceFactory(std::wstring_view brand_key, DeviceFactory factory);
DeviceFactory GetDeviceFactory(const CVX_VornCutter& cutter); // null: there is none

// The corner of a vertical mat from which the machine counts. Right and Bottom are its bits.
struct OriginCorner {
    enum : int32_t { TopLeft = 0, TopRight = 1, BottomLeft = 2, BottomRight = 3, Right = 1, Bottom = 2 };
};

struct LevelRange {
    int32_t minimum, maximum;
};

// Speeds and pressures are levels, 1 to 10 for most machines. Values that all machines of the brand have in common
// (id, key, names) stand in `brand`.
class CVX_VornCutter {
public:
    explicit CVX_VornCutter(const CutterBrand& brand);
    ~CVX_VornCutter();
    CVX_VornCutter(const CVX_VornCutter&) = delete;
    CVX_VornCutter& operator=(const CVX_VornCutter&) = delete;

    std::wstring GetBrandName() const; // for the user
    int32_t GetOriginCorner() const;   // an OriginCorner

    // The model in use
    CVX_VornCutterSettings& GetSettings() const { return *settings_; }
    std::wstring GetModelName() const;
    bool SelectModelByName(std::wstring_view name);
    void SetCurrentModel(int32_t row); // of FillModelList
    int32_t GetModelListIndex() const;
    int32_t GetCurrentModel() const; // as the brand's driver counts them

    // A job that came over the network names its model. That is not the user's choice, and is never saved as such.
    bool SelectModelForJob(std::wstring_view name);
    void RestoreUsersModel();

    // All models
    void FillModelList(TextList& list) const;
    int32_t FindModelIndex(std::wstring_view name) const; // -1: none
    CVX_VornCutterSettings* FindModelSettings(std::wstring_view name) const;

    // Of the model in use
    Flags<Capability> GetCapabilities() const { return GetSettings().capabilities; }
    Flags<Capability2> GetCapabilities2() const { return GetSettings().capabilities2; }
    CVX_VornRegMarks* GetRegMarks() const { return GetSettings().GetRegMarks(); }
    CVX_VornBladePresetManager& GetBladePresetManager() { return GetSettings().GetBladePresetManager(); }
    CVX_VornCutMaterialPresetManager& GetMaterialPresetManager() { return GetSettings().GetMaterialPresetManager(); }
    CVX_VornCutMaterialPreset* GetMaterialPresetAt(int index) { return GetMaterialPresetManager().GetAt(index); }
    int FindMaterialPresetIndex(const CVX_VornCutMaterialPreset* preset); // -1: none

    // Levels and what they mean
    LevelRange GetSpeedRange() const;
    LevelRange GetPressureRange() const;
    int32_t SpeedToDevice(int32_t level) const;
    int32_t DeviceToSpeed(int32_t value) const;
    int32_t PressureToDevice(int32_t level) const;
    int32_t DeviceToPressure(int32_t value) const;
    std::wstring FormatSpeed(int32_t level) const;
    std::wstring FormatPressure(int32_t level) const;

    // From internal units to steps
    double DocToDeviceX(double x) const;
    double DocToDeviceY(double y) const;
    Point MapPointForDevice(Point point, const SheetPlacement& sheet) const; // and corrected by the marks
    Point MapPoint(Point steps, const SheetPlacement& sheet) const;          // as the mat lies in the machine

    // The driver, for callers that know its class
    template<class Device = CVX_VornDevice>
    std::unique_ptr<Device> CreateDevice();

    // Presets, for the model in use or for all
    void LoadPresets(const CVX_FilePath& folder, bool all_models);
    bool SavePresets(const CVX_FilePath& folder, bool all_models);

    // The user's settings of all models, in a file of the brand's, which other copies of the program write, too. Each
    // saves only what is new in it, and loads what others have saved unless it has something new itself.
    bool LoadPrefs(const CVX_FilePath& folder);
    bool SavePrefs(const CVX_FilePath& folder);
    bool ReadCutterXml(const CVX_XmlElement& element);
    void WriteCutterXml(CVX_XmlWriter& writer) const;

    const CutterBrand& brand;
    Bounds margins; // of the mat, which can't be cut; inches

private:
    CVX_VornCutterSettings& AddMember(const BrandModel& row);
    CVX_VornCutterSettings& GetModelAt(int32_t index) const;
    int32_t GetIndexOfRow(int32_t row) const;
    int32_t FindSelectable(std::wstring_view name) const;
    int32_t FindStored(std::wstring_view name) const;
    std::wstring GetModelNameAt(size_t index) const;
    void SelectIndex(int32_t index);
    std::wstring GetStoredModelName() const;
    void RestoreModel(std::wstring_view name);
    std::string DescribePrefs() const;
    bool HasPresets() const { return models_.front()->GetCutTool(0); }

    const ModelLevels* GetLevels() const; // null: those of the brand
    const LevelScale& GetSpeedScale() const;
    const LevelScale& GetPressureScale() const;
    bool UsesFourMarks() const;

    std::vector<std::unique_ptr<CVX_VornCutterSettings>> members_; // of all models: first those of the list
    std::vector<CVX_VornCutterSettings*> models_;                  // those of the list
    int32_t current_model_ = 0;
    CVX_VornCutterSettings* settings_ = nullptr; // those of the current model
    std::optional<int32_t> users_model_;         // while a job has its own
    bool model_chosen_ = false;                  // since they were saved
    bool prefs_loaded_ = false;
    std::string kept_prefs_; // as they were last loaded or saved
};

template<class Device>
std::unique_ptr<Device> CVX_VornCutter::CreateDevice()
{
    const DeviceFactory factory = GetDeviceFactory(*this);
    return factory ? factory(*this) : nullptr;
}
