// The commands of a job for machines that are told every point: paths as the blade's holder has to go them.
#pragma once

#include "cutting/commands/command_builder.h"
#include "devices/hpgl/cut_path.h"

struct CVX_VornHpglCommand {
    enum class Type : int32_t {
        Move = 1,
        CutPath = 2,
        CutLineStart = 5, // turns the blade towards the path that follows
        CutActionDraw = 11,
        CutActionCut = 12,
        CutActionScore = 13,
        CutBeginBlackout = 14,
        CutEndBlackout = 15,
        CutBeginPierce = 16,
        CutEndPierce = 17,
        SetColor = 18,
        SetZDepth = 21,
        MultiCutPass = 22,
        CutActionFlexCutSumma = 23,
        CutActionFlexCutGcc = 24,
        CutActionCreasing = 25,
        MaterialPreset = 26,
        CutToolData = 27,
    };

    Type type;
    hpgl::CutPoints points = {}; // of a move, path or lead-in: at least one
    int32_t value = 0;           // pen, depth or passes
    const CVX_VornCutterSettingsToolData* tool = nullptr;
    const CVX_VornCutMaterialPreset* preset = nullptr;
};

class CVX_VornHpglCommandList {
public:
    void Clear(); // the blade keeps its direction
    void Add(CVX_VornHpglCommand command) { commands_.push_back(std::move(command)); }
    void AddPath(hpgl::CutPoints points, bool closed, bool pierced); // two points or more, as they were drawn
    void Mirror(bool horizontally, bool vertically, Point center);

    const std::vector<CVX_VornHpglCommand>& GetCommands() const { return commands_; }

    hpgl::Blade blade = {.offset = 28, .overcut = 56}; // until a tool is set

private:
    void TurnBladeTo(const hpgl::CutPoints& way);

    std::vector<CVX_VornHpglCommand> commands_;
    Point last_edge_ = {0, 1}; // the blade points this way
    bool has_path_ = false;
};

class CVX_VornHpglCommandBuilder : public CVX_VornCommandBuilderBase {
public:
    explicit CVX_VornHpglCommandBuilder(CVX_VornCutterSettings& model) : CVX_VornCommandBuilderBase(&model) {}

    const std::vector<CVX_VornHpglCommand>& GetCommands() const { return list_.GetCommands(); }

    void Clear() override;
    bool Begin() override;
    int GetCommandCount() const override { return static_cast<int>(GetCommands().size()); }
    void MirrorAbout(bool horizontally, bool vertically, Point center) override;
    void MirrorAboutCentre(bool horizontally, bool vertically) override;

    void SetToolData(const CVX_VornCutterSettingsToolData* tool) override; // null: the model's first
    void SetMaterialPreset(const CVX_VornCutMaterialPreset* preset) override;
    void SetColor(int32_t pen) override { list_.Add({.type = Type::SetColor, .value = pen}); }
    void SetZDepth(int32_t depth) override { list_.Add({.type = Type::SetZDepth, .value = depth}); }

    void AddDrawAction() override { list_.Add({Type::CutActionDraw}); }
    void AddCutAction() override { list_.Add({Type::CutActionCut}); }
    void AddScoreAction() override { list_.Add({Type::CutActionScore}); }
    void AddFlexCutSummaAction() override { list_.Add({Type::CutActionFlexCutSumma}); }
    void AddFlexCutGccAction() override { list_.Add({Type::CutActionFlexCutGcc}); }
    void AddCreasingAction() override { list_.Add({Type::CutActionCreasing}); }

    void BeginBlackout() override { list_.Add({Type::CutBeginBlackout}); }
    void EndBlackout() override { list_.Add({Type::CutEndBlackout}); }
    void BeginPierce() override;
    void EndPierce() override;
    void SetMultiCutPass(int passes) override { list_.Add({.type = Type::MultiCutPass, .value = passes}); }
    bool MarkPassStart(int pass) override;
    void MoveTo(Point point) override;
    void LineTo(Point from, Point to) override;
    void CurveTo(Point from, Point control1, Point control2, Point to) override;
    void EndPath(bool closed) override;

private:
    using Type = CVX_VornHpglCommand::Type;

    void BeginSegment(Point from);

    CVX_VornHpglCommandList list_;
    hpgl::CutPoints path_;
    size_t segment_start_ = 0; // the first point that the last line or curve added, when it added any
    bool piercing_ = false, path_pierced_ = false;
};
