// Graphtec machines and their like. They speak GP-GL, or HP-GL when the model is set to it.
#pragma once

#include "devices/binary/gpgl_device.h"

class CVX_VornDeviceGraphtec : public GpglDevice {
public:
    CVX_VornDeviceGraphtec(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

    bool TestCut(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;
    bool StartMarkScan(CVX_VornRegMarks&, SheetPlacement&) override { return ReadRegMarks({}); }
    bool ReadRegMarks(Flags<MarkSearch>) override;

    void JogPlusY(JogStep) override { Send("L0\3M500,0\3"); } // to a fixed place; the others go on until JogStop
    void JogMinusY(JogStep) override { Jog(Direction::Right); }
    void JogPlusX(JogStep) override { Jog(Direction::Up); }
    void JogMinusX(JogStep) override { Jog(Direction::Down); }

protected:
    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override;
    void ApplyPointerOffset() override;
    void Measure(const CVX_VornRegMarks& marks) override;
    void BeginJob() override;
    void EmitMove(Steps point) override;
    void EmitDraw(Steps point) override;
    void EndJob() override;

    virtual int32_t GetMatResolution() const { return GetSettings().steps_per_inch; }
    virtual std::string_view GetBladeCommand() const { return StartsWithPen() ? "FC0" : ""; }

private:
    enum class Form { Hpgl, Gpgl, Plain };
    Form GetForm() const;

    void BeginHpglJob();
    void BeginGpglJob();
    void BeginPlainJob();
    void EmitPoint(std::string_view command, Steps point);
    bool WaitMarkScan();

    int32_t mark_area_width_ = 0, mark_area_length_ = 0;
};

class CVX_VornDeviceSsk : public CVX_VornDeviceGraphtec {
public:
    CVX_VornDeviceSsk(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

    // Its head is moved with JogLeft and its kin.
    void JogPlusY(JogStep) override {}
    void JogMinusY(JogStep) override {}
    void JogPlusX(JogStep) override {}
    void JogMinusX(JogStep) override {}

private:
    int32_t GetMatResolution() const override { return usual_gpgl_steps_per_inch; }
    std::string_view GetBladeCommand() const override { return StartsWithPen() ? "FC0" : "FC18"; }
};
