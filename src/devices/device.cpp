// A driver's connection, and the steps that all jobs share.

#include "devices/device.h"

#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "cutting/jobs/cut_object_sorter.h"
#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "foundation/log_file.h"
#include "platform/system/clock.h"
#include "resources/strings/cutting.h"

#include <algorithm>
#include <utility>

std::wstring MakeSafeJobName(std::wstring_view name)
{
    std::wstring safe(name);
    const auto is_refused = [](wchar_t letter) { // by the file systems of USB sticks too
        return letter < L' ' || std::wstring_view(L"\x7F/\\:*?\"<>|").find(letter) != std::wstring_view::npos;
    };
    std::ranges::replace_if(safe, is_refused, L'_');
    std::fill_n(safe.begin(), std::min(safe.find_first_not_of(L'.'), safe.size()), L'_');
    return safe;
}

CVX_VornDevice::CVX_VornDevice(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : cutter_(&cutter), model_index_(cutter.GetCurrentModel()), connection_(std::move(connection))
{
}

CVX_VornDevice::~CVX_VornDevice()
{
    SetProgress(nullptr); // its window may be gone
    CloseTransport();
}

void CVX_VornDevice::SetConnection(std::unique_ptr<DeviceConnection> connection)
{
    CloseTransport();
    connection_ = std::move(connection);
}

bool CVX_VornDevice::Fail(DeviceError error)
{
    if (error_code == DeviceError::None)
        error_code = error;
    return false;
}

// The connection

void CVX_VornDevice::RefreshCutterState()
{
    model_index_ = cutter_->GetCurrentModel();
}

void CVX_VornDevice::UseLog(std::wstring_view file_name)
{
    if (!log)
        return;
    log->file.CombineFolder(file_name, GetAppFolderSet().logs);
    log->deferred = false;
    connection_->log = log;
}

bool CVX_VornDevice::OpenConnection()
{
    return connection_->FindDevice(cutter_);
}

bool CVX_VornDevice::OpenModelPort()
{
    if (port_open_ || writer_.IsSaving())
        return true;
    if (!connection_->OpenPort(port_settings.value_or(GetSettings().port_settings))) {
        if (connection_->log)
            connection_->log->Write("Open Device Failed");
        CloseTransport();
        return Fail(DeviceError::NotFound);
    }
    writer_.Reset();
    port_open_ = true;
    return true;
}

bool CVX_VornDevice::Connect(CVX_VornProject* project, CVX_VornProgress* progress)
{
    error_code = DeviceError::None;
    record_ = {.project = project};
    writer_.EndJob();
    SetProgress(progress);
    RefreshCutterState();
    TakeToolValues(GetSettings().GetCutTool(0));
    if (!port_open_ && !OpenConnection())
        return Fail(DeviceError::NotFound);
    return OpenModelPort();
}

bool CVX_VornDevice::OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (port_open_)
        return true;
    if (!Connect(project, progress))
        return false;
    OnControlOpened();
    return true;
}

void CVX_VornDevice::CloseTransport()
{
    if (std::exchange(port_open_, false) && !writer_.IsSaving())
        writer_.Drain();
    connection_->CloseDevice();
}

void CVX_VornDevice::Close()
{
    CloseTransport();
    writer_.EndJob();
    SetProgress(nullptr);
    connection_->log = nullptr;
    builder_.reset();
}

// Jobs

void CVX_VornDevice::BindJob(const JobRecord& record, CVX_VornProgress* progress)
{
    error_code = DeviceError::None;
    current_holder_ = -1;
    record_ = record;
    if (record_.list)
        choices = record_.list->choices;
    if (!std::exchange(is_followed_, record_.job && record_.job->IsFollowedOnMaterial()))
        extents_max_ = {};
    SetProgress(progress);
    writer_.BeginJob();
    RefreshCutterState();
}

bool CVX_VornDevice::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    BindJob(record, progress);
    return (record_.project && record_.job) || Fail(DeviceError::Failed);
}

