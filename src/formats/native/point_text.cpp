/*
 * Writes a contour as a line of commands, M, L and C with their points and a closing Z or
 * semicolon, and reads it back into a path. Each point is shifted by an offset that GetPointOffset
 * derives from the keys and the point's ordinal; the writer adds it and the reader subtracts it.
 * Both sides must therefore use equal keys and count points alike, from 1 and with control points
 * included. AppendPointText and ReadPointText handle one contour per call.
 */
#include "formats/native/point_text.h"

#include <charconv>
#include <random>

namespace {

// The place of a letter is the value of its NodeMode, in both directions, so the order is part of
// the format.
constexpr std::string_view ModeLetters = "pcsy";
constexpr std::string_view Blanks = " \t\n\v\f\r";

uint32_t Term(uint32_t key, uint32_t number) // 12 bits
{
    // The remainders and the product bind first, then the shifts, then the exclusive ors. For key
    // 100 and number 7 that is 25 ^ 200 ^ 259 = 466.
    return (key >> number % 5 ^ key << number % 3 ^ number * 37) & 0xFFF;
}

class PointTextWriter {
public:
    PointTextWriter(std::string& out, const PointKeys& keys) : out_(out), keys_(keys) {}

    void StartCommand(std::string_view command, const CVX_VornPathPoint& node)
    {
        out_ += command;
        out_ += ModeLetters[static_cast<size_t>(node.nodeMode) % ModeLetters.size()];
        out_ += ':';
    }
    void Write(const CVX_VornPathPoint& point, char before = 0)
    {
        // Counted before use, so the first point has ordinal 1, as in ReadPoint. An extra or a
        // skipped call would shift all later points wrongly.
        const Point offset = GetPointOffset(keys_, ++ordinal_);
        if (before)
            out_ += before;
        AppendCoordinate(out_, point.originX + offset.x);
        out_ += ',';
        AppendCoordinate(out_, point.originY + offset.y);
    }

private:
    std::string& out_;
    PointKeys keys_;
    uint32_t ordinal_ = 0;
};

class PointTextReader {
public:
    PointTextReader(std::string_view text, const PointKeys& keys) : text_(text), keys_(keys) {}

    char NextCommand() // 0 at the end
    {
        // With nothing but blanks left, the search gives npos, which the minimum turns into the
        // whole length.
        text_.remove_prefix(std::min(text_.find_first_not_of(Blanks), text_.size()));
        if (text_.empty())
            return 0;
        const char command = text_.front();
        text_.remove_prefix(1);
        return command;
    }
    bool ReadMode(NodeMode& mode)
    {
        // Only the first letter counts; whatever stands between it and the colon is skipped.
        const size_t letter = text_.empty() ? ModeLetters.npos : ModeLetters.find(text_.front());
        const size_t colon = text_.find(':');
        if (letter == ModeLetters.npos || colon == text_.npos)
            return false;
        mode = static_cast<NodeMode>(letter);
        text_.remove_prefix(colon + 1);
        return true;
    }
    bool ReadPoint(CVX_VornPathPoint& point, PointKind kind, NodeMode mode)
    {
        Point at;
        if (!ReadNumber(at.x) || !ReadNumber(at.y))
            return false;
        point = CVX_VornPathPoint(at - GetPointOffset(keys_, ++ordinal_), kind, mode);
        return true;
    }

private:
    bool ReadNumber(double& number) // with the comma or the blank behind it
    {
        text_.remove_prefix(std::min(text_.find_first_not_of(Blanks), text_.size()));
        const auto [end, error] = std::from_chars(text_.data(), text_.data() + text_.size(), number);
        const size_t length = end - text_.data();
        // A number at the very end is refused, as it may have been cut short: "12" fails, "12 "
        // passes. The length is tested before `*end` is read, which would otherwise lie past the
        // text. from_chars also accepts "inf" and "nan", hence the test for finite numbers.
        if (error != std::errc() || !std::isfinite(number) || length == text_.size() ||
            (*end != ',' && Blanks.find(*end) == Blanks.npos))
            return false;
        text_.remove_prefix(length + 1);
        return true;
    }

    std::string_view text_;
    PointKeys keys_;
    uint32_t ordinal_ = 0;
};

} // namespace

uint32_t NewPointKey(uint32_t below)
{
    thread_local std::minstd_rand generator{std::random_device()()};
    // Gives 1 to `below` - 1, so `below` must be at least 2. 0 is left out because older keys with
    // a 0 for list or contour mean no offset.
    return 1 + generator() % (below - 1);
}

