// Settings of machines that behave in their own way.
#pragma once

#include "cutting/catalogue/cutter_settings.h"

// Where the laser pointer stands from the blade, in steps of 0.025 mm. The machine keeps it too, and allows for it.
struct PointerCalibration {
    void Reset() { *this = {.pending = pending}; }
    void WriteXml(CVX_XmlWriter& writer) const;
    void ReadXml(const CVX_XmlElement& element);

    int32_t x = -1638, y = 225;
    int32_t machine_x = -1638, machine_y = 225; // as last read from the machine
    bool pending = false;                       // each job makes sure that the machine has it
};

class CVX_VornCutterSettings_GccICraft : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;

protected:
    void SetCustomMaterialPresetValues() override;
};

// Cuts around things that a motor turns, too.
class CVX_VornCutterSettings_KnkOrbit : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;
    void ResetToDefaults(ResetGroups groups) override;

    PointerCalibration calibration;

protected:
    void WriteExtraSettingsXml(CVX_XmlWriter& writer) const override;
    void ReadExtraSettingsXml(const CVX_XmlElement& element) override;
};

// Two heads; the blade goes down to a depth that is counted from the surface.
class CVX_VornCutterSettings_KnkForce : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;
    void ResetToDefaults(ResetGroups groups) override;
    PrintCutMode GetPrintCutMode() const override;
    void FillDepthList(TextList& list) const override;
    void FillHeadSpeedList(TextList& list) const override;

protected:
    void ReadExtraSettingsXml(const CVX_XmlElement& element) override;
    void SetCustomMaterialPresetValues() override;
};

class CVX_VornCutterSettings_Pembrolin : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;
    void ResetToDefaults(ResetGroups groups) override;

    enum class PaperMode : int32_t { Tray = 0, Roll = 1 };
    enum class CutDrawMode : int32_t { Normal = 0, CutAll = 1, DrawAll = 2 };
    PaperMode paper_mode = PaperMode::Tray;
    CutDrawMode cut_draw_mode = CutDrawMode::Normal;
    bool second_firmware = true;

protected:
    void SaveExtraToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const override;
    void WriteExtraSettingsXml(CVX_XmlWriter& writer) const override;
    void ReadExtraSettingsXml(const CVX_XmlElement& element) override;
};

// Connected through a server on this machine
class CVX_VornCutterSettings_SagaArms : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;
    void ResetToDefaults(ResetGroups groups) override;
};

// A cylinder, turned by a motor, can take the place of the mat.
class CVX_VornCutterSettings_SkyCut : public CVX_VornCutterSettings {
public:
    using CVX_VornCutterSettings::CVX_VornCutterSettings;
    void ResetToDefaults(ResetGroups groups) override;

    PointerCalibration calibration;

protected:
    void WriteExtraSettingsXml(CVX_XmlWriter& writer) const override;
    void ReadExtraSettingsXml(const CVX_XmlElement& element) override;
};

// Found at the address that it has from the factory
class CVX_VornCutterSettings_USCutterPrismCut : public CVX_VornCutterSettings_SkyCut {
public:
    using CVX_VornCutterSettings_SkyCut::CVX_VornCutterSettings_SkyCut;
    void ResetToDefaults(ResetGroups groups) override;
};
