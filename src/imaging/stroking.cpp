/*
 * Strokes the path of a cairo context in small parts when cairo would be slow with the whole.
 * Curves with sudden turns at their ends are split first, and a simple path then goes straight to
 * cairo. Otherwise dashes are cut here, only where they can be seen, and contours are gathered
 * into short paths, stroked one by one into an alpha mask. The source is painted through that mask
 * once, and the path is set again at the end.
 */
#include "imaging/stroking.h"

#include "geometry/bezier.h"
#include "platform/system/cancel.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

namespace {

using PathData = std::vector<cairo_path_data_t>;

// Points into path data that must stay in place while the segment is used. Not for CLOSE_PATH,
// which has no point behind its header.
struct Segment {
    Point start;
    const cairo_path_data_t* data; // of a line or a curve

    Point At(int i) const { return {data[i].point.x, data[i].point.y}; }
    bool IsCurve() const { return data->header.type == CAIRO_PATH_CURVE_TO; }
    Point End() const { return At(data->header.length - 1); }
    CVX_BezierSegment Curve() const { return {start, At(1), At(2), At(3)}; }
    double GetMostLength() const
    {
        double length = 0;
        for (int i = 1; i < data->header.length; ++i)
            length += Distance(i == 1 ? start : At(i - 1), At(i));
        return length;
    }
};

struct Contour {
    std::vector<Segment> segments; // the line that closes it too
    bool closed = false;
};

void AddPoint(PathData& data, cairo_path_data_type_t type, Point point)
{
    cairo_path_data_t header, place;
    header.header = {type, 2};
    place.point = {point.x, point.y};
    data.push_back(header);
    data.push_back(place);
}

void AddCurve(PathData& data, const CVX_BezierSegment& curve)
{
    cairo_path_data_t header;
    header.header = {CAIRO_PATH_CURVE_TO, 4};
    data.push_back(header);
    for (const Point point : {curve.control1, curve.control2, curve.end}) {
        cairo_path_data_t place;
        place.point = {point.x, point.y};
        data.push_back(place);
    }
}

// Where a curve that begins with a very short handle has turned; else 0
double FindTurn(const CVX_BezierSegment& curve)
{
    constexpr double mostly = 4, latest = 0.25;
    const double turn = mostly * Distance(curve.start, curve.control1) / Distance(curve.control1, curve.control2);
    // Also 0 when the control points coincide: the quotient is then infinite or not a number, and
    // the comparison fails.
    return turn < latest ? turn : 0;
}

// cairo lays both sides of a line along the direction in which each of its steps begins. A curve that turns within the
// first or last step, which may be all of it, would lose half of its width there, or fade away: the turn becomes a
// curve of its own. Empty when there is none.
PathData SplitTurns(std::span<const cairo_path_data_t> path)
{
    PathData result;
    size_t copied = 0;
    Point last, first;
    for (size_t i = 0; i < path.size(); i += path[i].header.length) {
        const Segment segment = {last, &path[i]};
        // End() would take the header of a closing element for a point.
        last = path[i].header.type == CAIRO_PATH_CLOSE_PATH ? first : segment.End();
        if (path[i].header.type == CAIRO_PATH_MOVE_TO)
            first = last;
        if (path[i].header.type != CAIRO_PATH_CURVE_TO)
            continue;
        CVX_BezierSegment curve = segment.Curve();
        const double begin = FindTurn(curve), end = FindTurn(curve.Reversed());
        if (begin == 0 && end == 0)
            continue;
        result.insert(result.end(), path.begin() + copied, path.begin() + i);
        copied = i + path[i].header.length;
        if (begin > 0) {
            const auto [turn, rest] = curve.Split(begin);
            AddCurve(result, turn);
            curve = rest;
        }
        if (end > 0) {
            // end is a share of the whole curve, but only what follows begin is left to split.
            // With 0.2 at both ends, 1 - 0.2 / 0.8 = 0.75 of the rest is 0.8 of the whole. Both
            // are below 0.25, so they can't cross.
            const auto [rest, turn] = curve.Split(1 - end / (1 - begin));
            AddCurve(result, rest);
            curve = turn;
        }
        AddCurve(result, curve);
    }
    if (!result.empty())
        result.insert(result.end(), path.begin() + copied, path.end());
    return result;
}

void SetPath(cairo_t* cairo, std::span<const cairo_path_data_t> data)
{
    cairo_path_t path = {CAIRO_STATUS_SUCCESS, const_cast<cairo_path_data_t*>(data.data()),
                         static_cast<int>(data.size())};
    cairo_new_path(cairo);
    cairo_append_path(cairo, &path);
}

// Calls with each contour of the path.
template<class Use>
void ForEachContour(std::span<const cairo_path_data_t> path, Use use)
{
    Contour contour;
    Point first, last;
    // Holds the closing line, and is filled again for the next contour. What use gets is therefore
    // valid only during its call.
    PathData closing;
    const auto end_contour = [&] {
        if (!contour.segments.empty())
            use(std::as_const(contour));
        contour.segments.clear();
        contour.closed = false;
    };
    for (size_t i = 0; i < path.size(); i += path[i].header.length) {
        const Segment segment = {last, &path[i]};
        switch (path[i].header.type) {
        case CAIRO_PATH_MOVE_TO:
            end_contour();
            first = last = segment.End();
            break;
        case CAIRO_PATH_CLOSE_PATH:
            closing.clear();
            AddPoint(closing, CAIRO_PATH_LINE_TO, first);
            // Three lines and a close give four segments. A contour that is only a point gets a
            // line without length, so that it is passed on too.
            if (last != first || contour.segments.empty())
                contour.segments.push_back({last, closing.data()});
            contour.closed = true;
            end_contour();
            last = first;
            break;
        default: contour.segments.push_back(segment); last = segment.End();
        }
    }
    end_contour();
}

// Lengths are in user units, and taken once: later changes to the context don't show here.
struct View {
    explicit View(cairo_t* cairo)
    {
        const bool has_tips = cairo_get_line_join(cairo) == CAIRO_LINE_JOIN_MITER;
        const double widths = has_tips ? std::max(cairo_get_miter_limit(cairo), 1.5) : 1.5; // 1.5 for square caps
        cairo_matrix_t matrix;
        cairo_get_matrix(cairo, &matrix);
        pixel = 1 / std::max(std::hypot(matrix.xx, matrix.yx), std::hypot(matrix.xy, matrix.yy));
        width = cairo_get_line_width(cairo);
        // How far ink may lie from the path. For a width of 10 and a pixel of 1, a miter limit of
        // 10 gives 5 * 10 + 2 = 52, and round joins give 5 * 1.5 + 2 = 9.5.
        reach = width / 2 * widths + 2 * pixel;
        cairo_clip_extents(cairo, &area.left, &area.top, &area.right, &area.bottom);
        area = Grown(area, reach);
    }

