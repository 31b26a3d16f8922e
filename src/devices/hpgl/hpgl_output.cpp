// The walk over a job's commands.

#include "devices/hpgl/command_builder.h"
#include "devices/hpgl/hpgl_device.h"

#include <algorithm>

using Type = CVX_VornHpglCommand::Type;

namespace {

struct ToolValues {
    int32_t speed = 0, pressure = 0, up_speed = 0;
    friend bool operator==(const ToolValues&, const ToolValues&) = default;
};

// From where to where, between 0 and 1, the line lies inside the window
std::optional<std::pair<double, double>> ClipLine(Point from, Point to, const Bounds& window)
{
    double enter = 0, leave = 1;
    const auto clip = [&](double start, double end, double low, double high) {
        if (start == end)
            return start >= low && start <= high;
        const double at_low = (low - start) / (end - start), at_high = (high - start) / (end - start);
        enter = std::max(enter, std::min(at_low, at_high));
        leave = std::min(leave, std::max(at_low, at_high));
        return enter <= leave;
    };
    if (clip(from.x, to.x, window.left, window.right) && clip(from.y, to.y, window.top, window.bottom))
        return std::pair(enter, leave);
    return std::nullopt;
}

} // namespace

struct CVX_VornDeviceHpgl::CopyState {
    ToolValues wanted, sent;
    const CVX_VornCutterSettingsToolData* tool = nullptr;
    int32_t passes = 1;
    bool skipping = false;
    std::optional<Bounds> window; // as the commands count
};

void CVX_VornDeviceHpgl::OutputCommands()
{
    const hpgl::Walk walk = dialect_.job.walk;
    if (IsPrintAndCut() && (walk == hpgl::Walk::Short || walk == hpgl::Walk::Rounded))
        origin_ -= resume_position_;
    if (!dialect_.job.has_copies) {
        copies_across_ = copies_down_ = 1;
        SetProgressRange();
    }
    ForEachCopy(GetCopyOrder(), [this] { WriteCopy(); });
    pierce_mode_ = false;
    if (IsCancelled())
        LiftAfterCancel();
    if (!segment_window_)
        EndOfJobMove();
    if (walk == hpgl::Walk::Full && !ShouldStop())
        Wait(2000);
}

// The last moves were dropped, so the machine may be cutting whatever they said.
void CVX_VornDeviceHpgl::LiftAfterCancel()
{
    last_pen_down_ = machine_position_;
    last_pen_up_.reset();
    LiftInPlace();
    if (record_.laser_preview)
        LaserOff();
}

void CVX_VornDeviceHpgl::WriteCopy()
{
    CopyState state;
    pierce_mode_ = false;
    if (segment_window_) {
        constexpr double overlap = 30;
        const auto map = [&](Point corner) {
            return ToPoint(RoundHalfAway(cutter_->MapPoint(corner, record_.sheet)) - origin_);
        };
        const Bounds& window = *segment_window_;
        const Bounds mapped = Bounds::Of(map({window.left, window.top}), map({window.right, window.bottom}));
        state.window = {mapped.left - overlap, mapped.top - overlap, mapped.right + overlap, mapped.bottom + overlap};
    }
    for (const CVX_VornHpglCommand& command : static_cast<CVX_VornHpglCommandBuilder&>(*builder_).GetCommands()) {
        if (ShouldStop())
            return;
        if (dialect_.job.walk == hpgl::Walk::Full)
            WriteCommand(command, state);
        else
            WriteMovesOnly(command);
        StepProgress();
    }
}

void CVX_VornDeviceHpgl::WriteLeadIn(const hpgl::CutPoints& points)
{
    PenUp(Truncate(points[0].at));
    for (size_t i = 1; i < points.size(); ++i)
        PenDown(Truncate(points[i].at));
}

void CVX_VornDeviceHpgl::WriteMovesOnly(const CVX_VornHpglCommand& command)
{
    const hpgl::Walk walk = dialect_.job.walk;
    const hpgl::CutPoints& points = command.points;
    if (command.type == Type::CutPath) {
        const auto round = [&](Point point) {
            return walk == hpgl::Walk::Short ? Truncate(point + Point{0.5, 0.5}) : RoundHalfAway(point);
        };
        StartAt(round(points[0].at));
        for (size_t i = 1; i < points.size() && !ShouldStop(); ++i)
            CutTo(round(points[i].at));
    } else if (command.type == Type::CutBeginPierce || command.type == Type::CutEndPierce) {
        pierce_mode_ = command.type == Type::CutBeginPierce;
    } else if (command.type == Type::CutLineStart && dialect_.job.has_lead_ins) {
        WriteLeadIn(points);
    } else if (command.type == Type::Move && walk != hpgl::Walk::Polylines) {
        PenUp(Truncate(points[0].at));
    }
}

