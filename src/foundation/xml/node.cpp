/*
 * Reads the text of an element or attribute and turns it into strings, numbers, colors or bytes.
 * The getters here go through Read, which gives a view of the stored text, or of `joined` when it
 * has to put pieces together; so each getter keeps its own `joined` alive while it uses the view.
 * The integer getters need the NUL behind the text, while LeadingNumber also works on a part of
 * one.
 */
#include "foundation/xml/node.h"

#include "foundation/color.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/xml/element.h"
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <libxml/tree.h>
#include <vector>

namespace {

const char* Narrow(const xmlChar* text)
{
    return reinterpret_cast<const char*>(text);
}

// A number too large for `long` comes back as the nearest limit, which the callers then clamp to
// their own range.
long LeadingInteger(std::string_view text) // followed by a NUL, as all texts here
{
    return std::strtol(text.data(), nullptr, 0);
}

constexpr std::string_view blanks = " \t\n\v\f\r";

// The number that the text begins with; nothing when it is not finite, 0 when there is none.
std::optional<double> LeadingNumber(std::string_view text)
{
    // std::from_chars skips neither white space nor a plus sign. "+5" becomes "5", but "+-5" keeps
    // its plus and so reads as 0 rather than -5.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    double value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range)
        return ParseNumber(text.substr(0, end - text.data())); // too small is 0, too large is none
    // std::from_chars also accepts "inf" and "nan".
    if (!std::isfinite(value))
        return std::nullopt;
    return value;
}

} // namespace

CVX_XmlNode::CVX_XmlNode(const CVX_XmlElement& element) : element_(element.node_) {}

std::optional<std::string_view> CVX_XmlNode::Read(std::string& joined) const
{
    // An empty attribute counts as having no text, but an element without text as having an empty
    // one: GetInt(5) gives 5 for the first and 0 for the second.
    if (!element_)
        return text_.empty() ? std::nullopt : std::optional(text_);
    const xmlNode* first = element_->children;
    // A single piece is handed out where it lies, without a copy.
    if (first && first->type == XML_TEXT_NODE && !first->next)
        return Narrow(first->content);
    for (const xmlNode* child = first; child; child = child->next) {
        if (child->type == XML_TEXT_NODE || child->type == XML_CDATA_SECTION_NODE) {
            joined += Narrow(child->content);
        } else if (child->type == XML_ENTITY_REF_NODE) {
            // xmlNodeListGetString goes on through the siblings, which would then be added twice.
            xmlNode alone = *child; // without what follows it
            alone.next = nullptr;
            xmlChar* text = xmlNodeListGetString(element_->doc, &alone, 1);
            joined += text ? Narrow(text) : "";
            xmlFree(text);
        }
    }
    return joined;
}

bool CVX_XmlNode::GetText(CVX_WideBuffer& out) const
{
    std::string joined;
    std::optional<std::string_view> text = Read(joined);
    if (!text || !text->empty())
        out.Assign(FromUtf8(text.value_or("")).c_str());
    return text.has_value();
}

std::wstring CVX_XmlNode::GetTextString() const
{
    std::string joined;
    return FromUtf8(Read(joined).value_or(""));
}

int CVX_XmlNode::GetInt(int fallback) const
{
    std::string joined;
    std::optional<std::string_view> text = Read(joined);
    return text ? static_cast<int>(std::clamp<long>(LeadingInteger(*text), INT_MIN, INT_MAX)) : fallback;
}

unsigned CVX_XmlNode::GetUInt() const
{
    std::string joined;
    // So "-1" gives 4294967295, and larger numbers than that stop there.
    long value = LeadingInteger(Read(joined).value_or(""));
    // A minus sign counts back from 2^32.
    return static_cast<unsigned>(std::clamp<long>(value, -static_cast<long>(UINT_MAX), UINT_MAX));
}

double CVX_XmlNode::GetDouble(double fallback) const
{
    std::string joined;
    std::optional<std::string_view> text = Read(joined);
    return text ? LeadingNumber(*text).value_or(fallback) : fallback;
}

bool CVX_XmlNode::GetBool() const
{
    std::string joined;
    // Setting bit 0x20 makes 'T' a 't'. The lengths must match as well, so "true " is false.
    const auto is_same = [](char a, char b) { return (a | 0x20) == b; };
    return std::ranges::equal(Read(joined).value_or(""), std::string_view("true"), is_same);
}

bool CVX_XmlNode::GetColor(CVX_VornColor& color) const
{
    std::string joined;
    std::optional<std::string_view> text = Read(joined);
    if (!text)
        return false;
    std::vector<std::string_view> fields;
    // Empty fields are dropped: "rgb;;1;2;3" has four fields, just as "rgb;1;2;3" has.
    for (size_t start = 0; (start = text->find_first_not_of(';', start)) != text->npos;) {
        size_t end = std::min(text->find(';', start), text->size());
        fields.push_back(text->substr(start, end - start));
        start = end;
    }
    // The place in this list becomes the ColorMode, so the order must follow that enumeration.
    constexpr std::string_view modes[] = {"cmyk", "rgb", "rgb-hsv", "rgb-gray"}; // by their codes
    const auto mode = std::ranges::find(modes, fields.empty() ? std::string_view() : fields[0]);
    if (mode == std::end(modes))
        return true;

    color.mode = static_cast<ColorMode>(mode - modes);
    const bool rgb = color.mode != ColorMode::Cmyk;
    double values[4] = {};
    size_t count = rgb ? 3 : 4;
    // The mode is a field as well: "cmyk;0;0;0" has four, one too few. Fields beyond those needed
    // are ignored.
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
    std::string joined;
    std::optional<std::string_view> text = Read(joined);
    if (!text)
        return std::nullopt;
    return CVX_Base64Codec::Decode(*text);
}
