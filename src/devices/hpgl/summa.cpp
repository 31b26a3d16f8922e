#include "devices/hpgl/summa.h"

#include <utility>

using namespace hpgl;

// With a language that is neither, a job moves in DM/PL, and all other texts are HPGL.
Dialect CVX_VornDeviceSumma::GetDialect() const
{
    Dialect dialect = {
        .log = L"VORN_Summa.txt",
        .pace = AllInChunks(64, 20),
        .moves = {.texts = hpgl_mode_ ? hpgl_moves : dmpl_moves, .pierce_keeps_all = true, .writes = Writes::AtPenUp},
        .page_end = " PG;",
        .session = {.begin = "IN;PA;", .end_at_origin = " PU0,0;PG;", .end = " PG;"},
        .jogs = {.pointer_signs = {1, 1}},
        .cross = {.arm = 200},
        .test = {"IN;PA;SP0;", "PU0,100;", "PD0,101;", "PU0,0;", " PG;"},
        .origin = Dialect::MarkFrame,
    };
    if (GetSettings().command_language == CommandLanguage::Dmpl) {
        dialect.page_end = "U @ ";
        dialect.session = {.begin = ";:ECN A U ", .end_at_origin = " U0,0 U @;", .end = " U e @"};
        dialect.test = {";:ECN A U0,100 D0,101 U0,0 U e "};
    }
    return dialect;
}

bool CVX_VornDeviceSumma::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const Steps distances = GetMarkDistances(marks);
    const int32_t size = Truncate(marks.size * hpgl_steps_per_millimeter + 0.5);
    writer_.Clear();
    writer_.Append(marks.type == MarkLayout::FourOposXY ? "\x1B;@:SET SPECIAL_LOAD=OPOS_XY."
                                                        : "\x1B;@:SET SPECIAL_LOAD=OPOS.");
    writer_.Append("SET MARKER_X_DIS=%d.SET MARKER_Y_DIS=%d.SET MARKER_X_SIZE=%d.SET MARKER_Y_SIZE=%d."
                   "SET MARKER_X_N=2.LOAD_MARKERS.END.",
                   {distances.x, distances.y, size, size});
    return true;
}

bool CVX_VornDeviceSumma::WriteJobHeader()
{
    hpgl_mode_ = GetSettings().command_language == CommandLanguage::Hpgl;
    dialect_ = GetDialect();
    CVX_VornRegMarks* marks = cutter_->GetRegMarks();
    if (marks && IsPrintAndCut() && GetSettings().scan_options.Has(ScanOption::DuringJob))
        StartMarkScan(*marks, record_.sheet);
    return Send(hpgl_mode_ ? "IN;PA;P0;" : ";: ECN A P0 ");
}

void CVX_VornDeviceSumma::SelectAction(Action action)
{
    constexpr int32_t blade = 0, flex_cut_tool = 6;
    const bool flex_cut = action == Action::FlexCutSumma;
    if (flex_cut != (std::exchange(action_, action) == Action::FlexCutSumma))
        writer_.Append(hpgl_mode_ ? "P%d;" : "P%d ", {flex_cut ? flex_cut_tool : blade});
}

void CVX_VornDeviceSumma::SetSpeedForce(int32_t, int32_t down_speed, int32_t pressure)
{
    if (GetSettings().software_speed)
        Send(hpgl_mode_ ? "VS%d;FS%d;" : "V%d;BP%d;", {down_speed, pressure});
}

bool CVX_VornDeviceSumma::IsRepeatedPenUp(Steps machine) const
{
    return !hpgl_mode_ && last_pen_up_ == machine;
}
