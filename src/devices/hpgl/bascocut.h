// Cutters that can cut a long printed job in segments, and search the marks anew for each.
#pragma once

#include "devices/hpgl/hpgl_device.h"

class CVX_VornDeviceBascocut : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; }

protected:
    hpgl::Dialect GetDialect() const override;
    bool PrepareJob() override;
    bool WriteJobHeader() override;
    void WriteJobBody() override;
    Steps ToMachine(Steps point) const override { return CVX_VornDeviceHpgl::ToMachine(point) + start_offset_; }

    virtual hpgl::Text GetMarkSearch() const { return "TB26,0,%d,%d;CT1;\n"; }
    virtual void EndSegment();
    virtual void EndLastSegment() { PageEnd(); }

    int32_t segment_step_ = 0;
    Steps start_offset_; // each segment counts from its own marks

private:
    void WriteSegments(CVX_VornRegMarks& marks);
    void WriteSegment();
};

class CVX_VornDeviceTenneth : public CVX_VornDeviceBascocut {
public:
    using CVX_VornDeviceBascocut::CVX_VornDeviceBascocut;

protected:
    hpgl::Dialect GetDialect() const override;
    void EndSegment() override;
    void EndLastSegment() override { writer_.Append("@"); }
};

class CVX_VornDeviceMyCut : public CVX_VornDeviceBascocut {
public:
    using CVX_VornDeviceBascocut::CVX_VornDeviceBascocut;

protected:
    hpgl::Dialect GetDialect() const override;
    hpgl::Text GetMarkSearch() const override { return "TB25,0,%d,%d;CT1;\n"; }
};
