#include "formats/foreign/hpgl/importer.h"

#include "document/objects/group.h"
#include "formats/import/shape_builder.h"

#include <charconv>

namespace {

constexpr std::string_view Blanks = " \t\r\n\v\f", Separators = "; \t\r\n\v\f";

double ToInternalUnits(double steps)
{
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
    constexpr size_t Header = 60, Right = 1, Bottom = 2;
    if (!plot.starts_with("IN;VS") || plot.substr(0, Header).find(";P0;PU") == plot.npos)
        return {1, -1};
    const size_t corner = plot.size() - 1 - plot.find_last_not_of('\n');
    return {corner & Right ? -1.0 : 1.0, corner & Bottom ? -1.0 : 1.0};
}

class PlotReader {
public:
    PlotReader(std::string_view text, CVX_VornObject& group)
        : text_(text), directions_(GetDirections(text)), builder_{.current_group = &group}
    {
    }

    void Read()
    {
        constexpr int MostPages = 2;
        while (SkipAny(Separators), !text_.empty() && pages_ <= MostPages)
            HandleInstruction();
        builder_.OnEndPath();
    }

    Flags<LeftOut> left_out;

private:
    void SkipAny(std::string_view letters)
    {
        text_.remove_prefix(std::min(text_.find_first_not_of(letters), text_.size()));
    }

    bool Take(std::string_view start)
    {
        const bool found = text_.starts_with(start);
        text_.remove_prefix(found ? start.size() : 0);
        return found;
    }

    bool TakeShortForm(std::string_view letter) { return text_.size() >= 2 && IsDigit(text_[1]) && Take(letter); }

    // With the comma behind it
    std::optional<double> ReadNumber()
    {
        SkipAny(Blanks);
        const std::string_view digits = text_.substr(0, text_.find_first_not_of("0123456789.", text_.starts_with('-')));
        double value = 0;
        const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
        text_.remove_prefix(digits.size());
        SkipAny(Blanks);
        Take(",");
        return result.ec == std::errc() && std::abs(value) <= INT32_MAX ? std::optional(value) : std::nullopt;
    }

    // As the page has it: y downwards
    std::optional<Point> ReadPoint()
    {
        const std::optional<double> x = ReadNumber(), y = x ? ReadNumber() : std::nullopt;
        return y ? std::optional(Point{ToInternalUnits(*x) * directions_.x, ToInternalUnits(*y) * directions_.y})
                 : std::nullopt;
    }

    void HandleInstruction()
    {
        if (Take("PU") || TakeShortForm("U")) {
            is_down_ = is_drawing_ = false;
            MoveAlong();
        } else if (Take("PD") || TakeShortForm("D")) {
            is_down_ = true;
            MoveAlong();
        } else if (Take("PA")) {
            is_relative_ = false;
            MoveAlong();
        } else if (Take("PR")) {
            is_relative_ = true;
            MoveAlong();
        } else if (Take("LB")) { // a text, up to its end mark
            left_out |= LeftOut::Texts;
            text_.remove_prefix(
                std::min(text_.find_first_of(text_.find('\x03') != text_.npos ? "\x03" : ";"), text_.size()));
            Take("\x03");
        } else if (Take("PG")) {
            builder_.OnEndPath();
            builder_.current_shape = nullptr;
        } else if (Take("TB")) {
            BeginPage();
        } else {
            constexpr std::string_view shapes[] = {"AA", "AR", "CI", "EA", "ER", "EW", "RA", "RR", "WG", "PE"};
            if (std::ranges::find(shapes, text_.substr(0, 2)) != std::end(shapes))
                left_out |= LeftOut::Others;
            text_.remove_prefix(std::min(text_.find_first_of(Separators), text_.size()));
        }
    }

    void MoveAlong()
    {
        while (const std::optional<Point> read = ReadPoint()) {
            const Point to = is_relative_ ? pen_ + *read : *read;
            if (is_down_)
                DrawTo(to);
            pen_ = to;
        }
    }

    // Later pages lie further right.
    void DrawTo(Point to)
    {
        if (!std::exchange(is_drawing_, true)) {
            if (!builder_.current_shape)
                builder_.OnBeginShape().SetFillType(FillType::None);
            builder_.OnMoveTo(pen_.x + page_offset_, pen_.y);
        }
        builder_.OnLineTo(to.x + page_offset_, to.y);
    }

    // Its third number is the width.
    void BeginPage()
    {
        constexpr double Gap = 100;
        if (ReadNumber() && ReadNumber())
            page_width_ = ReadNumber().value_or(page_width_);
        if (++pages_ > 1)
            page_offset_ += ToInternalUnits(page_width_) + Gap;
    }

    std::string_view text_; // what is left of it
    const Point directions_;
    ShapeBuilder builder_;
    Point pen_;
    bool is_down_ = false, is_drawing_ = false; // a contour
    bool is_relative_ = false;                  // points count from where the pen is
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
    PlotReader reader(*text, *group);
    reader.Read();
    left_out = reader.left_out;
    group->SetPosition(0, 0);
    group->name = file.GetFileName();
    ObjectPtr drawing = OnlyChildOrAll(std::move(group));
    drawing->SetLibrary(drawing->name.GetText());
    return Finish(std::move(drawing), file);
}
