#include "formats/svg/parser/values.h"

#include <charconv>
#include <cstring>
#include <numbers>

namespace vxsvgparser {

namespace {

constexpr double LargestNumber = 1e15; // sums and squares of such numbers stay finite

bool IsDigit(char character)
{
    return character >= '0' && character <= '9';
}

bool Take(std::string_view& text, char wanted)
{
    if (!text.starts_with(wanted))
        return false;
    text.remove_prefix(1);
    return true;
}

// Reads a number and returns what follows it; null when there is none. Files consist of little else: up to 15 digits
// without an exponent are read here, where one division rounds as the library would.
inline const char* ReadNumber(const char* at, const char* end, double& value)
{
    static constexpr double powers[] = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                        1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const bool is_negative = at != end && *at == '-';
    if (is_negative || (at != end && *at == '+'))
        ++at;
    const char* start = at;
    uint64_t digits = 0;
    const auto read_digits = [&] {
        const char* first = at;
        for (; at != end && IsDigit(*at); ++at)
            digits = digits * 10 + (*at - '0');
        return at - first;
    };
    const ptrdiff_t whole = read_digits();
    const ptrdiff_t decimals = at != end && *at == '.' ? (++at, read_digits()) : 0;
    if (whole + decimals == 0)
        return nullptr;
    if (whole + decimals < std::ssize(powers) && (at == end || (*at != 'e' && *at != 'E'))) {
        value = static_cast<double>(static_cast<int64_t>(digits)) / powers[decimals];
    } else {
        const auto [after, error] = std::from_chars(start, end, value);
        if (error != std::errc() && after - at > 1 && at[1] == '-') // too small to be told from 0
            value = 0;
        else if (error != std::errc() || value > LargestNumber)
            return nullptr;
        at = after;
    }
    value = is_negative ? -value : value;
    return at;
}

std::optional<CVX_Matrix3x3> MakeTransform(std::string_view name, const double* n, size_t count)
{
    const double angle = n[0] * std::numbers::pi / 180;
    if (name == "matrix" && count == 6)
        return CVX_Matrix3x3{n[0], n[1], 0, n[2], n[3], 0, n[4], n[5], 1};
    if (name == "translate" && (count == 1 || count == 2))
        return Translation({n[0], n[1]});
    if (name == "scale" && (count == 1 || count == 2))
        return CVX_Matrix3x3{.m00 = n[0], .m11 = n[count - 1]};
    if (name == "rotate" && (count == 1 || count == 3))
        return TurnAbout({n[1], n[2]}, -n[0], -n[0]);
    if (name == "translateX" && count == 1)
        return Translation({n[0], 0});
    if (name == "translateY" && count == 1)
        return Translation({0, n[0]});
    if (name == "scaleX" && count == 1)
        return CVX_Matrix3x3{.m00 = n[0]};
    if (name == "scaleY" && count == 1)
        return CVX_Matrix3x3{.m11 = n[0]};
    if (name == "skewX" && count == 1)
        return CVX_Matrix3x3{.m10 = std::tan(angle)};
    if (name == "skewY" && count == 1)
        return CVX_Matrix3x3{.m01 = std::tan(angle)};
    return std::nullopt;
}

// Of an angle or a length; none means degrees or pixels.
double TakeUnit(std::string_view& text)
{
    static constexpr std::pair<std::string_view, double> units[] = {
        {"px", 1},         {"deg", 1},        {"grad", 0.9},     {"rad", 180 / std::numbers::pi},
        {"turn", 360},     {"mm", 96 / 25.4}, {"cm", 96 / 2.54}, {"in", 96},
        {"pt", 96.0 / 72}, {"pc", 16}};
    for (const auto& [name, size] : units) {
        if (text.starts_with(name)) {
            text.remove_prefix(name.size());
            return size;
        }
    }
    return 1;
}

class PathReader {
public:
    PathReader(std::string_view text, CVX_SvgPathData& path) : at_(text.data()), end_(at_ + text.size()), path_(path) {}

    bool Read()
    {
        for (;;) {
            while (at_ != end_ && IsSpace(*at_))
                ++at_;
            if (at_ == end_)
                return true;
            const char letter = *at_++;
            is_relative_ = letter >= 'a';
            if (!ReadCommand(is_relative_ ? static_cast<char>(letter - 'a' + 'A') : letter))
                return false;
        }
    }

private:
    using enum CVX_SvgPathData::Step;

