/*
 * Turns the text of an HP-GL plot into shapes within one group. Import hands the whole file to a
 * PlotReader, whose loop takes one instruction at a time from the front of the text and calls the
 * handler found in a table. Handlers change the pen, the units, the lettering or the polygon being
 * kept, or they draw; drawing runs in plotter steps until ToPage turns places into page units for
 * the ShapeBuilder. Two flags carry the state between them: one says that a contour is open, the
 * other that a shape is there to take it. A handler that changes how lines look must therefore
 * call EndShape, so that the next line begins a new shape.
 */
#include "formats/foreign/hpgl/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/curves.h"
#include "formats/foreign/hpgl/letters.h"
#include "formats/import/shape_builder.h"
#include "platform/system/cancel.h"

#include <charconv>
#include <map>

namespace {

constexpr std::string_view Blanks = " \t\r\n\v\f", Separators = "; \t\r\n\v\f";

double ToInternalUnits(double steps)
{
    // 1016 steps an inch are 40 a millimeter, which SetLineType and SetLetterSize rely on with
    // their 40 and 400.
    constexpr double StepsPerInch = 1016;
    return steps / StepsPerInch * InternalUnitsFactor;
}

bool IsDigit(char letter)
{
    return letter >= '0' && letter <= '9';
}

// Which way x and y grow on the page: 1 or -1. Plots of this program count from a corner, which line breaks at their
// end tell; those of others grow upwards.
Point GetDirections(std::string_view plot)
{
    // The header must hold its second sign within the first 60 characters; a later match in the
    // plot doesn't count.
    constexpr size_t Header = 60, Right = 1, Bottom = 2;
    if (!plot.starts_with("IN;VS") || plot.substr(0, Header).find(";P0;PU") == plot.npos)
        return {1, -1};
    // Counts the line breaks at the very end and uses the lowest two bits. None gives {1, 1}, one
    // turns x, two turn y, three turn both, and four count as none again.
    const size_t corner = plot.size() - 1 - plot.find_last_not_of('\n');
    return {corner & Right ? -1.0 : 1.0, corner & Bottom ? -1.0 : 1.0};
}

// Black, red, green, blue, cyan, magenta and yellow
uint32_t ColorOfPen(int pen)
{
    // The values are COLORREFs, with red in the lowest byte, so 0x0000FF is red. Higher pens start
    // over: pen 8 gives (8 - 1) % 7 = 0, black again.
    constexpr uint32_t colors[] = {0, 0x0000FF, 0x00FF00, 0xFF0000, 0xFFFF00, 0xFF00FF, 0x00FFFF};
    return pen > 0 ? colors[(pen - 1) % std::size(colors)] : 0;
}

// Understands the lines, arcs, areas and labels of HP-GL. Places are kept in steps of the plotter, y upwards.
class PlotReader {
public:
    // Keeps views into the text and a reference to the group, so both must outlive the reader.
    PlotReader(std::string_view text, CVX_VornObject& group)
        : text_(text), last_mark_(text.rfind(EndOfLabel)),
          directions_(GetDirections(text)), builder_{.current_group = &group}, group_(group)
    {
    }

    void Read()
    {
        // Pages are counted as they begin, so the third TB brings pages_ to 3 and ends the loop. A
        // plot without any TB stays at 0 and is read to its end.
        constexpr int MostPages = 2;
        // The separators go first, so that trailing ones don't count as another instruction.
        // HandleInstruction then takes at least one character from what is left, and that is what
        // lets the loop end.
        while (SkipAny(Separators), !text_.empty() && pages_ <= MostPages && !IsCancelled())
            HandleInstruction();
        // The last path has no later instruction that would end it.
        builder_.OnEndPath();
    }

    Flags<LeftOut> left_out;

private:
    static constexpr char EndOfLabel = '\x03';

    // What letters look like
    struct Lettering {
        Point size = {0.187 * 400, 0.269 * 400}; // of a capital, in steps
        Point direction = {1, 0};
        double slant = 0;
        Point more{}; // room between letters and lines, in shares of what is usual
        int origin = 1;
        bool is_downwards = false;
    };

    // ---- The text ----

    void SkipAny(std::string_view letters)
    {
        // When nothing else follows, the search gives npos, and the minimum makes that the whole
        // rest.
        text_.remove_prefix(std::min(text_.find_first_not_of(letters), text_.size()));
    }

    // The letter found stays in the text, unlike with Take.
    void SkipTo(std::string_view letters) { text_.remove_prefix(std::min(text_.find_first_of(letters), text_.size())); }

    bool Take(std::string_view start)
    {
        const bool found = text_.starts_with(start);
        text_.remove_prefix(found ? start.size() : 0);
        return found;
    }

    // The digit is looked at but left for the numbers that follow: "U100,200" loses just its U.
    bool TakeShortForm(std::string_view letter) { return text_.size() >= 2 && IsDigit(text_[1]) && Take(letter); }

