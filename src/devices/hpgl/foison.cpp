#include "devices/hpgl/foison.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_settings.h"

#include <algorithm>
#include <numbers>

using namespace hpgl;

static constexpr Text foison_start = ";:H A L0 ECN U PA;";

Dialect CVX_VornDeviceFoison::GetDialect() const
{
    return {
        .pace = AllInChunks(64, 10),
        .moves = {.texts = short_moves, .pierce_keeps_all = true},
        .job = {.start = foison_start},
        .session = {.begin = foison_start,
                    .speed = "P1;US%d;",
                    .speed_mm = 500,
                    .end_at_origin = "U0,0;!PG; ",
                    .end = "!PG; ",
                    .ends = Session::OnceAfterBegin,
                    .begun_by_jog = true},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 200, .end = "U0,0;!PG;", .wait = 2000, .after_wait = foison_start},
        .test = {foison_start, "PU0,500;", "PU0,0;", " !PG;"},
        .terminator = ";",
    };
}

bool CVX_VornDeviceFoison::WriteJobHeader()
{
    writer_.Append(dialect_.job.start);
    SendMachineMode();
    if (!Send(GetSettings().software_speed ? GetSpeedForceText() : "", {tool_speed_, tool_speed_, tool_pressure_}))
        return false;
    SyncMachineSettings(); // a machine that doesn't answer cuts with the values that it has
    return true;
}

void CVX_VornDeviceFoison::ComputeOrigin()
{
    SensorScanning::ComputeOrigin();
    if (cutter_->brand.id == Brand::Foison && model_index_ == model_of::foison::CxPro && IsPrintAndCut())
        ShiftOriginByLaser();
}

// KNK

using enum model_of::knk::Model;

Dialect CVX_VornDeviceKnk::GetDialect() const
{
    const int32_t model = cutter_->GetCurrentModel();
    Dialect dialect = CVX_VornDeviceFoison::GetDialect();
    dialect.moves.drop_within = 0;
    dialect.page_end = " !PG;";
    dialect.session.speed = "P1;US%d;VS%d;";
    dialect.cross.after_wait = "US%d;VS%d;";
    if (model == MaxxAir) {
        dialect.job.start = "MX;PN1;PA;SLF;";
    } else if (model == XL) {
        dialect.job.start = "IN;PA;";
        dialect.moves.texts = hpgl_moves;
        dialect.page_end = "@;";
        dialect.cross.after_wait = {};
    } else if (model == Zing || model == ZingAir) {
        dialect.job.start = "ZG;PN1;PA;SLF;";
        dialect.session.speed = "P1;US%d;VS%d;SLN;";
        dialect.session.speed_mm = 0;
        dialect.session.speed_level = model == Zing ? 11 : 17;
        dialect.cross.after_wait = "US%d;VS%d;SLN;";
    }
    dialect.session.begin = dialect.job.start;
    dialect.test = {dialect.job.start, "US14;", "PU0,500;", "PU0,0;", dialect.page_end};
    return dialect;
}

bool CVX_VornDeviceKnk::HasLaser() const
{
    return model_index_ == Zing || model_index_ == ZingAir;
}

Text CVX_VornDeviceKnk::GetSpeedForceText() const
{
    return model_index_ == XL ? "" : CVX_VornDeviceFoison::GetSpeedForceText();
}

void CVX_VornDeviceKnk::AppendWayHome()
{
    writer_.Append(dialect_.moves.texts.up, {0, 0});
}

void CVX_VornDeviceKnk::WriteSessionEnd(Flags<SessionEnd> flags)
{
    if (HasLaser())
        writer_.Append("SLF;");
    if (flags.Has(SessionEnd::ReturnToOrigin))
        AppendWayHome();
    PageEnd();
}

bool CVX_VornDeviceKnk::DrawCalibrationCross()
{
    CutCross();
    AppendWayHome();
    PageEnd();
    if (!Flush())
        return false;
    constexpr int32_t speed_home = 300; // millimeters a second
    WaitForTravelHome(Length(ToPoint(cross_center)) * 1.2, cutter_->DeviceToSpeed(speed_home), 4000);
    const Session& session = dialect_.session;
    const int32_t speed = session.speed_mm ? cutter_->DeviceToSpeed(session.speed_mm) : session.speed_level;
    writer_.Append(session.begin);
    return Send(dialect_.cross.after_wait, {speed, speed});
}

