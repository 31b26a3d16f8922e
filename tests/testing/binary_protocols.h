// What the machines that take no text make of their bytes, for the simulated plotter.
#pragma once

#include "cutting/catalogue/brand.h"
#include "testing/plotter.h"

#include <cmath>
#include <deque>
#include <numbers>

// Goes from the last byte to the first, so 34 12 becomes 0x1234. The cast keeps bytes above 0x7F
// from being extended with their sign. Up to four bytes fit; reading past the end throws.
inline uint32_t ReadLittleEndian(std::string_view bytes, size_t at, size_t size)
{
    uint32_t value = 0;
    for (size_t i = size; i-- > 0;)
        value = value << 8 | static_cast<uint8_t>(bytes.at(at + i));
    return value;
}

// The two answers to a frame
inline std::string EmaltoAcknowledgements(char status = 0)
{
    // Sixteen bytes in all, with the status at index 13. The lengths are given because a zero byte
    // would end a literal.
    return std::string(13, '\0') + status + std::string(2, '\0');
}

// For machines that go on only after an answer to each command; the Pazzles take any.
inline std::deque<std::string> UsualReplies(Brand brand)
{
    const bool waits = brand == Brand::Pembrolin || brand == Brand::Pazzles || brand == Brand::PazzlesVue;
    // The supply is meant to outlast a job, as each read uses up one entry. Other brands get an
    // empty queue.
    return std::deque<std::string>(waits ? 5000 : 0, EmaltoAcknowledgements());
}

// In 96ths of an inch. Until the paper is fed the tool is not over it.
inline void PlotEmalto(std::string_view bytes, SimulatedPlotter& plotter)
{
    for (bool fed = false; !bytes.empty();) {
        const int code = bytes.at(4) & 0x0F;
        // Length of the payload, which begins with the code itself: a point adds two numbers of
        // four bytes, an arc adds a second point. Four bytes before it, then the checksum and the
        // end byte, make the 6 added below.
        const size_t payload = code < 2 ? 9 : code < 4 ? 17 : code == 7 ? 4 : 1;
        const std::string_view frame = bytes.substr(0, payload + 6);
        bytes.remove_prefix(frame.size());
        char sum = 0;
        // Only the payload is summed, and the sum wraps at a byte. After a frame that is wrong or
        // cut short the rest is dropped, since the next start can't be relied on.
        for (char byte : frame.substr(4, payload))
            sum = static_cast<char>(sum + byte);
        if (!frame.starts_with("\xFE\xFE\xFE\x68") || !frame.ends_with(std::string{sum, 0x16})) {
            plotter.broken_commands++;
            return;
        }
        fed |= code == 0x0C;
        if (!fed || code > 3)
            continue;

        const auto point = [&](size_t at) {
            const auto number = [&](size_t place) {
                return 1.0 * static_cast<int32_t>(ReadLittleEndian(frame, place, 4));
            };
            // Coordinates are signed, 31.64 steps to the millimetre, so about 803.66 steps become
            // 96.
            return Point{number(at), number(at + 4)} / 31.64 / 25.4 * 96;
        };
        if (code == 0) {
            plotter.MoveTo(point(5));
            continue;
        }
        if (code >= 2) {
            const Point center = point(13), from = plotter.position - center, to = point(5) - center;
            // The shorter way round comes out first, between minus and plus half a turn. Code 2
            // needs a negative sweep and code 3 a positive one, so a wrong sign is mended by a
            // full turn: +90 degrees with code 2 becomes -270.
            double sweep = std::atan2(Cross(from, to), Dot(from, to));
            if ((sweep < 0) != (code == 2))
                sweep -= std::copysign(2 * std::numbers::pi, sweep);
            // Fifteen points on the way; the last cut, shared with straight lines, lands on the
            // exact end instead of a computed one.
            for (int i = 1; i < 16; i++) {
                const double angle = sweep * i / 16;
                plotter.CutTo(center + from * std::cos(angle) + Point{-from.y, from.x} * std::sin(angle));
            }
        }
        plotter.CutTo(point(5));
    }
}

inline void PlotPazzles(std::string_view bytes, SimulatedPlotter& plotter)
{
    constexpr std::string_view start = "IN;PZINSPV1.0;BJ";
    // A wrong start counts as one broken command, and reading goes on behind its length.
    plotter.broken_commands += !bytes.starts_with(start);
    bytes.remove_prefix(std::min(start.size(), bytes.size()));
    while (!bytes.empty()) {
        // Compared with all that is left, so these bytes count as an abort only at the very end.
        if (bytes == "\x16\x18\x18") // aborted
            return plotter.MoveTo(plotter.position);
        // The first byte counts words of two bytes, the second is the command. A count of 4 makes
        // a block of 10 bytes with two points.
        const size_t size = 2 + 2 * static_cast<size_t>(bytes[0]);
        if (bytes.size() < size) {
            plotter.broken_commands++;
            return;
        }
        for (size_t at = 2; at + 4 <= size; at += 4) {
            const Point point = {1.0 * ReadLittleEndian(bytes, at, 2), 1.0 * ReadLittleEndian(bytes, at + 2, 2)};
            if (bytes[1] == 0x10)
                plotter.MoveTo(point);
            else if (bytes[1] == 0x18)
                plotter.CutTo(point);
        }
        bytes.remove_prefix(size);
    }
}