    // With the comma behind it
    std::optional<double> ReadNumber()
    {
        // Returns nothing if no number stands here, but a comma is still taken, so an empty field
        // counts as one left out and the next call reads the field behind it.
        SkipAny(Blanks);
        // std::from_chars takes a minus but no plus.
        Take("+");
        // A minus is accepted only in front, so "10-5" reads as 10 and leaves -5 for the next
        // call.
        const std::string_view digits = text_.substr(0, text_.find_first_not_of("0123456789.", text_.starts_with('-')));
        double value = 0;
        const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
        text_.remove_prefix(digits.size());
        SkipAny(Blanks);
        Take(",");
        // The limit also keeps the many casts to int defined, as they would not be for larger
        // values.
        return result.ec == std::errc() && std::abs(value) <= INT32_MAX ? std::optional(value) : std::nullopt;
    }

    std::optional<Point> ReadPair()
    {
        // The second number is read only after a first. A lone number is used up and gives no
        // pair.
        const std::optional<double> x = ReadNumber(), y = x ? ReadNumber() : std::nullopt;
        return y ? std::optional(Point{*x, *y}) : std::nullopt;
    }

    // From the drawing's units to steps
    Point ToLength(Point way) const { return {way.x * unit_.x, way.y * unit_.y}; }
    Point ToSteps(Point place) const { return ToLength(place) + zero_; }
    std::optional<Point> ReadPlace(bool is_relative)
    {
        const std::optional<Point> read = ReadPair();
        // A relative way is only scaled; zero_ belongs to absolute places alone.
        return !read ? std::nullopt : std::optional(is_relative ? pen_ + ToLength(*read) : ToSteps(*read));
    }

    void HandleInstruction()
    {
        static constexpr std::pair<std::string_view, void (PlotReader::*)()> instructions[] = {
            {"PU", &PlotReader::LiftPen},
            {"PD", &PlotReader::LowerPen},
            {"PA", &PlotReader::CountFromOrigin},
            {"PR", &PlotReader::CountFromPen},
            {"AA", &PlotReader::DrawArc<false>},
            {"AR", &PlotReader::DrawArc<true>},
            {"AT", &PlotReader::DrawArcThrough<false>},
            {"RT", &PlotReader::DrawArcThrough<true>},
            {"CI", &PlotReader::DrawCircle},
            {"EW", &PlotReader::DrawWedge<false>},
            {"WG", &PlotReader::DrawWedge<true>},
            {"EA", &PlotReader::DrawRectangle<false, false>},
            {"ER", &PlotReader::DrawRectangle<true, false>},
            {"RA", &PlotReader::DrawRectangle<false, true>},
            {"RR", &PlotReader::DrawRectangle<true, true>},
            {"PE", &PlotReader::ReadPacked},
            {"PM", &PlotReader::KeepPolygon},
            {"EP", &PlotReader::DrawPolygon<false>},
            {"FP", &PlotReader::DrawPolygon<true>},
            {"SP", &PlotReader::SelectPen},
            {"PW", &PlotReader::SetPenWidth},
            {"LT", &PlotReader::SetLineType},
            {"IP", &PlotReader::SetCorners},
            {"SC", &PlotReader::SetScale},
            {"RO", &PlotReader::Turn},
            {"IN", &PlotReader::Begin},
            {"DF", &PlotReader::Begin},
            {"LB", &PlotReader::ReadLabel<true>},
            {"BL", &PlotReader::ReadLabel<false>},
            {"PB", &PlotReader::DrawLabel},
            {"DT", &PlotReader::SetLabelEnd},
            {"SI", &PlotReader::SetLetterSize<false>},
            {"SR", &PlotReader::SetLetterSize<true>},
            {"DI", &PlotReader::SetLetterDirection<false>},
            {"DR", &PlotReader::SetLetterDirection<true>},
            {"DV", &PlotReader::SetDownwards},
            {"SL", &PlotReader::SetSlant},
            {"ES", &PlotReader::SetLetterSpace},
            {"LO", &PlotReader::SetLabelOrigin},
            {"CP", &PlotReader::MoveByLetters},
            {"PG", &PlotReader::EndPage},
            {"TB", &PlotReader::BeginPage},
        };
        if (TakeShortForm("U"))
            return LiftPen();
        if (TakeShortForm("D"))
            return LowerPen();
        // Handlers start right behind the two letters and needn't read all their numbers. What
        // they leave, such as the 2 of "SP1,2", comes back here as an unknown instruction and is
        // skipped up to the next separator.
        const auto found = std::ranges::find(instructions, text_.substr(0, 2),
                                             &std::pair<std::string_view, void (PlotReader::*)()>::first);
        if (found != std::end(instructions)) {
            text_.remove_prefix(2);
            return (this->*found->second)();
        }
        // Others may follow without a separator.
        const auto is_letter = [&](size_t at) { return at < text_.size() && text_[at] >= 'A' && text_[at] <= 'Z'; };
        // A quoted comment is skipped as a whole, since it may hold separators. Another unknown
        // pair of letters loses just its numbers: after "VS10PU5,5" the text goes on with PU.
        // Anything else is dropped up to the next separator.
        if (Take("CO\"") && text_.find('"') != text_.npos)
            text_.remove_prefix(text_.find('"') + 1);
        else if (is_letter(0) && is_letter(1) && !is_letter(2))
            text_.remove_prefix(std::min(text_.find_first_not_of("0123456789.,+-", 2), text_.size()));
        else
            SkipTo(Separators);
    }

