#include "devices/hpgl/gcc.h"

#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "cutting/marks/marks_layout.h"
#include "devices/connections/connection.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "platform/system/format.h"

using namespace hpgl;

namespace {

using enum model_of::gcc::Model;

constexpr double speed_per_level = 3, pressure_per_level = 5; // centimeters a second, and grams

bool HasFlexCut(int32_t model)
{
    return model == JaguarV || model == JaguarVLX || model == PumaIVLX || model == RXII || model == RXIICR;
}

bool IsFramed(int32_t model) // by ".H1:" and ".H0:"
{
    return HasFlexCut(model) || model == PumaIV;
}

} // namespace

Dialect GccFamily::GetDialect() const
{
    return {
        .pace = InChunks(32),
        .moves = {.texts = hpgl_moves, .drop_within = keep_all, .writes = Writes::Collected},
        .page_end = "PG;",
        .session = {.begin = "IN;PA;SP0;",
                    .end_at_origin = "PU0,0;NR;",
                    .end = "NR;",
                    .ends = Session::OnceAfterBegin,
                    .begun_by_jog = true},
        .jogs = {.plus_x = {-1, 0}, .plus_y = {0, -1}},
    };
}

void GccFamily::BeginSession()
{
    writer_.Append(GetPrefix());
    CVX_VornDeviceHpgl::BeginSession();
    Send("VS15;");
}

bool GccFamily::PrepareJob()
{
    if (CVX_VornRegMarks* marks = cutter_->GetRegMarks(); marks && writer_.IsSaving() && IsPrintAndCut())
        StartMarkScan(*marks, record_.sheet);
    return CVX_VornDeviceHpgl::PrepareJob();
}

bool GccFamily::WriteJobHeader()
{
    writer_.pace = InChunks(connection_->GetTransportKind() == TransportKind::AirPrint ? 32 : 65'536);
    if (IsPrintAndCut()) {
        Flush(); // the mark search, with its prefix
    } else {
        writer_.Clear();
        if (!writer_.IsSaving() || PrefixesFiles())
            writer_.Append(GetPrefix());
    }
    writer_.Append("IN;PA;");
    AppendJobOptions();
    return Send("AB;");
}

void GccFamily::SetSpeedForce(int32_t, int32_t down_speed, int32_t pressure)
{
    if (GetSettings().software_speed)
        Send("VS%d;FS%d;", {Truncate(down_speed * speed_per_level), Truncate(pressure * pressure_per_level)});
}

void GccFamily::AppendToolOptions(const CVX_VornCutterSettingsToolData* tool)
{
    if (tool)
        writer_.Append(GetSettings().GetAccelerationCommand(*tool) + GetSettings().GetToolOffsetCommand(*tool));
}

bool GccFamily::NeedsFirstTool(Action next) const
{
    return (next == Action::Cut || next == Action::Draw) &&
           (action_ == Action::None || action_ == Action::FlexCutGcc || action_ == Action::Creasing);
}

void GccFamily::AppendMarkSearch(const CVX_VornRegMarks& marks)
{
    const Steps distances = GetMarkDistances(marks);
    writer_.Append(GetPrefix());
    if (marks.segment_marks_x || marks.segment_marks_y) {
        const Point units = Point{marks.segment_spacing_x, marks.segment_spacing_y} / 25.4 * InternalUnitsFactor;
        const Steps spacing = Truncate(Point{cutter_->DocToDeviceX(units.x), cutter_->DocToDeviceY(units.y)});
        writer_.Append("\x1B.D2;%d;%d;%d;%d:", {distances.x, distances.y, spacing.y, spacing.x});
    }
    writer_.Append("\x1B.D4;0;0;%d:", {Truncate(GetSettings().steps_per_inch_x * marks.size / 25.4)});
    writer_.Append("\x1B.D1;%d;%d:", {distances.x, distances.y});
}

// A cross in a square
bool GccFamily::CutTestPattern(const CVX_VornCutterSettingsToolData* tool, int32_t passes)
{
    writer_.Append(GetPrefix());
    writer_.Append("IN;PA;SP0;");
    if (tool) {
        TakeToolValues(tool);
        AppendToolOptions(tool);
        writer_.Append("VS%d;FS%d;",
                       {Truncate(tool_speed_ * speed_per_level), Truncate(tool_pressure_ * pressure_per_level)});
    }
    for (int32_t pass = 0; pass < passes; ++pass)
        writer_.Append("PU86,200;PD314,200;PU200,86;PD200,314;");
    writer_.Append("PU0,0;");
    for (int32_t pass = 0; pass < passes; ++pass)
        writer_.Append("PD0,400;PD400,400;PD400,0;PD0,0;");
    writer_.Append("PU;");
    PageEnd();
    return FinishJob(1000);
}

// The large machines

Dialect CVX_VornDeviceGcc::GetDialect() const
{
    Dialect dialect = GccFamily::GetDialect();
    dialect.log = dialect.test_log = L"VORN_GCC.txt";
    dialect.origin = Dialect::MarkFrame;
    dialect.test = {"IN;VS10;PA;PU0,500;PU500,500;PU0,0;PG;"};
    if (IsFramed(cutter_->GetCurrentModel())) {
        dialect.page_end = "PG;\x1B.H0:";
        dialect.test = {"\x1B.H1:IN;VS10;PA;PU0,500;PU500,500;PU0,0;PG;\x1B.H0:"};
    }
    return dialect;
}

Text CVX_VornDeviceGcc::GetPrefix() const
{
    return IsFramed(model_index_) ? "\x1B.H1:" : "";
}

CVX_FilePath CVX_VornDeviceGcc::GetFileForJob()
{
    CVX_FilePath file = GccFamily::GetFileForJob();
    if (!record_.list || record_.list->jobs.size() < 2)
        return file;
    std::wstring name = file.GetFileName(path_no_extension);
    if (const std::wstring job_name = MakeSafeJobName(record_.job->name); !name.ends_with(job_name))
        name += L"_" + job_name;
    const std::wstring ending = file.GetExtension();
    file.SetFileName(name + L"." + ending);
    for (int number = 2; !used_files_.insert(file.GetPath()).second; ++number)
        file.SetFileName(Format(L"%s_%d.%s", name, number, ending));
    return file;
}

void CVX_VornDeviceGcc::AppendJobOptions()
{
    if (GetSettings().GetToolCount() == 1)
        AppendToolOptions(&record_.job->tool_data[0]);
}

void CVX_VornDeviceGcc::EndOfJobMove()
{
    if (GetEndAction() != EndAction::Nothing)
        return GccFamily::EndOfJobMove();
    Send("PU;");
    PageEnd();
    Flush();
}

void CVX_VornDeviceGcc::SelectAction(Action action)
{
    if (action == Action::FlexCutGcc && !HasFlexCut(model_index_))
        return;
    if (NeedsFirstTool(action) && model_index_ != RXIICR) {
        writer_.Append("SP0;");
        writer_.Append(GetSettings().GetToolOffsetCommand(record_.job->tool_data[0])); // a blade may draw too
    } else if (action == Action::FlexCutGcc && action_ != action) {
        writer_.Append("SP2;");
    } else if (action == Action::Creasing && action_ != action) {
        writer_.Append("SP1;TO0.000;");
    }
    action_ = action;
}

void CVX_VornDeviceGcc::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    if (model_index_ != RXIICR || tool.holder == current_holder_)
        return;
    current_holder_ = tool.holder;
    writer_.Append("SP%d;", {tool.holder});
    AppendToolOptions(&tool);
    Flush();
}