bool CVX_VornDevice::SendPreparedJob(const JobRecord& record, CVX_VornProgress* progress)
{
    BindJob(record, progress);
    if (!record_.project || !record_.prepared)
        return Fail(DeviceError::Failed);
    ShowStatus(text::Initializing);
    if (!port_open_ && !OpenConnection())
        return Fail(DeviceError::NotFound);
    if (!OpenModelPort())
        return false;
    ShowCutting();
    OutputPreparedJob(*record_.prepared);
    return FinishJob(0);
}

void CVX_VornDevice::OutputPreparedJob(const PreparedJob& job)
{
    for (const std::string& block : job.blocks) {
        if (ShouldStop())
            break;
        Send(block);
    }
    if (IsCancelled())
        EndBrokenOffJob();
    Wait(2000);
}

bool CVX_VornDevice::OpenFileOrFindMachine()
{
    ShowStatus(text::Initializing);
    if (record_.output)
        return writer_.OpenFile(GetFileForJob().GetPath()) || Fail(DeviceError::Failed);
    if (port_open_ || OpenConnection())
        return true;
    if (connection_->log)
        connection_->log->Write("No Device Found");
    return Fail(DeviceError::NotFound);
}

void CVX_VornDevice::BuildCommandList()
{
    builder_ = CreateCommandBuilder();
    builder_->cutting = !record_.laser_preview;
    builder_->Begin();
    const CVX_VornCutJob* job = record_.job;
    for (; job; job = job->ContinuesInNextJob() ? job->list->GetNextJob(*job) : nullptr)
        EmitJob(*job, *record_.project, *cutter_, record_.sheet, *builder_);
    MirrorCommands();
    ComputeOrigin();
    SetProgressRange();
}

void CVX_VornDevice::ShowCutting()
{
    ShowStatus(writer_.IsSaving() ? text::Saving : text::Cutting);
    if (CVX_VornProgress* progress = GetProgress(); progress && !IsCancelled()) {
        progress->EnableCancel(true);
        progress->EnablePause(false);
    }
}

void CVX_VornDevice::ForEachCopy(CopyOrder order, const std::function<void()>& write)
{
    const Steps along_x = {copy_step_.x, 0}, along_y = {0, copy_step_.y};
    Steps next_copy = order == CopyOrder::AlongY ? along_y : along_x;
    const Steps next_row = order == CopyOrder::AlongY ? along_x : along_y;

    writer_.AllowDropping(true);
    copy_offset_ = {};
    for (int32_t row = 0; row < copies_down_ && !ShouldStop(); ++row) {
        for (int32_t column = 0; column < copies_across_ && !ShouldStop(); ++column) {
            write();
            Flush();
            copy_offset_ = Truncate(ToPoint(copy_offset_ + next_copy));
        }
        // Each row runs back along the one before.
        next_copy = -next_copy;
        copy_offset_ = Truncate(ToPoint(copy_offset_ + next_copy + next_row));
    }
    writer_.AllowDropping(false);
    copy_offset_ = origin_ = {};
}

bool CVX_VornDevice::FinishTransportJob()
{
    if (!SendAtPace({}, writer_.pace) || writer_.IsSaving())
        return !ShouldStop();
    // A program at the other end of the network would cut the part that was collected.
    if (IsCancelled() && connection_->IsLocalNetwork())
        return Fail(DeviceError::Cancelled);
    if (connection_->GetTransportKind() == TransportKind::AirPrint) // its machine starts only now
        writer_.Drain(true);
    if (IsCancelled() && connection_->DropUnsent())
        EndBrokenOffJob();
    if (writer_.Drain() && connection_->FinishJob([this] { return IsCancelled(); }))
        return !ShouldStop();
    return Fail(IsCancelled() ? DeviceError::Cancelled : DeviceError::Communication);
}

bool CVX_VornDevice::FinishJob(uint32_t pause)
{
    const bool done = FinishTransportJob() && (writer_.IsSaving() ? writer_.CommitFile() : Wait(pause));
    if (!done)
        ShouldStop();
    Close();
    return done;
}

// Writing

