/*
 * Turns text into numbers, lets an object of any kind answer as an integer, real, text or length,
 * and runs the mark-and-sweep heap that owns names and composites. Program tokens must be used up
 * whole to count as numbers, while strings are read by the number at their start, through the same
 * two helpers. Intervals point at the whole they were cut from, and ListHeld reports such links so
 * that Heap::Collect can follow them. Dictionaries compare keys by address, so a key must come
 * from Intern of the same heap.
 */
#include "formats/postscript/object.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace postscript {

// Numbers

namespace {

// Whether it was a minus
bool TakeSign(std::string_view& text)
{
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+'))
        text.remove_prefix(1);
    return negative;
}

bool HasHexPrefix(std::string_view text)
{
    return text.size() > 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
}

// Both take the number off the front of the text, and leave the text alone when there is none.
std::optional<int32_t> TakeInteger(std::string_view& text, int base)
{
    std::string_view digits = text;
    const bool negative = TakeSign(digits);
    if ((base == 0 || base == 16) && HasHexPrefix(digits)) {
        digits.remove_prefix(2);
        base = 16;
    } else if (base == 0) {
        // Base 0 comes from a token such as 0#17, and the prefix then decides: 0x1F is 31, 017 is
        // 15 and 17 is 17.
        base = digits.starts_with('0') ? 8 : 10;
    }
    // On overflow from_chars steps over the digits but leaves this value untouched, so 4294967296
    // ends up clamped to 2147483647.
    uint32_t size = UINT32_MAX; // stays when the number is larger
    const char* end = std::from_chars(digits.data(), digits.data() + digits.size(), size, base).ptr;
    if (end == digits.data())
        return std::nullopt;
    text.remove_prefix(end - text.data());
    return static_cast<int32_t>(std::clamp<int64_t>(negative ? -int64_t(size) : int64_t(size), INT32_MIN, INT32_MAX));
}

std::optional<double> TakeReal(std::string_view& text)
{
    std::string_view digits = text;
    const bool negative = TakeSign(digits);
    const bool is_hex = HasHexPrefix(digits);
    digits.remove_prefix(is_hex ? 2 : 0);
    double size = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), size,
                                              is_hex ? std::chars_format::hex : std::chars_format::general);
    // TakeSign took one sign already, but from_chars accepts a minus of its own for reals, so --5
    // has to be refused here.
    if (end == digits.data() || digits.starts_with('-'))
        return std::nullopt;
    // The error doesn't tell too large from too small. A minus left in the number belongs to its
    // exponent, so 1e999 becomes infinite and 1e-999 becomes 0.
    if (error == std::errc::result_out_of_range)
        size = std::find(digits.data(), end, '-') == end ? HUGE_VAL : 0;
    text.remove_prefix(end - text.data());
    return negative ? -size : size;
}

// As much of a string's start as a number can take
std::string_view NumberIn(String& string)
{
    // The limit bounds the work on long strings and counts leading blanks too. In a blank string
    // the search gives npos, which min turns into an empty view, as substr would throw.
    const std::string_view text = string.View().substr(0, 400);
    return text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

} // namespace

int32_t Truncate(double value)
{
    // Casting a value out of range is undefined. NaN fails this comparison as well and so gets the
    // lowest integer.
    return std::abs(value) < 2147483648.0 ? static_cast<int32_t>(value) : INT32_MIN;
}

std::optional<int32_t> ParseIntegerToken(std::string_view token)
{
    std::optional<int32_t> value = TakeInteger(token, 10);
    // 16#FF reads 16 first, then FF in that base, giving 255. A base such as 37 reads no digits,
    // so what follows it stays in the token and the result is no number.
    if (value && token.starts_with('#')) {
        token.remove_prefix(1);
        const bool is_base = *value == 0 || (*value >= 2 && *value <= 36);
        value = is_base ? TakeInteger(token, *value).value_or(0) : 0;
    }
    return token.empty() ? value : std::nullopt;
}

std::optional<double> ParseRealToken(std::string_view token)
{
    const std::optional<double> value = TakeReal(token);
    return token.empty() ? value : std::nullopt;
}

// Objects

int32_t Object::GetInt() const
{
    if (String* string = As<String>()) {
        std::string_view text = NumberIn(*string);
        return TakeInteger(text, 10).value_or(0);
    }
    if (kind == Kind::Real)
        return Truncate(real);
    return kind == Kind::Integer || kind == Kind::Boolean ? integer : 0;
}

double Object::GetReal() const
{
    if (String* string = As<String>()) {
        std::string_view text = NumberIn(*string);
        return TakeReal(text).value_or(0);
    }
    if (kind == Kind::Real)
        return real;
    return kind == Kind::Integer ? integer : 0;
}

