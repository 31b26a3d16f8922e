// The commands of a job for machines that speak GP-GL. These turn their blade by themselves.
#pragma once

#include "cutting/commands/command_builder.h"

#include <array>
#include <vector>

inline constexpr int32_t usual_gpgl_steps_per_inch = 508;

struct GpglCommand {
    enum class Type { Move, CutLine, CutCurve, EndCut, CutToolData };

    Type type;
    std::vector<Point> points = {};  // where it leads: one, and for a curve some, close together
    std::array<Point, 4> curve = {}; // for machines that take it as it is
    const CVX_VornCutterSettingsToolData* tool = nullptr;
};

class CVX_VornGraphtecCommandBuilder : public CVX_VornCommandBuilderBase {
public:
    using CVX_VornCommandBuilderBase::CVX_VornCommandBuilderBase;

    const std::vector<GpglCommand>& GetCommands() const { return commands_; }

    void Clear() override { commands_.clear(); }
    bool Begin() override;
    int GetCommandCount() const override { return static_cast<int>(commands_.size()); }
    void MirrorAbout(bool horizontally, bool vertically, Point center) override;
    void MirrorAboutCentre(bool horizontally, bool vertically) override;

    void MoveTo(Point point) override;
    void LineTo(Point from, Point to) override;
    void CurveTo(Point from, Point control1, Point control2, Point to) override;
    void EndPath(bool closed) override;

protected:
    std::vector<GpglCommand> commands_;
};

// Keeps the changes of tool as well.
class CVX_VornSilhouetteCommandBuilder : public CVX_VornGraphtecCommandBuilder {
public:
    using CVX_VornGraphtecCommandBuilder::CVX_VornGraphtecCommandBuilder;

    void SetToolData(const CVX_VornCutterSettingsToolData* tool) override;
};
