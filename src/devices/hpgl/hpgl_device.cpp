// Jobs, pen moves and what the dialogs ask for.

#include "devices/hpgl/hpgl_device.h"

#include "cutting/catalogue/cutter_brand.h"
#include "devices/connections/connection.h"
#include "devices/hpgl/command_builder.h"
#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "foundation/log_file.h"
#include "geometry/units.h"

#include <algorithm>
#include <charconv>

void CVX_VornDeviceHpgl::RefreshCutterState()
{
    CVX_VornDevice::RefreshCutterState();
    dialect_ = GetDialect();
    writer_.pace = dialect_.pace;
}

std::unique_ptr<CVX_VornCommandBuilderBase> CVX_VornDeviceHpgl::CreateCommandBuilder()
{
    return std::make_unique<CVX_VornHpglCommandBuilder>(GetSettings());
}

// Jobs

bool CVX_VornDeviceHpgl::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    if (!CVX_VornDevice::StartJob(record, progress))
        return false;
    if (dialect_.log_of_brand)
        UseLog(Format(L"VORN_%s.txt", cutter_->brand.key));
    else if (!dialect_.log.empty())
        UseLog(dialect_.log);
    action_ = Action::None;
    last_pen_up_.reset();
    last_pen_down_.reset();

    if (!OpenFileOrFindMachine())
        return false;
    if (PrepareJob() && !ShouldStop() && OpenModelPort()) {
        writer_.pace = dialect_.job.pace.value_or(dialect_.pace);
        dialect_.moves.writes = dialect_.job.writes.value_or(dialect_.moves.writes);
        if (WriteJobHeader()) {
            ShowCutting();
            WriteJobBody();
        }
    }
    return FinishJob(dialect_.job.pause);
}

bool CVX_VornDeviceHpgl::PrepareJob()
{
    BuildCommandList();
    TakeToolValues(builder_->GetToolData());
    return true;
}

bool CVX_VornDeviceHpgl::WriteJobHeader()
{
    return Send(dialect_.job.start, {tool_speed_, tool_speed_, tool_pressure_});
}

void CVX_VornDeviceHpgl::EndOfJobMove()
{
    const hpgl::Job& job = dialect_.job;
    const EndAction action = GetEndAction();
    const Steps end = {action == EndAction::Advance ? GetAdvanceSteps() + extents_max_.x : 0, 0};
    if (job.walk == hpgl::Walk::Full) {
        if (action == EndAction::Nothing)
            LiftInPlace();
        else
            PenUp(end);
        PageEnd();
    } else if (action == EndAction::Nothing) {
        writer_.Append(job.end_in_place);
    } else if (job.end_with_move.empty()) {
        PenUp(end);
        writer_.Append(job.end_in_place);
    } else {
        writer_.Append(job.end_with_move, {end.x, end.y});
    }
    Flush();
}

void CVX_VornDeviceHpgl::OutputPreparedJob(const PreparedJob& job)
{
    writer_.AllowDropping(true);
    for (const std::string& block : job.blocks) {
        // Command by command, so that a cancel needn't wait for the end of a long block
        size_t start = 0;
        for (size_t end = 1; end <= block.size(); ++end) {
            if (end == block.size() || block[end - 1] == ';' || (block[end - 1] == ' ' && block[end] >= 'A')) {
                writer_.Append(std::string_view(block).substr(start, end - start));
                start = end;
            }
        }
        if (!Flush())
            break;
    }
    writer_.AllowDropping(false);
    if (IsCancelled())
        EndBrokenOffJob();
    Wait(2000);
}

void CVX_VornDeviceHpgl::EndBrokenOffJob()
{
    WriteMove(dialect_.moves.texts.up_after_down, {}, false);
    PageEnd();
    Flush();
}

bool CVX_VornDeviceHpgl::TestCut(CVX_VornProject* project, CVX_VornProgress* progress)
{
    CVX_LogFile test_log;
    if (const std::wstring_view name = GetDialect().test_log; !name.empty()) {
        test_log.file.CombineFolder(name, GetAppFolderSet().logs);
        connection_->log = &test_log;
    }
    if (!Connect(project, progress)) {
        Close();
        return false;
    }
    for (const hpgl::Text text : dialect_.test)
        Send(text);
    return FinishJob(1000);
}

