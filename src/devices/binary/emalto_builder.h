// The commands of a job for the eMalto, which cuts lines and arcs. Points are in 96ths of an inch.
#pragma once

#include "cutting/commands/command_builder.h"

#include <vector>

struct CVX_VornEmaltoCommand {
    enum class Type { Move = 1, CutLine = 2, CutCurve = 3, CutArc = 4, CutActionDraw = 6, CutActionCut = 7 };

    Type type;
    std::vector<Point> points = {}; // where it leads: one, and for a short curve some about two units apart
    Point center = {};              // of an arc
    bool clockwise = false;
};

class CVX_VornEmaltoCommandBuilder : public CVX_VornCommandBuilderBase {
public:
    using CVX_VornCommandBuilderBase::CVX_VornCommandBuilderBase;

    const std::vector<CVX_VornEmaltoCommand>& GetCommands() const { return commands_; }

    void Clear() override { commands_.clear(); }
    bool Begin() override;
    int GetCommandCount() const override { return static_cast<int>(commands_.size()); }

    void AddDrawAction() override { commands_.push_back({Type::CutActionDraw}); }
    void AddCutAction() override { commands_.push_back({Type::CutActionCut}); }
    void MoveTo(Point point) override { commands_.push_back({Type::Move, {point}}); }
    void LineTo(Point, Point to) override { commands_.push_back({Type::CutLine, {to}}); }
    void CurveTo(Point from, Point control1, Point control2, Point to) override;

private:
    using Type = CVX_VornEmaltoCommand::Type;

    std::vector<CVX_VornEmaltoCommand> commands_;
};