// The Zing Orbit

using OrbitMode = CutterValues::OrbitMode;

Dialect CVX_VornDeviceKnkOrbit::GetDialect() const
{
    Dialect dialect = CVX_VornDeviceFoison::GetDialect();
    dialect.pace = {.chunk = 64, .final_pause = 10, .threshold = 65};
    dialect.moves.drop_within = 0;
    dialect.moves.writes = Writes::AtPenUp;
    dialect.page_end = "@;";
    dialect.job.start = dialect.session.begin = {};
    dialect.session.speed = "US%d;VS%d;";
    dialect.session.SetEnds("U0,0;@;", "@;");
    dialect.test = {"US14;", "U0,500;", "U0,0;@;", "@;"};
    return dialect;
}

const CVX_VornCutterSettings_KnkOrbit& CVX_VornDeviceKnkOrbit::GetOrbit() const
{
    return dynamic_cast<const CVX_VornCutterSettings_KnkOrbit&>(GetSettings());
}

bool CVX_VornDeviceKnkOrbit::PrepareJob()
{
    if (choices.orbit != OrbitMode::Normal && !(GetOrbit().diameter > 0))
        return Fail(DeviceError::Failed);
    return CVX_VornDeviceFoison::PrepareJob();
}

void CVX_VornDeviceKnkOrbit::SendMachineMode()
{
    writer_.Append("MODE%d;MEN%d;", {choices.orbit == OrbitMode::Cylinder ? 2 : 1, GetOrbit().motor_enabled});
}

void CVX_VornDeviceKnkOrbit::SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure)
{
    if (GetSettings().software_speed)
        Send(GetSpeedForceText(), {up_speed, down_speed, pressure});
}

Steps CVX_VornDeviceKnkOrbit::ToMachine(Steps point) const
{
    constexpr double steps_per_radian = 12'200 / (2 * std::numbers::pi);
    constexpr int32_t reach = 900; // to either side of the top of a ball
    Steps machine = CVX_VornDeviceFoison::ToMachine(point);
    const auto& orbit = GetOrbit();
    if (choices.orbit == OrbitMode::Normal || !(orbit.diameter > 0))
        return machine;
    machine.x = Truncate(machine.x / (orbit.diameter * 0.5 * hpgl_steps_per_inch) * steps_per_radian);
    if (choices.orbit == OrbitMode::Orbit)
        machine.y = std::clamp(machine.y, -reach, reach);
    return machine;
}

void CVX_VornDeviceKnkOrbit::ComputeOrigin()
{
    origin_ = {};
    const Bounds bounds = GetJobBounds();
    const Point first = cutter_->MapPoint({bounds.left, bounds.top}, record_.sheet);
    const Point second = cutter_->MapPoint({bounds.right, bounds.bottom}, record_.sheet);
    const Point half = Point{std::abs(second.x - first.x), std::abs(second.y - first.y)} / 2;
    const Point corner = {second.x, IsMatVertical() ? second.y : first.y};
    if (choices.orbit == OrbitMode::Orbit)
        origin_ = RoundHalfAway(-corner - half);
    else if (choices.place == CutMode::Origin)
        origin_ = -RoundHalfAway(corner);
    else if (choices.place == CutMode::Center)
        origin_ = RoundHalfAway(-ToPoint(RoundHalfAway(corner)) - half);
    ComputeCopiesLayout();
}

bool CVX_VornDeviceKnkOrbit::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const auto [x, y] = GetMarkDistances(marks);
    return Send("MARKA0,0;MARKB%d,0;MARKC%d,%d;MARKD0,%d;CT1;", {x, x, y, y});
}

// "RCMD=20,y,x;"
std::optional<Steps> CVX_VornDeviceKnkOrbit::ReadCalibration()
{
    constexpr Text key = "RCMD=20,";
    if (!Send("CMD:20;"))
        return std::nullopt;
    std::string reply;
    for (int read = 0; read < 10 && reply.find(';') == std::string::npos; ++read) {
        if (!Wait(20) || !ReadSome(reply, 32))
            break;
    }
    const size_t start = reply.find(key);
    if (reply.find(';', start) == std::string::npos)
        return std::nullopt;
    const std::optional<Steps> pair = ParseNumberPair(Text(reply).substr(start + key.size()));
    return pair ? std::optional(Steps{pair->y, pair->x}) : std::nullopt;
}