    // As often as there are numbers for it
    bool ReadCommand(char command)
    {
        switch (command) {
        case 'M':
            if (!ReadNumbers(2))
                return true;
            Add(Move, start_ = PointAt(0));
            [[fallthrough]];
        case 'L':
            while (ReadNumbers(2))
                Add(Line, PointAt(0));
            return true;
        case 'H':
            while (ReadNumbers(1))
                Add(Line, {Origin().x + numbers_[0], current_.y});
            return true;
        case 'V':
            while (ReadNumbers(1))
                Add(Line, {current_.x, Origin().y + numbers_[0]});
            return true;
        case 'C':
            while (ReadNumbers(6))
                AddCubic(PointAt(0), PointAt(2), PointAt(4));
            return true;
        case 'S':
            while (ReadNumbers(4))
                AddCubic(ReflectionAfter(Cubic), PointAt(0), PointAt(2));
            return true;
        case 'Q':
            while (ReadNumbers(4))
                AddQuadratic(PointAt(0), PointAt(2));
            return true;
        case 'T':
            while (ReadNumbers(2))
                AddQuadratic(ReflectionAfter(Quadratic), PointAt(0));
            return true;
        case 'A':
            while (ReadNumbers(3) && ReadArcFlags() && ReadNumbers(2, 5)) {
                path_.numbers.insert(path_.numbers.end(), numbers_, numbers_ + 5);
                Add(Arc, PointAt(5));
            }
            return true;
        case 'Z':
            path_.steps.push_back(Close);
            current_ = start_;
            return true;
        default: return false;
        }
    }

    bool ReadNumbers(int count, int first = 0)
    {
        for (int i = first; i < first + count; ++i) {
            PassSeparators();
            const char* after = ReadNumber(at_, end_, numbers_[i]);
            if (!after)
                return false;
            at_ = after;
        }
        return true;
    }

    // Flags are numbers, but compact files write them as single digits with nothing between them and what follows.
    bool ReadArcFlags()
    {
        bool is_compact = false;
        for (const int i : {3, 4}) {
            PassSeparators();
            const char* start = at_;
            if (!ReadNumbers(1, i))
                return false;
            const bool runs_on = at_ != end_ && (*at_ == '.' || *at_ == '-');
            is_compact = at_ - start > 1 && IsDigit(start[0]) && (is_compact || IsDigit(start[1]) || runs_on);
            numbers_[i] = is_compact ? *start - '0' : std::trunc(numbers_[i]);
            if (is_compact)
                at_ = start + 1;
        }
        return true;
    }

    void PassSeparators()
    {
        while (at_ != end_ && *at_ <= ',' && (*at_ == ',' || IsSpace(*at_)))
            ++at_;
    }

    Point Origin() const { return is_relative_ ? current_ : Point(); }
    Point PointAt(int index) const { return Origin() + Point{numbers_[index], numbers_[index + 1]}; }
    Point ReflectionAfter(CVX_SvgPathData::Step step) const
    {
        return !path_.steps.empty() && path_.steps.back() == step ? 2 * current_ - control_ : current_;
    }

    void AddNumbers(Point point)
    {
        path_.numbers.push_back(point.x);
        path_.numbers.push_back(point.y);
    }
    void Add(CVX_SvgPathData::Step step, Point to)
    {
        path_.steps.push_back(step);
        AddNumbers(current_ = to);
    }
    void AddCubic(Point control1, Point control2, Point to)
    {
        AddNumbers(control1);
        AddNumbers(control_ = control2);
        Add(Cubic, to);
    }
    void AddQuadratic(Point control, Point to)
    {
        AddNumbers(control_ = control);
        Add(Quadratic, to);
    }