// Documents depend on every bit of this.
Point GetPointOffset(const PointKeys& keys, uint32_t ordinal)
{
    if (keys.plain || (keys.older && (keys.list == 0 || keys.contour == 0)))
        return {};
    // The base is the same for a whole contour, and the terms below vary with the ordinal. With
    // list 100, contour 3 and index 1, newer keys give a base of 208 for x, and ordinal 1 adds
    // 451, so x moves by 659.
    const uint32_t base_x = Term(keys.list ^ keys.contour << 1, keys.index) & (keys.older ? 0x7FF : 0xFFF);
    const uint32_t base_y = Term(keys.list >> 2 ^ keys.contour, keys.index + 7);
    return {double(base_x + Term(keys.list, 2 * ordinal)),
            double(base_y + Term(keys.list + keys.contour, 2 * ordinal + 1))};
}

void AppendCoordinate(std::string& out, double number)
{
    // Fixed notation has no exponent, so the largest doubles take 309 digits and the smallest over
    // 320 places. Without a precision, to_chars writes just enough digits for from_chars to get
    // the same double back.
    char text[400];
    const double finite = std::isfinite(number) ? number : 0;
    out.append(text, std::to_chars(text, std::end(text), finite, std::chars_format::fixed).ptr);
}

void AppendPointText(std::string& out, const CVX_VornSubpath& contour, const PointKeys& keys)
{
    const std::vector<CVX_VornPathPoint*>& points = contour.Points();
    if (points.empty())
        return;
    PointTextWriter writer(out, keys);
    writer.StartCommand("M", *points[0]);
    writer.Write(*points[0]);
    for (size_t i = 1; i < points.size(); ++i) {
        if (!points[i]->IsControl()) {
            writer.StartCommand(" L", *points[i]);
            writer.Write(*points[i]);
            continue;
        }
        // A curve needs two control points and a node. Control points at the end without their
        // node are left out: with three points, i = 1 gives 3 >= 3 and the loop ends.
        if (i + 2 >= points.size())
            break;
        // The letter is the mode of the node where the curve ends, two points further on.
        writer.StartCommand(" C", *points[i + 2]);
        writer.Write(*points[i]);
        writer.Write(*points[i + 1], ',');
        writer.Write(*points[i + 2], ',');
        i += 2;
    }
    // The blank is needed: ReadNumber wants a comma or a blank behind the last coordinate.
    out += contour.closed ? " Z;" : " ;";
}

// Null means that the text is damaged. The contour may already be in `path` by then, so the caller
// can't take the path as unchanged. Characters that are no command are passed over.
CVX_VornSubpath* ReadPointText(std::string_view text, const PointKeys& keys, CVX_VornPathList& path, Ending closing)
{
    PointTextReader reader(text, keys);
    CVX_VornSubpath* contour = nullptr;
    CVX_VornPathPoint control1, control2, node;
    NodeMode mode = NodeMode::Cusp;
    while (const char command = reader.NextCommand()) {
        if (command == 'M') {
            if (!reader.ReadMode(mode) || !reader.ReadPoint(node, PointKind::Node, mode))
                return nullptr;
            contour = &path.MoveToPoint(node, Ending::DetectClosed);
        } else if (command == 'L') {
            if (!contour || !reader.ReadMode(mode) || !reader.ReadPoint(node, PointKind::Node, mode))
                return nullptr;
            contour->AppendPoint(node);
        } else if (command == 'C') {
            if (!contour || !reader.ReadMode(mode) || !reader.ReadPoint(control1, PointKind::Control, NodeMode::Cusp) ||
                !reader.ReadPoint(control2, PointKind::Control, NodeMode::Cusp) ||
                !reader.ReadPoint(node, PointKind::Node, mode))
                return nullptr;
            // Must come before control1 is appended, while the last point is still the node where
            // the curve starts. Handles at a corner node are hidden.
            control1.handleVisible = contour->LastPoint()->nodeMode != NodeMode::Corner;
            control2.handleVisible = mode != NodeMode::Corner;
            contour->AppendPoint(control1);
            contour->AppendPoint(control2);
            contour->AppendPoint(node);
        } else if (command == 'Z' || command == ';') {
            if (!contour)
                return nullptr;
            contour->RecomputeBounds();
            // Reading stops at the Z, so the semicolon that AppendPointText puts behind it stays
            // unread.
            return path.EndSubpath(command == 'Z' ? closing : Ending::AsItIs);
        }
    }
    // The text ended without Z or semicolon, so points may be missing.
    return nullptr;
}
