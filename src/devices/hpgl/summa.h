// Summa cutters and their relatives, in HPGL or DM/PL. They load and apply their registration marks themselves.
#pragma once

#include "devices/hpgl/hpgl_device.h"

class CVX_VornDeviceSumma : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    // Its text goes out in front of the next job.
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; }

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void SelectAction(Action action) override;
    void SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure) override;
    bool IsRepeatedPenUp(Steps machine) const override;

private:
    bool hpgl_mode_ = true; // of moves and tool commands; as the last job had it
};