    const char* at_;
    const char* const end_;
    CVX_SvgPathData& path_;
    bool is_relative_ = false;
    double numbers_[7] = {};
    Point start_, current_;
    Point control_; // the last one of the last curve
};

} // namespace

std::optional<std::string_view> Attributes::Find(const char* name) const
{
    for (const char* const* pair = pairs_; *pair; pair += 2) {
        if (**pair == *name && std::strcmp(*pair, name) == 0)
            return pair[1];
    }
    return std::nullopt;
}

CVX_SvgLength Attributes::GetLength(const char* name, CVX_SvgLength fallback) const
{
    return ParseLength(Find(name).value_or("")).value_or(fallback);
}

void SkipSpace(std::string_view& text)
{
    while (!text.empty() && IsSpace(text.front()))
        text.remove_prefix(1);
}

void SkipSeparators(std::string_view& text)
{
    while (!text.empty() && (IsSpace(text.front()) || text.front() == ','))
        text.remove_prefix(1);
}

std::string_view Trim(std::string_view text)
{
    SkipSpace(text);
    while (!text.empty() && IsSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

std::optional<double> TakeNumber(std::string_view& text)
{
    std::string_view rest = text;
    SkipSpace(rest);
    double value = 0;
    const char* end = rest.data() + rest.size();
    const char* after = ReadNumber(rest.data(), end, value);
    if (!after)
        return std::nullopt;
    text = {after, end};
    return value;
}

std::optional<double> ParseFraction(std::string_view text)
{
    const std::optional<double> value = TakeNumber(text);
    return value && text.starts_with('%') ? *value * 0.01 : value;
}

std::optional<CVX_SvgLength> ParseLength(std::string_view text)
{
    static constexpr std::pair<std::string_view, Unit> suffixes[] = {
        {"cm", Unit::Cm}, {"em", Unit::Em}, {"ex", Unit::Ex},     {"in", Unit::In},
        {"mm", Unit::Mm}, {"pc", Unit::Pc}, {"%", Unit::Percent}, {"pt", Unit::Pt}};
    const std::optional<double> value = TakeNumber(text);
    if (!value)
        return std::nullopt;
    for (const auto& [suffix, unit] : suffixes) {
        if (text.starts_with(suffix) && Trim(text) == suffix)
            return CVX_SvgLength{*value, unit};
    }
    return CVX_SvgLength{*value};
}

std::vector<CVX_SvgLength> ParseLengths(std::string_view text)
{
    std::vector<CVX_SvgLength> lengths;
    for (SkipSeparators(text); !text.empty(); SkipSeparators(text)) {
        const std::string_view word(text.begin(), std::ranges::find_if(text, [](char character) {
                                        return IsSpace(character) || character == ',';
                                    }));
        const std::optional<CVX_SvgLength> length = ParseLength(word);
        if (!length)
            break;
        lengths.push_back(*length);
        text.remove_prefix(word.size());
    }
    return lengths;
}

CVX_SvgFit ParseFit(std::string_view text)
{
    static constexpr std::string_view alignments[] = {"xMinYMin", "xMidYMin", "xMaxYMin", "xMinYMid", "xMidYMid",
                                                      "xMaxYMid", "xMinYMax", "xMidYMax", "xMaxYMax"};
    text = Trim(text);
    CVX_SvgFit fit = {.slices = text.ends_with("slice"), .stretches = text.starts_with("none")};
    const ptrdiff_t index = std::ranges::find(alignments, text.substr(0, 8)) - alignments;
    if (index < std::ssize(alignments))
        fit.alignment = Point{double(index % 3), double(index / 3)} / 2;
    return fit;
}

CVX_SvgViewBox ParseViewBox(std::string_view text)
{
    CVX_SvgViewBox view_box;
    for (double* number : {&view_box.x, &view_box.y, &view_box.width, &view_box.height}) {
        SkipSeparators(text);
        *number = TakeNumber(text).value_or(0);
    }
    return view_box;
}

CVX_Matrix3x3 FitInto(const CVX_SvgViewBox& seen, Point size)
{
    double x = size.x / seen.width, y = size.y / seen.height;
    if (!seen.fit.stretches)
        x = y = seen.fit.slices ? std::max(x, y) : std::min(x, y);
    const Point spare = size - Point{seen.width * x, seen.height * y};
    CVX_Matrix3x3 matrix = Translation({-seen.x, -seen.y});
    matrix.Scale(x, y);
    matrix.Translate(seen.fit.alignment.x * spare.x, seen.fit.alignment.y * spare.y);
    return matrix;
}

bool ParseTransform(std::string_view text, CVX_Matrix3x3& matrix)
{
    for (SkipSeparators(text); !text.empty(); SkipSeparators(text)) {
        const size_t open = text.find('(');
        if (open == std::string_view::npos)
            return false;
        const std::string_view name = Trim(text.substr(0, open));
        text.remove_prefix(open + 1);

        double numbers[6] = {};
        size_t count = 0;
        while (const std::optional<double> number = TakeNumber(text)) {
            if (count == std::size(numbers))
                return false;
            numbers[count++] = *number * TakeUnit(text);
            SkipSpace(text);
            Take(text, ',');
        }
        SkipSpace(text);
        const std::optional<CVX_Matrix3x3> step = MakeTransform(name, numbers, count);
        if (!step || !Take(text, ')'))
            return false;
        matrix = CVX_Matrix3x3::Product(*step, matrix);
    }
    return true;
}

bool ParsePathData(std::string_view text, CVX_SvgPathData& path)
{
    return PathReader(text, path).Read();
}

bool ParsePoints(std::string_view text, CVX_SvgPathData& path)
{
    do {
        double pair[2];
        for (double& number : pair) {
            SkipSeparators(text);
            const std::optional<double> read = TakeNumber(text);
            if (!read)
                return false;
            number = *read;
        }
        path.steps.push_back(path.steps.empty() ? CVX_SvgPathData::Move : CVX_SvgPathData::Line);
        path.numbers.insert(path.numbers.end(), std::begin(pair), std::end(pair));
        SkipSpace(text);
    } while (!text.empty());
    return true;
}

} // namespace vxsvgparser
