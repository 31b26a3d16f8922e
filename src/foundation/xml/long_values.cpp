/*
 * Takes long runs of Base64 out of a document that arrives in parts, and gives them back later for
 * the marks left in their place. Shorten passes other text through, holds a value back in `value_`
 * until its end is seen, and has MakeMark replace it when it is long enough. End must follow the
 * last part, or a value still held back would be lost. Find turns a mark into the kept value.
 */
#include "foundation/xml/long_values.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <random>
#include <utility>

namespace {

constexpr size_t long_value = 64 * 1024;
constexpr size_t step = 1024; // between the places where a long value is looked for
constexpr size_t probe = 16;

constexpr std::array<bool, 256> is_digit = [] {
    std::array<bool, 256> digits = {};
    for (const char digit : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/="))
        digits[static_cast<uint8_t>(digit)] = true;
    return digits;
}();

size_t CountDigits(std::string_view text)
{
    return std::ranges::find_if_not(text, [](char each) { return is_digit[static_cast<uint8_t>(each)]; }) -
           text.begin();
}

} // namespace

// Behind the quote of a value that may be long; `npos` without one. Few texts have any, so it only looks here and there
// first.
size_t LongValues::FindStart(std::string_view text) const
{
    size_t at = 0;
    while (at + step < text.size() && CountDigits(text.substr(at, probe)) < probe)
        at += step;
    // The probe one step earlier failed, so the quote before these digits lies behind that place,
    // and going back reaches it.
    for (at -= std::min(at, 2 * step); (at = text.find('"', at)) != text.npos; ++at) {
        // Near the end of a part fewer digits are enough, even none, as the value may go on in the
        // next part.
        const size_t most = std::min(step, text.size() - at - 1);
        if ((at > 0 ? text[at - 1] : last_) == '=' && CountDigits(text.substr(at + 1, most)) == most)
            return at + 1;
    }
    return text.npos;
}

std::string LongValues::Shorten(std::string_view text)
{
    std::string shortened;
    const char last = text.empty() ? last_ : text.back();
    while (!text.empty()) {
        if (!in_value_) {
            const size_t start = FindStart(text);
            in_value_ = start != text.npos;
            shortened += text.substr(0, start);
            last_ = '"';
            text.remove_prefix(std::min(start, text.size()));
            continue;
        }
        const size_t count = CountDigits(text);
        value_ += text.substr(0, count);
        text.remove_prefix(count);
        if (text.empty())
            break;
        shortened += value_.size() >= long_value && text[0] == '"' ? MakeMark() : value_;
        value_.clear();
        in_value_ = false;
        // The closing quote comes next. With 0 here FindStart doesn't take it for an opening one
        // when the value ended in '='.
        last_ = 0;
    }
    last_ = last;
    return shortened;
}

std::string LongValues::End()
{
    in_value_ = false;
    return std::exchange(value_, {});
}

std::string LongValues::MakeMark()
{
    auto known = std::ranges::find(values_, value_); // copies of a photograph
    if (known == values_.end()) {
        char* copy = static_cast<char*>(room_.allocate(value_.size() + 1, 1));
        *std::ranges::copy(value_, copy).out = '\0';
        known = values_.insert(known, {copy, value_.size()});
    }
    if (marks_start_.empty())
        marks_start_ = "[" + std::to_string(std::random_device()()) + std::to_string(std::random_device()()) + ":";
    // Copies share one number but each counts here, as Find counts each time it is asked for one.
    ++made_;
    return marks_start_ + std::to_string(known - values_.begin());
}

std::optional<std::string_view> LongValues::Find(std::string_view mark)
{
    // A number that can't be read leaves this value, which is out of range, so the text counts as
    // no mark.
    size_t number = values_.size();
    if (!marks_start_.empty() && mark.starts_with(marks_start_))
        std::from_chars(mark.data() + marks_start_.size(), mark.data() + mark.size(), number);
    if (number >= values_.size())
        return std::nullopt;
    ++found_;
    return values_[number];
}
