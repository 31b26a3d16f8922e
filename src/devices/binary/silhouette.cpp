#include "devices/binary/silhouette.h"

#include "devices/connections/connection.h"
#include "foundation/log_file.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <utility>

namespace {

constexpr WritePace cable_pace = {.chunk = 300, .chunk_pause = 20, .threshold = 301};
constexpr WritePace bluetooth_pace = {.chunk = 128, .chunk_pause = 10, .threshold = 301};

} // namespace

// ---- The SD ----

CVX_VornDeviceSilhouette::CVX_VornDeviceSilhouette(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : GpglDevice(cutter, std::move(connection))
{
    log_name_ = L"VORN_Cameo.txt";
    closing_pause_ = 500;
    writer_.pace = cable_pace;
}

std::unique_ptr<CVX_VornCommandBuilderBase> CVX_VornDeviceSilhouette::CreateCommandBuilder()
{
    return std::make_unique<CVX_VornSilhouetteCommandBuilder>(&GetSettings());
}

void CVX_VornDeviceSilhouette::Measure(const CVX_VornRegMarks& marks)
{
    constexpr int32_t shortest_distance = 127;
    MeasureMat(steps_per_inch);
    const Bounds& area = marks.area;
    Steps size = Truncate(Point{area.Width(), area.Height()} * steps_per_inch);
    first_mark_ = Truncate(Point{area.left, area.top} * steps_per_inch);
    if (!IsMatVertical()) {
        first_mark_ = {Truncate(mat_length_ - area.bottom * steps_per_inch), first_mark_.x};
        std::swap(size.x, size.y);
    }
    mark_distance_ = {std::max(size.x, shortest_distance), std::max(size.y, shortest_distance)};
}

Steps CVX_VornDeviceSilhouette::ToMachine(Steps point) const
{
    return GpglDevice::ToMachine(marks_in_use_ ? point - first_mark_ : point + extra_offset_);
}

void CVX_VornDeviceSilhouette::BeginJob()
{
    using enum model_of::silhouette::Model;
    Add("");
    AddBlade(StartsWithPen());
    AddAll({"TB99", "FM1", "TB50,0"});
    Add("FO%d", {mat_width_});
    Add("&100,100,100");
    if (marks_in_use_)
        AddMarksClip();
    else if (model_index_ == SD || model_index_ == Portrait)
        AddMarginClip(model_index_ == SD ? "\\29,29" : "\\30,30", end_margin);
    else
        AddClip(mat_width_, mat_length_);
    AddSpeedAndPressure();
    Add("L0");
}

void CVX_VornDeviceSilhouette::EmitMove(Steps point)
{
    if (draw_count_ > 2)
        WriteBuffered(false);
    GpglDevice::EmitMove(point);
}

bool CVX_VornDeviceSilhouette::ChangeHolder(const CVX_VornCutterSettingsToolData& tool)
{
    if (std::exchange(current_holder_, tool.holder) == tool.holder)
        return false;
    const bool pen = tool.GetHolderKind() == HolderKind::Pen;
    TakeToolValues(&tool);
    Add("J%d", {tool.holder + 1});
    AddBlade(pen);
    AddSpeedAndPressure();
    AddBlade(pen);
    return true;
}

bool CVX_VornDeviceSilhouette::TestCut(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (!log_name_.empty())
        UseLog(log_name_);
    if (!Connect(project, progress))
        return false;
    MeasureMat(steps_per_inch);
    tool_speed_ = 10;
    tool_pressure_ = 1;
    marks_in_use_ = false;
    BeginJob();
    EmitMove({500, 0});
    EmitMove({0, 0});
    EmitDraw({0, 0});
    EndJob();
    Flush();
    return FinishJob(1000);
}

bool CVX_VornDeviceSilhouette::ReadRegMarks(Flags<MarkSearch> how)
{
    AddAll({"!10,0", "FJ", "FN0", "TB99", "TB55,1"});
    if (!how.Has(MarkSearch::Here))
        AddMoveFromFirstMark({100, 100});
    return SearchFromHead() == Scan::Found;
}

void CVX_VornDeviceSilhouette::AddMoveFromFirstMark(Steps by)
{
    Add("M%d,%d", {first_mark_.y + by.y, first_mark_.x + by.x});
}

CVX_VornDeviceSilhouette::Scan CVX_VornDeviceSilhouette::SearchFromHead()
{
    Add("TB23,%d,%d", {mark_distance_.y, mark_distance_.x});
    return WaitIdle();
}

// The outcome of a search begins with blanks; the answers to the status requests before it don't.
CVX_VornDeviceSilhouette::Scan CVX_VornDeviceSilhouette::WaitIdle()
{
    bool answering = false, has_zero = false;
    for (const uint64_t end = GetTickCount64() + scan_deadline; Flush() && GetTickCount64() < end;) {
        std::string bytes;
        if ((!answering && !Send(status_request)) || !Wait(200) || !ReadSome(bytes, 32))
            break;
        for (char byte : bytes) {
            answering |= byte == ' ';
            has_zero |= byte == '0';
            if (byte == '\3' && answering)
                return has_zero && bytes.size() > 2 ? Scan::Found : Scan::NotFound;
            if (byte == '\3')
                has_zero = false;
        }
    }
    return Scan::NoAnswer;
}

// ---- The CAMEO 1 and 2 ----

bool CVX_VornDeviceSilhouetteCameo::RunTestCut()
{
    if (!IsPortOpen())
        return false;
    const CVX_VornCutterSettingsToolData* tool = GetSettings().GetCutTool(0);
    AddBlade(tool && tool->GetHolderKind() == HolderKind::Pen);
    Add("!%d,0", {tool_speed_});
    Add("FX%d,0", {tool_pressure_});
    AddAll({"FJ", "TB50,0", "L0", "M0,0", "D100,100,200,0,0,0", "H", "FJ"});
    return Flush() && FinishTransportJob();
}

void CVX_VornDeviceSilhouetteCameo::AddMarkDescription(bool sets_speed)
{
    Add("FN0");
    if (sets_speed)
        Add("!10,0");
    AddAll({"TB99", "TB51,400", "TB52,2", "TB53,10", "TB54,0,0", "TB55,1"});
}

bool CVX_VornDeviceSilhouetteCameo::ReadRegMarks(Flags<MarkSearch> how)
{
    if (how.Has(MarkSearch::Here)) {
        AddMarkDescription(true);
        return SearchFromHead() == Scan::Found;
    }
    constexpr struct {
        Steps from_first_mark;
        bool clears_status;
    } starts[] = {{{100, 100}, true},  {{150, 100}, true}, {{200, 100}, true}, {{150, 150}, true},
                  {{200, 150}, false}, {{50, 100}, false}, {{0, 100}, false}};
    for (const auto& start : starts) {
        if (std::string status; start.clears_status && Send(status_request))
            ReadSome(status, 32);
        if (!Wait(100))
            return false;
        AddMarkDescription(&start == starts);
        AddMoveFromFirstMark(start.from_first_mark);
        if (const Scan scan = SearchFromHead(); scan != Scan::NotFound || !how.Has(MarkSearch::TryOthers))
            return scan == Scan::Found;
    }
    return false;
}

// ---- The Portrait and the Curio ----

void CVX_VornDeviceSilhouettePortrait::BeginJob()
{
    extra_offset_ = {0, GetSettings().use_cutting_mat ? 40 : 0};
    Add("FN0");
    AddBlade(StartsWithPen());
    Add("TB50,0");
    if (marks_in_use_)
        AddMarksClip();
    else
        AddMarginClip("\\30,0", end_margin);
    AddSpeedAndPressure();
    Add("L0");
}

CVX_VornDeviceSilhouetteCurio::CVX_VornDeviceSilhouetteCurio(CVX_VornCutter& cutter,
                                                             std::unique_ptr<DeviceConnection> connection)
    : CVX_VornDeviceSilhouette(cutter, std::move(connection))
{
    log_name_ = {};
}

// ---- The CAMEO 3 and later machines ----

NewerSilhouette::NewerSilhouette(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : CVX_VornDeviceSilhouette(cutter, std::move(connection))
{
    log_name_ = L"VORN_Cameo3.txt";
    jog_asks_status_ = false;
}

CVX_VornDeviceSilhouetteCameo3::CVX_VornDeviceSilhouetteCameo3(CVX_VornCutter& cutter,
                                                               std::unique_ptr<DeviceConnection> connection)
    : NewerSilhouette(cutter, std::move(connection))
{
}

bool NewerSilhouette::OpenConnection()
{
    const bool found = CVX_VornDeviceSilhouette::OpenConnection();
    if (!found && log)
        log->Write("Find Device Failed");
    return found;
}

bool NewerSilhouette::WriteBuffered(bool force)
{
    writer_.pace = GetConnection().IsBluetooth() ? bluetooth_pace : cable_pace;
    return CVX_VornDeviceSilhouette::WriteBuffered(force);
}

void NewerSilhouette::PrepareJob()
{
    GetSettings().use_cutting_mat = true; // whatever the user has ticked
    depth_sent_ = false;
}

std::string_view NewerSilhouette::GetLoadingCommand() const
{
    return GetSettings().use_cutting_mat ? "TG2" : "TG0";
}

std::string_view CVX_VornDeviceSilhouetteCameo4::GetLoadingCommand() const
{
    constexpr int32_t foot = 12 * steps_per_inch;
    if (!GetSettings().use_cutting_mat || mat_length_ != foot)
        return "TG0";
    return mat_width_ == foot ? "TG1" : mat_width_ == 2 * foot ? "TG2" : "TG0";
}

void NewerSilhouette::BeginJob()
{
    Add("");
    if (!IsPrintAndCut())
        AddAll({GetLoadingCommand(), "FN0"});
    AddBlade(StartsWithPen());
    Add("TB50,0");
    if (marks_in_use_) {
        AddMarksClip();
    } else {
        AddClip(mat_width_, mat_length_);
        Add("J1");
    }
    AddSpeedAndPressure();
    Add("L0");
}

void NewerSilhouette::EmitMove(Steps point)
{
    if (std::exchange(curve_count_, 0) > 0 || draw_count_ > 0)
        WriteBuffered(false);
    GpglDevice::EmitMove(point);
}

void NewerSilhouette::EmitDraw(Steps point)
{
    curve_count_ = 0;
    GpglDevice::EmitDraw(point);
}

void NewerSilhouette::EmitCurve(const GpglCommand& command)
{
    std::array<Steps, 4> points;
    std::ranges::transform(command.curve, points.begin(), [this](Point point) { return ToMachine(Truncate(point)); });
    const auto& [a, b, c, d] = points;
    const bool continues = curve_count_++ > 0;
    Add("BZ%d,%d,%d,%d,%d,%d,%d,%d,%d,0", {continues, a.y, a.x, b.y, b.x, c.y, c.x, d.y, d.x});
    draw_count_ = 0;
}

void NewerSilhouette::SelectTool(const CVX_VornCutterSettingsToolData& tool)
{
    if (ChangeHolder(tool) && tool.holder == 0 && !std::exchange(depth_sent_, true) && tool.auto_blade)
        Add("TF%d,1", {tool.blade_depth + 1});
}

bool NewerSilhouette::ReadRegMarks(Flags<MarkSearch> how)
{
    const auto add_mark_description = [this] { AddAll({"TB52,2", "TB51,400", "TB53,10", "TB55,1"}); };
    if (how.Has(MarkSearch::Here)) {
        AddAll({"!10,0", "FJ", "FN0", "TB99"});
        add_mark_description();
        return SearchFromHead() == Scan::Found;
    }
    AddAll({"TG1", "FN0", "TB50,0", "TB99"});
    Flush();
    add_mark_description();
    Flush();
    Add("TB123,%d,%d,%d,%d", {mark_distance_.y, mark_distance_.x, first_mark_.y - 100, first_mark_.x - 100});
    return WaitIdle() == Scan::Found;
}