    // ---- Lines ----

    void LiftPen()
    {
        // Ends the contour but not the shape, so separate lines of one pen gather in the same
        // shape.
        is_down_ = is_drawing_ = false;
        MoveAlong();
    }

    void LowerPen()
    {
        // An open contour goes on, so several PD in a row make one line.
        is_down_ = true;
        MoveAlong();
    }

    void CountFromOrigin()
    {
        is_relative_ = false;
        MoveAlong();
    }

    void CountFromPen()
    {
        is_relative_ = true;
        MoveAlong();
    }

    void MoveAlong()
    {
        // Takes pairs until something other than a number comes, so an instruction without numbers
        // only changes the pen or the way of counting.
        while (const std::optional<Point> to = ReadPlace(is_relative_)) {
            // While a polygon is kept, its points count whether the pen is down or not.
            if (is_down_ || polygon_)
                DrawTo(*to);
            // The start of label lines follows the pen, so a carriage return in a label leads back
            // to the last place moved to.
            label_start_ = pen_ = *to;
        }
    }

    Point ToPage(Point steps) const
    {
        // turn_ is where the x axis leads, and the y axis is a quarter turn further. With turn_ =
        // {0, 1} the place (3, 5) becomes (-5, 3). The turn comes before the directions of the
        // page, as it is meant for y upwards.
        const Point turned = steps.x * turn_ + steps.y * Point{-turn_.y, turn_.x};
        return {ToInternalUnits(turned.x) * directions_.x + page_offset_, ToInternalUnits(turned.y) * directions_.y};
    }

    void BeginLine(Point from)
    {
        // With a contour already open there is nothing to begin, and the given place is ignored.
        if (std::exchange(is_drawing_, true))
            return;
        // The shape is made only when a line really comes, so changes of pen without lines leave
        // no empty shapes. A polygon needs none, as KeepPolygon has already pointed the builder at
        // it.
        if (!polygon_ && !std::exchange(has_shape_, true)) {
            CVX_VornObject& shape = builder_.OnBeginShape();
            shape.SetFillType(FillType::None);
            // Pen 1 leaves the new shape's own color as it is.
            if (pen_number_ > 1)
                shape.SetStrokeColor(CVX_VornColor::FromColorRef(ColorOfPen(pen_number_)));
            if (const auto width = pen_widths_.find(pen_number_); width != pen_widths_.end())
                shape.SetStrokeWidth(width->second);
            SetDashes(shape, dashes_);
        }
        const Point at = ToPage(from);
        builder_.OnMoveTo(at.x, at.y);
    }

    void DrawTo(Point to)
    {
        // The pen's place matters only if this begins a contour. The pen itself isn't moved here;
        // callers set pen_ afterwards, or the next contour would begin at the old place.
        BeginLine(pen_);
        const Point at = ToPage(to);
        builder_.OnLineTo(at.x, at.y);
    }

    void DrawCurves(const std::vector<CVX_BezierSegment>& curves)
    {
        // The curves must join, because only the first start can open a contour; the others find
        // one open. The pen isn't moved here either.
        for (const CVX_BezierSegment& curve : curves) {
            BeginLine(curve.start);
            builder_.OnCurveTo(ToPage(curve.control1), ToPage(curve.control2), ToPage(curve.end));
        }
    }

    // A contour of its own; the pen stays where it is.
    void DrawClosed(const std::vector<Point>& corners, const std::vector<CVX_BezierSegment>& curves, bool is_filled)
    {
        const Point pen = pen_;
        // Within a polygon this is just one more contour of it; the fill is chosen later by
        // DrawPolygon.
        is_filled = is_filled && !polygon_;
        if (is_filled)
            BeginArea();
        is_drawing_ = false;
        for (size_t i = 0; i < corners.size(); ++i) {
            // The first corner only places the pen, from which the line to the second begins.
            if (i > 0)
                DrawTo(corners[i]);
            pen_ = corners[i];
        }
        DrawCurves(curves);
        // A single corner without curves has opened no contour, so there is none to close.
        if (corners.size() > 1 || !curves.empty())
            builder_.OnEndPath(Ending::Close);
        if (is_filled)
            EndShape();
        pen_ = pen;
        // The closed contour can't be continued, so the next line has to open one of its own.
        is_drawing_ = false;
    }

    void BeginArea()
    {
        // Ends the lines drawn so far before the builder turns to the area.
        builder_.OnEndPath();
        CVX_VornObject& area = builder_.OnBeginShape();
        area.SetStrokeType(StrokeType::None);
        area.SetFillType(FillType::Color);
        area.SetFillColor(CVX_VornColor::FromColorRef(ColorOfPen(pen_number_)));
        // Keeps BeginLine from making a stroked shape in place of this one.
        has_shape_ = true;
    }

    void EndShape()
    {
        // While a polygon is kept, its path stays with it and only the contour is broken, so a
        // change of pen inside doesn't split the polygon. Otherwise the path ends, and the next
        // line makes a shape with the pen, width and dashes of that time.
        if (!polygon_)
            builder_.OnEndPath();
        has_shape_ = polygon_ && has_shape_;
        is_drawing_ = false;
    }

