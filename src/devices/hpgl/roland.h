// Cutters that take CAMM-GL III behind a PJL job header.
#pragma once

#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

class CammGl : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

protected:
    Dialect GetDialect() const override;
    bool PrepareJob() override;
    void ApplyPointerOffset() override;
    void WriteSessionEnd(Flags<SessionEnd>) override {}

    std::string GetCropMarkCommand(int32_t count) const; // empty when no marks are printed
};

} // namespace hpgl

class CVX_VornDeviceGerber : public hpgl::CammGl {
public:
    using CammGl::CammGl;

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
};

class CVX_VornDeviceRoland : public hpgl::CammGl {
public:
    using CammGl::CammGl;

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void WriteJobBody() override;
    void SelectAction(Action action) override;
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;

private:
    void AppendChange(hpgl::Text text, int32_t value, int32_t& last);

    int32_t last_speed_ = -1, last_pressure_ = -1, last_offset_ = -1; // that were sent
};