bool CVX_VornDeviceKnkOrbit::SyncMachineSettings()
{
    const auto& orbit = GetOrbit();
    if (!orbit.calibration.pending || writer_.IsSaving())
        return true;
    const Steps wanted = {orbit.calibration.x, orbit.calibration.y};
    const std::optional<Steps> kept = ReadCalibration();
    return kept && (*kept == wanted || WriteCalibration(wanted));
}

bool CVX_VornDeviceKnkOrbit::LoadFirmwareFile(const CVX_FilePath& path)
{
    firmware_ = ReadFirmware(path);
    return firmware_.has_value();
}

// One read, without the status bytes of the USB chip and without padding
bool CVX_VornDeviceKnkOrbit::ReadFirmwareReply(std::string& reply, std::string_view wanted)
{
    std::string bytes;
    ReadSome(bytes, 32);
    if (bytes.starts_with("\x11\x60"))
        bytes.erase(0, 2);
    std::erase(bytes, '\0');
    return (reply += bytes).find(wanted) != std::string::npos;
}

bool CVX_VornDeviceKnkOrbit::UploadFirmware()
{
    if (!firmware_)
        return false;
    std::string reply;
    bool ready = false;
    for (int attempt = 0; attempt < Firmware::attempts && !ready; ++attempt) {
        if (!SendAtPace(firmware_->opener, one_write) || !Wait(20))
            return false;
        ready = ReadFirmwareReply(reply, Firmware::ready_reply);
    }
    if (!ready || !SendAtPace(firmware_->program, AllInChunks(64, 10)))
        return false;
    reply.clear();
    for (int read = 0; read < 200 && !IsCancelled(); ++read) {
        if (ReadFirmwareReply(reply, Firmware::done_reply))
            return true;
    }
    return false;
}

// Silver Bullet

static constexpr int32_t silver_bullet_speed = 300; // millimeters a second, in dialogs

Dialect CVX_VornDeviceSilverBullet::GetDialect() const
{
    const bool platinum = cutter_->GetCurrentModel() == model_of::silver_bullet::PlatinumPro;
    const Text init = platinum ? "IN;PA;" : foison_start;
    return {
        .log = L"VORN_SilverBullet.txt",
        .test_log = L"VORN_SilverBullet.txt",
        .pace = burst_of_64,
        .moves = {.texts = short_moves, .drop_within = 0, .pierce_keeps_all = true},
        .job = {.start = init},
        .session = {.begin = init,
                    .speed = "US%d;",
                    .speed_mm = silver_bullet_speed,
                    .end_at_origin = platinum ? "SP1;U0,0;!PG;" : "U0,0;!PG; ",
                    .end = "!PG; "},
        .jogs = {.pointer_signs = {platinum ? -1 : 1, -1}},
        .cross = {.arm = 200, .end = "U0,0;!PG;", .wait = 4000, .after_wait = init},
        .test = {init, "PU0,500;", "PU0,0;", " !PG;"},
        .terminator = ";",
    };
}

bool CVX_VornDeviceSilverBullet::DrawCalibrationCross()
{
    tool_speed_ = cutter_->DeviceToSpeed(silver_bullet_speed);
    return CVX_VornDeviceHpgl::DrawCalibrationCross();
}

void CVX_VornDeviceSilverBullet::SetSpeedForce(int32_t up_speed, int32_t down_speed, int32_t pressure)
{
    if (GetSettings().software_speed)
        Send("US%d;VS%d;!FS%d;", {up_speed, down_speed, pressure});
}

void CVX_VornDeviceSilverBullet::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    if (model_index_ != model_of::silver_bullet::PlatinumPro) // the others have one holder
        return;
    if (last_pen_down_)
        writer_.Append(short_moves.up, {last_pen_down_->x, last_pen_down_->y});
    current_holder_ = tool.holder;
    Send("SP%d;", {current_holder_ + 1});
}

void CVX_VornDeviceSilverBullet::EndOfJobMove()
{
    if (const auto* first_tool = GetSettings().GetCutTool(0); first_tool && (current_holder_ != 0 || IsCancelled()))
        ApplyCutToolData(*first_tool);
    CVX_VornDeviceHpgl::EndOfJobMove();
}