// Moves

Steps CVX_VornDeviceHpgl::ToMachine(Steps point) const
{
    Steps machine = point + origin_ + copy_offset_;
    if (dialect_.moves.clamped && ClampsAtZero()) // of the first origin, when a session has moved that
        machine = {std::max(machine.x, -resume_position_.x), std::max(machine.y, -resume_position_.y)};
    return machine;
}

void CVX_VornDeviceHpgl::WriteMove(hpgl::Text text, Steps machine, bool force)
{
    machine_position_ = machine;
    if (dialect_.moves.x_negated)
        machine.x = -machine.x;
    if (dialect_.moves.swapped)
        std::swap(machine.x, machine.y);
    writer_.Append(text, {machine.x, machine.y});
    WriteBuffered(force);
}

void CVX_VornDeviceHpgl::WritePenUp(Steps machine)
{
    const hpgl::Moves& moves = dialect_.moves;
    if (!IsRepeatedPenUp(machine))
        WriteMove(last_pen_down_ ? moves.texts.up_after_down : moves.texts.up, machine,
                  moves.writes != hpgl::Writes::Collected);
    last_pen_up_ = machine;
    last_pen_down_.reset();
}

void CVX_VornDeviceHpgl::PenUp(Steps point)
{
    head = point;
    const Steps machine = ToMachine(point);
    GrowExtents(machine + GetHeadOffset());
    WritePenUp(machine);
}

void CVX_VornDeviceHpgl::PenDown(Steps point)
{
    head = point;
    const hpgl::Moves& moves = dialect_.moves;
    const Steps machine = ToMachine(point);
    if (last_pen_down_ && !(pierce_mode_ && moves.pierce_keeps_all)) {
        const Steps step = machine - *last_pen_down_;
        if (std::abs(step.x) <= moves.drop_within && std::abs(step.y) <= moves.drop_within)
            return;
    }
    GrowExtents(machine + GetHeadOffset());
    WriteMove(last_pen_down_ ? moves.texts.next_down : moves.texts.down, machine,
              moves.writes == hpgl::Writes::EachMove);
    last_pen_down_ = machine;
    last_pen_up_.reset();
}

// Dialogs

void CVX_VornDeviceHpgl::BeginSession()
{
    const hpgl::Session& session = dialect_.session;
    session_open_ = true;
    head = {};
    last_pen_down_.reset();
    writer_.Append(session.begin);
    if (session.speed_mm || session.speed_level)
        tool_speed_ = session.speed_mm ? cutter_->DeviceToSpeed(session.speed_mm) : session.speed_level;
    Send(session.speed, {tool_speed_, tool_speed_});
}

void CVX_VornDeviceHpgl::NeedSession()
{
    if (dialect_.session.begun_by_jog && !session_open_)
        BeginSession();
}

void CVX_VornDeviceHpgl::EndSession(Flags<SessionEnd> flags)
{
    const hpgl::Session& session = dialect_.session;
    resume_position_ = {};
    if (session.ends != hpgl::Session::Always && !session_open_)
        return;
    if (session.ends == hpgl::Session::OnceAfterBegin)
        session_open_ = false;
    if (session.keeps_position && flags.Has(SessionEnd::KeepPosition) && !flags.Has(SessionEnd::ReturnToOrigin))
        resume_position_ = head;
    if (!connection_->IsConnected())
        return;
    WriteSessionEnd(flags);
    if (Flush())
        Wait(session.end_pause);
}

void CVX_VornDeviceHpgl::WriteSessionEnd(Flags<SessionEnd> flags)
{
    const hpgl::Session& session = dialect_.session;
    const bool to_origin = flags.Has(SessionEnd::ReturnToOrigin);
    if (!session.end.empty()) {
        writer_.Append(to_origin                             ? session.end_at_origin
                       : flags.Has(SessionEnd::KeepPosition) ? session.end_kept
                                                             : session.end);
        return;
    }
    if (to_origin)
        PenUp({});
    PageEnd();
}

void CVX_VornDeviceHpgl::Jog(Steps direction, JogStep step)
{
    NeedSession();
    JogTo(Truncate(ToPoint(head) + ToPoint(direction) * GetJogStep(step)));
}

