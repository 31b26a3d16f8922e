#include "devices/hpgl/bascocut.h"

#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "geometry/units.h"

#include <algorithm>

using namespace hpgl;

static constexpr uint32_t chunk_pause = 20;

Dialect CVX_VornDeviceBascocut::GetDialect() const
{
    constexpr Text start = ";:H A L0 ECN U;";
    return {
        .log = L"VORN_Tenneth.txt",
        .test_log = L"VORN_CutLog.txt",
        .pace = AllInChunks(64, chunk_pause),
        .moves = {.texts = short_moves, .pierce_keeps_all = true, .writes = Writes::AtPenUp},
        .page_end = " U @;",
        .job = {.start = start},
        .session = {.begin = start, .end_at_origin = " U0,0 U @;", .end = " U @;"},
        .jogs = {.pointer_signs = {1, 1}},
        .cross = {.arm = 200},
        .test = {start, "U0,500;", "U0,0;", "U @;"},
        .origin = GetSettings().GetPrintCutMode() == PrintCutMode::Automatic ? Dialect::MarkFrame : Dialect::Machine,
    };
}

// A printer queue gets each move of a dialog at once, but a job as one document.
bool CVX_VornDeviceBascocut::OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress)
{
    if (!port_open_) {
        port_settings = GetSettings().port_settings;
        port_settings->job_per_write = true;
    }
    return CVX_VornDeviceHpgl::OpenForControl(project, progress);
}

bool CVX_VornDeviceBascocut::PrepareJob()
{
    if (!writer_.IsSaving()) {
        port_settings.reset();
        if (port_open_ && !connection_->ApplyPortSettings(GetSettings().port_settings))
            return Fail(DeviceError::Communication);
    }
    return CVX_VornDeviceHpgl::PrepareJob();
}

bool CVX_VornDeviceBascocut::WriteJobHeader() // each segment has its own
{
    const TransportKind kind = connection_->GetTransportKind();
    writer_.pace = AllInChunks(kind == TransportKind::UsbPrinter   ? 96
                               : kind == TransportKind::RawPrinter ? 480
                                                                   : 64,
                               chunk_pause);
    return true;
}

void CVX_VornDeviceBascocut::WriteJobBody()
{
    CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (IsPrintAndCut() && marks && marks->segment_marks_y)
        WriteSegments(*marks);
    else
        WriteSegment();
}

void CVX_VornDeviceBascocut::WriteSegment()
{
    CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (IsPrintAndCut() && marks && GetSettings().scan_options.Has(ScanOption::DuringJob))
        StartMarkScan(*marks, record_.sheet);
    if (Send(dialect_.job.start))
        OutputCommands();
}

// The window starts at the edge of the mat that goes in first, and moves along the material.
void CVX_VornDeviceBascocut::WriteSegments(CVX_VornRegMarks& marks)
{
    const int32_t count = marks.segment_mark_count + 1;
    if (count == 1 || marks.actual_segment_spacing <= 0)
        return WriteSegment();

    const bool vertical = IsMatVertical();
    const auto along = [&](double inches) {
        return vertical ? cutter_->DocToDeviceY(inches * InternalUnitsFactor)
                        : cutter_->DocToDeviceX(inches * InternalUnitsFactor);
    };
    const double across = record_.project->GetMatHeight() * InternalUnitsFactor;
    const double step = along(marks.actual_segment_spacing / 25.4);
    const double lowest = along(vertical ? marks.area.top : marks.area.left);
    const Steps origin = origin_;
    segment_step_ = Truncate(step);
    SetProgressRange(count);

    double high = along(record_.project->GetMatWidth());
    for (int32_t segment = 0; segment < count && !ShouldStop(); ++segment) {
        if (segment > 0 && !FinishTransportJob())
            break;
        const double low = std::max(high - step, lowest);
        segment_window_ = vertical ? Bounds{0, low, cutter_->DocToDeviceX(across), high}
                                   : Bounds{low, 0, high, cutter_->DocToDeviceY(across)};
        origin_ = origin;
        WriteSegment();
        high = low;
        start_offset_.x = Truncate(start_offset_.x - step);
        if (!IsCancelled())
            EndSegment();
    }
    EndLastSegment();
    Flush();
    segment_window_.reset();
    start_offset_ = {};
}

void CVX_VornDeviceBascocut::EndSegment()
{
    if (last_pen_down_) // or the search for the next marks would drag the blade
        LiftInPlace();
}

bool CVX_VornDeviceBascocut::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    Steps distances = GetMarkDistances(marks);
    if (segment_window_)
        distances.x = Truncate(IsMatVertical() ? segment_window_->Height() : segment_window_->Width());
    return Send(GetMarkSearch(), {distances.x, distances.y}) && Wait(2500);
}

Dialect CVX_VornDeviceTenneth::GetDialect() const
{
    Dialect dialect = CVX_VornDeviceBascocut::GetDialect();
    dialect.moves.drop_within = 0;
    return dialect;
}

void CVX_VornDeviceTenneth::EndSegment() // next to the first mark of the one that follows
{
    constexpr int32_t beside_mark = 200;
    PenUp(Steps{segment_step_ + beside_mark, beside_mark} - start_offset_);
    Send("PG;\n");
}

Dialect CVX_VornDeviceMyCut::GetDialect() const
{
    Dialect dialect = CVX_VornDeviceBascocut::GetDialect();
    dialect.log = L"VORN_MyCut.txt";
    dialect.moves.texts = hpgl_moves;
    dialect.moves.drop_within = 0;
    dialect.page_end = " PG;";
    dialect.job.start = dialect.session.begin = "IN;";
    dialect.session.SetEnds(" PU0,0;PG;", " PU;PG;");
    dialect.test = {"IN;", "PU0,500;", "PU0,0;", "PG;"};
    return dialect;
}
