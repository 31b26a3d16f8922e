// Silhouette machines: the plain form of GP-GL, at 508 steps to the inch.
#pragma once

#include "devices/binary/gpgl_device.h"

// The SD, and the Xyron that is built like it
class CVX_VornDeviceSilhouette : public GpglDevice {
public:
    CVX_VornDeviceSilhouette(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

    bool TestCut(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;
    bool ReadRegMarks(Flags<MarkSearch> how) override;
    double GetResolution() const override { return steps_per_inch; }

protected:
    static constexpr int32_t steps_per_inch = usual_gpgl_steps_per_inch;
    static constexpr double end_margin = 203.2; // 0.4 inches

    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override;
    void Measure(const CVX_VornRegMarks& marks) override;
    void BeginJob() override;
    void EmitMove(Steps point) override;
    Steps ToMachine(Steps point) const override;

    void AddBlade(bool pen) { Add(pen ? "FC0" : "FC18"); }
    void AddMarksClip() { AddClip(mark_distance_.y, mark_distance_.x); }
    bool ChangeHolder(const CVX_VornCutterSettingsToolData& tool); // of machines with two; false when it is the same

    // The search for marks
    enum class Scan { Found, NotFound, NoAnswer };
    void AddMoveFromFirstMark(Steps by);
    Scan SearchFromHead(); // after what is waiting to be sent
    Scan WaitIdle();

    Steps first_mark_, mark_distance_;
    Steps extra_offset_; // of a job without marks
};

class CVX_VornDeviceSilhouetteCameo : public CVX_VornDeviceSilhouette {
public:
    using CVX_VornDeviceSilhouette::CVX_VornDeviceSilhouette;

    bool RunTestCut() override;
    bool ReadRegMarks(Flags<MarkSearch> how) override;

private:
    void AddMarkDescription(bool sets_speed);
};

class CVX_VornDeviceSilhouettePortrait : public CVX_VornDeviceSilhouette {
public:
    using CVX_VornDeviceSilhouette::CVX_VornDeviceSilhouette;

private:
    void BeginJob() override;
};

class CVX_VornDeviceSilhouetteCurio : public CVX_VornDeviceSilhouette {
public:
    CVX_VornDeviceSilhouetteCurio(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

private:
    void SelectTool(const CVX_VornCutterSettingsToolData& tool) override { ChangeHolder(tool); }
};

// From here on the machines cut curves as they are, set the blade's depth, and have Bluetooth.
class NewerSilhouette : public CVX_VornDeviceSilhouette {
public:
    NewerSilhouette(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

    bool OpenConnection() override;
    bool ReadRegMarks(Flags<MarkSearch> how) override;

protected:
    virtual std::string_view GetLoadingCommand() const;

private:
    bool WriteBuffered(bool force) override;
    void PrepareJob() override;
    void BeginJob() override;
    void EmitMove(Steps point) override;
    void EmitDraw(Steps point) override;
    void EmitCurve(const GpglCommand& curve) override;
    void SelectTool(const CVX_VornCutterSettingsToolData& tool) override;

    int32_t curve_count_ = 0; // since the last move or draw
    bool depth_sent_ = false;
};

class CVX_VornDeviceSilhouetteCameo3 : public NewerSilhouette {
public:
    CVX_VornDeviceSilhouetteCameo3(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);
};

class CVX_VornDeviceSilhouetteCameo4 : public NewerSilhouette {
public:
    using NewerSilhouette::NewerSilhouette;

private:
    std::string_view GetLoadingCommand() const override;
};

class CVX_VornDeviceSilhouettePortrait2 : public NewerSilhouette {
public:
    using NewerSilhouette::NewerSilhouette;
};

class CVX_VornDeviceSilhouettePortrait3 : public NewerSilhouette {
public:
    using NewerSilhouette::NewerSilhouette;
};