void CVX_VornDeviceHpgl::MoveHeadTo(Steps point)
{
    if (dialect_.moves.clamped && ClampsAtZero()) // `head` must not go where the machine doesn't
        point = {std::max(point.x, 0), std::max(point.y, 0)};
    PenUp(point);
    Flush();
}

void CVX_VornDeviceHpgl::MovePointerTo(Steps point)
{
    const Steps offset = GetPointerOffset(), signs = dialect_.jogs.pointer_signs;
    JogTo(point + Steps{offset.x * signs.x, offset.y * signs.y});
}

bool CVX_VornDeviceHpgl::DrawCalibrationCross()
{
    const hpgl::Cross& cross = dialect_.cross;
    if (cross.arm == 0)
        return false;
    CutCross();
    if (Send(cross.end) && cross.wait)
        WaitForTravelHome(Length(ToPoint(cross_center)), tool_speed_, cross.wait);
    return Send(cross.after_wait);
}

void CVX_VornDeviceHpgl::CutCross()
{
    const hpgl::Cross& cross = dialect_.cross;
    const Steps start = head;
    cross_center = start + Steps{cross.bias, cross.bias};
    for (const Steps arm : {Steps{cross.arm, 0}, Steps{0, cross.arm}}) {
        PenUp(cross_center - arm);
        PenDown(cross_center + arm);
    }
    PenUp(cross.returns ? start : cross_center);
    Flush();
}

void CVX_VornDeviceHpgl::WaitForTravelHome(double steps, int32_t speed_level, uint32_t extra)
{
    constexpr double longest = 60'000;
    const double millimeters = steps / std::max(GetSettings().steps_per_inch, 1) * 25.4;
    const double per_millisecond = std::max(cutter_->SpeedToDevice(speed_level), 1) / 1000.0;
    Wait(static_cast<uint32_t>(std::min(millimeters / per_millisecond + extra, longest)));
}

// Registration marks

Steps CVX_VornDeviceHpgl::GetMarkDistances(const CVX_VornRegMarks& marks) const
{
    const int32_t width = Truncate(std::abs(marks.expected.top_right.x - marks.expected.top_left.x));
    const int32_t height = Truncate(marks.expected.bottom_right.y - marks.expected.top_right.y);
    return IsMatVertical() ? Steps{height, width} : Steps{width, height};
}

// The mark that lies nearest to the machine's origin becomes the origin.
Steps CVX_VornDeviceHpgl::GetMarkFrameOrigin(const CVX_VornRegMarks& marks) const
{
    const double width = record_.project->GetMatWidth(), height = record_.project->GetMatHeight();
    const Bounds& frame = marks.area;
    const Point inches =
        IsMatVertical() ? Point{height - frame.right, width - frame.bottom} : Point{width - frame.right, frame.top};
    const Steps origin = Truncate(-cutter_->MapPointForDevice(inches * InternalUnitsFactor, record_.sheet));
    return IsMatVertical() ? Steps{origin.y, origin.x} : origin;
}

void CVX_VornDeviceHpgl::ApplyPointerOffset()
{
    if (dialect_.origin == hpgl::Dialect::Pointer)
        origin_ -= GetPointerOffset();
    else if (const CVX_VornRegMarks* marks = cutter_->GetRegMarks();
             marks && dialect_.origin == hpgl::Dialect::MarkFrame)
        origin_ = GetMarkFrameOrigin(*marks);
}

// Replies

int32_t hpgl::ParseLeadingNumber(std::string_view text)
{
    std::string digits(text);
    std::erase_if(digits, [](char letter) { return letter == ' ' || (letter >= '\t' && letter <= '\r'); });
    int64_t number = 0;
    std::from_chars(digits.data() + digits.starts_with('+'), digits.data() + digits.size(), number);
    return Truncate(static_cast<double>(number));
}

std::optional<Steps> hpgl::ParseNumberPair(std::string_view text)
{
    constexpr size_t longest_field = 31;
    text = text.substr(0, text.find(';'));
    const size_t comma = text.find(',');
    if (comma > longest_field || text.size() - comma - 1 > longest_field)
        return std::nullopt;
    return Steps{ParseLeadingNumber(text.substr(0, comma)), ParseLeadingNumber(text.substr(comma + 1))};
}
