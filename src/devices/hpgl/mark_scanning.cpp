#include "devices/hpgl/mark_scanning.h"

#include "cutting/marks/marks_correction.h"
#include "devices/connections/connection.h"
#include "devices/hpgl/edge_search.h"
#include "devices/hpgl/sign_cutters.h"

using namespace hpgl;

// The search along the edges

bool EdgeScanning::SearchMarks(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    search_ = Search::Failed;
    marks.measured = {};
    EdgeSearch search([&](Steps from, Steps to) { return SendEdgeScan(from, to, marks.sensitivity); },
                      marks.size / 25.4 * GetSettings().steps_per_inch_x, marks.thickness * hpgl_steps_per_millimeter);
    const std::optional<EdgeSearch::Corners> found = search.SearchMarks(GetMarkDistances(marks));
    if (!found || !record_.project)
        return false;

    if (IsMatVertical()) {
        const auto on_page = [&](Point at) { return marks.expected.bottom_right - Point{at.y, at.x}; };
        marks.measured = {on_page(found->c), on_page(found->b), on_page(found->d), on_page(found->a)};
    } else {
        const auto on_page = [&](Point at) { return marks.expected.top_right + Point{-at.x, at.y}; };
        marks.measured = {on_page(found->b), on_page(found->a), on_page(found->c), on_page(found->d)};
    }
    if (!LieAsPrinted(marks))
        return false;
    ComputeCorrection(marks, *cutter_, *record_.project, sheet);
    search_ = Search::Measured;
    return true;
}

std::optional<Steps> EdgeScanning::SendEdgeScan(Steps from, Steps to, int32_t sensitivity)
{
    if (Wait(20) && Send("MK%d,%d,%d,%d,%d;MS;", {from.x, from.y, to.x, to.y, sensitivity}) && Wait(20))
        return ReadEdgeReply();
    return std::nullopt;
}

// "MROK x,y;"
std::optional<Steps> EdgeScanning::ReadEdgeReply()
{
    constexpr size_t longest = 63;
    std::string reply;
    for (int empty_reads = 0; empty_reads < 6 && reply.find(';') == std::string::npos;) {
        const size_t before = reply.size();
        if (before > longest || IsCancelled() || !ReadSome(reply, 64))
            return std::nullopt;
        empty_reads += reply.size() == before;
    }
    reply = reply.substr(0, reply.find(';'));
    const size_t key = reply.find("MROK");
    if (key == std::string::npos || reply.size() < key + 8)
        return std::nullopt;
    return ParseNumberPair(std::string_view(reply).substr(key + 4));
}

bool EdgeScanning::LeaveSearchToMachine(bool sent)
{
    search_ = sent ? Search::None : Search::Failed;
    return sent;
}

// The search began where the first mark was expected; by how much it lies elsewhere is part of the correction.
void EdgeScanning::StartFromMeasuredMark()
{
    if (const CVX_VornRegMarks* marks = cutter_->GetRegMarks()) {
        const Point start = IsMatVertical() ? marks->expected.bottom_right : marks->expected.top_right;
        origin_ = search_ == Search::Measured ? RoundHalfAway(-cutter_->MapPoint(start, record_.sheet))
                                              : GetMarkFrameOrigin(*marks);
    }
    origin_ -= {GetSettings().laser_offset_y, GetSettings().laser_offset_x};
}

// Copam

Dialect CVX_VornDeviceCopam::GetDialect() const
{
    Dialect dialect = ArtSign(*cutter_);
    dialect.log = L"VORN_Copam.txt";
    dialect.pace = InChunks(32);
    dialect.moves.clamped = true;
    dialect.job.pace = InChunks(64);
    dialect.session.SetEnds("PU0,0;PG;", "PG;");
    dialect.test = {"IN;PA;PU;", "PU0,500;", "PU0,0;PG;"};
    return dialect;
}

bool CVX_VornDeviceCopam::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const Steps distances = GetMarkDistances(marks);
    return LeaveSearchToMachine(SendMarkDistances({distances.y, distances.x}));
}

