#include "devices/binary/pazzles.h"

#include "devices/connections/connection.h"
#include "devices/hpgl/command_builder.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "platform/system/clock.h"
#include "resources/strings/cutting.h"

#include <algorithm>
#include <utility>

namespace {

using namespace std::string_view_literals;

constexpr uint32_t message_pause = 200;
constexpr uint32_t job_deadline = 1'800'000, test_deadline = 30'000; // for the machine to finish what it holds

constexpr std::string_view pause_or_resume = "\x16", abort_job = "\x18", end_of_job = "\x00\x38"sv;

// The kinds of message; the byte before says how many values follow.
enum class Message { Move = 0x10, Points = 0x18, Speed = 0x20, Pressure = 0x28, MatSize = 0x78, MarkPosition = 0x88 };

void AppendValue(std::string& bytes, int32_t value)
{
    bytes += {static_cast<char>(value), static_cast<char>(value >> 8)};
}

std::string MakeMessage(Message kind, std::initializer_list<int32_t> values)
{
    std::string bytes = {static_cast<char>(values.size()), static_cast<char>(kind)};
    for (int32_t value : values)
        AppendValue(bytes, value);
    return bytes;
}

bool FitsSixteenBits(Steps point)
{
    return std::min(point.x, point.y) >= INT16_MIN && std::max(point.x, point.y) <= UINT16_MAX;
}

} // namespace

// ---- Jobs ----

bool CVX_VornDevicePazzles::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    CloseTransport();
    if (!CVX_VornDevice::StartJob(record, progress))
        return false;
    if (!CanCut())
        return Fail(DeviceError::Failed);
    if (!OpenFileOrFindMachine())
        return false;
    BuildCommandList();
    TakeToolValues(builder_->GetFirstToolData());

    const std::vector<Stroke> strokes = CollectStrokes();
    size_t point_count = 0;
    for (const Stroke& stroke : strokes) {
        point_count += 1 + stroke.points.size();
        if (!FitsSixteenBits(stroke.start) || !std::ranges::all_of(stroke.points, FitsSixteenBits))
            Fail(DeviceError::TooLarge);
    }
    if (ShouldStop() || !OpenModelPort()) {
        Close();
        return false;
    }

    SendStart(tool_pressure_, tool_speed_);
    SendSheet();
    ShowStatus(text::SendingDataToCutter);
    if (progress) {
        progress->SetRange(0, static_cast<int32_t>(point_count + 1));
        progress->EnableCancel(true);
        progress->EnablePause(true);
    }
    OutputStrokes(strokes);
    SendEndOfJob(job_deadline);
    return FinishJob(0);
}

std::unique_ptr<CVX_VornCommandBuilderBase> CVX_VornDevicePazzles::CreateCommandBuilder()
{
    return std::make_unique<CVX_VornHpglCommandBuilder>(GetSettings());
}

std::vector<CVX_VornDevicePazzles::Stroke> CVX_VornDevicePazzles::CollectStrokes() const
{
    using Type = CVX_VornHpglCommand::Type;
    std::vector<Stroke> strokes;
    bool piercing = false;
    for (const CVX_VornHpglCommand& command : static_cast<CVX_VornHpglCommandBuilder&>(*builder_).GetCommands()) {
        if (command.type == Type::CutBeginPierce || command.type == Type::CutEndPierce)
            piercing = command.type == Type::CutBeginPierce;
        const bool dots = piercing && command.type == Type::CutPath;
        const Point rounding = command.type == Type::CutLineStart ? Point{} : Point{0.5, 0.5};
        for (const auto& point : command.points) {
            const Steps steps = Truncate(point.at + rounding) + origin_;
            const Steps on_mat = {std::max(steps.x, 0), std::max(steps.y, 0)}; // the machine knows nothing below 0
            if (dots)
                strokes.push_back({on_mat, {on_mat}});
            else if (&point == &command.points.front())
                strokes.push_back({on_mat});
            else
                strokes.back().points.push_back(on_mat);
        }
    }
    return strokes;
}

void CVX_VornDevicePazzles::OutputStrokes(const std::vector<Stroke>& strokes)
{
    for (const Stroke& stroke : strokes) {
        SendMove(stroke.start);
        FlushPoints(stroke.points);
    }
    SendMove({0, 0});
}

