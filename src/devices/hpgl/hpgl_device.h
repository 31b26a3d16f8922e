// The driver of all machines that speak HPGL or DM/PL. A brand's class gives its dialect, and overrides the steps that
// no text or number describes.
#pragma once

#include "devices/device.h"
#include "devices/hpgl/cut_path.h"
#include "devices/hpgl/dialect.h"

struct CVX_VornHpglCommand;

class CVX_VornDeviceHpgl : public CVX_VornDevice {
public:
    using CVX_VornDevice::CVX_VornDevice;

    bool StartJob(const JobRecord& record, CVX_VornProgress* progress) override;
    bool TestCut(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;

    void BeginSession() override;
    void EndSession(Flags<SessionEnd> flags) override;
    void JogPlusY(JogStep step) override { Jog(dialect_.jogs.plus_y, step); }
    void JogMinusY(JogStep step) override { Jog(-dialect_.jogs.plus_y, step); }
    void JogPlusX(JogStep step) override { Jog(dialect_.jogs.plus_x, step); }
    void JogMinusX(JogStep step) override { Jog(-dialect_.jogs.plus_x, step); }
    void MoveHeadTo(Steps point) override;
    void MovePointerTo(Steps point) override;
    void SendTerminator() override { Send(dialect_.terminator); }
    bool DrawCalibrationCross() override;

protected:
    enum class Action { None, Cut, Draw, Score, FlexCutSumma, FlexCutGcc, Creasing };

    virtual hpgl::Dialect GetDialect() const = 0; // for the model and its settings as they are now

    // A job, in this order. False ends it, and the error code says why.
    virtual bool PrepareJob(); // builds the commands, before the port opens
    virtual bool WriteJobHeader();
    virtual void WriteJobBody() { OutputCommands(); }
    void OutputCommands(); // all copies, then EndOfJobMove
    virtual void EndOfJobMove();
    virtual void PageEnd() { writer_.Append(dialect_.page_end); }

    // What the full walk tells the machine. Speeds and pressure, which the languages call force, go out where a class's
    // machines expect them: in the first text of the job, with each tool, or before a path that needs others, by
    // SetSpeedForce. It gets the speed of the cut twice; the tool's own up speed is in its record.
    virtual void SelectAction(Action action) { action_ = action; }
    virtual void ApplyCutToolData(const CVX_VornCutterSettingsToolData&) {}
    virtual void SetSpeedForce(int32_t /*up_speed*/, int32_t /*down_speed*/, int32_t /*pressure*/) {}
    virtual void BeginPass(const CVX_VornCutterSettingsToolData*, int32_t /*pass*/, int32_t /*passes*/) {}
    virtual CopyOrder GetCopyOrder() const { return CopyOrder::AlongY; }

    // Moves, to points of the job
    void PenUp(Steps point);
    void PenDown(Steps point);
    void LiftInPlace() { WritePenUp(machine_position_); }
    virtual Steps ToMachine(Steps point) const;
    virtual Steps GetHeadOffset() const { return {}; } // of a second head, from the first
    virtual bool IsRepeatedPenUp(Steps /*machine*/) const { return false; }
    bool GoesBelowZero() const override { return !dialect_.moves.clamped; }
    bool ClampsAtZero() const { return choices.place != CutMode::Center; }

    // Dialogs
    virtual void JogTo(Steps point) { MoveHeadTo(point); }
    virtual void WriteSessionEnd(Flags<SessionEnd> flags);
    void NeedSession();
    void CutCross();
    void WaitForTravelHome(double steps, int32_t speed_level, uint32_t extra);

    // Registration marks
    Steps GetMarkDistances(const CVX_VornRegMarks& marks) const; // along the machine's axes
    Steps GetMarkFrameOrigin(const CVX_VornRegMarks& marks) const;
    bool SendMarkDistances(Steps distances) { return Send("TB25,%d,%d;CT1;", {distances.x, distances.y}); }

    void RefreshCutterState() override;
    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override;
    void ApplyPointerOffset() override;
    void OutputPreparedJob(const PreparedJob& job) override;
    void EndBrokenOffJob() override;

    hpgl::Dialect dialect_;
    Action action_ = Action::None;
    bool session_open_ = false;
    Steps resume_position_; // where the last session left the head, if asked to: a print-and-cut job counts from there
    std::optional<Steps> last_pen_up_, last_pen_down_; // the last move, as the machine counts: at most one is set
    std::optional<Bounds> segment_window_;             // only what lies inside is cut; before MapPoint

private:
    struct CopyState;

    void Jog(Steps direction, JogStep step);
    void WriteMove(hpgl::Text text, Steps machine, bool force);
    void WritePenUp(Steps machine);
    void LiftAfterCancel();
    void WriteCopy();
    void WriteCommand(const CVX_VornHpglCommand& command, CopyState& state);
    void WriteMovesOnly(const CVX_VornHpglCommand& command);
    void WriteLeadIn(const hpgl::CutPoints& points); // the way to its first point is made with the blade up
    void SendToolValues(CopyState& state);           // speed and pressure, when others are wanted
    void WritePath(const hpgl::CutPoints& points, CopyState& state);
    void CutInsideWindow(Steps from, Steps to, const Bounds& window);
    void StartAt(Steps point);
    void CutTo(Steps point);

    bool pierce_mode_ = false;
};

namespace hpgl {

// The driver of machines that a dialect describes fully
template<Dialect (*MakeDialect)(const CVX_VornCutter&), class Base = CVX_VornDeviceHpgl>
class Speaking : public Base {
public:
    using Base::Base;

protected:
    Dialect GetDialect() const override { return MakeDialect(this->GetCutter()); }
};

// The numbers of "120, -35;": decimal, with blanks left out. Nothing without the comma, or with overlong fields.
std::optional<Steps> ParseNumberPair(std::string_view text);
int32_t ParseLeadingNumber(std::string_view text); // 0 when there is none

} // namespace hpgl
