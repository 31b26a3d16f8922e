#include "devices/hpgl/sensor_scan.h"

#include "cutting/marks/marks_correction.h"
#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "geometry/units.h"

#include <algorithm>

using namespace hpgl;

namespace {

constexpr uint32_t scan_deadline = 5 * 60'000;
constexpr uint32_t sheet_deadline = 60 * 60'000;

// The fields that are complete, each from its '!' to before its ';'. An empty one ends the reply.
std::vector<std::string_view> SplitFields(std::string_view reply)
{
    std::vector<std::string_view> fields;
    for (size_t end; (end = reply.find(';')) != std::string_view::npos; reply.remove_prefix(end + 1)) {
        const size_t start = std::min(reply.find('!'), end);
        fields.push_back(reply.substr(start, end - start));
        if (start == end)
            break;
    }
    return fields;
}

std::optional<Steps> ParseMarkReply(std::string_view field)
{
    if (field.size() < 4 || field[0] != '!' || field[2] != ':')
        return std::nullopt;
    return ParseNumberPair(field.substr(3));
}

// From the point, the distance at a right angle to the way to the other
Point Perpendicular(Point point, Point other, double distance)
{
    const Point direction = Normalized(other - point);
    return point + Point{-direction.y, direction.x} * distance;
}

} // namespace

bool SensorScanning::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const auto [x, y] = GetMarkDistances(marks);
    writer_.Append(GetScanCommand());
    return Send("SN1,1;!1:0,0;!2:%d,0;!3:0,%d;!4:%d,%d;", {x, y, x, y});
}

bool SensorScanning::ReadMarks(CVX_VornRegMarks& marks, SheetPlacement&)
{
    const auto points = Send(GetResultQuery()) ? ReadScanResult(4, 0) : std::nullopt;
    if (!points)
        return false;
    StoreFourMarks(*points, marks);
    return SortAsPrinted(marks) || Fail(DeviceError::ScanFailed);
}

std::optional<std::vector<Point>> SensorScanning::ReadScanResult(size_t mark_count, uint32_t pause)
{
    const auto has_failed = [](std::string_view reply) { return reply.find("FA") != std::string_view::npos; };
    const auto is_complete = [&](std::string_view reply) {
        const std::vector<std::string_view> fields = SplitFields(reply);
        return fields.size() > mark_count || (!fields.empty() && fields.back().empty()) || has_failed(reply) ||
               reply.find('@') != std::string_view::npos;
    };
    std::string reply;
    const bool complete = ReadReply(reply, {.deadline = scan_deadline, .pause = pause}, is_complete);
    if (!complete || has_failed(reply)) {
        Fail(complete ? DeviceError::ScanFailed : DeviceError::ScanNotFinished);
        return std::nullopt;
    }
    const std::vector<std::string_view> fields = SplitFields(reply);
    if (!record_.project || reply.find('@') != std::string::npos || fields.size() <= mark_count ||
        !fields[mark_count].starts_with("!OK"))
        return std::nullopt;

    const Point material =
        Point{record_.project->material_hu / 1000.0, record_.project->material_wu / 1000.0} * InternalUnitsFactor;
    const Point far = {cutter_->DocToDeviceX(material.x), cutter_->DocToDeviceY(material.y)};
    std::vector<Point> points;
    for (size_t i = 0; i < mark_count; ++i) {
        const std::optional<Steps> at = ParseMarkReply(fields[i]);
        if (!at)
            return std::nullopt;
        const Point point = IsMatVertical() ? Point{far.x - at->y, far.y - at->x} : Point{far.y - at->x, 1.0 * at->y};
        points.push_back(ToPoint(Truncate(point)));
    }
    return points;
}

void SensorScanning::StoreFourMarks(const std::vector<Point>& points, CVX_VornRegMarks& marks) const
{
    if (IsMatVertical())
        marks.measured = {points[2], points[1], points[3], points[0]};
    else
        marks.measured = {points[1], points[0], points[2], points[3]};
}

void SensorScanning::ShiftOriginByLaser()
{
    origin_ += {GetSettings().laser_offset_y, -GetSettings().laser_offset_x};
}

// Black Cat

using enum model_of::black_cat::Model;