    // ---- Arcs and areas ----

    void AddArc(Point center, double sweep)
    {
        // The radius and the start angle come from where the pen is, so the arc always joins the
        // line before it. Sweeps beyond a full turn are cut to one: 450 degrees draw 360.
        const Point from = pen_ - center;
        const double radius = Length(from);
        const Arc arc = {center,
                         {radius, radius},
                         std::atan2(from.y, from.x),
                         std::clamp(sweep / 360 * FullTurn, -FullTurn, FullTurn)};
        if (is_down_ || polygon_)
            DrawCurves(arc.ToEqualCurves());
        // The pen goes to the arc's end even when it is up and nothing was drawn.
        pen_ = arc.PointAt(arc.start + arc.sweep);
    }

    template<bool is_relative>
    void DrawArc()
    {
        const std::optional<Point> center = ReadPlace(is_relative);
        if (const std::optional<double> sweep = center ? ReadNumber() : std::nullopt)
            AddArc(*center, *sweep);
        // Read only to be used up, since curves need no chords.
        ReadNumber(); // the chords' length
    }

    template<bool is_relative>
    void DrawArcThrough()
    {
        const std::optional<Point> middle = ReadPlace(is_relative), to = middle ? ReadPlace(is_relative) : std::nullopt;
        ReadNumber();
        if (!to)
            return;
        // Finds the circle through the pen, the middle and the end, relative to the pen. From (0,
        // 0) through (1, 1) to (2, 0), a = (1, 1) and b = (2, 0) give a doubled area of -4 and the
        // center (1, 0).
        const Point a = *middle - pen_, b = *to - pen_;
        const double double_area = 2 * Cross(a, b);
        // The three points lie on one line, or two of them coincide. No circle can be found, and
        // the division below would be by zero, so a straight line takes its place.
        if (double_area == 0) {
            if (is_down_ || polygon_)
                DrawTo(*to);
            pen_ = *to;
            return;
        }
        const Point center =
            pen_ + Point{b.y * Dot(a, a) - a.y * Dot(b, b), a.x * Dot(b, b) - b.x * Dot(a, a)} / double_area;
        const Point start = pen_ - center, end = *to - center;
        double sweep = std::atan2(Cross(start, end), Dot(start, end)) / FullTurn * 360;
        // atan2 gives the shorter way round, but the arc must pass the middle point. The sign of
        // the area tells on which side that lies: 90 degrees with a negative area become -270.
        if ((sweep > 0) != (double_area > 0))
            sweep += double_area > 0 ? 360 : -360;
        AddArc(center, sweep);
        // Sets the exact end, so that rounding in AddArc doesn't add up over many arcs.
        pen_ = *to;
    }

    void DrawCircle()
    {
        // A missing radius counts as 0 and draws nothing. The circle is drawn whether the pen is
        // down or not.
        const double radius = std::abs(ReadNumber().value_or(0));
        ReadNumber();
        // Different units along x and y make an ellipse: radius 2 with units of 10 and 20 steps
        // gives radii of 20 and 40.
        const Point radii = {radius * std::abs(unit_.x), radius * std::abs(unit_.y)};
        if (radius > 0)
            DrawClosed({}, Arc{pen_, radii, 0, FullTurn}.ToEqualCurves(), false);
    }

    template<bool is_filled>
    void DrawWedge()
    {
        const std::optional<double> radius = ReadNumber(), start = ReadNumber(), sweep = ReadNumber();
        ReadNumber();
        if (!radius || !start || !sweep || *radius == 0)
            return;
        const Arc arc = {pen_,
                         {*radius * std::abs(unit_.x), *radius * std::abs(unit_.y)},
                         *start / 360 * FullTurn,
                         std::clamp(*sweep / 360 * FullTurn, -FullTurn, FullTurn)};
        // A full turn has no straight sides, so the corners at the center and at the arc's start
        // are left out. Otherwise they give the first side, the arc follows, and closing adds the
        // second.
        const bool is_whole = std::abs(*sweep) >= 360;
        DrawClosed(is_whole ? std::vector<Point>() : std::vector{pen_, arc.PointAt(arc.start)}, arc.ToEqualCurves(),
                   is_filled);
    }

    template<bool is_relative, bool is_filled>
    void DrawRectangle()
    {
        // Only two opposite corners are given; the other two are put together from them, and
        // closing draws the fourth side.
        if (const std::optional<Point> to = ReadPlace(is_relative))
            DrawClosed({pen_, {to->x, pen_.y}, *to, {pen_.x, to->y}}, {}, is_filled);
    }

    // 0 begins a polygon, 1 ends a contour of it, 2 ends it.
    void KeepPolygon()
    {
        const int step = static_cast<int>(ReadNumber().value_or(0));
        if (step == 0) {
            // Ends the path of the lines before the builder is pointed at another shape.
            EndShape();
            polygon_ = std::make_unique<CVX_VornObjectShape>();
            // The builder gets a plain pointer while polygon_ keeps the ownership, so the pointer
            // has to be cleared when the polygon is moved away below.
            builder_.current_shape = polygon_.get();
            return;
        }
        if (!polygon_)
            return;
        // Step 1 stops after closing the contour, and the next point opens another in the same
        // polygon. Any number but 0 and 2 does the same.
        builder_.OnEndPath(Ending::Close);
        is_drawing_ = false;
        if (step == 2) {
            last_polygon_ = std::move(polygon_);
            builder_.current_shape = nullptr;
            // The next line outside the polygon has to make its own shape.
            has_shape_ = false;
        }
    }

