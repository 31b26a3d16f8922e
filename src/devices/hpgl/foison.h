// Foison cutters, and the KNK machines that descend from them.
#pragma once

#include "devices/hpgl/firmware.h"
#include "devices/hpgl/sensor_scan.h"

class CVX_VornCutterSettings_KnkOrbit;

class CVX_VornDeviceFoison : public hpgl::SensorScanning {
public:
    using SensorScanning::SensorScanning;

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void ComputeOrigin() override;

    virtual void SendMachineMode() {}
    virtual hpgl::Text GetSpeedForceText() const { return "P1;US%d;VS%d;!FS%d;"; }
};

using CVX_VornDeviceOmniSignPlus = CVX_VornDeviceFoison;

class CVX_VornDeviceKnk : public CVX_VornDeviceFoison {
public:
    using CVX_VornDeviceFoison::CVX_VornDeviceFoison;

    bool DrawCalibrationCross() override;
    bool LaserOn() override { return !HasLaser() || Send("SLN;"); }
    bool LaserOff() override { return !HasLaser() || Send("SLF;"); }

protected:
    hpgl::Dialect GetDialect() const override;
    void WriteSessionEnd(Flags<SessionEnd> flags) override;
    hpgl::Text GetSpeedForceText() const override;

private:
    bool HasLaser() const;
    void AppendWayHome();
};

// Turns a cylinder under the blade.
class CVX_VornDeviceKnkOrbit : public CVX_VornDeviceFoison {
public:
    using CVX_VornDeviceFoison::CVX_VornDeviceFoison;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; }
    bool DrawCalibrationCross() override { return Send("CHECK;"); }
    bool LaserOn() override { return true; }
    bool LaserOff() override { return true; }
    bool ResetOrigin() override { return Send("RESET1;"); }

    // Where the laser pointer stands from the blade, as the machine keeps it; in steps of 0.025 mm
    std::optional<Steps> ReadCalibration();
    bool WriteCalibration(Steps offset) { return Send("CMD:21,%d,%d;", {offset.y, offset.x}); }
    bool SyncMachineSettings() override;

    bool LoadFirmwareFile(const CVX_FilePath& path) override;
    bool UploadFirmware() override;

protected:
    hpgl::Dialect GetDialect() const override;
    void OnControlOpened() override { SyncMachineSettings(); }
    bool PrepareJob() override;
    void ComputeOrigin() override;
    Steps ToMachine(Steps point) const override;
    void SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure) override;
    void SendMachineMode() override;
    hpgl::Text GetSpeedForceText() const override { return "US%d;VS%d;FS%d;"; }

private:
    const CVX_VornCutterSettings_KnkOrbit& GetOrbit() const;
    bool ReadFirmwareReply(std::string& reply, std::string_view wanted);

    std::optional<hpgl::Firmware> firmware_;
};

class CVX_VornDeviceSilverBullet : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool DrawCalibrationCross() override;

protected:
    hpgl::Dialect GetDialect() const override;
    void SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure) override;
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;
    void EndOfJobMove() override;
};
