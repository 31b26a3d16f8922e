#include "formats/postscript/scanner.h"

#include "formats/postscript/context.h"

#include <algorithm>
#include <array>

namespace postscript {

namespace {

constexpr int DeepestNesting = 200;
constexpr std::string_view Spaces = " \t\n\v\f\r";

bool IsSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

bool IsLineEnd(char c)
{
    return c == '\n' || c == '\r';
}

bool EndsToken(char c)
{
    static constexpr auto table = [] {
        std::array<bool, 256> ends = {};
        for (const char end : std::string_view(" \t\n\v\f\r(<>[]{}/%"))
            ends[static_cast<uint8_t>(end)] = true;
        return ends;
    }();
    return table[static_cast<uint8_t>(c)];
}

int HexValue(char c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    const int letter = (c | 0x20) - 'a';
    return letter >= 0 && letter < 6 ? letter + 10 : -1;
}

// What follows "%AI5_", with any version number
std::optional<std::string_view> GetIllustratorKeyword(std::string_view comment)
{
    const size_t end = comment.starts_with("%AI") ? comment.find_first_not_of("0123456789", 3) : comment.npos;
    if (end == comment.npos || end == 3 || comment[end] != '_')
        return std::nullopt;
    return comment.substr(end + 1);
}

} // namespace

CommentCode ClassifyComment(std::string_view keyword)
{
    using enum CommentCode;
    using Row = std::pair<std::string_view, CommentCode>;
    static constexpr Row whole[] = {
        {"%%BeginProlog", BeginProlog},
        {"%%EndProlog", EndProlog},
        {"%%EndResource", EndResource},
        {"%%BeginSetup", BeginSetup},
        {"%%EndSetup", EndSetup},
        {"%%PageTrailer", PageTrailer},
        {"%%BeginPageSetup", BeginPageSetup},
        {"%%EndPageSetup", EndPageSetup},
        {"%%Trailer", Trailer},
        {"%%BeginDefaults", BeginDefaults},
        {"%%EndDefaults", EndDefaults},
        {"%%IncludeResource:", IncludeResource},
        {"%%EOF", Eof},
        {"%%EndComments", EndComments},
        {"%%LanguageLevel:", LanguageLevel},
    };
    static constexpr Row starts[] = {
        {"%%BeginResource:", BeginResource},
        {"%%Page:", Page},
        {"%%BeginBinary:", BeginBinary},
        {"%%EndBinary", EndBinary},
    };
    static constexpr Row illustrator[] = {
        {"BeginLayer", BeginLayer},
        {"EndLayer--", EndLayer},
        {"Note", Note},
        {"File", File},
        {"BeginRaster", BeginRaster},
        {"EndRaster", EndRaster},
        {"Begin_NonPrinting", BeginNonPrinting},
        {"End_NonPrinting--", EndNonPrinting},
        {"BeginPalette", BeginPalette},
        {"EndPalette", EndPalette},
    };
    for (const auto& [text, code] : starts) {
        if (keyword.starts_with(text))
            return code;
    }
    const std::optional<std::string_view> own = GetIllustratorKeyword(keyword);
    for (const auto& [text, code] : own ? std::span<const Row>(illustrator) : whole) {
        if (text == own.value_or(keyword))
            return code;
    }
    return Other;
}

// Moving on

std::nullopt_t CVX_PostscriptScanner::EndOfInput()
{
    rest_ = {};
    end_of_input_ = true;
    return std::nullopt;
}

std::string_view CVX_PostscriptScanner::Take(size_t count)
{
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
}

bool CVX_PostscriptScanner::TakePrefix(std::string_view prefix)
{
    return rest_.starts_with(prefix) && !Take(prefix.size()).empty();
}

bool CVX_PostscriptScanner::SkipSpace()
{
    Take(std::find_if_not(rest_.begin(), rest_.end(), IsSpace) - rest_.begin());
    return !rest_.empty();
}

void CVX_PostscriptScanner::SkipLineEnd()
{
    TakePrefix("\r");
    TakePrefix("\n");
}

std::string_view CVX_PostscriptScanner::TakeRegularToken()
{
    return Take(std::find_if(rest_.begin(), rest_.end(), EndsToken) - rest_.begin());
}

std::string_view CVX_PostscriptScanner::ReadLine()
{
    const std::string_view line = Take(std::find_if(rest_.begin(), rest_.end(), IsLineEnd) - rest_.begin());
    end_of_input_ = line.empty() && rest_.empty();
    SkipLineEnd();
    return line;
}

std::string_view CVX_PostscriptScanner::GetData()
{
    if (std::exchange(is_behind_token_, false) && !TakePrefix("\r\n") && !rest_.empty() && IsSpace(rest_[0]))
        Take(1);
    return rest_;
}

void CVX_PostscriptScanner::SkipData(size_t count)
{
    Take(count);
}

bool CVX_PostscriptScanner::SkipThroughLineWith(std::string_view text)
{
    Take(rest_.find(text));
    return !ReadLine().empty();
}

// Objects

std::optional<Object> CVX_PostscriptScanner::NextToken()
{
    if (pushed_back_)
        return std::exchange(pushed_back_, std::nullopt);
    is_behind_token_ = true;
    while (SkipSpace() && rest_[0] == '}')
        Take(1);
    return ReadObject();
}

std::optional<Object> CVX_PostscriptScanner::ReadObject()
{
    if (!SkipSpace())
        return EndOfInput();
    if (!EndsToken(rest_[0]))
        return ParseNumberOrName(TakeRegularToken());
    if (rest_[0] == '%')
        return ReadComment();
    const char first = Take(1)[0];
    if (depth_ == DeepestNesting)
        return std::nullopt;

    std::optional<Object> object;
    ++depth_;
    switch (first) {
    case '(': object = ReadString(); break;
    case '<': object = ReadAngleBracket(); break;
    case '>': object = TakePrefix(">") ? std::optional<Object>(Bracket::CloseDict) : std::nullopt; break;
    case '[': object = Bracket::OpenArray; break;
    case ']': object = Bracket::CloseArray; break;
    case '{': object = ReadProcedure(); break;
    case '/': object = ReadName(); break;
    }
    --depth_;
    return object;
}

Object CVX_PostscriptScanner::ParseNumberOrName(std::string_view token)
{
    if (token[0] <= '9' || token.size() == 3 || token.size() == 8) { // "inf", "nan" and "infinity" are reals
        const bool has_point = std::ranges::find(token, '.') != token.end();
        if (const std::optional<int32_t> integer = has_point ? std::nullopt : ParseIntegerToken(token))
            return *integer;
        if (const std::optional<double> real = ParseRealToken(token))
            return *real;
    }
    return {context_.heap.Intern(token), true};
}

std::optional<Object> CVX_PostscriptScanner::ReadName()
{
    const bool is_immediate = TakePrefix("/");
    if (!SkipSpace())
        return EndOfInput();
    Name name = nullptr;
    if (!EndsToken(rest_[0]) || rest_[0] == '}')
        name = context_.heap.Intern(TakeRegularToken());
    else if (const std::optional<Object> other = ReadObject())
        name = context_.heap.KeyOf(*other);
    else
        return std::nullopt;

    const bool is_looked_up = is_immediate && *name != "DeviceRGB" && *name != "DeviceCMYK";
    const Object* value = is_looked_up ? context_.Find(name) : nullptr;
    return value ? *value : Object(name, is_immediate);
}

std::optional<Object> CVX_PostscriptScanner::ReadAngleBracket()
{
    if (TakePrefix("<"))
        return Bracket::OpenDict;
    if (TakePrefix("?"))
        return rest_.starts_with("xpacket") ? ReadPacket() : ReadString();
    if (!TakePrefix("~"))
        return ReadHexString();
    const std::optional<std::string_view> digits = ReadAscii85String();
    if (!digits)
        return std::nullopt;
    String* string = context_.NewString(*digits);
    string->is_ascii85 = true;
    return string;
}

std::optional<Object> CVX_PostscriptScanner::ReadString()
{
    std::string text;
    bool is_escaped = false;
    for (size_t depth = 1; !rest_.empty();) {
        const char c = Take(1)[0];
        if (c == ')' && !is_escaped && --depth == 0)
            return context_.NewString(text);
        depth += c == '(' && !is_escaped;
        is_escaped = c == '\\' && !is_escaped;
        if (!IsLineEnd(c))
            text += c;
        else if (!text.ends_with('\n'))
            text += '\n';
    }
    return EndOfInput();
}

std::optional<Object> CVX_PostscriptScanner::ReadHexString()
{
    std::string bytes;
    for (bool is_high = true; SkipSpace(); is_high = !is_high) {
        const char c = Take(1)[0];
        if (c == '>')
            return context_.NewString(bytes);
        const int digit = HexValue(c);
        if (digit < 0)
            return std::nullopt;
        if (is_high)
            bytes += static_cast<char>(digit << 4);
        else
            bytes.back() = static_cast<char>(bytes.back() | digit);
    }
    return EndOfInput();
}

std::optional<std::string_view> CVX_PostscriptScanner::ReadAscii85String()
{
    // Writers that break their lines by length may part the two characters.
    for (size_t tilde = rest_.find('~'); tilde != rest_.npos; tilde = rest_.find('~', tilde + 1)) {
        const size_t end = rest_.find_first_not_of(Spaces, tilde + 1);
        if (end != rest_.npos && rest_[end] == '>')
            return Take(end + 1).substr(0, tilde + 1);
    }
    return EndOfInput();
}

// Metadata in XML, which passes as one string
std::optional<Object> CVX_PostscriptScanner::ReadPacket()
{
    ReadLine();
    const std::string_view start = rest_;
    if (!SkipThroughLineWith("<?xpacket end"))
        return EndOfInput();
    return context_.NewString(std::string("<?").append(start, 0, start.size() - rest_.size()));
}

std::optional<Object> CVX_PostscriptScanner::ReadProcedure()
{
    std::vector<Object> elements;
    while (!SkipSpace() || !TakePrefix("}")) {
        const std::optional<Object> element = ReadObject();
        if (!element)
            return std::nullopt;
        if (element->kind != Kind::Comment && element->kind != Kind::StructuredComment)
            elements.push_back(*element);
    }
    return context_.NewProcedure(std::move(elements));
}

// Comments

std::optional<Object> CVX_PostscriptScanner::ReadComment()
{
    const std::string_view line = ReadLine();
    Object comment;
    if (!line.starts_with("%%") && !GetIllustratorKeyword(line)) {
        if (line.starts_with("%ADOBeginClientInjection:") && !SkipThroughLineWith("%ADOEndClientInjection:"))
            return EndOfInput();
        comment.kind = Kind::Comment;
        return comment;
    }
    const std::string_view keyword = line.substr(0, line.find_first_of(Spaces));
    const CommentCode code = FollowPlacedDocuments(keyword);
    if (code == CommentCode::Eof)
        context_.running = false;
    comment_arguments_ = line.substr(keyword.size());
    comment.kind = Kind::StructuredComment;
    comment.integer = static_cast<int32_t>(code);
    return comment;
}

// The sections and the end of a placed document aren't the file's. What marks data that must not run still counts.
CommentCode CVX_PostscriptScanner::FollowPlacedDocuments(std::string_view keyword)
{
    if (keyword == "%%BeginDocument" || keyword.starts_with("%%BeginDocument:"))
        ++placed_documents_;
    else if (keyword == "%%EndDocument" && placed_documents_ > 0)
        --placed_documents_;
    const CommentCode code = ClassifyComment(keyword);
    const bool marks_data = code == CommentCode::BeginBinary || code >= CommentCode::BeginRaster;
    return placed_documents_ == 0 || marks_data ? code : CommentCode::Other;
}

std::vector<std::string_view> CVX_PostscriptScanner::GetCommentArguments() const
{
    constexpr size_t most = 8;
    const std::string_view text = comment_arguments_;
    std::vector<std::string_view> words;
    for (size_t start = text.find_first_not_of(Spaces); start != text.npos && words.size() < most;) {
        const size_t end = text.find_first_of(Spaces, start);
        words.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(Spaces, end);
    }
    return words;
}

std::optional<BinarySection> CVX_PostscriptScanner::ReadBinaryData()
{
    constexpr std::string_view end_mark = "%%EndBinary";
    while (!rest_.empty() && IsLineEnd(rest_[0]))
        Take(1);
    const std::string_view start = rest_;
    const std::string_view header = ReadLine();
    const size_t line_end = start.size() - rest_.size() - header.size(); // one byte or two

    size_t end = rest_.find(end_mark);
    while (end != rest_.npos && end > 0 && !IsLineEnd(rest_[end - 1]))
        end = rest_.find(end_mark, end + 1);
    if (end == rest_.npos)
        return EndOfInput();
    std::string_view data = Take(end);
    data.remove_suffix(std::min<size_t>(data.size(), line_end == 2 && data.ends_with("\r\n") ? 2 : 1));
    ReadLine();
    return BinarySection{header, data};
}

} // namespace postscript
