// Cutters with a sensor: some search their registration marks by themselves, some are led along the marks' edges.
#pragma once

#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

class EdgeScanning : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return search_ != Search::Failed; }

protected:
    bool SearchMarks(CVX_VornRegMarks& marks, SheetPlacement& sheet); // measures them, and computes the correction
    bool LeaveSearchToMachine(bool sent);
    void StartFromMeasuredMark();

private:
    std::optional<Steps> SendEdgeScan(Steps from, Steps to, int32_t sensitivity);
    std::optional<Steps> ReadEdgeReply();

    enum class Search { None, Failed, Measured } search_ = Search::None;
};

} // namespace hpgl

class CVX_VornDeviceCopam : public hpgl::EdgeScanning {
public:
    using EdgeScanning::EdgeScanning;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;

protected:
    hpgl::Dialect GetDialect() const override;
};

// Fifteen models, of as many makers
class CVX_VornDeviceUSCutter : public CVX_VornDeviceCopam {
public:
    using CVX_VornDeviceCopam::CVX_VornDeviceCopam;

    void BeginSession() override;
    void MoveHeadTo(Steps point) override;
    bool DrawCalibrationCross() override;
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void ApplyPointerOffset() override;
    void WriteSessionEnd(Flags<SessionEnd> flags) override;

private:
    void RelativeMove(Steps point);
};

class CVX_VornDeviceCrocCut : public hpgl::EdgeScanning {
public:
    using EdgeScanning::EdgeScanning;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override { return SearchMarks(marks, sheet); }

protected:
    hpgl::Dialect GetDialect() const override;
    void ApplyPointerOffset() override;
};

class CVX_VornDeviceSaga : public CVX_VornDeviceCrocCut {
public:
    using CVX_VornDeviceCrocCut::CVX_VornDeviceCrocCut;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;

protected:
    hpgl::Dialect GetDialect() const override;

private:
    bool SendMarkSearchBlock(const CVX_VornRegMarks& marks);
};
