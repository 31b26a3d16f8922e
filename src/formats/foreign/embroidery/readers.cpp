/*
 * Translates the steps of each format into calls of the pattern, which adds them up to places and
 * splits them into blocks. Colors have to be in the pattern before the first step, since a block
 * takes its color when it opens; where a file has them, they are fetched first. Where a step
 * carries a color change, ChangeColor comes before Add, so that the step already belongs to the
 * new block. A reader that rejects its file returns before the first Add.
 */
#include "formats/foreign/embroidery/hus_expander.h"
#include "formats/foreign/embroidery/pattern.h"
#include "formats/foreign/embroidery/threads.h"
#include "formats/foreign/file_cursor.h"

#include <array>
#include <charconv>
#include <utility>

namespace embroidery {
namespace {

using enum StitchKind;
using Pattern = CVX_FileEmbroideryPattern;

struct Step {
    int dx, dy;
};

Step ReadStep(FileCursor& in)
{
    // Braces fix the order of the two reads, so dx is the first byte. The casts make 0x80 the -128
    // of Escape.
    return {static_cast<int8_t>(in.U8()), static_cast<int8_t>(in.U8())};
}

uint32_t ColorOf(std::string_view red_green_blue)
{
    const auto byte = [&](size_t i) { return uint32_t{static_cast<uint8_t>(red_green_blue[i])}; };
    return byte(0) | byte(1) << 8 | byte(2) << 16;
}

// In EXP, JEF and SEW files a step that begins with this is a command, if its second byte names one.
constexpr int Escape = -128, EndCommand = 0x10;

bool IsJumpCommand(int command)
{
    return command == 2 || command == 4 || command == 6;
}

// ---- PES ----

// Seven bits, or twelve behind the flags of a move
int ReadPecDistance(FileCursor& in, StitchKind& kind)
{
    constexpr int LongForm = 0x80, TrimFlag = 0x20, JumpFlag = 0x10;
    const int first = in.U8();
    // Values from 64 on are negative: 0x7F is -1. In the long form the same holds for twelve bits
    // from 2048 on, so 8F FF is -1 as well.
    if (!(first & LongForm))
        return first < 64 ? first : first - 128;
    if (first & (TrimFlag | JumpFlag))
        kind = first & TrimFlag ? Trim : Move;
    const int value = (first & 0x0F) << 8 | in.U8();
    return value < 2048 ? value : value - 4096;
}

void ReadPecStitches(FileCursor& in, Pattern& pattern)
{
    constexpr uint16_t End = 0x00FF, ColorChange = 0xB0FE;
    for (bool is_first = true; in.Left() >= 2; is_first = false) {
        const size_t start = in.Position();
        const uint16_t code = in.U16();
        if (code == End)
            return pattern.EndBlock();
        if (code == ColorChange) {
            in.Skip(1);
            pattern.ChangeColor();
            continue;
        }
        // It was no mark but the start of a step, which takes two to four bytes, so it is read
        // again.
        in.Seek(start);
        StitchKind kind = Stitch;
        const Step step = {ReadPecDistance(in, kind), ReadPecDistance(in, kind)};
        // A first step with both distances in the long form only brings the needle to the design
        // and is left out, as is a step that the end of the data cuts off.
        const bool places_design = is_first && in.Position() == start + 4;
        if (!places_design && !in.IsDamaged())
            pattern.Add(kind, step.dx, step.dy);
    }
}

// ---- DST ----

// "#RRGGBB", or a bare number with red in the lowest byte
uint32_t ParseDstColor(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f"), text.size()));
    const auto take = [&](std::string_view start) {
        const bool found = text.starts_with(start);
        text.remove_prefix(found ? start.size() : 0);
        return found;
    };
    // The sign comes off here because from_chars takes none for unsigned numbers, and the marks
    // have to go in this order. With -1 the low 24 bits are all set, which is white.
    const bool red_first = take("#"), negative = !take("+") && take("-");
    if (!take("0x"))
        take("0X");
    uint32_t value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value, 16);
    return red_first ? FromRedFirst(value) : (negative ? -value : value) & 0xFFFFFF;
}

// Fields are two letters, ":", the value and a carriage return.
void ReadDstHeader(std::string_view header, Pattern& pattern)
{
    // The search starts at 2, so two letters fit before the colon, and goes on from the carriage
    // return, so colons within a value don't count.
    for (size_t colon = header.find(':', 2), end = 0; colon != header.npos; colon = header.find(':', end)) {
        end = header.find('\r', colon);
        if (end == header.npos)
            return;
        if ((header[colon - 2] == 'T' || header[colon - 2] == 't') &&
            (header[colon - 1] == 'C' || header[colon - 1] == 'c'))
            pattern.colors.push_back(ParseDstColor(header.substr(colon + 1, end - colon - 1)));
    }
}

// ---- HUS and VIP ----

// Attributes, x and y lie in three packed streams.
void ReadHusStitches(FileCursor& in, Pattern& pattern, bool ends_with_stitch)
{
    constexpr size_t MostStitches = 2'000'000; // a few bytes can unpack to gigabytes
    constexpr uint8_t Jump = 0x81, ColorChange = 0x84, CutThread = 0x88, End = 0x90;
    in.Seek(4);
    const size_t count = in.U32();
    in.Seek(20);
    const std::array<size_t, 4> offsets = {in.U32(), in.U32(), in.U32(), in.Size()};
    // Each stream must begin before the next one and the last before the end of the file, or the
    // lengths below would be zero or wrap around.
    if (in.IsDamaged() || std::ranges::adjacent_find(offsets, std::greater_equal()) != offsets.end())
        return;
    std::array<std::string, 3> streams;
    for (size_t i = 0; i < streams.size(); ++i) {
        in.Seek(offsets[i]);
        // One byte more than allowed is let through, so that a stream that is too long shows up in
        // the next check.
        streams[i] = ExpandHusStream(in.Bytes(offsets[i + 1] - offsets[i]), std::min(count, MostStitches + 1));
        if (streams[i].size() > MostStitches)
            return;
    }
    const auto& [attributes, xs, ys] = streams;
    for (size_t i = 0; i < std::min({attributes.size(), xs.size(), ys.size()}); ++i) {
        const auto attribute = static_cast<uint8_t>(attributes[i]);
        if (attribute == ColorChange)
            pattern.ChangeColor();
        const Step step = {static_cast<int8_t>(xs[i]), static_cast<int8_t>(ys[i])};
        // The record with End is still added: in VIP files it may hold a last stitch, in HUS files
        // it is a move.
        const bool is_last_stitch = ends_with_stitch && (step.dx != 0 || step.dy != 0);
        const bool moves = attribute == Jump || attribute == ColorChange || (attribute == End && !is_last_stitch);
        pattern.Add(attribute == CutThread ? Trim : moves ? Move : Stitch, step.dx, step.dy);
    }
}

} // namespace

