// What the element readers and writers share. A number or a color that is there without a value reads as 0.
#pragma once

#include "foundation/color.h"
#include "foundation/xml/attributes.h"

#include <optional>

inline bool HasAttribute(const CVX_XmlElement& element, const char* name)
{
    CVX_XmlNode node;
    return element.GetAttribute(name, node);
}

// The number is read into a local first, so `value` keeps what the caller put there, such as a
// default, when the attribute is missing.
template<class Number>
bool ReadNumber(const CVX_XmlElement& element, const char* name, Number& value)
{
    Number number = 0;
    if (!ReadAttribute(element, name, number))
        return false;
    value = number;
    return true;
}

inline std::optional<double> ReadDouble(const CVX_XmlElement& element, const char* name)
{
    double number = 0;
    return ReadAttribute(element, name, number) ? std::optional(number) : std::nullopt;
}

inline std::optional<bool> ReadFlag(const CVX_XmlElement& element, const char* name)
{
    bool flag = false;
    return ReadAttribute(element, name, flag) ? std::optional(flag) : std::nullopt;
}

// None for a word that isn't among them
template<class Value>
std::optional<Value> ReadWord(const CVX_XmlElement& element, const char* name, AttributeWords words)
{
    // Marks that no word was matched, so no enumerator of `Value` may be -1, which is 255 in an
    // enum of uint8_t. The result of ReadAttribute isn't needed: a missing attribute and an
    // unknown word both leave the mark.
    constexpr auto None = static_cast<Value>(-1);
    Value value = None;
    ReadAttribute(element, name, value, words);
    return value != None ? std::optional(value) : std::nullopt;
}

// A missing attribute gives 0 too. Where that differs from a written 0, ask HasAttribute first.
inline uint32_t ReadUnsigned(const CVX_XmlElement& element, const char* name)
{
    CVX_XmlNode node;
    return element.GetAttribute(name, node) ? node.GetUInt() : 0;
}

// As a text, with its mode
inline void ReadColorText(const CVX_XmlElement& element, const char* name, CVX_VornColor& color)
{
    CVX_XmlNode node;
    if (element.GetAttribute(name, node))
        node.GetColor(color);
}

inline void WriteColorText(CVX_XmlWriter& writer, const char* name, const CVX_VornColor& color)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"");
    writer.WriteColor(color);
    writer.AppendRaw("\"");
}

// Colors are packed as CVX_VornColor::ToColorRef does it; undo files have them as texts.
inline std::optional<CVX_VornColor> ReadColor(const CVX_XmlElement& element, const char* name)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return std::nullopt;
    const uint32_t packed = node.GetUInt(); // 0 for a text
    CVX_VornColor color = CVX_VornColor::FromColorRef(packed);
    // A 0 is either a text or a packed 0, so the node is asked once more, as a text. By then
    // `color` already holds the color for 0.
    if (packed == 0)
        node.GetColor(color);
    return color;
}

inline void WriteColor(CVX_XmlWriter& writer, const char* name, const CVX_VornColor& color)
{
    // Packing can lose part of a color, so exact writers get the text. The cast makes a packed
    // value with its top bit set negative: 0xFF000000 is passed on as -16777216.
    if (writer.IsExact())
        WriteColorText(writer, name, color);
    else
        WriteAttribute(writer, name, static_cast<int32_t>(color.ToColorRef()));
}

inline void WriteUnsigned(CVX_XmlWriter& writer, const char* name, uint32_t value)
{
    // The blank in front lets this follow the element's name or another attribute directly. `name`
    // goes out raw, so it must need no escaping.
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"").AppendUInt(value).AppendRaw("\"");
}

inline void WritePath(CVX_XmlWriter& writer, const char* name, const CVX_FilePath& path)
{
    writer.AppendRaw(" ").AppendRaw(name).AppendRaw("=\"");
    writer.WritePath(path);
    writer.AppendRaw("\"");
}