bool CVX_VornDeviceGcc::TestPattern(CVX_VornProject* project, const CVX_VornCutterSettingsToolData& tool,
                                    CVX_VornProgress* progress)
{
    return Connect(project, progress) && CutTestPattern(&tool, 1);
}

bool CVX_VornDeviceGcc::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    if (record_.project && record_.project->GetCurrentPage())
        LayoutRegMarks(marks, *cutter_, *record_.project, *record_.project->GetCurrentPage());
    sheet.ForgetMarks();
    writer_.Clear(); // an earlier search that was never sent
    AppendMarkSearch(marks);
    return true;
}

// The i-Craft

Dialect CVX_VornDeviceGccICraft::GetDialect() const
{
    Dialect dialect = GccFamily::GetDialect();
    dialect.log = L"VORN_GCCiCraft.txt";
    dialect.pace = InChunks(64);
    dialect.test = {"\x1B.R99:IN;VS21;PA;PU0,500;PU500,500;PG;"};
    return dialect;
}

void CVX_VornDeviceGccICraft::ApplyPointerOffset()
{
    if (const CVX_VornRegMarks* marks = cutter_->GetRegMarks()) {
        const Point first_mark = {marks->area.left, IsMatVertical() ? marks->area.top : marks->area.bottom};
        origin_ = Truncate(-MapToMachine(first_mark * InternalUnitsFactor, *cutter_, record_.sheet));
    }
}

void CVX_VornDeviceGccICraft::EndOfJobMove()
{
    // Its page end rewinds.
    if (GetEndAction() == EndAction::Nothing)
        PenUp({});
    else if (GetEndAction() == EndAction::Advance)
        PenUp({GetAdvanceSteps() + extents_max_.x, 0});
    PageEnd();
    Flush();
}

void CVX_VornDeviceGccICraft::SelectAction(Action action)
{
    if (NeedsFirstTool(action)) {
        writer_.Append("SP0;");
        if (GetSettings().software_speed)
            AppendToolOptions(&record_.job->tool_data[0]);
    }
    action_ = action;
}

bool CVX_VornDeviceGccICraft::TestPattern(CVX_VornProject* project, const CVX_VornCutterSettingsToolData& tool,
                                          CVX_VornProgress* progress)
{
    if (!Connect(project, progress))
        return false;
    return CutTestPattern(GetSettings().software_speed ? &tool : nullptr, tool.passes);
}

bool CVX_VornDeviceGccICraft::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    writer_.Clear();
    if (marks.on_scanned_sheet)
        writer_.Append("PU400,400:\x1B.D4;0;0;400:\x1B.D1;11311;11311:");
    else
        AppendMarkSearch(marks);
    return true;
}
