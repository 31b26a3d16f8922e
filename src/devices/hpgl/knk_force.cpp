#include "devices/hpgl/knk_force.h"

#include "cutting/marks/marks_correction.h"
#include "imaging/codecs/image_jpg.h"
#include "platform/system/clock.h"
#include "web/inet_url.h"

#include <algorithm>
#include <charconv>

using namespace hpgl;

static constexpr uint32_t answer_deadline = 2000;
static constexpr uint32_t mark_deadline = 120'000;

Dialect CVX_VornDeviceKnkForce::GetDialect() const
{
    return {
        .log = L"VORN_KNKForce.txt",
        .pace = {.chunk = 64, .chunk_pause = 20, .rest_pause = 10},
        .moves = {.texts = {"U %d,%d;", "D %d,%d;"},
                  .drop_within = 0,
                  .pierce_keeps_all = true,
                  .writes = Writes::AtPenUp},
        .page_end = {},
        .job = {.start = "LED 255,255,255;"},
        .session = {.begin = {}, .ends = Session::OnceAfterBegin, .begun_by_jog = true},
        .jogs = {.plus_x = {0, 1}, .plus_y = {1, 0}},
        .test = {"UP;M 2032,0; U 0,0;"},
    };
}

Steps CVX_VornDeviceKnkForce::ToMachine(Steps point) const
{
    return CVX_VornDeviceHpgl::ToMachine(point) + machine_origin_ - tool_offset_;
}

void CVX_VornDeviceKnkForce::SetMachineOrigin(Steps origin)
{
    machine_origin_ = origin;
    GetSettings().origin_offset_x = origin.x;
    GetSettings().origin_offset_y = origin.y;
}

// Jobs

bool CVX_VornDeviceKnkForce::ScansDuringJob() const
{
    const CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    return IsPrintAndCut() && marks && marks->type == MarkLayout::ThreeAuto;
}

bool CVX_VornDeviceKnkForce::PrepareJob()
{
    machine_origin_ = {};
    return ScansDuringJob() || CVX_VornDeviceHpgl::PrepareJob();
}

bool CVX_VornDeviceKnkForce::WriteJobHeader()
{
    if (ScansDuringJob()) { // the commands are built with the correction
        ShowCutting();
        if (!StartMarkScan(*cutter_->GetRegMarks(), record_.sheet))
            return !ShouldStop() && Fail(DeviceError::ScanNotFinished);
        CVX_VornDeviceHpgl::PrepareJob();
    }
    return CVX_VornDeviceHpgl::WriteJobHeader();
}

void CVX_VornDeviceKnkForce::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    constexpr int32_t usual_speed = 25;
    if (tool.holder == current_holder_)
        return;
    current_holder_ = tool.holder;
    Send("tool=%d; us=%d; ds=%d; ps=%d; ls=%d;",
         {current_holder_, tool.up_speed ? tool.up_speed : usual_speed, tool.speed ? tool.speed : usual_speed,
          tool.plunge_speed, tool.lift_speed});
    if (current_holder_ == 0)
        tool_offset_ = {};
    else if (current_holder_ == 1)
        tool_offset_ = {GetSettings().second_tool_offset_x, GetSettings().second_tool_offset_y};
}

// Each pass goes deeper.
void CVX_VornDeviceKnkForce::BeginPass(const CVX_VornCutterSettingsToolData* tool, int32_t pass, int32_t passes)
{
    if (!tool)
        return;
    const double done = passes > 1 ? (std::clamp(pass, 1, passes) - 1.0) / (passes - 1) : 0;
    const int32_t depth = Truncate(done * (1.0 * tool->end_depth - tool->start_depth) + tool->start_depth);
    Send("dp=%d;", {Truncate(1.0 * depth + GetSettings().tool_surface_height)});
}

void CVX_VornDeviceKnkForce::EndOfJobMove()
{
    const CVX_VornCutterSettings& settings = GetSettings();
    tool_offset_ = {}; // whichever head comes next, it starts from the same place
    switch (GetEndAction()) {
    case EndAction::Nothing: Send(" UP;"); break;
    case EndAction::Rewind: PenUp({settings.origin_offset_x, settings.origin_offset_y}); break;
    case EndAction::Advance:
        PenUp({0, GetAdvanceSteps() + extents_max_.y});
        SetMachineOrigin(machine_position_);
        break;
    }
}

// Dialogs

void CVX_VornDeviceKnkForce::BeginSession()
{
    CVX_VornDeviceHpgl::BeginSession();
    GetSettings().origin_offset_x = GetSettings().origin_offset_y = 0;
}

void CVX_VornDeviceKnkForce::WriteSessionEnd(Flags<SessionEnd> flags)
{
    if (flags.Has(SessionEnd::ReadOrigin))
        ReadMachineOrigin();
    if (flags.Has(SessionEnd::ReturnToOrigin))
        writer_.Append("U 0,0;");
}