    double pixel, width, reach;
    Bounds area; // from where ink is seen
};

// Strokes a little at a time. Where parts meet, and where contours touch, what they cover of a pixel adds up.
class PartStroker {
public:
    explicit PartStroker(cairo_t* cairo) : cairo_(cairo), view_(cairo), cap_(cairo_get_line_cap(cairo)) {}

    void Add(const Contour& contour)
    {
        if (contour.segments.size() > 2 * PartSize)
            return StrokeInPieces(contour);
        Begin(contour.segments.front().start);
        for (const Segment& segment : contour.segments)
            AddSegment(segment);
        // The line back is among the segments already; this adds the join.
        if (contour.closed)
            cairo_close_path(cairo_);
    }

    bool IsFull() const { return count_ >= PartSize; }

    void Stroke()
    {
        // The box holds the control points, so a curve can't leave it. The line's width isn't in
        // it, but area allows for that.
        if (count_ > 0 && view_.area.Overlaps(box_) && !IsCancelled())
            cairo_stroke(cairo_);
        cairo_new_path(cairo_);
        count_ = 0;
    }

private:
    static constexpr size_t PartSize = 40; // segments; from a few to some hundred it makes little difference

    void Begin(Point point)
    {
        if (count_ == 0)
            box_ = Bounds::Of(point);
        box_.Include(point);
        cairo_move_to(cairo_, point.x, point.y);
    }

