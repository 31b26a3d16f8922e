#include "formats/foreign/hpgl/importer.h"

#include "document/objects/group.h"
#include "formats/import/shape_builder.h"

#include <charconv>

namespace {

constexpr std::string_view Blanks = " \t\r\n\v\f", Separators = "; \t\r\n\v\f";

// Whole ones
double ToInternalUnits(double steps)
{
    constexpr double StepsPerInch = 1016;
    return std::trunc(steps / StepsPerInch * InternalUnitsFactor + 0.5);
}

bool IsDigit(char letter)
{
    return letter >= '0' && letter <= '9';
}

class PlotReader {
public:
    PlotReader(std::string_view text, CVX_VornObject& group) : text_(text), builder_{.current_group = &group} {}

    void Read()
    {
        constexpr int MostPages = 2;
        while (SkipAny(Separators), !text_.empty() && pages_ <= MostPages)
            HandleInstruction();
        builder_.OnEndPath();
    }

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

    // As the page has it: y downwards, and later pages further right
    std::optional<Point> ReadPoint()
    {
        const std::optional<double> x = ReadNumber(), y = x ? ReadNumber() : std::nullopt;
        return y ? std::optional(Point{ToInternalUnits(*x), -ToInternalUnits(*y)}) : std::nullopt;
    }

    void HandleInstruction()
    {
        if (Take("PU") || TakeShortForm("U")) {
            while (const std::optional<Point> to = ReadPoint())
                lifted_at_ = to;
        } else if (Take("PD") || TakeShortForm("D")) {
            while (const std::optional<Point> to = ReadPoint())
                DrawTo(*to);
        } else if (Take("PG")) {
            builder_.OnEndPath();
            builder_.current_shape = nullptr;
        } else if (Take("TB")) {
            BeginPage();
        } else {
            text_.remove_prefix(std::min(text_.find_first_of(Separators), text_.size()));
        }
    }

    void DrawTo(Point to)
    {
        if (lifted_at_) {
            if (!builder_.current_shape)
                builder_.OnBeginShape().SetFillType(FillType::None);
            builder_.OnMoveTo(lifted_at_->x + page_offset_, lifted_at_->y);
            lifted_at_.reset();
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
    ShapeBuilder builder_;
    std::optional<Point> lifted_at_ = Point(); // none while the pen is down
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
    PlotReader(*text, *group).Read();
    group->SetPosition(0, 0);
    group->name = file.GetFileName();
    ObjectPtr drawing = OnlyChildOrAll(std::move(group));
    drawing->SetLibrary(drawing->name.GetText());
    return Finish(std::move(drawing), file);
}
