// The texts, numbers and habits in which machines that speak HPGL or DM/PL differ. Each "%d" takes a number.
// Pauses and waits are in milliseconds.
#pragma once

#include "devices/device_writer.h"
#include "devices/steps.h"

#include <array>
#include <optional>
#include <string_view>

namespace hpgl {

using Text = std::string_view;

inline constexpr Text dmpl_start = ";:H A L0 ECN U ";

struct MoveTexts {
    Text up, down;
    Text up_after_down = up; // where a run of cuts has to be closed
    Text next_down = down;   // where it goes on without a command letter
};
inline constexpr MoveTexts hpgl_moves = {"PU%d,%d;", "PD%d,%d;"};
inline constexpr MoveTexts dmpl_moves = {"U%d,%d ", "D%d,%d "};
inline constexpr MoveTexts short_moves = {"U%d,%d;", "D%d,%d;"};

// Which moves are written at once; the others wait until the writer has enough.
enum class Writes { EachMove, AtPenUp, Collected };

// A cut to a point that is no farther from the last one, in both axes, is left out.
inline constexpr int32_t keep_all = -1;

struct Moves {
    MoveTexts texts = dmpl_moves;
    int32_t drop_within = 2;
    bool pierce_keeps_all = false;
    Writes writes = Writes::EachMove;
    bool clamped = false; // at 0, unless the job is cut around the origin
    bool swapped = false; // y before x
    bool x_negated = false;
};

enum class Walk {
    Full,      // with tools, speeds, actions and perforation
    Short,     // moves and paths only; points have a half added and are cut off
    Rounded,   // likewise, but rounded
    Polylines, // paths only, rounded
};

struct Job {
    Text start = "IN;PA;PU;"; // takes speed, speed and pressure
    Walk walk = Walk::Full;
    bool has_copies = true, has_lead_ins = true;
    uint32_t pause = 0;                 // before the port is closed
    std::optional<WritePace> pace = {}; // where a job is sent otherwise than a dialog's moves
    std::optional<Writes> writes = {};
    // The end of all walks but the full one: for a head that stays, and for one that goes to (x, 0). Without the
    // second text a pen-up move is followed by the first.
    Text end_in_place = {}, end_with_move = {};
};

struct Session {
    Text begin = "IN;PA;PU;";
    // Follows it, and takes the speed twice: a level, or millimeters a second
    Text speed = {};
    int32_t speed_level = 0, speed_mm = 0;
    // At the origin, in place, and in place with the position kept. Without them: a pen-up move and the page end.
    Text end_at_origin = {}, end = {}, end_kept = end;
    bool keeps_position = false;
    uint32_t end_pause = 0;
    enum Guard { Always, AfterBegin, OnceAfterBegin } ends = Always; // when EndSession has something to end
    bool begun_by_jog = false;

    void SetEnds(Text at_origin, Text in_place, Text kept = {})
    {
        end_at_origin = at_origin;
        end = in_place;
        end_kept = kept.empty() ? in_place : kept;
    }
};

struct Jogs {
    Steps plus_x = {1, 0}, plus_y = {0, 1}; // where the head goes
    Steps pointer_signs = {};               // of the laser pointer's offset
};

struct Cross {
    int32_t arm = 0;      // 0: the machine cuts none
    int32_t bias = 0;     // from the head, in both axes
    bool returns = false; // to where the head was; else it ends at the center
    Text end = {};
    uint32_t wait = 0; // beyond the time that the head needs to the origin; 0: no waiting
    Text after_wait = {};
};

struct Dialect {
    std::wstring_view log = {};      // the file's name; none: no log
    bool log_of_brand = false;       // named after the brand's key
    std::wstring_view test_log = {}; // of the connection test
    WritePace pace = {.chunk = 32, .chunk_pause = 10, .keeps_rest = true};
    Moves moves = {};
    Text page_end = "!PG;";
    Job job = {};
    Session session = {};
    Jogs jogs = {};
    Cross cross = {};
    std::array<Text, 6> test = {}; // each in a write of its own
    Text terminator = {};
    // What a print-and-cut job starts from
    enum Origin { Machine, Pointer, MarkFrame } origin = Machine;
};

// Paces that several families share
inline constexpr WritePace one_write = {};
inline constexpr WritePace one_write_and_pause = {.final_pause = 10};
inline constexpr WritePace burst_of_64 = {.chunk = 64, .final_pause = 10};

constexpr WritePace InChunks(size_t chunk, uint32_t pause = 10)
{
    return {.chunk = chunk, .chunk_pause = pause, .rest_pause = pause, .keeps_rest = true};
}

constexpr WritePace AllInChunks(size_t chunk, uint32_t pause)
{
    return {.chunk = chunk, .chunk_pause = pause, .rest_pause = pause};
}

} // namespace hpgl
