#include "devices/binary/emalto.h"

#include "cutting/catalogue/model_settings.h"
#include "cutting/jobs/cut_job.h"
#include "cutting/jobs/cut_object_sorter.h"
#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "foundation/log_file.h"
#include "resources/strings/cutting.h"

#include <algorithm>
#include <charconv>

namespace {

using Model = CVX_VornCutterSettings_Pembrolin;
using Type = CVX_VornEmaltoCommand::Type;

constexpr std::string_view firmware_check = "FE FE FE 68 07 00 00 00 07 16";
constexpr std::string_view feed = "FE FE FE 68 0A 0A 16";
constexpr std::string_view feed_done = "FE FE FE 68 0C 0C 16";
constexpr std::string_view paper_check = "FE FE FE 68 0E 0E 16";
constexpr std::string_view move_home = "FE FE FE 68 00 00 00 00 00 00 00 00 00 00 16";
constexpr std::string_view line_home = "FE FE FE 68 01 00 00 00 00 00 00 00 00 01 16";
constexpr std::string_view move_aside = "FE FE FE 68 00 20 00 00 00 00 00 00 00 20 16";
constexpr std::string_view test_move = "FE FE FE 68 00 6F 24 00 00 00 00 00 00 93 16";
constexpr std::string_view end_move = "FE FE FE 68 00 0F 00 00 00 5E 00 00 00 6D 16";

enum class FrameKind : uint8_t { Move = 0, Line = 1, ClockwiseArc = 2, OtherArc = 3 };

void AppendHex(std::string& text, uint8_t byte)
{
    constexpr char digits[] = "0123456789ABCDEF";
    text += {digits[byte >> 4], digits[byte & 15], ' '};
}

std::string BuildFrame(FrameKind kind, EmaltoTool tool, std::initializer_list<double> coordinates)
{
    std::string text = "FE FE FE 68 ";
    uint8_t checksum = 0;
    const auto add = [&](uint8_t byte) {
        AppendHex(text, byte);
        checksum += byte;
    };
    add(static_cast<uint8_t>(kind) | static_cast<uint8_t>(tool));
    for (double coordinate : coordinates) {
        constexpr double steps_per_millimeter = 31.64;
        const auto steps = static_cast<uint32_t>(Truncate(coordinate * 2.54 / 96 * 10 * steps_per_millimeter));
        for (int shift = 0; shift < 32; shift += 8)
            add(static_cast<uint8_t>(steps >> shift));
    }
    AppendHex(text, checksum);
    return text + "16";
}

DeviceError ErrorOfStatus(std::string_view acknowledgement)
{
    switch (acknowledgement[5] & 0xF0) {
    case 0x10: return DeviceError::PaperJam;
    case 0x20: return DeviceError::NoPaper;
    case 0x30: return DeviceError::PaperUsedUp;
    case 0x40: return DeviceError::TrolleyHitWall;
    default: return DeviceError::None;
    }
}

} // namespace

// ---- Frames ----

std::string BuildPointFrame(Point point, EmaltoTool tool, bool is_move)
{
    return BuildFrame(is_move ? FrameKind::Move : FrameKind::Line, tool, {point.x, point.y});
}

std::string BuildArcFrame(Point center, Point end, bool clockwise, EmaltoTool tool)
{
    return BuildFrame(clockwise ? FrameKind::ClockwiseArc : FrameKind::OtherArc, tool,
                      {end.x, end.y, center.x, center.y});
}

