// What a driver is told: the contours of a job in cutting order, each with what the tool does and its values.
#pragma once

#include "geometry/contour_output.h"

#include <cstdint>
#include <memory>
#include <vector>

class CVX_VornCutMaterialPreset;
class CVX_VornCutter;
class CVX_VornCutterSettings;
class CVX_VornCutterSettingsToolData;
class CVX_VornObject;
class CVX_VornSubpath;
struct SheetPlacement;

// Each family of machines derives a builder that keeps the calls as commands of its own. Points are in steps of the
// machine. After Begin, each contour comes as
//
//     the action (cut, draw, flex cut), SetToolData, SetMaterialPreset, the action (score, crease), its lines
//
// and each picture as EngraveImage alone. What a builder doesn't override is ignored.
class CVX_VornCommandBuilderBase : public ContourCommandBuilder {
public:
    explicit CVX_VornCommandBuilderBase(CVX_VornCutterSettings* model_settings = nullptr) : settings(model_settings) {}

    // The list
    virtual void Clear() {}
    virtual bool Begin() { return true; }
    virtual int GetCommandCount() const { return 0; }
    virtual const Bounds& GetBounds() const { return bounds_; } // of all points; all 0 without any
    virtual void MirrorAbout(bool /*horizontally*/, bool /*vertically*/, Point /*center*/) {}
    virtual void MirrorAboutCentre(bool /*horizontally*/, bool /*vertically*/) {}

    // The tool. Commands refer to its record, which must live as long as the builder; null when there is none.
    virtual void SetToolData(const CVX_VornCutterSettingsToolData* tool);
    const CVX_VornCutterSettingsToolData* KeepCopyOf(const CVX_VornCutterSettingsToolData* tool); // while it lives
    const CVX_VornCutterSettingsToolData* GetToolData() const { return tool_; }
    const CVX_VornCutterSettingsToolData* GetFirstToolData() const { return first_tool_; }
    virtual void SetMaterialPreset(const CVX_VornCutMaterialPreset*) {}
    virtual void SetColor(int32_t /*pen*/) {}    // no job uses it
    virtual void SetZDepth(int32_t /*depth*/) {} // likewise

    // What it does with the next contour
    virtual void AddDrawAction() {}
    virtual void AddCutAction() {}
    virtual void AddScoreAction() {}
    virtual void AddFlexCutSummaAction() {}
    virtual void AddFlexCutGccAction() {}
    virtual void AddCreasingAction() {}
    virtual void EngraveImage(CVX_VornObject& /*image*/, const CVX_VornCutter&) {}

    // Contours
    void BeginBlackout() override {}
    void EndBlackout() override {}
    void BeginPierce() override {}
    void EndPierce() override {}
    int GetPassCount() const override; // 1 without tool data
    void SetMultiCutPass(int) override {}
    bool MarkPassStart(int) override { return false; }
    void MoveTo(Point) override {}
    void LineTo(Point, Point) override {}
    void CurveTo(Point, Point, Point, Point) override {}
    void EndPath(bool) override {}

    CVX_VornCutterSettings* settings;
    bool cutting = true; // else the job is only traced with the laser pointer; no builder asks

protected:
    void IncludeInBounds(Point point);
    void ResetBounds();

private:
    Bounds bounds_;
    int64_t point_count_ = 0;
    const CVX_VornCutterSettingsToolData *first_tool_ = nullptr, *tool_ = nullptr;
    std::vector<std::shared_ptr<const CVX_VornCutterSettingsToolData>> kept_tools_;
};

// From internal units to the steps that the machine is sent: corrected by the registration marks, as the mat lies.
Point MapToMachine(Point point, const CVX_VornCutter& cutter, const SheetPlacement& sheet);

void EmitToBuilder(const CVX_VornSubpath& contour, const CVX_VornCutter& cutter, const SheetPlacement& sheet,
                   CVX_VornCommandBuilderBase& builder);