Dialect CVX_VornDeviceBlackCatHpgl::GetDialect() const
{
    const int32_t model = cutter_->GetCurrentModel();
    const Text init = model == CougarPlus || model == CougarPro ? "CO;:H A L0 ECN U " : ";:H A L0 ECN U PA;";
    return {
        .pace = burst_of_64,
        .moves = {.texts = short_moves},
        .job = {.start = init},
        .session = {.begin = init,
                    .speed = "P1;US%d;",
                    .speed_level = model == Lynx ? 8 : 97,
                    .end_at_origin = "U0,0;!PG; ",
                    .end = "!PG; ",
                    .ends = Session::OnceAfterBegin,
                    .begun_by_jog = true},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 200, .bias = 500, .returns = true, .end = "U0,0;!PG;", .wait = 4000, .after_wait = init},
        .test = {init, "PU0,500;", "PU0,0;", " !PG;"},
        .terminator = ";",
    };
}

bool CVX_VornDeviceBlackCatHpgl::WriteJobHeader()
{
    writer_.Append(dialect_.job.start);
    return Send(GetSettings().software_speed ? "P1;US%d;VS%d;!FS%d;" : "", {tool_speed_, tool_speed_, tool_pressure_});
}

void CVX_VornDeviceBlackCatHpgl::ComputeOrigin()
{
    SensorScanning::ComputeOrigin();
    if (model_index_ == CougarPro && IsPrintAndCut())
        ShiftOriginByLaser();
}

Text CVX_VornDeviceBlackCatHpgl::GetScanCommand() const
{
    return model_index_ == CougarPro ? "CO TB;" : SensorScanning::GetScanCommand();
}

Text CVX_VornDeviceBlackCatHpgl::GetResultQuery() const
{
    return model_index_ == CougarPro ? "CO OZ;" : SensorScanning::GetResultQuery();
}

// Koala, and what Janome and the Foison printer have of it

Dialect PacedOverBluetooth::GetDialect() const
{
    return {
        .pace = {.threshold = 32},
        .moves = {.texts = {.up = "U%d,%d;", .down = "D%d,%d ", .next_down = ",%d,%d "}, .writes = Writes::AtPenUp},
        .job = {.start = GetSettings().software_speed ? ";:H A L0 ECN U P1;US%d;VS%d;!FS%d;" : dmpl_start},
        .session = {.begin = ";:H A L0 ECN U P1;",
                    .speed = "US%d;VS%d;",
                    .speed_mm = 500,
                    .end_at_origin = "U0,0;!PG; ",
                    .end = "!PG; ",
                    .ends = Session::OnceAfterBegin,
                    .begun_by_jog = true},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 100},
        .test = {dmpl_start, "PU0,500;", "PU0,0;", " !PG;"},
    };
}

bool PacedOverBluetooth::OpenConnection()
{
    head = {};
    paced_total_ = 0;
    // Pauses grow below speed 10. That of a new job isn't known yet: this is the last one's.
    paced_growth_ = std::max((19.0 - tool_speed_) / 9, 0.0);
    if (!SensorScanning::OpenConnection())
        return false;
    if (connection_->IsBluetoothLE())
        ApplyBluetoothLESettings();
    return true;
}

// "chunk;pause;", for users whose machine needs other values
void PacedOverBluetooth::ApplyBluetoothLESettings()
{
    CVX_FilePath file;
    file.CombineFolder(L"BLE.txt", GetAppFolderSet().data);
    const std::optional<std::string> text = ReadWholeFile(file.GetPath(), 4096);
    if (!text)
        return;
    paced_chunk_ = std::max(ParseLeadingNumber(*text), 1);
    if (const size_t separator = text->find(';'); separator != std::string::npos)
        paced_pause_ = std::clamp(ParseLeadingNumber(text->substr(separator + 1)), 0, 1000);
}

bool PacedOverBluetooth::WriteJobHeader()
{
    more_follows_ = true;
    const bool sent = SensorScanning::WriteJobHeader();
    more_follows_ = false;
    return sent;
}

void PacedOverBluetooth::WriteJobBody()
{
    more_follows_ = true;
    OutputCommands();
}