    void AddLine(Point to)
    {
        box_.Include(to);
        cairo_line_to(cairo_, to.x, to.y);
        ++count_;
    }

    void AddCurve(const CVX_BezierSegment& curve)
    {
        for (const Point point : {curve.control1, curve.control2, curve.end})
            box_.Include(point);
        cairo_curve_to(cairo_, curve.control1.x, curve.control1.y, curve.control2.x, curve.control2.y, curve.end.x,
                       curve.end.y);
        ++count_;
    }

    void AddSegment(const Segment& segment)
    {
        if (segment.IsCurve())
            AddCurve(segment.Curve());
        else
            AddLine(segment.End());
    }

    void AddFirstHalf(const Segment& segment)
    {
        if (segment.IsCurve())
            AddCurve(segment.Curve().Split(0.5).first);
        else
            AddLine((segment.start + segment.End()) / 2);
    }

    void BeginWithSecondHalf(const Segment& segment)
    {
        const CVX_BezierSegment half = segment.IsCurve() ? segment.Curve().Split(0.5).second : CVX_BezierSegment();
        Begin(segment.IsCurve() ? half.start : (segment.start + segment.End()) / 2);
        if (segment.IsCurve())
            AddCurve(half);
        else
            AddLine(segment.End());
    }

    // Cut in the middle of segments, so that each corner is drawn by one part; of long ones, whose direction is exact.
    void StrokeInPieces(const Contour& contour)
    {
        // What was gathered before needs its own caps, so it is drawn before the cap changes.
        Stroke();
        std::vector<Segment> segments = contour.segments;
        const auto find_longest = [&](size_t begin, size_t end) {
            // Near the end the range shrinks or is empty. The index is then the number of
            // segments, which the loop doesn't reach, so no cut follows.
            const auto from = segments.begin() + std::min(begin, segments.size());
            const auto to = segments.begin() + std::min(end, segments.size());
            return std::ranges::max_element(from, to, {}, &Segment::GetMostLength) - segments.begin();
        };
        // Butt ends meet exactly at a cut; round or square ones would reach into the next part.
        cairo_set_line_cap(cairo_, CAIRO_LINE_CAP_BUTT);
        if (contour.closed) {
            // A closed contour begins in the middle of a long segment and finishes with that
            // segment's first half, so that no corner is left without its join.
            std::ranges::rotate(segments, segments.begin() + find_longest(0, PartSize));
            BeginWithSecondHalf(segments.front());
        } else {
            Begin(segments.front().start);
            AddSegment(segments.front());
        }
        // The next cut lies 20 to 39 segments on: after one at 31, it is the longest of 51 to 70.
        size_t cut = find_longest(PartSize / 2, PartSize);
        for (size_t i = 1; i < segments.size(); ++i) {
            if (i != cut) {
                AddSegment(segments[i]);
                continue;
            }
            AddFirstHalf(segments[i]);
            Stroke();
            BeginWithSecondHalf(segments[i]);
            cut = find_longest(i + PartSize / 2, i + PartSize);
        }
        if (contour.closed)
            AddFirstHalf(segments.front());
        Stroke();
        cairo_set_line_cap(cairo_, cap_);
        // The pieces had butt ends, so the two real ends get their caps here, pointing away from
        // the neighbouring point, which on a curve is a control point.
        if (!contour.closed && cap_ != CAIRO_LINE_CAP_BUTT) {
            AddCap(segments.front().start, segments.front().At(1));
            AddCap(segments.back().End(), segments.back().IsCurve() ? segments.back().At(2) : segments.back().start);
        }
    }

    void AddCap(Point end, Point from)
    {
        Begin(end);
        // A square cap is a line of half the width beyond the end, 5 for a width of 10. For a
        // round one cairo draws a line without length as a disc.
        if (cap_ == CAIRO_LINE_CAP_SQUARE) {
            cairo_set_line_cap(cairo_, CAIRO_LINE_CAP_BUTT);
            AddLine(end + Normalized(end - from) * (cairo_get_line_width(cairo_) / 2));
        } else {
            AddLine(end);
        }
        Stroke();
        cairo_set_line_cap(cairo_, cap_);
    }