std::optional<std::string> EmaltoHexToBytes(std::string_view text)
{
    std::string digits(text), bytes;
    std::erase(digits, ' ');
    if (digits.size() % 2)
        return {};
    for (const char* pair = digits.data(); pair != digits.data() + digits.size(); pair += 2) {
        uint8_t byte = 0;
        if (std::from_chars(pair, pair + 2, byte, 16).ptr != pair + 2)
            return {};
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

bool CVX_VornDeviceEmalto::IsAnswered() const
{
    return !writer_.IsSaving() && !GetConnection().IsLocalNetwork();
}

DeviceError CVX_VornDeviceEmalto::SendFrame(std::string_view text)
{
    constexpr uint32_t pause = 50;
    if (log) {
        log->WriteElapsed(true);
        log->Write("Send: %s", std::string(text));
    }
    const std::string bytes =
        GetConnection().IsLocalNetwork() ? std::string(text) : EmaltoHexToBytes(text).value_or("");
    const bool sent = Send(bytes);
    if (log)
        log->Write("Write: %d -> %d", bytes.size(), sent ? bytes.size() : 0);
    if (!sent)
        return DeviceError::Communication;
    if (!IsAnswered())
        return DeviceError::None;
    const DeviceError error = ReadAcknowledgements(pause);
    if (error == DeviceError::None)
        Wait(pause);
    return error;
}

bool CVX_VornDeviceEmalto::SendCheckedFrame(std::string_view text)
{
    if (ShouldStop())
        return false;
    const DeviceError error = SendFrame(text);
    const bool is_last_sheet = error == DeviceError::NoPaper; // it has left the tray
    return !ShouldStop() && (error == DeviceError::None || is_last_sheet || Fail(error));
}

DeviceError CVX_VornDeviceEmalto::ReadAcknowledgements(uint32_t pause)
{
    Wait(pause);
    if (!ReadAck("ReadAck"))
        return DeviceError::Communication;
    Wait(pause);
    const std::optional<std::string> second = ReadAck("ReadAck2");
    return second ? ErrorOfStatus(*second) : DeviceError::Communication;
}

// One read is made even after a cancel: the frame that lifts the blade must not come while the machine is busy.
std::optional<std::string> CVX_VornDeviceEmalto::ReadAck(const char* log_name)
{
    constexpr size_t size = 8;
    std::string bytes;
    for (int attempt = 0; attempt < (IsCancelled() ? 1 : 5) && bytes.size() < size; attempt++) {
        const size_t held = bytes.size();
        ReadSome(bytes, size - held);
        if (!log)
            continue;
        std::string shown;
        for (char byte : bytes.substr(held))
            AppendHex(shown, static_cast<uint8_t>(byte));
        log->Write("%s: %d -> %d", log_name, held, bytes.size() - held);
        log->Write("%s", shown);
    }
    return bytes.size() == size ? std::optional(bytes) : std::nullopt;
}

// ---- The connection ----

const CVX_VornCutterSettings_Pembrolin& CVX_VornDeviceEmalto::GetModel() const
{
    return dynamic_cast<const Model&>(GetSettings());
}

bool CVX_VornDeviceEmalto::OpenConnection()
{
    port_settings = GetSettings().port_settings;
    port_settings->baud = GetModel().second_firmware ? 115200 : 9600;
    return CVX_VornDevice::OpenConnection();
}

void CVX_VornDeviceEmalto::SetPortTimeouts()
{
    CVX_DevicePortSettings settings;
    settings.read_timeout = settings.write_timeout = 1000;
    settings.read_interval = 500;
    GetConnection().SetTimeouts(settings);
}

bool CVX_VornDeviceEmalto::TestCut(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (!Connect(project, progress))
        return false;
    // What it says of its paper doesn't matter here, only that it answers.
    const bool answered = SendFrame(feed) != DeviceError::Communication;
    if (SendFrame(test_move) == DeviceError::Communication && !answered)
        Fail(DeviceError::Communication);
    return FinishJob(1000);
}

// ---- Jobs ----

bool CVX_VornDeviceEmalto::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    if (!CVX_VornDevice::StartJob(record, progress) || !OpenFileOrFindMachine())
        return false;
    BuildDrawAndCutLists();
    if (ShouldStop() || !OpenModelPort()) {
        Close();
        return false;
    }
    if (CheckFirmware() && FeedPaper()) {
        ShowCutting();
        if (progress)
            progress->EnablePause(true);
        OutputCommands();
    }
    return FinishJob(0);
}

std::unique_ptr<CVX_VornCommandBuilderBase> CVX_VornDeviceEmalto::CreateCommandBuilder()
{
    return std::make_unique<CVX_VornEmaltoCommandBuilder>(&GetSettings());
}

// There is no mirroring, no origin and no copies for this machine.
void CVX_VornDeviceEmalto::BuildDrawAndCutLists()
{
    builder_ = CreateCommandBuilder();
    builder_->Begin();
    ObjectLinks objects, drawn, cut;
    record_.job->CollectCutObjects(objects, OutputFlag::WithToolData);
    for (const ObjectPtr& extra : record_.job->extra_objects)
        objects.push_back(extra.get());

    const Model::CutDrawMode mode = GetModel().cut_draw_mode;
    for (CVX_VornObject* object : objects) {
        const bool draws = mode == Model::CutDrawMode::Normal ? CutDrawTypeOf(*object) == CutDrawType::Draw
                                                              : mode == Model::CutDrawMode::DrawAll;
        (draws ? drawn : cut).push_back(object);
    }
    builder_->AddDrawAction();
    EmitObjects(std::move(drawn));
    builder_->AddCutAction();
    EmitObjects(std::move(cut));
    SetProgressRange();
}

void CVX_VornDeviceEmalto::EmitObjects(ObjectLinks objects)
{
    CVX_VornCutObjectSorter sorter(*record_.project, *cutter_);
    sorter.objects = std::move(objects);
    sorter.Sort(record_.project->cut_order);
    sorter.EmitCommands(record_.sheet, *builder_);
}

bool CVX_VornDeviceEmalto::CheckFirmware()
{
    ShowStatus(text::CheckingFirmwareVersion);
    if (!IsAnswered())
        return true;
    const bool answered = Send(*EmaltoHexToBytes(firmware_check)) && ReadAcknowledgements(500) == DeviceError::None;
    return !ShouldStop() && (answered || Fail(DeviceError::Communication));
}

// Until the paper is in, only the check of the tray tells whether something is wrong with it.
bool CVX_VornDeviceEmalto::FeedPaper()
{
    ShowStatus(text::FeedingPaper);
    SetPortTimeouts();
    SendFrame(move_home);
    if (GetModel().paper_mode == Model::PaperMode::Tray && !ShouldStop()) {
        if (const DeviceError error = SendFrame(paper_check);
            error != DeviceError::None && error != DeviceError::Communication)
            return Fail(error);
    }
    if (ShouldStop())
        return false;
    const double start = (record_.project->GetMatHeight() - 1 + 0.65) * GetSettings().steps_per_inch_x;
    const std::string move_to_start = BuildPointFrame({start, 0}, EmaltoTool::Blade, true);
    for (std::string_view frame : {feed, line_home, move_aside, feed, std::string_view(move_to_start), feed_done}) {
        if (!ShouldStop())
            SendFrame(frame);
    }
    Wait(500);
    return true;
}

void CVX_VornDeviceEmalto::OutputCommands()
{
    const Model::CutDrawMode mode = GetModel().cut_draw_mode;
    EmaltoTool tool = mode == Model::CutDrawMode::CutAll ? EmaltoTool::Blade : EmaltoTool::Pen;
    const CVX_VornEmaltoCommand* before = nullptr;
    for (const CVX_VornEmaltoCommand& command : static_cast<CVX_VornEmaltoCommandBuilder&>(*builder_).GetCommands()) {
        SitOutPause();
        if (ShouldStop())
            break;
        if (command.points.empty() && mode == Model::CutDrawMode::Normal)
            tool = command.type == Type::CutActionDraw ? EmaltoTool::Pen : EmaltoTool::Blade;
        if (!command.points.empty() && command.type != Type::Move && before && before->type == Type::Move)
            SendCheckedFrame(BuildPointFrame(before->points.front(), tool, false)); // lowers the tool
        OutputCommand(command, tool);
        StepProgress();
        before = &command;
    }
    SendEndFrame();
}

void CVX_VornDeviceEmalto::OutputCommand(const CVX_VornEmaltoCommand& command, EmaltoTool tool)
{
    for (Point point : command.points) {
        SendCheckedFrame(command.type == Type::CutArc ? BuildArcFrame(command.center, point, command.clockwise, tool)
                                                      : BuildPointFrame(point, tool, command.type == Type::Move));
    }
}

// A machine that is in trouble is left as it stands.
void CVX_VornDeviceEmalto::SendEndFrame()
{
    if (!ShouldStop())
        SendCheckedFrame(end_move);
    else if (error_code == DeviceError::Cancelled)
        SendFrame(end_move);
}

void CVX_VornDeviceEmalto::OutputPreparedJob(const PreparedJob& job)
{
    if (!std::ranges::all_of(job.blocks, [](const std::string& text) { return EmaltoHexToBytes(text).has_value(); })) {
        Fail(DeviceError::Failed);
        return;
    }
    SetPortTimeouts();
    // The paper is fed by frames of the job itself, which the machine may answer with any status.
    bool fed = std::ranges::count(job.blocks, feed_done) == 0;
    for (const std::string& text : job.blocks) {
        if (fed)
            SendCheckedFrame(text);
        else if (ShouldStop())
            break;
        else if (const DeviceError error = SendFrame(text); text == paper_check && error != DeviceError::None)
            Fail(error);
        fed |= text == feed_done;
    }
    if (IsCancelled())
        SendEndFrame();
    Wait(2000);
}
