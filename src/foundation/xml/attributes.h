// Attributes of XML elements, one call for each.
#pragma once

#include "foundation/xml/element.h"
#include "foundation/xml/writer.h"

#include <cstdint>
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

void WriteAttribute(CVX_XmlWriter& writer, const char* name, const void* value) = delete; // would be a bool