void PacedOverBluetooth::EndOfJobMove()
{
    SensorScanning::EndOfJobMove();
    more_follows_ = false;
    Flush();
}

bool PacedOverBluetooth::WriteBuffered(bool force)
{
    if (!connection_->IsBluetoothLE() || writer_.IsSaving())
        return SensorScanning::WriteBuffered(force);
    writer_.pace = {.chunk = paced_chunk_, .chunk_pause = paced_pause_, .keeps_rest = true};
    const bool sent = SensorScanning::WriteBuffered(force && !more_follows_);

    constexpr uint32_t longest_pause = 50;
    paced_pause_ = static_cast<uint32_t>(std::min(std::pow(paced_growth_, paced_total_), 1000.0)) + base_pause;
    paced_total_ = paced_pause_ > longest_pause ? 0 : paced_total_ + 0.01;
    return sent;
}

Dialect CVX_VornDeviceJanome::GetDialect() const
{
    Dialect dialect = PacedOverBluetooth::GetDialect();
    dialect.moves.x_negated = true;
    dialect.jogs = {.plus_x = {-1, 0}, .plus_y = {0, -1}, .pointer_signs = {1, 1}};
    return dialect;
}

// The Foison printer

Dialect CVX_VornDeviceFoisonPrinter::GetDialect() const
{
    Dialect dialect = PacedOverBluetooth::GetDialect();
    if (!GetSettings().software_speed)
        dialect.session.speed = {};
    if (const CVX_VornRegMarks* marks = cutter_->GetRegMarks();
        marks && marks->read_mode == CVX_VornRegMarks::ScanInJob)
        dialect.origin = Dialect::MarkFrame;
    return dialect;
}

void CVX_VornDeviceFoisonPrinter::WriteJobBody()
{
    PacedOverBluetooth::WriteJobBody();
    if (IsPrintAndCut() && !writer_.IsSaving() && !WaitForSheetDone() && !ShouldStop())
        Fail(DeviceError::ScanNotFinished);
}

void CVX_VornDeviceFoisonPrinter::EndOfJobMove()
{
    writer_.Append("SP1;");
    PacedOverBluetooth::EndOfJobMove();
}

bool CVX_VornDeviceFoisonPrinter::WaitForSheetDone()
{
    std::string reply;
    return ReadReply(reply, {.deadline = sheet_deadline, .pause = 100},
                     [](std::string_view text) { return text.size() >= 2; }) &&
           reply.find("SD") != std::string::npos;
}

bool CVX_VornDeviceFoisonPrinter::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    if (marks.type != MarkLayout::TwoBlBr)
        return PacedOverBluetooth::StartMarkScan(marks, sheet);
    sheet.ForgetMarks();
    return Send(":NB2;SN1,1;!1:0,0;!2:0,%d;", {GetMarkDistances(marks).y});
}

bool CVX_VornDeviceFoisonPrinter::ReadMarks(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    const bool two_marks = marks.type == MarkLayout::TwoBlBr;
    const auto points = ReadScanResult(two_marks ? 2 : 4, 200);
    if (!points)
        return false;
    if (two_marks)
        StoreTwoMarks((*points)[0], (*points)[1], marks);
    else
        StoreFourMarks(*points, marks);
    if (two_marks ? !LieAsPrinted(marks) : !SortAsPrinted(marks))
        return Fail(DeviceError::ScanFailed);
    ComputeCorrection(marks, *cutter_, *record_.project, sheet);
    return true;
}

// The other two complete the rectangle, at the scale that the measured ones have.
void CVX_VornDeviceFoisonPrinter::StoreTwoMarks(Point first, Point second, CVX_VornRegMarks& marks) const
{
    const CVX_VornRegMarks::Positions& expected = marks.expected;
    const double width = Distance(expected.top_left, expected.top_right);
    const double height = Distance(expected.top_right, expected.bottom_right);
    const double measured = Distance(first, second);
    const double ratio = IsMatVertical() ? height / std::max(width, 1.0) : width / std::max(height, 1.0);
    const Point third = Perpendicular(first, second, measured * ratio);
    const Point fourth = Perpendicular(third, first, measured);
    if (IsMatVertical())
        marks.measured = {fourth, third, second, first};
    else
        marks.measured = {third, first, fourth, second};
}
