// The program's own wide string, for names, paths and messages.
#pragma once

#include "platform/system/format.h"
#include "platform/system/resource_ids.h"

#include <cstddef>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

// A text that ends at its first NUL, in a buffer that may hold more. Operations that can fail return false and leave a
// valid text. Null stands for the empty text.
class CVX_WideBuffer {
public:
    CVX_WideBuffer() = default;
    CVX_WideBuffer(const wchar_t* text) { Assign(text); }
    CVX_WideBuffer(std::wstring_view text) : buffer_(text) {}
    CVX_WideBuffer(const std::wstring& text) : buffer_(text) {}
    explicit CVX_WideBuffer(const char* ansi) { AssignAnsi(ansi); }

    // Reading
    const wchar_t* GetText() const { return buffer_.c_str(); }
    size_t GetLength() const { return std::wstring_view(GetText()).size(); }
    bool IsEmpty() const { return *GetText() == 0; }
    operator std::wstring_view() const { return GetText(); }
    std::wstring ToStdString() const { return GetText(); }
    std::string ToUtf8() const;
    // Without the case flag the letters A to Z equal a to z; all others are compared as they are.
    bool Equals(const wchar_t* text, bool case_sensitive) const;
    friend bool operator==(const CVX_WideBuffer& a, std::wstring_view b) { return std::wstring_view(a) == b; }
    friend bool operator==(const CVX_WideBuffer& a, const wchar_t* b) { return a.Equals(b, true); }
    friend bool operator==(const CVX_WideBuffer& a, const CVX_WideBuffer& b) { return a == std::wstring_view(b); }

    // Replacing the text
    bool Assign(const wchar_t* text);
    bool AssignAnsi(const char* text);
    bool AssignUtf8(const char* text); // false and empty when the bytes are no UTF-8
    bool LoadResource(TextId id);      // false leaves the text as it was
    template<class... Arguments>
    bool Format(std::wstring_view format, const Arguments&... arguments)
    {
        return Assign(::Format(format, arguments...).c_str());
    }

    // Appending
    bool Append(const wchar_t* text);

    // Removes white space around the first `count` characters, which are then the text.
    void Trim(int count);

private:
    std::wstring buffer_;
};

wchar_t ToLowerAscii(wchar_t letter); // only A to Z; all others stay
bool IsWhiteSpace(wchar_t character); // blanks and line ends of all of Unicode
std::wstring TrimWhitespace(const wchar_t* text);