    cairo_t* cairo_;
    const View view_;
    const cairo_line_cap_t cap_;
    size_t count_ = 0;
    Bounds box_;
};

// Cuts contours into the dashes that are seen, and numbers them as if all were.
class Dasher {
public:
    explicit Dasher(cairo_t* cairo) : view_(cairo), pattern_(cairo_get_dash_count(cairo))
    {
        cairo_get_dash(cairo, pattern_.data(), &offset_);
        // Places with an even index must be dashes each time round, so an odd pattern is doubled,
        // as cairo sees it: 1, 2, 3 becomes 1, 2, 3, 1, 2, 3.
        if (pattern_.size() % 2 != 0)
            pattern_.insert(pattern_.end(), pattern_.begin(), pattern_.end());
        period_ = std::accumulate(pattern_.begin(), pattern_.end(), 0.0);

        // What is finer than the pixels covers as much of them when it is coarser.
        const double factor = std::max(view_.pixel / period_, 1.0);
        // With 0.1, 0.3 and a pixel of 1 the factor is 2.5: 0.25 and 0.75 still cover a quarter,
        // with fewer dashes. The offset grows too, which keeps the phase.
        for (double* length : {&offset_, &period_})
            *length *= factor;
        for (double& length : pattern_)
            length *= factor;
    }

    void Cut(const Contour& contour)
    {
        const size_t begin = dashes_.size(), first = numbers_.size();
        const Point start = contour.segments.front().start;
        // Begins a new run, so that none mixes dashes of two contours: after number 20 comes (20 /
        // 16 + 1) * 16 = 32.
        number_ = numbers_.empty() ? 0 : (numbers_.back() / StrokedTogether + 1) * StrokedTogether;
        place_ = 0;
        left_ = pattern_[0];
        Advance(offset_);
        is_drawing_ = false;
        for (const Segment& segment : contour.segments) {
            if (segment.IsCurve())
                CutCurve(segment.Curve());
            else
                CutLine(segment.start, segment.End());
        }
        // is_drawing_ is true only once this contour has added a dash, so the point at begin + 1
        // exists.
        if (contour.closed && is_drawing_ && Point{dashes_[begin + 1].point.x, dashes_[begin + 1].point.y} == start)
            JoinEnds(begin, first);
    }

    const PathData& GetDashes() const { return dashes_; }
    const std::vector<size_t>& GetNumbers() const { return numbers_; }

private:
    void Advance(double length)
    {
        // Whole periods are only counted, so the time doesn't grow with the length. From the start
        // of the pattern 3, 2, a length of 11 skips two periods and walks 1, which leaves 2 of the
        // dash.
        const double rest = std::fmod(length, period_);
        SkipPeriods(std::round((length - rest) / period_));
        length = rest;
        for (; length >= left_; BeginNext())
            length -= left_;
        left_ -= length;
    }

    // Whole periods change neither the place nor what is left of it, only the number.
    void SkipPeriods(double count) { number_ += static_cast<size_t>(count) * (pattern_.size() / 2); }

    void BeginNext() // dash or gap
    {
        place_ = (place_ + 1) % pattern_.size();
        left_ = pattern_[place_];
        number_ += place_ % 2 == 0;
    }

    void CutCurve(const CVX_BezierSegment& curve)
    {
        constexpr double most_lines = 4000;
        const double polygon = Distance(curve.start, curve.control1) + Distance(curve.control1, curve.control2) +
                               Distance(curve.control2, curve.end);
        // Grows with the root of the size: a polygon of 100, a width of 10 and a pixel of 1 give
        // sqrt(460), so 22 lines.
        const double lines =
            std::clamp(std::ceil(std::sqrt((4 * polygon + 6 * view_.width) / view_.pixel)), 1.0, most_lines);
        Point last = curve.start;
        for (int i = 1; i <= lines; ++i) {
            const Point next = i < lines ? curve.PointAt(i / lines) : curve.end;
            CutLine(last, next);
            last = next;
        }
    }

