#include "devices/binary/graphtec.h"

#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "platform/system/clock.h"

#include <algorithm>

namespace {

constexpr std::string_view clear_error = "\x1B.C10:";

// Follows the machine's answers while it scans. It is asked in turn whether it is busy and whether it has the marks;
// an answer begins with a blank.
class ScanWatch {
public:
    bool IsAnswering() const { return answer_.has_value(); }
    bool HasFoundMarks() const { return found_; }
    std::string_view GetQuestion() const { return AsksIfBusy() ? "\x1B.C1:" : "\x1B.C11:"; }

    // True when the scan is over.
    bool Hear(char byte)
    {
        if (byte == ' ') {
            answer_.emplace();
        } else if (answer_ && byte != '\3') {
            *answer_ += byte;
        } else if (answer_) {
            const auto has = [this](char digit) { return answer_->find(digit) != std::string::npos; };
            if (AsksIfBusy() && was_busy_ && has('0'))
                return true;
            if (AsksIfBusy())
                was_busy_ |= has('8');
            else
                found_ = has('2');
            answer_.reset();
            busy_turn_ = !busy_turn_;
        }
        return false;
    }

private:
    bool AsksIfBusy() const { return found_ || busy_turn_; }

    std::optional<std::string> answer_;
    bool busy_turn_ = true, was_busy_ = false, found_ = false;
};

} // namespace