bool CVX_VornDevice::WriteBuffered(bool force)
{
    if (writer_.Send(force))
        return true;
    if (writer_.HasFailed() && !writer_.IsSaving())
        port_open_ = false; // the next use connects anew
    ShouldStop();
    return false;
}

bool CVX_VornDevice::Send(std::string_view text, std::initializer_list<int32_t> numbers)
{
    writer_.Append(text, numbers);
    return Flush();
}

bool CVX_VornDevice::SendAtPace(std::string_view bytes, const WritePace& pace)
{
    const WritePace usual = std::exchange(writer_.pace, WritePace(pace));
    writer_.Append(bytes);
    const bool sent = CVX_VornDevice::WriteBuffered(true);
    writer_.pace = usual;
    return sent;
}

bool CVX_VornDevice::ShouldStop()
{
    if (IsCancelled())
        Fail(DeviceError::Cancelled);
    else if (writer_.HasFailed())
        Fail(writer_.IsSaving() ? DeviceError::Failed : DeviceError::Communication);
    return error_code != DeviceError::None;
}

// Reading and waiting

bool CVX_VornDevice::Wait(uint32_t milliseconds)
{
    constexpr uint32_t slice = 50;
    if (writer_.IsSaving()) // pauses are for machines
        milliseconds = 0;
    while (milliseconds > 0 && !IsCancelled()) {
        const uint32_t part = std::min(milliseconds, slice);
        Sleep(part);
        milliseconds -= part;
    }
    return !IsCancelled();
}

void CVX_VornDevice::SitOutPause()
{
    CVX_VornProgress* progress = GetProgress();
    const auto acknowledge = [progress] {
        progress->pause_pending = true;
        progress->AcknowledgePause();
    };
    if (!progress || !progress->paused || IsCancelled())
        return;
    acknowledge();
    while (progress->paused && !IsCancelled())
        Sleep(50);
    if (!IsCancelled())
        acknowledge();
}

bool CVX_VornDevice::ReadSome(std::string& reply, size_t most)
{
    std::string bytes(most, '\0');
    size_t count = 0;
    if (writer_.HasFailed() || writer_.IsSaving() || !connection_->Read(bytes, count))
        return false;
    reply.append(bytes, 0, count);
    return true;
}

bool CVX_VornDevice::ReadReply(std::string& reply, ReadLimits limits,
                               const std::function<bool(std::string_view)>& is_complete)
{
    constexpr size_t longest_reply = 4096;
    constexpr uint32_t idle_pause = 10;
    const uint64_t start = GetTickCount64();
    while (!IsCancelled() && GetTickCount64() - start < limits.deadline) {
        const size_t before = reply.size();
        if (!ReadSome(reply, limits.most) || reply.size() > longest_reply)
            return false;
        if (is_complete(reply))
            return true;
        Wait(std::max(limits.pause, reply.size() == before ? idle_pause : 0));
    }
    return false;
}

// Progress

void CVX_VornDevice::ShowStatus(TextId text_id)
{
    if (CVX_VornProgress* progress = GetProgress())
        progress->SetTextById(text_id);
}

void CVX_VornDevice::StepProgress()
{
    if (CVX_VornProgress* progress = GetProgress())
        progress->StepPosition(1);
}

void CVX_VornDevice::SetProgressRange(int32_t rounds)
{
    if (CVX_VornProgress* progress = GetProgress())
        progress->SetRange(0, Truncate(1.0 * builder_->GetCommandCount() * copies_across_ * copies_down_ * rounds));
}

// The head and its tool

void CVX_VornDevice::TakeToolValues(const CVX_VornCutterSettingsToolData* tool)
{
    if (!tool)
        return;
    tool_speed_ = tool->speed;
    tool_pressure_ = tool->pressure;
    tool_up_speed_ = tool->up_speed;
}

int32_t CVX_VornDevice::GetJogStep(JogStep step) const
{
    const auto& steps = GetSettings().jog_steps;
    return static_cast<size_t>(step) < steps.size() ? steps[static_cast<size_t>(step)] : 1;
}

Steps CVX_VornDevice::GetPointerOffset() const
{
    return {GetSettings().laser_offset_x, GetSettings().laser_offset_y};
}
