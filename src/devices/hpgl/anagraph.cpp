#include "devices/hpgl/anagraph.h"

namespace hpgl {
namespace {

Text GetDmplJobStart(const CVX_VornCutter& cutter)
{
    return cutter.GetSettings().software_speed ? ";:H A L0 ECN U P1;US%d;VS%d;!FS%d;" : dmpl_start;
}

Dialect AnaGraphInDmpl(const CVX_VornCutter& cutter)
{
    Dialect dialect = AnaGraph(cutter);
    dialect.moves.texts = {.up = " U%d,%d", .down = " D%d,%d", .next_down = " ,%d,%d"};
    dialect.page_end = " U F @ ";
    dialect.job.start = GetDmplJobStart(cutter);
    dialect.session = {.begin = dmpl_start, .end_at_origin = " U0,0 U F @ ", .end = " U F @ "};
    dialect.cross.end = " U0,0 U F @ ";
    dialect.test = {dmpl_start, "U0,500 ", "U0,0 ", "U F @ U "};
    return dialect;
}

Dialect Buffered(Dialect dialect, std::wstring_view log)
{
    dialect.log = log;
    dialect.pace = InChunks(32);
    dialect.moves.drop_within = 0;
    dialect.job.pace = InChunks(64);
    dialect.job.writes = Writes::Collected;
    return dialect;
}

} // namespace

Dialect AnaGraph(const CVX_VornCutter& cutter)
{
    return {
        .test_log = L"VORN_CutLog.txt",
        .pace = burst_of_64,
        .moves = {.texts = hpgl_moves, .pierce_keeps_all = true},
        .job = {.start = cutter.GetSettings().software_speed ? "IN;PA;US%d;VS%d;!FS%d;" : "IN;PA;"},
        .session = {.end_at_origin = "U0,0;!PG; ", .end = "!PG; "},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 200, .end = "PU0,0;PG;"},
        .test = {"IN;PA;", "PU0,500;", "PU0,0;", "PG;"},
        .terminator = ";",
    };
}

Dialect Apd(const CVX_VornCutter& cutter)
{
    return Buffered(AnaGraph(cutter), L"VORN_APD.txt");
}

Dialect Dika(const CVX_VornCutter& cutter)
{
    return Buffered(AnaGraphInDmpl(cutter), L"VORN_Dika.txt");
}

Dialect Asc365(const CVX_VornCutter&)
{
    return {
        .pace = burst_of_64,
        .moves = {.texts = dmpl_moves},
        .page_end = " U F @ ",
        .job = {.start = dmpl_start},
        .session = {.begin = dmpl_start, .speed_level = 97, .end_at_origin = "U0,0 UF @ ", .end = " UF @ "},
        .jogs = {.pointer_signs = {1, -1}},
        .cross = {.arm = 200, .end = " U F @ ", .wait = 2000},
        .test = {dmpl_start, "U0,500 ", "U0,0 U F @"},
    };
}

Dialect Helo(const CVX_VornCutter& cutter)
{
    Dialect dialect = Asc365(cutter);
    dialect.moves = {.texts = {"U%d,%d ", "D%d,%d", " U%d,%d ", ",%d,%d"}};
    dialect.job.start = GetDmplJobStart(cutter);
    dialect.session.speed = "P1;US%d;";
    dialect.cross.end = "U0,0;!PG;";
    dialect.cross.after_wait = dmpl_start;
    dialect.test = {dmpl_start, "U0,500 ", "U0,0 ", "U F @ "};
    return dialect;
}

Dialect GerCutter(const CVX_VornCutter& cutter)
{
    Dialect dialect = Asc365(cutter);
    dialect.moves = {.texts = hpgl_moves};
    dialect.page_end = ";!PG;";
    dialect.session.SetEnds("PU0,0;!PG;", "!PG;");
    dialect.cross.end = "PU0,0;!PG;";
    dialect.test = {dmpl_start, "PU0,500;", "PU0,0;!PG;"};
    return dialect;
}

} // namespace hpgl

hpgl::Dialect CVX_VornDevicePlotterGeneric::GetDialect() const
{
    const bool dmpl = cutter_->GetCurrentModel() == model_of::plotter_generic::Dmpl;
    hpgl::Dialect dialect =
        hpgl::Buffered(dmpl ? hpgl::AnaGraphInDmpl(*cutter_) : hpgl::AnaGraph(*cutter_), L"VORN_PlotterGeneric.txt");
    dialect.moves.clamped = true;
    return dialect;
}

hpgl::Dialect CVX_VornDeviceFocusBinding::GetDialect() const
{
    return GetSettings().command_language == CommandLanguage::Dmpl ? hpgl::AnaGraphInDmpl(*cutter_)
                                                                   : hpgl::AnaGraph(*cutter_);
}

bool CVX_VornDeviceFocusBinding::KnowsLanguage()
{
    const CommandLanguage language = GetSettings().command_language;
    return language == CommandLanguage::Hpgl || language == CommandLanguage::Dmpl || Fail(DeviceError::Failed);
}