void CVX_VornDeviceHpgl::WriteCommand(const CVX_VornHpglCommand& command, CopyState& state)
{
    const hpgl::CutPoints& points = command.points;
    switch (command.type) {
    case Type::CutPath:
        if (!state.skipping)
            WritePath(points, state);
        break;
    case Type::CutLineStart:
        if (state.window && !state.window->Contains(points.back().at))
            break; // its path starts in another segment
        SendToolValues(state);
        WriteLeadIn(points);
        break;
    case Type::CutActionDraw:
    case Type::CutActionCut:
        state.wanted = {tool_speed_, tool_pressure_, tool_up_speed_};
        SelectAction(command.type == Type::CutActionCut ? Action::Cut : Action::Draw);
        break;
    case Type::CutActionScore:
        state.wanted = {tool_speed_, GetSettings().scoring_pressure, tool_up_speed_};
        SelectAction(Action::Score);
        break;
    case Type::CutActionFlexCutSumma: SelectAction(Action::FlexCutSumma); break;
    case Type::CutActionFlexCutGcc: SelectAction(Action::FlexCutGcc); break;
    case Type::CutActionCreasing: SelectAction(Action::Creasing); break;
    case Type::CutBeginBlackout: state.skipping = record_.laser_preview; break;
    case Type::CutEndBlackout: state.skipping = false; break;
    case Type::CutBeginPierce: pierce_mode_ = true; break;
    case Type::CutEndPierce: pierce_mode_ = false; break;
    case Type::MultiCutPass: state.passes = command.value; break;
    case Type::CutToolData:
        ApplyCutToolData(*command.tool);
        TakeToolValues(command.tool);
        state.tool = command.tool;
        state.wanted = {tool_speed_, tool_pressure_, tool_up_speed_};
        break;
    case Type::Move:
    case Type::SetColor:
    case Type::SetZDepth:
    case Type::MaterialPreset: break;
    }
}

void CVX_VornDeviceHpgl::SendToolValues(CopyState& state)
{
    if (state.wanted == state.sent)
        return;
    state.sent = state.wanted;
    SetSpeedForce(state.sent.speed, state.sent.speed, state.sent.pressure);
    Flush();
}

void CVX_VornDeviceHpgl::WritePath(const hpgl::CutPoints& points, CopyState& state)
{
    SendToolValues(state);
    const auto begin_pass = [&](const hpgl::CutPoint& point) {
        if (point.pass != hpgl::CutPoint::no_pass)
            BeginPass(state.tool, point.pass, state.passes);
    };
    BeginPass(state.tool, 1, state.passes);
    begin_pass(points[0]);
    Steps previous = RoundHalfAway(points[0].at);
    if (!state.window || state.window->Contains(ToPoint(previous)))
        StartAt(previous);
    if (record_.laser_preview)
        LaserOn();
    for (size_t i = 1; i < points.size() && !ShouldStop(); ++i) {
        begin_pass(points[i]);
        const Steps point = RoundHalfAway(points[i].at);
        if (state.window)
            CutInsideWindow(previous, point, *state.window);
        else
            CutTo(point);
        previous = point;
    }
    if (record_.laser_preview)
        LaserOff();
}

void CVX_VornDeviceHpgl::CutInsideWindow(Steps from, Steps to, const Bounds& window)
{
    const Point start = ToPoint(from), line = ToPoint(to - from);
    const auto inside = ClipLine(start, start + line, window);
    if (!inside)
        return;
    if (!window.Contains(start))
        StartAt(RoundHalfAway(start + line * inside->first));
    CutTo(RoundHalfAway(start + line * inside->second));
}

void CVX_VornDeviceHpgl::StartAt(Steps point)
{
    PenUp(point);
    if (pierce_mode_)
        PenDown(point);
}

void CVX_VornDeviceHpgl::CutTo(Steps point)
{
    if (pierce_mode_)
        PenUp(point);
    PenDown(point);
}
