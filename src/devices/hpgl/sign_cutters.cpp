#include "devices/hpgl/sign_cutters.h"

#include <algorithm>

namespace hpgl {

bool SilentMarkSearch::StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet)
{
    sheet.ForgetMarks();
    const Steps distances = GetMarkDistances(marks);
    return SendMarkDistances({distances.y, distances.x});
}

Steps PositiveHead::Clamp(Steps point) const
{
    return ClampsAtZero() ? Steps{std::max(point.x, 0), std::max(point.y, 0)} : point;
}

bool ThousandSteps::StartJob(const JobRecord& record, CVX_VornProgress* progress)
{
    CloseTransport(); // a job gets a connection of its own
    return CVX_VornDeviceHpgl::StartJob(record, progress);
}

bool ThousandSteps::WriteJobHeader()
{
    writer_.Append(dialect_.job.start); // it goes out with the first moves
    return true;
}

// HPGL

Dialect ArtSign(const CVX_VornCutter&)
{
    return {
        .log = L"VORN_USCutter.txt",
        .pace = one_write_and_pause,
        .moves = {.texts = hpgl_moves, .drop_within = 1},
        .job = {.walk = Walk::Short, .pause = 2000, .end_in_place = ";PG;", .end_with_move = "PU%d,%d;PG;"},
        .session = {.keeps_position = true, .end_pause = 2000, .ends = Session::AfterBegin},
        .cross = {.arm = 200, .bias = 500},
        .test = {"IN;PA;PU;", "PU0,500;", "PU0,0;", "!PG;"},
        .origin = Dialect::Pointer,
    };
}

Dialect Cotek(const CVX_VornCutter& cutter)
{
    Dialect dialect = ArtSign(cutter);
    dialect.page_end = dialect.test[3] = "PG;";
    return dialect;
}

Dialect Blacksail(const CVX_VornCutter& cutter)
{
    Dialect dialect = Cotek(cutter);
    dialect.log_of_brand = true;
    return dialect;
}

Dialect EastSign(const CVX_VornCutter& cutter)
{
    Dialect dialect = ArtSign(cutter);
    dialect.job.end_in_place = "!PG;";
    dialect.job.end_with_move = {};
    dialect.cross.returns = true;
    return dialect;
}

Dialect Dgi(const CVX_VornCutter& cutter)
{
    Dialect dialect = EastSign(cutter);
    dialect.log = L"VORN_DGI.txt";
    dialect.job.start = "IN;PU;SP1;PR;";
    dialect.job.end_in_place = "PU;";
    dialect.session.begin = "IN;PU;PR; ";
    dialect.session.SetEnds("PU0,0;PU; ", "PU; ", "PU;");
    dialect.test[0] = "IN;PU;SP1;PR";
    return dialect;
}

Dialect Liyu(const CVX_VornCutter& cutter)
{
    Dialect dialect = EastSign(cutter);
    dialect.session.begin = "IN;PA; ";
    dialect.session.SetEnds("U0,0;!PG; ", "!PG; ", "!PG;");
    return dialect;
}

Dialect VicSign(const CVX_VornCutter& cutter)
{
    Dialect dialect = EastSign(cutter);
    dialect.test = {"IN;PA;", "PU0,500;", "PU0,0;", " !PG;"};
    return dialect;
}

Dialect Rheinstern(const CVX_VornCutter& cutter)
{
    Dialect dialect = ArtSign(cutter);
    dialect.log = {};
    dialect.pace = one_write;
    dialect.moves.drop_within = keep_all;
    dialect.session.SetEnds("PU0,0;PG;", "PG;");
    dialect.jogs.pointer_signs = {1, 1};
    dialect.test = {dmpl_start, "PU0,500;", "PU0,0;", "!PG;"};
    dialect.origin = Dialect::Machine;
    return dialect;
}

Dialect VinylExpress(const CVX_VornCutter& cutter)
{
    Dialect dialect = {
        .log = L"VORN_VinylExpress.txt",
        .pace = one_write_and_pause,
        .moves = {.texts = hpgl_moves, .pierce_keeps_all = true},
        .job = {.start = "IN;PA;"},
        .session = ArtSign(cutter).session,
        .test = {"IN;PA;", "PU0,2500;", "PU0,0;", " !PG;"},
    };
    if (cutter.GetCurrentModel() == model_of::vinyl_express::Lynx) {
        dialect.page_end = "PG;";
        dialect.test = {"IN;VS10;PA;PU0,500;PU500,500;PU0,0;PG;"};
    }
    return dialect;
}

Dialect CutOk(const CVX_VornCutter&)
{
    return {
        .log = L"VORN_Gazelle.txt",
        .pace = {.first_pause = 10, .threshold = 96},
        .moves = {.texts = {"PU%d,%d;", "PD%d,%d", ";PU%d,%d;", ",%d,%d"},
                  .writes = Writes::Collected,
                  .clamped = true},
        .page_end = "PG;",
        .job = {.start = "IN;LT;SP1;\r\nPA;PU0,0;",
                .walk = Walk::Polylines,
                .has_copies = false,
                .pause = 2000,
                .end_in_place = ";PA;PU0,0;PG;",
                .end_with_move = ";PA;PU0,0;PG;"},
        .session = {.begin = "IN;LT;SP1;", .end_at_origin = "PA;PU0,0;PG; ", .end = "PG; ", .end_pause = 2000},
        .jogs = {.pointer_signs = {-1, 1}},
        .cross = {.arm = 200, .bias = 1000, .returns = true},
        .test = {"IN;LT;SP1;\r\nPA;PU0,500;PA;PU0,0;PG;"},
    };
}