    template<bool is_filled>
    void DrawPolygon()
    {
        constexpr size_t most_points = 2'000'000, points_of_object = 16;
        if (polygon_ || !last_polygon_)
            return;
        // Each copy counts its points and 16 more, so that very small ones count too: one of 4
        // points adds 20. The sum over the whole plot is bounded, because a few letters of text
        // can ask for another copy of a large polygon.
        copied_points_ += points_of_object + last_polygon_->CountPoints(false);
        if (copied_points_ > most_points)
            return void(left_out |= LeftOut::Others);
        EndShape();
        // A copy, as the same polygon may be both filled and edged.
        ObjectPtr shape = last_polygon_->Clone();
        shape->SetFillType(is_filled ? FillType::Color : FillType::None);
        shape->SetStrokeType(is_filled ? StrokeType::None : StrokeType::Color);
        const CVX_VornColor color = CVX_VornColor::FromColorRef(ColorOfPen(pen_number_));
        is_filled ? shape->SetFillColor(color) : shape->SetStrokeColor(color);
        group_.AddChild(std::move(shape));
    }

    // Numbers of six bits in each letter, or five; the last letter of each comes from the upper half.
    void ReadPacked()
    {
        // The whole instruction is taken from the text at once, so leaving early below still
        // continues at the semicolon.
        const std::string_view packed = text_.substr(0, text_.find(';'));
        text_.remove_prefix(packed.size());
        int bits = 6, fraction = 0;
        bool is_up = false, is_absolute = false;
        std::optional<double> x;
        for (size_t at = 0; at < packed.size();) {
            const auto number = [&]() -> std::optional<double> {
                uint64_t value = 0;
                for (int shift = 0; at < packed.size() && shift < 40; shift += bits) {
                    const int digit = (packed[at++] & 0x7F) - '?', base = 1 << bits;
                    if (digit < 0) {
                        // Undoes the step of the loop, so that a skipped letter doesn't move the
                        // digits after it.
                        shift -= bits;
                        continue;
                    }
                    value |= uint64_t(digit % base) << shift;
                    // The lowest bit is the sign, the rest the amount. In five bits "H`" has the
                    // digits 9 and 33: 9 + (1 << 5) = 41 is odd and gives -20.
                    if (digit >= base)
                        return (value & 1 ? -1.0 : 1.0) * static_cast<double>(value >> 1);
                }
                // The text ran out, or the digits went on too long, before a last digit came.
                return std::nullopt;
            };
            // Each sign moves on by itself and continues the outer loop. Those for a lifted pen
            // and an absolute place last for one pair; the number of bits and the fraction stay
            // until the end of the instruction.
            switch (packed[at]) {
            case '7': bits = 5, ++at; continue;
            case '<': is_up = true, ++at; continue;
            case '=': is_absolute = true, ++at; continue;
            case ':':
                ++at;
                ChangePen(static_cast<int>(number().value_or(0)));
                continue;
            case '>':
                ++at;
                fraction = static_cast<int>(number().value_or(0));
                continue;
            default: break;
            }
            const std::optional<double> value = number();
            if (!value)
                return;
            // The first number of a pair waits here for the second.
            if (!x) {
                x = value;
                continue;
            }
            // The fraction is a count of binary places: with 3 of them, 20 stands for 20 / 8 =
            // 2.5.
            const Point read = Point{*std::exchange(x, std::nullopt), *value} * std::ldexp(1, -fraction);
            // Pairs are relative unless marked, whatever PA or PR said before.
            const Point to = std::exchange(is_absolute, false) ? ToSteps(read) : pen_ + ToLength(read);
            // Lines are drawn unless marked as lifted; PU and PD have no say here.
            if (std::exchange(is_up, false))
                is_drawing_ = false;
            else
                DrawTo(to);
            pen_ = to;
        }
    }

    // ---- Pens and coordinates ----

    void SelectPen() { ChangePen(static_cast<int>(ReadNumber().value_or(0))); }

    void ChangePen(int pen)
    {
        // Pen 0 and a missing number keep the present pen. Choosing the same pen again doesn't
        // split the shape.
        if (pen > 0 && pen != std::exchange(pen_number_, pen))
            EndShape();
    }

    // In millimeters, of one pen or of the present one
    void SetPenWidth()
    {
        const std::optional<double> width = ReadNumber();
        const int pen = static_cast<int>(ReadNumber().value_or(pen_number_));
        // A width that is missing, not positive or above 100 mm changes nothing.
        if (!width || !(*width > 0) || *width > 100)
            return;
        pen_widths_[pen] = *width * UnitsPerMillimeter;
        // The width of another pen doesn't touch the shape being drawn.
        if (pen == pen_number_)
            EndShape();
    }

