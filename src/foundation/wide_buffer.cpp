#include "foundation/wide_buffer.h"

#include "platform/system/resource.h"
#include "platform/system/text.h"

#include <algorithm>
#include <ostream>

namespace {

constexpr size_t longest_resource = 255;

} // namespace

std::string CVX_WideBuffer::ToUtf8() const
{
    return ::ToUtf8(GetText());
}

bool CVX_WideBuffer::Equals(const wchar_t* text, bool case_sensitive) const
{
    std::wstring_view own = *this, other = text ? text : L"";
    if (case_sensitive)
        return own == other;
    return std::equal(own.begin(), own.end(), other.begin(), other.end(),
                      [](wchar_t a, wchar_t b) { return ToLowerAscii(a) == ToLowerAscii(b); });
}

bool CVX_WideBuffer::Assign(const wchar_t* text)
{
    std::wstring_view source = text ? text : L"";
    if (source.size() > buffer_.size())
        buffer_ = source; // safe for a piece of the own text too
    else
        std::char_traits<wchar_t>::move(buffer_.data(), source.data(), source.size() + 1);
    return text != nullptr;
}

bool CVX_WideBuffer::AssignAnsi(const char* text)
{
    Assign(FromAnsi(text ? text : "").c_str());
    return text != nullptr;
}

bool CVX_WideBuffer::AssignUtf8(const char* text)
{
    bool good = text && IsUtf8(text);
    Assign(good ? FromUtf8(text).c_str() : L"");
    return good;
}

bool CVX_WideBuffer::LoadResource(TextId id)
{
    std::optional<std::wstring> text = LoadText(id);
    return text && Assign(text->substr(0, longest_resource).c_str());
}

bool CVX_WideBuffer::Append(const wchar_t* text)
{
    return Assign((ToStdString() + (text ? text : L"")).c_str());
}

void CVX_WideBuffer::Trim(int count)
{
    std::wstring_view text = std::wstring_view(*this).substr(0, std::max(count, 0));
    auto first = std::find_if_not(text.begin(), text.end(), IsWhiteSpace);
    auto last = std::find_if_not(text.rbegin(), std::make_reverse_iterator(first), IsWhiteSpace).base();
    if (first != text.begin() || last != text.end())
        buffer_ = std::wstring(first, last);
}

wchar_t ToLowerAscii(wchar_t letter)
{
    return letter >= L'A' && letter <= L'Z' ? letter + (L'a' - L'A') : letter;
}

bool IsWhiteSpace(wchar_t character)
{
    return (character >= 9 && character <= 13) || (character >= 0x2000 && character <= 0x200A) ||
           std::wstring_view(L" \u0085\u00A0\u1680\u2028\u2029\u202F\u205F\u3000").find(character) !=
               std::wstring_view::npos;
}

std::wstring TrimWhitespace(const wchar_t* text)
{
    CVX_WideBuffer buffer(text);
    buffer.Trim(static_cast<int>(buffer.GetLength()));
    return buffer.ToStdString();
}