// Only the PEC section counts, which is what the machine sews.
void ReadPes(FileCursor& in, Pattern& pattern)
{
    const std::string signature = in.Bytes(4);
    if (signature != "#PES" && signature != "#PEC")
        return;
    in.Skip(4);
    // The signature and four more bytes are behind, so a PES file gives the place of the section
    // at byte 8, where a PEC file has the section itself.
    const size_t section = signature == "#PES" ? in.U32() : 8;
    in.Seek(section);
    if (in.Bytes(3) != "LA:")
        return;
    in.Seek(section + 48);
    // The byte is one less than the number of colors, so 0 stands for one.
    for (int left = in.U8() + 1; left > 0; --left)
        pattern.colors.push_back(GetPecThread(in.U8()));
    pattern.y_upwards = pattern.repeats_last_stitch = false;
    in.Seek(section + 528);
    ReadPecStitches(in, pattern);
}

void ReadDst(FileCursor& in, Pattern& pattern)
{
    constexpr int End = 0xF3, Jump = 0x80, ColorChange = 0x40;
    ReadDstHeader(in.Bytes(512), pattern);
    while (in.Left() >= 3) {
        const int b0 = in.U8(), b1 = in.U8(), b2 = in.U8();
        // This comes first, as 0xF3 also has the bits of a jump and a color change.
        if (b2 == End)
            return;
        // Five digits of base 3, each with a bit for plus and one for minus
        const auto digit = [](int byte, int plus, int minus) { return (byte >> plus & 1) - (byte >> minus & 1); };
        // The digits weigh 1, 3, 9, 27 and 81, so a step goes up to 121. With 0x05 in the first
        // byte alone, dx is 1 + 9 = 10.
        const int dx =
            digit(b0, 0, 1) + 3 * digit(b1, 0, 1) + 9 * digit(b0, 2, 3) + 27 * digit(b1, 2, 3) + 81 * digit(b2, 2, 3);
        const int dy =
            digit(b0, 7, 6) + 3 * digit(b1, 7, 6) + 9 * digit(b0, 5, 4) + 27 * digit(b1, 5, 4) + 81 * digit(b2, 5, 4);
        if (b2 & ColorChange)
            pattern.ChangeColor();
        pattern.Add(b2 & (Jump | ColorChange) ? Move : Stitch, dx, dy);
    }
}

void ReadExp(FileCursor& in, Pattern& pattern)
{
    constexpr int StitchCommand = 2, TrimCommand = -128;
    while (in.Left() > 0) {
        const auto [first, second] = ReadStep(in);
        if (first == Escape && second == TrimCommand) {
            in.Skip(2);
            pattern.EndBlock();
            // The empty move opens the next block at once, so a color change right behind it isn't
            // ignored.
            pattern.Add(Move, 0, 0);
        } else if (first == Escape && (second & 1 || IsJumpCommand(second))) {
            if (second & 1)
                pattern.ChangeColor();
            const Step step = ReadStep(in);
            pattern.Add(second == StitchCommand ? Stitch : Move, step.dx, step.dy);
        } else {
            pattern.Add(Stitch, first, second);
        }
    }
}

