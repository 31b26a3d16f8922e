/*
 * Reads a content stream once from front to back, with rest_ as the part not read yet; each helper
 * cuts what it reads off its front. Next gathers operands until it meets a word that is neither a
 * number nor true, false or null, and returns that word as the operator. A picture in the content
 * is handled on the way: BI notes where its entries begin, ID cuts out entries and data, and
 * scanning goes on after EI. Operators and pictures are views into the content, so it must outlive
 * them.
 */
#include "formats/pdf/reader/content_scanner.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>

namespace vxpdf {

namespace {

constexpr size_t MostOperands = 64; // a color has 32 components at most
// Holds for one outermost array together with all arrays in it; elements beyond it are dropped.
constexpr size_t MostElements = 65536;

enum class Class : char { Regular, Blank, Delimiter };

constexpr std::array<Class, 256> Classes = [] {
    // Starts out as Regular everywhere, since that is the enumerator with value 0.
    std::array<Class, 256> classes{};
    for (const char blank : {'\0', '\t', '\n', '\f', '\r', ' '})
        classes[blank] = Class::Blank;
    for (const char delimiter : std::string_view("()<>[]{}/%"))
        classes[delimiter] = Class::Delimiter;
    return classes;
}();

Class ClassOf(char byte)
{
    // Where char is signed, a byte from 0x80 on would be a negative index without the cast.
    return Classes[static_cast<uint8_t>(byte)];
}

bool StartsNumber(char byte)
{
    return (byte >= '0' && byte <= '9') || byte == '-' || byte == '+' || byte == '.';
}

// As far as it is one
double ToNumber(std::string_view word)
{
    const bool is_negative = word.starts_with('-');
    // Signs are stripped here because from_chars takes no plus and at most one minus. So "--5"
    // becomes -5 and "1.2.3" becomes 1.2, while a word of signs alone is left empty and counts as
    // 0.
    word.remove_prefix(std::min(word.find_first_not_of("+-"), word.size()));
    double number = 0;
    if (!word.empty() && StartsNumber(word[0]))
        std::from_chars(word.data(), word.data() + word.size(), number, std::chars_format::fixed);
    return is_negative ? -number : number;
}

} // namespace

std::string_view ContentScanner::Next(std::vector<Operand>& operands)
{
    operands.clear();
    size_t open_arrays = 0;
    const auto add = [&](Operand&& operand) {
        // Operators take the operands next to them, so the oldest one gives way. Inside an array
        // nothing is erased, or the array being filled could move or vanish.
        if (open_arrays == 0 && operands.size() == MostOperands)
            operands.erase(operands.begin());
        if (std::vector<Operand>& list = open_arrays ? operands.back().elements : operands; list.size() < MostElements)
            list.push_back(std::move(operand));
    };
    for (SkipBlanks(); !rest_.empty(); SkipBlanks()) {
        if (rest_[0] == '[') {
            Take();
            // Only the outermost bracket makes an operand. Inner ones just raise the depth, so "[1
            // [2 3]]" gives one array with the elements 1, 2 and 3.
            if (open_arrays == 0)
                add({.kind = Operand::Array});
            ++open_arrays;
        } else if (rest_[0] == ']') {
            Take();
            // A closing bracket without an opening one leaves the depth at 0 instead of wrapping
            // it round.
            open_arrays -= open_arrays > 0;
        } else if (ClassOf(rest_[0]) == Class::Delimiter) {
            add(TakeDelimited());
        } else if (const std::string_view word = TakeWord(); StartsNumber(word[0])) {
            add({.kind = Operand::Number, .number = ToNumber(word)});
        } else if (word == "true" || word == "false" || word == "null") {
            // These words are values; without this case they would be returned as operators.
            add({});
        } else {
            // Everything after BI is kept for now, as the length of the entries is known only when
            // ID turns up.
            if (word == "BI")
                picture_.entries = rest_;
            else if (word == "ID")
                TakePictureData();
            return word;
        }
    }
    return {};
}

char ContentScanner::Take()
{
    const char byte = rest_[0];
    rest_.remove_prefix(1);
    return byte;
}

void ContentScanner::SkipBlanks()
{
    while (!rest_.empty()) {
        if (rest_[0] == '%')
            rest_.remove_prefix(std::min(rest_.find_first_of("\r\n"), rest_.size()));
        else if (ClassOf(rest_[0]) == Class::Blank)
            Take();
        else
            return;
    }
}

std::string_view ContentScanner::TakeWord()
{
    size_t size = 0;
    while (size < rest_.size() && ClassOf(rest_[size]) == Class::Regular)
        ++size;
    const std::string_view word = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return word;
}

// No operator that is run reads a dictionary, so its brackets are operands like its entries.
Operand ContentScanner::TakeDelimited()
{
    const char first = Take();
    if (first == '/')
        return {.kind = Operand::Name, .bytes = TakeName()};
    if (first == '(')
        return {.kind = Operand::String, .bytes = TakeString()};
    if (first == '<' && !rest_.starts_with('<'))
        return {.kind = Operand::HexString, .bytes = TakeHexDigits()};
    if (first == '<')
        Take();
    return {};
}

std::string ContentScanner::TakeName()
{
    const std::string_view word = TakeWord();
    std::string name;
    for (size_t i = 0; i < word.size(); ++i) {
        uint8_t byte = word[i];
        // "A#20B" becomes "A B". If no hex digit follows, from_chars leaves byte alone and the '#'
        // stays in the name.
        if (byte == '#' && i + 2 < word.size() &&
            std::from_chars(&word[i + 1], &word[i + 1] + 2, byte, 16).ec == std::errc())
            i += 2;
        name += static_cast<char>(byte);
    }
    return name;
}

std::string ContentScanner::TakeString()
{
    std::string bytes;
    // Counts the parentheses that are open, the first having been taken by the caller: "(a(b)c)"
    // gives "a(b)c". Escaped ones don't count, as TakeEscape consumes them. A string without an
    // end runs to the end of the content.
    for (size_t open = 1; !rest_.empty();) {
        const char byte = Take();
        if (byte == ')' && --open == 0)
            break;
        open += byte == '(';
        if (byte != '\\')
            bytes += byte;
        else if (!rest_.empty())
            TakeEscape(bytes);
    }
    return bytes;
}

void ContentScanner::TakeEscape(std::string& bytes)
{
    // One to three octal digits make a byte, so "\101" is 65. The caller has made sure that a byte
    // follows the backslash.
    unsigned code = 0;
    const char* end = std::from_chars(rest_.data(), rest_.data() + std::min<size_t>(rest_.size(), 3), code, 8).ptr;
    if (end != rest_.data()) {
        rest_.remove_prefix(end - rest_.data());
        bytes += static_cast<char>(code);
        return;
    }
    const char byte = Take();
    if (const size_t at = std::string_view("nrtbf").find(byte); at != std::string_view::npos)
        bytes += "\n\r\t\b\f"[at];
    else if (byte == '\r' && rest_.starts_with('\n'))
        Take();
    else if (byte != '\r' && byte != '\n')
        bytes += byte;
}

std::string ContentScanner::TakeHexDigits()
{
    std::string digits;
    while (!rest_.empty()) {
        const char byte = Take();
        if (byte == '>')
            break;
        if (ClassOf(byte) != Class::Blank)
            digits += byte;
    }
    return digits;
}

// The data may hold "EI" by chance; after the real one comes text. Where the data is text too, it has an end of its
// own.
void ContentScanner::TakePictureData()
{
    const auto is_text = [](char byte) { return (byte >= ' ' && byte <= '~') || (byte >= '\t' && byte <= '\r'); };
    // What was noted at BI still holds ID and all after it. With " /W 8 ID xyz EI" that is 15
    // bytes, of which 7 follow ID, so 15 - (7 + 2) = 6 are entries.
    const size_t entries = picture_.entries.size() - std::min(rest_.size() + 2, picture_.entries.size());
    picture_ = {picture_.entries.substr(0, entries), rest_.substr(std::min<size_t>(rest_.size(), 1))};
    const bool is_text_85 = picture_.entries.find("A85") != picture_.entries.npos ||
                            picture_.entries.find("ASCII85") != picture_.entries.npos;
    const size_t own_end = is_text_85 ? rest_.find("~>") : rest_.npos;
    // The search starts at 1 or later, so there is a byte before each "EI" to look at. A hit
    // counts if up to ten bytes of text follow, the first of them a blank, and if it isn't the
    // tail of a longer word.
    for (size_t at = own_end != rest_.npos ? own_end : 0; (at = rest_.find("EI", at + 1)) != std::string_view::npos;) {
        const std::string_view after = rest_.substr(at + 2, 10);
        if ((after.empty() || ClassOf(after[0]) == Class::Blank) && std::ranges::all_of(after, is_text) &&
            (ClassOf(rest_[at - 1]) != Class::Regular || !is_text(rest_[at - 1]))) {
            picture_.data = rest_.substr(1, at - 1);
            rest_.remove_prefix(at + 2);
            return;
        }
    }
    // Without an end the picture keeps all the rest as its data, and the following call of Next
    // finds nothing more.
    rest_ = {};
}

} // namespace vxpdf
