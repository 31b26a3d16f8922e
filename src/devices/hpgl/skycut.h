// Machines that find their registration marks after a "TB25" command; among them this edition's own.
#pragma once

#include "devices/hpgl/firmware.h"
#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

// What the two brands share
class SkyCutFamily : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; } // the machine corrects the job itself
    bool DrawCalibrationCross() override { return Send("CHECK;"); }
    bool ResetOrigin() override { return true; }

protected:
    Dialect GetDialect() const override;
    void EndOfJobMove() override;
    virtual void AppendScanPadding() {}
    void SendSpeedForce(); // when the program sets them

private:
    int32_t mark_distance_ = 0; // along the material, as it was last sent
};

} // namespace hpgl

class CVX_VornDeviceSkyCut : public hpgl::SkyCutFamily {
public:
    using SkyCutFamily::SkyCutFamily;

    bool LaserOn() override { return !HasLaser() || Send("SLN;"); }
    bool LaserOff() override { return !HasLaser() || Send("SLF;"); }
    bool LoadFirmwareFile(const CVX_FilePath& path) override;
    bool UploadFirmware() override;

    bool SelectToolNumber(int32_t holder) { return Send("P%d;", {holder}); }
    bool SendMachineMode(); // mat or cylinder, and the motor

protected:
    bool WriteJobHeader() override;
    void PageEnd() override;
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;
    void WriteSessionEnd(Flags<SessionEnd> flags) override;

private:
    bool HasLaser() const
    {
        return model_index_ == model_of::ukcutter::VSeries || model_index_ == model_of::ukcutter::Plain;
    }
    bool AwaitReply(std::string_view wanted, bool ends_at_semicolon);

    std::optional<hpgl::Firmware> firmware_;
};

class CVX_VornDeviceHefeiKaxing : public hpgl::SkyCutFamily {
public:
    using SkyCutFamily::SkyCutFamily;

    void BeginSession() override { head = {}; } // so there is none to end
    bool LaserOn() override { return true; }
    bool LaserOff() override { return true; }

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;
    void AppendScanPadding() override { writer_.Append(std::string(1024, ' ')); }
};