// USCutter

namespace {

using enum model_of::uscutter::Model;

// Starts in DM/PL, and goes on in HPGL.
void SpeakMixed(Dialect& dialect)
{
    dialect.job.start = dialect.session.begin = dmpl_start;
    dialect.job.end_in_place = "!PG;";
    dialect.job.end_with_move = {};
    dialect.session.SetEnds("U0,0;!PG; ", "!PG; ", "!PG;");
    dialect.cross.returns = true;
    dialect.test = {dmpl_start, "PU0,500;", "PU0,0;", " !PG;"};
}

Dialect SpeakDmpl(const CVX_VornCutter& cutter)
{
    Dialect dialect = PixMax(cutter);
    dialect.moves.clamped = true;
    return dialect;
}

} // namespace

Dialect CVX_VornDeviceUSCutter::GetDialect() const
{
    Dialect dialect = CVX_VornDeviceCopam::GetDialect();
    dialect.log = L"VORN_USCutter.txt";
    switch (cutter_->GetCurrentModel()) {
    case Copam: break;
    case model_of::uscutter::Secabo:
    case Titan:
    case Titan2:
    case Titan3:
    case Titan3SE: dialect.job.writes = Writes::Collected; break;
    case LaserPoint2:
    case SC:
    case ZenCut: SpeakMixed(dialect); break;
    case SC2:
        SpeakMixed(dialect);
        dialect.moves.texts = short_moves;
        dialect.job.start = "IN;PA;";
        dialect.job.pace = InChunks(1024, 0);
        dialect.job.writes = Writes::Collected;
        dialect.job.end_in_place = "@;";
        dialect.session.SetEnds("U0,0;@; ", "@; ", "@;");
        dialect.test = {"IN;PA;", "U0,500;", "U0,0;", "@;"};
        break;
    case TC:
        SpeakMixed(dialect);
        dialect.session.begin = {};
        dialect.session.end_pause = 0;
        dialect.cross.end = "!PG;";
        dialect.test = {dmpl_start, " PU0,500;", " PU0,0;", " !PG;"};
        break;
    case LaserPoint1:
        dialect = SpeakDmpl(*cutter_);
        dialect.test[0] = dmpl_start;
        break;
    case LaserPoint3:
        dialect = SpeakDmpl(*cutter_);
        dialect.job.start = "IN;PA;";
        dialect.job.pace = InChunks(1024);
        dialect.job.writes = Writes::Collected;
        dialect.origin = Dialect::MarkFrame;
        break;
    default: dialect = SpeakDmpl(*cutter_);
    }
    return dialect;
}

bool CVX_VornDeviceUSCutter::WriteJobHeader()
{
    CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (model_index_ == LaserPoint3 && IsPrintAndCut() && marks && !StartMarkScan(*marks, record_.sheet))
        return false;
    return CVX_VornDeviceCopam::WriteJobHeader();
}

bool CVX_VornDeviceUSCutter::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    const bool led = model_index_ == Titan3 || model_index_ == Titan3SE;
    return led ? SearchMarks(marks, sheet) : CVX_VornDeviceCopam::StartMarkScan(marks, sheet);
}

void CVX_VornDeviceUSCutter::ApplyPointerOffset()
{
    if (model_index_ == Titan3 || model_index_ == Titan3SE)
        StartFromMeasuredMark();
    else
        CVX_VornDeviceCopam::ApplyPointerOffset();
}

void CVX_VornDeviceUSCutter::BeginSession()
{
    CVX_VornDeviceCopam::BeginSession();
    if (model_index_ != LaserPoint1)
        return;
    Send("U0,0 ");
    for (int i = 0; i < 10; ++i)
        Send("U0,100 ");
    Send("U0,0 ");
}