void ReadJef(FileCursor& in, Pattern& pattern)
{
    const uint32_t stitches_start = in.U32();
    in.Seek(24);
    const int32_t colors = in.I32();
    const int64_t stitches = in.I32();
    in.Seek(116);
    if (stitches + 100 <= 0 || !in.CanHold(std::max(colors, 0), 4))
        return;
    for (int32_t i = 0; i < colors; ++i)
        pattern.colors.push_back(GetJefThread(in.U32() % 79));

    in.Seek(stitches_start);
    while (true) {
        const auto [first, second] = ReadStep(in);
        const bool moves = first == Escape && (second & 1 || IsJumpCommand(second));
        const Step step = moves ? ReadStep(in) : Step{first, second};
        if (in.Left() == 0 || (first == Escape && second == EndCommand)) // the last entry is taken for that command
            return;
        if (moves && second & 1)
            pattern.ChangeColor();
        pattern.Add(moves ? Move : Stitch, step.dx, step.dy);
    }
}

void ReadSew(FileCursor& in, Pattern& pattern)
{
    constexpr int ColorChange = 1, Longest = 127; // steps that long are pieces of a jump
    // A count larger than the file ends with the data.
    for (int left = in.U16(); left > 0 && in.Left() > 0; --left)
        pattern.colors.push_back(GetSewThread(in.U16()));
    in.Seek(7544);
    while (in.Left() > 0) {
        const auto [first, second] = ReadStep(in);
        if (first == Escape && second == EndCommand)
            return;
        const bool jumps = first == Escape && (second == 2 || second == 4);
        const bool changes_color = first == Escape && second == ColorChange;
        const Step step = jumps || changes_color ? ReadStep(in) : Step{first, second};
        if (changes_color)
            pattern.ChangeColor();
        const bool is_longest = std::abs(step.dx) == Longest || std::abs(step.dy) == Longest;
        pattern.Add(jumps || changes_color || is_longest ? Move : Stitch, step.dx, step.dy);
    }
}

void ReadXxx(FileCursor& in, Pattern& pattern)
{
    constexpr int LongMove = 0x7D, OtherLongMove = 0x7E, Command = 0x7F, Jump = 1, CutThread = 3;
    constexpr size_t Start = 256;
    const auto is_long = [](int first) { return first == LongMove || first == OtherLongMove; };
    in.Seek(39);
    const int colors = in.U16();
    in.Seek(252);
    size_t end = in.U32();
    if (end < Start) { // then a command of its own ends the stitches
        in.Seek(Start);
        // At the break, end is still where the closing command begins, as it moves on only after a
        // whole record. The skips must match the sizes in the loop below: five bytes for a long
        // move, four for a command with its step.
        for (end = Start; in.Left() > 0; end = in.Position()) {
            const auto [first, second] = ReadStep(in);
            if (first == Command && second == Command)
                break;
            in.Skip(is_long(first) ? 3 : first == Command ? 2 : 0);
        }
    }
    in.Seek(end + 6);
    for (int i = 0; i < colors && in.Left() >= 4; ++i)
        pattern.colors.push_back(ColorOf(in.Bytes(4).substr(1)));

    in.Seek(Start);
    for (bool changed_color = false; in.Position() < end && in.Left() > 0;) {
        // The flag holds for one record only: the step right behind a color change is a move.
        const bool after_change = std::exchange(changed_color, false);
        const auto [first, second] = ReadStep(in);
        if (is_long(first)) {
            // second has been given a sign, so the mask takes it back to its byte: 2C 01 is 300,
            // D4 FE is -300.
            const auto dx = static_cast<int16_t>((second & 0xFF) | in.U8() << 8);
            pattern.Add(Move, dx, static_cast<int16_t>(in.U16()));
        } else if (first != Command) {
            pattern.Add(after_change ? Move : Stitch, first, second);
        } else if (second == Jump || second == CutThread) {
            const Step step = ReadStep(in);
            pattern.Add(second == Jump ? Move : Trim, step.dx, step.dy);
        } else if ((second < 0 || second > 7) && second != 23 && second != 70) { // those mean nothing here
            pattern.ChangeColor();
            // This opens the new block at once, so a second change right behind it counts and
            // skips a color.
            pattern.Add(Move, 0, 0);
            changed_color = true;
        }
    }
}

void ReadHus(FileCursor& in, Pattern& pattern)
{
    in.Seek(8);
    const uint32_t colors = in.Count(2);
    in.Seek(42);
    for (uint32_t i = 0; i < colors; ++i)
        pattern.colors.push_back(GetHusThread(in.U16()));
    ReadHusStitches(in, pattern, false);
}

void ReadVip(FileCursor& in, Pattern& pattern)
{
    in.Seek(8);
    const size_t colors = in.Count(4);
    in.Seek(46);
    const std::string bytes = DescrambleVipColors(in.Bytes(4 * colors));
    // Each color has four bytes, of which the last is left out.
    for (size_t i = 0; i < bytes.size(); i += 4)
        pattern.colors.push_back(ColorOf(bytes.substr(i, 3)));
    ReadHusStitches(in, pattern, true);
}

} // namespace embroidery