// DM/PL

Dialect Bridge(const CVX_VornCutter&)
{
    return {
        .log = L"VORN_Refine.txt",
        .pace = InChunks(32),
        .moves = {.texts = dmpl_moves, .drop_within = 1},
        .job = {.start = dmpl_start,
                .walk = Walk::Short,
                .pause = 2000,
                .pace = InChunks(64),
                .end_in_place = " U F @ ",
                .end_with_move = "U%d,%d U F @ "},
        .session = {.begin = dmpl_start,
                    .end_at_origin = "U0,0 U F @ ",
                    .end = "U F @ ",
                    .end_pause = 2000,
                    .ends = Session::AfterBegin},
        .cross = {.arm = 200, .bias = 500},
        .test = {";:H A L0 ECN U V10 ", "U0,500 ", "U0,0 ", "U F @ U "},
        .origin = Dialect::Pointer,
    };
}

Dialect Calortrans(const CVX_VornCutter& cutter)
{
    Dialect dialect = Bridge(cutter);
    dialect.log = L"VORN_PCut.txt";
    return dialect;
}

Dialect PixMax(const CVX_VornCutter& cutter)
{
    Dialect dialect = Bridge(cutter);
    dialect.log = L"VORN_USCutter.txt";
    return dialect;
}

Dialect Secabo(const CVX_VornCutter& cutter)
{
    Dialect dialect = Bridge(cutter);
    dialect.log = L"VORN_Secabo.txt";
    dialect.session.keeps_position = true;
    if (cutter.GetCurrentModel() == model_of::secabo::CIV) {
        dialect.moves.texts = hpgl_moves;
        dialect.job.start = dialect.session.begin = "IN;PA;PU;";
        dialect.job.end_in_place = ";PG;";
        dialect.job.end_with_move = "PU%d,%d;PG;";
        dialect.session.SetEnds("PU0,0;PG;", "PG;");
        dialect.test = {"IN;PA;PU;", "PU0,500;", "PU0,0;PG;"};
    } else {
        dialect.moves.texts = short_moves;
        dialect.job.end_in_place = "!PG;";
        dialect.job.end_with_move = {};
        dialect.session.SetEnds("U0,0;!PG; ", "!PG; ", "!PG;");
        dialect.test = {dmpl_start, "PU0,500;", "PU0,0;", " !PG;"};
    }
    return dialect;
}

Dialect PCut(const CVX_VornCutter& cutter)
{
    const Dialect bridge = Bridge(cutter);
    return {
        .log_of_brand = true,
        .moves = {.texts = hpgl_moves, .drop_within = 1},
        .job = {.pause = 2000},
        .session = bridge.session,
        .cross = bridge.cross,
        .test = ArtSign(cutter).test,
        .origin = Dialect::Pointer,
    };
}

Dialect Jinka(const CVX_VornCutter& cutter)
{
    Dialect dialect = PixMax(cutter);
    dialect.pace = one_write_and_pause;
    dialect.job.pace.reset();
    dialect.job.walk = Walk::Rounded;
    return dialect;
}

Dialect Goldcut(const CVX_VornCutter& cutter)
{
    Dialect dialect = Jinka(cutter);
    dialect.moves.clamped = true;
    return dialect;
}

Dialect Ioline(const CVX_VornCutter& cutter)
{
    Dialect dialect = Jinka(cutter);
    dialect.log = L"VORN_Ioline.txt";
    return dialect;
}

Dialect PazzlesMighty(const CVX_VornCutter& cutter)
{
    Dialect dialect = Jinka(cutter);
    dialect.log = {};
    dialect.pace = one_write;
    dialect.moves.drop_within = keep_all;
    dialect.job.walk = Walk::Short;
    dialect.job.has_copies = false;
    dialect.job.end_with_move = "U0,0 U F @ ";
    return dialect;
}

// Either

static Dialect EitherLanguage(const CVX_VornCutter& cutter, Text hpgl_end, uint32_t pause)
{
    const bool dmpl = cutter.GetSettings().command_language == CommandLanguage::Dmpl;
    const Text start = dmpl ? ";:H A L0 ECN U V10 " : "IN;PA;";
    const Text end = dmpl ? "U0,0 U F @ " : hpgl_end;
    Dialect dialect = {
        .pace = {.final_pause = pause},
        .moves = {.texts = dmpl ? dmpl_moves : hpgl_moves, .drop_within = keep_all},
        .page_end = {},
        .job = {.start = start, .walk = Walk::Short, .pause = 2000, .end_in_place = end, .end_with_move = end},
        .session = {.begin = dmpl ? dmpl_start : start, .keeps_position = true, .ends = Session::AfterBegin},
        .cross = {.arm = 200, .bias = 500},
        .test = {start, "PU0,500;", "PU0,0;!PG;"},
        .origin = Dialect::Pointer,
    };
    if (dmpl)
        dialect.test = {start, "U0,500 ", "U0,0 ", end};
    return dialect;
}

Dialect MasterVinylCutter(const CVX_VornCutter& cutter)
{
    return EitherLanguage(cutter, "PU0,0;PG;", 20);
}

Dialect Ramtin(const CVX_VornCutter& cutter)
{
    return EitherLanguage(cutter, "PU0,0;!PG;", 0);
}

} // namespace hpgl
