#include "devices/hpgl/roland.h"

#include <utility>

using namespace hpgl;

namespace {

constexpr uint32_t header_pause = 100;
constexpr Text job_language = "\x1B"
                              "E\x1B%-12345X@PJL";

} // namespace

Dialect CammGl::GetDialect() const
{
    return {
        .moves = {.texts = hpgl_moves},
        .page_end = {},
        .session = {.begin = "IN;PA;"},
        .jogs = {.plus_x = {0, 1}, .plus_y = {-1, 0}},
    };
}

bool CammGl::PrepareJob()
{
    return cutter_->GetRegMarks() ? CVX_VornDeviceHpgl::PrepareJob() : Fail(DeviceError::Failed);
}

void CammGl::ApplyPointerOffset()
{
    const Bounds& frame = cutter_->GetRegMarks()->area;
    const CVX_VornCutterSettings& settings = GetSettings();
    origin_ = Truncate(-cutter_->MapPoint({settings.steps_per_inch_x * (IsMatVertical() ? frame.left : frame.right),
                                           settings.steps_per_inch_y * frame.bottom},
                                          record_.sheet));
}

std::string CammGl::GetCropMarkCommand(int32_t count) const
{
    const CVX_VornRegMarks& marks = *cutter_->GetRegMarks();
    if (!marks.shown)
        return {};
    const auto to_steps = [&](double x, double y) {
        return Truncate(Point{x * GetSettings().steps_per_inch_x, y * GetSettings().steps_per_inch_y});
    };
    const double radius = marks.size / 25.4 * 0.5;
    const Steps radii = to_steps(radius, radius);
    Steps frame = to_steps(marks.area.Width() - 2 * radius, marks.area.Height() - 2 * radius);
    if (!IsMatVertical())
        std::swap(frame.x, frame.y);
    return FormatCommand(" DO CROPMARK %d,%d,%d,%d,%d\n@PJL", {radii.x, radii.y, frame.x, frame.y, count});
}

// Gerber

Dialect CVX_VornDeviceGerber::GetDialect() const
{
    Dialect dialect = CammGl::GetDialect();
    dialect.log = L"VORN_Gerber.txt";
    dialect.pace = {.chunk = 64, .final_pause = 20};
    dialect.job.start = GetSettings().software_speed ? "IN;US%d;VS%d;PA;" : "IN;PA;";
    dialect.test = {"IN;PA;", "PU2000,0;", "PU0,0;", "!PG0;"};
    return dialect;
}

bool CVX_VornDeviceGerber::WriteJobHeader()
{
    writer_.Append(job_language);
    writer_.Append(GetCropMarkCommand(3));
    Send(" ENTER LANGUAGE = CAMMGL3\n\x03;");
    Wait(header_pause);
    return CammGl::WriteJobHeader();
}

// Roland

Dialect CVX_VornDeviceRoland::GetDialect() const
{
    Dialect dialect = CammGl::GetDialect();
    dialect.log = L"VORN_Roland.txt";
    dialect.pace = InChunks(2048);
    dialect.moves.writes = Writes::Collected;
    dialect.moves.swapped = cutter_->GetCurrentModel() == model_of::roland::Stika;
    dialect.test = {"IN;PA;", dialect.moves.swapped ? "PU0,2000;" : "PU2000,0;", "PU0,0;", "!PG;"};
    return dialect;
}

bool CVX_VornDeviceRoland::WriteJobHeader()
{
    last_speed_ = last_pressure_ = last_offset_ = -1;
    writer_.Append(job_language);
    writer_.Append(" RESET\n@PJL");
    writer_.Append(GetCropMarkCommand(cutter_->GetRegMarks()->type == MarkLayout::Four ? 4 : 3));
    if (GetSettings().capabilities.Has(Capability::PressureSlider))
        writer_.Append(" SET CAMMGL3=!FS,ON\n@PJL");
    Send(" ENTER LANGUAGE=CAMMGL3\n");
    Wait(header_pause);

    if (!GetSettings().software_speed)
        return Send("IN;PA;");
    if (model_index_ == model_of::roland::Stika) // its speeds are tenths
        return Send("IN;VS%d.%d;PA;", {tool_speed_ / 10, tool_speed_ % 10});
    return Send("IN;VS%d;PA;", {tool_speed_});
}

void CVX_VornDeviceRoland::WriteJobBody()
{
    OutputCommands();
    Send("\x1B%-12345X@PJL RESET\n@PJL ENTER LANGUAGE=RESET\n");
}

void CVX_VornDeviceRoland::AppendChange(Text text, int32_t value, int32_t& last)
{
    if (std::exchange(last, value) != value)
        writer_.Append(text, {value});
}

void CVX_VornDeviceRoland::SelectAction(Action action)
{
    action_ = action;
    if (action == Action::Draw) {
        writer_.Append("!ST0;");
        last_offset_ = -1;
    }
}

void CVX_VornDeviceRoland::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    const bool is_pen = tool.GetHolderKind() == HolderKind::Pen;
    if (action_ == Action::Cut || !is_pen) { // a blade may draw too
        const double micrometers = is_pen ? 0 : tool.offset / hpgl_steps_per_inch * 25.4 * 1000;
        AppendChange("!ST1,%d;", Truncate(micrometers + 0.5), last_offset_);
    }
    if (GetSettings().software_speed) {
        AppendChange("VS%d;", tool.speed, last_speed_);
        AppendChange("!FS%d;", tool.pressure, last_pressure_);
    }
}
