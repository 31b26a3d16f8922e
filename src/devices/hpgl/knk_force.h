// The KNK Force: two heads, tools that go down to a depth, and a camera that finds the registration marks.
#pragma once

#include "devices/hpgl/hpgl_device.h"

class CVX_ImageJpg;

class CVX_VornDeviceKnkForce : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    void BeginSession() override;
    void MoveHeadTo(Steps point) override;
    void MovePointerTo(Steps point) override; // the camera

    // Marks: `measured` says where the user has found the first one, at the bottom right of the sheet.
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; }

    // The camera: start it, ask until the progress is 100, then fetch the picture.
    bool StartCamera() { return Send("eye_size=130;EYE;"); }
    double GetCameraProgress();                         // 0 without an answer
    std::unique_ptr<CVX_ImageJpg> CaptureCameraImage(); // null when none came

    // Changing a tool
    bool SelectToolNumber(int32_t holder) { return Send("tool=%d;", {holder}); }
    bool LiftOrMoveTo(Steps point) { return Send(point == Steps() ? "UP;" : "U %d,%d;", {point.x, point.y}); }
    bool SendDepthBase() { return Send("ps=20;DP %d;", {GetSettings().tool_surface_height}); }

protected:
    hpgl::Dialect GetDialect() const override;
    void OnControlOpened() override { Send("LED 255, 255, 255;"); }
    bool PrepareJob() override;
    bool WriteJobHeader() override;
    void EndOfJobMove() override;
    CopyOrder GetCopyOrder() const override { return CopyOrder::AlongX; }
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;
    void BeginPass(const CVX_VornCutterSettingsToolData* tool, int32_t pass, int32_t passes) override;
    Steps ToMachine(Steps point) const override;
    Steps GetHeadOffset() const override { return tool_offset_; }
    void JogTo(Steps point) override;
    void WriteSessionEnd(Flags<SessionEnd> flags) override;

private:
    bool ScansDuringJob() const;
    std::optional<double> Query(hpgl::Text question, hpgl::Text key, uint32_t deadline); // the number after the key
    std::optional<Steps> WaitMarkStatus();                                               // where the mark is
    void ReadMachineOrigin();
    void SetMachineOrigin(Steps origin);

    Steps machine_origin_;
    Steps tool_offset_; // of the head in use
};
