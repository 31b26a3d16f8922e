#include "devices/hpgl/skycut.h"

#include "cutting/catalogue/model_settings.h"
#include "resources/strings/cutting.h"

using namespace hpgl;

Dialect SkyCutFamily::GetDialect() const
{
    return {
        .log = L"VORN_SkyCut.txt",
        .pace = burst_of_64,
        .moves = {.texts = short_moves, .drop_within = 0, .pierce_keeps_all = true, .writes = Writes::AtPenUp},
        .page_end = "@;",
        .job = {.start = "IN;"},
        .session = {.begin = "IN;", .ends = Session::OnceAfterBegin},
        .test = {"IN;", "US8;", "U0,500;", "U0,0;@;", "@;"},
        .origin = Dialect::MarkFrame,
    };
}

bool SkyCutFamily::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const Steps distances = GetMarkDistances(marks);
    mark_distance_ = distances.x;
    writer_.Append("TB25,%d,%d;CT1;", {distances.x, distances.y});
    AppendScanPadding();
    return Flush();
}

void SkyCutFamily::SendSpeedForce()
{
    if (GetSettings().software_speed)
        writer_.Append("US%d;VS%d;!FS%d;", {tool_up_speed_, tool_speed_, tool_pressure_});
}

void SkyCutFamily::EndOfJobMove()
{
    // A saved job is run for sheet after sheet: it ends where the marks of the next one are.
    if (is_followed_ || GetEndAction() != EndAction::Rewind || !IsPrintAndCut() || !writer_.IsSaving())
        return CVX_VornDeviceHpgl::EndOfJobMove();
    PenUp({mark_distance_, 0});
    PageEnd();
    Flush();
}

// SkyCut

bool CVX_VornDeviceSkyCut::WriteJobHeader()
{
    writer_.Append(dialect_.job.start);
    if (CVX_VornRegMarks* marks = cutter_->GetRegMarks();
        marks && IsPrintAndCut() && !StartMarkScan(*marks, record_.sheet))
        return false;
    SendSpeedForce();
    return Flush();
}

void CVX_VornDeviceSkyCut::PageEnd()
{
    SkyCutFamily::PageEnd();
    if (IsPrintAndCut())
        SkyCutFamily::PageEnd();
}

void CVX_VornDeviceSkyCut::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    Send(GetSettings().software_speed ? "P%d;US%d;VS%d;!FS%d;" : "P%d;",
         {tool.holder, tool.up_speed, tool.speed, tool.pressure});
}

void CVX_VornDeviceSkyCut::WriteSessionEnd(Flags<SessionEnd> flags)
{
    if (flags.Has(SessionEnd::ReturnToOrigin))
        writer_.Append("U0,0;");
    else if (flags.Has(SessionEnd::NoPageEnd))
        return;
    PageEnd();
}

bool CVX_VornDeviceSkyCut::SendMachineMode()
{
    const auto* settings = dynamic_cast<const CVX_VornCutterSettings_SkyCut*>(&GetSettings());
    return settings && Send("MODE%d;MEN%d;", {settings->cylinder_mode ? 2 : 1, settings->motor_enabled});
}

bool CVX_VornDeviceSkyCut::LoadFirmwareFile(const CVX_FilePath& path)
{
    firmware_ = ReadFirmware(path);
    return firmware_.has_value();
}

bool CVX_VornDeviceSkyCut::AwaitReply(std::string_view wanted, bool ends_at_semicolon)
{
    std::string reply;
    for (int read = 0; read < 10 && Wait(20) && ReadSome(reply, 32); ++read) {
        if (reply.find(wanted) != std::string::npos)
            return true;
        if (ends_at_semicolon && reply.find(';') != std::string::npos)
            break;
    }
    return false;
}

bool CVX_VornDeviceSkyCut::UploadFirmware()
{
    for (int attempt = 0; firmware_ && attempt < Firmware::attempts && !IsCancelled(); ++attempt) {
        if (!SendAtPace(firmware_->opener, one_write))
            break;
        if (AwaitReply(Firmware::ready_reply, false))
            return SendAtPace(firmware_->program, {.chunk = 64, .chunk_pause = 10}) &&
                   AwaitReply(Firmware::done_reply, true);
    }
    return false;
}

// HefeiKaxing

Dialect CVX_VornDeviceHefeiKaxing::GetDialect() const
{
    Dialect dialect = SkyCutFamily::GetDialect();
    dialect.log = L"VORN_HefeiKaxing.txt";
    dialect.moves.texts = hpgl_moves;
    dialect.moves.drop_within = 2;
    dialect.page_end = "PG;";
    dialect.test = {"IN;", "IN;", "PU0,500;", "PU0,0;PG;", "PG;"};
    return dialect;
}

bool CVX_VornDeviceHefeiKaxing::WriteJobHeader()
{
    if (CVX_VornRegMarks* marks = cutter_->GetRegMarks(); marks && IsPrintAndCut()) {
        ShowStatus(text::Scanning);
        if (CVX_VornProgress* progress = GetProgress())
            progress->EnableCancel(true);
        if (!StartMarkScan(*marks, record_.sheet) || ShouldStop())
            return false;
    }
    writer_.Append(dialect_.job.start);
    SendSpeedForce();
    return Flush();
}

void CVX_VornDeviceHefeiKaxing::ApplyCutToolData(const CVX_VornCutterSettingsToolData& tool)
{
    Send(GetSettings().software_speed ? "US%d;VS%d;!FS%d;" : "", {tool.up_speed, tool.speed, tool.pressure});
}
