#include "foundation/xml/node.h"

#include "foundation/base64_codec.h"
#include "foundation/color.h"
#include "foundation/xml/element.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <libxml/tree.h>
#include <vector>

namespace {

constexpr std::string_view blanks = " \t\n\v\f\r";

// The number that the text begins with; nothing when it is not finite, 0 when there is none.
std::optional<double> LeadingNumber(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    double value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range)
        return ParseNumber(text.substr(0, end - text.data())); // too small is 0, too large is none
    if (!std::isfinite(value))
        return std::nullopt;
    return value;
}

} // namespace

CVX_XmlNode::CVX_XmlNode(const CVX_XmlElement& element) : element_(element.node_) {}

bool CVX_XmlNode::Read(std::string& utf8) const
{
    if (!element_) {
        utf8 = text_;
        return !text_.empty();
    }
    for (const xmlNode* child = element_->children; child; child = child->next) {
        if (child->type == XML_TEXT_NODE || child->type == XML_CDATA_SECTION_NODE) {
            utf8 += reinterpret_cast<const char*>(child->content);
        } else if (child->type == XML_ENTITY_REF_NODE) {
            xmlNode alone = *child; // without what follows it
            alone.next = nullptr;
            xmlChar* text = xmlNodeListGetString(element_->doc, &alone, 1);
            utf8 += text ? reinterpret_cast<const char*>(text) : "";
            xmlFree(text);
        }
    }
    return true;
}

bool CVX_XmlNode::GetText(CVX_WideBuffer& out) const
{
    std::string utf8;
    bool good = Read(utf8);
    if (!utf8.empty() || !good)
        out.Assign(FromUtf8(utf8).c_str());
    return good;
}

std::wstring CVX_XmlNode::GetTextString() const
{
    std::string utf8;
    Read(utf8);
    return FromUtf8(utf8);
}

int CVX_XmlNode::GetInt(int fallback) const
{
    std::string utf8;
    if (!Read(utf8))
        return fallback;
    return static_cast<int>(std::clamp<long>(std::strtol(utf8.c_str(), nullptr, 0), INT_MIN, INT_MAX));
}

unsigned CVX_XmlNode::GetUInt() const
{
    std::string utf8;
    Read(utf8);
    // A minus sign counts back from 2^32.
    long value = std::strtol(utf8.c_str(), nullptr, 0);
    return static_cast<unsigned>(std::clamp<long>(value, -static_cast<long>(UINT_MAX), UINT_MAX));
}

double CVX_XmlNode::GetDouble(double fallback) const
{
    std::string utf8;
    return Read(utf8) ? LeadingNumber(utf8).value_or(fallback) : fallback;
}

bool CVX_XmlNode::GetBool() const
{
    std::string utf8;
    Read(utf8);
    return CVX_WideBuffer(FromUtf8(utf8)).Equals(L"true", false);
}

bool CVX_XmlNode::GetColor(CVX_VornColor& color) const
{
    std::string utf8;
    if (!Read(utf8))
        return false;
    std::vector<std::string_view> fields;
    for (size_t start = 0; (start = utf8.find_first_not_of(';', start)) != utf8.npos;) {
        size_t end = std::min(utf8.find(';', start), utf8.size());
        fields.push_back(std::string_view(utf8).substr(start, end - start));
        start = end;
    }
    bool rgb = !fields.empty() && fields[0] == "rgb";
    if (!rgb && (fields.empty() || fields[0] != "cmyk"))
        return true;

    color.mode = rgb ? ColorMode::Rgb : ColorMode::Cmyk;
    double values[4] = {};
    size_t count = rgb ? 3 : 4;
    if (fields.size() <= count)
        return false;
    for (size_t i = 0; i < count; i++) {
        std::optional<double> value = LeadingNumber(fields[i + 1]);
        if (!value)
            return false;
        values[i] = *value;
    }
    if (rgb)
        color.SetRgb(values[0], values[1], values[2]);
    else
        color.SetCmyk(values[0], values[1], values[2], values[3]);
    return true;
}

std::optional<std::string> CVX_XmlNode::GetBase64Data() const
{
    std::string utf8;
    if (!Read(utf8))
        return std::nullopt;
    return CVX_Base64Codec::Decode(utf8);
}
