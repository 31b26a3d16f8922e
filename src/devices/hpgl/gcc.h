// GCC cutters: HPGL with device-control sequences. They allow for the blade's offset themselves.
#pragma once

#include "devices/hpgl/hpgl_device.h"

#include <set>

namespace hpgl {

// What the i-Craft and the large machines share
class GccFamily : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    void BeginSession() override;

protected:
    Dialect GetDialect() const override;
    bool PrepareJob() override;
    bool WriteJobHeader() override;
    void SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure) override;

    virtual Text GetPrefix() const = 0; // of a session, a job or a mark search
    virtual bool PrefixesFiles() const { return true; }
    virtual void AppendJobOptions() {}
    void AppendToolOptions(const CVX_VornCutterSettingsToolData* tool); // acceleration and blade offset
    void AppendMarkSearch(const CVX_VornRegMarks& marks);
    bool NeedsFirstTool(Action next) const;
    bool CutTestPattern(const CVX_VornCutterSettingsToolData* tool, int32_t passes); // null: with the values in use
};

} // namespace hpgl

class CVX_VornDeviceGcc : public hpgl::GccFamily {
public:
    using GccFamily::GccFamily;

    bool TestPattern(CVX_VornProject* project, const CVX_VornCutterSettingsToolData& tool,
                     CVX_VornProgress* progress = nullptr) override;
    // Its text goes out in front of the next job.
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;

protected:
    hpgl::Dialect GetDialect() const override;
    CVX_FilePath GetFileForJob() override;
    void EndOfJobMove() override;
    void SelectAction(Action action) override;
    void ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool) override;
    hpgl::Text GetPrefix() const override;
    void AppendJobOptions() override;

private:
    std::set<std::wstring> used_files_; // of this cut
};

// Doesn't shift a print-and-cut job by an offset of the pen: no setting holds one.
class CVX_VornDeviceGccICraft : public hpgl::GccFamily {
public:
    using GccFamily::GccFamily;

    bool TestPattern(CVX_VornProject* project, const CVX_VornCutterSettingsToolData& tool,
                     CVX_VornProgress* progress = nullptr) override;
    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;

protected:
    hpgl::Dialect GetDialect() const override;
    void ApplyPointerOffset() override;
    void EndOfJobMove() override;
    void SelectAction(Action action) override;
    hpgl::Text GetPrefix() const override { return "\x1B.R99:"; }
    bool PrefixesFiles() const override { return false; }
};