void CVX_VornDeviceKnkForce::ReadMachineOrigin()
{
    const std::optional<double> x = Query("cx;", "cx=", answer_deadline), y = Query("cy;", "cy=", answer_deadline);
    if (x && y)
        SetMachineOrigin(Truncate(Point{*x, *y}));
}

void CVX_VornDeviceKnkForce::JogTo(Steps point)
{
    MoveHeadTo(point);
    Wait(50);
}

void CVX_VornDeviceKnkForce::MoveHeadTo(Steps point)
{
    NeedSession();
    CVX_VornDeviceHpgl::MoveHeadTo(point);
}

void CVX_VornDeviceKnkForce::MovePointerTo(Steps point)
{
    MoveHeadTo(point + Steps{GetSettings().default_laser_offset_x, GetSettings().default_laser_offset_y});
}

std::optional<double> CVX_VornDeviceKnkForce::Query(Text question, Text key, uint32_t deadline)
{
    const auto is_complete = [&](Text reply) { return reply.find(';', reply.find(key)) != Text::npos; };
    std::string reply;
    if (!Send(question) || !ReadReply(reply, {.deadline = deadline, .most = 32}, is_complete))
        return std::nullopt;
    const size_t start = reply.find_first_not_of(' ', reply.find(key) + key.size());
    double number = 0;
    std::from_chars(reply.data() + start, reply.data() + reply.size(), number);
    return std::isfinite(number) ? number : 0;
}

// The camera

double CVX_VornDeviceKnkForce::GetCameraProgress()
{
    return Query("eye_progress;", "eye_progress=", 500).value_or(0);
}

std::unique_ptr<CVX_ImageJpg> CVX_VornDeviceKnkForce::CaptureCameraImage()
{
    CVX_InetUrl request(L"http://" + GetSettings().GetPort(ConnectionKind::Tcp).path + L"/eye_capture.jpg");
    request.timeout = 30;
    auto image = std::make_unique<CVX_ImageJpg>();
    return request.Get() && LoadJpegFromMemory(*image, request.response) ? std::move(image) : nullptr;
}

std::optional<Steps> CVX_VornDeviceKnkForce::WaitMarkStatus()
{
    constexpr double found = 4, not_found = 5;
    for (const uint64_t start = GetTickCount64(); GetTickCount64() - start < mark_deadline;) {
        const std::optional<double> status = Query("mark_status;", "=", mark_deadline);
        if (!status || *status == not_found)
            break;
        if (*status != found)
            continue;
        const std::optional<double> x = Query("mark_x;", "=", answer_deadline),
                                    y = Query("mark_y;", "=", answer_deadline);
        return x && y ? std::optional(Truncate(Point{*x, *y})) : std::nullopt;
    }
    return std::nullopt;
}

bool CVX_VornDeviceKnkForce::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    if (!record_.project)
        return false;
    sheet.ForgetMarks();
    const CVX_VornCutterSettings& settings = GetSettings();
    const bool vertical = IsMatVertical();
    const auto turned = [&](Point way) { return vertical ? way : Point{way.y, -way.x}; }; // from the sheet to the page
    const auto on_page = [&, zero = cutter_->MapPoint({}, sheet)](Steps machine) {
        return turned(zero - ToPoint(machine));
    };

    // The corners of the sheet as it lies in the machine
    using Corner = Point CVX_VornRegMarks::Positions::*;
    using Page = CVX_VornRegMarks::Positions;
    const Corner top_left = vertical ? &Page::top_left : &Page::bottom_left;
    const Corner top_right = vertical ? &Page::top_right : &Page::top_left;
    const Corner bottom_left = vertical ? &Page::bottom_left : &Page::bottom_right;
    const Corner bottom_right = vertical ? &Page::bottom_right : &Page::top_right;

    // By so much the camera stands elsewhere than the machine believes.
    const Point shift = turned(ToPoint({settings.laser_offset_x - settings.default_laser_offset_x,
                                        settings.laser_offset_y - settings.default_laser_offset_y}));
    const Point miss = marks.measured.*bottom_right - marks.expected.*bottom_right;
    Page found;
    for (const auto& [corner, code] : {std::pair{bottom_right, 1}, {top_right, 0}, {top_left, 3}}) {
        const Steps near = Truncate(cutter_->MapPoint(marks.expected.*corner + miss, sheet));
        if (!Send("DETECT %d,%d,%d,%d;", {near.x, near.y, Truncate(marks.size / 25.4 * hpgl_steps_per_inch), code}))
            return false;
        const std::optional<Steps> at = WaitMarkStatus();
        if (!at)
            return false;
        found.*corner = on_page(*at) + shift;
    }
    found.*bottom_left = found.*bottom_right - (found.*top_right - found.*top_left);
    marks.measured = found;
    if (!LieAsPrinted(marks))
        return Fail(DeviceError::ScanFailed);
    ComputeCorrection(marks, *cutter_, *record_.project, sheet);
    return true;
}