CVX_VornDeviceGraphtec::CVX_VornDeviceGraphtec(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : GpglDevice(cutter, std::move(connection))
{
    log_name_ = L"VORN_Graphtec.txt";
    closing_pause_ = 1000;
    writer_.pace.threshold = 4096; // the machine takes any amount, but the progress shown should be its own
}

CVX_VornDeviceGraphtec::Form CVX_VornDeviceGraphtec::GetForm() const
{
    switch (GetSettings().command_language) {
    case CommandLanguage::Hpgl: return Form::Hpgl;
    case CommandLanguage::Gpgl: return Form::Gpgl;
    default: return Form::Plain;
    }
}

std::unique_ptr<CVX_VornCommandBuilderBase> CVX_VornDeviceGraphtec::CreateCommandBuilder()
{
    return std::make_unique<CVX_VornGraphtecCommandBuilder>(&GetSettings());
}

// ---- Where the job lies ----

void CVX_VornDeviceGraphtec::Measure(const CVX_VornRegMarks& marks)
{
    constexpr int32_t smallest_area = 127;
    const int32_t per_inch = GetMatResolution();
    const Bounds& insets = marks.margins;
    MeasureMat(per_inch);
    mark_area_width_ =
        std::max(smallest_area, Truncate((record_.project->GetMatWidth() - insets.left - insets.right) * per_inch));
    mark_area_length_ =
        std::max(smallest_area, Truncate((record_.project->GetMatHeight() - insets.top - insets.bottom) * per_inch));
}

// The machine counts from the mark that it reads first.
void CVX_VornDeviceGraphtec::ApplyPointerOffset()
{
    const Bounds& frame = cutter_->GetRegMarks()->area;
    const Point first_mark = Point{frame.right, IsMatVertical() ? frame.bottom : frame.top} * InternalUnitsFactor;
    origin_ = Truncate(
        -cutter_->MapPoint({cutter_->DocToDeviceX(first_mark.x), cutter_->DocToDeviceY(first_mark.y)}, record_.sheet));
}

// ---- Jobs ----

void CVX_VornDeviceGraphtec::BeginJob()
{
    if (writer_.IsSaving() && IsPrintAndCut())
        ReadRegMarks({}); // whoever sends the file has no dialog to do that
    switch (GetForm()) {
    case Form::Hpgl: return BeginHpglJob();
    case Form::Gpgl: return BeginGpglJob();
    case Form::Plain: return BeginPlainJob();
    }
}

void CVX_VornDeviceGraphtec::BeginHpglJob()
{
    Send("IN;LT;SP1;");
    if (!GetBladeCommand().empty())
        Send(std::string(GetBladeCommand()) + ';');
    if (GetSettings().software_speed)
        Send("VS%d;FS%d;PA;", {tool_speed_, tool_pressure_});
}

void CVX_VornDeviceGraphtec::BeginGpglJob()
{
    if (GetSettings().software_speed) {
        Add("TC1,%d", {tool_speed_ * 10});
        Add("TC29,0");
        Add("TC3,%d", {tool_pressure_});
    }
    Send("&100,100,100,^0,0,\\0,0,");
}

void CVX_VornDeviceGraphtec::BeginPlainJob()
{
    Add("");
    if (!GetBladeCommand().empty())
        Add(GetBladeCommand());
    AddAll({"TB99", "FM1", "TB50,0"});
    Add("FO%d", {mat_width_});
    Add("&100,100,100");
    if (marks_in_use_)
        AddClip(mark_area_width_, mark_area_length_);
    else if (model_index_ == model_of::graphtec::CC100)
        AddMarginClip("\\29,29", 0.4 * GetMatResolution());
    else
        AddClip(mat_width_, mat_length_);
    AddSpeedAndPressure();
    Add("L0");
}

void CVX_VornDeviceGraphtec::EmitMove(Steps point)
{
    if (GetForm() == Form::Plain)
        GpglDevice::EmitMove(point);
    else
        EmitPoint(GetForm() == Form::Hpgl ? "PU%d,%d;" : "M%d,%d\3", point);
}

void CVX_VornDeviceGraphtec::EmitDraw(Steps point)
{
    if (GetForm() == Form::Plain)
        GpglDevice::EmitDraw(point);
    else
        EmitPoint(GetForm() == Form::Hpgl ? "PD%d,%d;" : "D%d,%d\3", point);
    WriteBuffered(false);
}

void CVX_VornDeviceGraphtec::EmitPoint(std::string_view command, Steps point)
{
    head = ToMachine(point);
    GrowExtents(head);
    writer_.Append(command, {head.y, head.x});
    if (GetForm() == Form::Hpgl)
        Flush();
}

void CVX_VornDeviceGraphtec::EndJob()
{
    if (GetForm() == Form::Plain)
        return GpglDevice::EndJob();
    if (GetForm() == Form::Hpgl)
        return writer_.Append("PU;");

    writer_.Append(clear_error);
    Add("L0");
    if (GetEndAction() == EndAction::Rewind)
        Add("M0,0");
    else if (GetEndAction() == EndAction::Advance)
        Add("M%d,0", {GetAdvanceSteps() + extents_max_.y});
    else if (IsCancelled())
        Add("M%d,%d", {head.y, head.x}); // lifts the blade
}

bool CVX_VornDeviceGraphtec::TestCut(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (!Connect(project, progress))
        return false;
    tool_speed_ = first_speed;
    tool_pressure_ = first_pressure;
    marks_in_use_ = false;
    MeasureMat(GetMatResolution());
    BeginJob();
    if (GetForm() == Form::Hpgl) {
        writer_.Append("PU2032,0;PU0,0;");
    } else if (GetForm() == Form::Gpgl) {
        AddAll({"M2032,0", "M0,0"});
        writer_.Append(clear_error);
        Add("L0");
    } else {
        AddAll({"L0", "M2032,0", "M0,0"});
        EndJob();
    }
    Flush();
    return FinishJob(1000);
}

// ---- Registration marks ----

bool CVX_VornDeviceGraphtec::ReadRegMarks(Flags<MarkSearch>)
{
    const CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (!marks)
        return false;
    if (GetForm() == Form::Plain)
        return true;

    const double per_inch = GetSettings().steps_per_inch;
    const int32_t size = Truncate(marks->size / mark_millimeters_per_inch * per_inch);
    const int32_t thickness = Truncate(marks->thickness / mark_millimeters_per_inch * per_inch);
    Steps distance = Truncate(Point{marks->area.Width(), marks->area.Height()} * per_inch);
    if (IsMatVertical())
        std::swap(distance.x, distance.y);

    std::string scan =
        FormatCommand("TB99;TB57,1,1;TB59,0,0;TB50,0;TB51,%d;TB52,2;TB53,%d;TB54,0,0;TB55,1;TB%d,%d,%d;TB99;",
                      {size, thickness, GetForm() == Form::Hpgl ? 24 : 124, distance.x, distance.y});
    if (GetForm() == Form::Hpgl)
        return Send(scan);
    std::ranges::replace(scan, ';', '\3');
    writer_.Append(clear_error);
    return Send(scan) && (writer_.IsSaving() || WaitMarkScan());
}

bool CVX_VornDeviceGraphtec::WaitMarkScan()
{
    ScanWatch watch;
    for (const uint64_t end = GetTickCount64() + scan_deadline; GetTickCount64() < end;) {
        std::string bytes;
        if ((!watch.IsAnswering() && !Send(watch.GetQuestion())) || !Wait(300) || !ReadSome(bytes, 16))
            return false;
        if (std::ranges::any_of(bytes, [&](char byte) { return watch.Hear(byte); }))
            return watch.HasFoundMarks();
    }
    return false;
}

// ---- SSK ----

CVX_VornDeviceSsk::CVX_VornDeviceSsk(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection)
    : CVX_VornDeviceGraphtec(cutter, std::move(connection))
{
    log_name_ = L"VORN_SSK.txt";
}