    // A kind of dashes, and how long they are together
    void SetLineType()
    {
        // Shares in percent, dash and gap in turn, each row adding up to 100; a dash of 0 is a
        // dot.
        static constexpr double kinds[][8] = {{0, 100},        {50, 50},         {70, 30},
                                              {80, 10, 0, 10}, {70, 10, 10, 10}, {50, 10, 10, 10, 10, 10}};
        const std::optional<double> kind = ReadNumber();
        const double length = ReadNumber().value_or(4), in_millimeters = ReadNumber().value_or(0);
        // Negative kinds are drawn like positive ones. Kind 0, an unknown kind or none at all
        // gives solid lines.
        const int index = std::abs(static_cast<int>(kind.value_or(0)));
        std::vector<double> dashes;
        if (kind && index >= 1 && index <= std::ssize(kinds)) {
            // Without millimeters the length is a percentage of the diagonal between the corners.
            // "LT2,5,1" means 5 mm, or 200 steps, and kind 2 splits them into a dash and a gap of
            // 100 steps.
            const double steps = in_millimeters != 0 ? length * 40 : length / 100 * Distance(corners_[0], corners_[1]);
            const auto& lengths = kinds[index - 1];
            // i ^ 1 is the other half of the pair, so the row ends at the first pair that is
            // empty, while a dot with its gap is kept.
            for (size_t i = 0; i < 2 || (i < std::size(lengths) && lengths[i] + lengths[i ^ 1] > 0); ++i)
                dashes.push_back(ToInternalUnits(steps * lengths[i] / 100));
        }
        // Repeating the same line type doesn't split the shape.
        if (dashes != std::exchange(dashes_, dashes))
            EndShape();
    }

    void SetCorners()
    {
        const std::optional<Point> first = ReadPair(), second = first ? ReadPair() : std::nullopt;
        // Taken before the first corner changes. If only that one is given, the second moves
        // along: (0, 0) and (100, 50) with "IP10,10" become (10, 10) and (110, 60).
        const Point size = corners_[1] - corners_[0];
        corners_[0] = first.value_or(UsualCorners[0]);
        corners_[1] = second ? *second : first ? corners_[0] + size : UsualCorners[1];
        FitUnits();
    }

    void SetScale()
    {
        const std::optional<double> left = ReadNumber(), right = ReadNumber(), bottom = ReadNumber(),
                                    top = ReadNumber();
        scale_kind_ = static_cast<int>(ReadNumber().value_or(0));
        // Unequal ends are required because FitUnits divides by their difference. If a number is
        // missing or ends are equal, the scale is switched off.
        is_scaled_ = left && right && bottom && top && *left != *right && *bottom != *top;
        if (is_scaled_)
            seen_ = {*left, *bottom, *right, *top};
        ReadPair(); // where it lies in the rest of the paper
        FitUnits();
    }

    // What the drawing's units are between the two corners
    void FitUnits()
    {
        // Must run after each change of the corners or the scale, since unit_ and zero_ are
        // derived from both.
        constexpr int same_both_ways = 1, given_in_steps = 2;
        unit_ = {1, 1};
        zero_ = {};
        if (!is_scaled_)
            return;
        const Point size = corners_[1] - corners_[0];
        // With the usual corners "SC0,100,0,100" gives 10000 / 100 = 100 steps a unit along x and
        // 7200 / 100 = 72 along y.
        Point step = {size.x / (seen_.right - seen_.left), size.y / (seen_.bottom - seen_.top)};
        Point spare{};
        if (scale_kind_ == given_in_steps) {
            // For this kind the second and fourth numbers of SC are steps in a unit, not ends.
            step = {seen_.right, seen_.bottom};
        } else if (scale_kind_ == same_both_ways) {
            // Takes the smaller unit both ways, keeps the signs and centers the drawing in the
            // room left. In the example above both become 72, and x is moved by (100 - 72) * 100 /
            // 2 = 1400 steps.
            const double smaller = std::min(std::abs(step.x), std::abs(step.y));
            const Point same = {std::copysign(smaller, step.x), std::copysign(smaller, step.y)};
            spare =
                Point{(step.x - same.x) * (seen_.right - seen_.left), (step.y - same.y) * (seen_.bottom - seen_.top)} /
                2;
            step = same;
        }
        unit_ = step;
        // Where the drawing's (0, 0) lies, chosen so that its left lower end falls on the first
        // corner, moved by the spare room.
        zero_ = corners_[0] + spare - Point{seen_.left * step.x, seen_.top * step.y};
    }