    void CutLine(Point start, Point end)
    {
        // Take a line of 100, seen from 43 to 50, and the pattern 3, 2 at its beginning. Eight
        // periods are skipped, so done is 40, and dashes 8 and 9 are cut, from 40 to 43 and from
        // 45 to 48. The other 50 are only counted. A line without length adds nothing, and at,
        // which would divide by zero, isn't called.
        const double length = Distance(start, end);
        const auto [enters, leaves] = FindViewed(start, end);
        const auto at = [&](double distance) { return start + (end - start) * (distance / length); };
        const double skipped = std::floor(enters * length / period_); // nothing is seen of these
        double done = skipped * period_;
        is_drawing_ &= done == 0;
        SkipPeriods(skipped);
        while (done < leaves * length) {
            const double next = std::min(done + left_, length);
            if (place_ % 2 == 0) {
                if (!std::exchange(is_drawing_, true)) {
                    AddPoint(dashes_, CAIRO_PATH_MOVE_TO, at(done));
                    numbers_.push_back(number_);
                }
                AddPoint(dashes_, CAIRO_PATH_LINE_TO, at(next));
            }
            if (done + left_ <= length) {
                is_drawing_ = false;
                BeginNext();
            } else {
                // The dash or gap goes on in the next line, so a corner can lie within one dash.
                left_ -= length - done;
            }
            done = next;
        }
        if (done < length) {
            // What comes into view again begins a new piece, even if it belongs to the same dash
            // and has its number.
            is_drawing_ = false;
            Advance(length - done);
        }
    }

    // Which share of the line lies where it may be seen
    std::pair<double, double> FindViewed(Point start, Point end) const
    {
        double from = 0, to = 1;
        const auto cut = [&](double place, double way, double low, double high) {
            if (way == 0) {
                to = place >= low && place <= high ? to : 0;
                return;
            }
            // The shares at which the line crosses the two edges: from 0 to 100, edges at 20 and
            // 50 give 0.2 and 0.5. They are sorted because a line may run backwards.
            const auto [first, last] = std::minmax({(low - place) / way, (high - place) / way});
            from = std::max(from, first);
            to = std::min(to, last);
        };
        cut(start.x, end.x - start.x, view_.area.left, view_.area.right);
        cut(start.y, end.y - start.y, view_.area.top, view_.area.bottom);
        return from < to ? std::pair(from, to) : std::pair(0.0, 0.0);
    }

    // The last dash of a closed contour goes on in its first one.
    void JoinEnds(size_t begin, size_t first_number)
    {
        size_t end = begin + 2;
        while (end < dashes_.size() && dashes_[end].header.type == CAIRO_PATH_LINE_TO)
            end += 2;
        // A single dash runs round the whole contour; closing it gives a join instead of two caps.
        if (end == dashes_.size()) {
            cairo_path_data_t close;
            close.header = {CAIRO_PATH_CLOSE_PATH, 1};
            return dashes_.push_back(close);
        }
        // The lines of the first dash, without its MOVE_TO, go behind the last one. Its number is
        // dropped, as numbers_ must keep one entry for each dash.
        const PathData first(dashes_.begin() + begin + 2, dashes_.begin() + end);
        dashes_.erase(dashes_.begin() + begin, dashes_.begin() + end);
        dashes_.insert(dashes_.end(), first.begin(), first.end());
        numbers_.erase(numbers_.begin() + static_cast<ptrdiff_t>(first_number));
    }