bool CVX_VornDevicePazzles::TestCut(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (!Connect(project, progress))
        return false;
    SendStart(1, 4);
    OutputStrokes({{{500, 0}}});
    SendEndOfJob(test_deadline);
    return FinishJob(0);
}

// ---- Messages ----

void CVX_VornDevicePazzles::SendStart(int32_t pressure, int32_t speed)
{
    machine_paused_ = false;
    for (const std::string& message :
         {std::string("IN;PZINSPV1.0;BJ"), MakeMessage(Message::Pressure, {pressure & 0xFF}),
          MakeMessage(Message::Speed, {speed & 0xFF})}) {
        Send(message);
        Wait(message_pause);
    }
}

void CVX_VornDevicePazzles::SendMove(Steps point)
{
    if (ShouldStop())
        return;
    Send(MakeMessage(Message::Move, {point.x, point.y}));
    StepProgress();
    Wait(message_pause);
}

// A block that is begun is completed, or the machine would take the next message for points.
void CVX_VornDevicePazzles::FlushPoints(std::span<const Steps> points)
{
    constexpr size_t block_size = 32;
    do {
        const std::span<const Steps> block = points.first(std::min(points.size(), block_size));
        points = points.subspan(block.size());
        if (!block.empty() && !ShouldStop()) {
            const char header[] = {static_cast<char>(2 * block.size()), static_cast<char>(Message::Points)};
            std::string values;
            for (Steps point : block) {
                AppendValue(values, point.x);
                AppendValue(values, point.y);
                StepProgress();
            }
            SendAtPace({header, sizeof header}, {.final_pause = 50});
            SendAtPace(values, {.final_pause = 100});
        }
        Wait(20);
    } while (!points.empty() && !ShouldStop());
}

void CVX_VornDevicePazzles::SendEndOfJob(uint32_t deadline)
{
    if (!ShouldStop()) {
        Send(end_of_job);
        ShowStatus(text::Cutting);
        if (writer_.IsSaving() || GetConnection().IsLocalNetwork() || (WaitReply(deadline) && WaitReply(deadline)))
            return;
    }
    if (IsCancelled())
        SendAbort();
}

bool CVX_VornDevicePazzles::WaitReply(uint32_t deadline)
{
    for (uint64_t end = GetTickCount64() + deadline; !ShouldStop(); Wait(10)) {
        if (GetProgress() && GetProgress()->paused) {
            machine_paused_ = Send(pause_or_resume);
            SitOutPause();
            if (ShouldStop())
                break;
            machine_paused_ = !Send(pause_or_resume);
            end = GetTickCount64() + deadline;
        }
        std::string reply;
        if (!ReadSome(reply, 1))
            return Fail(DeviceError::Communication);
        if (!reply.empty())
            return true;
        if (GetTickCount64() >= end)
            return Fail(DeviceError::NoAnswer);
    }
    return false;
}

// The machine listens to it only while it pauses.
void CVX_VornDevicePazzles::SendAbort()
{
    if (!std::exchange(machine_paused_, false))
        SendAtPace(pause_or_resume, {.final_pause = 500});
    Send(abort_job);
    Send(abort_job);
}

// ---- The Vue ----

bool CVX_VornDevicePazzlesVue::OpenConnection()
{
    port_settings = GetSettings().port_settings;
    port_settings->out_pipe = 0x02;
    port_settings->in_pipe = 0x82;
    return CVX_VornDevicePazzles::OpenConnection();
}

void CVX_VornDevicePazzlesVue::SendSheet()
{
    const CVX_VornRegMarks& marks = *cutter_->GetRegMarks();
    if (!marks.shown)
        return;
    const Point sheet = Point{record_.project->GetMatHeight(), record_.project->GetMatWidth()} * InternalUnitsFactor;
    const Steps size = Truncate(cutter_->MapPointForDevice(sheet, record_.sheet));
    Send(MakeMessage(Message::MatSize, {size.x, size.y}));
    if (marks.type == MarkLayout::PaperEdge)
        return;
    const Steps mark = Truncate(MapToMachine(marks.expected.top_left, *cutter_, record_.sheet));
    // One bit of x comes first: the machine is used to it.
    Send(MakeMessage(Message::MarkPosition, {mark.x & 0x02, mark.x, mark.y}));
}