void CVX_VornDeviceUSCutter::WriteSessionEnd(Flags<SessionEnd> flags)
{
    if (model_index_ != TC)
        CVX_VornDeviceCopam::WriteSessionEnd(flags);
    else if (flags.Has(SessionEnd::ReturnToOrigin))
        RelativeMove({});
}

void CVX_VornDeviceUSCutter::MoveHeadTo(Steps point)
{
    if (model_index_ == TC)
        RelativeMove(point);
    else
        CVX_VornDeviceCopam::MoveHeadTo(point);
}

// Each move is a page of its own, which starts where the last one ended.
void CVX_VornDeviceUSCutter::RelativeMove(Steps point)
{
    const Steps way = point - head + origin_ + copy_offset_;
    if (Send(dmpl_start) && Send(hpgl_moves.up, {way.x, way.y}) && Send("!PG;"))
        head = point;
}

bool CVX_VornDeviceUSCutter::DrawCalibrationCross()
{
    return (model_index_ != TC || Send(dmpl_start)) && CVX_VornDeviceCopam::DrawCalibrationCross();
}

// CrocCut and Saga

static Dialect CrocCutStartingWith(Text init)
{
    return {
        .log = L"VORN_Saga.txt",
        .pace = InChunks(32),
        .moves = {.texts = hpgl_moves, .drop_within = 1},
        .job = {.start = init, .pause = 2000, .pace = InChunks(64), .writes = Writes::Collected},
        .session = {.begin = init,
                    .speed = "P1;US%d;",
                    .speed_mm = 500,
                    .end_at_origin = "U0,0;!PG; ",
                    .end = "!PG; ",
                    .end_kept = "!PG;",
                    .keeps_position = true,
                    .end_pause = 1000,
                    .ends = Session::OnceAfterBegin,
                    .begun_by_jog = true},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 200, .end = "U0,0;!PG;", .wait = 2000, .after_wait = init},
        .test = {init, "PU0,500;", "PU0,0;", " !PG;"},
        .origin = Dialect::Pointer,
    };
}

Dialect CVX_VornDeviceCrocCut::GetDialect() const
{
    return CrocCutStartingWith(cutter_->GetCurrentModel() == model_of::saga::Arms ? "IN;" : dmpl_start);
}

void CVX_VornDeviceCrocCut::ApplyPointerOffset()
{
    if (model_index_ == model_of::saga::Arms) // the one with a sensor
        StartFromMeasuredMark();
    else
        EdgeScanning::ApplyPointerOffset();
}

Dialect CVX_VornDeviceSaga::GetDialect() const
{
    Dialect dialect =
        CrocCutStartingWith(GetSettings().GetPrintCutMode() == PrintCutMode::Automatic ? "IN;" : ";:H A L0 ECN;");
    dialect.log_of_brand = true;
    dialect.pace = InChunks(64);
    dialect.moves.writes = Writes::Collected;
    return dialect;
}

bool CVX_VornDeviceSaga::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    const bool by_itself = connection_->GetTransportKind() == TransportKind::Tcp;
    marks.SetType(by_itself ? MarkLayout::Four : MarkLayout::TwoTlBr);
    return by_itself ? LeaveSearchToMachine(SendMarkSearchBlock(marks)) : SearchMarks(marks, sheet);
}

bool CVX_VornDeviceSaga::SendMarkSearchBlock(const CVX_VornRegMarks& marks)
{
    const int32_t per_inch = GetSettings().steps_per_inch;
    Steps frame = Truncate(Point{marks.area.Width(), marks.area.Height()} * per_inch);
    if (IsMatVertical())
        std::swap(frame.x, frame.y);
    writer_.pace = InChunks(1024);
    return Send("TB99;TB57,1,1;TB59,0,0;TB50,0;TB51,%d;TB52,2;TB53,%d;TB54,0,0;TB55,1;TB24,%d,%d;TB99;",
                {Truncate(marks.size / mark_millimeters_per_inch * per_inch),
                 Truncate(marks.thickness / mark_millimeters_per_inch * per_inch), frame.x, frame.y});
}