    const View view_;
    std::vector<double> pattern_; // dashes and gaps in turn
    double offset_ = 0, period_ = 0;
    size_t place_ = 0;
    double left_ = 0; // of the current dash or gap
    bool is_drawing_ = false;
    PathData dashes_;
    std::vector<size_t> numbers_; // of each dash
    size_t number_ = 0;           // of the current one, or of that before the gap
};

// Whether cairo takes longer for the whole than for its parts
bool IsIntricate(cairo_t* cairo, std::span<const cairo_path_data_t> path)
{
    constexpr size_t few_segments = 200, few_dashes = 400;
    std::vector<double> pattern(cairo_get_dash_count(cairo));
    cairo_get_dash(cairo, pattern.data(), nullptr);
    // The mean of dashes and gaps: 3 and 2 give 2.5, so a length above 1000 is intricate. Without
    // a pattern only the segments count, as length and dash are both 0.
    const double dash = std::accumulate(pattern.begin(), pattern.end(), 0.0) / std::max<size_t>(pattern.size(), 1);
    size_t segments = 0;
    double length = 0;
    ForEachContour(path, [&](const Contour& contour) {
        segments += contour.segments.size();
        for (const Segment& segment : contour.segments)
            length += dash > 0 ? segment.GetMostLength() : 0;
    });
    return segments > few_segments || length > few_dashes * dash;
}

void ClipToInk(cairo_t* cairo)
{
    // The extents must be read before the path is replaced. The group that is pushed next is only
    // as large as this clip.
    const double reach = View(cairo).reach;
    Bounds ink;
    cairo_path_extents(cairo, &ink.left, &ink.top, &ink.right, &ink.bottom);
    ink = Grown(ink, reach);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, ink.left, ink.top, ink.Width(), ink.Height());
    cairo_clip(cairo);
}

// Of numbered contours some may be missing, even in the middle of a run, which isn't divided therefore.
void StrokeInParts(cairo_t* cairo, std::span<const cairo_path_data_t> path, std::span<const size_t> numbers = {})
{
    PartStroker stroker(cairo);
    size_t index = 0, last_run = 0;
    ForEachContour(path, [&](const Contour& contour) {
        // Numbers 16 to 31 are run 1, whichever of them are there. numbers must have an entry for
        // each contour, in the same order.
        const size_t run = (numbers.empty() ? index : numbers[index]) / StrokedTogether;
        if (run != std::exchange(last_run, run) || (numbers.empty() && stroker.IsFull()))
            stroker.Stroke();
        stroker.Add(contour);
        ++index;
    });
    stroker.Stroke();
}

} // namespace

void StrokePath(cairo_t* cairo, bool has_left_out)
{
    if (cairo_surface_get_type(cairo_get_target(cairo)) != CAIRO_SURFACE_TYPE_IMAGE)
        return cairo_stroke_preserve(cairo);
    const std::unique_ptr<cairo_path_t, void (*)(cairo_path_t*)> path(cairo_copy_path(cairo), cairo_path_destroy);
    std::span<const cairo_path_data_t> data(path->data, path->num_data);
    const PathData with_turns = SplitTurns(data);
    if (!with_turns.empty()) {
        data = with_turns;
        SetPath(cairo, data);
    }
    // With contours left out the rest may seem simple, yet it has to look as it does within the
    // whole.
    if (!has_left_out && !IsIntricate(cairo, data))
        return cairo_stroke_preserve(cairo);
    cairo_save(cairo);
    ClipToInk(cairo);
    cairo_push_group_with_content(cairo, CAIRO_CONTENT_ALPHA);
    cairo_set_source_rgb(cairo, 0, 0, 0);
    // Two parts that each cover half of a pixel add up to all of it; laid over each other they
    // would give 0.75. Where they overlap, the sum stops at full.
    cairo_set_operator(cairo, CAIRO_OPERATOR_ADD);
    cairo_new_path(cairo);
    if (cairo_get_dash_count(cairo) > 0) {
        Dasher dasher(cairo);
        ForEachContour(data, [&](const Contour& contour) { dasher.Cut(contour); });
        // The dasher has read the pattern by now; if it stayed, cairo would cut the dashes again.
        cairo_set_dash(cairo, nullptr, 0, 0);
        StrokeInParts(cairo, dasher.GetDashes(), dasher.GetNumbers());
    } else {
        StrokeInParts(cairo, data);
    }
    cairo_pattern_t* mask = cairo_pop_group(cairo);
    // Painting once keeps a translucent source from being laid twice where parts overlap.
    cairo_mask(cairo, mask);
    cairo_pattern_destroy(mask);
    cairo_restore(cairo);
    // cairo_restore doesn't bring back the path. Curves that were split stay so.
    SetPath(cairo, data);
}
