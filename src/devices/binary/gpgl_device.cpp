#include "devices/binary/gpgl_device.h"

#include "cutting/jobs/cut_job_list.h"
#include "devices/connections/connection.h"
#include "document/project/project.h"

#include <algorithm>

GpglDevice::GpglDevice(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : CVX_VornDevice(cutter, std::move(connection))
{
    tool_speed_ = first_speed;
    tool_pressure_ = first_pressure;
}

// ---- Jobs ----

bool GpglDevice::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    if (!log_name_.empty())
        UseLog(log_name_);
    if (!CVX_VornDevice::StartJob(record, progress))
        return false;
    PrepareJob();
    if (!MeasureProject() || !OpenFileOrFindMachine())
        return false;
    BuildCommandList();
    TakeToolValues(builder_->GetFirstToolData());
    if (!OpenModelPort())
        return false;

    ShowCutting();
    if (Wait(1000)) {
        BeginJob();
        ForEachCopy(CopyOrder::AlongX, [this] { WriteCommands(); });
        EndJob();
        Flush();
    }
    return FinishJob(closing_pause_);
}

void GpglDevice::WriteCommands()
{
    for (const GpglCommand& command : static_cast<CVX_VornGraphtecCommandBuilder&>(*builder_).GetCommands()) {
        if (ShouldStop())
            return;
        switch (command.type) {
        case GpglCommand::Type::Move: EmitMove(Truncate(command.points.front())); break;
        case GpglCommand::Type::CutLine: EmitDraw(Truncate(command.points.front())); break;
        case GpglCommand::Type::CutCurve: EmitCurve(command); break;
        case GpglCommand::Type::EndCut: break;
        case GpglCommand::Type::CutToolData:
            if (command.tool)
                SelectTool(*command.tool);
            break;
        }
        StepProgress();
    }
}

void GpglDevice::EndBrokenOffJob()
{
    EndJob();
    Flush();
}

bool GpglDevice::OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (IsPortOpen())
        return true;
    if (CVX_VornDevice::OpenForControl(project, progress) && MeasureProject())
        return true;
    CloseTransport();
    return false;
}

bool GpglDevice::MeasureProject()
{
    const CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (!marks || !record_.project)
        return Fail(DeviceError::Failed);
    marks_in_use_ = marks->shown;
    Measure(*marks);
    return true;
}

void GpglDevice::MeasureMat(int32_t steps_per_inch)
{
    if (!record_.project)
        return;
    mat_width_ = Truncate(record_.project->GetMatWidth() * steps_per_inch);
    mat_length_ = Truncate(record_.project->GetMatHeight() * steps_per_inch);
}

bool GpglDevice::StartsWithPen() const
{
    const CVX_VornCutterSettingsToolData* tool = builder_ ? builder_->GetFirstToolData() : nullptr;
    return tool && tool->GetHolderKind() == HolderKind::Pen;
}

// ---- The plain form of the language: a line of draws stays open until the next command ----

void GpglDevice::EmitMove(Steps point)
{
    head = ToMachine(point);
    Add("L0\3M%d,%d", {head.y, head.x});
    draw_count_ = 0;
}

void GpglDevice::EmitDraw(Steps point)
{
    head = ToMachine(point);
    writer_.Append(draw_count_++ == 0 ? "D%d,%d" : ",%d,%d", {head.y, head.x});
}

void GpglDevice::EmitCurve(const GpglCommand& curve)
{
    for (Point point : curve.points)
        EmitDraw(Truncate(point));
}

void GpglDevice::EndJob()
{
    AddAll({"", "&1,1,1", "TB50,0", "FO0.H", ""});
}

void GpglDevice::Add(std::string_view command, std::initializer_list<int32_t> numbers)
{
    writer_.Append(std::string(command) + '\3', numbers);
}

void GpglDevice::AddAll(std::initializer_list<std::string_view> commands)
{
    for (std::string_view command : commands)
        Add(command);
}

void GpglDevice::AddSpeedAndPressure()
{
    Add("FX%d,0", {tool_pressure_});
    Add("!%d,0", {tool_speed_});
}

void GpglDevice::AddMarginClip(std::string_view corner, double end_margin)
{
    constexpr int32_t margin = 31;
    Add(corner);
    Add("Z%d,%d", {mat_width_ - margin, std::min(mat_length_ - margin, Truncate(mat_length_ - end_margin))});
}

void GpglDevice::AddClip(int32_t width, int32_t length)
{
    Add("\\0,0");
    Add("Z%d,%d", {width, length});
}

// ---- The machine under the user's hand ----

bool GpglDevice::Jog(Direction direction)
{
    jog_count_ += direction != Direction::None;
    const char command[] = {0x1B, 0, static_cast<char>(direction)};
    return Send({command, sizeof command}) && (!jog_asks_status_ || (Send(status_request) && Send("FG\3")));
}

bool GpglDevice::RunTestCut()
{
    return IsPortOpen() && Send("!%d,0\3", {tool_speed_}) && Send("FX%d,0\3", {tool_pressure_}) && Send("FH\3") &&
           FinishTransportJob();
}
