// Attributes of XML elements, one call for each.
#pragma once

#include "foundation/xml/element.h"
#include "foundation/xml/writer.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Reading: false without the attribute, `value` is then as it was. Numbers as CVX_XmlNode reads them.
inline bool ReadAttribute(const CVX_XmlElement& element, const char* name, int32_t& value)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return false;
    value = node.GetInt();
    return true;
}

inline bool ReadAttribute(const CVX_XmlElement& element, const char* name, double& value)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return false;
    value = node.GetDouble(value);
    return true;
}

inline bool ReadAttribute(const CVX_XmlElement& element, const char* name, bool& value)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return false;
    value = node.GetBool();
    return true;
}

inline bool ReadAttribute(const CVX_XmlElement& element, const char* name, std::wstring& value)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return false;
    value = node.GetTextString();
    return true;
}

// Words that stand for the numbers from 0 up; a null is a number without a word.
using AttributeWords = std::span<const wchar_t* const>;

// A word that isn't among them leaves the value as it was.
template<class Value>
void ReadAttribute(const CVX_XmlElement& element, const char* name, Value& value, AttributeWords words)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node) || node.GetUtf8().empty())
        return;
    const auto is_same = [](char a, wchar_t b) { return static_cast<unsigned char>(a) == b; }; // words are plain
    for (size_t number = 0; number < words.size(); ++number) {
        if (words[number] && std::ranges::equal(node.GetUtf8(), std::wstring_view(words[number]), is_same))
            value = static_cast<Value>(number);
    }
}

// Writing, with the blank before the name
inline void WriteAttribute(CVX_XmlWriter& writer, const char* name, int32_t value)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"").AppendInt(value).AppendRaw("\"");
}

inline void WriteAttribute(CVX_XmlWriter& writer, const char* name, double value)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"").AppendDouble(value).AppendRaw("\"");
}

inline void WriteAttribute(CVX_XmlWriter& writer, const char* name, bool value)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"").AppendBool(value).AppendRaw("\"");
}

inline void WriteAttribute(CVX_XmlWriter& writer, const char* name, std::wstring_view value)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"");
    writer.WriteBufferText(value);
    writer.AppendRaw("\"");
}

inline void WriteAttribute(CVX_XmlWriter& writer, const char* name, const wchar_t* value)
{
    WriteAttribute(writer, name, std::wstring_view(value));
}

template<class Value>
void WriteAttribute(CVX_XmlWriter& writer, const char* name, Value value, AttributeWords words)
{
    const auto number = static_cast<size_t>(value);
    WriteAttribute(writer, name, std::wstring_view(number < words.size() && words[number] ? words[number] : L""));
}