    void Turn()
    {
        // The mask also brings negative and large angles into range: -90 gives -1 & 3 = 3, and 450
        // gives 5 & 3 = 1.
        const int quarters = static_cast<int>(std::lround(ReadNumber().value_or(0) / 90)) & 3;
        constexpr Point directions[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
        turn_ = directions[quarters];
        // The same steps now lie elsewhere on the page, so a line mustn't run on from the old
        // place.
        is_drawing_ = false;
    }

    void Begin()
    {
        is_down_ = is_drawing_ = is_relative_ = is_scaled_ = false;
        lettering_ = {};
        // The dashes belong to the shape being drawn, so it has to end before they are cleared.
        // Without dashes the shape may go on.
        if (!dashes_.empty())
            EndShape();
        dashes_.clear();
        // With is_scaled_ off this sets units back to single steps.
        FitUnits();
    }

    // ---- Labels ----

    template<bool is_drawn>
    void ReadLabel()
    {
        constexpr size_t longest = 1000, most_letters = 200'000;
        // Tells whether the usual end mark still comes somewhere ahead. If not, a semicolon ends
        // the label, as it would otherwise swallow the rest of the plot. An end set by DT is
        // searched for in any case.
        const bool has_mark = last_mark_ != text_.npos && text_.data() <= start_ + last_mark_;
        label_ = text_.substr(0, text_.find(label_end_ != EndOfLabel || has_mark ? label_end_ : ';'));
        // Takes the end mark too, unless the text ended before it.
        text_.remove_prefix(std::min(label_.size() + 1, text_.size()));
        letters_ += label_.size();
        // A label that is too long, or beyond the sum for the plot, is emptied and noted as left
        // out, but its text has been skipped all the same.
        if (label_.size() > longest || letters_ > most_letters) {
            left_out |= LeftOut::Texts;
            label_ = {};
        }
        // BL only stores the label, which PB then draws.
        if (is_drawn)
            DrawLabel();
    }

    // What has no letter is named as left out.
    void DrawLabel()
    {
        const Point step = GetLetterStep(), shift = GetLabelShift();
        const bool is_down = lettering_.is_downwards;
        const Point next_letter = ToLetter(is_down ? Point{0, -step.y} : Point{step.x, 0});
        const Point next_line = ToLetter(is_down ? Point{-step.x, 0} : Point{0, -step.y});
        // Kept apart from pen_, because DrawLetter moves the pen along its strokes.
        Point at = pen_;
        for (const char letter : label_) {
            if (letter == '\r') {
                at = label_start_;
            } else if (letter == '\n') {
                // The start moves as well, so a carriage return after a line feed leads to the
                // start of the new line.
                label_start_ += next_line;
                at += next_line;
            } else {
                DrawLetter(letter, at - shift);
                at += next_letter;
            }
        }
        // The pen ends behind the last letter, where a following label continues. The shift for
        // the label's origin isn't part of this.
        pen_ = at;
        is_drawing_ = false;
    }

    // From steps along and across the line of text
    Point ToLetter(Point way) const
    {
        // The direction has length 1, so lengths are kept. The second axis is a quarter turn to
        // the left, upwards for ordinary text.
        const Point& along = lettering_.direction;
        return along * way.x + Point{-along.y, along.x} * way.y;
    }

    Point GetLetterStep() const
    {
        // A letter takes one and a half widths and a line two heights: the usual 74.8 by 107.6
        // steps give 112.2 and 215.2.
        return {1.5 * lettering_.size.x * (1 + lettering_.more.x), 2 * lettering_.size.y * (1 + lettering_.more.y)};
    }

    void DrawLetter(char letter, Point at)
    {
        const auto strokes = GetLetterStrokes(letter);
        left_out |= FlagIf(strokes.empty() && letter != ' ', LeftOut::Texts);
        for (const std::vector<Point>& stroke : strokes) {
            is_drawing_ = false;
            for (size_t i = 0; i < stroke.size(); ++i) {
                // Strokes are stored in the letter's own box; as shares of it they fit any size.
                // The slant then moves each point sideways in proportion to its height.
                const Point share = {stroke[i].x / LetterWidth, stroke[i].y / LetterHeight};
                const Point to =
                    at + ToLetter({(share.x * lettering_.size.x + share.y * lettering_.size.y * lettering_.slant),
                                   share.y * lettering_.size.y});
                if (i > 0)
                    DrawTo(to);
                // Strokes are drawn whether the pen is down or not, and the first point of each
                // only places the pen.
                pen_ = to;
            }
        }
    }

    // The label's place is its lower left corner, or another of nine, which may lie a little beside it.
    Point GetLabelShift() const
    {
        // Origins 1 to 9 run up each column, from left to right: place / 3 is the column, place %
        // 3 the row. Origin 5 gives 1 and 1, the middle. 11 to 19 repeat them with a gap, and 10
        // is treated like 9.
        const int place = std::min((lettering_.origin - 1) % 10, 8);
        // The last letter has no space behind it: three letters of width 10 take 3 * 15 - 5 = 40.
        const double length = GetLetterStep().x * static_cast<double>(label_.size()) - lettering_.size.x / 2;
        const bool is_beside = lettering_.origin > 10;
        const double gap_x = is_beside ? lettering_.size.x / 2 : 0, gap_y = is_beside ? lettering_.size.y / 2 : 0;
        // The result is subtracted from the place, so the negative gap of the first column and row
        // moves the label right and up.
        return ToLetter({length * (place / 3) / 2 + gap_x * (place / 3 - 1),
                         lettering_.size.y * (place % 3) / 2 + gap_y * (place % 3 - 1)});
    }

    void SetLabelEnd()
    {
        label_end_ = text_.empty() || text_[0] == ';' ? EndOfLabel : text_[0];
        // A semicolon stays in the text as the separator; only a real end letter is taken.
        text_.remove_prefix(text_.empty() || text_[0] == ';' ? 0 : 1);
    }

    // In centimeters, or in hundredths of the way between the corners
    template<bool is_relative>
    void SetLetterSize()
    {
        constexpr double steps_in_centimeter = 400;
        const std::optional<Point> size = ReadPair();
        // Worked out at once, so corners set later don't change the size. With the usual corners
        // the shares 0.75 and 1.5 give 75 by 108 steps.
        const Point whole = (corners_[1] - corners_[0]) / 100;
        if (is_relative)
            lettering_.size = {size.value_or(Point{0.75, 1.5}).x * whole.x,
                               size.value_or(Point{0.75, 1.5}).y * whole.y};
        else
            lettering_.size = size ? *size * steps_in_centimeter : Lettering().size;
    }

    template<bool is_relative>
    void SetLetterDirection()
    {
        const Point whole = is_relative ? corners_[1] - corners_[0] : Point{1, 1};
        const Point read = ReadPair().value_or(Point{1, 0}), way = {read.x * whole.x, read.y * whole.y};
        // ToLetter needs length 1, and a direction of no length keeps the one before.
        if (Length(way) > 0)
            lettering_.direction = way / Length(way);
    }

    void SetDownwards() { lettering_.is_downwards = ReadNumber().value_or(0) != 0; }
    void SetSlant() { lettering_.slant = std::clamp(ReadNumber().value_or(0), -5.0, 5.0); }

    void SetLetterSpace()
    {
        lettering_.more.x = ReadNumber().value_or(0);
        lettering_.more.y = ReadNumber().value_or(0);
    }

    // GetLabelShift counts on 1 to 19; a smaller number would give it negative columns and rows.
    void SetLabelOrigin() { lettering_.origin = std::clamp(static_cast<int>(ReadNumber().value_or(1)), 1, 19); }

    void MoveByLetters()
    {
        const std::optional<Point> count = ReadPair(); // else the next line begins
        const Point step = GetLetterStep(), across = ToLetter({0, count ? count->y * step.y : -step.y});
        label_start_ += across;
        // With numbers the pen moves by letters and lines, and the label's start only by the
        // lines. Without them it goes to the start of the next line, like a carriage return with a
        // line feed.
        pen_ = count ? pen_ + ToLetter({count->x * step.x, 0}) + across : label_start_;
        is_drawing_ = false;
    }

    // ---- Pages ----

    void EndPage() { EndShape(); }

    // Later pages lie further right. The third number is the width.
    void BeginPage()
    {
        constexpr double Gap = 100;
        // The first two numbers are only passed over; without a third the width before it stays.
        if (ReadNumber() && ReadNumber())
            page_width_ = ReadNumber().value_or(page_width_);
        // The first page isn't moved. Each later one is moved by the width just read and the gap,
        // which is in internal units already.
        if (++pages_ > 1)
            page_offset_ += ToInternalUnits(page_width_) + Gap;
    }

    static constexpr Point UsualCorners[] = {{603, 521}, {10603, 7721}};

    std::string_view text_; // what is left of it
    // Set from text_ before anything is taken from it, so it must stay declared after text_.
    // ReadLabel needs it to compare its place with last_mark_.
    const char* const start_ = text_.data();
    const size_t last_mark_; // that ends a label
    const Point directions_;
    ShapeBuilder builder_;
    CVX_VornObject& group_;

    Point pen_;
    int pen_number_ = 1;
    std::map<int, double> pen_widths_;
    bool is_down_ = false, is_drawing_ = false; // a contour
    bool has_shape_ = false;                    // that takes the next contour
    bool is_relative_ = false;                  // points count from where the pen is
    std::vector<double> dashes_;
    ObjectPtr polygon_, last_polygon_; // that is being kept, and that was
    size_t copied_points_ = 0;

    Point corners_[2] = {UsualCorners[0], UsualCorners[1]};
    Bounds seen_; // between them; its top is the lower end
    bool is_scaled_ = false;
    int scale_kind_ = 0;
    Point unit_ = {1, 1}, zero_; // in steps
    Point turn_ = {1, 0};        // where the x axis leads

    Lettering lettering_;
    // A view into the plot, valid as long as the text given to the constructor.
    std::string_view label_;
    size_t letters_ = 0; // of all labels
    Point label_start_;  // where its lines begin
    char label_end_ = EndOfLabel;
    int pages_ = 0;
    double page_width_ = 0, page_offset_ = 0;
};

} // namespace

ObjectPtr CVX_VornObjectImporterPlt::Import(const CVX_FilePath& file, ImportFlags)
{
    const std::optional<std::string> text = file.ReadAll();
    if (!text)
        return Fail(ForeignError::CannotOpen);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    // The reader adds to the group by reference, so it isn't used for drawing once the group is
    // moved away below.
    PlotReader reader(*text, *group);
    reader.Read();
    left_out = reader.left_out;
    group->SetPosition(0, 0);
    group->name = file.GetFileName();
    ObjectPtr drawing = OnlyChildOrAll(std::move(group));
    drawing->SetLibrary(drawing->name.GetText());
    return Finish(std::move(drawing), file);
}
