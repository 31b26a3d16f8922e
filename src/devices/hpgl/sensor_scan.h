// Cutters whose sensor finds four registration marks and reports where they are.
#pragma once

#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

class SensorScanning : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks& marks, SheetPlacement& sheet) override; // the caller computes the correction

protected:
    virtual Text GetScanCommand() const { return ":TB;"; }
    virtual Text GetResultQuery() const { return ":OZ;"; }

    // A field "!n:x,y;" for each mark, then "!OK;". The points are on the page.
    std::optional<std::vector<Point>> ReadScanResult(size_t mark_count, uint32_t pause);
    void StoreFourMarks(const std::vector<Point>& points, CVX_VornRegMarks& marks) const;
    void ShiftOriginByLaser();
};

// Over Bluetooth LE they take small pieces, with pauses that grow when they cut slowly.
class PacedOverBluetooth : public SensorScanning {
public:
    using SensorScanning::SensorScanning;

    bool OpenConnection() override;

protected:
    Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void WriteJobBody() override;
    void EndOfJobMove() override;
    bool WriteBuffered(bool force) override;

private:
    void ApplyBluetoothLESettings();

    static constexpr uint32_t base_pause = 20;
    size_t paced_chunk_ = 20;
    uint32_t paced_pause_ = base_pause;
    double paced_growth_ = 1, paced_total_ = 0;
    bool more_follows_ = false; // so a piece that isn't full may wait
};

} // namespace hpgl

class CVX_VornDeviceBlackCatHpgl : public hpgl::SensorScanning {
public:
    using SensorScanning::SensorScanning;

protected:
    hpgl::Dialect GetDialect() const override;
    bool WriteJobHeader() override;
    void ComputeOrigin() override;
    hpgl::Text GetScanCommand() const override;
    hpgl::Text GetResultQuery() const override;
};

using CVX_VornDeviceKoala = hpgl::PacedOverBluetooth;

class CVX_VornDeviceJanome : public hpgl::PacedOverBluetooth {
public:
    using PacedOverBluetooth::PacedOverBluetooth;

protected:
    hpgl::Dialect GetDialect() const override;
};

class CVX_VornDeviceFoisonPrinter : public hpgl::PacedOverBluetooth {
public:
    using PacedOverBluetooth::PacedOverBluetooth;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks& marks, SheetPlacement& sheet) override; // and computes the correction

protected:
    hpgl::Dialect GetDialect() const override;
    void WriteJobBody() override;
    void EndOfJobMove() override;
    hpgl::Text GetScanCommand() const override { return ":NB4;"; }

private:
    bool WaitForSheetDone();
    void StoreTwoMarks(Point first, Point second, CVX_VornRegMarks& marks) const;
};