std::string_view Object::GetText() const
{
    static constexpr std::string_view brackets[] = {"[", "]", "<<", ">>"};
    switch (kind) {
    case Kind::Name: return *name;
    case Kind::Operator: return action->name;
    case Kind::Mark: return brackets[int(bracket)];
    case Kind::Dict: return As<Dict>()->name;
    case Kind::String: return As<String>()->View().substr(0, As<String>()->View().find('\0'));
    default: return {};
    }
}

int32_t Object::Length() const
{
    switch (kind) {
    case Kind::Array: return static_cast<int32_t>(As<Array>()->elements.size());
    case Kind::String: return static_cast<int32_t>(As<String>()->View().size());
    case Kind::Dict: return static_cast<int32_t>(As<Dict>()->entries.size());
    default: return 0;
    }
}

void Object::ListIn(std::vector<Composite*>& held) const
{
    if (IsComposite() && !composite->reached)
        held.push_back(composite);
}

// An interval of an interval refers to the outermost array, so one link keeps the storage alive.
// The caller must have checked the range, as subspan doesn't.
Array::Array(Array& source, size_t index, size_t count)
    : elements(source.elements.subspan(index, count)), whole(source.whole ? source.whole : &source)
{
}

void Array::ListHeld(std::vector<Composite*>& held) const
{
    if (whole)
        held.push_back(whole);
    for (const Object& element : stored)
        element.ListIn(held);
}

// Offsets add up: index 3 of an interval that starts at 5 is byte 8 of the whole.
String::String(String& source, size_t index, size_t count)
    : whole_(source.whole_ ? source.whole_ : &source), offset_(source.offset_ + index), length_(count)
{
}

void String::ListHeld(std::vector<Composite*>& held) const
{
    if (whole_)
        held.push_back(whole_);
}

void String::SetText(std::string_view text)
{
    // The part that fits goes into the shared bytes, and a shorter text leaves the length and the
    // remaining bytes alone. A longer one then gives the string storage of its own, which cuts an
    // interval off from its whole.
    std::copy_n(text.begin(), std::min(text.size(), length_), Data());
    if (text.size() <= length_)
        return;
    stored_ = text;
    whole_ = nullptr;
    offset_ = 0;
    length_ = text.size();
}

void Dict::ListHeld(std::vector<Composite*>& held) const
{
    for (const auto& [key, value] : entries)
        value.ListIn(held);
}

Object* Dict::Find(Name key)
{
    const auto found = entries.find(key);
    return found == entries.end() ? nullptr : &found->second;
}

std::vector<Name> Dict::SortedKeys() const
{
    std::vector<Name> keys;
    for (const auto& [key, value] : entries)
        keys.push_back(key);
    // Sorting by text instead of address keeps the order the same from run to run.
    std::sort(keys.begin(), keys.end(), [](Name a, Name b) { return *a < *b; });
    return keys;
}

void File::ListHeld(std::vector<Composite*>& held) const
{
    if (source)
        held.push_back(source);
}

std::string_view File::ReadBytes(size_t count)
{
    const std::string_view bytes = window.substr(consumed, count);
    consumed += bytes.size();
    return bytes;
}

// The heap

Name Heap::Intern(std::string_view text)
{
    if (const auto found = names_.find(text); found != names_.end())
        return found->second.get();
    auto stored = std::make_unique<const std::string>(text);
    const Name name = stored.get();
    // The map's key is a view of the stored string itself, which stays at its address when the map
    // grows.
    names_.emplace(*name, std::move(stored));
    CountKept(112 + text.size());
    return name;
}

void Heap::Put(Dict& dict, Name key, Object value)
{
    if (dict.entries.insert_or_assign(key, value).second)
        CountGrowth(Dict::EntryBytes);
}

Object Heap::Get(Dict& dict, std::string_view key)
{
    const Object* found = dict.Find(Intern(key));
    return found ? *found : Object();
}

void Heap::Collect(std::vector<Composite*> held)
{
    object_bytes_ = 0;
    while (!held.empty()) {
        Composite* object = held.back();
        held.pop_back();
        if (object->reached)
            continue;
        // Marking before listing ends cycles, and the explicit list avoids deep recursion. Sizes
        // are summed afresh here, replacing the estimates from CountGrowth.
        object->reached = true;
        object_bytes_ += object->Bytes();
        object->ListHeld(held);
    }
    std::erase_if(objects_, [](const auto& object) { return !object->reached; });
    for (const auto& object : objects_)
        object->reached = false;
    // With 10 MiB still in use, the next collection is due above 28 MiB.
    collect_at_ = 2 * object_bytes_ + LeastGarbage;
}

} // namespace postscript
